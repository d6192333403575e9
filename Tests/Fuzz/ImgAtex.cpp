/*
 * Runs the ATEX probe and reader through ImgFuzz, with a lambda that drops the palette, which this
 * reader has no parameter for.
 */
#include "ImgFuzz.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    ImgFuzz({data, bytes}, ImgAtexProbe, [](auto data, const auto& info, u8* const* levels, GrColor*) {
        return ImgAtexRead(data, info, levels, nullptr);
    });
    return 0;
}
