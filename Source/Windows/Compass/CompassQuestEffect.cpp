/*
 * Plays a one-second burst of two glowing sprites that turn in opposite directions, grow, shrink
 * and then remove their own frame. Layout supplies the middle, each prepare message advances age
 * and growth, and Place turns these into colour, size and angle. Drawing merely adds the finished
 * sprites to the box layer.
 */
#include "Windows/Compass/CompassQuestEffect.h"

#include "Ui/Core/UiCtl.h"
#include "Windows/Compass/CompassInternal.h"

namespace {

constexpr u32 FILE_WHIRL = 111831;
constexpr GrColor ORANGE = GrColorMake(255, 128, 25);
constexpr f32 LIFE = 1, FADE_TIME = 0.1f;  // seconds
constexpr f32 TINY = 0.0001f;

struct Whirl {
    f32 scale;
    f32 turn;  // in its life
};
constexpr Whirl s_whirls[] = {{1, 0.9f * MATH_PI}, {1.65f, -1.5f * MATH_PI}};

class CQuestEffect : public CUiCtl {
public:
    void OnFrameCreate(FrameParam createParam) override {
        m_size = *createParam.As<const f32>();
        for (UiModelHandle& model : m_models)
            model = UiCreateSprite(FILE_WHIRL, {GR_TEXOP_ADD_ALPHA, UI_TEX_MODEL_COLOR});
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        Place();
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        m_middle = {layout.size.width / 2, layout.size.height / 2};
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!(draw.layers & 1 << FRAME_BOX_LAYER)) return;
        for (const UiModelHandle& model : m_models)
            UiAddModel(m_frameId, model, FRAME_BOX_LAYER);
    }

    void OnFramePrepare(f32 seconds) override {
        m_age += seconds;
        // Leaving here also keeps Place from working out a negative fade for an age beyond the
        // life.
        if (m_age > LIFE) return FrameDestroy(m_frameId);
        // The target flips at half a second, and the damping turns that jump into smooth growth
        // and shrinking.
        m_growth.target = m_age < LIFE / 2 ? 1 : TINY;
        MathSmoothDamp(m_growth, seconds);
        Place();
    }

private:
    void Place() {
        // Fades in and out at the ends: 0.5 at an age of 0.05, full from 0.1 to 0.9, and 0 again
        // at 1.
        const f32 fade = std::min(std::min(m_age, LIFE - m_age) / FADE_TIME, 1.0f);
        for (u32 i = 0; i < arrsize(s_whirls); ++i) {
            GrModelSetColor(m_models[i], UiWithAlpha(ORANGE, fade * 0.85f * 255));
            UiPlaceModel(m_models[i], m_middle, 2 * m_size * m_growth.value * s_whirls[i].scale,
                         s_whirls[i].turn * m_age / LIFE);
        }
    }

    f32 m_size = 0;  // from the middle to the edge of the inner whirl
    Coord2f m_middle;
    UiModelHandle m_models[arrsize(s_whirls)];
    TSmoothDamp<f32> m_growth{.smoothTime = 0.5f, .value = TINY};
    f32 m_age = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_PREPARE, &CQuestEffect::OnFramePrepare>()};
};

}  // namespace

u32 CompassQuestEffectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CQuestEffect>(hdr, msg, out);
}
