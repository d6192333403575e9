#pragma once
#include <algorithm>

#include "Game/Char/CharCliSkill.h"
#include "Windows/Attributes/AttribList.h"

// What a row of the attribute list is made of.

struct AttribOfAgent {  // the create parameter of a row and its parts
    u32 agentId;
    u32 attrib;

    const CharAttrib& Get() const { return *CharCliAttribGet(agentId, attrib); }
    u32 GetShownLevel() const { return static_cast<u32>(std::max(Get().effective, 0)); }
    bool IsChangedBy(u32 msgId, FrameParam msg) const;  // its entry, or the agent's free points
};

u32 AttribBtnDecProc(const FrameHdr* hdr, const void* msg, void* out);
u32 AttribBtnIncProc(const FrameHdr* hdr, const void* msg, void* out);
bool AttribMayLowerHere();

void GmTipCharAttribSet(FrameId frameId, const AttribOfAgent& of, EAttribRowChild about);
