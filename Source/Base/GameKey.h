#pragma once
#include "Base/Types.h"

// The 16 bytes by which servers name an account, a running game, a guild or a friend. All zero: none.

struct GameKey {
    u32 words[4] = {};

    bool IsNone() const { return *this == GameKey(); }
    bool operator==(const GameKey&) const = default;
};
static_assert(sizeof(GameKey) == 16);
