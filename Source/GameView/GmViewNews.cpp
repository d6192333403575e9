#include "Base/Str.h"
#include "Game/Char/CharCli.h"
#include "Game/Friend/Friend.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmViewInternal.h"
#include "Ui/Controls/UiCtlDistrict.h"
#include "Ui/Core/UiFrameQueue.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Friend/Person.h"
#include "Windows/Hud/GmBlurb.h"
#include "Windows/Hud/GmLabel.h"
#include "Windows/Hud/GmTransient.h"

// What the player reads and writes over the world: the chat, the name of the map, and notices.

namespace {

constexpr u32 LABEL_WAITS = GM_VIEW_FLAG_LABEL_AFTER_CINEMATIC | GM_VIEW_FLAG_LABEL_AFTER_GUILD;

template <u32 wait>
void EndLabelWait(const GmViewMsg& msg) {
    if (!g_gmView.Has(wait)) return;
    g_gmView.Set(wait, false);
    if (!g_gmView.Has(LABEL_WAITS)) GmLabelShowMapTitle(msg.view, CONTROL_MAP_LABEL);
}

void OnNotifyText(const GmViewMsg& msg) {
    const char16_t* const text = msg.As<UiMsgText>().text;
    if (text && *text) UiFrameQueueEnqueue(FrameGetChild(msg.view, CONTROL_NOTIFY_TEXT), 0, 0, GmNotifyTextProc, text);
}

void OnUnlock(const GmViewMsg& msg) {
    if (msg.id == UI_MSG_UNLOCK_ITEM && !msg.param) return;  // only its texts have changed
    FrameId queueId = FrameGetChild(msg.view, CONTROL_UNLOCK_BLURB);
    if (!queueId) {
        const UiFrameQueueCreate queue{.priority = 1};
        queueId = FrameCreate(msg.view, UI_FRAME_QUEUE_STYLE_TRANSIENT, CONTROL_UNLOCK_BLURB, UiFrameQueueProc, &queue,
                              u"UnlockBlurb");
        FrameSetForm(msg.view, u"GmView-Popup");
        GmViewApplyHideMask(msg.view, CONTROL_UNLOCK_BLURB);
    }
    const GmUnlockBlurbCreate unlock{msg.id, msg.param};
    UiFrameQueueEnqueue(queueId, 0, 0, GmUnlockBlurbProc, &unlock);
}

bool IsOnline(u32 status) {
    return status != FRIEND_STATUS_OFFLINE && status < FRIEND_STATUSES;
}

// A status that wasn't known, or no longer is, makes no news.
bool HasComeOrGone(u32 status, u32 previous) {
    return (IsOnline(status) && previous == FRIEND_STATUS_OFFLINE) ||
           (status == FRIEND_STATUS_OFFLINE && IsOnline(previous));
}

void OnFriendChanged(const GmViewMsg& msg) {
    const auto& change = msg.As<UiMsgFriendChanged>();
    const FriendRecord& record = *change.record;
    if (record.category != FRIEND_CATEGORY_FRIEND || !HasComeOrGone(record.status, change.previousStatus)) return;
    (IsOnline(record.status) ? PersonNotifyFriendOnline : PersonNotifyFriendOffline)(record.friendName,
                                                                                     record.characterName);
}

void OnGuildMemberChanged(const GmViewMsg& msg) {
    const auto& change = msg.As<UiMsgGuildMemberUpdate>();
    const GuildMember& member = *change.member;
    if (GuildCliGetPlayerName() && !StrCmp(GuildCliGetPlayerName(), member.characterName)) return;
    if (!HasComeOrGone(member.onlineStatus, change.previousOnlineStatus)) return;
    const bool isOnline = IsOnline(member.onlineStatus);
    (isOnline ? PersonNotifyGuildMemberOnline : PersonNotifyGuildMemberOffline)(member.name, member.characterName);
}

constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_FRIEND_CHANGED, OnFriendChanged},
    {UI_MSG_GUILD_MEMBER_UPDATE, OnGuildMemberChanged},
    {UI_MSG_CHAT_WHISPER, [](const GmViewMsg& msg) { GmViewSendChatEdit(msg.view, msg.param.As<const char16_t>()); }},
    {UI_MSG_MAP_LABEL, [](const GmViewMsg& msg) { GmLabelShow(msg.view, CONTROL_MAP_LABEL, msg.As<UiMsgMapLabel>()); }},
    {UI_MSG_CINEMATIC_START, [](const GmViewMsg& msg) { GmViewDestroyChild(msg.view, CONTROL_MAP_LABEL); }},
    {UI_MSG_CINEMATIC_END, EndLabelWait<GM_VIEW_FLAG_LABEL_AFTER_CINEMATIC>},
    {UI_MSG_GUILD_JOINED, EndLabelWait<GM_VIEW_FLAG_LABEL_AFTER_GUILD>},
    {UI_MSG_GUILD_RESET, EndLabelWait<GM_VIEW_FLAG_LABEL_AFTER_GUILD>},
    {UI_MSG_NOTIFY_TEXT, OnNotifyText},
    {UI_MSG_UNLOCK_HERO, OnUnlock},
    {UI_MSG_UNLOCK_ITEM, OnUnlock},
    {UI_MSG_UNLOCK_MAP, OnUnlock},
    {UI_MSG_UNLOCK_SKILL, OnUnlock},
    {UI_MSG_DISTRICT_CHANGED,
     [](const GmViewMsg& msg) { GmViewSend(msg.view, CONTROL_DISTRICT, UI_DISTRICT_MSG_SET, msg.param); }},
    {UI_MSG_PLAYER_FLAGS_CHANGED, [](const GmViewMsg& msg) { GmViewCreateStartIcons(msg.view); }},
};

}  // namespace

std::span<const GmViewReaction> GmViewGetNewsReactions() {
    return s_reactions;
}

void GmViewNameMap(FrameId view) {
    const MissionRow& map = ConstMissionGetData(MissionCliGetMapId());
    g_gmView.Set(GM_VIEW_FLAG_LABEL_AFTER_GUILD, map.category == MISSION_CATEGORY_GUILD_HALL || map.factionThreshold);
    if (!g_gmView.Has(LABEL_WAITS)) GmLabelShowMapTitle(view, CONTROL_MAP_LABEL);
}

void GmViewBeginChatLine(FrameId view) {
    GmViewSend(view, CONTROL_CHAT, GM_CHAT_MSG_OPEN_TEMPORARY);
    GmViewSend(view, CONTROL_CHAT, GM_CHAT_MSG_FOCUS);
}

void GmViewSendChatEdit(FrameId view, const char16_t* whisperName) {
    GmViewSend(view, CONTROL_CHAT, GM_CHAT_MSG_WHISPER, whisperName);
}

void GmViewWhisperToTarget(FrameId view) {
    const u32 target = AvGetTarget();
    const bool isThere = target && AvValidate(target);  // else the line asks for a name
    GmViewSendChatEdit(view, isThere ? CharCliPlayerGetChatName(AvGetPlayerId(target)) : nullptr);
}
