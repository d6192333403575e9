#pragma once
#include "Base/Types.h"

// Finds machines that compute wrongly, because they are too hot or badly clocked: a fixed workload over 4 MB
// whose results are known. One thread.

bool OsHardwareTest(u32 budgetMs);  // runs for about as long; false once a result was wrong, and ever after
void OsSetAppCaption(const char* text);
[[noreturn]] void OsHardwareFailure();  // tells the user and ends the program
