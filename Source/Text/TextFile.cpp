#include "Text/TextFile.h"

#include "Base/Crypt.h"

bool CTextFile::Load(std::span<const u8> data) {
    TextFileHeader header;
    if (data.size() < sizeof header) return false;
    std::memcpy(&header, data.data(), sizeof header);
    data = data.subspan(sizeof header);
    if (header.signature != TEXT_FILE_SIGNATURE || header.version != TEXT_FILE_VERSION || header.keyBytes > data.size())
        return false;

    TArray<u8> plain;
    if (header.keyBytes) {
        TArray<u8> key;
        CptKeyDerive(CPT_RC4, data.first(header.keyBytes), &key);
        const HCryptKey cipher = CptKeyCreate(CPT_RC4, key.Span());
        CptKeyCrypt(cipher, &plain, data.subspan(header.keyBytes));
        HandleClose(cipher);
        data = plain.Span();
    }

    const u32 offsetBytes = (header.count + 1u) * sizeof(u32);
    if (data.size() < offsetBytes) return false;
    m_offsets.SetCount(header.count + 1u);
    std::memcpy(m_offsets.Data(), data.data(), offsetBytes);
    data = data.subspan(offsetBytes);
    if (!std::is_sorted(m_offsets.begin(), m_offsets.end()) || *m_offsets.Top() > data.size() / sizeof(char16_t))
        return false;
    m_texts.SetCount(*m_offsets.Top());
    if (!m_texts.IsEmpty()) std::memcpy(m_texts.Data(), data.data(), m_texts.Count() * sizeof(char16_t));
    m_isEnciphered = header.keyBytes;
    return true;
}

std::u16string_view CTextFile::Get(u32 index) const {
    if (index + 1 >= m_offsets.Count()) return {};
    return {m_texts.Data() + m_offsets[index], m_offsets[index + 1] - m_offsets[index]};
}
