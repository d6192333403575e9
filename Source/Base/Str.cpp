/*
 * Works on terminated strings of 8-bit and 16-bit characters: searching, comparing, bounded
 * copying, hashing, reading numbers, splitting lines, UTF-8 and classes of characters. Templates
 * in the unnamed namespace hold the algorithms for both widths, and many of the public functions
 * only forward to them. The bounded copies and conversions take the destination's size with the
 * terminator included, cut what doesn't fit and write nothing when the size is 0. The number
 * readers go through one parser and differ in how they treat signs and numbers that are too large.
 * Apart from one table built on first use there is no state.
 */
#include "Base/Str.h"

#include <array>
#include <cstdlib>
#include <limits>
#include <memory>

#include "Base/StrInternal.h"

namespace {

char Fold(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}
char16_t Fold(char16_t c) {
    return CharToLowerAscii(c);
}

template <class C>
u32 Length(const C* str) {
    const C* end = str;
    while (*end)
        ++end;
    return static_cast<u32>(end - str);
}

template <class C>
const C* FindChar(const C* str, C ch, u32 maxChars) {
    for (; maxChars; --maxChars, ++str) {
        // Compared before the check for the end, so a search for 0 finds the terminator. NextToken
        // relies on that to treat the end of a line as a separator.
        if (*str == ch) return str;
        if (!*str) break;
    }
    return nullptr;
}

template <class C>
const C* FindLastChar(const C* str, C ch) {
    // Unlike FindChar this stops before the terminator, so a search for 0 answers null.
    const C* found = nullptr;
    for (; *str; ++str)
        if (*str == ch) found = str;
    return found;
}

template <bool IGNORE_CASE, class C>
i32 Compare(const C* str1, const C* str2, u32 maxChars) {
    // Equal over maxChars characters counts as equal, whatever follows. Ignoring case compares the
    // lower-case forms, so '_' (95) sorts before 'A', which counts as 97.
    for (; maxChars; --maxChars, ++str1, ++str2) {
        const C a = IGNORE_CASE ? Fold(*str1) : *str1;
        const C b = IGNORE_CASE ? Fold(*str2) : *str2;
        if (a != b) return a > b ? 1 : -1;
        if (!a) break;
    }
    return 0;
}

template <bool IGNORE_CASE, class C>
const C* FindString(const C* str, const C* sub) {
    const u32 subLen = Length(sub);
    // An empty string is found at the very start, even of an empty one.
    if (!subLen) return str;
    for (; *str; ++str)
        if (!Compare<IGNORE_CASE>(str, sub, subLen)) return str;
    return nullptr;
}

// Answers the characters written without the terminator: "abcdef" into 4 characters gives "abc"
// and 3.
template <class C>
u32 Copy(C* dst, const C* src, u32 dstChars) {
    if (!dstChars) return 0;
    u32 count = 0;
    for (; count + 1 < dstChars && src[count]; ++count)
        dst[count] = src[count];
    dst[count] = 0;
    return count;
}

template <class C>
void Append(C* dst, const C* src, u32 dstChars) {
    if (!dstChars) return;
    u32 used = 0;
    while (used < dstChars && dst[used])
        ++used;
    if (used == dstChars) --used;  // the buffer was full to the brim: cut it
    // At least one character is left here, so Copy can always set the terminator.
    Copy(dst + used, src, dstChars - used);
}

template <class C>
u32 PrintU64(C* buffer, u32 chars, u64 value) {
    if (!chars) return 0;
    // The largest u64 has 20 digits. They are made from the last to the first, and the do loop
    // gives 0 its one digit.
    C digits[20];
    u32 first = arrsize(digits);
    do {
        digits[--first] = static_cast<C>('0' + value % 10);
        value /= 10;
    } while (value);
    // When the buffer is too small the leading digits stay: 12345 into 4 characters gives "123".
    const u32 count = std::min(arrsize(digits) - first, chars - 1);
    std::copy_n(digits + first, count, buffer);
    buffer[count] = 0;
    return count;
}

// ---- Hashes ----

constexpr u32 HASH_KEYS[16] = {0x92B9A528, 0x25D4FC88, 0xEDCBEFB8, 0x51063A80, 0x91341C61, 0x0261229D,
                               0x726F48ED, 0xCE1C088C, 0x76253EB5, 0x31E3A0DE, 0xA2AAD215, 0xCA7D6D27,
                               0xA5F98970, 0x0541C365, 0x3C14FF04, 0x5056AF4F};

// The order of the characters counts, because h shifts with each one and its low four bits choose
// the next key. An empty string gives the start value of r.
template <class C, class Map>
u32 HashText(const C* str, u32 maxChars, const Map& map) {
    u32 h = 0xE2C15C9D;
    u32 r = 0x325D1EAE;
    u32 a = 0x2170A28A;
    for (; maxChars && *str; --maxChars, ++str) {
        h = static_cast<u32>(map(*str)) ^ (h << 3);  // 8-bit characters enter with their sign
        a += HASH_KEYS[h & 15];
        r ^= a + h;
    }
    return r;
}

// ---- Numbers ----

template <class C>
bool IsSpace(C c) {
    return c == ' ' || (c >= 9 && c <= 13);
}

template <class C>
u32 DigitValue(C c) {
    if (c >= '0' && c <= '9') return static_cast<u32>(c - '0');
    const C lower = Fold(c);
    if (lower >= 'a' && lower <= 'z') return static_cast<u32>(lower - 'a' + 10);
    // Above every digit up to base 36, so comparing with the base is the only test a caller needs.
    return 36;
}

struct ParsedInteger {
    // Without the sign, and meaningless once isTooLarge is set.
    u64 magnitude = 0;
    bool isNegative = false;
    bool isTooLarge = false;
};

template <class C>
ParsedInteger ParseInteger(const C* str, const C** end, u32 base) {
    ParsedInteger result;
    const C* cursor = str;
    // Stays at the start of the string, blanks and sign included, when no digit follows.
    if (end) *end = str;
    while (IsSpace(*cursor))
        ++cursor;
    if (*cursor == '-' || *cursor == '+') result.isNegative = *cursor++ == '-';
    // The prefix counts only with a hex digit behind it: "0x1F" is 31, but of "0xg" only the "0"
    // is read and the end lies at the x.
    const bool isHex = cursor[0] == '0' && (cursor[1] == 'x' || cursor[1] == 'X') && DigitValue(cursor[2]) < 16;
    if ((base == 0 || base == 16) && isHex) {
        cursor += 2;
        base = 16;
    } else if (base == 0) {
        // Base 0 follows the C notation: "017" is 15, "17" is 17.
        base = *cursor == '0' ? 8 : 10;
    }
    bool any = false;
    // Goes on after an overflow, so that `end` still lands behind the whole number.
    for (u32 digit; (digit = DigitValue(*cursor)) < base; ++cursor) {
        any = true;
        u64 scaled;
        if (__builtin_mul_overflow(result.magnitude, u64{base}, &scaled) ||
            __builtin_add_overflow(scaled, u64{digit}, &result.magnitude))
            result.isTooLarge = true;
    }
    if (end && any) *end = cursor;
    return result;
}

template <class I, class C>
I ReadSigned(const C* str, const C** end, u32 base) {
    const ParsedInteger number = ParseInteger(str, end, base);
    // A negative number may be larger by one: for i32 the limit is 2147483647, or 2147483648 with
    // a minus. Beyond that the result is the nearest end of the range.
    const u64 limit = static_cast<u64>(std::numeric_limits<I>::max()) + number.isNegative;
    if (number.isTooLarge || number.magnitude > limit)
        return number.isNegative ? std::numeric_limits<I>::min() : std::numeric_limits<I>::max();
    return static_cast<I>(number.isNegative ? 0 - number.magnitude : number.magnitude);
}

template <class C>
u32 ReadUnsigned(const C* str, const C** end, u32 base) {
    const ParsedInteger number = ParseInteger(str, end, base);
    if (number.isTooLarge || number.magnitude > 0xFFFFFFFF) return 0xFFFFFFFF;
    // A minus wraps around, as with strtoul: "-1" gives 4294967295.
    return static_cast<u32>(number.isNegative ? 0 - number.magnitude : number.magnitude);
}

// ---- Words of a line ----

// Finds the next token; answers whether there is one. `cursor` moves past it.
bool NextToken(const char16_t** cursor, const char16_t* separators, const char16_t** token, u32* tokenChars) {
    ASSERT(cursor && *cursor);
    ASSERT(separators);
    const auto isSeparator = [&](char16_t c) { return StrChr(separators, c) != nullptr; };  // the terminator is one
    const char16_t* at = *cursor;
    bool isQuoted = false;
    // A quote opens a quoted token only when it is among the separators, and then ends the
    // skipping, so that blanks right behind it belong to the token.
    while (*at && !isQuoted && isSeparator(*at))
        isQuoted = *at++ == u'"';
    *token = at;
    // A quoted token runs over separators up to the closing quote or the end of the line. With
    // blank and quote as separators, "a b" in quotes is one token.
    while (!isSeparator(*at) || (isQuoted && *at && *at != u'"'))
        ++at;
    *tokenChars = static_cast<u32>(at - *token);
    if (isQuoted && *at == u'"') ++at;
    *cursor = at;
    // An empty pair of quotes is a token; without quotes, no characters means that the line has
    // ended.
    return *tokenChars || isQuoted;
}

// ---- UTF-8 ----

u32 Utf8Bytes(char16_t c) {
    // Each 16-bit unit is taken by itself, so the two halves of a surrogate pair count three bytes
    // each.
    return c < 0x80 ? 1 : c < 0x800 ? 2 : 3;
}

struct CharRange {
    char16_t first, last;
};
// Must stay in ascending order without overlaps for FindRange. CharGetRange answers the index, so
// a range put in between changes the answers for all behind it.
constexpr CharRange CHAR_RANGES[] = {
    {0x0000, 0x001F}, {0x0020, 0x007E}, {0x00A1, 0x017F}, {0x0391, 0x045F}, {0x2010, 0x20B5}, {0x2100, 0x266A},
    {0x3000, 0x301F}, {0x3041, 0x3094}, {0x30A1, 0x30FE}, {0x3105, 0x3129}, {0x3131, 0x318E}, {0x4E00, 0x9FA5},
    {0xAC00, 0xD7A3}, {0xF900, 0xFA6A}, {0xFF01, 0xFF64}, {0xFF65, 0xFF9F}, {0xFFE0, 0xFFE6},
};
constexpr CharRange LETTER_RANGES[] = {
    {u'A', u'Z'},     {u'a', u'z'},     {0x00C0, 0x017F}, {0x0391, 0x045F}, {0x3041, 0x3094},
    {0x30A1, 0x30FE}, {0x3105, 0x3129}, {0x3131, 0x318E}, {0x4E00, 0x9FA5}, {0xAC00, 0xD7A3},
    {0xF900, 0xFA6A}, {0xFF21, 0xFF3A}, {0xFF41, 0xFF5A},
};

i32 FindRange(std::span<const CharRange> ranges, char16_t c) {
    // Finds the first range that doesn't end before c, then checks that it has begun: 0x0080
    // arrives at the one from 0x00A1 and gives -1.
    const auto found = std::lower_bound(ranges.begin(), ranges.end(), c,
                                        [](const CharRange& range, char16_t value) { return range.last < value; });
    return found != ranges.end() && c >= found->first ? static_cast<i32>(found - ranges.begin()) : -1;
}

}  // namespace

