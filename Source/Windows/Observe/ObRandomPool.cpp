#include "Windows/Observe/ObRandomPool.h"

#include <algorithm>
#include <utility>

#include "Base/Time.h"

static bool Has(std::span<const u32> keys, u32 key) {
    return std::ranges::find(keys, key) != keys.end();
}

static void Shuffle(std::span<u32> keys) {
    for (std::size_t i = 0; i < keys.size(); ++i)
        std::swap(keys[keys.size() - 1 - i], keys[RandU32() % keys.size()]);
}

bool ObRandomPool::IsExcluded(u32 key) const {
    return Has(m_excluded, key);
}

void ObRandomPool::Merge(std::span<const u32> keys) {
    std::erase_if(m_pending, [&](u32 key) { return !Has(keys, key); });
    for (std::size_t i = 0; i < m_history.size();) {
        if (Has(keys, m_history[i])) {
            ++i;
            continue;
        }
        m_history.erase(m_history.begin() + static_cast<std::ptrdiff_t>(i));
        if (i < m_cursor) --m_cursor;
    }
    for (const u32 key : keys)
        if (!Has(m_pending, key) && !Has(m_history, key)) m_pending.push_back(key);
    Shuffle(m_pending);
}

u32 ObRandomPool::Pick() {
    const auto isOffered = [this](u32 key) { return !IsExcluded(key); };
    if (const auto next = std::ranges::find_if(m_pending, isOffered); next != m_pending.end()) {
        m_last = *next;
        m_pending.erase(next);
        m_history.push_back(m_last);
        return m_last;
    }
    if (m_history.empty()) return 0;
    bool canRestart = m_cursor + 1 < m_history.size();
    do {
        if (m_cursor) {
            --m_cursor;
        } else if (std::exchange(canRestart, false)) {
            m_cursor = m_history.size() - 1;
            Shuffle(m_history);
        }
        if (const u32 key = m_history[m_cursor]; key != m_last && isOffered(key)) return m_last = key;
    } while (canRestart || m_cursor);
    return 0;
}
