#include "Windows/Vendor/VnQuantity.h"

#include "Base/Str.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Windows/Item/GmItemSplit.h"
#include "Windows/Vendor/VnParts.h"

u32 VnQuantity::Clamp(u32 candidate) const {
    if (candidate > max && max < step) return max;
    candidate = std::min(candidate, max);
    return candidate < step ? step : candidate - candidate % step;
}

u32 VnQuantity::GetNext() const {
    const u32 sum = value + step;
    if (sum < value) return std::max(Clamp(max), step);
    return sum > max ? max : Clamp(sum);
}

u32 VnQuantity::GetPrevious() const {
    return Clamp(value < step ? step : value - step);
}

namespace {

class CQuantity : public CUiCtl {
    enum EChild : i32 { CHILD_EDIT, CHILD_SPINNER, CHILD_LABEL };
    static constexpr u32 CHARS = 10, TEXT_LABEL = 26470;

    void OnFrameCreate(FrameParam createParam) override {
        if (createParam) m_quantity = *createParam.As<const VnQuantity>();
        ASSERT(m_quantity.step);
        AddText(CHILD_LABEL, TEXT_LABEL, {.styles = CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_RIGHT, .name = u"TxtLabel"});
        CtlEditSetMaxChars(FrameCreate(m_frameId, CTL_EDIT_STYLE_NUMERIC, CHILD_EDIT, UiCtlEditProc, {}, u"Edit"),
                           CHARS);
        GmItemSpinnerCreate(m_frameId, CHILD_SPINNER, u"Spinner");
        FrameSetForm(m_frameId, u"VnQuantity");
        Display(m_quantity.Clamp(m_quantity.value));
    }

    u32 GetValue() const { return m_quantity.value; }
    void SetValue(u32 value) {
        if (FrameHasFocus(Child(CHILD_EDIT))) FrameSetFocus(0);  // a click into the field selects its number once more
        Display(m_quantity.Clamp(value));
    }
    void SetStep(u32 step) {
        ASSERT(step);
        m_quantity.step = step;
    }
    void SetMax(u32 max) {  // it may change while the player types, and what still can be had stays as it is
        m_quantity.max = max;
        if (!m_quantity.value && FrameHasFocus(Child(CHILD_EDIT))) return;
        const u32 value = m_quantity.Clamp(std::max(m_quantity.value, m_quantity.step));
        if (value != m_quantity.value) Display(value);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const u32 before = m_quantity.value;
        if (notify.childCode == CHILD_SPINNER) {
            if (const i32 step = GmItemSpinnerGetStep(notify))
                Display(step > 0 ? m_quantity.GetNext() : m_quantity.GetPrevious());
        } else if (notify.childCode == CHILD_EDIT) {
            OnEdit(notify.notifyId);
        }
        if (m_quantity.value != before) FrameNotify(m_frameId, VN_QUANTITY_NOTIFY_VALUE, m_quantity.value);
    }
    void OnEdit(u32 notifyId) {
        if (notifyId == CTL_EDIT_NOTIFY_CHANGED) {
            const u32 typed = ReadTyped(), possible = m_quantity.Clamp(typed);
            if (typed > m_quantity.max)
                Display(possible);
            else
                m_quantity.value = typed == possible ? typed : 0;  // there may be more digits to come
        } else if (notifyId == CTL_EDIT_NOTIFY_BLUR) {
            Display(m_quantity.value ? m_quantity.value : m_quantity.Clamp(ReadTyped()));
        } else if (notifyId >= CTL_EDIT_NOTIFY_ENTER && notifyId <= CTL_EDIT_NOTIFY_TAB) {
            FrameSetFocus(0);
        }
    }

    u32 ReadTyped() const {
        char16_t text[CHARS];
        CtlEditGetText(Child(CHILD_EDIT), CHARS, text);
        return StrToUnsigned(text, nullptr, 10);
    }
    void Display(u32 value) {
        m_quantity.value = value;
        char16_t text[CHARS + 1];
        StrPrintf(text, u"%u", value);
        CtlEditSetText(Child(CHILD_EDIT), text);
    }

    VnQuantity m_quantity;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VN_QUANTITY_MSG_GET_VALUE, &CQuantity::GetValue>(),
                                             UiOn<VN_QUANTITY_MSG_SET_VALUE, &CQuantity::SetValue>(),
                                             UiOn<VN_QUANTITY_MSG_SET_STEP, &CQuantity::SetStep>(),
                                             UiOn<VN_QUANTITY_MSG_SET_MAX, &CQuantity::SetMax>()};
};

}  // namespace

u32 VnQuantityProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CQuantity>(hdr, msg, out);
}
