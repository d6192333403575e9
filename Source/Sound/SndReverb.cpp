#include "Sound/SndReverbInternal.h"

#include <algorithm>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Profile.h"
#include "Base/Time.h"
#include "Sound/SndScriptInternal.h"
#include "Sound/SndSoundInternal.h"
#include "Sound/SndUtilityInternal.h"

constexpr u32 MAX_BLENDED = 4;
constexpr u32 MAX_SIGHT_TESTS = 3;  // in a frame
constexpr u32 MIN_SIGHT_QUALITY = 3;
constexpr f32 MIN_SIGHT_DISTANCE_SQ = 240 * 240;
constexpr f32 EAR_HEIGHT = 120;     // above the camera's place, and up is -z
constexpr f32 MUFFLE_SPEED = 0.5f;  // of the volume, in a second

// ---- Fields of both records, in their order ----

namespace {
template <class R>
struct Field {
    i32 R::*integer = nullptr;
    f32 R::*number = nullptr;
    f32 (R::*vector)[3] = nullptr;
    const char16_t* key = nullptr;
    f32 min, max, initial[3];
};
}  // namespace

using E = SndEnvironment;
using S = SndSourceEnvironment;

// The longest decay and the default direction of the reverb are this engine's own.
static constexpr Field<E> FIELDS[] = {
    {.integer = &E::room, .key = u"RoomEffect", .min = -10000, .max = 0, .initial = {-1000}},
    {.integer = &E::roomHf, .key = u"RoomEffectHF", .min = -10000, .max = 0, .initial = {-100}},
    {.integer = &E::roomLf, .key = u"RoomEffectLF", .min = -10000, .max = 0, .initial = {0}},
    {.number = &E::roomRolloffFactor, .key = u"RoomRolloffFactor", .min = 0, .max = 10, .initial = {0}},
    {.number = &E::decayTime, .key = u"DecayTime", .min = 0.1f, .max = 20.1f, .initial = {1.49f}},
    {.number = &E::decayHfRatio, .key = u"DecayHFRatio", .min = 0.1f, .max = 2, .initial = {0.83f}},
    {.number = &E::decayLfRatio, .key = u"DecayLFRatio", .min = 0.1f, .max = 2, .initial = {1}},
    {.integer = &E::reflections, .key = u"Reflections", .min = -10000, .max = 1000, .initial = {-2602}},
    {.number = &E::reflectionsDelay, .key = u"ReflectionsDelay", .min = 0, .max = 0.3f, .initial = {0.007f}},
    {.vector = &E::reflectionsPan, .key = u"ReflectionsPan", .min = -1, .max = 1, .initial = {0, 0, 0}},
    {.number = &E::echoTime, .key = u"EchoTime", .min = 0.075f, .max = 0.25f, .initial = {0.25f}},
    {.number = &E::echoDepth, .key = u"EchoDepth", .min = 0, .max = 1, .initial = {0}},
    {.number = &E::modulationTime, .key = u"ModulationTime", .min = 0.04f, .max = 4, .initial = {0.25f}},
    {.number = &E::modulationDepth, .key = u"ModulationDepth", .min = 0, .max = 1, .initial = {0}},
    {.integer = &E::reverb, .key = u"Reverb", .min = -10000, .max = 2000, .initial = {200}},
    {.number = &E::reverbDelay, .key = u"ReverbDelay", .min = 0, .max = 1, .initial = {0.011f}},
    {.vector = &E::reverbPan, .key = u"ReverbPan", .min = -1, .max = 1, .initial = {1, 0, 0}},
    {.number = &E::diffusion, .key = u"EnvironmentDiffusion", .min = 0, .max = 1, .initial = {0}},
    {.number = &E::airAbsorptionHf, .key = u"AirAbsorptionHF", .min = -100, .max = 0, .initial = {-5}},
};

