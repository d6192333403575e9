#include "Windows/Credits/Credits.h"

#include <limits>

#include "Base/Time.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlView.h"
#include "Text/ConstCredits.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Credits/CreditsInternal.h"

namespace {

class CCredits : public CUiCtl {
    enum EChild : i32 { CHILD_LIST, CHILD_CHAPTERS };

    FrameId GetList() const { return Child(CHILD_LIST); }
    FrameId GetChapters() const { return Child(CHILD_CHAPTERS); }  // 0: the names roll

    void OnFrameCreate(FrameParam) override {
        if (FrameTestStyles(m_frameId, FRAME_STYLE_TABSTOP)) {
            constexpr u32 TEXT_TITLE = TEXT_CREDITS + 7;
            const CtlViewChildCreate list{0, CtlFrameListProc, {}};
            FrameSetTitle(m_frameId, TextEncodeId(TEXT_TITLE));
            FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_LIST, UiCtlViewProc, &list);
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_CHAPTERS, UiCtlDropListProc);
            for (u32 chapter = 1; chapter < CHAPTERS; ++chapter)
                CtlDropListAddItem(GetChapters(), TextEncodeId(ConstChapterGetName(chapter)), chapter);
            return;
        }
        UiCreatePassive(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_LIST, CtlFrameListProc);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_CHAPTERS && notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT)
            ShowChapter(CtlDropListGetItemData(GetChapters(), notify.param.Value()));
    }
    void ShowChapter(u32 chapter) const {
        if (GetChapters() && chapter - 1 < MISSION_CHAPTER_COUNT) CtlDropListSelect(GetChapters(), chapter - 1);
        CtlFrameListClear(GetList());
        for (u32 iterator = 0; const CreditsRow* const row = CreditsGetEntry(chapter, &iterator);)
            CtlFrameListAddItem(GetList(), 0, iterator, CreditsCategoryProc, row);
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_CHAPTERS);
        room.Rest(CHILD_LIST);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        if (GetChapters()) return CUiCtl::OnFrameLayout(layout);
        const Size2f list = FrameMeasure(GetList(), {layout.size.width, 0});
        FrameSetRect(GetList(), {0, -list.height}, list);
        m_end = list.height + layout.size.height;
    }

    void OnFrameUpdate(const FrameMsgUpdate&) override {
        constexpr f32 UNITS_PER_SECOND = 16;
        const u32 nowMs = TimeGetMs();
        const u32 elapsedMs = nowMs - std::exchange(m_lastMs, nowMs);
        if (GetChapters() || !FrameIsShown(m_frameId)) return;
        m_position += static_cast<f32>(elapsedMs) * UNITS_PER_SECOND / 1000;
        if (m_position > m_end) return FrameDestroy(m_frameId);
        FrameSetScroll(m_frameId, {0, m_position});
    }

    u32 m_lastMs = TimeGetMs();
    f32 m_position = 110;                         // above the bars at the lower edge, which would hide the first names
    f32 m_end = std::numeric_limits<f32>::max();  // all names have gone by; unknown until the first layout

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CREDITS_MSG_SET_CHAPTER, &CCredits::ShowChapter>(),
                                             UiOn<FRAME_MSG_UPDATE, &CCredits::OnFrameUpdate>()};
};

}  // namespace

u32 CreditsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCredits>(hdr, msg, out);
}
