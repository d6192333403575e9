#include "Graphics/Gles3/GlslInternal.h"

// The programs of a material file, read and translated. Whatever the reader takes, the translator has to survive.

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    constexpr i32 transforms[] = {0, 1, 2};
    std::vector<ShaderPass> passes;
    if (!ShaderReadChunk({{data, bytes}, 0, 1, transforms}, {}, &passes)) return 0;
    for (const ShaderPass& pass : passes) {
        const GlslFragment fragment = GlslWriteFragment(pass, {true, true});
        if (pass.vertex) GlslTranslateVertexShader(*pass.vertex, false, fragment.inputs);
    }
    return 0;
}