u32 StrLen(const char* str) {
    return static_cast<u32>(std::strlen(str));
}
u32 StrLen(const char16_t* str) {
    return Length(str);
}
// The memory the string takes, terminator included; StrDup copies that many bytes.
u32 StrBytes(const char* str) {
    return StrLen(str) + 1;
}
u32 StrBytes(const char16_t* str) {
    return 2 * (StrLen(str) + 1);
}
const char* StrChr(const char* str, char ch, u32 maxChars) {
    return FindChar(str, ch, maxChars);
}
const char16_t* StrChr(const char16_t* str, char16_t ch, u32 maxChars) {
    return FindChar(str, ch, maxChars);
}
const char* StrRChr(const char* str, char ch) {
    return FindLastChar(str, ch);
}
const char16_t* StrRChr(const char16_t* str, char16_t ch) {
    return FindLastChar(str, ch);
}
i32 StrCmp(const char* str1, const char* str2, u32 maxChars) {
    return Compare<false>(str1, str2, maxChars);
}
i32 StrCmp(const char16_t* str1, const char16_t* str2, u32 maxChars) {
    return Compare<false>(str1, str2, maxChars);
}
i32 StrCmpI(const char* str1, const char* str2, u32 maxChars) {
    return Compare<true>(str1, str2, maxChars);
}
i32 StrCmpI(const char16_t* str1, const char16_t* str2, u32 maxChars) {
    return Compare<true>(str1, str2, maxChars);
}
const char* StrStr(const char* str, const char* sub) {
    return FindString<false>(str, sub);
}
const char16_t* StrStr(const char16_t* str, const char16_t* sub) {
    return FindString<false>(str, sub);
}
const char* StrStrI(const char* str, const char* sub) {
    return FindString<true>(str, sub);
}
const char16_t* StrStrI(const char16_t* str, const char16_t* sub) {
    return FindString<true>(str, sub);
}

