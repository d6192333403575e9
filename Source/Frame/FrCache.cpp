/*
 * Turns the tree of frames into a flat list sorted by draw order, and that list into a short
 * series of draw items that is replayed on each render. Collect walks the root, then popups, then
 * overlays; BuildDrawList gathers the models of the listed frames into kept sets, with viewport
 * changes and 3D calls in between. Both results live in file-wide state and are made again only
 * when a stale flag is set and they are asked for. A stale frame list implies a stale draw list,
 * since FrameCacheDropFrames sets both flags.
 */
#include <algorithm>
#include <memory>
#include <vector>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Frame/FrInternal.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrKept.h"

namespace {

TArray<Frame*> s_frames;
bool s_stale = true;
u32 s_change;
i32 s_hideCount;  // below 0: frames with FRAME_STATE_CACHE are left out

// What shuts everything else out is seen while the interface is hidden, too: keys answer its question.
bool LiesInModal(const Frame* frame) {
    while (frame && !(frame->m_styles & FRAME_STYLE_MODAL))
        frame = frame->m_parent;
    return frame;
}

// Children of one layer share a number; those of a higher layer lie above everything before them.
u32 CollectTree(Frame* frame, u32 order) {
    // Cuts off the whole subtree; 0 does no harm to the caller, which takes the maximum with its
    // own number.
    if (frame->m_state & FRAME_STATE_INVISIBLE) return 0;
    if (s_hideCount >= 0 || !(frame->m_state & FRAME_STATE_CACHE) || LiesInModal(frame)) {
        frame->m_drawOrder = order;
        s_frames.Add(frame);
    } else {
        // BuildDrawList won't visit this frame, so FrameCacheReplaceModels must not follow its old
        // places any more.
        frame->m_placeCount = 0;
    }
    u32 highest = order;
    u32 childOrder = order + 1;
    const Frame* previous = nullptr;
    for (Frame* child = frame->m_depthList.Head(); child; child = frame->m_depthList.Next(child)) {
        // Relies on m_depthList being sorted by layer. With a parent at 0, children A and B of one
        // layer get 1; if A has a child at 2, the next layer starts at 3, above all of it.
        if (previous && previous->m_layer != child->m_layer) childOrder = highest + 1;
        previous = child;
        if (child->m_styles & (FRAME_STYLE_POPUP | FRAME_STYLE_OVERLAY)) continue;
        highest = std::max(highest, CollectTree(child, childOrder));
    }
    return highest;
}

void Collect() {
    s_frames.Truncate(0);
    s_stale = false;
    u32 highest = CollectTree(FrameGetRoot(), 0);
    for (Frame* popup : FrameGetPopups()) {
        // CollectTree tests only the popup's own state; a hidden parent is noticed here.
        if (FrameIsVisibleChain(popup)) highest = std::max(highest, CollectTree(popup, highest + 1));
    }
    static TArray<Frame*> overlays;
    overlays.Assign(FrameGetOverlays());
    std::stable_sort(overlays.begin(), overlays.end(),
                     [](const Frame* a, const Frame* b) { return a->m_layer < b->m_layer; });
    for (Frame* overlay : overlays) {
        if (FrameIsVisibleChain(overlay)) highest = std::max(highest, CollectTree(overlay, highest + 1));
    }
    // Stable, so that of two equals the later one lies on top, for the eye and for the pointer.
    std::stable_sort(s_frames.begin(), s_frames.end(),
                     [](const Frame* a, const Frame* b) { return a->m_drawOrder < b->m_drawOrder; });
}

// ---- The draw list ----

enum EDrawItem : u32 {
    DRAW_MODELS,
    DRAW_RENDER_3D,
    DRAW_CLIENT_VIEWPORT,
    DRAW_FRAME_VIEWPORT,
};

// DRAW_MODELS uses models, the other types frameId. It is an id rather than a pointer, because the
// frame may be gone when the list is drawn.
struct FrameCacheDrawItem {
    EDrawItem type;
    FrameId frameId = 0;
    u32 models = 0;  // index into s_models
};
TArray<FrameCacheDrawItem> s_drawList;
bool s_isDrawListStale = true;

std::vector<std::unique_ptr<CGrKeptModels>> s_models;  // those of one item each
u32 s_modelsUsed;

// Where the models of a layer stand, so that a layer can change without a new draw list.
struct LayerPlace {
    u32 layer;
    u32 models;  // index into s_models; of a slot, until it is flushed
    u32 first;
};
TArray<LayerPlace> s_places;  // frame by frame

// Frames of one draw order number are drawn together: first the lowest layer of each, then the next one.
class CPendingSlots {
public:
    u32 Add(u32 slot, std::span<const HGrModel> models) {  // answers the place of the first
        if (slot >= m_slots.size()) m_slots.resize(slot + 1);
        return m_slots[slot].Append(models);
    }
    void Flush() {
        // Say slots 0 and 2 are filled and five sets are in use: they become sets 5 and 6, and a
        // place that named slot 2 now names 6. Empty slots get no item.
        m_flushed.SetCountZeroed(static_cast<u32>(m_slots.size()));
        for (u32 slot = 0; slot < m_slots.size(); ++slot) {
            if (m_slots[slot].IsEmpty()) continue;
            m_flushed[slot] = s_modelsUsed;
            s_drawList.Add({DRAW_MODELS, 0, s_modelsUsed});
            if (s_modelsUsed == s_models.size()) s_models.push_back(std::make_unique<CGrKeptModels>());
            s_models[s_modelsUsed++]->Set(m_slots[slot].Span());
            m_slots[slot].Truncate(0);
        }
        for (; m_firstPlace < s_places.Count(); ++m_firstPlace)
            s_places[m_firstPlace].models = m_flushed[s_places[m_firstPlace].models];
    }
    void Start() { m_firstPlace = 0; }

private:
    std::vector<TArray<HGrModel>> m_slots;
    TArray<u32> m_flushed;  // what became of each slot
    u32 m_firstPlace = 0;   // that still names a slot
};

struct LayerPass {
    u32 firstLayer, lastLayer;
    Rect4f (*getViewport)(const Frame* frame);
    EDrawItem marker;
};
// Layers 0 to 3 and 9 are drawn in the frame viewport, 4 to 8 in the client viewport.
// FRAME_AREA_LAYERS and CLIENT_AREA_LAYERS in FrContent.cpp split them the same way and have to
// change together with this.
constexpr LayerPass PASSES[] = {
    {0, 3, FrameGetFrameViewport, DRAW_FRAME_VIEWPORT},
    {4, 8, FrameGetClientViewport, DRAW_CLIENT_VIEWPORT},
    {9, 9, FrameGetFrameViewport, DRAW_FRAME_VIEWPORT},
};

bool IsOnScreen(const Rect4f& rect) {
    // The comparison is strict, so an empty rect or one that only touches the edge doesn't count:
    // on a screen 800 wide, a left of 800 gives 800 < 800.
    const Size2f screen = FrameGetScreen().size;
    return std::max(rect.left, 0.0f) < std::min(rect.right, screen.width) &&
           std::max(rect.bottom, 0.0f) < std::min(rect.top, screen.height);
}

void BuildDrawList() {
    static CPendingSlots& slots = *new CPendingSlots;
    s_isDrawListStale = false;
    s_drawList.Truncate(0);
    s_places.Truncate(0);
    s_modelsUsed = 0;
    slots.Start();
    u32 order = 0;
    Rect4f viewport;
    bool isVisible = false;  // something of the viewport
    for (Frame* frame : s_frames) {
        // What lies lower must be out before a higher number begins; within one number, frames
        // share slots, each counting from 0.
        if (frame->m_drawOrder != order) slots.Flush();
        order = frame->m_drawOrder;
        const bool renders3d = frame->m_styles & FRAME_STYLE_NORMALIZED_INPUT;
        u32 slot = 0;
        frame->m_firstPlace = s_places.Count();
        for (const LayerPass& pass : PASSES) {
            const bool draws3d = renders3d && pass.marker == DRAW_CLIENT_VIEWPORT;
            const FrameBackdrop* backdrop = pass.firstLayer ? nullptr : frame->m_backdrop;
            const u32 first = pass.firstLayer ? frame->m_layerEnd[pass.firstLayer - 1] : 0;
            // m_layerEnd is cumulative, so equal ends mean that the pass has no models.
            if (first == frame->m_layerEnd[pass.lastLayer] && !draws3d && !backdrop) continue;
            const Rect4f rect = pass.getViewport(frame);
            // Pending models belong to the old viewport and are flushed before the marker. A
            // viewport off the screen gets neither, yet is remembered, so that the next visible
            // one sets its marker again.
            if (rect != viewport) {
                viewport = rect;
                isVisible = IsOnScreen(rect);
                if (isVisible) {
                    slots.Flush();
                    s_drawList.Add({pass.marker, frame->m_id});
                }
            }
            if (!isVisible) continue;
            if (draws3d) {
                slots.Flush();
                s_drawList.Add({DRAW_RENDER_3D, frame->m_id});
            }
            // Takes the frame's first slot and so lies behind its layers. It has no LayerPlace:
            // BuildBackdrop drops the draw list instead.
            if (backdrop && backdrop->model) slots.Add(slot++, {&backdrop->model, 1});
            for (u32 layer = pass.firstLayer; layer <= pass.lastLayer; ++layer) {
                const std::span<const HGrModel> models = FrameContentGetLayer(frame, layer);
                if (models.empty()) continue;
                const u32 first = slots.Add(slot, models);
                s_places.Add({layer, slot++, first});
            }
        }
        frame->m_placeCount = s_places.Count() - frame->m_firstPlace;
    }
    slots.Flush();
    for (u32 unused = s_modelsUsed; unused < s_models.size(); ++unused)
        s_models[unused]->Set({});
}

Rect4f NormalizeViewport(const Rect4f& rect) {
    const Size2f screen = FrameGetScreen().size;
    return {std::max(rect.left / screen.width, 0.0f), std::max(rect.bottom / screen.height, 0.0f),
            std::min(rect.right / screen.width, 1.0f), std::min(rect.top / screen.height, 1.0f)};
}

}  // namespace

