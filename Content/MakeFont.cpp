#include <cstdio>

#include "Pack/Glyphs.h"

// Writes the font that is built into the client, as a source file:
//
//   MakeFont /usr/share/fonts/opentype/linux-libertine/LinBiolinum_R.otf >Source/Graphics/Font/FntDefault.cpp

int main(int count, char** arguments) {
    constexpr u32 CELL_X = 18, CELL_Y = 21;
    constexpr char16_t FIRST = '!', LAST = 0x17F;  // all languages in Latin letters
    TArray<u8> stream;
    if (count != 2 || !GlyphsRender(&stream, arguments[1], CELL_Y, FIRST, LAST)) {
        std::fprintf(stderr, "MakeFont: give the path of a font file\n");
        return 1;
    }
    std::printf(
        "#include \"Graphics/Font/FntGlyphInternal.h\"\n\n"
        "// Written by Content/MakeFont.cpp from Linux Biolinum (SIL Open Font License). Don't edit.\n\n"
        "// clang-format off\n"
        "static constexpr u8 STREAM[] = {");
    for (u32 i = 0; i < stream.Count(); ++i)
        std::printf("%s%u,", i % 32 ? "" : "\n", stream[i]);
    std::printf("\n};\n// clang-format on\n\n");
    std::printf("FntDefaultFont FntGetDefaultFont() {\n    return {%u, %u, STREAM, {%u, %u}};\n}\n", FIRST, LAST,
                CELL_X, CELL_Y);
}
