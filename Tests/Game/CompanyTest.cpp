#include <array>
#include <chrono>
#include <cmath>
#include <deque>
#include <functional>
#include <random>

#include "Base/Prop.h"
#include "Base/Setting.h"
#include "Base/Time.h"
#include "Download/DnApi.h"
#include "Frame/FrameScene.h"
#include "Game/Agent/AgApi.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharCliService.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Cinematic/CinematicInternal.h"
#include "Game/Gadget/GadgetCli.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Knowledge.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/Mission/MsCliConnectInternal.h"
#include "Game/Mission/MsCliObserve.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyEnter.h"
#include "Game/Party/PartySearch.h"
#include "Game/Preferences.h"
#include "Game/RingPlay.h"
#include "Game/Trade/TradeCli.h"
#include "Game/UiMsg.h"
#include "Net/MsgConn.h"
#include "Realm/Game/Cup.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Gadgets.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Members.h"
#include "Text/TextApi.h"

// Some players do whatever players can do, in any order, each with a client's state of his own. At the end nobody
// waits for an answer, who has played all the time knows the same of everybody as a newcomer, and the same of himself
// as after coming back.
//
//   QZ_TEST_SECONDS=3600 build/dev/bin/TestGame --gtest_filter=Company.*
//
// goes on for an hour. A failure tells the seed, which repeats the run (QZ_TEST_SEED), and what was done last.

namespace {

constexpr u32 HOLLOW = 1, SALT_MINE = 3, DRILL_YARD = 4;

std::vector<std::vector<u8>> s_sent;  // by whichever client is being used
std::map<PropContext*, std::vector<u32>> s_choices;
std::map<PropContext*, std::map<u32, std::map<std::string, u32>>> s_seen;  // of each agent
u32 s_ms;                                                                  // all clocks show the same

class CClient {
public:
    CClient(CRealm& realm, const char16_t* name, u32 mapId) : m_realm(realm), m_player(realm, name, mapId) { Renew(); }
    ~CClient() { End(); }

    CTestPlayer& GetPlayer() { return m_player; }
    std::vector<u32>& GetChoices() { return s_choices[m_context]; }
    bool IsThere() { return m_player.IsPlaying() && m_player->agent && !m_player->isLeaving; }

    void Use() const { PropContextSet(m_context); }
    void Pass(u32 ms) {
        constexpr u32 LATEST_MS = 300;  // an answer of the realm
        if (s_ms - m_heardMs > LATEST_MS) Talk();
        Use();
        TimeAdvanceContextClock(ms);
        AgentAdvance(ms);
        Say();
    }
    // False: he had nothing to say.
    bool Say() {
        const std::vector<std::vector<u8>> said = std::exchange(s_sent, {});
        for (const std::vector<u8>& record : said) {
            const bool isLoaded = !std::memcmp(record.data(), &MissionCmdMapLoaded::FIELDS[0], sizeof(u32));
            if (isLoaded || !m_player.IsPlaying()) continue;  // the player has said that himself
            TArray<u8> wire;
            MsgChannelGet(MSG_CHANNEL_GAME).Encode(&wire, record.data(), static_cast<u32>(record.size()));
            m_player.AskBytes(wire.Span());
        }
        return !said.empty();
    }
    // Hears all that the realm has said, and answers, until there is nothing more to say.
    void Talk() {
        m_heardMs = s_ms;
        Use();
        constexpr u32 MOST = 20;
        u32 rounds = 0;
        do
            Hear();
        while (Say() && ++rounds < MOST);
        EXPECT_LT(rounds, MOST) << "they never stop talking";
    }
    void Travel(GameKey key) {
        Talk();
        CinematicReset();
        MissionMapReset();
        AgentResetAll(true);
        Return(key);
        m_isGreeted = false;
    }
    // The same player, as a client that has just been started knows him.
    void ComeBack(GameKey key) {
        End();
        Renew();
        Return(key);
    }

private:
    // Nobody has taken his place meanwhile, nor those of his heroes.
    void Return(GameKey key) {
        const auto& players = m_realm.players.GetAll();
        const auto awaited = std::ranges::find_if(players, [=](const auto& player) { return player->key == key; });
        if (key.IsNone() || awaited == players.end()) return m_player.Return(key);
        const std::shared_ptr<const Party> party = (*awaited)->party;
        const std::vector<u32> before = (*awaited)->sheet.companions;
        m_player.Return(key);
        if (!m_player.IsPlaying() || !m_player->agent) return;
        const std::vector<u32>& companions = m_player->sheet.companions;
        EXPECT_EQ(m_player->party, party);
        EXPECT_LE(party->CountMembers(), party->GetLimit());
        for (const u32 number : before) {
            const Person* const person = m_realm.world.FindPerson(number);
            EXPECT_TRUE(!person || !person->hero || std::ranges::count(companions, number)) << "hero " << number;
        }
    }
    void Renew() {
        m_context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
        PropContextSet(m_context);
        TimeSetClockMode(TIME_CLOCK_CONTEXT);
        TimeSetContextClock(TimeSecondsToFileTime(800'000'000 + s_ms / 1000), 100'000 + s_ms);
        m_isGreeted = false;
    }
    void End() {
        PropContextSet(nullptr);
        s_choices.erase(m_context);
        s_seen.erase(m_context);
        PropContextDestroy(m_context);
    }
    void Hear() {
        constexpr std::size_t GREETING = 4;  // of the server, before its messages
        const TArray<u8> heard = m_player.TakeHeard();
        std::span<const u8> bytes = heard.Span();
        if (!bytes.empty() && !std::exchange(m_isGreeted, true)) bytes = bytes.subspan(GREETING);
        while (!bytes.empty()) {
            const u32 taken = MsgChannelGet(MSG_CHANNEL_GAME).Dispatch(bytes, nullptr);
            ASSERT_TRUE(taken && taken != MSG_FAULT) << "message " << (bytes[0] | bytes[1] << 8);
            bytes = bytes.subspan(taken);
        }
        TextReleaseTempBuffers();
    }

    CRealm& m_realm;
    CTestPlayer m_player;
    PropContext* m_context = nullptr;
    bool m_isGreeted = false;
    u32 m_heardMs = 0;
};

void See(u32 agentId, const std::string& what, u32 value) {
    s_seen[PropContextGet()][agentId][what] = value;
}
Knowledge KnowSeen() {
    Knowledge known = KnowWorld();
    for (const auto& [agentId, facts] : s_seen[PropContextGet()])
        for (const auto& [what, value] : facts)
            if (value) known.insert("agent " + std::to_string(agentId) + " has " + what + std::to_string(value));
    return known;
}

class CCompany {
public:
    explicit CCompany(u32 seed) : m_random(seed), m_isSlow(OneIn(2)) {
        LoadSampleWorld(m_realm);
        m_realm.Step(s_ms = Below(1'000'000));  // on which also depends who is lucky
        for (const char16_t* const name : {u"Anna Of The Tarn", u"Tormod Longoar", u"Cleo Reed"})
            m_clients.emplace_back(m_realm, name, 0);
        TalkAll();
    }