void FrameCacheDropFrames() {
    s_stale = s_isDrawListStale = true;
    ++s_change;
    MouseInvalidate();
}

u32 FrameCacheGetChange() {
    return s_change;
}

void FrameCacheOnStateChanged(Frame*, u32 state, u32 changed) {
    if (FrameVisibilityChanged(state, changed)) FrameCacheDropFrames();
}

std::span<Frame* const> FrameCacheGetFrames() {
    if (s_stale) Collect();
    return s_frames.Span();
}

u32 FrameGetDrawOrder(const Frame* frame) {
    if (s_stale) Collect();
    return frame->m_drawOrder;
}

void FrameShowCachedFrames(bool show) {
    // Calls nest: from 0, two hides and one show leave -1 and the frames stay hidden. Only a
    // change across 0 drops the list.
    const bool shown = FrameAreCachedFramesShown();
    s_hideCount += show ? 1 : -1;
    if (shown != FrameAreCachedFramesShown()) FrameCacheDropFrames();
}

bool FrameAreCachedFramesShown() {
    return s_hideCount >= 0;
}

void FrameCacheDropDrawList() {
    s_isDrawListStale = true;
}

void FrameCacheReplaceModels(const Frame* frame, u32 layerMask) {
    // A stale list will read the new models when it is built, and its places may no longer fit.
    if (s_isDrawListStale) return;
    for (u32 i = 0; i < frame->m_placeCount; ++i) {
        const LayerPlace& place = s_places[frame->m_firstPlace + i];
        if (layerMask >> place.layer & 1)
            s_models[place.models]->Replace(place.first, FrameContentGetLayer(frame, place.layer));
    }
}

