/*
 * Puts up a modal dialog with one example skill, worded in full and concisely, and a button for
 * each wording. OnFrameCreate makes the texts and buttons, Arrange stacks them, and a click stores
 * the choice in the preferences, tells the parent and removes the dialog.
 */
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

    void OnFrameCreate(FrameParam) override {
        FrameSubclass(m_frameId, UiCtlDlgProc);
        ActAddBtn(m_frameId, CHILD_BTN_CONCISE, 81865, nullptr, CTL_BTN_STYLE_NO_BOX | UI_STYLE_IN_LAYOUT);
        ActAddBtn(m_frameId, CHILD_BTN_FULL, 81866, nullptr, CTL_BTN_STYLE_NO_BOX | UI_STYLE_IN_LAYOUT);
        const char16_t* const name = TextEncodeId(ConstSkillGetData(SKILL_EXAMPLE).name);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextMlProc, TextEncodeId(81867));
        FrameCreate(
            m_frameId, UI_STYLE_IN_LAYOUT, CHILD_CONCISE, CtlTextMlProc,
            TextEncodeIdArgs(81868, {{TEXT_CODED1, name}, {TEXT_CODED2, GmApiSkillNameText(SKILL_EXAMPLE, true)}}));
        FrameCreate(
            m_frameId, UI_STYLE_IN_LAYOUT, CHILD_FULL, CtlTextMlProc,
            TextEncodeIdArgs(81869, {{TEXT_CODED1, name}, {TEXT_CODED2, GmApiSkillNameText(SKILL_EXAMPLE, false)}}));
    }
    // The order on the screen comes from here and not from the child codes: the full text with its
    // button stands above the concise pair. Two lines of gap separate the pairs, one line ties a
    // button to its text.
    void Arrange(CUiRoom& room) override {
        constexpr f32 WIDTH = 400;
        const f32 line = FrameGetTextHeight(m_frameId);
        room.FitWidth(WIDTH, WIDTH);
        room.Top(CHILD_TEXT);
        room.Gap(2 * line);
        room.Top(CHILD_FULL);
        room.Gap(line);
        room.TopNarrow(CHILD_BTN_FULL);
        room.Gap(2 * line);
        room.Top(CHILD_CONCISE);
        room.Gap(line);
        room.TopNarrow(CHILD_BTN_CONCISE);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        const bool isConcise = notify.childCode == CHILD_BTN_CONCISE;
        // Copied, because the parent may destroy the dialog while it handles the notification, and
        // m_frameId would then be read from an object that is gone. FrameIsValid below covers the
        // same case.
        const FrameId frameId = m_frameId;
        // Both preferences are written before the parent is told, so that whatever it does next
        // already finds the answer in them.
        PrefSetFlag(PREF_FLAG_CONCISE_SKILLS, isConcise);
        PrefSetFlag(PREF_FLAG_CONCISE_OFFER, 0);
        FrameNotify(frameId, isConcise ? DLG_CONCISE_NOTIFY_CONCISE : DLG_CONCISE_NOTIFY_FULL);
        if (FrameIsValid(frameId)) FrameDestroy(frameId);
    }

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr u32 STYLES = FRAME_STYLE_MODAL | FRAME_STYLE_POPUP;
};

}  // namespace

u32 DlgConciseSkillsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CConciseSkills>(hdr, msg, out);
}
