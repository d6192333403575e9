/*
 * Checks how the layers of a material are divided into passes of texture stages when a device
 * offers a limited number of stages. Build asks for one pass after another until it is told that
 * the last one is done, and returns what was placed where. Two tests compare chosen cases, and the
 * third checks general rules on random materials.
 */
#include "Graphics/GrStage.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// The layer is -1 for a stage that shows no layer, such as the one that closes a pass in the cases
// below.
struct Placed {
    u32 colorOp, alphaOp;
    i32 layer;
    bool operator==(const Placed&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Placed& p) {
        return out << "{" << p.colorOp << ", " << p.alphaOp << ", " << p.layer << "}";
    }
};

std::vector<std::vector<Placed>> Build(const std::vector<u32>& ops, std::vector<u32> flags, u32 room) {
    // Flags that the caller left out become 0.
    flags.resize(ops.size());
    std::vector<std::vector<Placed>> passes;
    u32 counts[32];
    bool last = false;
    while (!last && passes.size() < arrsize(counts)) {
        GrStage stages[64];
        const u32 pass = static_cast<u32>(passes.size());
        // Goes in as the number of stages on offer and comes back as the number used.
        counts[pass] = room;
        // Stopping here normally leaves last false, so the check after the loop reports it. That
        // check is an EXPECT because ASSERT cannot be used in a function that returns a value.
        if (!GrStageBuildPass(ops, flags.data(), pass, counts, stages, &last)) break;
        passes.emplace_back();
        for (u32 i = 0; i < counts[pass]; ++i)
            passes.back().push_back({stages[i].colorOp, stages[i].alphaOp, stages[i].texLayer});
    }
    EXPECT_TRUE(last);
    return passes;
}

}  // namespace

TEST(Stage, PacksLayersIntoPasses) {
    using Passes = std::vector<std::vector<Placed>>;
    EXPECT_EQ(Build({0}, {}, 4), (Passes{{{0, 16, 0}, {0, 24, -1}}}));
    // The first layer is simply taken, with operation 0, and its own operation 3 moves to the
    // closing stage, where the pass joins the picture.
    EXPECT_EQ(Build({3, 3}, {}, 4), (Passes{{{0, 16, 0}, {3, 16, 1}, {3, 24, -1}}}));
    EXPECT_EQ(Build({0, 4, 1}, {}, 4), (Passes{{{0, 16, 0}, {4, 16, 1}, {1, 16, 2}, {0, 24, -1}}}));
    // The middle layer's argument is applied first, so it changes places with the one below.
    EXPECT_EQ(Build({0, 3, 7}, {0, GR_TEXFLAG_ADD_ARG, 0}, 4),
              (Passes{{{3, 16, 1}, {3, 16, 0}, {7, 16, 2}, {0, 24, -1}}}));
    // A layer that fades with the model.
    EXPECT_EQ(Build({7}, {GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA}, 7), (Passes{{{13, 13, 0}, {7, 24, -1}}}));
}

TEST(Stage, StartsANewPassForWireframe) {
    // Seven stages would hold both layers, so the second pass is due to the flag.
    const auto passes = Build({0, 13}, {0, GR_TEXFLAG_WIREFRAME}, 7);
    ASSERT_EQ(passes.size(), 2u);
    EXPECT_EQ(passes[1].back(), (Placed{13, 24, -1}));
}

TEST(Stage, EveryMaterialFitsEveryDevice) {
    // A fixed seed gives the same materials in every run, so a reported run number can be
    // repeated.
    std::mt19937 random(1);
    for (u32 run = 0; run < 20000; ++run) {
        std::vector<u32> ops(1 + random() % 6), flags(ops.size());
        for (u32 i = 0; i < ops.size(); ++i) {
            ops[i] = random() % 16;
            // About half the layers get one flag: 1, 2 or 4.
            if (random() % 2) flags[i] = 1u << random() % 3;
        }
        const u32 room = 2 + random() % 6;
        std::vector<u32> seen(ops.size());
        for (const auto& pass : Build(ops, flags, room)) {
            EXPECT_GE(pass.size(), 2u);
            EXPECT_LE(pass.size(), room);
            for (const Placed& stage : pass)
                if (stage.layer >= 0) ++seen[stage.layer];
        }
        // Each layer must appear exactly once over all passes, neither lost nor drawn twice.
        EXPECT_EQ(seen, std::vector<u32>(ops.size(), 1)) << "run " << run;
        if (HasFailure()) break;
    }
}
