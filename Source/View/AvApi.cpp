#include "View/AvApi.h"

#include "Base/Log.h"
#include "Base/Math.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliMap.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/UiMsg.h"
#include "View/AvChar.h"
#include "View/AvFlag.h"
#include "View/AvFootprint.h"
#include "View/AvGadget.h"
#include "View/AvGhost.h"
#include "View/AvHooks.h"
#include "View/AvItem.h"
#include "View/AvManager.h"
#include "View/AvMannequin.h"
#include "View/AvMap.h"
#include "View/AvMusic.h"
#include "View/AvOverhead.h"
#include "View/AvProj.h"
#include "View/AvSelect.h"
#include "View/AvShadow.h"
#include "View/AvStreak.h"
#include "View/CpsApi.h"

namespace {

bool s_isStarted;
struct Camera {
    Coord3f eye, look;
    Coord2f direction = {1, 0};
    f32 closeness = 0;
};
Camera s_camera;
u32 s_savedShadows;  // while a cinematic runs

CAvAgent& GetView(u32 agentId) {
    CAvAgent* const ptr = ManagerFindAgent(agentId);
    ASSERT(ptr);
    return *ptr;
}
CAvChar& GetChar(u32 agentId) {
    CAvChar* const agent = ManagerFindChar(agentId);
    ASSERT(agent);
    return *agent;
}

// As the view shows them, or as they were reported.
const AvCharData* FindData(u32 agentId) {
    const CAvChar* const character = ManagerFindChar(agentId);
    return character ? &character->GetShownData() : AvCharDataFind(agentId);
}

AvStat GetStat(u32 agentId, EAvCharStat index) {
    const AvCharData* const data = FindData(agentId);
    if (!data) return {};
    const AvCharStat& stat = data->stats[index];
    if (data->IsDead()) return {.fraction = 0, .maximum = stat.maximum, .rate = 0, .value = 1, .status = data->status};
    return {.fraction = stat.GetShown(),
            .maximum = stat.maximum,
            .rate = stat.predictedRate,
            .value = std::max(stat.value, 0.0f),
            .status = data->status};
}

template <class Visit>
void ForEachChar(Visit visit) {
    TArray<u32> agentIds;
    ManagerEnumAgents(AV_FILTER_CHARACTERS, &agentIds);
    for (const u32 agentId : agentIds)
        visit(GetChar(agentId));
}

u32 Choose(const CAvAgent* view) {
    if (!view) return 0;
    AvSetManualTarget(view->GetId());
    return view->GetId();
}

}  // namespace

// ---- Life ----

void AvStartup() {
    ASSERT(!s_isStarted);
    s_camera.closeness = 0;
    ManagerStartup();
    AvMapLoaded();
    AvFootprintStartup();
    AvOverheadStartup();
    AvShadowStartup();
    AvSelectStartup();
    AvSoundStartup();
    AvMusicStartup();
    TriggerStartup([](u32 agentId, CTrigger* trigger) {
        if (CAvAgent* const view = ManagerFindAgent(agentId)) view->OnTrigger(trigger);
    });
    AvGhostStartup([](u32 agentId, GhostAnchor* anchor) {
        const CAvAgent* const view = ManagerFindAgent(agentId);
        if (!view) return false;
        *anchor = {view->GetPosition(), view->GetFacing(), view->GetHeight(),
                   view->TestFlags(AV_FLAG_MODEL_TESTS) ? view->GetModel() : HModel{}};
        return true;
    });
    s_isStarted = true;
    AvHooksSet();
    if (!FrameAreCachedFramesShown()) AvHideLabels();  // who shows the interface again shows them, too
}

void AvShutdown() {
    if (!s_isStarted) return;
    AgentResetAll(true);
    if (AvIsCinematic()) AvCinematicEnd();
    AvHooksClear();
    for (u32 flag = 0; flag < AV_FLAGS; ++flag)
        AvFlagClear(flag);
    MannequinShutdown();
    ManagerShutdown();
    AvProjShutdown();
    AvStreakShutdown();
    AvSpawnShutdown();
    AvGhostShutdown();
    TriggerShutdown();
    AvMusicShutdown();
    AvSoundShutdown();
    AvSelectShutdown();
    ItemViewsShutdown();
    AvCharDataShutdown();
    AvCharAnimShutdown();
    AvShadowShutdown();
    AvFootprintShutdown();
    AvOverheadShutdown();
    AvMapUnload();
    ActionPoolsRelease();
    s_isStarted = false;
}

