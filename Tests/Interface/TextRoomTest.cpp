#include <map>
#include <set>

#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/FrText.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharWire.h"
#include "Game/Party/PartySearch.h"
#include "Game/Party/PartyWire.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Talking.h"
#include "Interface/ToCreation.h"
#include "Net/NetGame.h"
#include "Pregame/Character/CrContext.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlPlace.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiLanguage.h"
#include "Windows/WorldMap/GmMapWorld.h"

// In the smallest window, too, players read all texts to their end, in each language that the game speaks.

namespace {

// Names may be of any length. Those who bear them show them whole above their heads.
constexpr std::u16string_view NAMES[] = {u"Anna Of The Tarn", u"Tormod Longoar", u"Orrin"};

struct {
    std::map<FrameId, std::u16string> cut;  // what has no room, by the frame that shows it
    std::vector<FrameId> pages;             // page controls of windows
} s_seen;
std::set<std::u16string, std::less<>> s_told;  // once is enough

void OnCut(FrameId id, std::u16string_view text) {
    const bool isName = std::ranges::any_of(NAMES, [=](auto name) { return text.find(name) != text.npos; });
    if (!isName && !s_told.contains(text)) s_seen.cut[id] = text;
}

void CheckLines(FrameId textMlId) {  // it loses the last ones without dots
    Size2f size;
    FrameGetGeometry(textMlId, nullptr, &size);
    if (FrameMeasure(textMlId, {size.width, 0}).height < size.height + FrameGetTextHeight(textMlId) / 2) return;
    TArray<char16_t> text;
    CtlTextMlGetText(textMlId, &text);
    OnCut(textMlId, text.Data());
}

void Look(FrameId parentId, bool isWindow = false) {
    UiForEachChild(parentId, [=](FrameId id) {
        const bool isOutline = FrameHasClass(id, UiCtlPlaceProc);  // as large as what it stands for
        if (!FrameIsShown(id) || isOutline) return;
        FrameInvalidate(id);
        if (FrameHasClass(id, CtlTextMlProc)) CheckLines(id);
        if (isWindow && FrameHasClass(id, CtlPageProc)) s_seen.pages.push_back(id);
        Look(id, isWindow || FrameTestStyles(id, FRAME_STYLE_POPUP));
    });
}

bool IsAnyCut() {
    std::erase_if(s_seen.cut, [](const auto& cut) { return !FrameIsValid(cut.first) || !FrameIsVisible(cut.first); });
    return !s_seen.cut.empty();
}
void TellWhatIsCut(const char* where) {
    for (const auto& [id, text] : s_seen.cut) {
        if (!s_told.insert(text).second) continue;
        std::vector<char> utf8(StrUtf8Bytes(text.c_str()) + 1);
        StrToUtf8(utf8.data(), text.c_str(), static_cast<u32>(utf8.size()));
        ADD_FAILURE() << "no room in " << where << ": " << utf8.data();
    }
}

bool TurnPage(std::map<FrameId, i32>* turned) {  // false: all have been seen
    constexpr i32 MOST = 12;
    for (const FrameId id : s_seen.pages) {
        i32& page = (*turned)[id];
        while (page < MOST) {
            const i32 next = page++;
            const FrameId tab = FrameGetChild(id, ~next);
            if (!tab || !FrameIsEnabled(tab) || next == CtlPageGetSelectedPage(id)) continue;
            CtlPageSelectPage(id, next);
            return true;
        }
    }
    return false;
}

// All that there is, page by page. What comes late or moves has a few moments to find its place.
GameStep Read(const char* what) {
    constexpr u32 SETTLED = 6, DRAWN = 8, LOOKS = 10;
    return {what, [=, drawn = 0u, frames = 0u, looks = 0u, turned = std::map<FrameId, i32>()]() mutable {
                const u32 nowDrawn = CInGame::Get().frames;  // not each time that the game is asked, when it is fast
                if (std::exchange(drawn, nowDrawn) == nowDrawn) return false;
                if (++frames == SETTLED) {
                    s_seen = {};
                    FrameTextSetCutWatcher(OnCut);
                    Look(FrameGetParent(s_stageId));
                }
                if (frames < DRAWN) return false;
                FrameTextSetCutWatcher(nullptr);
                frames = 0;
                if (IsAnyCut() && ++looks < LOOKS) return false;
                TellWhatIsCut(what);
                looks = 0;
                return !TurnPage(&turned);
            }};
}

GameStep Speak(u32 language) {
    return Until("its texts", [=, isAsked = false]() mutable {
        if (!std::exchange(isAsked, true)) {
            UiLanguageApply(language, LANGUAGE_USE_TEXT);
            ReadTexts(language);
            EventSetFrameRateLimit(0);
        }
        return s_filesThere == s_filesAsked;
    });
}

void Give(u32 command) {
    constexpr u32 KEY = KEY_F1 + 8;  // means nothing else
    u32 table[KEYS];
    FrameGetKeyRemap(table);
    table[KEY] = command;
    FrameSetKeyRemap(table);
    PressKey(KEY);
}

bool IsAnyOpen() {
    u32 dialog = 0;
    while (dialog < DLGS && !DialogGetFrame(GetGameView(), dialog))
        ++dialog;
    return dialog < DLGS;
}
void CloseAll() {
    for (u32 dialog = 0; dialog < DLGS; ++dialog)
        DialogShow(GetGameView(), dialog, false);
}

GameStep ReadIfItHasAKey(u32 dialog) {
    return Until("a window", [=, read = std::function<bool()>()]() mutable {
        if (!read) {
            CloseAll();
            const u32 command = DialogGetCommand(dialog);
            if (command == CONST_KEY_TERM) return true;
            Give(command);
            read = Read("a window").isDone;
        }
        return read();
    });
}

class TextRoomDeathTest : public InGameDeathTest, public testing::WithParamInterface<u32> {
protected:
    static constexpr Coord2u SMALLEST{800, 600};

