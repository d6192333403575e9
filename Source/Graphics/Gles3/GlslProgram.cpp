/*
 * Turns the token stream of a shader into GLSL text. Run takes one instruction token after the
 * other, and Step hands it to a table of plain expressions or to code of its own; these read their
 * result and operands from the same stream, so each must take exactly the tokens that belong to
 * it. Name, ConstName and Text make the operands' words, and Assign fits a value to the components
 * that are written. The first fault is logged and ends the run. A pixel shader goes into the
 * caller's writer, while a vertex shader gets one here, and its outputs are declared once the body
 * has shown which it writes.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <map>

#include "Base/Log.h"
#include "Graphics/Gles3/GlslTextInternal.h"

// Translates Direct3D 9 token streams. An instruction becomes one line, in which every operand has as many components
// as the result. Streams of files are foreign: whatever isn't understood ends the translation.

namespace {

enum ERegister : u32 {
    REG_TEMP = 0,
    REG_INPUT = 1,
    REG_CONST = 2,
    REG_TEXTURE = 3,  // of pixel shaders, else the address register
    REG_RASTER_OUT = 4,
    REG_COLOR_OUT = 5,
    REG_TEXCOORD_OUT = 6,  // from version 3 on all outputs
    REG_INTEGER = 7,
    REG_PIXEL_OUT = 8,
    REG_DEPTH_OUT = 9,
    REG_SAMPLER = 10,
    REG_BOOL = 14,
    REG_PIXEL_PLACE = 17,
};

enum EUsage : u32 {
    USAGE_POSITION = 0,
    USAGE_GROUP = 2,
    USAGE_NORMAL = 3,
    USAGE_TEXCOORD = 5,
    USAGE_TANGENT = 6,
    USAGE_BITANGENT = 7,
    USAGE_COLOR = 10,
    USAGE_FOG = 11,
};

enum ESampler : u32 { SAMPLER_2D = 2, SAMPLER_CUBE = 3, SAMPLER_VOLUME = 4 };

// How the result of an instruction looks.
enum EShape : u8 {
    EACH,    // component by component
    SCALAR,  // from one component of each operand
    // The three DOT shapes must follow each other: Simple takes the operands' width from the
    // distance to this one, so DOT4 gives 2 + 2 = 4.
    DOT2,    // a number from so many components
    DOT3,
    DOT4,
    VECTOR3,  // three components at once
    SPECIAL,
};
struct Instruction {
    u16 opcode;
    EShape shape;
    // Counts what stands in the stream, not what the text uses. Opcode 34 needs just $1, yet all
    // three must be read, or the second would be taken for an instruction.
    u8 operands;       // without the result
    const char* text;  // $1, $2, $3: the operands, $4: a constructor of the result's type
};
// Step looks here before its switch. Mind the order in mix, whose last argument is the share of
// the second: opcode 18 with 0.25, 8 and 4 becomes mix(4, 8, 0.25), which is 5. And step(a, b) is
// 1 where b is at least a.
constexpr Instruction INSTRUCTIONS[] = {
    {1, EACH, 1, "$1"},
    {2, EACH, 2, "$1 + $2"},
    {3, EACH, 2, "$1 - $2"},
    {4, EACH, 3, "$1 * $2 + $3"},
    {5, EACH, 2, "$1 * $2"},
    {6, SCALAR, 1, "1.0 / $1"},
    {7, SCALAR, 1, "inversesqrt(abs($1))"},
    {8, DOT3, 2, "dot($1, $2)"},
    {9, DOT4, 2, "dot($1, $2)"},
    {10, EACH, 2, "min($1, $2)"},
    {11, EACH, 2, "max($1, $2)"},
    {12, EACH, 2, "1.0 - step($2, $1)"},  // 1 where it is less
    {13, EACH, 2, "step($2, $1)"},
    {14, SCALAR, 1, "exp2($1)"},
    {15, SCALAR, 1, "log2(abs($1))"},
    {18, EACH, 3, "mix($3, $2, $1)"},
    {19, EACH, 1, "fract($1)"},
    {32, SCALAR, 2, "pow(abs($1), $2)"},
    {33, VECTOR3, 2, "cross($1, $2)"},
    {34, EACH, 3, "sign($1)"},
    {35, EACH, 1, "abs($1)"},
    {36, VECTOR3, 1, "normalize($1)"},
    {46, EACH, 1, "$1"},
    {78, SCALAR, 1, "exp2($1)"},
    {79, SCALAR, 1, "log2(abs($1))"},
    {80, EACH, 3, "mix($2, $3, step($1, $4(0.5)))"},  // the second where the first is more than half
    {88, EACH, 3, "mix($3, $2, step($4(0.0), $1))"},  // the second where the first isn't negative
    {90, DOT2, 3, "dot($1, $2) + $3"},
    {91, EACH, 1, "dFdx($1)"},
    {92, EACH, 1, "-dFdy($1)"},
};

enum ESpecial : u32 {
    OP_NOP = 0,
    OP_MATRIX_FIRST = 20,  // m4x4, m4x3, m3x4, m3x3, m3x2
    OP_MATRIX_LAST = 24,
    OP_DECLARE = 31,
    OP_SINCOS = 37,
    OP_REP = 38,
    OP_ENDREP = 39,
    OP_IF = 40,
    OP_IF_COMPARE = 41,
    OP_ELSE = 42,
    OP_ENDIF = 43,
    OP_MOVE_ADDRESS = 46,
    OP_DEFINE_BOOL = 47,
    OP_DEFINE_INTEGER = 48,
    OP_TEXCOORD = 64,
    OP_KILL = 65,
    OP_TEXTURE = 66,
    OP_TEXTURE_BUMP = 67,
    OP_DEFINE = 81,
    OP_TEXTURE_LOD = 95,
    OP_PHASE = 0xFFFD,
    OP_COMMENT = 0xFFFE,
    OP_END = 0xFFFF,
};

std::string TypeOf(u32 count) {
    return count == 1 ? "float" : "vec" + std::to_string(count);
}

// Component i of the operand is component swizzle[i] of its register. While `index` is empty,
// `number` is the register itself, else the base that the address is added to.
struct Operand {
    u32 type = 0, number = 0;
    u32 modifier = 0;
    u8 swizzle[4] = {0, 1, 2, 3};
    std::string index;  // of a constant that is addressed relatively
};
struct Result {
    u32 type = 0, number = 0;
    // Bit 0 is x, bit 3 is w.
    u32 mask = 0xF;
    bool saturates = false;
    i32 shift = 0;  // doublings
};

class CGlslTranslator {
public:
    // For a pixel shader `fragment` is `out` itself.
    CGlslTranslator(const ShaderProgram& program, GlslWriter* out, GlslFragmentWriter* fragment)
        : m_program(program), m_version(program.tokens[0]), m_out(*out), m_fragment(fragment) {}
    // To be called once, as m_at isn't set back. The stream must have its version token at least,
    // which the constructor reads already.
    bool Run();

    // Must be set before Run, as inputs are given their text when their declaration is met.
    bool m_hasPackedFrame = false;
    u32 m_written = 0;  // of a vertex shader: EGlslInput

private:
    bool Fail(const char* what, u32 value);
    void OpenBlock(const char* format, std::initializer_list<std::string> arguments);
    void CloseBlock(const char* text);
    u32 Next();
    bool IsPixel() const { return m_fragment; }
    u32 Major() const { return m_version >> 8 & 0xFF; }
    // The version's low half is major and minor in a byte each, so 1.4 is 0x0104 and numbers
    // compare in the right order.
    bool HasVersion(u32 major, u32 minor) const { return (m_version & 0xFFFF) >= (major << 8 | minor); }

    Operand ReadOperand();
    Result ReadResult();
    std::string Name(u32 type, u32 number);
    std::string ConstName(const Operand& operand);
    std::string Text(const Operand& operand, std::span<const u8> components);  // those of the operand's swizzle
    std::string Text(const Operand& operand, u32 count);
    std::string TextOne(const Operand& operand) { return Text(operand, 1u); }
    void Assign(const Result& result, std::string value, u32 count);

    bool Step(u32 token);
    void Simple(const Instruction& instruction);
    void MultiplyMatrix(u32 opcode);
    void Declare();
    void DeclareInput(u32 usage, u32 index, u32 number);
    bool StepPixel(u32 token);
    std::string Sample(u32 sampler, const std::string& coord, const char* function, const std::string& extra);
    void CompareIf(u32 token);

    const ShaderProgram& m_program;
    const u32 m_version;
    GlslWriter& m_out;
    GlslFragmentWriter* const m_fragment;
    // Token 0 is the version.
    u32 m_at = 1;
    bool m_isOk = true;
    // An input's text may carry a swizzle, as in a_color.zyxw.
    std::map<u32, std::string> m_inputs, m_outputs;  // names by register
    std::map<u32, std::array<f32, 4>> m_defined;
    std::map<u32, u32> m_samplers;  // types
    u32 m_colored = 0;              // texture registers that were written to
    // Counts all loops so far, not the open ones, so that no two counters share a name.
    u32 m_loops = 0;
    u32 m_blocks = 0;  // that are open
};

// Only the first fault is logged, as those after it mostly follow from it. Callers may go on with
// makeshift text, since Step looks at m_isOk before the next instruction.
bool CGlslTranslator::Fail(const char* what, u32 value) {
    if (m_isOk) LogMsg(LOG_ERROR, "Shader version 0x%08x: %s %u", m_version, what, value);
    return m_isOk = false;
}

// Past the end it gives 0, which Step takes for an instruction that does nothing; as m_isOk is
// false by then, Run stops there.
u32 CGlslTranslator::Next() {
    if (m_at < m_program.tokens.size()) return m_program.tokens[m_at++];
    Fail("ends too early at token", m_at);
    return 0;
}

void CGlslTranslator::OpenBlock(const char* format, std::initializer_list<std::string> arguments) {
    m_out.Add(format, arguments);
    m_out.Indent(1);
    ++m_blocks;
}

void CGlslTranslator::CloseBlock(const char* text) {
    // An end without a beginning would close the shader's own braces.
    if (!m_blocks) {
        Fail("ends no block at token", m_at);
        return;
    }
    --m_blocks;
    m_out.Indent(-1);
    m_out.Add(text, {});
}

// ---- Operands ----

constexpr u32 RegisterType(u32 token) {
    // The type is split: its low three bits stand at 28, the upper two at 11. A sampler has 2 in
    // the first and 1 in the second, thus 2 + 8 = 10.
    return (token >> 28 & 7) | (token >> 8 & 0x18);
}

Operand CGlslTranslator::ReadOperand() {
    const u32 token = Next();
    Operand operand;
    operand.type = RegisterType(token);
    operand.number = token & 0x7FF;
    operand.modifier = token >> 24 & 0xF;
    // Two bits for each component, x lowest: 0xE4 is 3, 2, 1, 0 from the top and so leaves the
    // order alone, while 0x00 repeats x.
    for (u32 i = 0; i < 4; ++i)
        operand.swizzle[i] = token >> (16 + 2 * i) & 3;
    constexpr u32 RELATIVE = 0x2000;
    if (token & RELATIVE) {
        // From version 2 on the address has a token of its own, which must be taken even if only
        // its component matters.
        const u32 component = HasVersion(2, 0) ? Next() >> 16 & 3 : 0;  // older ones count from the first one
        operand.index = std::string("address.") + "xyzw"[component];
    }
    return operand;
}

Result CGlslTranslator::ReadResult() {
    const u32 token = Next();
    Result result;
    result.type = RegisterType(token);
    result.number = token & 0x7FF;
    result.mask = token >> 16 & 0xF;
    result.saturates = token >> 20 & 1;
    // Four bits with a sign, from 24 on. Moving them to the top and back down extends the sign: 1
    // doubles the result, 0xF becomes -1 and halves it.
    result.shift = static_cast<i32>(token << 4) >> 28;
    // Assign would have to make a vector without components.
    if (!result.mask) Fail("writes nothing at token", m_at);
    return result;
}

// Asking for a name has effects: it declares temporaries and notes which outputs a vertex shader
// writes. So ask only for registers that the text will use.
std::string CGlslTranslator::Name(u32 type, u32 number) {
    const std::string digits = std::to_string(number);
    switch (type) {
        case REG_TEMP:
            // Version 1 has no output register; what is in r0 at the end is the colour.
            if (IsPixel() && Major() == 1 && !number) return "fragColor";
            m_out.DeclareLocal("vec4 r" + digits + " = vec4(0.0);");
            return "r" + digits;
        case REG_INPUT:
            if (IsPixel() && Major() < 3) return m_fragment->UseColor(number & 1);
            if (const auto found = m_inputs.find(number); found != m_inputs.end()) return found->second;
            Fail("reads undeclared input", number);
            return {};
        case REG_TEXTURE:
            if (!IsPixel()) return "address";
            if (number > 7) {
                Fail("has texture register", number);
                return {};
            }
            // Until the shader writes to it, the register holds the texture coordinate; afterwards
            // it is a variable like others.
            if (m_colored >> number & 1) return "t" + digits;
            return m_fragment->UseTexCoord(number);
        case REG_RASTER_OUT:
            if (number > 2) Fail("writes unknown output", number);
            if (number == 1) m_written |= GLSL_INPUT_FOG;
            return number == 0 ? "gl_Position" : number == 1 ? "v_fog" : "gl_PointSize";
        case REG_COLOR_OUT:
            m_written |= GLSL_INPUT_COLOR << (number & 1);
            return "v_output" + std::to_string(number & 1);
        case REG_TEXCOORD_OUT:
            // Here the number says nothing about the meaning, which came with the declaration.
            // That has set the bit in m_written, too.
            if (Major() >= 3) {
                if (const auto found = m_outputs.find(number); found != m_outputs.end()) return found->second;
                Fail("writes undeclared output", number);
            }
            m_written |= GLSL_INPUT_TEXCOORD << (number & 7);
            return "v_texcoord" + std::to_string(number & 7);
        case REG_PIXEL_OUT:
            if (number) Fail("writes to further target", number);
            return "fragColor";
        case REG_DEPTH_OUT:
            return "gl_FragDepth";
        case REG_INTEGER:
            return "i" + digits;
        case REG_BOOL:
            return "b" + digits;
        case REG_PIXEL_PLACE:
            if (!number) return "gl_FragCoord";
            return "vec4(gl_FrontFacing ? -1.0 : 1.0)";  // fronts run clockwise
        default:
            Fail("has unknown register type", type);
            return {};
    }
}

std::string CGlslTranslator::ConstName(const Operand& operand) {
    for (const ShaderProgram::Const& constant : m_program.constants) {
        // Wraps around for a register before the constant, which the first test below catches. For
        // a constant of four registers from 10 on, register 12 is row 2 and becomes name[2], or
        // name[address.x + 2] with an address.
        const u32 row = operand.number - constant.firstRegister;
        if (operand.number < constant.firstRegister || row >= constant.registerCount) continue;
        const std::string name = m_out.UseConst(constant.name, constant.registerCount);
        // A single register is no array and can't have an index.
        if (constant.registerCount == 1) return name;
        const std::string digits = std::to_string(row);
        if (operand.index.empty()) return name + "[" + digits + "]";
        return name + "[" + operand.index + (row ? " + " + digits : "") + "]";
    }
    Fail("reads unknown constant", operand.number);
    return {};
}

std::string CGlslTranslator::Text(const Operand& operand, std::span<const u8> components) {
    const u32 count = static_cast<u32>(components.size());
    std::string text;
    const auto defined = m_defined.find(operand.number);
    // Values that the stream defines are written out as numbers. With a relative address the
    // register isn't known yet, so that has to go to the uniform.
    if (operand.type == REG_CONST && operand.index.empty() && defined != m_defined.end()) {
        const std::array<f32, 4>& values = defined->second;
        bool isEven = true;
        std::string list;
        for (const u8 component : components) {
            const f32 value = values[operand.swizzle[component]];
            isEven &= value == values[operand.swizzle[components[0]]];
            list += (list.empty() ? "" : ", ") + GlslFloat(value);
        }
        // Equal values need one number only: three zeros become vec3(0.0).
        if (isEven) list = GlslFloat(values[operand.swizzle[components[0]]]);
        text = count == 1 ? list : TypeOf(count) + "(" + list + ")";
        // A sign in front, as modifier 1 sets it, would otherwise make "--", which GLSL reads as a
        // decrement.
        if (text[0] == '-') text = "(" + text + ")";
    } else {
        text = operand.type == REG_CONST ? ConstName(operand) : Name(operand.type, operand.number);
        std::string letters;
        for (const u8 component : components)
            letters += "xyzw"[operand.swizzle[component]];
        // Letters may follow a swizzle that is in the name already: a_color.zyxw.x reads z.
        if (letters != "xyzw") text += "." + letters;
    }
    // The modifier works on the finished text, so it comes after the swizzle. With 0.75 modifier 2
    // gives 0.25, modifier 4 gives 0.5 and modifier 5 gives -0.5. 13 has a meaning for conditions
    // only, and OP_IF deals with it.
    switch (operand.modifier) {
        case 0:
            return text;
        case 1:
            return "(-" + text + ")";
        case 2:
            return "(" + text + " - 0.5)";
        case 3:
            return "(0.5 - " + text + ")";
        case 4:
            return "(" + text + " * 2.0 - 1.0)";
        case 5:
            return "(1.0 - " + text + " * 2.0)";
        case 6:
            return "(1.0 - " + text + ")";
        case 7:
            return "(" + text + " * 2.0)";
        case 8:
            return "(" + text + " * -2.0)";
        case 9:
        case 10:
            // Divides by the register's own z or w, whatever the swizzle has picked, hence the
            // bare name.
            return "(" + text + " / " + Name(operand.type, operand.number) + (operand.modifier == 9 ? ".z)" : ".w)");
        case 11:
            return "abs(" + text + ")";
        case 12:
            return "(-abs(" + text + "))";
        default:
            Fail("has unknown modifier", operand.modifier);
            return text;
    }
}

std::string CGlslTranslator::Text(const Operand& operand, u32 count) {
    constexpr u8 COMPONENTS[] = {0, 1, 2, 3};
    return Text(operand, std::span(COMPONENTS, count));
}

// ---- Results ----

void CGlslTranslator::Assign(const Result& result, std::string value, u32 count) {
    // Must come before Name is asked below, which would still give the coordinate. The value was
    // put together earlier, so an instruction can read the coordinate and write the register of
    // the same number.
    if (IsPixel() && result.type == REG_TEXTURE) {  // from now on it isn't the coordinate any more
        m_out.DeclareLocal(GlslFormat("vec4 t$1 = vec4(0.0);", {std::to_string(result.number)}));
        if (result.number < 8) m_colored |= 1u << result.number;
    }
    std::string name = Name(result.type, result.number);
    // These are single floats in GLSL, which take neither a mask nor more than one component,
    // whatever the token says.
    const bool isNumber = name == "v_fog" || name == "gl_PointSize" || name == "gl_FragDepth";
    const u32 wanted = isNumber ? 1 : std::popcount(result.mask);
    // The value's components go where they belong, not to the first free place: four components
    // written to y and w become (value).yw. A value of three has no w, so its z stands in for
    // that.
    if (count > wanted) {  // some of its components
        std::string letters;
        for (u32 i = 0; i < 4; ++i)
            if (result.mask >> i & 1 && letters.size() < wanted) letters += "xyzw"[std::min(i, count - 1)];
        value = "(" + value + ")." + letters;
    } else if (count < wanted) {
        // A single number is spread by the constructor, as in vec3(x). Longer values are filled up
        // with zeros: two components for four places become vec4(value, 0.0, 0.0).
        for (u32 i = count; count > 1 && i < wanted; ++i)
            value += ", 0.0";
        value = TypeOf(wanted) + "(" + value + ")";
    }
    // Scaling comes before the clamp: 0.75 doubled is 1.5 and ends as 1, while the other way round
    // 1.5 would be left.
    if (result.shift) value = "(" + value + ") * " + GlslFloat(std::exp2(static_cast<f32>(result.shift)));
    if (result.saturates) value = "clamp(" + value + ", 0.0, 1.0)";
    // An address has to be an integer to serve as an index. A plain move rounds down, so 2.7
    // becomes 2; OP_MOVE_ADDRESS has been rounded in Simple already and gives 3.
    if (result.type == REG_TEXTURE && !IsPixel()) {
        m_out.DeclareLocal("ivec4 address = ivec4(0);");
        value = wanted == 1 ? "int(floor(" + value + "))" : "ivec" + std::to_string(wanted) + "(floor(" + value + "))";
    }
    // The mask on the left keeps the components that aren't written. A full one needs no letters.
    if (!isNumber && wanted < 4) {
        name += ".";
        for (u32 i = 0; i < 4; ++i)
            if (result.mask >> i & 1) name += "xyzw"[i];
    }
    m_out.Add("$1 = $2;", {name, value});
}

// ---- Instructions ----

void CGlslTranslator::Simple(const Instruction& instruction) {
    // The result stands before the operands in the stream, though it is written last. Operands of
    // EACH are cut to the written components: with mask yw opcode 5 becomes r0.yw = r1.yw * r2.yw.
    const Result result = ReadResult();
    std::string operands[3];
    u8 mask[4] = {};
    u32 count = 0;
    for (u8 i = 0; i < 4; ++i)
        if (result.mask >> i & 1) mask[count++] = i;
    // Fog and point size are single floats, so the first component of the mask is enough.
    if (result.type == REG_RASTER_OUT && result.number) count = 1;
    u32 resultCount = 1;
    for (u32 i = 0; i < instruction.operands; ++i) {
        const Operand operand = ReadOperand();
        switch (instruction.shape) {
            case EACH:
                resultCount = count;
                operands[i] = Text(operand, std::span(mask, count));
                break;
            case VECTOR3:
                resultCount = 3;
                operands[i] = Text(operand, 3);
                break;
            case SCALAR:
                operands[i] = TextOne(operand);
                break;
            default:
                // The third operand of opcode 90 is a number that is added to the dot product, so
                // it has one component.
                operands[i] = i == 2 ? TextOne(operand) : Text(operand, instruction.shape - DOT2 + 2);
        }
    }
    std::string value = GlslFormat(instruction.text, {operands[0], operands[1], operands[2], TypeOf(resultCount)});
    if (instruction.opcode == OP_MOVE_ADDRESS) value = "round(" + value + ")";
    Assign(result, value, resultCount);
}

// A row vector times the matrix whose columns are constants.
void CGlslTranslator::MultiplyMatrix(u32 opcode) {
    constexpr struct { u8 rows, columns; } SHAPES[] = {{4, 4}, {4, 3}, {3, 4}, {3, 3}, {3, 2}};
    // `rows` is the width of the vector, `columns` the number of registers and of results. In GLSL
    // the columns come first in a type's name: opcode 21 takes four components and three
    // registers, which makes a mat3x4.
    const auto [rows, columns] = SHAPES[opcode - OP_MATRIX_FIRST];
    const Result result = ReadResult();
    const Operand vector = ReadOperand();
    Operand column = ReadOperand();
    std::string list;
    // The registers follow each other, so only the number moves on. With c4 as operand, opcode 21
    // reads c4, c5 and c6, and result component i is the dot product with column i.
    for (u32 i = 0; i < columns; ++i, ++column.number)
        list += (i ? ", " : "") + Text(column, rows);
    const std::string type = "mat" + std::to_string(columns) + (rows == columns ? "" : "x" + std::to_string(rows));
    Assign(result, GlslFormat("$1 * $2($3)", {Text(vector, rows), type, list}), columns);
}

void CGlslTranslator::DeclareInput(u32 usage, u32 index, u32 number) {
    const auto declare = [&](u32 place, const char* type, const std::string& name, const char* reads) {
        // The register keeps the text that later reads will paste in. For packed bytes that holds
        // the new order: 10, 20, 30, 40 in memory are seen as 30, 20, 10, 40.
        m_out.Declare(GlslFormat("layout(location = $1) in $2 $3;", {std::to_string(place), type, name}));
        m_inputs[number] = GlslFormat(reads, {name});
    };
    // Words of bytes have their first component in the third byte.
    const char* const packed = "$1.zyxw";
    const char* const frame = m_hasPackedFrame ? packed : "$1";
    switch (usage) {
        case USAGE_POSITION:
            declare(GLSL_ATTRIBUTE_POSITION, "vec4", "a_position", "$1");
            break;
        case USAGE_GROUP:
            declare(GLSL_ATTRIBUTE_GROUP, "vec4", "a_group", packed);
            break;
        case USAGE_NORMAL:
            declare(GLSL_ATTRIBUTE_NORMAL, "vec4", "a_normal", frame);
            break;
        case USAGE_TANGENT:
            declare(GLSL_ATTRIBUTE_TANGENT, "vec4", "a_tangent", frame);
            break;
        case USAGE_BITANGENT:
            declare(GLSL_ATTRIBUTE_BITANGENT, "vec4", "a_bitangent", frame);
            break;
        case USAGE_COLOR:
            declare(GLSL_ATTRIBUTE_COLOR, "vec4", "a_color", packed);
            break;
        case USAGE_TEXCOORD:
            if (index > 7) Fail("has texture coordinate", index);
            // The place is kept within the eight reserved ones even after the fault above.
            declare(GLSL_ATTRIBUTE_TEXCOORD + (index & 7), "vec4", "a_texcoord" + std::to_string(index), "$1");
            break;
        default:
            Fail("has input of usage", usage);
    }
}

void CGlslTranslator::Declare() {
    // Both tokens are always taken, the usage before the register; what the second one says
    // decides what the first one means.
    const u32 usageToken = Next(), token = Next();
    const u32 usage = usageToken & 0xF, index = usageToken >> 16 & 0xF, type = RegisterType(token),
              number = token & 0x7FF;
    if (type == REG_SAMPLER) {
        m_samplers[number] = usageToken >> 27 & 0xF;
        return;
    }
    if (type == REG_INPUT && !IsPixel()) {
        DeclareInput(usage, index, number);
        return;
    }
    if (Major() < 3 || type == REG_PIXEL_PLACE) return;  // the registers say what they are
    // Between the halves of a program names go by usage.
    const u32 bit = usage == USAGE_COLOR && index < 2      ? GLSL_INPUT_COLOR << index
                    : usage == USAGE_TEXCOORD && index < 8 ? GLSL_INPUT_TEXCOORD << index
                                                           : 0;
    std::string name;
    if (usage == USAGE_POSITION && !IsPixel())
        name = "gl_Position";
    else if (usage == USAGE_FOG && !IsPixel())
        name = Name(REG_RASTER_OUT, 1);
    else if (!bit)
        Fail("connects usage", usage);
    else if (IsPixel())
        name = usage == USAGE_COLOR ? m_fragment->UseColor(index) : m_fragment->UseTexCoord(index);
    else
        name = (usage == USAGE_COLOR ? "v_output" : "v_texcoord") + std::to_string(index);
    // A declared output counts as written, since Name returns it without setting a bit. One that
    // never gets a value keeps the one that GlslTranslateVertexShader puts in first.
    m_written |= bit;
    (IsPixel() ? m_inputs : m_outputs)[number] = name;
}

// ---- Textures ----

// `coord` has four components.
std::string CGlslTranslator::Sample(u32 sampler, const std::string& coord, const char* function,
                                    const std::string& extra) {
    if (sampler >= SHADER_MAX_STAGES) {
        Fail("reads sampler", sampler);
        return {};
    }
    // The first versions declare no samplers, so one that isn't listed counts as 2D.
    const u32 type = m_samplers.contains(sampler) ? m_samplers[sampler] : u32{SAMPLER_2D};
    // Anything extra, a level or a bias of the shader's own, takes the place of the unit's bias.
    const std::string argument = extra.empty() ? m_fragment->GetBias(sampler) : ", " + extra;
    if (type == SAMPLER_2D) return m_fragment->Sample(sampler, coord + ".xy", function, argument);
    const std::string name = "s_tex" + std::to_string(sampler);
    m_out.Declare(GlslFormat("uniform $1 $2;", {type == SAMPLER_CUBE ? "samplerCube" : "highp sampler3D", name}));
    return GlslFormat("$1($2, $3.xyz$4)", {function, name, coord, argument});
}

// Instructions of pixel shaders. False for an unknown one.
bool CGlslTranslator::StepPixel(u32 token) {
    const u32 opcode = token & 0xFFFF;
    // Checked before anything is read, so that an unknown instruction takes no tokens.
    if (opcode < OP_TEXCOORD || (opcode > OP_TEXTURE_BUMP && opcode != OP_TEXTURE_LOD)) return false;
    const Result result = ReadResult();
    const u32 unit = result.number & 7;
    // What stands in the place of a result is read here: the pixel goes if x, y or z is negative,
    // while w doesn't count.
    if (opcode == OP_KILL) {
        m_out.Add("if (any(lessThan($1.xyz, vec3(0.0)))) discard;", {Name(result.type, result.number)});
        return true;
    }
    // From 1.4 on the coordinate is an operand, and from 2.0 on the sampler is one as well. In 1.4
    // the number of the result still chooses the unit.
    if (HasVersion(1, 4) && opcode != OP_TEXTURE_BUMP) {
        const Operand source = ReadOperand();
        const std::string coord = Text(source, 4);
        if (opcode == OP_TEXCOORD) {
            Assign(result, coord, 4);
            return true;
        }
        const u32 sampler = HasVersion(2, 0) ? ReadOperand().number : unit;
        constexpr u32 PROJECTS = 0x10000, BIASES = 0x20000;
        // The options are bits of the instruction token itself: one divides the coordinate by its
        // w, the other takes w as a bias. For OP_TEXTURE_LOD w is the level.
        const bool hasOptions = HasVersion(2, 0) && opcode == OP_TEXTURE;
        const bool hasExtra = opcode == OP_TEXTURE_LOD || (hasOptions && token & BIASES);
        Assign(result,
               Sample(sampler, hasOptions && token & PROJECTS ? "(" + coord + " / " + coord + ".w)" : coord,
                      opcode == OP_TEXTURE_LOD ? "textureLod" : "texture", hasExtra ? coord + ".w" : ""),
               4);
        return true;
    }
    // In the first versions the result names the coordinate and the unit, too.
    std::string coord = m_fragment->UseTexCoord(unit);
    if (opcode == OP_TEXCOORD) {
        Assign(result, GlslFormat("clamp($1, 0.0, 1.0)", {coord}), 4);
        return true;
    }
    const std::vector<u32>& texCoords = m_fragment->GetPass().texCoords;
    // Here the stream doesn't say that a coordinate is projected, only the pass does. The division
    // comes before the bump offset, which therefore isn't divided.
    if (unit < texCoords.size() && texCoords[unit] != TEXGEN_NONE && texCoords[unit] & TEXGEN_PROJECTED)
        coord = "(" + coord + " / " + coord + ".w)";
    if (opcode == OP_TEXTURE_BUMP) {
        const std::string matrix = m_out.UseConst(SHADER_CONST_BUMP_MATRICES, SHADER_MAX_STAGES);
        // The operand's first two components go through the unit's matrix and shift x and y. The
        // zeros keep the coordinate at four components, as Sample expects.
        coord = GlslFormat("($1 + vec4(mat2($2[$3]) * $4, 0.0, 0.0))",
                           {coord, matrix, std::to_string(unit), Text(ReadOperand(), 2)});
    }
    Assign(result, Sample(unit, coord, "texture", ""), 4);
    return true;
}

// ---- The stream ----

void CGlslTranslator::CompareIf(u32 token) {
    constexpr const char* COMPARISONS[] = {">", "==", ">=", "<", "!=", "<="};
    const u32 comparison = token >> 16 & 7;
    // Separate declarators are evaluated from left to right, so the operands come off the stream
    // in order. As arguments of one call they might be swapped.
    const std::string a = TextOne(ReadOperand()), b = TextOne(ReadOperand());
    // The names start at 1, so 4 picks "<" at place 3; 0 and 7 fit into the three bits but have no
    // name.
    if (comparison < 1 || comparison > 6) {
        Fail("compares by", comparison);
        return;
    }
    OpenBlock("if ($1 $2 $3) {", {a, COMPARISONS[comparison - 1], b});
}

// False at the end and after a fault.
bool CGlslTranslator::Step(u32 token) {
    const u32 opcode = token & 0xFFFF;
    const auto* instruction = std::find_if(std::begin(INSTRUCTIONS), std::end(INSTRUCTIONS),
                                           [&](const Instruction& entry) { return entry.opcode == opcode; });
    if (instruction != std::end(INSTRUCTIONS)) {
        Simple(*instruction);
        return m_isOk;
    }
    if (opcode >= OP_MATRIX_FIRST && opcode <= OP_MATRIX_LAST) {
        MultiplyMatrix(opcode);
        return m_isOk;
    }
    switch (opcode) {
        case OP_NOP:
        case OP_PHASE:
            break;
        case OP_END:
            return false;
        case OP_COMMENT:
            // The length stands in the instruction token. A comment that claims more tokens than
            // there are ends at the first one that is missing.
            for (u32 i = token >> 16 & 0x7FFF; i && m_isOk; --i)
                Next();
            break;
        case OP_DECLARE:
            Declare();
            break;
        case OP_DEFINE: {
            const u32 number = Next() & 0x7FF;
            // The bits are those of floats and must not be converted as numbers. The definition
            // has to come before its first use, as Text looks the register up while it writes.
            for (f32& value : m_defined[number])
                value = std::bit_cast<f32>(Next());
            break;
        }
        case OP_DEFINE_INTEGER: {
            const std::string name = Name(REG_INTEGER, Next() & 0x7FF);
            // The first of four values is the number of rounds; the other three are read only to
            // get past them. The byte mask keeps a loop at 255 rounds or fewer.
            const u32 count = Next();
            for (u32 i = 0; i < 3; ++i)
                Next();
            m_out.DeclareLocal(GlslFormat("const int $1 = $2;", {name, std::to_string(count & 0xFF)}));
            break;
        }
        case OP_DEFINE_BOOL: {
            const std::string name = Name(REG_BOOL, Next() & 0x7FF);
            m_out.DeclareLocal(GlslFormat("const bool $1 = $2;", {name, Next() ? "true" : "false"}));
            break;
        }
        case OP_SINCOS: {
            const Result result = ReadResult();
            const std::string angle = TextOne(ReadOperand());
            // Read for their place in the stream alone, as GLSL has both functions.
            if (Major() < 3) ReadOperand(), ReadOperand();  // constants for a series
            // The cosine is x and the sine y; Assign picks by the mask, so a shader that wants y
            // alone gets the sine.
            Assign(result, GlslFormat("vec4(cos($1), sin($1), 0.0, 0.0)", {angle}), 4);
            break;
        }
        case OP_REP: {
            const Operand count = ReadOperand();
            if (count.type != REG_INTEGER) return Fail("repeats by register type", count.type);
            // Each loop counts a variable of its own down, since the number of rounds is a
            // constant and loops may stand in one another.
            const std::string counter = "loop" + std::to_string(m_loops++);
            OpenBlock("for (int $1 = $2; $1 > 0; --$1) {", {counter, Name(REG_INTEGER, count.number)});
            break;
        }
        case OP_IF: {
            // Only type, number and modifier of the operand matter, so Text isn't asked: a bool
            // has no components, and Text knows no modifier 13.
            const Operand condition = ReadOperand();
            constexpr u32 MODIFIER_NOT = 13;
            OpenBlock(condition.modifier == MODIFIER_NOT ? "if (!$1) {" : "if ($1) {",
                      {Name(REG_BOOL, condition.number)});
            break;
        }
        case OP_IF_COMPARE:
            CompareIf(token);
            break;
        case OP_ELSE:
            // One block ends and another begins, so the count stays the same and one OP_ENDIF
            // closes the whole.
            CloseBlock("}");
            OpenBlock("else {", {});
            break;
        case OP_ENDIF:
        case OP_ENDREP:
            CloseBlock("}");
            break;
        default:
            // StepPixel is false only if it doesn't know the instruction. Faults within one it
            // knows are logged there and show in m_isOk.
            if (!IsPixel() || !StepPixel(token)) Fail("has unknown instruction", opcode);
    }
    return m_isOk;
}

bool CGlslTranslator::Run() {
    if (Major() < 1 || Major() > 3) return Fail("has unknown version", Major());
    // A shader may write some components only, and version 1 may read r0, which is this variable.
    if (IsPixel()) m_out.DeclareLocal("fragColor = vec4(0.0);");
    while (Step(Next())) {
    }
    // The text would lack closing braces.
    if (m_isOk && m_blocks) Fail("leaves blocks open:", m_blocks);
    return m_isOk;
}

}  // namespace

// After false `out` may hold half a shader, so its text must not be used. The pass must have a
// pixel program.
bool GlslTranslatePixelShader(const ShaderPass& pass, GlslFragmentWriter* out) {
    return CGlslTranslator(*pass.pixel, out, out).Run();
}

// The outputs are settled after the run, when m_written is complete. Their first values go in as
// locals, ahead of the body, as they would otherwise overwrite what it has written.
std::string GlslTranslateVertexShader(const ShaderProgram& program, bool hasPackedFrame, u32 wantedInputs) {
    GlslWriter out;
    CGlslTranslator translator(program, &out, nullptr);
    translator.m_hasPackedFrame = hasPackedFrame;
    if (!translator.Run()) return {};
    // Whatever it leaves out has a value, too: drivers take the right to do anything with one that has none.
    const auto connect = [&](u32 input, const char* type, const std::string& name, const char* missing) {
        // Either side is reason enough: what the body writes must be declared, and what the
        // fragment shader reads must exist. If 0x5 is wanted and only colour 0 is written,
        // v_texcoord0 is added and stays at 0, 0, 0, 1.
        if (!((translator.m_written | wantedInputs) & input)) return;
        out.Declare(GlslFormat("out $1 $2;", {type, name}));
        out.DeclareLocal(GlslFormat("$1 = $2;", {name, missing}));
    };
    for (u32 i = 0; i < 2; ++i)
        connect(GLSL_INPUT_COLOR << i, "vec4", "v_output" + std::to_string(i), "vec4(1.0)");
    for (u32 i = 0; i < 8; ++i)
        connect(GLSL_INPUT_TEXCOORD << i, "vec4", "v_texcoord" + std::to_string(i), "vec4(0.0, 0.0, 0.0, 1.0)");
    connect(GLSL_INPUT_FOG, "float", "v_fog", "1.0");
    out.DeclareLocal("gl_Position = vec4(0.0);");
    return out.Finish();
}
