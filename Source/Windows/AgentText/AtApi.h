#pragma once
#include "Frame/FrApi.h"

// Small frames that follow the agents over the picture of the world: names, speech bubbles, marks, and the numbers and
// words that rise from a fight. They are children of the game view. One whose agent is gone or out of sight is hidden.

void AgentTextInit();
void AgentTextShutdown();  // after the frames are gone
// Once a drawn frame, while the camera of the world is set up: places those that stay, so that none covers another.
// Speech bubbles step out from behind the window at `covered`, which has its place in the game view.
void AgentTextUpdate(const Rect4f& covered = {});

// ---- Floaters; they destroy themselves. Their create parameters are the records of View/AvUiMsg.h ----
u32 AtFloatProc(const FrameHdr* hdr, const void* msg, void* out);        // UiMsgAgentFloatText
u32 AtModelNumberProc(const FrameHdr* hdr, const void* msg, void* out);  // UiMsgAgentFloatNumber
u32 AtModelTextProc(const FrameHdr* hdr, const void* msg, void* out);    // UiMsgAgentFloatModelText

// ---- Those that stay ----
u32 AtMonologProc(const FrameHdr* hdr, const void* msg, void* out);  // UiMsgAgentSpeech; it fades when it has been read
u32 AtNameProc(const FrameHdr* hdr, const void* msg, void* out);     // UiMsgAgentName; UI_MSG_AGENT_NAME_SET changes it

struct AtPartyCreate {
    u32 player;
    u32 count;  // of his group; one who is alone shows his professions
    GrColor color;
};
u32 AtPartyProc(const FrameHdr* hdr, const void* msg, void* out);

struct AtImageCreate {  // it stays at the edge of the screen while its agent is out of sight
    u32 agentId;
    HFrameImageList imageList;
    u32 imageIndex;
    Coord2f offset;
    Size2f size;
};
u32 AtImageProc(const FrameHdr* hdr, const void* msg, void* out);
