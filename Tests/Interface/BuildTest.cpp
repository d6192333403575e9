#include <fstream>

#include "Base/Path.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Account/AccountWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharCliTitle.h"
#include "Game/Char/CharWire.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Item/ItemWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Interface/SkillList.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Unlocks.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"
#include "Windows/Attributes/AttribFrame.h"
#include "Windows/Attributes/AttribList.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Skill/GmCtlSkListContext.h"
#include "Windows/Skill/GmDeckBuilder.h"
#include "Windows/Skill/GmSkLearn.h"
#include "Windows/Template/TemplatesInternal.h"

namespace {

using BuildDeathTest = InGameDeathTest;
using Numbers = std::vector<u32>;

FrameId Dialog(u32 dialog) {
    return DialogGetFrame(GetGameView(), dialog);
}
FrameId Below(FrameId frameId, std::initializer_list<i32> codes) {
    for (const i32 code : codes)
        frameId = frameId ? FrameGetChild(frameId, code) : 0;
    return frameId;
}
FrameId Page(FrameId ownerId) {  // of the view that is its first child
    return CtlViewGetPage(FrameGetChild(ownerId, 0));
}
Numbers GetCodes(FrameId listId) {
    Numbers codes;
    UiForEachChild(listId, [&](FrameId itemId) { codes.push_back(static_cast<u32>(FrameGetChildCode(itemId))); });
    return codes;
}
FrameId DeckSkills(i32 code) {
    return Below(Dialog(DLG_DECK_BUILDER), {DECK_CHILD_SKILLS, code});
}
FrameId AttribButton(i32 attrib, i32 code) {
    return Below(Page(Below(Dialog(DLG_DECK_BUILDER), {DECK_CHILD_ATTRIBS, 0})), {attrib, code, 0});
}
Build& RealmBuild() {
    return GetRealmPlayer().sheet.build;
}
u32 Anna() {
    return CharCliAgentGetControlled();
}
GameStep OpenEditor() {
    return Do([] { PressKey('K'); }, 4);
}
GameStep Press(u32 dialog, i32 code) {
    return Do([=] { CtlBtnClick(FrameGetChild(Dialog(dialog), code)); });
}

// ---- The list ----

TEST_F(BuildDeathTest, TheListGroupsItsSkillsAndKeepsTheSelection) {
    static FrameId s_listId;
    const auto sortBy = [](u32 method) { PrefSetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD, method); };
    Play({
        Do([] {
            s_listId = FrameCreate(FRAME_ROOT, FRAME_STYLE_POPUP, 900, GmCtlSkListProc);
            FrameSetRect(s_listId, {100, 100}, {400, 500});
            GmCtlSkListSetUp(s_listId, Anna(), GM_CTL_SKILL_LIST_PREF_TRAINER, TextEncodeId(TEXT_OK));
            EXPECT_TRUE(GmCtlSkListIsEmpty(s_listId));
            for (const u32 skillId : {4, 3, 9, 2, 12, 2})
                GmCtlSkListAdd(s_listId, {skillId, skillId == 9 ? GM_SK_ENTRY_KNOWN : 0u});
            EXPECT_EQ(GmCtlSkListGetSelection(s_listId).skillId, 4u);
            EXPECT_EQ(GmCtlSkListCountCopies(s_listId, 2), 2u);
        }),
        Do([] { ClickOn(FindSkillEntry(s_listId, 9)); }),
        Do([=] {
            constexpr u32 STRIKES = 0x10000, ENERGY = 0x20000;
            sortBy(SKILL_LIST_SORT_COST);
            EXPECT_EQ(GetCodes(Page(s_listId)),
                      (Numbers{0, STRIKES + 4, STRIKES + 8, ENERGY + ConstSkillGetEnergyCost(1),
                               ENERGY + ConstSkillGetEnergyCost(2)}));
            for (u32 method = 0; method < SKILL_LIST_SORT_METHODS; ++method) {
                sortBy(method);
                const GmSkListEntry selection = GmCtlSkListGetSelection(s_listId);
                EXPECT_EQ(selection.skillId, 9u) << method;
                EXPECT_EQ(selection.flags, GM_SK_ENTRY_KNOWN);
            }
            sortBy(SKILL_LIST_SORT_PROFESSION);
            PrefSetValue(PREF_VALUE_SKILL_LIST_VIEW_MODE, SKILL_LIST_VIEW_LARGE_ICONS);
        }),
        Do([] {
            EXPECT_EQ(GetCodes(Page(s_listId)), (Numbers{1, 3}));
            EXPECT_EQ(GetMiddle(FindSkillEntry(s_listId, 9)).y, GetMiddle(FindSkillEntry(s_listId, 12)).y);
            ClickOn(Below(Page(s_listId), {3, 0}));  // its header
        }),
        Do([] {
            EXPECT_FALSE(FrameIsVisible(FindSkillEntry(s_listId, 9)));
            EXPECT_FALSE(SkillListPrefGet(Anna(), GM_CTL_SKILL_LIST_PREF_TRAINER, SKILL_LIST_SORT_PROFESSION, 3));
            EXPECT_TRUE(SkillListPrefGet(Anna(), GM_CTL_SKILL_LIST_PREF_TOME, SKILL_LIST_SORT_PROFESSION, 3));
            for (const u32 skillId : {9, 12, 2})
                FrameSendMsg(s_listId, GM_CTL_SKILL_LIST_MSG_REMOVE, skillId);
            EXPECT_EQ(GetCodes(Page(s_listId)), (Numbers{1}));
            EXPECT_EQ(GmCtlSkListCountCopies(s_listId, 2), 1u);
            EXPECT_NE(GmCtlSkListGetSelection(s_listId).skillId, 0u);
            FrameDestroy(s_listId);
        }),
    });
}

