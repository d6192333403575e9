/*
 * Shows one agent in the game view: where its model stands and faces, how opaque it is, its name
 * label and selection art, and whether a ray hits it. Update reads the agent's point and
 * direction, finds the ground through GetGroundZ and hands the result to the model in Place.
 * UpdateFade settles the opacity, which the picking tests then respect. Marks go through SetFlags,
 * and OnFlagsChanged turns a change of flags into messages that create, update or remove the
 * label. Heights run downwards, so the head has a smaller z than the feet.
 */
#include "View/AvAgent.h"

#include <utility>

#include "Base/Math.h"
#include "Frame/FrApi.h"
#include "Game/UiMsg.h"
#include "Graphics/GrModel.h"
#include "Map/MapApi.h"
#include "Text/ConstSkill.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"
#include "View/AvManager.h"
#include "View/AvSelect.h"
#include "View/AvUiMsg.h"
#include "View/AvUtil.h"

namespace {

constexpr u32 EFFECT_HIGHLIGHT = 5;
constexpr u32 MODEL_CLASS_LEANS = 0x8;  // with the slope, forwards and backwards
// No real point equals infinity, so the first GetGroundZ can't mistake the empty cache for an
// answer.
constexpr f32 UNASKED = std::numeric_limits<f32>::infinity();

struct LabelState {
    bool isShown;
    bool isByNearness;
    bool isForMouse = false;  // and for nothing else
    bool operator==(const LabelState&) const = default;
};
// The order decides. Hiding beats everything, then come the flags that always show a label, then
// mouse and target, then nearness, which needs both of its flags. The cursor alone gives a label
// for the mouse only; with both nearness flags set as well, the label would be there anyway, and
// isForMouse stays false.
LabelState GetLabelState(u32 flags) {
    if (flags & AV_FLAG_LABELS_HIDDEN) return {false, false};
    constexpr u32 MOUSE = AV_FLAG_CURSOR | AV_FLAG_TARGETED, NEARNESS = AV_FLAG_NEAR | AV_FLAG_NEAR_FILTER;
    if (flags & AV_FLAGS_LABELED & ~MOUSE) return {true, false};
    const bool isByNearness = (flags & (NEARNESS | AV_FLAG_NO_NEAR_LABEL)) == NEARNESS;
    if (flags & MOUSE) return {true, false, !isByNearness};
    return {isByNearness, isByNearness};
}

enum ELabelLayer : i32 { LAYER_TARGETED = -4, LAYER_SECOND_MARK = -5, LAYER_OTHERS = -6 };
i32 GetLabelLayer(u32 flags) {
    if (flags & AV_FLAG_TARGETED) return LAYER_TARGETED;
    return flags & AV_FLAG_SECOND_MARK ? LAYER_SECOND_MARK : LAYER_OTHERS;
}

// An agent without a direction faces along x, as a zero vector would leave the model no forward
// axis.
Coord2f GetAgentDirection(u32 agentId) {
    const Coord2f direction = AgentGetDirection(agentId);
    return direction == Coord2f{} ? Coord2f{1, 0} : direction;
}

}  // namespace

// An agentId of 0 stops before anything is asked about the agent. Otherwise z begins at 0 and gets
// the ground's height from SetModel or Update.
CAvAgent::CAvAgent(u32 agentId, EAvType type) : m_agentId(agentId), m_type(type), m_groundPoint{UNASKED, UNASKED, ~0u} {
    stampA = stampB = ~0u;
    if (!agentId) return;
    const AgentPoint point = AgentGetPoint(agentId);
    m_position = {point.x, point.y, 0};
    m_plane = point.plane;
    const Coord2f velocity = AgentGetVelocity(agentId);
    m_velocity = {velocity.x, velocity.y, 0};
    m_facing = GetAgentDirection(agentId);
    m_facingAngle = std::atan2(m_facing.y, m_facing.x);
    if (!ManagerLabelsShown()) m_flags |= AV_FLAG_LABELS_HIDDEN;
}

