#include <algorithm>

#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Pregame/Account/ActInternal.h"
#include "Pregame/Account/ActScreens.h"
#include "Settings/Pref.h"
#include "Text/ConstSkill.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmApi.h"

// Asks once how skills shall be described, and shows one of them both ways.

namespace {

constexpr u32 SKILL_EXAMPLE = 345;

class CConciseSkills : public CUiCtl {
    enum EChild : i32 {
        CHILD_BTN_CONCISE = 0,
        CHILD_BTN_FULL = 1,
        CHILD_TEXT = 2,
        CHILD_CONCISE = 3,
        CHILD_FULL = 4,
    };
    // From the top; the gaps below them in lines of text.
    static constexpr struct {
        EChild code;
        f32 gap;
    } s_rows[] = {{CHILD_TEXT, 2}, {CHILD_FULL, 1}, {CHILD_BTN_FULL, 2}, {CHILD_CONCISE, 1}, {CHILD_BTN_CONCISE, 0}};

    static bool IsBtn(EChild code) { return code <= CHILD_BTN_FULL; }

    void OnFrameCreate(FrameParam) override {
        constexpr u32 STYLES = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;
        ActAddBtn(m_frameId, CHILD_BTN_CONCISE, 81865, nullptr, CTL_BTN_STYLE_NO_BOX | STYLES);
        ActAddBtn(m_frameId, CHILD_BTN_FULL, 81866, nullptr, CTL_BTN_STYLE_NO_BOX | STYLES);
        const char16_t* const name = TextEncodeId(ConstSkillGetData(SKILL_EXAMPLE).name);
        FrameCreate(m_frameId, STYLES, CHILD_TEXT, CtlTextMlProc, TextEncodeId(81867));
        FrameCreate(
            m_frameId, STYLES, CHILD_CONCISE, CtlTextMlProc,
            TextEncodeIdArgs(81868, {{TEXT_CODED1, name}, {TEXT_CODED2, GmApiSkillNameText(SKILL_EXAMPLE, true)}}));
        FrameCreate(
            m_frameId, STYLES, CHILD_FULL, CtlTextMlProc,
            TextEncodeIdArgs(81869, {{TEXT_CODED1, name}, {TEXT_CODED2, GmApiSkillNameText(SKILL_EXAMPLE, false)}}));
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        f32 top = layout.size.height;
        for (const auto& row : s_rows) {
            const FrameId id = FrameGetChild(m_frameId, row.code);
            Size2f size = FrameMeasure(id, {layout.size.width, 0});
            if (!IsBtn(row.code)) size.width = layout.size.width;
            FrameSetRect(id, {0, top - size.height}, size);
            top -= size.height + row.gap * FrameGetTextHeight(m_frameId);
        }
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        f32 width = 400;
        for (const i32 code : {CHILD_BTN_CONCISE, CHILD_BTN_FULL})
            width = std::max(width, FrameGetIdealSize(FrameGetChild(m_frameId, code)).width);
        f32 height = 0;
        for (const auto& row : s_rows)
            height += FrameMeasure(FrameGetChild(m_frameId, row.code), {width, 0}).height +
                      row.gap * FrameGetTextHeight(m_frameId);
        *measure.size = {width, height};
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        const bool isConcise = notify.childCode == CHILD_BTN_CONCISE;
        const FrameId frameId = m_frameId;
        PrefSetFlag(PREF_FLAG_CONCISE_SKILLS, isConcise);
        PrefSetFlag(PREF_FLAG_CONCISE_OFFER, 0);
        FrameNotify(frameId, isConcise ? DLG_CONCISE_NOTIFY_CONCISE : DLG_CONCISE_NOTIFY_FULL);
        if (FrameIsValid(frameId)) FrameDestroy(frameId);
    }
};

}  // namespace

u32 DlgConciseSkillsProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
        *create.baseProc = CtlDefDlgProc;
        *create.styles |= FRAME_STYLE_MODAL | FRAME_STYLE_POPUP;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_POST_CREATE) FrameSubclass(hdr->frameId, UiCtlDlgProc);
    return UiCtlProc<CConciseSkills>(hdr, msg, out);
}
