/*
 * Paints the state of a skill over its icon, with one small frame class for each kind of state.
 * Other files reach the classes through the procs near the end. A frame takes its state from the
 * messages in its HANDLERS, keeps it in members and invalidates what it painted when that changes;
 * painting waits for the draw message. Image lists are static, shared by the frames of a class,
 * and have to exist from Register to Unregister for these to draw. What moves is driven by update
 * messages or left to a progress bar.
 */
#include "Windows/Skill/GmCtlSkImageEffect.h"

#include <cmath>
#include <limits>
#include <utility>

#include "Base/Time.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiInput.h"
#include "Windows/Skill/GmClock.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmSkRequirements.h"

namespace {

constexpr u32 LAYER = FRAME_BACKGROUND_LAYER;

// ---- Art ----

struct Sheet {
    u32 fileId;
    Coord2u dims;
    Coord2u cell;
    u32 count;
    u32 format;
    // The defaults let the colour and alpha of the model count, which CDisabled needs for its half
    // strength.
    u32 texOp = GR_TEXOP_BLEND;
    u32 texFlags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA;
};
constexpr Sheet Light(u32 fileId, Coord2u dims, u32 count) {  // brightens the icon below it
    return {fileId, dims, {64, 64}, count, GR_FORMAT_DXTL, GR_TEXOP_MODULATE_2X, GR_TEXFLAG_DXTL};
}
constexpr Sheet Cover(u32 fileId, u32 format) {
    return {fileId, {64, 64}, {56, 56}, 1, format};
}

// CLoop counts to this whatever sheet it is given, so a looping sheet needs 16 cells: 256 / 64 = 4
// in a row, 4 rows.
constexpr u32 LOOP_CELLS = 16;
constexpr Sheet SHEET_HERO_MARKS{157942, {64, 64}, {32, 32}, 4, GR_FORMAT_ARGB8888};
constexpr Sheet SHEET_SELECTED = Cover(265557, GR_FORMAT_ARGB4444);
constexpr Sheet SHEET_HOVER = Light(144753, {64, 64}, 1);
constexpr Sheet SHEET_READY = Light(143776, {64, 64}, 1);
constexpr Sheet SHEET_DROP = Cover(265562, GR_FORMAT_ARGB4444);
constexpr Sheet SHEET_DISABLED = Cover(122685, GR_FORMAT_DXT1);
constexpr Sheet SHEET_LOADING = Cover(257172, GR_FORMAT_DXT5);
constexpr Sheet SHEET_PENDING = Light(143774, {256, 256}, LOOP_CELLS);
constexpr Sheet SHEET_ADRENALINE{143772,
                                 {256, 256},
                                 {64, 64},
                                 LOOP_CELLS,
                                 GR_FORMAT_DXT1,
                                 GR_TEXOP_MODULATE,
                                 GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR};
constexpr Sheet SHEET_PROVIDED_LINKS{164476, {128, 64}, {32, 32}, 6, GR_FORMAT_ARGB8888};
constexpr Sheet SHEET_REQUIRED_LINKS{164477, {128, 64}, {32, 32}, 6, GR_FORMAT_ARGB8888};
// 128 / 21 gives 6 whole cells in a row, and two rows of 64 make 12, enough for the highest cell
// in WEAPON_CELLS, 8.
constexpr Sheet SHEET_WEAPONS{158160, {128, 128}, {21, 64}, SKILL_STIPULATIONS_WEAPON_TYPES, GR_FORMAT_DXT5};
constexpr Sheet SHEET_FAILED = Cover(158162, GR_FORMAT_ARGB8888);

// The caller owns the list. Clamping keeps the opposite edge of the texture from bleeding in where
// a picture is filtered at its border.
HFrameImageList CreateImages(const Sheet& sheet) {
    return FrameImageListCreateFromArt(sheet.format, sheet.texOp,
                                       sheet.texFlags | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V, sheet.cell, sheet.dims,
                                       ConstFileName(sheet.fileId), sheet.count);
}

// An overlay whose frames share the images of one sheet. CELL is the one it draws unless it knows better.
template <const Sheet& SHEET, u32 CELL = 0>
class COverlay : public CUiCtl {
public:
    static void Register() {
        // Each pair of SHEET and CELL is a class with a list of its own, so the two overlays that
        // use SHEET_HERO_MARKS don't trip this assert for each other.
        ASSERT(!sm_imageList);
        sm_imageList = CreateImages(SHEET);
    }
    static void Unregister() { HandleClose(std::exchange(sm_imageList, {})); }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, LAYER)) Draw(draw.clientRect);
    }

