/*
 * Packs the pictures, materials and models of a salt mine's walls and crystals. PackMine adds the
 * pictures and three jobs, and these refer to each other's results by file number. The crag and
 * the crystals on it are separate models: the crystals carry no outline or solid of their own, and
 * PackCrag blocks their places too. PropBeginSalt lays the base of a salty model, its first two
 * textures and its one material, and has to come before more are added.
 */
#include "Graphics/GrProgramText.h"
#include "Pack/Art/Art.h"
#include "Pack/Props/Prop.h"

// The salt mine: the walls of its galleries, and what has grown on them.

namespace {

enum EFile : u32 {
    TEXTURE_SALT = FILE_MODEL_TEXTURES + 90,
    TEXTURE_GLITTER,
    TEXTURE_CRYSTAL = FILE_MODEL_TEXTURES + 94,
};

void DrawSalt(CCanvas& canvas) {  // its alpha says where it shines
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 grain = NoiseLayers(p.x * 0.06f, p.y * 0.06f, 900, 4), broken = Ease(0.58f, 0.66f, grain);
        const Ink ink = Mix(MakeInk(0x4E5A66), MakeInk(0x8C9CA8), grain);
        canvas.Blend(x, y, ink, 0.5f + 0.5f * broken);
    });
}
void DrawGlitter(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 spark = Ease(0.62f, 0.8f, Noise(p.x * 0.5f, p.y * 0.5f, 910));
        canvas.Blend(x, y, Mix(MakeInk(0x0C1418), MakeInk(0x7CA8B8), spark), 1);
    });
}

constexpr u32 NEVER_FADES = 0x40;      // when it stands before somebody
constexpr u32 MODEL_SOLID_CAMERA = 3;  // ends only the camera's way

void PackCrag() {
    constexpr Coord3f SIZE = PROP_CRAG_SIZE;
    constexpr Coord2f ROCK{SIZE.x / 2, SIZE.y * 0.85f}, CLEARANCE{60, 60};
    CProp crag;
    crag.Crag(SIZE, 690);
    crag.Block(-ROCK, ROCK, SIZE.z);
    for (const auto& [at, scale] : PROP_CRAG_CRYSTALS)
        crag.Block(at - PROP_CRYSTALS_HALF * scale, at + PROP_CRYSTALS_HALF * scale, 60 * scale);
    // Comes after the last Block: the outlines become one hull, so nobody gets caught between rock
    // and crystals. The solids stay as they are.
    crag.JoinBlocks();
    // The screen is added last because the next line turns the newest solid into one for the
    // camera; a Block in between would lose its solid to it.
    crag.Screen(-ROCK - CLEARANCE, ROCK + CLEARANCE, -20, SIZE.z);
    crag.model.solids.back().kind = MODEL_SOLID_CAMERA;  // nearer to the rock it would see through it
    crag.model.geometryClassFlags = crag.model.skeletonClassFlags = NEVER_FADES;
    crag.Store(FILE_PROPS + PROP_CRAG, SIZE.x / 2, SIZE.z * 1.5f);
}

// Salt lets light through; the more a face turns away, the more it mirrors the sky.
void PackCrystalMaterials() {
    // A quarter of the picture glows without light, on top of its lit colour. The mirrored sky is
    // weighted with 0.7 * (1 - z * z), z being the normal's part along the view: nothing for a
    // face seen straight on, 0.7 for one seen from the side.
    const CGrProgramText program(R"(
        ps_2_0
        texld r0, t0, s0
        texld r1, t1, cube1
        mul r3, r0, color
        mad r0, r0, 0.25, r3
        nrm r2, t2
        mul r2.w, r2.z, r2.z
        sub r2.w, 1, r2.w
        mul r1, r1, 0.7
        mad r0, r1, r2.w, r0
        mov r0.w, grModelColor.w
        mov oC0, r0)");
    constexpr GrStateValue smooth[] = {{5, 2}, {6, 2}, {7, 2}};
    const GrSamplerData samplers[] = {{0, smooth}, {1, smooth}};
    // In the order of the program's t0, t1 and t2: the picture's own coordinates, the mirrored
    // direction for the cube, and the normal that weighs the mirroring.
    constexpr u32 coordinates[] = {0, TEXGEN_EYE | TEXGEN_WORLD_SPACE | TEXGEN_3D | TEXGEN_REFLECT,
                                   TEXGEN_NORMAL | TEXGEN_VIEW_SPACE | TEXGEN_3D};
    GrPassData pass = {.pixel = program.GetData(),
                       .samplers = samplers,
                       .texCoords = coordinates,
                       .generatorFlags = SHADERGEN_DIFFUSE,
                       .passFlags = GR_PASS_CULL_CCW};
    PackStore(FILE_CRYSTAL_MATERIAL, GrMaterialBuildData({.textureCount = 2, .lit = true, .passes = {&pass, 1}}));
    constexpr GrStateValue blending[] = {{19, 5}, {20, 6}, {27, 1}};  // by the alpha
    // Set only now, as the first material is built from the same pass and has to stay without
    // blending.
    pass.renderStates = blending;
    PackStore(
        FILE_FADING_CRYSTAL_MATERIAL,
        GrMaterialBuildData({.textureCount = 2, .sortOrder = GR_SORT_TRANSLUCENT, .lit = true, .passes = {&pass, 1}}));
}

