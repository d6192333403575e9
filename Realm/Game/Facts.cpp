#include "Realm/Game/Facts.h"

#include <algorithm>

#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"

namespace {

const TState<KnownFacts> s_known;  // of players
u32 s_lastPlace = 0;

void Forget(CGameSession& session) {
    s_known[session.GetPlayer()].clear();
}

const CGameModule s_module({}, {.enter = Forget});

}  // namespace

void CFacts::SayLine(const CText& text) {
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
    text.CopyTo(line.codedText);
    SayPassing(line, line);
}

bool CFacts::List(u32 agentId, u32* place) {
    KnownFact& known = m_known[{m_ending.begin(), m_ending.end()}];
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
    std::erase_if(m_known, [this](const auto& entry) {
        const auto& [ending, known] = entry;
        if (known.isListed) return false;
        if (!known.agentId || zone.agents.contains(known.agentId)) player.session->SayEncoded(ending);
        return true;
    });
    Tell();
}

void CFacts::Tell() {
    for (auto& [ending, known] : m_known)
        known.isListed = false;
    player.session->SayEncoded(m_news.Span());
}

KnownFacts& FactsGetKnown(const Player& listener) {
    return s_known[listener];
}

void FactsTell(const CZone& zone) {
    for (const Player* const player : zone.GetAudience()) {
        CFacts facts(*player, s_known[*player]);
        GameCall(&GameHooks::hold, facts);
        facts.Finish();
    }
}
