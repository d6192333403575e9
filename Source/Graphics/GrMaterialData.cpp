/*
 * Turns a GrMaterialData into the bytes of a material file, and reads such bytes back into a
 * shader description. The writer appends records made of a tag, a byte count and a body; offsets
 * not known yet are reserved and filled in when their target is about to be written. The reader
 * copies the program chunk whole and walks its techniques and passes only to learn whether they
 * blend and which vertex vectors they need. Both halves share one layout, so a field added in
 * WritePrograms, WritePass or WriteProgram also changes the Skip distances in ScanPrograms and
 * ScanVertexProgram.
 */
#include "Graphics/GrMaterialData.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "Graphics/MaterialInternal.h"

namespace {

constexpr u32 TAG_AMAT = GrMaterialTag("AMAT");
constexpr u32 TAG_GRMT = GrMaterialTag("GRMT");
constexpr u32 AMAT_VERSION = 4;
constexpr u32 NO_SHADER = 0xFFFFFFFF;

// Copied to and from the file as it lies in memory, so the order of the fields is the format. Six
// single bytes leave no padding between them.
struct MaterialHeader {  // the first bytes of the chunk "GRMT"
    u8 texArrayRange;
    u8 textureCount;
    u8 transformRange;
    u8 sortKind;
    u8 flags;
    u8 textureTypes;
};
constexpr u8 HEADER_LIT = 2;
constexpr u8 SORT_KIND_GROUP = 32;  // and more: the sort group itself

// ---- Writing ----

// Offsets count from the field that holds them.
class CDataWriter {
public:
    u32 Position() const { return static_cast<u32>(m_data.size()); }
    template <class T>
    u32 Write(const T& value) {  // answers its place
        // Places are handed out as offsets, not pointers, because a later resize may move the
        // bytes.
        const u32 at = Position();
        m_data.resize(at + sizeof value);
        Set(at, value);
        return at;
    }
    template <class T>
    void Set(u32 at, const T& value) {
        // Texts of odd length leave the fields after them unaligned, so values are copied bytewise
        // and not stored through a cast pointer.
        std::memcpy(&m_data[at], &value, sizeof value);
    }
    // The new words are zero until Set, Point or EndRecord fills them.
    u32 Reserve(u32 words) {
        const u32 at = Position();
        m_data.resize(at + words * sizeof(u32));
        return at;
    }
    // To be called just before the target is written, since the current end is taken as the
    // target. A field at 12 with the end at 28 gets 16.
    void Point(u32 field) { Set(field, Position() - field); }
    void WriteWords(std::span<const u32> words) {
        for (u32 word : words)
            Write(word);
    }
    // The loop tests after writing, so the terminating zero goes out too and an empty text still
    // takes one byte.
    void WriteText(const char* text) {
        do
            Write(*text);
        while (*text++);
    }
    // The size stands in the second word and leaves out the tag and itself, hence the 8. Records
    // may nest, as a pass does in a technique; each is closed once its body is complete.
    void EndRecord(u32 start) { Set(start + 4, Position() - start - 8); }

    std::vector<u8> m_data;
};

// Words of the masks, then the values from the lowest state up.
std::vector<u32> EncodeStates(std::span<const GrStateValue> states, u32 maskWords) {
    std::vector<u32> block(maskWords);
    // States 5 and 6, both with value 2, and one mask word give 0x60, 2, 2. A state has to be
    // below 32 * maskWords and may occur only once, because a value is found by counting the mask
    // bits below it.
    for (const GrStateValue& state : states)
        block[state.state / 32] |= 1u << state.state % 32;
    std::vector<GrStateValue> sorted(states.begin(), states.end());
    std::sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a.state < b.state; });
    for (const GrStateValue& state : sorted)
        block.push_back(state.value);
    return block;
}

