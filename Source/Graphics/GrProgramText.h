#pragma once
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "Graphics/GrMaterialData.h"

// Programs for the graphics card, written down as text in the notation of shader model 2, one instruction a line.
// What a program uses need not be declared: vertex inputs and constants go by their names, numbers stand for
// themselves. Names that mean nothing else are constants, built-in ones ("grWorldViewProj") or those of materials.
//
//   static const CGrProgramText s_program(R"(
//       ps_2_0
//       texld r0, t0, s0           ; the first texture at the first coordinates
//       mul_sat r0.xyz, r0, glowAmount.x
//       mov oC0, r0)");
//   const GrPassData pass = {.pixel = s_program.GetData()};
//
// Vertex inputs: position, group, normal, tangent, binormal, color, texcoord0 to 7. Pixel programs read what came out as
// oD0 and oD1 as color and color1; s0 is a plain texture, cube0 one with six sides. A constant of several registers
// names the row: grWorldViewProj[3]; "rows grWorldViewProj 4" says how many there are. Version 3 also has flow control
// ("rep 8" to "endrep", "if_lt a, b" to "else" or "endif"), inside which texldl reads textures; its vertex and pixel
// programs go together. A mistake ends the program.

class CGrProgramText {
public:
    explicit CGrProgramText(std::string_view text);
    GrProgramData GetData() const { return {m_tokens, m_constants}; }

private:
    friend class CProgramReader;
    std::vector<u32> m_tokens;
    std::deque<std::string> m_names;
    std::vector<GrProgramConst> m_constants;
};
