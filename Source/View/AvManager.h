#pragma once
#include "View/AvAgent.h"

// All agent views of the map: who they are, what happens to them each frame, which of them the mouse points at and
// which one comes next as a target. Rooms further down use View/AvApi.h.

// ---- Life ----
void ManagerStartup();  // a map must be there
void ManagerShutdown();
void ManagerAddAgent(CAvAgent* view);     // owns it from now on; the agent has no other one
void ManagerRemoveAgent(CAvAgent* view);  // and deletes it
void ManagerReleaseLater(HModel model);   // with the next update: the renderer may still need it

// ---- Finding them; null: there is none ----
class CAvChar;
class CAvGadget;
class CAvItem;
CAvAgent* ManagerFindAgent(u32 agentId);
CAvChar* ManagerFindChar(u32 agentId);
CAvGadget* ManagerFindGadget(u32 agentId);
CAvItem* ManagerFindItem(u32 agentId);
void ManagerEnumAgents(u32 filterMask, TArray<u32>* agentIds);  // both append
void ManagerEnumAgentsInArea(const Rect4f& area, u32 filterMask, TArray<u32>* agentIds);
CAvAgent* ManagerPick(u32 filterMask, Coord2f screenPoint);

// ---- Each frame ----
void ManagerUpdate(f32 seconds);
void ManagerCollectRender(f32 seconds, ModelList* models);
bool ManagerIsVisible(const CAvAgent* view);  // in this frame
void ManagerClearCursorList();

// ---- What the game view follows ----
void ManagerSetViewAgent(u32 agentId);
void ManagerSetViewMarker(const struct MapMarker& marker);
u32 ManagerGetViewAgent();  // 0: none, or it has no view
u32 ManagerGetViewMarker();
void ManagerSetFocus(const Coord3f& position);
const Coord3f& ManagerGetFocus();
bool ManagerIsObserving();

// ---- Labels ----
void ManagerSetLabelFilter(u32 mask);
void ManagerSetNearLabelFilter(u32 mask);
void ManagerApplyLabelFilters(CAvAgent* view);
void ManagerHideLabels();  // each call needs one of the other
void ManagerShowLabels();
bool ManagerLabelsShown();

enum EAvManagerFlag : u32 {
    AV_MANAGER_CINEMATIC = 0x1,
    AV_MANAGER_OBSERVING = 0x4,  // the view agent isn't the player's own character
};
bool ManagerTestFlags(u32 mask);
void ManagerSetFlags(u32 mask);
void ManagerClearFlags(u32 mask);

// ---- Members of the party who are fighting ----
void ManagerAlertAddRef();
void ManagerAlertRelease();
bool ManagerIsAlert();

void ManagerSetSkillNoticeMode(u32 value);
u32 ManagerGetSkillNoticeMode();

// ---- The next target; null: there is none ----
CAvAgent* ManagerSelectNearest(u32 filterMask);
CAvAgent* ManagerSelectNext(u32 filterMask);
CAvAgent* ManagerSelectPrev(u32 filterMask);
CAvAgent* ManagerSelectSide(u32 filterMask, i32 direction);  // 1 or -1
void ManagerResetCycle();
