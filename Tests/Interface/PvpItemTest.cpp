#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Item/ItemWire.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Net/NetGame.h"
#include "Realm/Game/Items.h"
#include "Windows/Core/GmCtlColorPick.h"
#include "Windows/Item/GmAgentDoll.h"
#include "Windows/PvpItem/PvpItemInternal.h"
#include "Windows/Template/TemplatesInternal.h"

namespace {

using PvpItemDeathTest = InGameDeathTest;

enum EWindow : u32 { CREATE = 1, EQUIP, PAGES, NOTICE, QUESTION = 7 };
enum EPage : u32 { DYE, INSCRIPTIONS = 3, ITEMS, PREFIXES, SUFFIXES };
constexpr u32 PAGE_ONE_HAND = 1, PAGE_CHEST = 4;
constexpr u32 SWORD = 1, AXE = 2, HEAVY = 1;

FrameId In(std::initializer_list<u32> path) {
    FrameId id = DialogGetFrame(GetGameView(), DLG_PVP_ITEM_CREATE);
    for (const u32 code : path) {
        if (id && FrameHasClass(id, CtlViewProc)) id = CtlViewGetPage(id);
        if (id) id = FrameGetChild(id, static_cast<i32>(code));
    }
    return id;
}
u32 GetChoice(u32 page) {
    u32 code = PVP_LIST_NONE;
    FrameSendMsg(In({PAGES, page, ITEMS}), PVP_LIST_MSG_GET_SELECTION, {}, &code);
    return code;
}
u32 GetWorn(u32 slot) {  // its row, 0 none
    u32 isActive;
    const u32 itemId = ItemCliGetEquippedItem(ItemCliGetPlayerInventoryId(), slot, &isActive);
    return itemId ? ItemCliGetPvpItemIndex(itemId) : 0;
}
GameStep Turn(u32 page) {
    return Do([page] { ClickOn(In({PAGES, ~page})); });
}
GameStep UntilReady() {
    return Until("the realm has answered", [] { return In({CREATE}) && FrameIsEnabled(In({CREATE})); });
}

// Anna for battles between players: the summary of a character says what it is.
const CInGame::Options LOGIN{.dims = {1024, 768}, .entersGame = false};
std::vector<GameStep> AsPvpCharacter(std::initializer_list<GameStep> steps) {
    constexpr u32 BYTE_CHAPTER = 28, BYTE_PVP = 29;
    std::vector<GameStep> all{{"the summary",
                               [] {
                                   auto& summary = GetRealm().accounts.Find(u"anna@example.org")->characters[0].summary;
                                   summary[BYTE_CHAPTER] &= 0xF0;
                                   summary[BYTE_PVP] |= 2;
                                   return true;
                               }},
                              {"the login", CInGame::ClickPlay},
                              {"the way into the game", CInGame::IsInGame}};
    all.insert(all.end(), steps);
    return all;
}

TEST_F(PvpItemDeathTest, APvpCharacterMakesItsEquipment) {
    static u32 s_chest;
    Play(AsPvpCharacter({
             Do([] { GmViewTogglePvpItems(GetGameView()); }),
             UntilReady(),
             Shot("PvpItems"),
             Turn(PAGE_ONE_HAND),
             Do([] {
                 EXPECT_NE(GetChoice(PAGE_ONE_HAND), 0u);
                 EXPECT_EQ(GetChoice(PAGE_ONE_HAND), GetWorn(ITEM_EQUIP_PRIMARY_HAND));
                 FrameNotify(In({PAGES, PAGE_ONE_HAND, ITEMS, 1, SWORD}), CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
             }),
             Do([] {
                 EXPECT_EQ(GetChoice(PAGE_ONE_HAND), SWORD);
                 EXPECT_TRUE(FrameIsShown(In({EQUIP})));
                 for (const u32 list : {PREFIXES, SUFFIXES, INSCRIPTIONS})
                     EXPECT_TRUE(FrameIsShown(In({PAGES, PAGE_ONE_HAND, list})));
                 FrameNotify(In({PAGES, PAGE_ONE_HAND, PREFIXES, 1, HEAVY}), CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
             }),
             Shot("PvpItemsUpgrades"),
             Do([] { ClickOn(In({CREATE})); }),
             Until("the sword is another one",
                   [] {
                       return GetRealmPlayer().sheet.inventory.GetWorn(ITEM_EQUIP_PRIMARY_HAND)->upgrades[0] == HEAVY;
                   }),
             Do([] {
                 const Item& sword = *GetRealmPlayer().sheet.inventory.GetWorn(ITEM_EQUIP_PRIMARY_HAND);
                 EXPECT_EQ(sword.GetWeapon().least, sword.kind.weapon.least + 3);
                 Account& account = *GetRealmPlayer().account;
                 Character kept = *account.Find(LOGIN.character);
                 SheetKeep(GetRealmPlayer().sheet, &account, &kept);
                 const Sheet loaded = SheetLoad(GetRealm().world, account, kept).value();
                 EXPECT_EQ(loaded.inventory.GetWorn(ITEM_EQUIP_PRIMARY_HAND)->upgrades[0], HEAVY);
             }),
             UntilReady(),
             Turn(PAGE_CHEST),
             Do([] {
                 s_chest = GetWorn(ITEM_EQUIP_CHEST);
                 ClickOn(In({PAGES, PAGE_CHEST, DYE, 3}));
             }),
             Do([] {
                 EXPECT_EQ(GmCtlColorPickGetSelected(In({PAGES, PAGE_ONE_HAND, DYE})), 3u);  // the pages agree
                 u32 second = 0;
                 const FrameId listId = In({PAGES, PAGE_CHEST, ITEMS, 1});
                 CtlFrameListGetRelatedShownItem(listId, CTL_FRAME_LIST_FIRST, 0, nullptr, &second);
                 CtlFrameListGetRelatedShownItem(listId, CTL_FRAME_LIST_NEXT, second, nullptr, &second);
                 FrameNotify(In({PAGES, PAGE_CHEST, ITEMS, 1, second}), CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
             }),
             Do([] { CtlBtnClick(In({EQUIP})); }),
             Do([] { ClickOn(In({CREATE})); }),
             UntilReady(),
             Shot("PvpItemsMade"),
             Do([] {
                 EXPECT_EQ(GetWorn(ITEM_EQUIP_CHEST), s_chest);  // the new one lies in a bag
                 Inventory& inventory = GetRealmPlayer().sheet.inventory;
                 u32 made = 0;
                 for (const Place& place : inventory.GetPlaces())
                     if (const ItemPtr& item = inventory.At(place); item && place.IsCarried())
                         made += item->kind.flags & ITEM_FLAG_PVP && item->kind.slot == ITEM_EQUIP_CHEST;
                 EXPECT_EQ(made, 1u);
             }),
         }),
         LOGIN);
}

TEST_F(PvpItemDeathTest, WhatWasHardToGetIsDyedOnceItMayGo) {
    constexpr i32 THIRD = 3;
    static const auto getWorn = [] { return GetRealmPlayer().sheet.inventory.GetWorn(ITEM_EQUIP_CHEST); };
    Play(AsPvpCharacter({
             Do([] {
                 constexpr Place CHEST{BAG_WORN, ITEM_EQUIP_CHEST};
                 Player& player = GetRealmPlayer();
                 ItemsDestroy(player, CHEST, 1);
                 ItemsPut(player, CHEST,
                          MakeItem({GetRealm().world.FindItem(u"ClothChest")}, player.sheet.build.primary));
             }),
             Do([] { GmViewTogglePvpItems(GetGameView()); }),
             UntilReady(),
             Turn(PAGE_CHEST),
             Do([] {
                 EXPECT_EQ(GetChoice(PAGE_CHEST), 0u);
                 EXPECT_TRUE(FrameIsShown(In({NOTICE})));
                 ClickOn(In({PAGES, PAGE_CHEST, DYE, THIRD}));
             }),
             Do([] { ClickOn(In({CREATE})); }),
             Shot("PvpItemsAsk"),
             Do([] {
                 EXPECT_FALSE(TakeSent<ItemCmdCreatePvp>());
                 ASSERT_TRUE(In({QUESTION}));
                 CtlBtnClick(FrameGetChild(In({QUESTION}), DLG_MSG_CHILD_BTN_6));
             }),
             Until("it has another colour", [] { return getWorn()->kind.flags & ITEM_FLAG_PVP && getWorn()->color; }),
             UntilReady(),
         }),
         LOGIN);
}

TEST_F(PvpItemDeathTest, AHeroIsArmedByThePvpCharacterWhomHeFollows) {
    static constexpr u32 FIRST_HERO = 1;
    constexpr i32 ROSTER = 0;
    const auto getHeld = [] {
        const auto held = GetRealmPlayer().sheet.heroHands.find(FIRST_HERO);
        return held == GetRealmPlayer().sheet.heroHands.end() ? 0 : ItemGetPvpIndex(*held->second[0]);
    };
    Play(AsPvpCharacter({
             Do([] { GcSendMessage(CharAskHeroAdd{.hero = FIRST_HERO}); }),
             Until("he has come", [] { return GetRealmPlayer().companions.size() == 1; }),
             Do([] { GmViewTogglePvpItems(GetGameView()); }, 10),
             UntilReady(),
             Do([] { FrameSendMsg(In({ROSTER}), POSSE_ROSTER_MSG_SELECT, GetRealmPlayer().companions[0].agentId); }),
             UntilReady(),
             Turn(PAGE_ONE_HAND),
             Do([] {
                 FrameNotify(In({PAGES, PAGE_ONE_HAND, ITEMS, 1, AXE}), CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
             }),
             Do([] { ClickOn(In({CREATE})); }),
             Do([] {
                 if (In({QUESTION})) CtlBtnClick(FrameGetChild(In({QUESTION}), DLG_MSG_CHILD_BTN_6));
             }),
             Until("he holds the axe", [=] { return getHeld() == AXE; }),
             UntilReady(),
             Do([] { EXPECT_NE(GetWorn(ITEM_EQUIP_PRIMARY_HAND), AXE); }),
         }),
         LOGIN);
}

TEST_F(PvpItemDeathTest, OthersHaveNothingToMake) {
    Play({Do([] {
              GmViewTogglePvpItems(GetGameView());
              EXPECT_FALSE(DialogGetFrame(GetGameView(), DLG_PVP_ITEM_CREATE));
              DialogShow(GetGameView(), DLG_PVP_ITEM_CREATE, true);
              EXPECT_FALSE(In({CREATE}));
              // And the realm gives them nothing.
              ItemCliCreatePvpItem(ItemCliGetPlayerInventoryId(), SWORD, {}, 0, ITEM_EQUIP_SLOTS, ITEM_PVP_KEEP);
          }),
          Do([] {}, 10), Do([] {
              Inventory& inventory = GetRealmPlayer().sheet.inventory;
              for (const Place& place : inventory.GetPlaces())
                  EXPECT_FALSE(inventory.At(place) && inventory.At(place)->kind.flags & ITEM_FLAG_PVP);
          })});
}

TEST_F(PvpItemDeathTest, ANewPvpCharacterCanPutOnASavedTemplate) {
    static constexpr u32 TYPE = ACCOUNT_TEMPLATE_TYPE_EQUIP;
    static const auto child = [](i32 code) {
        return FrameGetChild(DialogGetFrame(GetGameView(), DLG_TEMPLATES_LOAD_EQUIP), code);
    };
    Play(AsPvpCharacter({
             Do([] {
                 TemplateData axe{TYPE};
                 axe.equip = {1, {{ITEM_EQUIP_PRIMARY_HAND, AXE, 0, {}, 0}}};
                 axe.Save(u"\\Axe");
                 const UiMsgTemplateLoad load{TYPE, CharCliAgentGetControlled()};
                 FrameBroadcastMsg(UI_MSG_TEMPLATE_LOAD_OPEN, &load);
             }),
             Do([] {
                 const FrameId rowsId = CtlViewGetPage(FrameGetChild(child(TEMPLATES_CHILD_LIST), 0));
                 ClickOn(FrameGetRelative(rowsId, FRAME_REL_CHILD_FIRST));
             }),
             Do([] { CtlBtnClick(child(TEMPLATES_CHILD_MAIN)); }),
             Until("she holds the axe", [] { return GetWorn(ITEM_EQUIP_PRIMARY_HAND) == AXE; }),
         }),
         LOGIN);
}

}  // namespace
