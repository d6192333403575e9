/*
 * Keeps each frame's models, ordered by layer in one array, and brings them up to date once a
 * tick. Changes only mark a frame and link it into s_rebuild; FrameContentTick then has Rebuild
 * release the invalid layers and send draw messages, whose handlers put new models in through
 * FrameContentAdd. Rebuild tells the frame cache whether it can swap models or needs a new draw
 * list. Opacity, fades, the modal backdrop and the blinking caret run on the same tick and change
 * models in place. Message handlers may destroy the frame, so its id is checked after sending.
 */
#include "Frame/FrContent.h"

#include <algorithm>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Frame/FrInternal.h"
#include "Frame/FrModel.h"
#include "Graphics/GrModel.h"

namespace {

constexpr u32 ALL_LAYERS = 0xFFFFFFFF;
constexpr u32 FRAME_AREA_LAYERS = 0x20F;   // clipped to what the parent shows
constexpr u32 CLIENT_AREA_LAYERS = 0x1F0;  // to what the frame itself shows
constexpr u32 MAX_BUILDS = 8;              // of one frame in a tick; then it waits for the next one
constexpr f32 BLINK_SECONDS = 0.5f;
constexpr f32 BACKDROP_SECONDS = 0.25f;
constexpr f32 BACKDROP_OPACITY = 0.2f;

TList<Frame> s_rebuild(&Frame::m_rebuildLink);  // frames with layers to build or to place
u32 s_tick;
u32 s_layerInvalid;  // layers that a frame is building right now

TList<Frame> s_fades(&Frame::m_fadeLink);
TList<Frame> s_fadedOut(&Frame::m_fadeLink);               // to be destroyed in the next tick
TList<FrameBackdrop> s_backdrops(&FrameBackdrop::m_link);  // that still fade in

Frame* s_caretFrame;  // has the keyboard focus
bool s_isCaretShown = true;
f32 s_blinkTime;

// 0.2 gives 51; below about 0.002 the result is 0, which ApplyOpacity treats as fully transparent.
u32 ToAlpha(f32 opacity) {
    return MathRoundToUnsigned(opacity * 255);
}

// ---- Layers ----

std::span<HGrModel> GetLayer(Frame* frame, u32 layer) {
    // Ends of 2, 2 and 5 mean that layer 0 has models 0 and 1, layer 1 none, and layer 2 models 2
    // to 4.
    const u32 first = layer ? frame->m_layerEnd[layer - 1] : 0;
    return frame->m_models.Span().subspan(first, frame->m_layerEnd[layer] - first);
}

void ReleaseLayers(Frame* frame, u32 layerMask) {
    if (frame->m_models.IsEmpty()) return;
    // Closes the gaps in place; kept never runs ahead of i, so no unread handle is overwritten.
    // Ends of 2, 3, 5 become 2, 2, 4 when layer 1 is released.
    HGrModel* kept = frame->m_models.Data();
    for (u32 layer = 0, first = 0; layer < FRAME_CONTENT_LAYERS; ++layer) {
        const u32 end = frame->m_layerEnd[layer];
        for (u32 i = first; i < end; ++i) {
            const HGrModel model = frame->m_models[i];
            if (layerMask >> layer & 1)
                HandleClose(model);
            else
                *kept++ = model;
        }
        first = end;
        frame->m_layerEnd[layer] = static_cast<u32>(kept - frame->m_models.Data());
    }
    frame->m_models.Truncate(frame->m_layerEnd[FRAME_CONTENT_LAYERS - 1]);
}

// Has the models drawn where the frame is now.
void PlaceLayers(Frame* frame, u32 layerMask) {
    if (frame->m_models.IsEmpty()) return;
    const bool isSameArea = FrameGetFrameViewport(frame) == FrameGetClientViewport(frame);
    const auto place = [&](u32 layers) {
        for (; layers; layers &= layers - 1)
            GrModelsSetFrustum(GetLayer(frame, MathLowBitPos(layers)));
    };
    // ALL_LAYERS shrinks to 0x3FF here; the higher bits must not reach GetLayer as layer numbers.
    layerMask &= FRAME_AREA_LAYERS | CLIENT_AREA_LAYERS;
    if (layerMask & FRAME_AREA_LAYERS || isSameArea) {
        FrameApplyTransform(frame);
        place(isSameArea ? layerMask : layerMask & FRAME_AREA_LAYERS);
    }
    if (layerMask & CLIENT_AREA_LAYERS && !isSameArea) {
        FrameApplyClientTransform(frame);
        place(layerMask & CLIENT_AREA_LAYERS);
    }
}

void SetCaretVisible(Frame* frame, bool visible) {
    for (const HGrModel model : GetLayer(frame, FRAME_CARET_LAYER))
        GrModelSetVisible(model, visible);
}

void InvalidateTree(Frame* frame) {
    for (Frame* child = frame->m_children.Head(); child; child = frame->m_children.Next(child))
        InvalidateTree(child);
    FrameContentInvalidate(frame, FRAME_CONTENT_REBUILD_FRAME);
}

// ---- Backdrops ----

void UpdateAlpha(const FrameBackdrop& backdrop) {
    // Rises fast and then slows: after 0.125 seconds rest is 0.5 and the opacity 0.2 * 0.75 =
    // 0.15. Without the lower bound of 0 the square would grow again after the end.
    const f32 rest = std::max(0.0f, 1 - backdrop.elapsed / BACKDROP_SECONDS);
    GrModelSetOpacity(backdrop.model, ToAlpha(BACKDROP_OPACITY * (1 - rest * rest)));
}

void BuildBackdrop(FrameBackdrop* backdrop) {
    // The list holds the old handle, and there is no LayerPlace by which it could be replaced.
    FrameCacheDropDrawList();
    HandleCloseSafe(backdrop->model);
    const Frame* root = FrameGetRoot();
    const Size2f size = FrameGetScreen().size;
    backdrop->model = FrameModelQuad({0, 0, size.width, size.height}, {}, {1, 1}, FrameModelColorMaterial(0xFF000000));
    FrameApplyClientTransform(root);
    GrModelSetFrustum(backdrop->model);
    UpdateAlpha(*backdrop);
}

// ---- Building ----

void Rebuild(Frame* frame) {
    if (!FrameIsVisibleChain(frame) || !(frame->m_state & FRAME_STATE_LAID_OUT)) {
        // What is invalid stays so until the frame is seen again.
        if (!frame->m_models.IsEmpty()) FrameCacheDropDrawList();
        ReleaseLayers(frame, ALL_LAYERS);
        frame->m_invalidLayers = ALL_LAYERS;
        return;
    }
    // Cleared before the handlers run, so that what they invalidate meanwhile is kept for another
    // round.
    if (const u32 layers = std::exchange(frame->m_invalidLayers, 0)) {
        const Rect4f &client = frame->m_clientRect, &outer = frame->m_outerRect;
        // Rects count from the client's lower left corner: a client of 10,10 to 110,60 in an outer
        // rect of 5,5 to 115,80 gives a frameRect of -5,-5 to 105,70.
        FrameMsgDraw msg{layers,
                         {client.Width(), client.Height()},
                         {0, 0, client.Width(), client.Height()},
                         {outer.left - client.left, outer.bottom - client.bottom, outer.right - client.left,
                          outer.top - client.bottom},
                         0,
                         0};
        FrameGetNonclientElements(frame, &msg.clickElement, &msg.trackElement);
        const FrameId id = frame->m_id;
        u32 oldEnds[FRAME_CONTENT_LAYERS];
        std::copy(std::begin(frame->m_layerEnd), std::end(frame->m_layerEnd), oldEnds);
        ReleaseLayers(frame, layers);
        s_layerInvalid = layers;
        if (layers & 1) {
            if (frame->m_backdrop) BuildBackdrop(frame->m_backdrop);
            // The background goes first, so it comes before what FRAME_MSG_DRAW adds to the same
            // layer.
            const FrameMsgDrawPart part{0, 0, msg.frameRect, FRAME_BACKGROUND_LAYER, {}};
            FrameSend(frame, FRAME_MSG_DRAW_PART, &part);
        }
        if (FrameFind(id)) FrameSend(frame, FRAME_MSG_DRAW, &msg);
        s_layerInvalid = 0;
        if (!FrameFind(id)) return;
        // Equal ends mean equal counts in every layer, which is what FrameCacheReplaceModels
        // needs; otherwise the recorded places no longer fit.
        if (std::equal(std::begin(oldEnds), std::end(oldEnds), frame->m_layerEnd))
            FrameCacheReplaceModels(frame, layers);
        else
            FrameCacheDropDrawList();
        if (!frame->m_isMoved) PlaceLayers(frame, layers);
        if (frame->m_invalidLayers)
            LogMsgThrottled(LOG_PERF, __FILE__, __LINE__, "Frame: Cyclical model invalidation detected (layers:%u)",
                            frame->m_invalidLayers);
    }
    if (std::exchange(frame->m_isMoved, false)) PlaceLayers(frame, ALL_LAYERS);
}

void RebuildAll() {
    TList<Frame> later(&Frame::m_rebuildLink);
    ++s_tick;
    while (Frame* frame = s_rebuild.Head()) {
        // Unlinked first, since a handler may link the frame again for another build in this tick.
        frame->m_rebuildLink.Unlink();
        if (std::exchange(frame->m_buildTick, s_tick) != s_tick) frame->m_builds = 0;
        // Builds one to eight run; the ninth attempt goes to a list of its own, so that a frame
        // which keeps invalidating itself can't hold the loop.
        if (++frame->m_builds > MAX_BUILDS)
            later.Link(frame);
        else
            Rebuild(frame);
    }
    s_rebuild.Splice(later);
}

// ---- Opacity ----

f32 GetEffectiveOpacity(const Frame* frame) {
    f32 opacity = 1;
    for (; frame; frame = frame->m_parent) {
        // A popup's own opacity still counts, that of its parents doesn't: 0.5 in a popup of 0.5
        // under a root of 0.1 gives 0.25.
        opacity *= frame->m_opacity;
        if (frame->m_styles & (FRAME_STYLE_POPUP | FRAME_STYLE_OVERLAY)) break;
    }
    return std::clamp(opacity, 0.0f, 1.0f);
}

void ApplyOpacity(Frame* frame, f32 effective) {
    const FrameId id = frame->m_id;
    const u32 alpha = ToAlpha(effective);
    FrameSetState(frame, alpha ? 0 : FRAME_STATE_TRANSPARENT, FRAME_STATE_TRANSPARENT);
    if (!FrameFind(id)) return;
    if (frame->m_state & FRAME_STATE_OWN_OPACITY) {
        FrameSend(frame, FRAME_MSG_OPACITY, &effective);
        if (!FrameFind(id)) return;
    } else {
        for (const HGrModel model : frame->m_models)
            GrModelSetFade(model, alpha);
    }
    for (CFrameChildren children(frame); Frame* child = children.Next();) {
        if (!(child->m_styles & (FRAME_STYLE_POPUP | FRAME_STYLE_OVERLAY)))
            ApplyOpacity(child, child->m_opacity * effective);
    }
}

// When the frame's present opacity lies on the line of the fade.
f32 FadeElapsedFor(const Frame* frame) {
    const FrameFadeState& fade = frame->m_fade;
    // From 0 to 1 in 2 seconds, an opacity of 0.25 answers 0.5. Off the line the answer can be
    // negative: from 0.5 to 1 with an opacity of 0 it is -2, and the fade takes 4 seconds in all.
    // Without a slope the fade counts as finished.
    if (fade.seconds <= 0 || fade.targetOpacity == fade.sourceOpacity) return fade.seconds;
    return fade.seconds * (frame->m_opacity - fade.sourceOpacity) / (fade.targetOpacity - fade.sourceOpacity);
}

void StepFade(Frame* frame, f32 elapsed) {
    const FrameId id = frame->m_id;
    FrameFadeState& fade = frame->m_fade;
    fade.elapsed += elapsed;
    const f32 progress = fade.seconds > 0 ? std::min(fade.elapsed / fade.seconds, 1.0f) : 1;
    frame->m_opacity =
        std::clamp(fade.sourceOpacity + (fade.targetOpacity - fade.sourceOpacity) * progress, 0.0f, 1.0f);
    ApplyOpacity(frame, GetEffectiveOpacity(frame));
    // fade lies in the frame, so it is read only once the frame is known to live. If a handler
    // began another fade, the new times are compared here.
    if (!FrameFind(id) || fade.elapsed < fade.seconds) return;
    frame->m_fadeLink.Unlink();
    if (fade.flags & FRAME_FADE_DESTROY) s_fadedOut.Link(frame);
    if (fade.flags & FRAME_FADE_FOCUS) KeySetFocus(frame);
}

}  // namespace

