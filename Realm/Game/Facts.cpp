#include "Realm/Game/Facts.h"

#include <algorithm>

namespace {

struct Known {
    std::vector<u8> wire;
    u32 agentId = 0;        // whose end is also its own; 0: nobody's
    bool isListed = false;  // in this round
};
const TState<std::map<std::vector<u8>, Known>> s_known;  // of players, by the messages that end it

void Forget(CGameSession& session) {
    s_known[session.GetPlayer()].clear();
}

const CGameModule s_module({}, {.enter = Forget});

}  // namespace

bool CFacts::List(u32 agentId) {
    Known& known = s_known[player][{m_ending.begin(), m_ending.end()}];
    known.isListed = true;
    known.agentId = agentId;
    if (std::ranges::equal(known.wire, m_fact)) return false;
    known.wire.assign(m_fact.begin(), m_fact.end());
    return true;
}

void CFacts::Finish() {
    auto& all = s_known[player];
    std::erase_if(all, [this](const auto& entry) {
        const auto& [ending, known] = entry;
        if (known.isListed) return false;
        if (!known.agentId || zone.agents.contains(known.agentId)) player.session->SayEncoded(ending);
        return true;
    });
    for (auto& [ending, known] : all)
        known.isListed = false;
    player.session->SayEncoded(m_news.Span());
}

void FactsTell(const CZone& zone) {
    for (const Player* const player : zone.GetAudience()) {
        CFacts facts(*player, zone);
        GameCall(&GameHooks::hold, facts);
        facts.Finish();
    }
}
