/*
 * Shows, edits and asks for sums of money, each kept as one number of gold and divided by PLATINUM
 * for its two fields. CGold draws a sum and CGoldEdit lets the player type or spin one; both put
 * CCoin icons beside the numbers. CGoldSplit is a dialog around a CGoldEdit. The messages about
 * changed gold make CGold redraw its sum and CGoldEdit work out its maximum anew. CGoldEdit
 * reports changes by the player or by the limit upwards as notifications, which CGoldSplit turns
 * into the state of its buttons, and it reports the final amount to its own parent.
 */
#include "Windows/Item/GmGold.h"

#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlDragModel.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Item/ItemCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Item/GmItemSplit.h"

namespace {

// One platinum in gold. Quotient and remainder give the two fields: 12345 is 12 platinum and 345
// gold.
constexpr u32 PLATINUM = 1000;

// ---- A coin; the create parameter says which ----

class CCoin : public CUiCtl {
public:
    // The value is also the column of the coin in the picture, so the order has to match the
    // picture.
    enum EKind : u32 { KIND_PLATINUM, KIND_GOLD };
    // Which sum of the player a drag of the coin takes from. With neither style the coin is a mere
    // icon: no hand cursor, no drag.
    static constexpr u32 STYLE_CARRIED = 0x1000, STYLE_STORED = 0x2000;
    static constexpr u32 SIZE = 32;

    static FrameId Create(FrameId parentId, u32 styles, i32 child, EKind kind, const char16_t* name = nullptr) {
        constexpr u32 TEXT_GOLD_TIP = 765, TEXT_PLATINUM_TIP = 766;
        const FrameId id = FrameCreate(parentId, styles, child, UiCtlProc<CCoin>, kind, name);
        UiTipSetText(id, TextEncodeId(kind == KIND_GOLD ? TEXT_GOLD_TIP : TEXT_PLATINUM_TIP));
        return id;
    }

private:
    static constexpr u32 FILE_COINS = 122674;
    static constexpr Coord2u DIMS{2 * SIZE, SIZE};

    // Carried gold comes first if both styles are set. 0 stands both for an empty sum and for a
    // coin that isn't tied to one, and the callers treat them alike.
    u32 GetAmount() const {  // that can be dragged
        if (FrameTestStyles(m_frameId, STYLE_CARRIED)) return ItemCliGetGold();
        return FrameTestStyles(m_frameId, STYLE_STORED) ? ItemCliGetStorageGold() : 0;
    }
    void OnFrameCreate(FrameParam kind) override {
        // Where the coin is cut from the picture: {0, 0} for platinum, {32, 0} for gold. The
        // dragged model uses the same place, so it looks like the icon.
        m_position = {kind.Value() * SIZE, 0};
        ShowCursor();
    }
    // Runs at creation, at the end of a drag and whenever the gold changes, so that the hand goes
    // away when the sum drops to 0 and comes back with the first gold.
    void ShowCursor() const { GmItemSetHandCursor(m_frameId, GetAmount()); }
    void OnFrameDragMove(const FrameMsgDrag& drag) override { GmItemSetDropCursor(m_frameId, drag.accept.Value()); }
    void OnFrameDragEnd(const FrameMsgDrag& drag) override {
        // OnFrameDragMove has replaced the cursor with one for the drop, so the hand has to be put
        // back.
        ShowCursor();
        FrameNotify(m_frameId, GM_GOLD_NOTIFY_DRAG_END, &drag);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER))
            FrameAddArt(m_frameId, draw.clientRect, ConstFileName(FILE_COINS), DIMS, m_position, {SIZE, SIZE},
                        GR_TEXOP_BLEND, 0, FRAME_IMAGE_LAYER);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (FrameDragDropIsActive() || !GetAmount()) return;  // another button may have taken some
        const HGrModel model = FrameModelArtQuad({0, 0, SIZE, SIZE}, ConstFileName(FILE_COINS), DIMS, m_position,
                                                 {SIZE, SIZE}, GR_TEXOP_BLEND, 0);
        FrameCreateDragFrame(0, CtlDragModelProc, &model, {SIZE, SIZE}, {mouse.point.x, mouse.point.y});
        // Closed only now, because the drag frame is created from a pointer to this handle.
        HandleClose(model);
        // The type tells the target where the gold comes from. The call passes no amount.
        FrameDragDropBegin(m_frameId, mouse.button, FRAME_DROP_ON_RELEASE,
                           FrameTestStyles(m_frameId, STYLE_CARRIED) ? GM_DRAG_GOLD : GM_DRAG_STORAGE_GOLD);
    }

    Coord2u m_position;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CCoin::ShowCursor>(),
                                             UiOn<UI_MSG_STORAGE_GOLD_CHANGED, &CCoin::ShowCursor>()};
};

