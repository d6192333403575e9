#include "Windows/Hud/GmEffectFloater.h"

#include <cmath>

#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

namespace {

f32 Bend(u32 curve, f32 part) {
    switch (curve) {
        case FLOATER_LINEAR:
            return part;
        case FLOATER_EASE_IN:
            return part * part * part;
        case FLOATER_EASE_OUT:
            return std::cbrt(part);
    }
    return 0;
}

template <class T>
class TTrack {
public:
    f32 Load(std::span<const FloaterKey<T>> keys) {  // answers its length
        ASSERT(!keys.empty());
        m_keys.Assign(keys);
        m_keys[0].seconds = 0;
        for (u32 i = 1; i < m_keys.Count(); ++i)
            m_keys[i].seconds += m_keys[i - 1].seconds;
        return m_keys.Top()->seconds;
    }
    T At(f32 time) const {
        for (u32 i = 1; i < m_keys.Count(); ++i) {
            const FloaterKey<T>&from = m_keys[i - 1], &to = m_keys[i];
            if (to.seconds <= time) continue;
            return from.value +
                   (to.value - from.value) * Bend(to.curve, (time - from.seconds) / (to.seconds - from.seconds));
        }
        return m_keys.Top()->value;
    }

private:
    TArray<FloaterKey<T>> m_keys;  // with their seconds from the start
};

class CGmEffectFloater : public CUiCtl {
public:
    ~CGmEffectFloater() override { HandleClose(m_model); }

private:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& create = *createParam.As<const GmEffectFloaterCreate>();
        ASSERT(create.rect.Width() > 0 && create.rect.Height() > 0);
        m_model = HandleDuplicate(create.model);
        m_rect = create.rect;
        m_size = create.size;
        m_duration =
            std::max({m_opacity.Load(create.opacity), m_offset.Load(create.offset), m_scale.Load(create.scale)});
    }
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        m_time = std::min(m_time + update.elapsed, m_duration);
        Redraw();
        if (m_time < m_duration) return;
        Unsubscribe({FRAME_MSG_UPDATE});
        FrameNotify(m_frameId, GM_FLOATER_NOTIFY_DONE);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_IMAGE_LAYER)) return;
        const Size2f unit = FrameTestStyles(m_frameId, GM_FLOATER_STYLE_RELATIVE) ? draw.size : Size2f{1, 1};
        const Coord2f offset = m_offset.At(m_time);
        const f32 scale = m_scale.At(m_time);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD, {offset.x * unit.width, offset.y * unit.height, 0});
        GrTransformScale3(GR_TRANSFORM_WORLD, {scale * m_size.width * unit.width / m_rect.Width(),
                                               scale * m_size.height * unit.height / m_rect.Height(), 1});
        GrTransformTranslate(GR_TRANSFORM_WORLD,
                             {-(m_rect.left + m_rect.right) / 2, -(m_rect.bottom + m_rect.top) / 2, 0});
        GrModelSetTransform(m_model, 0);
        const f32 opacity = std::clamp(m_opacity.At(m_time), 0.0f, 1.0f);
        GrModelSetColor(m_model, GrColorMake(255, 255, 255, static_cast<u32>(std::lround(opacity * 255))));
        FrameAddModels(m_frameId, {&m_model, 1}, FRAME_IMAGE_LAYER);
    }

    f32 m_time = 0;
    f32 m_duration = 0;
    HGrModel m_model;
    Rect4f m_rect;
    Size2f m_size;
    TTrack<f32> m_opacity;
    TTrack<Coord2f> m_offset;
    TTrack<f32> m_scale;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_UPDATE, &CGmEffectFloater::OnFrameUpdate>()};
};

}  // namespace

u32 GmEffectFloaterProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmEffectFloater>(hdr, msg, out);
}
