/*
 * Loads the input as an environment and weighs one point against each of its regions, then reads
 * the same bytes as shore chains and builds a strip from each. A refusal by the first reader
 * doesn't keep the second from running.
 */
#include "Map/Environment/ShrInternal.h"

// The air and the shores of map files: each input is read as both.

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    const std::span<const u8> chunk(data, bytes);
    const MapNames names = {u"One", u"Two"};
    if (CEnvironment* environment = EnvLoad(chunk, names, {0, 0, 6144, 6144}, nullptr, nullptr)) {
        for (const auto& region : environment->regions) {
            f32 weight;
            EnvRegionGetWeight({3000, 3000}, *region, &weight);
        }
        EnvDestroy(environment);
    }
    std::vector<ShrChain> chains;
    if (!ShrReadChains(chunk, names, &chains)) return 0;
    for (ShrChain& chain : chains) {
        // No texture is loaded here, so the chain is given dimensions before the strip is built.
        chain.textureDims = {64, 64};
        std::vector<EnvVertex> vertices;
        std::vector<u16> indices;
        ShrBuildStrip(chain, {0, 0, 6144, 6144}, &vertices, &indices);
    }
    return 0;
}
