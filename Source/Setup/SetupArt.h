#pragma once
#include <span>

#include "Base/Types.h"

// The pictures that the program has in itself, for the windows that come before the data archive is open: the files
// of Setup/Art. Those of a fixed place have twice its size, for screens that are scaled.

enum ESetupArt : u32 {
    SETUP_ART_BACKGROUND,
    SETUP_ART_LOGO,
    SETUP_ART_BAR,
    SETUP_ART_HEADER,
    SETUP_ART_EMBLEM,
    SETUP_ART_FOLDER,
    SETUP_ART_ICON,  // of the program
};
std::span<const u8> SetupArtGet(ESetupArt art);
