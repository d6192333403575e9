#pragma once
#include <initializer_list>
#include <string_view>
#include <type_traits>

#include "Base/Array.h"

// Coded texts: strings of the game by their ids, with parameters, one after the other. Servers send these
// instead of sentences, and the reader's own language makes the sentence (Text/TextApi.h). A coded text is an
// array of 16-bit words that ends with a 0. In a buffer it is counted with its 0; an empty buffer is none.
//
//   TextEncodeIdArgsToBuffer(name, 1635, {{TEXT_NUM1, 5}, {TEXT_CODED1, TextEncodeId(1638)}});
//
// What comes from a server, a file or an archive is tested with TextValidateCoded before anything else is done
// with it.

enum ETextParam : u32 {  // numbers and texts fill places of their own: NUM1 is another place than STR1
    TEXT_NUM1 = 1,
    TEXT_NUM2,
    TEXT_NUM3,
    TEXT_NUM4,
    TEXT_NUM5,
    TEXT_NUM6,
    TEXT_STR1,  // a plain text
    TEXT_STR2,
    TEXT_STR3,
    TEXT_CODED1,  // a coded text, for the same places as the plain ones
    TEXT_CODED2,
    TEXT_CODED3,
    TEXT_PARAM_TERM,
};
constexpr u32 TEXT_NUMBERS = 6;
constexpr u32 TEXT_PLACES = 3;

struct TextParam {
    template <class T>
    requires(std::is_integral_v<T> || std::is_enum_v<T>) TextParam(u32 paramKind, T paramNumber)
        : kind(paramKind), number(static_cast<u32>(paramNumber)) {}
    TextParam(u32 paramKind, const char16_t* paramText) : kind(paramKind), text(paramText) {}

    u32 kind;
    u32 number = 0;
    const char16_t* text = nullptr;
};
using TextParams = std::initializer_list<TextParam>;

bool TextValidateCoded(const char16_t* codedText);

void TextEncodeIdToBuffer(TArray<char16_t>& buffer, u32 stringId);  // these two replace what it holds
void TextEncodeIdArgsToBuffer(TArray<char16_t>& buffer, u32 stringId, TextParams params);
void TextAppendIdToBuffer(TArray<char16_t>& buffer, u32 stringId);
void TextAppendIdArgsToBuffer(TArray<char16_t>& buffer, u32 stringId, TextParams params);
void TextAppendCodedToBuffer(TArray<char16_t>& buffer, const char16_t* codedText);

// ---- Reading ----
struct CodedString {  // one string of a coded text
    u32 stringId = 0;
    u32 given = 0;  // bit n: the parameter of kind n is there
    u32 numbers[TEXT_NUMBERS] = {};
    std::u16string_view texts[TEXT_PLACES];  // plain or coded, see `given`; without a 0
};
// Takes the next string off a coded text without its 0. False at the end, and where the text is broken, which
// leaves something of it.
bool TextReadCoded(std::u16string_view* codedText, CodedString* string);
