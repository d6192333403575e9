/*
 * Fills one row per title at compile time; the first TITLES_IN_USE get consecutive name ids and
 * the rest TEXT_NONE, so callers must expect nameless titles.
 */
#include "Text/ConstTitle.h"

#include <array>

#include "Base/Assert.h"
#include "Text/TextId.h"

namespace {

constexpr u32 TEXT_TITLES = 27210;  // + title
constexpr u32 TITLES_IN_USE = 3;

constexpr auto s_title = [] {
    std::array<TitleRow, TITLES> rows{};
    for (u32 title = 0; title < TITLES; ++title)
        rows[title].name = title < TITLES_IN_USE ? TEXT_TITLES + title : TEXT_NONE;
    return rows;
}();

}  // namespace

const TitleRow& ConstTitleGetData(u32 title) {
    ASSERT(title < TITLES);
    return s_title[title];
}