// ---- The editor ----

TEST_F(BuildDeathTest, TheRealmKeepsWhatThePlayerEdits) {
    static constexpr u32 SPARE_SKILL = 17, ATTRIB = 3;
    static u32 s_points;
    const auto isGroupOpen = [] {
        return SkillListPrefGet(Anna(), GM_CTL_SKILL_LIST_PREF_DECK_BUILDER, SKILL_LIST_SORT_ATTRIBUTE, ATTRIB);
    };
    Play({
        Do([] { PrefSetValue(PREF_VALUE_SKILL_LIST_VIEW_MODE, SKILL_LIST_VIEW_SMALL_ICONS); }),
        OpenEditor(),
        Do([=] {
            EXPECT_FALSE(FrameIsShown(AttribButton(ATTRIB, ATTRIB_ROW_DECREASE)));
            EXPECT_FALSE(isGroupOpen());
            s_points = CharCliAttribGetPointsFree(Anna());
            ClickOn(AttribButton(ATTRIB, ATTRIB_ROW_INCREASE));
        }),
        Until("the next price", [] { return FrameIsEnabled(AttribButton(ATTRIB, ATTRIB_ROW_INCREASE)); }),
        Do([] { ClickAgainOn(AttribButton(ATTRIB, ATTRIB_ROW_INCREASE)); }),
        Until("the realm has raised it twice", [] { return RealmBuild().attribs[ATTRIB] == 2; }),
        Do([=] {
            EXPECT_LT(CharCliAttribGetPointsFree(Anna()), s_points);
            EXPECT_TRUE(isGroupOpen());
            ClickOn(AttribButton(ATTRIB, ATTRIB_ROW_DECREASE));
        }),
        Until("the next price", [] { return FrameIsEnabled(AttribButton(ATTRIB, ATTRIB_ROW_DECREASE)); }),
        Do([] { ClickAgainOn(AttribButton(ATTRIB, ATTRIB_ROW_DECREASE)); }),
        Until("the realm has lowered it twice", [] { return RealmBuild().attribs[ATTRIB] == 0; }),
        Do([] {
            PrefSetFlag(PREF_FLAG_DECK_ATTRIBUTES, false);
            PrefSetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD, SKILL_LIST_SORT_ELITE);
        }),
        Do([] {
            DragMouse(GetMiddle(FindSkillEntry(DeckSkills(DECK_SKILLS_LIST), SPARE_SKILL)),
                      GetMiddle(FrameGetChild(DeckSkills(DECK_SKILLS_BAR), 2)));
        }),
        Until("the skill is on the bar", [] { return RealmBuild().bar[2] == SPARE_SKILL; }),
        Do([] {
            DragMouse(GetMiddle(FrameGetChild(DeckSkills(DECK_SKILLS_BAR), 0)),
                      GetMiddle(DeckSkills(DECK_SKILLS_LIST)));
        }),
        Until("the other has left it", [] { return RealmBuild().bar[0] == 0; }),
        Do([] {
            ClientReceive(CharMsgSkillLearned{.skill = 6, .copies = 1});
            ClientReceive(CharMsgSkillLearned{.skill = 1, .copies = 0});
            EXPECT_TRUE(FindSkillEntry(DeckSkills(DECK_SKILLS_LIST), 6));
            EXPECT_FALSE(FindSkillEntry(DeckSkills(DECK_SKILLS_LIST), 1));
            ClickOn(DeckSkills(DECK_SKILLS_TOGGLE));
        }),
        Do([] { EXPECT_TRUE(FrameIsShown(DeckSkills(DECK_SKILLS_DESCRIPTIONS))); }),
        Shot("BuildDescriptions"),
        Do([] { PrefSetFlag(PREF_FLAG_DECK_SKILLS, true); }),
        OpenEditor(),
        OpenEditor(),
        Do([] { EXPECT_EQ(GmCtlSkListGetSelection(DeckSkills(DECK_SKILLS_LIST)).skillId, SPARE_SKILL); }),
    });
}