protected:
    virtual void Draw(const Rect4f& rect) { FrameAddImage(m_frameId, rect, sm_imageList, CELL, LAYER); }
    // Repaints the background layer alone; what is drawn on another one needs CUiCtl::Redraw.
    void Redraw() const { FrameInvalidateLayers(m_frameId, 1 << LAYER); }

    static inline HFrameImageList sm_imageList;
};

// Goes through its cells, out of step with its neighbours.
template <const Sheet& SHEET>
class CLoop : public COverlay<SHEET> {
public:
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        // One update moves on by one cell at most, however long it took, because the timer
        // restarts at 0 and drops the excess. At 0.0625 s a cell, a round of 16 takes a second or
        // a little more.
        m_cellTimer += update.elapsed;
        if (m_cellTimer < CELL_SECONDS) return;
        m_cellTimer = 0;
        m_cell = (m_cell + 1) % LOOP_CELLS;
        this->Redraw();
    }

protected:
    void Draw(const Rect4f& rect) override { FrameAddImage(this->m_frameId, rect, this->sm_imageList, m_cell, LAYER); }

    static constexpr f32 CELL_SECONDS = 0.0625f;
    u32 m_cell = RandU32() % LOOP_CELLS;
    // Without a random start here too, two frames that began on the same cell would switch
    // together.
    f32 m_cellTimer = RandFloatRange(0, CELL_SECONDS);

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_UPDATE, &CLoop::OnFrameUpdate>()};
};

// ---- The overlays ----

class CDisabled : public COverlay<SHEET_DISABLED> {
    void Draw(const Rect4f& rect) override {
        constexpr GrColor HALF_SEEN = 0x80FFFFFF;
        HGrModel model;
        // The alpha is set on the model that was added; its handle is this method's to close.
        FrameAddImage(m_frameId, rect, sm_imageList, 0, LAYER, &model);
        GrModelSetColor(model, HALF_SEEN);
        HandleClose(model);
    }
};

class CLoading : public COverlay<SHEET_LOADING> {
    static constexpr f32 LOOK_SECONDS = 1, FADE_SECONDS = 1.5f;

    void OnFrameCreate(FrameParam createParam) override {
        m_pendingFileId = createParam.Value();
        ASSERT(m_pendingFileId);
        FrameSetTimer(m_frameId, 0, LOOK_SECONDS);
    }
    void OnFrameTimer(const FrameMsgTimer&) override {
        // The timer is set anew for each look, and no more once the file is there. From then on
        // the fade has charge of the frame and ends by destroying it.
        if (FileExistsId({}, m_pendingFileId, 0))
            FrameFade(m_frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
        else
            FrameSetTimer(m_frameId, 0, LOOK_SECONDS);
    }

    u32 m_pendingFileId = 0;
};

class CAdrenaline : public CLoop<SHEET_ADRENALINE> {
    static constexpr f32 BLINK_SECONDS = 4;
    void SetFill(f32 fill) {
        fill = std::clamp(fill, 0.0f, 1.0f);
        if (std::exchange(m_fill, fill) != fill) Redraw();
    }
    void SetTimer(f32 seconds) {
        // Steady until BLINK_SECONDS are left: 10 s puts the first toggle at 4, while 3 s puts it
        // at 3, so blinking begins with the next update. A time of 0 or less means no timer to
        // OnFrameUpdate, and the picture stays visible. The loop's next cell brings the redraw.
        m_remaining = std::max(seconds, 0.0f);
        m_nextToggle = std::min(m_remaining, BLINK_SECONDS);
        m_isHidden = false;
    }
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        // Comes before the early return, as the cells go on turning without a timer.
        CLoop::OnFrameUpdate(update);
        if (m_remaining <= 0) return;
        m_remaining -= update.elapsed;
        if (m_remaining > m_nextToggle) return;
        // The wait for the next toggle is an eighth of what remains, kept between 0.0625 and 1/3
        // s: at 4 s the eighth is 0.5, cut to 1/3, so the next comes near 3.67; at 1 s it comes at
        // 0.875. When time is up the picture ends hidden whatever the phase, and stays so until
        // SetTimer.
        m_isHidden = m_remaining <= 0 || !m_isHidden;
        m_nextToggle = std::max(m_remaining - std::clamp(m_remaining / 8, CELL_SECONDS, 1 / 3.0f), 0.0f);
        Redraw();
    }

