#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Profile.h"
#include "Settings/Param.h"
#include "Settings/PrefInternal.h"

// The preferences of this machine: a text file in the data archive, with a key for each.

namespace {

constexpr u32 FILE_ID_PREFS = 3;
constexpr char16_t SECTION[] = u"Prefs";

struct FileName {
    FileName() { FileIdToPath(FILE_ID_PREFS, text); }
    char16_t text[FILE_ID_MAX_PATH];
};

template <class GetInfo, class Function>
void ForEachLocal(u32 count, GetInfo getInfo, Function function) {
    for (u32 pref = 0; pref < count; ++pref)
        if (getInfo(pref).location == PREF_LOCATION_LOCAL) function(pref, getInfo(pref).name);
}

}  // namespace

void PrefProfileRead() {
    if (ParamGetFlag(PARAM_PREFRESETLOCAL)) return;
    const HProfile profile = ProfileCreate();
    if (ProfileAddFile(profile, FileName().text)) {
        const auto read = [&](const char16_t* name, u32 current) {
            return ProfileGetUnsigned(profile, SECTION, name, current);
        };
        ForEachLocal(PREF_FLAGS, PrefInfoFlag,
                     [&](u32 pref, const char16_t* name) { PrefStoreFlag(pref, read(name, PrefGetFlag(pref))); });
        ForEachLocal(PREF_ENUMS, PrefInfoEnum, [&](u32 pref, const char16_t* name) {
            const u32 index = read(name, PrefGetEnumIndex(pref));
            if (index < PrefInfoEnum(pref).count) PrefStoreEnumIndex(pref, index);
        });
        ForEachLocal(PREF_VALUES, PrefInfoValue, [&](u32 pref, const char16_t* name) {
            PrefSetStoredForm(pref, read(name, PrefGetStoredForm(pref)));
        });
        ForEachLocal(PREF_STRINGS, PrefInfoString, [&](u32 pref, const char16_t* name) {
            PrefStoreString(pref, ProfileGetString(profile, SECTION, name, PrefGetString(pref)));
        });
    }
    HandleClose(profile);
}

void PrefProfileWrite() {
    const HProfile profile = ProfileCreate();
    const auto write = [&](const char16_t* name, u32 value) { ProfileSetUnsigned(profile, SECTION, name, value); };
    ForEachLocal(PREF_FLAGS, PrefInfoFlag,
                 [&](u32 pref, const char16_t* name) { write(name, PrefGetFlag(pref) != 0); });
    ForEachLocal(PREF_ENUMS, PrefInfoEnum,
                 [&](u32 pref, const char16_t* name) { write(name, PrefGetEnumIndex(pref)); });
    ForEachLocal(PREF_VALUES, PrefInfoValue,
                 [&](u32 pref, const char16_t* name) { write(name, PrefGetStoredForm(pref)); });
    ForEachLocal(PREF_STRINGS, PrefInfoString, [&](u32 pref, const char16_t* name) {
        ProfileSetString(profile, SECTION, name, PrefGetString(pref));
    });
    if (!ProfileSave(profile, FileName().text)) LogMsg(LOG_ERROR, "Failed to write preferences file to archive.");
    HandleClose(profile);
}
