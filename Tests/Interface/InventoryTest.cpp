#include <map>

#include "Base/Time.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/FrInternal.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemWire.h"
#include "Game/Party/PartyCli.h"
#include "Game/Trade/TradeCli.h"
#include "Game/Trade/TradeWire.h"
#include "Game/UiMsg.h"
#include "GameView/GmViewInternal.h"
#include "Graphics/GrDevice.h"
#include "Graphics/ModelInternal.h"
#include "Image/ImgFormat.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Realm/Game/Items.h"
#include "Text/ConstItemWire.h"
#include "Text/ConstKey.h"
#include "View/AvApi.h"
#include "Windows/Hud/GmWeaponBar.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/GmDoll.h"
#include "Windows/Item/GmItemSplit.h"
#include "Windows/Item/GmTradeCart.h"

namespace {

using InventoryDeathTest = InGameDeathTest;

// ---- The windows ----

FrameId GetInventory() {
    return DialogGetFrame(GetGameView(), DLG_INVENTORY);
}
FrameId GetPane(u32 bagSlot) {
    return FrameGetChild(GetInventory(), static_cast<i32>(bagSlot));
}
FrameId GetCell(u32 cell, u32 bagSlot = 0) {
    return FrameGetChild(GetPane(bagSlot), INV_BAG_CHILD_CELLS + static_cast<i32>(cell));
}
FrameId GetBagButton(i32 code) {
    return FrameGetChild(FrameGetChild(GetInventory(), INV_CHILD_BAGS), code);
}
FrameId GetEquipSlot(u32 slot) {
    return FrameGetChild(FrameGetChild(GetInventory(), INV_CHILD_EQUIPMENT),
                         INV_EQUIPMENT_CHILD_SLOTS + static_cast<i32>(slot));
}
GameStep OpenBackpack() {
    return Do([] { FrameSendMsg(DialogShow(GetGameView(), DLG_INVENTORY, true), INV_MSG_OPEN_BAG, 0); });
}

u32 FindItem(u32 fileId) {  // 0: she has none
    u32 itemIds[100];
    const u32 count = ItemCliEnumInventoryItems(ItemCliGetPlayerInventoryId(), arrsize(itemIds), itemIds);
    for (const u32 itemId : std::span(itemIds, count))
        if (ItemCliGetData(itemId)->fileId == fileId) return itemId;
    return 0;
}
FrameId GetCellOf(u32 fileId) {
    return GetCell(ItemCliGetItemCell(FindItem(fileId)));
}
u32 GetItemIn(u32 cell) {
    return GmCtlItemGetItem(GetCell(cell));
}

// ---- What is seen ----

FrameId FindDoll(FrameId parentId) {
    if (FrameHasClass(parentId, GmDollProc)) return parentId;
    for (FrameId id = FrameGetRelative(parentId, FRAME_REL_CHILD_FIRST); id;
         id = FrameGetRelative(parentId, FRAME_REL_CHILD_NEXT, id))
        if (const FrameId found = FindDoll(id)) return found;
    return 0;
}
u32 GroundProc(const FrameHdr* hdr, const void* msg, void* out) {  // in place of the world, which isn't drawn
    if (hdr->msgId == FRAME_MSG_RENDER_3D) GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF30506A);
    return FrameDefProc(hdr, msg, out);
}
std::vector<GrColor> ReadDoll() {  // the pixels where it stands
    const u32 width = GrDeviceGetMetric({}, GR_METRIC_WIDTH), height = GrDeviceGetMetric({}, GR_METRIC_HEIGHT);
    std::vector<GrColor> screen(std::size_t{width} * height), pixels;
    EXPECT_TRUE(GrDeviceReadPixels({}, GR_FORMAT_ARGB8888, {width, height}, screen.data()));
    const Coord2f middle = FrameScreenFraction(GetMiddle(FindDoll(GetInventory())));
    const u32 x = static_cast<u32>(middle.x * static_cast<f32>(width));
    const u32 y = static_cast<u32>((1 - middle.y) * static_cast<f32>(height));
    constexpr u32 REACH = 40;
    for (u32 row = y - REACH; row < y + REACH; ++row)
        pixels.insert(pixels.end(), &screen[row * width + x - REACH], &screen[row * width + x + REACH]);
    return pixels;
}
u32 CountDifferent(const std::vector<GrColor>& a, const std::vector<GrColor>& b) {
    constexpr i32 SLIGHT = 8;
    u32 count = 0;
    for (std::size_t i = 0; i < a.size(); ++i)
        count += std::abs(static_cast<i32>(a[i] >> 8 & 0xFF) - static_cast<i32>(b[i] >> 8 & 0xFF)) > SLIGHT;
    return count;
}

// ---- The mouse ----

