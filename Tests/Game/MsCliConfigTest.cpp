/*
 * Checks that the value last set under a name wins over the caller's default, and that 0 and 1
 * turn features off and on, whatever they were before.
 */
#include <gtest/gtest.h>

#include "Game/Mission/MsCliConfig.h"

TEST(MsCliConfig, KeepsWhatTheServerSaysOverTheDefaults) {
    EXPECT_EQ(MissionCliGetConfigValue(u"MsgQueueFlushMs", 16), 16);
    MissionCliSetConfigValue(u"MsgQueueFlushMs", 40);
    MissionCliSetConfigValue(u"MsgQueueFlushMs", 50);
    EXPECT_EQ(MissionCliGetConfigValue(u"MsgQueueFlushMs", 16), 50);

    EXPECT_TRUE(FeatureIsEnabled(FEATURE_GAMEPAD));
    EXPECT_FALSE(FeatureIsEnabled(FEATURE_MOBILE_HUD));
    MissionCliSetConfigValue(u"Gamepad", 0);
    MissionCliSetConfigValue(u"MobileHUD", 1);
    EXPECT_FALSE(FeatureIsEnabled(FEATURE_GAMEPAD));
    EXPECT_TRUE(FeatureIsEnabled(FEATURE_MOBILE_HUD));
}
