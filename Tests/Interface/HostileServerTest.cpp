#include <random>

#include "Base/ByteReader.h"
#include "Base/CodedText.h"
#include "Base/Setting.h"
#include "Game/Char/CharWire.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Item/ItemWire.h"
#include "Game/Mission/MissionWire.h"
#include "Interface/Hands.h"
#include "Interface/ToCreation.h"
#include "Net/AuthWire.h"

// A server that says anything: whatever it is, the client goes on. The player chooses or makes a character, is on the
// way into the game, or stands in the valley, where he opens and closes windows and looks at what is in them, while
// messages of every kind arrive in random order.
//
//   QZ_TEST_SECONDS=3600 QZ_TEST_SEED=100 build/dev/bin/TestInterface --gtest_filter=HostileServer*
//
// goes on for an hour, run by run, each with the next seed. A failure tells the seed, which repeats the run, and the
// channel and number of each message up to the one that ended it.

namespace {

constexpr u32 FRAMES = 60;  // of a run, after which too little is left of the game
constexpr u32 MESSAGES_A_FRAME = 50;

class CHostileServer {
public:
    CHostileServer(u32 seed, std::span<const EMsgChannel> channels) : m_random(seed) {
        for (const u32 channel : channels)
            for (const MsgDefinition& definition : MsgChannelGet(channel).GetReceives())
                if (!definition.fields.empty()) m_kinds.push_back({channel, definition.fields});
    }

    void Speak() {
        const Kind& kind = m_kinds[Below(m_kinds.size())];
        if (LeadsAway(kind) && Below(100)) return;
        TArray<u8> wire;
        CByteWriter out(wire);
        out.Write(static_cast<u16>(kind.fields[0]));
        for (const MsgField field : kind.fields.subspan(1))
            Write(out, field);
        // Other machines aren't called.
        if (kind.fields.data() == MissionMsgTravel::FIELDS) std::memset(&wire[4], 0, sizeof(u32));
        if (kind.fields.data() == AuthGameGranted::FIELDS) std::memset(&wire[10], 0, sizeof(u32));
        std::fprintf(stderr, " %u.%u", kind.channel, static_cast<u32>(kind.fields[0]));
        EXPECT_EQ(MsgChannelGet(kind.channel).Dispatch(wire.Span(), nullptr), wire.Count()) << kind.fields[0];
    }

    // Keys that open windows, and the mouse on what they show.
    void Play() {
        constexpr f32 TITLE_BAR = 32;
        constexpr char KEYS[] = "IKLMPGFHUBNVCJ1234567890";
        if (!Below(5)) PressKey(static_cast<u32>(KEYS[Below(sizeof KEYS - 1)]));
        const Coord2f point{Below(DIMS.x) + 0.5f, Below(DIMS.y) + 0.5f};
        PointAt(point);
        if (!Below(4) && point.y > TITLE_BAR) DragMouse(point, point);  // there it could quit
        std::fprintf(stderr, "\n");
    }

private:
    struct Kind {
        u32 channel;
        std::span<const MsgField> fields;
    };

    // To another server, map or screen.
    static bool LeadsAway(const Kind& kind) {
        constexpr const MsgField* AWAY[] = {MissionMsgLoadMap::FIELDS, MissionMsgTravel::FIELDS,
                                            MissionMsgCreationOpen::FIELDS, MissionMsgCreated::FIELDS,
                                            MissionMsgLeave::FIELDS};
        return std::ranges::find(AWAY, kind.fields.data()) != std::end(AWAY);
    }

    u32 Below(std::size_t end) { return static_cast<u32>(m_random() % end); }

