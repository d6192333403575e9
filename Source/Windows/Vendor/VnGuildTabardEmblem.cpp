/*
 * Lets the player choose an emblem from a list that holds an item for each valid one. A press on
 * an item goes as a notification through the list to the picker, where Mark moves the selection by
 * messages to the old and the new item, and the owner is then told. m_emblem holds the choice, and
 * serves as item code and as position in the list alike. Scrolling to the choice has to wait until
 * the list reports its content, which happens after creation.
 */
#include "Base/Time.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Guild/GuildTabard.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Text/ConstColor.h"
#include "Text/ConstGuild.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Vendor/VnGuildTabard.h"
#include "Windows/Vendor/VnParts.h"

// All emblems in two long rows that scroll sideways.

namespace {

// The arrangement, the measured size and the scroll position all count in this unit, and the cells
// of the item's sheet are equally large.
constexpr f32 ITEM_SIZE = 64;
constexpr u32 ITEM_MSG_SELECT = FRAME_MSG_EX;  // value
constexpr u32 ITEM_NOTIFY_PRESS = FRAME_NOTIFY_EX;

// ---- An emblem, which is its create parameter ----

class CEmblemItem : public CUiCtl {
public:
    // The item owns its material, and has none if it was never drawn.
    ~CEmblemItem() override { HandleCloseSafe(m_material); }

private:
    void OnFrameCreate(FrameParam emblem) override { m_emblem = emblem.Value(); }
    // Asks for a redraw only when the state really changes.
    void Select(bool isSelected) {
        if (std::exchange(m_isSelected, isSelected) != isSelected) Redraw();
    }
    // The item doesn't select itself. The picker answers with ITEM_MSG_SELECT, after it has
    // deselected the former item.
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (UiIsClick(mouse)) FrameNotify(m_frameId, ITEM_NOTIFY_PRESS);
    }
    void OnFrameMouseHover(bool) override { Redraw(); }

    // Light and grey, whatever the cape's colours are.
    static HGrMaterial Paint(u32 emblem) {
        constexpr ConstColorGuild LIGHT{COLOR_COUNT_GUILD - 1, COLOR_COUNT_GUILD_BRIGHTNESS - 1};
        const ConstColorInfo color = ConstColorGetGuildColor(LIGHT);
        const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(ConstGuildGetEmblemFileId(emblem)),
                                                           GR_TEXTURE_ENABLE_MODIFICATION | GR_TEXTURE_FULL_DETAIL);
        GrTextureRemoveLevel(texture, 0);  // it is twice as large as it is shown
        GrTextureAdjustColor(texture, color.brightness, color.contrast, color.hue, color.saturation, color.value);
        // The transform flag lets OnFrameDraw turn the picture by a texture matrix.
        constexpr u32 OP = GR_TEXOP_BLEND, FLAGS = GR_TEXFLAG_TRANSFORM;
        const HGrMaterial material =
            GrMaterialCreate(1, &texture, &OP, &FLAGS, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
        // The material is made, so the local handle isn't needed any more.
        HandleClose(texture);
        return material;
    }
    // Spreads the item over three layers: the cell, selection and hover light go behind the
    // emblem, and the border goes over it.
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GmItemSheet LAYOUT{409304, {256, 64}, {64, 64}};
        enum EImage : u32 { IMAGE_BORDER, IMAGE_HIGHLIGHT, IMAGE_BACKGROUND };
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) {
            GmItemAddCell(m_frameId, draw.clientRect, LAYOUT, IMAGE_BACKGROUND, FRAME_BACKGROUND_LAYER);
            if (m_isSelected)
                GmItemAddCell(m_frameId, draw.clientRect, LAYOUT, IMAGE_HIGHLIGHT, FRAME_BACKGROUND_LAYER);
            if (FrameIsHovered(m_frameId)) UiAddHoverLight(m_frameId, draw.clientRect, FRAME_BACKGROUND_LAYER);
        }
        if (UiIsLayer(draw, FRAME_OVERLAY_LAYER))
            GmItemAddCell(m_frameId, draw.clientRect, LAYOUT, IMAGE_BORDER, FRAME_OVERLAY_LAYER,
                          m_isSelected ? UI_COLOR_SELECTED : 0xFFFFFFFF);
        if (!UiIsLayer(draw, FRAME_IMAGE_LAYER)) return;
        // Made at the first drawing and then kept, so that creating the items loads no textures.
        if (!m_material) m_material = Paint(m_emblem);
        HGrModel model;  // the emblem lies on its side, as on the cape
        FrameAddMaterialQuad(m_frameId, draw.clientRect, m_material, {1, 1}, {}, FRAME_IMAGE_LAYER, &model);
        GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
        // A quarter turn: the two texture axes change places, and one of them is reversed. The
        // matrix has to be complete before it is given to the model.
        GrTransformMultAxes(GR_TRANSFORM_TEXTURE, {0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0});
        GrModelSetTextureTransform(model, 0);
        // Only the handle is given back here; the quad was already added to the frame.
        HandleClose(model);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {ITEM_SIZE, ITEM_SIZE}; }

    u32 m_emblem = 0;
    bool m_isSelected = false;
    HGrMaterial m_material{};  // once it has been drawn

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ITEM_MSG_SELECT, &CEmblemItem::Select>()};
};

// ---- The picker ----

