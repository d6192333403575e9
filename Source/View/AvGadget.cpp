/*
 * Shows a gadget as a model that can open, close, launch projectiles and take on team colours.
 * Things that happen later are triggers in m_triggers: OnTrigger releases items when an opening is
 * done, throws the next shot at a launch and runs the next callback at an arrival. Shots and
 * callbacks wait in two queues served from the front, and the queue methods add triggers when
 * there are too few to serve them. m_isOpen, m_dye and m_teamToken outlive the model, so
 * RebuildModel can bring a new one into the same state.
 */
#include "View/AvGadget.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Game/Gadget/GadgetCli.h"
#include "Game/Gadget/GadgetWire.h"
#include "Game/Mission/MsCliMatch.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstColor.h"
#include "Text/ConstFile.h"
#include "Text/ConstPropWire.h"
#include "View/AvApi.h"
#include "View/AvItem.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvProj.h"
#include "View/AvSelect.h"
#include "View/AvSeq.h"
#include "View/AvSpawn.h"
#include "View/AvUtil.h"
#include "View/CpsApi.h"

namespace {

constexpr u32 FLAG_DISABLED = AV_FLAG_STATE_3;

// Whether it stands between the camera and the player's own character, or whoever fights beside him.
bool HidesOwnFigure(std::span<const HGrModel> models) {
    constexpr f32 BESIDE = 180;
    constexpr Coord2f PARTS[] = {{0, 0.1f}, {0, 0.5f}, {0, 0.9f}, {-BESIDE, 0.5f}, {BESIDE, 0.5f}};  // of the height
    const CAvAgent* const own = ManagerFindAgent(ManagerGetViewAgent());
    if (!own || !own->GetShownAlpha() || ManagerTestFlags(AV_MANAGER_CINEMATIC)) return false;
    const Coord3f& eye = AvGetCameraEye();
    const Coord2f ahead = AvGetCameraDir2();
    return std::ranges::any_of(models, [&](HGrModel model) {
        return std::ranges::any_of(PARTS, [&](Coord2f part) {
            const Coord3f offset = {-ahead.y * part.x, ahead.x * part.x, -own->GetHeight() * part.y};
            const Coord3f way = own->GetPosition() + offset - eye;
            f32 distance = MathLength(way);
            return GrModelIntersectRay(model, eye, MathNormalize(way), 0, &distance);
        });
    });
}

// Unless flags hold the animated bit, the sequence jumps to its end without blending, so flags of
// 0 show the final state at once.
u32 GetPlayMode(u32 flags, u32 animated) {
    const u32 once = flags & GADGET_PLAY_LOOPED ? 0 : u32{MODEL_PLAY_ONCE};
    return once | (flags & animated ? 0 : MODEL_PLAY_AT_END | MODEL_PLAY_NO_BLEND);
}

// Nothing, when there is none.
template <class T>
T TakeFirst(std::vector<T>* queue) {
    if (queue->empty()) return {};
    const T first = queue->front();
    queue->erase(queue->begin());
    return first;
}

// The texture that shows whose it is.
u32 FindTeamTexture(HModel model, HGrTexture* texture) {
    // When a blit id is returned, texture holds an open handle that the caller has to close.
    for (const u32 blitId : {2u, 1u}) {
        HGrTexture base;
        ModelGetTexture(model, blitId, texture, &base);
        HandleCloseSafe(base);
        if (*texture) return blitId;
    }
    return 0;
}

}  // namespace

CAvGadget::CAvGadget(u32 agentId, u32 kind)
    : CAvAgent(agentId, AV_TYPE_GADGET), m_kind(kind), m_kindFlags(GadgetCliGetKind(kind)->flags) {
    CAvGadget::RebuildModel();
}

CAvGadget::~CAvGadget() {
    m_triggers.UnlinkAll();
}

