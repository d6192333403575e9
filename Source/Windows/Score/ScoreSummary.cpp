/*
 * Shows the standing of a match as two team texts side by side or as one centred text, whichever
 * the message calls for. Set does the work for the create parameter as well as for later messages:
 * it creates or destroys the text children and remembers the texts, so that a later message pulses
 * only the side whose text differs. Arrange places the pulses by hand, as they are created without
 * the layout style.
 */
#include <algorithm>
#include <string>

#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharUiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/ConstColor.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Compass/CompassQuestEffect.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Score/Score.h"

namespace {

// A text for each of two teams, side by side; or one for all.
class CScoreSummary : public CUiCtl {
    // Left and right must stay 0 and 1, as they index the arrays in Set and m_texts; the pulses
    // must follow in the same order, as Pulse adds CHILD_LEFT_PULSE to the side.
    enum EChild : i32 { CHILD_LEFT, CHILD_RIGHT, CHILD_LEFT_PULSE, CHILD_RIGHT_PULSE, CHILD_SINGLE };
    void OnFrameCreate(FrameParam createParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        Set(*createParam.As<const UiMsgScoreSummary>(), false);
    }
    void Arrange(CUiRoom& room) override {
        room.Bottom(CHILD_SINGLE);
        const f32 width = room.GetRect().Width();
        const auto placePulse = [&](i32 child, const Rect4f& text, f32 x) {
            if (Child(child) && !room.IsMeasuring())
                FrameSetRect(Child(child), {x, (text.bottom + text.top) / 2}, {1, 1});
        };
        placePulse(CHILD_LEFT_PULSE, room.BottomLeft(CHILD_LEFT, {.width = width / 2}), INSET);
        placePulse(CHILD_RIGHT_PULSE, room.BottomRight(CHILD_RIGHT, {.width = width / 2}), width - INSET);
    }

    void Change(const UiMsgScoreSummary& summary) { Set(summary, true); }
    void Set(const UiMsgScoreSummary& summary, bool isChange) {
        // One color is enough for two texts; the side without one gets UI_COLOR_TEXT. With
        // neither, only summary.left is shown.
        const bool hasTeams = summary.leftColor || summary.rightColor;
        const i32 sides[] = {CHILD_LEFT, CHILD_RIGHT};
        const u32 colors[] = {summary.leftColor, summary.rightColor};
        const char16_t* const texts[] = {summary.left, summary.right};
        for (const i32 side : sides) {
            if (hasTeams)
                ShowText(side, texts[side], colors[side] ? ConstColorGetTeamAlt(colors[side]) : UI_COLOR_TEXT);
            else
                UiDestroyChild(m_frameId, side);
            // Comes after ShowText, since Pulse measures the text, and before the old text is
            // overwritten.
            if (hasTeams && isChange && m_texts[side] != texts[side]) Pulse(side);
            m_texts[side] = texts[side];
        }
        if (hasTeams)
            UiDestroyChild(m_frameId, CHILD_SINGLE);
        else
            ShowText(CHILD_SINGLE, summary.left, 0xFFFFFFFF);
        Rearrange();
    }
    void ShowText(i32 childCode, const char16_t* text, GrColor color) const {
        // Alignment and style are set only on creation, text and color on each call.
        if (!Child(childCode)) {
            constexpr u32 LINE = CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER | UI_STYLE_IN_LAYOUT;
            const u32 align = childCode == CHILD_SINGLE  ? CTLTEXT_STYLE_CENTER
                              : childCode == CHILD_RIGHT ? CTLTEXT_STYLE_RIGHT
                                                         : 0;
            const FrameId textId = FrameCreate(m_frameId, LINE | align, childCode, CtlTextProc);
            FrameSetTextStyle(textId, childCode == CHILD_SINGLE ? TEXT_STYLE_HEADER_2 : TEXT_STYLE_BANNER);
            CtlTextSetFlags(textId, GR_TEXT_OUTLINE);
        }
        CtlTextSetCodedText(Child(childCode), text);
        CtlTextSetColor(Child(childCode), &color);
    }
    void Pulse(i32 side) const {
        // A text lower than 24 still gets a pulse of 48; a height of 30 gives 60.
        const f32 size = 2 * std::max(LEAST_PULSE, FrameMeasure(Child(side), {}).height);
        UiDestroyChild(m_frameId, side + CHILD_LEFT_PULSE);
        FrameCreate(m_frameId, 0, side + CHILD_LEFT_PULSE, CompassQuestEffectProc, &size);
    }

    static constexpr f32 INSET = 12, LEAST_PULSE = 24;
    std::u16string m_texts[2];

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SCORE_SUMMARY_MSG_SET, &CScoreSummary::Change>()};
};

}  // namespace

u32 ScoreSummaryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CScoreSummary>(hdr, msg, out);
}
