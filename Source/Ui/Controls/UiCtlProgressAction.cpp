#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Str.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlProgressInternal.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

constexpr u32 s_fillFiles[UI_CTL_PROGRESS_ACTION_SKINS] = {205419, 205420, 205421, 205422};
constexpr u32 FILE_BORDER = 205424;
constexpr u32 FILE_GLOW_FAILED = 205423;
constexpr u32 FILE_GLOW = 205425;

FillSource s_fillSources[UI_CTL_PROGRESS_ACTION_SKINS];

constexpr f32 CROSSFADE_SECONDS = 0.3f;
constexpr f32 GLOW_RISE = 0.2f, GLOW_FALL = 1;

class CProgressAction : public CProgressSkin {
public:
    static void Register() { UiProgressBuildFillSources(s_fillSources, s_fillFiles, {256, 16}, 180, 186); }
    static void Unregister() { UiProgressFreeFillSources(s_fillSources); }

    ~CProgressAction() override {
        for (TArray<HGrModel>& models : m_models)
            UiProgressCloseModels(&models);
    }

private:
    enum ELayer : u32 { LAYER_FILL = 4, LAYER_CROSSFADE = 5, LAYER_BORDER = 8, LAYER_GLOW = 9 };

    void Draw(const CtlProgressDrawRequest& request) override {
        Rect4f rect = request.clientRect;
        const bool isVertical = CtlProgressRectIsVertical(rect);
        if (isVertical) CtlProgressRotateRect(&rect);
        const auto begin = [&](u32 layer) {
            if (!(request.layers >> layer & 1)) return false;
            UiProgressCloseModels(&m_models[layer]);
            return true;
        };
        const auto end = [&](u32 layer) {
            TArray<HGrModel>& models = m_models[layer];
            if (!models.Count()) return;
            if (isVertical) CtlProgressRotateModels({models.begin(), models.Count()});
            FrameAddModels(m_frameId, {models.begin(), models.Count()}, layer);
        };
        if (begin(LAYER_FILL)) {
            UiProgressAddFill(&m_models[LAYER_FILL], rect, GetSource(m_fill), request.value, request.maximum);
            end(LAYER_FILL);
        }
        if (begin(LAYER_CROSSFADE) && m_crossfadeTime > 0) {
            UiProgressAddFill(&m_models[LAYER_CROSSFADE], rect, GetSource(m_previousFill), request.value,
                              request.maximum);
            end(LAYER_CROSSFADE);
        }
        if (begin(FRAME_TEXT_LAYER)) DrawText(request, isVertical);
        const auto addBorder = [&](u32 layer, u32 fileId, u32 texOp) {
            constexpr f32 INSET = 16;
            m_models[layer].Add(FrameModelArtBorder({rect.left - 3, rect.bottom - 3, rect.right + 4, rect.top + 2},
                                                    {INSET, INSET, INSET, INSET}, ConstFileName(fileId), {32, 32},
                                                    texOp, PROGRESS_TEXFLAGS));
            end(layer);
        };
        if (begin(LAYER_BORDER)) addBorder(LAYER_BORDER, FILE_BORDER, GR_TEXOP_BLEND);
        if (begin(LAYER_GLOW) && m_glowFile) addBorder(LAYER_GLOW, m_glowFile, GR_TEXOP_ADD_ALPHA);
        ApplyOpacity();
    }

    void OnChange(u32 changes) override {
        if (changes & CTL_PROGRESS_CHANGED_BAR) InvalidateFill();
        if (changes & CTL_PROGRESS_CHANGED_TEXT) FrameInvalidateLayers(m_frameId, 1u << FRAME_TEXT_LAYER);
    }

    void OnOpacity(f32 opacity) override {
        if (std::exchange(m_opacity, opacity) != opacity) ApplyOpacity();
    }

    static const FillSource* GetSource(u32 fill) {
        return fill < UI_CTL_PROGRESS_ACTION_SKINS ? &s_fillSources[fill] : nullptr;
    }