void CAvGadget::RebuildModel() {
    constexpr u32 NORMAL = 100;
    const GadgetKind& data = *GadgetCliGetKind(m_kind);
    const HModel model =
        ModelCreate(ConstFileName(AvUtilGetModelFile(data.modelFileId)), GetPosition(), MODEL_CREATE_NO_IMPOSTOR);
    if (GetModel()) ReleaseModel();
    SetModel(model);
    // The kind's scale is in percent: 150 becomes 1.5.
    if (data.scale != NORMAL) SetScale(static_cast<f32>(data.scale) * 0.01f, true);
    ModelSetRenderGroup(model, GR_MODEL_IMPOSTOR);
    // An open gadget gets the end of its opening, or idle if the model has no such sequence.
    const u32 open = m_isOpen ? AvSeqPickVariant(model, PROP_SEQUENCE_OPEN, 0) : AV_SEQ_NONE;
    constexpr u32 AT_END = MODEL_PLAY_AT_END | MODEL_PLAY_NO_BLEND | MODEL_PLAY_ONCE;
    if (open == AV_SEQ_NONE)
        ModelPlaySequence(model, PROP_SEQUENCE_IDLE, AT_END);
    else
        ModelPlaySequenceIndex(model, open, AT_END);
    HandleClose(model);
    // The new model comes with its plain textures, so the colours go on again.
    if (m_dye || m_teamToken) Paint();
}

void CAvGadget::Shutdown() {
    // Fires what is pending instead of dropping it, so queued callbacks still run. Firing must
    // take a trigger off the list for the loop to end; an arrival that Throw adds meanwhile is
    // fired as well.
    while (CTrigger* const trigger = m_triggers.Head())
        TriggerFire(trigger);
    ItemsRelease(GetId());  // what waits in it must not stay hidden
}

void CAvGadget::PlayIdle(u32 flags) {
    m_isOpen = false;
    u32 index = AvSeqPickVariant(GetModel(), PROP_SEQUENCE_IDLE, 0);
    if (index == AV_SEQ_NONE) index = AvSeqPickVariant(GetModel(), 0, 0);
    if (index != AV_SEQ_NONE) ModelPlaySequenceIndex(GetModel(), index, GetPlayMode(flags, GADGET_PLAY_CLOSING));
}

void CAvGadget::PlayOpen(u32 flags) {
    m_isOpen = true;
    AvSelectOnViewGone(GetId(), false);  // whoever has opened it turns to what lies beside it
    const u32 index = AvSeqPickVariant(GetModel(), PROP_SEQUENCE_OPEN, 0);
    if (index != AV_SEQ_NONE) ModelPlaySequenceIndex(GetModel(), index, GetPlayMode(flags, GADGET_PLAY_OPENING));
    const f32 time = AvSeqGetEventTime(GetModel(), index, PROP_EVENT_DONE);
    // When the sequence names no such moment, the opening counts as done at once and the items
    // don't wait.
    AddTrigger(TRIGGER_TYPE_GADGET_OPENED, std::isfinite(time) ? time : 0);
}

// ---- Throwing ----

void CAvGadget::Launch() {
    u32 index = AvSeqPickVariant(GetModel(), PROP_SEQUENCE_LAUNCH, 0);
    if (index == AV_SEQ_NONE) {
        LogMsg(LOG_DEBUG, "Gadget lacks launch animation");
        index = 0;
    }
    ModelPlaySequenceIndex(GetModel(), index, MODEL_PLAY_ONCE);
    const f32 time = AvSeqGetEventTime(GetModel(), index, PROP_EVENT_DONE);
    if (!std::isfinite(time)) LogMsg(LOG_DEBUG, "Gadget launch animation lacks execute trigger");
    AddTrigger(TRIGGER_TYPE_GADGET_LAUNCH, std::isfinite(time) ? time : 0);
}

void CAvGadget::QueueProjectile(const MapPoint& target, f32 flightSeconds, u32 effect) {
    m_shots.push_back({target, flightSeconds, effect});
    // A trigger that Launch has set serves the shot: one shot with one trigger adds nothing, while
    // a shot without one is thrown at once.
    if (m_shots.size() > CountTriggers(TRIGGER_TYPE_GADGET_LAUNCH)) AddTrigger(TRIGGER_TYPE_GADGET_LAUNCH, 0);
}

void CAvGadget::QueueLaunchCallback(Callback callback, u32 value) {
    m_landings.push_back({callback, value});
    // A pending launch counts too, because Throw will turn it into an arrival. With one launch
    // pending and one projectile in the air, two callbacks are covered and a third brings an
    // immediate arrival.
    const u32 expected = CountTriggers(TRIGGER_TYPE_GADGET_LAUNCH) + CountTriggers(TRIGGER_TYPE_PROJECTILE_ARRIVED);
    if (m_landings.size() > expected) AddTrigger(TRIGGER_TYPE_PROJECTILE_ARRIVED, 0);
}

