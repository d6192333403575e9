/*
 * Two parts of character creation that work on the same CrContext: a slider for the height, placed
 * beside the character, and rows in which the clothes get their colours. Input goes to the context
 * through SetAppearance, SetSlotColour and the helm flag, and the CR_MSG_ handlers read the values
 * back into the controls. The slider also asks the preview frame, each time a frame is prepared,
 * where the character's head can be, and follows it. The colour rows are lit one at a time, the
 * one under the pointer.
 */
#include <cmath>

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Pregame/Character/CrPages.h"
#include "Text/ConstFont.h"
#include "Text/ConstLook.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiModel.h"
#include "Windows/Core/GmCtlColorPick.h"
#include "Windows/Item/GmCtlItemImage.h"

namespace {

// Gives the label its look but no place: CCrBodyScale lays its own out.
FrameId AddLabel(FrameId frameId, i32 childCode, u32 textId, const char16_t* name) {
    const FrameId id = FrameCreate(frameId, CTLTEXT_STYLE_VCENTER, childCode, CtlTextProc, TextEncodeId(textId), name);
    FrameSetTextStyle(id, TEXT_STYLE_HEADER_2);
    CtlTextSetColor(id, &UI_COLOR_SELECTED);
    CtlTextSetFlags(id, GR_TEXT_SHADOW_DOWN_RIGHT);
    return id;
}

// ---- How tall the character is: a ribbon at its head, which is moved along a scale ----

constexpr f32 SCALE_WIDTH = 32, RIBBON_WIDTH = 128, RIBBON_HEIGHT = 32;

// The ribbon is the thumb. It sways a little.
class CScaleSlider : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlSliderProc;
    static constexpr u32 STYLES = CTL_SLIDER_STYLE_VERTICAL;

private:
    // True means that the message is dealt with here. The track is claimed without drawing
    // anything, because ScaleProc paints the scale in a frame of its own; the other parts are left
    // to UiCtlSliderProc.
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        if (msgId == CTL_SLIDER_MSG_GET_METRICS) {
            *static_cast<CtlSliderMetrics*>(out) = {0, RIBBON_HEIGHT, RIBBON_WIDTH};
            return true;
        }
        if (msgId != FRAME_MSG_DRAW_PART) return false;
        const auto& part = *msg.As<const FrameMsgDrawPart>();
        if (part.part == CTL_SLIDER_PART_THUMB) AddRibbon(part);
        return part.part == CTL_SLIDER_PART_THUMB || part.part == CTL_SLIDER_PART_TRACK;
    }

    void AddRibbon(const FrameMsgDrawPart& part) {
        constexpr u32 FILE_RIBBON = 408502;
        const auto material =
            UiCreateMaterial(UiLoadTexture(FILE_RIBBON), {GR_TEXOP_BLEND, UI_TEX_MODEL_COLOR | GR_TEXFLAG_TRANSFORM});
        HGrModel* const model = part.data.As<HGrModel>();
        FrameAddMaterialQuad(m_frameId, part.rect, material, {1, 1}, {}, part.layer, model);
        // The handle in the message belongs to the slider. A duplicate of its own lets
        // OnFramePrepare go on moving the texture after the drawing is done.
        m_ribbon = HandleDuplicate(*model);
        // No time passes, but the new model gets the present sway at once instead of starting from
        // the middle with a jerk.
        OnFramePrepare(0);
    }

    void OnFramePrepare(f32 seconds) override {
        // The texture moves by at most 0.011021 * 128, about 1.4 units, to either side, and one
        // sway takes 2 pi / 5.737337, about 1.1 seconds.
        constexpr f32 REACH = 0.011021f, SPEED = 5.737337f;  // of its width; radians a second
        m_seconds += seconds;
        // Before the first drawing there is no ribbon yet; the time runs on regardless.
        if (m_ribbon) UiCropTexture(m_ribbon, REACH * std::sin(SPEED * m_seconds), {1, 1});
    }

    UiModelHandle m_ribbon;
    f32 m_seconds = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_PREPARE, &CScaleSlider::OnFramePrepare>()};
};

u32 ScaleProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_DRAW) {
        constexpr u32 FILE_SCALE = 408503;
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        if (UiIsLayer(draw, FRAME_BOX_LAYER))
            UiAddBorder(hdr->frameId, draw.frameRect, FILE_SCALE, {32, 32}, FRAME_BOX_LAYER);
    }
    return FrameDefProc(hdr, msg, out);
}

