#pragma once
#include <cstring>
#include <optional>

#include "Base/Str.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/FrKey.h"
#include "Game/Agent/AgApi.h"
#include "Game/Char/CharCli.h"
#include "Interface/FrameClock.h"
#include "Interface/Shot.h"
#include "Interface/UiRun.h"
#include "Net/MsgConn.h"
#include "Net/NetCli.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatWindow.h"
#include "Realm/Game/Zone.h"
#include "Realm/Realm.h"
#include "Screens/UiGameInternal.h"
#include "Screens/UiRoot.h"
#include "Settings/Param.h"
#include "Ui/Core/UiScreens.h"
#include "View/CpsApi.h"

// The whole interface and a realm in one process and on one thread. Anna has logged in and stands in the game when the
// first step runs. Steps run between two frames, so they may do anything to the client and to the realm.
//
//   TEST_F(InGameDeathTest, ShowsTheGold) {
//       Play({Do([] { RealmSay(ItemMsgInventory{...}); }),
//             Until("the gold comes", [] { return ItemCliGetGold() == 5; }),
//             Do([] { PressKey('I'); }),
//             Shot("Gold")});
//   }

struct GameStep {
    const char* name;
    std::function<bool()> isDone;  // asked once a frame
};

class CInGame {
public:
    struct Options {
        u32 mapId = 0;  // 1: the explorable one
        Coord2u dims = DIMS;
        const char16_t* character = u"Anna Of The Tarn";  // a warden of level 12; "Bjarne Stonehand" is a mender
        const char16_t* email = u"anna@example.org";      // of Content/World/Accounts.txt, to whom that one belongs
        bool entersGame = true;                           // else the first step runs while she logs in
        bool canLoseFiles = false;                        // FileDeleteId takes away any, as if it were still to come
    };

    CInGame(const Options& options, std::vector<GameStep> steps) : m_options(options), m_steps(std::move(steps)) {
        s_game = this;
        const std::string world = std::getenv("QZ_WORLD");
        if (!realm.LoadWorld(PlatPathFromNative(world).c_str(), u"") || !m_server.Listen({0x7F000001, 0})) std::abort();
        EXPECT_TRUE(realm.LoadGround(PlatFileRead(PlatPathFromNative(std::getenv("QZ_GROUND")).c_str())));
        realm.motd.clear();
        realm.port = m_server.GetPort();
        char16_t address[32];
        StrPrintf(address, u"127.0.0.1:%u", u32{realm.port});
        NetSetAuthServer(address);
        // The account plays the first of its characters, where its summary says.
        Account& account = *realm.accounts.Find(options.email);
        std::vector<Character>& characters = account.characters;
        std::swap(characters[0], *account.Find(options.character));
        characters[0].summary[2] = static_cast<u8>(options.mapId);
        if (!options.entersGame) return;
        m_steps.insert(m_steps.begin(), {{"the login", ClickPlay}, {"the way into the game", IsInGame}});
    }

    static CInGame& Get() { return *s_game; }
    static bool IsInGame() {
        return CharCliAgentGetControlled() && !UiGameGetScreen(GAME_CHILD_LOADING) && s_filesThere == s_filesAsked;
    }

    static bool ClickPlay() { return ClickPlayAs(s_game->m_options.character); }
    static bool ClickPlayAs(const char16_t* character) {
        constexpr i32 CHILD_PLAY = 7;
        const FrameId selection = FrameGetChild(UiGameGetScreen(GAME_CHILD_PREGAME), PREGAME_CHILD_CHAR_SELECT);
        const FrameId play = selection ? FrameGetChild(selection, CHILD_PLAY) : 0;
        if (!play || !FrameIsEnabled(play)) return false;
        FrameSendMsg(selection, CHAR_SELECT_MSG_SELECT, character);
        CtlBtnClick(play);
        return true;
    }

    static void Start(const EventInfo&, const void*) {
        ShotSetDate();
        SetPrefs(s_game->m_options.dims);
        ParamSetString(PARAM_EMAIL, s_game->m_options.email);
        LoginBlock login{};
        StrCopy(login.email, s_game->m_options.email, arrsize(login.email));
        StrCopy(login.password, u"secret7", arrsize(login.password));
        StrCopy(login.securityCharacterName, s_game->m_options.character, arrsize(login.securityCharacterName));
        login.textureLod = PrefGetValue(PREF_VALUE_TEXTURE_LOD);
        ModelSetRetainData(true);
        AgentUseMapWays();
        EventSetFrameRateLimit(FRAME_RATE);
        CpsStartup();
        if (!NetClientStart() || !UiInitialize(login)) std::abort();
        UiCreateRoot();
        FrameEnableRender3d(UiGameGetScreen(GAME_CHILD_PREGAME), false);
        s_stageId = FrameCreate(FRAME_ROOT, FRAME_STYLE_HIDDEN, 0, WatchProc);
        ReadTexts();
        MsgSetWatcher([](u32 channel, const void* record, u32 bytes) {
            const u8* const first = static_cast<const u8*>(record);
            if (channel == MSG_CHANNEL_GAME) s_game->sent.emplace_back(first, first + bytes);
        });
        EventRegisterHandler(
            EVENT_UPDATE, [](const EventInfo&, const void* ms) { s_game->Tick(*static_cast<const u32*>(ms)); }, 1);
    }

    void CutConnections() { m_server.CutConnections(); }

    CRealm realm;
    u32 deafUntilMs = 0;                // until then the realm hears and says nothing
    std::vector<std::vector<u8>> sent;  // by the client to the game server
    u32 frames = 0;

private:
    static constexpr u32 FRAME_RATE = 30;
    static constexpr u32 PATIENCE_MS = 60'000;

