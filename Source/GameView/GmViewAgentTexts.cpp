/*
 * Puts frames over the agents in reply to view messages: floating texts and numbers, names, speech
 * bubbles, party markers and the icons of two commands. The table at the end pairs each message
 * with a reaction, and the reactions mostly remove or create a child of the view. What stands over
 * an agent is found again by a child code made from a control range and the agent's id, so no list
 * of frames is kept here. GmViewStartAgentTexts prepares a view and makes the party markers for
 * the players who are already there.
 */
#include "Game/Char/CharCli.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Chat/CommCli.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmProximity.h"
#include "GameView/GmViewInternal.h"
#include "Text/ConstKey.h"
#include "Text/ConstMission.h"
#include "Ui/Core/UiInput.h"
#include "View/AvApi.h"
#include "View/AvUiMsg.h"
#include "Windows/AgentText/AtApi.h"
#include "Windows/Core/GmCoreAction.h"

// Which frames the view puts over the agents, and when it takes them away.

namespace {

constexpr i32 LAYER_AGENT_TEXTS = -7;

// A server may name any number.
bool CanHaveText(u32 agentId) {
    // Zero stands for no agent, and an id of CONTROL_AGENT_FLOATER or more is turned away before
    // CreateText or Remove makes a child code of it.
    return agentId && agentId < CONTROL_AGENT_FLOATER;
}

// Gives 0 for an id that can have no text, so a caller must check the result before it works on
// the frame.
FrameId CreateText(FrameId view, EGmControl range, u32 agentId, u32 styles, FrameMsgProc proc, FrameParam record) {
    return CanHaveText(agentId) ? FrameCreate(view, styles, GmViewAgentCode(range, agentId), proc, record) : 0;
}

void CreateBehind(FrameId view, EGmControl range, u32 agentId, u32 styles, FrameMsgProc proc, FrameParam record) {
    const FrameId text = CreateText(view, range, agentId, styles, proc, record);
    if (FrameIsValid(text)) FrameSetLayer(text, LAYER_AGENT_TEXTS);
}

void Remove(FrameId view, EGmControl range, u32 agentId) {
    if (CanHaveText(agentId)) GmViewDestroyChild(view, GmViewAgentCode(range, agentId));
}

// A removal carries the agent's id as the bare value of the message, while OnFloater reads it from
// the start of a record.
template <EGmControl Range>
void OnRemove(const GmViewMsg& msg) {
    Remove(msg.view, Range, msg.param.Value());
}

// The record begins with the agent's id; the same record goes on whole to the frame procedure,
// which is all that tells the kinds of floater apart.
template <FrameMsgProc Proc>
void OnFloater(const GmViewMsg& msg) {
    CreateBehind(msg.view, CONTROL_AGENT_FLOATER, msg.As<u32>(), 0, Proc, msg.param);
}

// ---- Names ----

// One that came before the view did is made when it changes.
void OnName(const GmViewMsg& msg) {
    const u32 agentId = msg.As<UiMsgAgentName>().agentId;
    // Creation and update both come here: the record is first offered to a frame that is there,
    // and only when that fails is a new one made from it.
    if (!GmViewSend(msg.view, GmViewAgentCode(CONTROL_AGENT_NAME, agentId), UI_MSG_AGENT_NAME_SET, msg.param))
        CreateText(msg.view, CONTROL_AGENT_NAME, agentId, FRAME_STYLE_PARENT_LAYOUT, AtNameProc, msg.param);
}

// ---- Speech ----

constexpr u32 CHAT_BUBBLE_MS = 3000;

// The old bubble goes first, so an agent has one at a time and a new line replaces the last one at
// once. The chat reactions pass a temporary, so the address given to the frame is good only during
// this call.
void GmViewCreateAgentText(FrameId view, const UiMsgAgentSpeech& speech) {
    Remove(view, CONTROL_AGENT_SPEECH, speech.agentId);
    CreateBehind(view, CONTROL_AGENT_SPEECH, speech.agentId, 0, AtMonologProc, &speech);
}

bool IsSpeech(u32 commType) {
    return commType == COMM_AGENT || commType == COMM_PARTY;
}
// In a match the other team shall not read what one says.
bool HasBubbles() {
    // Both conditions must hold to silence the bubbles: a map that isn't a game map keeps them
    // even if its flags have MISSION_TEAMS.
    return !(GmViewIsGameMap() && MissionCliGetMapFlags() & MISSION_TEAMS);
}

void OnAgentChat(const GmViewMsg& msg) {
    const auto& line = msg.As<UiMsgChatAgent>();
    if (!line.noBubble && IsSpeech(line.commType) && HasBubbles())
        GmViewCreateAgentText(msg.view, {line.agent, line.text, CHAT_BUBBLE_MS, false});
}

// This line names a player and not an agent, so the number is translated first; if that gives 0,
// CanHaveText stops the bubble. COMM_ALL counts here but not for an agent's chat.
void OnPlayerChat(const GmViewMsg& msg) {
    const auto& line = msg.As<UiMsgChatPlayer>();
    if ((line.commType == COMM_ALL || IsSpeech(line.commType)) && HasBubbles())
        GmViewCreateAgentText(msg.view, {CharCliPlayerGetAgent(line.playerNumber), line.text, CHAT_BUBBLE_MS, true});
}

// ---- Who looks for a party ----

bool HasPartyMarkers() {
    constexpr u32 FIRST_WORLD = 1, CATEGORY_CITY = 13;
    const u32 category = MissionCliGetMapCategory();
    return MissionCliGetMapWorld() != FIRST_WORLD && !GmViewIsGameMap() && category != MISSION_CATEGORY_INTERNATIONAL &&
           category != CATEGORY_CITY &&
           !(MissionCliGetMapFlags() & (MISSION_NO_PARTY_MARKERS | MISSION_NO_PARTY_FORMING));
}

// Brings the marker up to date rather than only adding one: the old one is removed before the
// group is looked at, so a player whose group is gone loses it. The own player gets none. A group
// of 1 is shown in ALONE, a group of 3 in IN_GROUP.
void GmViewCreatePartyMarker(FrameId view, u32 player) {
    constexpr GrColor ALONE = 0xFFFFFFFF, IN_GROUP = 0xFF00FFFF;
    if (!player || !HasPartyMarkers()) return;
    const u32 agentId = CharCliPlayerGetAgent(player);
    Remove(view, CONTROL_AGENT_PARTY_MARKER, agentId);
    const CharPlayerGroup* const group = CharCliPlayerGetGroup(player);
    if (!AvValidate(agentId) || !group || player == MissionCliGetPlayerId()) return;
    const AtPartyCreate record = {player, group->count, group->count == 1 ? ALONE : IN_GROUP};
    CreateBehind(view, CONTROL_AGENT_PARTY_MARKER, agentId, FRAME_STYLE_PARENT_LAYOUT, AtPartyProc, &record);
}

// ---- The gamepad's button that acts on an agent ----

void GmViewCommandIcon(FrameId view, u32 agentId, EGmControl code, u32 command) {
    constexpr i32 LAYER = 6;
    constexpr Size2f SIZE = {16, 16};
    GmViewDestroyChild(view, code);
    if (!FrameIsGamepadActive() || !AvValidate(agentId)) return;
    const u32 action = GmViewGetSelectAction(agentId, false, 0);
    // WORLD_ACTIONS means that there is nothing to do with the agent. The target's icon also gives
    // way when the proximity button already has the same action.
    if (action == WORLD_ACTIONS || (code == CONTROL_TARGET_ICON && ProximityHasAction(action))) return;
    const UiInputIcon icon = UiInputGetCommandIcon(command);
    if (!icon.images) return;
    const AtImageCreate record = {agentId, icon.images, icon.index, {}, SIZE};
    FrameSetLayer(FrameCreate(view, 0, code, AtImageProc, &record), LAYER);
}

// Three kinds of floater share one range of codes, so each of their removal messages takes away
// whatever floater has that code.
constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_AGENT_FLOAT_TEXT, OnFloater<AtFloatProc>},
    {UI_MSG_AGENT_FLOAT_NUMBER, OnFloater<AtModelNumberProc>},
    {UI_MSG_AGENT_FLOAT_MODEL_TEXT, OnFloater<AtModelTextProc>},
    {UI_MSG_AGENT_FLOAT_TEXT_REMOVE, OnRemove<CONTROL_AGENT_FLOATER>},
    {UI_MSG_AGENT_FLOAT_NUMBER_REMOVE, OnRemove<CONTROL_AGENT_FLOATER>},
    {UI_MSG_AGENT_FLOAT_MODEL_TEXT_REMOVE, OnRemove<CONTROL_AGENT_FLOATER>},

    {UI_MSG_AGENT_NAME_CREATE, OnName},
    {UI_MSG_AGENT_NAME_UPDATE, OnName},
    {UI_MSG_AGENT_NAME_REMOVE, OnRemove<CONTROL_AGENT_NAME>},

    {UI_MSG_AGENT_SPEECH, [](const GmViewMsg& msg) { GmViewCreateAgentText(msg.view, msg.As<UiMsgAgentSpeech>()); }},
    {UI_MSG_AGENT_SPEECH_REMOVE, OnRemove<CONTROL_AGENT_SPEECH>},
    {UI_MSG_CHAT_AGENT, OnAgentChat},
    {UI_MSG_CHAT_PLAYER, OnPlayerChat},

    {UI_MSG_AGENT_VIEW_CREATED,
     [](const GmViewMsg& msg) { GmViewCreatePartyMarker(msg.view, AvGetPlayerId(msg.param.Value())); }},
    {UI_MSG_AGENT_VIEW_DESTROYED, OnRemove<CONTROL_AGENT_PARTY_MARKER>},
    {UI_MSG_PARTY_MARKER_CHANGED, [](const GmViewMsg& msg) { GmViewCreatePartyMarker(msg.view, msg.param.Value()); }},

    {UI_MSG_TARGET_CHANGED,
     [](const GmViewMsg& msg) { GmViewCommandIcon(msg.view, msg.As<u32>(), CONTROL_TARGET_ICON, CONST_KEY_INTERACT); }},
    {UI_MSG_PROXIMITY_SELECTED,
     [](const GmViewMsg& msg) {
         GmViewCommandIcon(msg.view, msg.As<u32>(), CONTROL_PROXIMITY_ICON, CONST_KEY_NEAR_ACT);
     }},
};

}  // namespace

std::span<const GmViewReaction> GmViewGetAgentTextReactions() {
    return s_reactions;
}

void GmViewStartAgentTexts(FrameId view) {
    AgentTextInit();
    FrameSubscribeMsg(view, UI_MSG_AGENT_NAME_CREATE);
    TArray<u32> players;
    AvEnumAgents(AV_FILTER_PLAYERS, &players);
    // The message about a created agent view makes markers for those who come later; these players
    // are here already and need the same call.
    for (const u32 agentId : players)
        GmViewCreatePartyMarker(view, AvGetPlayerId(agentId));
}
