#pragma once
#include <initializer_list>
#include <string_view>

#include "Base/Array.h"
#include "Base/Types.h"

// Text functions. Strings end with a zero unit; buffer sizes count characters with the terminator, and
// whatever doesn't fit is cut, never refused. 16-bit text is UTF-16; 8-bit text is in the user's code
// page. UTF-16 is taken unit by unit. All functions are re-entrant.

constexpr u32 STR_ALL = 0xFFFFFFFF;  // "maxChars": no limit

// ---- Formatting ----
// Conversions as in C: %d %u %x %X %p %c %f %s, with flags, width and precision. Every argument knows
// its own type, so a wrong conversion prints oddly but never reads astray; %s and %S both print 8-bit
// and 16-bit text.
class CStrArg {
public:
    enum EKind : u8 { INTEGER, UNSIGNED, FLOAT, TEXT8, TEXT16, POINTER };
    CStrArg(bool v) : m_kind(UNSIGNED), m_bytes(4), m_u(v) {}
    CStrArg(char v) : m_kind(INTEGER), m_bytes(1), m_i(v) {}
    CStrArg(char16_t v) : m_kind(UNSIGNED), m_bytes(2), m_u(v) {}
    CStrArg(int v) : m_kind(INTEGER), m_bytes(4), m_i(v) {}
    CStrArg(long v) : m_kind(INTEGER), m_bytes(8), m_i(v) {}
    CStrArg(long long v) : m_kind(INTEGER), m_bytes(8), m_i(v) {}
    CStrArg(unsigned v) : m_kind(UNSIGNED), m_bytes(4), m_u(v) {}
    CStrArg(unsigned long v) : m_kind(UNSIGNED), m_bytes(8), m_u(v) {}
    CStrArg(unsigned long long v) : m_kind(UNSIGNED), m_bytes(8), m_u(v) {}
    CStrArg(double v) : m_kind(FLOAT), m_bytes(8), m_f(v) {}
    CStrArg(const char* v) : m_kind(TEXT8), m_bytes(8), m_text8(v) {}
    CStrArg(const char16_t* v) : m_kind(TEXT16), m_bytes(8), m_text16(v) {}
    CStrArg(const void* v) : m_kind(POINTER), m_bytes(8), m_pointer(v) {}

    EKind m_kind;
    u8 m_bytes;
    union {
        i64 m_i;
        u64 m_u;
        f64 m_f;
        const char* m_text8;
        const char16_t* m_text16;
        const void* m_pointer;
    };
};
using StrArgs = std::initializer_list<CStrArg>;

// Answer the length written, or chars - 1 when the text was cut.
u32 StrPrintfV(char* buffer, u32 chars, const char* format, StrArgs args);
u32 StrPrintfV(char16_t* buffer, u32 chars, const char16_t* format, StrArgs args);
u32 StrPrintfV(char16_t* buffer, u32 chars, const char* format, StrArgs args);  // keeps what the code page lacks
template <class C, class... Args>
u32 StrPrintf(C* buffer, u32 chars, const C* format, const Args&... args) {
    return StrPrintfV(buffer, chars, format, {CStrArg(args)...});
}
template <class C, std::size_t N, class... Args>
u32 StrPrintf(C (&buffer)[N], const C* format, const Args&... args) {
    return StrPrintfV(buffer, N, format, {CStrArg(args)...});
}

// A growable string's count includes its terminator.
void StrAppendPrintfV(TArray<char>& string, const char* format, StrArgs args);
void StrAppendPrintfV(TArray<char16_t>& string, const char16_t* format, StrArgs args);
template <class C, class... Args>
void StrAppendPrintf(TArray<C>& string, const C* format, const Args&... args) {
    StrAppendPrintfV(string, format, {CStrArg(args)...});
}

// ---- Length, search, comparison ----
u32 StrLen(const char* str);
u32 StrLen(const char16_t* str);
u32 StrBytes(const char* str);  // with the terminator
u32 StrBytes(const char16_t* str);
const char* StrChr(const char* str, char ch, u32 maxChars = STR_ALL);
const char16_t* StrChr(const char16_t* str, char16_t ch, u32 maxChars = STR_ALL);
const char* StrRChr(const char* str, char ch);
const char16_t* StrRChr(const char16_t* str, char16_t ch);
i32 StrCmp(const char* str1, const char* str2, u32 maxChars = STR_ALL);
i32 StrCmp(const char16_t* str1, const char16_t* str2, u32 maxChars = STR_ALL);
i32 StrCmpI(const char* str1, const char* str2, u32 maxChars = STR_ALL);  // A-Z as a-z
i32 StrCmpI(const char16_t* str1, const char16_t* str2, u32 maxChars = STR_ALL);
const char* StrStr(const char* str, const char* sub);
const char16_t* StrStr(const char16_t* str, const char16_t* sub);
const char* StrStrI(const char* str, const char* sub);
const char16_t* StrStrI(const char16_t* str, const char16_t* sub);

