#include "Game/Mission/MsCliConfig.h"

#include "Base/Array.h"
#include "Base/Assert.h"
#include "Base/Str.h"

namespace {

struct FeatureRow {
    const char16_t* name;
    bool isOn;  // by default; off while the client has nothing for it
};
constexpr FeatureRow FEATURE_ROWS[] = {
    {u"CameraFollowsPlayer", false},
    {u"Gamepad", true},
    {u"Gamepad Auto-Target Switching", false},
    {u"MobileHUD", false},
    {u"HdUi", false},
    {u"LargestFonts", true},
    {u"PlatformNativeLogin", true},
    {u"OnScreenKeyboard", false},
    {u"AdvancedPostProcessing", false},
};
static_assert(arrsize(FEATURE_ROWS) == FEATURES);

struct ConfigEntry {
    char16_t name[64];
    i32 value;
};
TArray<ConfigEntry> s_entries;

ConfigEntry* FindEntry(const char16_t* name) {
    for (ConfigEntry& entry : s_entries) {
        if (!StrCmp(entry.name, name)) return &entry;
    }
    return nullptr;
}

}  // namespace

bool FeatureIsEnabled(u32 feature) {
    ASSERT(feature < FEATURES);
    return MissionCliGetConfigValue(FEATURE_ROWS[feature].name, FEATURE_ROWS[feature].isOn);
}

i32 MissionCliGetConfigValue(const char16_t* name, i32 defaultValue) {
    const ConfigEntry* entry = FindEntry(name);
    return entry ? entry->value : defaultValue;
}

void MissionCliSetConfigValue(const char16_t* name, i32 value) {
    ConfigEntry* entry = FindEntry(name);
    if (!entry) {
        entry = &s_entries[s_entries.Add({})];
        StrCopy(entry->name, name, arrsize(entry->name));
    }
    entry->value = value;
}
