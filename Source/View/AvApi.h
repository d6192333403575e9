#pragma once
#include "Game/Agent/AgApi.h"
#include "Map/MapTypes.h"
#include "Model/MdlApi.h"
#include "Sound/SndMain.h"
#include "View/AvCharData.h"
#include "View/CpsApi.h"

// What can be seen of the agents of the map. The Game frame starts it with each map; the game view leads it:
//
//   AvUpdate(seconds);                                  // once a frame
//   AvSetCamera(eye, target);
//   AvCollectRender(seconds, &models, &first, &count);  // appends what is to be drawn
//
// All calls name an agent by its id. Without a view of it they do nothing, and answer from what has been reported of
// it, or 0; those that say so need one. The state of the game reaches its views through hooks (Game/Char/CharHooks.h).

// ---- Life ----
void AvStartup();   // a map must be there
void AvShutdown();  // before the map goes; all agents go, too
void AvUpdate(f32 seconds);
void AvCollectRender(f32 seconds, ModelList* models, u32* firstAgentModel, u32* agentModelCount);
void AvClearCursorHits();

enum EAvPref : u32 { AV_PREF_SHADOWS = 0 };  // 0 to 4; it outlives the map
u32 AvGetPrefValue(u32 pref);
void AvSetPrefValue(u32 pref, u32 value);

// ---- The camera ----
void AvSetCamera(const Coord3f& eye, const Coord3f& target);
const Coord3f& AvGetCameraEye();
Coord2f AvGetCameraDir2();  // on the ground, a unit vector
f32 AvGetCameraDistance(const Coord3f& point);
f32 AvGetCameraDepth(const Coord3f& point);  // in the direction in which it looks
void AvSetCameraCloseness(f32 closeness);    // 1: it looks out of the eyes of the agent that it follows
f32 AvGetCameraCloseness();

// ---- Any view ----
enum EAvType : u32 {
    AV_TYPE_CHAR = 219,  // a bit for each allegiance
    AV_TYPE_GADGET = 512,
    AV_TYPE_ITEM = 1024,
};
u32 AvGetType(u32 agentId);          // EAvType, 0 none
bool AvValidate(u32 agentId);        // it has a view, and isn't just being removed
bool AvIsDrawn(u32 agentId);         // it was in the latest frame
Coord3f AvGetPosition(u32 agentId);  // these four need a view
f32 AvGetHeight(u32 agentId);
Coord2f AvGetFacing(u32 agentId);
Coord3f AvGetVelocity(u32 agentId);
// Filter masks: Part of them say which views are wanted, part which of those are not.
enum EAvFilter : u32 {
    AV_FILTER_OWN = 0x1,  // allegiances of characters
    AV_FILTER_NEUTRAL = 0x2,
    AV_FILTER_ENEMIES = 0x8,
    AV_FILTER_FRIENDS = 0x10,
    AV_FILTER_HENCHMEN = 0x20,
    AV_FILTER_ALLIES = 0x40,
    AV_FILTER_TALKERS = 0x80,
    AV_FILTER_CHARACTERS = 0xDB,
    AV_FILTER_PLAYERS = 0x100,
    AV_FILTER_GADGETS = 0x200,
    AV_FILTER_ITEMS = 0x400,
    AV_FILTER_NO_DEAD = 0x1F800,
    AV_FILTER_NO_LIVING = 0xFC0000,
    AV_FILTER_ITEMS_FOR_PLAYER = 0x1000000,
    AV_FILTER_NOT_FOLLOWED = 0x2000000,
};
bool AvMatchFilter(u32 agentId, u32 filterMask);
u32 AvPick(u32 filterMask, Coord2f screenPoint);           // 0: nothing is there
void AvEnumAgents(u32 filterMask, TArray<u32>* agentIds);  // both append
void AvEnumAgentsInArea(const Rect4f& area, u32 filterMask, TArray<u32>* agentIds);