    void Add(std::initializer_list<GameStep> steps) { m_steps.insert(m_steps.end(), steps); }
    void AddPeople(std::initializer_list<const char16_t*> people) {
        for (const char16_t* person : people)
            Add({Do(CloseAll), TalkTo(person), Until("somebody's window", IsAnyOpen), Read("somebody's window")});
    }

    std::vector<GameStep> m_steps{Speak(GetParam())};
};

}  // namespace

TEST_P(TextRoomDeathTest, IsInWindows) {
    Add({Read("the game"), Do([] {
             GcSendMessage(CharAskHeroAdd{.hero = 3});
             PartyCliSearchPost(0, u"", 0);  // so that the board has a party with a hero
         })});
    for (u32 dialog = DLG_AGENT_COMMANDERS; dialog < DLGS; ++dialog)
        Add({ReadIfItHasAKey(dialog)});
    for (const u32 command : {CONST_KEY_CHAT, CONST_KEY_OPTIONS})
        Add({Do([=] { Give(command); }), Read("the chat, or the options"), Do([=] { Give(command); })});
    Add({Do([] { DialogShow(GetGameView(), DLG_INV_EQUIP_SET, true); }), Read("the weapon sets"),
         Do([] { ClientReceive(CharMsgSkillPlace{.skill = 1, .agentId = GetRealmPlayer().agent->id}); }),
         Read("the place for a skill"), Do([] { ClientReceive(PartyMsgRedirect{.isOffered = 1}); }), Read("the way on"),
         Do([] {
             FrameBroadcastMsg(UI_MSG_CREDITS_OPEN);
             const FrameId chapters = FrameGetChild(FrameGetChild(GetGameView(), CONTROL_CREDITS), 1);
             FrameNotify(chapters, CTL_DROPLIST_NOTIFY_SELECT, 1);
         }),
         Read("the credits"), Do([] {
             CloseAll();
             Give(CONST_KEY_WORLD_MAP);
         }),
         Read("the world map"), Do([] {
             constexpr i32 LANDING = WORLD_MAP_CHILD_FIRST_PLACE;
             ClickOn(FrameGetChild(FrameGetChild(GetGameView(), CONTROL_WORLD_MAP), LANDING));
         }),
         Read("a place on the map"), Do([] { Give(CONST_KEY_GAME_MENU); }), Read("the game menu")});
    Play(m_steps, {.dims = SMALLEST});
}

TEST_P(TextRoomDeathTest, IsWithPeopleOfTheLanding) {
    AddPeople({u"Merchant", u"Trader", u"Crafter", u"Collector", u"Trainer", u"Keeper", u"Registrar", u"Stylist"});
    Play(m_steps, {.dims = SMALLEST});
}

TEST_P(TextRoomDeathTest, IsWithPeopleOfTheQuay) {
    AddPeople({u"Dyer", u"RuneTrader", u"Engraver", u"Quartermaster", u"Tailor", u"Recruiter"});
    Add({Do(CloseAll), Do([] { Give(CONST_KEY_GUILD); }), Read("the guild")});
    Play(m_steps, {.mapId = 2, .dims = SMALLEST, .character = u"Tormod Longoar", .email = u"tormod@example.org"});
}

TEST_P(TextRoomDeathTest, IsInTheCreationOfCharacters) {
    constexpr i32 NEXT = 12;
    Add({OpenCreation(), Read("the campaigns")});
    for (u32 state = CREATE_STATE_CHAPTER + 1; state <= CREATE_STATE_NAME; ++state)
        Add({Do([] { CtlBtnClick(FrameGetChild(UiGameGetScreen(GAME_CHILD_CHAR_CREATE), NEXT)); }, 10),
             Read("the creation")});
    Play(m_steps, {.dims = SMALLEST, .entersGame = false});
}

INSTANTIATE_TEST_SUITE_P(Language, TextRoomDeathTest, testing::Values(LANG_ENGLISH, LANG_GERMAN));