// ---- Shown ----

class CGold : public CUiCtl {
    enum EChild : i32 { CHILD_GOLD_ICON, CHILD_PLATINUM_ICON, CHILD_GOLD, CHILD_PLATINUM, CHILD_LABEL };
    static constexpr i32 TEXTS[] = {CHILD_PLATINUM, CHILD_GOLD, CHILD_LABEL};

    bool Has(u32 styles) const { return FrameTestStyles(m_frameId, styles); }

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_LABEL = 31685;
        constexpr u32 STYLES =
            UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_RIGHT;
        // CanAfford looks at the first of the two styles and would ignore the storage if both were
        // set.
        ASSERT(!(Has(GM_GOLD_STYLE_PRICE) && Has(GM_GOLD_STYLE_PRICE_WITH_STORAGE)));
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        for (const i32 child : TEXTS)
            CtlTextSetFlags(FrameCreate(m_frameId, STYLES, child, CtlTextProc), GR_TEXT_SHADOW_DOWN_RIGHT);
        FrameShow(Child(CHILD_LABEL), Has(GM_GOLD_STYLE_GOLD_ONLY));
        CtlTextSetCodedText(Child(CHILD_LABEL), TextEncodeId(TEXT_LABEL));
        // NO_DRAG goes before the others: the sum still follows the player's gold, but its coins
        // get no style and stay mere icons.
        const u32 coinStyles = Has(GM_GOLD_STYLE_NO_DRAG)   ? 0
                               : Has(GM_GOLD_STYLE_CARRIED) ? CCoin::STYLE_CARRIED
                               : Has(GM_GOLD_STYLE_STORED)  ? CCoin::STYLE_STORED
                                                            : 0;
        CCoin::Create(m_frameId, coinStyles, CHILD_PLATINUM_ICON, CCoin::KIND_PLATINUM);
        CCoin::Create(m_frameId, coinStyles, CHILD_GOLD_ICON, CCoin::KIND_GOLD);
        // Has to come last, since it sets texts and colours of the children and shows or hides
        // them.
        Refresh();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The child is tested as well as the id, because GM_GOLD_NOTIFY_DRAG_END is
        // FRAME_NOTIFY_EX, a value that other controls use for notifications of their own.
        if (notify.childCode <= CHILD_PLATINUM_ICON && notify.notifyId == GM_GOLD_NOTIFY_DRAG_END)
            FrameNotify(m_frameId, GM_GOLD_NOTIFY_DRAG_END, notify.param);
    }

    // A carried or stored sum is read anew, so an amount set by message lasts there only until the
    // next change of gold. For other sums the amount stays, but going through GmGoldSetAmount
    // again renews the colour of a price.
    void Refresh() {
        GmGoldSetAmount(Has(GM_GOLD_STYLE_CARRIED)  ? ItemCliGetGold()
                        : Has(GM_GOLD_STYLE_STORED) ? ItemCliGetStorageGold()
                                                    : m_amount);
    }
    void GmGoldSetAmount(u32 amount) {
        m_amount = amount;
        // With GOLD_ONLY, 12345 is shown as 12345 gold and the platinum pair is hidden. Otherwise
        // it is 12 and 345, while 345 alone hides the pair unless ALWAYS_PLATINUM is set.
        const bool isSplit = !Has(GM_GOLD_STYLE_GOLD_ONLY);
        for (const i32 child : {CHILD_PLATINUM, CHILD_PLATINUM_ICON})
            FrameShow(Child(child), isSplit && (amount >= PLATINUM || Has(GM_GOLD_STYLE_ALWAYS_PLATINUM)));
        CtlTextSetCodedText(Child(CHILD_PLATINUM), TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, amount / PLATINUM}}));
        CtlTextSetCodedText(Child(CHILD_GOLD),
                            TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, isSplit ? amount % PLATINUM : amount}}));
        constexpr GrColor TOO_DEAR = 0xFFFC423B;
        // CanAfford reads m_amount, which is why that is stored at the top.
        for (const i32 child : TEXTS)
            CtlTextSetColor(Child(child), CanAfford() ? &UI_COLOR_SELECTED : &TOO_DEAR);
        // The new digits and the shown or hidden pair alter the widths, on which the position of
        // each piece depends.
        Rearrange();
    }
    // True without a price style, so plain sums never turn red. For a price of 1500 with 1000
    // carried and 600 stored, PRICE answers false and PRICE_WITH_STORAGE true, as 1600 is enough.
    bool CanAfford() const {
        if (Has(GM_GOLD_STYLE_PRICE)) return ItemCliGetGold() >= m_amount;
        // Added in 64 bits, because two u32 sums could wrap around and make a rich player look
        // poor.
        return !Has(GM_GOLD_STYLE_PRICE_WITH_STORAGE) || u64{ItemCliGetGold()} + ItemCliGetStorageGold() >= m_amount;
    }

    // Goes through what is shown from the left, and answers the size of it all.
    template <class F>
    Size2f Arrange(f32 height, const F& place) const {
        constexpr f32 GAP = 4;
        // Icons are squares as high as the frame, but at most 32, the size of the coin in the
        // picture.
        const f32 side = std::min(f32{CCoin::SIZE}, height);
        Size2f size{0, side};
        for (const i32 child : {CHILD_PLATINUM, CHILD_PLATINUM_ICON, CHILD_GOLD, CHILD_GOLD_ICON, CHILD_LABEL}) {
            if (!FrameIsShown(Child(child))) continue;
            // Relies on EChild, where the two icons come before the texts.
            const bool isIcon = child <= CHILD_PLATINUM_ICON;
            const Size2f piece = isIcon ? Size2f{side, side} : FrameMeasure(Child(child), {});
            place(Child(child), Coord2f{size.width, isIcon ? 0.0f : -1.0f}, Size2f{piece.width, side});
            // The gap parts platinum from gold, so it is added only when the platinum icon is
            // shown. With a side of 20 and numbers 30 wide, the pieces start at 0, 30, 54 and 84,
            // and the width is 104.
            size = {size.width + piece.width + (child == CHILD_PLATINUM_ICON ? GAP : 0),
                    std::max(size.height, piece.height)};
        }
        return size;
    }
    // The same walk with a callback that places nothing, so that measuring and layout can't
    // disagree.
    Size2f Measure(f32 height) const {
        return Arrange(height, [](FrameId, Coord2f, Size2f) {});
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        // Aligned to the right unless LEFT is set: content 104 wide in a frame of 200 starts at
        // 96. Content wider than the frame gives a negative start and sticks out on the left.
        const f32 left = Has(GM_GOLD_STYLE_LEFT) ? 0 : layout.size.width - Measure(layout.size.height).width;
        Arrange(layout.size.height, [left](FrameId id, Coord2f position, Size2f size) {
            FrameSetRect(id, {left + position.x, position.y}, size);
        });
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = Measure(measure.maxSize.height); }

    u32 m_amount = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_GOLD_MSG_SET_AMOUNT, &CGold::GmGoldSetAmount>(),
                                             UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CGold::Refresh>(),
                                             UiOn<UI_MSG_STORAGE_GOLD_CHANGED, &CGold::Refresh>()};
};

