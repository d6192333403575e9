/*
 * Keeps the settings of reverbs, passes them to DSP units and mixes several into one. A ReverbI
 * holds its instances' properties from the start, but they reach a unit only when setProperties is
 * called after createInstanceUnit. For zones, zoneGain turns the distance from the centre into a
 * level. ReverbBlend gathers weighted sums through add and addRoom, and get divides them by the
 * weights at the end.
 */
#include <algorithm>
#include <cmath>

#include "Mixer/System/SystemInternal.h"

namespace Smix {

ReverbI::ReverbI(SystemI* system, EReverbKind kind) : m_system(system), m_kind(kind) {
    // Each instance carries its own number, so that what getProperties copies out names the same
    // instance that was asked for.
    for (i32 i = 0; i < REVERB_INSTANCES; ++i)
        m_instances[static_cast<u32>(i)].properties.instance = i;
}

ReverbI::~ReverbI() {
    for (i32 i = 0; i < REVERB_INSTANCES; ++i)
        releaseInstanceUnit(i);
}

i32 ReverbI::createInstanceUnit(i32 index) {
    if (index < 0 || index >= REVERB_INSTANCES) return ResultReverbInstance;
    Instance& instance = m_instances[static_cast<u32>(index)];
    // A second call changes nothing. A new unit doesn't get the stored properties here; they
    // follow with the next setProperties.
    if (instance.unit) return ResultOk;
    SMIX_TRY(m_system->m_graph.createByType(DSPTypeSfxReverb, &instance.unit));
    // One send for each software voice, so that the voice number is the index. The system refuses
    // to change that count while it runs.
    instance.sends.resize(static_cast<u32>(m_system->getSoftwareChannels()));
    return instance.unit->setParameter(0, -10000);  // the sound itself comes from the channels
}

i32 ReverbI::releaseInstanceUnit(i32 index) {
    if (index < 0 || index >= REVERB_INSTANCES) return ResultReverbInstance;
    Instance& instance = m_instances[static_cast<u32>(index)];
    if (instance.unit) instance.unit->release();
    instance.unit = nullptr;
    // A later unit starts without settings, so setProperties must send them all again.
    instance.isSent = false;
    instance.sends.clear();
    return ResultOk;
}

ReverbI::Send* ReverbI::getSend(i32 instance, i32 voice) {
    std::vector<Send>& sends = m_instances[static_cast<u32>(instance)].sends;
    // A negative voice turns into a huge unsigned number and gets null like one beyond the end, as
    // does any voice while the instance has no unit. The instance itself isn't checked.
    return static_cast<u32>(voice) < sends.size() ? &sends[static_cast<u32>(voice)] : nullptr;
}

i32 ReverbI::setProperties(const ReverbProperties& wanted) {
    if (wanted.instance < 0 || wanted.instance >= REVERB_INSTANCES) return ResultReverbInstance;
    Instance& instance = m_instances[static_cast<u32>(wanted.instance)];
    // The old values were clamped as well, so the comparison below is between what the unit has
    // and what it should get. A decay time of 50 after one of 20 becomes 20 and isn't sent again.
    const ReverbProperties old = instance.properties;
    ReverbProperties& now = instance.properties;
    now = wanted;
    now.environment = std::clamp(now.environment, -1, 25);
    now.environmentSize = std::clamp(now.environmentSize, 1.0f, 100.0f);
    now.environmentDiffusion = std::clamp(now.environmentDiffusion, 0.0f, 1.0f);
    for (i32* room : {&now.room, &now.roomHf, &now.roomLf})
        *room = std::clamp(*room, -10000, 0);
    now.decayTime = std::clamp(now.decayTime, 0.1f, 20.0f);
    now.decayHfRatio = std::clamp(now.decayHfRatio, 0.1f, 2.0f);
    now.decayLfRatio = std::clamp(now.decayLfRatio, 0.1f, 2.0f);
    now.reflections = std::clamp(now.reflections, -10000, 1000);
    now.reflectionsDelay = std::clamp(now.reflectionsDelay, 0.0f, 0.3f);
    now.reverb = std::clamp(now.reverb, -10000, 2000);
    now.reverbDelay = std::clamp(now.reverbDelay, 0.0f, 0.1f);
    now.echoTime = std::clamp(now.echoTime, 0.075f, 0.25f);
    now.echoDepth = std::clamp(now.echoDepth, 0.0f, 1.0f);
    now.modulationTime = std::clamp(now.modulationTime, 0.04f, 4.0f);
    now.modulationDepth = std::clamp(now.modulationDepth, 0.0f, 1.0f);
    now.airAbsorptionHf = std::clamp(now.airAbsorptionHf, -100.0f, 0.0f);
    now.hfReference = std::clamp(now.hfReference, 1000.0f, 20000.0f);
    now.lfReference = std::clamp(now.lfReference, 20.0f, 1000.0f);
    now.roomRolloffFactor = std::clamp(now.roomRolloffFactor, 0.0f, 10.0f);
    now.diffusion = std::clamp(now.diffusion, 0.0f, 100.0f);
    now.density = std::clamp(now.density, 0.0f, 100.0f);

    DSPI* unit = instance.unit;
    if (!unit) return ResultOk;
    // Environment -1 switches off only a reverb of the system, and only while no ambient reverb is
    // active; zones stay on.
    const bool isOn = m_kind != ReverbOwn || now.environment != -1 || m_system->m_isAmbientActive;
    // Only a unit that goes from on to off is reset.
    if (!isOn && unit->has(DSPActive)) unit->reset();
    unit->setActive(isOn);

    const auto number = [](i32 millibels) { return static_cast<f32>(millibels); };
    struct Parameter {
        f32 old, now;
    };
    // The order is that of the unit's parameters, counted from 1: room is 1, decay time 4, the low
    // reference 14. An entry put in between would shift all that follow.
    const Parameter parameters[] = {{number(old.room), number(now.room)},
                                    {number(old.roomHf), number(now.roomHf)},
                                    {old.roomRolloffFactor, now.roomRolloffFactor},
                                    {old.decayTime, now.decayTime},
                                    {old.decayHfRatio, now.decayHfRatio},
                                    {number(old.reflections), number(now.reflections)},
                                    {old.reflectionsDelay, now.reflectionsDelay},
                                    {number(old.reverb), number(now.reverb)},
                                    {old.reverbDelay, now.reverbDelay},
                                    {old.diffusion, now.diffusion},
                                    {old.density, now.density},
                                    {old.hfReference, now.hfReference},
                                    {number(old.roomLf), number(now.roomLf)},
                                    {old.lfReference, now.lfReference}};
    for (i32 i = 0; const Parameter& parameter : parameters) {
        ++i;  // parameter 0 is the dry level
        // Until all of them have gone through once, isSent stays false and unchanged values are
        // sent, too.
        if (parameter.old != parameter.now || !instance.isSent) SMIX_TRY(unit->setParameter(i, parameter.now));
    }
    instance.isSent = true;
    return ResultOk;
}

void ReverbI::getProperties(ReverbProperties* properties) const {
    const i32 instance = properties->instance;
    // The instance number is read before the whole struct is overwritten. With a bad number the
    // caller's struct stays as it was.
    if (instance >= 0 && instance < REVERB_INSTANCES) *properties = m_instances[static_cast<u32>(instance)].properties;
}

i32 ReverbI::set3DAttributes(const Coord3f& position, f32 innerRadius, f32 outerRadius) {
    // Written as a negation so that NaN is refused, too. Equal radii are allowed and make a hard
    // rim.
    if (!(innerRadius >= 0 && outerRadius >= innerRadius)) return ResultBadParam;
    m_position = position;
    m_innerRadius = innerRadius;
    m_outerRadius = outerRadius;
    return ResultOk;
}

void ReverbI::zoneGain(const Coord3f& position, f32* gain, f32* presence) const {
    *gain = *presence = 1;
    // A reverb of the system has no place and is heard in full everywhere.
    if (m_kind == ReverbOwn) return;
    const Coord3f offset = position - m_position;
    const f32 distance = MathLength(offset);
    if (distance <= m_innerRadius) return;
    if (distance >= m_outerRadius) {
        *gain = *presence = 0;
        return;
    }
    // The two returns above cover equal radii, so this never divides by zero. With radii 10 and
    // 30, a distance of 20 gives a share of 0.5, a presence of 0.5 and a gain of 10^-1.5, about
    // 0.03. Just inside the rim the gain nears 0.001, or -60 dB.
    const f32 share = (distance - m_innerRadius) / (m_outerRadius - m_innerRadius);
    *gain = std::pow(10.0f, -3 * share);
    *presence = 1 - share;
}

// ---- Blending: levels as loudness, frequencies by their ratio, the rest as numbers ----
constexpr f32 LOUDNESS_PER_MILLIBEL = 0.002f;

void ReverbBlend::add(const ReverbProperties& properties, f32 weight) {
    // Levels are summed as loudness and turned back in get. Equal weights of 0 and -1000 give (1 +
    // 0.135) / 2 = 0.568, which is -283 millibels and not -500.
    const auto loudness = [&](i32 millibels) {
        return weight * std::exp(static_cast<f32>(millibels) * LOUDNESS_PER_MILLIBEL);
    };
    // Summing logarithms gives the geometric mean: 1000 and 4000 Hz with equal weights become 2000
    // Hz.
    const auto pitch = [&](f32 frequency) { return frequency > 0 ? weight * std::log(frequency) : 0; };
    m_weight += weight;
    addRoom(properties.room, weight);
    m_roomHf += loudness(properties.roomHf);
    m_roomLf += loudness(properties.roomLf);
    m_reflections += loudness(properties.reflections);
    m_reverb += loudness(properties.reverb);
    m_hfReference += pitch(properties.hfReference);
    m_lfReference += pitch(properties.lfReference);
    m_decayTime += weight * properties.decayTime;
    m_decayHfRatio += weight * properties.decayHfRatio;
    m_reflectionsDelay += weight * properties.reflectionsDelay;
    m_reverbDelay += weight * properties.reverbDelay;
    m_roomRolloffFactor += weight * properties.roomRolloffFactor;
    m_diffusion += weight * properties.diffusion;
    m_density += weight * properties.density;
}

// Has a weight apart from m_weight, so a reverb that is off lowers the level without touching
// decay, delays or frequencies. Room 0 mixed evenly with one at -10000 gives about -347.
void ReverbBlend::addRoom(i32 room, f32 weight) {
    m_roomWeight += weight;
    m_room += weight * std::exp(static_cast<f32>(room) * LOUDNESS_PER_MILLIBEL);
}

ReverbProperties ReverbBlend::get() const {
    ReverbProperties blended;
    // Anything but -1 would do: with the default, setProperties would take the blend for a reverb
    // that is off.
    blended.environment = 0;
    const auto millibels = [](f32 sum, f32 weight) {
        // Without any loudness there is no logarithm to take, so the result is the lowest level.
        return sum > 0 ? static_cast<i32>(std::lround(std::log(sum / weight) / LOUDNESS_PER_MILLIBEL)) : -10000;
    };
    blended.room = millibels(m_room, m_roomWeight);
    // When only addRoom was called, the rest keeps its defaults instead of being divided by zero.
    // Fields that add doesn't gather, such as the pans and the echo, keep them in any case.
    if (!(m_weight > 0)) return blended;
    blended.roomHf = millibels(m_roomHf, m_weight);
    blended.roomLf = millibels(m_roomLf, m_weight);
    blended.reflections = millibels(m_reflections, m_weight);
    blended.reverb = millibels(m_reverb, m_weight);
    blended.hfReference = std::exp(m_hfReference / m_weight);
    blended.lfReference = std::exp(m_lfReference / m_weight);
    blended.decayTime = m_decayTime / m_weight;
    blended.decayHfRatio = m_decayHfRatio / m_weight;
    blended.reflectionsDelay = m_reflectionsDelay / m_weight;
    blended.reverbDelay = m_reverbDelay / m_weight;
    blended.roomRolloffFactor = m_roomRolloffFactor / m_weight;
    blended.diffusion = m_diffusion / m_weight;
    blended.density = m_density / m_weight;
    return blended;
}

}  // namespace Smix
