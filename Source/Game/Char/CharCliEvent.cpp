#include <algorithm>
#include <cmath>

#include "Base/Time.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Text/ConstEffectWire.h"
#include "Text/ConstFeat.h"

// What the server reports and this module only hands on: to the agent view what can be seen in the world, to the
// interface texts and windows.

constexpr u32 STAT_HEALTH = 1;
constexpr u32 CHANGE_WITHOUT_NUMBER = 2;

// ---- Health, energy, status ----

static void OnVital(const CharMsgVital& msg) {
    g_charHooks.setStatMax(msg.agentId, msg.stat, msg.maximum);
    g_charHooks.setStatValue(msg.agentId, msg.stat, std::clamp(msg.fraction, 0.0f, 1.0f),
                             std::clamp(msg.rate, -1.0f, 1.0f));
}

static void SetStatus(CChar& character, u32 status) {
    character.status = status;
    if (status & CHAR_STATUS_DEAD) AgentBreakOwnMove(character.agentId);
}

static void OnStatus(const CharMsgStatus& msg) {
    SetStatus(CharEnsure(msg.agentId), msg.status);
    g_charHooks.setStatus(msg.agentId, msg.status);
}

static void OnChange(const CharMsgChange& msg) {
    const f32 amount = std::clamp(msg.amount, -1.0f, 1.0f);
    if (msg.stat != STAT_HEALTH) return g_charHooks.energyChange(msg.agentId, msg.stat, amount);
    // The view takes only losses for hits.
    if (amount <= 0 || msg.flags & CHANGE_WITHOUT_NUMBER)
        g_charHooks.healthChange(msg.agentId, msg.source, amount, msg.skill, msg.flags);
    else
        g_charHooks.statChange(msg.agentId, msg.source, msg.stat, amount, msg.skill, 0);
}

// ---- Everything else that can be seen ----

static void SetAttackSpeed(CChar& character, f32 seconds, f32 factor) {
    if (seconds <= 0 || factor <= 0) return (void)CharRefuse("attack speed of", character.agentId);
    character.attackSeconds = seconds;
    character.attackFactor = factor;
    g_charHooks.setAttackSpeed(character.agentId, seconds, factor);
}

