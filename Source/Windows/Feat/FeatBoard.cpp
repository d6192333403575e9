#include "Windows/Feat/FeatBoard.h"

#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Mission/MsCliFeat.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Windows/Feat/FeatInternal.h"
#include "Windows/Party/PtParts.h"

namespace {

// ---- The entries of one cycle; value: the cycle ----

enum EListMsg : u32 {
    LIST_MSG_ADD = FRAME_MSG_EX,  // MissionFeat
    LIST_MSG_CLEAR,
};

class CFeatCycleList : public CUiCtl {
    enum EChild : i32 { CHILD_TITLE, CHILD_LIST };

    void OnFrameCreate(FrameParam cycle) override {
        constexpr u32 TITLES[MISSION_FEAT_CYCLES] = {32232, 32233, 58891};
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, CHILD_TITLE,
                    UiCtlHeaderTextProc, TextEncodeId(TITLES[cycle.Value()]));
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_FRAME_LIST_STYLE_FIT_WIDTH, CHILD_LIST, CtlFrameListProc);
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_TITLE);
        room.TopMiddle(CHILD_LIST);
    }

    void Add(const MissionFeat& feat) { CtlFrameListAddItem(Child(CHILD_LIST), 0, feat.rank, FeatEntryProc, &feat); }
    void Clear() { CtlFrameListClear(Child(CHILD_LIST)); }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<LIST_MSG_ADD, &CFeatCycleList::Add>(),
                                             UiOn<LIST_MSG_CLEAR, &CFeatCycleList::Clear>()};
};
constexpr FrameMsgProc FeatCycleListProc = UiCtlProc<CFeatCycleList>;

// ---- The window ----

class CFeatBoard : public CUiCtl {
    enum EChild : i32 { CHILD_DESCRIPTION, CHILD_PAGES };
    static constexpr u32 TIMER = 0;
    static constexpr f32 REFRESH_SECONDS = 30;

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_DESCRIPTION, CtlTextMlProc);
        const FrameId pagesId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_PAGES, UiCtlPageProc);
        for (u32 cycle = 0; cycle < MISSION_FEAT_CYCLES; ++cycle) {
            const CtlViewChildCreate list{0, FeatCycleListProc, cycle};
            CtlPageAddPage(pagesId, {TextEncodeId(FeatCycleGetTitle(cycle)), CTL_VIEW_STYLE_SCROLL_ON_RIGHT,
                                     static_cast<i32>(cycle), UiCtlViewProc, &list});
        }
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_PAGES && notify.notifyId == CTL_PAGE_NOTIFY_SELECT) Refresh();
    }
    void OnFrameTimer(const FrameMsgTimer&) override { Refresh(); }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_DESCRIPTION);
        room.Gap(FrameGetTextHeight(m_frameId));
        room.Rest(CHILD_PAGES);
    }

    void ShowFeat(const UiMsgFeatBoard& board) {
        m_feat = board.feat;
        if (const char16_t* const name = CharCliAgentGetName(board.agentId)) FrameSetTitle(m_frameId, name);
        CtlTextMlSetCodedText(Child(CHILD_DESCRIPTION), TextEncodeId(ConstFeatGet(m_feat).description));
        Refresh();
    }
    void Refresh() const {
        if (m_feat == FEATS) return;
        FrameRestartTimer(m_frameId, TIMER, REFRESH_SECONDS);
        MissionCliFeatRequest(m_feat, static_cast<u32>(CtlPageGetSelectedPage(Child(CHILD_PAGES))));
    }
    void Fill(const UiMsgFeatReady& ready) {
        if (ready.type != m_feat) return;
        const FrameId listId = CtlPageGetPageFrame(Child(CHILD_PAGES), static_cast<i32>(ready.cycle));
        FrameSendMsg(listId, LIST_MSG_CLEAR);
        for (u32 rank = 0; const MissionFeat* const entry = MissionCliFeatGetEntry(m_feat, ready.cycle, rank); ++rank)
            FrameSendMsg(listId, LIST_MSG_ADD, entry);
    }

    u32 m_feat = FEATS;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_FEAT_BOARD_SHOW, &CFeatBoard::ShowFeat>(),
                                             UiOn<UI_MSG_FEAT_DATA_READY, &CFeatBoard::Fill>()};
};

}  // namespace

u32 FeatBoardProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CFeatBoard>(hdr, msg, out);
}
