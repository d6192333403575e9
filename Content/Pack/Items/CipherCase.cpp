/*
 * Builds the model of the case and the one texture it wears. DrawTexture paints three bands,
 * letters, wood and plain gold, and PackCase picks a band for each part by its range of v.
 * AddTurned makes every part as a surface turned around the z axis and ties it to one bone: the
 * roller and its ends to the root, each ring to its own. The texture and the model are made
 * separately and meet only in FILE_TEXTURE and the limits of the bands.
 */
#include "Pack/Art/Art.h"
#include "Pack/Shapes.h"
#include "Text/ConstFile.h"

// The case of a cipher book: a roller, out of which the page comes, with rings of letters around it. When the page is
// changed, they turn. The camera looks from y = 39.5; 12 pixels are one unit.

namespace {

constexpr u32 FILE_CASE = 329762, FILE_TEXTURE = FILE_BOOK_PICTURES + 20;
constexpr f32 LETTERS_END = 0.25f, WOOD_END = 0.75f;  // of the texture's height; the rest is gold

void DrawTexture(CCanvas& canvas) {
    const f32 letters = canvas.Height() * LETTERS_END, wood = canvas.Height() * WOOD_END;
    const Ink gold = Mix(Mix(INK_EDGE, INK_SUN, 0.25f), {1, 0.75f, 0.1f}, 0.15f);
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        if (p.y >= letters && p.y < wood) {
            // Slow change along y gives long streaks; v runs along the axis, so the grain follows
            // the roller.
            const f32 grain = NoiseLayers(p.x / 4, p.y / 60, 590, 4);
            return canvas.Blend(x, y, CCanvas::Light(Mix(INK_WOOD, INK_ROOF, 0.2f), (grain - 0.5f) * 0.6f), 1);
        }
        canvas.Blend(x, y, CCanvas::Light(gold, 0.25f * (NoiseLayers(p.x / 9, p.y / 9, 591, 4) - 0.5f)), 1);
    });
    constexpr char16_t LETTERS[] = u"AXEMORSTLNDHIKVW";
    // Without the closing zero this is 16, which gives letters 32 texels wide on a texture of 512.
    // PackCase shifts its rings by sixteenths and relies on this count.
    constexpr u32 COUNT = std::size(LETTERS) - 1;
    const f32 width = canvas.Width() / COUNT;
    for (u32 i = 0; i < COUNT; ++i) {
        const f32 middle = (static_cast<f32>(i) + 0.5f) * width;
        const char16_t letter[] = {LETTERS[i], 0};
        canvas.Text(letter, {middle, letters / 2}, letters * 0.66f, Mix(INK_WOOD, INK_NIGHT, 0.6f));
        canvas.Fill([=](Coord2f p) { return Box(p, middle + width / 2 - 1, 4, middle + width / 2 + 1, letters - 4); },
                    Mix(gold, INK_NIGHT, 0.5f));
    }
    for (const f32 y : {1.5f, letters - 1.5f})
        canvas.Fill([=](Coord2f p) { return std::fabs(p.y - y) - 1.5f; }, Mix(gold, INK_NIGHT, 0.45f));
}

struct Ring {
    f32 z, radius;
};
// Around the z axis, from the top down.
void AddTurned(StoredMesh* mesh, std::span<const Ring> rings, f32 vFrom, f32 vTo, f32 shift, u8 bone) {
    constexpr u32 SIDES = 32;
    const u32 rows = static_cast<u32>(rings.size() - 1);
    const auto getPoint = [&](f32 column, f32 row) {
        const f32 clamped = std::clamp(row, 0.0f, static_cast<f32>(rows));
        // The last row uses the last segment with part 1, so from + 1 stays within the rings;
        // there must be at least two. Rows outside the range continue the end segment in a
        // straight line, as part isn't clamped.
        const u32 from = std::min(static_cast<u32>(clamped), rows - 1);
        const f32 part = row - static_cast<f32>(from), angle = column / SIDES * 2 * MATH_PI;
        const f32 radius = std::lerp(rings[from].radius, rings[from + 1].radius, part);
        return Coord3f{std::cos(angle) * radius, std::sin(angle) * radius,
                       std::lerp(rings[from].z, rings[from + 1].z, part)};
    };
    ShapeGrid(mesh, SIDES, rows, getPoint, [&](f32 column, f32 row, u32) {
        return Coord2f{column / SIDES + shift, std::lerp(vFrom, vTo, row / static_cast<f32>(rows))};
    });
    // One column more than SIDES, since the seam needs two vertices in one place with u a whole
    // turn apart. The count must match what ShapeGrid adds.
    mesh->groups.push_back({(SIDES + 1) * (rows + 1), {bone}});
}