static void OnEvent(const CharMsgEvent& msg) {
    CChar* const character = CharFind(msg.agentId);
    if (!character || !character->classId) return;  // it may just have gone
    const CharHooks& view = g_charHooks;
    const u32 agent = msg.agentId;
    const AgentPoint point{msg.point[0], msg.point[1], msg.plane};
    const f32 number = msg.number;
    const bool hasPoint = std::isfinite(point.x) && std::isfinite(point.y);
    switch (msg.event) {
        case CHAR_EVENT_GUILD:
            return view.setGuild(agent, msg.value);
        case CHAR_EVENT_TEAM_COLOR:
            return view.setTeamColour(agent, std::min(msg.value, 7u));
        case CHAR_EVENT_LEVEL:
            return view.setLevel(agent, msg.value);
        case CHAR_EVENT_LEVEL_GAINED:
            return view.levelUp(agent, msg.value);
        case CHAR_EVENT_POSE:
            return view.setPoseKind(agent, msg.value <= 5 ? msg.value : 0);
        case CHAR_EVENT_TINT:
            return view.setTint(agent, msg.value);
        case CHAR_EVENT_FADE:
            return view.setAlphaTarget(agent, std::clamp(number, 0.0f, 1.0f), msg.value);
        case CHAR_EVENT_STATUS:
            SetStatus(*character, msg.value);
            return view.setStatus2(agent, msg.value);
        case CHAR_EVENT_ATTACK_SPEED:
            return SetAttackSpeed(*character, number, msg.factor);
        case CHAR_EVENT_STAT_RATE:
            if (msg.value <= STAT_HEALTH) view.setStatRate(agent, msg.value, number);
            return;
        case CHAR_EVENT_STAT_FRACTION:
            if (msg.value <= STAT_HEALTH) view.setStatFraction(agent, msg.value, std::clamp(number, 0.0f, 1.0f));
            return;
        case CHAR_EVENT_TRANSFORM:
            if (!CharGetState().classes.Find({msg.value})) return (void)CharRefuse("class", msg.value);
            return view.charTransform(agent, msg.value);
        case CHAR_EVENT_REVERT:
            return view.charRevert(agent);
        case CHAR_EVENT_NPC_PARTS:
            return view.charApplyNpcParts(agent);
        case CHAR_EVENT_NPC_MARKER:
            if (msg.value < NPC_MARKERS) view.charAddNpcMarker(agent, msg.value);
            return;
        case CHAR_EVENT_NO_NPC_MARKER:
            return view.charRemoveNpcMarker(agent);
        case CHAR_EVENT_CAPE:
            return view.charShowCape(agent, msg.value);
        case CHAR_EVENT_AURA:
            if (msg.value < AURAS) view.charAura(agent, msg.value, msg.word);
            return;
        case CHAR_EVENT_COMBO_STATE:
            if (msg.value < CHAR_COMBO_STATES) view.charSetComboState(agent, msg.value);
            return;

        case CHAR_EVENT_CRITICAL:
            return view.charMarkCritical(agent);
        case CHAR_EVENT_ATTACK:
            return view.charAttack(agent, msg.target, 0);
        case CHAR_EVENT_STRIKE:
            return view.charStrike(agent);
        case CHAR_EVENT_STRIKE_2:
            return view.charStrike2(agent);
        case CHAR_EVENT_FIRE:
            if (hasPoint) view.charFire(agent, point, std::max(number, 0.0f), msg.value, msg.target);
            return;
        case CHAR_EVENT_WAIT_PROJECTILE:
            return view.charWaitProjectile(agent, msg.target, msg.value);
        case CHAR_EVENT_STOP_ATTACK:
            return view.charStopAttack(agent);
        case CHAR_EVENT_USE_SKILL:
            if (msg.value < SKILLS) view.charUseSkill(agent, msg.target, msg.value);
            return;
        case CHAR_EVENT_SKILL_HIT:
            return view.charSkillHit(agent);
        case CHAR_EVENT_START_SKILL:
            if (msg.value < SKILLS) view.charStartSkill(agent, msg.target, msg.value);
            return;
        case CHAR_EVENT_SKILL_EFFECT_HIT:
            return view.charSkillEffectHit(agent);
        case CHAR_EVENT_SKILL_PHASE_2:
            return view.charSkillPhase2(agent);
        case CHAR_EVENT_SKILL_DONE:
            return view.charSkillDone(agent);
        case CHAR_EVENT_SKILL_INTERRUPT:
            return view.charSkillInterrupt(agent);
        case CHAR_EVENT_NEXT_ACTIVATION:
            return view.charNextActivation(agent, std::max(number, 0.0f));
        case CHAR_EVENT_KNOCK_DOWN:
            AgentBreakOwnMove(agent);
            if (CharControlled* const own = CharGetControlled(); own && own->agentId == agent) {
                own->fellMs = TimeGetMs();
                own->downMs = static_cast<u32>(std::min(std::max(0.0f, number), 60.0f) * 1000);  // 0 for no number
            }
            return view.charKnockDown(agent, std::max(number, 0.0f));

        case CHAR_EVENT_EMOTE:
            return view.charEmote(agent, msg.value, msg.word, number);
        case CHAR_EVENT_GREET:
            return view.charGreet(agent, msg.value, msg.word);
        case CHAR_EVENT_TIMED_ANIMATION:
            return view.charTimedAnimation(agent, msg.value, number);
        case CHAR_EVENT_COUNTED_ANIMATION:
            return view.charCountedAnimation(agent, msg.value, msg.word);
        case CHAR_EVENT_PICK_UP:
            return view.charPickUp(agent, msg.value);

        case CHAR_EVENT_VIEW_REQUEST:
            return view.charViewRequest(agent);
        case CHAR_EVENT_FLOAT_TEXT:
            return view.charFloatText(agent, msg.value);
        case CHAR_EVENT_COLOR_TEXT:
            return view.charColourText(agent, msg.word, msg.value);
        case CHAR_EVENT_COMBAT_TEXT:
            return view.charCombatText(agent, msg.target, msg.value);
        case CHAR_EVENT_FLOAT_NUMBER:
            return view.charFloatNumber(agent, msg.word, msg.value);
        case CHAR_EVENT_EFFECT_GHOST:
            if (msg.value < EFFECTS) view.charEffectGhost(agent, msg.target, msg.value);
            return;
        case CHAR_EVENT_GROUND_EFFECT:
            if (msg.value < EFFECTS && hasPoint) view.charGroundEffect(point, msg.word, msg.value, number, msg.target);
            return;
    }
}

static void OnMannequin(const CharMsgMannequin& msg) {
    if (!msg.compositeCount) return g_charHooks.mannequinDestroy(msg.index);
    if (msg.dyeCount != msg.compositeCount || msg.dyeIndexCount != msg.compositeCount) {
        return (void)CharRefuse("display", msg.index);
    }
    g_charHooks.mannequinCreate(msg.index, msg.appearance, msg.compositeCount, msg.composites, msg.dyes,
                                msg.dyeIndexes);
    g_charHooks.mannequinPlace(msg.index, {msg.point[0], msg.point[1], msg.plane},
                               {std::cos(msg.angle), std::sin(msg.angle)});
}

static void OnShake(const CharMsgShake& msg) {
    if (msg.agentId) {
        const UiMsgCameraJitterAgent jitter{msg.agentId, msg.amplitude, msg.seconds};
        if (AgentIsValid(msg.agentId)) FrameBroadcastMsg(UI_MSG_CAMERA_JITTER_AGENT, &jitter);
    } else if (std::isfinite(msg.point[0]) && std::isfinite(msg.point[1])) {
        const UiMsgCameraJitterPoint jitter{msg.amplitude, msg.seconds, {msg.point[0], msg.point[1]}};
        FrameBroadcastMsg(UI_MSG_CAMERA_JITTER_POINT, &jitter);
    } else {
        const UiMsgCameraJitter jitter{msg.amplitude, msg.seconds};
        FrameBroadcastMsg(UI_MSG_CAMERA_JITTER, &jitter);
    }
}

