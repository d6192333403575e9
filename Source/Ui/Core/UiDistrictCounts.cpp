/*
 * Keeps a list of answers from the server, one record for each pair of map and territory.
 * DistrictCountsRequest adds the record and sends the question, OnMessage finds it again, stores
 * the reply and broadcasts the news, and the getters only read. The list exists from
 * DistrictCountsCreate to DistrictCountsDestroy; everything between asserts that.
 */
#include "Ui/Core/UiDistrictCounts.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "Base/Assert.h"
#include "Base/Time.h"
#include "Event/Event.h"
#include "Frame/FrApi.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Net/NetEvent.h"
#include "Net/NetGame.h"
#include "Net/NetLogin.h"

namespace {

constexpr u32 FRESH_MS = 31'000;
constexpr u32 KEPT_MS = 300'999;

struct QueryRecord {
    u32 mapId;
    i32 territory;
    u32 districtCounts[11] = {};  // by the district's language
    bool isAnswered = false;
    bool isPending = false;
    u32 replyMs = 0;

    // The unsigned difference stays right when the counter wraps: from 0xFFFFFF00 to 0x100 is
    // 0x200, so 512 ms.
    bool IsFresh() const { return isAnswered && TimeGetMs() - replyMs < FRESH_MS; }
};

std::optional<std::vector<QueryRecord>> s_records;

// The pointer leads into the vector: adding, pruning or clearing records can make it invalid.
QueryRecord* Find(u32 mapId, i32 territory) {
    ASSERT(s_records);
    const auto found = std::find_if(s_records->begin(), s_records->end(), [&](const QueryRecord& record) {
        return record.mapId == mapId && record.territory == territory;
    });
    return found == s_records->end() ? nullptr : &*found;
}

// A refusal leaves the counts as they were, and the next question waits as after an answer.
void OnMessage(const EventInfo&, const void* payload) {
    const EventMessage& message = *static_cast<const EventMessage*>(payload);
    if (message.messageId != NET_EVENT_DISTRICT_COUNTS) return;
    const NetDistrictCounts& reply = *static_cast<const NetDistrictCounts*>(message.Data());
    QueryRecord* record = Find(reply.mapId, reply.territory);
    // DistrictCountsReset or DistrictCountsPrune may have dropped the record while the question
    // was under way. Such a reply is ignored without a broadcast.
    if (!record) return;
    if (reply.result == NET_SUCCESS) std::copy_n(reply.counts, std::size(reply.counts), record->districtCounts);
    record->isAnswered = true;
    record->isPending = false;
    record->replyMs = TimeGetMs();
    const UiMsgDistrictCounts changed{reply.mapId, reply.territory};
    FrameBroadcastMsg(UI_MSG_DISTRICT_COUNTS_READY, &changed);
}

}  // namespace

void DistrictCountsCreate() {
    ASSERT(!s_records);
    s_records.emplace();
    EventRegisterHandler(EVENT_MESSAGE, OnMessage, 0);
}

void DistrictCountsDestroy() {
    // Unregistered before the list goes, since OnMessage ends in Find, which asserts the list.
    EventUnregisterHandler(EVENT_MESSAGE, OnMessage);
    ASSERT(s_records);
    s_records.reset();
}

void DistrictCountsReset() {
    ASSERT(s_records);
    s_records->clear();
}

void DistrictCountsPrune() {
    ASSERT(s_records);
    std::erase_if(*s_records, [](const QueryRecord& record) {
        return !record.isAnswered || TimeGetMs() - record.replyMs > KEPT_MS;
    });
}

EDistrictCounts DistrictCountsGetStatus(u32 mapId, i32 territory) {
    const QueryRecord* record = Find(mapId, territory);
    if (!record) return DISTRICT_COUNTS_NONE;
    // A pending record counts as fresh even when its counts have expired, so that callers don't
    // ask again.
    return record->isPending || record->IsFresh() ? DISTRICT_COUNTS_FRESH : DISTRICT_COUNTS_OLD;
}

u32 DistrictCountsGet(u32 mapId, i32 territory, u32 language) {
    const QueryRecord* queryRecord = Find(mapId, territory);
    // The record must exist; until its first successful answer each count is 0.
    ASSERT(queryRecord);
    ASSERT(language < std::size(queryRecord->districtCounts));
    return queryRecord->districtCounts[language];
}

void DistrictCountsRequest(u32 mapId, i32 territory) {
    QueryRecord* record = Find(mapId, territory);
    if (!record) {
        s_records->push_back({mapId, territory});
        record = &s_records->back();
    }
    if (record->isPending || record->IsFresh()) return;
    if (!NetGameClientIsAuthConnected()) NetGameClientPortalLogin(nullptr, nullptr, nullptr);
    NetGameClientQueryDistrictCounts(MissionCliGetDistrictKind(mapId), mapId, territory);
    record->isPending = true;
}
