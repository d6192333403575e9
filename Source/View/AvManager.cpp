#include "View/AvManager.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliMap.h"
#include "Game/Mission/MsCli.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Map/MapApi.h"
#include "Map/MapVis.h"
#include "View/AvApi.h"
#include "View/AvChar.h"
#include "View/AvCharData.h"
#include "View/AvGadget.h"
#include "View/AvItem.h"
#include "View/AvMannequin.h"
#include "View/AvMap.h"
#include "View/AvOverhead.h"
#include "View/AvSelect.h"

namespace {

struct Manager {
    TArray<CAvAgent*> views;  // by agent id; null: none
    TList<CAvAgent> characters{&CAvAgent::m_kindLink}, others{&CAvAgent::m_kindLink};
    TArray<CAvAgent*> cursorViews;
    ModelList renderModels;  // of the last frame, each with a handle of its own
    TArray<HModel> releaseLater;
    CPartition partition;
    u32 viewAgent = 0, viewMarker = 0;
    Coord3f focus;
    u32 labelFilter = 0, nearLabelFilter = 0;
    u32 flags = 0;
    i32 labelCounter = 0;  // negative: hidden
    u32 alertCount = 0;
    u32 skillNoticeMode = 0;

    struct {
        CAvAgent* current = nullptr;
        u32 mask = 0;
        Coord2f focus;
        f32 heading = 0;
        TList<CAvAgent> visited{&CAvAgent::m_selectLink};
    } cycle;
};
Manager& State() {
    static Manager& manager = *new Manager;
    return manager;
}

bool Matches(CAvAgent* view, u32 mask) {
    f32 weight;
    return view->MatchFilter(mask, &weight);
}

template <class T>
T* Find(u32 agentId, EAvType type) {
    CAvAgent* const view = ManagerFindAgent(agentId);
    return view && view->GetType() == type ? static_cast<T*>(view) : nullptr;
}

void SetFilterFlag(u32 mask, u32 flag, CAvAgent* view) {
    view->SetFlags(flag, mask && Matches(view, mask));
}

void SetFilter(u32* filter, u32 mask, u32 flag) {
    if (std::exchange(*filter, mask) == mask) return;
    for (CAvAgent* view : State().views)
        if (view) SetFilterFlag(mask, flag, view);
}

}  // namespace

// ---- Life ----

void ManagerStartup() {
    constexpr u32 CELL_TILES = 8;
    Manager& state = State();
    PartitionCreate(state.partition, MapGetRect(), CELL_TILES);
    state.partition.queryStamp = 0;
    state.partition.visibleRadius = MathCeilToUnsigned(AV_VIEW_DISTANCE * state.partition.inverseSide);
    state.partition.visibilityMip = MathHighBitPos(CELL_TILES) - MathHighBitPos(2);
    state.focus = {};
    state.viewAgent = state.viewMarker = 0;
    state.labelFilter = state.nearLabelFilter = 0;
    state.labelCounter = 0;
    state.alertCount = 0;
    state.flags = 0;
}

void ManagerShutdown() {
    Manager& state = State();
    for (u32 id = 0; id < state.views.Count(); ++id)  // the array shrinks with its last view
        if (CAvAgent* view = state.views[id]) ManagerRemoveAgent(view);
    for (const HModel model : state.releaseLater)
        HandleClose(model);
    state.releaseLater.Clear();
    for (const HGrModel model : state.renderModels)
        HandleClose(model);
    state.renderModels.Clear();
    state.views.Clear();
    state.cursorViews.Clear();
    PartitionRemoveAll(state.partition);
    PartitionClear(state.partition);
    state.viewAgent = state.viewMarker = 0;
}

void ManagerAddAgent(CAvAgent* view) {
    Manager& state = State();
    const u32 id = view->GetId();
    if (id >= state.views.Count()) state.views.SetCountZeroed(id + 1);
    ASSERT(!state.views[id]);
    state.views[id] = view;
    (view->GetType() == AV_TYPE_CHAR ? state.characters : state.others).Link(view);
    PartitionUpdateCircle(state.partition, view, {view->GetPosition().x, view->GetPosition().y}, view->GetRadius());
    ManagerApplyLabelFilters(view);
}

