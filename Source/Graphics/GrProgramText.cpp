/*
 * Translates the text of a shader program into the token stream of Direct3D 9. The reader takes
 * one line at a time: ReadLine writes the instruction to m_body, while its operands, resolved by
 * Destination, Source and Name, collect constants, literal numbers and declarations on the side.
 * Read puts these together only at the end, because definitions and declarations must stand before
 * the body but are known only after it has been read. The version line has to come first, since it
 * decides how later names and instruction lengths are encoded.
 */
#include "Graphics/GrProgramText.h"

#include <algorithm>
#include <bit>
#include <charconv>

#include "Base/Assert.h"
#include "Base/Log.h"

namespace {

enum ERegister : u32 {
    REG_TEMP = 0,
    REG_INPUT = 1,
    REG_CONST = 2,
    REG_TEXTURE = 3,  // coordinates of a pixel program
    REG_POSITION = 4,
    REG_COLOR_OUT = 5,
    REG_TEXCOORD_OUT = 6,
    REG_OUT = 6,  // from version 3 on: all outputs of a vertex program
    REG_INTEGER = 7,
    REG_PIXEL_OUT = 8,
    REG_SAMPLER = 10,
};

constexpr u32 PARAMETER = 0x80000000;
constexpr u32 ALL_COMPONENTS = 0xF0000;  // of a destination
constexpr u32 OP_MOVE = 1, OP_DECLARE = 0x1F, OP_SINCOS = 0x25, OP_REPEAT = 0x26, OP_IF_COMPARE = 0x29,
              OP_DEFINE_INTEGER = 0x30, OP_DEFINE = 0x51, OP_END = 0xFFFF;
// Two bits for each component from bit 16 on, x lowest: 0xE4 is 11 10 01 00, so that w, z, y and x
// each read themselves.
constexpr u32 NO_SWIZZLE = 0xE40000;  // of a source
constexpr u32 SATURATE = 1 << 20;
constexpr u32 NEGATE = 1 << 24;
constexpr u32 SAMPLER_2D = 2 << 27, SAMPLER_CUBE = 3 << 27;
// Named constants grow from register 0 upwards and numbers from this one downwards; Read checks
// that they do not meet.
constexpr u32 LAST_CONST = 31;  // numbers are kept from here down
constexpr u32 LAST_TEMP = 11;   // of a vertex program

constexpr struct {
    std::string_view name;
    u32 code;
    u32 sources;
} OPERATIONS[] = {
    {"mov", 1, 1},      {"add", 2, 2},    {"sub", 3, 2},   {"mad", 4, 3},     {"mul", 5, 2},
    {"rcp", 6, 1},      {"rsq", 7, 1},    {"dp3", 8, 2},   {"dp4", 9, 2},     {"min", 10, 2},
    {"max", 11, 2},     {"slt", 12, 2},   {"sge", 13, 2},  {"exp", 14, 1},    {"log", 15, 1},
    {"lrp", 18, 3},     {"frc", 19, 1},   {"m4x4", 20, 2}, {"m4x3", 21, 2},   {"m3x3", 23, 2},
    {"pow", 32, 2},     {"crs", 33, 2},   {"abs", 35, 1},  {"nrm", 36, 1},    {"sincos", OP_SINCOS, 1},
    {"texkill", 65, 0}, {"texld", 66, 2}, {"cmp", 88, 3},  {"dp2add", 90, 3}, {"texldl", 95, 2},
};

// Flow control, for version 3.
constexpr std::string_view COMPARISONS[] = {"if_gt", "if_eq", "if_ge", "if_lt", "if_ne", "if_le"};
constexpr struct {
    std::string_view name;
    u32 code;
} BLOCKS[] = {{"endrep", 0x27}, {"else", 0x2A}, {"endif", 0x2B}};

constexpr struct {
    std::string_view name;
    ERegister type;
} REGISTERS[] = {
    {"r", REG_TEMP},       {"t", REG_TEXTURE},       {"s", REG_SAMPLER},
    {"oD", REG_COLOR_OUT}, {"oT", REG_TEXCOORD_OUT}, {"oC", REG_PIXEL_OUT},
};

constexpr u32 USAGE_TEXCOORD = 5;
constexpr struct {
    std::string_view name;
    u32 usage;
} INPUTS[] = {{"position", 0}, {"group", 2},    {"normal", 3}, {"texcoord", USAGE_TEXCOORD},
              {"tangent", 6},  {"binormal", 7}, {"color", 10}};

// The token splits the register type: its low three bits go to bit 28, the rest to bit 11. Sampler
// 0 has type 10, binary 1010, and becomes 0xA0000800.
constexpr u32 Register(u32 type, u32 number) {
    return PARAMETER | (type & 7) << 28 | (type >> 3) << 11 | number;
}

}  // namespace

