#pragma once
#include <string_view>

#include "Base/Array.h"

// String files: a header, then the material for a key when the rest is enciphered, count + 1 offsets in characters,
// and the texts one after the other. Two equal offsets mean that there is no text.

constexpr u32 TEXT_FILE_SIGNATURE = 0x54585451;  // "QTXT"
constexpr u16 TEXT_FILE_VERSION = 1;

struct TextFileHeader {
    u32 signature;
    u16 version;
    u16 count;
    u32 keyBytes;  // 0: the rest is plain, else it is RC4
};
static_assert(sizeof(TextFileHeader) == 12);

// Characters with a meaning inside these texts.
enum ETextUnit : char16_t {
    TEXT_UNIT_EMPTY = 0xE000,  // a text that shows nothing
    TEXT_UNIT_NUM1 = 0xE001,   // to 0xE006: a number
    TEXT_UNIT_TEXT1 = 0xE007,  // to 0xE009: a text
    TEXT_UNIT_MALE = 0xE00A,   // up to the next: what is said of a man
    TEXT_UNIT_FEMALE = 0xE00B,
    TEXT_UNIT_BOTH = 0xE00C,
};

class CTextFile {
public:
    bool Load(std::span<const u8> data);  // false when it is broken
    std::u16string_view Get(u32 index) const;
    bool IsEnciphered() const { return m_isEnciphered; }

private:
    TArray<u32> m_offsets;
    TArray<char16_t> m_texts;
    bool m_isEnciphered = false;
};
