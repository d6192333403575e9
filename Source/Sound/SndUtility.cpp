/*
 * Turns volumes between 0 and 1 into millibels and back, moves fades along, and keeps the table of
 * categories. SndLoadCategories makes categories from the sections of a settings file, with keys
 * computed from their names, and SndCategoryGet falls back to the default one for unknown keys.
 * UpdateLimit derives the current limit of a category from its bounds, the load factor, and the
 * mute and solo flags.
 */
#include "Sound/SndInternal.h"
#include "Sound/SndUtilityInternal.h"

#include <algorithm>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Profile.h"

constexpr u32 NAME_LETTERS = 7;

static THash<CSndCategory, THashKeyVal<u32>>& Categories() {
    static THash<CSndCategory, THashKeyVal<u32>> s_categories(&CSndCategory::m_hashLink);
    return s_categories;
}
static bool s_isAnySolo;
static bool s_isFileMissing = true;

// ---- Volumes ----

i32 SndVolumeToMillibels(f32 volume) {
    ASSERT(volume >= 0.0f);
    ASSERT(volume <= 1.0f);
    if (volume < 0.01f) return SND_SILENCE;
    // A volume of 0.5 gives -602. The check for silence also keeps zero away from the logarithm.
    const i32 result = static_cast<i32>(2000 * std::log10(volume));
    ASSERT(result <= 0);
    return result;
}

f32 SndMillibelsToVolume(i32 millibels) {
    return std::pow(10.0f, static_cast<f32>(millibels) / 2000);
}

void CSndFade::SetLevel(f32 level) {
    m_start = m_target = level;
    m_current = SndVolumeToMillibels(m_scale * level);
    m_isActive = false;
}

void CSndFade::Start(f32 target, u32 ms) {
    m_startMs = SndGetTimeMs();
    m_endMs = m_startMs + ms;
    // The scale is contained in m_current and has to be divided out: -1204 is a volume of 0.25,
    // which at a scale of 0.5 is a level of 0.5. If the scale was lowered without a step since,
    // the quotient can exceed 1, hence the bound. A scale of zero leaves only the old target to
    // start from, so this comes before m_target changes.
    m_start = m_scale ? std::min(SndMillibelsToVolume(m_current) / m_scale, 1.0f) : m_target;
    m_target = target;
    m_isActive = true;
}

void CSndFade::SetScale(f32 scale) {
    m_scale = scale;
    m_isActive = true;
}

void CSndFade::Step() {
    const u32 duration = m_endMs - m_startMs;
    const u32 elapsed = SndGetTimeMs() - m_startMs;
    // From 0.2 to 1 in 400 ms, the level after 100 ms is 0.4. With a duration of zero the target
    // holds at once.
    m_isActive = duration && elapsed <= duration;
    f32 level = m_target;
    if (m_isActive) {
        const f32 part = static_cast<f32>(elapsed) / static_cast<f32>(duration);
        level = std::clamp(m_start + part * (m_target - m_start), 0.0f, 1.0f);
    }
    m_current = SndVolumeToMillibels(m_scale * level);
}

// ---- Categories ----

// Letters that sound alike share a digit, so that seven of them fit into 32 bits.
u32 SndCategoryGetKey(const char16_t* name) {
    char letters[NAME_LETTERS + 1] = {};
    OsStrToAnsi(letters, name, sizeof letters);
    u32 key = 0;
    for (u32 i = NAME_LETTERS; i--;) {
        const char c = letters[i];
        if (c < 'a' || c > 'z') continue;
        // j and k share 9, q and v 15, x and z 21, so the digits run from 0 to 22. The first
        // letter is the lowest digit: "music" gives 666459, which is 0xA2B5B. Seven digits stay
        // below 3404825447, so the sum with 0x30000000 still fits.
        const u32 digit =
            static_cast<u32>(c - 'a' - (c >= 'k') - (c >= 'v') - 4 * (c == 'v') - (c >= 'z') - (c == 'z'));
        key = digit + 23 * key;
    }
    return 0x30000000 + key;
}

static CSndCategory* Create(u32 key) {
    if (CSndCategory* category = Categories().Find(key)) return category;
    CSndCategory* category = new CSndCategory(key);
    if (s_isFileMissing) {
        category->m_maxSounds = 12;
        category->m_limit = 8;
        category->m_minSounds = 4;
    }
    Categories().Add(category);
    return category;
}

CSndCategory* SndCategoryGet(u32 key) {
    CSndCategory* category = Categories().Find(key);
    return category ? category : Create(SND_CATEGORY_DEFAULT);
}

void CSndCategory::UpdateLimit() {
    if (m_isMute || (s_isAnySolo && !m_isSolo)) {
        m_limit = 0;
        return;
    }
    const f32 spare = static_cast<f32>(m_maxSounds - m_minSounds) * SndGetLoadFactor();
    const i32 limit = MathRoundToInt(static_cast<f32>(m_minSounds) + spare);
    // With 4 to 12 sounds, a load factor of 0.5 gives 8. That limit then stays for a result of 7
    // or 9, so small changes in load don't move it.
    if (std::abs(limit - m_limit) > 1) m_limit = limit;
}

void SndCategoryUpdateLimits() {
    for (CSndCategory* category = Categories().Head(); category; category = Categories().Next(category))
        category->UpdateLimit();
}

void SndCategoryDestroyAll() {
    while (CSndCategory* category = Categories().Head())
        delete category;
    s_isAnySolo = false;
    s_isFileMissing = true;
}

void SndLoadCategories(const char16_t* path) {
    s_isFileMissing = true;
    if (!path || !*path) return;
    const HProfile profile = ProfileCreate();
    if (!ProfileAddFile(profile, path)) {
        LogMsg(LOG_ERROR, "Sound: Failed to load category init file %s", FileGetDisplayName(path).c_str());
        HandleClose(profile);
        return;
    }
    s_isFileMissing = false;

    const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
    while (const char16_t* name = ProfileSectionEnumNext(sections)) {
        if (StrLen(name) > NAME_LETTERS) {
            LogMsg(LOG_ERROR, "Sound: Category name '%S' is longer than seven characters", name);
            continue;
        }
        const auto get = [&](const char16_t* key, i32 defaultValue) {
            return ProfileGetInt(profile, name, key, defaultValue);
        };
        CSndCategory* category = Create(SndCategoryGetKey(name));
        category->m_volume = get(u"Volume", 0);
        category->m_effects = get(u"Effects", SND_SILENCE);
        category->m_minSounds = get(u"MinSounds", 4);
        category->m_maxSounds = category->m_limit = get(u"MaxSounds", 8);
        const u32 type = static_cast<u32>(get(u"SoundType", 0));
        category->m_soundType = type < SND_NUM_TYPES ? type : SND_TYPE_BACKGROUND;
        category->m_3dMode = static_cast<u32>(get(u"3DMode", 0));
        category->m_isSolo = get(u"Solo", 0);
        category->m_isMute = get(u"Mute", 0);
        s_isAnySolo |= category->m_isSolo;
        // Categories read before the first solo one keep their limits until the next
        // SndCategoryUpdateLimits.
        category->UpdateLimit();
    }
    HandleClose(sections);
    HandleClose(profile);
}