// ---- Edited ----

constexpr u32 EDIT_LIMITS = GM_GOLD_EDIT_STYLE_DEPOSIT | GM_GOLD_EDIT_STYLE_WITHDRAW | GM_GOLD_EDIT_STYLE_CARRIED;

class CGoldEdit : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlDefProc;
    static constexpr FrameParam BASE_PARAM{};

private:
    enum EChild : i32 { CHILD_GOLD, CHILD_PLAT, CHILD_ICON_GOLD, CHILD_ICON_PLAT, CHILD_SPIN_GOLD, CHILD_SPIN_PLAT };
    static constexpr u32 GOLD_CHARS = 4, PLATINUM_CHARS = 5;

    void OnFrameCreate(FrameParam) override {
        const auto addEdit = [this](i32 child, const char16_t* name, u32 chars) {
            CtlEditSetMaxChars(FrameCreate(m_frameId, CTL_EDIT_STYLE_NUMERIC, child, UiCtlEditProc, {}, name), chars);
        };
        addEdit(CHILD_GOLD, u"EditGold", GOLD_CHARS);
        addEdit(CHILD_PLAT, u"EditPlat", PLATINUM_CHARS);
        GmItemSpinnerCreate(m_frameId, CHILD_SPIN_GOLD, u"SpinGold");
        GmItemSpinnerCreate(m_frameId, CHILD_SPIN_PLAT, u"SpinPlat");
        CCoin::Create(m_frameId, 0, CHILD_ICON_GOLD, CCoin::KIND_GOLD, u"IconGold");
        CCoin::Create(m_frameId, 0, CHILD_ICON_PLAT, CCoin::KIND_PLATINUM, u"IconPlat");
        FrameSetForm(m_frameId, u"GmGoldEdit");
        // Forced, because an empty field that reads as 0 would count as showing the value 0
        // already and stay blank.
        GmGoldEditUpdateTexts(true);
        // Can notify the parent while this frame is still being created, so the parent must be
        // ready for that before it creates the editor.
        GmGoldEditUpdateLimit();
    }
    void OnFrameEnable(bool isEnabled) override {
        // Otherwise a field inside the disabled editor would keep the keyboard.
        if (!isEnabled && FrameGetFocus() && FrameIsDescendant(m_frameId, FrameGetFocus())) FrameSetFocus(0);
    }

    u32 GetValue() const { return m_value; }
    u32 GetMax() const { return m_max; }
    void SetValue(u32 value) { Set(value); }
    void SetToMax() { Set(m_max); }
    // Fits the value to the new limit without a notification. A value of 800 becomes 500 under a
    // maximum of 500, and raising the maximum later doesn't bring the 800 back.
    void SetMax(u32 max) {
        m_max = max;
        Set(m_value);
    }
    void SetMin(u32 min) {
        m_min = min;
        Set(m_value);
    }
    // Turning it on doesn't work out the maximum at once; that waits for the next change of gold.
    // While it is off, a maximum set by message stays.
    void Follow(bool follows) { m_follows = follows; }
    void OnGold() {
        if (m_follows) GmGoldEditUpdateLimit();
    }

    // The minimum is applied last and wins if the limits cross: with a maximum of 50 and a minimum
    // of 100 the result is 100. The i64 lets callers pass sums that are negative or too big for a
    // u32.
    u32 Clamp(i64 value) const { return static_cast<u32>(std::max(std::min(value, i64{m_max}), i64{m_min})); }
    // The silent way to change the value, for messages from the owner. Change is the one that also
    // notifies.
    bool Set(i64 value) {  // true: it has changed
        const u32 old = std::exchange(m_value, Clamp(value));
        GmGoldEditUpdateTexts(false);
        return m_value != old;
    }
    void Change(i64 value) {
        if (Set(value)) FrameNotify(m_frameId, GM_GOLD_EDIT_NOTIFY_VALUE, m_value);
    }
    // A field that shows its number already stays as the player has typed it.
    void GmGoldEditUpdateTexts(bool force) const {
        for (const i32 child : {CHILD_GOLD, CHILD_PLAT}) {
            const FrameId id = Child(child);
            const u32 number = child == CHILD_GOLD ? m_value % PLATINUM : m_value / PLATINUM;
            // Rewriting a field with an equal number would turn a typed 007 into 7 under the
            // player's hands.
            if (!force && ReadNumber(id) == number) continue;
            char16_t text[PLATINUM_CHARS];
            StrPrintf(text, u"%u", number);
            CtlEditSetText(id, text);
        }
    }
    static u32 ReadNumber(FrameId editId) {
        char16_t text[PLATINUM_CHARS];
        CtlEditGetText(editId, PLATINUM_CHARS, text);
        return StrToUnsigned(text, nullptr, 10);
    }

    // Takes the maximum from the style: deposit before withdrawal before carried gold. Without any
    // of them the maximum is whatever SET_MAX has given.
    void GmGoldEditUpdateLimit() {
        const u32 styles = FrameTestStyles(m_frameId, EDIT_LIMITS);
        if (!styles) return;
        const u32 max = styles & GM_GOLD_EDIT_STYLE_DEPOSIT    ? GmGoldGetMaxDeposit()
                        : styles & GM_GOLD_EDIT_STYLE_WITHDRAW ? GmGoldGetMaxWithdraw()
                                                               : ItemCliGetGold();
        // An equal maximum ends it here, without notifications. That includes a first maximum of
        // 0, since m_max starts at 0.
        if (std::exchange(m_max, max) == max) return;
        // A parent may destroy this frame in answer to a notification, as CGoldSplit does for
        // MAX_BELOW_MIN. What is needed afterwards is therefore copied to locals, and the id is
        // checked before each further notification.
        const FrameId frameId = m_frameId;
        const bool isBelowMin = max < m_min;
        // Clamps the old value to the maximum just stored, and notifies only if that has changed
        // it.
        Change(m_value);
        if (FrameIsValid(frameId)) FrameNotify(frameId, GM_GOLD_EDIT_NOTIFY_MAX, max);
        if (FrameIsValid(frameId) && isBelowMin) FrameNotify(frameId, GM_GOLD_EDIT_NOTIFY_MAX_BELOW_MIN);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_SPIN_GOLD || notify.childCode == CHILD_SPIN_PLAT) {
            const i64 unit = notify.childCode == CHILD_SPIN_PLAT ? PLATINUM : 1;
            // The i64 unit makes the whole sum 64 bits wide, so a step below zero comes out
            // negative instead of wrapping around.
            const i64 value = m_value + GmItemSpinnerGetStep(notify) * unit;
            // A step below zero is dropped, not cut: at 500 gold, one platinum less would be -500
            // and the value stays 500. A step above the maximum is cut: 4500 plus 1000 becomes
            // 5000 if that is the maximum.
            if (value >= 0 && value != m_value) Change(value);
        } else if (notify.childCode == CHILD_GOLD || notify.childCode == CHILD_PLAT) {
            if (notify.notifyId == CTL_EDIT_NOTIFY_CHANGED)
                OnTyped(notify);
            else if (notify.notifyId == CTL_EDIT_NOTIFY_ENTER || notify.notifyId == CTL_EDIT_NOTIFY_ESCAPE)
                FrameSetFocus(0);
        }
    }
    void OnTyped(const FrameMsgNotify& notify) {
        const u32 typed = ReadNumber(notify.frameId);
        // Replaces one part and keeps the other. From 12345, a 7 typed as platinum gives 7345, and
        // a 50 typed as gold gives 12050.
        const u32 value = notify.childCode == CHILD_PLAT ? typed * PLATINUM + m_value % PLATINUM
                                                         : typed + m_value / PLATINUM * PLATINUM;
        // Input outside the limits is refused, not cut: the fields go back to m_value. With a
        // maximum of 5000, typing 50 over 5 platinum brings back the 5.
        if (Clamp(value) != value) return GmGoldEditUpdateTexts(true);
        Change(value);
    }

    // In gold. As m_max starts at 0, a value set before there is a maximum is cut to 0.
    u32 m_value = 0, m_max = 0, m_min = 0;
    bool m_follows = true;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_GOLD_EDIT_MSG_FOLLOW, &CGoldEdit::Follow>(),
                                             UiOn<GM_GOLD_EDIT_MSG_GET_VALUE, &CGoldEdit::GetValue>(),
                                             UiOn<GM_GOLD_EDIT_MSG_GET_MAX, &CGoldEdit::GetMax>(),
                                             UiOn<GM_GOLD_EDIT_MSG_SET_VALUE, &CGoldEdit::SetValue>(),
                                             UiOn<GM_GOLD_EDIT_MSG_SET_VALUE_TO_MAX, &CGoldEdit::SetToMax>(),
                                             UiOn<GM_GOLD_EDIT_MSG_SET_MAX, &CGoldEdit::SetMax>(),
                                             UiOn<GM_GOLD_EDIT_MSG_SET_MIN, &CGoldEdit::SetMin>(),
                                             UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CGoldEdit::OnGold>(),
                                             UiOn<UI_MSG_STORAGE_GOLD_CHANGED, &CGoldEdit::OnGold>()};
};