void AvUpdate(f32 seconds) {
    if (seconds == 0) return;
    AvSpawnUpdate();
    AvMusicUpdate(seconds);
    TriggerUpdate(seconds);
    ManagerUpdate(seconds);
    AvSelectUpdate(seconds);
    AvShadowCompleteTransitions();
}

void AvCollectRender(f32 seconds, ModelList* models, u32* firstAgentModel, u32* agentModelCount) {
    CpsUpdate();
    AvShadowUpdateProximity(ManagerGetViewAgent());
    AvFootprintCollectRender(models);
    AvGhostUpdateAll(seconds, models);
    *firstAgentModel = models->Count();
    ManagerCollectRender(seconds, models);
    *agentModelCount = models->Count() - *firstAgentModel;
    AvProjUpdateAll(seconds, models);
    AvStreakUpdateAll(seconds, models);
}

void AvClearCursorHits() {
    ManagerClearCursorList();
}

u32 AvGetPrefValue(u32 pref) {
    if (pref == AV_PREF_SHADOWS) return AvShadowGetPref();
    ASSERT_SWITCH(pref);
}

void AvSetPrefValue(u32 pref, u32 value) {
    if (pref != AV_PREF_SHADOWS) ASSERT_SWITCH(pref);
    AvShadowSetPref(value);
}

// ---- The camera ----

void AvSetCamera(const Coord3f& eye, const Coord3f& target) {
    s_camera.eye = eye;
    s_camera.look = MathNormalize(target - eye);
    const Coord2f direction = MathNormalize(Coord2f{target.x - eye.x, target.y - eye.y});
    if (direction != Coord2f{}) s_camera.direction = direction;
}
const Coord3f& AvGetCameraEye() {
    return s_camera.eye;
}
Coord2f AvGetCameraDir2() {
    return s_camera.direction;
}
f32 AvGetCameraDistance(const Coord3f& point) {
    const Coord3f way = point - s_camera.eye;
    return MathLength(way);
}
f32 AvGetCameraDepth(const Coord3f& point) {
    return MathDot(point - s_camera.eye, s_camera.look);
}
void AvSetCameraCloseness(f32 closeness) {
    s_camera.closeness = closeness;
}
f32 AvGetCameraCloseness() {
    return s_camera.closeness;
}

// ---- Any view ----

u32 AvGetType(u32 agentId) {
    const CAvAgent* const view = ManagerFindAgent(agentId);
    return view ? u32{view->GetType()} : 0;
}
bool AvValidate(u32 agentId) {
    return ManagerFindAgent(agentId) && AgentIsValid(agentId);
}
bool AvIsDrawn(u32 agentId) {
    const CAvAgent* const view = ManagerFindAgent(agentId);
    return view && view->m_renderCount;
}
Coord3f AvGetPosition(u32 agentId) {
    return GetView(agentId).GetPosition();
}
f32 AvGetHeight(u32 agentId) {
    return GetView(agentId).GetHeight();
}
Coord2f AvGetFacing(u32 agentId) {
    return GetView(agentId).GetFacing();
}
Coord3f AvGetVelocity(u32 agentId) {
    return GetView(agentId).GetVelocity();
}

bool AvMatchFilter(u32 agentId, u32 filterMask) {
    CAvAgent* const view = ManagerFindAgent(agentId);
    f32 weight;
    return view && view->MatchFilter(filterMask, &weight);
}
u32 AvPick(u32 filterMask, Coord2f screenPoint) {
    const CAvAgent* const view = ManagerPick(filterMask, screenPoint);
    return view ? view->GetId() : 0;
}
void AvEnumAgents(u32 filterMask, TArray<u32>* agentIds) {
    ManagerEnumAgents(filterMask, agentIds);
}
void AvEnumAgentsInArea(const Rect4f& area, u32 filterMask, TArray<u32>* agentIds) {
    ManagerEnumAgentsInArea(area, filterMask, agentIds);
}

// ---- Characters ----

