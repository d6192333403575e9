/*
 * Walks a zero-terminated string and hands each converted unit to a callback. The ending zero
 * isn't passed on, so a caller that wants one writes it itself.
 */
#pragma once
#include <type_traits>

#include "Base/Types.h"
#include "Platform/PlatBase.h"

// Calls put(unit) for up to `maxUnits` characters of `text`, converted to the width of `Out`.
template <class Out, class In, class Put>
void Transcode(const In* text, u32 maxUnits, const Put& put) {
    while (*text && maxUnits) {
        if constexpr (std::is_same_v<Out, In>) {
            put(*text++);
        } else if (static_cast<std::make_unsigned_t<In>>(*text) < 0x80) {
            put(static_cast<Out>(*text++));
        } else if constexpr (std::is_same_v<Out, char16_t>) {
            put(PlatCodePage().Decode(text));
        } else {
            char bytes[2];
            const u32 count = PlatCodePage().Encode(*text++, bytes);
            // With one unit of room left, a two-byte character ends the run before its first byte
            // goes out, so no half character is written.
            if (count > maxUnits) return;
            for (u32 i = 0; i < count; ++i)
                put(bytes[i]);
            maxUnits -= count - 1;
        }
        --maxUnits;
    }
}