void FrameCacheFree() {
    // The draw list holds indices into s_models, so it must be built anew before anything uses it
    // again.
    s_isDrawListStale = true;
    s_models.clear();
}

void FrameCacheRender(f32 elapsed) {
    if (s_stale) Collect();
    if (s_isDrawListStale) BuildDrawList();
    Rect4f viewport{0, 0, 1, 1};
    for (u32 i = 0; i < s_drawList.Count(); ++i) {
        const FrameCacheDrawItem item = s_drawList[i];
        // Handlers of FRAME_MSG_RENDER_3D may end frames while the list is played, so ids are
        // looked up item by item.
        Frame* frame = FrameFind(item.frameId);
        switch (item.type) {
            case DRAW_MODELS:
                s_models[item.models]->Render({});
                break;
            case DRAW_RENDER_3D:
                if (frame && !(frame->m_state & FRAME_STATE_NO_RENDER_3D)) {
                    const FrameMsgRender3d msg{elapsed, viewport};
                    FrameSend(frame, FRAME_MSG_RENDER_3D, &msg);
                }
                break;
            case DRAW_CLIENT_VIEWPORT:
            case DRAW_FRAME_VIEWPORT: {
                if (!frame) break;
                const bool isClient = item.type == DRAW_CLIENT_VIEWPORT;
                const Rect4f rect =
                    NormalizeViewport(isClient ? FrameGetClientViewport(frame) : FrameGetFrameViewport(frame));
                if (MathRectIsValid(rect)) {
                    viewport = rect;
                    GrDeviceSetViewport({}, rect);
                } else {
                    LogMsg(LOG_PERF, "FrCache: ignored invalid %s viewport rect (%0.6f,%0.6f,%0.6f,%0.6f)",
                           isClient ? "client" : "frame", rect.left, rect.bottom, rect.right, rect.top);
                }
                break;
            }
        }
    }
    // The device would otherwise keep the last frame's viewport for whatever is drawn next.
    GrDeviceSetViewport({}, {0, 0, 1, 1});
}
