#include "Sound/OpenAL/OpenALReverbInternal.h"

#include <algorithm>
#include <cmath>

#include "Base/Log.h"
#include "Sound/SndUtilityInternal.h"

constexpr f32 METERS_PER_UNIT = 0.0254f;
constexpr f32 SPEED_OF_SOUND = 343.3f / METERS_PER_UNIT;  // by the time on its way the library weakens a sound's echo
constexpr f32 HF_REFERENCE = 5000, LF_REFERENCE = 250;

static struct {
    LPALGENEFFECTS genEffects;
    LPALDELETEEFFECTS deleteEffects;
    LPALEFFECTI effecti;
    LPALEFFECTF effectf;
    LPALEFFECTFV effectfv;
    LPALGENFILTERS genFilters;
    LPALDELETEFILTERS deleteFilters;
    LPALFILTERI filteri;
    LPALFILTERF filterf;
    LPALGENAUXILIARYEFFECTSLOTS genSlots;
    LPALDELETEAUXILIARYEFFECTSLOTS deleteSlots;
    LPALAUXILIARYEFFECTSLOTI sloti;
} s_al;

template <class F>
static bool Find(F* function, const char* name) {
    *function = reinterpret_cast<F>(alGetProcAddress(name));
    if (!*function) LogMsg(LOG_DEBUG, "OpenAL: failed to bind EFX function %s", name);
    return *function;
}

static bool FindAll() {
    return Find(&s_al.genEffects, "alGenEffects") && Find(&s_al.deleteEffects, "alDeleteEffects") &&
           Find(&s_al.effecti, "alEffecti") && Find(&s_al.effectf, "alEffectf") && Find(&s_al.effectfv, "alEffectfv") &&
           Find(&s_al.genFilters, "alGenFilters") && Find(&s_al.deleteFilters, "alDeleteFilters") &&
           Find(&s_al.filteri, "alFilteri") && Find(&s_al.filterf, "alFilterf") &&
           Find(&s_al.genSlots, "alGenAuxiliaryEffectSlots") &&
           Find(&s_al.deleteSlots, "alDeleteAuxiliaryEffectSlots") && Find(&s_al.sloti, "alAuxiliaryEffectSloti");
}

