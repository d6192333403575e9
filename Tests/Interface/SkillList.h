#pragma once
#include "Frame/Controls/CtlView.h"
#include "Windows/Skill/GmCtlSkListInternal.h"

// 0: the list doesn't have it.
inline FrameId FindSkillEntry(FrameId skillListId, u32 skillId) {
    FrameId entryId = 0;
    UiForEachChild(CtlViewGetPage(FrameGetChild(skillListId, 0)), [&](FrameId groupId) {
        const FrameId entriesId = entryId ? 0 : FrameGetChild(groupId, 1);
        if (entriesId) entryId = FrameGetChild(entriesId, static_cast<i32>(skillId));
    });
    return entryId;
}