// ---- Copying ----
void StrCopy(char* dst, const char* src, u32 dstChars);
void StrCopy(char16_t* dst, const char16_t* src, u32 dstChars);
u32 StrCopyCount(char16_t* dst, const char16_t* src, u32 dstChars);  // answers the characters copied
void StrCopyLower(char16_t* dst, const char16_t* src, u32 dstChars);
void StrLower(char16_t* str, u32 maxChars);
void StrAppend(char* dst, const char* src, u32 dstChars);
void StrAppend(char16_t* dst, const char16_t* src, u32 dstChars);
char* StrDup(const char* src);  // freed with MemFree; null for null
char16_t* StrDup(const char16_t* src);
u32 StrFromU64(char* buffer, u32 chars, u64 value);
u32 StrFromU64(char16_t* buffer, u32 chars, u64 value);

// ---- Hashes for THash keys ----
u32 StrHash(const char* str, u32 maxChars = STR_ALL);
u32 StrHash(const char16_t* str, u32 maxChars = STR_ALL);
u32 StrHashI(const char16_t* str, u32 maxChars = STR_ALL);  // without regard to ASCII case

// Keys for THash over texts that somebody else keeps. The second doesn't tell upper from lower case.
struct StrKey {
    const char16_t* text;
    u32 GetHash() const { return StrHash(text); }
    bool operator==(const StrKey& other) const { return !StrCmp(text, other.text); }
};
struct StrKeyI {
    const char16_t* text;
    u32 GetHash() const { return StrHashI(text); }
    bool operator==(const StrKeyI& other) const { return !StrCmpI(text, other.text); }
};

// ---- Numbers ----
i32 StrToInt(const char* str, const char** end = nullptr, u32 base = 0);
i32 StrToInt(const char16_t* str, const char16_t** end = nullptr, u32 base = 0);
u32 StrToUnsigned(const char* str, const char** end = nullptr, u32 base = 0);
u32 StrToUnsigned(const char16_t* str, const char16_t** end = nullptr, u32 base = 0);
i64 StrToInt64(const char* str, const char** end = nullptr, u32 base = 0);
f32 StrToFloat(const char16_t* str, const char16_t** end = nullptr);
char StrHexDigit(u32 value);
bool StrParseHex(const char** cursor, u32 byteCount, u8* out, const char* separators);

struct Guid {
    u32 data1 = 0;
    u16 data2 = 0, data3 = 0;
    u8 data4[8] = {};
    bool operator==(const Guid&) const = default;
};
bool GuidFromString(Guid* guid, const char* text);
void GuidToString(const Guid& guid, u32 chars, char16_t* dst);

// ---- Words of a line ----
// A token in double quotes may hold separators when the quote is itself in the set of separators.
bool StrTokenize(const char16_t** cursor, char16_t* out, u32 outChars, const char16_t* separators);
bool StrTokenize(const char16_t** cursor, TArray<char16_t>* out, const char16_t* separators);

// ---- Encodings ----
u32 StrToUtf8(char* dst, const char16_t* src, u32 dstBytes);  // answer what was written, without the terminator
u32 StrUtf8Bytes(const char16_t* src, u32 maxChars = STR_ALL);
u32 StrFromUtf8(char16_t* dst, const char* src, u32 dstChars);
u32 StrFromUtf8(char16_t* dst, const char* src, u32 dstChars, u32 srcBytes);
u32 OsStrToAnsi(char* dst, const char16_t* src, u32 dstChars);
u32 OsStrToWide(char16_t* dst, const char* src, u32 dstChars);

// ---- Characters ----
char16_t CharToLower(char16_t c);
char16_t CharToLowerAscii(char16_t c);
char16_t CharToUpperAscii(char16_t c);
bool CharIsLetter(char16_t c);
i32 CharGetRange(char16_t c);  // index of its range, or -1

// Which languages write with an ideograph, and whether names may hold it; 0 for other characters.
enum ECjkFlags : u8 {
    CJK_FLAG_JAPANESE = 0x01,
    CJK_FLAG_KOREAN = 0x02,
    CJK_FLAG_TRADITIONAL = 0x04,
    CJK_FLAG_SIMPLIFIED = 0x08,
    CJK_FLAG_NAME = 0x40,
};
u8 CharGetCjkFlags(char16_t c);