// Lays its children out from the span that the preview reports, and not from its own size. The
// slider sends the height to the context; Refresh sets the slider again when the context announces
// a change, also one that came from elsewhere.
class CCrBodyScale : public CUiCtl {
    enum EChild : i32 { CHILD_LABEL = 0, CHILD_SLIDER = 1, CHILD_SCALE = 2 };
    static constexpr f32 FADE_SECONDS = 1;

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_HEIGHT = 418;
        constexpr CtlSliderRange RANGE{-8, 7};
        m_context = createParam.As<CrContext>();
        AddLabel(m_frameId, CHILD_LABEL, TEXT_HEIGHT, u"Label");
        FrameCreate(m_frameId, 0, CHILD_SLIDER, UiCtlProc<CScaleSlider>, &RANGE, u"ScaleSlider");
        UiCreatePassive(m_frameId, 0, CHILD_SCALE, ScaleProc, {}, -1);
        Refresh();
    }

    void OnFrameShow(bool isShown) override {
        if (isShown) FrameFade(m_frameId, 0, 1, FADE_SECONDS, FRAME_FADE_FROM_SOURCE);
    }

    void OnFrameLayout(const FrameMsgLayout&) override { Place(GetSpan()); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_SLIDER) return;
        // Moving and letting go both set the height, so the last position counts even if no change
        // was reported before the release.
        if (notify.notifyId != CTL_SLIDER_NOTIFY_CHANGE && notify.notifyId != CTL_SLIDER_NOTIFY_RELEASE) return;
        UiPlaySound(CR_SOUND_CLICK);
        m_context->SetAppearance(CHAR_APPEARANCE_HEIGHT, notify.param.Value());
    }

    void OnFramePrepare(f32) override {
        constexpr f32 TOLERANCE = 0.02f;  // of the screen's height: the character breathes
        const PregameSpan span = GetSpan();
        // Compared with the span last placed, not with that of the frame before: a slow drift adds
        // up and is followed in the end, while small movements leave the slider at rest.
        if (std::abs(span.low - m_span.low) > TOLERANCE || std::abs(span.high - m_span.high) > TOLERANCE) Place(span);
    }

    PregameSpan GetSpan() const {
        // Zeroed first, so that a preview that fills in nothing yields a span that Place takes for
        // unusable.
        PregameSpan span{};
        FrameSendMsg(m_context->GetPreviewFrame(), PREGAME_MSG_GET_CREATION_SPAN, {}, &span);
        return span;
    }

    void Refresh() {
        i32 height = static_cast<i32>(m_context->GetAppearance(CHAR_APPEARANCE_HEIGHT));
        // The height is kept as four bits with a sign: 15 stands for -1 and 8 for -8, while 0 to 7
        // stay as they are. That gives the range of the slider, -8 to 7.
        if (height > 7) height -= 16;
        CtlSliderSetValue(Child(CHILD_SLIDER), height);
        Place(GetSpan());
    }

    // The middle of the ribbon stands where the head ends.
    void Place(const PregameSpan& span) {
        constexpr f32 LABEL_GAP = 8, SCALE_LEFT = RIBBON_WIDTH - SCALE_WIDTH;
        // Both ends at zero mean that there is no span; beyond -1 or 1 it leaves the normalized
        // range. In either case the slider fades out and keeps its last place.
        const bool isUsable = (span.low != 0 || span.high != 0) && span.high <= 1 && span.low >= -1;
        // Place runs often, so the fade starts only when the usability changes; otherwise it would
        // begin anew each time.
        if (isUsable != m_isShown) FrameFade(m_frameId, isUsable ? 0 : 1, isUsable ? 1 : 0, FADE_SECONDS);
        m_isShown = isUsable;
        if (!isUsable) return;
        m_span = span;
        // The span is in normalized coordinates of the parent, so a point goes through the
        // parent's local coordinates into those of this frame.
        const auto getY = [this](f32 y) {
            const FrameId parentId = FrameGetParent(m_frameId);
            return FrameMapPoint(parentId, FrameNormalizedToLocal(parentId, {0, y}), m_frameId).y;
        };
        // Half a ribbon is added at both ends, because the middle of the thumb has to reach them.
        // For a span from 100 to 300 the slider begins at 84 and is 232 high; less the 32 of the
        // ribbon, its middle travels the full 200.
        const f32 bottom = getY(span.low) - RIBBON_HEIGHT / 2, height = getY(span.high) + RIBBON_HEIGHT / 2 - bottom;
        FrameSetRect(Child(CHILD_SLIDER), {0, bottom}, {RIBBON_WIDTH, height});
        FrameSetRect(Child(CHILD_SCALE), {SCALE_LEFT, bottom}, {SCALE_WIDTH, height});
        const Size2f label = FrameMeasure(Child(CHILD_LABEL), {});
        // The label is centred over the scale, at 96 + 16 = 112, and not over the wider ribbon.
        const f32 middle = SCALE_LEFT + SCALE_WIDTH / 2;
        FrameSetRect(Child(CHILD_LABEL), {middle - label.width / 2, bottom + height + LABEL_GAP}, label);
    }

    CrContext* m_context = nullptr;
    PregameSpan m_span{};
    bool m_isShown = true;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<CR_MSG_APPEARANCE, &CCrBodyScale::Refresh>(), UiOn<CR_MSG_SEX, &CCrBodyScale::Refresh>(),
        UiOn<CR_MSG_PROFESSION, &CCrBodyScale::Refresh>(), UiOn<FRAME_MSG_PREPARE, &CCrBodyScale::OnFramePrepare>()};
};

