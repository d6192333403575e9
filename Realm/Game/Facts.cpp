#include "Realm/Game/Facts.h"

#include <algorithm>

namespace {

struct Known {
    std::vector<u8> wire;
    u32 agentId = 0;        // whose end is also its own; 0: nobody's
    u32 place = 0;          // in a list: later ones have higher numbers
    bool isListed = false;  // in this round
};
const TState<std::map<std::vector<u8>, Known>> s_known;  // of players, by the messages that end it
u32 s_lastPlace = 0;

void Forget(CGameSession& session) {
    s_known[session.GetPlayer()].clear();
}

const CGameModule s_module({}, {.enter = Forget});

}  // namespace

bool CFacts::List(u32 agentId, u32* place) {
    Known& known = s_known[player][{m_ending.begin(), m_ending.end()}];
    known.isListed = true;
    known.agentId = agentId;
    bool isNew = !std::ranges::equal(known.wire, m_fact);
    if (place) {
        const bool isTooEarly = known.place && known.place < *place;
        if (isTooEarly) player.session->SayEncoded(m_ending.Span());
        isNew |= isTooEarly;
        if (isTooEarly || !known.place) known.place = ++s_lastPlace;
        *place = known.place;
    }
    if (isNew) known.wire.assign(m_fact.begin(), m_fact.end());
    return isNew;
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
