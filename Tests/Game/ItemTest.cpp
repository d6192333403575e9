#include "Base/CodedText.h"
#include "Game/Agent/AgApi.h"
#include "Game/Agent/AgentWire.h"
#include "Game/GameRun.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Item/ItemRarityWire.h"
#include "Game/Item/ItemWire.h"

namespace {

constexpr u32 INVENTORY = 7, BAG = 70, SWORD = 701, SHIELD = 702, BAR = 703, POUCH = 704;
constexpr u32 TYPE_SWORD = 27, TYPE_SHIELD = 24;

ItemMsgRecord MakeRecord(u32 itemId, u32 type, u32 quantity = 1) {
    return {.itemId = itemId,
            .fileId = 405001,
            .type = type,
            .dye = 0,
            .color = 0,
            .value = 5,
            .flags = 0,
            .definition = 9000 + itemId,
            .quantity = quantity};
}
ItemMsgDetail MakeDetail(u32 itemId) {
    ItemMsgDetail detail = {};
    detail.itemId = itemId;
    return detail;
}

// A sword and a bar lie in the first bag, a shield nowhere.
class ItemTest : public testing::Test {
protected:
    ItemTest() {
        run.Receive(
            ItemMsgInventory{.inventoryId = INVENTORY, .isPlayer = 1, .gold = 100, .storageGold = 0, .activeSet = 0});
        run.Receive(ItemMsgBag{.inventoryId = INVENTORY, .bagSlot = 0, .bagId = BAG, .bagItemId = 0, .cellCount = 20});
        run.Receive(MakeRecord(SWORD, TYPE_SWORD));
        run.Receive(MakeRecord(SHIELD, TYPE_SHIELD));
        run.Receive(MakeRecord(BAR, ITEM_TYPE_MATERIAL, 10));
        Place(SWORD, 3);
        Place(BAR, 4);
        run.TakeUiMsgs();
    }
    void Place(u32 itemId, u32 cell, u32 bagId = BAG) {
        run.Receive(ItemMsgPlaced{.itemId = itemId, .bagId = bagId, .cell = cell});
    }
    CGameRun run;
};

}  // namespace

TEST_F(ItemTest, PlacesAreToldOldBeforeNew) {
    EXPECT_EQ(ItemCliGetItemBagSlot(SWORD), 0u);
    EXPECT_EQ(ItemCliGetBagItemCount(0), 2u);

    // Onto the bar, which has to leave its cell.
    Place(SWORD, 4);
    EXPECT_EQ(run.TakeUiMsgs(),
              (MsgIds{UI_MSG_ITEM_REMOVED, UI_MSG_ITEM_REMOVED, UI_MSG_ITEM_RECORD_REMOVED, UI_MSG_ITEM_ADDED}));
    EXPECT_FALSE(ItemCliIsInBag(BAR));

    const ItemMsgEquipped equip{
        .inventoryId = INVENTORY, .equipSlot = ITEM_EQUIP_PRIMARY_HAND, .itemId = SWORD, .isActive = 1};
    run.Receive(equip);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_ITEM_REMOVED, UI_MSG_ITEM_EQUIPPED}));
    u32 isActive = 0;
    EXPECT_EQ(ItemCliGetEquippedItem(INVENTORY, ITEM_EQUIP_PRIMARY_HAND, &isActive), SWORD);
    EXPECT_TRUE(isActive);
    EXPECT_EQ(ItemCliGetEquipSlot(SWORD), ITEM_EQUIP_PRIMARY_HAND);
    EXPECT_FALSE(ItemCliIsInBag(SWORD));

    u32 itemIds[4];
    EXPECT_EQ(ItemCliEnumInventoryItems(INVENTORY, 4, itemIds), 1u);

    // The record can still be read while listeners hear that the item goes.
    run.m_onUiMsg = [](u32 msgId, const void* msg, void*) {
        if (msgId != UI_MSG_ITEM_RECORD_REMOVED) return;
        EXPECT_EQ(ItemCliGetData(static_cast<const UiMsgItem*>(msg)->itemId)->definition, 9000 + SWORD);
    };
    run.Receive(ItemMsgGone{.itemId = SWORD});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_ITEM_UNEQUIPPED, UI_MSG_ITEM_RECORD_REMOVED}));
    EXPECT_FALSE(ItemCliValidate(SWORD));
    EXPECT_EQ(ItemCliGetEquippedItem(INVENTORY, ITEM_EQUIP_PRIMARY_HAND, &isActive), 0u);
}

