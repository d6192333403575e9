/*
 * Sends the party's requests to enter missions and battles, and passes the answers on to the
 * interface. Ask marks a request as pending, the checks before it turn down another one meanwhile,
 * and answers such as OnEntry, or a change seen by OnOwn, lift the mark. The entry notice, the
 * mission list and the battles stay in g_party, where they can be shown or looked up later.
 */
#include "Game/Party/PartyEnter.h"

#include <algorithm>

#include "Base/Str.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Chat/CommCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliTourn.h"
#include "Game/Party/PartyInternal.h"
#include "Game/Party/PartyWire.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"

namespace {

constexpr u32 PARTY_ERR_NOT_NOW = 43;  // such as while another request is pending

void TellRefused(u32 code) {
    const UiMsgPartyRefused msg{code, TextEncodeId(CommCliGetErrorTextId(code))};
    FrameBroadcastMsg(UI_MSG_PARTY_REFUSED, &msg);
}
// A text that comes with the answer is preferred; if it is empty, the general text for the code
// takes its place.
void TellAnswer(u32 code, u32 kind, const char16_t* text) {
    const UiMsgPartyEnterAnswer msg{code, kind, *text ? text : TextEncodeId(CommCliGetErrorTextId(code))};
    FrameBroadcastMsg(UI_MSG_PARTY_ENTER_ANSWER, &msg);
}
void TellNoEntry(u32 code) {
    TellAnswer(code, PARTY_ANSWER_REFUSED, u"");
}

template <class Command>
void Ask(const Command& command) {
    g_party->isRequestPending = true;
    GcSendMessage(command);
}

// ---- Answers end the request before the interface hears of them, because it may begin the next one at once ----

void OnRefused(const PartyMsgRefused& message) {
    g_party->isRequestPending = false;
    TellRefused(message.result);
}
void OnEntry(const PartyMsgEntry& message) {
    PartyState& state = *g_party;
    state.isRequestPending = false;
    state.entryText = message.codedText;
    state.entryWord = message.word;
    // The message gives a duration, but the end is kept, so PartyShowEntry can work out the rest
    // at any later time. At 5000 ms, a duration of 30 seconds ends at 35000.
    state.entryEndMs = TimeGetMs() + message.seconds * 1000;
    state.entryHasCancel = message.hasCancelButton;
    // With no view open the notice is just stored, and PartyShow tells it later.
    if (MissionCliIsViewOpen()) PartyShowEntry();
}
void OnMissionList(const PartyMsgMissionList& message) {
    g_party->isRequestPending = false;
    PartyMissionList& list = g_party->missionList;
    list.mapIds.Truncate(0);
    list.foes.Truncate(0);
    list.mapIds.Append(message.mapIds, message.mapCount);
    // The three arrays run in parallel but have their own counts, so the shortest decides: 5 foes
    // with 4 names and 4 descriptions make 4 entries.
    for (u32 i = 0; i < std::min({message.foeCount, message.nameCount, message.descriptionCount}); ++i)
        list.foes.Add({message.foes[i], message.names[i], message.descriptions[i]});
    // With mapIds filled, this call doesn't ask the server again but broadcasts the list. A list
    // without maps or without foes is no use, and mapIds alone decides whether one is held, so it
    // has to be emptied then.
    if (!list.mapIds.IsEmpty() && !list.foes.IsEmpty()) return PartyCliRequestMissionList();
    list.mapIds.Truncate(0);  // the next request asks again
    TellNoEntry(PARTY_ERR_NOT_NOW);
}
void OnRedirect(const PartyMsgRedirect& message) {
    // An offer that is withdrawn only clears the flag, which PartyCliAcceptRedirect looks at; the
    // interface hears of new offers alone.
    g_party->hasRedirect = message.isOffered;
    if (message.isOffered) FrameBroadcastMsg(UI_MSG_PARTY_REDIRECT);
}
void OnEnterAnswer(const PartyMsgEnterAnswer& message) {
    g_party->isRequestPending = false;
    TellAnswer(message.result, message.kind, message.codedText);
}

void OnBattle(const PartyMsgBattle& message) {
    PartyBattle battle = {message.battleId,  message.type,         {},
                          message.number,    message.tournamentId, {message.numbers[0], message.numbers[1]},
                          message.ticketType};
    StrCopy(battle.name, message.name, arrsize(battle.name));
    // A known battle is overwritten where it stands, so it keeps its position in the enumeration
    // and is never listed twice.
    const auto place = std::ranges::find(g_party->battles, message.battleId, &PartyBattle::battleId);
    if (place == g_party->battles.end())
        g_party->battles.push_back(battle);
    else
        *place = battle;
    FrameBroadcastMsg(UI_MSG_BATTLES_CHANGED);
}
void OnBattleGone(const PartyMsgBattleGone& message) {
    // Battle 0 stands for all of them and empties the list.
    std::erase_if(g_party->battles,
                  [&](const PartyBattle& battle) { return !message.battleId || battle.battleId == message.battleId; });
    FrameBroadcastMsg(UI_MSG_BATTLES_CHANGED);
}

const CMsgModule s_messages(MSG_CHANNEL_GAME,
                            {MsgSend<PartyCmdActivate>(), MsgSend<PartyCmdDeactivate>(), MsgSend<PartyCmdMissionList>(),
                             MsgSend<PartyCmdEnter>(), MsgSend<PartyCmdEnterAt>(), MsgSend<PartyCmdCancelEnter>(),
                             MsgSend<PartyCmdJoinBattle>(), MsgSend<PartyCmdAcceptRedirect>()},
                            {MsgReceive<OnRefused>(), MsgReceive<OnEntry>(), MsgReceive<OnMissionList>(),
                             MsgReceive<OnRedirect>(), MsgReceive<OnEnterAnswer>(), MsgReceive<OnBattle>(),
                             MsgReceive<OnBattleGone>()});

// Tells the interface of the refusal itself, so callers simply do nothing on false.
bool CanEnter() {
    const bool canEnter = g_party->isLeader && !g_party->entering && !g_party->isRequestPending;
    if (!canEnter) TellNoEntry(PARTY_ERR_NOT_NOW);
    return canEnter;
}

}  // namespace

