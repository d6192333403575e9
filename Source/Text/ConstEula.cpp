/*
 * Builds one row for each of the territories 0 to 6 at compile time and hands them out by number.
 */
#include "Text/ConstEula.h"

#include <array>

#include "Base/Assert.h"

namespace {

constexpr u32 VERSION = 25;
constexpr u32 FILE_ENGLISH = 381417, FILE_FRENCH = 381418, FILE_GERMAN = 381419, FILE_SPANISH = 381420;

constexpr auto s_eula = [] {
    std::array<ConstEula, 7> rows{};
    for (i32 territory = 0; ConstEula & row : rows) {
        row = {territory++, VERSION, {}};
        // English fills every language first, so those without a text of their own still have a
        // file.
        for (u32& file : row.files)
            file = FILE_ENGLISH;
        row.files[LANG_FRENCH] = FILE_FRENCH;
        row.files[LANG_GERMAN] = FILE_GERMAN;
        row.files[LANG_SPANISH] = FILE_SPANISH;
    }
    return rows;
}();

}  // namespace

const ConstEula& ConstEulaGet(i32 territory) {
    // A negative territory becomes a huge index and fails the check.
    const u32 index = static_cast<u32>(territory);
    ASSERT(index < s_eula.size());
    ASSERT(s_eula[index].territory == territory);
    return s_eula[index];
}