void StrCopy(char* dst, const char* src, u32 dstChars) {
    Copy(dst, src, dstChars);
}
void StrCopy(char16_t* dst, const char16_t* src, u32 dstChars) {
    Copy(dst, src, dstChars);
}
u32 StrCopyCount(char16_t* dst, const char16_t* src, u32 dstChars) {
    return Copy(dst, src, dstChars);
}
void StrCopyLower(char16_t* dst, const char16_t* src, u32 dstChars) {
    Copy(dst, src, dstChars);
    StrLower(dst, dstChars);
}
void StrLower(char16_t* str, u32 maxChars) {
    // maxChars is the size of the buffer, so its last place, which can only hold the terminator,
    // isn't touched.
    for (; maxChars > 1 && *str; --maxChars, ++str)
        *str = CharToLowerAscii(*str);
}
void StrAppend(char* dst, const char* src, u32 dstChars) {
    Append(dst, src, dstChars);
}
void StrAppend(char16_t* dst, const char16_t* src, u32 dstChars) {
    Append(dst, src, dstChars);
}
char* StrDup(const char* src) {
    // Null stays null, so an absent string can be duplicated without a check.
    return src ? static_cast<char*>(MemDup(src, StrBytes(src))) : nullptr;
}
char16_t* StrDup(const char16_t* src) {
    return src ? static_cast<char16_t*>(MemDup(src, StrBytes(src))) : nullptr;
}
u32 StrFromU64(char* buffer, u32 chars, u64 value) {
    return PrintU64(buffer, chars, value);
}
u32 StrFromU64(char16_t* buffer, u32 chars, u64 value) {
    return PrintU64(buffer, chars, value);
}

