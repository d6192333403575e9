/*
 * Puts described items into a player's slots and checks which composites and held models come of
 * it. Descriptions travel as encoded messages through the game channel, slots are then set by item
 * id, and the results are read both through the Cps calls and from the player's own fields. An
 * item has to be described before a slot can take it, and a later description of the same id
 * changes what it means. Held models are looked at after CpsUpdate.
 */
#include "Game/Char/CharConst.h"
#include "Game/Item/ItemWire.h"
#include "Net/Msg/MsgChannel.h"
#include "View/CpsInternal.h"
#include "View/PeopleScene.h"

// What a composite wears, from items as the server describes them.

namespace {

// Plain ids, which mean nothing until Describe has sent a record for them. Some tests describe one
// anew as another kind of thing.
constexpr u32 SHIRT = 31, HELMET = 32, SWORD = 33, COSTUME = 34, HOOD = 35;
constexpr u32 TYPE_CLOTHES = 4, TYPE_SWORD = 27, TYPE_TWO_BLADES = 32;
constexpr u32 PROFESSION = 3;
constexpr u32 BLADE = FILE_PEOPLE + 30;  // some model

// Each test starts with one player of profession 3 and five described items, none of them worn
// yet.
class Equipment : public People {
protected:
    // m_imp is found through m_player, so m_player has to be declared first: members are
    // initialized in the order of their declaration. The player itself is closed by People, which
    // Add has left it with.
    Equipment()
        : m_player(Add(CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, PROFESSION), {})),
          m_imp(*static_cast<CICompositePlayer*>(HandleGet<CICompositeBase>(m_player, CPS_KEY))) {
        Describe(SHIRT, ConstCompositeArmor(PROFESSION, SUIT_CLOTH, ARMOR_CHEST));
        Describe(HELMET, ConstCompositeArmor(PROFESSION, SUIT_IRON, ARMOR_HEAD));
        // Made for profession 1 though the wearer has 3, so the tests can see the costume turned
        // into the wearer's own composite.
        Describe(COSTUME, ConstCompositeArmor(1, SUIT_FEAST, ARMOR_CHEST), 4);
        Describe(HOOD, ConstCompositeArmor(1, SUIT_FEAST, ARMOR_HEAD));
        // Without ITEM_FLAG_COMPOSITE, as the file here is a model and not a composite id.
        Describe(SWORD, BLADE, 0, TYPE_SWORD, 0);
    }
    // ITEM_FLAG_NEW_COLOR is added whatever flags are passed, so even the sword, described with 0,
    // carries it.
    static void Describe(u32 itemId, u32 fileId, u32 color = 0, u32 type = TYPE_CLOTHES,
                         u32 flags = ITEM_FLAG_COMPOSITE) {
        const ItemMsgRecord record = {.itemId = itemId,
                                      .fileId = fileId,
                                      .type = type,
                                      .dye = 0,
                                      .color = color,
                                      .value = 0,
                                      .flags = flags | ITEM_FLAG_NEW_COLOR,
                                      .definition = 0,
                                      .quantity = 1};
        Receive(record);
    }
    template <class Msg>
    static void Receive(const Msg& msg) {
        // Being static in a template, there is one such channel for each message type, and it
        // knows that single message. It plays the server's side: what it encodes, the client's
        // channel decodes.
        static const CMsgChannel s_server = [] {
            const MsgDefinition send = MsgSend<Msg>();
            CMsgChannel server;
            server.Register({&send, 1}, {});
            return server;
        }();
        TArray<u8> wire;
        s_server.Encode(&wire, &msg, sizeof msg);
        // Dispatch has to use up the whole message, or the two sides disagree about its layout.
        EXPECT_EQ(MsgChannelGet(MSG_CHANNEL_GAME).Dispatch(wire.Span(), nullptr), wire.Count());
    }
    // Gives the composite or model on view, whereas CpsGetSlotItem gives the item that was put in.
    // Under a costume the two differ.
    u32 GetShown(u32 slot) const { return m_imp.m_slotItemData[slot].fileId; }

