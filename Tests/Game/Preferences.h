#pragma once
#include "Settings/Pref.h"

// They start once in a program, which may run several tests that need them.
inline void StartPreferences() {
    [[maybe_unused]] static const bool s_areStarted = (PrefStartup(), true);
}