EventMouse At(FrameId frameId, bool isHeld, u32 modifiers = 0, Coord2f offset = {}) {
    const Coord2f beside{200, 300};  // the middle of the world is behind the inventory
    EventMouse event = MakeMouseEvent(frameId == GetGameView() ? beside : GetMiddle(frameId) + offset, 0, isHeld);
    event.modifiers = modifiers;
    return event;
}
void Press(FrameId frameId, u32 flags = 0) {
    MouseOnMoveEvent(At(frameId, false));
    EventMouse event = At(frameId, true);
    event.flags = flags;
    MouseOnDownEvent(event);
}
void Click(FrameId frameId, u32 flags = 0) {
    const EventMouse up = At(frameId, false);
    Press(frameId, flags);
    MouseOnUpEvent(up);
}
void DoubleClick(FrameId frameId) {
    Click(frameId);
    Click(frameId, EVENT_MOUSE_DOUBLE_CLICK);
}
void PickUp(FrameId frameId) {
    Press(frameId);
    MouseOnMoveEvent(At(frameId, true, 0, {5, 0}));
}
void LetGo(FrameId frameId, u32 modifiers = 0) {
    MouseOnMoveEvent(At(frameId, true, modifiers));
    MouseOnUpEvent(At(frameId, false, modifiers));
}
void Drag(FrameId fromId, FrameId toId, u32 modifiers = 0) {
    PickUp(fromId);
    LetGo(toId, modifiers);
}

void Type(FrameId editId, const char16_t* text) {
    CtlEditSetText(editId, text);
    FrameNotify(editId, CTL_EDIT_NOTIFY_CHANGED);
}
void AnswerSplit(FrameId dialogId, const char16_t* count) {
    constexpr i32 CHILD_VALUE = 1, CHILD_OK = 3;
    ASSERT_TRUE(dialogId);
    Type(FrameGetChild(dialogId, CHILD_VALUE), count);
    Type(FrameGetChild(dialogId, CHILD_VALUE), u"999");  // more than there is changes nothing
    CtlBtnClick(FrameGetChild(dialogId, CHILD_OK));
    EXPECT_FALSE(FrameIsValid(dialogId));
}

TEST_F(InventoryDeathTest, TellsOfAnItemAndOpensAllItsWindows) {
    Play({OpenBackpack(), Do([] { PointAt(GetMiddle(GetCellOf(FILE_ITEM_SHIELD))); }), Do([] {
              constexpr i32 CHILD_TITLE = 1;
              TArray<char16_t> title;
              CtlTextMlGetText(FrameGetChild(FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP), CHILD_TITLE), &title);
              EXPECT_TRUE(std::u16string_view(title.Data()).find(u"Shield") != std::u16string_view::npos);
              EXPECT_TRUE(std::u16string_view(FrameGetTitle(GetPane(0))) == u"Backpack");
          }),
          Do([] {
              const InvAccountCreate storage{.hasMaterials = true, .hasExtraPane = true};
              EXPECT_TRUE(DialogShow(GetGameView(), DLG_INV_ACCOUNT, true, &storage));
              for (const u32 dialog : {DLG_INV_AGGREGATE, DLG_INV_EQUIP_SET, DLG_INV_AUXILIARY})
                  EXPECT_TRUE(DialogShow(GetGameView(), dialog, true));
          }),
          Shot("Inventory"), Do([] {
              ClientReceive(ItemMsgUpgradeConfirm{.isOpen = true});  // although nothing was asked for
              FrameClose(DialogGetFrame(GetGameView(), DLG_INV_UPGRADE));
              EXPECT_TRUE(TakeSent<ItemCmdUpgradeDecline>());
          })});
}

// ---- Items that the realm doesn't know ----

constexpr u32 MADE_UP = 6000;

void Give(u32 itemId, u32 cell, u32 type, u32 flags = 0, u32 quantity = 1) {
    ClientReceive(ItemMsgRecord{.itemId = itemId,
                                .fileId = FILE_ITEM_RUNE,
                                .type = type,
                                .dye = 0,
                                .color = 0,
                                .value = 1,
                                .flags = flags | ITEM_FLAG_NEW_COLOR,
                                .definition = 0,
                                .quantity = quantity});
    ClientReceive(ItemMsgPlaced{.itemId = itemId, .bagId = ItemCliGetBagId(0), .cell = cell});
}
void TakeAway(u32 itemId) {
    ClientReceive(ItemMsgPlaced{.itemId = itemId, .bagId = 0, .cell = 0});
    ClientReceive(ItemMsgGone{.itemId = itemId});
}

