/*
 * Writes string ids with their parameters as 16-bit words and reads them back. Numbers are split
 * into digits, the highest first, and each digit is shifted up by VALUE_BASE, so that no value can
 * be mistaken for the final 0, a parameter kind or CONCAT. Appending turns the final 0 of a buffer
 * into CONCAT and closes it anew. Reading takes off one string at a time, and validation runs the
 * same reader over the text and over the coded texts nested in it.
 */
#include "Base/CodedText.h"

#include "Base/Str.h"

// Words below VALUE_BASE say what comes next; all others are values that count from it. A string id is two
// values. Each parameter is its kind, then three values for a number, or the length and as many units for a text.

namespace {

constexpr u32 VALUE_BASE = 16;
constexpr char16_t CONCAT = 13;  // between two strings
constexpr u32 ID_RADIX = 4096;
constexpr u32 NUMBER_BITS = 11;  // of each value of a number
constexpr u32 NUMBER_VALUES = 3;
// The largest value that still fits a 16-bit word once VALUE_BASE is added.
constexpr u32 MAX_LENGTH = 0xFFFF - VALUE_BASE;
constexpr u32 EMPTY_STRING = 1;
constexpr u32 MAX_DEPTH = 16;  // what is nested deeper isn't shown, and so may be anything

char16_t ToWord(u32 value) {
    return static_cast<char16_t>(value + VALUE_BASE);
}

void AppendParam(TArray<char16_t>& buffer, const TextParam& param) {
    ASSERT(param.kind && param.kind < TEXT_PARAM_TERM);
    buffer.Add(static_cast<char16_t>(param.kind));
    if (param.kind < TEXT_STR1) {
        ASSERT(!param.text);
        constexpr u32 MASK = (1 << NUMBER_BITS) - 1;
        // The shift is lowered before use and runs through 22, 11 and 0. The number 5 becomes the
        // values 0, 0, 5 and so the words 16, 16, 21.
        for (u32 shift = NUMBER_BITS * NUMBER_VALUES; shift;)
            buffer.Add(ToWord(param.number >> (shift -= NUMBER_BITS) & MASK));
        return;
    }
    ASSERT(param.text);
    ASSERT(param.kind < TEXT_CODED1 || TextValidateCoded(param.text));
    u32 length = StrLen(param.text);
    // A plain text may be cut, but a cut coded text could be broken, so one that is too long is
    // left empty.
    if (length > MAX_LENGTH) length = param.kind < TEXT_CODED1 ? MAX_LENGTH : 0;
    buffer.Add(ToWord(length));
    buffer.Append(param.text, length);
}

bool ReadValues(std::u16string_view* text, u32 count, u32 radix, u32* value) {
    if (text->size() < count) return false;
    u64 sum = 0;
    for (u32 i = 0; i < count; ++i) {
        const u32 word = (*text)[i];
        // The first digit may exceed the radix, as ToWord accepts larger ones for high string ids.
        // The later digits may not, and the test of the sum catches what exceeds 32 bits.
        if (word < VALUE_BASE || (i && word >= VALUE_BASE + radix)) return false;
        sum = sum * radix + (word - VALUE_BASE);
    }
    if (sum > 0xFFFFFFFF) return false;
    *value = static_cast<u32>(sum);
    text->remove_prefix(count);
    return true;
}

bool ReadParam(std::u16string_view* text, CodedString* string) {
    const u32 kind = text->front();
    text->remove_prefix(1);
    string->given |= 1u << kind;
    if (kind < TEXT_STR1) return ReadValues(text, NUMBER_VALUES, 1 << NUMBER_BITS, &string->numbers[kind - TEXT_NUM1]);
    u32 length;
    if (!ReadValues(text, 1, 0, &length) || length > text->size()) return false;
    // Plain and coded kinds share the places: TEXT_STR2 (8) and TEXT_CODED2 (11) both give 1.
    const u32 place = (kind - TEXT_STR1) % TEXT_PLACES;
    // The later of two parameters for the same place holds.
    string->given &= ~(1u << (TEXT_STR1 + place) | 1u << (TEXT_CODED1 + place)) | 1u << kind;
    // A view into the caller's words, valid only as long as they are.
    string->texts[place] = text->substr(0, length);
    text->remove_prefix(length);
    return true;
}

bool IsValid(std::u16string_view text, u32 depth) {
    if (depth == MAX_DEPTH) return true;
    CodedString string;
    while (TextReadCoded(&text, &string)) {
        for (u32 place = 0; place < TEXT_PLACES; ++place) {
            const std::u16string_view nested = string.texts[place];
            if (string.given >> (TEXT_CODED1 + place) & 1 && !nested.empty() && !IsValid(nested, depth + 1))
                return false;
        }
    }
    // The loop also ends at a broken string, but then TextReadCoded has left the text as it was,
    // so only a complete read gets to empty.
    return text.empty();
}

}  // namespace

bool TextReadCoded(std::u16string_view* codedText, CodedString* string) {
    if (codedText->empty()) return false;
    std::u16string_view rest = *codedText;
    *string = {};
    if (!ReadValues(&rest, 2, ID_RADIX, &string->stringId)) return false;
    // Ends at CONCAT, which has the same number as TEXT_PARAM_TERM, or at a word that the test
    // below refuses.
    while (!rest.empty() && rest.front() < TEXT_PARAM_TERM) {
        if (!rest.front() || !ReadParam(&rest, string)) return false;
    }
    if (!rest.empty()) {
        // CONCAT must have another string behind it.
        if (rest.front() != CONCAT || rest.size() == 1) return false;
        rest.remove_prefix(1);
    }
    *codedText = rest;
    return true;
}

bool TextValidateCoded(const char16_t* codedText) {
    return *codedText && IsValid(codedText, 0);
}

void TextAppendIdArgsToBuffer(TArray<char16_t>& buffer, u32 stringId, TextParams params) {
    // A buffer that isn't empty must end with its 0, which is overwritten here.
    if (!buffer.IsEmpty()) *buffer.Top() = CONCAT;
    ASSERT(stringId / ID_RADIX <= MAX_LENGTH);
    // Id 1635 gives the values 0 and 1635, stored as the words 16 and 1651.
    buffer.Add(ToWord(stringId / ID_RADIX));
    buffer.Add(ToWord(stringId % ID_RADIX));
    for (const TextParam& param : params)
        AppendParam(buffer, param);
    buffer.Add(0);
}

void TextAppendIdToBuffer(TArray<char16_t>& buffer, u32 stringId) {
    TextAppendIdArgsToBuffer(buffer, stringId, {});
}

void TextAppendCodedToBuffer(TArray<char16_t>& buffer, const char16_t* codedText) {
    ASSERT(TextValidateCoded(codedText));
    if (!buffer.IsEmpty()) *buffer.Top() = CONCAT;
    // The 1 brings the closing 0 along. The text must not lie in the buffer itself, whose own 0 is
    // already gone.
    buffer.Append(codedText, StrLen(codedText) + 1);
}

void TextEncodeIdArgsToBuffer(TArray<char16_t>& buffer, u32 stringId, TextParams params) {
    buffer.Truncate(0);
    TextAppendIdArgsToBuffer(buffer, stringId, params);
}

void TextEncodeIdToBuffer(TArray<char16_t>& buffer, u32 stringId) {
    TextEncodeIdArgsToBuffer(buffer, stringId, {});
}