    // The cell rises from below, and its first row is stretched over what it hasn't reached.
    void Draw(const Rect4f& rect) override {
        Size2f cell;
        Coord2f origin;
        const HGrMaterial page = FrameImageListGetImage(sm_imageList, m_cell, &cell, &origin);
        // Heights count from the lower edge. In a rect from 0 to 64 a fill of 0.25 gives level 16:
        // the lower quad shows the top quarter of the cell there, the upper one stretches a strip
        // of no height over the other 48. Hidden means level 0, so the upper quad covers it all.
        const f32 level = m_isHidden ? 0 : rect.Height() * m_fill;
        FrameAddMaterialQuad(m_frameId, {rect.left, level, rect.right, rect.top}, page, {cell.width, 0}, origin, LAYER);
        FrameAddMaterialQuad(m_frameId, {rect.left, rect.bottom, rect.right, level}, page,
                             {cell.width, cell.height * m_fill}, origin, LAYER);
        HandleClose(page);
    }

    f32 m_fill = 1;
    // Infinity less the elapsed time stays infinite, so without a SetTimer it never blinks.
    f32 m_remaining = std::numeric_limits<f32>::infinity();
    f32 m_nextToggle = 0;
    bool m_isHidden = false;

public:
    // UiOnAll brings in the update handler of CLoop. OnFrameUpdate is virtual, so the override
    // above is what runs.
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_SK_ADRENALINE_MSG_SET_FILL, &CAdrenaline::SetFill>(),
                                             UiOn<GM_SK_ADRENALINE_MSG_SET_TIMER, &CAdrenaline::SetTimer>(),
                                             UiOnAll(CLoop::HANDLERS)};
};

class CTimerBar : public CUiCtl {
    static constexpr u32 FULL = 10000;
    void OnFrameCreate(FrameParam) override {
        m_barId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, 0, UiCtlProgressThinProc);
        CtlProgressSetMax(m_barId, FULL);
        CtlProgressSetValue(m_barId, 0);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override { GmCtlSkEffectPlaceBar(m_barId, layout.size); }

    void SetColor(GrColor color) const { FrameSendMsg(m_barId, UI_PROGRESS_THIN_MSG_SET_COLOR, &color); }
    void SetTime(const GmSkTime& time) const {
        // The bar runs down by itself from this value and rate, without update messages here. With
        // 3 of 12 seconds left it starts at 2500 and loses 833 a second, so it is empty after 3.
        // An infinite time stands full with rate 0; a GmSkTime of zeros empties the bar.
        u32 value = 0;
        f32 rate = 0;
        if (std::isinf(time.remaining)) {
            value = FULL;
        } else if (time.total > 0) {
            value = static_cast<u32>(FULL * std::clamp(time.remaining / time.total, 0.0f, 1.0f));
            rate = -(FULL / time.total);
        }
        // Compared before the new value goes in: time gained flashes, a first start included, a
        // step down doesn't.
        if (value > CtlProgressGetValue(m_barId)) FrameSendMsg(m_barId, UI_PROGRESS_THIN_MSG_FLASH);
        CtlProgressSetValue(m_barId, value);
        CtlProgressSetIncrementsPerSecond(m_barId, rate);
    }

    FrameId m_barId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_SK_TIMER_BAR_MSG_SET_COLOR, &CTimerBar::SetColor>(),
                                             UiOn<GM_SK_TIMER_BAR_MSG_SET_TIME, &CTimerBar::SetTime>()};
};

class CKey : public CUiCtl {
    static constexpr f32 SIZE = 24;

    void SetAction(u32 actionId) {
        ASSERT(!actionId || (actionId >= CONST_KEY_FIRST && actionId < CONST_KEY_TERM));
        if (std::exchange(m_actionId, actionId) != actionId) Redraw();
    }
    void OnKeys() const {
        // These messages can change the icon or its opacity while m_actionId stays the same, which
        // SetAction would not notice.
        if (m_actionId) FrameInvalidateLayers(m_frameId, 1 << LAYER);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {std::min(measure.maxSize.width, SIZE), std::min(measure.maxSize.height, SIZE)};
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, LAYER) || !m_actionId) return;
        // Asked for at each drawing and not kept, so the repaint from OnKeys is enough to show a
        // new binding.
        const UiInputIcon icon = UiInputGetCommandIcon(m_actionId);
        if (icon.kind == UI_INPUT_ICON_NONE) return;
        // A gamepad binding that needs a modifier is drawn at half strength until that is held.
        const bool isAtHand = icon.key || FrameGamepadIsModifierActive(icon.binding.modifier);
        FrameSetOpacity(m_frameId, isAtHand ? 1 : 0.5f);
        FrameAddImage(m_frameId, draw.clientRect, icon.images, icon.index, LAYER);
    }

    u32 m_actionId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<GM_SK_KEY_MSG_SET_ACTION, &CKey::SetAction>(), UiOn<FRAME_MSG_GAMEPAD_MODE, &CKey::OnKeys>(),
        UiOn<FRAME_MSG_GAMEPAD_MODIFIER, &CKey::OnKeys>(), UiOn<FRAME_MSG_KEYMAP_CHANGED, &CKey::OnKeys>()};
};

