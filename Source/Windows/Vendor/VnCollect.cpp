#include "Windows/Item/GmCtlItemImage.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnItem.h"
#include "Windows/Vendor/VnPage.h"

// A collector gives one of his rewards for a number of trophies, or for nothing if he names none.

namespace {

enum EChild : i32 {
    CHILD_NEEDED,
    CHILD_MISSING,
    CHILD_DESCRIPTION,
    CHILD_TROPHY,
    CHILD_LIST,
    CHILD_DETAIL,
    CHILD_EXCHANGE,
    CHILD_EXIT,
    CHILD_NOTICE,
};

struct Payment {
    std::vector<u32> stacks, quantities;
    u32 missing = 0;
};

class CCollectPage : public CVnPage {
public:
    CCollectPage() : CVnPage({CHAR_TRANSACTION_COLLECT, CHILD_EXCHANGE, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_MADE}) {}

private:
    static constexpr u32 TEXT_MISSING = 969, TEXT_EXCHANGE = 970, TEXT_TAKE = 971;

    void OnOpen(const CharTransactionService& offer) override {
        if (ItemCliValidate(offer.collector.trophy)) CreateTrophy(offer.collector.trophy);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_DESCRIPTION, CtlTextMlProc, offer.collector.text);
        CreateButtons(m_trophyItem ? TEXT_EXCHANGE : TEXT_TAKE);
        FrameCreate(m_frameId, VN_ITEM_STYLE_DETAIL | VN_ITEM_STYLE_OWN_FORM, CHILD_DETAIL, VnItemProc);
        VnListAddItems(CreateList(CHILD_LIST), {offer.collector.items, offer.collector.count}, VnItemProc,
                       VN_ITEM_STYLE_OWN_FORM);
        Update();
    }
    void CreateTrophy(u32 itemId) {
        m_trophyItem = itemId;
        m_needed = ItemCliGetQuantity(itemId);
        m_getDefinition =
            ItemCliGetData(itemId)->flags & ITEM_FLAG_LOOT_DEFINITION ? ItemCliGetTrophyLootDef : ItemCliGetItemKey;
        if (!m_getDefinition(itemId, &m_trophyDef)) m_getDefinition = nullptr;

        const GmCtlItemImageCreate image{.flags = GM_CTL_ITEM_NO_BACKGROUND_2, .id = itemId};
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_TROPHY, GmCtlItemImageProc, &image);
        constexpr u32 STYLES = CTLTEXT_STYLE_RIGHT | CTLTEXT_STYLE_VCENTER | FRAME_STYLE_PARENT_LAYOUT;
        const FrameId neededId = CreateText(CHILD_NEEDED, TEXT_EMPTY, STYLES);
        CtlTextSetCodedText(neededId, VnTextWithNumber(TEXT_NUMBER, m_needed));
        FrameSetTextStyle(neededId, TEXT_STYLE_BANNER_SUB);
        FrameSetTextStyle(FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_MISSING, CtlTextMlProc),
                          TEXT_STYLE_BODY_DEEMPHASIS);
        Subscribe({UI_MSG_ITEM_ADDED, UI_MSG_ITEM_REMOVED, UI_MSG_ITEM_CHANGED});
    }

    Payment GetPayment() const {  // the smallest stacks go first
        std::vector<u32> trophies = VnGetOwnItems();
        std::erase_if(trophies, [this](u32 itemId) {
            u32 definition = 0;
            return !m_getDefinition || !m_getDefinition(itemId, &definition) || definition != m_trophyDef;
        });
        std::ranges::sort(trophies, {}, [](u32 itemId) { return std::pair(ItemCliGetQuantity(itemId), itemId); });
        Payment payment;
        payment.missing = m_needed;
        for (const u32 itemId : trophies) {
            if (!payment.missing) break;
            payment.stacks.push_back(itemId);
            payment.quantities.push_back(std::min({ItemCliGetQuantity(itemId), payment.missing, ITEM_STACK_SIZE_MAX}));
            payment.missing -= payment.quantities.back();
        }
        return payment;
    }
    u32 GetReward() const { return VnAsk(Child(CHILD_DETAIL), VN_ITEM_MSG_GET_ITEM); }

    void Update() const {
        const u32 missing = GetPayment().missing;
        EnableAccept(GetReward() && !missing);
        if (!ItemCliValidate(m_trophyItem)) return;
        CtlTextMlSetCodedText(Child(CHILD_MISSING),
                              TextEncodeIdArgs(TEXT_MISSING, {{TEXT_NUM1, missing},
                                                              {TEXT_CODED1, ItemCliGetName({m_trophyItem, 0, 1})}}));
        FrameShow(Child(CHILD_MISSING), missing);
        FrameInvalidateLayout(m_frameId);
    }

    void OnPageMsg(u32, FrameParam) override { Update(); }
    void OnPageChild(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return;
        if (VnListIsDoubleClick(notify)) return PressAccept();
        if (notify.notifyId != CTL_FRAME_LIST_NOTIFY_SELECT && notify.notifyId != CTL_FRAME_LIST_NOTIFY_DESELECT)
            return;
        VnShowDetail(Child(CHILD_DETAIL), VnListGetSelection(notify.frameId));
        Update();
    }
    void OnAccept() override {
        const Payment payment = GetPayment();
        const u32 reward = GetReward();
        if (reward && !payment.missing) Transact({0, payment.stacks, payment.quantities}, {0, {&reward, 1}});
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 BUTTON_WIDTH = 100, DETAIL_HEIGHT = 104, MIN_LIST_HEIGHT = 90;
        Rect4f margins{0, 0, layout.size.width, layout.size.height};
        PlaceHead(&margins);
        PlaceButtons(BUTTON_WIDTH, &margins);
        if (m_trophyItem && FrameIsShown(Child(CHILD_MISSING)))
            FrameMarginsLayout(Child(CHILD_MISSING), VN_PLACE_BOTTOM, &margins);
        const bool hasRoom = margins.top - margins.bottom - DETAIL_HEIGHT >= MIN_LIST_HEIGHT;
        FrameShow(Child(CHILD_DETAIL), hasRoom && GetReward());
        if (hasRoom) {
            FrameSetRect(Child(CHILD_DETAIL), {0, margins.bottom}, {layout.size.width, DETAIL_HEIGHT});
            FrameMarginsInset(DETAIL_HEIGHT + VN_GAP, FRAME_MARGIN_BOTTOM, &margins);
        }
        FrameMarginsLayout(Child(CHILD_LIST), VN_PLACE_REST, &margins);
    }
    void PlaceHead(Rect4f* margins) const {
        Rect4f beside = *margins;
        if (m_trophyItem) {
            const Size2f count{FrameMeasure(Child(CHILD_NEEDED), {}).width + VN_GAP, GM_ITEM_SLOT_SIZE.height};
            FrameMarginsInset(count.height, FRAME_MARGIN_TOP, margins);
            FrameSetRect(Child(CHILD_NEEDED), {0, margins->top}, count);
            FrameSetRect(Child(CHILD_TROPHY), {count.width, margins->top}, GM_ITEM_SLOT_SIZE);
            FrameMarginsInset(count.width + GM_ITEM_SLOT_SIZE.width + VN_GAP, FRAME_MARGIN_LEFT, &beside);
        }
        FrameMarginsLayout(Child(CHILD_DESCRIPTION), VN_PLACE_TOP, &beside);
        margins->top = std::min(margins->top, beside.top);
        FrameMarginsInset(VN_GAP, FRAME_MARGIN_TOP, margins);
    }

    u32 m_trophyItem = 0;  // a sample; its quantity is what he wants
    u32 m_needed = 0;
    u32 m_trophyDef = 0;
    bool (*m_getDefinition)(u32 itemId, u32* definition) = nullptr;  // null: nothing counts
};

}  // namespace

u32 VnCollectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCollectPage>(hdr, msg, out);
}