class CProgramReader {
public:
    explicit CProgramReader(CGrProgramText* program) : m_program(program) {}

    void Read(std::string_view text) {
        while (!text.empty()) {
            const std::size_t end = std::min(text.find('\n'), text.size());
            m_line = text.substr(0, end);
            // The last line may lack its line break, so both the end and the cut are limited to
            // the size of the text.
            text.remove_prefix(std::min(end + 1, text.size()));
            m_rest = m_line.substr(0, m_line.find(';'));
            if (const std::string_view word = Word(); !word.empty()) ReadLine(word);
        }
        Check(m_version);
        // Filled up with zeros to whole registers of four: 5 numbers become 8. This waits until
        // the body has been read, as the next number would otherwise not take the free component.
        m_numbers.resize((m_numbers.size() + 3) & ~std::size_t{3});
        // With 28 registers of named constants, four are left for numbers, which is 16 different
        // values.
        Check(m_constCount + m_numbers.size() / 4 <= LAST_CONST + 1);
        std::vector<u32>& tokens = m_program->m_tokens;
        tokens.push_back(m_version);
        for (u32 i = 0; i < m_numbers.size(); i += 4) {
            const u32 reg = Register(REG_CONST, LAST_CONST - i / 4) | ALL_COMPONENTS;
            const auto bits = [&](u32 number) { return std::bit_cast<u32>(m_numbers[i + number]); };
            Emit(&tokens, OP_DEFINE, {reg, bits(0), bits(1), bits(2), bits(3)});
        }
        for (u32 i = 0; i < m_repeats.size(); ++i)
            Emit(&tokens, OP_DEFINE_INTEGER, {Register(REG_INTEGER, i) | ALL_COMPONENTS, m_repeats[i], 0, 0, 0});
        tokens.insert(tokens.end(), m_declarations.begin(), m_declarations.end());
        tokens.insert(tokens.end(), m_body.begin(), m_body.end());
        tokens.push_back(OP_END);
    }

private:
    // Logs the line being read. For the checks at the end of Read that is the last line of the
    // text, not the one at fault.
    void Check(bool isRight) const {
        if (isRight) return;
        LogMsg(LOG_ERROR, "Shader program: '%s'", std::string(m_line).c_str());
        ASSERT_FAIL("Bad shader program");
    }

    // Up to the next blank or comma.
    std::string_view Word() {
        constexpr std::string_view BETWEEN = " \t\r,";
        m_rest.remove_prefix(std::min(m_rest.find_first_not_of(BETWEEN), m_rest.size()));
        const std::string_view word = m_rest.substr(0, m_rest.find_first_of(BETWEEN));
        m_rest.remove_prefix(word.size());
        return word;
    }

    u32 Number(std::string_view text) const {
        u32 value = 0;
        const auto [end, error] = std::from_chars(text.begin(), text.end(), value);
        Check(error == std::errc() && end == text.end());
        return value;
    }

    void Emit(std::vector<u32>* out, u32 operation, const std::vector<u32>& parameters) const {
        // From version 2 on, an instruction token carries the count of its parameter tokens from
        // bit 24 on; version 1 has no such field.
        const bool hasCount = (m_version & 0xFFFF) >= 0x200;
        out->push_back(operation | (hasCount ? static_cast<u32>(parameters.size()) << 24 : 0));
        out->insert(out->end(), parameters.begin(), parameters.end());
    }

