/*
 * Builds the model of a talking stone head and stores it in the archive, along with a small
 * texture for its eyes. Rocks go into two meshes, each rock tied to a single bone, so that the jaw
 * can turn while the rest stands still. Rotations, colours and sequences share one timeline, on
 * which idling and talking have stretches of their own.
 */
#include "Pack/Art/Art.h"
#include "Pack/Pack.h"
#include "Pack/People/Move.h"
#include "Pack/People/People.h"
#include "Pack/Props/Prop.h"
#include "Pack/Shapes.h"

// A face of salt beside the road at the quay. It shines where it is broken, its eyes glow, and it speaks.

namespace {

constexpr u32 TEXTURE_EYE = FILE_MODEL_TEXTURES + 92;
// The numbers are places in the model's list of bones, so both must keep the same order.
enum EBone : u8 { BONE_STONE, BONE_JAW };
constexpr u32 SEQUENCE_MOUTH = 0x339EC012, POINT_ORIGIN = 36543;
constexpr u32 SECOND = MODEL_TICKS_PER_SECOND;

void DrawEye(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f) { canvas.Blend(x, y, {1, 1, 1}, 1); });
}

void AddRock(StoredMesh* mesh, u8 bone, const Coord3f& middle, const Coord3f& size, u32 seed, u32 steps) {
    const std::size_t before = mesh->positions.size();
    ShapeRock(mesh, {middle.x, middle.y, -middle.z}, size, seed, steps);
    // A group has a count but no start, so it must be pushed right after its own rock's positions.
    mesh->groups.push_back({static_cast<u32>(mesh->positions.size() - before), {bone}});
}

}  // namespace

void PackSaltFace() {
    // Idling takes seconds 0 to 6 and talking 7 to 8; the second between them keeps their keys
    // apart.
    constexpr u32 IDLE_SECONDS = 6, MOUTH_START = (IDLE_SECONDS + 1) * SECOND, MOUTH_END = MOUTH_START + SECOND;
    constexpr u32 GLOW = 1;
    constexpr u16 IN_MODEL_COLOR = 0x2 | 0x4;
    ArtAddFile(TEXTURE_EYE, {8, 8}, DrawEye);
    StoredModel face;
    PropBeginSalt(&face);
    face.texturePaths.push_back(PackFileName(TEXTURE_EYE));
    face.materials.push_back({.colorTrackId = GLOW, .layers = {{.texture = 2, .texFlags = IN_MODEL_COLOR}}});

    StoredMesh& stone = ShapeAddMesh(&face, 0);
    AddRock(&stone, BONE_STONE, {0, -10, 0}, {32, 24, 22}, 931, 6);  // what it stands on
    AddRock(&stone, BONE_STONE, {0, -6, 75}, {33, 27, 42}, 932, 8);  // the skull
    AddRock(&stone, BONE_STONE, {0, 18, 100}, {27, 10, 7}, 933, 5);
    AddRock(&stone, BONE_STONE, {0, 24, 72}, {7, 11, 14}, 934, 4);
    AddRock(&stone, BONE_JAW, {0, 9, 36}, {27, 24, 17}, 935, 6);
    StoredMesh& eyes = ShapeAddMesh(&face, 1);
    // One seed for both, so that the eyes have the same shape.
    for (const f32 x : {-12.0f, 12.0f})
        AddRock(&eyes, BONE_STONE, {x, 19, 87}, {5, 4, 4}, 936, 3);

    const auto open = [](f32 angle) { return Coord4f{std::sin(angle / 2), 0, 0, std::cos(angle / 2)}; };
    // The jaw's hinge is 54 high and 14 behind the middle, while its rock lies 9 in front. Heights
    // are negated, as in AddRock.
    face.bones = {{}, {.parent = 0, .pivot = {0, -14, -54}}};
    // The closed keys hold the jaw still until second 7. It then opens to 0.4 radians within a
    // quarter of a second, and more slowly to 0.55.
    face.bones[BONE_JAW].rotations = {{0, open(0)},
                                      {IDLE_SECONDS * SECOND, open(0)},
                                      {MOUTH_START, open(0)},
                                      {MOUTH_START + SECOND / 4, open(0.4f)},
                                      {MOUTH_END, open(0.55f)}};
    // The first and last colours agree, so idling can repeat without a jump.
    face.colorTracks = {
        {GLOW, {{0, 0xFF58B8D8}, {IDLE_SECONDS * SECOND / 2, 0xFFC8F4FF}, {IDLE_SECONDS * SECOND, 0xFF58B8D8}}}};
    MdlFileSequence idle = {}, mouth = {};
    idle.id = SEQUENCE_IDLE;
    idle.end = IDLE_SECONDS * SECOND;
    mouth.id = SEQUENCE_MOUTH;
    mouth.start = MOUTH_START;
    mouth.end = MOUTH_END;
    // Both idle entries play the same stretch; the last one keeps SEQUENCE_IDLE as its id.
    face.sequences = {idle, mouth, idle};
    face.sequences[0].id = 1;  // for whatever it can't do
    face.deformers = {{{.unread = 0, .sequenceId = SEQUENCE_MOUTH, .variant = 0, .boneCount = 0}, {BONE_JAW + 1}}};
    face.spawnFiles = {PackFileName(FILE_SALT_GLITTER)};
    face.spawns = {{MODEL_SPAWN_AT_BUILD, 0}};
    face.actionPoints = {{POINT_ORIGIN, {}, 0, 0}};
    face.extents = {{0, 42, 128, 0}, {1, 42, 128, 0}};
    PackStore(FILE_SALT_FACE, face.Write());
}