bool AvIsCharacter(u32 agentId) {
    if (ManagerFindChar(agentId)) return true;
    const AvCharData* const data = AvCharDataFind(agentId);
    return data && data->status != AV_CHAR_STATUS_UNKNOWN;
}
bool AvFindChar(u32 agentId) {
    return ManagerFindChar(agentId);
}
GrColor AvGetColor(u32 agentId, bool isLabel) {
    return GetChar(agentId).GetColor(isLabel);
}
u32 AvGetComboState(u32 agentId) {
    return GetChar(agentId).GetComboState();
}
AvStat AvGetEnergy(u32 agentId) {
    return GetStat(agentId, AV_CHAR_STAT_ENERGY);
}
AvStat AvGetCharStatus(u32 agentId) {
    return GetStat(agentId, AV_CHAR_STAT_HEALTH);
}
u32 AvGetLevel(u32 agentId) {
    const AvCharData* const data = FindData(agentId);
    return data ? data->level : AV_LEVEL_UNKNOWN;
}
u32 AvGetPlayerId(u32 agentId) {
    const CAvChar* const character = ManagerFindChar(agentId);
    return character ? character->GetPlayer() : 0;
}

void AvGetProfessions(u32 agentId, u32* primary, u32* secondary) {
    const AvCharData* const data = FindData(agentId);
    *primary = data ? data->primary : 0;
    *secondary = data ? data->secondary : 0;
    const CAvChar* const character = ManagerFindChar(agentId);
    constexpr u32 WITH_PROFESSION = 0x2030;
    if (!*primary && character && character->GetClass().flags & WITH_PROFESSION)
        *primary = character->GetClass().profession;
}

u32 AvGetAllegiance(u32 agentId) {
    constexpr u32 UNKNOWN = 7;
    const CAvChar* const character = ManagerFindChar(agentId);
    return character ? character->GetAllegiance() : UNKNOWN;
}
u32 AvGetCharFlags(u32 agentId) {
    const AvCharData* const data = FindData(agentId);
    return data ? data->status : 0;
}
bool AvLiesDead(u32 agentId) {
    const CAvChar* const character = ManagerFindChar(agentId);
    return character && character->TestState(AV_CHAR_LIES_DEAD);
}
u32 AvGetTeamColour(u32 agentId) {
    GetChar(agentId);
    return AvCharDataGet(agentId)->teamColor;
}
bool AvHasNpcMarker(u32 agentId) {
    const CAvChar* const character = ManagerFindChar(agentId);
    return character && character->HasNpcMarker();
}
bool AvIsHero(u32 agentId) {
    const CAvChar* const character = ManagerFindChar(agentId);
    return character && character->GetClass().flags & CHAR_CLASS_HENCHMAN;
}
bool AvIsPlayer(u32 agentId) {
    return AvGetPlayerId(agentId);
}
void AvShowTeamColour(u32 agentId, bool show) {
    if (CAvChar* const character = ManagerFindChar(agentId)) character->SetColorHidden(!show);
}

void AvGetPortraitModels(u32 agentId, HModel* model, HComposite* composite) {
    const CAvChar* const character = ManagerFindChar(agentId);
    *model = {};
    *composite = character ? character->CreatePortrait(model) : HComposite{};
}

void AvCharRefreshAllParty() {
    ForEachChar([](CAvChar& character) { character.RefreshParty(); });
}
void AvCharRunAfterActions(void (*callback)()) {
    ActionRunLater(callback);
}

// ---- Characters as actors of a script ----

void AvCharSetWeapons(u32 agentId, bool reset) {
    if (CAvChar* const character = ManagerFindChar(agentId)) character->SetWeapons(reset);
}
bool AvCharPlayScripted(u32 agentId, u32 sequenceId, bool isLooped, u32 offset) {
    CAvChar* const character = ManagerFindChar(agentId);
    return character && character->PlayScripted(sequenceId, isLooped, offset);
}
void AvCharStopScripted(u32 agentId) {
    if (CAvChar* const character = ManagerFindChar(agentId)) character->StopScripted();
}
void AvCharStartLayer(u32 agentId, u32 sequenceId, bool runs) {
    if (const CAvChar* const character = ManagerFindChar(agentId))
        ModelPlayDeformer(character->GetModel(), sequenceId, 1, MODEL_PLAY_ONCE | (runs ? 0 : u32{MODEL_PLAY_FROZEN}));
}
void AvCharStopLayer(u32 agentId, u32 sequenceId) {
    if (const CAvChar* const character = ManagerFindChar(agentId)) ModelStopDeformer(character->GetModel(), sequenceId);
}
void AvCharSetLayerWeight(u32 agentId, u32 sequenceId, f32 weight) {
    if (const CAvChar* const character = ManagerFindChar(agentId))
        ModelSetDeformerTime(character->GetModel(), sequenceId, weight);
}
void AvCharSetLipSync(u32 agentId, HSound sound) {
    if (CAvChar* const character = ManagerFindChar(agentId)) character->SetLipSync(sound);
}
void AvCharStopLipSync(u32 agentId) {
    if (CAvChar* const character = ManagerFindChar(agentId)) character->StopLipSync();
}
void AvCharPlaySound(u32 agentId, const char16_t* file, u32 flags) {
    if (CAvChar* const character = ManagerFindChar(agentId)) character->PlaySound(file, flags);
}
void AvSetMusicTrack(u32 trackId) {
    AvMusicSetTrack(trackId);
}

