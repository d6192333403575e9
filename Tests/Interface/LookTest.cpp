#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlScroll.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Account/AccountWire.h"
#include "Game/Account/AcctCli.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Interface/Talking.h"
#include "Realm/Game/Items.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/MarpConfirmRemoval.h"
#include "Windows/Look/GmLookInternal.h"

namespace {

using LookDeathTest = InGameDeathTest;

constexpr CInGame::Options LARGE{.dims = {1024, 768}};

FrameId In(u32 dialog, i32 child) {
    return FrameGetChild(DialogGetFrame(GetGameView(), dialog), child);
}
void Click(u32 dialog, i32 child) {
    CtlBtnClick(In(dialog, child));
}
void Answer(FrameId boxId, i32 button) {
    CtlBtnClick(FrameGetChild(boxId, button));
}

// ---- Dyes ----

u32 FindDye(u32 color) {  // 0: she has none
    u32 itemIds[100], components;
    const u32 count = ItemCliEnumInventoryItems(ItemCliGetPlayerInventoryId(), arrsize(itemIds), itemIds);
    for (const u32 itemId : std::span(itemIds, count))
        if (ItemCliGetData(itemId)->type == ITEM_TYPE_DYE && ItemCliGetDyeColor(itemId, &components) == color)
            return itemId;
    return 0;
}
u32 GetChest() {
    u32 isActive;
    return ItemCliGetEquippedItem(ItemCliGetPlayerInventoryId(), ITEM_EQUIP_CHEST, &isActive);
}
FrameId GetDyeSlot(i32 slot) {
    return In(DLG_DYE, DYE_CHILD_SLOTS + slot);
}
FrameId GetInventory() {
    return DialogGetFrame(GetGameView(), DLG_INVENTORY);
}
FrameId GetCell(u32 itemId) {  // in the backpack
    return FrameGetChild(FrameGetChild(GetInventory(), 0),
                         INV_BAG_CHILD_CELLS + static_cast<i32>(ItemCliGetItemCell(itemId)));
}
void DropDye(i32 slot, u32 itemId) {
    DragMouse(GetMiddle(GetCell(itemId)), GetMiddle(GetDyeSlot(slot)));
}
u32 GetWarning() {
    TArray<char16_t> coded;
    CtlTextGetCodedText(In(DLG_DYE, DYE_CHILD_WARNING), &coded);
    for (const u32 text : {56400, 56450, 56451, 56452, 56453})
        if (std::u16string_view(coded.Data()) == TextEncodeId(text)) return text;
    return 0;
}

constexpr u32 RED = 5, BLUE = 2;

TEST_F(LookDeathTest, DyesAPieceOfArmour) {
    static u32 s_oldColor;
    Play({Do([] {
              ItemsGive(GetRealmPlayer(), MakeItem({GetRealm().world.FindItem(u"BlueDye"), 1}, 0));
          }),
          Until("she has a blue dye", [] { return FindDye(BLUE) != 0; }),
          Do([] { FrameSendMsg(DialogShow(GetGameView(), DLG_INVENTORY, true), INV_MSG_OPEN_BAG, 0); }), Do([] {
              s_oldColor = ItemCliGetData(GetChest())->color;
              EXPECT_TRUE(GmDyeCanDyeItem(GetChest()));
              EXPECT_FALSE(GmDyeCanDyeItem(FindDye(RED)));
              DoubleClickOn(GetCell(FindDye(RED)));
              ClickOn(FrameGetChild(FrameGetChild(GetInventory(), INV_CHILD_EQUIPMENT),
                                    INV_EQUIPMENT_CHILD_SLOTS + ITEM_EQUIP_CHEST));
          }),
          Do([] {
              EXPECT_TRUE(FrameIsEnabled(In(DLG_DYE, DYE_CHILD_APPLY)));
              DropDye(1, FindDye(RED));  // there are two of them
              EXPECT_EQ(GetWarning(), 56453u);
              DropDye(3, FindDye(RED));
              EXPECT_FALSE(GmCtlItemGetItem(GetDyeSlot(1)));
              EXPECT_TRUE(GmCtlItemGetItem(GetDyeSlot(0)));
              DropDye(0, FindDye(BLUE));
              DropDye(2, FindDye(BLUE));
              EXPECT_FALSE(GmCtlItemGetItem(GetDyeSlot(0)));
              EXPECT_EQ(GetWarning(), 0u);
          }),
          Shot("Dye"), Do([] { Click(DLG_DYE, DYE_CHILD_APPLY); }),
          Until("the colour is another one", [] { return ItemCliGetData(GetChest())->color != s_oldColor; }), Do([] {
              EXPECT_EQ(DyeColorCounts(ItemCliGetData(GetChest())->color), DyeColorCounts(RED | BLUE << 4));
              EXPECT_FALSE(FindDye(BLUE));
              EXPECT_EQ(ItemCliGetQuantity(FindDye(RED)), 1u);
          })},
         LARGE);
}

TEST(Dye, CountsColorsInAnyOrder) {
    EXPECT_EQ(DyeColorCounts(0), 0u);
    EXPECT_EQ(DyeColorCounts(0x0252), DyeColorCounts(0x0522));
    EXPECT_NE(DyeColorCounts(0x0252), DyeColorCounts(0x0552));
}

// ---- The stylist ----

u32 GetLook() {  // as everybody sees it
    return CharCliClassGetData(CHAR_CLASS_PLAYER + MissionCliGetPlayerId())->appearance;
}
void Pick(u32 picker, u32 index) {
    FrameNotify(In(DLG_HAIR_STYLE, STYLIST_CHILD_PICKERS + static_cast<i32>(picker)), LOOK_PICKER_NOTIFY_PICK, index);
}

TEST_F(LookDeathTest, TheStylistTakesAVoucherForANewLook) {
    static u32 s_look;
    Play({TalkTo(u"Stylist"), Until("the stylist", [] { return DialogGetFrame(GetGameView(), DLG_HAIR_STYLE) != 0; }),
          Do(
              [] {
                  s_look = GetLook();
                  EXPECT_FALSE(FrameIsEnabled(In(DLG_HAIR_STYLE, STYLIST_CHILD_APPLY)));
                  const u32 style = CharCliAppearanceGet(CHAR_APPEARANCE_HAIR_STYLE, s_look);
                  Pick(0, style ^ 1);
                  EXPECT_TRUE(FrameIsEnabled(In(DLG_HAIR_STYLE, STYLIST_CHILD_APPLY)));
                  Pick(0, style);
                  EXPECT_FALSE(FrameIsEnabled(In(DLG_HAIR_STYLE, STYLIST_CHILD_APPLY)));
                  Pick(0, style ^ 1);
                  Pick(1, 5);
              },
              60),
          Shot("Stylist"), Do([] {
              Click(DLG_HAIR_STYLE, STYLIST_CHILD_APPLY);
              Answer(In(DLG_HAIR_STYLE, STYLIST_CHILD_ASK), DLG_MSG_CHILD_BTN_6);
              EXPECT_FALSE(DialogGetFrame(GetGameView(), DLG_HAIR_STYLE));
          }),
          Until("everybody sees it", [] { return GetLook() != s_look; }),
          Do(
              [] {
                  EXPECT_EQ(CharCliAppearanceGet(CHAR_APPEARANCE_HAIR_COLOR, GetLook()), 5u);
                  EXPECT_EQ(GetRealmPlayer().sheet.appearance, GetLook());
                  EXPECT_EQ(LookGetOwn(), GetLook());
                  EXPECT_EQ(AccountCliGetCountFree(ACCOUNT_COUNT_STYLIST), 2u);
              },
              10)},
         LARGE);
}

TEST(Stylist, ShowsHairColoursOnHairThatHasSome) {
    const auto sample = [](u32 style, u32 slot) {
        const u32 base =
            LookReplace(CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, 3), CHAR_APPEARANCE_HAIR_STYLE, style);
        return CharCliAppearanceGet(CHAR_APPEARANCE_HAIR_STYLE, StylistGetSample(base, slot, 2));
    };
    EXPECT_EQ(sample(4, CHAR_APPEARANCE_HAIR_COLOR), 3u);
    EXPECT_EQ(sample(4, CHAR_APPEARANCE_FACE), 4u);
    EXPECT_EQ(sample(9, CHAR_APPEARANCE_HAIR_COLOR), 9u);
}