void WriteProgram(CDataWriter& out, const GrProgramData& program) {
    const u32 start = out.Write(TAG_SHAD);
    out.Reserve(1);
    out.Write(static_cast<u32>(program.tokens.size()));
    const u32 tokens = out.Reserve(1);
    out.Write(static_cast<u32>(program.constants.size()));
    const u32 words = out.Reserve(1), names = out.Reserve(1);
    out.Point(tokens);
    out.WriteWords(program.tokens);
    out.Point(words);
    // Register 4 with a count of 3 becomes 0x30004.
    for (const GrProgramConst& constant : program.constants)
        out.Write(constant.firstRegister | u32{constant.registerCount} << 16);
    out.Point(names);
    const u32 table = out.Reserve(static_cast<u32>(program.constants.size()));
    for (u32 i = 0; i < program.constants.size(); ++i) {
        // Each entry of the table counts from its own place, not from the start of the table.
        out.Point(table + i * 4);
        out.WriteText(program.constants[i].name);
    }
    out.EndRecord(start);
}

void WritePass(CDataWriter& out, const GrPassData& pass, u32 firstSampler, u32 pixelShader, u32 vertexShader) {
    const u32 start = out.Write(TAG_PASS);
    out.Reserve(1);
    // Two mask words cover the states 0 to 63. They are written even when no state is set, so the
    // count is at least 2.
    const std::vector<u32> states = EncodeStates(pass.renderStates, 2);
    out.Write(static_cast<u32>(states.size()));
    const u32 statesField = out.Reserve(1);
    out.Write(static_cast<u32>(pass.samplers.size()));
    const u32 samplersField = out.Reserve(1);
    out.Write(pixelShader);
    out.Write(vertexShader);
    out.Write(static_cast<u32>(pass.texCoords.size()));
    const u32 coordsField = out.Reserve(1), transformsField = out.Reserve(1);
    out.Write(pass.generatorFlags);
    out.Write(pass.passFlags);
    out.Point(statesField);
    out.WriteWords(states);
    out.Point(samplersField);
    // The samplers of all passes lie in one table; a pass names its own by consecutive indices
    // from firstSampler.
    for (u32 i = 0; i < pass.samplers.size(); ++i)
        out.Write(firstSampler + i);
    out.Point(coordsField);
    out.WriteWords(pass.texCoords);
    out.Point(transformsField);
    // texTransforms may be shorter than texCoords; the remaining coordinates get no transform.
    for (u32 i = 0; i < pass.texCoords.size(); ++i)
        out.Write(i < pass.texTransforms.size() ? pass.texTransforms[i] : 0xFFFFFFFF);
    out.EndRecord(start);
}

