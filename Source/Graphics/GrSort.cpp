#include <algorithm>

#include "Base/Array.h"
#include "Graphics/GrInternal.h"

void GrSort(std::span<GrSortKey> keys) {
    constexpr std::size_t FEW = 64;
    if (keys.size() <= FEW) {  // the index in the lower half decides between equal keys
        std::sort(keys.begin(), keys.end());
        return;
    }
    static TArray<GrSortKey> s_scratch;
    u32 counts[4][256] = {};
    for (GrSortKey key : keys)
        for (u32 digit = 0; digit < 4; ++digit)
            ++counts[digit][key >> (32 + digit * 8) & 0xFF];
    s_scratch.SetCount(static_cast<u32>(keys.size()));
    GrSortKey *from = keys.data(), *to = s_scratch.Data();
    for (u32 digit = 0; digit < 4; ++digit) {
        const u32 shift = 32 + digit * 8;
        if (counts[digit][keys[0] >> shift & 0xFF] == keys.size()) continue;
        u32 place = 0;
        for (u32& count : counts[digit])
            place += std::exchange(count, place);
        for (std::size_t i = 0; i < keys.size(); ++i)
            to[counts[digit][from[i] >> shift & 0xFF]++] = from[i];
        std::swap(from, to);
    }
    if (from != keys.data()) std::copy_n(from, keys.size(), keys.data());
}
