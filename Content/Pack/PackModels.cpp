/*
 * Draws textures in code and builds simple models that wear them. PackModels adds a job for each
 * row of s_wheels, in which PackWheel draws and stores a picture and then a model that names it by
 * its path. The rock is split in two: ArtAddFile gets its texture and a job builds its mesh, and
 * they meet only in the id FILE_MODEL_TEXTURES.
 */
#include "Pack/Art/Art.h"
#include "Pack/Shapes.h"
#include "Text/ConstFile.h"

// Models that stand alone. Up is -z.

namespace {

void DrawRock(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Scales the place so that `waves` waves fit across the picture. Noise gets the same count
        // as an integer, so it should be a whole number.
        const auto noise = [&](f32 waves, u32 seed) {
            return Noise(p.x * waves / canvas.Width(), p.y * waves / canvas.Height(), seed, static_cast<i32>(waves));
        };
        // The weights add up to 1, which keeps the sum in the range of a single Noise.
        const f32 grain = noise(8, 200) * 0.5f + noise(32, 201) * 0.3f + noise(128, 202) * 0.2f;
        // The distance from the line where the noise crosses 0.65. It is 0 on that line, and the
        // darkening below ends at 0.25 / 6, about 0.04, so the cracks are thin.
        const f32 crack = std::fabs(noise(8, 203) + 0.3f * noise(32, 204) - 0.65f);
        // Moss begins where the sum passes 0.85 and is at its thickest, 0.6, from 1.0 on, so the
        // stone still shows through.
        const f32 moss = std::clamp((noise(4, 205) + 0.4f * noise(16, 206) - 0.85f) * 4, 0.0f, 0.6f);
        const Ink stone = CCanvas::Light(INK_ROCK, (grain - 0.5f) * 0.9f - std::clamp(0.25f - 6 * crack, 0.0f, 0.25f));
        canvas.Blend(x, y, Mix(stone, INK_LEAVES, moss), 1);
    });
}

// ---- Behind the pages of the store: wheels of ornaments that turn slowly, one for each kind of goods ----

constexpr struct {
    u32 fileId;
    u32 motif;
} s_wheels[] = {{193159, 10}, {193156, 28}, {296983, 11}, {272066, 13}, {200569, 34}};
constexpr u32 WHEEL_SIZE = 512;

void DrawWheel(CCanvas& canvas, u32 motif) {
    constexpr f32 MIDDLE = WHEEL_SIZE / 2;
    const auto draw = [&](const auto& shape, f32 alpha) { canvas.Fill(shape, INK_TEXT.Alpha(alpha)); };
    for (const f32 radius : {250.0f, 240.0f, 176.0f, 96.0f})
        draw([=](Coord2f p) { return Ring(Circle(p, MIDDLE, MIDDLE, radius), radius > 245 ? 3.5f : 1.6f); }, 0.8f);
    constexpr u32 MOTIF_COUNT = 12;
    for (u32 i = 0; i < MOTIF_COUNT; ++i) {
        // Counted from the y axis: ornament 0 lies along y, and number 3, a quarter turn on, along
        // x.
        const f32 turn = static_cast<f32>(i) / MOTIF_COUNT * 2 * MATH_PI;
        const Coord2f way{std::sin(turn), std::cos(turn)};
        const auto at = [&](f32 distance) { return Coord2f{MIDDLE + way.x * distance, MIDDLE + way.y * distance}; };
        const Coord2f place = at(208);
        // Keeps an ornament within 26 pixels of its place, so that it can't run over its
        // neighbours. The clip has to go before the spoke is drawn, which lies outside of it.
        canvas.Clip(place.x - 26, place.y - 26, place.x + 26, place.y + 26);
        MotifDraw(canvas, motif, place, i % 3 ? 20 : 40, INK_TEXT.Alpha(0.85f));
        canvas.Unclip();
        draw([=, from = at(100), to = at(172)](Coord2f p) { return Stroke(p, from, to, i % 3 ? 1 : 2.4f); }, 0.6f);
    }
    // Each circle has its middle 48 pixels out and a radius of 48, so it passes through the middle
    // of the wheel and touches the ring of radius 96.
    for (f32 distance = 0; distance < 6; ++distance) {  // petals around the middle
        const f32 turn = distance / 6 * 2 * MATH_PI;
        const Coord2f p0{MIDDLE + std::sin(turn) * 48, MIDDLE + std::cos(turn) * 48};
        draw([=](Coord2f p) { return Ring(Circle(p, p0.x, p0.y, 48), 1.6f); }, 0.7f);
    }
}

void PackWheel(u32 index) {
    CCanvas canvas({WHEEL_SIZE, WHEEL_SIZE});
    DrawWheel(canvas, s_wheels[index].motif);
    // The row in s_wheels decides the texture's id: another order there gives the pictures other
    // ids.
    const u32 textureId = FILE_PREGAME_TEXTURES + 40 + index;
    PackStore(textureId, canvas.Encode());

    // The camera looks along x from 60 units away.
    constexpr u32 LOOP_SECONDS = 120, KEYS = 24;
    constexpr struct {
        Coord3f middle;
        f32 radius;
        f32 turns;
    } WHEELS[] = {{{30, 62, -22}, 88, 1}, {{12, -58, 26}, 46, -1}, {{60, -90, -62}, 70, 1}};
    StoredModel model;
    model.texturePaths = {PackFileName(textureId)};
    // The wheels overlap and are partly transparent. If they wrote depth, a nearer one could cut
    // holes into those behind it.
    model.materials.push_back(
        {.flags = MATERIAL_TWO_SIDED | MATERIAL_NO_DEPTH_WRITE,
         .sortKind = 8,
         .layers = {{.texFlags = LAYER_CLAMP | LAYER_SMOOTH_MIPS | LAYER_FADING, .texOp = LAYER_OP_BLEND}}});
    model.bones.resize(1);
    StoredMesh& mesh = ShapeAddMesh(&model, 0);
    for (const auto& wheel : WHEELS) {
        StoredBone& bone = model.bones.emplace_back(StoredBone{.parent = 0, .pivot = wheel.middle});
        // One key more than there are steps, so that the loop closes: key 24 has half = pi, which
        // gives (0, 0, 0, -1), the same rotation as (0, 0, 0, 1) at key 0.
        for (u32 key = 0; key <= KEYS; ++key) {
            // A quaternion takes half of the angle. A step is 15 degrees in 5 seconds, about x,
            // the way the camera looks; negative `turns` go the other way.
            const f32 half = wheel.turns * MATH_PI * static_cast<f32>(key) / KEYS;
            bone.rotations.push_back(
                {LOOP_SECONDS * MODEL_TICKS_PER_SECOND / KEYS * key, {std::sin(half), 0, 0, std::cos(half)}});
        }
        const f32 r = wheel.radius;
        ShapeCard(&mesh, wheel.middle + Coord3f{0, -r, -r}, {0, 2 * r, 0}, {0, 0, 2 * r});
        // The card's four corners follow the bone added above. Bone 0 is the root, so the wheels
        // have 1, 2 and 3.
        mesh.groups.push_back({4, {static_cast<u8>(model.bones.size() - 1)}});
    }
    ShapeAddLoop(&model, LOOP_SECONDS);
    model.extents.push_back({0, 200, 150, 150});
    PackStore(s_wheels[index].fileId, model.Write());
}

}  // namespace

void PackModels() {
    for (u32 index = 0; index < std::size(s_wheels); ++index)
        PackAddJob([index] { PackWheel(index); });
    ArtAddFile(FILE_MODEL_TEXTURES, {256, 256}, DrawRock);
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
