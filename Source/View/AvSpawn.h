#pragma once
#include "View/AvGhost.h"

// Effects that belong to a character, or to a place: each becomes a ghost (View/AvGhost.h), or hangs on the character's
// model until it has played. One whose file is still on its way waits for it.
//
//   AvSpawnGhost({.fileId = FILE_SPARKS, .owner = agentId, .type = SPAWN_LINKED});

enum EAvSpawnType : u32 {
    SPAWN_LINKED = 0x1,  // to its owner's model, if the file says where
    SPAWN_SCALED = 0x2,  // with its owner
    SPAWN_FOLLOWS = 0x4,
    SPAWN_AT_POSITION = 0x8,
};

struct PendingGhost {
    u32 fileId;     // 0: nothing happens
    u32 owner = 0;  // agent; 0 only with SPAWN_AT_POSITION
    u32 type = 0;   // EAvSpawnType
    u32 flags = 0;  // EGhostFlag
    Coord3f position = {};
    u32 target = 0;  // agent that it faces or reaches
    u32 sequenceId = 0;
    f32 duration = 0;  // as for ghosts
    u32 teamColor = 0;
};
void AvSpawnGhost(const PendingGhost& pending);
u32 AvSpawnGetEffectFile(u32 effect);  // 0: none

void AvSpawnUpdate();
void AvSpawnCancel(u32 owner, u32 ghostFlags = 0);  // what still waits for its file; only ghosts with these flags
void AvSpawnShutdown();
