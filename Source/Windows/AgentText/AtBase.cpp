/*
 * Keeps small frames in place over their agents, draws their backgrounds and turns the mouse on
 * them into selection and hover messages. Once a drawn frame the camera is stored and each family
 * of avoiding frames is stacked: every member projects its agent's position into the parent frame,
 * lays a box around it and, if visible, is pushed up until it is clear of those before it. Only
 * then is it moved. Frames that don't avoid others can use the stored camera between updates.
 */
#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "Game/UiMsg.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTransform.h"
#include "View/AvApi.h"
#include "Windows/AgentText/AtInternal.h"
#include "Windows/Core/GmWorld.h"

namespace {

HGrMaterial s_backgroundMaterial[2];

// Floaters move at moments when other cameras may be set up.
struct Camera {
    GrMatrix view, projection;
};
// Empty until the first update and again after shutdown; ComputeAnchor then hides its frame.
std::optional<Camera> s_camera;
Rect4f s_covered;

// The two families are stacked apart, so a frame at the edge may cover one of the others.
TList<CAtAvoid> s_avoiders{&CAtAvoid::m_familyLink}, s_edgeAvoiders{&CAtAvoid::m_familyLink};
std::vector<CAtAvoid*> s_sortedList;

// The first flag that matches wins. With a height of 60, over the head gives 72, over a marker 110
// or 88, and at the chest 45 + 12 = 57. With none of them the point lies 2 under the feet.
f32 GetLift(u32 agentId, u32 flags) {
    constexpr f32 GAP = 12, GAP_FOR_BAR = 28, GAP_FOR_MARKER = 50, CHEST = 0.75f, UNDER_FEET = -2;
    const f32 height = AvGetHeight(agentId);
    if (flags & AT_FLAG_OVER_HEAD) return height + GAP;
    if (flags & AT_FLAG_OVER_MARKER) return height + (AvHasNpcMarker(agentId) ? GAP_FOR_MARKER : GAP_FOR_BAR);
    return flags & AT_FLAG_AT_CHEST ? height * CHEST + GAP : UNDER_FEET;
}

// From -1 to 1 across the view. No answer: it can't be seen.
std::optional<Coord2f> Project(const Coord3f& point, bool staysAtEdge) {
    const Coord3f clip = GrMatrixTransformPoint(s_camera->projection, GrMatrixTransformPoint(s_camera->view, point));
    // The depth is used without its sign, so that x keeps its side for a point behind the camera,
    // while y is pinned to -1. {3, 1, 2} becomes {1.5, 0.5}: a frame that stays at the edge gets
    // {1, 0.5}, another gets no answer.
    const f32 w = clip.z != 0 ? std::abs(clip.z) : 1;
    const Coord2f seen = {clip.x / w, clip.z < 0 ? -1 : clip.y / w};
    if (staysAtEdge) return Coord2f{std::clamp(seen.x, -1.0f, 1.0f), std::clamp(seen.y, -1.0f, 1.0f)};
    if (clip.z > 0 && std::abs(seen.x) <= 1 && std::abs(seen.y) <= 1) return seen;
    return {};
}

// How far a span has to move to lie within the view.
f32 KeepInside(f32 from, f32 to, f32 viewSize) {
    constexpr f32 MARGIN = 1;
    // In a view of 800, a span from 790 to 805 moves by -6 and one that begins at -4 moves by 5.
    // The upper end is tested first, so a span longer than the view is aligned there.
    if (to > viewSize - MARGIN) return viewSize - MARGIN - to;
    return from < MARGIN ? MARGIN - from : 0;
}

// The lowest stays where it is, and each of the others rises until it covers none before it.
void Stack(const TList<CAtAvoid>& family) {
    const auto getOrder = [](const CAtAvoid* text) {
        // The sum is twice the middle of the box, which is enough for sorting by height. What
        // Yields() returns counts before that.
        return std::pair(text->Yields(), text->GetBox().bottom + text->GetBox().top);
    };
    s_sortedList.clear();
    for (CAtAvoid* text = family.Head(); text; text = family.Next(text)) {
        // The box has to be current before it is used for sorting, and this call also settles
        // whether the frame is hidden.
        text->Update();
        if (!text->IsHidden())
            s_sortedList.insert(std::ranges::upper_bound(s_sortedList, getOrder(text), {}, getOrder), text);
    }
    for (std::size_t i = 0; i < s_sortedList.size(); ++i) {
        CAtAvoid& text = *s_sortedList[i];
        for (std::size_t before = i; before--;) {
            const Rect4f& other = s_sortedList[before]->GetBox();
            if (!AtOverlap(text.GetBox(), other)) continue;
            text.Shift({0, other.top - text.GetBox().bottom});
            // Starts again from the nearest, because the rise may have brought it over one already
            // passed. It ends, since each step only goes up: a box from 110 to 130 over one from
            // 100 to 120 rises by 10 and no longer overlaps it.
            before = i;
        }
        text.Move();
    }
}

// As it was laid out last: measuring texts takes long, and they follow their agents in every frame.
Size2f GetSize(FrameId frameId) {
    Coord2f position;
    Size2f size;
    FrameGetGeometry(frameId, &position, &size);
    // A width of 0 is taken to mean that there is no layout yet.
    return size.width ? size : FrameMeasure(frameId, {});
}

}  // namespace

