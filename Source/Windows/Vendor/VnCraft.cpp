/*
 * Runs a crafter's page: entries show what an item costs in gold, skill points and elements, and
 * how many the player can afford. Totals of the elements held come from a cache that the page
 * creates before its entries and drops when it is destroyed. Item events go to the cache first,
 * and only if it reports a change are the entries told to count again. An order is built from the
 * same recipe and cache, which supplies the stacks to hand over.
 */
#include "Game/Char/CharCli.h"
#include "Text/ConstItem.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Vendor/VnElementCache.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnItemPage.h"

// A crafter makes things of materials, gold and now and then skill points.

namespace {

constexpr u32 FORMULA_PARTS_SHOWN = 4;

struct Recipe {
    explicit Recipe(u32 itemId) : scale(ItemCliGetFormulaScale(itemId)) {
        // The index is tested before the table is read; an item whose formula is out of range
        // keeps a null row and so a limit of 0.
        if (const u32 formula = ItemCliGetFormula(itemId); formula < ITEM_FORMULAS) row = &ConstItemGetFormula(formula);
    }
    u32 GetAmount(const ItemFormulaPart& part) const { return part.amount * scale; }
    u32 GetLimit() const {  // that the player can pay for
        if (!row) return 0;
        u32 limit = UINT32_MAX;
        // A cost of 0 sets no limit and is never divided by. With 500 gold at 100, 3 skill points
        // at 1 and 120 of an element at 50, the limit falls to 5, 3 and then 2. A recipe without
        // costs stays at UINT32_MAX, which UpdateLimit cuts down.
        const auto pay = [&](u32 held, u32 cost) { limit = cost ? std::min(limit, held / cost) : limit; };
        pay(ItemCliGetGold(), row->gold);
        pay(CharCliGetStat(CHAR_STAT_SKILL_POINTS), row->skillPoints);
        for (const ItemFormulaPart& part : row->parts)
            pay(ElementCacheTotal(part.element), GetAmount(part));
        return limit;
    }

    const ItemFormulaRow* row = nullptr;  // null: it can't be made
    u32 scale;
};

// ---- One of the costs: a number and a picture ----

struct Cost {
    // A needed of 0 stands for no cost: ShowCost then hides the frame and sends nothing, so the
    // null name of an empty Cost isn't used.
    u32 needed = 0, held = 0;
    const char16_t* codedName = nullptr;
    GmItemSheet sheet{};
    u32 picture = 0;
};
constexpr u32 COST_MSG_SET = FRAME_MSG_EX;  // Cost

Cost GetElementCost(u32 element, u32 needed) {
    constexpr GmItemSheet ELEMENTS{143027, {128, 128}, {16, 16}};
    constexpr u32 SWAPPED[] = {38, 40};
    // The pictures of these two are exchanged: 38 shows picture 40 and 40 shows 38, while other
    // elements show their own number.
    const u32 picture = element == SWAPPED[0] ? SWAPPED[1] : element == SWAPPED[1] ? SWAPPED[0] : element;
    const bool hasName = ConstItemGetElement(element).name != TEXT_NONE;
    return {needed, ElementCacheTotal(element), hasName ? ItemCliGetElementName(element) : TextEncodeId(TEXT_UNKNOWN),
            ELEMENTS, picture};
}

Cost GetSkillPointCost(u32 needed) {
    constexpr GmItemSheet SKILL_POINT{409301, {16, 16}, {16, 16}};
    constexpr u32 TEXT_SKILL_POINTS = 69952;
    return {needed, CharCliGetStat(CHAR_STAT_SKILL_POINTS), TextEncodeId(TEXT_SKILL_POINTS), SKILL_POINT, 0};
}

class CCost : public CUiCtl {
    static constexpr i32 CHILD_COUNT = 0;
    static constexpr f32 PICTURE = 16, GAP = 2;