void PartyShowEntry() {
    const PartyState& state = *g_party;
    // The difference is read as signed, so it stays right when the 32-bit clock wraps around, and
    // an end already past becomes negative and is raised to 0. For an end of 35000, a clock of
    // 27100 leaves 7900 ms, told as 7 seconds, and one of 36500 leaves 0.
    const i32 msLeft = static_cast<i32>(state.entryEndMs - TimeGetMs());
    const UiMsgPartyEntry msg{state.entryText.c_str(), state.entryWord, static_cast<u32>(std::max(msLeft, 0)) / 1000,
                              state.entryHasCancel};
    FrameBroadcastMsg(UI_MSG_PARTY_ENTRY, &msg);
}

void PartyCliRequestActivate() {
    if (g_party->isLeader && !g_party->isActive && !g_party->isRequestPending)
        Ask(PartyCmdActivate{});
    else
        TellRefused(PARTY_ERR_NOT_NOW);
}
void PartyCliRequestDeactivate() {
    if (g_party->isLeader && g_party->isActive && !g_party->isRequestPending)
        Ask(PartyCmdDeactivate{});
    else
        TellRefused(PARTY_ERR_NOT_NOW);
}
void PartyCliRequestMissionList() {
    // The record points to the list in g_party and not to a copy, so the next list from the server
    // rewrites what it shows.
    const UiMsgMissionList msg{&g_party->missionList};
    // The request for the list doesn't go through Ask: it needs no leadership and leaves
    // isRequestPending alone.
    if (msg.list->mapIds.IsEmpty())
        GcSendMessage(PartyCmdMissionList{});
    else
        FrameBroadcastMsg(UI_MSG_MISSION_LIST, &msg);
}
void PartyCliEnterMission(u32 isFirst) {
    if (CanEnter()) Ask(PartyCmdEnter{.isFirst = isFirst});
}
void PartyCliEnterMissionAt(u32 mapId, u32 foeValue, u32 isFirst) {
    // This value names no single map: the foe is ignored and the plain command is sent.
    if (mapId == MISSIONS)
        PartyCliEnterMission(isFirst);
    else if (CanEnter())
        Ask(PartyCmdEnterAt{.mapId = mapId, .foeValue = foeValue, .isFirst = isFirst});
}
void PartyCliCancelEnter() {
    if (g_party->isRequestPending)
        TellRefused(PARTY_ERR_NOT_NOW);
    else
        Ask(PartyCmdCancelEnter{});
}
void PartyCliAcceptRedirect() {
    const PartyState& state = *g_party;
    if (state.isLeader && state.hasRedirect && !state.isRequestPending && !state.entering)
        Ask(PartyCmdAcceptRedirect{});
}

// ---- Battles ----

const PartyBattle* PartyCliBattleEnum(u32* index) {
    // The cursor also moves past battles that are left out because their tournament isn't known.
    // If the first of two is such a battle, a call with 0 returns the second and leaves the cursor
    // at 2.
    while (*index < g_party->battles.size()) {
        const PartyBattle& battle = g_party->battles[(*index)++];
        if (!battle.tournamentId || MissionCliGetTournament(battle.tournamentId)) return &battle;
    }
    return nullptr;
}
const PartyBattle* PartyCliBattleGet(u32 battleId) {
    for (const PartyBattle& battle : g_party->battles) {
        if (battle.battleId == battleId) return &battle;
    }
    return nullptr;
}
void PartyCliJoinBattle(u32 battleId, const char16_t* text) {
    // The party must already be queued for battles, and the battle must still be listed.
    if (!g_party->isActive || !g_party->isLeader || !PartyCliBattleGet(battleId) || g_party->isRequestPending) {
        TellNoEntry(PARTY_ERR_NOT_NOW);
        return;
    }
    PartyCmdJoinBattle command = {.battleId = battleId, .text = {}};
    StrCopy(command.text, text, arrsize(command.text));
    Ask(command);
}
// The tournament must not be 0: battles outside tournaments carry 0, and the first of them would
// be taken. If none matches, battle 0 is passed on for PartyCliJoinBattle to turn down.
void PartyCliJoinBattleByKey(u32 tournamentId) {
    const auto& battles = g_party->battles;
    const auto battle = std::ranges::find(battles, tournamentId, &PartyBattle::tournamentId);
    PartyCliJoinBattle(battle == battles.end() ? 0 : battle->battleId, u"");
}
