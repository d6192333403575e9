#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlPage.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliTourn.h"
#include "Game/Party/PartyCli.h"
#include "Interface/SkillList.h"
#include "Interface/Tour.h"
#include "View/AvApi.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Look/GmLookInternal.h"
#include "Windows/Party/GmSelectMission.h"
#include "Windows/Skill/GmSkLearn.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/WorldMap/GmMapWorld.h"

// Whatever the game can do, a player can meet. Each stop says who stands where, what he does with mouse and keyboard,
// and what he must have seen at the end.

namespace {

enum ESkill : u32 { QUICK_HANDS = 60, SHAPE_OF_A_HOUND };
enum EPlace : u32 { LANDING, HOLLOW, QUAY, SALT_MINE, DRILL_YARD, RING_FIELD, THE_RING, HALL };

FrameId InParty(std::initializer_list<i32> codes) {
    constexpr i32 FORMATION = 1;
    FrameId id = FrameGetChild(FrameGetChild(GetGameView(), CONTROL_PARTY_MAIN), FORMATION);
    for (const i32 code : codes) {
        if (id && FrameHasClass(id, CtlViewProc)) id = CtlViewGetPage(id);
        if (id) id = FrameGetChild(id, code);
    }
    return id;
}
FrameId GetEnterButton() {
    return InParty({0});
}
FrameId GetHardModeButton() {
    return InParty({7, 0});
}
FrameId GetDialog(u32 dialog) {
    return DialogGetFrame(GetGameView(), dialog);
}
FrameId InMissionList(i32 child) {
    const FrameId dialog = GetDialog(DLG_SELECT_MISSION);
    return dialog ? FrameGetChild(dialog, child) : 0;
}
template <u32 map>
FrameId GetMissionEntry() {
    const FrameId list = InMissionList(SELECT_MISSION_CHILD_LIST);
    return list ? CtlFrameListGetItemFrameId(list, map) : 0;
}
FrameId GetAcceptButton() {
    return InMissionList(SELECT_MISSION_CHILD_ACCEPT);
}

FrameId GetSkillToCapture(u32 skill) {
    constexpr i32 LIST = 3;
    const FrameId dialog = GetDialog(DLG_SKILL_CAPTURE);
    return dialog ? FindSkillEntry(FrameGetChild(dialog, LIST), skill) : 0;
}
GameStep ClickIn(u32 dialog, i32 child) {
    return Click([=] { return GetDialog(dialog) ? FrameGetChild(GetDialog(dialog), child) : 0; });
}
// Again and again, as somebody does who can't wait for his anger.
GameStep PressUntilTargetIsMarked(u32 key, u32 state) {
    return Until("a foe that is marked", [=] {
        constexpr u32 FRAMES = 15;
        if (CInGame::Get().frames % FRAMES == 0) PressKey(key);
        return AvGetTarget() && AvGetComboState(AvGetTarget()) == state;
    });
}
bool IsUnder(u32 skill) {
    u32 index = 0;
    while (const CharEffect* const effect = CharCliEnumEffects(CharCliAgentGetControlled(), &index))
        if (effect->skill == skill) return true;
    return false;
}
f32 GetHealth(const Agent& agent) {
    return agent.vitals[VITAL_HEALTH].value / agent.vitals[VITAL_HEALTH].most;
}
u32 GetSkillOnBar(u32 slot) {
    u32 skill, copy;
    CharCliSkillBarGetSkill(CharCliAgentGetControlled(), slot, &skill, &copy);
    return skill;
}

// ---- Company ----

FrameId GetHeroList() {
    constexpr i32 MEMBERS = 8, ROSTER = 0, PLAYERS = 0, HERO_ADD = 3, LIST = 0;
    return InParty({MEMBERS, ROSTER, PLAYERS, static_cast<i32>(MissionCliGetPlayerId()), HERO_ADD, LIST});
}
GameStep ChooseHero(u32 hero) {  // in the list, which is open
    return Until("a hero to choose", [=] {
        const FrameId list = GetHeroList();
        if (!list || !CtlDropListIsOpen(list)) return false;
        const u32 count = CtlDropListGetItemCount(list);
        u32 index = 0;
        while (index < count && CtlDropListGetItemData(list, index) != hero)
            ++index;
        if (index == count) return false;
        const FrameId open = GetChildren(list).back();
        Size2f size;
        FrameGetGeometry(open, nullptr, &size);
        const f32 fromTop = (static_cast<f32>(index) + 0.5f) / static_cast<f32>(count);
        const Coord2f at = FrameMapPoint(open, {size.width / 2, size.height * (1 - fromTop)}, FRAME_ROOT);
        DragMouse(at, at);
        return true;
    });
}
u32 GetHeroAgent(u32 hero) {
    return CharCliHeroFind(hero)->agentId;
}

GameStep ClickOnCompass(Coord2f part) {
    return Do([=] {
        const FrameId compass = FrameGetChild(GetGameView(), CONTROL_COMPASS);
        Size2f size;
        FrameGetGeometry(compass, nullptr, &size);
        const Coord2f at = FrameMapPoint(compass, part * size.width, FRAME_ROOT);
        DragMouse(at, at);
    });
}
constexpr Coord2f COMPASS_MIDDLE{0.5f, 0.6f}, COMPASS_HERO_FLAG{0.46f, 0.08f};

FrameId GetMinionHeader(i32 group) {  // over minions, or spirits
    const FrameId window = GetDialog(DLG_PARTY_MINIONS), view = window ? FrameGetChild(window, 0) : 0;
    const FrameId header = view ? FrameGetChild(CtlViewGetPage(view), group) : 0;
    return header && FrameIsShown(header) ? header : 0;
}

FrameId GetMercenaryButton() {
    return GetDialog(DLG_MERCENARY_ROSTER) ? FrameGetChild(GetDialog(DLG_MERCENARY_ROSTER), MERCENARY_CHILD_CREATE) : 0;
}
FrameId GetCharactersButton() {
    const FrameId root = FrameGetParent(FrameGetParent(GetGameView()));
    const FrameId menu = FrameGetChild(root, UI_ROOT_GAME_MENU);
    return menu ? FrameGetChild(menu, 2) : 0;
}

// ---- Battles ----

GameStep ClickBattle(u32 battleId) {
    constexpr i32 CHILD_LIST = 5;
    return Click([=] {
        const FrameId guide = GetDialog(DLG_PARTY_BATTLE);
        return guide ? CtlFrameListGetItemFrameId(CtlViewGetPage(FrameGetChild(guide, CHILD_LIST)), battleId) : 0;
    });
}

// ---- Deals ----

FrameId GetVendorPages() {
    const FrameId vendor = GetDialog(DLG_VENDOR);
    return vendor ? FrameGetChild(vendor, VN_FRAME_CHILD_PAGES) : 0;
}
GameStep ClickTab(i32 page) {
    return Click([=] { return GetVendorPages() ? FrameGetChild(GetVendorPages(), ~page) : 0; });
}
FrameId OnPage(i32 child) {  // of the vendor's window, that is seen
    const FrameId pages = GetVendorPages();
    return pages ? FrameGetChild(CtlPageGetPageFrame(pages, CtlPageGetSelectedPage(pages)), child) : 0;
}
GameStep ClickOnPage(i32 child) {
    return Click([=] { return OnPage(child); });
}
GameStep ClickInList(i32 list, u32 code) {
    return Click([=] { return OnPage(list) ? CtlFrameListGetItemFrameId(OnPage(list), code) : 0; });
}

// ---- Things ----

constexpr u32 FIRST_FREE_CELL = 12;  // of Anna's backpack
FrameId GetCell(u32 cell) {
    const FrameId backpack = GetDialog(DLG_INVENTORY) ? FrameGetChild(GetDialog(DLG_INVENTORY), 0) : 0;
    return backpack ? FrameGetChild(backpack, INV_BAG_CHILD_CELLS + static_cast<i32>(cell)) : 0;
}
u32 GetWorn(u32 slot) {
    u32 isActive;
    return ItemCliGetEquippedItem(ItemCliGetPlayerInventoryId(), slot, &isActive);
}
u32 GetItemIn(u32 cell) {
    for (const ItemPtr& item : GetRealmPlayer().sheet.inventory.bags[0].cells)
        if (item && ItemCliValidate(item->id) && ItemCliGetItemCell(item->id) == cell) return item->id;
    return 0;
}
GameStep UntilBought() {
    return Until("it is in the backpack", [] { return GetItemIn(FIRST_FREE_CELL) != 0; });
}

GameStep UntilOilIs(u32 left) {
    return Until("there is as much oil in the cask",
                 [=] { return CharCliGetAgentCounter(CharCliAgentGetControlled()) == left; });
}

FrameId GetLockedUpgrade() {  // the page has one group of them, for swords
    const FrameId group = OnPage(5) ? CtlFrameListGetItemFrameId(OnPage(5), 0) : 0;
    for (const ItemPtr& sample : GetRealmPlayer().goods)
        if (const FrameId id = group ? CtlFrameListGetItemFrameId(FrameGetChild(group, 1), sample->id) : 0;
            id && sample->unlockCost)
            return id;
    return 0;
}

// ---- Accounts, and who holds the towns ----

FrameId InLogin(i32 child) {
    const FrameId pregame = UiGameGetScreen(GAME_CHILD_PREGAME);
    const FrameId login = pregame ? FrameGetChild(pregame, PREGAME_CHILD_LOGIN) : 0;
    return login ? FrameGetChild(login, child) : 0;
}
FrameId GetDoubtsAboutAddress() {
    constexpr i32 VALIDATION_ERROR = 14;
    return InLogin(VALIDATION_ERROR);
}
void PlayAllTheSame() {
    constexpr i32 LATER = 3;
    constexpr Coord2f LINK{150, 8};  // in its text
    const Coord2f link = FrameMapPoint(FrameGetChild(GetDoubtsAboutAddress(), LATER), LINK, FRAME_ROOT);
    DragMouse(link, link);
}
FrameId OnWorldMap(i32 child) {
    const FrameId map = FrameGetChild(GetGameView(), CONTROL_WORLD_MAP);
    return map ? FrameGetChild(map, child) : 0;
}
FrameId GetQuayOnMap() {
    return OnWorldMap(WORLD_MAP_CHILD_FIRST_PLACE + static_cast<i32>(QUAY));
}
bool SeesCapeOfHolder() {
    constexpr i32 CAPE = 7;
    const FrameId place = OnWorldMap(WORLD_MAP_CHILD_INFO);
    return place && FrameIsVisible(FrameGetChild(place, CAPE));
}
bool SeesLanguagesOfParties() {
    constexpr i32 LANGUAGES = 10;
    const FrameId search = GetDialog(DLG_PARTY_SEARCH);
    return search && FrameIsVisible(FrameGetChild(search, LANGUAGES));
}

const TourStop STOPS[] = {
    {"Ferry", {.mapId = LANDING}, {Meet(u"Ferryman"), Answer(60379)}, [] { return MissionCliGetMapId() == QUAY; }},

    {"HardMode",
     {.mapId = LANDING},
     {Click(GetHardModeButton), Until("the foes are stronger", PartyCliGetMode), Click(GetEnterButton)},
     [] { return InParty({10}) != 0; }},  // he is asked whether he wants to go alone
    {"FoesLeft",
     {.mapId = LANDING},
     {Click(GetHardModeButton), Until("the foes are stronger", PartyCliGetMode), Click(GetEnterButton),
      Until("he is asked", [] { return InParty({10}) != 0; }), Do([] {}, 12), Press(KEY_ENTER)},  // has read it
     [] { return MissionCliGetMapId() == HOLLOW && CharCliGetObjectiveCount(); }},
    {"NoticeBoard",
     {.mapId = QUAY},
     {Use(62205), Answer(26000), Answer(62209), Answer(62210)},
     [] { return GetDialog(DLG_ANNOUNCEMENT) != 0; }},
    {"MissionList",
     {.mapId = QUAY},
     {Click(GetEnterButton), Until("he may go alone", [] { return InParty({11}) != 0; }), Press(KEY_ENTER),
      Click(GetMissionEntry<DRILL_YARD>), Click(GetAcceptButton)},
     [] { return MissionCliGetMapId() == DRILL_YARD; }},
    {"Hint",
     {.mapId = DRILL_YARD},
     {Meet(u"DrillMaster"), Answer(62215)},
     [] { return FrameGetChild(FrameGetChild(GetGameView(), CONTROL_HINT), 62215) != 0; }},
    {"Sparring",
     {.mapId = DRILL_YARD},
     {Meet(u"DrillMaster"), Answer(62273),
      Until("she is a foe", [] { return AvGetAllegiance(GetRealmAgent(u"DrillMaster").id) == CHAR_ALLEGIANCE_ENEMY; }),
      Press(KEY_SPACE), Until("a blow at her", [] { return GetHealth(GetRealmAgent(u"DrillMaster")) < 1; })},
     [] { return GetHealth(GetRealmAgent(u"DrillMaster")) == 1; }},  // she has had enough
    {"Capture",
     {.mapId = DRILL_YARD},
     {Meet(u"Tove"), Click([] { return GetSkillToCapture(QUICK_HANDS); }),
      ClickIn(DLG_SKILL_CAPTURE, GM_SK_CHOICE_ACCEPT), ClickIn(DLG_SKILL_PLACE, GM_SK_PLACE_FIRST_SLOT + 5),
      ClickIn(DLG_SKILL_PLACE, GM_SK_PLACE_EQUIP)},
     [] { return GetSkillOnBar(5) == QUICK_HANDS; }},
    {"Combo",
     {.mapId = DRILL_YARD, .character = u"Mina Lute", .email = u"troupe@example.org"},
     {Meet(u"StrawMan"), PressUntilTargetIsMarked('1', 1), PressUntilTargetIsMarked('2', 2)},
     [] { return true; }},
    {"Draught",
     {.mapId = DRILL_YARD},
     {Meet(u"Herbwife"), ClickOnPage(0), UntilBought(), Press('I'),
      DoubleClick([] { return GetCell(FIRST_FREE_CELL); })},
     [] { return IsUnder(SHAPE_OF_A_HOUND); }},
    {"Objectives",
     {.mapId = SALT_MINE},
     {Take(u"OilCask"), UntilOilIs(3), Use(62192)},
     [] { return CharCliGetAgentCounter(CharCliAgentGetControlled()) == 2; }},
    {"Minions",
     {.mapId = SALT_MINE},
     {Take(u"OilCask"), UntilOilIs(3), Use(62192), UntilOilIs(2), Use(62192), UntilOilIs(1), Use(62192), UntilOilIs(0),
      Press(KEY_F1 + 6)},
     [] { return GetMinionHeader(4) && GetMinionHeader(5); }},
    {"CarryingHero",
     {.mapId = QUAY},
     {Click(GetHeroList), ChooseHero(1), Until("she comes along", [] { return GetHeroAgent(1) != 0; }),
      Click(GetEnterButton), Until("two may go", [] { return InParty({11}) != 0; }), Press(KEY_ENTER),
      Click(GetMissionEntry<SALT_MINE>), Click(GetAcceptButton),
      Until("the mine", [] { return MissionCliGetMapId() == SALT_MINE && CInGame::IsInGame(); }), Take(u"OilCask"),
      UntilOilIs(3), Press(KEY_DELETE), UntilOilIs(0), ClickOnCompass(COMPASS_HERO_FLAG),
      ClickOnCompass(COMPASS_MIDDLE)},
     [] { return CharCliGetAgentCounter(GetHeroAgent(1)) == 3; }},

    {"Pet",
     {.mapId = QUAY},
     {Meet(u"Tamer"), Answer(62053),
      Until("the hound",
            [] {
                u32 index = 0;
                return CharCliPetEnum(&index) != 0;
            }),
      Press(KEY_F1 + 5)},
     [] { return GetDialog(DLG_PET_COMMANDER_PLAYER) != 0; }},
    {"PetOfHero",
     {.mapId = LANDING},
     {Click(GetHeroList), ChooseHero(4),
      Until("his hound",
            [] {
                u32 index = 0;
                return CharCliPetEnum(&index) != 0;
            }),
      Press(KEY_F1 + 7)},
     [] { return GetDialog(DLG_PET_COMMANDER_HERO) != 0; }},
    {"Mercenary",
     {.mapId = QUAY},
     {Meet(u"Recruiter"), Click(GetMercenaryButton), Press(KEY_ESCAPE), Press(KEY_F1 + 9), Click(GetCharactersButton),
      Until("her brother", [] { return CInGame::ClickPlayAs(u"Bjarne Stonehand"); }),
      Until("the valley", [] { return GetGameView() && CInGame::IsInGame(); }), Click(GetHeroList),
      ChooseHero(HERO_MERCENARY)},
     [] { return GetHeroAgent(HERO_MERCENARY) != 0; }},

    {"Scores",
     {.mapId = RING_FIELD},
     {Click(GetEnterButton), ClickBattle(1), ClickIn(DLG_PARTY_BATTLE, 0),
      Until("the party is in the Ring", [] { return MissionCliGetMapId() == THE_RING && CInGame::IsInGame(); }),
      Press('J')},
     [] { return GetDialog(DLG_SCORE_CHART) != 0; }},
    {"Tournament",
     {.mapId = RING_FIELD},
     {Click(GetEnterButton), ClickBattle(3), ClickIn(DLG_PARTY_BATTLE, 0)},
     [] { return MissionCliGetJoinedTournamentInstance(3) == 1; }},
    {"GuildHall",
     {.mapId = QUAY, .character = u"Tormod Longoar", .email = u"tormod@example.org"},
     {Press('G'), Click([] {
          constexpr i32 CONTENT = 0, TRAVEL = 2;
          const FrameId guild = GetDialog(DLG_GUILD) ? FrameGetChild(GetDialog(DLG_GUILD), CONTENT) : 0;
          return guild ? FrameGetChild(guild, TRAVEL) : 0;
      })},
     [] { return MissionCliGetMapId() == HALL; }},

    {"Dyes",
     {.mapId = QUAY},
     {Meet(u"Dyer"), ClickOnPage(14), ClickOnPage(1)},  // asks the price, and buys
     [] { return GetItemIn(FIRST_FREE_CELL) != 0; }},
    {"RareMaterials",
     {.mapId = QUAY},
     {Meet(u"SaltTrader"), ClickOnPage(14), ClickOnPage(1)},
     [] { return GetItemIn(FIRST_FREE_CELL) != 0; }},
    {"Runes",
     {.mapId = QUAY},
     {Meet(u"RuneTrader"), ClickOnPage(13), ClickOnPage(14), ClickOnPage(1)},  // those for everybody
     [] { return GetItemIn(FIRST_FREE_CELL) != 0; }},
    {"FittedWeapon",
     {.mapId = QUAY},
     {Meet(u"Engraver"), ClickOnPage(1)},
     [] { return ItemCliIsCustomized(GetWorn(ITEM_EQUIP_PRIMARY_HAND)); }},
    {"AccountName",
     {.mapId = QUAY},
     {Meet(u"Engraver"), ClickTab(1), ClickOnPage(3), Type(u"Anna Of The Tarn"),
      Click([] { return FrameGetChild(OnPage(4), 2); })},
     [] { return std::u16string(CharCliGetAccountNameData()->name) == u"Anna Of The Tarn"; }},
    {"UnlockedSkill",
     {.mapId = QUAY},
     {Meet(u"Quartermaster"), ClickOnPage(10), ClickOnPage(1)},  // the first of the menders'
     [] { return !GetRealmPlayer().account->notes[u"UnlockedSkills"].empty(); }},
    {"UnlockedUpgrade",
     {.mapId = QUAY},
     {Meet(u"Quartermaster"), ClickTab(1), ClickOnPage(10), Click(GetLockedUpgrade), ClickOnPage(1)},
     [] { return !GetRealmPlayer().account->notes[u"UnlockedUpgrades"].empty(); }},
    {"UnlockedHero",
     {.mapId = QUAY},
     {Meet(u"Quartermaster"), ClickTab(2), ClickInList(3, 5), ClickOnPage(4)},
     [] { return (CharCliHeroFind(5)->flags & 2) != 0; }},
    {"Costume",
     {.mapId = QUAY},
     {Meet(u"Tailor"), ClickOnPage(0), UntilBought(), Press('I'), DoubleClick([] { return GetCell(FIRST_FREE_CELL); })},
     [] { return GetWorn(ITEM_EQUIP_COSTUME_1) != 0; }},
    {"Whetstone",
     {.mapId = QUAY},
     {Meet(u"Chandler"), ClickOnPage(0), UntilBought(), Press('I'),
      DoubleClick([] { return GetCell(FIRST_FREE_CELL); }), Do([] { ClickOn(GetCell(0)); })},  // an axe
     [] {
         return GetRealmPlayer().sheet.inventory.At({0, 0})->isSharp;
     }},

    {"Holder", {.mapId = QUAY}, {Press('M'), Click(GetQuayOnMap)}, SeesCapeOfHolder},
    {"Trial",
     {.mapId = QUAY, .character = u"Tormod Longoar", .email = u"tormod@example.org"},
     {},
     [] { return FrameGetChild(GetGameView(), CONTROL_ANNOUNCE_POPUP) != 0; }},
    {"Touch",
     {.mapId = LANDING, .character = u"Ylva Thornapple", .email = u"ylva@example.org"},
     {},
     [] { return FrameGetChild(GetGameView(), CONTROL_MOBILE_ACTIONS) != 0; }},
    {"Languages",
     {.mapId = LANDING, .character = u"Edda Larkspur", .email = u"edda@example.org"},
     {Press('P')},
     SeesLanguagesOfParties},
    {"DoubtedAddress",
     {.character = u"Halvard Moss", .email = u"halvard@example.org", .entersGame = false},
     {Until("letters to him come back", GetDoubtsAboutAddress), Do(PlayAllTheSame)},
     [] { return FrameGetChild(UiGameGetScreen(GAME_CHILD_PREGAME), PREGAME_CHILD_CHAR_SELECT) != 0; }},
};

}  // namespace

class TourDeathTest : public InGameDeathTest, public testing::WithParamInterface<TourStop> {};

TEST_P(TourDeathTest, Shows) {
    std::vector<GameStep> steps = GetParam().steps;
    steps.push_back(Until(GetParam().name, GetParam().sees));
    Play(std::move(steps), GetParam().start);
}
INSTANTIATE_TEST_SUITE_P(Stop, TourDeathTest, testing::ValuesIn(STOPS),
                         [](const auto& stop) { return std::string(stop.param.name); });