    void OnFrameCreate(FrameParam) override {
        AddText(CHILD_COUNT, TEXT_EMPTY, {.styles = CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE});
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_HOVER, FRAME_ALL_FLAGS);
        FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP | FRAME_TIP_LEFT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {});
    }
    void Set(const Cost& cost) {
        constexpr u32 TEXT_AMOUNT_OF = 2506, TEXT_ENOUGH = 973, TEXT_MISSING = 974;
        m_sheet = cost.sheet;
        m_picture = cost.picture;
        const bool isEnough = cost.held >= cost.needed;
        CtlTextSetCodedText(Child(CHILD_COUNT), VnTextWithNumber(TEXT_NUMBER, cost.needed));
        CtlTextSetColor(Child(CHILD_COUNT), isEnough ? &UI_COLOR_SELECTED : &VN_COLOR_LACKING);
        const char16_t* const amount =
            TextEncodeIdArgs(TEXT_AMOUNT_OF, {{TEXT_NUM1, cost.needed}, {TEXT_CODED1, cost.codedName}});
        // Subtracted only when held is below needed, so it can't wrap: 50 needed and 30 held
        // reports 20 missing.
        UiTipSetText(m_frameId, isEnough ? VnTextWithText(TEXT_ENOUGH, amount)
                                         : TextEncodeIdArgs(TEXT_MISSING, {{TEXT_NUM1, cost.needed - cost.held},
                                                                           {TEXT_CODED1, amount}}));
        Redraw();
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_IMAGE_LAYER) || !m_sheet.fileId) return;
        const f32 bottom = std::floor((draw.size.height - PICTURE) / 2);
        GmItemAddCell(m_frameId, {draw.size.width - PICTURE, bottom, draw.size.width, bottom + PICTURE}, m_sheet,
                      m_picture, FRAME_IMAGE_LAYER);
    }
    void Arrange(CUiRoom& room) override { room.Rest(CHILD_COUNT); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // The number is laid out over the whole frame and the picture is drawn at the right edge,
        // so the width must hold both: a number 20 wide asks for 20 + 2 + 16 = 38.
        const Size2f count = FrameMeasure(Child(CHILD_COUNT), {});
        *measure.size = {count.width + GAP + PICTURE, std::max(count.height, PICTURE)};
    }

    GmItemSheet m_sheet{};
    u32 m_picture = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<COST_MSG_SET, &CCost::Set>()};
};

// ---- What can be made ----

constexpr u32 ENTRY_MSG_ELEMENT_CHANGED = VN_ITEM_MSG_GET_QUANTITY + 1;  // value; ITEM_ELEMENTS: any

class CCraftEntry : public CVnItem {
    // CHILD_ELEMENTS stays last, as the codes after it belong to the further parts.
    // CHILD_SKILL_POINTS stands right before it, so one loop covers all 1 + 4 cost frames.
    enum : i32 { CHILD_GOLD = CHILD_EX + 1, CHILD_QUANTITY, CHILD_SKILL_POINTS, CHILD_ELEMENTS };
    static constexpr f32 DETAIL_HEIGHT = 155, ROW_HEIGHT = 52, LINE = 22, INSET = 2;

    void OnCreateEntry() override {
        CreateGold(CHILD_GOLD, GM_GOLD_STYLE_PRICE);
        CreateQuantity(CHILD_QUANTITY);
        for (i32 code = CHILD_SKILL_POINTS; code < CHILD_ELEMENTS + i32{FORMULA_PARTS_SHOWN}; ++code)
            FrameCreate(m_frameId, FRAME_STYLE_HIDDEN | FRAME_STYLE_PARENT_LAYOUT, code, UiCtlProc<CCost>);
    }
    void OnGold() {
        if (HasItem()) UpdateLimit(false);
    }
    void OnStat(u32 stat) {
        if (HasItem() && stat == CHAR_STAT_SKILL_POINTS) UpdateLimit(false);
    }
    void OnElement(u32 element) {
        if (HasItem() && Needs(element)) UpdateLimit(false);
    }
    void Refresh(bool isNew) override {
        CVnItem::Refresh(isNew);
        UpdateLimit(isNew);
    }

