#pragma once
#include <algorithm>

#include "Frame/CtlInstance.h"

// What the pages of the options have in common. A page makes its controls in OnFrameCreate and places them in
// OnBuildLayout, which is called again when texts need more or less room than before.

// Children; their texts are string ids.
FrameId OptAddHeader(FrameId pageId, i32 code, u32 textId);
FrameId OptAddText(FrameId pageId, i32 code, u32 textId, const char16_t* name, u32 styles = 0);
FrameId OptAddLabel(FrameId pageId, i32 code, u32 textId, const char16_t* name = nullptr);  // in the labels' colour
FrameId OptAddList(FrameId pageId, i32 code, const char16_t* name = nullptr);
FrameId OptAddCheck(FrameId pageId, i32 code, u32 textId, bool isChecked, const char16_t* name = nullptr);
FrameId OptAddSlider(FrameId pageId, i32 code, i32 min, i32 max, u32 value, const char16_t* name = nullptr);
FrameId OptAddButton(FrameId pageId, i32 code, u32 textId, const char16_t* name = nullptr, u32 styles = 0);

void OptSetSlider(FrameId sliderId, i32 min, i32 max, u32 value);  // the nearest value inside of the range
void OptSelectData(FrameId listId, u32 data);                      // the item with that data, else the first

// A box with a text and one button.
void OptShowMessage(FrameId pageId, i32 code, const char16_t* codedText);

// A label, and behind the width of all labels its control.
void OptAddRow(Ui::CLayout& layout, i32 labelCode, f32 labelWidth, i32 controlCode);

constexpr u32 OPT_NOTIFY_CHECKED = 8, OPT_NOTIFY_UNCHECKED = 9;  // of check boxes (CtlBtn.h)
constexpr bool OptIsCheck(const FrameMsgNotify& notify) {
    return notify.notifyId == OPT_NOTIFY_CHECKED || notify.notifyId == OPT_NOTIFY_UNCHECKED;
}

template <class T>
class COptPage : public CtlInstance<T> {
protected:
    FrameId Child(i32 code) const { return FrameGetChild(this->m_frameId, code); }

    f32 MeasureLabels(std::initializer_list<i32> codes) const {  // the widest
        f32 width = 0;
        for (const i32 code : codes)
            if (const FrameId id = Child(code)) width = std::max(width, FrameGetIdealSize(id).width);
        return width;
    }

    // For texts that came or changed: the layout is built anew before the next frame, once.
    void RebuildLayout() { FrameRestartTimer(this->m_frameId, TIMER_LAYOUT, 0); }
    void OnFrameTimer(const FrameMsgTimer&) override {
        this->m_layout.Clear();
        this->OnBuildLayout(this->m_layout);
        FrameInvalidateLayout(this->m_frameId);
        FrameInvalidateSize(this->m_frameId);
    }
    void OnFrameLanguage(const FrameMsgLanguage&) override { RebuildLayout(); }

private:
    static constexpr u32 TIMER_LAYOUT = 0;
};
