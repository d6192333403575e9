#pragma once
#include <span>

#include "Frame/Controls/CtlProgress.h"
#include "Frame/CtlInstance.h"
#include "Graphics/GrTypes.h"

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

// The procedure of a look. T answers Draw, OnChange and OnBarMsg, and tells its insets.
template <class T>
u32 UiProgressProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlProgressProc;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
            T::Register();
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            T::Unregister();
            return 0;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = T::INSETS;
            return 0;
        case FRAME_MSG_MEASURE: {
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = {measure.maxSize.width, T::GetHeight(hdr->frameId)};
            return 0;
        }
        case FRAME_MSG_OPACITY:
            T::Ptr(hdr)->OnOpacity(*static_cast<const f32*>(msg));
            break;
        case CTL_PROGRESS_MSG_DRAW:
            T::Ptr(hdr)->Draw(*static_cast<const CtlProgressDrawRequest*>(msg));
            return 0;
        case CTL_PROGRESS_MSG_INVALIDATE:
            T::Ptr(hdr)->OnChange(FrameParam(msg).Value());
            return 0;
    }
    if (hdr->msgId > CTL_PROGRESS_MSG_INVALIDATE) {
        T::Ptr(hdr)->OnBarMsg(hdr->msgId, msg);
        return 0;
    }
    return T::FrameProc(hdr, msg, out);
}

// No skin unsubscribes from FRAME_MSG_UPDATE: the stock bar below it runs by the same subscription.
template <class T>
class CProgressSkin : public CtlInstance<T> {
public:
    static constexpr Rect4f INSETS{2, 2, 2, 2};
    static void Register() {}
    static void Unregister() {}
    static f32 GetHeight(FrameId frameId) { return FrameGetTextHeight(frameId) + 2; }
    void OnOpacity(f32) {}
};