TEST_F(InventoryDeathTest, MovesSplitsEquipsAndDestroys) {
    Play({OpenBackpack(), Do([] {
              Press(GetCellOf(FILE_ITEM_IRON));
              MouseOnMoveEvent(At(GetCellOf(FILE_ITEM_IRON), true, 0, {2, 0}));
              EXPECT_FALSE(FrameGetChild(FRAME_ROOT, FRAME_CHILD_DRAG));  // too short for a drag
              LetGo(GetCellOf(FILE_ITEM_IRON));
              Drag(GetCellOf(FILE_ITEM_IRON), GetCell(19));
          }),
          Until("the iron has moved", [] { return GetItemIn(19) == FindItem(FILE_ITEM_IRON); }),
          Do([] { Drag(GetCell(19), GetCell(18), FRAME_MODIFIER_SHIFT); }),
          Do([] { AnswerSplit(FrameGetChild(GetGameView(), CONTROL_SPLIT_MOVE_ITEM), u"7"); }),
          Until("the stack is split", [] { return GmCtlItemGetStackCount(GetCell(18)) == 7; }), Do([] {
              EXPECT_EQ(GmCtlItemGetStackCount(GetCell(19)), 13u);
              Drag(GetCellOf(FILE_ITEM_AXE), GetEquipSlot(ITEM_EQUIP_HELM));
              EXPECT_FALSE(TakeSent<CharAskEquip>());
              Drag(GetCellOf(FILE_ITEM_AXE), GetEquipSlot(ITEM_EQUIP_PRIMARY_HAND));
              DoubleClick(GetCellOf(FILE_ITEM_SHIELD));
          }),
          Until("she holds axe and shield",
                [] {
                    return GmCtlItemGetItem(GetEquipSlot(ITEM_EQUIP_PRIMARY_HAND)) == FindItem(FILE_ITEM_AXE) &&
                           GmCtlItemGetItem(GetEquipSlot(ITEM_EQUIP_SECONDARY_HAND)) == FindItem(FILE_ITEM_SHIELD);
                }),
          Do([] { Drag(GetEquipSlot(ITEM_EQUIP_SECONDARY_HAND), GetBagButton(1)); }),
          Until("the shield is in the pouch", [] { return ItemCliGetBagItemCount(1) == 1; }),
          Do([] { Drag(GetCellOf(FILE_ITEM_TUSK), GetBagButton(INV_BAGS_CHILD_TRASH)); }),
          Do([] { PressKey(KEY_SPACE); }),  // to attack
          Do([] {
              EXPECT_TRUE(FrameGetChild(GetBagButton(INV_BAGS_CHILD_TRASH), 0)) << "he can't have read the question";
              PressKey(KEY_ESCAPE);
          }),
          Do([] {
              Drag(GetBagButton(0), GetBagButton(INV_BAGS_CHILD_TRASH));
              EXPECT_FALSE(FrameGetChild(GetBagButton(INV_BAGS_CHILD_TRASH), 0));  // the backpack stays
              for (const i32 button : {DLG_MSG_CHILD_BTN_2, DLG_MSG_CHILD_BTN_5}) {
                  EXPECT_FALSE(TakeSent<ItemCmdDestroy>());
                  Drag(GetCellOf(FILE_ITEM_TUSK), GetBagButton(INV_BAGS_CHILD_TRASH));
                  CtlBtnClick(FrameGetChild(FrameGetChild(GetBagButton(INV_BAGS_CHILD_TRASH), 0), button));
              }
          }),
          Until("the tusk is gone", [] { return !FindItem(FILE_ITEM_TUSK); })});
}

TEST_F(InventoryDeathTest, WhatIsOfferedStaysMarkedWhereverItLies) {
    static std::map<FrameId, u32> s_flags;  // of the cells
    Play({OpenBackpack(), Do([] {
              for (const FrameId cellId : {GetCellOf(FILE_ITEM_IRON), GetCell(19)})
                  FrameSubclass(cellId, [](const FrameHdr* hdr, const void* msg, void* out) {
                      if (hdr->msgId == GM_CTL_ITEM_MSG_SET_FLAGS) s_flags[hdr->frameId] = FrameParam(msg).Value();
                      return FrameDefProc(hdr, msg, out);
                  });
              TradeCliAddItem(FindItem(FILE_ITEM_IRON), 1);
              ClientReceive(TradeMsgResult{.isDone = true});
              EXPECT_TRUE(s_flags[GetCellOf(FILE_ITEM_IRON)] & GM_CTL_ITEM_TAKEN);
              Drag(GetCellOf(FILE_ITEM_IRON), GetCell(19));
          }),
          Until("the iron has moved", [] { return GetItemIn(19) == FindItem(FILE_ITEM_IRON); }), Do([] {
              for (const auto& [cellId, flags] : s_flags)
                  EXPECT_EQ((flags & GM_CTL_ITEM_TAKEN) != 0, cellId == GetCell(19));
          })});
}

TEST_F(InventoryDeathTest, OpensOneBagAtATimeAndRemembersIt) {
    Play({OpenBackpack(), Do([] { Drag(GetCellOf(FILE_ITEM_BAG), GetBagButton(2)); }),
          Until("the bag is in use", [] { return GmCtlItemGetItem(GetBagButton(2)) != 0; }), Do([] {
              Click(GetBagButton(3));  // an empty slot
              EXPECT_TRUE(GetPane(0));
              PickUp(GetCellOf(FILE_ITEM_AXE));
              MouseOnMoveEvent(At(GetBagButton(2), true));
          }),
          Until("the bag opens under the drag", [] { return GetPane(2) != 0; }), Do([] {}), Do([] {
              EXPECT_FALSE(FrameIsShown(GetPane(0)));
              LetGo(GetCell(3, 2));
              EXPECT_FALSE(GetPane(0));
          }),
          Until("the axe is in it", [] { return GmCtlItemGetItem(GetCell(3, 2)) != 0; }), Do([] {
              DialogShow(GetGameView(), DLG_INVENTORY, false);
              DialogShow(GetGameView(), DLG_INVENTORY, true);
              EXPECT_TRUE(GetPane(2));
              DialogShow(GetGameView(), DLG_INV_AGGREGATE, true);
              EXPECT_FALSE(GetPane(2));
              FrameSendMsg(GetInventory(), INV_MSG_OPEN_BAG, 0);
              EXPECT_FALSE(GetPane(0));
          }),
          Do([] {
              FrameNotify(GetBagButton(1), INV_SLOT_NOTIFY_CLICK);
              EXPECT_FALSE(DialogGetFrame(GetGameView(), DLG_INV_AGGREGATE));
              EXPECT_TRUE(GetPane(1) && !GetPane(2));
              ClientReceive(ItemMsgBagGone{.bagId = ItemCliGetBagId(1)});
              EXPECT_FALSE(GetPane(1));
          })});
}