void WritePrograms(CDataWriter& out, const GrMaterialData& data) {
    const u32 start = out.Write(TAG_DX9S);
    out.Reserve(1);
    std::vector<const GrSamplerData*> samplers;
    std::vector<const GrProgramData*> programs;
    u32 versions[2] = {};  // of pixel and vertex programs
    // The order here, pass by pass with pixel before vertex, fixes the indices that the passes are
    // given further down.
    for (const GrPassData& pass : data.passes) {
        for (const GrSamplerData& sampler : pass.samplers)
            samplers.push_back(&sampler);
        for (const GrProgramData* program : {&pass.pixel, &pass.vertex}) {
            if (program->tokens.empty()) continue;
            u32& version = versions[program == &pass.vertex];
            // The low half of the version token holds major and minor: 0xFFFE0300 gives 0x0300.
            // The highest of each kind is kept for the technique.
            version = std::max(version, program->tokens[0] & 0xFFFF);
            programs.push_back(program);
        }
    }
    out.Write(static_cast<u32>(samplers.size()));
    const u32 samplersField = out.Reserve(1);
    out.Write(static_cast<u32>(programs.size()));
    const u32 programsField = out.Reserve(1);
    out.Write(1u);
    const u32 techniquesField = out.Reserve(1);

    out.Point(samplersField);
    const u32 samplerTable = out.Reserve(static_cast<u32>(samplers.size()));
    for (u32 i = 0; i < samplers.size(); ++i) {
        const std::vector<u32> states = EncodeStates(samplers[i]->states, 1);
        out.Point(samplerTable + i * 4);
        out.Write(samplers[i]->layer);
        out.Write(static_cast<u32>(states.size()));
        out.Write(u32{4});  // the block follows its offset
        out.WriteWords(states);
    }
    out.Point(programsField);
    const u32 programTable = out.Reserve(static_cast<u32>(programs.size()));
    for (u32 i = 0; i < programs.size(); ++i) {
        out.Point(programTable + i * 4);
        WriteProgram(out, *programs[i]);
    }
    out.Point(techniquesField);
    out.Write(u32{4});  // the only technique follows its offset

    const u32 technique = out.Write(TAG_TECH);
    out.Reserve(1);
    const u32 nameField = out.Reserve(1);
    out.Write(0u);
    out.Write(static_cast<u32>(data.passes.size()));
    const u32 passesField = out.Reserve(1);
    // Pixel version 2.0 with vertex version 3.0 gives 0x03000200.
    out.Write(versions[0] | versions[1] << 16);
    out.Point(nameField);
    out.WriteText(data.technique);
    out.Point(passesField);
    const u32 passTable = out.Reserve(static_cast<u32>(data.passes.size()));
    // These counters repeat the walk that filled the tables. If pass 0 has both programs and pass
    // 1 only a pixel program, they get 0 and 1, then 2 and NO_SHADER.
    u32 sampler = 0, program = 0;
    for (u32 i = 0; i < data.passes.size(); ++i) {
        const GrPassData& pass = data.passes[i];
        out.Point(passTable + i * 4);
        const u32 pixel = program++;
        WritePass(out, pass, sampler, pixel, pass.vertex.tokens.empty() ? NO_SHADER : program++);
        sampler += static_cast<u32>(pass.samplers.size());
    }
    // The technique lies inside the program chunk, so it is closed first and the outer size then
    // takes in everything.
    out.EndRecord(technique);
    out.EndRecord(start);
}

// ---- Reading ----

constexpr u32 MAX_TECHNIQUES = 8;

// What the renderer has to know of the programs; the back ends check and read the rest.
struct ProgramNeeds {
    bool blends = false;  // the first pass with the target
    bool normals = false;
    bool tangents = false;
};

// Looks for declared inputs in one vertex program. An index of 0xFFFFFFFF is never below the
// count, so passes with a generated program drop out at the first test.
void ScanVertexProgram(CByteReader chunk, u32 index, u32 count, CByteReader table, ProgramNeeds* needs) {
    if (index >= count || !table.Skip(std::size_t{index} * 4)) return;
    CByteReader program = GrMaterialFollow(chunk, table);
    program.Skip(8);
    const u32 tokenCount = program.Read<u32>();
    CByteReader tokens = GrMaterialFollow(chunk, program);
    TArray<u32> words;
    if (!tokens.ReadArray(&words, tokenCount)) return;
    constexpr u32 DECLARE = 0x1F, INPUT_REGISTER = 1;
    // Word 0 is the version. A declaration takes three words: the instruction with its top bit
    // clear, the usage and the register. Writing the bound as i + 2 also keeps an empty array from
    // wrapping round.
    for (u32 i = 1; i + 2 < words.Count(); ++i) {
        if ((words[i] & 0x8000FFFF) != DECLARE || (words[i + 2] >> 28 & 7) != INPUT_REGISTER) continue;
        // Usage 3 is the normal, 6 the tangent and 7 the binormal. The words 0x0200001F,
        // 0x80000003, 0x900F0001 declare a normal in an input register.
        const u32 usage = words[i + 1] & 0xF;
        needs->normals |= usage == 3;
        needs->tangents |= usage == 6 || usage == 7;
    }
}

