#pragma once
#include "Base/Array.h"

// What the chat's input line remembers: the last 50 lines, the unsent one, and names for completion. A name line
// stands beside the message line for whispers.

void CtEditHistoryAdd(const char16_t* text);
const char16_t* CtEditHistoryOlder();  // the newest at first; null: there is none
const char16_t* CtEditHistoryNewer();
void CtEditHistoryReset();  // the next older line is the newest again

void CtEditGetMessageFragment(TArray<char16_t>* text, bool* hadFocus);  // the text with its terminator
void CtEditSetMessageFragment(const char16_t* text, bool hadFocus);
void CtEditGetNameFragment(TArray<char16_t>* text, bool* hadFocus);
void CtEditSetNameFragment(const char16_t* text, bool hadFocus);

// Names one after the other, each with its terminator: those whispered with, friends, guild, party.
void CtEditGetRecentNames(TArray<char16_t>* names);
const char16_t* CtEditGetLastWhisperName();  // null: none yet
void ChatEditRefresh();                      // after a change of friends, guild or party
void ChatEditAddWhisperName(const char16_t* name);