// ---- The colours of its clothes: one row for each piece ----

bool HasHelmColor(u32 profession) {
    return profession != 6 && profession != 9;
}

struct ColorRowCreate {
    CrContext* context;
    u32 slot;
};

// One piece of clothing: its icon and the colours on offer. The row keeps no colour itself but
// asks the context for item and colour of its slot.
class CColorRow : public CUiCtl {
    enum EChild : i32 { CHILD_SHOW_HELM = 0, CHILD_ICON = 1, CHILD_COLORS = 2 };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_SHOW_HELM = 409, ROWS = 1;
        // Copied, since the page passes a variable of its loop.
        m_create = *createParam.As<const ColorRowCreate>();
        ASSERT(m_create.slot < EQUIPMENT_SLOTS);
        u32 colors[CR_COLORS];
        // An index in the picker is thereby an index for ConstItemGetCreationColor. Refresh and
        // OnFrameNotify both translate with it, so the order must not be changed here alone.
        for (u32 i = 0; i < CR_COLORS; ++i)
            colors[i] = ConstItemGetCreationColor(i);
        const GmCtlColorPickCreate create{colors, 0, 0, CR_COLORS, ROWS, COLOR_PICK_NONE};
        UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ICON, GmCtlItemImageProc);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_COLORS, GmCtlColorPickProc, &create, u"Colors");
        // The other rows have no such box, and OnFrameNotify tells the head row by it.
        if (m_create.slot == CR_SLOT_HEAD)
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_BTN_STYLE_TOGGLE, CHILD_SHOW_HELM, UiCtlBtnProc,
                        TextEncodeId(TEXT_SHOW_HELM), u"ShowHead");
        Refresh();
    }

    void Arrange(CUiRoom& room) override {
        room.TopLeft(CHILD_ICON, {24, 30});
        room.Inset(8, FRAME_MARGIN_LEFT);
        room.TopLeft(CHILD_COLORS);
        room.EndRow(FRAME_MARGIN_TOP);
        room.Gap(6);
        room.Top(CHILD_SHOW_HELM);
    }

    void Refresh() {
        GmCtlItemSetItem(Child(CHILD_ICON), m_create.context->GetSlotItem(m_create.slot));
        Show(CHILD_COLORS, m_create.slot != CR_SLOT_HEAD || HasHelmColor(m_create.context->GetProfession()));
        // When the slot's colour is none of those on offer, the picker's selection is left as it
        // was.
        for (u32 i = 0; i < CR_COLORS; ++i)
            if (ConstItemGetCreationColor(i) == m_create.context->GetSlotColour(m_create.slot))
                GmCtlColorPickSelect(Child(CHILD_COLORS), i);
    }
    void OnSlotItem(u32 slot) {
        // The message names one slot but reaches the rows of the others as well.
        if (slot == m_create.slot) Refresh();
    }
    void OnReset() { GmCtlItemSetItem(Child(CHILD_ICON), 0); }  // the items are gone

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_COLORS && notify.notifyId == COLOR_PICK_NOTIFY_PICK) {
            UiPlaySound(CR_SOUND_CLICK);
            if (const FrameId id = Child(CHILD_SHOW_HELM)) {  // so that the player sees it
                // The box is set by code, so the flag has to be set along with it, or the two
                // would disagree.
                CtlBtnSetChecked(id, true);
                m_create.context->SetFlags(CR_FLAG_SHOW_HELM);
            }
            m_create.context->SetSlotColour(m_create.slot, ConstItemGetCreationColor(notify.param.Value()));
        } else if (notify.childCode == CHILD_SHOW_HELM && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            UiPlaySound(CR_SOUND_CLICK);
            // The box has already changed when the click is reported, so this is the new state.
            if (CtlBtnIsChecked(notify.frameId))
                m_create.context->SetFlags(CR_FLAG_SHOW_HELM);
            else
                m_create.context->ClearFlags(CR_FLAG_SHOW_HELM);
        }
    }

    ColorRowCreate m_create{};

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<CR_MSG_SLOT_ITEM, &CColorRow::OnSlotItem>(),
        UiOn<CR_MSG_SEX, &CColorRow::Refresh>(),
        UiOn<CR_MSG_PROFESSION, &CColorRow::Refresh>(),
        UiOn<UI_MSG_MISSION_RESET, &CColorRow::OnReset>(),
    };
};

