#pragma once
#include "Frame/Controls/CtlEdit.h"

// The window of the player's friends, of those he ignores and of those he has met, and of his own online status. It
// shows the table of Game/Friend and changes only when that does.

u32 GmFriendsListProc(const FrameHdr* hdr, const void* msg, void* out);

u32 GmFriendRenameDlgProc(const FrameHdr* hdr, const void* msg, void* out);  // const FriendRecord*

u32 GmFriendGetStatusText(u32 status);  // string id, also for members of guilds; TEXT_NONE for none

constexpr GrColor PERSON_COLOR_ONLINE = 0xFFFFEAB8;
constexpr GrColor PERSON_COLOR_OFFLINE = 0xFFA0A0A0;
constexpr GrColor PERSON_COLOR_PLAIN = 0xFFF0F0F0;

constexpr u32 PERSON_NAME_EDIT_STYLES = CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC | CTL_EDIT_STYLE_MULTIWORD |
                                        CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE | CTL_EDIT_STYLE_ENABLE_IME;
