/*
 * Turns a material's chunk into passes, from the outside in. The header leads to tables of
 * samplers, programs and techniques; one technique is chosen by device and quality, and each of
 * its passes gathers states, texture units, coordinates and programs. The three tables must be
 * read before anything else, because samplers and programs are named by their index in them. False
 * or null travels up from whichever step finds bad data, whereas success with an empty list means
 * that there is nothing to draw with, and the caller then falls back on texture stages.
 */
#include <algorithm>
#include <bit>
#include <cctype>

#include "Base/Log.h"
#include "Graphics/Ddi/DdiShaderInternal.h"
#include "Graphics/MaterialInternal.h"

// Passes of a material that brings its own programs, in the chunk "DX9S" of its file. The chunk is foreign: nothing in
// it is believed, and one false word refuses the whole.

namespace {

constexpr u32 END_TOKEN = 0x0000FFFF;
constexpr u32 MAX_NAME = 64;

class CChunkReader {
public:
    // Keeps references to both arguments, so a reader must not outlive the call that made it.
    CChunkReader(const ShaderChunk& chunk, const ShaderSettings& settings)
        : m_input(chunk), m_settings(settings), m_chunk(chunk.data) {}
    bool Read(std::vector<ShaderPass>* passes);

private:
    struct Table {
        u32 count;
        CByteReader offsets;
    };
    Table ReadTable(CByteReader& header);
    CByteReader GetEntry(const Table& table, u32 index);
    bool ChooseTechnique(std::optional<CByteReader>* technique);
    bool ReadStates(CByteReader& record, u32 maskWords, u32 (*getDefault)(u32 state), DdiStates* states);
    std::shared_ptr<const ShaderProgram> ReadProgram(u32 index, bool isPixelShader);
    bool ReadPass(CByteReader record, ShaderPass* pass);
    bool ReadUnits(CByteReader& record, ShaderPass* pass);
    void FilterAnisotropically(DdiStates* states) const;