// The row under the pointer is lit.
class CCrItemColor : public CUiCtl {
    static constexpr f32 DIM = 0.4f, FADE_SECONDS = 0.25f;

    void OnFrameCreate(FrameParam createParam) override {
        constexpr struct {
            const char16_t *name, *labelName;
            u32 textId;
        } ROWS[CR_ARMOR_SLOTS] = {{u"Head", u"HeadLabel", 385},
                                  {u"Torso", u"TorsoLabel", 386},
                                  {u"Legs", u"LegsLabel", 387},
                                  {u"Hands", u"HandsLabel", 388},
                                  {u"Feet", u"FeetLabel", 389}};
        m_context = createParam.As<CrContext>();
        ASSERT(m_context);
        FrameSubclass(m_frameId, UiArtPanelProc);
        for (u32 slot = 0; slot < CR_ARMOR_SLOTS; ++slot) {
            const i32 code = static_cast<i32>(slot);
            const ColorRowCreate create{m_context, slot};
            // Rows use their slot as the child code, and labels the slot plus CR_ARMOR_SLOTS, so
            // neither can collide with the other. The rows start dim; OnProfession below lights
            // the first.
            FrameSetOpacity(FrameCreate(m_frameId, 0, code, UiCtlProc<CColorRow>, &create, ROWS[slot].name), DIM);
            AddLabel(m_frameId, code + static_cast<i32>(CR_ARMOR_SLOTS), ROWS[slot].textId, ROWS[slot].labelName);
        }
        OnProfession();
    }

    void OnProfession() {
        constexpr u32 PROFESSION_WITHOUT_HELM = 6;
        const u32 profession = m_context->GetProfession();
        // Without helm colours the head row needs less room, hence a form of its own. It is chosen
        // anew with each change of profession.
        FrameSetForm(m_frameId,
                     HasHelmColor(profession) ? u"CharCreate-ItemColorGroup" : u"CharCreate-ItemColorGroupNoHelmColor");
        Light(profession == PROFESSION_WITHOUT_HELM ? CR_SLOT_TORSO : CR_SLOT_HEAD);
    }
    void OnMouseFocus(const FrameMsgMouseFocus& focus) {
        // When the pointer is over none of the rows, the last one stays lit.
        for (u32 slot = 0; focus.newId && slot < CR_ARMOR_SLOTS; ++slot)
            if (FrameIsDescendant(Child(static_cast<i32>(slot)), focus.newId)) Light(slot);
    }
    void Light(u32 slot) {
        // A second fade for the same row would make it start from dim again, and the pointer can
        // move about within a row.
        if (slot == m_litSlot) return;
        if (m_litSlot < CR_ARMOR_SLOTS) FrameFade(Child(static_cast<i32>(m_litSlot)), 1, DIM, FADE_SECONDS);
        FrameFade(Child(static_cast<i32>(slot)), DIM, 1, FADE_SECONDS);
        m_litSlot = slot;
    }

    CrContext* m_context = nullptr;
    // CR_ARMOR_SLOTS means that no row is lit yet; Light then has none to dim.
    u32 m_litSlot = CR_ARMOR_SLOTS;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CR_MSG_PROFESSION, &CCrItemColor::OnProfession>(),
                                             UiOn<FRAME_MSG_MOUSE_FOCUS, &CCrItemColor::OnMouseFocus>()};
};

}  // namespace

u32 CrBodyScaleProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCrBodyScale>(hdr, msg, out);
}
u32 CrItemColorProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCrItemColor>(hdr, msg, out);
}