CAvAgent::~CAvAgent() {
    // Whoever destroys the agent has to unlink it first.
    ASSERT(!m_selectLink.IsLinked());
    HandleCloseSafe(m_model);
    ReleaseArt();
    if (GetLabelState(m_flags).isShown) FrameBroadcastMsg(UI_MSG_AGENT_NAME_REMOVE, m_agentId);
}

bool CAvAgent::GetSelectionArt(u32, GrColor* color) {
    *color = 0;
    return false;
}

// Without a text OnFlagsChanged sends no label, so an agent whose class adds nothing stays
// nameless.
void CAvAgent::GetLabels(AvLabel* label, AvLabel* target) {
    *label = {};
    if (target) *target = {};
}

bool CAvAgent::MatchFilter(u32 mask, f32* weight) {
    *weight = 0;
    return mask & m_type;
}

// ---- Place ----

// Its body turns faster the farther it has to.
bool CAvAgent::Turn(f32 seconds) {
    constexpr f32 RATE = 20 / MATH_PI, RATE_MIN = 5, SNAP = MATH_PI / 180;
    const Coord2f direction = GetAgentDirection(m_agentId);
    if (direction == m_facing) {
        m_flags &= ~(AV_FLAG_TURN_LEFT | AV_FLAG_TURN_RIGHT);
        return false;
    }
    const f32 angle = std::atan2(direction.y, direction.x);
    // Wrapped, so that the turn takes the shorter way round.
    const f32 difference = MathWrapAngle(angle - m_facingAngle);
    m_flags |= difference > 0 ? AV_FLAG_TURN_LEFT : AV_FLAG_TURN_RIGHT;
    // Half a turn starts at 20 radians a second. Below a quarter of pi the lower limit of 5 takes
    // over, or the last bit would drag on.
    const f32 size = std::abs(difference), step = seconds * std::max(size * RATE, RATE_MIN);
    if (size < SNAP || step >= size) {
        m_facingAngle = angle;
        // Copies the direction itself rather than cosine and sine, whose rounding could keep the
        // comparison above from ever finding the two equal.
        m_facing = direction;
    } else {
        m_facingAngle = MathWrapAngle(m_facingAngle + std::copysign(step, difference));
        m_facing = {std::cos(m_facingAngle), std::sin(m_facingAngle)};
    }
    return true;
}

void CAvAgent::Update(f32 seconds) {
    if (m_model && ModelHasCome(m_model)) RebuildModel();
    const bool hasTurned = Turn(seconds);
    const AgentPoint point = AgentGetPoint(m_agentId);
    const bool isAway = point.x != m_position.x || point.y != m_position.y;
    // A velocity left from the last call gives the agent one more placing after it stops. On a
    // plane other than 0 it is placed on each call, even when standing.
    const bool hasMoved = isAway || m_velocity != Coord3f{} || point.plane || m_plane;
    if (isAway) {
        const Coord2f velocity = AgentGetVelocity(m_agentId);
        // Averaging smooths starts and turns: from rest towards 200, successive calls give 100,
        // 150, 175. It goes by calls, not by time.
        m_velocity.x = (m_velocity.x + velocity.x) / 2;
        m_velocity.y = (m_velocity.y + velocity.y) / 2;
    } else {
        m_velocity = {};
    }
    if (hasMoved) {
        // Set before GetGroundZ, which reads m_plane to decide whether to ask again.
        m_plane = point.plane;
        m_position = {point.x, point.y, GetGroundZ({point.x, point.y, point.plane})};
    }
    if (hasMoved || hasTurned) Place();

    constexpr f32 NEAR_DISTANCE = 1500;
    const Coord3f distance = m_position - ManagerGetFocus();
    // Goes through SetFlags, so that crossing the distance also shows or hides a label that
    // depends on nearness.
    SetFlags(AV_FLAG_NEAR, MathDot(distance, distance) < NEAR_DISTANCE * NEAR_DISTANCE);
    if (m_selectionArt) MapOverlaySetPosition(m_selectionArt, GetMapPoint(), m_facing);
}