    // Mostly what its field allows.
    u32 GetNumber(MsgField field) {
        constexpr u32 EDGES[] = {1, 255, 256, 0x7FFF, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
        const u32 choices[] = {0,
                               Below(8),
                               Below(100),
                               Below(100),
                               Below(4000),
                               EDGES[Below(std::size(EDGES))],
                               static_cast<u32>(m_random()),
                               m_recent[Below(std::size(m_recent))]};
        u32 number = choices[Below(std::size(choices))];
        const u32 end = MsgFieldEnd(field);
        if (end && number >= end && Below(20)) number %= end;
        if (!number && field & MSG_NEEDED && Below(20)) number = 1;
        return m_recent[Below(std::size(m_recent))] = number;
    }
    f32 GetFraction() {
        constexpr f32 EDGES[] = {0, 1, -1, 1e-40f, MSG_NUMBER_END, -MSG_NUMBER_END, 3e38f, HUGE_VALF, -HUGE_VALF, NAN};
        switch (Below(8)) {
            case 0:
                return EDGES[Below(std::size(EDGES))];
            case 1:
            case 2:
                return Below(1000) / 1000.0f;
            case 3:
                return Below(100);
            default:
                return Below(8000);  // a place on the map
        }
    }
    std::u16string GetText(bool isCoded) {
        TArray<char16_t> coded;
        switch (Below(isCoded ? 8 : 4)) {
            case 0:
                return {};
            case 1:
                return u"Bjarne Stonehand";
            case 2:
                return {static_cast<char16_t>(1 + Below(0xFFFF)), static_cast<char16_t>(1 + Below(0xFFFF))};
            case 3:
                TextEncodeIdArgsToBuffer(coded, 8, {{TEXT_STR1, u"Anna"}, {TEXT_NUM1, GetNumber(MSG_U32)}});
                break;
            default:
                TextEncodeIdToBuffer(coded, Below(TEXT_NONE + 1));
        }
        return coded.Data();
    }

    void Write(CByteWriter& out, MsgField field) {
        const u32 size = MsgFieldSize(field);
        switch (MsgFieldType(field)) {
            case MSG_TYPE_SCALAR:
            case MSG_TYPE_SPACE:
            case MSG_TYPE_SECONDS:
                for (u32 i = MsgFieldComponents(field); i--;)
                    out.Write(GetFraction());
                break;
            case MSG_TYPE_INTEGER: {
                const u32 number = GetNumber(field);
                out.WriteBytes({reinterpret_cast<const u8*>(&number), size});
                break;
            }
            case MSG_TYPE_TEXT:
            case MSG_TYPE_CODED: {
                const std::u16string text = GetText(MsgFieldType(field) == MSG_TYPE_CODED).substr(0, size - 1);
                out.Write(static_cast<u16>(text.size()));
                out.WriteBytes({reinterpret_cast<const u8*>(text.data()), 2 * text.size()});
                break;
            }
            case MSG_TYPE_BLOCK: {
                const u32 count = Below(size + 1);
                out.Write(static_cast<u16>(count));
                for (u32 i = count; i--;)
                    out.Write(static_cast<u8>(m_random()));
                break;
            }
            case MSG_TYPE_LIST: {
                const u32 count = Below(std::min(size, Below(4) ? 8u : size) + 1);
                out.Write(static_cast<u16>(count));
                for (u32 i = count; i--;)
                    out.Write(GetNumber(field));
                break;
            }
            case MSG_TYPE_KEY:
                for (u32 i = 4; i--;)
                    out.Write(GetNumber(field));
                break;
        }
    }

    std::mt19937 m_random;
    std::vector<Kind> m_kinds;
    u32 m_recent[16] = {};
};

}  // namespace

class HostileServerDeathTest : public InGameDeathTest {
protected:
    // The steps lead to the screen; the server speaks as long as it is there.
    void Suffer(const std::vector<GameStep>& steps, bool (*isThere)(), const CInGame::Options& options = {},
                std::vector<EMsgChannel> channels = {MSG_CHANNEL_GAME, MSG_CHANNEL_AUTH}) {
        const u32 ms = GetSetting("QZ_TEST_SECONDS", 5) * 1000, startMs = PlatTimeMs();
        u32 seed = GetSetting("QZ_TEST_SEED", 1);
        do {
            setenv("QZ_TEST_SEED", std::to_string(seed).c_str(), true);
            CHostileServer server(seed, channels);
            u32 own = 0;
            const auto speak = [&] {
                if (!own) own = CharCliAgentGetControlled();
                // Else the player is soon nobody, and his windows are empty.
                if (own && GetGameView()) ClientReceive(CharMsgControl{.agentId = own});
                for (u32 i = 0; i < MESSAGES_A_FRAME && isThere(); ++i)
                    server.Speak();
                server.Play();
                return true;
            };
            std::vector<GameStep> all = steps;
            all.insert(all.end(), FRAMES, Until("a frame", speak));
            Play(std::move(all), options);
            if (HasFailure()) std::fprintf(stderr, "QZ_TEST_SEED=%u repeats this run\n", seed);
            ++seed;
        } while (!std::getenv("OWN_FOLDER") && !HasFailure() && PlatTimeMs() - startMs < ms);
    }
};

TEST_F(HostileServerDeathTest, CantEndTheSelection) {
    const auto isThere = [] {
        return FrameGetChild(UiGameGetScreen(GAME_CHILD_PREGAME), PREGAME_CHILD_CHAR_SELECT) != 0;
    };
    Suffer({Until("the selection", isThere)}, isThere, {.entersGame = false}, {MSG_CHANNEL_AUTH});
}

TEST_F(HostileServerDeathTest, CantEndTheCreation) {
    const GameStep again = Do([] { ClientReceive(MissionMsgCreationOpen{}); });
    Suffer({OpenCreation(), again}, [] { return UiGameGetScreen(GAME_CHILD_CHAR_CREATE) != 0; }, {.entersGame = false});
}

TEST_F(HostileServerDeathTest, CantEndTheWayIntoTheGame) {
    const auto isThere = [] { return UiGameGetScreen(GAME_CHILD_LOADING) || GetGameView(); };
    Suffer({Until("the login", CInGame::ClickPlay), Until("the loading screen", isThere)}, isThere,
           {.entersGame = false});
}

TEST_F(HostileServerDeathTest, CantEndTheGame) {
    Suffer({}, [] { return GetGameView() != 0; });
}

TEST_F(HostileServerDeathTest, CanDyeAnItemWithoutAPicture) {
    Play({Do([] {
              TArray<u32> cells;
              ItemCliGetBagInfo(0, &cells);
              const u32* const itemId = std::ranges::find_if(cells, [](u32 id) { return id != 0; });
              ASSERT_NE(itemId, cells.end());
              ClientReceive(ItemMsgRecord{.itemId = *itemId,
                                          .fileId = 0,
                                          .type = 0,
                                          .dye = 3,
                                          .color = 0x3CD6,
                                          .value = 0,
                                          .flags = 0,
                                          .definition = 0,
                                          .quantity = 1});
              PressKey('I');
          }),
          Shot("ItemWithoutAPicture")});
}
