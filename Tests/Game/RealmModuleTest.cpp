/*
 * Registers two small modules and a talk answer as static objects and checks that the realm calls
 * them, keeps their state for each zone and carries their notes over a restart. One counts
 * arrivals and falls in s_tally and writes notes through s_dead; the answer raises the same tally.
 * The other declares from s_count what holds in a zone. The tests change these values directly and
 * then listen, since HasHeard lets the zone tell its facts before it looks.
 */
#include "Game/Party/PartyWire.h"
#include "Game/RealmPlay.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Talk.h"

// What a module of the realm can build on. This one counts the dead, and people on the quay tell how many there are.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn";
constexpr u32 LANDING = 0, HOLLOW = 1, QUAY = 2;
constexpr u32 TEXT_HOW_MANY = TEXT_CHOICE_DECLINE;

struct Tally {
    u32 arrivals = 0, dead = 0;
};
const TState<Tally> s_tally;
const CNote s_dead(u"TestDead");

const CGameModule s_module({}, {.arrive = [](Player& player) { ++s_tally[*player.zone].arrivals; },
                                .fall =
                                    [](Agent& agent, Agent& slayer) {
                                        // The zone's count is raised for each fall, but notes are
                                        // written only when the slayer is a player. The account
                                        // gets the count and his agent's id, the character the
                                        // count alone, so a test can tell the two places apart.
                                        const u32 dead = ++s_tally[*agent.zone].dead;
                                        if (slayer.player) s_dead.Set(slayer.player->account->notes, {dead, slayer.id});
                                        if (slayer.player) s_dead.Set(slayer.player->sheet.notes, {dead});
                                    }});
// isOffered is asked about the place, so the same label chosen on the landing must do nothing,
// even in the middle of a talk.
const CTalkAnswer s_answer({.label = TEXT_HOW_MANY,
                            .choose = [](Player& player, const Person&) { ++s_tally[player].dead; },
                            .isOffered = [](const Player& player,
                                            const Person&) { return player.zone->map.id == QUAY; }});

struct Count {
    u32 value = 0, told = 0;
    u32 ofAgent = 0;
};
const TState<Count> s_count;  // of zones
// States on each call what holds now, and the realm finds the difference. The first record tells
// one state from another, the second is said when it ends, and the third is what players hear. So
// a change of told alone reaches only newcomers, while a change of value reaches everybody.
const CGameModule s_counter({}, {.hold = [](CFacts& facts) {
                                Count& count = s_count[facts.zone];
                                if (count.value)
                                    facts.Say(PartyMsgLock{.count = count.value}, PartyMsgLock{.count = 0},
                                              PartyMsgLock{.count = count.told});
                                // This fact hangs on an agent. When it ends, its last word with
                                // the counter at 0 is said only if the agent is still there.
                                if (count.ofAgent)
                                    facts.SayOf(CharMsgCounter{.agentId = count.ofAgent, .counter = count.value},
                                                {.agentId = count.ofAgent});
                            }});

// The upper eight bits hold the kind of choice, 32 for answers like these, and the lower 24 the
// label.
CharAskChoice Answer(u32 label) {
    return {.choice = 32 << 24 | label};
}

}  // namespace

TEST(RealmModule, GivesAnswersThatCountOnlyWhereTheyWereOffered) {
    CRealm realm;
    LoadSampleWorld(realm);
    CTestPlayer anna(realm, ANNA, LANDING);
    const std::vector<u32> valley = anna->sheet.explored;
    anna.TalkTo(u"Ferryman");
    anna.Ask(Answer(TEXT_HOW_MANY));
    EXPECT_EQ(s_tally[*anna].dead, 0u);
    anna.Ask(Answer(TEXT_CHOICE_FERRY));
    anna.FollowTravel();
    ASSERT_EQ(anna->zone->map.id, QUAY);
    EXPECT_EQ(anna->sheet.explored, valley);  // each world has a map of its own

    anna.TalkTo(u"Ferrywoman");
    anna.Ask(Answer(TEXT_HOW_MANY));
    // The first answer has ended the talk, so this one must not count: the tally stays at 1.
    anna.Ask(Answer(TEXT_HOW_MANY));  // the talk is over
    EXPECT_EQ(s_tally[*anna].dead, 1u);
    anna.TalkTo(u"Ferrywoman");
    anna.Ask(Answer(TEXT_CHOICE_FERRY));
    anna.FollowTravel();
    EXPECT_EQ(anna->zone->map.id, LANDING);
    EXPECT_EQ(anna->sheet.explored, valley);
}

