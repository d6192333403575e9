/*
 * Answers notifications from child frames in two steps: by code range for the floating dialogs,
 * then by the table s_listeners for single children.
 */
#include "Ui/Game/GmViewInternal.h"

// What the children tell the view.

namespace {

void GmViewOnDialogNotify(FrameId view, u32 dialog, const FrameMsgNotify& notify) {
    if (notify.notifyId == FRAME_NOTIFY_CLOSE) DialogShow(view, dialog, false);
}

struct Listener {
    i32 childCode;
    u32 notifyId;
    void (*answer)(FrameId view, const FrameMsgNotify& notify);
};
constexpr Listener s_listeners[] = {
    // The HUD
    {CONTROL_LEVEL_PROGRESS, FRAME_NOTIFY_EX,
     [](FrameId view, const FrameMsgNotify&) { DialogShow(view, DLG_DECK_BUILDER, true); }},

    // The start menu

    // Items

    // The party
};

}  // namespace

void GmViewOnNotify(FrameId view, const FrameMsgNotify& notify) {
    // Dialogs have consecutive codes, so the difference is the dialog's number: CONTROL_DIALOG + 3
    // is dialog 3. The table below is searched afterwards in either case.
    if (notify.childCode >= CONTROL_DIALOG && notify.childCode < DialogGetCode(DLGS))
        GmViewOnDialogNotify(view, static_cast<u32>(notify.childCode - CONTROL_DIALOG), notify);
    // The first row that fits both child and notification answers, and the search ends.
    for (const Listener& row : s_listeners)
        if (row.childCode == notify.childCode && row.notifyId == notify.notifyId) return row.answer(view, notify);
}