TEST_F(InventoryDeathTest, KeysOpenBagsUnderWhatIsCarried) {
    static const auto pressBagKey = [](u32 bagSlot) {  // which has none of its own
        u32 table[KEYS];
        FrameGetKeyRemap(table);
        table[KEY_F1 + 5] = CONST_KEY_BAG1 + bagSlot;
        FrameSetKeyRemap(table);
        PressKey(KEY_F1 + 5);
    };
    static const auto getCellOfAll = [](u32 cell, u32 bagSlot) {
        const FrameId viewId = FrameGetChild(DialogGetFrame(GetGameView(), DLG_INV_AGGREGATE), 0);
        const FrameId paneId = CtlFrameListGetItemFrameId(viewId, bagSlot);
        return paneId ? FrameGetChild(paneId, INV_BAG_CHILD_CELLS + static_cast<i32>(cell)) : 0;
    };
    Play({OpenBackpack(), Do([] {
              PickUp(GetCellOf(FILE_ITEM_AXE));
              PressKey('B');
              EXPECT_TRUE(FrameGetChild(FRAME_ROOT, FRAME_CHILD_DRAG)) << "she still has it";
          }),
          Until("all bags are seen", [] { return getCellOfAll(3, 1) != 0; }), Do([] {}),
          Do([] { LetGo(getCellOfAll(3, 1)); }),
          Until("the axe is in the pouch", [] { return GmCtlItemGetItem(getCellOfAll(3, 1)) != 0; }), Do([] {
              PressKey('B');
              pressBagKey(0);
          }),
          Do([] {
              DoubleClick(GetCellOf(FILE_ITEM_SALVAGE_KIT));
              pressBagKey(1);
          }),
          Do([] { Click(GetCell(3, 1)); }), Until("the axe is broken up", [] { return !FindItem(FILE_ITEM_AXE); })});
}

TEST_F(InventoryDeathTest, ShowsTheWholeBackpackInEverySize) {
    std::vector<GameStep> steps{OpenBackpack()};
    for (const i32 size : {0, 2, 4}) {
        steps.push_back(Do([size] { FrameSetResolutionStep(size); }, 4));
        steps.push_back(Do([size] {
            for (const u32 cell : {0u, ItemCliGetBagSize(0) - 1}) {
                const Coord2f middle = GetMiddle(GetCell(cell));
                EXPECT_GT(middle.y, GM_ITEM_SLOT_SIZE.height / 2) << size;
                EXPECT_GT(middle.x, 0) << size;
                EXPECT_LT(middle.x, FrameGetScreenSize().width) << size;
            }
        }));
    }
    steps.push_back(Do([] { FrameSetResolutionStep(0); }));
    Play(steps);
}

TEST_F(InventoryDeathTest, ItsIconsAreAsPaleAsTheWindowAlsoWhenTheyAreDrawnAnew) {
    static FrameId s_cellId;
    Play({OpenBackpack(), Do([] {
              u32 cell = 0;
              while (!GetItemIn(cell))
                  ++cell;
              s_cellId = GetCell(cell);
              FrameSetOpacity(GetInventory(), 0.5f);
              FrameInvalidate(s_cellId);
          }),
          Do([] {
              EXPECT_FALSE(FrameFind(s_cellId)->m_models.IsEmpty());
              for (const HGrModel model : FrameFind(s_cellId)->m_models)
                  for (const GrSubmodel& submodel : GrModelFromHandle(model)->m_submodel)
                      EXPECT_EQ(submodel.color >> 24, 128u);
          })});
}

TEST_F(InventoryDeathTest, ItsFigureFadesWithIt) {
    static std::vector<GrColor> s_without;
    constexpr u32 SEEN = 500;  // pixels
    const auto showDoll = [](bool isShown) { FrameEnableRender3d(FindDoll(GetInventory()), isShown); };
    const auto countPixels = [] { return CountDifferent(ReadDoll(), s_without); };
    Play({OpenBackpack(), Do([=] {
              constexpr i32 CODE = -2, LAYER_BEHIND = -6;
              FrameSetLayer(
                  FrameCreate(GetGameView(), FRAME_STYLE_FILL | FRAME_STYLE_NORMALIZED_INPUT, CODE, GroundProc),
                  LAYER_BEHIND);
              AvHideLabels();
              showDoll(false);
          }),
          Do([=] {
              s_without = ReadDoll();
              showDoll(true);
          }),
          Until("the figure", [=] { return countPixels() > SEEN; }), Do([=] {
              FrameSetOpacity(GetInventory(), 0.01f);
              showDoll(false);
          }),
          Do([=] {
              s_without = ReadDoll();
              showDoll(true);
          }),
          Do([=] { EXPECT_LT(countPixels(), SEEN); })});
}

