#include <algorithm>
#include <utility>

#include "Graphics/GrModel.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlProgressInternal.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

constexpr u32 s_fillFiles[] = {198581, 198582};  // the fill, and a marker over it
constexpr u32 FILE_BORDER = 198583;

FillSource sm_fillSources[2];

class CProgressFill : public CProgressSkin {
public:
    static void Register() {
        UiProgressBuildFillSources(sm_fillSources, s_fillFiles, {16, 16}, 6, 5);
        UiProgressAcquireRateArrows();
    }
    static void Unregister() {
        UiProgressFreeFillSources(sm_fillSources);
        UiProgressReleaseRateArrows();
    }

    ~CProgressFill() override {
        UiProgressCloseModels(&m_fill.models);
        UiProgressCloseModels(&m_border.models);
    }

private:
    enum ELayer : u32 { LAYER_FILL = 4, LAYER_MARKER = 5, LAYER_ARROWS = 6, LAYER_BORDER = 8 };

    void Draw(const CtlProgressDrawRequest& request) override {
        Rect4f rect = request.clientRect;
        const bool isVertical = CtlProgressRectIsVertical(rect);
        if (isVertical) CtlProgressRotateRect(&rect);
        const auto add = [&](TArray<HGrModel>* models, u32 layer) {
            if (isVertical) CtlProgressRotateModels({models->begin(), models->Count()});
            FrameAddModels(m_frameId, {models->begin(), models->Count()}, layer);
        };
        if (request.layers >> LAYER_FILL & 1) {
            UiProgressCloseModels(&m_fill.models);
            UiProgressAddFill(&m_fill.models, rect, &sm_fillSources[0], request.value, request.maximum);
            add(&m_fill.models, LAYER_FILL);
            m_fill.Paint();
        }
        if (request.layers >> LAYER_MARKER & 1) {
            TArray<HGrModel> marker;
            UiProgressAddFill(&marker, rect, &sm_fillSources[1], request.value, request.maximum);
            add(&marker, LAYER_MARKER);
            UiProgressCloseModels(&marker);
        }
        if (request.layers >> LAYER_ARROWS & 1 && m_arrows)
            UiProgressDrawRateArrows(m_frameId, LAYER_ARROWS, request.clientRect, m_arrows,
                                     FrameGetTextHeight(m_frameId), 0);
        if (request.layers >> LAYER_BORDER & 1) {
            constexpr f32 THIRD = 16 / 3.0f;
            UiProgressCloseModels(&m_border.models);
            m_border.models.Add(FrameModelArtBorder({rect.left - 3, rect.bottom - 3, rect.right + 3, rect.top + 3},
                                                    {THIRD, THIRD, THIRD, THIRD}, ConstFileName(FILE_BORDER), {16, 16},
                                                    GR_TEXOP_BLEND, PROGRESS_TEXFLAGS));
            add(&m_border.models, LAYER_BORDER);
            m_border.Paint();
        }
    }

    void OnChange(u32 changes) override {
        if (changes & CTL_PROGRESS_CHANGED_BAR) FrameInvalidateLayers(m_frameId, 1u << LAYER_FILL | 1u << LAYER_MARKER);
    }

    void SetBorderColor(const GrColor& color) { m_border.Set(color); }
    void SetColor(const GrColor& color) { m_fill.Set(color); }
    void SetArrows(i32 arrows) {
        if (std::exchange(m_arrows, arrows) != arrows) FrameInvalidateLayers(m_frameId, 1u << LAYER_ARROWS);
    }

    struct Painted {  // goes from one colour to the next
        TArray<HGrModel> models;
        f32 remaining = 0;  // seconds
        GrColor from = 0xFFFFFFFF, to = 0xFFFFFFFF;

        void Set(GrColor color) {
            from = UiProgressFadeColor(remaining, from, to);
            to = color;
            remaining = PROGRESS_COLOR_SECONDS;
        }
        void Paint() const {
            for (const HGrModel model : models)
                GrModelSetColor(model, UiProgressFadeColor(remaining, from, to));
        }
        void Advance(f32 elapsed) {
            if (remaining <= 0) return;
            remaining = std::max(remaining - elapsed, 0.0f);
            Paint();
        }
    };

    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        m_fill.Advance(update.elapsed);
        m_border.Advance(update.elapsed);
    }

    Painted m_fill, m_border;
    i32 m_arrows = 0;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_PROGRESS_FILL_MSG_SET_BORDER_COLOR, &CProgressFill::SetBorderColor>(),
        UiOn<UI_PROGRESS_FILL_MSG_SET_COLOR, &CProgressFill::SetColor>(),
        UiOn<UI_PROGRESS_FILL_MSG_SET_ARROWS, &CProgressFill::SetArrows>(),
        UiOn<FRAME_MSG_UPDATE, &CProgressFill::OnFrameUpdate>()};
};

}  // namespace

u32 UiCtlProgressFillProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CProgressFill>(hdr, msg, out);
}