// ---- The life of frames ----

void FrameContentInit(Frame* frame) {
    frame->m_models.SetChunk(4);
    s_rebuild.Link(frame);
}

void FrameContentApplyStyles(Frame* frame) {
    // The backdrop has no model until BuildBackdrop runs, but its fade clock advances with each
    // tick from now on.
    if (!(frame->m_styles & FRAME_STYLE_MODAL)) return;
    frame->m_backdrop = new FrameBackdrop;
    s_backdrops.Link(frame->m_backdrop);
}

void FrameContentDestroy(Frame* frame) {
    // Otherwise the next blink would reach a dead frame.
    if (s_caretFrame == frame) s_caretFrame = nullptr;
    ReleaseLayers(frame, ALL_LAYERS);
    if (frame->m_backdrop) HandleCloseSafe(frame->m_backdrop->model);
    delete frame->m_backdrop;
    if (!frame->m_parent) FrameCacheFree();
}

void FrameContentOnStateChanged(Frame* frame, u32 state, u32 changed) {
    if (changed & FRAME_STATE_FOCUS) {
        const bool isFocus = state & FRAME_STATE_FOCUS;
        SetCaretVisible(frame, isFocus);
        FrameContentShowCaret();
        // A loss of focus clears this whoever had it, so the old frame must be told before the new
        // one.
        s_caretFrame = isFocus ? frame : nullptr;
    }
    if (FrameVisibilityChanged(state, changed)) InvalidateTree(frame);
}

