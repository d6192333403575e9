#pragma once
#include "Base/Types.h"

// The last 512 lines of the chat, as coded texts. They outlive a change of map and end with the login.

void ChatLogStart();  // for the account that has logged in
void ChatLogReset();  // forgets the lines, and what the player wrote
void ChatLogAddLine(const char16_t* codedText, u32 commType);
void ChatLogEnterGame();
void ChatLogLeaveGame();

// From the oldest line on, with an index that starts at 0. Null, and COMM_TYPES, behind the last.
const char16_t* CtChatLogEnum(u32* index, u32* commType, u64* time);
void CtChatDump();  // writes the lines of the shown channels to a file in "ChatDumps"

u32 CtChatGetFilterPref(u32 commType);  // the flag preference that hides the channel, or PREF_FLAGS
bool CtChatIsChannelHidden(u32 commType);
