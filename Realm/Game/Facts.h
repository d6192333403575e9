#pragma once
#include "Realm/Game/Zone.h"

// What holds at this moment, as far as clients have to know it: who calls which target, that the water sinks, that
// somebody may move on. A module lists it in its hook `hold`, each fact with the message that ends it:
//
//   static void Hold(CFacts& facts) {
//       const Mine& mine = s_mines[facts.zone];
//       if (mine.isOpen) facts.Say(MissionMsgGate{.gate = 1, .isOpen = 1}, MissionMsgGate{.gate = 1});
//   }
//   static const CGameModule s_module({GameReceive<OnOpen>()}, {.hold = Hold});
//
// The hook runs after each step of a zone, for everybody who stands in it or watches it. He is told what is new to him
// or has changed, and the end of what isn't listed any more. Who has just come, comes back or begins to watch knows
// nothing, and so hears it all. OnOpen therefore only changes the state, and the message is said nowhere else.
//
// Facts with the same ending are one: there is at most one of them at a time.
//
// What players have to know before they are in the map, or what takes long to list, has rounds of its own, as guilds
// do: CFacts with KnownFacts that the module remembers of each player, then Finish.

// What a player has been told, by the messages that end it.
struct KnownFact {
    std::vector<u8> wire;
    u32 agentId = 0;        // whose end is also its own; 0: nobody's
    u32 place = 0;          // in a list: later ones have higher numbers
    bool isListed = false;  // in this round
};
using KnownFacts = std::map<std::vector<u8>, KnownFact>;

class CFacts {
public:
    CFacts(const Player& listener, KnownFacts& told) : player(listener), zone(*listener.zone), m_known(told) {}

    // True: he is told, since it is new or has changed.
    template <class Record, class Ending>
    bool Say(const Record& fact, const Ending& ending) {
        return Add(fact, ending, fact, 0);
    }
    // The same for what changes by itself, such as the time left: only a change of `fact` counts, which needn't make
    // sense to a client, and he is told `news`.
    template <class Record, class Ending>
    bool Say(const Record& fact, const Ending& ending, const Record& news) {
        return Add(fact, ending, news, 0);
    }
    // What clients add to what they know: a change begins with the end of what was.
    template <class Record, class Ending>
    bool SayAnew(const Record& fact, const Ending& ending, const Record& news) {
        const bool isChange = Knows(ending);
        if (!Say(fact, ending, news)) return false;
        if (isChange) player.session->Say(ending);
        return true;
    }
    // About an agent, which takes the fact along when it goes; `plain` is how it else is.
    template <class Record>
    bool SayOf(const Record& fact, const Record& plain) {
        return Add(fact, plain, fact, plain.agentId);
    }
    // What never ends, as a guild's name, or also ends by itself in clients: an effect, whose `news` give the time
    // left.
    template <class Record>
    bool SayPassing(const Record& fact, const Record& news) {
        return Add(fact, fact, news, UNENDED);
    }
    void SayLine(const CText& text);  // in his chat, once for as long as it holds
    // In a list that clients keep in the order in which they hear it. `place` is 0 for the first.
    template <class Record, class Ending>
    bool SayNext(u32* place, const Record& fact, const Ending& ending) {
        return Add(fact, ending, fact, 0, place);
    }
    template <class Ending>
    bool Knows(const Ending& ending) {  // one that it ends
        m_ending.Truncate(0);
        Encode(&m_ending, ending);
        return m_known.contains({m_ending.begin(), m_ending.end()});
    }
    void Finish();  // says what has ended, and then what is new
    void Tell();    // only what is new, before the round

    const Player& player;
    const CZone& zone;

private:
    static constexpr u32 UNENDED = ~0u;  // in place of an agent: there is none

    template <class Record, class Ending>
    bool Add(const Record& fact, const Ending& ending, const Record& news, u32 agentId, u32* place = nullptr) {
        m_fact.Truncate(0);
        m_ending.Truncate(0);
        Encode(&m_fact, fact);
        Encode(&m_ending, ending);
        const bool isNew = List(agentId, place);
        if (isNew) Encode(&m_news, news);
        return isNew;
    }
    template <class Record>
    static void Encode(TArray<u8>* wire, const Record& record) {
        MsgCheckRecord<Record>();
        MsgEncode(wire, Record::FIELDS, &record, sizeof record);
    }
    bool List(u32 agentId, u32* place);

    KnownFacts& m_known;
    TArray<u8> m_fact, m_ending, m_news;
};

void FactsTell(const CZone& zone);

// What a client has to hear at once, as who somebody is before he comes. `hold` lists it, too.
KnownFacts& FactsGetKnown(const Player& listener);
template <class Record, class Ending>
void FactsSayNow(const Player& listener, const Record& fact, const Ending& ending) {
    CFacts facts(listener, FactsGetKnown(listener));
    facts.Say(fact, ending);
    facts.Tell();
}