// Remembers the last point that had ground. After a failed query the old height is returned, and
// on a plane other than 0 even the remembered point is asked for again until a query succeeds.
f32 CAvAgent::GetGroundZ(const MapPoint& point) {
    const bool isAskedAgain = m_plane && m_flags & AV_FLAG_NO_GROUND;
    if (point == m_groundPoint && !isAskedAgain) return m_groundOffset;
    f32 altitude;
    Coord3f normal;
    if (MapQueryAltitude(point, GetRadius() * 0.25f, &altitude, &normal)) {
        m_groundPoint = point;
        m_groundNormal = normal;
        // One unit above the ground, as z grows downwards: an altitude of -200 gives -201.
        m_groundOffset = altitude - 1;
        m_flags &= ~AV_FLAG_NO_GROUND;
    } else {
        m_flags |= AV_FLAG_NO_GROUND;
    }
    return m_groundOffset;
}

void CAvAgent::Place() {
    if (!m_model) return;
    Coord3f forward{m_facing.x, m_facing.y, 0}, up{0, 0, -1};
    const bool isAligned = m_flags & AV_FLAG_GROUND_ALIGNED;
    if (isAligned) {
        up = m_groundNormal;
    } else if (ModelGetClassFlags(m_model) & MODEL_CLASS_LEANS) {
        // Takes only the part of the slope along the facing, so the model pitches but doesn't
        // roll. A slope of 0.6 gives an up vector with 0.6 along forward and -0.8 in z, again of
        // length 1. The max keeps rounding from putting a negative number under the root.
        const f32 slope = MathDot(m_groundNormal, forward);
        up = {forward.x * slope, forward.y * slope, -std::sqrt(std::max(0.0f, 1 - slope * slope))};
    }
    // Forward has to stand at right angles to up, so it is rebuilt from up and the sideways axis.
    // For an upright model this would give the same forward again.
    if (up != Coord3f{0, 0, -1}) forward = MathNormalize(MathCross(up, Coord3f{-m_facing.y, m_facing.x, 0}));
    ModelSetPosition(m_model, m_position, forward, up);
}

Coord3f CAvAgent::GetVelocity() {
    // Writes to m_velocity, and a z other than 0 makes the next Update place the agent again.
    m_velocity.z = (m_position.z - GetGroundZ(GetMapPoint())) / 0.1f;
    return m_velocity;
}

Coord3f CAvAgent::GetActionPoint(u32 pointId) const {
    Coord3f point;
    if (m_flags & AV_FLAG_MODEL_TESTS && m_model && AvUtilGetActionPoint(m_model, pointId, &point)) return point;
    // Half the height above the feet, about the middle of the body.
    return m_position - Coord3f{0, 0, GetHeight() / 2};
}

// ---- The model ----

void CAvAgent::SetModel(HModel model) {
    // Duplicated before the old handle is closed, so passing the present model is fine. The agent
    // holds its own handle, and the caller keeps the one it passed.
    const HModel old = std::exchange(m_model, HandleDuplicate(model));
    HandleCloseSafe(old);
    for (u32 set = 0; set < std::size(m_extents); ++set) {
        f32 radius, top, bottom;
        ModelGetExtents(m_model, set, &radius, &top, &bottom);
        m_extents[set] = {radius * m_scale, (top - bottom) * m_scale};
    }
    m_position.z = GetGroundZ(GetMapPoint());
    Place();
    // UpdateFade calls the model only when the alpha changes, so a new model has to be told the
    // current one here.
    if (m_shownAlpha != 255) ModelSetOpacity(m_model, m_shownAlpha);
}