ProgramNeeds ScanPrograms(std::span<const u8> data) {
    ProgramNeeds needs;
    CByteReader chunk(data), header = chunk;
    // Passes over the tag, the size and the count and offset of the samplers.
    header.Skip(16);
    const u32 programCount = header.Read<u32>();
    const CByteReader programs = GrMaterialFollow(chunk, header);
    const u32 techniqueCount = header.Read<u32>();
    CByteReader techniques = GrMaterialFollow(chunk, header);
    // The counts come from the file, so they are capped, and a reader that has failed ends the
    // loop.
    for (u32 t = 0; t < std::min(techniqueCount, MAX_TECHNIQUES) && techniques.IsOk(); ++t) {
        CByteReader technique = GrMaterialFollow(chunk, techniques);
        technique.Skip(16);
        const u32 passCount = technique.Read<u32>();
        CByteReader passes = GrMaterialFollow(chunk, technique);
        for (u32 p = 0; p < std::min(passCount, DDI_MAX_PASSES) && passes.IsOk(); ++p) {
            CByteReader pass = GrMaterialFollow(chunk, passes);
            pass.Skip(8);
            const u32 stateWords = pass.Read<u32>();
            CByteReader states = GrMaterialFollow(chunk, pass);
            // Passes over the sampler count, the sampler offset and the pixel program.
            pass.Skip(12);
            ScanVertexProgram(chunk, pass.Read<u32>(), programCount, programs, &needs);
            const u32 coordCount = pass.Read<u32>();
            CByteReader coords = GrMaterialFollow(chunk, pass);
            for (u32 i = 0; i < coordCount && coords.IsOk(); ++i) {
                const u32 descriptor = coords.Read<u32>();
                // An unused coordinate has all bits set, the reflection bit among them, and would
                // otherwise ask for normals.
                if (descriptor == 0xFFFFFFFF) continue;
                constexpr u32 NORMAL = 11, REFLECT = 0x2000, TANGENT_SPACE = 1;
                needs.normals |= (descriptor & 0xF) == NORMAL || descriptor & REFLECT;
                // Only the vector sources from 8 up have a space. 0x19 needs tangents; 0x39 is in
                // another space and does not.
                needs.tangents |= (descriptor & 0xF) >= 8 && (descriptor >> 4 & 0xF) == TANGENT_SPACE;
            }
            if (t || p || !stateWords) continue;
            constexpr u32 ALPHA_BLEND_ENABLE = 27;
            const u32 mask = states.Read<u32>();
            if (!(mask >> ALPHA_BLEND_ENABLE & 1)) continue;
            // Passes over the second mask word and the values of the lower states. With 19, 20 and
            // 27 set that is 4 + 2 * 4 = 12 bytes, and the value of 27 comes next.
            states.Skip(4 + 4 * std::popcount(mask & ((1u << ALPHA_BLEND_ENABLE) - 1)));
            needs.blends = states.Read<u32>();
        }
    }
    return needs;
}

u32 SortFromKind(u8 kind) {
    constexpr u8 groups[] = {0, 1, 2, 3, 4, 5, 5, 5, 11, 11, 15};
    // Kinds from 32 up carry the group itself, 37 being group 5; smaller ones go through the
    // table, where 8 gives 11. What fits neither falls back to group 0.
    if (kind >= SORT_KIND_GROUP) return kind < SORT_KIND_GROUP + GR_SORTS ? kind - SORT_KIND_GROUP : 0;
    return kind < arrsize(groups) ? groups[kind] : 0;
}

}  // namespace

// Reads a signed offset and answers a copy of chunk placed at its target; field itself moves on by
// one word. Both must count from the same start, because the offset is added to the position of
// field. A bad target shows only as a failed reader, which the caller has to test.
CByteReader GrMaterialFollow(CByteReader chunk, CByteReader& field) {
    const u32 at = field.Position();
    const i64 target = i64{at} + field.Read<i32>();
    if (!field.IsOk() || target < 0 || !chunk.Seek(static_cast<std::size_t>(target))) chunk.Fail();
    return chunk;
}

