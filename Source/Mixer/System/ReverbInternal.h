#pragma once
#include <array>
#include <vector>

#include "Base/Coord.h"
#include "Mixer/Dsp/DSPInternal.h"

// Echoes of rooms. The system has one reverb for everything, and one that takes on what the zones around the listener
// blend into. A zone is a sphere with a soft rim. Levels are in millibels, times in seconds.

namespace Smix {

class SystemI;

constexpr i32 REVERB_INSTANCES = 4;

// As it is until somebody sets another: "off".
struct ReverbProperties {
    i32 instance = 0;
    i32 environment = -1;  // -1: off
    f32 environmentSize = 7.5f, environmentDiffusion = 1;
    i32 room = -10000, roomHf = -10000, roomLf = 0;
    f32 decayTime = 1, decayHfRatio = 1, decayLfRatio = 1;
    i32 reflections = -2602;
    f32 reflectionsDelay = 0.007f;
    Coord3f reflectionsPan;
    i32 reverb = 200;
    f32 reverbDelay = 0.011f;
    Coord3f reverbPan;
    f32 echoTime = 0.25f, echoDepth = 0, modulationTime = 0.25f, modulationDepth = 0;
    f32 airAbsorptionHf = -5, hfReference = 5000, lfReference = 250;  // mB, Hz, Hz
    f32 roomRolloffFactor = 0, diffusion = 0, density = 0;            // the last two in percent
    u32 flags = 0x33F;
};

enum EChannelReverbFlag : u32 { ReverbInstance1 = 0x10, ReverbInstance2 = 0x20, ReverbInstance3 = 0x40 };

// How one channel goes into a reverb.
struct ChannelReverb {
    i32 direct = 0, directHf = 0, room = 0, roomHf = 0;
    i32 obstruction = 0;
    f32 obstructionLfRatio = 0;
    i32 occlusion = 0;
    f32 occlusionLfRatio = 0.25f, occlusionRoomRatio = 1.5f, occlusionDirectRatio = 1;
    i32 exclusion = 0;
    f32 exclusionLfRatio = 1;
    i32 outsideVolumeHf = 0;
    f32 dopplerFactor = 0, rolloffFactor = 0, roomRolloffFactor = 0, airAbsorptionFactor = 1;
    u32 flags = 0xF;

    bool operator==(const ChannelReverb&) const = default;
    i32 getInstance() const {
        return flags & ReverbInstance1 ? 1 : flags & ReverbInstance2 ? 2 : flags & ReverbInstance3 ? 3 : 0;
    }
};

enum EReverbKind : i32 {
    ReverbOwn = 0,        // of the system
    ReverbZoneOwn = 1,    // a zone that makes its own echoes of the channels
    ReverbZoneBlend = 2,  // a zone that the listener hears mixed with the others
};

class ReverbI {
public:
    ReverbI(SystemI* system, EReverbKind kind);
    ~ReverbI();
    ReverbI(const ReverbI&) = delete;
    ReverbI& operator=(const ReverbI&) = delete;

    i32 createInstanceUnit(i32 instance);  // without it an instance only keeps its properties
    i32 releaseInstanceUnit(i32 instance);
    DSPI* getUnit(i32 instance) const { return m_instances[static_cast<u32>(instance)].unit; }

    i32 setProperties(const ReverbProperties& properties);
    void getProperties(ReverbProperties* properties) const;  // of the instance that it names

    // What each software voice sends.
    struct Send {
        DSPConnectionI* connection = nullptr;  // while the voice plays
        f32 presence = 0;                      // of this zone where the source is
    };
    Send* getSend(i32 instance, i32 voice);  // null: there is none

    i32 set3DAttributes(const Coord3f& position, f32 innerRadius, f32 outerRadius);
    const Coord3f& getPosition() const { return m_position; }
    void zoneGain(const Coord3f& position, f32* gain, f32* presence) const;
    EReverbKind getKind() const { return m_kind; }
    f32 m_gain = 0;  // at the listener, when it was last asked

private:
    struct Instance {
        DSPI* unit = nullptr;
        std::vector<Send> sends;
        ReverbProperties properties;
        bool isSent = false;  // the unit has them
    };

    SystemI* m_system;
    EReverbKind m_kind;
    std::array<Instance, REVERB_INSTANCES> m_instances;
    Coord3f m_position;
    f32 m_innerRadius = 0, m_outerRadius = 0;
};

// Mixes reverbs so that the result sounds as loud as its parts.
class ReverbBlend {
public:
    void add(const ReverbProperties& properties, f32 weight);
    void addRoom(i32 room, f32 weight);  // of a reverb that is off: it only has a level
    ReverbProperties get() const;

private:
    f32 m_weight = 0, m_roomWeight = 0;
    f32 m_room = 0, m_roomHf = 0, m_roomLf = 0, m_reflections = 0, m_reverb = 0;
    f32 m_hfReference = 0, m_lfReference = 0;
    f32 m_decayTime = 0, m_decayHfRatio = 0, m_reflectionsDelay = 0, m_reverbDelay = 0;
    f32 m_roomRolloffFactor = 0, m_diffusion = 0, m_density = 0;
};

}  // namespace Smix