TEST_F(BuildDeathTest, ASkillThatIsDraggedIsSeenAndNoOtherLeavesTheBar) {
    static constexpr auto press = [](Coord2f point, u32 button, u32 held) {
        EventMouse event = MakeMouseEvent(point, button, true);
        event.buttonState = held;
        held & 1u << button ? MouseOnDownEvent(event) : MouseOnUpEvent(event);
    };
    static constexpr auto isDragged = [] { return FrameGetChild(FRAME_ROOT, FRAME_CHILD_DRAG) != 0; };
    static constexpr u32 SPARE_SKILL = 17;
    Play({Do([] { PrefSetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD, SKILL_LIST_SORT_ELITE); }), OpenEditor(), Do([] {
              const Coord2f list = GetMiddle(DeckSkills(DECK_SKILLS_LIST));
              const Coord2f entry = GetMiddle(FindSkillEntry(DeckSkills(DECK_SKILLS_LIST), SPARE_SKILL));
              PointAt(entry);
              press(entry, 0, 1);
              press(entry, 2, 5);
              press(entry, 2, 1);
              EXPECT_TRUE(isDragged());
              press(entry, 0, 0);
              EXPECT_FALSE(isDragged());

              const Coord2f slot = GetMiddle(FrameGetChild(DeckSkills(DECK_SKILLS_BAR), 0));
              PointAt(slot);
              press(slot, 0, 1);
              EXPECT_TRUE(isDragged());
              CharCliSkillBarSwap(Anna(), 0, 1);
              PointAt(list, true);
              press(list, 0, 0);
              EXPECT_FALSE(TakeSent<CharAskSkillSet>());
          })});
}

TEST_F(BuildDeathTest, TheButtonThatRaisesAnAttributeStaysUnderThePointer) {
    static constexpr i32 ATTRIB = 3;
    static u32 s_base;
    static constexpr auto getBase = [] { return CharCliAttribGet(Anna(), ATTRIB)->base; };
    Play({OpenEditor(), Do([] {
              s_base = getBase();
              CInGame::Get().deafUntilMs = PlatTimeMs() + 500;  // the way to the realm and back
              ClickOn(AttribButton(ATTRIB, ATTRIB_ROW_INCREASE));
          }),
          Do([] {
              EXPECT_EQ(getBase(), s_base + 1);
              EXPECT_TRUE(FrameIsVisible(AttribButton(ATTRIB, ATTRIB_ROW_INCREASE)));
              EXPECT_FALSE(FrameIsEnabled(AttribButton(ATTRIB, ATTRIB_ROW_INCREASE)));
          })});
}

TEST_F(BuildDeathTest, AHeroIsEditedUntilHeLeaves) {
    static u32 s_hero, s_agentId;
    const auto getEdited = [] { return UiGet(Dialog(DLG_DECK_BUILDER), UI_MSG_DECK_QUERY_AGENT); };
    Play({
        Do([] {
            u32 index = 0;
            CharCliHeroAdd(s_hero = CharCliAvailableHeroEnum(&index)->hero);
        }),
        Until("he has joined", [] { return PartyCliGetHero(0, 0) && AvValidate(PartyCliGetHero(0, 0)->agentId); }),
        Do([] { FrameBroadcastMsg(UI_MSG_DECK_OPEN, &(s_agentId = PartyCliGetHero(0, 0)->agentId)); }, 4),
        Do([=] {
            EXPECT_EQ(getEdited(), s_agentId);
            EXPECT_TRUE(FindSkillEntry(DeckSkills(DECK_SKILLS_LIST), 17));  // of every profession
            const FrameId listId = Below(Dialog(DLG_DECK_BUILDER), {DECK_CHILD_PROFESSION});
            FrameNotify(listId, CTL_DROPLIST_NOTIFY_SELECT, CtlDropListGetItemCount(listId) - 1);
        }),
        Until("he has the last profession",
              [] { return CharCliAgentGetSecondaryProfession(s_agentId) == CHAR_PROFESSIONS - 1; }),
        Do([] { CharCliHeroRemove(s_hero); }),
        Until("she is edited again", [=] { return getEdited() == Anna(); }),
    });
}

TEST_F(BuildDeathTest, OutsideOfOutpostsTheBuildIsOnlyShown) {
    Play({OpenEditor(), Do([] {
              EXPECT_FALSE(FrameIsEnabled(Below(Dialog(DLG_DECK_BUILDER), {DECK_CHILD_PROFESSION})));
              EXPECT_FALSE(FrameIsEnabled(AttribButton(1, ATTRIB_ROW_DECREASE)));
              EXPECT_TRUE(FrameIsShown(DeckSkills(DECK_SKILLS_LOCKED_NOTICE)));
              u32 mayDrag = 1;
              FrameNotify(DeckSkills(DECK_SKILLS_LIST), GM_CTL_SKILL_LIST_NOTIFY_MAY_DRAG, 0, &mayDrag);
              EXPECT_FALSE(mayDrag);
          })},
         {.mapId = 1});
}

// ---- Gaining skills ----