    void OnFrameCreate(FrameParam) override { FrameSetHandlesOpacity(m_frameId, true); }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {4, 2, 4, 2}; }

    void DrawText(const CtlProgressDrawRequest& request, bool isVertical) {
        Rect4f rect = request.clientRect;
        if (!request.caption || isVertical || 0.7f * FrameGetTextHeight(m_frameId) > rect.Height()) return;
        rect.bottom -= FrameGetPixelSize();
        rect.top -= FrameGetPixelSize();
        FrameAddText(m_frameId, request.caption, STR_ALL, rect,
                     FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_CENTER | FRAME_TEXT_SINGLE_LINE,
                     FRAME_TEXT_STYLE_DEFAULT, GR_TEXT_HALO, UI_COLOR_TEXT, nullptr, &m_models[FRAME_TEXT_LAYER],
                     FRAME_TEXT_LAYER);
    }

    void ApplyOpacity() {
        for (u32 layer = 0; layer < FRAME_CONTENT_LAYERS; ++layer) {
            f32 alpha = m_opacity * 255;
            if (layer == LAYER_CROSSFADE) alpha *= 1 - UiProgressFade(m_crossfadeTime, CROSSFADE_SECONDS);
            if (layer == LAYER_GLOW) alpha *= m_glow;
            for (const HGrModel model : m_models[layer])
                GrModelSetOpacity(model, static_cast<u32>(std::lround(alpha)));
        }
    }
    void InvalidateFill() { FrameInvalidateLayers(m_frameId, 1u << LAYER_FILL | 1u << LAYER_CROSSFADE); }

    void GlowWell() { Glow(FILE_GLOW); }
    void GlowFailed() { Glow(FILE_GLOW_FAILED); }
    void Glow(u32 fileId) {
        m_glowFile = fileId;
        m_glowTime = m_glow = 0;
        Subscribe({FRAME_MSG_UPDATE});
        FrameInvalidateLayers(m_frameId, 1u << LAYER_GLOW);
    }
    void SetSkin(u32 skin) {
        ASSERT(skin <= UI_CTL_PROGRESS_ACTION_SKINS);
        if (skin == m_fill) return;
        m_previousFill = std::exchange(m_fill, skin);
        m_crossfadeTime = GetSource(m_previousFill) && GetSource(m_fill) ? CROSSFADE_SECONDS : 0;
        if (m_crossfadeTime > 0) Subscribe({FRAME_MSG_UPDATE});
        InvalidateFill();
    }

    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        if (m_crossfadeTime > 0) {
            m_crossfadeTime = std::max(m_crossfadeTime - update.elapsed, 0.0f);
            if (!m_crossfadeTime) InvalidateFill();
        }
        if (m_glowFile) {
            m_glowTime += update.elapsed;
            if (m_glowTime >= GLOW_RISE + GLOW_FALL) {
                m_glowFile = 0;
                FrameInvalidateLayers(m_frameId, 1u << LAYER_GLOW);
            } else {
                m_glow = m_glowTime < GLOW_RISE ? UiProgressFade(GLOW_RISE - m_glowTime, GLOW_RISE)
                                                : UiProgressFade(m_glowTime - GLOW_RISE, GLOW_FALL);
            }
        }
        if (m_crossfadeTime > 0 || m_glowFile) ApplyOpacity();
    }

    TArray<HGrModel> m_models[FRAME_CONTENT_LAYERS];  // kept to change their opacity
    f32 m_opacity = 1;
    u32 m_fill = UI_CTL_PROGRESS_ACTION_SKINS;
    u32 m_previousFill = UI_CTL_PROGRESS_ACTION_SKINS;
    f32 m_crossfadeTime = 0;  // seconds left
    u32 m_glowFile = 0;       // 0: none
    f32 m_glowTime = 0;       // since it began
    f32 m_glow = 0;           // 0 to 1

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_PROGRESS_ACTION_MSG_GLOW, &CProgressAction::GlowWell>(),
                                             UiOn<UI_PROGRESS_ACTION_MSG_GLOW_FAILED, &CProgressAction::GlowFailed>(),
                                             UiOn<UI_PROGRESS_ACTION_MSG_SET_SKIN, &CProgressAction::SetSkin>()};
};

}  // namespace

u32 UiCtlProgressActionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CProgressAction>(hdr, msg, out);
}