// ---- The layer ----

void AgentTextInit() {
    ASSERT(!s_backgroundMaterial[0]);
    s_backgroundMaterial[0] = GrBuildColorMaterial(0x40000000, GR_MATERIAL_FLAT, 0);
    s_backgroundMaterial[1] = GrBuildColorMaterial(0x80000000, GR_MATERIAL_FLAT, 0);
    AtModelNumberInit();
    AtPartyInit();
}

void AgentTextShutdown() {
    ASSERT(s_backgroundMaterial[0]);
    // Leaves the handles empty, as the check in AgentTextInit demands before a new start.
    for (HGrMaterial& material : s_backgroundMaterial)
        HandleClose(std::exchange(material, {}));
    AtModelNumberShutdown();
    AtPartyShutdown();
    s_camera.reset();
    s_sortedList = {};
}

void AgentTextUpdate(const Rect4f& covered) {
    s_covered = covered;
    // The matrices are copied, as the current ones may change before the next update. This has to
    // precede the stacking, which projects with them.
    s_camera = {*GrTransformGetCurrent(GR_TRANSFORM_VIEW), *GrTransformGetCurrent(GR_TRANSFORM_PROJECTION)};
    Stack(s_avoiders);
    Stack(s_edgeAvoiders);
}

const Rect4f& AtGetCovered() {
    return s_covered;
}

bool AtOverlap(const Rect4f& a, const Rect4f& b) {
    // Without it, rounding could make touching boxes count as overlapping, and Stack would keep
    // pushing.
    constexpr f32 ROUNDING = 0.01f;  // what is left when one has been moved to the other's edge
    return std::max(a.left, b.left) + ROUNDING < std::min(a.right, b.right) &&
           std::max(a.bottom, b.bottom) + ROUNDING < std::min(a.top, b.top);
}

CAtAvoid::CAtAvoid(bool isAtEdge) {
    // The flag and the list have to agree: the flag decides how the frame is projected and kept in
    // view.
    SetFlags(AT_FLAG_EDGE, isAtEdge);
    (isAtEdge ? s_edgeAvoiders : s_avoiders).Link(this);
}

// ---- Its place ----

void CAtBase::Hide() {
    SetFlags(AT_FLAG_HIDDEN, true);
    FrameShow(m_frameId, false);
}

void CAtBase::Show() {
    SetFlags(AT_FLAG_HIDDEN, false);
    FrameShow(m_frameId, true);
}

bool CAtBase::ComputeAnchor() {
    std::optional<Coord2f> seen;
    // Up is towards negative z, so the lift is subtracted.
    if (s_camera && AvValidate(m_agent))
        seen = Project(AvGetPosition(m_agent) - Coord3f{0, 0, GetLift(m_agent, m_flags)}, m_flags & AT_FLAG_EDGE);
    if (!seen) {
        if (!IsHidden()) Hide();
        return false;
    }
    if (IsHidden()) Show();
    m_anchor = FrameNormalizedToLocal(FrameGetParent(m_frameId), *seen);
    return true;
}

Size2f CAtBase::GetViewSize() const {
    Coord2f position;
    Size2f size;
    FrameGetGeometry(FrameGetParent(m_frameId), &position, &size);
    return size;
}

void CAtBase::UpdateWithSize(Size2f size) {
    // Centred on the anchor: with an anchor of {100, 50}, no offset and a size of 40 by 10, the
    // box is {80, 45, 120, 55}. Shift then moves position and box together.
    m_position = m_anchor + m_offset - Coord2f{size.width, size.height} * 0.5f;
    m_box = {m_position.x, m_position.y, m_position.x + size.width, m_position.y + size.height};
    const Size2f view = GetViewSize();
    Shift({KeepInside(m_box.left, m_box.right, view.width),
           m_flags & AT_FLAG_EDGE ? KeepInside(m_box.bottom, m_box.top, view.height) : 0});
}

