#include "Realm/Game/Members.h"

#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Realm/Game/Looks.h"

static const TState<u32> s_called;  // of players

u32 MembersCount(const Party& party) {
    std::size_t count = party.players.size();
    for (const Player* const player : party.players)
        count += static_cast<std::size_t>(std::ranges::count_if(
            player->companions, [](const Companion& companion) { return companion.person->IsMember(); }));
    return std::max(static_cast<u32>(count), 1u);
}

Agent* MemberFindOwn(Player& player, u32 agentId) {
    Agent* const agent = player.zone->Find(agentId);
    return agent && agent->GetMaster() == &player ? agent : nullptr;
}

Agent* MemberFindHero(Player& player, u32 agentId) {
    Agent* const agent = MemberFindOwn(player, agentId);
    if (agent && agent->leader) return agent;
    Refuse(player, TEXT_BAD_TARGET);
    return nullptr;
}

void MemberTell(const Player& player, const CText& text) {
    ChatMsgAgent line{
        .commType = COMM_PARTY, .codedText = {}, .codedSender = {}, .agentId = player.agent->id, .noBubble = 1};
    text.CopyTo(line.codedText);
    LooksGetName(*player.agent).CopyTo(line.codedSender);
    for (const Player* const member : player.party->players)
        member->session->Say(line);
}

void MemberCallTarget(Player& player, const Agent& target) {
    s_called[player] = target.id;
    MemberTell(player, CText(TEXT_CALL_ATTACK, {{TEXT_CODED1, LooksGetName(target).Get()}}));
}

u32 MemberGetCalled(const Player& player) {
    return s_called[player];
}
