#pragma once
#include <functional>
#include <map>

#include "Base/Time.h"
#include "Game/Agent/AgentConstWire.h"
#include "Game/Char/CharWire.h"
#include "Game/Gadget/GadgetWire.h"
#include "Realm/Game/GameSession.h"
#include "Realm/Game/Ground.h"
#include "Realm/Game/Texts.h"

// One running copy of a map, and the agents in it. An outpost has one for everybody, any other map one for each party.
// The lands are small: everybody sees everything. Times are seconds since the zone began.

constexpr f32 RUN_SPEED = 280;

struct Walk {
    std::vector<Coord2f> corners;  // that are left; none: it stands
    EAgentMove kind = AGENT_MOVE_NONE;
    u32 goalAgent = 0;
    Coord2f goalAgentPoint = {};     // where that one was when the way was found
    std::optional<f32> facing = {};  // an angle, once it stands
};

struct Agent;
struct Gadget;
// What a character is about to do with another agent, as soon as it is near enough.
struct Errand {
    u32 target = 0;  // 0: it has none
    f32 reach = 0;
    std::function<void(Agent& self, Agent& target)> act;
};

struct Vital {
    f32 value = 1, most = 1;
    f32 rate = 0;  // a second
};
enum EVital : u32 { VITAL_ENERGY, VITAL_HEALTH, VITALS };

struct Effect {
    u32 id, skill;
    u32 source;
    u32 level;  // of its attribute
    f64 end;
};

struct SkillSlot {
    f64 readyAt = 0;
    u32 adrenaline = 0;
};

// A blow or a skill.
struct Action {
    u32 target = 0;
    u32 slot = CHAR_SKILL_HOTKEYS;  // of the skill; none: a plain attack
    f64 end = 0;
};

struct Course {  // of a player since realm and client last agreed on his place
    Coord2f from;
    f32 units = 0;  // that he may have walked
};

struct Agent {
    bool IsCharacter() const { return definition == QZ_AGENTDEF_CHAR; }
    bool IsAlive() const { return IsCharacter() && !diedAt; }

    // Who sees its skills and effects: a player his own and those of his heroes.
    Player* GetMaster() const { return player ? player : person && person->hero ? leader : nullptr; }
    template <class Record>
    void SayToMaster(const Record& record) const {
        if (const Player* const master = GetMaster()) master->session->Say(record);
    }

    CZone* zone = nullptr;
    u32 id = 0;
    EAgentDef definition = QZ_AGENTDEF_CHAR;
    Coord2f point;
    f32 angle = 0;
    u32 team = TEAM_TOKEN_TALKER;
    f32 pace = RUN_SPEED;  // of which effects make its
    f32 speed = RUN_SPEED;
    Walk walk;
    Errand errand;

    // Who it is
    Player* player = nullptr;
    const Person* person = nullptr;
    const Spawn* spawn = nullptr;  // of those who belong to the map
    Player* leader = nullptr;      // of a hero or a henchman
    const Build* build = nullptr;
    u32 level = 1;
    const Gadget* gadget = nullptr;
    bool isOpened = false;  // a chest
    ItemPtr item;           // that it is, or that a person holds, or that a chest hides
    ItemPtr bundle;         // that it carries in both hands
    u32 ownerAgent = 0;     // for whom an item lies there
    u32 sourceAgent = 0;    // who is just dropping it

    // In a fight
    Vital vitals[VITALS];
    u32 heart = 100;  // percent of its full health and energy: who falls on a mission loses heart
    u32 status = 0;
    std::optional<f64> diedAt;
    u32 foe = 0;  // whom it keeps attacking
    std::optional<Action> action;
    u32 usedSlot = CHAR_SKILL_HOTKEYS;  // of the skill that it is using, or on its way to use
    std::optional<Action> nextSkill;    // waits until that is done
    f64 nextAttackAt = 0, downUntil = 0, calmAt = 0;
    SkillSlot slots[CHAR_SKILL_HOTKEYS];
    std::vector<Effect> effects;

    // Of those whom nobody steers
    f64 thinkAt = 0, restUntil = 0;  // an item rests until it is gone, the fallen at least so long
    u32 routeIndex = 0;
    u32 aiMode = CHAR_AI_MODE_AGGRESSIVE;
    u32 lockedTarget = 0;
    std::optional<Coord2f> flag;