TEST_F(BuildDeathTest, CapturesAndPlacesAlwaysAnswer) {
    const GameStep offer = Do([] {
        ClientReceive(CharMsgSkillCapture{.bossCount = 1, .bosses = {Anna()}, .skillCount = 2, .skills = {1, 3}});
    });
    const GameStep place = Do([] { ClientReceive(CharMsgSkillPlace{.skill = 1, .agentId = Anna()}); }, 4);
    const auto isSent = []<class Ask>(Ask, auto matches) {
        return Until("the answer", [=] {
            const auto ask = TakeSent<Ask>();
            return ask && matches(*ask);
        });
    };
    Play({
        offer,
        Do([] {
            const FrameId acceptId = FrameGetChild(Dialog(DLG_SKILL_CAPTURE), GM_SK_CHOICE_ACCEPT);
            EXPECT_TRUE(FrameIsEnabled(acceptId));  // the first new one is chosen
            for (const u32 skill : {1, 3}) {        // she knows the other
                FrameSendMsg(FrameGetChild(Dialog(DLG_SKILL_CAPTURE), 3), GM_CTL_SKILL_LIST_MSG_SELECT, skill);
                EXPECT_EQ(FrameIsEnabled(acceptId), skill == 3);
            }
        }),
        Shot("SkillCapture"),
        Press(DLG_SKILL_CAPTURE, GM_SK_CHOICE_ACCEPT),
        isSent(CharAskCapture{}, [](const auto& ask) { return ask.skill == 3; }),
        offer,
        Do([] { FrameClose(Dialog(DLG_SKILL_CAPTURE)); }),
        isSent(CharAskCaptureCancel{}, [](const auto&) { return true; }),
        place,
        Do([] { ClickOn(FrameGetChild(Dialog(DLG_SKILL_PLACE), GM_SK_PLACE_FIRST_SLOT + 5)); }),
        Shot("SkillPlace"),
        Press(DLG_SKILL_PLACE, GM_SK_PLACE_EQUIP),
        isSent(CharAskSkillPlace{}, [](const auto& ask) { return ask.slot == 5; }),
        place,
        Press(DLG_SKILL_PLACE, GM_SK_PLACE_CANCEL),
        isSent(CharAskSkillPlace{}, [](const auto& ask) { return ask.slot == -1; }),
    });
}

TEST_F(BuildDeathTest, ATomeOffersWhatIsUnlockedOfItsProfession) {
    const auto child = [](i32 code) { return FrameGetChild(Dialog(DLG_SKILL_TOME), code); };
    constexpr i32 LIST = 2;
    Play({
        Do([] {
            u32 itemId;
            ItemCliEnumInventoryItems(ItemCliGetPlayerInventoryId(), 1, &itemId);
            ClientReceive(ItemMsgTome{.itemId = itemId, .profession = 1, .isElite = 0});
        }),
        Do([=] {
            for (const u32 skillId : {3, 6, 9})  // elite, plain, of the mender
                ClientReceive(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_SKILL, .unlock = skillId});
            EXPECT_FALSE(FindSkillEntry(child(LIST), 3));
            EXPECT_FALSE(FindSkillEntry(child(LIST), 9));
            EXPECT_FALSE(FrameIsEnabled(child(GM_SK_CHOICE_ACCEPT)));
            FrameSendMsg(child(LIST), GM_CTL_SKILL_LIST_MSG_SELECT, 6);
        }),
        Press(DLG_SKILL_TOME, GM_SK_CHOICE_ACCEPT),
        Until("it is used", [] { return TakeSent<ItemCmdUseTome>().value_or(ItemCmdUseTome{}).skillId == 6; }),
    });
}

TEST_F(BuildDeathTest, ASkillFromATomeGoesOnTheBar) {
    static constexpr u32 NEW_SKILL = 6;
    static u32 s_tomeId;
    static const auto tome = [](i32 code) { return FrameGetChild(Dialog(DLG_SKILL_TOME), code); };
    constexpr i32 LIST = 2;
    Play({
        Do([] {
            Player& player = GetRealmPlayer();
            player.sheet.skills.erase(NEW_SKILL);
            UnlocksAddSkill(player, NEW_SKILL);
            ItemPtr item = MakeItem({GetRealm().world.FindItem(u"Tome")}, 0);
            s_tomeId = item->id;
            ItemsGive(player, std::move(item));
            ClientReceive(CharMsgSkillLearned{.skill = NEW_SKILL, .copies = 0});
        }),
        Until("she has the tome", [] { return ItemCliValidate(s_tomeId); }),
        Do([] { ItemCliUseItem(s_tomeId); }),
        Until("she may choose", [] { return Dialog(DLG_SKILL_TOME) && FindSkillEntry(tome(LIST), NEW_SKILL); }),
        Do([] { FrameSendMsg(tome(LIST), GM_CTL_SKILL_LIST_MSG_SELECT, NEW_SKILL); }, 4),
        Shot("SkillTome"),
        Press(DLG_SKILL_TOME, GM_SK_CHOICE_ACCEPT),
        Until("she may place it", [] { return Dialog(DLG_SKILL_PLACE) != 0; }),
        Do([] { ClickOn(FrameGetChild(Dialog(DLG_SKILL_PLACE), GM_SK_PLACE_FIRST_SLOT + 5)); }, 4),
        Press(DLG_SKILL_PLACE, GM_SK_PLACE_EQUIP),
        Until("it is on her bar",
              [] {
                  u32 skill, copy;
                  CharCliSkillBarGetSkill(Anna(), 5, &skill, &copy);
                  return skill == NEW_SKILL;
              }),
    });
}

// ---- The window about the character ----

