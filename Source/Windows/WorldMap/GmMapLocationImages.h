#pragma once
#include <vector>

#include "Base/Types.h"

// Which pictures mark a place on the world map: by its kind, its world, who holds it and what the character has done
// there.

enum EImageTokenType : u32 {
    IMAGE_TOKEN_TYPE_CHAPTER2_FACTION_FILL_BACKGROUND,
    IMAGE_TOKEN_TYPE_CHAPTER2_FACTION_FILL_EMBLEM,
    IMAGE_TOKEN_TYPE_SOLID_COLOR,  // there is no art for it
    IMAGE_TOKEN_TYPE_IMAGE_LIST,
};

struct ImageToken {
    EImageTokenType imageTokenType;
    u32 imageListIndex;  // of Text/ConstMapIcons.h
    u32 imageIndex;      // mostly 1 under the pointer, else 0
    bool pulses = false;
    bool operator==(const ImageToken&) const = default;
};

struct MapLocation {
    static MapLocation Of(u32 mission);

    u32 mission = 0;
    u32 world = 0;
    u32 flags = 0;        // EMissionFlags
    u32 type = 0;         // GmMissionGetMarkerType
    bool isHeld = false;  // by a faction
    bool isHardMode = false;
    // In that mode:
    bool isComplete = false, hasPrimary = false;
    u32 completion = 0;  // 0 to 3
    bool isCleared = false;
};

std::vector<ImageToken> MapLocationChooseImages(const MapLocation& location, bool isCompact,
                                                bool isHovered);  // lowest first