    void ReadLine(std::string_view word) {
        if (!m_version) {
            Check(word.size() == 6 && (word.starts_with("vs_") || word.starts_with("ps_")));
            // "ps_2_0" becomes 0xFFFF0200 and "vs_3_0" 0xFFFE0300. Comparing with 0xFFFF0000
            // therefore tells pixel programs from vertex programs.
            m_version =
                (word[0] == 'p' ? 0xFFFF0000 : 0xFFFE0000) | Number(word.substr(3, 1)) << 8 | Number(word.substr(5));
            return;
        }
        if (word == "rows") {
            const std::string_view name = Word();
            // This has to stand before the first use of the name: AddConst returns a known
            // constant as it is, and a first use reserves just one register.
            AddConst(name, Number(Word()));
            return;
        }
        if (IsVersion3() && ReadBlock(word)) {
            Check(Word().empty());
            return;
        }
        const bool saturate = word.ends_with("_sat");
        if (saturate) word.remove_suffix(4);
        const auto* operation = std::find_if(std::begin(OPERATIONS), std::end(OPERATIONS),
                                             [&](const auto& row) { return row.name == word; });
        Check(operation != std::end(OPERATIONS));
        // The first operand is always encoded as a destination, which is why texkill, with its
        // single operand, is listed with 0 sources.
        std::vector<u32> parameters = {Destination(Word()) | (saturate ? SATURATE : 0)};
        while (parameters.size() <= operation->sources)
            parameters.push_back(Source(Word()));
        Check(Word().empty());
        // Comes before sincos gets its two constants, so that these stay constant registers and
        // are not moved to temporary ones.
        if (m_version < 0xFFFF0000) ReadOneConst(&parameters);
        if (operation->code == OP_SINCOS && !IsVersion3())  // constants of a series, with which no back end computes
            for (u32 i = 0; i < 2; ++i)
                parameters.push_back(Source("0"));
        Emit(&m_body, operation->code, parameters);
    }

    bool IsVersion3() const { return (m_version & 0xFFFF) >= 0x300; }

    // False when it is no word of flow control.
    bool ReadBlock(std::string_view word) {
        if (word == "rep") {
            m_repeats.push_back(Number(Word()));
            // Each rep has an integer register of its own, even for equal counts; Read defines
            // them from m_repeats in the same order.
            Emit(&m_body, OP_REPEAT, {Register(REG_INTEGER, static_cast<u32>(m_repeats.size()) - 1) | NO_SWIZZLE});
            return true;
        }
        for (u32 i = 0; i < std::size(COMPARISONS); ++i) {
            if (word != COMPARISONS[i]) continue;
            const u32 left = Source(Word()), right = Source(Word());
            // The comparison is its position in COMPARISONS plus one, from bit 16 on, so the order
            // of that table matters: if_lt, the fourth, gives 4.
            Emit(&m_body, OP_IF_COMPARE | (i + 1) << 16, {left, right});
            return true;
        }
        for (const auto& block : BLOCKS) {
            if (word != block.name) continue;
            Emit(&m_body, block.code, {});
            return true;
        }
        return false;
    }

    // An instruction of a vertex program reads one constant register at most (or the rows of a matrix, which come
    // last): others go through temporary ones.
    void ReadOneConst(std::vector<u32>* parameters) {
        constexpr u32 TYPE = 0x70001800, REGISTER = TYPE | 0x7FF;
        u32 read = 0, temp = LAST_TEMP;
        // Runs from the last source down to index 1, so the destination is left alone and a matrix
        // in last place keeps its constant registers. In "mad r0, position, a, b" b stays and a is
        // read through r11. A second one would take r10, so a program must not hold values of its
        // own in these.
        for (std::size_t i = parameters->size(); --i;) {
            u32& parameter = (*parameters)[i];
            if ((parameter & TYPE) != (Register(REG_CONST, 0) & TYPE)) continue;
            if (!read) read = parameter & REGISTER;
            // The same register read twice counts as one, whatever the swizzles.
            if ((parameter & REGISTER) == read) continue;
            // This goes to the body ahead of the instruction, which the caller emits afterwards.
            // The whole register is copied unswizzled, so the swizzle and sign of the operand hold
            // for the temporary one too.
            Emit(&m_body, OP_MOVE,
                 {Register(REG_TEMP, temp) | ALL_COMPONENTS, PARAMETER | (parameter & REGISTER) | NO_SWIZZLE});
            parameter = (parameter & ~REGISTER) | Register(REG_TEMP, temp--);
        }
    }

