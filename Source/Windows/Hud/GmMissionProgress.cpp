/*
 * Shows one gauge for each progress id the mission reports and lines the gauges up from a corner
 * of the frame. The container answers the added, changed and removed messages by creating,
 * refreshing or fading out a child whose child code is the progress id, so it keeps no table of
 * its own. Each gauge reads its figures from the mission client by that code. On layout the
 * container first tells a gauge whether to stand upright and only then measures it, because its
 * size depends on that.
 */
#include <algorithm>
#include <cmath>

#include "Base/Math.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/UiMsg.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Hud/GmMissionStatus.h"

namespace {

// ---- A gauge: its child code is the id of its progress ----

constexpr u32 FILE_BORDER = 143005;
// Steps of a full bar. A part of 0.5 becomes 1024, and rates are scaled by the same number.
constexpr u32 BAR_RANGE = 2048;
constexpr f32 BAR_THICKNESS = 16, BAR_LEAST_LENGTH = 150;
constexpr u32 SMOOTHED_MAP = 467;  // its progress comes in jumps

enum EGaugeMsg : u32 {
    GAUGE_MSG_SET_VERTICAL = FRAME_MSG_EX,  // value
    GAUGE_MSG_UPDATE,
};

class CGmMissionGauge : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        m_barId = FrameCreate(m_frameId, 0, 0, UiCtlProgressFillProc);
        m_labelId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE, 1, CtlTextProc);
        CtlProgressSetMax(m_barId, BAR_RANGE);
        m_isSmoothed = MissionCliGetMapId() == SMOOTHED_MAP;
        // Only this map needs a step on each frame; elsewhere the bar moves on by the rate that
        // Update hands it.
        if (m_isSmoothed) Subscribe({FRAME_MSG_UPDATE});
        // Bar and label must exist by now, since Update writes to both.
        Update();
    }

    void OnFrameGetInsets(Rect4f& insets) override { insets = m_isVertical ? Rect4f{} : Rect4f{6, 6, 6, 5}; }

    // Takes the whole length offered, but no less than 150. Offered 400 by 300, an upright gauge
    // asks for 16 by 300 and a flat one for 400 by 18 plus the height of its label.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const auto [width, height] = measure.maxSize;
        *measure.size =
            m_isVertical ? Size2f{BAR_THICKNESS, std::max(BAR_LEAST_LENGTH, height)}
                         : Size2f{std::max(BAR_LEAST_LENGTH, width), BAR_THICKNESS + 2 + FrameGetTextHeight(m_labelId)};
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        if (m_isVertical) return FrameSetRect(m_barId, {}, layout.size);
        FrameSetRect(m_barId, {}, {layout.size.width, BAR_THICKNESS});
        FrameSetRect(m_labelId, {0, BAR_THICKNESS + 2}, {layout.size.width, FrameGetTextHeight(m_labelId)});
    }

    // The side for the tip depends on where the gauge is on the screen, so it is chosen again
    // whenever the gauge moves.
    void OnFrameRectChanged(const FrameMsgRect&) override {
        UiPlaceTipBeside(m_frameId, UiGetScreenSide(m_frameId).isLeft);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddBorder(m_frameId, draw.frameRect, FILE_BORDER, {32, 32}, FRAME_BACKGROUND_LAYER);
    }

    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        MathSmoothDamp(m_smooth, update.elapsed);
        SetValue(m_smooth.value);
    }

    // The container sends this on every layout, so only a real change may go on to Rearrange.
    void SetVertical(bool isVertical) {
        if (std::exchange(m_isVertical, isVertical) == isVertical) return;
        FrameShow(m_labelId, !isVertical);
        Rearrange();
    }

    // An id the mission does not know leaves the gauge as it is, and a null content or tooltip
    // keeps the earlier text.
    void Update() {
        MissionProgress progress;
        if (!MissionCliGetProgress(static_cast<u32>(FrameGetChildCode(m_frameId)), &progress)) return;
        if (progress.content) CtlTextSetCodedText(m_labelId, progress.content);
        if (progress.tooltip) UiTipSetText(m_frameId, progress.tooltip);
        FrameSendMsg(m_barId, UI_PROGRESS_FILL_MSG_SET_ARROWS, progress.colorId);
        FrameSendMsg(m_barId, UI_PROGRESS_FILL_MSG_SET_COLOR, &progress.colorA);
        FrameSendMsg(m_barId, UI_PROGRESS_FILL_MSG_SET_BORDER_COLOR, &progress.colorB);
        m_smooth.target = progress.value;
        // On the smoothed map only the target changes here. OnFrameUpdate moves the bar towards
        // it, and the rate is not used.
        if (m_isSmoothed) return;
        SetValue(progress.value);
        CtlProgressSetIncrementsPerSecond(m_barId, progress.rate * BAR_RANGE);
    }

