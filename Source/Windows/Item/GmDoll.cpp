/*
 * Shows a character figure in a frame, lit and seen through a camera that turns, zooms and glides
 * to a chosen part of the body. Messages change the state of CDoll: the figure, what it wears, or
 * the targets of the camera's damped values. OnFrameRender3d moves those values on, retries a
 * focus that waited for the model, and draws the mist of CDollBackground before the figure. The
 * figure is either built here from an appearance or handed in as a composite, and m_isOwn decides
 * which changes apply to it.
 */
#include "Windows/Item/GmDoll.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>

#include "Frame/FrContent.h"
#include "Game/Char/CharConst.h"
#include "Game/Item/ItemCli.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Text/ConstFile.h"
#include "Ui/Core/UiCharModel.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Item/GmItemHelpers.h"

namespace {

// Up is negative z, so a height above a point is subtracted from its z.
constexpr Coord3f UP{0, 0, -1};
constexpr f32 WIDE_FOV = 0.90757126f;
constexpr f32 SMOOTH_TIME = 0.25f;

// Sets value and target together, so nothing is left to glide. The new state is built whole before
// it is assigned, so value may refer to the state's own target, as it does in many calls.
template <class V>
void Jump(TSmoothDamp<V>& state, const V& value) {
    state = {state.smoothTime, value, value};
}

// ---- Mist that drifts round the inside of a drum ----

class CDollBackground {
public:
    // Builds one drum around the origin with three texture layers: the base, then the same mist
    // twice. The mist layers use texture transforms 0 and 1, so Render can move them apart; the
    // base lacks GR_TEXFLAG_TRANSFORM and stays still.
    CDollBackground() {
        constexpr u32 FILE_BASE = 122669, FILE_MIST = 122670, LAYERS = 3, SEGMENTS = 32;
        constexpr f32 RADIUS = 184.36874f, HALF_HEIGHT = 131.26253f;
        constexpr u32 TINTED = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA;
        constexpr u32 OPS[LAYERS] = {GR_TEXOP_BLEND, GR_TEXOP_ADD_ALPHA, GR_TEXOP_ADD_ALPHA};
        constexpr u32 FLAGS[LAYERS] = {TINTED, TINTED | GR_TEXFLAG_TRANSFORM, TINTED | GR_TEXFLAG_TRANSFORM};
        constexpr i32 TRANSFORMS[LAYERS] = {0, 0, 1};
        const HGrTexture base = GrTextureCreateFromFile(ConstFileName(FILE_BASE), 0);
        const HGrTexture mist = GrTextureCreateFromFile(ConstFileName(FILE_MIST), 0);
        const HGrTexture textures[LAYERS] = {base, mist, mist};
        const HGrMaterial material =
            GrMaterialCreate(LAYERS, textures, OPS, FLAGS, nullptr, TRANSFORMS, GR_MATERIAL_FLAT, 0);
        m_model = GrBuildCylinderModel({}, RADIUS, {HALF_HEIGHT, -HALF_HEIGHT}, SEGMENTS, material);
        HandleClose(material);
        HandleClose(mist);
        HandleClose(base);
    }
    ~CDollBackground() { HandleClose(m_model); }

