/*
 * Runs the BMP probe and reader through ImgFuzz, which checks whatever they accept.
 */
#include "ImgFuzz.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    ImgFuzz({data, bytes}, ImgBmpProbe, ImgBmpRead);
    return 0;
}