static constexpr Field<S> SOURCE_FIELDS[] = {
    {.integer = &S::direct, .min = -10000, .max = 1000, .initial = {0}},
    {.integer = &S::directHf, .min = -10000, .max = 0, .initial = {0}},
    {.integer = &S::room, .min = -10000, .max = 1000, .initial = {0}},
    {.integer = &S::roomHf, .min = -10000, .max = 0, .initial = {0}},
    {.number = &S::roomRolloffFactor, .min = 0, .max = 10, .initial = {0}},
    {.integer = &S::obstruction, .min = -10000, .max = 0, .initial = {0}},
    {.number = &S::occlusionRoomRatio, .min = 0, .max = 10, .initial = {1.5f}},
    {.number = &S::obstructionLfRatio, .min = 0, .max = 1, .initial = {0.25f}},
    {.integer = &S::occlusion, .min = -10000, .max = 0, .initial = {0}},
    {.number = &S::occlusionLfRatio, .min = 0, .max = 1, .initial = {0.25f}},
    {.integer = &S::exclusion, .min = -10000, .max = 0, .initial = {0}},
    {.number = &S::exclusionLfRatio, .min = 0, .max = 1, .initial = {1}},
};

// A record whose fields are what `get` answers for a field and the index within it.
template <class R, std::size_t N, class F>
static constexpr R Make(const Field<R> (&fields)[N], F get) {
    R record{};
    for (const Field<R>& field : fields) {
        if (field.integer) record.*field.integer = static_cast<i32>(get(field, 0));
        if (field.number) record.*field.number = get(field, 0);
        if (!field.vector) continue;
        for (u32 i = 0; i < 3; ++i)
            (record.*field.vector)[i] = get(field, i);
    }
    return record;
}

template <class R>
static f32 Get(const R& record, const Field<R>& field, u32 index) {
    if (field.integer) return static_cast<f32>(record.*field.integer);
    return field.number ? record.*field.number : (record.*field.vector)[index];
}

template <class R, std::size_t N>
static R Clamp(const Field<R> (&fields)[N], const R& record) {
    return Make(fields, [&](const Field<R>& field, u32 index) {
        return std::clamp(Get(record, field, index), field.min, field.max);
    });
}
SndEnvironment SndClampEnvironment(const SndEnvironment& environment) {
    return Clamp(FIELDS, environment);
}
SndSourceEnvironment SndClampEnvironment(const SndSourceEnvironment& environment) {
    return Clamp(SOURCE_FIELDS, environment);
}

static constexpr auto INITIAL = [](const auto& field, u32 index) { return field.initial[index]; };
static constexpr SndEnvironment DEFAULT = Make(FIELDS, INITIAL);
static constexpr SndEnvironment MINIMUM = Make(FIELDS, [](const auto& field, u32) { return field.min; });
static constexpr SndSourceEnvironment SOURCE_DEFAULT = Make(SOURCE_FIELDS, INITIAL);
const SndSourceEnvironment& SndGetDefaultSource() {
    return SOURCE_DEFAULT;
}

static std::vector<SndEnvironment> s_presets;
static SndEnvironment s_current = DEFAULT;
static CSndFade s_directLevel;
static u32 s_sightTests;
static CRandom s_random;  // of its own: how often it is asked depends on the machine

// ---- The listener's environment ----

bool SndLoadEnvironments(const char16_t* path) {
    s_directLevel.SetLevel(1);
    if (!path) return false;
    const HProfile profile = ProfileCreate();
    if (!ProfileAddFile(profile, path)) {
        LogMsg(LOG_ERROR, "Sound: Failed to load eax init file %s", FileGetDisplayName(path).c_str());
        HandleClose(profile);
        return false;
    }
    const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
    while (const char16_t* section = ProfileSectionEnumNext(sections)) {
        s_presets.push_back(Make(FIELDS, [&](const Field<E>& field, u32 index) {
            if (field.integer)
                return static_cast<f32>(ProfileGetInt(profile, section, field.key, static_cast<i32>(field.initial[0])));
            return ProfileGetFloat(profile, section, field.key, field.initial[index], index);
        }));
    }
    HandleClose(sections);
    HandleClose(profile);
    return !s_presets.empty();
}

