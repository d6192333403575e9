#include "Pack/Art/Canvas.h"
#include "Pack/Shapes.h"
#include "Text/ConstFile.h"

// The models of the sample world. Up is -z, and they stand at z = 0.

namespace {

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
        rock.texturePaths = {PackFileName(FILE_MODEL_TEXTURES)};
        rock.materials.push_back({.layers = {{.texFlags = LAYER_IN_LIGHT}}});
        rock.meshes.emplace_back().texCoords.resize(1);
        ShapeRock(&rock.meshes[0], {}, {65, 50, 50}, 210);
        rock.detailThresholds[0] = 3;
        rock.detailThresholds[1] = 9;
        rock.extents.push_back({0, 65, 70, 0});
        rock.hasImpostor = true;
        PackStore(FILE_ROCK, rock.Write());
    });
}
