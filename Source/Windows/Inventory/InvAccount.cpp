#include <algorithm>
#include <bit>

#include "Game/Account/AcctCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/GmGold.h"

namespace {

constexpr u32 PANES = ITEM_BAG_SLOTS - BAG_SLOT_STORAGE, PAGE_MATERIALS = PANES;
constexpr Size2f TAB_SIZE{43, 32};

u32 GetUnlockedPanes(bool hasExtraPane) {
    constexpr u32 MAX_BY_CHAPTERS = 4, MAX_BOUGHT = 9;
    const u32 chapters = static_cast<u32>(std::popcount(MissionCliGetAccountChapterMask() & ~1u));
    return std::min(1 + chapters, MAX_BY_CHAPTERS) +
           std::min(AccountCliGetCount(ACCOUNT_COUNT_STORAGE_PANES), MAX_BOUGHT) + hasExtraPane;
}

struct TabLook {
    u32 icon;
    u32 name;
};
TabLook GetTabLook(u32 page, bool hasExtraPane) {
    constexpr TabLook LOOKS[] = {{0, 47760},  {1, 47761},  {2, 47762},   {3, 47763},   {8, 87534},
                                 {9, 87535},  {10, 87536}, {11, 87537},  {4, 87538},   {5, 100282},
                                 {6, 100283}, {7, 100284}, {12, 100285}, {16, 100279}, {17, 18435}};
    const u32 extra = GetUnlockedPanes(hasExtraPane) - 1;  // it follows those that the player has
    if (!hasExtraPane || page < extra || page == PAGE_MATERIALS) return LOOKS[page];
    return LOOKS[page == extra ? PANES - 1 : page - 1];
}

// ---- A tab, which takes items for its page. The user data of its parent says whether there is an extra pane ----

class CStorageTab : public CUiCtl {
public:
    static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out) {
        if (hdr->msgId == FRAME_MSG_DRAW_PART) return UiCtlTabProc(hdr, msg, out);
        return UiCtlProc<CStorageTab>(hdr, msg, out);
    }

private:
    static constexpr u32 TIMER_REST = 100;  // the button has timers, too

    void OnFrameCreate(FrameParam) override {
        const FrameId pagesId = FrameGetParent(m_frameId);
        m_page = static_cast<u32>(~FrameGetChildCode(m_frameId));
        m_look = GetTabLook(m_page, FrameGetUserData(pagesId).Value());
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        UiTipSetText(m_frameId, TextEncodeId(m_look.name));
        FrameSetTipPlacement(m_frameId, FRAME_TIP_LEFT | FRAME_TIP_TOP, FRAME_TIP_RIGHT | FRAME_TIP_BOTTOM, {});
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        const u32 itemId = GmItemDragGetItem(drag, GM_DRAG_ITEM);
        if (itemId && (m_page != PAGE_MATERIALS || ItemCliGetElement(itemId) != ITEM_ELEMENTS))
            GmItemDragAnswer(drag) = GM_ITEM_DROP_TAKE;
    }
    void OnFrameDragHover(bool isTarget) override {
        constexpr f32 REST_SECONDS = 0.5f;
        isTarget ? FrameRestartTimer(m_frameId, TIMER_REST, REST_SECONDS) : FrameKillTimer(m_frameId, TIMER_REST);
    }
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code == TIMER_REST) CtlBtnClick(m_frameId);
    }
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        const InvDrop drop{drag.data.Value(), GmItemDragIsSplit(drag)};
        if (drop.isSplit) CtlBtnClick(m_frameId);
        FrameSendMsg(CtlPageGetPageFrame(FrameGetParent(m_frameId), static_cast<i32>(m_page)), INV_BAG_MSG_TAKE, &drop);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = TAB_SIZE; }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GmItemSheet ICONS{277149, {256, 256}, {32, 32}};
        constexpr f32 LEFT = 10, TOP = 4;
        const f32 side = std::min(draw.size.width, draw.size.height), top = draw.size.height - TOP;
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER))
            GmItemAddCell(m_frameId, {LEFT, top - side, LEFT + side, top}, ICONS, m_look.icon, FRAME_IMAGE_LAYER,
                          FrameIsEnabled(m_frameId) ? 0xFFFFFFFF : 0x80FFFFFF);
    }

    u32 m_page = 0;
    TabLook m_look{};
};

u32 StoragePagesProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
        *create.baseProc = UiCtlPageProc;
        *create.styles |= CTL_PAGE_STYLE_FIT_HEIGHT;
        return 0;
    }
    const u32 result = FrameDefProc(hdr, msg, out);
    if (hdr->msgId == CTL_PAGE_MSG_GET_METRICS && !FrameParam(msg)) {
        auto& metrics = *static_cast<CtlPageMetrics*>(out);
        metrics.btnProc = CStorageTab::FrameProc;
        metrics.tabHeight = TAB_SIZE.height;
    }
    return result;
}

// ---- The window ----

