#pragma once
#include <string>
#include <string_view>

#include "Base/Handle.h"

// Settings in text files:
//
//   [Section]
//   key = 1, two, "three, with a comma"  ; a comment
//
// Names don't tell upper from lower case. One thread at a time uses a profile and its enumerators, which
// all close with HandleClose. Files are read at the first query, in the order in which they were added;
// later ones replace the values of earlier ones.

using HProfile = THandle<struct HProfileTag>;
HProfile ProfileCreate();
bool ProfileAddFile(HProfile profile, const char16_t* path);      // false when it can't be opened
void ProfileAddText(HProfile profile, std::u16string_view text);  // as in a file, with its mark U+FEFF
std::u16string ProfileGetText(HProfile profile);                  // the same
// On disk there is always the old file or the new one, whatever happens. False when it can't be written; an archive is
// written behind the caller's back, and tells from then on.
[[nodiscard]] bool ProfileSave(HProfile profile, const char16_t* path);

// The value of a key with this index, or the default when there is none or it is empty. A string stays
// valid until the value is changed or the profile closed. Numbers may be hexadecimal (0x) or octal (0).
const char16_t* ProfileGetString(HProfile profile, const char16_t* section, const char16_t* key,
                                 const char16_t* defaultValue, u32 index = 0);
i32 ProfileGetInt(HProfile profile, const char16_t* section, const char16_t* key, i32 defaultValue, u32 index = 0);
u32 ProfileGetUnsigned(HProfile profile, const char16_t* section, const char16_t* key, u32 defaultValue, u32 index = 0);
f32 ProfileGetFloat(HProfile profile, const char16_t* section, const char16_t* key, f32 defaultValue, u32 index = 0);

void ProfileSetString(HProfile profile, const char16_t* section, const char16_t* key, const char16_t* value,
                      u32 index = 0);
void ProfileSetUnsigned(HProfile profile, const char16_t* section, const char16_t* key, u32 value, u32 index = 0);

// The names in the order in which they came; null at the end.
using HProfSectionEnum = THandle<struct HProfSectionEnumTag>;
using HProfKeyEnum = THandle<struct HProfKeyEnumTag>;
HProfSectionEnum ProfileSectionEnumCreate(HProfile profile);
const char16_t* ProfileSectionEnumNext(HProfSectionEnum enumerator);
HProfKeyEnum ProfileKeyEnumCreate(HProfile profile, const char16_t* section);
const char16_t* ProfileKeyEnumNext(HProfKeyEnum enumerator);
