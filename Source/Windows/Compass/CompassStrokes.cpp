/*
 * Keeps the fading lines on the compass, whether drawn here, received from others or given as a
 * path, and turns them into strips of mesh. Begin, Move and End build the player's stroke and
 * queue packed points in an outbox, which Advance hands to the send function in batches. Receive
 * and ShowPath add strokes to the same list, told apart by owner and id. Advance ages every point
 * and frees strokes that have none left; for drawing, GetKnots gives the remaining points a place
 * and an opacity.
 */
#include "Windows/Compass/CompassStrokes.h"

#include "Game/Char/CharConstWire.h"

namespace {

constexpr u32 OWNER_PLAYER = 0, OWNER_PATH = ~0u;
constexpr GrColor PATH_COLOR = 0xFFFFFF20;
constexpr u32 SAMPLE_INTERVAL = 25;  // ms; received points appear at the same pace
constexpr f32 POINT_LIFE = 5;        // seconds
constexpr f32 HALF_WIDTH = 1.92f;    // units of the frame
constexpr u32 SEGMENT_STEPS = 4;

}  // namespace

// Rounds to the nearest step, so a point comes back up to 48 units off on each axis: 150 / 96 is
// 1.56, packed as 2 and unpacked as 192.
Coord2i CompassCanvasPackPoint(Coord2f world) {
    return {MathRoundToInt(world.x / COMPASS_MAP_UNIT), MathRoundToInt(world.y / COMPASS_MAP_UNIT)};
}

Coord2f CompassCanvasUnpackPoint(Coord2i packed) {
    return Coord2f{static_cast<f32>(packed.x), static_cast<f32>(packed.y)} * COMPASS_MAP_UNIT;
}

CCompassStrokes::Stroke* CCompassStrokes::Find(u32 owner, u32 strokeId) {
    const auto found = std::ranges::find_if(
        m_strokes, [=](const Stroke& stroke) { return stroke.owner == owner && stroke.id == strokeId; });
    return found != m_strokes.end() ? &*found : nullptr;
}

// Looked up anew on each call, because the vector moves its elements and a stroke can fade away
// while the button is still held. Move then does nothing and End answers false.
CCompassStrokes::Stroke* CCompassStrokes::FindCurrent() {
    return m_isDrawing ? Find(OWNER_PLAYER, m_currentStrokeId) : nullptr;
}

// Pointers into m_strokes are stale after this. A player's id goes to the back of the queue while
// Begin takes from the front, so it rests as long as possible before it is used again.
void CCompassStrokes::Free(u32 owner, u32 strokeId) {
    const Stroke* const stroke = Find(owner, strokeId);
    if (!stroke) return;
    m_strokes.erase(m_strokes.begin() + (stroke - m_strokes.data()));
    if (owner == OWNER_PLAYER) m_freeStrokeIds.push_back(strokeId);
}

// ---- Drawing ----

void CCompassStrokes::Begin(Coord2f point, u32 now) {
    if (!m_outbox.IsEmpty()) return;  // those points still need the id of their stroke
    if (m_freeStrokeIds.empty()) m_freeStrokeIds.push_back(m_nextStrokeId++);
    m_currentStrokeId = m_freeStrokeIds.front();
    m_freeStrokeIds.pop_front();
    // The first point is the fixed start, the second the loose end that Move and End overwrite.
    m_strokes.push_back({OWNER_PLAYER, m_currentStrokeId, COMPASS_WHITE, {{point}, {point}}});
    m_lastSampleTime = now;
    m_isDrawing = true;
}

void CCompassStrokes::Move(Coord2f point, u32 now) {
    Stroke* const stroke = FindCurrent();
    if (!stroke) return;
    // The unsigned difference stays right when the clock wraps. At 25 ms the loose end still just
    // moves; at 26 a new sample is added.
    if (now - m_lastSampleTime <= SAMPLE_INTERVAL) {
        stroke->points.back() = {point};  // the line follows the pointer between two samples
        return;
    }
    m_lastSampleTime = now;
    // The start is queued only with the first sample. A click therefore leaves just the one point
    // that End adds, which is how both sides recognise it.
    if (m_outbox.IsEmpty() && stroke->points.size() == 2) m_outbox.Add(CompassCanvasPackPoint(stroke->points[0].at));
    stroke->points.push_back({point});
    m_outbox.Add(CompassCanvasPackPoint(point));
}

bool CCompassStrokes::End(Coord2f point) {
    Stroke* const stroke = FindCurrent();
    m_isDrawing = false;
    if (!stroke) return false;
    stroke->points.back() = {point};
    m_outbox.Add(CompassCanvasPackPoint(point));
    // The outbox alone doesn't tell: after a Send in the middle of a long line it also holds one
    // point here. Freeing a click's stroke leaves that point queued, still to be sent under the
    // current id.
    const bool isClick = stroke->points.size() < 3 && m_outbox.Count() == 1;
    if (isClick) Free(OWNER_PLAYER, m_currentStrokeId);
    return isClick;
}

bool CCompassStrokes::Receive(u32 owner, u32 strokeId, std::span<const Coord2i> knots, u32 now) {
    Stroke* stroke = Find(owner, strokeId);
    // A single point of an unknown stroke is a click; for a known stroke it is one more piece of
    // the line. An empty span is neither.
    if (!stroke && knots.size() <= 1) return !knots.empty();
    if (!stroke) stroke = &m_strokes.emplace_back(Stroke{owner, strokeId, COMPASS_WHITE});
    // Due times are spaced from the arrival: with now at 1000, the points appear at 1025, 1050 and
    // so on, though they came in one batch.
    for (const Coord2i knot : knots)
        stroke->points.push_back({CompassCanvasUnpackPoint(knot), now += SAMPLE_INTERVAL});
    return false;
}

