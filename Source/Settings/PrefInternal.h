#pragma once
#include "Base/Array.h"
#include "Settings/Pref.h"

// Shared by the store, the tables and the two forms in which preferences are kept.

enum EPrefLocation : u32 {
    PREF_LOCATION_ACCT,
    PREF_LOCATION_CHAR,
    PREF_LOCATION_LOCAL,
    PREF_LOCATION_COUNT,
};

constexpr i64 PREF_KEEP = -1;  // in place of a default: nothing resets it

// The key names a preference in the blobs of the servers, the name in the file of this machine.
struct PrefEnumInfo {
    u32 pref;
    const char16_t* name;
    u8 key;
    u8 location;
    i8 first;  // the values count up from here
    u8 count;
    i8 reset;  // index, or PREF_KEEP
};
struct PrefFlagInfo {
    u32 pref;
    u8 key;
    u8 location;
    i8 reset;
    const char16_t* name = nullptr;  // of local flags
};
struct PrefStringInfo {
    u32 pref;
    const char16_t* name;
    u8 key;
    u8 location;
    bool tellsCase;  // a change of case only is a change
};
struct PrefValueInfo {
    u32 pref;
    const char16_t* name;
    u8 key;
    u8 location;
    bool isStrict;  // PrefSetValue insists on the range
    u32 low, high;  // what lies outside becomes `low`
    i64 reset;
};
constexpr u32 PREF_OPTIONS_WINDOW = 73;  // before the game; the only local one, and no file keeps it
constexpr u32 PREF_MINIONS_WINDOW = 96;  // the only one of the character
struct PrefWindowInfo {
    u8 key;
    u8 location;
    bool isVisible;  // by default
};

const PrefEnumInfo& PrefInfoEnum(u32 pref);
const PrefFlagInfo& PrefInfoFlag(u32 pref);
const PrefStringInfo& PrefInfoString(u32 pref);
const PrefValueInfo& PrefInfoValue(u32 pref);
PrefWindowInfo PrefInfoWindow(u32 pref);
u32 PrefClampValue(u32 pref, u32 value);

// ---- The store, for loading: nothing here makes a location dirty ----
// True when it changed.
bool PrefStoreEnumIndex(u32 pref, u32 index);
bool PrefStoreFlag(u32 pref, u32 value);
bool PrefStoreString(u32 pref, const char16_t* text);
bool PrefStoreValue(u32 pref, u32 value);  // clamped
bool PrefStoreWindow(u32 pref, const PrefWindow& window);
bool PrefStoreKeys(std::span<const u32, KEYS> keys);

u32 PrefGetEnumIndex(u32 pref);
PrefWindow PrefGetDefaultWindow(u32 pref);
// The stored form of a value differs from it where there is a mapping.
u32 PrefGetStoredForm(u32 pref);
void PrefSetStoredForm(u32 pref, u32 stored);

PrefGraphics PrefChooseGraphics(u32 caps, u32 videoMemory, u32 vendorFamily, u32 vendorFamily2);

// ---- Blobs, of the account or the character ----
void PrefBlobWrite(u32 location, TArray<u8>& blob);
void PrefBlobRead(u32 location, std::span<const u8> blob);

// ---- The file of this machine ----
void PrefProfileRead();
void PrefProfileWrite();
