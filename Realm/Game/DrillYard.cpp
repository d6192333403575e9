#include "Game/Agent/AgentWire.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Talk.h"
#include "Text/ConstEffectWire.h"

// The master of the drill yard explains what one needs in a fight, and shows it.

namespace {

struct Lesson {
    u32 question, text;  // string ids
    u32 hint;            // 6 to 13 show the skills of one's own bar, 18 nothing
    u32 gesture;
    ECharEvent event = CHAR_EVENT_COUNTED_ANIMATION;
};
constexpr Lesson LESSONS[] = {{62213, 62214, 18, EMOTE_BOW},
                              {62215, 62216, 6, EMOTE_CHEER},
                              {62217, 62218, 18, EMOTE_WAVE},
                              {62123, 62124, 18, EMOTE_CHEER, CHAR_EVENT_TIMED_ANIMATION}};

template <const Lesson& lesson>
void Teach(Player& player, const Person&) {
    constexpr u32 TIMES = 2;
    constexpr f32 STRENGTH = 12;
    ShowHint(player, lesson.question, lesson.text, 0, lesson.hint);
    if (const Agent* const master = player.zone->Find(player.talk.partner))
        player.zone->SayEvent(*master,
                              {.event = lesson.event, .value = lesson.gesture, .word = TIMES, .number = STRENGTH});
}

bool IsMaster(const Player&, const Person& person) {
    return person.role == u"DrillMaster";
}

const CTalkAnswer s_blows({LESSONS[0].question, Teach<LESSONS[0]>, IsMaster});
const CTalkAnswer s_skills({LESSONS[1].question, Teach<LESSONS[1]>, IsMaster});
const CTalkAnswer s_company({LESSONS[2].question, Teach<LESSONS[2]>, IsMaster});
const CTalkAnswer s_tove({LESSONS[3].question, Teach<LESSONS[3]>, IsMaster});

// ---- She fights whoever wants to try himself, until one of them has had enough ----

constexpr u32 TEXT_FIGHT_ME = 62273, TEXT_COME_ON = 62274, TEXT_WELL_DONE = 62275, TEXT_TRY_AGAIN = 62276;

void SetTeam(Agent& agent, u32 team) {
    agent.team = team;
    agent.zone->Say(AgentMsgTeam{.agentId = agent.id, .teamToken = team});
}
void Speak(const Agent& agent, u32 text) {
    CharMsgSpeech speech{.agentId = agent.id, .kind = CHAR_SPEECH_LINE};
    CText(text).CopyTo(speech.text);
    agent.zone->Say(speech);
}

void Spar(Player& player, const Person&) {
    Agent* const master = player.zone->Find(player.talk.partner);
    if (!master || master->team == TEAM_FOES) return;
    Speak(*master, TEXT_COME_ON);
    SetTeam(*master, TEAM_FOES);
    master->foe = player.agent->id;
}
const CTalkAnswer s_spar({TEXT_FIGHT_ME, Spar, IsMaster});

void EndSparring(CZone& zone, Agent& master, u32 words) {
    Speak(master, words);
    SetTeam(master, TEAM_TOKEN_TALKER);
    for (auto& [id, agent] : zone.agents)
        if (agent.foe == master.id || &agent == &master) FightCancel(agent);
    FightRaise(master, 1);
}

void Pass(CZone& zone, f32) {
    constexpr f32 ENOUGH = 0.4f;
    for (auto& [id, agent] : zone.agents) {
        if (agent.team != TEAM_FOES || !agent.IsAlive() || !agent.person || agent.person->role != u"DrillMaster")
            continue;
        const Vital& health = agent.vitals[VITAL_HEALTH];
        if (health.value < ENOUGH * health.most) return EndSparring(zone, agent, TEXT_WELL_DONE);
        if (!agent.foe) return EndSparring(zone, agent, TEXT_TRY_AGAIN);
    }
}

const CGameModule s_module({}, {.pass = Pass});

}  // namespace