TEST_F(InventoryDeathTest, DropsWhatIsNotBoundOnTheGround) {
    const auto dropOnWorld = [](FrameId fromId) { Drag(fromId, GetGameView()); };
    Play({OpenBackpack(), Do([=] {
              Give(MADE_UP, 19, ITEM_TYPE_MATERIAL, ITEM_FLAG_BOUND);
              dropOnWorld(GetCell(19));
              EXPECT_FALSE(FrameGetChild(GetGameView(), CONTROL_ASK_DROP_TRADED));
              dropOnWorld(GetCellOf(FILE_ITEM_IRON));
              AnswerSplit(FrameGetChild(GetGameView(), CONTROL_SPLIT_DROP_ITEM), u"5");
              g_gmView.lastTradeMs = TimeGetMs();
              dropOnWorld(GetCellOf(FILE_ITEM_AXE));
              CtlBtnClick(FrameGetChild(FrameGetChild(GetGameView(), CONTROL_ASK_DROP_TRADED), DLG_MSG_CHILD_BTN_6));
          }),
          Until("they have left the bag",
                [] { return !FindItem(FILE_ITEM_AXE) && ItemCliGetQuantity(FindItem(FILE_ITEM_IRON)) == 15; })},
         {.mapId = 1});
}

TEST_F(InventoryDeathTest, UsesAnItemOnAnotherAndSurvivesTheirLoss) {
    Play({OpenBackpack(), Do([] {
              Give(MADE_UP, 18, ITEM_TYPE_DYE, ITEM_FLAG_USABLE);
              Give(MADE_UP + 1, 19, ITEM_TYPE_MATERIAL, 0, 9);
              DoubleClick(GetCell(18));
              Click(GetCell(19));
              const auto dye = TakeSent<ItemCmdDye>();
              ASSERT_TRUE(dye);
              EXPECT_EQ(dye->itemId, MADE_UP + 1);

              DoubleClick(GetCell(18));
              TakeAway(MADE_UP);
              Click(GetCell(19));
              EXPECT_FALSE(TakeSent<ItemCmdDye>());

              Drag(GetCell(19), GetCell(18), FRAME_MODIFIER_SHIFT);
              EXPECT_TRUE(FrameGetChild(GetGameView(), CONTROL_SPLIT_MOVE_ITEM));
              TakeAway(MADE_UP + 1);
              EXPECT_FALSE(FrameGetChild(GetGameView(), CONTROL_SPLIT_MOVE_ITEM));

              Give(MADE_UP, 18, ITEM_TYPE_MATERIAL);
              PickUp(GetCell(18));
              TakeAway(MADE_UP);
              LetGo(GetCell(17));
              EXPECT_FALSE(TakeSent<ItemCmdMove>());
          })});
}

TEST_F(InventoryDeathTest, ShowsTheChosenHeroUntilHeLeaves) {
    static u32 s_heroId;
    static const auto getShown = [] {
        u32 agentId = 0;
        FrameBroadcastMsg(UI_MSG_QUERY_EQUIP_AGENT, {}, &agentId);
        return agentId;
    };
    static const auto getHeld = [] {
        const u32 itemId = GmCtlItemGetItem(GetEquipSlot(ITEM_EQUIP_PRIMARY_HAND));
        return itemId ? ItemCliGetData(itemId)->fileId : 0;
    };
    Play({OpenBackpack(), Do([] {
              u32 index = 0;
              CharCliHeroAdd(CharCliAvailableHeroEnum(&index)->hero);
          }),
          Until("he has joined", [] { return PartyCliGetHero(0, 0) && AvValidate(PartyCliGetHero(0, 0)->agentId); }),
          Do([] {}), Do([] {
              constexpr i32 CHILD_DOLLS = 0x1000000;
              s_heroId = PartyCliGetHero(0, 0)->agentId;
              Click(FrameGetChild(FrameGetChild(GetInventory(), INV_CHILD_ROSTER),
                                  CHILD_DOLLS + static_cast<i32>(s_heroId)));
              EXPECT_EQ(getShown(), s_heroId);
              EXPECT_FALSE(FrameIsShown(GetEquipSlot(ITEM_EQUIP_COSTUME_1)));
              Drag(GetCellOf(FILE_ITEM_AXE), GetEquipSlot(ITEM_EQUIP_PRIMARY_HAND));
              EXPECT_EQ(TakeSent<CharAskHeroEquip>().value().agentId, s_heroId);
          }),
          Until("he holds the axe", [] { return !FindItem(FILE_ITEM_AXE) && getHeld() == FILE_ITEM_AXE; }),
          Do([] { Drag(GetCellOf(FILE_ITEM_SHIELD), GetEquipSlot(ITEM_EQUIP_SECONDARY_HAND)); }),
          Until("and a shield", [] { return GmCtlItemGetItem(GetEquipSlot(ITEM_EQUIP_SECONDARY_HAND)); }), Do([] {}, 4),
          Shot("HeroWithAxe"), Do([] { Drag(GetEquipSlot(ITEM_EQUIP_PRIMARY_HAND), GetCell(19)); }),
          Until("she has it back", [] { return GetItemIn(19) && FindItem(FILE_ITEM_AXE) == GetItemIn(19); }),
          Do([] { CharCliHeroRemove(HEROES); }),
          Until("she is shown again", [] { return getShown() == CharCliAgentGetControlled(); })});
}