std::vector<u8> GrMaterialBuildData(const GrMaterialData& data) {
    CDataWriter out;
    out.Write(TAG_AMAT);
    out.Write(AMAT_VERSION);
    u32 transforms = 0;
    // The range is one more than the highest index in use: transforms 0 and 2 give 3. Only the low
    // byte of each word is the index.
    for (const GrPassData& pass : data.passes)
        for (u32 transform : pass.texTransforms)
            if (transform != 0xFFFFFFFF) transforms = std::max(transforms, (transform & 0xFF) + 1);
    out.Write(TAG_GRMT);
    out.Write(u32{sizeof(MaterialHeader)});
    out.Write(MaterialHeader{1, static_cast<u8>(data.textureCount), static_cast<u8>(transforms),
                             static_cast<u8>(SORT_KIND_GROUP + data.sortOrder), data.lit ? HEADER_LIT : u8{0}, 0});
    WritePrograms(out, data);
    // A member is not moved out by a plain return, so the move spares a copy of all the bytes.
    return std::move(out.m_data);
}

// Answers false for a wrong tag or version, or when a chunk runs past the end; desc and sortOrder
// are untouched then. The lists for the fallback are appended to, so desc should come in with them
// empty.
bool GrMaterialParse(std::span<const u8> data, std::span<const i32> textureTransforms, u32 materialFlags,
                     u32 textureCount, GrShaderDesc* desc, u32* sortOrder) {
    CByteReader reader(data);
    if (reader.Read<u32>() != TAG_AMAT || reader.Read<u32>() != AMAT_VERSION) return false;
    MaterialHeader header = {};
    std::span<const u8> programs;
    while (reader.IsOk() && !reader.IsAtEnd()) {
        const std::span<const u8> start = reader.Rest();
        const u32 id = reader.Read<u32>(), bytes = reader.Read<u32>();
        // Taking the part moves the reader past the body, so chunks with other tags are skipped.
        CByteReader body = reader.Part(bytes);
        if (id == TAG_GRMT) header = body.Read<MaterialHeader>();
        // The span keeps the 8 bytes of tag and size, since the offsets inside were written with
        // them in front.
        if (id == TAG_DX9S && reader.IsOk()) programs = start.first(std::size_t{bytes} + 8);
    }
    if (!reader.IsOk()) return false;

    const ProgramNeeds needs = ScanPrograms(programs);
    *sortOrder = SortFromKind(header.sortKind);
    desc->flags = GrShaderFlagsFromMaterial(materialFlags);
    if (header.flags & HEADER_LIT) desc->flags |= DDI_SHADER_LIT;
    if (needs.blends) desc->flags |= DDI_SHADER_BLENDS;
    if (needs.normals) desc->flags |= DDI_SHADER_NEEDS_NORMALS;
    if (needs.tangents) desc->flags |= DDI_SHADER_NEEDS_TANGENT_FRAME;
    desc->chunk.assign(programs.begin(), programs.end());
    desc->chunkTransforms.assign(textureTransforms.begin(), textureTransforms.end());
    // For devices that can't run the programs: the textures one over the other, as far as that can be blended.
    const bool blends = needs.blends || *sortOrder >= GR_SORT_TRANSLUCENT;
    for (u32 i = 0; i < (blends ? std::min(textureCount, 1u) : textureCount); ++i) {
        desc->ops.push_back(i ? u32{GR_TEXOP_MODULATE} : blends ? u32{GR_TEXOP_BLEND} : u32{GR_TEXOP_LOAD});
        desc->texFlags.push_back(!i && header.flags & HEADER_LIT ? GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR : 0);
        desc->texArrays.push_back(0);
        desc->transforms.push_back(0);
    }
    return true;
}