TEST_F(ItemTest, BagsComeGoAndChangePlaces) {
    run.Receive(MakeRecord(POUCH, ITEM_TYPE_BAG));
    run.Receive(ItemMsgBag{.inventoryId = INVENTORY, .bagSlot = 1, .bagId = 71, .bagItemId = POUCH, .cellCount = 5});
    Place(SHIELD, 4, 71);
    u32 bagSlot, holdsItems;
    ItemCliGetContainerBag(POUCH, &bagSlot, &holdsItems);
    EXPECT_EQ(bagSlot, 1u);
    EXPECT_TRUE(holdsItems);
    EXPECT_TRUE(ItemCliIsOpenBag(POUCH));

    run.Receive(ItemMsgBagsExchanged{.inventoryId = INVENTORY, .bagSlotA = 0, .bagSlotB = 1});
    EXPECT_EQ(ItemCliGetItemBagSlot(SHIELD), 0u);
    EXPECT_EQ(ItemCliGetItemBagSlot(SWORD), 1u);
    run.TakeUiMsgs();

    run.Receive(ItemMsgBag{.inventoryId = INVENTORY, .bagSlot = 0, .bagId = 71, .bagItemId = POUCH, .cellCount = 3});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_ITEM_REMOVED, UI_MSG_ITEM_RECORD_REMOVED, UI_MSG_BAG_RESIZED}));
    run.Receive(ItemMsgBagGone{.bagId = BAG});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_ITEM_REMOVED, UI_MSG_ITEM_RECORD_REMOVED, UI_MSG_ITEM_REMOVED,
                                        UI_MSG_ITEM_RECORD_REMOVED, UI_MSG_BAG_REMOVED}));
    EXPECT_EQ(ItemCliGetBagSize(1), 0u);
    EXPECT_TRUE(ItemCliValidate(SWORD));
}

TEST_F(ItemTest, NamesHaveTheirColourOnlyWhenAsked) {
    constexpr u32 NAME = 1638, WITH_COLOR = 1;
    TArray<char16_t> plain, colored;
    TextEncodeIdToBuffer(plain, NAME);
    TextEncodeIdArgsToBuffer(colored, ITEM_TEXT_RARITY_FIRST + 3, {{TEXT_CODED1, plain.Data()}});
    ItemMsgDetail detail = MakeDetail(SWORD);
    std::copy_n(colored.Data(), colored.Count(), detail.name);
    run.Receive(detail);
    EXPECT_TRUE(std::u16string_view(ItemCliGetName({SWORD, WITH_COLOR, 0})) == colored.Data());

    std::u16string_view name = ItemCliGetName({SWORD, 0, 0});
    CodedString last;
    while (!name.empty() && TextReadCoded(&name, &last))
        EXPECT_NE(last.stringId, ITEM_TEXT_RARITY_FIRST + 3);
    EXPECT_EQ(last.stringId, NAME);
}

TEST_F(ItemTest, DetailsHoldModifiers) {
    ItemMsgDetail detail = MakeDetail(BAR);
    detail.modifiers[detail.modifierCount++] = ITEM_MODIFIER_ELEMENT << 20 | 3;
    detail.modifiers[detail.modifierCount++] = ITEM_MODIFIER_DYE << 20 | 5 << 8 | 2;
    detail.modifiers[detail.modifierCount++] = ITEM_MODIFIER_BOOK_PAGES << 20 | 0x20001;
    run.Receive(detail);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_ITEM_RECORD_CHANGED, UI_MSG_ITEM_CHANGED}));
    EXPECT_EQ(ItemCliGetElement(BAR), 3u);
    u32 components;
    EXPECT_EQ(ItemCliGetDyeColor(BAR, &components), 2u);
    EXPECT_EQ(components, 5u);
    EXPECT_EQ(ItemCliGetBookPageMask(BAR), 0x20001u);
    EXPECT_EQ(ItemCliGetFormula(BAR), ITEM_FORMULAS);
    EXPECT_EQ(ItemCliGetSoundModifier(BAR), 14u);

    u32 key;
    EXPECT_TRUE(ItemCliGetItemKey(BAR, &key));
    EXPECT_EQ(ItemCliFindItemByKey(key, 0), BAR);
    EXPECT_EQ(ItemCliFindItemByKey(key, BAR), 0u);
    EXPECT_FALSE(ItemCliGetItemKey(SWORD, &key));  // has none yet
}

