#pragma once
#include "Base/Coord.h"

// The records of those UI messages about agents that hold more than a few numbers. Texts are coded ones; all are valid
// during the broadcast only.

struct UiMsgAgentName {  // UI_MSG_AGENT_NAME_CREATE and its kin
    u32 agentId;
    u32 hasBackground;
    u32 isClickable;
    const char16_t* name;
    i32 layer;
    GrColor color;
    u32 textStyle;
    u32 flags;                    // EAgentNameFlag
    const char16_t* description;  // or null
    GrColor descriptionColor;
    u32 descriptionStyle;
    bool isForMouse;  // it shows as long as the mouse is on the agent
};
enum EAgentNameFlag : u32 { AGENT_NAME_TARGETED = 0x100 };

struct UiMsgAgentFloatText {
    u32 agentId;
    u32 kind;
    const char16_t* text;
    GrColor color;
    u32 textStyle;
    u32 curve;
};
struct UiMsgAgentFloatNumber {
    u32 agentId;
    u32 kind;
    const char16_t* name;  // of a skill, or null
    u32 reserved;
    u32 textStyle;
    u32 word;
    u32 skill;  // 0 none
    u32 mode;
    u32 source;  // agent id
    i32 points;
};
struct UiMsgAgentFloatModelText {
    u32 agentId;
    u32 kind;
    const char16_t* text;
    GrColor color;
    u32 textStyle;
    u32 words[5];
};
struct UiMsgTargetChanged {
    u32 target;
    u32 targetChanged;
    u32 autoTarget;
    u32 autoChanged;
    u32 manualTarget;
    u32 manualChanged;
};