    static void SetPrefs(Coord2u dims) {
        PlatDisplaySetOffscreenSize({static_cast<i32>(dims.x), static_cast<i32>(dims.y)});
        PrefSetFlag(PREF_FLAG_WINDOWED, true);
        PrefSetValue(PREF_VALUE_SCREEN_BORDERLESS, 0);
        PrefSetValue(PREF_VALUE_WINDOW_SIZE_X, dims.x);
        PrefSetValue(PREF_VALUE_WINDOW_SIZE_Y, dims.y);
        PrefSetFlag(PREF_FLAG_POST_PROCESS, false);
        for (const u32 quality : {PREF_ENUM_REFLECTIONS, PREF_ENUM_SHADOW_QUALITY, PREF_ENUM_TERRAIN_QUALITY})
            PrefSetEnum(quality, 0);
    }

    static u32 WatchProc(const FrameHdr* hdr, const void* msg, void* out) {
        if (hdr->msgId == FRAME_MSG_CREATE) FrameSubscribeMsg(hdr->frameId, FRAME_MSG_RENDER_END);
        if (hdr->msgId == FRAME_MSG_RENDER_END) {
            ++s_game->frames;
            ShotOnFrame();
        }
        return FrameDefProc(hdr, msg, out);
    }

    void Tick(u32 elapsedMs) {
        CFrameClock::OnFrame();
        if (const FrameId view = UiGameGetScreen(GAME_CHILD_VIEW)) {
            FrameEnableRender3d(view, false);  // the world moves and can be picked
            if (const FrameId fading = UiGameGetScreen(GAME_CHILD_LOADING)) FrameDestroy(fading);
        }
        AgentAdvance(elapsedMs);
        if (PlatTimeMs() >= deafUntilMs) {
            m_server.Run(0);
            realm.Step();
            m_server.Run(0);
        }
        if (m_next == m_steps.size()) EndProgramRun();
        if (m_steps[m_next].isDone()) {
            ++m_next;
            m_sinceMs = PlatTimeMs();
        } else if (PlatTimeMs() - m_sinceMs > PATIENCE_MS) {
            ADD_FAILURE() << "waited in vain for: " << m_steps[m_next].name;
            EndProgramRun();
        }
    }

    static inline CInGame* s_game;
    const Options m_options;
    std::vector<GameStep> m_steps;
    CServer m_server{&realm};
    std::size_t m_next = 0;
    u32 m_sinceMs = PlatTimeMs();
};

class InGameDeathTest : public UiRunDeathTest {
protected:
    void Play(std::vector<GameStep> steps, const CInGame::Options& options = {}) {
        namespace fs = std::filesystem;
        const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path();  // build/PRESET/bin
        setenv("QZ_WORLD", (programs / "../../../Content/World").c_str(), false);
        setenv("QZ_GROUND", (programs / "Qz.ground").c_str(), false);
        if (RunsInOwnFolder(true)) return;
        if (options.canLoseFiles) {
            fs::copy_file(programs / "Qz.snapshot", programs / "Qz.dat");
            fs::remove(programs / "Qz.snapshot");
        }
        EXPECT_RUN(RunHere((new CInGame(options, std::move(steps)))->Start));
    }
};

// ---- Steps ----

inline GameStep Until(const char* what, std::function<bool()> condition) {
    return {what, std::move(condition)};
}
// The next step comes when some frames have been drawn, so that everything has found its place.
inline GameStep Do(std::function<void()> act, u32 frames = 2) {
    return {"frames", [=, last = std::optional<u32>()]() mutable {
                if (!last) {
                    act();
                    last = CInGame::Get().frames + frames;
                }
                return CInGame::Get().frames >= *last;
            }};
}
// All windows together look like their picture, or else that panel of the HUD.
inline GameStep Shot(const char* name, i32 panel = -1 /* EGmControl */) {
    return {name, [=, isStarted = false]() mutable {
                if (!std::exchange(isStarted, true)) ShotStart(name, panel);
                return ShotIsDone();
            }};
}

// ---- Within steps ----

inline CRealm& GetRealm() {
    return CInGame::Get().realm;
}
inline Player& GetRealmPlayer() {  // Anna as the realm has her
    return *GetRealm().players.GetAll().front();
}
inline Agent& GetRealmAgent(std::u16string_view person) {  // the first of a section of Content/World/People.txt
    for (auto& [id, agent] : GetRealmPlayer().zone->agents)
        if (agent.person && agent.person->key == person) return agent;
    std::abort();
}

// Over the wire: wait for what comes of it.
template <class Record>
void RealmSay(const Record& record) {
    GetRealmPlayer().session->Say(record);
}
// The client has it when this returns.
template <class Record>
void ClientReceive(const Record& record) {
    TArray<u8> wire;
    MsgEncode(&wire, Record::FIELDS, &record, sizeof record);
    EXPECT_EQ(MsgChannelGet(MSG_CHANNEL_GAME).Dispatch(wire.Span(), nullptr), wire.Count());
}
// The oldest message of this kind that the client has sent and nobody has taken yet.
template <class Record>
std::optional<Record> TakeSent() {
    auto& sent = CInGame::Get().sent;
    for (auto bytes = sent.begin(); bytes != sent.end(); ++bytes) {
        Record record{};
        if (bytes->size() != sizeof record || std::memcmp(bytes->data(), Record::FIELDS, sizeof record.id)) continue;
        std::memcpy(&record, bytes->data(), sizeof record);
        sent.erase(bytes);
        return record;
    }
    return {};
}

inline FrameId GetGameView() {
    return UiGameGetScreen(GAME_CHILD_VIEW);
}
inline void PressKey(u32 key, u32 modifiers = 0) {
    KeyOnDownEvent({key, 0, modifiers});
    KeyOnUpEvent({key, 0, modifiers});
}