    const ShaderChunk& m_input;
    const ShaderSettings& m_settings;
    const CByteReader m_chunk;
    Table m_samplers, m_programs, m_techniques;
    std::vector<std::shared_ptr<const ShaderProgram>> m_readPrograms;
};

CChunkReader::Table CChunkReader::ReadTable(CByteReader& header) {
    const u32 count = header.Read<u32>();
    return {count, GrMaterialFollow(m_chunk, header)};
}

CByteReader CChunkReader::GetEntry(const Table& table, u32 index) {
    // Works on a copy, so the table can be asked again in any order. The index is widened before
    // it is multiplied: in 32 bits, 0x40000000 * 4 would wrap to 0 and pass for the first entry.
    CByteReader offsets = table.offsets;
    if (index >= table.count || !offsets.Skip(std::size_t{index} * 4)) offsets.Fail();
    return GrMaterialFollow(m_chunk, offsets);
}

// Of those that the device can run the first one that the quality setting allows, else the last. There may be none.
bool CChunkReader::ChooseTechnique(std::optional<CByteReader>* technique) {
    const i32 quality = m_settings.quality;
    for (u32 i = 0; i < m_techniques.count; ++i) {
        CByteReader entry = GetEntry(m_techniques, i);
        if (entry.Read<u32>() != TAG_TECH) return false;
        entry.Skip(4);
        const char name = GrMaterialFollow(m_chunk, entry).Read<char>();
        // A second cursor looks ahead to the versions, past the 4 bytes that Read skips later and
        // the count and place of the pass table. The entry itself stays just behind the name,
        // where Read goes on.
        CByteReader versions = entry;
        versions.Skip(12);
        const u32 pixelShader = versions.Read<u16>(), vertexShader = versions.Read<u16>();
        if (!versions.IsOk()) return false;
        if (pixelShader > m_settings.pixelShader || vertexShader > m_settings.vertexShader) continue;
        *technique = entry;
        if (name != 'h' && name != 'm' && name != 'l') LogMsg(LOG_ERROR, "Invalid shader technique name");
        // Techniques are expected from the best down. With quality 2 and the names h, m, l, the
        // first is kept but 2 < 3, then m replaces it and ends the search. If the device can't run
        // m either, l is taken. When the loop runs out, the last one that the device can run
        // remains.
        if (quality >= (name == 'h' ? 3 : name == 'm' ? 2 : 1)) break;
    }
    return true;
}

// A bit set of the states, then their values from the lowest up.
bool CChunkReader::ReadStates(CByteReader& record, u32 maskWords, u32 (*getDefault)(u32 state), DdiStates* states) {
    const u32 wordCount = record.Read<u32>();
    CByteReader words = GrMaterialFollow(m_chunk, record);
    // No words at all means no states. The place was still read from the record, so its next field
    // is the right one.
    if (!wordCount) return record.IsOk();
    u64 mask = words.Read<u32>();
    if (maskWords == 2) mask |= u64{words.Read<u32>()} << 32;
    // The count includes the mask. A sampler mask of 0x60 sets states 5 and 6 and so needs 1 + 2 =
    // 3 words.
    if (wordCount != maskWords + std::popcount(mask)) return false;
    // Each turn clears the lowest bit, so the states come out in the rising order that DdiStates
    // asks for.
    for (u64 left = mask; left; left &= left - 1) {
        const u32 state = std::countr_zero(left);
        if (getDefault(state) == NODEF) return false;
        states->push_back({state, words.Read<u32>()});
    }
    return words.IsOk();
}

std::shared_ptr<const ShaderProgram> CChunkReader::ReadProgram(u32 index, bool isPixelShader) {
    if (index >= m_programs.count) return nullptr;
    if (index < m_readPrograms.size() && m_readPrograms[index]) return m_readPrograms[index];
    CByteReader record = GetEntry(m_programs, index);
    if (record.Read<u32>() != TAG_SHAD) return nullptr;
    record.Skip(4);
    const u32 tokenCount = record.Read<u32>();
    CByteReader tokens = GrMaterialFollow(m_chunk, record);
    const u32 constCount = record.Read<u32>();
    CByteReader words = GrMaterialFollow(m_chunk, record), names = GrMaterialFollow(m_chunk, record);
    // The counts are held against what is left of the chunk before they size any memory, and by
    // division, as a product could overflow. Two tokens are the least: the version and the end.
    if (tokenCount < 2 || tokenCount > tokens.Left() / 4 || constCount > words.Left() / 4) return nullptr;
    auto program = std::make_shared<ShaderProgram>();
    program->tokens.resize(tokenCount);
    tokens.ReadTo(program->tokens.data(), tokenCount * sizeof(u32));
    if (program->tokens.back() != END_TOKEN || program->IsPixelShader() != isPixelShader) return nullptr;
    for (u32 i = 0; i < constCount; ++i) {
        const u32 word = words.Read<u32>();
        CByteReader text = GrMaterialFollow(m_chunk, names);
        std::string name;
        // The cast to u8 matters, since the character tests are undefined for negative values. A
        // digit may not come first, and a name of more than 64 characters is refused.
        for (char c = text.Read<char>(); c; c = text.Read<char>()) {
            // It becomes a name in the device's own language.
            if (name.size() == MAX_NAME || !(std::isalpha(u8(c)) || c == '_' || (std::isdigit(u8(c)) && !name.empty())))
                return nullptr;
            name += c;
        }
        // The upper half of the word is the number of registers, the lower half the first one:
        // 0x00040008 is four registers from 8 on. A constant without registers is refused.
        if (!text.IsOk() || name.empty() || !(word >> 16)) return nullptr;
        program->constants.push_back({std::move(name), word & 0xFFFF, word >> 16});
    }
    // Stored only once it has been read in full, so passes that name the same index share one
    // program. Null marks those not read yet.
    if (m_readPrograms.size() <= index) m_readPrograms.resize(index + 1);
    return m_readPrograms[index] = std::move(program);
}

// For players who want all textures sharp. What asks for something else on purpose stays as it is.
void CChunkReader::FilterAnisotropically(DdiStates* states) const {
    // An absent filter counts as linear here, although the device's default is point or none, so a
    // sampler that says nothing is sharpened too. Point minification, mip filters below linear or
    // a higher anisotropy of its own leave it untouched.
    const u32 mip = ShaderGetState(*states, SS_MIP_FILTER, 2);
    if (ShaderGetState(*states, SS_MIN_FILTER, 2) == 1 || mip < 2 ||
        ShaderGetState(*states, SS_MAX_ANISOTROPY, 1) > m_settings.anisotropy)
        return;
    // The old entries have to go first, because ShaderGetState returns the first match and a
    // duplicate would hide the new value. The sort then restores the rising order.
    std::erase_if(*states, [](const GrStateValue& state) {
        return state.state == SS_MIN_FILTER || state.state == SS_MIP_FILTER || state.state == SS_MAX_ANISOTROPY;
    });
    states->insert(states->end(), {{SS_MIN_FILTER, 3}, {SS_MIP_FILTER, 2}, {SS_MAX_ANISOTROPY, m_settings.anisotropy}});
    std::sort(states->begin(), states->end(), [](const auto& a, const auto& b) { return a.state < b.state; });
}

bool CChunkReader::ReadUnits(CByteReader& record, ShaderPass* pass) {
    const u32 count = record.Read<u32>();
    CByteReader indices = GrMaterialFollow(m_chunk, record);
    if (count > SHADER_MAX_STAGES) return false;
    for (u32 i = 0; i < count; ++i) {
        CByteReader sampler = GetEntry(m_samplers, indices.Read<u32>());
        ShaderUnit unit;
        unit.layer = sampler.Read<i32>();
        if (!ReadStates(sampler, 1, ShaderSamplerStateDefault, &unit.sampler)) return false;
        if (m_settings.isAllAnisotropic && m_settings.anisotropy) FilterAnisotropically(&unit.sampler);
        // The range test guards the shift, which is undefined from 32 on and for negative layers.
        // The bit set is that of the unit, not of the layer: if unit 0 samples layer 2 and the
        // mask is 4, flippedUnits becomes 1.
        if (unit.layer >= 0 && unit.layer < 32 && m_input.textureTypeMask >> unit.layer & 1)
            pass->flippedUnits |= 1u << i;
        pass->units.push_back(std::move(unit));
    }
    // Without units the place of the indices means nothing and may be bad.
    return indices.IsOk() || !count;
}

bool CChunkReader::ReadPass(CByteReader record, ShaderPass* pass) {
    const u32 shaderFlags = m_input.shaderFlags;
    const std::span<const i32> transforms = m_input.transforms;
    if (record.Read<u32>() != TAG_PASS) return false;
    record.Skip(4);
    if (!ReadStates(record, 2, ShaderRenderStateDefault, &pass->renderStates)) return false;
    if (!ReadUnits(record, pass)) return false;
    // The record is read strictly in sequence, and the initialisers of one declaration run from
    // left to right, so the order of these names is the layout of the file.
    const u32 pixel = record.Read<u32>(), vertex = record.Read<u32>(), coordCount = record.Read<u32>();
    CByteReader coords = GrMaterialFollow(m_chunk, record), slots = GrMaterialFollow(m_chunk, record);
    pass->generatorFlags = record.Read<u32>();
    pass->flags = record.Read<u32>() | ShaderGetPassFlags(shaderFlags);
    if (!record.IsOk() || coordCount > SHADER_MAX_STAGES) return false;
    for (u32 i = 0; i < coordCount; ++i) {
        const u32 coord = coords.Read<u32>(), slot = slots.Read<u32>(), index = slot & 0xFF;
        if (coord != TEXGEN_NONE && (coord & TEXGEN_SOURCE_MASK) > TEXGEN_DEPTH) return false;
        pass->texCoords.push_back(coord);
        // The low byte picks one of the model's transforms and 0x100 is carried over: slot 0x102
        // with transforms[2] = 5 gives 0x105. A transform of -1 stays -1 under the OR. An index
        // that the model lacks isn't an error but gives -1.
        const bool hasTransform = slot != 0xFFFFFFFF && index < transforms.size();
        pass->texTransforms.push_back(hasTransform ? transforms[index] | static_cast<i32>(slot & 0x100) : -1);
    }
    if (coordCount && !(coords.IsOk() && slots.IsOk())) return false;
    // Coordinates beyond the last unit have no stage to mark, and units beyond the last coordinate
    // keep an empty one.
    for (u32 i = 0; i < pass->units.size() && i < coordCount; ++i)
        if (pass->texCoords[i] != TEXGEN_NONE && pass->texCoords[i] & TEXGEN_PROJECTED)
            pass->units[i].stage.push_back({TSS_TRANSFORM_FLAGS, 0x100});
    pass->pixel = ReadProgram(pixel, true);
    // An index outside the table means that the vertex program is to be generated. ReadProgram
    // returns null for that and for bad data alike, hence the second look at the count below.
    if (vertex < m_programs.count) pass->vertex = ReadProgram(vertex, false);
    if (!pass->pixel || (vertex < m_programs.count && !pass->vertex)) return false;

    if (shaderFlags & DDI_SHADER_HALF_LIT_COLOR) pass->generatorFlags |= SHADERGEN_HALF_COLOR;
    // The shader's flags win over those of the pass, and without either both sides are drawn. A
    // cull mode among the states of the chunk is dropped: mode 2 there without any flag ends as 1.
    const u32 cullMode = shaderFlags & DDI_SHADER_CULL_CCW    ? 3
                         : shaderFlags & DDI_SHADER_CULL_CW   ? 2
                         : shaderFlags & DDI_SHADER_CULL_NONE ? 1
                         : pass->flags & GR_PASS_CULL_CCW     ? 3
                         : pass->flags & GR_PASS_CULL_CW      ? 2
                                                              : 1;
    std::erase_if(pass->renderStates, [](const GrStateValue& state) { return state.state == RS_CULL_MODE; });
    pass->renderStates.push_back({RS_CULL_MODE, cullMode});
    std::sort(pass->renderStates.begin(), pass->renderStates.end(),
              [](const auto& a, const auto& b) { return a.state < b.state; });
    // Black wins over grey and grey over white. With none of the flags the optional stays empty
    // and the device's haze colour holds.
    if (pass->flags & GR_PASS_HAZE_BLACK)
        pass->hazeColor = 0;
    else if (pass->flags & GR_PASS_HAZE_GREY)
        pass->hazeColor = 0xFF7F7F7F;
    else if (pass->flags & GR_PASS_HAZE_WHITE)
        pass->hazeColor = 0xFFFFFFFF;
    return true;
}

bool CChunkReader::Read(std::vector<ShaderPass>* passes) {
    CByteReader header = m_chunk;
    header.Skip(8);
    m_samplers = ReadTable(header);
    m_programs = ReadTable(header);
    m_techniques = ReadTable(header);
    if (!header.IsOk()) return false;
    // This counts as success, so no error is logged.
    if (!m_techniques.count || m_settings.quality <= 0) return true;  // nothing to draw with
    std::optional<CByteReader> technique;
    if (!ChooseTechnique(&technique)) return false;
    if (!technique) return true;
    technique->Skip(4);
    const Table passTable = ReadTable(*technique);
    if (!technique->IsOk() || passTable.count > DDI_MAX_PASSES) return false;
    // Sized once before the loop. After a failure the list holds half-read passes, which the
    // caller must throw away.
    passes->resize(passTable.count);
    for (u32 i = 0; i < passTable.count; ++i)
        if (!ReadPass(GetEntry(passTable, i), &(*passes)[i])) return false;
    return true;
}

}  // namespace

bool ShaderReadChunk(const ShaderChunk& chunk, const ShaderSettings& settings, std::vector<ShaderPass>* passes) {
    return CChunkReader(chunk, settings).Read(passes);
}

std::vector<ShaderPass> ShaderBuildProgramPasses(const GrDdiCallbacks& renderer, const ShaderSettings& settings,
                                                 u32 shader) {
    ShaderChunk chunk;
    chunk.data =
        renderer.DdiShaderGetChunk(shader, TAG_DX9S, &chunk.shaderFlags, &chunk.textureTypeMask, &chunk.transforms);
    std::vector<ShaderPass> passes;
    // A shader without a chunk leaves here silently with no passes. A refused chunk is logged, and
    // the fresh list below drops whatever had been read of it.
    if (chunk.data.empty() || ShaderReadChunk(chunk, settings, &passes)) return passes;
    LogMsg(LOG_ERROR, "Invalid shader data for %u.", shader);
    return {};
}
