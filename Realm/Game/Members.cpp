#include "Realm/Game/Members.h"

#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Looks.h"
#include "Realm/Realm.h"

static const TState<u32> s_called;                                       // of players
static const TState<std::vector<std::function<void(Player&)>>> s_gains;  // of characters

using MissedLines = std::map<const Account*, std::vector<ChatMsgText>>;
static const TState<MissedLines> s_missed;  // of realms: for those who weren't there to read them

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

std::vector<Player*> MembersFindAway(const CZone& zone) {
    CPlayers& players = zone.realm.players;
    std::vector<Player*> away;
    for (const auto& player : players.GetAll()) {
        const bool isElsewhere = player->agent || player->isObserver || players.Find(*player->account) != player.get();
        if (player->zone.get() == &zone && !isElsewhere) away.push_back(player.get());
    }
    return away;
}

std::vector<Player*> MembersFindAll(const CZone& zone) {
    std::vector<Player*> all = zone.GetPlayers();
    std::ranges::copy(MembersFindAway(zone), std::back_inserter(all));
    return all;
}

const Character& MemberGetCharacter(const Player& player) {
    return *player.account->Find(player.character.c_str());
}

void MemberGain(Player& player, const std::function<void(Player&)>& gain) {
    if (player.agent) return gain(player);
    s_gains[MemberGetCharacter(player)].push_back(gain);
}

// Not yet while he arrives: his client couldn't show it.
static void HandOver(CZone& zone, f32) {
    for (Player* const player : zone.GetPlayers())
        for (const auto& gain : std::exchange(s_gains[MemberGetCharacter(*player)], {}))
            gain(*player);
}
static const CGameModule s_gainsModule({}, {.pass = HandOver});

void MemberTell(const Player& player, const CText& text) {
    ChatMsgAgent line{
        .commType = COMM_PARTY, .codedText = {}, .codedSender = {}, .agentId = player.agent->id, .noBubble = 1};
    text.CopyTo(line.codedText);
    LooksGetName(*player.agent).CopyTo(line.codedSender);
    for (const Player* const member : player.party->players)
        member->session->Say(line);
}

void MemberTellSurely(CRealm& realm, const Account& account, const CText& text) {
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
    text.CopyTo(line.codedText);
    s_missed[realm][&account].push_back(line);
}

void MembersTellSurely(CRealm& realm, const Party& party, const CText& text) {
    for (const Account* const account : party.members)
        MemberTellSurely(realm, *account, text);
}

// Clients show only lines that come when their view is open, and so not yet while he arrives, nor once he leaves.
static void Hold(CFacts& facts) {
    if (facts.player.isLeaving) return;
    if (const auto missed = s_missed[facts.zone.realm].extract(facts.player.account))
        for (const ChatMsgText& line : missed.mapped())
            facts.SayPassing(line, line);
}

static const CGameModule s_module({}, {.hold = Hold});

void MemberCallTarget(Player& player, const Agent& target) {
    s_called[player] = target.id;
    MemberTell(player, CText(TEXT_CALL_ATTACK, {{TEXT_CODED1, LooksGetName(target).Get()}}));
}

u32& MemberGetCalled(const Player& player) {
    return s_called[player];
}
