/*
 * Carries the local preferences between the store and two forms: a text profile that finds each by
 * its name, and a binary blob that finds them by position alone. ForEachLocal sets the walk for
 * both, and each function goes through flags, enums, values and strings in turn. Reading uses the
 * store's loading functions, so it makes no location dirty.
 */
#include "Base/ByteReader.h"
#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Profile.h"
#include "Settings/Param.h"
#include "Settings/PrefInternal.h"
#include "Settings/PrefLocal.h"

// The preferences of this machine: a text file in the data archive, with a key for each.

namespace {

constexpr u32 FILE_ID_PREFS = 3;
constexpr char16_t SECTION[] = u"Prefs";

// Used as a temporary, so the path lives just until the call that takes it has returned.
struct FileName {
    FileName() { FileIdToPath(FILE_ID_PREFS, text); }
    char16_t text[FILE_ID_MAX_PATH];
};

// Goes by ascending number, which also fixes each preference's place in the blob.
template <class GetInfo, class Function>
void ForEachLocal(u32 count, GetInfo getInfo, Function function) {
    for (u32 pref = 0; pref < count; ++pref)
        if (getInfo(pref).location == PREF_LOCATION_LOCAL) function(pref, getInfo(pref).name);
}

}  // namespace

void PrefProfileRead() {
    // With this flag the file isn't opened, and the store keeps what it holds.
    if (ParamGetFlag(PARAM_PREFRESETLOCAL)) return;
    const HProfile profile = ProfileCreate();
    if (ProfileAddFile(profile, FileName().text)) {
        // The store's present value goes along as the fallback, so a name that the file lacks
        // changes nothing.
        const auto read = [&](const char16_t* name, u32 current) {
            return ProfileGetUnsigned(profile, SECTION, name, current);
        };
        ForEachLocal(PREF_FLAGS, PrefInfoFlag,
                     [&](u32 pref, const char16_t* name) { PrefStoreFlag(pref, read(name, PrefGetFlag(pref))); });
        ForEachLocal(PREF_ENUMS, PrefInfoEnum, [&](u32 pref, const char16_t* name) {
            const u32 index = read(name, PrefGetEnumIndex(pref));
            // An index past the end, such as 6 for the six choices of UiScale, is skipped and the
            // present choice stays.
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
    // The old file isn't read in first, so the profile holds the names from the tables and no
    // others.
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

// ---- Recordings ----

void PrefSaveLocal(TArray<u8>* blob) {
    // Neither names nor counts of preferences go in, so loading needs the same tables: one local
    // flag more would shift everything behind it.
    CByteWriter writer(*blob);
    ForEachLocal(PREF_FLAGS, PrefInfoFlag, [&](u32 pref, const char16_t*) { writer.Write(PrefGetFlag(pref)); });
    ForEachLocal(PREF_ENUMS, PrefInfoEnum, [&](u32 pref, const char16_t*) { writer.Write(PrefGetEnumIndex(pref)); });
    ForEachLocal(PREF_VALUES, PrefInfoValue, [&](u32 pref, const char16_t*) { writer.Write(PrefGetValue(pref)); });
    ForEachLocal(PREF_STRINGS, PrefInfoString, [&](u32 pref, const char16_t*) {
        const std::u16string_view text = PrefGetString(pref);
        // Counts UTF-16 units without a closing zero: "ab" becomes 2 and two units.
        writer.Write(static_cast<u32>(text.size()));
        writer.WriteArray(std::span(text));
    });
}

void PrefLoadLocal(std::span<const u8> blob) {
    CByteReader reader(blob);
    const auto read = [&](auto store) {
        // The parameter is gone by the time the returned function runs, so store is captured by
        // copy.
        return [&, store](u32 pref, const char16_t*) {
            // The number is read before store can refuse it, so a bad one still uses up its place
            // and the next is read from the right position.
            if (const u32 value = reader.Read<u32>(); reader.IsOk()) store(pref, value);
        };
    };
    ForEachLocal(PREF_FLAGS, PrefInfoFlag, read(PrefStoreFlag));
    ForEachLocal(PREF_ENUMS, PrefInfoEnum, read([](u32 pref, u32 index) {
                     if (index < PrefInfoEnum(pref).count) PrefStoreEnumIndex(pref, index);
                 }));
    ForEachLocal(PREF_VALUES, PrefInfoValue, read(PrefStoreValue));
    ForEachLocal(PREF_STRINGS, PrefInfoString, [&](u32 pref, const char16_t*) {
        TArray<char16_t> text;
        if (!reader.ReadArray(&text, reader.Read<u32>())) return;
        // PrefStoreString gets a pointer without a length, and the blob holds no closing zero.
        text.Add(0);
        PrefStoreString(pref, text.Data());
    });
}
