/*
 * Lets the player hand over trophies for one reward chosen from a list. Opening takes the wanted
 * number and kind from a sample item; later changes of items or selection run the payment search
 * again, which decides the accept button and the count still missing. The chosen reward is asked
 * from the detail frame, so that frame has to be set before the state is updated. Accepting
 * repeats the search and sends the stacks it found.
 */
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

// The two vectors run in parallel: quantities[i] is taken from stacks[i]. What no stack covers is
// left in missing, so 0 means the payment is complete.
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
        // Comes first, because the button's text depends on m_trophyItem. Without a valid trophy
        // m_needed stays 0, and the payment is then complete with no stacks at all.
        if (ItemCliValidate(offer.collector.trophy)) CreateTrophy(offer.collector.trophy);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_DESCRIPTION, CtlTextMlProc, offer.collector.text);
        CreateButtons(m_trophyItem ? TEXT_EXCHANGE : TEXT_TAKE);
        FrameCreate(m_frameId, VN_ITEM_STYLE_DETAIL | VN_ITEM_STYLE_OWN_FORM, CHILD_DETAIL, VnItemProc);
        VnListAddItems(AddList(CHILD_LIST), {offer.collector.items, offer.collector.count}, VnItemProc,
                       VN_ITEM_STYLE_OWN_FORM);
        Update();
    }
    void CreateTrophy(u32 itemId) {
        m_trophyItem = itemId;
        m_needed = ItemCliGetQuantity(itemId);
        m_getDefinition =
            ItemCliGetData(itemId)->flags & ITEM_FLAG_LOOT_DEFINITION ? ItemCliGetTrophyLootDef : ItemCliGetItemKey;
        // If the sample itself yields no definition there is nothing to compare with; GetPayment
        // then drops all items, and a nonzero m_needed stays missing.
        if (!m_getDefinition(itemId, &m_trophyDef)) m_getDefinition = nullptr;

        const GmCtlItemImageCreate image{.flags = GM_CTL_ITEM_NO_BACKGROUND_2, .id = itemId};
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_TROPHY, GmCtlItemImageProc, &image);
        const FrameId neededId =
            AddText(CHILD_NEEDED, TEXT_EMPTY,
                    {.textStyle = TEXT_STYLE_BANNER_SUB, .styles = CTLTEXT_STYLE_RIGHT | CTLTEXT_STYLE_VCENTER});
        CtlTextSetCodedText(neededId, VnTextWithNumber(TEXT_NUMBER, m_needed));
        FrameSetTextStyle(FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_MISSING, CtlTextMlProc),
                          TEXT_STYLE_BODY_DEEMPHASIS);
    }

    Payment GetPayment() const {  // the smallest stacks go first
        std::vector<u32> trophies = VnGetOwnItems();
        std::erase_if(trophies, [this](u32 itemId) {
            u32 definition = 0;
            return !m_getDefinition || !m_getDefinition(itemId, &definition) || definition != m_trophyDef;
        });
        // The id breaks ties, so equal stacks come in the same order each time.
        std::ranges::sort(trophies, {}, [](u32 itemId) { return std::pair(ItemCliGetQuantity(itemId), itemId); });
        Payment payment;
        payment.missing = m_needed;
        // With 10 needed and stacks of 20, 3 and 5, the order is 3, 5, 20; they give 3, 5 and 2,
        // and missing falls from 10 to 7, 2 and 0.
        for (const u32 itemId : trophies) {
            if (!payment.missing) break;
            payment.stacks.push_back(itemId);
            // Never more than missing, so the subtraction below can't wrap.
            payment.quantities.push_back(std::min({ItemCliGetQuantity(itemId), payment.missing, ITEM_STACK_SIZE_MAX}));
            payment.missing -= payment.quantities.back();
        }
        return payment;
    }
    u32 GetReward() const { return UiGet(Child(CHILD_DETAIL), VN_ITEM_MSG_GET_ITEM); }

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

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return CVnPage::OnFrameNotify(notify);
        if (UiRowIsActivated(notify)) return PressAccept();
        if (notify.notifyId != CTL_FRAME_LIST_NOTIFY_SELECT && notify.notifyId != CTL_FRAME_LIST_NOTIFY_DESELECT)
            return;
        // The detail must change first, since Update gets the reward from it. With nothing
        // selected the code passed on is 0.
        VnShowDetail(Child(CHILD_DETAIL), VnListGetSelection(notify.frameId));
        Update();
    }
    void OnAccept() override {
        // Searched anew, so that the order names the stacks as they are now.
        const Payment payment = GetPayment();
        const u32 reward = GetReward();
        if (reward && !payment.missing) Transact({0, payment.stacks, payment.quantities}, {0, {&reward, 1}});
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 DETAIL_HEIGHT = 104, MIN_LIST_HEIGHT = 90;
        const auto [slotWidth, slotHeight] = GM_ITEM_SLOT_SIZE;
        if (m_trophyItem) {
            const f32 width = FrameMeasure(Child(CHILD_NEEDED), {}).width + VN_GAP;
            room.TopLeft(CHILD_NEEDED, {width, slotHeight});
            room.TopLeft(CHILD_TROPHY, {slotWidth, slotHeight});
            room.Inset(VN_GAP, FRAME_MARGIN_LEFT);
        }
        room.Place(CHILD_DESCRIPTION, FRAME_MARGIN_TOP | FRAME_MARGIN_FILL_H);
        room.EndRow(FRAME_MARGIN_TOP);
        room.Gap(VN_GAP);
        PlaceButtons(room);
        room.Bottom(CHILD_MISSING);
        // Needs a height of 104 + 90 = 194; below that the detail is hidden and the list gets all
        // that is left. With enough room its place is kept even while no reward is chosen, so
        // choosing one doesn't resize the list.
        const bool hasRoom = room.GetRect().Height() >= DETAIL_HEIGHT + MIN_LIST_HEIGHT;
        FrameShow(Child(CHILD_DETAIL), hasRoom && GetReward());
        if (hasRoom) {
            room.Bottom(CHILD_DETAIL, {.height = DETAIL_HEIGHT});
            room.Inset(VN_GAP, FRAME_MARGIN_BOTTOM);
        }
        room.Rest(CHILD_LIST);
    }

    u32 m_trophyItem = 0;  // a sample; its quantity is what he wants
    u32 m_needed = 0;
    u32 m_trophyDef = 0;
    bool (*m_getDefinition)(u32 itemId, u32* definition) = nullptr;  // null: nothing counts

public:
    // An item that comes, goes or changes can alter the payment, so all three events lead to
    // Update.
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_ITEM_ADDED, &CCollectPage::Update>(), UiOn<UI_MSG_ITEM_REMOVED, &CCollectPage::Update>(),
        UiOn<UI_MSG_ITEM_CHANGED, &CCollectPage::Update>(), UiOnAll(CVnPage::HANDLERS)};
};

}  // namespace

u32 VnCollectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCollectPage>(hdr, msg, out);
}