void CAvAgent::ReleaseModel() {
    ASSERT(m_model);
    ManagerReleaseLater(std::exchange(m_model, {}));
}

void CAvAgent::SetScale(f32 scale, bool applyToModel) {
    if (scale == 0) scale = 1;
    // The extents already contain the old scale, so only the ratio is applied: from 1.5 to 3 they
    // double. A scale of 0 counts as 1, which also keeps this division valid.
    const f32 factor = scale / std::exchange(m_scale, scale);
    for (Extents& extents : m_extents)
        extents = {extents.radius * factor, extents.height * factor};
    if (applyToModel) ModelSetScale(m_model, scale);
}

void CAvAgent::SetGroundAligned(bool on) {
    m_flags = on ? m_flags | AV_FLAG_GROUND_ALIGNED : m_flags & ~AV_FLAG_GROUND_ALIGNED;
    Place();
}

// ---- How visible it is ----

// The figure that the camera follows vanishes as it comes to its eyes. Anybody else who stands right before it would be
// cut open, and is seen through; but not by those very eyes, which may look at a foe.
f32 CAvAgent::GetOpacityForCamera() const {
    constexpr f32 HIDDEN = 20, GONE = 62, OPAQUE = 85, ASIDE = 100;
    const f32 closeness = AvGetCameraCloseness();
    if (GetId() == ManagerGetViewAgent()) return 1 - closeness;
    // Picks the height on the agent's axis closest to the camera, between head and feet. A
    // negative height counts as 0, as clamp needs its lower bound not to exceed the upper.
    const f32 eyeHeight = std::clamp(AvGetCameraEye().z, m_position.z - std::max(GetHeight(), 0.0f), m_position.z);
    const Coord3f nearest = {m_position.x, m_position.y, eyeHeight};
    const f32 depth = AvGetCameraDepth(nearest);
    if (depth < HIDDEN || AvGetCameraDistance(nearest) > ASIDE) return 1;
    // Opacity climbs from 0 at a depth of 62 to 1 at 85, so 73.5 gives a half. Closeness is the
    // lower bound: the nearer the camera is to the followed figure's eyes, the less others fade.
    return std::clamp((depth - GONE) / (OPAQUE - GONE), closeness, 1.0f);
}

// In a cinematic it is the script's affair alone.
u32 CAvAgent::GetAlpha() const {
    const f32 forCamera = ManagerTestFlags(AV_MANAGER_CINEMATIC) ? 1 : GetOpacityForCamera();
    return MathRoundToUnsigned(m_opacity * forCamera * 255);
}

void CAvAgent::UpdateFade() {
    constexpr f32 FADE = 250;
    const f32 distance = AvGetCameraDistance(m_position);
    u32 alpha = distance <= AV_VIEW_DISTANCE ? GetAlpha() : 0;
    const f32 beyond = distance - (AV_VIEW_DISTANCE - FADE);
    // Fades out over the last 250 units: with 125 to go, an alpha of 200 drops to 100. The min
    // keeps the unsigned subtraction from wrapping.
    if (beyond > 0) alpha -= std::min(alpha, MathRoundToUnsigned(beyond * static_cast<f32>(alpha) / FADE));
    if (alpha == m_shownAlpha) return;
    m_shownAlpha = static_cast<u8>(alpha);
    if (m_model) ModelSetOpacity(m_model, alpha);
}

// ---- Marks and the label ----

void CAvAgent::SetFlags(u32 mask, bool on) {
    const u32 old = std::exchange(m_flags, on ? m_flags | mask : m_flags & ~mask);
    if (m_flags != old) OnFlagsChanged(old, m_flags, false);
}

void CAvAgent::SetTargeted(bool on) {
    if (on == TestFlags(AV_FLAG_TARGETED)) return;
    if (m_model) Highlight(on);
    // The second mark's art takes precedence. While it is there, targeting changes only the
    // highlight and the label.
    if (!TestFlags(AV_FLAG_SECOND_MARK)) {
        ReleaseArt();
        if (on) CreateArt(0);
    }
    SetFlags(AV_FLAG_TARGETED, on);
}