class CInvAccount : public CUiCtl {
    enum EChild : i32 { CHILD_PAGES, CHILD_GOLD, CHILD_DEPOSIT, CHILD_WITHDRAW, CHILD_ASK_DEPOSIT, CHILD_ASK_WITHDRAW };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_DEPOSIT = 796, TEXT_WITHDRAW = 799, STYLES = UI_STYLE_IN_LAYOUT | CTL_BTN_STYLE_NO_BOX;
        CreatePages(createParam ? *createParam.As<const InvAccountCreate>() : InvAccountCreate{});
        FrameSubclass(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | GM_GOLD_STYLE_STORED, CHILD_GOLD, GmGoldProc),
                      UiCtlPanelProc, UI_PANEL_DARK);
        FrameCreate(m_frameId, STYLES, CHILD_DEPOSIT, UiCtlBtnProc, TextEncodeId(TEXT_DEPOSIT));
        FrameCreate(m_frameId, STYLES, CHILD_WITHDRAW, UiCtlBtnProc, TextEncodeId(TEXT_WITHDRAW));
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        RefreshButtons();
    }
    void CreatePages(const InvAccountCreate& create) const {
        constexpr u32 TEXT_ONLY_PANE = 18434;
        const FrameId pagesId =
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_PAGE_STYLE_WRAP_TABS, CHILD_PAGES, StoragePagesProc);
        FrameSetUserData(pagesId, create.hasExtraPane);
        const u32 styles = create.hasMaterials || ItemCliGetStoragePaneCount() > 1 ? INV_BAG_STYLE_NO_TITLE : 0;
        const u32 unlocked = GetUnlockedPanes(create.hasExtraPane),
                  lastPage = PrefGetValue(PREF_VALUE_STORAGE_BAG_PAGE);
        for (u32 page = 0; page < PANES + (create.hasMaterials != 0); ++page) {
            const i32 code = static_cast<i32>(page);
            const bool isMaterials = page == PAGE_MATERIALS;
            const u32 bagSlot = isMaterials ? BAG_SLOT_MATERIALS : BAG_SLOT_STORAGE + page;
            const FrameId id =
                CtlPageAddPage(pagesId, {nullptr, styles, code, isMaterials ? InvElementBagProc : InvBagProc, bagSlot});
            if (!styles) FrameSetTitle(id, TextEncodeId(TEXT_ONLY_PANE));
            if (!isMaterials && (page >= unlocked || !ItemCliGetBagSize(bagSlot)))
                CtlPageDisablePage(pagesId, code);
            else if (page == lastPage)
                CtlPageSelectPage(pagesId, code);
        }
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (drag.dragType == GM_DRAG_GOLD && GmGoldGetMaxDeposit()) GmItemDragAnswer(drag) = GM_ITEM_DROP_TAKE;
    }
    void OnFrameDrop(const FrameMsgDrag&) override { AskAmount(true); }
    void RefreshButtons() const {
        Enable(CHILD_DEPOSIT, GmGoldGetMaxDeposit());
        Enable(CHILD_WITHDRAW, GmGoldGetMaxWithdraw());
    }

    static void Transfer(bool isDeposit, u32 amount) {
        const u32 stored = isDeposit ? amount : -amount;
        ItemCliSetGold(ItemCliGetGold() - stored, ItemCliGetStorageGold() + stored);
    }
    void AskAmount(bool isDeposit) const {
        constexpr u32 TEXT_DEPOSIT = 797, TEXT_ASK_DEPOSIT = 798, TEXT_WITHDRAW = 800, TEXT_ASK_WITHDRAW = 801;
        const u32 max = isDeposit ? GmGoldGetMaxDeposit() : GmGoldGetMaxWithdraw();
        if (max == 1)
            Transfer(isDeposit, max);
        else if (max && isDeposit)
            GmGoldSplitOpen(m_frameId, CHILD_ASK_DEPOSIT, GM_GOLD_EDIT_STYLE_DEPOSIT, TEXT_ASK_DEPOSIT, TEXT_DEPOSIT);
        else if (max)
            GmGoldSplitOpen(m_frameId, CHILD_ASK_WITHDRAW, GM_GOLD_EDIT_STYLE_WITHDRAW, TEXT_ASK_WITHDRAW,
                            TEXT_WITHDRAW);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != FRAME_NOTIFY_EX) return;  // what each child has to tell first
        switch (notify.childCode) {
            case CHILD_PAGES:
                return PrefSetValue(PREF_VALUE_STORAGE_BAG_PAGE, notify.param.Value());
            case CHILD_GOLD:
                if (notify.param.As<const FrameMsgDrag>()->accept) AskAmount(false);
                return;
            case CHILD_DEPOSIT:
            case CHILD_WITHDRAW:
                return AskAmount(notify.childCode == CHILD_DEPOSIT);
            case CHILD_ASK_DEPOSIT:
            case CHILD_ASK_WITHDRAW:
                return Transfer(notify.childCode == CHILD_ASK_DEPOSIT, notify.param.Value());
        }
    }

    void Arrange(CUiRoom& room) override {
        constexpr UiSize BUTTON{120, 24};
        const f32 gap = FrameGetTextHeight(m_frameId) / 2, width = 2 * BUTTON.width + gap;
        room.FitWidth(width, width);  // the tabs go on in further rows
        room.BottomLeft(CHILD_DEPOSIT, BUTTON);
        room.BottomRight(CHILD_WITHDRAW, BUTTON);
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(gap, FRAME_MARGIN_BOTTOM);
        room.Bottom(CHILD_GOLD, {.height = BUTTON.height});
        room.Inset(gap, FRAME_MARGIN_BOTTOM);
        room.Rest(CHILD_PAGES);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CInvAccount::RefreshButtons>(),
                                             UiOn<UI_MSG_STORAGE_GOLD_CHANGED, &CInvAccount::RefreshButtons>()};
};

}  // namespace

u32 InvAccountProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvAccount>(hdr, msg, out);
}
