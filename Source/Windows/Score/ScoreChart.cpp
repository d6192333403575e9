/*
 * Joins a drop list for the kind of score and a scroll bar with a ScoreHistoryProc child, and
 * carries messages between the three. A choice in the list or a movement of the bar goes to the
 * history; the history tells back how many units don't fit, from which Follow sets the bar's
 * range. The kind last chosen is kept in a static for the next time the window is created.
 */
#include <algorithm>

#include "Game/Char/CharConstWire.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Score/Score.h"
#include "Windows/Score/ScoreHistory.h"

namespace {

u32 s_lastScoreType = 2;  // that the player has looked at

class CScoreChart : public CUiCtl {
    enum EChild : i32 { CHILD_HISTORY, CHILD_TYPE, CHILD_SCROLL };
    void OnFrameCreate(FrameParam) override {
        constexpr struct { u32 type, text; } TYPES[CHAR_SCORES_TEAM] = {{2, 53736}, {0, 53227}, {1, 53228}};
        FrameCreate(m_frameId, 0, CHILD_HISTORY, ScoreHistoryProc, s_lastScoreType, u"History");
        const FrameId typeId = FrameCreate(m_frameId, 0, CHILD_TYPE, UiCtlDropListProc, {}, u"ScoreDroplist");
        for (const auto& [type, text] : TYPES) {
            // The item's data is the kind itself, which the select notification reads back; thus
            // the order in the list is free.
            CtlDropListAddItem(typeId, TextEncodeId(text), type);
            if (type == s_lastScoreType) CtlDropListSelect(typeId, CTL_DROPLIST_INDEX_NULL);
        }
        const FrameId scrollId =
            FrameCreate(m_frameId, CTL_SCROLL_STYLE_HORIZONTAL, CHILD_SCROLL, UiCtlScrollProc, {}, u"Scrollbar");
        CtlScrollSetRange(scrollId, 0, 0);
        FrameSetForm(m_frameId, u"ScoreChart");
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case CHILD_HISTORY:
                if (notify.notifyId == SCORE_HISTORY_NOTIFY_OVERFLOW) Follow(notify.param.Value());
                break;
            case CHILD_TYPE:
                if (notify.notifyId != CTL_DROPLIST_NOTIFY_SELECT) break;
                s_lastScoreType = CtlDropListGetItemData(notify.frameId, notify.param.Value());
                Send(CHILD_HISTORY, SCORE_HISTORY_MSG_SET_TYPE, s_lastScoreType);
                break;
            case CHILD_SCROLL:
                OnScroll(notify);
                break;
        }
    }

    void ShowTeam(const ScoreTeamShow& team) const { Send(CHILD_HISTORY, SCORE_HISTORY_MSG_SHOW_TEAM, &team); }
    void OnScroll(const FrameMsgNotify& notify) const {
        constexpr i32 LINE = 32, PAGE = 128;
        // Signed, so that going back from 20 by 32 gives -12, which ScrollTo raises to 0, instead
        // of a huge unsigned number.
        const i32 position = static_cast<i32>(CtlScrollGetPos(notify.frameId));
        switch (notify.notifyId) {
            case CTL_SCROLL_NOTIFY_LINE_FORWARD:
                return ScrollTo(position + LINE);
            case CTL_SCROLL_NOTIFY_LINE_BACK:
                return ScrollTo(position - LINE);
            case CTL_SCROLL_NOTIFY_PAGE_FORWARD:
                return ScrollTo(position + PAGE);
            case CTL_SCROLL_NOTIFY_PAGE_BACK:
                return ScrollTo(position - PAGE);
            case CTL_SCROLL_NOTIFY_POSITION:
                return ScrollTo(static_cast<i32>(notify.param.Value()));
        }
    }
    void ScrollTo(i32 position) const {
        const FrameId scrollId = Child(CHILD_SCROLL);
        CtlScrollSetPos(scrollId, static_cast<u32>(std::max(position, 0)));
        // The history gets the position read back from the bar, so that the two agree.
        Send(CHILD_HISTORY, SCORE_HISTORY_MSG_SET_SCROLL, CtlScrollGetPos(scrollId));
    }
    // Whoever has looked at the newest scores goes on to do so.
    void Follow(u32 overflow) const {
        constexpr u32 MARGIN = 32;
        const FrameId scrollId = Child(CHILD_SCROLL);
        const u32 oldEnd = CtlScrollGetRange(scrollId).max, end = overflow ? overflow + MARGIN : 0;
        if (end == oldEnd) return;
        // Has to use the old range, before the new one is set. With an old end of 132, a position
        // of 100 or more counts as the newest; if the overflow then grows to 164, the bar is sent
        // to 196. At the first overflow the old end is 0, so the chart opens at its newest scores.
        // Otherwise the position stays, and is sent again only if the range has shrunk.
        const bool isAtEnd = CtlScrollGetPos(scrollId) + MARGIN >= oldEnd;
        CtlScrollSetRange(scrollId, 0, end);
        if (isAtEnd || end < oldEnd) ScrollTo(static_cast<i32>(isAtEnd ? end : CtlScrollGetPos(scrollId)));
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SCORE_CHART_MSG_SHOW_TEAM, &CScoreChart::ShowTeam>()};
};

}  // namespace

u32 ScoreChartProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CScoreChart>(hdr, msg, out);
}
