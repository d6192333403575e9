#pragma once
#include <span>

#include "Frame/Controls/CtlProgress.h"
#include "Graphics/GrTypes.h"
#include "Ui/Core/UiCtl.h"

// What the looks of the game's bars have in common.

// A picture that is laid over a bar: one of its columns marks how far the bar is full, and its first and last columns
// are stretched over the rest.
struct FillSource {
    HGrMaterial material;
    Coord2f texMin, texMax;
    Coord2u dims;
    i32 tipLeft = 0;   // the column where an empty bar ends
    i32 tipRight = 0;  // and a full one
};
// Pictures of one size on one texture, in the order of the sources. `adjust` may change each before it is copied.
using FillSourceAdjust = HGrTexture (*)(HGrTexture texture, u32 index);  // takes the handle and answers one to close
void UiProgressBuildFillSources(std::span<FillSource> sources, std::span<const u32> fileIds, Coord2u dims, i32 tipLeft,
                                i32 tipRight, FillSourceAdjust adjust = nullptr);
void UiProgressFreeFillSources(std::span<FillSource> sources);

// Adds the models of a bar's content; without a source two plain colours.
void UiProgressAddFill(TArray<HGrModel>* models, const Rect4f& rect, const FillSource* source, u32 value, u32 maximum);
void UiProgressCloseModels(TArray<HGrModel>* models);

f32 UiProgressFade(f32 remaining, f32 duration);  // from 0 to 1 while the remaining seconds run out
GrColor UiProgressFadeColor(f32 remaining, GrColor from, GrColor to);
constexpr f32 PROGRESS_COLOR_SECONDS = 0.5f;

// One arrow for each unit of the count, beside a text of that width in the middle. `models` gets handles to close.
void UiProgressAcquireRateArrows();
void UiProgressReleaseRateArrows();
void UiProgressDrawRateArrows(FrameId frameId, u32 contentLayer, const Rect4f& boundingRect, i32 count, f32 arrowHeight,
                              f32 textWidth, TArray<HGrModel>* models = nullptr);

// The parts of a bar can be coloured.
constexpr u32 PROGRESS_TEXFLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA;

// A look: it draws in place of the stock bar. None unsubscribes from FRAME_MSG_UPDATE: the stock bar runs by it, too.
class CProgressSkin : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlProgressProc;

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId == FRAME_MSG_OPACITY) OnOpacity(UiMsgAs<f32>(msg));
        if (msgId == CTL_PROGRESS_MSG_DRAW) Draw(UiMsgAs<CtlProgressDrawRequest>(msg));
        if (msgId == CTL_PROGRESS_MSG_INVALIDATE) OnChange(msg.Value());
        return msgId == CTL_PROGRESS_MSG_DRAW || msgId == CTL_PROGRESS_MSG_INVALIDATE;
    }

protected:
    virtual void Draw(const CtlProgressDrawRequest& request) = 0;
    virtual void OnChange(u32 changes) = 0;  // CTL_PROGRESS_CHANGED_ bits
    virtual void OnOpacity(f32) {}

    void OnFrameGetInsets(Rect4f& insets) override { insets = {2, 2, 2, 2}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, FrameGetTextHeight(m_frameId) + 2};
    }
};
