#include "Game/Char/CharUiMsg.h"
#include "Game/Chat/CommCli.h"
#include "Game/Party/PartyCli.h"
#include "GameView/GmHint.h"
#include "GameView/GmViewInternal.h"
#include "Settings/PrefId.h"
#include "Ui/Controls/UiCtlPlace.h"
#include "Ui/Core/UiFrameQueue.h"
#include "Windows/Hud/GmAgentDialogue.h"
#include "Windows/Skill/GmCtlSkListContext.h"

// What the view does about UI messages. A row of the table subscribes to its message and answers it; several rows may
// name the same one. Further tables stand beside the functions that they call.

namespace {

// ---- Preferences and places ----

void OnGetWindowList(const GmViewMsg& msg) {
    ASSERT(msg.out);
    GmViewGetCustomizeTable(msg.view, static_cast<UiWindowList*>(msg.out));
}

// ---- Hints ----

FrameId GetHintQueue(FrameId view) {
    return GmViewIsHidden(CONTROL_HINT, SHOW_TYPE_CUSTOMIZE) ? 0 : FrameGetChild(view, CONTROL_HINT);
}

void OnHint(const GmViewMsg& msg) {
    const FrameId queueId = GetHintQueue(msg.view);
    const i32 code = static_cast<i32>(msg.As<UiMsgHint>().itemCode);
    if (queueId && !FrameGetChild(queueId, code)) UiFrameQueueEnqueue(queueId, 0, code, GmHintProc, msg.param);
}

void OnHintHide(const GmViewMsg& msg) {
    if (const FrameId queueId = GetHintQueue(msg.view)) FrameSendMsg(queueId, UI_FRAME_QUEUE_MSG_DEQUEUE, msg.param);
}

// ---- Skills ----

// Without a place for it, the line goes to the chat.
void OnNpcLine(const GmViewMsg& msg) {
    const auto& line = msg.As<UiMsgNpcLine>();
    const i32 code = line.kind ? CONTROL_NPC_DIALOGUE1 : CONTROL_NPC_DIALOGUE2;
    const FrameId queueId = FrameGetChild(msg.view, code);
    if (queueId && !GmViewIsHidden(code, SHOW_TYPE_CUSTOMIZE)) {
        UiFrameQueueEnqueue(queueId, line.kind ? 0 : AGENT_DIALOGUE_STYLE_PORTRAIT_RIGHT,
                            static_cast<i32>(line.agentId), GmAgentDialogueProc, &line);
        return;
    }
    const UiMsgChatAgent chat{COMM_PARTY, line.text, line.speaker, line.agentId, false};
    FrameBroadcastMsg(UI_MSG_CHAT_AGENT, &chat);
}

void OnAttribRemoved(const GmViewMsg& msg) {
    const auto& [agentId, attrib] = msg.As<u32[2]>();
    GmSkListPrefsAttribChanged(agentId, attrib);
}

void OnAttribChanged(const GmViewMsg& msg) {
    const auto& [agentId, attrib] = msg.As<UiMsgAttrib>();
    GmSkListPrefsAttribChanged(agentId, attrib->attrib);
}

void OnHeroAdded(const GmViewMsg& msg) {
    const PartyHero& hero = *msg.As<UiMsgPartyHero>().hero;
    GmSkListPrefsPlayerChanged(hero.agentId, hero.ownerNumber);
}

constexpr GmViewReaction s_reactions[] = {
    // Preferences and places
    {UI_MSG_PREF_FLAG_CHANGED, [](const GmViewMsg& msg) { GmViewOnFlagPref(msg.As<u32>()); }},
    {UI_MSG_PREF_FLAG_CHANGED,
     [](const GmViewMsg& msg) {
         if (msg.As<u32>() == PREF_FLAG_DIALOG_PINNING) DialogShowPins(msg.view);
     }},
    {UI_MSG_PREF_WINDOW_CHANGED, [](const GmViewMsg& msg) { GmViewOnWindowPref(msg.view, msg.As<u32>()); }},
    {UI_MSG_DIALOG_MOVED, [](const GmViewMsg& msg) { DialogOnMoved(msg.view, msg.As<FrameId>()); }},
    {UI_MSG_GET_WINDOW_LIST, OnGetWindowList},

    // Hints
    {UI_MSG_HINT, OnHint},
    {UI_MSG_HINT_HIDE, OnHintHide},

    // Skills
    {UI_MSG_NPC_LINE, OnNpcLine},
    {UI_MSG_ATTRIB_REMOVED, OnAttribRemoved},
    {UI_MSG_ATTRIB_CHANGED, OnAttribChanged},
    {UI_MSG_PARTY_HERO_ADDED, OnHeroAdded},
};

template <class Call>
void ForEachReaction(Call call) {
    for (const GmViewReaction& reaction : s_reactions)
        call(reaction);
    for (const auto getReactions :
         {GmViewGetItemReactions, GmViewGetSceneReactions, GmViewGetSelectReactions, GmViewGetDealReactions,
          GmViewGetPartyReactions, GmViewGetWindowReactions, GmViewGetNewsReactions, GmViewGetNoticeReactions,
          GmViewGetMasterReactions, GmViewGetAgentTextReactions})
        for (const GmViewReaction& reaction : getReactions())
            call(reaction);
}

}  // namespace

void GmViewSubscribe(FrameId view) {
    ForEachReaction([view](const GmViewReaction& reaction) { FrameSubscribeMsg(view, reaction.msgId); });
}

void GmViewOnUiMsg(const GmViewMsg& msg) {
    ForEachReaction([&msg](const GmViewReaction& reaction) {
        if (reaction.msgId == msg.id) reaction.answer(msg);
    });
}