    void SetTint(const DollTint& tint) {
        const auto channel = [&](u32 shift) { return static_cast<f32>(tint.color >> shift & 0xFF); };
        m_tint.target = {channel(16), channel(8), channel(0)};
        if (tint.isImmediate) Jump(m_tint, m_tint.target);
    }
    void Advance(f32 seconds) {
        constexpr f32 PERIOD = 4096;
        MathSmoothDamp3(m_tint, seconds);
        // Grows by 1 in ten seconds and wraps at 4096, so that the float keeps its precision in a
        // doll that stays open long.
        m_phase = std::fmod(m_phase + seconds / 10, PERIOD);
    }
    void Render(FrameId frameId, f32 opacity) const {
        constexpr struct { f32 speed, scale; } MISTS[] = {{0.4f, 6.141414f}, {-0.6f, 3.8787879f}};
        // The index is the number of the texture transform that the constructor gave to a mist
        // layer. The speeds have opposite signs, so the two layers drift against each other.
        for (u32 i = 0; i < std::size(MISTS); ++i) {
            GrTransformPush(GR_TRANSFORM_TEXTURE);
            GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
            GrTransformTranslate(GR_TRANSFORM_TEXTURE, {MISTS[i].speed * m_phase, 0, 0});
            GrTransformScale(GR_TRANSFORM_TEXTURE, MISTS[i].scale);
            GrModelSetTextureTransform(m_model, i);
            GrTransformPop(GR_TRANSFORM_TEXTURE);
        }
        const auto byte = [](f32 value) { return static_cast<u32>(std::clamp(value, 0.0f, 255.0f)); };
        const Coord3f& tint = m_tint.value;
        // Opacity goes into the top byte: 0.5 gives 127.5, cut to 127. The clamp keeps a channel
        // from spilling into its neighbour.
        GrModelSetColor(m_model, byte(opacity * 255) << 24 | byte(tint.x) << 16 | byte(tint.y) << 8 | byte(tint.z));

        constexpr f32 DISTANCE = 220.22021f, FAR_PLANE = 48000;
        // The eye sits at the origin, inside the drum. View and projection are not restored here,
        // which is why OnFrameRender3d pushes both beforehand.
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformLookAt(GR_TRANSFORM_VIEW, {}, {0, DISTANCE, 0}, UP);
        FrameSetProjection(frameId, WIDE_FOV, FAR_PLANE, GR_PERSPECTIVE_WIDTH);
        GrModelSetFrustum(m_model);
        GrDeviceRender({}, {&m_model, 1}, 0);
    }

private:
    HGrModel m_model;
    TSmoothDamp<Coord3f> m_tint{SMOOTH_TIME};
    f32 m_phase = 0;
};

// ---- What the camera can look at ----

struct FocusMode {
    u32 actionPoint;
    f32 height;  // above it
    f32 fov;
    bool isFromBehind = false;
};
constexpr u32 POINT_ORIGIN = 36543, POINT_HEAD = 39456, POINT_RIGHT_HAND = 154318968, POINT_LEFT_HAND = 1595533979;
constexpr u32 POINT_FOOT = 154313745, POINT_MIDDLE = 2393036;
constexpr f32 CHEST = 52;  // above the origin, which lies on the ground
constexpr f32 PORTRAIT_FOV = 0.115f, LARGE_PORTRAIT_FOV = 0.17453294f;
constexpr FocusMode s_focusModes[DOLL_FOCUS_MODES] = {
    {POINT_ORIGIN, CHEST + 8.7f, 0.22f},
    {POINT_ORIGIN, CHEST - 13.5f, 0.51f, true},
    {POINT_HEAD, -9.5f, 0.53f},
    {POINT_HEAD, 0.1f, PORTRAIT_FOV},
    {POINT_HEAD, 0, 0.09f},
    {POINT_HEAD, 0.1f, 0.18f},
    {POINT_MIDDLE, 34, WIDE_FOV},
    {POINT_LEFT_HAND, 3.7f, 0.42f},
    {POINT_RIGHT_HAND, 3.7f, 0.42f},
    {POINT_ORIGIN, CHEST, 0.33f},
    {POINT_ORIGIN, CHEST - 20, 0.5f},
    {POINT_HEAD, 0, 0.22f},
    {POINT_FOOT, 12, 0.4f},
    {POINT_RIGHT_HAND, 0, 0.25f},
};

struct Focus {
    Coord3f point;
    f32 fov;
    // Empty unless the mode looks from behind; the camera then keeps the angle it has.
    std::optional<f32> yaw;
};

// Their angles turn the direction of view about the up axis, then downwards.
constexpr struct {
    GrRgb color;
    f32 intensity;
    GrRgb ambient;
    f32 ambientIntensity;
    // In radians: the first light is turned by about 14.5 degrees and tilted by 29, the second
    // shines straight along the view.
    f32 turn, tilt;
} s_lights[] = {{{0xD1, 0xA4, 0x86}, 0.347f, {0x62, 0x62, 0x70}, 1, 0.25386599f, 0.50773197f},
                {{0x7D, 0xCD, 0xFF}, 0.323232f, {}, 0, 0, 0}};

class CDoll : public CUiCtl {
public:
    static constexpr u32 STYLES = FRAME_STYLE_NORMALIZED_INPUT;