void CAvAgent::Highlight(bool on) {
    if (!on)
        ModelRemoveEffect(m_model, EFFECT_HIGHLIGHT);  // also from whom the game view has begun to follow
    else if (ManagerGetViewAgent() != m_agentId)
        ModelAddEffect(m_model, EFFECT_HIGHLIGHT);
}

void CAvAgent::SetSecondMark(bool on) {
    if (on == TestFlags(AV_FLAG_SECOND_MARK)) return;
    ReleaseArt();
    // Taking the second mark away brings back the art of a target that it had replaced.
    if (on)
        CreateArt(1);
    else if (TestFlags(AV_FLAG_TARGETED))
        CreateArt(0);
    SetFlags(AV_FLAG_SECOND_MARK, on);
}

// Overwrites m_selectionArt without closing it, so callers release the old art first.
void CAvAgent::CreateArt(u32 variant) {
    GrColor color;
    if (!ManagerLabelsShown() || !GetSelectionArt(variant, &color)) return;
    m_selectionArt = AvSelectCreateArt(GetRadius(), variant);
    MapOverlaySetPosition(m_selectionArt, GetMapPoint(), m_facing);
    MapOverlaySetColor(m_selectionArt, color);
}

void CAvAgent::RefreshColor() {
    if (GrColor color; m_selectionArt && GetSelectionArt(TestFlags(AV_FLAG_SECOND_MARK), &color))
        MapOverlaySetColor(m_selectionArt, color);
    ShowLabelAnew();
}

void CAvAgent::ReleaseArt() {
    HandleCloseSafe(std::exchange(m_selectionArt, {}));
}

// With force the label is sent again even if state and layer are the same, for when its text or
// color has changed. A label that was shown before gets an update, a new one is created, and one
// no longer shown is removed.
void CAvAgent::OnFlagsChanged(u32 oldFlags, u32 newFlags, bool force) {
    const LabelState before = GetLabelState(oldFlags), now = GetLabelState(newFlags);
    if (before.isShown && !now.isShown) return FrameBroadcastMsg(UI_MSG_AGENT_NAME_REMOVE, m_agentId);
    if (!now.isShown) return;
    const i32 layer = GetLabelLayer(newFlags);
    if (!force && before == now && layer == GetLabelLayer(oldFlags)) return;

    const bool isTargeted = newFlags & AV_FLAG_TARGETED, isMarked = newFlags & AV_FLAG_SECOND_MARK;
    AvLabel label, target;
    GetLabels(&label, isTargeted ? &target : nullptr);
    if (!label.text) return;
    // A label owed to nearness alone gets neither background nor clicks, unless it asks to be
    // always shown or the agent has the second mark.
    const u32 isAlwaysShown = label.isAlwaysShown || !now.isByNearness || isMarked;
    const UiMsgAgentName msg{.agentId = m_agentId,
                             .hasBackground = isAlwaysShown,
                             .isClickable = isAlwaysShown,
                             .name = label.text,
                             .layer = layer,
                             .color = now.isByNearness && !isMarked ? label.nearColor : label.color,
                             .textStyle = label.textStyle,
                             .flags = isTargeted ? u32{AGENT_NAME_TARGETED} : 0,
                             .description = target.text,
                             .descriptionColor = target.color,
                             .descriptionStyle = target.textStyle,
                             .isForMouse = now.isForMouse};
    FrameBroadcastMsg(before.isShown ? UI_MSG_AGENT_NAME_UPDATE : UI_MSG_AGENT_NAME_CREATE, &msg);
}

// ---- Texts over the agent ----

