/*
 * Keeps two kinds of tables from the server: the tournaments, and the parties of each tournament
 * instance. New tournaments gather in comingTournaments and replace the old table in one go at the
 * end step; a party list is emptied and refilled in place. MissionCliRequestTournamentParties asks
 * for the party lists and limits how often this happens. Pointers from the getters are good only
 * until the table behind them changes.
 */
#include "Game/Mission/MsCliTourn.h"

#include <cstring>
#include <utility>

#include "Base/Str.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Mission/MsCliInternal.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"

namespace {

MissionTournamentInstance* FindInstance(u32 tournamentId, u32 instance) {
    auto& instances = g_mission->tournamentInstances;
    // The id is widened before the shift, since a 32-bit value can't be shifted by 32. Tournament
    // 3 with instance 5 gives 0x300000005.
    const auto found = instances.find(u64{tournamentId} << 32 | instance);
    return found == instances.end() ? nullptr : &found->second;
}
MissionTournamentInstance& GetInstance(u32 tournamentId, u32 instance) {
    return g_mission->tournamentInstances[u64{tournamentId} << 32 | instance];
}

void OnTable(const MissionMsgTournamentTable& message) {
    // Both steps empty the gathering table: a begin throws away what an unfinished table left, the
    // end moves it into place.
    std::map<u32, MissionTournament> coming = std::exchange(g_mission->comingTournaments, {});
    if (message.step == MISSION_TABLE_BEGIN) return;
    g_mission->tournaments = std::move(coming);
    FrameBroadcastMsg(UI_MSG_BATTLES_CHANGED);
    FrameBroadcastMsg(UI_MSG_TOURNAMENTS_READY);
}
void OnTournament(const MissionMsgTournament& message) {
    MissionTournament tournament;
    static_assert(sizeof tournament == sizeof message.words);
    std::memcpy(&tournament, message.words, sizeof tournament);
    g_mission->comingTournaments[tournament.tournamentId] = tournament;
}
void OnJoined(const MissionMsgTournamentJoined& message) {
    // A new entry starts at 0, the value that also stands for not joined, so only a real change is
    // broadcast.
    if (std::exchange(g_mission->joinedInstances[message.tournamentId], message.instance) != message.instance)
        FrameBroadcastMsg(UI_MSG_BATTLES_CHANGED);
}

void OnParties(const MissionMsgTournamentParties& message) {
    MissionTournamentInstance& instance = GetInstance(message.tournamentId, message.instance);
    if (message.step == MISSION_TABLE_BEGIN) {
        instance.parties.clear();
        return;
    }
    // Set at the end, when the list is whole. An end without a begin keeps the parties and renews
    // version and age.
    instance.version = message.version;
    instance.dataMs = TimeGetMs();
    instance.hasData = true;
    const UiMsgTournamentParties msg{message.tournamentId, message.instance};
    FrameBroadcastMsg(UI_MSG_TOURNAMENT_PARTIES_CHANGED, &msg);
}
void OnParty(const MissionMsgTournamentParty& message) {
    MissionTournamentParty party = {
        {}, {}, message.opponent, {}, message.numberX, message.isCategory1, message.place, message.status};
    StrCopy(party.name, message.name, arrsize(party.name));
    StrCopy(party.tag, message.tag, arrsize(party.tag));
    std::memcpy(party.scores, message.scores, sizeof party.scores);
    GetInstance(message.tournamentId, message.instance).parties.push_back(party);
}

const CMsgModule s_messages(MSG_CHANNEL_GAME, {MsgSend<MissionCmdTournamentParties>()},
                            {MsgReceive<OnTable>(), MsgReceive<OnTournament>(), MsgReceive<OnJoined>(),
                             MsgReceive<OnParties>(), MsgReceive<OnParty>()});

}  // namespace

const MissionTournament* MissionCliGetTournament(u32 tournamentId) {
    const auto found = g_mission->tournaments.find(tournamentId);
    return found == g_mission->tournaments.end() ? nullptr : &found->second;
}
u32 MissionCliGetTournamentCount() {
    return static_cast<u32>(g_mission->tournaments.size());
}
const MissionTournament* MissionCliGetNextTournament(u32* cursor) {
    // The cursor is an id, not a position, so the table may change between calls. Start at 0: with
    // ids 4 and 9 the cursor goes to 5, then to 10, and the third call returns null.
    const auto next = g_mission->tournaments.lower_bound(*cursor);
    if (next == g_mission->tournaments.end()) return nullptr;
    *cursor = next->first + 1;
    return &next->second;
}

u32 MissionCliGetJoinedTournamentInstance(u32 tournamentId) {
    const auto found = g_mission->joinedInstances.find(tournamentId);
    return found == g_mission->joinedInstances.end() ? 0 : found->second;
}
u32 MissionCliGetTournamentPartyCount(u32 tournamentId, u32 instance) {
    const MissionTournamentInstance* const found = FindInstance(tournamentId, instance);
    return found ? static_cast<u32>(found->parties.size()) : 0;
}
const MissionTournamentParty* MissionCliGetTournamentParty(u32 tournamentId, u32 instance, u32 index) {
    const MissionTournamentInstance* const found = FindInstance(tournamentId, instance);
    return found && index < found->parties.size() ? &found->parties[index] : nullptr;
}

void MissionCliRequestTournamentParties(u32 tournamentId, u32 instanceNumber) {
    constexpr u32 REQUEST_MS = 2000, VERSION_MS = 60001;
    // Checked before GetInstance, which would create an entry for an unknown tournament.
    if (!MissionCliGetTournament(tournamentId)) return;
    MissionTournamentInstance& instance = GetInstance(tournamentId, instanceNumber);
    const u32 now = TimeGetMs();
    // Both the last request and the last data hold back a new one. Asked at 10000 and answered at
    // 11800, a call at 13000 is dropped, as the data is 1200 ms old; one at 13800 goes out.
    if ((instance.wasRequested && now - instance.requestMs < REQUEST_MS) ||
        (instance.hasData && now - instance.dataMs < REQUEST_MS))
        return;
    instance.wasRequested = true;
    instance.requestMs = now;
    // Version 7 received 30 seconds ago is sent as 7; from 60001 ms on, or without data, 0 is
    // sent.
    const u32 version = instance.hasData && now - instance.dataMs < VERSION_MS ? instance.version : 0;
    GcSendMessage(
        MissionCmdTournamentParties{.tournamentId = tournamentId, .instance = instanceNumber, .version = version});
}