TEST(RealmModule, HearsWhatHappensAndKeepsItsNotes) {
    const std::string path = testing::TempDir() + "RealmModule" + std::to_string(getpid());
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        CTestPlayer anna(realm, ANNA, HOLLOW);
        EXPECT_EQ(s_tally[*anna->zone].arrivals, 1u);
        // Two boars fall, so the notes must end at 2, the later value replacing the earlier one.
        for (u32 i = 0; i < 2; ++i)
            FightHurt(anna.Find(u"Boar"), *anna->agent, 1000, 0);
        // Notes written by a module are kept with the accounts. This makes sure that they are
        // written when the realm ends with this block, before the next one opens the same file.
        realm.accounts.SetChanged();
    }
    CRealm realm;
    LoadSampleWorld(realm, path);
    CTestPlayer anna(realm, ANNA, HOLLOW);
    // The zone is a new one and its tally begins at 0 again, while the notes below have come back
    // from the file.
    EXPECT_EQ(s_tally[*anna->zone].dead, 0u);
    EXPECT_EQ(s_dead.GetAll(anna->account->notes), (std::vector<u32>{2, anna->agent->id}));
    EXPECT_EQ(s_dead.Get(anna->sheet.notes), 2u);
    RemoveAccounts(path);
}

TEST(RealmModule, SaysWhatHoldsToEverybodyUntilItEnds) {
    CRealm realm;
    LoadSampleWorld(realm);
    CTestPlayer anna(realm, ANNA, QUAY);
    Count& count = s_count[*anna->zone];
    // Forgets after looking, so each call speaks only of what has come since the one before.
    const auto hears = [](CTestPlayer& player, u32 number) {
        const bool isTold = player.HasHeard(PartyMsgLock{.count = number});
        player.Forget();
        return isTold;
    };
    anna.Forget();  // so much comes at the arrival that the three bytes may be among it by chance
    anna.Pass(1);
    EXPECT_FALSE(hears(anna, 0));
    // No Pass is needed: listening itself makes the zone compare its facts.
    count = {.value = 1, .told = 7};
    EXPECT_TRUE(hears(anna, 7));
    count.told = 6;
    anna.Pass(1);
    EXPECT_FALSE(hears(anna, 6)) << "it has changed by itself";

    CTestPlayer cleo(realm, u"Cleo Reed", QUAY);
    EXPECT_TRUE(hears(cleo, 6));
    EXPECT_FALSE(hears(anna, 6));
    realm.players.Find(*cleo->account)->key = MakeKey();  // her connection breaks
    cleo.FollowTravel();
    EXPECT_TRUE(hears(cleo, 6));
    count.value = 2;
    EXPECT_TRUE(hears(anna, 6) && hears(cleo, 6));

    for (const bool isThere : {true, false}) {
        Agent& ferrywoman = anna.Find(u"Ferrywoman");
        count.ofAgent = ferrywoman.id;
        EXPECT_TRUE(anna.HasHeard(CharMsgCounter{.agentId = count.ofAgent, .counter = 2}));
        anna.Forget();
        if (!isThere) anna->zone->Remove(ferrywoman);
        // Takes the fact back and keeps the id for the comparison. In the first round the end is
        // told, in the second the ferrywoman has been removed and nothing may be said of her.
        const u32 agentId = std::exchange(count.ofAgent, 0);
        EXPECT_EQ(anna.HasHeard(CharMsgCounter{.agentId = agentId}), isThere);
    }
    count = {};
    EXPECT_TRUE(hears(anna, 0) && hears(cleo, 0));
}
