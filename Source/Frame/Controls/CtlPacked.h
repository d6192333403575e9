#pragma once
#include <string_view>

// Strings that lie in a block one after the other, each with its terminator. The last one may lack it.

// Takes the first string off the block, which must not be empty.
inline std::u16string_view CtlTakeString(std::u16string_view* packed) {
    const std::size_t length = std::min(packed->find(u'\0'), packed->size());
    const std::u16string_view string = packed->substr(0, length);
    packed->remove_prefix(std::min(length + 1, packed->size()));
    return string;
}