    void Act() {
        CClient& client = m_clients[Below(m_clients.size())];
        client.Use();
        if (!client.GetPlayer().IsPlaying())
            m_realm.players.Find(*client.GetPlayer().GetAccount()) && OneIn(2) ? ComeBack(client) : LogIn(client);
        else if (client.GetPlayer()->isLeaving)
            client.Travel(FindKey(client, false));
        else if (client.IsThere())
            DoAnything(client);
        else if (OneIn(4))
            MissionCliSendTravelReturn(0);  // he watches others
        client.Say();
        TalkAll();
        if (OneIn(3)) Pass(50 * (1 + Below(20)));
    }

    // Together to where one fights, and some way into it. From then on nobody leaves the others.
    void SetOut(u32 mapId) {
        m_isTogether = true;
        m_isSlow = false;
        CTestPlayer &first = m_clients[0].GetPlayer(), &second = m_clients[1].GetPlayer();
        GoAll(mapId == THE_RING ? RING_FIELD : QUAY);
        if (mapId == HALL) return VisitHall();
        Join(m_clients[2].GetPlayer(), first);
        if (mapId == THE_RING)
            Queue(first), Queue(second);
        else
            Join(second, first);
        if (OneIn(2)) first.Ask(PartyCmdMode{.mode = 1});
        for (CClient& client : m_clients)
            if (mapId != THE_RING) client.GetPlayer().Ask(CharAskHeroAdd{.hero = 1 + Below(3)});
        if (mapId == HOLLOW)
            first.Ask(
                MissionCmdTravelToMap{.mapId = HOLLOW, .territory = -3, .district = 0, .language = 255, .fromGame = 1});
        else if (mapId != THE_RING)
            first.Ask(PartyCmdEnterAt{.mapId = mapId, .foeValue = 0, .isFirst = 0});
        Pass(6000);
        GoOn();
        for (CClient& client : m_clients)
            EXPECT_EQ(client.GetPlayer()->mapId, mapId);
        if (mapId == THE_RING) Pass(14'000);
        m_observer = BeginToWatch(u"Wanda Wakeful");
        if (mapId == SALT_MINE) WorkInTheMine(Below(8));
        TalkAll();
    }
    // One party is full, and one of it away. From then on all are busy with who goes with whom.
    void Crowd() {
        constexpr u32 MAPS[] = {0, QUAY, RING_FIELD};
        m_isCrowded = true;
        for (const char16_t* const name : {u"Dora Reed", u"Emil Reed"})
            m_clients.emplace_back(m_realm, name, 0);
        GoAll(MAPS[Below(arrsize(MAPS))]);
        CTestPlayer& leader = m_clients[0].GetPlayer();
        const u32 guests = 1 + Below(3);
        for (u32 i = 1; i <= guests; ++i)
            Join(m_clients[i].GetPlayer(), leader);
        while (leader->party->HasRoom())
            m_clients[Below(guests + 1)].GetPlayer().Ask(CharAskHeroAdd{.hero = 1 + Below(5)});
        TalkAll();
        m_clients[Below(guests + 1)].GetPlayer().CutOff();
    }
    std::unique_ptr<CClient> BeginToWatch(const char16_t* name) {
        auto observer = std::make_unique<CClient>(m_realm, name, QUAY);
        const CZone* const zone = m_clients[0].GetPlayer()->zone.get();
        const auto isThere = [=](const auto& player) { return player->agent && player->zone.get() == zone; };
        const u32 game = (*std::ranges::find_if(m_realm.players.GetAll(), isThere))->number;
        observer->GetPlayer().Ask(MissionCmdObserveJoin{.gameKey = game});
        observer->Travel(FindKey(*observer, false));
        observer->Talk();
        return observer;
    }
    void VisitHall() {  // of Tormod's guild, whose ally Anna's is
        Guild& host = *m_realm.accounts.guilds.Find(*m_clients[1].GetPlayer().GetAccount());
        CTestPlayer& cleo = m_clients[2].GetPlayer();
        host.members.push_back({cleo.GetAccount(), cleo->character, GUILD_RANK_MEMBER, GuildGetDate()});
        for (CClient& client : m_clients)
            client.GetPlayer().Ask(MissionCmdTravelByKey{.key = host.key, .fromGame = 0});
        GoOn();
        EXPECT_TRUE(IsTogether());
    }
    bool IsTogether() {
        return std::ranges::all_of(m_clients, [this](CClient& client) {
            return client.IsThere() && client.GetPlayer()->zone == m_clients[0].GetPlayer()->zone;
        });
    }

    void CompareAll() {
        m_isSlow = false;
        for (u32 i = 0; i < (m_isTogether ? 2u : 60u); ++i) {
            Pass(250);
            for (CClient& client : m_clients)
                if (client.GetPlayer().IsPlaying() && client.GetPlayer()->isLeaving)
                    client.Travel(FindKey(client, false));
        }
        TalkAll();
        for (CClient& client : m_clients) {
            client.Use();
            const bool hasWaited = client.GetPlayer().IsPlaying() && !m_isTogether;
            const std::string open = hasWaited ? KnowWhatIsOpen() : "";
            EXPECT_EQ(open, "") << "is never answered";
        }
        if (m_observer) CompareObservers();
        for (CClient& client : m_clients) {
            if (!client.IsThere()) continue;
            CompareMoments(client);
            CompareWithRealm(client);
            CompareWithNewcomer(client);
            CompareWithHimself(client);
        }
    }

    const std::string& GetDeeds() const { return m_deeds; }

private:
    u32 Below(std::size_t end) { return end ? static_cast<u32>(m_random() % end) : 0; }
    bool OneIn(u32 times) { return !Below(times); }
    template <class List>
    auto& Pick(List&& list) {
        return *std::next(std::begin(list), Below(std::size(list)));
    }

    void GoAll(u32 mapId) {
        for (CClient& client : m_clients) {
            Player& player = *client.GetPlayer();
            client.Travel(m_realm.players.Admit(*player.account, player.character, mapId).key);
        }
        TalkAll();
    }
    void GoOn() {  // to where they have been sent
        for (CClient& client : m_clients)
            client.Travel(FindKey(client, false));
        TalkAll();
    }
    void WorkInTheMine(u32 steps) {
        constexpr u32 LAMP = 62192, WINCH = 62193, THROWER = 62194, THINGS[] = {LAMP, LAMP, LAMP, WINCH, THROWER};
        constexpr u32 DIGGER = arrsize(THINGS), CELEBRATION = DIGGER + 1;
        CTestPlayer& player = m_clients[0].GetPlayer();
        const auto strike = [&](bool isDigger) {
            for (Agent* const foe : FightFindNear(*player->agent, INFINITY, true))
                if ((foe->person->key == u"Digger") == isDigger) FightHurt(*foe, *player->agent, 10'000, 0);
        };
        const auto use = [&](u32 thing) {
            const auto isIt = [=](const auto& entry) {
                return entry.second.gadget && entry.second.gadget->use && entry.second.gadget->name == thing;
            };
            auto& [id, agent] = *std::ranges::find_if(player->zone->agents, isIt);
            WalkPlace(*player->agent, agent.point + Coord2f{50, 0});
            player.Ask(CharAskUse{.agentId = id});
        };
        ItemsGive(*player, MakeItem({m_realm.world.FindItem(u"LampOil"), 3}, 0));
        for (u32 step = 0; step < steps; ++step) {
            strike(false);
            if (step < DIGGER) use(THINGS[step]);
            if (step == DIGGER) strike(true);
            if (step + 1 < steps) Pass(step >= 3 ? 16'000 : 200);  // else it is still going on
        }
        if (steps > CELEBRATION) Pass(10'000);
    }

    void TalkAll() {
        for (CClient& client : m_clients)
            if (!m_isSlow || OneIn(3)) client.Talk();
        if (m_observer) m_observer->Talk();
    }
    void Pass(u32 ms, u32 stepMs = 50) {
        for (u32 passed = 0; passed < ms; passed += stepMs) {
            m_clients.front().Use();
            m_realm.Step(s_ms += stepMs);
            for (CClient& client : m_clients)
                client.Pass(stepMs);
            if (m_observer) m_observer->Pass(stepMs);
            TalkAll();
        }
    }

    // ---- Coming and going ----

    GameKey FindKey(CClient& client, bool isNew) {
        GameKey& key = m_realm.players.Find(*client.GetPlayer().GetAccount())->key;
        if (isNew) key = MakeKey();
        return key;
    }
    void ComeBack(CClient& client) {  // to wherever his party has gone without him
        m_deeds += " comes back,";
        client.Travel(FindKey(client, true));
    }
    void LogIn(CClient& client) {
        constexpr u32 MAPS[] = {0, 0, 2, 2, 2, 5, 1, 3};
        Account& account = *client.GetPlayer().GetAccount();
        m_deeds += " logs in,";
        client.Travel(m_realm.players.Admit(account, Pick(account.characters).name, Pick(MAPS)).key);
    }

    // ---- Deeds ----

    void DoAnything(CClient& client) {
        constexpr u32 NOTHING = 0;
        CTestPlayer& player = client.GetPlayer();
        CZone& zone = *player->zone;
        CTestPlayer& other = Pick(m_clients).GetPlayer();
        Agent& agent = Pick(zone.agents).second;
        const u32 follower = player->companions.empty() ? player->agent->id : Pick(player->companions).agentId;
        const u32 own = OneIn(2) ? player->agent->id : follower;
        std::vector<u32> things;
        for (const Place& place : player.GetInventory().GetPlaces())
            if (const ItemPtr& item = player.GetInventory().At(place); item && ItemCliValidate(item->id))
                things.push_back(item->id);
        const u32 thing = things.empty() ? NOTHING : Pick(things);
        const bool isOtherHere = other.IsPlaying() && other->agent && other->zone == player->zone;
        const auto stepTo = [&](const Agent& goal) {
            FightCancel(*player->agent);
            WalkPlace(*player->agent, goal.point + Coord2f{50, 0});
        };

        const struct {
            u32 weight;
            const char* name;
            std::function<void()> act;
        } deeds[] = {
            {1, "travels",
             [&] {
                 constexpr u32 MAPS[] = {0, 1, 2, 2, 3, 4, 5, 5};
                 if (OneIn(3)) MissionCliSendTravelToMap(Pick(MAPS), -3, 0, 255, Below(2));
             }},
            {1, "goes back",
             [&] {
                 if (OneIn(3)) MissionCliSendTravelReturn(0);
             }},
            {4, "walks",
             [&] {
                 if (!CharCliAgentGetControlled()) return;
                 const auto look = [](f32 angle) { return Coord2f{std::cos(angle), std::sin(angle)}; };
                 const f32 angle = static_cast<f32>(Below(63)) / 10, distance = static_cast<f32>(300 + Below(2000));
                 const i32 forward = static_cast<i32>(Below(3)) - 1, strafe = static_cast<i32>(Below(3)) - 1;
                 const Coord2f way = look(angle + std::atan2(static_cast<f32>(-strafe), static_cast<f32>(forward)));
                 const Coord2f goal = AgentGetPointXY(CharCliAgentGetControlled()) + way * distance;
                 CharCliSetCameraDir(look(angle));
                 if (OneIn(3) || !CGround::Contains(goal)) return CharCliStopMoving();
                 if (OneIn(2)) return CharCliMoveToPoint({goal.x, goal.y, 0});
                 CharCliMoveDirection(way, distance, forward, strafe, false);
                 client.Say();
                 Pass(50 * (1 + Below(20)));
                 client.Use();
                 CharCliStopMoving();  // he lets go of the key before he is there
             }},
            {1, "follows somebody", [&] { CharCliActionFollow(agent.id); }},
            {1, "thinks better of it", [] { CharCliCancelAction(); }},
            {1, "loses his connection", [&] { client.Travel(FindKey(client, true)); }},
            {1, "is cut off for a while", [&] { player.CutOff(); }},
            {1, "logs out",
             [&] {
                 if (OneIn(4)) m_realm.players.Remove(*player.GetAccount());
             }},
            {1, "visits his guild's hall",
             [] {
                 const GameKey key = GuildCliGetPlayerGuildKey();
                 if (!key.IsNone()) MissionCliSendTravelByKey(key, 0);
             }},
            {1, "looks for games to watch", [] { MissionCliObserveRequestList(); }},
            {1, "watches a game",
             [&] {
                 if (const u32 games = MissionCliObserveGetCount())
                     MissionCliObserveJoin(MissionCliObserveGetByIndex(Below(games))->gameKey);
             }},

            {3, "invites",
             [&] {
                 if (isOtherHere) PartyCliInvitePlayer(other->number);
             }},
            {3, "accepts",
             [&] {
                 if (const u32 party = PartyCliGetInvitation(true, Below(2))) PartyCliAcceptInvitation(party);
             }},
            {1, "declines",
             [&] {
                 if (const u32 party = PartyCliGetInvitation(true, 0)) PartyCliDeclineInvitation(party);
             }},
            {1, "takes an invitation back",
             [&] {
                 if (const u32 party = PartyCliGetInvitation(false, 0)) PartyCliCancelInvitation(party);
             }},
            {1, "leaves the party", [] { PartyCliLeave(); }},
            {1, "sends a player away",
             [&] {
                 if (isOtherHere) PartyCliKickPlayer(other->number);
             }},
            {1, "chooses stronger foes", [&] { PartyCliSetMode(Below(2)); }},
            {1, "is ready", [&] { PartyCliSetPlayerReady(Below(2)); }},
            {1, "waits for some minutes",
             [&] {
                 constexpr u32 STALL_MS = 5000;  // nobody falls so far behind that he doesn't catch up in the end
                 for (u32 left = 12 * (1 + Below(7)); left; --left)
                     Pass(STALL_MS, STALL_MS);
             }},
            {1, "looks for company",
             [&] { OneIn(3) ? PartyCliSearchRemove() : PartyCliSearchPost(Below(5), u"Come along", 0); }},
            {1, "answers on the board",
             [&] {
                 if (isOtherHere) PartyCliSearchRequest(other->party->number);
             }},
            {1, "refuses on the board",
             [&] {
                 if (isOtherHere) PartyCliSearchDecline(other->party->number);
             }},

            {1, "enters a mission", [&] { PartyCliEnterMission(Below(2)); }},
            {1, "chooses a mission", [&] { PartyCliEnterMissionAt(3 + Below(2), Below(3), 0); }},
            {1, "thinks again", [] { PartyCliCancelEnter(); }},
            {1, "moves on", [] { PartyCliAcceptRedirect(); }},
            {1, "looks at battles", [] { PartyCliRequestActivate(); }},
            {1, "looks at no battles", [] { PartyCliRequestDeactivate(); }},
            {2, "joins a battle",
             [&] {
                 u32 index = Below(4);
                 if (const PartyBattle* const battle = PartyCliBattleEnum(&index))
                     PartyCliJoinBattle(battle->battleId, other.IsPlaying() ? other->character.c_str() : u"");
             }},

            {2, "takes a hero", [&] { CharCliHeroAdd(1 + Below(5)); }},
            {1, "sends heroes away", [&] { CharCliHeroRemove(OneIn(2) ? HEROES : 1 + Below(5)); }},
            {1, "hires", [&] { PartyCliInviteAgent(agent.id); }},
            {1, "dismisses", [&] { PartyCliKickAgent(follower); }},
            {1, "tells a hero how to behave", [&] { CharCliHeroSetAiMode(follower, Below(3)); }},
            {1, "disables a hero's skill", [&] { CharCliHeroToggleSkill(follower, Below(8)); }},
            {4, "lets a hero use a skill",
             [&] {
                 if (follower != player->agent->id) CharCliHeroUseSkill(follower, Below(8), agent.id);
             }},
            {1, "sends his heroes somewhere",
             [&] {
                 const MarkerPoint place{agent.point.x, agent.point.y, 0};
                 OneIn(3) ? CharCliPartyCommandMove(place) : CharCliHeroCommandMove(follower, place);
             }},
            {1, "shows a hero his foe", [&] { CharCliHeroSetTarget(follower, OneIn(2) ? agent.id : 0); }},
            {1, "takes a mercenary along",
             [&] {
                 const u32 hero = HERO_MERCENARY + Below(3);
                 OneIn(3) ? CharCliMercenaryRelease(hero) : CharCliMercenaryCreate(hero, Below(MERCENARY_CHATTERS));
             }},
            {1, "arms a hero",
             [&] {
                 if (thing) CharCliHeroEquipItem(follower, thing);
             }},
            {1, "disarms a hero", [&] { CharCliHeroUnequipItem(follower, 0, ItemCliGetBagId(Below(3)), Below(20)); }},

            {1, "attacks", [&] { CharCliActionAttack(agent.id, 0); }},
            {8, "uses a skill",
             [&] {
                 Vital& energy = player->agent->vitals[VITAL_ENERGY];
                 if (m_isTogether) energy.value = energy.most;
                 CharCliUseSkill(player->agent->id, Below(8), OneIn(2) ? agent.id : player->agent->id, 0);
             }},
            {2, "somebody falls",
             [&] {
                 Agent& slayer = *zone.Find(follower);
                 if (!zone.map.isOutpost && agent.IsAlive()) FightHurt(agent, slayer, 10'000, 0);
             }},
            {1, "the fallen rise",
             [&] {
                 for (auto& [id, fallen] : zone.agents)
                     if (fallen.diedAt && fallen.IsCharacter() && !fallen.spawn) FightRaise(fallen, 0.5f);
             }},
            {1, "a foe falls and rises",
             [&] {
                 if (!FightFindFoe(*player->agent, agent.id)) return;
                 CharCliHeroSetTarget(follower, agent.id);
                 CharCliActionAttack(agent.id, 1);
                 client.Say();
                 FightHurt(agent, *player->agent, 1'000'000, 0);
                 Pass(50);
                 FightRaise(agent, 1);
                 for (const auto& [id, hero] : zone.agents)
                     EXPECT_NE(hero.lockedTarget, agent.id) << "an order comes back with him";
                 for (const Player* const caller : zone.GetPlayers())
                     EXPECT_NE(MemberGetCalled(*caller), agent.id) << "a call comes back with him";
             }},
            {1, "learns from the fallen", [&] { CharCliSendSkillCapture(Below(60)); }},
            {1, "places a skill", [&] { CharCliSendSkillPlace(static_cast<i32>(Below(9)) - 1); }},

            {3, "talks",
             [&] {
                 if (!agent.person || !agent.spawn || !agent.IsAlive() || agent.team == TEAM_FOES) return;
                 client.GetChoices().clear();
                 stepTo(agent);
                 CharCliActionInteract(agent.id, 0);
             }},
            {5, "answers",
             [&] {
                 std::vector<u32>& choices = client.GetChoices();
                 if (choices.empty()) return;
                 const u32 choice = Pick(choices);
                 if (!OneIn(3)) choices.clear();  // else it comes twice, or late
                 CharCliSendDialogChoice(choice);
             }},
            {1, "buys",
             [&] {
                 constexpr u32 SERVICES[] = {CHAR_TRANSACTION_BUY, CHAR_TRANSACTION_CRAFT, CHAR_TRANSACTION_COLLECT,
                                             CHAR_TRANSACTION_TRADE_BUY};
                 if (player->goods.empty()) return;
                 const u32 wanted = Pick(player->goods)->id;
                 CharCliTransact(Pick(SERVICES), Below(200), {}, {}, 0, std::span(&wanted, 1), {});
             }},
            {1, "learns a skill",
             [&] { CharCliTransact(CHAR_TRANSACTION_LEARN_SKILL, 50, {}, {}, 0, std::array{Below(70)}, {}); }},
            {1, "follows or gives up a quest",
             [&] {
                 u32 index = Below(3);
                 const i32 quest = CharCliQuestEnum(&index);
                 if (quest == QUEST_NONE) return;
                 OneIn(3) ? CharCliQuestAbandon(static_cast<u32>(quest))
                          : CharCliQuestSetActive(static_cast<u32>(quest));
             }},

            {1, "uses what stands there",
             [&] {
                 if (!agent.gadget) return;
                 stepTo(agent);
                 CharCliActionUse(agent.id, 0);
             }},
            {1, "picks up",
             [&] {
                 if (agent.definition != QZ_AGENTDEF_ITEM) return;
                 stepTo(agent);
                 CharCliActionPickUp(agent.id, 0);
             }},
            {1, "finds something",
             [&] {
                 const ItemKind& kind = Pick(m_realm.world.items);
                 ItemsGive(*player, MakeItem({&kind, kind.flags & ITEM_FLAG_STACKABLE ? 1 + Below(3) : 1}, 1));
                 ItemsAddGold(*player, static_cast<i32>(Below(300)));
             }},
            {1, "drops what he holds", [] { CharCliDropBundle(); }},
            {1, "puts something on",
             [&] {
                 if (thing) CharCliEquipItem(thing);
             }},
            {1, "takes something off",
             [&] { CharCliUnequipItem(Below(ITEM_EQUIP_SLOTS), ItemCliGetBagId(Below(3)), Below(20)); }},
            {1, "takes other weapons", [&] { CharCliRequestWeaponSet(Below(4)); }},
            {1, "hides what he wears", [&] { CharCliSetVisibility(1u << Below(8), 1u << Below(8)); }},
            {1, "shows a title", [&] { OneIn(3) ? CharCliClearDisplayedTitle() : CharCliSetDisplayedTitle(Below(3)); }},
            {1, "drops something",
             [&] {
                 if (thing) OneIn(3) ? CharCliDropGold(1 + Below(50)) : CharCliDropItem(thing, 1 + Below(3));
             }},
            {1, "moves something",
             [&] {
                 if (thing) ItemCliMoveItem(thing, Below(6), Below(10));
             }},
            {1, "splits or destroys something",
             [&] {
                 if (thing) OneIn(3) ? ItemCliDestroyItem(thing) : ItemCliSplitStack(thing, 1, Below(6), Below(10));
             }},
            {1, "changes his bags",
             [&] {
                 if (!thing || OneIn(2)) return ItemCliExchangeBags(Below(5), Below(5));
                 if (ItemCliGetData(thing)->type != ITEM_TYPE_BAG) return;
                 ItemCliIsOpenBag(thing) ? ItemCliMoveBag(thing, Below(5), Below(10)) : ItemCliEquipBag(thing, -1);
             }},
            {1, "dyes something",
             [&] {
                 if (thing) ItemCliDyeItem(thing, std::array{Pick(things)});
             }},
            {1, "works on something",
             [&] {
                 if (thing) ItemCliUseTool(ItemCliGetPlayerInventoryId(), thing, Pick(things));
             }},
            {2, "goes on with his work",
             [&] {
                 constexpr void (*STEPS[])() = {ItemCliToolCancel, ItemCliToolAccept, ItemCliToolConfirm,
                                                ItemCliUpgradeAccept, ItemCliUpgradeDecline};
                 Pick(STEPS)();
             }},
            {1, "improves something",
             [&] {
                 if (!thing) return;
                 ItemCliUpgradeStart(ItemCliGetPlayerInventoryId(), thing);
                 ItemCliUpgradeStep(ItemCliGetPlayerInventoryId(), Pick(things));
             }},
            {1, "uses something",
             [&] {
                 if (thing) ItemCliUseItem(thing);
             }},
            {1, "stores gold",
             [&] {
                 const u32 gold = ItemCliGetGold() + ItemCliGetStorageGold(), carried = Below(gold + 1);
                 ItemCliSetGold(carried, gold - carried);
             }},

            {1, "wants to trade",
             [&] {
                 if (isOtherHere) CharCliRequestTrade(other->agent->id);
             }},
            {2, "trades",
             [&] {
                 constexpr bool (*STEPS[])() = {TradeCliCancel, TradeCliRevokeOffer, TradeCliAccept, TradeCliUnaccept,
                                                [] { return TradeCliSubmitOffer(10); }};
                 thing&& OneIn(2) ? TradeCliAddItem(thing, 1) : Pick(STEPS)();
             }},

            {1, "changes attributes",
             [&] {
                 OneIn(2) ? CharCliAttribIncrease(own, Below(CHAR_ATTRIBS))
                          : CharCliAttribDecrease(own, Below(CHAR_ATTRIBS));
             }},
            {1, "changes his profession", [&] { CharCliSetSecondaryProfession(own, Below(7)); }},
            {1, "changes his skills",
             [&] {
                 u32 bar[CHAR_SKILL_HOTKEYS];
                 for (u32& skill : bar)
                     skill = Below(40);
                 CharCliSkillBarLoad(own, bar);
             }},
            {1, "changes his guild",
             [&] {
                 if (!other.IsPlaying()) return;
                 u32 index = 0;
                 if (OneIn(3)) return GuildCliInvite(other->character.c_str(), Below(3), 1);
                 if (OneIn(3)) return GuildCliLeave(1);
                 if (GuildCliEnumEntryName(&index)) GuildCliAcceptInvitation(index - 1, 1);
             }},
        };
        constexpr std::string_view COMPANY[] = {"travels",
                                                "is cut off for a while",
                                                "invites",
                                                "accepts",
                                                "leaves the party",
                                                "sends a player away",
                                                "looks for company",
                                                "answers on the board",
                                                "takes a hero",
                                                "sends heroes away",
                                                "hires",
                                                "joins a battle"};
        const bool isOfCompany = m_isCrowded && !OneIn(4);
        const auto getWeight = [=](const auto& deed) {
            return isOfCompany && !std::ranges::count(COMPANY, deed.name) ? 0 : deed.weight;
        };
        u32 weights = 0;
        for (const auto& deed : deeds)
            weights += getWeight(deed);
        u32 left = Below(weights);
        const auto* chosen = deeds;
        while (left >= getWeight(*chosen))
            left -= getWeight(*chosen++);
        constexpr std::string_view PARTING[] = {"travels",
                                                "goes back",
                                                "logs out",
                                                "is cut off for a while",
                                                "visits his guild's hall",
                                                "watches a game",
                                                "waits for some minutes",
                                                "moves on"};
        if (m_isTogether && std::ranges::count(PARTING, chosen->name)) return;
        m_deeds += std::string(" ") + chosen->name + ",";
        chosen->act();
    }

    // ---- Comparisons ----

    static std::string GetDifference(const Knowledge& played, const Knowledge& fresh) {
        std::string difference;
        const auto list = [&](const Knowledge& a, const Knowledge& b, const char* who) {
            std::vector<std::string> lines;
            std::ranges::set_difference(a, b, std::back_inserter(lines));
            for (const std::string& line : lines)
                difference += std::string("\n  only ") + who + ": " + line;
        };
        list(played, fresh, "who has played");
        list(fresh, played, "who has just come");
        return difference;
    }

    // What he has, and of everybody where he stands and looks, and whether he lies.
    void CompareWithRealm(CClient& client) {
        constexpr f32 PACE = 60, SLIGHT_TURN = 0.1f;
        client.Use();
        Inventory& inventory = client.GetPlayer().GetInventory();
        EXPECT_EQ(ItemCliGetGold(), inventory.gold);
        EXPECT_EQ(ItemCliGetStorageGold(), inventory.storageGold);
        for (const Place& place : inventory.GetPlaces()) {
            const Item* const item = inventory.At(place).get();
            EXPECT_EQ(item ? KnowQuantity(item->id) : 0, item ? item->quantity : 0);
        }
        for (const auto& [id, agent] : client.GetPlayer()->zone->agents) {
            SCOPED_TRACE("agent " + std::to_string(id));
            ASSERT_TRUE(AgentIsValid(id));
            if (!agent.IsCharacter() || agent.walk.kind || agent.course) continue;  // he is on his way
            EXPECT_LT(GetDistance(AgentGetPointXY(id), agent.point), PACE);
            const Coord2f direction = AgentGetDirection(id);
            EXPECT_GT(direction.x * std::cos(agent.angle) + direction.y * std::sin(agent.angle), 1 - SLIGHT_TURN);
            EXPECT_EQ(CharIsDead(id), !agent.IsAlive());
        }
    }

    // Skills and effects, which last for moments, of himself and his heroes.
    void CompareMoments(CClient& client) {
        constexpr u32 FIRST_WITHOUT_END = 0x10000;  // of effects that belong to the place
        client.Use();
        Player& player = *client.GetPlayer();
        std::vector<u32> own{player.agent->id};
        for (const Companion& companion : player.companions)
            if (companion.person->hero) own.push_back(companion.agentId);
        for (const u32 id : own) {
            const Agent& agent = *player.zone->Find(id);
            const CharSkillState* const skills = CharFindSkills(id);
            ASSERT_TRUE(skills);
            SCOPED_TRACE((agent.player ? "own on map " : "hero's on map ") + std::to_string(player.mapId));
            std::set<u32> known, real, knownHeld, realHeld;
            for (const auto& effect : skills->effects)
                if (effect->effectId < FIRST_WITHOUT_END) known.insert(effect->effectId);
            for (const auto& upkeep : skills->upkeeps)
                knownHeld.insert(upkeep->buffId);
            for (const Effect& effect : agent.effects) {
                real.insert(effect.id);
                if (std::isinf(effect.end)) realHeld.insert(effect.id);
            }
            EXPECT_EQ(known, real) << "effects";
            EXPECT_EQ(knownHeld, realHeld) << "upkeeps";
            for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot) {
                if (!agent.build->bar[slot]) continue;
                constexpr f64 SLIGHT = 0.5;
                const f64 left = agent.slots[slot].readyAt - player.zone->now;
                EXPECT_EQ(skills->slots[slot].info.skill, agent.build->bar[slot]);
                EXPECT_EQ(skills->slots[slot].isActive, agent.usedSlot == slot && agent.action) << slot;
                EXPECT_EQ(skills->slots[slot].adrenaline, agent.slots[slot].adrenaline) << slot;
                if (std::abs(left) > SLIGHT) {
                    EXPECT_EQ(CharCliSkillBarGetRechargeMs(id, slot) > 0, left > 0) << "recharge of " << slot;
                }
            }
            if (const CharHero* const hero = CharCliHeroFindByAgent(id)) {
                EXPECT_EQ(std::isfinite(hero->flag.x), agent.flag.has_value());
                EXPECT_EQ(hero->lockedTarget, agent.lockedTarget);
            }
        }
        EXPECT_EQ(std::isfinite(CharCliGetPartyFlag().x), player.flag.has_value());
    }

    void CompareWithNewcomer(CClient& client) {
        if (!client.GetPlayer()->zone->map.isOutpost) return;
        client.Use();
        CClient newcomer(m_realm, u"Nora Newcomer", client.GetPlayer()->mapId);
        newcomer.Talk();
        TalkAll();
        if (newcomer.GetPlayer()->zone == client.GetPlayer()->zone) {
            client.Use();
            const Knowledge played = KnowSeen();
            newcomer.Use();
            EXPECT_EQ(GetDifference(played, KnowSeen()), "");
        }
        m_realm.players.Remove(*newcomer.GetPlayer().GetAccount());
        TalkAll();
    }

    void CompareObservers() {
        CTestPlayer& observer = m_observer->GetPlayer();
        if (!m_clients[0].IsThere() || !observer.IsPlaying() || observer->isLeaving) return;
        if (observer->zone != m_clients[0].GetPlayer()->zone) return;  // he still sees what they have left
        const std::unique_ptr<CClient> newcomer = BeginToWatch(u"Nils Newcomer");
        TalkAll();
        newcomer->Talk();
        const auto know = [](const CClient& observer) {
            observer.Use();
            Knowledge known = KnowSeen();  // but for the place on which his view has opened
            std::erase_if(known, [](const std::string& line) { return line.starts_with("marker 1 "); });
            return known;
        };
        EXPECT_EQ(GetDifference(know(*m_observer), know(*newcomer)), "") << "of those who watch";
        m_realm.players.Remove(*newcomer->GetPlayer().GetAccount());
        TalkAll();
    }

    u32 GetCupRound() const {
        constexpr u32 CUP = 3;
        const Cup* const cup = CupFind(m_realm, CUP);
        return cup ? cup->round : 0;
    }

    void CompareWithHimself(CClient& client) {
        Sheet& sheet = client.GetPlayer()->sheet;
        for (std::vector<u32>* const explored : {&sheet.explored, &sheet.notes[u"Explored"]})
            explored->assign(256, ~0u);  // he may come back some steps beside, and see more
        Pass(50);
        if (client.GetPlayer()->isLeaving) return;  // with a party that had to wait
        client.Use();
        const bool isAlone = client.GetPlayer()->party->players.size() == 1;
        const auto knowRequests = [=] {  // whoever is alone begins nothing any more when he is gone
            Knowledge known = KnowRequests();
            std::erase_if(
                known, [=](const std::string& line) { return isAlone && line.find("invited") == std::string::npos; });
            return known;
        };
        const Knowledge played = KnowOwn(), requests = knowRequests();
        const std::shared_ptr<const Match> match = CupGetMatch(*client.GetPlayer());
        if (isAlone && match && match->called) return;  // he waits for it, and would be called to it once more
        const u32 experience = client.GetPlayer()->sheet.experience, cupRound = GetCupRound();
        client.ComeBack(FindKey(client, true));
        Pass(50);  // heroes bring their beasts
        ASSERT_TRUE(client.GetPlayer().IsPlaying()) << "can't come back";
        if (client.GetPlayer()->isLeaving) return;                       // it was time to set out
        if (client.GetPlayer()->sheet.experience != experience) return;  // a foe has fallen meanwhile
        if (GetCupRound() != cupRound) return;
        TalkAll();
        for (CClient& other : m_clients) {  // who was there all the time
            if (&other == &client || !other.IsThere() || other.GetPlayer()->zone != client.GetPlayer()->zone) continue;
            other.Use();
            const Knowledge theirs = KnowSeen();
            client.Use();
            EXPECT_EQ(GetDifference(theirs, KnowSeen()), "") << "on map " << client.GetPlayer()->mapId;
        }
        client.Use();
        EXPECT_EQ(GetDifference(played, KnowOwn()), "");
        EXPECT_EQ(GetDifference(requests, knowRequests()), "");
    }

    std::mt19937 m_random;
    bool m_isSlow;              // what the realm says arrives late
    bool m_isTogether = false;  // and stays so
    bool m_isCrowded = false;
    CRealm m_realm;
    std::deque<CClient> m_clients;
    std::unique_ptr<CClient> m_observer;  // of the fights
    std::string m_deeds;
};

class Company : public testing::Test {
protected:
    Company() {
        StartPreferences();
        DownloadSetEnabled(false);
        const FrameId frame = m_scene.Add("ui", "", {}, 0, [](const FrameHdr& hdr, const void* msg, void*) {
            if (hdr.msgId == UI_MSG_NPC_CHOICE)
                s_choices[PropContextGet()].push_back(static_cast<const UiMsgNpcChoice*>(msg)->choice);
            if (hdr.msgId != UI_MSG_MAP_LOAD) return;
            AgentResetAll(true);
            AgWorldSetBounds({-100'000, -100'000, 100'000, 100'000});
            const_cast<UiMsgMapLoad*>(static_cast<const UiMsgMapLoad*>(msg))->isCreated = true;
        });
        for (const u32 msgId : {UI_MSG_MAP_LOAD.id, UI_MSG_NPC_CHOICE.id})
            FrameSubscribeMsg(frame, msgId);
        g_charHooks.destroyChar = +[](u32 agent) { s_seen[PropContextGet()].erase(agent); };
        g_charHooks.setTeamColour = +[](u32 agent, u32 color) { See(agent, "colour ", color); };
        g_charHooks.setLevel = +[](u32 agent, u32 level) { See(agent, "level ", level); };
        g_charHooks.levelUp = +[](u32 agent, u32 level) { See(agent, "level ", level); };
        g_charHooks.setPoseKind = +[](u32 agent, u32 pose) { See(agent, "pose ", pose); };
        g_charHooks.setTint = +[](u32 agent, u32 color) { See(agent, "tint ", color); };
        g_charHooks.charTransform = +[](u32 agent, u32 classId) { See(agent, "shape ", classId); };
        g_charHooks.charRevert = +[](u32 agent) { See(agent, "shape ", 0); };
        g_charHooks.charShowCape = +[](u32 agent, bool show) { See(agent, "no cape ", !show); };
        g_gadgetHooks.destroyGadget = +[](u32 agent) { s_seen[PropContextGet()].erase(agent); };
        g_gadgetHooks.gadgetPlayOpen = +[](u32 agent, u32) { See(agent, "opened ", 1); };
        g_gadgetHooks.gadgetSetDye = +[](u32 agent, u32 color) { See(agent, "dye ", color); };
        g_gadgetHooks.gadgetSetDisabled = +[](u32 agent, u32 on) { See(agent, "disabled ", on); };
        g_charHooks.charSetComboState = +[](u32 agent, u32 state) { See(agent, "combo ", state); };
        g_charHooks.setStatMax =
            +[](u32 agent, u32 stat, u32 most) { See(agent, "most " + std::to_string(stat) + ' ', most); };
        g_charHooks.charAura =
            +[](u32 agent, u32 aura, u32 on) { See(agent, "aura " + std::to_string(aura) + ' ', on); };
        MsgSetWatcher([](u32 channel, const void* record, u32 bytes) {
            const u8* const first = static_cast<const u8*>(record);
            if (channel == MSG_CHANNEL_GAME) s_sent.emplace_back(first, first + bytes);
        });
    }
    ~Company() override {
        g_charHooks = {};
        g_gadgetHooks = {};
        MsgSetWatcher(nullptr);
        PropContextSet(nullptr);
    }

private:
    CFrameScene m_scene;
};

}  // namespace

static void Repeat(const std::function<void(CCompany&, u32 seed)>& play) {
    constexpr std::size_t LAST = 1500;
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::seconds(GetSetting("QZ_TEST_SECONDS", 5));
    u32 seed = GetSetting("QZ_TEST_SEED", 1);
    u32 runs = 0;
    do {
        SCOPED_TRACE("QZ_TEST_SEED=" + std::to_string(seed));
        CCompany company(seed);
        play(company, seed++);
        company.CompareAll();
        const std::string& deeds = company.GetDeeds();
        ASSERT_FALSE(testing::Test::HasFailure())
            << "after" << deeds.substr(deeds.size() - std::min(deeds.size(), LAST));
        ++runs;
    } while (Clock::now() < end);
    std::printf("%u runs\n", runs);
}

TEST_F(Company, KnowsTheSameAsWhoHasJustLoggedIn) {
    Repeat([](CCompany& company, u32) {
        constexpr u32 DEEDS = 500;
        for (u32 i = 0; i < DEEDS; ++i)
            company.Act();
    });
}

TEST_F(Company, KnowsTheSameWhenMoreWantToJoinThanCan) {
    Repeat([](CCompany& company, u32) {
        constexpr u32 DEEDS = 100;
        company.Crowd();
        for (u32 i = 0; i < DEEDS; ++i)
            company.Act();
    });
}

TEST_F(Company, KnowsTheSameWhereverItFights) {
    Repeat([](CCompany& company, u32 seed) {
        constexpr u32 DEEDS = 60, PLACES[] = {SALT_MINE, HOLLOW, THE_RING, DRILL_YARD, HALL};
        company.SetOut(PLACES[seed % arrsize(PLACES)]);
        for (u32 i = 0; i < DEEDS && company.IsTogether(); ++i)
            company.Act();
    });
}
