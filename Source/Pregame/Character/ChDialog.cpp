#include "Pregame/Character/ChDialog.h"

#include <string>

#include "Base/Str.h"
#include "Net/GmName.h"
#include "Ui/Controls/UiCtlEdit.h"

FrameId ChDialogAddNameEdit(FrameId frameId, i32 childCode) {
    const FrameId id = FrameCreate(
        frameId, CH_DIALOG_STYLES | CTL_EDIT_STYLE_ENABLE_IME | CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE,
        childCode, UiCtlEditProc);
    FrameSetFocus(id);
    return id;
}

bool ChDialogIsNameTyped(FrameId editId, const char16_t* name) {
    std::u16string typed(CtlEditGetTextLength(editId) + 1, 0);
    CtlEditGetText(editId, static_cast<u32>(typed.size()), typed.data());
    GmNameNormalize(typed.data());
    return !StrCmp(typed.data(), name);
}

void ChDialogAddButtons(Ui::CLayout& layout, i32 first, i32 second, f32 minWidth, f32 gap) {
    layout.BeginRow(Ui::HPLACE_CENTER, Ui::VPLACE_TOP, true);
    layout.AddFrame(first, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true)->SetDims({minWidth, 0}, Ui::DIMS_MIN);
    layout.AddCustom(gap, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
    layout.AddFrame(second, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true)->SetDims({minWidth, 0}, Ui::DIMS_MIN);
    layout.End();
}
