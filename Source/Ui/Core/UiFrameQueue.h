#pragma once
#include "Ui/Core/UiPlacementContainer.h"

// A placement container whose items take turns. Of the items of all frames that share a queue one is active: the oldest
// of the highest priority. The others wait hidden. The create parameter points to a UiFrameQueueCreate, or is nothing.
// The user data of the items belongs to the queue.

u32 UiFrameQueueProc(const FrameHdr* hdr, const void* msg, void* out);

struct UiFrameQueueCreate {
    u32 priority = 0;
    bool hasOwnQueue = false;  // else it shares the program's
};

constexpr u32 UI_FRAME_QUEUE_STYLE_TRANSIENT = 0x1000;  // goes with its last item

enum EUiFrameQueueMsg : u32 {
    UI_FRAME_QUEUE_MSG_CLEAR = UI_PLACEMENT_MSG_EX,
    UI_FRAME_QUEUE_MSG_DEQUEUE,   // value: child code
    UI_FRAME_QUEUE_MSG_ENQUEUE,   // UiPlacementItem, out FrameId
    UI_FRAME_QUEUE_MSG_GET = 91,  // value: child code, out FrameId
};
FrameId UiFrameQueueEnqueue(FrameId frameId, u32 styles, i32 childCode, FrameMsgProc proc, FrameParam createParam = {});

// What an item is told.
enum EUiFrameQueueItemMsg : u32 {
    UI_QUEUE_ITEM_MSG_ACTIVATE = FRAME_MSG_EX,  // it is shown now
    UI_QUEUE_ITEM_MSG_DEQUEUE,                  // out u32, at first 1: 0 stays shown, to leave in its own way
    UI_QUEUE_ITEM_MSG_FOLLOWED,                 // to the active one: another waits behind it
    UI_QUEUE_ITEM_MSG_EX,
};

// What it tells the queue.
enum EUiFrameQueueItemNotify : u32 {
    UI_QUEUE_ITEM_NOTIFY_CLOSED = FRAME_NOTIFY_EX,  // is hidden, and the next has its turn
    UI_QUEUE_ITEM_NOTIFY_SET_ASIDE,                 // the same, but stays shown
    UI_QUEUE_ITEM_NOTIFY_HIDE,
    UI_QUEUE_ITEM_NOTIFY_ENQUEUE,      // wants another turn
    UI_QUEUE_ITEM_NOTIFY_IS_ACTIVE,    // both answer into a u32 that the param points to
    UI_QUEUE_ITEM_NOTIFY_IS_FOLLOWED,  //
};
bool UiFrameQueueItemIsActive(FrameId itemId);
bool UiFrameQueueItemIsFollowed(FrameId itemId);  // a later one waits in the same frame