    static std::string_view CutComponents(std::string_view* name) {
        const std::size_t dot = name->find('.');
        if (dot == std::string_view::npos) return {};
        const std::string_view components = name->substr(dot + 1);
        *name = name->substr(0, dot);
        return components;
    }
    u32 Component(char letter) const {
        constexpr std::string_view LETTERS = "xyzw";
        const std::size_t found = LETTERS.find(letter);
        Check(found != std::string_view::npos);
        return static_cast<u32>(found);
    }

    u32 Destination(std::string_view name) {
        const std::string_view components = CutComponents(&name);
        // Without components the whole register is written; ".xz" gives 0x10000 | 0x40000, and the
        // order of the letters has no effect.
        u32 mask = components.empty() ? ALL_COMPONENTS : 0;
        for (const char letter : components)
            mask |= 0x10000 << Component(letter);
        return Name(name) | mask;
    }

    u32 Source(std::string_view name) {
        Check(!name.empty());
        const u32 modifier = name[0] == '-' ? NEGATE : 0;
        if (modifier) name.remove_prefix(1);
        // A text comparison: it holds when the first character is a digit, because ':' follows
        // '9'. The sign is already off, so 0.5 and -0.5 share one stored number.
        if (name.starts_with('.') || (name >= "0" && name < ":")) {
            f32 number = 0;
            const auto [end, error] = std::from_chars(name.begin(), name.end(), number);
            Check(error == std::errc() && end == name.end());
            const auto place = std::find(m_numbers.begin(), m_numbers.end(), number);
            const u32 index = static_cast<u32>(place - m_numbers.begin());
            if (place == m_numbers.end()) m_numbers.push_back(number);
            // The seventh number, index 6, lies in register 30, component z. Multiplying by
            // 0x550000 repeats the component in all four places of the swizzle: 2 gives 0xAA0000.
            return Register(REG_CONST, LAST_CONST - index / 4) | index % 4 * 0x550000 | modifier;
        }
        const std::string_view components = CutComponents(&name);
        u32 swizzle = 0;
        // ".xy" reads as x, y, y, y, and a single letter fills all four places.
        for (u32 i = 0; i < 4; ++i) {  // the last one is repeated
            const u32 component =
                components.empty() ? i : Component(components[std::min<std::size_t>(i, components.size() - 1)]);
            swizzle |= component << (16 + 2 * i);
        }
        return Name(name) | swizzle | modifier;
    }