static void LeaveCycle(CAvAgent* view) {
    auto& cycle = State().cycle;
    if (!view->m_selectLink.IsLinked()) return;
    if (cycle.current == view) {
        CAvAgent* next = cycle.visited.Next(view);
        while (next && !Matches(next, cycle.mask))
            cycle.visited.Unlink(std::exchange(next, cycle.visited.Next(next)));
        if (!next) next = cycle.visited.Prev(view);
        while (next && !Matches(next, cycle.mask))
            cycle.visited.Unlink(std::exchange(next, cycle.visited.Prev(next)));
        cycle.current = next;
    }
    cycle.visited.Unlink(view);
}

void ManagerRemoveAgent(CAvAgent* view) {
    Manager& state = State();
    LeaveCycle(view);
    if (view->TestFlags(AV_FLAG_CURSOR)) {
        CAvAgent** const found = std::ranges::find(state.cursorViews, view);
        if (found != state.cursorViews.end()) {
            *found = *state.cursorViews.Top();
            state.cursorViews.SetCount(state.cursorViews.Count() - 1);
        }
    }
    AvSelectOnViewGone(view->GetId(), view->GetType() == AV_TYPE_CHAR);
    view->Shutdown();
    view->m_kindLink.Unlink();
    ASSERT(state.views[view->GetId()] == view);
    state.views[view->GetId()] = nullptr;
    u32 count = state.views.Count();
    while (count && !state.views[count - 1])
        --count;
    state.views.SetCount(count);
    PartitionRemove(state.partition, view);
    delete view;
}

void ManagerReleaseLater(HModel model) {
    State().releaseLater.Add(model);
}

// ---- Finding them ----

CAvAgent* ManagerFindAgent(u32 agentId) {
    const Manager& state = State();
    return agentId < state.views.Count() ? state.views[agentId] : nullptr;
}
CAvChar* ManagerFindChar(u32 agentId) {
    return Find<CAvChar>(agentId, AV_TYPE_CHAR);
}
CAvGadget* ManagerFindGadget(u32 agentId) {
    return Find<CAvGadget>(agentId, AV_TYPE_GADGET);
}
CAvItem* ManagerFindItem(u32 agentId) {
    return Find<CAvItem>(agentId, AV_TYPE_ITEM);
}

void ManagerEnumAgents(u32 filterMask, TArray<u32>* agentIds) {
    for (CAvAgent* view : State().views)
        if (view && Matches(view, filterMask)) agentIds->Add(view->GetId());
}

void ManagerEnumAgentsInArea(const Rect4f& area, u32 filterMask, TArray<u32>* agentIds) {
    CPartition& partition = State().partition;
    ++partition.queryStamp;
    for (PartitionCell* cell : PartitionQueryCells(partition, PartitionGetCellRect(partition, area)))
        for (PartitionTag* tag = cell->tags.Head(); tag; tag = cell->tags.Next(tag)) {
            if (std::exchange(tag->item->stampA, partition.queryStamp) == partition.queryStamp) continue;
            CAvAgent* const view = static_cast<CAvAgent*>(tag->item);
            if (Matches(view, filterMask)) agentIds->Add(view->GetId());
        }
}

// ---- Each frame ----

void ManagerUpdate(f32 seconds) {
    Manager& state = State();
    for (const HModel model : state.releaseLater)
        HandleClose(model);
    state.releaseLater.SetCount(0);
    AvCharDataAdvance(seconds);
    if (ActionIsCongested()) {
        LogMsg(LOG_DEBUG, "Sequence queue congestion");
        for (CAvAgent* view = state.characters.Head(); view; view = state.characters.Next(view))
            static_cast<CAvChar*>(view)->GetActions().CatchUp();
    }
    for (u32 id = 0; id < state.views.Count(); ++id) {
        CAvAgent* const view = state.views[id];
        if (!view) continue;
        view->Update(seconds);
        const Coord3f& position = view->GetPosition();
        PartitionUpdateCircle(state.partition, view, {position.x, position.y}, view->GetRadius());
    }
}