void CAvGadget::Throw() {
    constexpr u32 POINT_LAUNCH = 34894;
    const Shot shot = TakeFirst(&m_shots);
    if (const u32 fileId = AvSpawnGetEffectFile(shot.effect))
        AvProjCreate(fileId, GetActionPoint(POINT_LAUNCH),
                     AvMapGroundPoint({shot.target.x, shot.target.y}, shot.target.plane), shot.seconds);
    // Set whether or not there is an effect to show, since the callback depends on it.
    AddTrigger(TRIGGER_TYPE_PROJECTILE_ARRIVED, shot.seconds);
}

// ---- Moments ----

u32 CAvGadget::CountTriggers(ETriggerType type) const {
    u32 count = 0;
    for (const CTrigger* trigger = m_triggers.Head(); trigger; trigger = m_triggers.Next(trigger))
        count += trigger->GetType() == type;
    return count;
}

void CAvGadget::AddTrigger(ETriggerType type, f32 delay) {
    m_triggers.Link(TriggerAddForAgent(type, delay, 0, 0, GetId()));
}

void CAvGadget::OnTrigger(CTrigger* trigger) {
    switch (trigger->GetType()) {
        case TRIGGER_TYPE_GADGET_OPENED:
            return ItemsRelease(GetId());
        case TRIGGER_TYPE_GADGET_LAUNCH:
            return Throw();
        case TRIGGER_TYPE_PROJECTILE_ARRIVED:
            // Taken off the queue before the call, so the callback may queue another.
            if (const Landing landing = TakeFirst(&m_landings); landing.callback) landing.callback(landing.value);
            return;
        default:
            return;
    }
}

void CAvGadget::SetDye(u32 colorId) {
    m_dye = colorId;
    // Paint prefers the team over the dye, so the token has to go.
    m_teamToken = 0;
    Paint();
}

void CAvGadget::SetTeamColours(u32 teamToken) {
    m_teamToken = teamToken;
    Paint();
}

void CAvGadget::Paint() {
    constexpr u32 TABARD_TEXTURE = 2;
    const u32 party = m_teamToken ? MissionCliFindTeamParty(m_teamToken, 0) : 0;
    if (m_teamToken && !party) return;  // it belongs to nobody who plays here
    HGrTexture texture;
    const u32 blitId = FindTeamTexture(GetModel(), &texture);
    if (!blitId) return;
    // Starts from the original picture, so repeated painting doesn't pile one colour adjustment on
    // another. With neither tabard nor colour it stays like that.
    ModelRestoreTexture(GetModel(), blitId);
    const u32 colorId = party ? MissionCliGetPartyColor(party) : m_dye;
    const GuildTabard* const tabard = party ? MissionCliGetPartyTabard(party) : nullptr;
    if (tabard && blitId == TABARD_TEXTURE) {
        CpsPaintTabard(texture, CPS_RESOLUTION_FULL, colorId, tabard);
    } else if (colorId) {
        const ConstColorInfo& color = ConstColorGetTeamInfo(colorId);
        GrTextureAdjustColor(texture, color.brightness, color.contrast, color.hue, color.saturation, color.value);
    }
    HandleClose(texture);
}

void CAvGadget::SetDisabled(bool on) {
    // Comes before the filters are applied, because MatchFilter reads it.
    SetFlags(FLAG_DISABLED, on);
    ManagerApplyLabelFilters(this);
    if (on) AvSelectOnViewGone(GetId(), false);
}

bool CAvGadget::GetSelectionArt(u32 variant, GrColor* color) {
    *color = variant ? 0xFF00FF00 : 0x6000FF00;
    return true;
}

void CAvGadget::GetLabels(AvLabel* label, AvLabel* target) {
    *label = {.text = GadgetCliGetName(GetId()), .color = 0xFFFFFF00, .nearColor = 0xC0FFFF00};
    if (target) *target = {};
}

bool CAvGadget::MatchFilter(u32 mask, f32* weight) {
    return CAvAgent::MatchFilter(mask, weight) && m_kindFlags & GADGET_SELECTABLE && !TestFlags(FLAG_DISABLED);
}

bool CAvGadget::Render(bool isHidden, f32 seconds, ModelList* models) {
    if (isHidden) return false;
    UpdateFade();
    if (!GetShownAlpha()) return false;
    const u32 first = models->Count();
    ModelAnimate(GetModel(), seconds, models, 0);
    m_flags |= AV_FLAG_MODEL_TESTS;
    // Tests just the models that ModelAnimate has added for this gadget, which is why first is
    // taken before that call.
    m_fade.Update(seconds, HidesOwnFigure(models->Span().subspan(first)));
    m_opacity = m_fade.GetOpacity();
    return true;
}
