/*
 * Holds the table of games to watch and asks the server for it. A table arrives as a begin step
 * that empties the old one, an OnGame for each game and an end step that tells the UI. Pointers
 * from the getters lead into the vector and go stale when a new table comes in.
 */
#include "Game/Mission/MsCliObserve.h"

#include <cstring>

#include "Base/Str.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Mission/MsCliInternal.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"

namespace {

constexpr u32 REQUEST_MS = 15000;  // at least between two

void OnTable(const MissionMsgObserveTable& message) {
    if (message.step == MISSION_TABLE_BEGIN)
        g_mission->observe.clear();
    else
        FrameBroadcastMsg(UI_MSG_OBSERVE_TABLE_CHANGED);
}
void OnGame(const MissionMsgObserveGame& message) {
    MissionObserve game = {
        message.gameKey, message.mapId, message.minutes, message.kind, message.event, message.teamCount, {}};
    for (u32 i = 0; i < arrsize(game.teams); ++i) {
        const auto& from = message.teams[i];
        MissionObserve::Team& team = game.teams[i];
        team.colorId = from.colorId;
        team.hasTabard = from.hasTabard;
        std::memcpy(&team.tabard, from.tabard, sizeof team.tabard);
        StrCopy(team.name, from.codedName, arrsize(team.name));
    }
    g_mission->observe.push_back(game);
}
void OnAnswer(const MissionMsgObserveAnswer&) {
    FrameBroadcastMsg(UI_MSG_OBSERVE_ANSWERED);
}

const CMsgModule s_messages(MSG_CHANNEL_GAME, {MsgSend<MissionCmdObserveList>(), MsgSend<MissionCmdObserveJoin>()},
                            {MsgReceive<OnTable>(), MsgReceive<OnGame>(), MsgReceive<OnAnswer>()});

}  // namespace

u32 MissionCliObserveGetCount() {
    return static_cast<u32>(g_mission->observe.size());
}
const MissionObserve* MissionCliObserveGetByIndex(u32 index) {
    return index < g_mission->observe.size() ? &g_mission->observe[index] : nullptr;
}
const MissionObserve* MissionCliObserveFind(u32 gameKey) {
    for (const MissionObserve& game : g_mission->observe) {
        if (game.gameKey == gameKey) return &game;
    }
    return nullptr;
}

void MissionCliObserveRequestList() {
    const u32 now = TimeGetMs();
    // Within 15 seconds the present table is announced again instead, so the caller gets its UI
    // message without a new request: asked at 100000, a call at 110000 is answered locally, one at
    // 115000 goes out. The flag is needed because observeRequestMs starts at 0, which would look
    // like a recent request while the time is still small.
    if (g_mission->wasObserveRequested && now - g_mission->observeRequestMs < REQUEST_MS) {
        FrameBroadcastMsg(UI_MSG_OBSERVE_TABLE_CHANGED);
        return;
    }
    g_mission->wasObserveRequested = true;
    g_mission->observeRequestMs = now;
    GcSendMessage(MissionCmdObserveList{});
}
void MissionCliObserveJoin(u32 gameKey) {
    ASSERT(MissionCliObserveFind(gameKey));
    GcSendMessage(MissionCmdObserveJoin{.gameKey = gameKey});
}
