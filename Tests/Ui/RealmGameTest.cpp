#include "Game/Char/CharCliSkill.h"
#include "Game/Item/ItemInventory.h"
#include "Ui/InGame.h"

// The client and the realm play together.

using RealmGameDeathTest = InGameDeathTest;

TEST_F(RealmGameDeathTest, TheCharacterArrivesWithAllItHas) {
    Play({Do([] {
              const u32 agent = CharCliAgentGetControlled();
              EXPECT_EQ(agent, GetRealmPlayer().agent->id);
              EXPECT_EQ(CharCliGetStat(CHAR_STAT_LEVEL), 12u);
              EXPECT_EQ(CharCliAgentGetPrimaryProfession(agent), 1u);
              EXPECT_EQ(ItemCliGetGold(), GetRealm().world.outfit.gold);
              EXPECT_EQ(ItemCliGetBagItemCount(0), GetRealm().world.outfit.carried.size());
              EXPECT_TRUE(CharCliAgentGetProp(agent, ITEM_EQUIP_CHEST));
          }),
          Shot("Arrival")});
}
