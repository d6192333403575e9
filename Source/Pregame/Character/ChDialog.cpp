/*
 * Shared pieces for dialogs in which a name must be typed: a focused edit field, the check of its
 * text, and a centred pair of buttons.
 */
#include "Pregame/Character/ChDialog.h"

#include <string>

#include "Base/Str.h"
#include "Net/GmName.h"
#include "Ui/Controls/UiCtlEdit.h"

FrameId ChDialogAddNameEdit(FrameId frameId, i32 childCode) {
    const FrameId id = FrameCreate(
        frameId, UI_STYLE_IN_LAYOUT | CTL_EDIT_STYLE_ENABLE_IME | CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE,
        childCode, UiCtlEditProc);
    FrameSetFocus(id);
    return id;
}

bool ChDialogIsNameTyped(FrameId editId, const char16_t* name) {
    // One more than the length, for the terminating zero.
    std::u16string typed(CtlEditGetTextLength(editId) + 1, 0);
    CtlEditGetText(editId, static_cast<u32>(typed.size()), typed.data());
    // Only the typed text is normalized, so name must already come in its normal form.
    GmNameNormalize(typed.data());
    return !StrCmp(typed.data(), name);
}

void ChDialogPlaceButtons(CUiRoom& room, i32 first, i32 second, f32 minWidth, f32 gap) {
    room.TopLeft(first, {.minWidth = minWidth});
    room.Inset(gap, FRAME_MARGIN_LEFT);
    room.TopLeft(second, {.minWidth = minWidth});
    room.EndRow(FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER);
}
