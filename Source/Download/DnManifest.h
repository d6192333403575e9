#pragma once
#include <vector>

#include "Base/Types.h"

// The program knows by heart only a few files that it can't start without (ConstManifestGet). Which ones the game
// consists of, a file of the archive says, so that new art needs no new program: the lists of ids, in the order of
// EDnManifest, each behind its count. A game that came with all files in a snapshot has nothing to fetch, and no lists.

constexpr u32 FILE_MANIFESTS = 409990;

enum EDnManifest : u32 {
    DN_MANIFEST_START,  // what the login and the selection of characters show
    DN_MANIFEST_GAME,   // the loading screen of the first map waits for it
    DN_MANIFEST_LATE,   // other languages, and pictures that are looked at now and then
    DN_MANIFESTS,
};
std::vector<u32> DnManifestRead(EDnManifest manifest);