void SndEnvironmentFreePresets() {
    s_presets.clear();
}

void SndEnvironmentSetDefault(bool eaxOn) {
    s_current = DEFAULT;
    if (!eaxOn) {
        s_current.room = SND_SILENCE;
        s_current.roomHf = s_current.roomLf = 0;
    }
    SndGetDevice()->SetEnvironment(s_current);
}

void SndEnvironmentBlend(bool eaxOn) {
    const TList<CSoundImp>& sounds = CSoundImp::GetEnvironmentList();
    if (s_presets.empty() || sounds.IsEmpty()) return;
    SndEnvironment blend = MINIMUM;
    u32 count = 0;
    for (const CSoundImp* sound = sounds.Head(); sound && count < MAX_BLENDED; sound = sounds.Next(sound), ++count) {
        const u32 index = SndScriptGetEnvironment(sound->GetContext());
        if (index >= s_presets.size()) continue;  // made for another list
        const f32 weight = SndMillibelsToVolume(sound->GetInfo().userVolume);
        blend = Make(FIELDS, [&](const Field<E>& field, u32 i) {
            const f32 part = weight * (Get(s_presets[index], field, i) - field.min);
            return Get(blend, field, i) + (field.integer ? std::trunc(part) : part);
        });
    }
    blend = SndClampEnvironment(blend);
    if (blend == s_current) return;
    s_current = blend;
    if (eaxOn) SndGetDevice()->SetEnvironment(s_current);
}

// ---- Between a sound and the listener ----

void SndFadeDirectLevel(f32 scale, u32 ms) {
    s_directLevel.Start(scale, ms);
}

void SndReverbBeginPass() {
    if (s_directLevel.IsActive()) s_directLevel.Step();
    s_sightTests = 0;
}

// How much of a sound gets past what stands in its way; looked at again after a while.
static void TestSight(SndOcclusion* occlusion, const Coord3f& position) {
    const Coord3f ear = SndGetListenerPosition() - Coord3f{0, 0, EAR_HEIGHT};
    const Coord3f way = position - ear;
    const f32 distanceSq = way.x * way.x + way.y * way.y + way.z * way.z;
    const SndLineOfSight lineOfSight = SndGetLineOfSight();
    if (!lineOfSight || !SndGetEax() || distanceSq <= MIN_SIGHT_DISTANCE_SQ || SndGetQuality() < MIN_SIGHT_QUALITY) {
        occlusion->target = 1;
        return;
    }
    if (occlusion->isTested && s_sightTests >= MAX_SIGHT_TESTS) return;
    f32 fraction = 1;
    const bool isBlocked = lineOfSight(ear, position, &fraction) && fraction < 0.75f;
    occlusion->target = isBlocked ? 0.4f - 0.2f * std::clamp(distanceSq / 35942400, 0.0f, 1.0f) : 1;
    occlusion->nextTestMs = SndGetTimeMs() + 1500 + static_cast<u32>(s_random.Range(0, 500));
    ++s_sightTests;
}

void SndReverbUpdateSource(SndOcclusion* occlusion, SndSourceEnvironment* source, i32 effects,
                           const Coord3f& position) {
    source->room = source->roomHf = SndGetEax() ? effects : SND_SILENCE;
    const bool wasTested = occlusion->isTested;
    if (!wasTested || static_cast<i32>(SndGetTimeMs() - occlusion->nextTestMs) > 0) TestSight(occlusion, position);
    occlusion->isTested = true;
    const f32 step = MUFFLE_SPEED * SndGetElapsedSeconds();
    f32& level = occlusion->level;  // in millibels a small step would be none
    level = wasTested ? std::clamp(occlusion->target, level - step, level + step) : occlusion->target;
    source->occlusion = std::min(SndVolumeToMillibels(level), s_directLevel.GetCurrent());
    *source = SndClampEnvironment(*source);
}
