/*
 * Paints a picture for each plant and packs it with a small model of four leaning triangles that
 * show it. Each job enters PackSprite, which makes one random generator from the plant's number,
 * hands it to a painting function and then goes on drawing the tufts' sizes from it, so one more
 * random draw while painting changes the tufts as well. ROOT ties picture and triangles together:
 * the painted ground line and the depth to which the tips are sunk must agree, or the stems would
 * float or start too deep.
 */
#include "Pack/Props/Prop.h"

// Grass and flowers: a few tufts together, each on a triangle that stands on its tip and whose upper edge sways.

namespace {

constexpr f32 ROOT = 0.25f;  // so much of the picture, with the tip, lies in the ground

struct Blade {
    f32 from, to;  // where it stands and leans, across the picture
    f32 height;
    f32 width;
    Ink ink;
};

// The blade is ten strokes in a row. Its lean grows with the square of the part already climbed,
// so it leaves the ground upright and bends towards its tip: halfway up it has gone a quarter of
// the way sideways. It begins 2 pixels below the ground line.
void DrawBlade(CCanvas& canvas, const Blade& blade) {
    constexpr u32 STEPS = 10;
    const f32 height = canvas.Height() * (1 - ROOT);
    Coord2f last{blade.from, height + 2};
    for (u32 i = 1; i <= STEPS; ++i) {
        const f32 part = static_cast<f32>(i) / STEPS;
        const Coord2f next{std::lerp(blade.from, blade.to, part * part), height + 2 - part * blade.height};
        const f32 width = blade.width * (1.05f - part);
        canvas.Clip(std::min(last.x, next.x) - 6, next.y - 6, std::max(last.x, next.x) + 6, last.y + 6);
        // Dark between the stems, light above.
        const Ink ink = CCanvas::Light(blade.ink, -0.1f + 0.26f * part);
        canvas.Fill([&](Coord2f p) { return Stroke(p, last, next, width); }, ink);
        last = next;
    }
    // The clip still holds the box around the last stroke, and petals painted next would be cut
    // off by it.
    canvas.Unclip();
}

// How far to either side the triangle reaches at a height above the ground; both are parts of the picture.
f32 GetReach(f32 height) {
    // The whole width is reached at 0.75, the picture's upper edge, where this gives 0.5. At the
    // ground it gives 0.125, and at -0.25, the tip, nothing.
    return 0.5f * (height + ROOT);
}

void DrawGrass(CCanvas& canvas, CRandom& random, u32 count, f32 tallest, const Ink& light, const Ink& dark) {
    const f32 width = canvas.Width();
    for (u32 i = 0; i < count; ++i) {
        const f32 side = 2 * random.Float() - 1;
        const f32 height = tallest * (1 - ROOT) * (1 - 0.25f * side * side) * std::lerp(0.5f, 1.0f, random.Float());
        // Both ends stay inside the triangle, since what is painted outside of it doesn't show. In
        // a picture of 128 pixels the feet stand between about 51 and 77, while tips may spread
        // the farther the higher they reach.
        DrawBlade(canvas, {(0.5f + side * GetReach(0) * 0.8f) * width, (0.5f + side * GetReach(height) * 0.95f) * width,
                           height * canvas.Height(), width * std::lerp(0.03f, 0.05f, random.Float()),
                           Mix(dark, light, random.Float())});
    }
}

void DrawFlowers(CCanvas& canvas, CRandom& random, const Ink& petals, const Ink& heart) {
    DrawGrass(canvas, random, 12, 0.6f, INK_GRASS, INK_LEAVES);
    for (u32 i = 0; i < 4; ++i) {
        const f32 x = canvas.Width() * (0.27f + 0.46f * (static_cast<f32>(i) + random.Float()) / 4);
        const f32 y = canvas.Height() * std::lerp(0.09f, 0.32f, random.Float()), size = canvas.Width() * 0.045f;
        // The foot lies 70 percent of the way to the middle, so that even the stem of an outermost
        // flower, at 0.27, enters the ground at 0.43 and within the triangle.
        DrawBlade(canvas, {std::lerp(x, canvas.Width() / 2, 0.7f), x, canvas.Height() * (1 - ROOT) - y, 4, INK_LEAVES});
        for (u32 petal = 0; petal < 5; ++petal) {
            const f32 turn = static_cast<f32>(petal) * 1.2566f + random.Float() * 0.3f;
            canvas.Fill(
                [&](Coord2f p) {
                    return Circle(p, x + std::cos(turn) * size, y + std::sin(turn) * size * 0.7f, size * 0.75f);
                },
                CCanvas::Light(petals, 0.25f * random.Float() - 0.1f));
        }
        canvas.Fill([&](Coord2f p) { return Circle(p, x, y, size * 0.45f); }, heart);
    }
}

void PackSprite(EProp prop, f32 width, f32 height, void (*draw)(CCanvas&, CRandom&)) {
    const u32 picture = u32{FILE_MODEL_TEXTURES} + PROP_MATERIALS + prop;
    CCanvas canvas({128, 128});
    CRandom random(700 + prop);
    draw(canvas, random);
    PackStore(picture, canvas.Encode());

    StoredModel model;
    model.texturePaths = {PackFileName(picture)};
    model.materials.push_back({.flags = MATERIAL_TWO_SIDED, .layers = {{.texOp = LAYER_OP_BLEND}}});
    StoredMesh& mesh = model.meshes.emplace_back();
    mesh.isReduced = false;
    mesh.texCoords.resize(2);
    constexpr u32 TUFTS = 4;
    constexpr f32 SWAY = 0.13f, SPREAD = 30, LEAN = 0.35f;
    for (u32 i = 0; i < TUFTS; ++i) {  // apart, and leaning, so that they look like tufts from above, too
        const f32 place = static_cast<f32>(i) * 2.4f, turn = static_cast<f32>(i) / TUFTS * MATH_PI;
        const f32 out = SPREAD * std::sqrt((static_cast<f32>(i) + 0.3f) / TUFTS), size = 0.75f + 0.4f * random.Float();
        const Coord3f foot{std::cos(place) * out, std::sin(place) * out, 1}, side{std::cos(turn), std::sin(turn), 0};
        const f32 lean = i % 2 ? LEAN : -LEAN;
        // Up is -z here. The card leans by 0.35 of its height; its tip goes on a third as far
        // below the foot, which is a quarter of the whole triangle, as ROOT asks.
        const Coord3f up = Coord3f{-side.y * lean, side.x * lean, -1} * (height * size),
                      half = side * (width * size / 2);
        for (u32 corner = 0; corner < 3; ++corner)
            mesh.indices.push_back(static_cast<u16>(3 * i + corner));
        mesh.positions.insert(mesh.positions.end(),
                              {foot + up - half, foot + up + half, foot - up * (ROOT / (1 - ROOT))});
        mesh.texCoords[0].insert(mesh.texCoords[0].end(), {{0, 0}, {1, 0}, {0.5f, 1}});
        mesh.texCoords[1].insert(mesh.texCoords[1].end(), {{0, SWAY}, {0, SWAY}, {0, 0}});
    }
    mesh.normals.assign(mesh.positions.size(), {0, 0, -1});
    model.extents.push_back({0, SPREAD + width / 2, height, 0});
    PackStore(FILE_PROPS + prop, model.Write());
}

}  // namespace

