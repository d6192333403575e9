#include "Pack/Props/Prop.h"

// Grass and flowers: pictures on crossed cards, whose upper edges sway.

namespace {

struct Blade {
    f32 from, to;  // where it stands and leans, across the picture
    f32 height;
    f32 width;
    Ink ink;
};

void DrawBlade(CCanvas& canvas, const Blade& blade) {
    constexpr u32 STEPS = 10;
    const f32 height = canvas.Height();
    Coord2f last{blade.from, height + 2};
    for (u32 i = 1; i <= STEPS; ++i) {
        const f32 part = static_cast<f32>(i) / STEPS;
        const Coord2f next{std::lerp(blade.from, blade.to, part * part), height + 2 - part * blade.height};
        const f32 width = blade.width * (1.05f - part);
        canvas.Clip(std::min(last.x, next.x) - 6, next.y - 6, std::max(last.x, next.x) + 6, last.y + 6);
        // Dark between the stems, light above.
        const Ink ink = CCanvas::Light(blade.ink, -0.12f + 0.3f * part);
        canvas.Fill([&](Coord2f p) { return Stroke(p, last, next, width); }, ink);
        last = next;
    }
    canvas.Unclip();
}

void DrawGrass(CCanvas& canvas, CRandom& random, u32 count, f32 tallest, const Ink& light, const Ink& dark) {
    const f32 width = canvas.Width();
    for (u32 i = 0; i < count; ++i) {
        const f32 from = std::lerp(0.1f, 0.9f, random.Float()) * width;
        const f32 middle = 1 - 1.3f * std::fabs(from / width - 0.5f);
        DrawBlade(canvas, {from, from + (random.Float() - 0.5f) * width * 0.45f,
                           tallest * canvas.Height() * middle * std::lerp(0.55f, 1.0f, random.Float()),
                           width * std::lerp(0.022f, 0.04f, random.Float()), Mix(dark, light, random.Float())});
    }
}

void DrawFlowers(CCanvas& canvas, CRandom& random, const Ink& petals, const Ink& heart) {
    DrawGrass(canvas, random, 26, 0.6f, INK_GRASS, INK_LEAVES);
    for (u32 i = 0; i < 7; ++i) {
        const f32 x = canvas.Width() * (0.15f + 0.7f * (static_cast<f32>(i) + random.Float()) / 7);
        const f32 y = canvas.Height() * std::lerp(0.12f, 0.5f, random.Float()), size = canvas.Width() * 0.055f;
        DrawBlade(canvas, {x, x, canvas.Height() - y, 2, INK_LEAVES});
        for (u32 petal = 0; petal < 5; ++petal) {
            const f32 turn = static_cast<f32>(petal) * 1.2566f + random.Float() * 0.3f;
            canvas.Fill(
                [&](Coord2f p) {
                    return Circle(p, x + std::cos(turn) * size, y + std::sin(turn) * size * 0.7f, size * 0.75f);
                },
                CCanvas::Light(petals, 0.25f * random.Float() - 0.1f));
        }
        canvas.Fill([&](Coord2f p) { return Circle(p, x, y, size * 0.6f); }, heart);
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
    constexpr u32 CARDS = 3;
    constexpr f32 SWAY = 0.16f;
    for (u32 i = 0; i < CARDS; ++i) {
        const f32 turn = static_cast<f32>(i) / CARDS * MATH_PI;
        const Coord3f right{std::cos(turn) * width, std::sin(turn) * width, 0};
        ShapeCard(&mesh, Coord3f{0, 0, 1.5f - height} - right * 0.5f, right, {0, 0, height});
        const std::size_t corners = mesh.texCoords[1].size();
        for (std::size_t corner = corners - 4; corner < corners; ++corner)
            mesh.texCoords[1][corner] = {0, mesh.texCoords[0][corner].y < 0.5f ? SWAY : 0};
    }
    std::ranges::fill(mesh.normals, Coord3f{0, 0, -1});
    model.extents.push_back({0, width / 2, height, 0});
    PackStore(FILE_PROPS + prop, model.Write());
}

}  // namespace

void PackCover() {
    PackAddJob([] {
        PackSprite(PROP_GRASS, 58, 27, [](CCanvas& canvas, CRandom& random) {
            DrawGrass(canvas, random, 64, 0.95f, Mix(INK_GRASS, INK_DRY_GRASS, 0.35f),
                      Mix(INK_GRASS, INK_LEAVES, 0.5f));
        });
    });
    PackAddJob([] {
        PackSprite(PROP_TALL_GRASS, 50, 40, [](CCanvas& canvas, CRandom& random) {
            DrawGrass(canvas, random, 46, 1, Mix(INK_DRY_GRASS, INK_HORIZON, 0.2f),
                      Mix(INK_GRASS, INK_DRY_GRASS, 0.4f));
        });
    });
    PackAddJob([] {
        PackSprite(PROP_DAISIES, 46, 27, [](CCanvas& canvas, CRandom& random) {
            DrawFlowers(canvas, random, Mix(INK_HORIZON, {1, 1, 1}, 0.6f), INK_FIRE);
        });
    });
    PackAddJob([] {
        PackSprite(PROP_POPPIES, 46, 30, [](CCanvas& canvas, CRandom& random) {
            DrawFlowers(canvas, random, Mix(INK_ROOF, INK_FIRE, 0.35f), INK_NIGHT);
        });
    });
}