// ASCII text hashes the same in both widths. Other characters don't: 0xE4 enters as 0xFFFFFFE4
// from 8 bits and as 0xE4 from 16.
u32 StrHash(const char* str, u32 maxChars) {
    return HashText(str, maxChars, [](char c) { return static_cast<i32>(c); });
}
u32 StrHash(const char16_t* str, u32 maxChars) {
    return HashText(str, maxChars, [](char16_t c) { return c; });
}
// Gives what StrHash gives for the text in ASCII capitals; other letters keep their case.
u32 StrHashI(const char16_t* str, u32 maxChars) {
    return HashText(str, maxChars, CharToUpperAscii);
}

i32 StrToInt(const char* str, const char** end, u32 base) {
    return ReadSigned<i32>(str, end, base);
}
i32 StrToInt(const char16_t* str, const char16_t** end, u32 base) {
    return ReadSigned<i32>(str, end, base);
}
u32 StrToUnsigned(const char* str, const char** end, u32 base) {
    return ReadUnsigned(str, end, base);
}
u32 StrToUnsigned(const char16_t* str, const char16_t** end, u32 base) {
    return ReadUnsigned(str, end, base);
}
i64 StrToInt64(const char* str, const char** end, u32 base) {
    return ReadSigned<i64>(str, end, base);
}

