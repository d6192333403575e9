#pragma once
#include <array>

#include "Base/Assert.h"

// A table of which few rows are written yet: each stands in a line with its index, all others are Row{}.
//
//   constexpr TConstTable<MissionRow, MISSIONS, 2> s_missions({
//       {0, {.world = 1, .name = TEXT_MISSIONS}},
//       {7, {.world = 2, .name = TEXT_MISSIONS + 2}},
//   });

template <class Row>
struct ConstTableRow {
    u32 index;
    Row row;
};

template <class Row, u32 ROWS, u32 WRITTEN>
class TConstTable {
public:
    constexpr explicit TConstTable(const ConstTableRow<Row> (&rows)[WRITTEN]) {
        static_assert(WRITTEN < 0xFFFF);
        for (u32 i = 0; i < WRITTEN; ++i) {
            m_rows[i + 1] = rows[i].row;
            m_places[rows[i].index] = static_cast<u16>(i + 1);
        }
    }
    constexpr const Row& operator[](u32 index) const { return m_rows[m_places[index]]; }

private:
    std::array<Row, WRITTEN + 1> m_rows{};
    std::array<u16, ROWS> m_places{};  // 0: the empty row
};
template <u32 ROWS, class Row, u32 WRITTEN>
constexpr TConstTable<Row, ROWS, WRITTEN> MakeConstTable(const ConstTableRow<Row> (&rows)[WRITTEN]) {
    return TConstTable<Row, ROWS, WRITTEN>(rows);
}