TEST_F(BuildDeathTest, TitlesStandInTheOrderOfTheirProgress) {
    static constexpr u32 HIGHEST = 0xFFFFFFFF;
    const auto pages = [] { return FrameGetChild(Dialog(DLG_ATTRIBUTES), ATTRIB_CHILD_PAGES); };
    const auto titles = [=] { return Page(CtlPageGetPageFrame(pages(), ATTRIB_PAGE_TITLES)); };
    const auto earn = [](u32 title, u32 points, u32 tier, u32 nextTierPoints) {
        ClientReceive(CharMsgTitle{.title = title,
                                   .points = points,
                                   .tier = tier,
                                   .nextTierPoints = nextTierPoints,
                                   .maxPoints = 100,
                                   .firstTier = 2,
                                   .barTemplate = TEXT_LITERAL,
                                   .tipTemplate = TEXT_LITERAL});
    };
    const GameStep toggle = Do([] { PressKey('U'); }, 4);
    Play({
        toggle,
        Shot("Factions"),
        Do([=] {
            CtlPageSelectPage(pages(), ATTRIB_PAGE_TITLES);
            earn(0, 10, 1, 100);
            earn(1, 100, 2, HIGHEST);
            earn(2, 50, 1, 100);
            EXPECT_EQ(GetCodes(titles()), (Numbers{1, 2, 0}));
            earn(0, 500, 1, 100);  // more than its tier holds
            EXPECT_EQ(GetCodes(titles()), (Numbers{1, 0, 2}));
            EXPECT_FALSE(FrameIsShown(Below(titles(), {0, 0})));  // it can't be displayed yet
        }),
        Shot("Titles"),
        toggle,
        toggle,
        Do([=] {
            EXPECT_EQ(CtlPageGetSelectedPage(pages()), ATTRIB_PAGE_TITLES);
            ClickOn(Below(titles(), {1}));
        }),
        Until("it is to be displayed", [] { return TakeSent<CharAskTitle>().value_or(CharAskTitle{}).title == 1; }),
        Do([=] { CtlPageSelectPage(pages(), ATTRIB_PAGE_ACCOUNT); }),
        Shot("AccountPage"),
        Do([=] {
            ClientReceive(CharMsgControl{.agentId = 5000});  // who isn't on the map yet
            CtlPageSelectPage(pages(), ATTRIB_PAGE_TITLES);
            earn(0, 20, 1, 100);
        }),
    });
}

TEST_F(BuildDeathTest, OthersSeeTheTitleThatThePlayerChooses) {
    constexpr u32 BOARS = 1, TIER = 5;
    const auto pages = [] { return FrameGetChild(Dialog(DLG_ATTRIBUTES), ATTRIB_CHILD_PAGES); };
    const GameStep choose =
        Do([=] { ClickOn(Below(Page(CtlPageGetPageFrame(pages(), ATTRIB_PAGE_TITLES)), {BOARS})); });
    const auto isShown = [](u32 tier) {
        return Until("the title", [=] { return CharCliPlayerGetDisplayedTitleTier(MissionCliGetPlayerId()) == tier; });
    };
    Play({
        Do([] { GetRealmPlayer().sheet.boars = 30; }),
        Until("she hears of it", [] { return CharCliHasTitle(BOARS); }),
        Do([] { PressKey('U'); }, 4),
        Do([=] { CtlPageSelectPage(pages(), ATTRIB_PAGE_TITLES); }, 4),
        choose,
        isShown(TIER),
        Shot("TitleChosen"),
        choose,
        isShown(0),
    });
}

// ---- Templates ----

FrameId TemplateRow(u32 dialog, u32 index) {
    const FrameId listId = Page(FrameGetChild(Dialog(dialog), TEMPLATES_CHILD_LIST));
    return FrameGetChild(listId, static_cast<i32>(GetCodes(listId).at(index)));
}
template <class Record>
GameStep Open(u32 msgId, Record (*make)()) {
    return Do(
        [=] {
            const Record record = make();
            FrameBroadcastMsg(msgId, &record);
        },
        4);
}
GameStep Type(u32 dialog, i32 code, std::u16string text) {
    return Do([=] {
        FrameSetFocus(FrameGetChild(Dialog(dialog), code));
        TypeText(text);
    });
}
GameStep OpenSave() {
    return Open(
        UI_MSG_TEMPLATE_SAVE_OPEN, +[] {
            return UiMsgTemplateSave{ACCOUNT_TEMPLATE_TYPE_SKILL, Anna(), {}};
        });
}

