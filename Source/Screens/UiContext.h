#pragma once
#include "Base/GameKey.h"

// What the interface keeps from one screen to the next, for as long as the same account is logged in.

struct UiContext {
    GameKey loginKey;     // of the account that it belongs to
    u32 createdMinutes;   // when it began, as TimeGetMinutes
    u32 reminderMinutes;  // when the player was last told how long he has played
};

void UiContextCreate();
void UiContextDestroy();
void UiContextReset(const GameKey& loginKey);  // begins anew, unless the account is the same
UiContext& UiContextGet();