bool ManagerIsVisible(const CAvAgent* view) {
    const u32 stamp = State().partition.queryStamp;
    return view->stampA == stamp || view->stampB == stamp;
}

static void MarkVisible() {
    CPartition& partition = State().partition;
    const Coord3f eye = AvGetCameraEye();
    ++partition.queryStamp;
    for (PartitionCell* cell : PartitionQueryVisible(partition, {eye.x, eye.y},
                                                     MapVisGetLevel(MAP_VIS_BLOCKS, partition.visibilityMip).data(),
                                                     MapVisGetLevel(MAP_VIS_WATER, partition.visibilityMip).data()))
        for (PartitionTag* tag = cell->tags.Head(); tag; tag = cell->tags.Next(tag)) {
            if (cell->visibility & 1) tag->item->stampA = partition.queryStamp;
            if (cell->visibility & 2) tag->item->stampB = partition.queryStamp;
        }
}

static void Render(const TList<CAvAgent>& views, f32 seconds, ModelList* models) {
    for (CAvAgent* view = views.Head(); view; view = views.Next(view)) {
        const u32 first = models->Count();
        const bool isShown = view->Render(!ManagerIsVisible(view), seconds, models);
        view->m_renderFirst = isShown ? first : 0;
        view->m_renderCount = isShown ? models->Count() - first : 0;
    }
}

void ManagerCollectRender(f32 seconds, ModelList* models) {
    Manager& state = State();
    AvOverheadAdvance(seconds);
    for (const HGrModel model : state.renderModels)
        HandleClose(model);
    state.renderModels.SetCount(0);
    MarkVisible();
    // Shadows are drawn meanwhile, with views of their own.
    GrTransformPush(GR_TRANSFORM_VIEW);
    GrTransformPush(GR_TRANSFORM_PROJECTION);
    Render(state.characters, seconds, &state.renderModels);
    MannequinRender(AvGetCameraEye(), seconds, &state.renderModels);
    GrDeviceSetRenderTarget({}, {}, true);
    GrTransformPop(GR_TRANSFORM_PROJECTION);
    GrTransformPop(GR_TRANSFORM_VIEW);
    GrModelsSetFrustum(state.renderModels.Span());
    Render(state.others, seconds, &state.renderModels);
    for (HGrModel& model : state.renderModels) {
        model = HandleDuplicate(model);
        models->Add(model);
    }
}

// ---- Picking ----

void ManagerClearCursorList() {
    Manager& state = State();
    for (CAvAgent* view : state.cursorViews)
        view->SetFlags(AV_FLAG_CURSOR, false);
    state.cursorViews.SetCount(0);
}

// The views near the ray show their labels; they lose them only when it has gone a bit further away.
static void UpdateCursorViews(u32 filterMask, const Coord3f& start, const Coord3f& direction, f32 length) {
    constexpr f32 ENTER = 0.025f, STAY = 0.125f;
    Manager& state = State();
    for (CAvAgent* view : state.cursorViews) {
        if (!ManagerIsVisible(view) || !Matches(view, filterMask) || !ManagerLabelsShown() ||
            !view->RayNearTest(start, direction, length, STAY))
            view->SetFlags(AV_FLAG_CURSOR, false);
    }
    state.cursorViews.SetCount(0);
    if (!ManagerLabelsShown()) return;
    for (CAvAgent* view : state.views) {
        if (!view || !ManagerIsVisible(view) || !Matches(view, filterMask)) continue;
        if (!view->TestFlags(AV_FLAG_CURSOR) && !view->RayNearTest(start, direction, length, ENTER)) continue;
        view->SetFlags(AV_FLAG_CURSOR, true);
        state.cursorViews.Add(view);
    }
}

