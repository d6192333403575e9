#include "Realm/Game/Zone.h"

#include "Realm/Realm.h"

#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharWire.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"

CZone::CZone(CRealm& zoneRealm, const MapInfo& zoneMap, u32 zoneHall, u32 zoneMode)
    : realm(zoneRealm),
      map(zoneMap),
      ground(realm.grounds[map.land]),
      hall(zoneHall),
      mode(zoneMode),
      lastMs(realm.GetStepMs()),
      m_random(lastMs) {}

Agent* CZone::Find(u32 agentId) {
    const auto found = agents.find(agentId);
    return found == agents.end() ? nullptr : &found->second;
}

bool CZone::IsAlive(u32 agentId) const {
    const auto found = agents.find(agentId);
    return found != agents.end() && found->second.IsAlive();
}

Agent& CZone::Add(Agent agent) {
    do
        m_lastAgentId = m_lastAgentId % AGENT_ID_MAX + 1;
    while (agents.contains(m_lastAgentId));
    agent.zone = this;
    agent.id = m_lastAgentId;
    Agent& added = agents.emplace(agent.id, std::move(agent)).first->second;
    if (added.player) added.player->agent = &added;
    for (const Player* const player : GetAudience())
        Show(*player->session, added);
    return added;
}

void CZone::Remove(Agent& agent) {
    Say(AgentMsgDestroy{.agentId = agent.id});
    if (agent.player) agent.player->agent = nullptr;
    agents.erase(u32{agent.id});
}

void CZone::Show(CGameSession& session, const Agent& agent) const {
    GameCall(&GameHooks::show, session, agent);
}

std::vector<Player*> CZone::GetPlayers() const {
    std::vector<Player*> players;
    for (const auto& [id, agent] : agents)
        if (agent.player) players.push_back(agent.player);
    return players;
}

std::vector<Player*> CZone::GetAudience() const {
    std::vector<Player*> audience = GetPlayers();
    audience.insert(audience.end(), observers.begin(), observers.end());
    return audience;
}

const Spot& CZone::GetStart(u32 team) const {
    const auto start = starts.find(team);
    return start == starts.end() ? map.start : start->second;
}

void CZone::SayEvent(const Agent& agent, CharMsgEvent event) const {
    event.agentId = agent.id;
    Say(event);
}

bool IsThere(const Player& player) {
    return player.agent || (player.isObserver && std::ranges::count(player.zone->observers, &player));
}

static void SayLine(const Player& player, ECommType type, const CText& text) {
    ChatMsgText line{.commType = type, .codedText = {}};
    text.CopyTo(line.codedText);
    player.session->Say(line);
}

void TellPlayer(const Player& player, const CText& text) {
    SayLine(player, COMM_SYSTEM, text);
}

void Refuse(const Player& player, const CText& why) {
    SayLine(player, COMM_ERROR, why);
}

void ShowHint(const Player& player, u32 hintId, const CText& text, u32 ms, u32 look, const CText& textGamepad) {
    CharMsgHint hint{.itemCode = hintId, .ms = ms, .hint = look};
    text.CopyTo(hint.text);
    textGamepad.CopyTo(hint.textGamepad);
    player.session->Say(hint);
}
