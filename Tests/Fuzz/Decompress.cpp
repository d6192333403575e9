#include <vector>

#include "Base/Compress.h"

// The input begins with the size of the output, in two bytes, and the size of the old source.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    if (bytes < 4) return 0;
    static const std::vector<u8> s_old = [] {
        std::vector<u8> old(65536);
        for (u32 i = 0; i < old.size(); ++i)
            old[i] = static_cast<u8>(i * i >> 8);
        return old;
    }();
    const std::span compressed(data + 4, bytes - 4);
    std::vector<u8> output(data[0] | data[1] << 8);
    if (output.size() < compressed.size()) output.resize(compressed.size());
    (void)CmpDecompress(output, compressed, std::span(s_old).first(data[2] | data[3] << 8));
    return 0;
}