// Copies the number into 8-bit characters and leaves the conversion to strtod. The syntax is
// checked here, so only digits, one point, a sign and an exponent ever get there.
f32 StrToFloat(const char16_t* str, const char16_t** end) {
    char number[512];  // digits beyond it can't change a float
    u32 length = 0;
    bool hasDigits = false;
    const char16_t* at = str;
    const auto take = [&] {
        // The last 16 places stay free for the exponent, at most "e-9999", and the terminator. The
        // cursor moves on even when a character isn't stored.
        if (length < sizeof number - 16) number[length++] = static_cast<char>(*at);
        ++at;
    };
    const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
    const auto takeDigits = [&] {
        for (; isDigit(*at); hasDigits = true)
            take();
    };
    if (end) *end = str;
    while (IsSpace(*at))
        ++at;
    if (*at == u'-' || *at == u'+') take();
    takeDigits();
    if (*at == u'.') {
        take();
        takeDigits();
    }
    // A lone sign or point is no number: the answer is 0 and `end` stays at the start.
    if (!hasDigits) return 0;
    if (*at == u'e' || *at == u'E') {
        const u32 signs = at[1] == u'-' || at[1] == u'+';
        // An e without digits isn't part of the number: "2e+" gives 2 and the end lies at the e.
        if (isDigit(at[1 + signs])) {
            // Capped at 9999 while it is read, so a long row of digits can't overflow it; a
            // float's range ends far below that.
            i32 exponent = 0;
            const bool isNegative = at[1] == u'-';
            for (at += 1 + signs; isDigit(*at); ++at)
                exponent = std::min(exponent * 10 + (*at - u'0'), 9999);
            length += StrPrintf(number + length, static_cast<u32>(sizeof number - length), "e%d",
                                isNegative ? -exponent : exponent);
        }
    }
    number[length] = 0;
    if (end) *end = at;
    return static_cast<f32>(std::strtod(number, nullptr));
}

char StrHexDigit(u32 value) {
    return "0123456789ABCDEF"[value & 15];
}

// Reads exactly 2 * byteCount digits and ignores what follows. On failure the cursor stays, but
// `out` may hold the bytes read so far.
bool StrParseHex(const char** cursor, u32 byteCount, u8* out, const char* separators) {
    const char* at = *cursor;
    if (at[0] == '0' && (at[1] == 'x' || at[1] == 'X')) at += 2;
    u32 value = 0;
    for (u32 digits = 0; digits < 2 * byteCount; ++at) {
        const u32 digit = DigitValue(*at);
        if (digit < 16) {
            value = value << 4 | digit;
            // Every second digit completes a byte, and the cast drops the older ones: "1A2B" gives
            // 0x1A, then 0x2B out of 0x1A2B.
            if (++digits % 2 == 0) out[digits / 2 - 1] = static_cast<u8>(value);
        } else if (!*at || !separators || !StrChr(separators, *at)) {
            // Separators may stand anywhere, even within a byte. The terminator is tested first,
            // since StrChr would find it in any list.
            return false;
        }
    }
    *cursor = at;
    return true;
}

