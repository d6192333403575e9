/*
 * Turns the choice of an agent into a target, something to watch, or an action of the controlled
 * character. The reactions receive the select, target and hover messages. OnSelect sets the target
 * first and then calls GmViewOnWorldSelect, which asks GmViewGetSelectAction what to do and
 * performs it. WORLD_ACTIONS stands for no action throughout. g_gmView carries the state between
 * messages, such as the agent clicked last and the count of attack clicks.
 */
#include <utility>

#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmViewInternal.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"
#include "View/AvUiMsg.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Core/GmApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmCoreAction.h"

// Choosing an agent, and what the character does about it.

namespace {

// A double click carries both flags. A selection without the click flag isn't a single click
// either, so it isn't held back as one.
bool IsSingleClick(u32 selectFlags) {
    return (selectFlags & (UiMsgGameSelect::FLAG_DUE_TO_CLICK | UiMsgGameSelect::FLAG_DBL_CLICK)) ==
           UiMsgGameSelect::FLAG_DUE_TO_CLICK;
}

bool IsDead(u32 agentId) {
    return AvGetCharFlags(agentId) & CHAR_STATUS_DEAD;
}

// An agent for which AvFindChar finds nothing isn't peaceful, so a single click may act on it at
// once.
bool IsPeaceful(u32 agentId) {
    const u32 allegiance = AvGetAllegiance(agentId);
    return AvFindChar(agentId) && (allegiance == CHAR_ALLEGIANCE_OWN || allegiance == CHAR_ALLEGIANCE_NEUTRAL ||
                                   allegiance == CHAR_ALLEGIANCE_FRIEND || allegiance == CHAR_ALLEGIANCE_ALLY);
}

// Who clicks a foe again and again hasn't learnt that the character goes on attacking.
void CountAttackClick() {
    constexpr u32 CATEGORIES_OF_BEGINNERS[] = {7, 11};
    const u32 category = MissionCliGetMapCategory();
    if (MissionCliGetMapFlags() & MISSION_TEAMS ||
        (category != CATEGORIES_OF_BEGINNERS[0] && category != CATEGORIES_OF_BEGINNERS[1]))
        return;
    constexpr f32 TOO_MANY = 5;
    // Counting from 0, four attacks return here and the fifth goes on to the hint. The counter
    // starts again even if the hint control is hidden.
    if (++g_gmView.idleClicks < TOO_MANY) return;
    g_gmView.idleClicks = 0;
    constexpr u32 ITEM_CODE = 0x10000000, TEXT_ONE_CLICK = 2243, MS = 15000, HINT_ONE_CLICK = 18;
    const UiMsgHint hint{ITEM_CODE, TextEncodeId(TEXT_ONE_CLICK), nullptr, nullptr, {}, MS, HINT_ONE_CLICK};
    if (!GmViewIsHidden(CONTROL_HINT, SHOW_TYPE_CUSTOMIZE)) FrameBroadcastMsg(UI_MSG_HINT, &hint);
}

void GmViewSelectAgent(u32 agentId, u32 player) {
    // The target is set before the test for suppressed actions, so targeting still works while
    // they are suppressed. A player that can be watched goes before the agent.
    if (AvValidate(agentId)) AvSetManualTarget(agentId);
    if (g_gmView.Has(GM_VIEW_FLAG_SUPPRESS_ACTIONS)) return;
    if (GmApiCanWatchPlayer(player))
        CharCliWatchPlayer(player);
    else if (GmApiCanWatchAgent(agentId))
        CharCliWatchAgent(agentId);
}

// The second half of a double click would use it once more. Only that one calls out what he does, however.
bool IsUsedByClick(u32 agentId) {
    // Asks with the flags of a single click, whatever the message carries, because the question is
    // what the first half has done already.
    return GmViewGetSelectAction(agentId, false, UiMsgGameSelect::FLAG_DUE_TO_CLICK) == WORLD_ACTION_USE &&
           !GmChatIsCalloutKeyDown();
}

void OnSelect(const GmViewMsg& msg) {
    const auto& select = msg.As<UiMsgGameSelect>();
    const bool namesPlayer = msg.id == UI_MSG_GAME_SELECT_PLAYER;
    const u32 agentId = namesPlayer ? CharCliPlayerGetAgent(select.id) : select.id;
    GmViewSelectAgent(agentId, namesPlayer ? select.id : AvGetPlayerId(agentId));
    const bool interacts = !(select.flags & UiMsgGameSelect::FLAG_NO_INTERACT);
    if (select.flags & UiMsgGameSelect::FLAG_DUE_TO_CLICK) {
        GmCamNoteClickSelect();
        // Stores this click's agent and takes out the one before. If agent 40 is used by a click,
        // the first half stores 40 and uses it; the second half takes out 40, finds the same agent
        // and returns. Had the first click hit agent 12, the ids would differ and the double click
        // would act on 40. A selection without interaction stores 0, so it can't pass for a first
        // half.
        const u32 clicked = std::exchange(g_gmView.clickedAgent, interacts ? agentId : 0);
        if (select.flags & UiMsgGameSelect::FLAG_DBL_CLICK && clicked == agentId && IsUsedByClick(agentId)) return;
    }
    if (interacts) GmViewOnWorldSelect(agentId, false, select.flags);
}

void OnTargetChanged(const GmViewMsg& msg) {
    const auto& change = msg.As<UiMsgTargetChanged>();
    if (change.targetChanged) {
        g_gmView.Set(GM_VIEW_FLAG_MOUSE_MOVED, false);
        AvSetHoverTarget(AvValidate(change.target) ? change.target : 0);
    }
    if (change.manualChanged) GmCamSetFocusAgent(0);
}

void OnHover(const GmViewMsg& msg) {
    const u32 agentId = AvValidate(msg.param.Value()) ? msg.param.Value() : 0;
    // A message without a valid agent clears the flag but leaves the last hover target in place.
    g_gmView.Set(GM_VIEW_FLAG_HOVER_HELD, agentId);
    if (agentId) AvSetHoverTarget(agentId);
}

void OnQuerySuppressed(const GmViewMsg& msg) {
    u32* const suppressingActions = static_cast<u32*>(msg.out);
    ASSERT(suppressingActions);
    *suppressingActions = g_gmView.Has(GM_VIEW_FLAG_SUPPRESS_ACTIONS);
}

constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_GAME_SELECT, OnSelect},
    {UI_MSG_GAME_SELECT_PLAYER, OnSelect},
    {UI_MSG_TARGET_CHANGED, OnTargetChanged},
    {UI_MSG_AGENT_HOVER, OnHover},
    {UI_MSG_QUERY_SUPPRESSED, OnQuerySuppressed},
};

}  // namespace

