#include <algorithm>
#include <cmath>

#include "Base/Math.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlProgressInternal.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

HGrModel sm_whiteRectangleModel;  // one unit wide and high

class CProgressThin : public CProgressSkin {
public:
    static void Register() {
        ASSERT(!sm_whiteRectangleModel);
        const HGrMaterial white = GrBuildColorMaterial(0xFFFFFFFF, GR_MATERIAL_FLAT, PROGRESS_TEXFLAGS);
        sm_whiteRectangleModel = FrameModelQuad({0, 0, 1, 1}, {}, {1, 1}, white);
        HandleClose(white);
    }
    static void Unregister() {
        ASSERT(sm_whiteRectangleModel);
        HandleClose(std::exchange(sm_whiteRectangleModel, {}));
    }

    ~CProgressThin() override {
        HandleClose(m_backgroundModel);
        HandleClose(m_foregroundModel);
    }

private:
    void Draw(const CtlProgressDrawRequest& request) override {
        if (request.layers & 1) FrameAddModels(m_frameId, {&m_backgroundModel, 1}, 0);
        if (request.layers & 2) FrameAddModels(m_frameId, {&m_foregroundModel, 1}, 1);
        Place();
        Paint();
    }
    void OnChange(u32 changes) override {
        if (changes & CTL_PROGRESS_CHANGED_BAR) Place();
    }
    void OnOpacity(f32 opacity) override {
        if (std::exchange(m_opacity, opacity) != opacity) Paint();
    }
    void Flash() {
        m_flash.value = 1;
        Paint();
        Subscribe({FRAME_MSG_UPDATE});
    }
    void SetColor(const GrColor& color) {
        if (std::exchange(m_color, color) != color) Paint();
    }

    void OnFrameCreate(FrameParam) override {
        FrameSetHandlesOpacity(m_frameId, true);
        Paint();
        Place();
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, 3 * FrameGetPixelSize()};
    }
    void OnFrameRectChanged(const FrameMsgRect&) override { Place(); }
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        constexpr f32 UNSEEN = 0.001f;
        if (!m_flash.value) return;
        MathSmoothDamp(m_flash, update.elapsed);
        if (std::fabs(m_flash.value) < UNSEEN) m_flash = {m_flash.smoothTime, 0, 0, 0};
        Paint();
    }

    // Only the transforms change with the value.
    void Place() {
        Size2f size;
        FrameGetGeometry(m_frameId, nullptr, &size);
        if (!size.width || !size.height) return;
        const f32 pixel = FrameGetPixelSize();
        const f32 width = std::round(size.width / pixel) * pixel, height = std::round(size.height / pixel) * pixel;
        const u32 maximum = CtlProgressGetMax(m_frameId);
        const f32 share = maximum ? static_cast<f32>(CtlProgressGetValue(m_frameId)) / static_cast<f32>(maximum) : 0;
        const f32 filled = std::max(std::round((width - 2 * pixel) * share / pixel), 0.001f) * pixel;
        SetRect(m_backgroundModel, {0, 0}, {width, height});
        SetRect(m_foregroundModel, {pixel, pixel}, {filled, height - 2 * pixel});
    }
    static void SetRect(HGrModel model, Coord2f position, Size2f size) {
        GrTransformPush(GR_TRANSFORM_WORLD);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformMultAxes(GR_TRANSFORM_WORLD, {size.width, 0, 0, position.x}, {0, size.height, 0, position.y},
                            {0, 0, 1, 0});
        GrModelSetTransform(model, 0);
        GrTransformPop(GR_TRANSFORM_WORLD);
    }

    void Paint() {
        const GrColor alpha = static_cast<GrColor>(std::lround(m_opacity * m_opacity * 255)) << 24;
        GrColor color = alpha;
        for (u32 shift = 0; shift < 24; shift += 8) {
            const f32 channel = static_cast<f32>(m_color >> shift & 255);
            const f32 lit = std::clamp(channel + (255 - channel) * m_flash.value, 0.0f, 255.0f);
            color |= static_cast<GrColor>(std::lround(lit)) << shift;
        }
        GrModelSetColor(m_backgroundModel, alpha);
        GrModelSetColor(m_foregroundModel, color);
    }

    HGrModel m_backgroundModel = GrModelClone(sm_whiteRectangleModel);
    HGrModel m_foregroundModel = GrModelClone(sm_whiteRectangleModel);
    TSmoothDamp<f32> m_flash{0.5f, 0, 0, 0};  // 1: white
    f32 m_opacity = 1;
    GrColor m_color = 0xFFFFFFFF;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_PROGRESS_THIN_MSG_FLASH, &CProgressThin::Flash>(),
                                             UiOn<UI_PROGRESS_THIN_MSG_SET_COLOR, &CProgressThin::SetColor>()};
};

}  // namespace

u32 UiCtlProgressThinProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CProgressThin>(hdr, msg, out);
}