TEST_F(InventoryDeathTest, ChangesWeaponSetsOneAtATime) {
    Play({Do([] {
              for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set)
                  PrefSetFlag(PREF_FLAG_WEAPON_SET1 + set, set % 2 == 0);
              const FrameId barId = FrameGetChild(GetGameView(), CONTROL_WEAPON_BAR);
              EXPECT_FALSE(FrameGetChild(barId, GmWeaponBarSlotCode(1)));
              PressKey(KEY_F1 + 1);
              EXPECT_FALSE(TakeSent<CharAskWeaponSet>());
              FrameSendMsg(barId, GM_WEAPON_BAR_MSG_CYCLE, true);
              FrameSendMsg(barId, GM_WEAPON_BAR_MSG_CYCLE, true);
              EXPECT_TRUE(TakeSent<CharAskWeaponSet>());
              EXPECT_FALSE(TakeSent<CharAskWeaponSet>());
          }),
          Until("the third set is active", [] { return ItemCliGetActiveSet() == 2; }), OpenBackpack(), Do([] {
              const FrameId barId = FrameGetChild(GetGameView(), CONTROL_WEAPON_BAR);
              Drag(GetCellOf(FILE_ITEM_AXE), FrameGetChild(barId, GmWeaponBarSlotCode(2)));
          }),
          Until("it has the axe", [] { return ItemCliGetSetItems(2).mainItem == FindItem(FILE_ITEM_AXE); }),
          Do([] { PressKey(KEY_F1); }), Until("the first set is active", [] { return !ItemCliGetActiveSet(); }), Do([] {
              EXPECT_TRUE(ItemCliIsInBag(FindItem(FILE_ITEM_AXE)) && ItemCliIsInUse(FindItem(FILE_ITEM_AXE)));
              EXPECT_FALSE(ItemCliIsInUse(FindItem(FILE_ITEM_SHIELD)));
              PressKey(KEY_F1 + 2);
          }),
          Until("she holds the axe", [] { return ItemCliGetActiveSet() == 2; }),
          Do([] { Drag(GetEquipSlot(ITEM_EQUIP_PRIMARY_HAND), GetBagButton(1)); }),
          Until("no set has it", [] { return !ItemCliIsInUse(FindItem(FILE_ITEM_AXE)); })});
}

void SetGold(u32 carried, u32 stored) {
    ClientReceive(ItemMsgInventory{.inventoryId = ItemCliGetPlayerInventoryId(),
                                   .isPlayer = 1,
                                   .gold = carried,
                                   .storageGold = stored,
                                   .activeSet = 0});
}