std::span<const GmViewReaction> GmViewGetSelectReactions() {
    return s_reactions;
}

u32 GmViewGetSelectAction(u32 agentId, bool onlyWalk, u32 selectFlags) {
    ASSERT(!(selectFlags & UiMsgGameSelect::FLAG_NO_INTERACT));
    ASSERT(!(selectFlags & UiMsgGameSelect::FLAG_DBL_CLICK) || selectFlags & UiMsgGameSelect::FLAG_DUE_TO_CLICK);
    const u32 own = CharCliAgentGetControlled();
    if (!AvValidate(agentId) || MissionCliIsObserver() || g_gmView.Has(GM_VIEW_FLAG_SUPPRESS_ACTIONS) || !own ||
        own == agentId || IsDead(own))
        return WORLD_ACTIONS;
    // A plain click on a friend selects and does no more; the double click that follows passes
    // this test and gets the action. With GM_VIEW_FLAG_DOUBLE_CLICK_ACTS a foe needs the double
    // click too.
    if (IsSingleClick(selectFlags) && (g_gmView.Has(GM_VIEW_FLAG_DOUBLE_CLICK_ACTS) || IsPeaceful(agentId)))
        return WORLD_ACTIONS;
    const u32 action = CoreActionGetDefault(agentId);
    // With onlyWalk an attack or a use becomes a walk to the agent, while an action on a player
    // stays what it is.
    return onlyWalk && action != WORLD_ACTION_PLAYER && action != WORLD_ACTIONS ? u32{WORLD_ACTION_GO_TO} : action;
}

void GmViewOnWorldSelect(u32 agentId, bool onlyWalk, u32 selectFlags) {
    const u32 action = GmViewGetSelectAction(agentId, onlyWalk, selectFlags);
    const bool isSingleClick = IsSingleClick(selectFlags);
    if (action == WORLD_ACTIONS) {
        // The first half of a double click is left out here, so that one double click calls out
        // once and not twice.
        if (!isSingleClick && AvValidate(agentId) && GmChatIsCalloutKeyDown())
            CharCliSendCallout(IsDead(agentId) ? CHAR_CALLOUT_DEAD : CHAR_CALLOUT_ALIVE, agentId);
        return;
    }
    if (action == WORLD_ACTION_ATTACK) CountAttackClick();
    if (selectFlags & UiMsgGameSelect::FLAG_DUE_TO_CLICK) GmCamNoteClickInteract();
    // The attack may go to another foe than the one selected: a fresh auto target takes its place
    // if it is valid and would be attacked by default as well. Otherwise the selected agent stays.
    if (action == WORLD_ACTION_ATTACK && AvIsAutoTargetFresh()) {
        const u32 proposed = AvGetAutoTarget();
        if (AvValidate(proposed) && CoreActionGetDefault(proposed) == WORLD_ACTION_ATTACK) agentId = proposed;
    }
    CoreActionPerformWorld(action, agentId, isSingleClick);
}
