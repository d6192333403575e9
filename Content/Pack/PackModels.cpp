#include "Base/Math.h"
#include "Pack/Art/Canvas.h"
#include "Pack/StoredModel.h"
#include "Text/ConstFile.h"

// The models of the sample world. Up is -z, and they stand at z = 0.

namespace {

enum EMaterialFile : u16 {  // flags of texture layers, as model files number them
    LAYER_MODULATE = 0x2,
    LAYER_LIT = 0x8,
    LAYER_SMOOTH_MIPS = 0x8000,
};

std::u16string GetFileName(u32 fileId) {
    char16_t name[FILE_ID_MAX_PATH];
    FileIdToPath(fileId, name);
    return name;
}

// A ball that wind and ice have worked on. `direction` need not have length 1.
Coord3f GetRockPoint(const Coord3f& direction, const Coord3f& size, u32 seed) {
    const Coord3f d = MathNormalize(direction);
    f32 radius = 1;
    for (u32 octave = 0; octave < 3; ++octave) {
        const f32 scale = 1.7f * static_cast<f32>(1 << octave);
        const auto noise = [&](f32 a, f32 b, u32 side) {
            return Noise((a + 2) * scale, (b + 2) * scale, seed + 3 * octave + side) - 0.5f;
        };
        radius += (noise(d.x, d.y, 0) + noise(d.y, d.z, 1) + noise(d.z, d.x, 2)) * 0.5f / scale;
    }
    return {d.x * radius * size.x, d.y * radius * size.y, d.z * radius * size.z - 0.4f * size.z};
}

// Six faces of a cube, blown up.
StoredMesh MakeRock(const Coord3f& size, u32 seed) {
    constexpr u32 STEPS = 8;
    StoredMesh mesh;
    mesh.texCoords.resize(1);
    for (u32 face = 0; face < 6; ++face) {
        const f32 side = face & 1 ? 1 : -1;
        const auto getDirection = [&](f32 a, f32 b) {  // a, b and the side turn to the right
            const Coord3f d = {side, a, side * b};
            return face / 2 == 0 ? d : face / 2 == 1 ? Coord3f{d.z, d.x, d.y} : Coord3f{d.y, d.z, d.x};
        };
        const u32 first = static_cast<u32>(mesh.positions.size());
        for (u32 row = 0; row <= STEPS; ++row)
            for (u32 column = 0; column <= STEPS; ++column) {
                const auto getPoint = [&](f32 right, f32 down) {
                    const auto toCube = [](f32 step) { return std::tan((step / STEPS - 0.5f) * MATH_PI / 2); };
                    return GetRockPoint(
                        getDirection(toCube(static_cast<f32>(column) + right), toCube(static_cast<f32>(row) + down)),
                        size, seed);
                };
                constexpr f32 NEAR = 0.3f;
                mesh.positions.push_back(getPoint(0, 0));
                mesh.normals.push_back(MathNormalize(
                    MathCross(getPoint(NEAR, 0) - getPoint(-NEAR, 0), getPoint(0, NEAR) - getPoint(0, -NEAR))));
                mesh.texCoords[0].push_back(
                    {static_cast<f32>(column) / STEPS, static_cast<f32>(row) / STEPS + 0.37f * static_cast<f32>(face)});
                if (row == STEPS || column == STEPS) continue;
                const u32 at = first + row * (STEPS + 1) + column, below = at + STEPS + 1;
                for (const u32 corner : {at, at + 1, below, below, at + 1, below + 1})
                    mesh.indices.push_back(static_cast<u16>(corner));
            }
    }
    return mesh;
}

void DrawRock(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const auto noise = [&](f32 waves, u32 seed) {
            return Noise(p.x * waves / canvas.Width(), p.y * waves / canvas.Height(), seed, static_cast<i32>(waves));
        };
        const f32 grain = noise(8, 200) * 0.5f + noise(32, 201) * 0.3f + noise(128, 202) * 0.2f;
        const f32 crack = std::fabs(noise(8, 203) + 0.3f * noise(32, 204) - 0.65f);
        const f32 moss = std::clamp((noise(4, 205) + 0.4f * noise(16, 206) - 0.85f) * 4, 0.0f, 0.6f);
        const Ink stone = CCanvas::Light(INK_ROCK, (grain - 0.5f) * 0.9f - std::clamp(0.25f - 6 * crack, 0.0f, 0.25f));
        canvas.Blend(x, y, Mix(stone, INK_LEAVES, moss), 1);
    });
}

}  // namespace

void PackModels() {
    PackAddJob([] {
        CCanvas canvas({256, 256});
        DrawRock(canvas);
        PackStore(FILE_MODEL_TEXTURES, canvas.Encode());
    });
    PackAddJob([] {
        StoredModel rock;
        rock.texturePaths = {GetFileName(FILE_MODEL_TEXTURES)};
        rock.materials.push_back({.layers = {{.texFlags = LAYER_MODULATE | LAYER_LIT | LAYER_SMOOTH_MIPS}}});
        rock.meshes.push_back(MakeRock({65, 50, 50}, 210));
        rock.detailThresholds[0] = 3;
        rock.detailThresholds[1] = 9;
        rock.extents.push_back({0, 65, 70, 0});
        rock.hasImpostor = true;
        PackStore(FILE_ROCK, rock.Write());
    });
}
