#pragma once
#include "Mixer/System/SystemInternal.h"
#include "Platform/PlatEax.h"

// What the outputs with voices of their own have in common. The card places a source and lets it fade with the
// distance; its cone and Doppler pitch are the library's, so that they are the same everywhere.

namespace Smix {

// Where several listeners hear it, the card has one that stands still.
Listener getCardListener(const SystemI& system);

// A source whose fading the card doesn't know lies next to the listener, and the library fades it.
struct CardPlace {
    Coord3f position;  // in the system's space
    f32 minDistance = 1, maxDistance = 1;
};
bool isFadedByCard(const ChannelReal& voice);
CardPlace getCardPlace(const ChannelReal& voice);

// What the card does to one channel: its own settings, and what lies between it and the listener.
ChannelReverb getCardReverb(const ChannelReal& voice, i32 instance);

i32 toMillibels(f32 gain);  // -10000 for silence

// The reverb of the card, on all levels of EAX. Without one everything succeeds and does nothing.
class EaxReverb {
public:
    u32 m_level = 0;  // 2 to 5; 0: there is none
    u32 getCaps() const { return m_level ? u32{CapsEax2} << (m_level - 2) : 0; }

    i32 setProperties(IPlatEax& card, const ReverbProperties& properties);
    bool mute(IPlatEax& card) const;

    // ---- Sources ----
    i32 resetSource(IPlatEax& source) const;
    i32 setSource(IPlatEax& source, const ChannelReverb& reverb) const;
    i32 muteSource(IPlatEax& source) const;
    // Levels of the speakers from `first` on, on level 5 only.
    i32 setSpeakers(IPlatEax& source, i32 first, std::span<const f32> levels, bool is3D) const;

private:
    std::span<const PlatGuid> getSlots() const;
    i32 loadSlot(IPlatEax& card, u32 slot);
    u32 m_loadedSlots = 0;  // a bit each
};

}  // namespace Smix