    const HCompositePlayer m_player;
    const CICompositePlayer& m_imp;
};

}  // namespace

TEST_F(Equipment, CostumesCoverArmorAndLeaveItAsItWas) {
    const u32 shirt = ConstCompositeArmor(PROFESSION, SUIT_CLOTH, ARMOR_CHEST);
    CpsSetSlotItem(m_player, CPS_SLOT_CHEST, SHIRT, 0);
    CpsSetSlotItem(m_player, CPS_SLOT_HEAD, HELMET, 0);
    CpsSetSlotItem(m_player, CPS_SLOT_COSTUME_BODY, COSTUME, 0);
    EXPECT_EQ(GetShown(CPS_SLOT_CHEST), ConstCompositeArmor(PROFESSION, SUIT_FEAST, ARMOR_CHEST));
    EXPECT_EQ(GetShown(CPS_SLOT_FEET),
              ConstCompositeArmor(PROFESSION, SUIT_FEAST, ARMOR_FEET));  // where nothing is worn
    EXPECT_EQ(m_imp.m_slotItemData[CPS_SLOT_CHEST].color, 4);            // in the costume's dye
    EXPECT_EQ(GetShown(CPS_SLOT_HEAD), ConstCompositeArmor(PROFESSION, SUIT_IRON, ARMOR_HEAD));
    EXPECT_EQ(CpsGetSlotItem(m_player, CPS_SLOT_CHEST), SHIRT);

    // No slot is set again here: the new description alone has to reach the costume being worn,
    // and through it the chest it covers.
    Describe(COSTUME, ConstCompositeArmor(1, SUIT_FEAST, ARMOR_CHEST), 5);  // dyed anew
    EXPECT_EQ(m_imp.m_slotItemData[CPS_SLOT_CHEST].color, 5);
    CpsSetSlotItem(m_player, CPS_SLOT_COSTUME_HEAD, HOOD, 0);
    EXPECT_EQ(GetShown(CPS_SLOT_HEAD), ConstCompositeArmor(PROFESSION, SUIT_FEAST, ARMOR_HEAD));

    // Taking both off must bring back the shirt and helmet, and leave the feet bare, for they had
    // a costume but nothing beneath.
    CpsSetSlotItem(m_player, CPS_SLOT_COSTUME_BODY, 0, 0);
    CpsSetSlotItem(m_player, CPS_SLOT_COSTUME_HEAD, 0, 0);
    EXPECT_EQ(GetShown(CPS_SLOT_CHEST), shirt);
    EXPECT_EQ(GetShown(CPS_SLOT_FEET), 0u);
    EXPECT_EQ(GetShown(CPS_SLOT_HEAD), ConstCompositeArmor(PROFESSION, SUIT_IRON, ARMOR_HEAD));

    CpsSummary summary;
    ASSERT_TRUE(CpsGetSummary(m_player, &summary));
    ASSERT_EQ(summary.count, 2u);  // the head first
    EXPECT_EQ(summary.items[0].compositeId, ConstCompositeArmor(PROFESSION, SUIT_IRON, ARMOR_HEAD));
    EXPECT_EQ(summary.items[1].compositeId, shirt);
    EXPECT_EQ(summary.items[1].dye, ITEM_DYE_MATERIAL_ANY);
}

// The shirt goes while it is in view, before the costume covers it. Had the slot kept its old
// composite, taking the costume off would show it again.
TEST_F(Equipment, WhatIsGoneDoesNotComeBackFromUnderACostume) {
    CpsSetSlotItem(m_player, CPS_SLOT_CHEST, SHIRT, 0);
    Receive(ItemMsgGone{.itemId = SHIRT});
    CpsSetSlotItem(m_player, CPS_SLOT_COSTUME_BODY, COSTUME, 0);
    EXPECT_EQ(GetShown(CPS_SLOT_CHEST), ConstCompositeArmor(PROFESSION, SUIT_FEAST, ARMOR_CHEST));
    CpsSetSlotItem(m_player, CPS_SLOT_COSTUME_BODY, 0, 0);
    EXPECT_EQ(GetShown(CPS_SLOT_CHEST), 0u);
}

