/*
 * Shows item texts in tooltips, as up to two blocks of a title above a body. On creation TItemTip
 * copies the record it is given and Start calls the Fill of the concrete tip, which looks up coded
 * texts and hands them to SetText. That creates the text children on demand. Measuring and
 * arranging both walk ForEachText, so the size reported and the places given follow the same order
 * and gaps. A change of an item runs Fill again.
 */
#include "Windows/Item/GmTipItem.h"

#include <algorithm>

#include "Frame/Controls/CtlTextMl.h"
#include "Game/Account/AcctCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlTip.h"

namespace {

constexpr u32 TEXT_LOTS = 1060, TEXT_NO_LOT = 1061, TEXT_COMMON_MATERIAL = 2457, TEXT_RARE_MATERIAL = 2458;

// Texts below each other. Fill says what they are.
class CItemTip : public CUiCtl {
protected:
    enum EChild : i32 { CHILD_BODY, CHILD_TITLE, CHILD_SECOND_BODY, CHILD_SECOND_TITLE };

    virtual void Fill() = 0;
    void Start(f32 linesBeforeSecond) {
        // The gap is given in lines and turned into a height here, where the frame exists: 0.5
        // with a text height of 16 gives 8.
        m_secondGap = linesBeforeSecond * FrameGetTextHeight(m_frameId);
        Fill();
    }
    void SetText(i32 child, const char16_t* codedText) {
        FrameId id = Child(child);
        // A text gets its frame when it is first set, so a tip with one block has no frames for
        // the second.
        if (!id) {
            id = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, child, CtlTextMlProc);
            FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
            if (child == CHILD_TITLE || child == CHILD_SECOND_TITLE) FrameSetTextStyle(id, TEXT_STYLE_HEADER_1);
        }
        // A null text hides its frame, and ForEachText then skips it together with its gap.
        FrameShow(id, codedText);
        CtlTextMlSetCodedText(id, codedText ? codedText : TextEncodeId(TEXT_EMPTY));
    }
    void SetBlock(const char16_t* name, const char16_t* description, bool isSecond = false) {
        SetText(isSecond ? CHILD_SECOND_TITLE : CHILD_TITLE, name);
        SetText(isSecond ? CHILD_SECOND_BODY : CHILD_BODY, description);
    }
    // An item that has gone keeps its last texts.
    void SetItem(u32 itemId, u32 infoFlags, u32 count, bool isSecond = false) {
        ASSERT(itemId);
        if (!ItemCliValidate(itemId)) return;
        const char16_t *name, *description;
        ItemCliGetInfoText(itemId, infoFlags, count, 0, &name, &description);
        SetBlock(name, description, isSecond);
    }

private:
    template <class F>
    void ForEachText(const F& place) const {  // place(child, gap above it)
        constexpr f32 BODY_GAP = 5;
        // A second body without a title, as in CStackTip, opens the block itself and takes the gap
        // that the title would have had.
        const bool hasSecondTitle = Child(CHILD_SECOND_TITLE);
        const std::pair<i32, f32> texts[] = {{CHILD_TITLE, 0.0f},
                                             {CHILD_BODY, BODY_GAP},
                                             {CHILD_SECOND_TITLE, m_secondGap},
                                             {CHILD_SECOND_BODY, hasSecondTitle ? BODY_GAP : m_secondGap}};
        for (const auto& [child, gap] : texts)
            if (IsShown(child)) place(child, gap);
    }
    void Arrange(CUiRoom& room) override {
        ForEachText([&](i32 child, f32 gap) {
            room.Gap(gap);
            room.TopNarrow(child);
        });
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 WIDEST = 400;
        Size2f size;
        ForEachText([&](i32 child, f32 gap) {
            const Size2f text =
                FrameMeasure(Child(child), {std::min(WIDEST, measure.maxSize.width), measure.maxSize.height});
            // The widest text sets the width and the heights add up: a title of 20 and a body of
            // 60 give 20 + 5 + 60 = 85. A text of no height adds no gap.
            if (text.height) size = {std::max(size.width, text.width), size.height + gap + text.height};
        });
        *measure.size = {size.width, std::min(size.height, measure.maxSize.height)};
    }

    f32 m_secondGap = 0;

public:
    // Fill is virtual, so the message reaches the version of the concrete tip. It takes no item
    // id, and a change of any item refills the texts.
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ITEM_CHANGED, &CItemTip::Fill>()};
};

