/*
 * Gathers a script piece by piece and writes it as a RIFF file with one chunk of names and one of
 * code. Jumps refer to numbered places, whose offsets may be set later. Write fills them into a
 * copy of the code, so places from Later must be set by then.
 */
#include "Pack/Sound/Script.h"

#include <algorithm>

#include "Base/Riff.h"
#include "Text/ConstFile.h"

// Numbers follow first use: ids 7, 9, 7 give 0, 1, 0. The names lie in that order, each ended by a
// zero.
i32 CSoundScript::Name(u32 fileId) {
    const auto known = std::ranges::find(m_fileIds, fileId);
    const i32 number = static_cast<i32>(known - m_fileIds.begin());
    if (known == m_fileIds.end()) {
        m_fileIds.push_back(fileId);
        m_names.append(ConstFileName(fileId)).push_back(0);
    }
    return number;
}

// Low byte first: 300 becomes 44, 1, 0, 0 behind the opcode.
CSoundScript& CSoundScript::Push(i32 value) {
    m_code.push_back(SND_OP_PUSH);
    for (u32 shift = 0; shift < 32; shift += 8)
        m_code.push_back(static_cast<u8>(static_cast<u32>(value) >> shift));
    return *this;
}

CSoundScript& CSoundScript::Register(ESndOp op, u8 number) {
    m_code.insert(m_code.end(), {op, number});
    return *this;
}

u32 CSoundScript::AddPlace(std::size_t offset) {
    m_places.push_back(offset);
    return static_cast<u32>(m_places.size() - 1);
}
u32 CSoundScript::Here() {
    return AddPlace(m_code.size());
}
void CSoundScript::Place(u32 place) {
    m_places[place] = m_code.size();
}

CSoundScript& CSoundScript::Jump(ESndOp op, u32 place) {
    m_code.push_back(op);
    m_jumps.push_back({m_code.size(), place});
    // Room for the target, which may not be known yet.
    m_code.insert(m_code.end(), 2, 0);
    return *this;
}

std::vector<u8> CSoundScript::Write() const {
    std::vector<u8> code = m_code;
    for (const Jumped& jump : m_jumps) {
        // Targets are offsets from the start of the code in 16 bits, so they must stay below
        // 65536.
        code[jump.offset] = static_cast<u8>(m_places[jump.place]);
        code[jump.offset + 1] = static_cast<u8>(m_places[jump.place] >> 8);
    }
    const HRiff riff = RiffCreate(RIFF_TYPE_SOUND);
    RiffChunkLockWrite(riff, SND_SCRIPT_CHUNK_NAMES)
        .Assign(reinterpret_cast<const u8*>(m_names.data()), static_cast<u32>(m_names.size() * sizeof(char16_t)));
    RiffChunkUnlockWrite(riff, SND_SCRIPT_CHUNK_NAMES);
    RiffChunkLockWrite(riff, SND_SCRIPT_CHUNK_CODE).Assign(code);
    RiffChunkUnlockWrite(riff, SND_SCRIPT_CHUNK_CODE);
    TArray<u8> file;
    RiffSerialize(riff, &file);
    HandleClose(riff);
    return {file.begin(), file.end()};
}