// ---- Mercenaries ----

TEST_F(LookDeathTest, AMercenaryIsMadeAndDismissed) {
    static constexpr auto pick = [](u32 slot) {
        FrameNotify(In(DLG_MERCENARY_ROSTER, MERCENARY_CHILD_PICKER), LOOK_PICKER_NOTIFY_PICK, slot);
    };
    static constexpr auto isEnabled = [](i32 child) { return FrameIsEnabled(In(DLG_MERCENARY_ROSTER, child)); };
    constexpr u32 QUAY = 2;
    Play({Do([] {
              GetRealmPlayer().account->holdings.features[118] = 3;
              ClientReceive(AccountMsgCount{.entry = 119, .total = 3});
          }),
          TalkTo(u"Recruiter"), Until("the roster", [] { return DialogGetFrame(GetGameView(), DLG_MERCENARY_ROSTER); }),
          Do(
              [] {
                  pick(1);
                  FrameNotify(In(DLG_MERCENARY_ROSTER, MERCENARY_CHILD_CHATTER), CTL_SCROLL_NOTIFY_LINE_FORWARD);
              },
              40),
          Shot("MercenaryFree"),
          Do(
              [] {
                  EXPECT_FALSE(isEnabled(MERCENARY_CHILD_RELEASE));
                  Click(DLG_MERCENARY_ROSTER, MERCENARY_CHILD_CREATE);
                  const auto created = TakeSent<CharAskMercenary>();
                  EXPECT_EQ(std::pair(created->hero, created->chatter),
                            std::pair(HERO_MERCENARY + 1, MERCENARY_CHATTERS));
              },
              60),
          Shot("Mercenaries"), Do([] {
              EXPECT_FALSE(isEnabled(MERCENARY_CHILD_CREATE));
              pick(2);  // she serves already
              EXPECT_FALSE(isEnabled(MERCENARY_CHILD_CREATE) || isEnabled(MERCENARY_CHILD_RELEASE));
              pick(1);
              Click(DLG_MERCENARY_ROSTER, MERCENARY_CHILD_RELEASE);
              constexpr i32 CHILD_NAME = 1, CHILD_ACCEPT = 2;
              const FrameId confirmId = In(DLG_MERCENARY_ROSTER, MERCENARY_CHILD_CONFIRM);
              for (const char16_t* const name : {u"anna", u" anna  of the TARN"}) {
                  EXPECT_FALSE(FrameIsEnabled(FrameGetChild(confirmId, CHILD_ACCEPT)));
                  CtlEditSetText(FrameGetChild(confirmId, CHILD_NAME), name);
                  FrameNotify(FrameGetChild(confirmId, CHILD_NAME), CTL_EDIT_NOTIFY_CHANGED);
              }
          }),
          Shot("MercenaryGoes"), Do([] {
              Answer(In(DLG_MERCENARY_ROSTER, MERCENARY_CHILD_CONFIRM), 2);
              EXPECT_EQ(TakeSent<CharAskMercenary>()->chatter, 0u);
              EXPECT_TRUE(isEnabled(MERCENARY_CHILD_CREATE));
          })},
         {.mapId = QUAY, .dims = LARGE.dims});
}