constexpr std::size_t GetUpperCount(std::size_t items) {
    // With an odd number the lower row gets the extra item: 7 items make 3 above and 4 below.
    return items / 2;
}
// Must follow the same split as ArrangeItems, or the list would scroll to the wrong place. Of 7
// emblems, number 5 is in the lower row, in column 5 - 3 = 2.
u32 GetColumn(u32 emblem) {
    const u32 upper = static_cast<u32>(GetUpperCount(ConstGuildGetValidEmblemCount()));
    return emblem < upper ? emblem : emblem - upper;
}

// Heights count from the bottom, so the upper row has the larger one: in a layout 128 high it lies
// at 64 and the lower at 0. Item 5 of 7 lands at 2 * 64 = 128 across.
void ArrangeItems(std::span<const FrameId> items, const FrameMsgLayout& layout) {
    const std::size_t upper = GetUpperCount(items.size());
    for (std::size_t i = 0; i < items.size(); ++i) {
        const bool isUpper = i < upper;
        FrameSetRect(
            items[i],
            {static_cast<f32>(isUpper ? i : i - upper) * ITEM_SIZE, layout.size.height - (isUpper ? 1 : 2) * ITEM_SIZE},
            {ITEM_SIZE, ITEM_SIZE});
    }
}
// The lower row is never the shorter, so it sets the width: 7 items need 4 * 64 = 256 by 128.
void Measure(std::span<const FrameId> items, const FrameMsgMeasure& measure) {
    *measure.size = {static_cast<f32>(items.size() - GetUpperCount(items.size())) * ITEM_SIZE, 2 * ITEM_SIZE};
}

class CEmblemPicker : public CUiCtl {
    static constexpr i32 CHILD_EMBLEMS = 0;

    void OnFrameCreate(FrameParam tabard) override {
        m_listId =
            FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_BOTTOM, CHILD_EMBLEMS, UiCtlViewProc, {}, u"Emblems");
        // This page makes the view a frame list, so it comes before the list's functions and
        // items.
        CtlViewSetPage(m_listId, 0, CtlFrameListProc);
        FrameSubclass(m_listId, UiCtlPanelProc);
        CtlFrameListSetArrangeFunc(m_listId, ArrangeItems);
        CtlFrameListSetMeasureFunc(m_listId, Measure);
        // Added in rising order, because the rows are filled by index and GetColumn takes the
        // emblem's number for that index. The number is passed twice, as the item's code and as
        // its create parameter.
        for (u32 emblem = 0; emblem < ConstGuildGetValidEmblemCount(); ++emblem)
            CtlFrameListAddItem(m_listId, 0, emblem, UiCtlProc<CEmblemItem>, emblem);
        FrameSetForm(m_frameId, u"VnGuildTabardEmblem");
        // Needs the items to exist, since the selection is sent to them.
        Mark(tabard ? tabard.As<const GuildTabard>()->emblem : 0);
    }

    void Mark(u32 emblem) {
        // Reads m_emblem anew at each call, so the first call reaches the old item and the second
        // the new one.
        const auto tell = [this](bool isSelected) {
            FrameSendMsg(CtlFrameListGetItemFrameId(m_listId, m_emblem), ITEM_MSG_SELECT, isSelected);
        };
        tell(false);
        // A number outside the valid range falls back to the first emblem.
        m_emblem = emblem < ConstGuildGetValidEmblemCount() ? emblem : 0;
        tell(true);
    }
    void ScrollToSelection() const {
        CtlViewSetHScrollPos(m_listId, GetColumn(m_emblem) * static_cast<u32>(ITEM_SIZE));
    }

    void Randomize() {  // to another one
        const u32 count = ConstGuildGetValidEmblemCount();
        const u32 random = RandU32() % count;
        // Hitting the present emblem moves on by one, with a wrap at the end: of 7, drawing 6
        // while 6 is selected gives 0. Thus the emblem changes whenever there is more than one.
        Mark(random == m_emblem ? (random + 1) % count : random);
        ScrollToSelection();
    }
    void Write(GuildTabard& tabard) const { tabard.emblem = m_emblem; }
    void Take(const GuildTabard& tabard) {
        Mark(tabard.emblem);
        ScrollToSelection();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_VIEW_NOTIFY_CONTENT) {  // now it knows how far it can scroll
            // Scrolls only when there was no room to scroll before. Later changes of the content
            // leave the player's position alone.
            if (!notify.param.As<const CtlViewContentChange>()->before.horizontal.max) ScrollToSelection();
        } else if (const FrameMsgNotify* const item = CtlFrameListGetItemNotify(notify)) {
            // Any notification of an item counts as a press, so a second kind would need a test
            // here. There is no scrolling, as the pressed item is already in view.
            Mark(static_cast<u32>(item->childCode));
            FrameNotify(m_frameId, VN_TABARD_NOTIFY_CHANGED);
        }
    }

    FrameId m_listId = 0;
    u32 m_emblem = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VN_TABARD_MSG_RANDOMIZE, &CEmblemPicker::Randomize>(),
                                             UiOn<VN_TABARD_MSG_WRITE, &CEmblemPicker::Write>(),
                                             UiOn<VN_TABARD_MSG_TAKE, &CEmblemPicker::Take>()};
};

}  // namespace

u32 VnGuildTabardEmblemProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CEmblemPicker>(hdr, msg, out);
}
