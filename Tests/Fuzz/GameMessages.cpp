#include "Base/Prop.h"
#include "Base/Time.h"
#include "Game/Agent/AgApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharCliSkill.h"
#include "Net/Msg/MsgChannel.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"

// What a game server says after the map has been loaded, one message behind the other, and what the interface asks
// meanwhile.

static void LookAround() {
    const u32 agentId = CharCliAgentGetControlled();
    if (agentId) {
        CharCliAgentGetAllegiance(agentId);
        CharCliMoveDirection({0, 1}, 100, 1, 0, false);
        CharCliStopMoving();
    }
    u32 index = 0;
    while (const CharHero* hero = CharCliHeroEnum(&index))
        CharCliAttribGetPointsTotal(hero->agentId);
    index = 0;
    for (i32 quest; (quest = CharCliQuestEnum(&index)) != QUEST_NONE;) {
        CharQuestInfo info;
        CharCliQuestGetInfo(static_cast<u32>(quest), &info);
        if (!TextValidateCoded(info.name)) __builtin_trap();
    }
    AgentAdvance(50);
    TextReleaseTempBuffers();
}

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    [[maybe_unused]] static const bool s_isStarted = (PrefStartup(), true);
    PropContext* const context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
    PropContextSet(context);
    TimeSetContextClock(TimeSecondsToFileTime(800'000'000), 5000);
    AgWorldSetBounds({0, 0, 6144, 6144});
    for (std::span<const u8> left(bytes, size); !left.empty();) {
        const u32 taken = MsgChannelGet(MSG_CHANNEL_GAME).Dispatch(left, nullptr);
        if (!taken || taken == MSG_FAULT) break;
        left = left.subspan(taken);
        LookAround();
    }
    AgentShutdown(true);
    PropContextSet(nullptr);
    PropContextDestroy(context);
    return 0;
}