void CAtBase::Update() {
    constexpr f32 SPACE = 3;
    if (!ComputeAnchor()) return;
    const FrameId main = Child(AT_CHILD_MAIN);
    const Size2f whole = GetSize(m_frameId), size = main ? GetSize(main) : whole;
    UpdateWithSize({size.width + SPACE, size.height + SPACE});
    m_position.y -= whole.height - size.height;  // the rest hangs below
    const FrameId below = Child(AT_CHILD_BELOW);
    if (!below || !FrameIsShown(below)) return;
    constexpr f32 PLATE = 8;  // around the whole
    const Size2f view = GetViewSize();
    Shift({KeepInside(m_position.x - PLATE, m_position.x + whole.width + PLATE, view.width),
           KeepInside(m_position.y - PLATE, m_position.y + whole.height + PLATE, view.height)});
}

void CAtBase::Shift(Coord2f way) {
    m_position = m_position + way;
    m_box = {m_box.left + way.x, m_box.bottom + way.y, m_box.right + way.x, m_box.top + way.y};
}

// An agent that is gone counts as being at distance 0.
f32 CAtBase::GetCameraDistanceSq() const {
    const f32 distance = AvValidate(m_agent) ? AvGetCameraDistance(AvGetPosition(m_agent)) : 0;
    return distance * distance;
}

// ---- Its looks, and the mouse ----

void CAtBase::OnFrameDraw(const FrameMsgDraw& draw) {
    if (!(m_flags & AT_FLAG_BACKGROUND) || !(draw.layers & 1 << FRAME_BACKGROUND_LAYER)) return;
    FrameAddMaterialQuad(m_frameId, draw.clientRect, s_backgroundMaterial[m_flags & AT_FLAG_DARKER ? 1 : 0], {1, 1},
                         {0, 0}, FRAME_BACKGROUND_LAYER);
}

bool CAtBase::OnMessage(u32 msgId, FrameParam msg, void*) {
    if (msgId != FRAME_MSG_HIT_TEST) return false;
    const auto& test = UiMsgAs<FrameMsgHitTest>(msg);
    *test.element = HitTest(test) ? FRAME_ELEMENT_CLIENT : FRAME_ELEMENT_NONE;
    return true;
}

// What hangs below the main line lets the mouse through.
bool CAtBase::HitTest(const FrameMsgHitTest& test) const {
    constexpr f32 SLACK = 10;
    if (!(m_flags & AT_FLAG_CLICKABLE)) return false;
    const FrameId below = Child(AT_CHILD_BELOW);
    if (!below || !FrameIsShown(below)) return true;
    const Size2f main = GetSize(Child(AT_CHILD_MAIN));
    // Here y grows upwards. In a frame 60 high with a main line of 15, only points above 60 - 25 =
    // 35 are hit.
    return test.point.x < main.width + SLACK && test.point.y > test.size.height - (main.height + SLACK);
}

void CAtBase::OnFrameMouseDown(const FrameMsgMouse& mouse) {
    // Only button 0 selects, and the agent is checked again because it may have gone since the
    // last update.
    if (!(m_flags & AT_FLAG_CLICKABLE) || !AvValidate(m_agent) || mouse.button || !mouse.inside ||
        mouse.flags & EVENT_MOUSE_FURTHER_CLICK)
        return;
    const u32 twice = mouse.flags & EVENT_MOUSE_DOUBLE_CLICK ? u32{UiMsgGameSelect::FLAG_DBL_CLICK} : 0;
    const UiMsgGameSelect select = {UiMsgGameSelect::FLAG_DUE_TO_CLICK | twice, m_agent};
    FrameBroadcastMsg(UI_MSG_GAME_SELECT, &select);
}

// The mouse's leaving is always told: the view would keep its hold on the agent.
void CAtBase::OnFrameMouseHover(bool isInside) {
    if (!isInside || (m_flags & AT_FLAG_CLICKABLE && AvValidate(m_agent)))
        FrameBroadcastMsg(UI_MSG_AGENT_HOVER, isInside ? m_agent : 0);
}

// Once it has gone, nothing tells it that the mouse has left.
void CAtBase::OnFrameDestroy() {
    if (FrameIsHovered(m_frameId)) OnFrameMouseHover(false);
}
