/*
 * Checks the assembler for shader programs by comparing the tokens it makes from short texts with
 * lists written out by hand. The texts use inputs, samplers, named constants and bare numbers
 * without declaring them; the expected tokens show the declarations and registers that the
 * assembler adds. Constants are also checked by name and register, and faulty texts have to end
 * the process.
 */
#include "Graphics/GrProgramText.h"

#include <gtest/gtest.h>

namespace {

using Tokens = std::vector<u32>;

// Copies the tokens, because the span points into a program that is gone on return.
Tokens Assemble(const char* text) {
    const CGrProgramText program(text);
    const std::span<const u32> tokens = program.GetData().tokens;
    return {tokens.begin(), tokens.end()};
}

// The bits of the floats 0.5 and 2, as they stand in the tokens.
constexpr u32 HALF = 0x3F000000, TWO = 0x40000000;

}  // namespace

TEST(ProgramText, BecomesTokens) {
    // t0 and s1 are declared ahead of the first instruction because the text uses them. A short
    // swizzle repeats its last letter: r1.zy reads as zyyy.
    EXPECT_EQ(Assemble(R"(
        ps_2_0
        texld r0, t0, s1          ; a comment
        mul_sat r0.xyz, -r0.w, r1.zy
        mov oC0, r0)"),
              (Tokens{0xFFFF0200, 0x0200001F, 0x80000000, 0xB00F0000, 0x0200001F, 0x90000000, 0xA00F0801, 0x03000042,
                      0x800F0000, 0xB0E40000, 0xA0E40801, 0x03000005, 0x80170000, 0x81FF0000, 0x80560001, 0x02000001,
                      0x800F0800, 0x80E40000, 0xFFFF}));
    // Bare numbers share one constant register: 0.5 and 2 become its first two components, and the
    // second 0.5 takes the first one again. Inputs are numbered by first use, so texcoord1 gets
    // register 1 and color 2.
    EXPECT_EQ(Assemble("vs_1_1\nadd oPos, position, 0.5\nmad oT1.xy, texcoord1, 2, 0.5\nmov oD0, color"),
              (Tokens{0xFFFE0101, 0x51,       0xA00F001F, HALF,       TWO,        0,          0,          0x1F,
                      0x80000000, 0x900F0000, 0x1F,       0x80010005, 0x900F0001, 0x1F,       0x8000000A, 0x900F0002,
                      2,          0xC00F0000, 0x90E40000, 0xA000001F, 4,          0xE0030001, 0x90E40001, 0xA055001F,
                      0xA000001F, 1,          0xD00F0000, 0x90E40002, 0xFFFF}));
}

TEST(ProgramText, Version3NamesWhatGoesBetween) {
    EXPECT_EQ(Assemble("vs_3_0\nmov oPos, position\nmov oT1.xy, texcoord0"),
              (Tokens{0xFFFE0300, 0x0200001F, 0x80000000, 0xE00F0000, 0x0200001F, 0x80000000, 0x900F0000,
                      0x0200001F, 0x80010005, 0xE00F0001, 0x0200001F, 0x80000005, 0x900F0001, 0x02000001,
                      0xE00F0000, 0x90E40000, 0x02000001, 0xE0030001, 0x90E40001, 0xFFFF}));
    // t1 is the first input used and gets register 0, but its declaration keeps the index 1 that
    // links it to oT1. The count of rep becomes an integer constant.
    EXPECT_EQ(Assemble("ps_3_0\nrep 4\nif_lt t1.x, r0.y\nmov oC0, t1\nendif\nendrep"),
              (Tokens{0xFFFF0300, 0x05000030, 0xF00F0000, 4,          0,          0,          0,
                      0x0200001F, 0x80010005, 0x900F0000, 0x01000026, 0xF0E40000, 0x02040029, 0x90000000,
                      0x80550000, 0x02000001, 0x800F0800, 0x90E40000, 0x0000002B, 0x00000027, 0xFFFF}));
}

// More than one is more than cards can read at once.
TEST(ProgramText, ReadsOneConstantAtATimeInVertexPrograms) {
    // Of three constants, b and a are first copied whole into the temporaries r11 and r10; only c
    // is read directly. The .x and the minus stay with the mad.
    EXPECT_EQ(Assemble("vs_1_1\nmad r0, a.x, b, -c"),
              (Tokens{0xFFFE0101, 1, 0x800F000B, 0xA0E40001, 1, 0x800F000A, 0xA0E40000, 4, 0x800F0000, 0x8000000A,
                      0x80E4000B, 0xA1E40002, 0xFFFF}));
    EXPECT_EQ(Assemble("ps_2_0\nadd r0, a, b"),
              (Tokens{0xFFFF0200, 0x03000002, 0x800F0000, 0xA0E40000, 0xA0E40001, 0xFFFF}));
}

TEST(ProgramText, NamesItsConstants) {
    // The rows take registers 0 to 3, so glow starts at 4. Each name is listed once, however often
    // it is used.
    const CGrProgramText program(
        "vs_2_0\nrows grWorldViewProj 4\nm4x4 oPos, position, grWorldViewProj\n"
        "mul r0, glow.x, grWorldViewProj[2]\nmov oT0, glow");
    const std::span<const GrProgramConst> constants = program.GetData().constants;
    ASSERT_EQ(constants.size(), 2u);
    EXPECT_STREQ(constants[0].name, "grWorldViewProj");
    EXPECT_EQ(constants[0].registerCount, 4);
    EXPECT_STREQ(constants[1].name, "glow");
    EXPECT_EQ(constants[1].firstRegister, 4);
    EXPECT_EQ(constants[1].registerCount, 1);
}

TEST(ProgramTextDeathTest, RefusesMistakes) {
    // One mistake in each text, from a missing version line to an index on glow, which has no rows
    // declared.
    for (const char* text : {"", "mov r0, r1", "ps_2_0\nmvo r0, r1", "ps_2_0\nmov r0", "ps_2_0\nmov r0, r1, r2",
                             "ps_2_0\nmov r0.q, r1", "ps_2_0\nmov r0, 1x", "vs_2_0\nmov r0, glow[1]"})
        EXPECT_DEATH(CGrProgramText{text}, "") << text;
}
