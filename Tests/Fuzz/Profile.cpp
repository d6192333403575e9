/*
 * Turns raw bytes into profile text, walks its sections and their keys, and reads each key as an
 * integer and as a float at indexes 0 to 3.
 */
#include "Base/Profile.h"

#include <string>

// Any text is read as a profile, and everything in it asked for.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    std::u16string text(1, u'\xFEFF');
    // Each byte becomes one UTF-16 unit, so no unit after the byte order mark exceeds 0xFF.
    text.append(bytes, bytes + size);
    const HProfile profile = ProfileCreate();
    ProfileAddText(profile, text);
    const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
    while (const char16_t* section = ProfileSectionEnumNext(sections)) {
        const HProfKeyEnum keys = ProfileKeyEnumCreate(profile, section);
        while (const char16_t* key = ProfileKeyEnumNext(keys)) {
            for (u32 index = 0; index < 4; ++index) {
                ProfileGetInt(profile, section, key, 0, index);
                ProfileGetFloat(profile, section, key, 0, index);
            }
        }
        HandleClose(keys);
    }
    HandleClose(sections);
    HandleClose(profile);
    return 0;
}
