/*
 * Draws what moves on the compass: a dot for each character in range, a ring around one of them,
 * an arrow for the viewed character and the marker of the active quest. The constructor creates
 * the models once; Update then places them each time from the current view, and AddModels puts
 * them on their layers. When the compass is locked, the viewed character gets the arrow and loses
 * its dot. ShowQuest and HideQuest set or clear m_questPoint, and UpdateQuest runs only while it
 * is set.
 */
#include "Windows/Compass/CompassTarget.h"

#include "Game/Mission/MsCli.h"
#include "Settings/Pref.h"
#include "Text/ConstWorldMap.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "View/AvApi.h"
#include "Windows/Compass/CompassQuestEffect.h"

namespace {

constexpr u32 FILE_QUEST_MARKER = 111829;  // the left half within the range, the right one on the rim
constexpr u32 FILE_ARROW = 23867, FILE_OBSERVER_ARROW = 158487;
constexpr u32 SOUND_QUEST_SHOWN = 122702;

constexpr GrColor RING_COLOR = 0xFFFFFF00;
constexpr f32 DOT_HALF_SIDE = 6, RING_SIDE = 18, QUEST_SIDE = 16;  // units of the art
constexpr f32 ARROW_SIDE = 19.2f, ARROW_AHEAD = 2.7f;
constexpr f32 HIGHLIGHT_SIDE = 65;  // units of the frame
constexpr f32 SPIN_SECONDS = 16;

enum class EDot { PLAIN, DIMMED, SECOND_SYMBOL };
// UpdateDots adds a dot for each group that reports an agent, so filters that overlap would draw
// the same one twice.
struct DotGroup {
    u32 filter;
    EDot style;
};
constexpr u32 NO_DEAD_OWN = 0x800, NO_LIVING_OWN = 0x40000, NO_LIVING_ENEMIES = 0x100000;
constexpr DotGroup s_groups[] = {
    // in the order of drawing
    {AV_FILTER_ENEMIES | AV_FILTER_NO_LIVING, EDot::DIMMED},
    {AV_FILTER_PLAYERS | NO_DEAD_OWN | NO_LIVING_OWN | NO_LIVING_ENEMIES, EDot::DIMMED},
    {AV_FILTER_OWN | NO_LIVING_OWN, EDot::DIMMED},
    {AV_FILTER_FRIENDS | AV_FILTER_ALLIES | AV_FILTER_TALKERS | AV_FILTER_NO_DEAD, EDot::SECOND_SYMBOL},
    {AV_FILTER_ENEMIES | AV_FILTER_NO_DEAD, EDot::PLAIN},
    {AV_FILTER_PLAYERS | AV_FILTER_NO_DEAD | NO_LIVING_OWN, EDot::PLAIN},
    {AV_FILTER_OWN | NO_DEAD_OWN, EDot::PLAIN},
};

// Halves the three colour channels in one shift and keeps the alpha. The mask removes the bit that
// each channel would otherwise pass to its lower neighbour: 0xFF804020 becomes 0xFF402010.
constexpr GrColor Dim(GrColor color) {
    return (color & 0xFF000000) | (color >> 1 & 0x7F7F7F);
}

}  // namespace

CompassTarget::CompassTarget(FrameId frameId)
    : m_frameId(frameId),
      m_dots(UiLoadTexture(UI_FILE_DOTS, GR_TEXTURE_KEEP_RESIDENT),
             {GR_TEXOP_BLEND, UI_TEX_VERTEX_COLOR, GR_SORT_TRANSLUCENT - 1}),
      m_ring(UiCreateSprite(FILE_TARGET_RING,
                            {GR_TEXOP_ADD_ALPHA, UI_TEX_MODEL_COLOR | GR_TEXFLAG_TRANSFORM, GR_SORT_TRANSLUCENT})),
      m_selfArrow(UiCreateSprite(MissionCliIsObserver() ? FILE_OBSERVER_ARROW : FILE_ARROW,
                                 {GR_TEXOP_BLEND, UI_TEX_MODEL_COLOR})),
      m_questMarker(UiCreateSprite(FILE_QUEST_MARKER,
                                   {GR_TEXOP_BLEND, UI_TEX_MODEL_COLOR | GR_TEXFLAG_TRANSFORM, GR_SORT_TRANSLUCENT})) {
    GrModelSetColor(m_ring, RING_COLOR);
    UiCropTexture(m_ring, 0, {0.5f, 0.5f});
    UiCropTexture(m_questMarker, 0, {0.5f, 1});
    // A quest that is active already appears without whirl or sound. One whose point isn't placed
    // counts as none, so the marker is visible exactly while m_questPoint is set.
    u32 quest;
    if (MarkerPoint point; CharCliQuestGetActive(&quest, &point, nullptr) && point.IsPlaced())
        ShowQuest(quest, {point.x, point.y}, false);
    else
        HideQuest();
}

void CompassTarget::AddModels() const {
    UiAddModel(m_frameId, m_dots.Model(), FRAME_BOX_LAYER);
    UiAddModel(m_frameId, m_ring, FRAME_BOX_LAYER);
    UiAddModel(m_frameId, m_selfArrow, FRAME_SELECTION_LAYER);
    UiAddModel(m_frameId, m_questMarker, FRAME_SELECTION_LAYER);
}

void CompassTarget::Update(const CompassView& view, Coord2f lookDir, f32 seconds) {
    // Without the lock this is 0, which stands for no agent: no arrow is wanted and no dot is left
    // out.
    const u32 arrowAgent = PrefGetFlag(PREF_FLAG_COMPASS_LOCK) ? AvGetViewAgent() : 0;
    UpdateDots(view, arrowAgent);
    UpdateArrow(view, arrowAgent, lookDir);
    if (m_questPoint) UpdateQuest(view, seconds);
}