    bool Needs(u32 element) const {
        const ItemFormulaRow* const row = Recipe(m_itemId).row;
        // ITEM_ELEMENTS means any element, so it counts as needed whatever the recipe.
        return element == ITEM_ELEMENTS || (row && std::ranges::count(row->parts, element, &ItemFormulaPart::element));
    }
    void UpdateLimit(bool isNew) {
        // Comes to 0 when something is lacking or there is no recipe. ITEM_FLAG_CRAFT_ONE holds
        // the limit to 1 even if the materials suffice for more.
        const u32 limit = std::min(Recipe(m_itemId).GetLimit(), HasFlag(ITEM_FLAG_CRAFT_ONE) ? 1 : GetMostAtOnce());
        LimitQuantity(limit, isNew);
        OnQuantity();
    }
    void OnQuantity() override {
        const Recipe recipe(m_itemId);
        // An empty row takes the place of a null recipe, so the costs come out as 0 and their
        // frames are hidden.
        const ItemFormulaRow row = recipe.row ? *recipe.row : ItemFormulaRow{};
        const u32 quantity = GetQuantity();
        ShowGold(quantity * row.gold);
        ShowCost(CHILD_SKILL_POINTS, GetSkillPointCost(quantity * row.skillPoints));
        for (u32 index = 0; index < FORMULA_PARTS_SHOWN; ++index) {
            const ItemFormulaPart* const part = index < row.parts.size() ? &row.parts[index] : nullptr;
            // With 2 to make, an amount of 10 and a scale of 5, the cost shown is 2 * 50 = 100.
            ShowCost(CHILD_ELEMENTS + static_cast<i32>(index),
                     part ? GetElementCost(part->element, quantity * recipe.GetAmount(*part)) : Cost{});
        }
        // Costs may have appeared, vanished or changed width, and their places in the line depend
        // on that.
        FrameInvalidateLayout(m_frameId);
        // Goes by the limit, not by the chosen quantity: 0 means that not even one can be made.
        TellPossible(recipe.GetLimit());
    }
    void ShowCost(i32 code, const Cost& cost) const {
        FrameShow(Child(code), cost.needed);
        if (cost.needed) Send(code, COST_MSG_SET, &cost);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, IsDetail() ? DETAIL_HEIGHT : ROW_HEIGHT};
    }
    void Arrange(CUiRoom& room) override {
        room.Gap(INSET);
        room.Inset(VN_GAP, UI_EDGES_H);
        room.TopLeft(CHILD_IMAGE, {GM_ITEM_SLOT_SIZE.width, GM_ITEM_SLOT_SIZE.height});
        room.Inset(VN_GAP, FRAME_MARGIN_LEFT);
        room.Gap(INSET);
        room.Inset(2 * INSET, FRAME_MARGIN_BOTTOM);
        room.Rest(CHILD_NAME);
        PlaceCosts(room);
        if (!IsDetail()) return;
        room.Inset(LINE, UI_EDGES_V);
        room.Place(CHILD_QUANTITY, FRAME_MARGIN_RIGHT | FRAME_MARGIN_BOTTOM | FRAME_MARGIN_STACK_V);
        room.Rest(CHILD_DESCRIPTION);
    }
    // Takes its own copy of the room, so the insets made here don't narrow what Arrange places
    // afterwards.
    void PlaceCosts(CUiRoom row) const {  // from the right
        constexpr f32 GOLD_WIDTH = 90;
        row.BottomRight(CHILD_GOLD, {GOLD_WIDTH, LINE});
        for (i32 code = CHILD_ELEMENTS + i32{FORMULA_PARTS_SHOWN} - 1; code >= CHILD_SKILL_POINTS; --code) {
            // Passed over before the inset, so a hidden cost leaves no gap.
            if (!IsShown(code)) continue;
            row.Inset(2 * VN_GAP, FRAME_MARGIN_RIGHT);
            row.BottomRight(code, {.height = LINE});
        }
    }

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CCraftEntry::OnGold>(), UiOn<UI_MSG_CHAR_STAT_CHANGED, &CCraftEntry::OnStat>(),
        UiOn<ENTRY_MSG_ELEMENT_CHANGED, &CCraftEntry::OnElement>(), UiOnAll(CVnItem::HANDLERS)};
};