    ~CDoll() override {
        DropComposite();
        for (const HGrLight light : m_lights)
            HandleClose(light);
        HandleClose(m_zone);
    }

private:
    bool Has(u32 styles) const { return FrameTestStyles(m_frameId, styles); }

    void OnFrameCreate(FrameParam) override {
        m_zone = GrLightZoneCreate(GR_LIGHT_ZONE_ALONE);
        for (HGrLight& light : m_lights)
            light = GrLightCreateInZone(m_zone, GR_LIGHT_DIRECTIONAL, {}, 0);
        if (Has(DOLL_STYLE_BACKGROUND)) m_background = std::make_unique<CDollBackground>();
        SetControl({true, false, DOLL_FOCUS_MODES});
    }

    // ---- The figure ----

    void DropComposite() {
        // Also runs when nothing is held, as before the first build. With m_model empty, ApplySlot
        // and GmDollGetFocus return at once.
        HandleCloseSafe(std::exchange(m_model, {}));
        HandleCloseSafe(std::exchange(m_composite, {}));
        m_isOwn = false;
    }
    // Builds the figure from m_appearance, or from a bare profession 1 while that is still 0.
    // m_isOwn must be set before Dress, because emblem and mask are applied only to an own figure.
    void GmDollCreateComposite() {
        DropComposite();
        const u32 flags = CPS_PLAYER_HIGH_DETAIL | CPS_PLAYER_LINK_LOADED |
                          (Has(DOLL_STYLE_OTHER_SKELETON) ? u32{CPS_PLAYER_OTHER_SKELETON} : 0);
        m_composite = CpsCreatePlayer(
            flags, Has(DOLL_STYLE_HALF_RESOLUTION) ? CPS_RESOLUTION_HALF : CPS_RESOLUTION_FULL,
            m_appearance ? m_appearance : CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, 1), {}, &m_model, nullptr);
        m_isOwn = true;
        m_isLarge = m_hasParts = false;
        Dress();
    }
    // Takes a figure from outside or, given none, goes back to the own one. An own figure with
    // extra parts is rebuilt, which takes the parts off; without an appearance the doll is left
    // empty.
    void SetComposite(const HComposite* composite, bool isLarge) {
        if (!composite || !*composite) {
            if (m_isOwn && !m_hasParts) return;  // it is as if new
            return m_appearance ? GmDollCreateComposite() : DropComposite();
        }
        // Duplicated before DropComposite, because the caller may hand in the very composite that
        // is held now, and closing first could release it.
        const HComposite kept = HandleDuplicate(*composite);
        DropComposite();
        m_composite = kept;
        m_model = CpsGetModel(kept);
        m_isLarge = isLarge;
        Dress();
    }
    void ShowComposite(const HComposite* composite) { SetComposite(composite, false); }
    void ShowLargeComposite(const HComposite* composite) { SetComposite(composite, true); }
    // Parts go only on an own figure, which is built here if the doll is empty. m_hasParts makes a
    // later SetComposite without a composite rebuild the figure instead of keeping it.
    void SetPart(const CpsSummary::Item& part) {
        if (!m_composite) GmDollCreateComposite();
        if (!m_isOwn || !CpsIsItemComposite(part.compositeId)) return;
        m_hasParts = true;
        CpsSetItem(m_composite, part.compositeId, part.dyeColor, part.dye);
    }
    void SetTint(const DollTint& tint) const {
        ASSERT(Has(DOLL_STYLE_BACKGROUND));
        m_background->SetTint(tint);
    }
    void SetMask(u32 mask) {
        m_mask = mask;
        ApplyMask();
    }
    void SetEmblem(const GuildTabard* emblem) {
        m_emblem = emblem ? std::optional(*emblem) : std::nullopt;
        GmDollApplyEmblem();
    }
    void SetTeamColor(u32 color) {
        if (std::exchange(m_teamColor, color) != color) GmDollApplyEmblem();
    }
    void Hold(f32 seconds) { m_holdTime = seconds; }
    void SetAppearance(u32 appearance) {
        const u32 changed = std::exchange(m_appearance, appearance) ^ appearance;
        // The new value is already stored, so it is used when the own figure is built again.
        if (m_composite && !m_isOwn) return;
        if (!m_composite || !CpsSetAppearance(m_composite, appearance, nullptr)) return GmDollCreateComposite();
        // -1 fills the height field with ones, which makes a mask for it. A new height moves the
        // point the camera looks at, so the figure is posed again and the camera jumps there
        // instead of gliding.
        if (!(changed & CharCliAppearanceSet(CHAR_APPEARANCE_HEIGHT, -1)) || !ModelIsLoaded(m_model)) return;
        Pose();
        GmDollUpdateFocus();
        Jump(m_fov, m_fov.target);
        Jump(m_target, m_target.target);
    }
    // Animates by 0 seconds and throws the list of models away; what counts is that the action
    // points get their places.
    void Pose() const {
        ModelList models;
        ModelAnimate(m_model, 0, &models, MODEL_ANIMATE_HIDE_EFFECTS);
    }