// A thing that lies right behind a friend is meant: he can be reached in many ways, and it in no other one.
static CAvAgent* FindThingBehind(CAvAgent* friendly, u32 filterMask, const Coord3f& start, const Coord3f& direction,
                                 f32 distance) {
    constexpr u32 FRIENDS = AV_FILTER_OWN | AV_FILTER_FRIENDS | AV_FILTER_ALLIES | AV_FILTER_NO_DEAD;
    constexpr f32 BEHIND = 120;
    if (!friendly || !Matches(friendly, FRIENDS)) return friendly;
    const u32 things = (filterMask & AV_FILTER_ITEMS) | AV_FILTER_ITEMS_FOR_PLAYER;
    CAvAgent* found = friendly;
    f32 nearest = distance + BEHIND;
    for (CAvAgent* view : State().views)
        if (view && ManagerIsVisible(view) && Matches(view, things) && view->HitTest(start, direction, &nearest))
            found = view;
    return found;
}

CAvAgent* ManagerPick(u32 filterMask, Coord2f screenPoint) {
    constexpr f32 PENALTY = 200, NEAREST_PART = 20, NEAREST = 500;
    const Manager& state = State();
    const Coord3f start = GrTransformUnproject(screenPoint.x, screenPoint.y, false);
    const Coord3f direction = MathNormalize(GrTransformUnproject(screenPoint.x, screenPoint.y, true) - start);
    f32 length = AV_VIEW_DISTANCE;
    MapQueryTerrainIntersect(start, direction, &length);
    // What stands between the camera and the own character is picked by its body alone, not by the room around it.
    f32 nearest = NEAREST;
    if (const CAvAgent* viewAgent = ManagerFindAgent(state.viewAgent)) {
        const Coord3f way = viewAgent->GetPosition() - start;
        nearest = MathLength(way) * 0.9f;
    }
    UpdateCursorViews(filterMask, start, direction, length);

    CAvAgent *best = nullptr, *bestPart = nullptr;
    f32 bestDistance = length, partDistance = length;
    for (CAvAgent* view : state.views) {
        f32 weight;
        if (!view || !ManagerIsVisible(view) || !view->MatchFilter(filterMask, &weight)) continue;
        f32 distance = bestDistance;
        if (view->HitTest(start, direction, &distance)) {
            distance = std::min(distance + PENALTY * weight, length);
            if (distance > nearest && distance <= bestDistance) {
                best = view;
                bestDistance = distance;
                continue;
            }
        }
        if (best) continue;
        for (u32 i = 0; i < view->m_renderCount && view->m_renderFirst + i < state.renderModels.Count(); ++i) {
            f32 part = partDistance;
            if (!view->RayModelTest(state.renderModels[view->m_renderFirst + i], start, direction, &part)) continue;
            part = std::min(part + PENALTY * weight, length);
            if (part > NEAREST_PART && part <= partDistance) {
                bestPart = view;
                partDistance = part;
            }
        }
    }
    return best ? FindThingBehind(best, filterMask, start, direction, bestDistance)
                : FindThingBehind(bestPart, filterMask, start, direction, partDistance);
}

// ---- What the game view follows ----

static void SetFollowed(u32 agentId, bool on) {
    if (CAvChar* const character = ManagerFindChar(agentId)) character->SetFollowed(on);
}

static void Follow(u32 agentId, u32 markerId) {
    Manager& state = State();
    SetFollowed(state.viewAgent, false);
    SetFollowed(agentId, true);
    const u32 old = std::exchange(state.viewAgent, agentId);
    state.viewMarker = markerId;
    const u32 own = CharCliPlayerGetAgent(MissionCliGetPlayerId());
    if (agentId && agentId == own)
        state.flags &= ~AV_MANAGER_OBSERVING;
    else
        state.flags |= AV_MANAGER_OBSERVING;
    for (CAvAgent* view = state.others.Head(); view; view = state.others.Next(view))
        if (view->GetType() == AV_TYPE_ITEM) static_cast<CAvItem*>(view)->RefreshLabel();
    for (const u32 id : {old, agentId})
        if (CAvAgent* const view = ManagerFindAgent(id)) ManagerApplyLabelFilters(view);
}