    // Tries fixed names, then registers and inputs, and takes what is left for a constant. A
    // constant therefore cannot be called r2 or s0, since those mean registers.
    u32 Name(std::string_view name) {
        if (name == "oPos") return IsVersion3() ? Connect(REG_OUT, 0) : Register(REG_POSITION, 0);
        if (name == "oFog") return Register(REG_POSITION, 1);
        // Index of the first trailing digit: "texcoord3" splits after "texcoord". A name without
        // such digits keeps its whole length as letters.
        const std::size_t digits = name.find_last_not_of("0123456789") + 1;
        const std::string_view letters = name.substr(0, digits);
        const bool isNumbered = digits < name.size();
        for (const auto& row : REGISTERS) {
            if (!isNumbered || row.name != letters) continue;
            const bool isBetween = row.type == REG_TEXTURE || row.type == REG_TEXCOORD_OUT;
            // Version 3 links both programs by usage instead of register number, so oT3 and t3
            // both ask for usage 5 | 3 << 16.
            if (isBetween && IsVersion3())
                return Connect(row.type == REG_TEXTURE ? REG_INPUT : REG_OUT,
                               USAGE_TEXCOORD | Number(name.substr(digits)) << 16);
            const u32 reg = Register(row.type, Number(name.substr(digits)));
            if (row.type == REG_TEXTURE) Declare(reg, 0);
            // Declare keeps the first declaration of a register. Since s0 and cube0 are the same
            // register, whichever comes first fixes the kind of texture.
            if (row.type == REG_SAMPLER) Declare(reg, SAMPLER_2D);
            return reg;
        }
        if (isNumbered && letters == "cube") {
            const u32 reg = Register(REG_SAMPLER, Number(name.substr(digits)));
            Declare(reg, SAMPLER_CUBE);
            return reg;
        }
        const bool isPixelProgram = m_version >= 0xFFFF0000;
        // Comes before INPUTS, which holds for vertex programs only; there "color" is a usage and
        // not a numbered register.
        if (isPixelProgram && letters == "color") {
            const u32 reg = Register(REG_INPUT, isNumbered ? Number(name.substr(digits)) : 0);
            Declare(reg, 0);
            return reg;
        }
        for (const auto& row : INPUTS) {
            if (row.name != letters || isPixelProgram) continue;
            // The number goes above bit 16: texcoord2 gives 0x20005, and a name without a number
            // has index 0.
            return Connect(REG_INPUT, row.usage | (isNumbered ? Number(name.substr(digits)) << 16 : 0));
        }
        u32 row = 0;
        if (const std::size_t bracket = name.find('['); bracket != std::string_view::npos) {
            Check(name.ends_with(']'));
            row = Number(name.substr(bracket + 1, name.size() - bracket - 2));
            name = name.substr(0, bracket);
        }
        const GrProgramConst& constant = AddConst(name, 1);
        // A name that was not announced with "rows" has one register, so asking for its row 3 ends
        // here.
        Check(row < constant.registerCount);
        return Register(REG_CONST, constant.firstRegister + row);
    }

    // The register for a usage, in the order in which they come up.
    u32 Connect(ERegister type, u32 usage) {
        std::vector<u32>& usages = type == REG_INPUT ? m_inputs : m_outputs;
        const auto place = std::find(usages.begin(), usages.end(), usage);
        // A usage that is not in the list yet gets the next free number, as `place` is then the
        // end. Texcoord before position makes them registers 0 and 1.
        const u32 reg = Register(type, static_cast<u32>(place - usages.begin()));
        if (place == usages.end()) usages.push_back(usage);
        Declare(reg, usage);
        return reg;
    }

    void Declare(u32 reg, u32 usage) {
        // The register alone is compared, so calling this at every use is fine and yields one
        // declaration.
        if (std::find(m_declared.begin(), m_declared.end(), reg) != m_declared.end()) return;
        m_declared.push_back(reg);
        Emit(&m_declarations, OP_DECLARE, {PARAMETER | usage, reg | ALL_COMPONENTS});
    }

    const GrProgramConst& AddConst(std::string_view name, u32 registers) {
        Check(!name.empty());
        // For a known name the row count passed in has no effect.
        for (const GrProgramConst& constant : m_program->m_constants)
            if (name == constant.name) return constant;
        // The names live in a deque because adding to it does not move its strings, so the
        // pointers in earlier constants stay valid.
        m_program->m_constants.push_back({m_program->m_names.emplace_back(name).c_str(), static_cast<u16>(m_constCount),
                                          static_cast<u16>(registers)});
        m_constCount += registers;
        return m_program->m_constants.back();
    }

    CGrProgramText* const m_program;
    std::string_view m_line, m_rest;
    u32 m_version = 0;
    u32 m_constCount = 0;
    std::vector<f32> m_numbers;   // four in a register
    std::vector<u32> m_inputs;    // usage of each input register
    std::vector<u32> m_outputs;   // and of each output register, from version 3 on
    std::vector<u32> m_repeats;   // integer constants
    std::vector<u32> m_declared;  // registers
    std::vector<u32> m_declarations, m_body;
};

// The reader lives only for this call. Its views point into `text`, while names that outlast it
// are copied into m_names, so the caller may drop the text afterwards.
CGrProgramText::CGrProgramText(std::string_view text) {
    CProgramReader(this).Read(text);
}
