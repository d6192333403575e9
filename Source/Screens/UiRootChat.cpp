#include <algorithm>

#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Chat/ChatEdit.h"
#include "Game/Chat/ChatLog.h"
#include "Game/Chat/CommCli.h"
#include "Game/UiMsg.h"
#include "Screens/UiContext.h"
#include "Screens/UiRoot.h"
#include "Text/ConstTime.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiChatLine.h"

// The chat log fills from the login on, also while no screen shows it. It also tells the player how long he has been
// playing. A class that is added to the root frame.

namespace {

constexpr u32 TEXT_PLAYED = 31476;
constexpr u32 TEXT_PLAYED_LONG = 31477;

constexpr f32 REMINDER_SECONDS = 300;  // between two looks at the clock

constexpr u32 s_refreshes[] = {
    // what changes the names that the chat completes
    UI_MSG_GUILD_JOINED,        UI_MSG_GUILD_RESET,   UI_MSG_GUILD_MEMBER_ADD,   UI_MSG_GUILD_MEMBER_REMOVE,
    UI_MSG_GUILD_MEMBER_UPDATE, UI_MSG_PARTY_CHANGED, UI_MSG_PARTY_PLAYER_ADDED, UI_MSG_PARTY_PLAYER_REMOVED,
};

void OnPrepare(FrameId rootId, const UiMsgCharPrepare& msg) {
    CommCliFreeCache();
    FrameKillTimer(rootId, UI_ROOT_TIMER_REMINDER);
    if (!msg.isPlaying && !msg.other) return;
    ChatLogStart();
    for (const u32 msgId : UI_CHAT_LINE_MSGS)
        FrameSubscribeMsg(rootId, msgId);
    FrameSetTimer(rootId, UI_ROOT_TIMER_REMINDER, REMINDER_SECONDS);
}

void Remind(FrameId rootId) {
    constexpr u32 REMINDER_MINUTES = 60, LONG_MINUTES = 120;
    FrameRestartTimer(rootId, UI_ROOT_TIMER_REMINDER, REMINDER_SECONDS);
    UiContext& context = UiContextGet();
    const u32 now = TimeGetMinutes();
    if (now - context.reminderMinutes < REMINDER_MINUTES) return;
    context.reminderMinutes = now;
    const u32 played = now - context.createdMinutes;
    CommCliPostCodedText(COMM_REMINDER, TextEncodeIdArgs(played > LONG_MINUTES ? TEXT_PLAYED_LONG : TEXT_PLAYED,
                                                         {{TEXT_CODED1, ConstTimeFormatElapsed(played * 60)}}));
}

}  // namespace

u32 UiRootChatProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameSubscribeMsg(hdr->frameId, UI_MSG_CHAR_PREPARE);
            for (const u32 msgId : s_refreshes)
                FrameSubscribeMsg(hdr->frameId, msgId);
            break;
        case FRAME_MSG_DESTROY:
            ChatLogReset();
            break;
        case FRAME_MSG_TIMER:
            if (static_cast<const FrameMsgTimer*>(msg)->code == UI_ROOT_TIMER_REMINDER) Remind(hdr->frameId);
            break;
        case UI_MSG_CHAR_PREPARE:
            OnPrepare(hdr->frameId, *static_cast<const UiMsgCharPrepare*>(msg));
            break;
        default:
            if (std::ranges::count(s_refreshes, hdr->msgId)) ChatEditRefresh();
            if (const UiChatLine line = UiChatGetLine(hdr->msgId, msg); line.text)
                ChatLogAddLine(line.text, line.commType);
    }
    return FrameDefProc(hdr, msg, out);
}