void FrameContentShowCaret() {
    s_isCaretShown = true;
    s_blinkTime = 0;
}

// ---- Layers ----

void FrameContentInvalidate(Frame* frame, u32 element, u32 layerFlags) {
    switch (element) {
        case FRAME_CONTENT_REBUILD_FRAME:
        case FRAME_CONTENT_REBUILD_CLIENT:
            frame->m_invalidLayers = ALL_LAYERS;
            break;
        case FRAME_CONTENT_MOVE_FRAME:
        case FRAME_CONTENT_MOVE_CLIENT:
            frame->m_isMoved = true;
            break;
        case FRAME_CONTENT_REBUILD_LAYERS:
            ASSERT(layerFlags);
            frame->m_invalidLayers |= layerFlags;
            break;
        default:
            ASSERT_SWITCH(element);
    }
    s_rebuild.Link(frame);
}

void FrameContentAdd(Frame* frame, std::span<const HGrModel> models, u32 layer, bool takeOwnership) {
    const u32 modelCount = static_cast<u32>(models.size());
    ASSERT(modelCount);
    ASSERT(layer < FRAME_CONTENT_LAYERS);
    ASSERT(s_layerInvalid & 1 << layer);
    // New models go to the end of their layer: with ends of 2 and 3, two models for layer 0 push
    // the one behind from 2 to 4, and the ends become 4 and 5.
    const u32 place = frame->m_layerEnd[layer], behind = frame->m_models.Count() - place;
    frame->m_models.Append(modelCount);
    frame->m_models.Move(place + modelCount, place, behind);
    // ReleaseLayers closes the frame's handles, so duplicates are made when the caller keeps its
    // own.
    for (u32 i = 0; i < modelCount; ++i)
        frame->m_models[place + i] = takeOwnership ? models[i] : HandleDuplicate(models[i]);
    for (u32 above = layer; above < FRAME_CONTENT_LAYERS; ++above)
        frame->m_layerEnd[above] += modelCount;

    // ApplyOpacity reached only the models that were there at the time, so new ones catch up here.
    if (!(frame->m_state & FRAME_STATE_OWN_OPACITY)) {
        const u32 alpha = ToAlpha(GetEffectiveOpacity(frame));
        for (const HGrModel model : models)
            GrModelSetFade(model, alpha);
    }
    if (layer == FRAME_CARET_LAYER && (frame != s_caretFrame || !s_isCaretShown)) SetCaretVisible(frame, false);
}