class CCraftPage : public CVnStockPage {
public:
    CCraftPage() : CVnStockPage(CHAR_TRANSACTION_CRAFT, VN_SOUND_MADE) {}

private:
    void OnOpen(const CharTransactionService& offer) override {
        constexpr u32 TEXT_HELP = 975;
        // Has to precede Build, since entries read their totals from the cache as soon as they are
        // refreshed.
        ElementCacheCreate();
        Build({u"VnCraft", TEXT_HELP, VN_TEXT_CRAFT, u"BtnCraft", UiCtlProc<CCraftEntry>}, offer);
    }
    void OnFrameDestroy() override { ElementCacheDestroy(); }

    void OnChanged(const u32& itemId) {
        if (ElementCacheItemChanged(itemId)) TellEntries(itemId);
    }
    void OnAdded(const UiMsgItemPlace& place) {
        if (VnIsOwnBag(place.inventoryId, place.bagSlot) && ElementCacheItemAdded(place.itemId))
            TellEntries(place.itemId);
    }
    void OnRemoved(const UiMsgItemPlace& place) {
        if (VnIsOwnBag(place.inventoryId, place.bagSlot) && ElementCacheItemRemoved(place.itemId))
            TellEntries(place.itemId);
    }
    void TellEntries(u32 itemId) const {
        // A removed item may no longer be valid, and its element can't be looked up then, so all
        // entries are told to count again.
        const u32 element = ItemCliValidate(itemId) ? ItemCliGetElement(itemId) : ITEM_ELEMENTS;
        Send(CHILD_DETAIL, ENTRY_MSG_ELEMENT_CHANGED, element);
        for (const FrameId id : CtlFrameListGetItems(Child(CHILD_LIST)))
            FrameSendMsg(id, ENTRY_MSG_ELEMENT_CHANGED, element);
    }

    void OnOrder(u32 itemId, u32 quantity) override {
        const Recipe recipe(itemId);
        if (!recipe.row) return;
        std::vector<u32> stacks;
        for (const ItemFormulaPart& part : recipe.row->parts) {
            // Whole stacks are gathered until their sum covers the part. For 100 needed and stacks
            // of 60, 30 and 40, the sums are 60, 90 and 130, so all three go along. The cursor
            // starts over for each part, and a stack of 0 ends the search.
            for (u32 cursor = 0, sum = 0; sum < quantity * recipe.GetAmount(part);) {
                const u32 stack = ElementCacheNextStack(part.element, &cursor);
                if (!stack) break;
                stacks.push_back(stack);
                sum += ItemCliGetQuantity(stack);
            }
        }
        Transact({quantity * recipe.row->gold, stacks}, {0, {&itemId, 1}, {&quantity, 1}});
    }

public:
    // This table hides the one of the base class, so UiOnAll has to bring the base's handlers in.
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_ITEM_CHANGED, &CCraftPage::OnChanged>(), UiOn<UI_MSG_ITEM_ADDED, &CCraftPage::OnAdded>(),
        UiOn<UI_MSG_ITEM_REMOVED, &CCraftPage::OnRemoved>(), UiOnAll(CVnStockPage::HANDLERS)};
};

}  // namespace

u32 VnCraftProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCraftPage>(hdr, msg, out);
}