void DrawCrystal(CCanvas& canvas) {  // milky at its foot
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // p.y grows downwards, so foot nears 1 at the lower edge, which AddCrystal puts at the
        // crystal's foot. The noise is stretched along the height, into veins.
        const f32 vein = NoiseLayers(p.x * 0.05f, p.y * 0.02f, 920, 4), foot = p.y / canvas.Height();
        canvas.Blend(x, y, Mix(MakeInk(0x7094A8), MakeInk(0xE4F0F4), std::clamp(vein * 0.7f + foot * 0.5f, 0.0f, 1.0f)),
                     1);
    });
}

// Six faces and a tip, each of them even.
void AddCrystal(StoredMesh* mesh, const Coord3f& foot, const Coord3f& tip, f32 radius) {
    const Coord3f way = tip - foot, up = MathNormalize(way);
    const Coord3f right = MathNormalize(MathCross(up, {0.3f, 1, 0})), front = MathCross(up, right);
    const auto corner = [&](u32 side, f32 height, f32 width) {
        const f32 turn = static_cast<f32>(side) * MATH_PI / 3;
        return foot + way * height + (right * std::cos(turn) + front * std::sin(turn)) * (radius * width);
    };
    for (u32 side = 0; side < 6; ++side) {
        const Coord3f face[] = {corner(side, 0, 0.85f), corner(side + 1, 0, 0.85f), corner(side + 1, 0.75f, 1),
                                corner(side, 0.75f, 1), tip};
        const f32 heights[] = {1, 1, 0.25f, 0.25f, 0};
        const auto add = [&](std::initializer_list<u32> corners) {
            const u32* const first = corners.begin();
            const Coord3f normal =
                MathNormalize(MathCross(face[first[1]] - face[first[0]], face[first[2]] - face[first[0]]));
            // Faces share no corners, so that each keeps one normal up to its edges: four corners
            // for a side and three for its part of the tip, 42 in a crystal.
            const std::size_t start = mesh->positions.size();
            for (const u32 each : corners) {
                mesh->positions.push_back(face[each]);
                mesh->normals.push_back(normal);
                mesh->texCoords[0].push_back({(static_cast<f32>(side) + (each % 3 ? 1.0f : 0.0f)) / 6, heights[each]});
            }
            for (u32 i = 2; i < corners.size(); ++i)
                for (const std::size_t index : {start, start + i - 1, start + i})
                    mesh->indices.push_back(static_cast<u16>(index));
        };
        add({0, 1, 2, 3});
        add({3, 2, 4});
    }
}

void PackCrystals() {
    StoredModel crystals;  // their crag blocks the way
    PropBeginSalt(&crystals);
    crystals.texturePaths.insert(crystals.texturePaths.end(),
                                 {PackFileName(TEXTURE_CRYSTAL), PackFileName(FILE_ENVIRONMENT_CUBE)});
    crystals.materialFiles = {PackFileName(FILE_CRYSTAL_MATERIAL)};
    // These are places in the texture list: PropBeginSalt has put two there, so the crystal's
    // picture is 2 and the cube 3.
    crystals.fileMaterials = {{.file = 0, .textures = {2, 0x80 | 3}}};
    StoredMesh& foot = ShapeAddMesh(&crystals, 0);
    ShapeRock(&foot, {}, {62, 50, 30}, 695, 6);
    for (Coord2f& uv : foot.texCoords[0])
        uv = uv * 3;
    StoredMesh& mesh = ShapeAddMesh(&crystals, 1);
    CRandom random(696);
    const auto within = [&](f32 from, f32 to) { return std::lerp(from, to, random.Float()); };
    constexpr u32 COUNT = 9;
    for (u32 i = 0; i < COUNT; ++i) {  // the tallest in the middle
        const f32 turn = static_cast<f32>(i) * 2.4f, out = std::sqrt(static_cast<f32>(i) / COUNT);
        const Coord3f way{std::cos(turn) * out, std::sin(turn) * out, 0};
        const f32 height = within(110, 150) * (1.15f - 0.75f * out);
        // The foot is 20 below the ground, the tip up at -height, and it leans out more the
        // farther it stands from the middle. The first crystal gets 1.15 of the drawn height, up
        // to 172, the last about 0.44 of it.
        AddCrystal(&mesh, way * 34 + Coord3f{0, 0, 20}, way * (38 + 0.5f * height) + Coord3f{0, 0, -height},
                   within(9, 14) * (1.3f - 0.5f * out));
    }
    crystals.extents = {{0, 95, 170, 0}};
    PackStore(FILE_PROPS + PROP_CRYSTALS, crystals.Write());
}

}  // namespace

void PropBeginSalt(StoredModel* model) {
    // Replaces what the model had. The material's layers below name these two by their place in
    // the list, so callers append theirs behind.
    model->texturePaths = {PackFileName(TEXTURE_GLITTER), PackFileName(TEXTURE_SALT)};
    model->materials = {
        {.sortKind = 2,
         .pixelShaderId = 1,
         .layers = {{.texture = 0}, {.texture = 1, .texFlags = LAYER_IN_LIGHT, .texOp = LAYER_OP_MODULATE}}}};
}

void PackMine() {
    ArtAddFile(TEXTURE_SALT, {128, 128}, DrawSalt);
    ArtAddFile(TEXTURE_GLITTER, {128, 128}, DrawGlitter);
    ArtAddFile(TEXTURE_CRYSTAL, {64, 64}, DrawCrystal);
    for (void (*pack)() : {PackCrag, PackCrystalMaterials, PackCrystals})
        PackAddJob(pack);
}