std::span<const HGrModel> FrameContentGetLayer(const Frame* frame, u32 layer) {
    return GetLayer(const_cast<Frame*>(frame), layer);
}

// ---- The tick ----

void FrameContentTick(f32 elapsed) {
    RebuildAll();

    while (Frame* frame = s_fadedOut.Head()) {
        frame->m_fadeLink.Unlink();
        FrameDestroy(frame->m_id);
    }

    s_blinkTime += elapsed;
    if (s_blinkTime > BLINK_SECONDS) {
        s_blinkTime = 0;
        s_isCaretShown = !s_isCaretShown;
        if (s_caretFrame) SetCaretVisible(s_caretFrame, s_isCaretShown);
    }

    // Handlers may end frames and start other fades.
    TList<Frame> fades(&Frame::m_fadeLink);
    // Moved to a list of their own, so a frame steps at most once and fades started meanwhile wait
    // for the next tick. Each is linked back before StepFade, which may unlink or destroy it.
    fades.Splice(s_fades);
    while (Frame* frame = fades.Head()) {
        s_fades.Link(frame);
        StepFade(frame, elapsed);
    }

    for (FrameBackdrop* backdrop = s_backdrops.Head(); backdrop;) {
        FrameBackdrop* const next = s_backdrops.Next(backdrop);
        backdrop->elapsed += elapsed;
        if (backdrop->model) UpdateAlpha(*backdrop);
        if (backdrop->elapsed >= BACKDROP_SECONDS) backdrop->m_link.Unlink();
        backdrop = next;
    }
}