// At most one path exists, as the old one is freed first. All its points are due at once, so it
// appears whole and fades evenly.
void CCompassStrokes::ShowPath(std::span<const MarkerPoint> points, u32 now) {
    Free(OWNER_PATH, OWNER_PATH);
    Stroke& stroke = m_strokes.emplace_back(Stroke{OWNER_PATH, OWNER_PATH, PATH_COLOR});
    for (const MarkerPoint& point : points)
        stroke.points.push_back({{point.x, point.y}, now});
}

// ---- Time ----

void CCompassStrokes::Send() {
    // Everything queued goes out under the current id, in pieces no longer than one message may
    // carry.
    for (std::span<const Coord2i> rest = m_outbox.Span(); !rest.empty();) {
        const std::size_t count = std::min<std::size_t>(rest.size(), CHAR_MAX_DRAW_MINIMAP_KNOT_COUNT);
        m_send(m_currentStrokeId, rest.first(count));
        rest = rest.subspan(count);
    }
    m_outbox.Truncate(0);
}

void CCompassStrokes::Advance(u32 elapsedMs) {
    if (m_sendTimer > elapsedMs) {
        m_sendTimer -= elapsedMs;
    } else {
        m_sendTimer = SEND_INTERVAL - m_sendTimer;
        Send();
    }
    // Runs backwards because Free erases the element at i and shifts those behind it, which have
    // already been handled. The reference is dead after Free.
    for (std::size_t i = m_strokes.size(); i--;) {
        Stroke& stroke = m_strokes[i];
        for (Point& point : stroke.points)
            point.age += static_cast<f32>(elapsedMs) / 1000;
        std::erase_if(stroke.points, [](const Point& point) { return point.age > POINT_LIFE; });
        if (stroke.points.empty()) Free(stroke.owner, stroke.id);
    }
}

// ---- Showing ----

std::span<const CCompassStrokes::Knot> CCompassStrokes::GetKnots(const Stroke& stroke, const CompassView& view,
                                                                 u32 now) {
    // All strokes share this buffer, so a returned span holds only until the next call.
    m_knots.Truncate(0);
    for (const Point& point : stroke.points) {
        // The signed difference makes a past due time negative. A point due in 10 ms has intensity
        // 0.6, one due in 50 ms has -1 and is held at 0 below; one shown for long, at age 2.5, has
        // 1 - 0.25 = 0.75.
        const f32 wait = static_cast<f32>(static_cast<i32>(point.dueTime.value_or(now) - now));
        const f32 worn = point.age / POINT_LIFE;
        const f32 intensity = wait > 0 ? 1 - wait / SAMPLE_INTERVAL : 1 - worn * worn;
        m_knots.Add({view.WorldToFrame(point.at, COMPASS_INNER_RADIUS),
                     UiWithAlpha(stroke.color, 255 * std::max(intensity, 0.0f))});
    }
    return m_knots.Span();
}

void CompassAddLine(CUiMesh* mesh, const CompassView& view, std::span<const CCompassStrokes::Knot> knots) {
    // Needs at least one knot, or the subtraction wraps around; ForEachLine passes two or more.
    const std::size_t last = knots.size() - 1;
    Coord2f direction;
    for (std::size_t i = 0; i <= last; ++i) {
        // A Catmull-Rom segment, from p1 to p2
        const Coord2f p0 = knots[i ? i - 1 : 0].point, p1 = knots[i].point;
        // Past either end the end knot stands in for the missing neighbour, so the curve still
        // runs through the first and last knots.
        const Coord2f p2 = knots[std::min(i + 1, last)].point, p3 = knots[std::min(i + 2, last)].point;
        const Coord2f a = (p1 * 3 + p3 - p0 - p2 * 3) * 0.5f, b = p2 * 2 + p0 - (p1 * 5 + p3) * 0.5f;
        const Coord2f c = (p2 - p0) * 0.5f;

        // The last knot adds a single pair, at t = 0, to close the strip: three knots give 4 + 4 +
        // 1 pairs.
        for (u32 step = 0; step < (i < last ? SEGMENT_STEPS : 1); ++step) {
            const f32 t = static_cast<f32>(step) / SEGMENT_STEPS;
            // The curve can swing out beyond its knots, so the points between them are clamped as
            // well.
            const Coord2f offset = view.FrameToOffset(((a * t + b) * t + c) * t + p1);
            const Coord2f point = view.OffsetToFrame(CompassClampOffset(offset, COMPASS_INNER_RADIUS));
            // The strip doesn't twist where the line turns back, and keeps its width where it stands still.
            if (const Coord2f tangent = MathNormalize((a * (3 * t) + b * 2) * t + c); tangent != Coord2f{})
                direction = MathDot(tangent, direction) < 0 ? -tangent : tangent;
            const Coord2f side = Coord2f{-direction.y, direction.x} * HALF_WIDTH;

            // The ends are those of a dot, all else its middle.
            const bool isFirst = !i && !step;
            const f32 v = isFirst ? 0 : i == last ? 0.5f : 0.25f;
            mesh->AddPair({{point.x - side.x, point.y - side.y, 0}, knots[i].color, {0, v}},
                          {{point.x + side.x, point.y + side.y, 0}, knots[i].color, {0.5f, v}}, !isFirst);
        }
    }
}