TEST_F(BuildDeathTest, ASavedTemplateBringsTheBuildBack) {
    static Build s_saved;
    const auto canLoad = [] {
        return FrameIsEnabled(FrameGetChild(Dialog(DLG_TEMPLATES_LOAD_SKILL), TEMPLATES_CHILD_MAIN));
    };
    Play({
        OpenSave(),
        Do([] { TypeText(u"Hunt\\Boars"); }),  // the name is what it waits for
        Shot("TemplateSave"),
        Press(DLG_TEMPLATES_SAVE_SKILL, TEMPLATES_CHILD_MAIN),
        Do([] {
            s_saved = RealmBuild();
            const TemplateData mender{ACCOUNT_TEMPLATE_TYPE_SKILL, {3, 0, 0, {}, {}, {9}}};
            EXPECT_EQ(mender.Save(u"\\Hunt\\A mender"), ACCOUNT_TEMPLATE_SUCCESS);
            CharCliSkillBarSetSkill(Anna(), 0, 17, 0);
            CharCliAttribDecrease(Anna(), 1);
        }),
        Until("the build is another",
              [] { return RealmBuild().bar[0] == 17 && RealmBuild().attribs[1] < s_saved.attribs[1]; }),
        Open(
            UI_MSG_TEMPLATE_LOAD_OPEN,
            +[] {
                return UiMsgTemplateLoad{ACCOUNT_TEMPLATE_TYPE_SKILL, Anna()};
            }),
        Do([] { ClickOn(TemplateRow(DLG_TEMPLATES_LOAD_SKILL, 0)); }),
        Press(DLG_TEMPLATES_LOAD_SKILL, TEMPLATES_CHILD_OPEN),
        Do([=] {  // the folder above, what fits, what doesn't
            ClickOn(TemplateRow(DLG_TEMPLATES_LOAD_SKILL, 2));
            EXPECT_FALSE(canLoad());
        }),
        Do([] { ClickOn(TemplateRow(DLG_TEMPLATES_LOAD_SKILL, 1)); }),
        Shot("TemplateLoad"),
        Press(DLG_TEMPLATES_LOAD_SKILL, TEMPLATES_CHILD_MAIN),
        Until("it is the old one again",
              [] {
                  return std::ranges::equal(RealmBuild().bar, s_saved.bar) &&
                         std::ranges::equal(RealmBuild().attribs, s_saved.attribs);
              }),
    });
}

bool HasTemplate(const char16_t* folder, std::u16string_view name) {
    for (u32 id = 0; AccountCliTemplateEnum(ACCOUNT_TEMPLATE_TYPE_SKILL, folder, &id);)
        if (AccountCliTemplateGetName(id) == name) return true;
    return false;
}

TEST_F(BuildDeathTest, ATypedPathLeadsIntoItsFolderAndNeverOutOfTheStore) {
    const struct {
        const char16_t *typed, *folder, *name;
    } cases[] = {
        {u"Hunt\\Boars", u"\\Hunt\\", u"Boars"},
        {u"hunt\\Wolves", u"\\Hunt\\", u"Wolves"},  // the folder is there by now
        {u"..\\..\\Up", u"\\", u"Up"},
        {u"New\\..\\..\\../../Out", u"\\New\\", u"Out"},
    };
    std::vector<GameStep> steps;
    for (const auto& each : cases) {
        steps.insert(steps.end(), {OpenSave(), Type(DLG_TEMPLATES_SAVE_SKILL, TEMPLATES_CHILD_NAME, each.typed),
                                   Press(DLG_TEMPLATES_SAVE_SKILL, TEMPLATES_CHILD_MAIN),
                                   Do([=] { EXPECT_TRUE(HasTemplate(each.folder, each.name)); })});
    }
    Play(steps);
}

TEST_F(BuildDeathTest, AFileWhoseNameLeadsOutOfTheStoreIsNoTemplate) {
    Play({Do([] {
        constexpr u32 TYPE = ACCOUNT_TEMPLATE_TYPE_SKILL;
        TemplateData{TYPE}.Save(u"\\In\\Own");
        char16_t folder[PATH_CHARS];
        AccountCliTemplateGetFolder(TYPE, ACCOUNT_TEMPLATE_STORE_LOCAL, folder);
        EXPECT_TRUE(std::ofstream(PlatPathToNative(folder) + "/In\\..\\..\\Other.txt"));
        AccountCliTemplateUnload(TYPE);
        AccountCliTemplateLoad(TYPE);
        EXPECT_TRUE(HasTemplate(u"\\In\\", u"Own"));
        EXPECT_FALSE(HasTemplate(u"\\In\\..\\..\\", u"Other"));
    })});
}

TEST_F(BuildDeathTest, EquipmentCanBeSavedOnceTheRealmHasToldIt) {
    Play({Open(
              UI_MSG_TEMPLATE_SAVE_OPEN,
              +[] {
                  return UiMsgTemplateSave{ACCOUNT_TEMPLATE_TYPE_EQUIP, Anna(), {}};
              }),
          Type(DLG_TEMPLATES_SAVE_EQUIP, TEMPLATES_CHILD_NAME, u"Mail"), Until("it can be saved", [] {
              return FrameIsEnabled(Below(Dialog(DLG_TEMPLATES_SAVE_EQUIP), {TEMPLATES_CHILD_MAIN}));
          })});
}

TEST_F(BuildDeathTest, ACodeThatIsTypedWhileTheAnswerIsLateStays) {
    static const TemplateData s_typed{ACCOUNT_TEMPLATE_TYPE_EQUIP, {}, {1, {{ITEM_EQUIP_CHEST, 5, 0, {}, 3}}}};
    const auto field = [] { return Below(Dialog(DLG_TEMPLATES_CODE_EQUIP), {TEMPLATES_CHILD_CODE}); };
    Play({Do([=] {
              const UiMsgTemplateCode open{Anna(), ACCOUNT_TEMPLATE_TYPE_EQUIP, u"", nullptr};
              FrameBroadcastMsg(UI_MSG_TEMPLATE_CODE_OPEN, &open);
              FrameSetFocus(field());
              TypeText(s_typed.Encode());
          }),
          Until("the answer", [] { return ItemCliHasPvpInfo(ItemCliGetPlayerInventoryId()); }), Do([=] {
              char16_t text[100];
              CtlEditGetText(field(), arrsize(text), text);
              EXPECT_EQ(std::u16string(text), s_typed.Encode());
          })});
}