// ---- Items on the marketplace ----

TEST_F(LookDeathTest, AsksBeforeSomethingLeavesTheMarketplace) {
    static constexpr i32 CHILD_YES = 0, CHILD_NO = 1;
    static constexpr auto equip = [](i32 answer) {
        GmItemRequestEquip(GetChest(), CharCliAgentGetControlled());
        const FrameId askId = FrameGetChild(GetGameView(), CONTROL_ASK_EQUIP);
        ASSERT_TRUE(askId);
        EXPECT_FALSE(TakeSent<CharAskEquip>());
        Answer(askId, answer);
        EXPECT_FALSE(FrameIsValid(askId));
    };
    Play({Do([] {
              MarpSetListedHook([](u32 itemId) { return itemId == GetChest(); });
              equip(CHILD_NO);
              EXPECT_FALSE(TakeSent<CharAskEquip>());
              equip(CHILD_YES);
              EXPECT_TRUE(TakeSent<CharAskEquip>());

              GmItemRequestMove(GetChest(), 0, ITEM_CELL_ANY, false);
              EXPECT_FALSE(TakeSent<CharAskUnequip>());
              Answer(FrameGetChild(GetGameView(), CONTROL_ASK_MOVE), CHILD_YES);
              EXPECT_TRUE(TakeSent<CharAskUnequip>());
              MarpConfirmRemoval(GetGameView(), CONTROL_ASK_EQUIP, {GetChest(), 0, MARP_REMOVAL_USE});
          }),
          Shot("Marketplace")},
         LARGE);
}

}  // namespace