void ManagerSetViewAgent(u32 agentId) {
    Follow(agentId, 0);
}

void ManagerSetViewMarker(const MapMarker& marker) {
    Follow(0, marker.marker);
    State().focus = AvMapGroundPoint({marker.x, marker.y}, marker.plane);
}

u32 ManagerGetViewAgent() {
    const u32 id = State().viewAgent;
    return ManagerFindAgent(id) ? id : 0;
}
u32 ManagerGetViewMarker() {
    return State().viewMarker;
}
void ManagerSetFocus(const Coord3f& position) {
    State().focus = position;
}
const Coord3f& ManagerGetFocus() {
    return State().focus;
}
bool ManagerIsObserving() {
    return MissionCliIsObserver() || ManagerTestFlags(AV_MANAGER_OBSERVING);
}

// ---- Labels ----

void ManagerSetLabelFilter(u32 mask) {
    SetFilter(&State().labelFilter, mask, AV_FLAG_LABEL_FILTER);
}
void ManagerSetNearLabelFilter(u32 mask) {
    SetFilter(&State().nearLabelFilter, mask, AV_FLAG_NEAR_FILTER);
}
void ManagerApplyLabelFilters(CAvAgent* view) {
    SetFilterFlag(State().labelFilter, AV_FLAG_LABEL_FILTER, view);
    SetFilterFlag(State().nearLabelFilter, AV_FLAG_NEAR_FILTER, view);
}

void ManagerHideLabels() {
    Manager& state = State();
    if (!state.labelCounter) {
        AvSelectSetLabelsHidden(true);
        for (CAvAgent* view : state.views)
            if (view) view->SetFlags(AV_FLAG_LABELS_HIDDEN, true);
    }
    --state.labelCounter;
}

void ManagerShowLabels() {
    Manager& state = State();
    if (++state.labelCounter) return;
    for (CAvAgent* view : state.views)
        if (view) view->SetFlags(AV_FLAG_LABELS_HIDDEN, false);
    AvSelectSetLabelsHidden(false);
}

bool ManagerLabelsShown() {
    return State().labelCounter >= 0;
}

bool ManagerTestFlags(u32 mask) {
    return State().flags & mask;
}
void ManagerSetFlags(u32 mask) {
    State().flags |= mask;
}
void ManagerClearFlags(u32 mask) {
    State().flags &= ~mask;
}

void ManagerAlertAddRef() {
    ++State().alertCount;
}
void ManagerAlertRelease() {
    u32& s_refCountAlert = State().alertCount;
    ASSERT(s_refCountAlert);
    --s_refCountAlert;
}
bool ManagerIsAlert() {
    return State().alertCount;
}

void ManagerSetSkillNoticeMode(u32 value) {
    State().skillNoticeMode = value;
}
u32 ManagerGetSkillNoticeMode() {
    return State().skillNoticeMode;
}

// ---- The next target ----
// What has been a target already stays in a list in that order, so that the player can go back. Scores prefer what is
// near and ahead.

constexpr f32 SCORE_MAX = 4500;

static bool BeginSelection(u32 filterMask) {
    auto& cycle = State().cycle;
    const CAvAgent* const viewAgent = ManagerFindAgent(State().viewAgent);
    if (!viewAgent) return false;
    cycle.focus = {viewAgent->GetPosition().x, viewAgent->GetPosition().y};
    cycle.heading = std::atan2(viewAgent->GetFacing().y, viewAgent->GetFacing().x);
    if (filterMask != cycle.mask) {
        ManagerResetCycle();
        cycle.mask = filterMask;
    }
    return true;
}

static bool GetScore(CAvAgent* view, f32* score) {
    const auto& cycle = State().cycle;
    f32 weight;
    if (!view->MatchFilter(cycle.mask, &weight)) return false;
    const Coord2f way = Coord2f{view->GetPosition().x, view->GetPosition().y} - cycle.focus;
    const f32 angle = std::abs(MathWrapAngle(std::atan2(way.y, way.x) - cycle.heading));
    *score = angle * 10 / MATH_PI + MathLength(way) + 750 * weight;
    return *score <= SCORE_MAX;
}