TEST_F(BuildDeathTest, AStrangersCodeIsShownPassedOnAndSaved) {
    static constexpr u32 SKILL = ACCOUNT_TEMPLATE_TYPE_SKILL, EQUIP = ACCOUNT_TEMPLATE_TYPE_EQUIP;
    const struct {
        TemplateData data;
        u32 codeDialog, saveDialog;
    } cases[] = {
        {{SKILL, {1, 1, 3, {1, 1, CHAR_ATTRIBS - 1}, {31, 31, 0}, {SKILLS - 1, 3068, 411, 2, 2, 1000}}},
         DLG_TEMPLATES_CODE_SKILL,
         DLG_TEMPLATES_SAVE_SKILL},
        {{EQUIP, {}, {2, {{2, ITEM_PVP_ITEM_COUNT - 1, 3, {0, 1, ITEM_PVP_UNLOCK_COUNT - 1}, 15}, {8, 1, 0, {}, 0}}}},
         DLG_TEMPLATES_CODE_EQUIP,
         DLG_TEMPLATES_SAVE_EQUIP},
    };
    std::vector<GameStep> steps{OpenSave()};  // of her own build: what is saved then is the stranger's
    for (const auto& each : cases) {
        const GameStep open = Do([=] {
            const std::u16string code = each.data.Encode();
            const UiMsgTemplateCode link{0, each.data.type, code.c_str(), u"<c=@Odd>\x01\x02[%s]"};
            FrameBroadcastMsg(UI_MSG_TEMPLATE_CODE_OPEN, &link);
        });
        const GameStep check = Do([=] {
            u32 id = 0;
            TemplateData saved;
            ASSERT_TRUE(AccountCliTemplateEnum(each.data.type, u"\\", &id));
            ASSERT_EQ(saved.Load(id), ACCOUNT_TEMPLATE_SUCCESS);
            const std::u16string code = saved.Encode();
            EXPECT_TRUE(code == each.data.Encode());
        });
        steps.insert(
            steps.end(),
            {open, Press(each.codeDialog, TEMPLATES_CHILD_MAIN), Press(each.codeDialog, TEMPLATES_CHILD_CHAT),
             Press(each.codeDialog, TEMPLATES_CHILD_SECOND), Type(each.saveDialog, TEMPLATES_CHILD_NAME, u"Gift"),
             Press(each.saveDialog, TEMPLATES_CHILD_MAIN), check});
    }
    Play(steps);
}

TEST_F(BuildDeathTest, TheLoadDialogOutlivesItsTemplateAndItsHero) {
    static u32 s_hero, s_agentId;
    const auto child = [](i32 code) { return FrameGetChild(Dialog(DLG_TEMPLATES_LOAD_SKILL), code); };
    const auto canLoad = [=] { return FrameIsEnabled(child(TEMPLATES_CHILD_MAIN)); };
    const auto saveBuildOf = [](u32 agentId) {
        TemplateData{ACCOUNT_TEMPLATE_TYPE_SKILL, TemplatesSkillDataFromAgent(agentId)}.Save(u"\\His");
    };
    const GameStep select =
        Do([] { FrameNotify(TemplateRow(DLG_TEMPLATES_LOAD_SKILL, 0), CTL_FRAME_LIST_ITEM_NOTIFY_SELECT); });
    Play({
        Do([] {
            u32 index = 0;
            CharCliHeroAdd(s_hero = CharCliAvailableHeroEnum(&index)->hero);
        }),
        Until("he has joined", [] { return PartyCliGetHero(0, 0) && AvValidate(PartyCliGetHero(0, 0)->agentId); }),
        Do([=] { saveBuildOf(s_agentId = PartyCliGetHero(0, 0)->agentId); }),
        Open(
            UI_MSG_TEMPLATE_LOAD_OPEN,
            +[] {
                return UiMsgTemplateLoad{ACCOUNT_TEMPLATE_TYPE_SKILL, s_agentId};
            }),
        select,
        Do([=] {
            EXPECT_TRUE(canLoad());
            TemplateData{ACCOUNT_TEMPLATE_TYPE_SKILL}.Save(u"\\His");
            EXPECT_FALSE(canLoad());
            saveBuildOf(s_agentId);
            CtlBtnClick(child(TEMPLATES_CHILD_RELOAD));
            EXPECT_FALSE(canLoad());
        }),
        select,
        Do([=] {
            EXPECT_TRUE(canLoad());
            CharCliHeroRemove(s_hero);
        }),
        Until("it says that he has left", [=] { return child(TEMPLATES_CHILD_POPUP) != 0; }),
        Do([=] { EXPECT_FALSE(canLoad()); }),
    });
}

