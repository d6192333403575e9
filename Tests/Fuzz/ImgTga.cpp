/*
 * Runs the TGA probe and reader through ImgFuzz, which checks whatever they accept.
 */
#include "ImgFuzz.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    ImgFuzz({data, bytes}, ImgTgaProbe, ImgTgaRead);
    return 0;
}
