#pragma once
#include "Mixer/SmixInternal.h"

// Lets a tool on the network watch the mixer: it connects, says what it wants to see and how often, and gets the graph
// and the load of the processor. One server for all systems that were initialised with InitProfile. It has no thread.
//
// Everything on the wire is little-endian. A packet is {u32 bytes, u32 ms since the server began, u8 type, u8 subtype,
// u16 0} and its data. The tool sends such a head with type 0, then {u8 type, u8 subtype, u32 interval in ms}.

namespace Smix {

class DSPGraph;

enum EProfilePacket : u8 {
    ProfileDsp = 1,  // for each unit: u32 identity, char name[32], i32 inputs, u8 isActive, i32 level of the tree
    ProfileCpu = 3,  // f32 mixer, f32 streams, f32 update: percent
};

struct ProfileUsage {
    f32 mixer, stream, update;
};

i32 profileCreate(u16 port);  // 0: 9264. For each system that wants it; the first one starts the server
void profileRelease();        // the last one ends it
i32 profileUpdate(DSPGraph& graph, const ProfileUsage& usage, u32 elapsedMs);

}  // namespace Smix
