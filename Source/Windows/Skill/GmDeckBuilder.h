#pragma once
#include "Frame/FrApi.h"

// The window in which the player makes the build of his character or of a hero: the second profession, the
// attributes and the eight skills of the bar. Outside of outposts it is there to be read.

// The create parameter points to the agent id to begin with, or is nothing.
u32 DeckBuilderProc(const FrameHdr* hdr, const void* msg, void* out);

enum EDeckBuilderChild : i32 {
    DECK_CHILD_ATTRIBS,
    DECK_CHILD_PROFESSION,
    DECK_CHILD_DIVIDER,
    DECK_CHILD_LABEL,
    DECK_CHILD_ROSTER,
    DECK_CHILD_SKILLS,
    DECK_CHILD_TEMPLATES,
};
constexpr u32 DECK_PANEL_MSG_SET_AGENT = FRAME_MSG_EX;  // value; to its panels

// ---- Its lower panel: a list of skills above the bar, or the descriptions of those on the bar ----
u32 DeckBuilderSkillPanelProc(const FrameHdr* hdr, const void* msg, void* out);
u32 DeckBuilderSkillPageProc(const FrameHdr* hdr, const void* msg, void* out);  // the descriptions

enum EDeckSkillsChild : i32 {
    DECK_SKILLS_TOGGLE,
    DECK_SKILLS_DESCRIPTIONS,
    DECK_SKILLS_BAR,
    DECK_SKILLS_LIST,
    DECK_SKILLS_EMPTY_NOTICE,
    DECK_SKILLS_LOCKED_NOTICE,
};