template <class Record>
class TItemTip : public CItemTip {
protected:
    explicit TItemTip(f32 linesBeforeSecond = 0) : m_linesBeforeSecond(linesBeforeSecond) {}
    Record m_tip{};

private:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        // Copied because Fill reads the record again at later changes, when the creation parameter
        // is no longer at hand.
        m_tip = *createParam.As<const Record>();
        Start(m_linesBeforeSecond);
    }
    f32 m_linesBeforeSecond;
};

class CPlainTip : public TItemTip<GmTipItem> {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;
    static constexpr FrameParam BASE_PARAM{};

private:
    void Fill() override {
        // The quantity is read before SetItem makes its own check, so the item has to be tested
        // here first.
        if (ItemCliValidate(m_tip.id)) SetItem(m_tip.id, m_tip.infoFlags, ItemCliGetQuantity(m_tip.id));
    }
};

// The id is a row for GET_TEXTS rather than an item, so there is no check with ItemCliValidate. A
// text that stays null hides its child.
template <void (*GET_TEXTS)(u32, u32, const char16_t**, const char16_t**)>
class TTableTip : public TItemTip<GmTipItem> {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;
    static constexpr FrameParam BASE_PARAM{};

private:
    void Fill() override {
        const char16_t *name = nullptr, *description = nullptr;
        GET_TEXTS(m_tip.id, m_tip.infoFlags, &name, &description);
        SetBlock(name, description);
    }
};

class CCountTip : public TItemTip<GmTipItemCount> {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;
    static constexpr FrameParam BASE_PARAM{};

private:
    void Fill() override { SetItem(m_tip.itemId, m_tip.infoFlags, m_tip.count); }
};

class CStackTip : public TItemTip<GmTipItemCount> {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;
    static constexpr FrameParam BASE_PARAM{};

    CStackTip() : TItemTip(1) {}

private:
    void Fill() override {
        const u32 stackSize = m_tip.count;
        ASSERT(stackSize);
        if (!ItemCliValidate(m_tip.itemId)) return;
        const u32 quantity = ItemCliGetQuantity(m_tip.itemId);
        SetItem(m_tip.itemId, m_tip.infoFlags, quantity);
        const TextParam name{TEXT_CODED1, ItemCliGetName({m_tip.itemId, m_tip.infoFlags, 0})};
        // The division drops the rest: 25 items in lots of 10 make 2 lots, and 7 items get the
        // text for no lot.
        SetText(CHILD_SECOND_BODY,
                quantity < stackSize
                    ? TextEncodeIdArgs(TEXT_NO_LOT, {name, {TEXT_NUM1, stackSize}})
                    : TextEncodeIdArgs(TEXT_LOTS, {name, {TEXT_NUM1, quantity / stackSize}, {TEXT_NUM2, stackSize}}));
    }
};

class CPairTip : public TItemTip<GmTipItemPair> {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;
    static constexpr FrameParam BASE_PARAM{};

    CPairTip() : TItemTip(0.5f) {}

private:
    void Fill() override {
        // Each item is checked by itself, so when one has gone its block keeps the last text while
        // the other is refreshed.
        SetItem(m_tip.itemIdA, m_tip.infoFlags, 0);
        SetItem(m_tip.itemIdB, m_tip.infoFlags, 0, true);
    }
};

class CElementTip : public TItemTip<u32> {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;
    static constexpr FrameParam BASE_PARAM{};

private:
    void Fill() override {
        // The record is the element's number itself, so both texts come from the element and not
        // from an item.
        const bool isRare = ConstItemGetElement(m_tip).flags & ITEM_ELEMENT_RARE;
        SetBlock(ItemCliGetElementName(m_tip), TextEncodeId(isRare ? TEXT_RARE_MATERIAL : TEXT_COMMON_MATERIAL));
    }
};

}  // namespace

u32 GmTipItemProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPlainTip>(hdr, msg, out);
}
u32 GmTipItemPvpProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<TTableTip<ItemCliPvpItemText>>(hdr, msg, out);
}
u32 GmTipItemUnlockProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<TTableTip<AccountCliPvpUnlockText>>(hdr, msg, out);
}
u32 GmTipItemCountProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCountTip>(hdr, msg, out);
}
u32 GmTipItemStackProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStackTip>(hdr, msg, out);
}
u32 GmTipItemPairProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPairTip>(hdr, msg, out);
}
u32 GmTipItemElementProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CElementTip>(hdr, msg, out);
}

void GmTipItemSet(FrameId frameId, u32 itemId) {
    if (!itemId) return FrameClearTip(frameId);
    const GmTipItem tip{itemId};
    FrameSetTip(frameId, 0, GmTipItemProc, &tip, sizeof tip);
}