void PackCase() {
    constexpr u32 SEQUENCE_STILL = 1, SEQUENCE_TURN = 0x30502BC2;
    constexpr u32 TURN_START = MODEL_TICKS_PER_SECOND, TURN_SECONDS = 3, KEYS = 48;
    StoredModel model;
    model.texturePaths = {PackFileName(FILE_TEXTURE)};
    model.materials.push_back({.layers = {{.texFlags = LAYER_IN_LIGHT}}});
    model.bones.resize(1);
    StoredMesh& mesh = ShapeAddMesh(&model, 0);

    constexpr f32 RADIUS = 2.1f, END = 18.6f;
    constexpr Ring ROLLER[] = {{-END + 1, RADIUS}, {END - 1, RADIUS}};
    // The small margins keep filtering from picking up the neighbouring bands.
    AddTurned(&mesh, ROLLER, LETTERS_END + 0.01f, WOOD_END - 0.01f, 0, 0);
    constexpr f32 GOLD_FROM = WOOD_END + 0.02f, GOLD_TO = 0.98f;
    constexpr Ring TOP[] = {{-END - 1.4f, 0.05f}, {-END - 1, 1.3f}, {-END - 0.4f, 1.5f}, {-END, 1},
                            {-END + 0.2f, 2.9f},  {-END + 1.3f, 3}, {-END + 1.6f, 2.2f}};
    Ring bottom[std::size(TOP)];
    // Mirrors the other end. Reversing the order as well as z keeps the rings running towards
    // greater z, and so the faces turned the same way: the tip at -20 becomes the last ring, at
    // 20.
    for (u32 i = 0; i < std::size(TOP); ++i)
        bottom[i] = {-TOP[std::size(TOP) - 1 - i].z, TOP[std::size(TOP) - 1 - i].radius};
    AddTurned(&mesh, TOP, GOLD_FROM, GOLD_TO, 0, 0);
    AddTurned(&mesh, bottom, GOLD_FROM, GOLD_TO, 0, 0);

    constexpr u32 RINGS = 7;
    constexpr f32 PITCH = 3.7f, HALF = 1.55f, OUTER = 2.75f;
    for (u32 ring = 0; ring < RINGS; ++ring) {
        const f32 z = (static_cast<f32>(ring) - (RINGS - 1) / 2.0f) * PITCH;
        StoredBone& bone = model.bones.emplace_back(StoredBone{.parent = 0, .pivot = {0, 0, z}});
        // Whole turns, so each ring stops as it began: 1, -2, 3, -1, 2, -3 and 1.
        const f32 turns = (ring % 2 ? -1.0f : 1.0f) * static_cast<f32>(1 + ring % 3);
        bone.rotations.push_back({0, {0, 0, 0, 1}});
        for (u32 key = 0; key <= KEYS; ++key) {
            // A quaternion holds half the angle, hence pi and not 2 pi for a turn. Many keys are
            // needed because the first and the last show the same rotation; three turns in 48
            // steps make 22.5 degrees a step on average.
            const f32 half = turns * MATH_PI * Ease(0, KEYS, static_cast<f32>(key));
            bone.rotations.push_back({TURN_START + TURN_SECONDS * MODEL_TICKS_PER_SECOND / KEYS * key,
                                      {0, 0, std::sin(half), std::cos(half)}});
        }
        const Ring band[] = {
            {z - HALF, RADIUS - 0.1f}, {z - HALF, OUTER}, {z + HALF, OUTER}, {z + HALF, RADIUS - 0.1f}};
        const u8 own = static_cast<u8>(model.bones.size() - 1);
        // Moves by whole letters, 0, 5, 10, 15, 4, 9 and 14, so no two rings start alike. As u
        // goes past 1, the texture has to repeat sideways.
        const f32 shift = static_cast<f32>(ring * 5 % 16) / 16;
        // The flat sides take the dark line at the top of the texture. Separate calls give each
        // face its own vertices and its own v.
        AddTurned(&mesh, std::span(band, 2), 0, 0.01f, shift, own);
        AddTurned(&mesh, std::span(band + 1, 2), 0.005f, LETTERS_END - 0.005f, shift, own);
        AddTurned(&mesh, std::span(band + 2, 2), 0, 0.01f, shift, own);
    }

    MdlFileSequence still = {}, turn = {};
    still.id = SEQUENCE_STILL;
    still.end = TURN_START / 2;
    turn.id = SEQUENCE_TURN;
    turn.start = TURN_START;
    turn.end = TURN_START + TURN_SECONDS * MODEL_TICKS_PER_SECOND;
    turn.loopStart = -1;
    model.sequences = {still, turn};
    model.extents.push_back({0, 4, 20, 20});
    PackStore(FILE_CASE, model.Write());
}

}  // namespace

void PackCipherCase() {
    ArtAddFile(FILE_TEXTURE, {512, 256}, DrawTexture);
    PackAddJob(PackCase);
}
