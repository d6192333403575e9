#pragma once
#include <span>
#include <vector>

#include "Base/Types.h"

// Chooses games for a player who doesn't want to: each new one comes before any comes again, and none comes twice in a
// row. Games are known by their keys, of which none is 0.

class ObRandomPool {
public:
    void Exclude(std::vector<u32> keys) { m_excluded = std::move(keys); }  // in place of those before
    void Merge(std::span<const u32> keys);                                 // all that there are now
    u32 Pick();                                                            // 0: none

private:
    bool IsExcluded(u32 key) const;

    std::vector<u32> m_pending, m_history, m_excluded;
    std::size_t m_cursor = 0;  // in the history, which is walked backwards
    u32 m_last = 0;
};