// ---- Items and gadgets ----

u32 AvGetItemId(u32 agentId) {
    const CAvItem* const item = ManagerFindItem(agentId);
    return item ? item->GetItemId() : 0;
}

u32 AvGadgetGetKindFlags(u32 agentId) {
    const CAvGadget* const agent = ManagerFindGadget(agentId);
    ASSERT(agent);
    return agent->GetKindFlags();
}

// ---- What the game view follows ----

void AvSetViewAgent(u32 agentId) {
    ManagerSetViewAgent(agentId);
    FrameBroadcastMsg(UI_MSG_VIEW_AGENT_CHANGED, agentId);
}

void AvSetViewMarker(u32 markerId) {
    MapMarker marker;
    if (!CharCliMarkerGet(markerId, &marker)) return LogMsg(LOG_ERROR, "There is no marker %u to look at", markerId);
    ManagerSetViewMarker(marker);
    const UiMsgMarker msg{markerId, {marker.x, marker.y, marker.plane, marker.word}};
    FrameBroadcastMsg(UI_MSG_AGENT_INIT_REPORTING, &msg);
}
u32 AvGetViewAgent() {
    return ManagerGetViewAgent();
}
u32 AvGetViewMarker() {
    return ManagerGetViewMarker();
}
const Coord3f& AvGetFocusPosition() {
    return ManagerGetFocus();
}

// ---- Labels ----

void AvSetLabelFilter(u32 mask) {
    ManagerSetLabelFilter(mask);
}
void AvSetNearLabelFilter(u32 mask) {
    ManagerSetNearLabelFilter(mask);
}
void AvHideLabels() {
    ManagerHideLabels();
}
void AvShowLabels() {
    ManagerShowLabels();
}

void AvCinematicBegin() {
    ManagerSetFlags(AV_MANAGER_CINEMATIC);
    ManagerHideLabels();
    s_savedShadows = AvShadowGetPref();
    AvShadowSetPref(1);
}

void AvCinematicEnd() {
    ManagerClearFlags(AV_MANAGER_CINEMATIC);
    ManagerShowLabels();
    ForEachChar([](CAvChar& character) {
        character.StopScripted();
        character.SetWeapons(false);
    });
    AvShadowSetPref(s_savedShadows);
}
bool AvIsCinematic() {
    return ManagerTestFlags(AV_MANAGER_CINEMATIC);
}
void AvSetSkillNoticeMode(u32 value) {
    ManagerSetSkillNoticeMode(value);
}

// ---- The next target ----

u32 AvGetNearestTarget(u32 filterMask) {
    return Choose(ManagerSelectNearest(filterMask));
}
u32 AvGetNextTarget(u32 filterMask) {
    return Choose(ManagerSelectNext(filterMask));
}
u32 AvGetPrevTarget(u32 filterMask) {
    return Choose(ManagerSelectPrev(filterMask));
}
u32 AvGetRightTarget(u32 filterMask) {
    return Choose(ManagerSelectSide(filterMask, 1));
}
u32 AvGetLeftTarget(u32 filterMask) {
    return Choose(ManagerSelectSide(filterMask, -1));
}
void AvResetTargetCycle() {
    ManagerResetCycle();
    AvSetManualTarget(0);
    AvSetHoverTarget(0);
}

// ---- Flags ----

void AvSetFlagMarker(u32 flag, const MapPoint& point) {
    AvFlagSet(flag, point);
}
void AvClearFlagMarker(u32 flag) {
    AvFlagClear(flag);
}