void PackCover() {
    PackAddJob([] {
        PackSprite(PROP_GRASS, 34, 19, [](CCanvas& canvas, CRandom& random) {
            DrawGrass(canvas, random, 30, 0.97f, Mix(INK_GRASS, INK_DRY_GRASS, 0.35f),
                      Mix(INK_GRASS, INK_LEAVES, 0.5f));
        });
    });
    PackAddJob([] {
        PackSprite(PROP_TALL_GRASS, 32, 30, [](CCanvas& canvas, CRandom& random) {
            DrawGrass(canvas, random, 22, 0.97f, Mix(INK_DRY_GRASS, INK_HORIZON, 0.2f),
                      Mix(INK_GRASS, INK_DRY_GRASS, 0.4f));
        });
    });
    PackAddJob([] {
        PackSprite(PROP_DAISIES, 26, 21, [](CCanvas& canvas, CRandom& random) {
            DrawFlowers(canvas, random, Mix(INK_HORIZON, {1, 1, 1}, 0.6f), INK_FIRE);
        });
    });
    PackAddJob([] {
        PackSprite(PROP_POPPIES, 26, 23, [](CCanvas& canvas, CRandom& random) {
            DrawFlowers(canvas, random, MakeInk(0xCF3B2B), Mix(MakeInk(0xCF3B2B), INK_NIGHT, 0.7f));
        });
    });
}