TEST_F(BuildDeathTest, TemplatesAreRenamedDeletedAndTyped) {
    const auto page = [](i32 code) {
        return FrameGetChild(CtlPageGetPageFrame(Below(Dialog(DLG_TEMPLATES_MANAGE), {0}), 0), code);
    };
    const GameStep selectFirst =
        Do([=] { ClickOn(FrameGetRelative(Page(page(TEMPLATES_CHILD_LIST)), FRAME_REL_CHILD_FIRST)); });
    const auto firstName = [] {
        u32 id = 0;
        return std::u16string(
            AccountCliTemplateEnum(ACCOUNT_TEMPLATE_TYPE_SKILL, u"\\", &id) ? AccountCliTemplateGetName(id) : u"");
    };
    const auto canApply = [] {
        return FrameIsEnabled(FrameGetChild(Dialog(DLG_TEMPLATES_CODE_SKILL), TEMPLATES_CHILD_MAIN));
    };
    Play({
        Do([] {
            TemplateData{ACCOUNT_TEMPLATE_TYPE_SKILL, TemplatesSkillDataFromAgent(Anna())}.Save(u"\\Old");
        }),
        Open(
            UI_MSG_TEMPLATE_MANAGE_OPEN, +[]() -> u32 { return ACCOUNT_TEMPLATE_TYPES; }),
        selectFirst,
        Do([=] { CtlBtnClick(page(TEMPLATES_CHILD_SECOND)); }),
        Do([] { TypeText(u"New"); }),
        Shot("TemplateRename"),
        Do([=] {
            PressKey(KEY_ESCAPE);
            EXPECT_FALSE(page(TEMPLATES_CHILD_POPUP));
            EXPECT_FALSE(firstName() == u"New");
            CtlBtnClick(page(TEMPLATES_CHILD_SECOND));
        }),
        Do([=] {
            PressKey(KEY_ENTER);
            EXPECT_TRUE(page(TEMPLATES_CHILD_POPUP)) << "there is no name yet";
            TypeText(u"New");
            PressKey(KEY_ENTER);
            EXPECT_TRUE(firstName() == u"New");
        }),
        selectFirst,
        Do([=] {
            CtlBtnClick(page(TEMPLATES_CHILD_MAIN));
            EXPECT_TRUE(firstName().empty());
            CtlBtnClick(page(TEMPLATES_CHILD_CLOSE));
            EXPECT_FALSE(Dialog(DLG_TEMPLATES_MANAGE));
        }),
        Open(
            UI_MSG_TEMPLATE_CODE_OPEN,
            +[] {
                return UiMsgTemplateCode{Anna(), ACCOUNT_TEMPLATE_TYPE_SKILL, u"", nullptr};
            }),
        Do([=] { EXPECT_TRUE(canApply()); }),
        Shot("TemplateCode"),
        Do([] { CtlEditSetText(FrameGetChild(Dialog(DLG_TEMPLATES_CODE_SKILL), TEMPLATES_CHILD_CODE), u""); }),
        Type(DLG_TEMPLATES_CODE_SKILL, TEMPLATES_CHILD_CODE, u"no code"),
        Do([=] {
            EXPECT_FALSE(canApply());
            CtlEditSetText(FrameGetChild(Dialog(DLG_TEMPLATES_CODE_SKILL), TEMPLATES_CHILD_CODE), u"");
            const TemplateData own{ACCOUNT_TEMPLATE_TYPE_SKILL, TemplatesSkillDataFromAgent(Anna())};
            TypeText(u' ' + std::u16string(own.Encode()) + u' ');  // with what stood around it
            EXPECT_TRUE(canApply());
            PressKey(KEY_ESCAPE);
            EXPECT_FALSE(FrameGetFocus());
            PressKey(KEY_ESCAPE);
            EXPECT_FALSE(Dialog(DLG_TEMPLATES_CODE_SKILL));
        }),
    });
}

TEST_F(BuildDeathTest, ASkillThatWasClickedOnComesAlongAtOnce) {
    static constexpr u32 SPARE_SKILL = 17;
    Play({Do([] { PrefSetValue(PREF_VALUE_SKILL_LIST_VIEW_MODE, SKILL_LIST_VIEW_SMALL_ICONS); }), OpenEditor(), Do([] {
              PrefSetFlag(PREF_FLAG_DECK_ATTRIBUTES, false);
              PrefSetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD, SKILL_LIST_SORT_ELITE);
          }),
          Do([] { ClickOn(FindSkillEntry(DeckSkills(DECK_SKILLS_LIST), SPARE_SKILL)); }, 12),
          Do(
              [] {
                  const Coord2f from = GetMiddle(FindSkillEntry(DeckSkills(DECK_SKILLS_LIST), SPARE_SKILL)),
                                to = GetMiddle(FrameGetChild(DeckSkills(DECK_SKILLS_BAR), 2));
                  EventMouse press = MakeMouseEvent(from, 0, true);
                  press.flags = EVENT_MOUSE_DOUBLE_CLICK;  // 0.4 s after the click, in the same place
                  PointAt(from);
                  MouseOnDownEvent(press);
                  EXPECT_TRUE(FrameDragDropIsActive()) << "nothing comes along";
                  PointAt(to, true);
                  MouseOnUpEvent(MakeMouseEvent(to, 0, false));
              },
              30),
          Do([] { EXPECT_EQ(RealmBuild().bar[2], SPARE_SKILL); })});
}

}  // namespace