// ---- Public ----

void FrameInvalidate(FrameId frameId) {
    FrameContentInvalidate(FrameFromId(frameId), FRAME_CONTENT_REBUILD_FRAME);
}

void FrameInvalidateLayers(FrameId frameId, u32 flags) {
    ASSERT(flags);
    FrameContentInvalidate(FrameFromId(frameId), FRAME_CONTENT_REBUILD_LAYERS, flags);
}

void FrameSetOpacity(FrameId frameId, f32 opacity) {
    ASSERT(opacity >= 0);
    ASSERT(opacity <= 1);
    Frame* frame = FrameFromId(frameId);
    if (opacity == frame->m_opacity) return;
    frame->m_opacity = opacity;
    frame->m_fade.elapsed = FadeElapsedFor(frame);  // a running fade goes on from here
    ApplyOpacity(frame, GetEffectiveOpacity(frame));
}

f32 FrameGetOpacity(FrameId frameId) {
    return FrameFromId(frameId)->m_opacity;
}

f32 FrameGetShownOpacity(FrameId frameId) {
    return GetEffectiveOpacity(FrameFromId(frameId));
}

void FrameFade(FrameId frameId, f32 sourceOpacity, f32 targetOpacity, f32 seconds, u32 flags) {
    ASSERT(sourceOpacity >= 0);
    ASSERT(sourceOpacity <= 1);
    ASSERT(targetOpacity >= 0);
    ASSERT(targetOpacity <= 1);
    ASSERT(seconds >= 0);
    Frame* frame = FrameFromId(frameId);
    if (flags & FRAME_FADE_FROM_SOURCE) frame->m_opacity = sourceOpacity;
    frame->m_fade = {seconds, 0, sourceOpacity, targetOpacity, flags};
    // Needs m_fade as filled in above. Without FRAME_FADE_FROM_SOURCE, a frame at 0.5 that is to
    // go from 0 to 1 in 2 seconds starts at 1 second. A fade of 0 seconds ends with its first step
    // in a tick, not here.
    frame->m_fade.elapsed = FadeElapsedFor(frame);
    // Also takes the frame out of s_fadedOut, which uses the same link, so a new fade keeps it
    // from being destroyed.
    s_fades.Link(frame);
}
