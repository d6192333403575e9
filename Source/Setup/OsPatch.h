#pragma once
#include <span>

#include "Base/Types.h"

// Replaces the running program by a new version, in three steps that may be interrupted anywhere: there is always
// a whole program to start.
//
// 1. The old program writes the new one beside itself ("Qz.tmp"), starts it and ends.
// 2. The new one waits for that end, copies itself over "Qz" and starts it. A version that can't even start here
//    replaces nothing.
// 3. "Qz" removes the rest.

// Whether a downloaded program is the one that the server has announced, and one that this machine can run.
bool OsPatchCheck(std::span<const u8> image, u32 announcedBytes, std::span<const u8, 32> announcedSha256);

// Steps 1: with a new image for the target, or without one just the target's start. Then this program has to end;
// when the answer is false, nothing has changed. Without a target it is this program's own file.
bool OsPatchAndRelaunch(std::span<const u8> image, const char16_t* target, bool addImageSwitch);
bool OsPatchRelaunchSelf();  // with the same arguments

// Steps 2 and 3, at the start of the program. False: the real program has been started, and this one has to end.
bool OsPatchFinish();
