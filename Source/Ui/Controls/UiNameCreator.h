#pragma once
#include "Frame/FrApi.h"

// A field for a name that must follow the rules of names. It lists them, and marks what breaks them while the player
// types. Its parent is told after each change. The create parameter is an ENameCreatorType.
//
//   FrameCreate(id, 0, CHILD_NAME, UiNameCreatorProc, NAME_CREATOR_CHARACTER);
//   ...
//   if (UiNameCreatorIsValid(nameId)) UiNameCreatorGetName(nameId, name, arrsize(name));

u32 UiNameCreatorProc(const FrameHdr* hdr, const void* msg, void* out);

enum ENameCreatorType : u32 {
    NAME_CREATOR_CHARACTER = 0,
    NAME_CREATOR_GUILD = 1,
    NAME_CREATOR_GUILD_TAG = 2,
    NAME_CREATOR_TYPES = 3,
};

enum ENameCreatorNotify : u32 {
    NAME_CREATOR_NOTIFY_CHANGED = FRAME_NOTIFY_EX,
    NAME_CREATOR_NOTIFY_ESCAPE,  // the key was pressed in the field, which keeps it from the window around
};

enum ENameCreatorMsg : u32 {
    NAME_CREATOR_MSG_GET_NAME = FRAME_MSG_EX,  // value: characters of the buffer; out char16_t*
    NAME_CREATOR_MSG_GET_LENGTH,               // out u32
    NAME_CREATOR_MSG_IS_VALID,                 // out u32
    NAME_CREATOR_MSG_DROP_FOCUS,               //
};
void UiNameCreatorGetName(FrameId frameId, char16_t* name, u32 chars);
bool UiNameCreatorIsValid(FrameId frameId);