class CRecharge : public CUiCtl {
public:
    ~CRecharge() override { HandleClose(m_model); }

private:
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, LAYER)) return;
        GmSkModelFit(m_model, draw.size);
        FrameAddModels(m_frameId, {&m_model, 1}, LAYER);
    }

    void SetTime(const GmSkTime& time) {
        // The remaining time stands in for a total that is 0, and for an endless wait: 5 s of 0
        // makes a clock of 5 that starts at 0. With 3 of 12 left it is set to 9 of 12. If the
        // remaining time isn't below the total, or the total is infinite, it starts at 0, so
        // neither a negative time nor infinity less infinity comes out.
        const f32 total = time.total > 0 && std::isfinite(time.remaining) ? time.total : time.remaining;
        m_clock.Set(time.remaining < total && std::isfinite(total) ? total - time.remaining : 0, total);
        Subscribe({FRAME_MSG_UPDATE});  // until it is over
    }
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        if (m_clock.Advance(update.elapsed)) return;
        // Before the notification, since a receiver may answer with a new time: that subscribes
        // again, and an Unsubscribe after it would stop the new clock.
        Unsubscribe({FRAME_MSG_UPDATE});
        FrameNotify(m_frameId, GM_SK_RECHARGE_NOTIFY_DONE);
    }

    // Must stay ahead of m_model: members are initialised in the order of declaration, and the
    // clock makes the model.
    CGmClock m_clock;
    HGrModel m_model = m_clock.CreateModel({0, 0, 1, 1});

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_SK_RECHARGE_MSG_SET_TIME, &CRecharge::SetTime>()};
};

class CRequirements : public COverlay<SHEET_FAILED> {
    // From link to cell, for both link sheets. SKILL_LINK_NONE has no entry and must be ruled out
    // before the lookup; the same goes for the end value of WEAPON_CELLS.
    static constexpr u32 LINK_CELLS[SKILL_LINK_NONE] = {3, 0, 1, 2, 4, 5};
    static constexpr u32 WEAPON_CELLS[SKILL_STIPULATIONS_WEAPON_TYPES] = {3, 0, 4, 2, 5, 7, 8, 6, 1};

public:
    static void Register() {
        COverlay::Register();
        sm_providedComboLinkImageList = CreateImages(SHEET_PROVIDED_LINKS);
        sm_requiredComboLinkImageList = CreateImages(SHEET_REQUIRED_LINKS);
        sm_requiredWeaponTypeImageList = CreateImages(SHEET_WEAPONS);
    }
    static void Unregister() {
        COverlay::Unregister();
        HandleClose(std::exchange(sm_providedComboLinkImageList, {}));
        HandleClose(std::exchange(sm_requiredComboLinkImageList, {}));
        HandleClose(std::exchange(sm_requiredWeaponTypeImageList, {}));
    }

private:
    bool HasFailed() const { return m_shown.hasFailed; }
    void Set(const GmSkRequirements& requirements) {
        // The end values are allowed, as they stand for no mark.
        ASSERT(requirements.providedComboLink <= SKILL_LINK_NONE);
        ASSERT(requirements.requiredComboLink <= SKILL_LINK_NONE);
        ASSERT(requirements.requiredWeaponType <= SKILL_STIPULATIONS_WEAPON_TYPES);
        if (std::exchange(m_shown, requirements) != requirements) CUiCtl::Redraw();  // the marks have another layer
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        // The cover goes on LAYER, which COverlay tests for itself, so this has to come before the
        // return for layers other than that of the marks.
        if (m_shown.hasFailed) COverlay::OnFrameDraw(draw);
        if (!UiIsLayer(draw, FRAME_IMAGE_LAYER)) return;
        const auto add = [&](const Rect4f& rect, HFrameImageList images, u32 cell) {
            FrameAddImage(m_frameId, rect, images, cell, FRAME_IMAGE_LAYER);
        };
        const auto [width, height] = draw.size;
        // In an icon of 56 by 56 the marks come out at the size of their cells: a link 32 square,
        // a weapon 21 by 64.
        const Size2f link{width * 4 / 7, height * 4 / 7};
        if (m_shown.providedComboLink != SKILL_LINK_NONE) {
            add({width - link.width, height - link.height, width, height}, sm_providedComboLinkImageList,
                LINK_CELLS[m_shown.providedComboLink]);
        }
        // Weapon and required link share the left side, so the weapon wins when both are set. It
        // reaches a seventh of the height below the icon, 8 in 56.
        if (m_shown.requiredWeaponType != SKILL_STIPULATIONS_WEAPON_TYPES) {
            add({0, -height / 7, width * 3 / 8, height}, sm_requiredWeaponTypeImageList,
                WEAPON_CELLS[m_shown.requiredWeaponType]);
        } else if (m_shown.requiredComboLink != SKILL_LINK_NONE) {
            // Placed in the lower left of the square at the top of the frame: at 56 by 70 it
            // begins at 14, at 56 by 56 at 0.
            add({0, height - width, link.width, height - width + link.height}, sm_requiredComboLinkImageList,
                LINK_CELLS[m_shown.requiredComboLink]);
        }
    }