private:
    // Clamps to the range of the bar: 0.25 gives 512, 1.7 gives 2048, and zero or less gives 0,
    // which keeps a negative number out of the unsigned cast.
    void SetValue(f32 part) const {
        CtlProgressSetValue(m_barId, part > 0 ? static_cast<u32>(std::lround(std::min(part, 1.0f) * BAR_RANGE)) : 0);
    }

    FrameId m_barId = 0, m_labelId = 0;
    bool m_isVertical = false;
    bool m_isSmoothed = false;
    TSmoothDamp<f32> m_smooth{.smoothTime = 0.5f};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GAUGE_MSG_SET_VERTICAL, &CGmMissionGauge::SetVertical>(),
                                             UiOn<GAUGE_MSG_UPDATE, &CGmMissionGauge::Update>()};
};

// ---- All of them ----

class CGmMissionProgress : public CUiCtl {
    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    // A move can bring another corner of the screen nearest even if the size stays the same, so
    // the gauges are placed anew.
    void OnFrameRectChanged(const FrameMsgRect&) override { FrameInvalidateLayout(m_frameId); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }

    // From the corner that is nearest to that of the screen.
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const auto [width, height] = layout.size;
        // A frame that is higher than wide, or square, gets upright bars side by side; a wide one
        // gets flat bars on top of each other.
        const bool isVertical = width <= height;
        const UiScreenSide side = UiGetScreenSide(m_frameId);
        // How far the gauges placed so far reach from the corner. With upright bars 16 wide in a
        // frame 200 wide, the first two stand at x 0 and 18 on the left side, or at 184 and 166 on
        // the right.
        Coord2f taken;
        UiForEachChild(m_frameId, [&](FrameId id) {
            FrameSendMsg(id, GAUGE_MSG_SET_VERTICAL, isVertical);
            const Size2f size = FrameMeasure(id, layout.size);
            FrameSetRect(id,
                         {side.isLeft ? taken.x : width - taken.x - size.width,
                          side.isLow ? taken.y : height - taken.y - size.height},
                         size);
            taken = taken + (isVertical ? Coord2f{size.width + 2, 0} : Coord2f{0, size.height + 3});
        });
    }

    // An id that is added twice keeps its one gauge, which fades in again and is refreshed.
    void Add(const u32& progressId) const {
        const i32 child = static_cast<i32>(progressId);
        if (!Child(child))
            FrameSetOpacity(FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, child, UiCtlProc<CGmMissionGauge>), 0);
        FrameFade(Child(child), 0, 1, 0.2f);
        Update(progressId);
    }
    void Update(const u32& progressId) const { Send(static_cast<i32>(progressId), GAUGE_MSG_UPDATE); }
    // The gauge remains a child until its fade of 0.4 seconds ends, so Child still finds it during
    // that time.
    void Remove(const u32& progressId) const {
        if (const FrameId id = Child(static_cast<i32>(progressId))) FrameFade(id, 1, 0, 0.4f, FRAME_FADE_DESTROY);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PROGRESS_ADDED, &CGmMissionProgress::Add>(),
                                             UiOn<UI_MSG_PROGRESS_CHANGED, &CGmMissionProgress::Update>(),
                                             UiOn<UI_MSG_PROGRESS_REMOVED, &CGmMissionProgress::Remove>()};
};

}  // namespace

u32 GmMissionProgressProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmMissionProgress>(hdr, msg, out);
}
