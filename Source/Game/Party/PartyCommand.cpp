/*
 * Sends the server what the player wants done about members, invitations and the mode of his
 * party. Inviting, kicking and dealing with invitations do nothing unless he leads it. Apart from
 * the mode, nothing in g_party changes here; the lists follow when the server's messages arrive.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Game/Party/PartyInternal.h"
#include "Game/Party/PartyWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

// What the player does with his party.

namespace {

bool IsListed(const std::vector<u32>& invites, u32 party) {
    return std::ranges::find(invites, party) != invites.end();
}

const CMsgModule s_messages(MSG_CHANNEL_GAME,
                            {MsgSend<PartyCmdMode>(), MsgSend<PartyCmdAcceptInvitation>(),
                             MsgSend<PartyCmdCancelInvitation>(), MsgSend<PartyCmdDeclineInvitation>(),
                             MsgSend<PartyCmdInviteAgent>(), MsgSend<PartyCmdInvitePlayer>(),
                             MsgSend<PartyCmdInviteName>(), MsgSend<PartyCmdLeave>(), MsgSend<PartyCmdKickAgent>(),
                             MsgSend<PartyCmdKickPlayer>(), MsgSend<PartyCmdReady>()},
                            {});

}  // namespace

void PartyCliInviteAgent(u32 agentId) {
    if (g_party->isLeader) GcSendMessage(PartyCmdInviteAgent{.agentId = agentId});
}
void PartyCliInvitePlayer(u32 playerNumber) {
    if (g_party->isLeader) GcSendMessage(PartyCmdInvitePlayer{.playerNumber = playerNumber});
}
void PartyCliInviteByName(const char16_t* name) {
    if (!g_party->isLeader) return;
    PartyCmdInviteName command = {};
    StrCopy(command.name, name, arrsize(command.name));
    GcSendMessage(command);
}
void PartyCliCancelInvitation(u32 party) {
    if (!g_party->isLeader) return;
    // The caller must name a party that is still in the outgoing list; accepting and declining ask
    // the same of the incoming one.
    const bool found = IsListed(g_party->invitesOut, party);
    ASSERT(found);
    GcSendMessage(PartyCmdCancelInvitation{.party = party});
}
void PartyCliAcceptInvitation(u32 party) {
    if (!g_party->isLeader) return;
    ASSERT(IsListed(g_party->invitesIn, party));
    GcSendMessage(PartyCmdAcceptInvitation{.party = party});
}
void PartyCliDeclineInvitation(u32 party) {
    if (!g_party->isLeader) return;
    ASSERT(IsListed(g_party->invitesIn, party));
    GcSendMessage(PartyCmdDeclineInvitation{.party = party});
}
void PartyCliKickAgent(u32 agentId) {
    if (g_party->isLeader) GcSendMessage(PartyCmdKickAgent{.agentId = agentId});
}
void PartyCliKickPlayer(u32 playerNumber) {
    if (g_party->isLeader) GcSendMessage(PartyCmdKickPlayer{.playerNumber = playerNumber});
}
void PartyCliLeave() {
    // Somebody alone has nothing to leave. One player with one hero gives 1 + 0 + 1 = 2, which is
    // enough.
    if (PartyCliGetPlayerCount(0) + PartyCliGetHenchmanCount(0) + PartyCliGetHeroCount(0) >= 2)
        GcSendMessage(PartyCmdLeave{});
}
void PartyCliSetMode(u32 mode) {
    // The new mode is stored before the server has agreed, so PartyCliGetMode gives it at once.
    // The answer would then look like no change; isModeAsked makes OnOwn announce it all the same.
    g_party->mode = mode;
    g_party->isModeAsked = true;
    GcSendMessage(PartyCmdMode{.mode = mode});
}
void PartyCliSetPlayerReady(u32 isReady) {
    GcSendMessage(PartyCmdReady{.isReady = isReady});
}