TEST_F(InventoryDeathTest, KeepsGoldWithinItsLimits) {
    Play({Do([] {
        enum : i32 { DEPOSIT = 2, WITHDRAW = 3, ASK_WITHDRAW = 5, EDIT = 1, EDIT_PLATINUM = 1, OK = 3 };
        const FrameId storageId = DialogShow(GetGameView(), DLG_INV_ACCOUNT, true);
        const auto expectSent = [](u32 carried, u32 stored) {
            const auto sent = TakeSent<ItemCmdSetGold>();
            ASSERT_TRUE(sent);
            EXPECT_EQ(std::pair(sent->carried, sent->stored), std::pair(carried, stored));
        };
        SetGold(10, 999'999);
        CtlBtnClick(FrameGetChild(storageId, DEPOSIT));  // no question about a single coin
        expectSent(9, 1'000'000);
        SetGold(100'000, 5);
        EXPECT_FALSE(FrameIsEnabled(FrameGetChild(storageId, WITHDRAW)));

        SetGold(95'000, 50'000);
        CtlBtnClick(FrameGetChild(storageId, WITHDRAW));
        const FrameId dialogId = FrameGetChild(storageId, ASK_WITHDRAW);
        for (const char16_t* platinum : {u"4", u"6"})  // more than she can carry changes nothing
            Type(FrameGetChild(FrameGetChild(dialogId, EDIT), EDIT_PLATINUM), platinum);
        SetGold(97'000, 50'000);
        CtlBtnClick(FrameGetChild(dialogId, OK));
        expectSent(100'000, 47'000);
    })});
}

TEST_F(InventoryDeathTest, FillsTheTradeCartWithoutGaps) {
    static FrameId s_cartId;
    static std::vector<std::pair<u32, u32>> s_told;  // notification and count
    static const auto slot = [](i32 index) { return FrameGetChild(s_cartId, GM_TRADE_CART_CHILD_SLOTS + index); };
    Play({OpenBackpack(), Do([] {
              s_cartId = FrameCreate(GetGameView(), FRAME_STYLE_POPUP, MADE_UP, GmTradeCartProc);
              FrameSubclass(s_cartId, [](const FrameHdr* hdr, const void* msg, void* out) {
                  const auto* notify = static_cast<const FrameMsgNotify*>(msg);
                  if (hdr->msgId == FRAME_MSG_NOTIFY_SELF && notify->notifyId >= FRAME_NOTIFY_EX)
                      s_told.push_back({notify->notifyId, notify->param.As<const GmItemCount>()->count});
                  return FrameDefProc(hdr, msg, out);
              });
              FrameMove(s_cartId, {20, 400});
              Give(MADE_UP, 18, ITEM_TYPE_MATERIAL);
              Give(MADE_UP + 1, 19, ITEM_TYPE_MATERIAL, ITEM_FLAG_BOUND);
          }),
          Do([] {
              const std::pair<FrameId, const char16_t*> refused[] = {
                  {GetCell(19), u"You can't part with that."},
                  {GetEquipSlot(ITEM_EQUIP_PRIMARY_HAND), u"You can only offer what lies in your bags."}};
              for (const auto& [slotId, reason] : refused) {
                  Drag(slotId, slot(0));
                  TArray<char16_t> text;
                  CtlTextGetText(FrameGetChild(GetGameView(), CONTROL_ERROR_TEXT), &text);
                  EXPECT_EQ(std::u16string(text.begin()), reason);
              }
              for (const FrameId cellId : {GetCell(18), GetCell(18), GetCellOf(FILE_ITEM_IRON)})
                  Drag(cellId, slot(5));
              AnswerSplit(FrameGetChild(s_cartId, GM_TRADE_CART_CHILD_SPLIT), u"5");
              TakeAway(MADE_UP);
              EXPECT_EQ(GmCtlItemGetItem(slot(0)), FindItem(FILE_ITEM_IRON));
              EXPECT_EQ(GmCtlItemGetItem(slot(1)), 0u);
              for (const bool isLocked : {true, false}) {
                  EXPECT_EQ(GmCtlItemGetStackCount(slot(0)), 5u);
                  FrameSendMsg(s_cartId, GM_TRADE_CART_MSG_SET_LOCKED, isLocked);
                  Drag(slot(0), GetGameView());
              }
              Drag(GetCellOf(FILE_ITEM_IRON), slot(0));
              AnswerSplit(FrameGetChild(s_cartId, GM_TRADE_CART_CHILD_SPLIT), u"3");
              Drag(slot(0), GetCell(18));  // back to where it lies
              constexpr u32 ADDED = GM_TRADE_CART_NOTIFY_ADDED, REMOVED = GM_TRADE_CART_NOTIFY_REMOVED;
              EXPECT_EQ(s_told, (decltype(s_told){
                                    {ADDED, 1}, {ADDED, 5}, {REMOVED, 1}, {REMOVED, 5}, {ADDED, 3}, {REMOVED, 3}}));
          })});
}

TEST_F(InventoryDeathTest, SalvagesWhatIsChosenAndCancelsWhenClosed) {
    Play({OpenBackpack(), Do([] {
              constexpr i32 CHILD_SALVAGE = 2;
              constexpr u32 PREFIX = 0x10000;
              Give(MADE_UP, 18, 2, PREFIX);
              Give(MADE_UP + 1, 19, ITEM_TYPE_UPGRADE);
              const auto offer = [](u32 itemId = MADE_UP) {
                  const UiMsgItemUse use{itemId, FindItem(FILE_ITEM_SALVAGE_KIT)};
                  FrameBroadcastMsg(UI_MSG_TOOL_PENDING, &use);
                  ClientReceive(ItemMsgSalvage{.namedItem = itemId,
                                               .components = {0, MADE_UP + 1, 0},
                                               .salvagedItem = itemId,
                                               .toolItem = use.toolItemId});
                  return DialogGetFrame(GetGameView(), DLG_SALVAGE);
              };
              FrameClose(offer());
              EXPECT_TRUE(TakeSent<ItemCmdToolCancel>());

              // The question is asked once, and the dialog waits for its answer.
              constexpr i32 CHILD_ASK = 0, CHILD_LIST = 5, MATERIALS = 3;
              const FrameId dialogId = offer(FindItem(FILE_ITEM_SHIELD));
              CtlFrameListSelect(FrameGetChild(dialogId, CHILD_LIST), MATERIALS);
              CtlBtnClick(FrameGetChild(dialogId, CHILD_SALVAGE));
              EXPECT_FALSE(FrameIsEnabled(dialogId));
              CtlBtnClick(FrameGetChild(FrameGetChild(dialogId, CHILD_ASK), DLG_MSG_CHILD_BTN_4));
              EXPECT_TRUE(FrameIsEnabled(dialogId));
              CtlBtnClick(FrameGetChild(offer(), CHILD_SALVAGE));
              EXPECT_EQ(TakeSent<ItemCmdSalvage>().value().choice, 1u);
              EXPECT_FALSE(DialogGetFrame(GetGameView(), DLG_SALVAGE));
              EXPECT_TRUE(offer());
              EXPECT_FALSE(offer(FindItem(FILE_ITEM_AXE)));  // which is broken up without a question
          })});
}

TEST_F(InventoryDeathTest, AsksBeforeSomethingRareIsSalvaged) {
    constexpr i32 CHILD_SALVAGE = 2;
    const auto useKitOn = [](u32 fileId) {
        return Do([=] {
            DoubleClick(GetCellOf(FILE_ITEM_SALVAGE_KIT));
            Click(GetCellOf(fileId));
        });
    };
    Play({OpenBackpack(), useKitOn(FILE_ITEM_AXE),
          Until("the axe is broken up", [] { return !FindItem(FILE_ITEM_AXE); }), useKitOn(FILE_ITEM_SHIELD),
          Until("she is asked", [] { return DialogGetFrame(GetGameView(), DLG_SALVAGE) != 0; }), Do([] {
              EXPECT_TRUE(FindItem(FILE_ITEM_SHIELD));
              CtlBtnClick(FrameGetChild(DialogGetFrame(GetGameView(), DLG_SALVAGE), CHILD_SALVAGE));
          }),
          Until("the shield is broken up", [] { return !FindItem(FILE_ITEM_SHIELD); })});
}

TEST_F(InventoryDeathTest, PutsUpgradesOnAndTakesThemOff) {
    const auto useOn = [](u32 fileId, auto getTarget) {
        return Do([=] {
            DoubleClick(GetCellOf(fileId));
            Click(getTarget());
        });
    };
    const auto getSword = [] { return GetEquipSlot(ITEM_EQUIP_PRIMARY_HAND); };
    const auto giveHilt = [] { ItemsGive(GetRealmPlayer(), MakeItem({GetRealm().world.FindItem(u"Hilt")}, 0)); };
    const auto hasHilt = [] { return FindItem(FILE_ITEM_HILT) != 0; };
    const auto press = [](u32 dialog, i32 child) {
        return Do([=] { CtlBtnClick(FrameGetChild(DialogGetFrame(GetGameView(), dialog), child)); });
    };
    constexpr i32 CHILD_UPGRADE = 1, CHILD_SALVAGE = 2;
    Play({OpenBackpack(),
          Do(giveHilt),
          Until("she has a hilt", hasHilt),
          useOn(FILE_ITEM_HILT, getSword),
          Until("it is on her sword",
                [=] { return ItemCliGetData(FindItem(FILE_ITEM_SWORD))->flags & ITEM_FLAG_UPGRADES; }),
          Do(giveHilt),
          Until("she has another", hasHilt),
          useOn(FILE_ITEM_HILT, getSword),
          Until("she is asked", [] { return DialogGetFrame(GetGameView(), DLG_INV_UPGRADE) != 0; }),
          Do([] {}, 4),
          Shot("Upgrade"),
          press(DLG_INV_UPGRADE, CHILD_UPGRADE),
          Until("it has taken its place", [=] { return !hasHilt(); }),
          Do([=] { Drag(getSword(), GetCell(19)); }),
          Until("the sword is in the bag", [] { return GetItemIn(19) == FindItem(FILE_ITEM_SWORD); }),
          useOn(FILE_ITEM_SALVAGE_KIT, [] { return GetCell(19); }),
          Until("she may choose", [] { return DialogGetFrame(GetGameView(), DLG_SALVAGE) != 0; }),
          Do([] {}, 4),
          Shot("SalvageChoice"),
          press(DLG_SALVAGE, CHILD_SALVAGE),
          Until("the hilt is hers again", hasHilt)});
}

TEST_F(InventoryDeathTest, KeepsItsWindowsWhenTheInventoryGoes) {
    Play({OpenBackpack(), Do([] {
              for (const u32 dialog : {DLG_INV_ACCOUNT, DLG_INV_AGGREGATE})
                  DialogShow(GetGameView(), dialog, true);
          }),
          Do([] {}), Do([] {
              ClientReceive(ItemMsgInventoryGone{.inventoryId = ItemCliGetPlayerInventoryId()});
              EXPECT_TRUE(CtlPageGetPageFrame(FrameGetChild(DialogGetFrame(GetGameView(), DLG_INV_ACCOUNT), 0), 0));
          }),
          Do([] {}), Do([] { EXPECT_TRUE(DialogGetFrame(GetGameView(), DLG_INV_AGGREGATE)); })});
}

TEST(GmCtlItemImage, KnowsTheLabelsOfKeys) {
    constexpr std::pair<u32, u32> CASES[] = {{0x31, 0},
                                             {0x39, 8},
                                             {0x30, 9},
                                             {0x5F, 9},
                                             {0x60, 0},
                                             {0x68, 8},
                                             {0x20, 10},
                                             {0x2B, 21},
                                             {0x2C, GM_KEY_LABEL_NONE},
                                             {0, GM_KEY_LABEL_NONE}};
    for (const auto& [key, cell] : CASES)
        EXPECT_EQ(GmCtlItemGetKeyLabel(key), cell) << key;
}

}  // namespace