TEST_F(ItemTest, CommandsNameBagsByTheirIds) {
    ItemCliMoveItem(SWORD, 0, 3);  // where it is
    ItemCliMoveItem(SWORD, 5, 3);  // no such bag
    ItemCliSplitStack(BAR, 11, 0, 5);
    EXPECT_EQ(run.TakeSentIds(), MsgIds());
    ItemCliSplitStack(BAR, 4, 0, ITEM_CELL_ANY);
    const auto split = run.TakeSent<ItemCmdSplit>();
    EXPECT_EQ(split.bagId, BAG);
    EXPECT_EQ(split.cell, 255u);
    EXPECT_EQ(split.quantity, 4u);
    ItemCliEquipBag(SWORD, -1);
    EXPECT_EQ(run.TakeSent<ItemCmdEquipBag>().bagSlotPlus1, 0u);
}

TEST_F(ItemTest, WhatTheServerGetsWrongIsLeftOut) {
    Place(999, 0);
    Place(SHIELD, 200);
    run.Receive(ItemMsgEquipped{.inventoryId = 8, .equipSlot = 0, .itemId = SWORD, .isActive = 1});
    run.Receive(ItemMsgEquipped{.inventoryId = INVENTORY, .equipSlot = 9, .itemId = SWORD, .isActive = 1});
    run.Receive(ItemMsgWeaponSet{.inventoryId = INVENTORY, .set = 1, .mainItemId = SWORD, .offItemId = 999});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_WEAPON_SET_ITEMS_CHANGED}));
    EXPECT_EQ(ItemCliGetSetItems(1).mainItem, SWORD);
    EXPECT_EQ(ItemCliGetSetItems(1).offItem, 0u);
    run.Receive(ItemMsgGone{.itemId = SWORD});
    EXPECT_EQ(ItemCliGetSetItems(1).mainItem, 0u);
}

TEST_F(ItemTest, OnTheGroundItIsSeen) {
    static std::string s_seen;
    s_seen.clear();
    static const auto s_note = [](const char* what, u32 agent, u32 value) {
        s_seen += std::string(what) + std::to_string(agent) + "," + std::to_string(value) + " ";
    };
    g_itemHooks.itemExpectFrom = +[](u32 agent, u32 source) { s_note("from", agent, source); };
    g_itemHooks.createItem = +[](u32 agent, u32 itemId) { s_note("create", agent, itemId); };
    g_itemHooks.setItemOwner = +[](u32 agent, u32 owner) { s_note("owner", agent, owner); };
    g_itemHooks.itemPickedUp = +[](u32 agent, u32 character) { s_note("picked", agent, character); };
    g_itemHooks.destroyItem = +[](u32 agent) { s_note("destroy", agent, 0); };

    AgWorldSetBounds({0, 0, 6144, 6144});
    run.Receive(ItemMsgAgentExpected{.agentId = 50, .sourceAgent = 9, .ownerAgent = 1});
    AgentMsgCreate agent{};
    agent.agentId = 50;
    agent.definition = QZ_AGENTDEF_ITEM;
    agent.data = SHIELD;
    run.Receive(agent);
    EXPECT_EQ(ItemCliGetAgentItemId(50), SHIELD);
    run.Receive(ItemMsgPickedUp{.agentId = 50, .characterAgent = 1});
    run.Receive(AgentMsgDestroy{.agentId = 50});
    EXPECT_EQ(s_seen, "from50,9 create50,702 owner50,1 picked50,1 destroy50,0 ");
    EXPECT_EQ(ItemCliGetAgentItemId(50), 0u);

    agent.data = 999;  // a view would ask for its record
    run.Receive(agent);
    EXPECT_EQ(ItemCliGetAgentItemId(50), 0u);
    AgentResetAll(true);
    g_itemHooks = {};
}