// ---- Asked for ----

class CGoldSplit : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr FrameParam BASE_PARAM{};
    static constexpr u32 STYLES = FRAME_STYLE_MODAL | FRAME_STYLE_POPUP;

private:
    enum EChild : i32 { CHILD_PROMPT, CHILD_EDIT, CHILD_MAX, CHILD_OK, CHILD_CANCEL };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 BUTTON = CTL_BTN_STYLE_NO_BOX;
        const auto* param = createParam.As<const GmGoldSplitCreate>();
        ASSERT(param);
        FrameCreate(m_frameId, 0, CHILD_PROMPT, CtlTextProc, param->codedPrompt, u"TxtPrompt");
        FrameCreate(m_frameId, BUTTON, CHILD_MAX, UiCtlBtnProc, {}, u"BtnMax");
        // Disabled at first because the editor starts at 0; OnFrameNotify enables it with the
        // first amount. Both this button and CHILD_MAX have to exist before the editor, whose
        // creation can already send the notification that sets the text of CHILD_MAX.
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEYS_ALT | FRAME_STYLE_DISABLED, CHILD_OK, UiCtlBtnProc,
                    param->codedOk, u"BtnOk");
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEY_9, CHILD_CANCEL, UiCtlBtnProc, TextEncodeId(TEXT_CANCEL),
                    u"BtnCancel");
        // The dialog and the editor share these style bits, so they are passed on as they are.
        const u32 limit = FrameTestStyles(m_frameId, GM_GOLD_EDIT_STYLE_DEPOSIT | GM_GOLD_EDIT_STYLE_WITHDRAW);
        const FrameId editId = FrameCreate(m_frameId, limit ? limit : GM_GOLD_EDIT_STYLE_CARRIED, CHILD_EDIT,
                                           GmGoldEditProc, {}, u"GoldEdit");
        FrameSetForm(m_frameId, u"GmGoldSplit");
        // The editor is only a container, so the focus goes to a child of it.
        FrameSetFocus(FrameGetRelative(editId, FRAME_REL_CHILD_FIRST));
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        constexpr u32 TEXT_ALL = 963;
        // The sender is sorted out first, because ids from FRAME_NOTIFY_EX on mean different
        // things for different children.
        if (notify.childCode != CHILD_EDIT) {
            if (notify.childCode != CHILD_PROMPT && notify.notifyId == CTL_BTN_NOTIFY_CLICK) OnClick(notify.childCode);
        } else if (notify.notifyId == GM_GOLD_EDIT_NOTIFY_VALUE) {
            // An amount of 0 disables OK.
            Enable(CHILD_OK, notify.param.Value());
        } else if (notify.notifyId == GM_GOLD_EDIT_NOTIFY_MAX) {
            CtlBtnSetText(Child(CHILD_MAX),
                          TextEncodeIdArgs(TEXT_ALL, {{TEXT_CODED1, ItemCliFormatGold(notify.param.Value(), 1)}}));
        } else if (notify.notifyId == GM_GOLD_EDIT_NOTIFY_MAX_BELOW_MIN) {
            // No amount is possible any more, so the dialog closes without an answer. The editor
            // checks its own id after this.
            FrameDestroy(m_frameId);
        }
    }
    void OnClick(i32 child) {
        const FrameId frameId = m_frameId;
        // Setting the value by message sends no notification back, so the amount is read below and
        // the OK button updated by hand.
        if (child == CHILD_MAX) Send(CHILD_EDIT, GM_GOLD_EDIT_MSG_SET_VALUE_TO_MAX);
        u32 amount = 0;
        Send(CHILD_EDIT, GM_GOLD_EDIT_MSG_GET_VALUE, {}, &amount);
        if (child == CHILD_MAX) return Enable(CHILD_OK, amount);
        if (child == CHILD_OK && amount) FrameNotify(frameId, GM_GOLD_SPLIT_NOTIFY_OK, amount);
        // Reached by OK and Cancel alike; MAX has returned before and leaves the dialog open. The
        // local id is used because the parent has run its own code in the notification and may
        // have destroyed this object.
        FrameDestroy(frameId);
    }
};

}  // namespace

u32 GmGoldProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGold>(hdr, msg, out);
}
u32 GmGoldEditProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGoldEdit>(hdr, msg, out);
}
u32 GmGoldSplitProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGoldSplit>(hdr, msg, out);
}

FrameId GmGoldSplitOpen(FrameId parentId, i32 childCode, u32 styles, u32 promptText, u32 okText) {
    // Children are found by their code, so the old one goes first and there is one dialog for each
    // code.
    if (const FrameId oldId = FrameGetChild(parentId, childCode)) FrameDestroy(oldId);
    // Lives only for this call, which is enough because CGoldSplit reads it while it is being
    // created.
    const GmGoldSplitCreate create{TextEncodeId(promptText), TextEncodeId(okText)};
    const FrameId id = FrameCreate(parentId, styles, childCode, GmGoldSplitProc, &create);
    FrameSubclass(id, UiCtlDlgProc);
    return id;
}