    // Runs for each new composite and applies what the doll remembers, so items and emblem set
    // before there was a figure appear now.
    void Dress() {
        GmDollApplyEmblem();
        ApplyMask();
        for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS; ++slot)
            ApplySlot(slot);
        ApplySlot(ITEM_EQUIP_PRIMARY_HAND, UI_CHAR_MODEL_ALTERNATE_POSE);
        if (!Has(DOLL_STYLE_SAME_HEIGHT) || !m_model) return;
        constexpr f32 HEIGHT = 72;
        f32 radius = 0, top = 0, bottom = 0;
        // The scale goes back to 1 before measuring, so that an earlier one does not enter the
        // height. A figure 80 high gets 72 / 80 = 0.9; if the extents stay 0, scale 1 is kept and
        // nothing is divided by zero.
        ModelSetScale(m_model, 1);
        ModelGetExtents(m_model, 0, &radius, &top, &bottom);
        if (const f32 height = std::fabs(top - bottom); height > 1) ModelSetScale(m_model, HEIGHT / height);
    }
    void GmDollApplyEmblem() const {
        if (!m_isOwn) return;
        // A team colour without an emblem is still worth setting, with a null tabard.
        if (m_flags & DOLL_HIDE_EMBLEM || (!m_emblem && !m_teamColor)) return CpsClearEmblem(m_composite);
        CpsSetEmblem(m_composite, m_emblem ? &*m_emblem : nullptr, m_teamColor);
    }
    // Bits set in m_mask are components left out: 0x1 is passed on as 0xFFFFFFFE. A full mask is
    // not passed at all, as OnFrameRender3d then skips the figure.
    void ApplyMask() const {
        if (m_isOwn && m_mask != DOLL_MASK_ALL)
            CpsSetComponentMasks(m_composite, ~m_mask, DOLL_MASK_ALL, ~m_mask, DOLL_MASK_ALL);
    }
    // A figure from outside takes just the items for the hands. The hide flags are added at each
    // call, so an item put in a hidden slot stays hidden.
    void ApplySlot(u32 slot, u32 flags = 0) const {
        if (!m_model || Has(DOLL_STYLE_NO_ITEMS)) return;
        if (!m_isOwn && !GmItemEquipMaskHasHand(1u << slot)) return;  // it comes with its clothes
        if (m_flags & DOLL_HIDE_HELM) flags |= UI_CHAR_MODEL_HIDE_HELM;
        if (m_flags & DOLL_HIDE_COSTUME_1) flags |= UI_CHAR_MODEL_HIDE_COSTUME_1;
        if (m_flags & DOLL_HIDE_COSTUME_2) flags |= UI_CHAR_MODEL_HIDE_COSTUME_2;
        UiCharModelSetEquipment(m_composite, m_model, m_items, m_dyes, slot, flags);
    }
    void GmDollSetSlotItem(const DollItem& item) {
        ASSERT(item.equipSlot < ITEM_EQUIP_SLOTS);
        m_items[item.equipSlot] = item.itemId;
        m_dyes[item.equipSlot] = item.dye;
        ApplySlot(item.equipSlot);
    }
    void SetFlags(const DollFlags& flags) {
        // Bits in mask are replaced and the others kept: 0x5 with mask 0x4 and values 0 becomes
        // 0x1, so 0x4 has changed. m_flags must be new before the calls below, which read it.
        const u32 old = std::exchange(m_flags, (m_flags & ~flags.mask) | flags.values);
        const u32 changed = old ^ m_flags;
        if (changed & DOLL_HIDE_EMBLEM) GmDollApplyEmblem();
        if (changed & DOLL_HIDE_HELM) ApplySlot(ITEM_EQUIP_HELM);
        if (changed & DOLL_HIDE_COSTUME_1) ApplySlot(ITEM_EQUIP_COSTUME_1);
        if (changed & DOLL_HIDE_COSTUME_2) ApplySlot(ITEM_EQUIP_COSTUME_2);
    }
    void SetOpacity(f32 opacity) { m_opacity = std::clamp(opacity, 0.0f, 1.0f); }

    // ---- The camera ----

    void SetControl(const DollControl& control) {
        constexpr u32 FILE_CURSOR_TURN = 134682;
        ASSERT(control.focusMode <= DOLL_FOCUS_MODES);
        m_canRotate = control.canRotate;
        // Names the near end of the zoom; DOLL_FOCUS_MODES, one past the last mode, turns zooming
        // off, and with it the middle button and wheel.
        m_focusMode = control.focusMode;
        FrameSetMouseFlags(m_frameId,
                           FRAME_MOUSE_DEFAULT | FRAME_MOUSE_SCROLL | (m_canRotate ? FRAME_MOUSE_RIGHT : 0) |
                               (CanZoom() ? FRAME_MOUSE_MIDDLE | FRAME_MOUSE_WHEEL : 0),
                           FRAME_ALL_FLAGS);
        FrameClearCursor(m_frameId);
        if (control.hasCursor) FrameSetCursor(m_frameId, ConstFileName(FILE_CURSOR_TURN), {16, 16});
    }
    bool CanZoom() const { return m_focusMode != DOLL_FOCUS_MODES; }

    // Finds the point a mode looks at, or nothing until the model is loaded, which callers must
    // handle. An unposed model is posed first, as its action points depend on that; without the
    // point, the aim starts from {0, 0, 0}.
    std::optional<Focus> GmDollGetFocus(u32 mode) const {
        if (!m_model || !ModelIsLoaded(m_model)) return {};
        if (!ModelIsPosed(m_model)) Pose();
        const FocusMode& row = s_focusModes[mode];
        TArray<Coord3f> points, directions;
        ModelGetActionPoints(m_model, row.actionPoint, &points, &directions);
        Focus focus{points.IsEmpty() ? Coord3f{} : points[0], m_isLarge ? LARGE_PORTRAIT_FOV : row.fov, {}};
        focus.point.z -= row.height;
        if (row.isFromBehind)
            focus.yaw = directions.IsEmpty() ? -MATH_PI / 2 : std::atan2(-directions[0].y, -directions[0].x);
        return focus;
    }
    void GmDollSetFocus(const DollFocus& wish) {
        ASSERT(wish.focusMode < DOLL_FOCUS_MODES);
        m_requestedMode = wish.focusMode;
        const std::optional<Focus> focus = GmDollGetFocus(wish.focusMode);
        m_pendingFocus = focus ? std::nullopt : std::optional(wish);
        if (!focus) return;
        // Asking for the zoom's own mode zooms fully in, another mode fully out. One case leaves
        // the zoom alone: the whole figure is asked for, zooming is on and the target is 0.9 or
        // less, so the user's own setting survives.
        if (wish.focusMode == m_focusMode)
            m_zoom.target = 1;
        else if (wish.focusMode != DOLL_FOCUS_WHOLE || !CanZoom() || m_zoom.target > 0.9f)
            m_zoom.target = 0;
        m_target.target = focus->point;
        m_fov.target = focus->fov;
        if (focus->yaw) m_yaw.target = *focus->yaw;
        if (!wish.isImmediate) return;
        Jump(m_target, m_target.target);
        for (TSmoothDamp<f32>* state : {&m_fov, &m_yaw, &m_zoom})
            Jump(*state, state->target);
    }
    // Follows the point as the animation moves it. With zooming on, point and field of view lie
    // between the whole figure and the focus: at zoom 0.5, z -40.12 and z -60.7 give -50.41.
    // Without it only the portrait is followed, and by jumps, so the face does not lag.
    void GmDollUpdateFocus() {  // the figure moves
        if (CanZoom()) {
            const std::optional<Focus> focus = GmDollGetFocus(m_focusMode);
            if (!focus) return;
            const Coord3f whole{0, 0, Has(DOLL_STYLE_SAME_HEIGHT) ? -34 : -40.12f};
            m_target.target = whole + (focus->point - whole) * m_zoom.target;
            m_fov.target = std::lerp(WIDE_FOV, focus->fov, m_zoom.target);
        } else if (m_requestedMode == DOLL_FOCUS_PORTRAIT) {
            if (const std::optional<Focus> focus = GmDollGetFocus(DOLL_FOCUS_PORTRAIT)) Jump(m_target, focus->point);
        }
    }
    // Jumps rather than glides, so the picture keeps up with the hand. m_zoom is set first,
    // because GmDollUpdateFocus derives both targets from it. 100 units add 0.2, and the clamp
    // stops at 1.
    void GmDollZoom(f32 amount) {
        constexpr f32 PER_UNIT = 0.002f;
        if (!CanZoom()) return;
        Jump(m_zoom, std::clamp(m_zoom.target + amount * PER_UNIT, 0.0f, 1.0f));
        GmDollUpdateFocus();
        Jump(m_target, m_target.target);
        Jump(m_fov, m_fov.target);
    }
    void Turn(f32 angle) {
        if (m_canRotate) Jump(m_yaw, m_yaw.target - angle);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (mouse.button && (m_canRotate || CanZoom())) FrameQueryMouseButton(mouse.button);
        FrameNotify(m_frameId, DOLL_NOTIFY_MOUSE_DOWN, &mouse);
    }
    void OnFrameMouseHover(bool isHovered) override { FrameNotify(m_frameId, DOLL_NOTIFY_HOVER, isHovered); }
    void OnFrameMouseWheel(const FrameMsgMouse& mouse) override { GmDollZoom(mouse.amount); }
    void OnFrameScroll(const FrameMsgMouse& mouse) override { Turn(mouse.amount * 0.005f); }
    void OnMouseDelta(const FrameMsgMouse& mouse) {
        constexpr u32 MIDDLE_BUTTON = 0x2;
        // The middle button zooms without turning, other drags do both. 500 units sideways turn by
        // 1 radian.
        if (!(mouse.buttonState & MIDDLE_BUTTON)) Turn(mouse.point.x * 0.002f);
        GmDollZoom(mouse.point.y);
    }

    // ---- Drawing ----

    Coord3f GetEye() const {
        constexpr f32 DISTANCE = 110, FAR_LEVEL = 0.99254614f, FAR_HEIGHT = 13.405627f;  // 7 degrees above
        const f32 zoom = m_zoom.value;
        // The eye stays about 110 from the target, since zooming in narrows the field of view
        // instead. At zoom 0 it is 109.18 away on the level and 13.41 up; at zoom 1 it is level
        // with the target.
        const f32 level = DISTANCE * std::lerp(FAR_LEVEL, 1.0f, zoom);
        return m_target.value +
               Coord3f{std::cos(m_yaw.value) * level, std::sin(m_yaw.value) * level, -FAR_HEIGHT * (1 - zoom)};
    }
    // Directions start from the view, so the light stays with the camera when the user turns it.
    // The cross product gives a level axis for the tilt; it would be zero for a view straight up
    // or down, which GetEye's small height rules out.
    void PlaceLights(const Coord3f& view) const {
        const f32 scale = ModelGetLightingMode() ? 0.5f : 1;
        for (u32 i = 0; i < std::size(s_lights); ++i) {
            const auto& look = s_lights[i];
            GrLightSetColor(m_lights[i], look.color, look.intensity * 1.5f * scale);
            GrLightSetColor2(m_lights[i], look.ambient, look.ambientIntensity * scale);
            const Coord3f turned = MathRotateAxis(view, UP, look.turn);
            GrLightSetDirection(m_lights[i], MathRotateAxis(turned, MathNormalize(MathCross(UP, turned)), look.tilt),
                                false);
        }
    }
    void RenderFigure(f32 seconds, f32 opacity) {
        constexpr f32 FAR_PLANE = 250;
        const Coord3f eye = GetEye(), view = MathNormalize(m_target.value - eye);
        PlaceLights(view);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformLookAt(GR_TRANSFORM_VIEW, eye, m_target.value, UP);
        FrameSetProjection(m_frameId, m_fov.value, FAR_PLANE, GR_PERSPECTIVE_WIDTH);
        ModelPushView();
        ModelSetView(eye, view);
        ModelSetOpacity(m_model, static_cast<u32>(opacity * 255));
        // Without this the models of the last render would be drawn again.
        m_grModels.Truncate(0);
        // While held, the figure gets 0 seconds and stands still. The hold runs down here, so it
        // does not pass while the figure is not drawn.
        ModelAnimate(m_model, m_holdTime > 0 ? 0 : seconds, &m_grModels, 0);
        m_holdTime = std::max(m_holdTime - seconds, 0.0f);
        ModelPopView();
        GrModelsSetFrustum(m_grModels.Span());
        GrModelsSetLightZone(m_grModels.Span(), m_zone);
        GrDeviceRender({}, m_grModels.Span(), 0);
    }
    void OnFrameRender3d(const FrameMsgRender3d& msg) override {
        for (TSmoothDamp<f32>* state : {&m_fov, &m_yaw, &m_zoom})
            MathSmoothDamp(*state, msg.elapsed);
        MathSmoothDamp3(m_target, msg.elapsed);
        if (m_background) m_background->Advance(msg.elapsed);
        // A copy, because GmDollSetFocus resets m_pendingFocus and reads its argument again
        // afterwards.
        if (m_pendingFocus) GmDollSetFocus(DollFocus(*m_pendingFocus));
        GmDollUpdateFocus();

        // Background and figure load their own view and projection and are drawn without haze; the
        // pops at the end undo this in reverse order for whatever is drawn next.
        GrTransformPush(GR_TRANSFORM_PROJECTION);
        GrTransformPush(GR_TRANSFORM_VIEW);
        GrDevicePushHaze({});
        GrDeviceSetHaze({}, 0, 0, 0);
        GrDeviceSetHazeRange({}, 0, 0);
        GrDeviceClear({}, GR_CLEAR_DEPTH, 0);  // the background leaves the depth alone
        const f32 opacity = m_opacity * FrameGetShownOpacity(m_frameId);
        if (m_background && !GrDeviceGetState({})) m_background->Render(m_frameId, opacity);
        if (m_model && m_mask != DOLL_MASK_ALL) RenderFigure(msg.elapsed, opacity);
        GrDevicePopHaze({});
        GrTransformPop(GR_TRANSFORM_VIEW);
        GrTransformPop(GR_TRANSFORM_PROJECTION);
    }

    HComposite m_composite;
    HModel m_model;
    bool m_isOwn = false;     // built from m_appearance
    bool m_hasParts = false;  // then it wears more than m_items
    bool m_isLarge = false;
    u32 m_appearance = 0;
    u32 m_mask = 0;
    u32 m_flags = 0;
    u32 m_items[ITEM_EQUIP_SLOTS] = {};
    u32 m_dyes[ITEM_EQUIP_SLOTS] = {};
    std::optional<GuildTabard> m_emblem;
    u32 m_teamColor = 0;
    f32 m_opacity = 1;
    f32 m_holdTime = 0;

    TSmoothDamp<Coord3f> m_target{SMOOTH_TIME, {0, 0, -34}, {0, 0, -34}};
    TSmoothDamp<f32> m_fov{SMOOTH_TIME, WIDE_FOV, WIDE_FOV};
    TSmoothDamp<f32> m_yaw{SMOOTH_TIME, MATH_PI / 2, MATH_PI / 2};
    TSmoothDamp<f32> m_zoom{2 * SMOOTH_TIME};
    bool m_canRotate = true;
    // The near end of the zoom, set by SetControl, while m_requestedMode is the mode last asked
    // for through GmDollSetFocus.
    u32 m_focusMode = DOLL_FOCUS_MODES;
    u32 m_requestedMode = DOLL_FOCUS_MODES;
    std::optional<DollFocus> m_pendingFocus;  // until the model is loaded

    HGrLightZone m_zone;
    HGrLight m_lights[std::size(s_lights)];
    std::unique_ptr<CDollBackground> m_background;
    ModelList m_grModels;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_MOUSE_DELTA, &CDoll::OnMouseDelta>(),
                                             UiOn<DOLL_MSG_HOLD, &CDoll::Hold>(),
                                             UiOn<DOLL_MSG_SET_APPEARANCE, &CDoll::SetAppearance>(),
                                             UiOn<DOLL_MSG_SET_TINT, &CDoll::SetTint>(),
                                             UiOn<DOLL_MSG_SET_MASK, &CDoll::SetMask>(),
                                             UiOn<DOLL_MSG_SET_COMPOSITE, &CDoll::ShowComposite>(),
                                             UiOn<DOLL_MSG_SET_LARGE_COMPOSITE, &CDoll::ShowLargeComposite>(),
                                             UiOn<DOLL_MSG_SET_ITEM, &CDoll::GmDollSetSlotItem>(),
                                             UiOn<DOLL_MSG_SET_CONTROL, &CDoll::SetControl>(),
                                             UiOn<DOLL_MSG_SET_OPACITY, &CDoll::SetOpacity>(),
                                             UiOn<DOLL_MSG_SET_EMBLEM, &CDoll::SetEmblem>(),
                                             UiOn<DOLL_MSG_SET_TEAM_COLOR, &CDoll::SetTeamColor>(),
                                             UiOn<DOLL_MSG_SET_FLAGS, &CDoll::SetFlags>(),
                                             UiOn<DOLL_MSG_SET_FOCUS, &CDoll::GmDollSetFocus>(),
                                             UiOn<DOLL_MSG_SET_PART, &CDoll::SetPart>()};
};

}  // namespace

u32 GmDollProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDoll>(hdr, msg, out);
}

// part packs the composite in its low 16 bits and the dye in the high 16: 0x00030012 is composite
// 0x12 with dye 3. Dye 0 becomes ITEM_DYE_MATERIAL_ANY, and composite 0 sends nothing.
void GmDollSetPart(FrameId dollId, u32 part, u32 dyeColor) {
    const u32 dye = part >> 16;
    const CpsSummary::Item item{part & 0xFFFF, dyeColor, dye ? dye : ITEM_DYE_MATERIAL_ANY};
    if (item.compositeId) FrameSendMsg(dollId, DOLL_MSG_SET_PART, &item);
}