    static inline HFrameImageList sm_providedComboLinkImageList;
    static inline HFrameImageList sm_requiredComboLinkImageList;
    static inline HFrameImageList sm_requiredWeaponTypeImageList;
    // Until the first Set the frame shows the cover of a failed requirement.
    GmSkRequirements m_shown{.hasFailed = true};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_SK_REQUIREMENTS_MSG_HAS_FAILED, &CRequirements::HasFailed>(),
                                             UiOn<GM_SK_REQUIREMENTS_MSG_SET, &CRequirements::Set>()};
};

}  // namespace

FrameMsgProc GmCtlSkEffectImageProc(EGmSkMark mark) {
    // The index is the mark, so the order must be that of EGmSkMark. It isn't checked: mark has to
    // be below GM_SK_MARKS.
    static constexpr FrameMsgProc PROCS[GM_SK_MARKS] = {
        UiCtlProc<COverlay<SHEET_HERO_MARKS, 3>>, UiCtlProc<COverlay<SHEET_SELECTED>>, UiCtlProc<COverlay<SHEET_HOVER>>,
        UiCtlProc<COverlay<SHEET_HERO_MARKS, 1>>, UiCtlProc<COverlay<SHEET_READY>>,    UiCtlProc<COverlay<SHEET_DROP>>,
    };
    return PROCS[mark];
}

u32 GmCtlSkEffectDisabledProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDisabled>(hdr, msg, out);
}

u32 GmCtlSkEffectPendingProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CLoop<SHEET_PENDING>>(hdr, msg, out);
}

u32 GmCtlSkEffectLoadingProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CLoading>(hdr, msg, out);
}

u32 GmCtlSkEffectAdrenalineProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAdrenaline>(hdr, msg, out);
}

u32 GmCtlSkEffectTimerBarProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTimerBar>(hdr, msg, out);
}

u32 GmCtlSkEffectKeyProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CKey>(hdr, msg, out);
}

u32 GmCtlSkEffectRechargeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CRecharge>(hdr, msg, out);
}

u32 GmCtlSkEffectRequirementsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CRequirements>(hdr, msg, out);
}

void GmCtlSkEffectPlaceBar(FrameId barId, Size2f iconSize) {
    constexpr f32 WIDTH = 0.85f, RISE = 0.04f;  // parts of the icon
    // Leaves 7.5 % of the width free on either side and the height to the bar itself. The lower
    // edge is rounded down to a whole pixel: with an icon 64 high and pixels of 0.5, 2.56 becomes
    // 2.5.
    const f32 pixel = FrameGetPixelSize();
    FrameSetRect(barId, {iconSize.width * (1 - WIDTH) / 2, std::floor(RISE * iconSize.height / pixel) * pixel},
                 {iconSize.width * WIDTH, FrameMeasure(barId, {}).height});
}

void GmSkModelFit(HGrModel unitModel, Size2f size) {
    // Loaded afresh, so that one fit doesn't add to the last. The world transform is left as set
    // here; a caller that needs another has to load it. The model has to start at the origin, as
    // with {0, 0, 1, 1}, or the scaling would shift it.
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformScale3(GR_TRANSFORM_WORLD, {size.width, size.height, 1});
    GrModelSetTransform(unitModel, 0);
}
