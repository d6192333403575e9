#include "Game/Mission/MsCliFeat.h"

#include "Base/Str.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Mission/MsCliInternal.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"

namespace {

constexpr u32 FRESH_MS = 60000;

bool IsListValid(u32 type, u32 cycle) {
    return type < FEATS && cycle < MISSION_FEAT_CYCLES;
}
MissionFeatList& GetList(u32 type, u32 cycle) {
    return g_mission->feats[type * MISSION_FEAT_CYCLES + cycle];
}

void TellReady(u32 type, u32 cycle) {
    const UiMsgFeatReady msg{type, cycle};
    FrameBroadcastMsg(UI_MSG_FEAT_DATA_READY, &msg);
}

void OnFeats(const MissionMsgFeats& message) {
    MissionFeatList& list = GetList(message.type, message.cycle);
    if (message.step == MISSION_TABLE_BEGIN) {
        list = {};
        return;
    }
    list.isComplete = true;
    list.arrivalMs = TimeGetMs();
    TellReady(message.type, message.cycle);
}
void OnFeat(const MissionMsgFeat& message) {
    auto& entries = GetList(message.type, message.cycle).entries;
    MissionFeat feat = {};
    feat.type = message.type;
    feat.cycle = message.cycle;
    feat.rank = static_cast<u32>(entries.size());
    feat.value = message.value;
    StrCopy(feat.name, message.codedName, arrsize(feat.name));
    feat.memberCount = message.memberCount;
    feat.hasDetails = feat.memberCount != 0;
    for (u32 i = 0; i < feat.memberCount; ++i)
        StrCopy(feat.members[i], message.members[i], arrsize(feat.members[i]));
    entries.push_back(feat);
}

const CMsgModule s_messages(MSG_CHANNEL_GAME, {MsgSend<MissionCmdFeatList>()},
                            {MsgReceive<OnFeats>(), MsgReceive<OnFeat>()});

}  // namespace

void MissionCliFeatRequest(u32 type, u32 cycle) {
    ASSERT(IsListValid(type, cycle));
    const MissionFeatList& list = GetList(type, cycle);
    if (list.isComplete && TimeGetMs() - list.arrivalMs < FRESH_MS)
        TellReady(type, cycle);
    else
        GcSendMessage(MissionCmdFeatList{.type = type, .cycle = cycle});
}

const MissionFeat* MissionCliFeatGetEntry(u32 type, u32 cycle, u32 index) {
    const auto found = g_mission->feats.find(type * MISSION_FEAT_CYCLES + cycle);
    return found != g_mission->feats.end() && index < found->second.entries.size() ? &found->second.entries[index]
                                                                                   : nullptr;
}