// ---- Texts ----

static void OnSpeech(const CharMsgSpeech& msg) {
    if (!AgentIsValid(msg.agentId)) return;
    switch (msg.kind) {
        case CHAR_SPEECH_BUBBLE: {
            const UiMsgAgentSpeech speech{msg.agentId, msg.text, msg.ms, 0};
            if (*msg.text) FrameBroadcastMsg(UI_MSG_AGENT_SPEECH, &speech);
            return;
        }
        case CHAR_SPEECH_LINE:
        case CHAR_SPEECH_LINE_ASIDE: {
            const char16_t* const name = CharCliAgentGetName(msg.agentId);
            const UiMsgNpcLine line{msg.agentId, name ? name : CharGetText({}), msg.text, msg.ms,
                                    msg.kind == CHAR_SPEECH_LINE_ASIDE};
            if (*msg.text) FrameBroadcastMsg(UI_MSG_NPC_LINE, &line);
            return;
        }
        case CHAR_SPEECH_SILENCE:
            for (const u32 uiMsg :
                 std::initializer_list<u32>{UI_MSG_AGENT_FLOAT_TEXT_REMOVE, UI_MSG_AGENT_FLOAT_NUMBER_REMOVE,
                                            UI_MSG_AGENT_FLOAT_MODEL_TEXT_REMOVE, UI_MSG_AGENT_SPEECH_REMOVE}) {
                FrameBroadcastMsg(uiMsg, msg.agentId);
            }
            return;
    }
}

static void OnNotice(const CharMsgNotice& msg) {
    const char16_t* const title = GameShowText(msg.title);
    if (!msg.isLabel) return FrameBroadcastMsg(UI_MSG_ANNOUNCEMENT, title);
    const UiMsgMapLabel label{title, GameShowText(msg.subtitle), msg.isHeader, msg.seconds, msg.color};
    FrameBroadcastMsg(UI_MSG_MAP_LABEL, &label);
}

static void OnHint(const CharMsgHint& msg) {
    if (!*msg.text) return FrameBroadcastMsg(UI_MSG_HINT_HIDE, msg.itemCode);
    const UiMsgHint hint{msg.itemCode,
                         msg.text,
                         *msg.textHandheld ? msg.textHandheld : msg.text,
                         *msg.textGamepad ? msg.textGamepad : msg.text,
                         {msg.pictures[0], msg.pictures[1], msg.pictures[2]},
                         msg.ms,
                         msg.hint};
    FrameBroadcastMsg(UI_MSG_HINT, &hint);
}

// ---- Windows ----

static void OnWindow(const CharMsgWindow& msg) {
    switch (msg.window) {
        case CHAR_WINDOW_SCREEN_EFFECT: {
            const UiMsgScreenEffect effect{msg.words[0], msg.strength};
            if (msg.words[0] > 8) break;
            return FrameBroadcastMsg(UI_MSG_SCREEN_EFFECT, &effect);
        }
        case CHAR_WINDOW_STORAGE:
            return CharPost(UI_MSG_STORAGE_OPEN, 0, msg.words[0], msg.words[1]);
        case CHAR_WINDOW_TOURNAMENT:
            if (!msg.agentId) return FrameBroadcastMsg(UI_MSG_TOURNAMENT_OPEN);
            return FrameBroadcastMsg(UI_MSG_TOURNAMENT_OPEN, &msg.agentId);
        case CHAR_WINDOW_FEATS:
            if (msg.words[0] >= FEATS) break;
            return CharPost(UI_MSG_FEAT_BOARD_SHOW, msg.agentId, msg.words[0]);
        case CHAR_WINDOW_STYLIST:
            return FrameBroadcastMsg(UI_MSG_STYLIST_OPEN);
        case CHAR_WINDOW_MERCENARIES:
            return FrameBroadcastMsg(UI_MSG_MERCENARIES_OPEN);
        case CHAR_WINDOW_NOTICE:
            return FrameBroadcastMsg(UI_MSG_NOTICE_OPEN);
    }
    CharRefuse("window", msg.window);
}

static void OnVote(const CharMsgVote& msg) {
    const UiMsgVoteOpen vote{msg.canLeech, msg.name};
    FrameBroadcastMsg(UI_MSG_VOTE_OPEN, &vote);
}

static const CMsgModule s_messages(MSG_CHANNEL_GAME, {},
                                   {MsgReceive<OnVital>(), MsgReceive<OnStatus>(), MsgReceive<OnChange>(),
                                    MsgReceive<OnEvent>(), MsgReceive<OnMannequin>(), MsgReceive<OnShake>(),
                                    MsgReceive<OnSpeech>(), MsgReceive<OnNotice>(), MsgReceive<OnHint>(),
                                    MsgReceive<OnWindow>(), MsgReceive<OnVote>()});