bool COpenALReverb::Bind(ALCdevice* device) {
    if (!alcIsExtensionPresent(device, "ALC_EXT_EFX") || !FindAll()) {
        LogMsg(LOG_DEBUG, "OpenAL: EFX not supported on this device");
        return false;
    }
    s_al.genEffects(1, &m_effect);
    s_al.effecti(m_effect, AL_EFFECT_TYPE, AL_EFFECT_EAXREVERB);
    s_al.genFilters(1, &m_filter);
    s_al.filteri(m_filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
    s_al.genSlots(1, &m_slot);
    alListenerf(AL_METERS_PER_UNIT, METERS_PER_UNIT);
    alSpeedOfSound(SPEED_OF_SOUND);
    if (alGetError() == AL_NO_ERROR) return true;
    Release();
    LogMsg(LOG_DEBUG, "OpenAL: EFX not supported on this device");
    return false;
}

void COpenALReverb::Release() {
    if (m_slot) s_al.deleteSlots(1, &m_slot);
    if (m_effect) s_al.deleteEffects(1, &m_effect);
    if (m_filter) s_al.deleteFilters(1, &m_filter);
    m_slot = m_effect = m_filter = 0;
    alGetError();
}

// Where the library's range is smaller than the engine's, its end is meant.
void COpenALReverb::SetEnvironment(const SndEnvironment& environment) {
    const SndEnvironment e = SndClampEnvironment(environment);
    const auto set = [&](ALenum parameter, f32 value) { s_al.effectf(m_effect, parameter, value); };
    const auto setGain = [&](ALenum parameter, i32 millibels, f32 max) {
        set(parameter, std::min(SndMillibelsToVolume(millibels), max));
    };
    const auto setPan = [&](ALenum parameter, const f32(&pan)[3]) {
        const f32 length = std::max(std::hypot(pan[0], pan[1], pan[2]), 1.0f);
        const f32 turned[] = {pan[0] / length, pan[1] / length, -pan[2] / length};  // the library's z points back
        s_al.effectfv(m_effect, parameter, turned);
    };
    set(AL_EAXREVERB_DIFFUSION, e.diffusion);
    setGain(AL_EAXREVERB_GAIN, e.room, AL_EAXREVERB_MAX_GAIN);
    setGain(AL_EAXREVERB_GAINHF, e.roomHf, AL_EAXREVERB_MAX_GAINHF);
    setGain(AL_EAXREVERB_GAINLF, e.roomLf, AL_EAXREVERB_MAX_GAINLF);
    set(AL_EAXREVERB_DECAY_TIME, std::min(e.decayTime, AL_EAXREVERB_MAX_DECAY_TIME));
    set(AL_EAXREVERB_DECAY_HFRATIO, e.decayHfRatio);
    set(AL_EAXREVERB_DECAY_LFRATIO, e.decayLfRatio);
    setGain(AL_EAXREVERB_REFLECTIONS_GAIN, e.reflections, AL_EAXREVERB_MAX_REFLECTIONS_GAIN);
    set(AL_EAXREVERB_REFLECTIONS_DELAY, e.reflectionsDelay);
    setPan(AL_EAXREVERB_REFLECTIONS_PAN, e.reflectionsPan);
    setGain(AL_EAXREVERB_LATE_REVERB_GAIN, e.reverb, AL_EAXREVERB_MAX_LATE_REVERB_GAIN);
    set(AL_EAXREVERB_LATE_REVERB_DELAY, std::min(e.reverbDelay, AL_EAXREVERB_MAX_LATE_REVERB_DELAY));
    setPan(AL_EAXREVERB_LATE_REVERB_PAN, e.reverbPan);
    set(AL_EAXREVERB_ECHO_TIME, e.echoTime);
    set(AL_EAXREVERB_ECHO_DEPTH, e.echoDepth);
    set(AL_EAXREVERB_MODULATION_TIME, e.modulationTime);
    set(AL_EAXREVERB_MODULATION_DEPTH, e.modulationDepth);
    set(AL_EAXREVERB_AIR_ABSORPTION_GAINHF,
        std::max(SndMillibelsToVolume(static_cast<i32>(e.airAbsorptionHf)), AL_EAXREVERB_MIN_AIR_ABSORPTION_GAINHF));
    set(AL_EAXREVERB_HFREFERENCE, HF_REFERENCE);
    set(AL_EAXREVERB_LFREFERENCE, LF_REFERENCE);
    set(AL_EAXREVERB_ROOM_ROLLOFF_FACTOR, e.roomRolloffFactor);
    s_al.effecti(m_effect, AL_EAXREVERB_DECAY_HFLIMIT, AL_TRUE);
    s_al.sloti(m_slot, AL_EFFECTSLOT_EFFECT, static_cast<ALint>(m_effect));
}

// What stands in the way takes some of all sound, by the ratio for low tones, and more of the high ones.
void COpenALReverb::SetSource(ALuint source, const SndSourceEnvironment& environment) {
    const SndSourceEnvironment e = SndClampEnvironment(environment);
    const f32 obstruction = static_cast<f32>(e.obstruction), occlusion = static_cast<f32>(e.occlusion);
    const f32 exclusion = static_cast<f32>(e.exclusion);
    const auto setFilter = [&](f32 millibels, f32 hfMillibels) {
        const auto toGain = [](f32 value) { return std::min(SndMillibelsToVolume(static_cast<i32>(value)), 1.0f); };
        s_al.filterf(m_filter, AL_LOWPASS_GAIN, toGain(millibels));
        s_al.filterf(m_filter, AL_LOWPASS_GAINHF, toGain(hfMillibels));
    };
    const f32 blocked = obstruction * e.obstructionLfRatio + occlusion * e.occlusionLfRatio;
    setFilter(static_cast<f32>(e.direct) + blocked, static_cast<f32>(e.directHf) + obstruction + occlusion - blocked);
    alSourcei(source, AL_DIRECT_FILTER, static_cast<ALint>(m_filter));

    const f32 muffled = occlusion * e.occlusionRoomRatio;
    const f32 kept = muffled * e.occlusionLfRatio + exclusion * e.exclusionLfRatio;
    setFilter(static_cast<f32>(e.room) + kept, static_cast<f32>(e.roomHf) + muffled + exclusion - kept);
    alSource3i(source, AL_AUXILIARY_SEND_FILTER, static_cast<ALint>(m_slot), 0, static_cast<ALint>(m_filter));
}