void CompassTarget::UpdateDots(const CompassView& view, u32 skippedAgent) {
    // An observer has the ring around the character he watches, others around their target.
    const u32 ringAgent = MissionCliIsObserver() ? AvGetViewAgent() : AvGetTarget();
    bool hasRing = false;
    for (const DotGroup& group : s_groups) {
        m_agents.Truncate(0);
        AvEnumAgents(group.filter, &m_agents);
        for (const u32 agentId : m_agents) {
            if (agentId == skippedAgent || !AvValidate(agentId)) continue;
            const Coord2f offset = view.WorldToOffset(AgentGetPointXY(agentId));
            // Left out before the ring is considered, so a target out of range has neither dot nor
            // ring.
            if (UiLength(offset) > COMPASS_RADIUS) continue;
            const Coord2f point = view.OffsetToFrame(offset);
            const GrColor color = AvGetColor(agentId, false);
            const f32 left = group.style == EDot::SECOND_SYMBOL ? 0.5f : 0;
            m_dots.AddSquare(point, DOT_HALF_SIDE * view.ArtUnit(), group.style == EDot::DIMMED ? Dim(color) : color,
                             {left, 0}, {0.5f, 31.0f / 64});
            if (agentId != ringAgent) continue;
            hasRing = true;
            UiPlaceModel(m_ring, point, RING_SIDE * view.ArtUnit());
            // The ring takes the same half of its texture as the dot does, to fit the shape of the
            // symbol.
            UiCropTexture(m_ring, left, {0.5f, 0.5f});
        }
    }
    m_dots.Flush();
    GrModelSetVisible(m_ring, hasRing);
}

void CompassTarget::UpdateArrow(const CompassView& view, u32 agentId, Coord2f lookDir) {
    const bool isShown = AvValidate(agentId);
    GrModelSetVisible(m_selfArrow, isShown);
    if (!isShown) return;
    const Coord2f point = view.OffsetToFrame(view.WorldToOffset(AgentGetPointXY(agentId)));
    // The picture sits a little ahead of the character, along the look. The angle is 0 for a look
    // along (0, 1) and a quarter turn negative for (1, 0).
    UiPlaceModel(m_selfArrow, point + lookDir * (ARROW_AHEAD * view.ArtUnit()), ARROW_SIDE * view.ArtUnit(),
                 std::atan2(-lookDir.x, lookDir.y));
}

void CompassTarget::UpdateQuest(const CompassView& view, f32 seconds) {
    // One turn takes 16 seconds. The pulses below use whole multiples of this angle, so they don't
    // jump when it wraps: 8 gives a beat every 2 seconds, 12 one every 1.33.
    m_spin = MathWrapAngle(m_spin - seconds * 2 * MATH_PI / SPIN_SECONDS);
    const Coord2f offset = view.WorldToOffset(*m_questPoint);
    const f32 distance = UiLength(offset);
    const bool isInside = distance <= COMPASS_RADIUS;
    // Within range the side swings between 12.8 and 19.2 units of the art, on the rim between 22.4
    // and 25.6.
    const f32 pulse = isInside ? 1 + 0.2f * std::sin(8 * m_spin) : 1.5f + 0.1f * std::sin(12 * m_spin);
    const Coord2f point = view.WorldToFrame(*m_questPoint, COMPASS_RADIUS);

    UiCropTexture(m_questMarker, isInside ? 0 : 0.5f, {0.5f, 1});
    // The marker fades as the player comes near: half the fade radius gives half the opacity, and
    // on the spot itself it is invisible.
    GrModelSetColor(m_questMarker, UiWithAlpha(COMPASS_WHITE, 255 * std::min(distance / COMPASS_FADE_RADIUS, 1.0f)));
    // On the rim the marker points outward, along the offset. Within range the spin is added,
    // negated because m_spin runs downward.
    UiPlaceModel(m_questMarker, point, pulse * QUEST_SIDE * view.ArtUnit(),
                 std::atan2(offset.y, offset.x) + (isInside ? -m_spin : 0));
    // The whirl destroys its own frame when it is over, so it is looked up each time instead of
    // being remembered. While it lasts it is kept centred on the marker.
    if (const FrameId effectId = FrameGetChild(m_frameId, COMPASS_CHILD_QUEST_EFFECT))
        FrameSetRect(effectId, point - Coord2f{HIGHLIGHT_SIDE / 2, HIGHLIGHT_SIDE / 2},
                     {HIGHLIGHT_SIDE, HIGHLIGHT_SIDE});
}

void CompassTarget::ShowQuest(u32 quest, Coord2f point, bool withHighlight) {
    m_questId = static_cast<i32>(quest);
    m_questPoint = point;
    GrModelSetVisible(m_questMarker, true);
    if (!withHighlight) return;
    // An earlier whirl may still be playing under the same child id; removing it lets the new one
    // start from the beginning.
    UiDestroyChild(m_frameId, COMPASS_CHILD_QUEST_EFFECT);
    const FrameId effectId =
        FrameCreate(m_frameId, 0, COMPASS_CHILD_QUEST_EFFECT, CompassQuestEffectProc, &HIGHLIGHT_SIDE);
    FrameSetLayer(effectId, 1);
    FrameSetSize(effectId, {HIGHLIGHT_SIDE, HIGHLIGHT_SIDE});
    UiPlaySound(SOUND_QUEST_SHOWN);
}

// m_questId stays as it was, so GetQuestId still gives the last quest shown after the marker is
// gone.
void CompassTarget::HideQuest() {
    m_questPoint.reset();
    GrModelSetVisible(m_questMarker, false);
    UiDestroyChild(m_frameId, COMPASS_CHILD_QUEST_EFFECT);
}
