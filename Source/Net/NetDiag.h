#pragma once

// The network diagnosis, for players who can't get in: it calls each server and tells in a window of its own how that
// went. The report for the support team goes to a file. It needs no event context, and blocks one.

const char* NetDiagLogName();  // of the file, in the folder of the user's data
int NetDiagRun(
    const char16_t* logPath);  // returns when its window is closed; without a display at the end. 0: all well
