#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharCliTitle.h"
#include "Game/Friend/Friend.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Party/PartyCli.h"
#include "Game/RealmPlay.h"
#include "Game/UiMsg.h"
#include "Interface/RandomRuns.h"
#include "Interface/Talking.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Quests.h"

// A window that has been open all the time shows the same as one that is opened afresh, whatever has happened
// meanwhile.

namespace {

struct Window {
    const char* name;
    u32 dialog;
    const char16_t* person = nullptr;  // who opens it
};
constexpr u32 PARTY_WINDOW = DLGS;
constexpr Window WINDOWS[] = {
    {"Attributes", DLG_ATTRIBUTES},
    {"DeckBuilder", DLG_DECK_BUILDER},
    {"Friends", DLG_FRIENDS},
    {"Guild", DLG_GUILD},
    {"Inventory", DLG_INVENTORY},
    {"InvAccount", DLG_INV_ACCOUNT},
    {"InvAggregate", DLG_INV_AGGREGATE},
    {"MapWindow", DLG_MAP_WINDOW},
    {"PartyMinions", DLG_PARTY_MINIONS},
    {"PartySearch", DLG_PARTY_SEARCH},
    {"Quest", DLG_QUEST},
    {"Party", PARTY_WINDOW},
    {"Merchant", DLG_VENDOR, u"Merchant"},
    {"Trader", DLG_VENDOR, u"Trader"},
    {"Crafter", DLG_VENDOR, u"Crafter"},
};

FrameId GetFrame(const Window& window) {
    return window.dialog == PARTY_WINDOW ? FrameGetChild(GetGameView(), CONTROL_PARTY_MAIN)
                                         : DialogGetFrame(GetGameView(), window.dialog);
}
void Open(const Window& window) {
    constexpr u32 OWN_PARTY = 0;
    for (u32 dialog = 0; dialog < DLGS; ++dialog)
        DialogShow(GetGameView(), dialog, false);
    if (window.dialog == PARTY_WINDOW)
        FrameBroadcastMsg(UI_MSG_PARTY_CHANGED, &OWN_PARTY);
    else if (!window.person)
        DialogShow(GetGameView(), window.dialog, true);
}

// ---- What happens ----

CTestPlayer* s_other;  // who is on the same map

u32 PickThing(CChance& chance) {  // 0: there is none
    std::vector<u32> things;
    for (const Place& place : GetRealmPlayer().sheet.inventory.GetPlaces())
        if (const ItemPtr& item = GetRealmPlayer().sheet.inventory.At(place); item && ItemCliValidate(item->id))
            things.push_back(item->id);
    return things.empty() ? 0 : chance.Pick(things);
}
u32 PickAgent(CChance& chance) {  // himself, or a hero
    std::vector<u32> agents{GetRealmPlayer().agent->id};
    for (const auto& companion : GetRealmPlayer().companions)
        agents.push_back(companion.agentId);
    return chance.Pick(agents);
}
u32 PickSkill(CChance& chance) {
    std::vector<u32> skills{0};
    for (u32 cursor = 0, skill, count; CharCliSkillEnumOwned(&cursor, &skill, &count);)
        skills.push_back(skill);
    return chance.Pick(skills);
}

i32 PickQuest(CChance& chance) {  // of his log
    std::vector<i32> quests;
    for (u32 cursor = 0;;) {
        const i32 quest = CharCliQuestEnum(&cursor);
        if (quest == QUEST_NONE) return quests.empty() ? quest : chance.Pick(quests);
        quests.push_back(quest);
    }
}

struct Deed {
    const char* name;
    void (*act)(CChance& chance);
};
constexpr Deed DEEDS[] = {
    {"gift",
     [](CChance& chance) {
         const ItemKind& kind = chance.Pick(GetRealm().world.items);
         const u32 quantity = kind.flags & ITEM_FLAG_STACKABLE ? 1 + chance.Below(60) : 1;
         ItemsGive(GetRealmPlayer(), MakeItem({&kind, quantity}, GetRealmPlayer().sheet.build.primary));
     }},
    {"gold", [](CChance& chance) { ItemsAddGold(GetRealmPlayer(), static_cast<i32>(chance.Below(3000))); }},
    {"poverty",
     [](CChance&) { ItemsAddGold(GetRealmPlayer(), -static_cast<i32>(GetRealmPlayer().sheet.inventory.gold)); }},
    {"destroy",
     [](CChance& chance) {
         if (const u32 thing = PickThing(chance)) ItemCliDestroyItem(thing);
     }},
    {"move",
     [](CChance& chance) {
         if (const u32 thing = PickThing(chance)) ItemCliMoveItem(thing, chance.Below(6), chance.Below(10));
     }},
    {"wear",
     [](CChance& chance) {
         if (const u32 thing = PickThing(chance)) CharCliEquipItem(thing);
     }},
    {"take off",
     [](CChance& chance) { CharCliUnequipItem(chance.Below(ITEM_EQUIP_SLOTS), ItemCliGetBagId(0), chance.Below(20)); }},
    {"weapon set", [](CChance& chance) { CharCliRequestWeaponSet(chance.Below(4)); }},
    {"bag",
     [](CChance& chance) {
         const u32 thing = PickThing(chance);
         if (thing && ItemCliGetData(thing)->type == ITEM_TYPE_BAG) ItemCliEquipBag(thing, -1);
     }},
    {"exchange bags", [](CChance& chance) { ItemCliExchangeBags(chance.Below(5), chance.Below(5)); }},
    {"experience", [](CChance& chance) { BuildGainExperience(GetRealmPlayer(), chance.Below(5000)); }},
    {"learn", [](CChance& chance) { BuildLearn(GetRealmPlayer(), 1 + chance.Below(60)); }},
    {"raise", [](CChance& chance) { CharCliAttribIncrease(PickAgent(chance), chance.Below(CHAR_ATTRIBS)); }},
    {"lower", [](CChance& chance) { CharCliAttribDecrease(PickAgent(chance), chance.Below(CHAR_ATTRIBS)); }},
    {"skill",
     [](CChance& chance) {
         CharCliSkillBarSetSkill(PickAgent(chance), chance.Below(CHAR_SKILL_HOTKEYS), PickSkill(chance), 0);
     }},
    {"swap skills",
     [](CChance& chance) {
         CharCliSkillBarSwap(PickAgent(chance), chance.Below(CHAR_SKILL_HOTKEYS), chance.Below(CHAR_SKILL_HOTKEYS));
     }},
    {"secondary", [](CChance& chance) { CharCliSetSecondaryProfession(PickAgent(chance), chance.Below(7)); }},
    {"title", [](CChance& chance) { CharCliSetDisplayedTitle(chance.Below(TITLES)); }},
    {"hero", [](CChance& chance) { CharCliHeroAdd(1 + chance.Below(5)); }},
    {"no hero", [](CChance& chance) { CharCliHeroRemove(1 + chance.Below(5)); }},
    {"quest", [](CChance& chance) { QuestAccept(GetRealmPlayer(), chance.Pick(GetRealm().world.quests)); }},
    {"active quest",
     [](CChance& chance) {
         if (const i32 quest = PickQuest(chance); quest != QUEST_NONE) CharCliQuestSetActive(static_cast<u32>(quest));
     }},
    {"no quest",
     [](CChance& chance) {
         if (const i32 quest = PickQuest(chance); quest != QUEST_NONE) CharCliQuestAbandon(static_cast<u32>(quest));
     }},
    {"friend", [](CChance&) { FriendAdd(u"Corin Reedcutter", u"Corin", FRIEND_CATEGORY_FRIEND); }},
    {"guild message", [](CChance& chance) { GuildCliSetMotd(chance.Below(2) ? u"Hello" : u"To the Ring", 1); }},
    {"invitation", [](CChance&) { s_other->Ask(PartyCmdInvitePlayer{.playerNumber = GetRealmPlayer().number}); }},
    {"joining",
     [](CChance&) {
         if (const u32 party = PartyCliGetInvitation(true, 0)) PartyCliAcceptInvitation(party);
     }},
    {"leaving", [](CChance&) { PartyCliLeave(); }},
    {"other's listing",
     [](CChance& chance) {
         s_other->Ask(PartyCmdSearchPost{.type = chance.Below(5), .description = {}, .targetId = 0});
     }},
};

// ---- Two pictures of the same ----

std::vector<GameStep> MakeSteps(CChance& chance) {
    constexpr u32 WINDOWS_A_RUN = 3, DEEDS_A_WINDOW = 12;
    std::vector<GameStep> steps{Do([] {
        const std::string folder = testing::TempDir() + "FreshWindows";
        std::filesystem::create_directories(folder + "/Interface/Pictures");
        setenv("QZ_TESTS", folder.c_str(), true);  // where pictures are kept
        s_other = new CTestPlayer(GetRealm(), u"Corin Reedcutter", 0);
    })};
    for (u32 i = 0; i < WINDOWS_A_RUN; ++i) {
        const Window& window = chance.Pick(WINDOWS);
        const i32 panel = window.dialog == PARTY_WINDOW ? CONTROL_PARTY_MAIN : -1;
        const auto open = [&] {
            steps.push_back(Do([&] { Open(window); }));
            if (window.person) steps.push_back(TalkTo(window.person));
            steps.push_back(Until(window.name, [&] { return GetFrame(window); }));
        };
        open();
        for (u32 deed = 0; deed < DEEDS_A_WINDOW; ++deed)
            steps.push_back(Do([&] {
                const Deed& next = chance.Pick(DEEDS);
                std::fprintf(stderr, "%s, ", next.name);
                next.act(chance);
            }));
        steps.push_back(Do([&] { std::fprintf(stderr, "%s\n", window.name); }, 30));
        steps.push_back(Do([] { setenv("QZ_PICTURES", "new", true); }));
        steps.push_back(Shot(window.name, panel));
        steps.push_back(Do([] { unsetenv("QZ_PICTURES"); }));
        open();
        steps.push_back(Shot(window.name, panel));
    }
    return steps;
}

}  // namespace

TEST_F(RandomRunsDeathTest, OpenWindowsShowTheSameAsFreshOnes) {
    PlayRuns({.dims = {1280, 1024}}, MakeSteps);
}