CAvAgent* ManagerSelectNearest(u32 filterMask) {
    ManagerResetCycle();
    if (!BeginSelection(filterMask)) return nullptr;
    auto& cycle = State().cycle;
    f32 best = SCORE_MAX, score;
    for (CAvAgent* view : State().views)
        if (view && GetScore(view, &score) && score < best) {
            best = score;
            cycle.current = view;
        }
    if (cycle.current) cycle.visited.Link(cycle.current);
    return cycle.current;
}

// Forwards: the nearest that hasn't been a target yet; backwards: the farthest.
static CAvAgent* FindNew(bool forwards) {
    CAvAgent* found = nullptr;
    f32 best = 0, score;
    for (CAvAgent* view : State().views) {
        if (!view || view->m_selectLink.IsLinked() || !GetScore(view, &score)) continue;
        if (found && (forwards ? score > best : score < best)) continue;
        best = score;
        found = view;
    }
    return found;
}

static CAvAgent* SelectStep(u32 filterMask, bool forwards) {
    if (!BeginSelection(filterMask)) return nullptr;
    auto& cycle = State().cycle;
    const auto step = [&](CAvAgent* view) { return forwards ? cycle.visited.Next(view) : cycle.visited.Prev(view); };
    const auto firstValid = [&](CAvAgent* view) {
        f32 score;
        while (view && !GetScore(view, &score))
            cycle.visited.Unlink(std::exchange(view, step(view)));
        return view;
    };
    CAvAgent* next = cycle.current ? firstValid(step(cycle.current)) : nullptr;
    if (!next) {
        next = FindNew(forwards);
        if (!next && cycle.current) next = firstValid(forwards ? cycle.visited.Head() : cycle.visited.Tail());
        if (next) cycle.visited.Link(next, forwards ? LIST_LINK_BEFORE : LIST_LINK_AFTER);
    }
    return cycle.current = next;
}

CAvAgent* ManagerSelectNext(u32 filterMask) {
    return SelectStep(filterMask, true);
}
CAvAgent* ManagerSelectPrev(u32 filterMask) {
    return SelectStep(filterMask, false);
}

CAvAgent* ManagerSelectSide(u32 filterMask, i32 direction) {
    if (!BeginSelection(filterMask)) return nullptr;
    auto& cycle = State().cycle;
    const auto getScreenX = [](const CAvAgent* view, f32* x) {
        Coord3f point = view->GetPosition();
        GrTransformPoints(GR_TRANSFORM_VIEW, false, {&point, 1});
        Coord4f clip{point.x, point.y, point.z, 1};
        GrTransformProject({&clip, 1});
        if (clip.w <= 0) return false;
        *x = clip.x / clip.w;
        return std::abs(*x) <= 1 && std::abs(clip.y / clip.w) <= 1;
    };
    f32 current = 0;
    if (cycle.current) getScreenX(cycle.current, &current);
    CAvAgent *next = nullptr, *farthest = nullptr;
    const f32 sign = static_cast<f32>(direction);
    f32 nextWay = std::numeric_limits<f32>::max(), farthestWay = 0, score, x;
    for (CAvAgent* view : State().views) {
        if (!view || view == cycle.current || !GetScore(view, &score) || !getScreenX(view, &x)) continue;
        const f32 way = (x - current) * sign;  // to the wanted side
        if (way > 0 && way < nextWay) {
            nextWay = way;
            next = view;
        } else if (way <= 0 && (!farthest || way < farthestWay)) {
            farthestWay = way;
            farthest = view;
        }
    }
    if (!next) next = farthest;
    if (!next) return cycle.current;
    cycle.visited.Link(next);
    return cycle.current = next;
}

void ManagerResetCycle() {
    auto& cycle = State().cycle;
    cycle.current = nullptr;
    cycle.mask = 0;
    cycle.visited.UnlinkAll();
}
