/*
 * Runs the input through ImgFuzz twice, as PCX and as DCX.
 */
#include "ImgFuzz.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    ImgFuzz({data, bytes}, ImgPcxProbe, ImgPcxRead);
    ImgFuzz({data, bytes}, ImgDcxProbe, ImgDcxRead);
    return 0;
}