// ---- Characters ----
bool AvIsCharacter(u32 agentId);                // it has a view, or something has been reported of it
bool AvFindChar(u32 agentId);                   // it has a view as a character
GrColor AvGetColor(u32 agentId, bool isLabel);  // needs a view, as the next one
u32 AvGetComboState(u32 agentId);
struct AvStat {
    f32 fraction = 1;  // as the bar shows it
    u32 maximum = 0;
    f32 rate = 0;
    f32 value = 0;
    u32 status = 0;  // ECharStatus
};
AvStat AvGetEnergy(u32 agentId);
AvStat AvGetCharStatus(u32 agentId);  // its health
u32 AvGetLevel(u32 agentId);          // AV_LEVEL_UNKNOWN
u32 AvGetPlayerId(u32 agentId);       // 0: it is no player's
void AvGetProfessions(u32 agentId, u32* primary, u32* secondary);
u32 AvGetAllegiance(u32 agentId);  // ECharAllegiance, 7 unknown
u32 AvGetCharFlags(u32 agentId);   // ECharStatus
bool AvLiesDead(u32 agentId);      // and its dying is over
u32 AvGetTeamColour(u32 agentId);
bool AvHasNpcMarker(u32 agentId);
bool AvIsHero(u32 agentId);
bool AvIsPlayer(u32 agentId);
void AvShowTeamColour(u32 agentId, bool show);
// Another body like its own, for a portrait. New handles, or nulls for one without a view.
void AvGetPortraitModels(u32 agentId, HModel* model, HComposite* composite);

void AvCharRefreshAllParty();
void AvCharRunAfterActions(void (*callback)());  // when all that has been reported so far has been acted out

// ---- Characters as actors of a script ----
void AvCharSetWeapons(u32 agentId, bool reset);  // its hands become empty, or hold what was reported
bool AvCharPlayScripted(u32 agentId, u32 sequenceId, bool isLooped, u32 offset);  // the offset-th variant; 0: any
void AvCharStopScripted(u32 agentId);
void AvCharStartLayer(u32 agentId, u32 sequenceId, bool runs);  // of some bones; else it stays where its weight says
void AvCharStopLayer(u32 agentId, u32 sequenceId);
void AvCharSetLayerWeight(u32 agentId, u32 sequenceId, f32 weight);
void AvCharSetLipSync(u32 agentId, HSound sound);
void AvCharStopLipSync(u32 agentId);
// Nothing while its last one plays. With SND_FLAG_FILTER it moves the mouth.
void AvCharPlaySound(u32 agentId, const char16_t* file, u32 flags);
void AvSetMusicTrack(u32 trackId);

// ---- Items and gadgets ----
u32 AvGetItemId(u32 agentId);
u32 AvGadgetGetKindFlags(u32 agentId);  // EGadgetKindFlags; needs a view

// ---- What the game view follows ----
void AvSetViewAgent(u32 agentId);
void AvSetViewMarker(u32 markerId);
u32 AvGetViewAgent();
u32 AvGetViewMarker();  // 0: it follows an agent
const Coord3f& AvGetFocusPosition();

// ---- Labels: those of the views that match one of the filters, the second one only near the focus ----
void AvSetLabelFilter(u32 mask);
void AvSetNearLabelFilter(u32 mask);
void AvHideLabels();  // and the marks of the selection; each call needs one of the other
void AvShowLabels();

void AvCinematicBegin();
void AvCinematicEnd();
bool AvIsCinematic();
void AvSetSkillNoticeMode(u32 value);

// ---- Targets; 0: none. Those that are set need a view ----
u32 AvGetTarget();  // the manual one, else the automatic one
u32 AvGetAutoTarget();
u32 AvGetManualTarget();
u32 AvGetHoverTarget();
bool AvIsAutoTargetFresh();
void AvSetManualTarget(u32 agentId);
void AvSetHoverTarget(u32 agentId);
void AvSetTargetFilterFlags(u32 setFlags, u32 clearFlags);
void AvSetTargetSearchNearManual(bool on);
void AvSetDirectionalTargeting(bool on);
void AvSetProximityTargeting(bool on);
void AvSetTargetStick(Coord2f stick);  // again before each frame
enum EAvAutoTargetMode : u32 {
    AV_AUTO_TARGET_MOUSE = 0,
    AV_AUTO_TARGET_GAMEPAD = 1,
    AV_AUTO_TARGET_MODES = 2,
};
void AvSetAutoTargetMode(EAvAutoTargetMode mode);
void AvShowTargetCursor(const MapPoint& point);
// Each makes its answer the manual target.
u32 AvGetNearestTarget(u32 filterMask);
u32 AvGetNextTarget(u32 filterMask);
u32 AvGetPrevTarget(u32 filterMask);
u32 AvGetRightTarget(u32 filterMask);
u32 AvGetLeftTarget(u32 filterMask);
void AvResetTargetCycle();

// ---- Flags on the ground, 0 to 7 ----
void AvSetFlagMarker(u32 flag, const MapPoint& point);
void AvClearFlagMarker(u32 flag);