bool GuidFromString(Guid* guid, const char* text) {
    *guid = {};
    u8 bytes[16];
    // The digits go to a local buffer first, so after a failure the result is all zero and not
    // half filled. Braces around the text are refused.
    if (!StrParseHex(&text, sizeof bytes, bytes, "-")) return false;
    // The text has the highest byte first, so the numbers are put together that way; the last
    // eight bytes keep their order.
    guid->data1 = u32{bytes[0]} << 24 | u32{bytes[1]} << 16 | u32{bytes[2]} << 8 | bytes[3];
    guid->data2 = static_cast<u16>(bytes[4] << 8 | bytes[5]);
    guid->data3 = static_cast<u16>(bytes[6] << 8 | bytes[7]);
    std::copy_n(bytes + 8, 8, guid->data4);
    return true;
}

void GuidToString(const Guid& guid, u32 chars, char16_t* dst) {
    const u8* d = guid.data4;
    // Writes 36 characters, so the whole text needs room for 37.
    StrPrintf(dst, chars, u"%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X", guid.data1, guid.data2, guid.data3, d[0],
              d[1], d[2], d[3], d[4], d[5], d[6], d[7]);
}

bool StrTokenize(const char16_t** cursor, char16_t* out, u32 outChars, const char16_t* separators) {
    ASSERT(out);
    ASSERT(outChars);
    const char16_t* token;
    u32 tokenChars;
    const bool found = NextToken(cursor, separators, &token, &tokenChars);
    // Too long a token is cut, though the cursor has passed all of it. When there is none, `out`
    // becomes an empty string.
    Copy(out, token, std::min(tokenChars + 1, outChars));
    return found;
}

bool StrTokenize(const char16_t** cursor, TArray<char16_t>* out, const char16_t* separators) {
    ASSERT(!out->Count());
    const char16_t* token;
    u32 tokenChars;
    if (!NextToken(cursor, separators, &token, &tokenChars)) return false;
    out->Append(token, tokenChars);
    // The array's count includes this terminator. When no token is found, the array stays empty.
    out->Add(0);
    return true;
}

u32 StrToUtf8(char* dst, const char16_t* src, u32 dstBytes) {
    if (!dstBytes) return 0;
    u32 written = 0;
    for (; *src; ++src) {
        const char16_t c = *src;
        const u32 bytes = Utf8Bytes(c);
        // Stops before a character that doesn't fit whole, and keeps a byte for the terminator.
        if (written + bytes >= dstBytes) break;
        char* out = dst + written;
        if (bytes == 1) {
            out[0] = static_cast<char>(c);
        } else if (bytes == 2) {
            out[0] = static_cast<char>(0xC0 | c >> 6);
            out[1] = static_cast<char>(0x80 | (c & 0x3F));
        } else {
            // Four, six and six bits: 0x20AC becomes E2 82 AC.
            out[0] = static_cast<char>(0xE0 | c >> 12);
            out[1] = static_cast<char>(0x80 | (c >> 6 & 0x3F));
            out[2] = static_cast<char>(0x80 | (c & 0x3F));
        }
        written += bytes;
    }
    dst[written] = 0;
    return written;
}

u32 StrUtf8Bytes(const char16_t* src, u32 maxChars) {
    // Starts with the terminator, so the result is the size StrToUtf8 needs for the same text.
    u32 bytes = 1;
    for (; maxChars && *src; --maxChars, ++src)
        bytes += Utf8Bytes(*src);
    return bytes;
}

u32 StrFromUtf8(char16_t* dst, const char* src, u32 dstChars) {
    return StrFromUtf8(dst, src, dstChars, STR_ALL);
}