bool CAvAgent::IsNoticeable() const {
    // Uses GetAlpha, not the alpha last shown, so the fade towards the view distance doesn't
    // silence an agent.
    return ManagerLabelsShown() && AvGetCameraDistance(m_position) <= AV_VIEW_DISTANCE && GetAlpha() > 1;
}

void CAvAgent::PostSpeech(u32 kind, const char16_t* text, GrColor color, u32 textStyle, u32 curve) const {
    ASSERT(text);
    if (!IsNoticeable()) return;
    const UiMsgAgentFloatText msg{m_agentId, kind, text, color, textStyle, curve};
    FrameBroadcastMsg(UI_MSG_AGENT_FLOAT_TEXT, &msg);
}

void CAvAgent::PostNumber(i32 points, u32 source, u32 kind) const {
    if (!IsNoticeable()) return;
    const UiMsgAgentFloatNumber msg{.agentId = m_agentId,
                                    .kind = kind,
                                    .name = nullptr,
                                    .reserved = 0,
                                    .textStyle = 0,
                                    .word = 0,
                                    .skill = 0,
                                    .mode = 0,
                                    .source = source,
                                    .points = points};
    FrameBroadcastMsg(UI_MSG_AGENT_FLOAT_NUMBER, &msg);
}

void CAvAgent::PostSkillNumber(u32 skill, i32 points, u32 source, u32 kind) const {
    if (!IsNoticeable()) return;
    constexpr u32 STYLE = 7;
    const UiMsgAgentFloatNumber msg{.agentId = m_agentId,
                                    .kind = kind,
                                    .name = TextEncodeId(ConstSkillGetData(skill).name),
                                    .reserved = 0,
                                    .textStyle = STYLE,
                                    .word = 0,
                                    .skill = skill,
                                    .mode = ManagerGetSkillNoticeMode() ? 2u : 1u,
                                    .source = source,
                                    .points = points};
    FrameBroadcastMsg(UI_MSG_AGENT_FLOAT_NUMBER, &msg);
}

// ---- Picking ----

bool CAvAgent::HitTest(const Coord3f& start, const Coord3f& direction, f32* distance) {
    return m_shownAlpha &&
           AvUtilRayCylinder({{m_position.x, m_position.y}, GetRadius(), m_position.z - GetHeight(), m_position.z},
                             start, direction, distance);
}

bool CAvAgent::RayNearTest(const Coord3f& start, const Coord3f& direction, f32 maxDistance, f32 widening) const {
    if (!m_shownAlpha) return false;
    const f32 flatSq = direction.x * direction.x + direction.y * direction.y;
    if (flatSq == 0) return false;  // straight down, as from a map
    const Coord2f offset{m_position.x - start.x, m_position.y - start.y};
    // The place on the ray, seen from above, where it passes closest to the agent, in multiples of
    // direction. It equals a distance only if direction has unit length. Below 0 the agent is
    // behind the start.
    const f32 t = (direction.x * offset.x + direction.y * offset.y) / flatSq;
    if (t < 0 || t > maxDistance) return false;
    const f32 margin = t * widening;
    // The allowance widens along the ray like a cone. With a level unit direction, t 200, widening
    // 0.05 and radius 12, the ray may pass 22 to the side. The cross product is the sideways
    // distance times the flat length, so the other side is multiplied by that too, which saves a
    // division.
    if (std::abs(direction.x * offset.y - direction.y * offset.x) > (margin + GetRadius()) * std::sqrt(flatSq))
        return false;
    const f32 z = start.z + direction.z * t;
    return z >= m_position.z - GetHeight() - margin && z <= m_position.z + margin;
}

bool CAvAgent::RayModelTest(HGrModel model, const Coord3f& start, const Coord3f& direction, f32* distance) const {
    constexpr f32 TOLERANCE = 0.01f;
    return m_shownAlpha && m_flags & AV_FLAG_MODEL_TESTS &&
           GrModelIntersectRay(model, start, direction, TOLERANCE, distance);
}