TEST_F(Equipment, HeldThingsHangFromTheHands) {
    CpsSetSlotItem(m_player, 0, SWORD, 0);
    CpsUpdate();
    const HModel sword = CpsGetLinkModel(m_player, 0, 0);
    ASSERT_TRUE(sword);
    // A single sword leaves link 0 empty, while the two blades below fill links 0 and 1.
    EXPECT_FALSE(m_imp.m_linkModels[0]);
    HandleClose(sword);

    Describe(SWORD, BLADE, 0, TYPE_TWO_BLADES, 0);
    // Emptied first, so that the same id is put on afresh with its new type.
    CpsSetSlotItem(m_player, 0, 0, 0);
    CpsSetSlotItem(m_player, 0, SWORD, 0);
    CpsUpdate();
    EXPECT_TRUE(m_imp.m_linkModels[0]);
    EXPECT_TRUE(m_imp.m_linkModels[1]);

    CpsSetSlotItem(m_player, 0, 0, 0);
    CpsUpdate();
    EXPECT_FALSE(m_imp.m_linkModels[0]);
    EXPECT_FALSE(m_imp.m_linkModels[1]);

    constexpr u32 TYPE_BOW = 5, TYPE_LANTERN = 12;  // both in the left hand, and the other one is put away too late
    Describe(SWORD, BLADE, 0, TYPE_BOW, 0);
    Describe(SHIRT, BLADE, 0, TYPE_LANTERN, 0);
    CpsSetSlotItem(m_player, 1, SHIRT, 0);
    CpsSetSlotItem(m_player, 0, SWORD, 0);
    // Emptying slot 1 must not clear the link that the bow in slot 0 has taken over since.
    CpsSetSlotItem(m_player, 1, 0, 0);
    CpsUpdate();
    EXPECT_TRUE(m_imp.m_linkModels[0]);

    CpsSetSlotItem(m_player, 0, 999, 0);  // which no server has described
    EXPECT_EQ(CpsGetSlotItem(m_player, 0), 0u);
}

// True means that the player could take on the new word as it stands, as with another height;
// another sex gives false. The scale is handed out through the pointer, which may be null. Height
// 7 comes to 1.03 for this profession, above the scale at the height of the first word.
TEST_F(Equipment, AppearanceChangesInPlaceOrNot) {
    const u32 old = CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, PROFESSION);
    f32 scale = 0, tall = 0;
    EXPECT_TRUE(CpsSetAppearance(m_player, old, &scale));
    EXPECT_TRUE(CpsSetAppearance(m_player, old | CharCliAppearanceSet(CHAR_APPEARANCE_HEIGHT, 7), &tall));
    EXPECT_NEAR(tall, 0.95f + 0.08f, 0.001f);  // of profession 3
    EXPECT_LT(scale, tall);
    EXPECT_FALSE(CpsSetAppearance(m_player, old | CharCliAppearanceSet(CHAR_APPEARANCE_SEX, 1), nullptr));
    // What no race has: the word may come from a server.
    HandleClose(CpsCreatePlayer(0, CPS_RESOLUTION_HALF, 0xFFFFFFFF, {}, nullptr, nullptr));
}

// Goes through each piece of suit 0 for the professions from 1 up, describing the same item anew
// each time. The model has to be loaded as soon as it is created, since no CpsUpdate comes
// between.
TEST_F(Equipment, LiesOnTheGroundInItsOwnShape) {
    for (u32 profession = 1; profession < CHAR_PROFESSIONS; ++profession) {
        for (u32 piece = 0; piece < ARMOR_PIECES; ++piece) {
            Describe(SHIRT, ConstCompositeArmor(profession, 0, static_cast<EConstArmor>(piece)), 4);
            const HModel model = CpsCreateItemModel(SHIRT, {});
            EXPECT_TRUE(ModelIsLoaded(model)) << profession << ", " << piece;
            HandleClose(model);
        }
    }
}
