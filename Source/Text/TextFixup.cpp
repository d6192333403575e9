#include "Text/TextFixup.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr u32 ANY = TEXT_FIXUP_ANY_LANGUAGE;

constexpr TextFixup FIXUPS[] = {
    {ANY, 4, 0x0477E01A, 1},          {ANY, 4, 0x0B81B762, 1},          {ANY, 4, 0x0C5AEFEC, 1},
    {ANY, 4, 0x0EE05402, 1},          {LANG_ITALIAN, 3, 0x0EE05432, 0}, {LANG_GERMAN, 3, 0x0EE05432, 0},
    {LANG_KOREAN, 6, 0x0F42F2A2, 2},  {LANG_GERMAN, 5, 0x16B35BF5, 2},  {ANY, 4, 0x1BFFDE88, 1},
    {ANY, 4, 0x25A194EB, 1},          {LANG_GERMAN, 5, 0x2BF9BD5E, 2},  {LANG_ENGLISH, 5, 0x2D1887E4, 2},
    {ANY, 4, 0x2F8DE7BE, 1},          {LANG_SPANISH, 3, 0x33A5EAC2, 0}, {LANG_ENGLISH, 3, 0x33A5EAC2, 0},
    {LANG_FRENCH, 3, 0x33A5EAC2, 0},  {LANG_GERMAN, 3, 0x33A5EAC2, 0},  {LANG_ITALIAN, 3, 0x37CA9163, 0},
    {ANY, 4, 0x41CD9892, 1},          {ANY, 1, 0x45FB21B0, 2},          {LANG_KOREAN, 6, 0x46E6B73D, 2},
    {LANG_GERMAN, 3, 0x47988030, 0},  {LANG_SPANISH, 5, 0x47988080, 2}, {LANG_FRENCH, 5, 0x47988080, 2},
    {LANG_ITALIAN, 5, 0x47988080, 2}, {ANY, 4, 0x48D633B8, 2},          {LANG_ITALIAN, 3, 0x5B0236BF, 0},
    {LANG_GERMAN, 5, 0x5EAF9055, 2},  {LANG_SPANISH, 5, 0x66DDF346, 2}, {ANY, 1, 0x69D5F712, 2},
    {LANG_ITALIAN, 3, 0x6E0D3F25, 0}, {LANG_ITALIAN, 3, 0x6F0D9D1D, 0}, {LANG_KOREAN, 6, 0x733972C1, 2},
    {LANG_GERMAN, 3, 0x7754090C, 0},  {ANY, 1, 0x782D2CF2, 2},          {LANG_GERMAN, 5, 0x7A253792, 2},
    {ANY, 4, 0x7E23DCAA, 1},          {ANY, 2, 0x81FF8DB2, 0},          {LANG_GERMAN, 5, 0x820B988D, 2},
    {LANG_GERMAN, 5, 0x86A175A2, 2},  {ANY, 1, 0x9439A742, 2},          {LANG_GERMAN, 3, 0x9BB7CEB3, 0},
    {ANY, 4, 0x9BB7CEB3, 1},          {ANY, 4, 0x9F439ECD, 2},          {LANG_FRENCH, 5, 0x9FAFBBCC, 2},
    {ANY, 4, 0x9FFDDB59, 1},          {LANG_SPANISH, 3, 0xAF66AC63, 0}, {LANG_GERMAN, 5, 0xB3910700, 2},
    {LANG_ENGLISH, 5, 0xC067241E, 2}, {LANG_FRENCH, 3, 0xCFDDB272, 0},  {ANY, 4, 0xD2D31168, 1},
    {LANG_GERMAN, 5, 0xDBEFE72D, 2},  {LANG_KOREAN, 6, 0xE55CD33A, 2},  {LANG_ITALIAN, 5, 0xE7DD7DAA, 2},
    {ANY, 3, 0xE87B47C7, 0},          {ANY, 0, 0xE87B47E7, 2},          {LANG_KOREAN, 6, 0xF29C088E, 2},
    {ANY, 3, 0xF327AD12, 0},          {LANG_FRENCH, 3, 0xF86832CC, 0},
};

constexpr bool IsBefore(const TextFixup& a, const TextFixup& b) {
    return a.hash < b.hash;
}
static_assert(std::is_sorted(std::begin(FIXUPS), std::end(FIXUPS), IsBefore));

bool Matches(u32 a, u32 b, u32 any) {
    return a == b || a == any || b == any;
}

}  // namespace

const TextFixup* TextFixupFind(u32 hash, u32 language, u32 position) {
    const auto [first, last] =
        std::equal_range(std::begin(FIXUPS), std::end(FIXUPS), TextFixup{0, 0, hash, 0}, IsBefore);
    const TextFixup* found = std::find_if(first, last, [&](const TextFixup& fixup) {
        return Matches(fixup.language, language, ANY) && Matches(fixup.position, position, TEXT_FIXUP_ANYWHERE);
    });
    return found != last ? found : nullptr;
}