u32 StrFromUtf8(char16_t* dst, const char* src, u32 dstChars, u32 srcBytes) {
    if (!dstChars) return 0;
    u32 written = 0;
    while (written + 1 < dstChars && srcBytes && *src) {
        const u8 lead = static_cast<u8>(*src++);
        --srcBytes;
        // Characters of four bytes don't fit into one unit. Their lead byte is skipped here and
        // the bytes that follow it in the next turns, so they leave nothing behind.
        if (lead >= 0xF0 || (lead & 0xC0) == 0x80) continue;
        u32 follow = lead < 0x80 ? 0 : lead < 0xE0 ? 1 : 2;
        u32 unit = follow == 0 ? lead : follow == 1 ? lead & 0x1F : lead & 0x0F;
        // Each following byte adds six bits: E2 82 AC goes from 0x2 over 0x82 to 0x20AC.
        for (; follow && srcBytes && *src; --follow, --srcBytes, ++src)
            if ((*src & 0xC0) == 0x80) unit = unit << 6 | (*src & 0x3F);
        // The text ended within a character, which is left out.
        if (follow) break;
        dst[written++] = static_cast<char16_t>(unit);
    }
    dst[written] = 0;
    return written;
}

u32 OsStrToAnsi(char* dst, const char16_t* src, u32 dstChars) {
    ASSERT(dst);
    ASSERT(dstChars != STR_ALL);
    if (!dstChars) return 0;
    u32 written = 0;
    // One less than the buffer holds, so that the terminator has its place.
    Transcode<char>(src, dstChars - 1, [&](char c) { dst[written++] = c; });
    dst[written] = 0;
    return written;
}

u32 OsStrToWide(char16_t* dst, const char* src, u32 dstChars) {
    ASSERT(dst);
    ASSERT(dstChars != STR_ALL);
    if (!dstChars) return 0;
    u32 written = 0;
    Transcode<char16_t>(src, dstChars - 1, [&](char16_t c) { dst[written++] = c; });
    dst[written] = 0;
    return written;
}

char16_t CharToLower(char16_t c) {
    const bool isUpper = (c >= u'A' && c <= u'Z') || (c >= 0xC0 && c <= 0xD6) || (c >= 0xD9 && c <= 0xDD);
    return static_cast<char16_t>(isUpper ? c + 32 : c);
}
char16_t CharToLowerAscii(char16_t c) {
    return static_cast<char16_t>(c >= u'A' && c <= u'Z' ? c + 32 : c);
}
char16_t CharToUpperAscii(char16_t c) {
    return static_cast<char16_t>(c >= u'a' && c <= u'z' ? c - 32 : c);
}
bool CharIsLetter(char16_t c) {
    return FindRange(LETTER_RANGES, c) >= 0;
}
// The index of the range in CHAR_RANGES, or -1 for a character outside all of them.
i32 CharGetRange(char16_t c) {
    return FindRange(CHAR_RANGES, c);
}

u8 CharGetCjkFlags(char16_t c) {
    constexpr char16_t FIRST = 0x4E00;
    constexpr char16_t LAST = 0x9FA5;
    using Flags = std::array<u8, LAST - FIRST + 1>;
    // An ideograph belongs to a language when the language's character set holds it.
    static const Flags flags = [] {
        constexpr std::pair<u32, u8> SETS[] = {{PLAT_CODE_PAGE_JAPANESE, CJK_FLAG_JAPANESE},
                                               {PLAT_CODE_PAGE_KOREAN, CJK_FLAG_KOREAN},
                                               {PLAT_CODE_PAGE_TRADITIONAL, CJK_FLAG_TRADITIONAL},
                                               {PLAT_CODE_PAGE_GB2312, CJK_FLAG_SIMPLIFIED}};
        // Built once, on the first call; later calls only look up one of the 20902 entries.
        Flags all{};
        for (const auto& [page, flag] : SETS) {
            const auto codePage = std::make_unique<CPlatCodePage>(page);
            for (u32 i = 0; i < all.size(); ++i) {
                char bytes[2];
                // Two bytes mean that the code page has the ideograph. One found in several sets
                // collects all their flags, and any set at all gives CJK_FLAG_NAME.
                if (codePage->Encode(static_cast<char16_t>(FIRST + i), bytes) == 2) all[i] |= flag | CJK_FLAG_NAME;
            }
        }
        return all;
    }();
    return c >= FIRST && c <= LAST ? flags[c - FIRST] : 0;
}
