#include <cstdlib>
#include <string>

#include "Text/TextApi.h"

// What a server may send as a coded text: what is accepted can be put into others, decoded and shown.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    std::u16string text(size / 2, u'\0');
    std::memcpy(text.data(), bytes, text.size() * 2);
    if (!TextValidateCoded(text.c_str())) return 0;
    u32 answers = 0;
    const char16_t* nested = TextEncodeIdArgs(8, {{TEXT_CODED1, text.c_str()}, {TEXT_CODED2, text.c_str()}});
    TextDecode(
        TextConcatCoded(nested, text.c_str()), [](void* count, const char16_t*) { ++*static_cast<u32*>(count); },
        &answers);
    TextReleaseTempBuffers();
    if (answers != 1) std::abort();
    return 0;
}