    f32 credit = RUN_SPEED;        // how far a player's client may put him from where the realm has him
    std::optional<Course> course;  // while his client steers
    CStates states;
};

// What can be used: see Gadgets.h.
struct Gadget {
    u32 modelFileId;
    u32 name;            // string id
    u32 openedName = 0;  // 0: the same
    u32 flags = GADGET_SELECTABLE;
    u32 scale = 100;                                                      // percent
    void (*use)(Player& player, Agent& gadget) = nullptr;                 // he stands beside it
    void (*take)(Player& player, Agent& gadget, u32 itemId) = nullptr;    // the same, with something of his for it
    void (*choose)(Player& player, Agent& gadget, u32 answer) = nullptr;  // one of those that GadgetSay has offered
};

class CZone {
public:
    CZone(CRealm& zoneRealm, const MapInfo& zoneMap, u32 zoneHall = 0, u32 zoneMode = 0);

    Agent* Find(u32 agentId);
    bool IsAlive(u32 agentId) const;  // and there
    Agent& Add(Agent agent);          // gives it its id, and shows it to everybody
    void Remove(Agent& agent);        // it is gone from this call on
    void Show(CGameSession& session, const Agent& agent) const;
    std::vector<Player*> GetPlayers() const;   // who stand in it
    std::vector<Player*> GetAudience() const;  // and those who only watch

    template <class Record>
    void Say(const Record& record, const Player* except = nullptr) const {
        for (const auto& [id, agent] : agents)
            if (agent.player && agent.player != except) agent.player->session->Say(record);
        for (const Player* const observer : observers)
            observer->session->Say(record);
    }

    const Spot& GetStart(u32 team) const;  // where its people rise

    void SayEvent(const Agent& agent, CharMsgEvent event) const;
    f32 Roll() { return m_random.Float(); }  // from 0 up to just below 1

    CRealm& realm;
    const MapInfo& map;
    const CGround& ground;
    const u32 hall, mode;        // as its players have them
    std::map<u32, Spot> starts;  // of teams that have their own
    std::map<u32, Agent> agents;
    std::vector<std::shared_ptr<Party>> parties;  // of those who stand in it
    std::vector<Player*> observers;
    bool isAtPeace = false;  // a battle has been decided: nobody is anybody's foe any more
    f64 now = 0;
    u32 lastMs;  // of the realm's clock, at `now`
    u32 lastEffectId = 0;
    CStates states;

private:
    u32 m_lastAgentId = 0;
    CRandom m_random;
};

bool IsThere(const Player& player);                        // in his map, or watching it
void TellPlayer(const Player& player, const CText& text);  // a line in his chat
void Refuse(const Player& player, const CText& why);       // on his screen

constexpr u32 HINT_PLAIN = 18;  // without a picture
// In a window of its own, until he closes it or for so many milliseconds.
void ShowHint(const Player& player, u32 hintId, const CText& text, u32 ms = 0, u32 look = HINT_PLAIN,
              const CText& textGamepad = {});  // nothing: the same

// For messages that only count from a player who stands in his map: GameReceive<OnWalk>() with
// void OnWalk(Player& player, const CharAskMove& wish). Whoever watches it reads that he can't do that.
template <auto handler, bool needsBody, class Record>
MsgDefinition GameReceiveAs(void (*)(Player&, const Record&)) {
    return MsgReceive<[](CGameSession& session, const Record& record) {
        Player& player = session.GetPlayer();
        if (!IsThere(player)) return;
        if (needsBody && !player.agent) return Refuse(player, TEXT_NOT_WHILE_WATCHING);
        handler(player, record);
    }>();
}
template <auto handler>
MsgDefinition GameReceive() {
    return GameReceiveAs<handler, true>(+handler);
}
// Also from whoever watches: he has no agent, and nobody in his party.
template <auto handler>
MsgDefinition GameReceiveFromAll() {
    return GameReceiveAs<handler, false>(+handler);
}

// For wishes that this realm doesn't serve: GameReceive<GameDecline<CharAskTeleport>>().
template <class Record>
void GameDecline(Player& player, const Record&) {
    Refuse(player, TEXT_NOT_IN_THIS_REALM);
}
