/*
 * Draws the pictures and builds the models for effects, markers, lightning, dropped items and
 * things that are carried. Most effects come from one table: PackEffect turns a row into a model
 * with a glowing card, a cloud of sparks or both, and Store hands the same bytes over under each
 * of its file ids. Solid things are put together with CThing, which paints every part from one
 * striped picture. Pictures and models meet only through file ids and texture coordinates, so the
 * layout of a picture and the code that points into it must change together.
 */
#include "Graphics/GrCloud.h"
#include "Model/MdlData.h"
#include "Pack/Art/Art.h"
#include "Pack/People/People.h"
#include "Pack/Shapes.h"
#include "Text/ConstEffect.h"
#include "Text/ConstSound.h"

// What shows on and around characters: sparks, lights and rings, and the small things that they carry. Up is -z; a
// person is 72 units high.

namespace {

constexpr f32 SECOND = MODEL_TICKS_PER_SECOND;
constexpr u32 POINT_ORIGIN = 36543;

// ---- Pictures: one for each colour, with a row of each figure, in which it fades from left to right ----

enum EColor : u32 { GOLD, FIRE, ICE, LIFE, BLOOD, DUSK, DUST, FOAM, COLORS };
constexpr Ink s_inks[COLORS] = {MakeInk(0xFFD264),
                                MakeInk(0xFF7A28),
                                MakeInk(0x78C8FF),
                                MakeInk(0x8CF0A0),
                                MakeInk(0xE63C28),
                                MakeInk(0xA05AE6),
                                Mix(INK_EARTH, INK_HORIZON, 0.55f),
                                MakeInk(0xDCEEF0)};
// The number of a figure is its row in the picture, from which AddFlash and AddSparks work out
// where to look.
enum EFigure : u32 { GLOW, STAR, RING, SMOKE, FIGURES };
// Eight ages of 32 pixels make a picture 256 wide, and four figures make it 128 high.
constexpr u32 AGES = 8, CELL = 32;
// These three follow right behind the textures of the colours, so another colour moves their ids.
enum ETexture : u32 { TEXTURE_THINGS = FILE_EFFECT_TEXTURES + u32{COLORS}, TEXTURE_SIGNS, TEXTURE_BEAM };

f32 GetStrength(u32 figure, Coord2f p) {  // p: from -1 to 1
    // The glow has no case of its own and leaves by the last line. The star gets its rays from the
    // product of x and y, which is small along both axes. The ring lies at 0.8 of the way from the
    // middle to the edge, and AddWall relies on that.
    const f32 away = Length(p), soft = Ease(0.95f, 0, away);
    switch (figure) {
        case STAR:
            return soft * std::min(soft * soft + Ease(0.07f, 0, std::fabs(p.x * p.y)), 1.0f);
        case RING:
            return 0.7f * Ease(0.11f, 0, std::fabs(away - 0.8f));
        case SMOKE:
            return soft * (0.15f + 0.45f * NoiseLayers(p.x * 2 + 5, p.y * 2 + 5, 1400, 3));
    }
    return soft * soft;
}

void DrawFigures(CCanvas& canvas, const Ink& ink) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Brings a pixel to the range from -1 to 1 within its own cell, as GetStrength expects.
        const Coord2f inCell = Coord2f{std::fmod(p.x / CELL, 1.0f), std::fmod(p.y / CELL, 1.0f)} * 2 - Coord2f{1, 1};
        const u32 figure = y / CELL;
        // The first column has full strength and the last still an eighth, as 1 - 7 / 8 = 0.125.
        const f32 strength = GetStrength(figure, inCell), left = 1 - static_cast<f32>(x / CELL) / AGES;
        const f32 white = figure == GLOW || figure == STAR ? Ease(0.7f, 1, strength) * 0.8f : 0;
        canvas.Blend(x, y, Mix(ink, {1, 1, 1}, white), std::min(strength * 1.3f, 1.0f) * left);
    });
}

enum EStuff : u32 { WOOD, IRON, FEATHER, RED, BLUE, GREEN, YELLOW, STUFFS };
void DrawStuffs(CCanvas& canvas) {  // stripes
    // The last ink stands here twice, which makes eight stripes. Paint and Flag divide by 8 to
    // find them, so the number of inks must not change alone.
    constexpr Ink INKS[] = {
        Mix(INK_WOOD, INK_HORIZON, 0.2f), INK_ROCK, INK_HORIZON, INK_ROOF, INK_SHADE, INK_GRASS, INK_EDGE, INK_EDGE};
    canvas.Each([&](u32 x, u32 y, Coord2f) { canvas.Blend(x, y, INKS[x * std::size(INKS) / canvas.Dims().x], 1); });
}

void DrawBeam(CCanvas& canvas) {  // along its middle
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // 0 on the middle line and 1 at the upper edge: in a picture 32 high, row 16 gives 0.
        const f32 away = std::fabs(p.y / static_cast<f32>(canvas.Dims().y) * 2 - 1), core = Ease(0.35f, 0, away);
        canvas.Blend(x, y, Mix(s_inks[ICE], {1, 1, 1}, core), std::max(core, 0.45f * Ease(1, 0.1f, away)));
    });
}

constexpr const char16_t* s_signs[] = {u"!", u"?", u"\u2026"};  // by marker
void DrawSigns(CCanvas& canvas) {
    for (u32 i = 0; i < std::size(s_signs); ++i) {
        // The signs stand in squares of 64 pixels, with their middles at 32, 96 and 160. The
        // picture has room for a fourth, which is why PackMarker counts in quarters.
        const f32 x = 32 + 64 * static_cast<f32>(i);
        const auto disc = [x](Coord2f p) { return Circle(p, x, 32, 28); };
        canvas.Fill(disc, INK_PANEL.Alpha(0.85f));
        canvas.Fill([&](Coord2f p) { return Ring(disc(p), 4); }, s_inks[i == NPC_MARKER_QUEST_DONE ? LIFE : GOLD]);
        canvas.Text(s_signs[i], {x, 32}, i == NPC_MARKER_TALK ? 40 : 54,
                    s_inks[i == NPC_MARKER_QUEST_DONE ? LIFE : GOLD]);
    }
}

// ---- Effects ----

struct Flash {  // a card of light that swells and shrinks, or that pulses while the effect lasts
    EFigure figure = GLOW;
    f32 size = 0;  // 0: none
    f32 height = 0;
    // Lies level instead of turning to the camera.
    bool isFlat = false;
    bool flickers = false;
};
// Whenever there is a size, perSecond and life must be above zero, since AddSparks divides by
// both.
struct Sparks {
    EFigure figure = STAR;
    f32 size = 0;  // 0: none
    f32 perSecond = 0, life = 0;
    f32 height = 0, radius = 0;  // of the ring where they are born
    // Speeds and a pull. A negative rise lets the sparks sink, and a negative fall draws them
    // upwards, as with flames.
    f32 rise = 0, scatter = 0, fall = 0;
};
// The list of file ids must not be empty: the first one also decides about the sound and the link
// point. The others get the same model.
struct Effect {
    std::vector<u32> fileIds;
    EColor color;
    f32 seconds;
    Flash flash;
    Sparks sparks;
    // Chooses the gentle pulse of AddFlash instead of a single swelling.
    bool lasts = false;
    u32 classFlags = 0;
    bool shines = false;  // on what is near
};
constexpr u32 FOLLOWS = 0x10;  // class flag: it goes with its character

constexpr u32 Own(EConstEffect effect) {
    return FILE_EFFECTS + u32{effect};
}
constexpr u32 Own(EConstAura aura) {
    return FILE_AURAS + u32{aura};
}
constexpr Flash AT_FEET = {RING, 64, 12, true};  // so high that it clears the slopes where people stand
// Sparks live 0.9 seconds and climb 62 units a second, so they get about 56 units high; at 45 a
// second some 40 are there at once.
constexpr Sparks RISING = {STAR, 11, 45, 0.9f, 6, 15, 62, 8, 0};
// The rows are filled by position, so a new field belongs at the end of its struct. An empty pair
// of braces for the flash or the sparks leaves the size at 0, and that part is not built.
const Effect s_effects[] = {
    // Blows: plain, blocked, critical
    {{9172}, FIRE, 0.16f, {STAR, 34}, {GLOW, 6, 90, 0.35f, 0, 1, 30, 95, 260}},
    {{284021}, FOAM, 0.14f, {STAR, 30}, {STAR, 6, 70, 0.3f, 0, 1, 20, 110, 200}},
    {{80843}, GOLD, 0.22f, {STAR, 62}, {STAR, 9, 130, 0.45f, 0, 1, 40, 140, 260}},
    // Health and energy, a new level, a skill that has failed
    {{9185, Own(EFFECT_HEALING)}, LIFE, 0.6f, AT_FEET, RISING, false, FOLLOWS},
    {{9182}, BLOOD, 0.3f, {GLOW, 30, 26}, {GLOW, 6, 50, 0.45f, 26, 7, 0, 30, 120}},
    {{9190}, GOLD, 1.4f, {RING, 90}, {STAR, 14, 90, 1.2f, -30, 22, 80, 18, 0}},
    {{22223}, DUST, 0.25f, {}, {SMOKE, 20, 30, 0.7f, 50, 5, 18, 18, 0}},
    // Steps and water
    {{9167, 51367, 74041, 153614}, DUST, 0.1f, {}, {SMOKE, 13, 22, 0.55f, 3, 2, 9, 7, 0}},
    {{43043, 74047}, FOAM, 0.25f, {RING, 70, 2, true}, {GLOW, 6, 110, 0.5f, 2, 8, 90, 40, 380}},
    {{42631, 74046, 143790}, FOAM, 1.2f, {RING, 42, 0, true}, {GLOW, 4, 10, 0.35f, 1, 9, 35, 12, 200}, true},
    // Where the player has clicked, and what lies on the ground
    {{9097}, GOLD, 0.6f, {RING, 52, 8, true}, {}},
    {{23098}, GOLD, 2, {GLOW, 40, 2, true}, {STAR, 7, 3, 1.2f, 3, 7, 16, 2, 0}, true},
    // Trophies of quests and missions, and of the hard mode: they are seen from the front, over the player's head
    {{9179, 175190, 229493, 301094, 301107}, GOLD, 3, {STAR, 150, 40}, {STAR, 16, 60, 1.1f, 40, 4, 20, 85, 60}},
    {{293044}, FIRE, 3, {STAR, 150, 40}, {STAR, 16, 60, 1.1f, 40, 4, 20, 85, 60}},
    // Spells
    {{Own(EFFECT_BOLT)}, ICE, 0.4f, {STAR, 26}, {GLOW, 10, 70, 0.25f, 0, 1, 0, 10, 0}, true},
    {{Own(EFFECT_FIRE_BALL)}, FIRE, 0.4f, {GLOW, 38}, {GLOW, 20, 90, 0.35f, 0, 3, 10, 16, 0}, true, 0, true},
    {{Own(EFFECT_FLAMES)}, FIRE, 0.6f, {GLOW, 90, 26}, {GLOW, 24, 70, 0.6f, 6, 10, 70, 16, -40}, false, FOLLOWS, true},
    {{Own(EFFECT_FROST)}, ICE, 0.6f, AT_FEET, {STAR, 13, 60, 0.8f, 76, 13, -40, 10, 60}, false, FOLLOWS},
    {{Own(EFFECT_WARD)}, GOLD, 0.8f, {RING, 92, 38}, RISING, false, FOLLOWS},
    {{Own(EFFECT_CURSE)}, DUSK, 0.8f, {GLOW, 70, 44}, {SMOKE, 26, 40, 0.9f, 66, 10, -36, 10, 0}, false, FOLLOWS},
    {{Own(EFFECT_CASTING)}, ICE, 1, AT_FEET, {STAR, 9, 30, 0.9f, 4, 20, 48, 4, 0}, false, FOLLOWS},
    {{Own(EFFECT_SHOCK)},
     ICE,
     0.25f,
     {STAR, 110, 34, false, true},
     {STAR, 10, 120, 0.3f, 34, 4, 0, 150, 0},
     false,
     FOLLOWS},
    {{Own(EFFECT_RING_OF_LIGHT)}, GOLD, 2, {RING, 440, 12, true}, {STAR, 14, 60, 1.6f, 3, 210, 42, 3, 0}, true},
    {{Own(EFFECT_RING_OF_FIRE)}, FIRE, 1, {RING, 340, 12, true}, {GLOW, 34, 110, 0.7f, 4, 150, 50, 16, -30}, true},
    {{Own(EFFECT_SNARE)}, LIFE, 2, {RING, 300, 12, true}, {STAR, 10, 24, 1.2f, 3, 130, 14, 3, 0}, true},
    {{Own(AURA_WARD)}, GOLD, 2, {RING, 48, 9, true}, {STAR, 7, 7, 1.4f, 4, 17, 34, 2, 0}, true},
    {{Own(AURA_BURNING)}, FIRE, 1, {}, {GLOW, 17, 30, 0.6f, 18, 8, 44, 9, -30}, true, 0, true},
    {{Own(AURA_CURSE)}, DUSK, 1, {}, {SMOKE, 18, 10, 1.1f, 62, 7, -16, 5, 0}, true},
    {{FILE_SALT_GLITTER}, ICE, 1.6f, {}, {STAR, 8, 5, 1.8f, 60, 36, 14, 4, 0}, true},
    // Showing off, and the lights that dance with some
    {{143808, 143811, 151825, 157995, 345363, 352171, 352174}, GOLD, 1.5f, AT_FEET, RISING},
    {{344776, 344787, 344798, 344801, 344804, 344807, 344810, 344813, 344816, 344819, 344822, 344825},
     DUSK,
     1.5f,
     AT_FEET,
     RISING},
    {{193187, 193192, 193193, 193194, 272495, 272500}, ICE, 1.6f, {}, {STAR, 9, 16, 1.4f, 14, 26, 34, 6, 0}, true},
    {{144776, 144779, 144780, 144781, 144782, 175337, 175338, 175343, 275021, 275022, 14930, 195371},
     GOLD,
     1,
     {STAR, 12},
     {STAR, 5, 16, 0.5f, 0, 1, 0, 8, 20},
     true},
};

// Sets the list of textures anew and must come before others are added. The material doesn't write
// depth, or cards of light that overlap would cut holes into each other.
void AddGlowMaterial(StoredModel* model, u32 textureId) {
    model->texturePaths = {PackFileName(textureId)};
    model->materials.push_back({.flags = MATERIAL_TWO_SIDED | MATERIAL_NO_DEPTH_WRITE,
                                .sortKind = 8,
                                .layers = {{.texFlags = LAYER_CLAMP, .texOp = LAYER_OP_BLEND}}});
}

// It hangs on a bone of its own, which this answers.
StoredBone& AddCard(StoredModel* model, f32 size, f32 height, bool isFlat, const ShapeUv& uv) {
    // Up is negative, so the height changes its sign. The corner is found by going back half of
    // both sides from the middle.
    const Coord3f middle = {0, 0, -height}, right = {size, 0, 0},
                  down = isFlat ? Coord3f{0, size, 0} : Coord3f{0, 0, size};
    StoredMesh& mesh = ShapeAddMesh(model, 0);
    ShapeCard(&mesh, middle - (right + down) * 0.5f, right, down, uv);
    mesh.groups = {{4, {1}}};
    // Replaces all bones: an empty root, and the bone of the card as number 1. Its pivot is the
    // middle of the card, so the card grows and shrinks around that point. The answer is a
    // reference into the list and is good only until bones are added.
    model->bones = {{}, {.parent = 0, .pivot = middle, .flags = isFlat ? 0 : u32{MODEL_GEO_ANIM_FACES_CAMERA}}};
    return model->bones[1];
}

// A wall of light on a wide ring: where the ground rises or falls under the ring, it still shows how far that reaches.
void AddWall(const Flash& flash, StoredModel* model) {
    constexpr u32 SIDES = 32;
    // The ring is drawn at 0.8 of half the card, which is 0.4 of its whole size: a card of 440
    // gets a wall with a radius of 176.
    constexpr f32 RING_AT = 0.4f;  // of its size, as GetStrength has it
    constexpr f32 HALF_HEIGHT = 60, SOFT_GLOW = 0.66f / AGES, GLOW_ROW = 1.0f / f32{FIGURES};
    StoredMesh& mesh = model->meshes.back();
    ShapeGrid(
        &mesh, SIDES, 1,
        [&](f32 side, f32 row) {
            const f32 turn = 2 * MATH_PI * side / SIDES, radius = RING_AT * flash.size;
            // Goes from 60 units above the ring to 60 below it.
            return Coord3f{std::cos(turn) * radius, std::sin(turn) * radius, (2 * row - 1) * HALF_HEIGHT};
        },
        [&](f32, f32 row, u32) {
            // All points share one column of the first glow cell, at 0.66 / 8 = 0.0825 of the
            // width, or about pixel 21. Down the wall the picture runs through the whole glow, so
            // the light fades towards both edges.
            return Coord2f{SOFT_GLOW, row * GLOW_ROW};
        });
    // Takes the new points into the group of the card. They hang on the same bone then, and the
    // wall swells together with the ring.
    mesh.groups[0].vertexCount = static_cast<u32>(mesh.positions.size());
}

void AddFlash(const Effect& effect, StoredModel* model) {
    constexpr u32 KEYS = 12;
    constexpr f32 WIDE = 200;
    const Flash& flash = effect.flash;
    // The ring is figure 2 of 4, so its row begins at 0.5. The card shows only the first column,
    // where the figure is brightest.
    const f32 top = static_cast<f32>(flash.figure) / f32{FIGURES};
    StoredBone& bone =
        AddCard(model, flash.size, flash.height, flash.isFlat, {{0, top}, {1.0f / AGES, top + 1.0f / f32{FIGURES}}});
    if (flash.isFlat && flash.size > WIDE) AddWall(flash, model);
    // There is one key more than there are steps, so that the last falls on the very end.
    for (u32 key = 0; key <= KEYS; ++key) {
        const f32 t = static_cast<f32>(key) / KEYS;
        // A lasting flash swings between 0.84 and 1 and ends as it began, so the loop shows no
        // jump. Any other is largest at a quarter of its time, where the root of t is one half,
        // and shrinks for the rest. It never gets quite to zero.
        const f32 scale = effect.lasts ? 0.92f + 0.08f * std::sin(2 * MATH_PI * t)
                                       : std::max(std::sin(std::sqrt(t) * MATH_PI), 0.02f);
        bone.scales.push_back({static_cast<u32>(t * effect.seconds * SECOND), {scale, scale, scale}});
    }
}

// The height isn't used here: PackEffect puts it into the action point of the model.
void AddSparks(const Sparks& sparks, StoredModel* model) {
    StoredCloud cloud = {};
    cloud.cloud.cloudFlags = GR_CLOUD_QUAD_GEOMETRY;
    cloud.cloud.scale = sparks.size;
    cloud.cloud.acceleration = {0, 0, sparks.fall};
    cloud.cloud.particleLifetime[0] = cloud.cloud.particleLifetime[1] = sparks.life;
    cloud.cloud.flipbookCellX = AGES;
    cloud.cloud.flipbookCellY = FIGURES;
    // Cells are counted row by row, so the star uses 8 to 15.
    cloud.cloud.flipbookStart = sparks.figure * AGES;
    cloud.cloud.flipbookCount = AGES;
    // A spark goes through 7.4 of its 8 cells while it lives. With the full 8 it could come round
    // to the bright first cell just before it dies.
    cloud.cloud.flipbookFps = (AGES - 0.6f) / sparks.life;
    MdlFileEmitter emitter = {};
    emitter.kind = GR_CLOUD_SHAPE_RING;
    // The time between two sparks: 45 a second makes one about every 0.022 seconds.
    emitter.period = 1 / sparks.perSecond;
    // They are born in a band, from 0.7 of the radius to the full radius.
    emitter.shapeSize[0] = sparks.radius * 0.7f;
    emitter.shapeSize[1] = sparks.radius;
    emitter.velocity = {0, 0, -sparks.rise};
    emitter.randomSpeed[1] = sparks.scatter;
    emitter.particleMass[0] = emitter.particleMass[1] = 1;
    cloud.emitters = {emitter};
    model->clouds = {cloud};
}

// Fire shines on what is near.
void AddFireLight(StoredModel* model) {
    // A burning aura has no flash and so no bones yet, but the light needs one for its flag.
    if (model->bones.empty()) model->bones.emplace_back();
    model->bones[0].flags |= MODEL_GEO_ANIM_LIGHT;
    model->lights = {{.type = 0,
                      .red = 255,
                      .green = 140,
                      .blue = 60,
                      .intensity = 1.6f,
                      .rangeStart = 20,
                      .rangeEnd = 170,
                      .vector = {0, 0, -30}}};
}

// The flash goes out and on again before it ends.
void AddFlicker(f32 seconds, StoredModel* model) {
    std::vector<u32> times;
    // Of a flash of 0.25 seconds, the first gap lasts from 0.075 to 0.105 and the second from 0.15
    // to 0.17. It starts visible, each time switches it over, and after four of them it is visible
    // again.
    for (const f32 part : {0.3f, 0.42f, 0.6f, 0.68f})
        times.push_back(static_cast<u32>(part * seconds * SECOND));
    model->visTracks = {{.initialState = true, .times = times, .objects = {{MODEL_VIS_SUBMODEL, 0}}}};
}

// The model is written once, and all its ids get the same bytes.
void Store(std::span<const u32> fileIds, StoredModel model) {
    model.extents = {{0, 40, 90, 0}};
    const PackData data = model.Write();
    for (const u32 fileId : fileIds)
        PackStore(fileId, data);
}

// 0: it is silent.
u32 GetSound(u32 modelFileId) {
    constexpr u32 CHIME = 175330, HORN = 134892, SPLASH = 91619;
    // Listed by the first id of an effect, as PackEffect asks for no other. Moving another id to
    // the front of a row in s_effects would silence it.
    constexpr std::pair<u32, u32> SOUNDS[] = {{9190, HORN},
                                              {43043, SPLASH},
                                              {Own(EFFECT_WARD), CHIME},
                                              {Own(EFFECT_FLAMES), FILE_SOUND_SWISH},
                                              {Own(EFFECT_FROST), FILE_SOUND_SWISH},
                                              {Own(EFFECT_SHOCK), FILE_SOUND_CUT}};
    const auto found = std::ranges::find(SOUNDS, modelFileId, &std::pair<u32, u32>::first);
    return found == std::end(SOUNDS) ? 0 : found->second;
}

// The order matters. AddFlash sets the bones anew and would wipe out the flag that AddFireLight
// gives to the root. The flicker switches mesh 0, which the flash has made. A sound is tied to the
// sequence, so ShapeAddLoop has to come first.
void PackEffect(const Effect& effect) {
    StoredModel model;
    model.geometryClassFlags = model.skeletonClassFlags = effect.classFlags;
    AddGlowMaterial(&model, FILE_EFFECT_TEXTURES + u32{effect.color});
    model.actionPoints = {{0, {0, 0, -effect.sparks.height}, 0, 0}};
    if (effect.fileIds[0] == FILE_SALT_GLITTER) model.linkPointId = POINT_ORIGIN;  // of the face that brings it along
    if (effect.flash.size) AddFlash(effect, &model);
    if (effect.sparks.size) AddSparks(effect.sparks, &model);
    if (effect.shines) AddFireLight(&model);
    if (effect.flash.flickers) AddFlicker(effect.seconds, &model);
    ShapeAddLoop(&model, effect.seconds);
    if (const u32 sound = GetSound(effect.fileIds[0])) {
        model.soundPaths = {PackFileName(sound)};
        model.sounds = {{model.sequences[0].id, 0, {}}};
    }
    Store(effect.fileIds, std::move(model));
}

void PackMarker(u32 marker) {
    constexpr f32 SIZE = 22, HEIGHT = 92, BOB = 2.5f, SECONDS = 2;
    constexpr u32 KEYS = 16;
    StoredModel model;
    AddGlowMaterial(&model, TEXTURE_SIGNS);
    const f32 left = static_cast<f32>(marker) / 4;
    // The picture is laid on from right to left: marker 1 goes from 0.5 back to 0.25. The other
    // way round its question mark would be turned over, which doesn't matter for the glows.
    StoredBone& bone = AddCard(&model, SIZE, HEIGHT, false, {{left + 0.25f, 0}, {left, 1}});
    // Sways 2.5 units up and down. The first and the last key are both at rest height, so the loop
    // closes.
    for (u32 key = 0; key <= KEYS; ++key) {
        const f32 t = static_cast<f32>(key) / KEYS;
        bone.positions.push_back({static_cast<u32>(t * SECONDS * SECOND), {0, 0, BOB * std::sin(2 * MATH_PI * t)}});
    }
    ShapeAddLoop(&model, SECONDS);
    Store({{FILE_NPC_MARKERS + marker}}, std::move(model));
}

// From the hand of who casts it to whom it strikes.
void PackLightning() {
    constexpr u32 IS_BEAM = 0x200, RIGHT_HAND = 0x5F19EA9B;  // a class flag; where it hangs
    constexpr f32 SECONDS = 0.45f;
    StoredModel model;
    model.geometryClassFlags = model.skeletonClassFlags = IS_BEAM;
    model.linkPointId = RIGHT_HAND;
    AddGlowMaterial(&model, TEXTURE_BEAM);
    // Replaces the flags from AddGlowMaterial: held only across the beam, the picture can repeat
    // along it.
    model.materials[0].layers[0].texFlags = LAYER_CLAMP_V;
    model.actionPoints = {{0, {}, 0, 0}};
    const MdlFileLightningSystem system{.flags = MODEL_LIGHTNING_BETWEEN_POINTS | MODEL_LIGHTNING_BOLT_PHASE,
                                        .materialIndex = 0,
                                        .lifetime = {0.12f, 0.25f},
                                        .restrikeRate = 18,
                                        .segmentCount = 14,
                                        .scrollRate = 0,
                                        .textureLength = 120,
                                        .halfWidth = 3.5f,
                                        .jitter = 0.1f,
                                        .sourceCount = 1,
                                        .targetCount = 1};
    // One source and one target follow the system, and its two counts have to agree with them.
    model.lightnings = {{system, {{0, 0, 0.09f, {0, 1}, 1}}, {{0, 0, {0, 5}}}}};
    ShapeAddLoop(&model, SECONDS);
    Store({{Own(EFFECT_LIGHTNING)}}, std::move(model));
}

// Nothing of it shows: it throws the item that hangs on it into the air.
void PackDrop() {
    constexpr f32 SECONDS = 0.55f, HEIGHT = 44;
    constexpr u32 KEYS = 12;
    StoredModel model;
    AddGlowMaterial(&model, FILE_EFFECT_TEXTURES + u32{GOLD});
    // Only the second bone moves; the root stays on the ground.
    model.bones = {{}, {.parent = 0}};
    for (u32 key = 0; key <= KEYS; ++key) {
        const f32 t = static_cast<f32>(key) / KEYS;
        // A parabola: 33 units up at a quarter of the time, the full 44 at half, and back at 0 at
        // the end.
        model.bones[1].positions.push_back({static_cast<u32>(t * SECONDS * SECOND), {0, 0, -4 * HEIGHT * t * (1 - t)}});
    }
    // The point belongs to bone 1, so what is linked to it goes along with the throw.
    model.actionPoints = {{POINT_ORIGIN, {}, 1, 0}};
    AddSparks({STAR, 8, 40, 0.3f, 0, 2, 0, 10, 0}, &model);
    ShapeAddLoop(&model, SECONDS);
    model.sequences[0].id = 0;
    Store({{84584}}, std::move(model));
}

// ---- Things; those that are held point along y ----

class CThing {
public:
    // Begins with one mesh and the striped material, both number 0. Rod and Card add to that mesh,
    // while Flag and Trail bring lists of their own.
    CThing() {
        m_model.texturePaths = {PackFileName(TEXTURE_THINGS)};
        m_model.materials.push_back({.flags = MATERIAL_TWO_SIDED, .layers = {{.texFlags = LAYER_IN_LIGHT}}});
        m_model.actionPoints = {{0, {}, 0, 0}};
        ShapeAddMesh(&m_model, 0);
    }
    // A tube with six sides through the given rings, each a middle and a radius. It is painted at
    // once, because Paint gives its colour to everything that has none yet.
    CThing& Rod(EStuff stuff, std::initializer_list<ShapeRing> rings) {
        ShapeTube(&m_model.meshes[0], rings, 6);
        return Paint(stuff);
    }
    CThing& Card(EStuff stuff, const Coord3f& corner, const Coord3f& right, const Coord3f& down) {
        ShapeCard(&m_model.meshes[0], corner, right, down);
        return Paint(stuff);
    }
    // Hangs from a pole, which stands along z at x = y = 0.
    CThing& Flag(EStuff stuff, f32 top, Coord2f size);
    CThing& Trail(f32 width, f32 seconds);  // behind it, as it flies along y
    // Needs the colons, as the method hides the function of the same name. The model is copied, so
    // the thing stays as it was.
    void Store(std::initializer_list<u32> fileIds) const { ::Store(fileIds, m_model); }

private:
    // Points each new vertex at the middle of its stripe: RED is 3, so 3.5 / 8 = 0.4375, or pixel
    // 28 of 64. The mark m_painted keeps earlier parts from being coloured again.
    CThing& Paint(EStuff stuff) {  // what has come since the last time
        std::vector<Coord2f>& uvs = m_model.meshes[0].texCoords[0];
        for (; m_painted < uvs.size(); ++m_painted)
            uvs[m_painted] = {(static_cast<f32>(stuff) + 0.5f) / 8, 0.5f};
        return *this;
    }

    StoredModel m_model;
    std::size_t m_painted = 0;
};

CThing& CThing::Flag(EStuff stuff, f32 top, Coord2f size) {
    constexpr u32 COLUMNS = 8, ROWS = 5;
    StoredCloth cloth;
    // The points are made column by column, so the first five are the edge at the pole. Locking
    // holds just these, and with the loops swapped it would hold the wrong ones.
    cloth.lockCount = ROWS;  // the first column
    cloth.lockGroups.assign(ROWS, 0);
    cloth.groups = {{0}};
    for (u32 column = 0; column < COLUMNS; ++column)
        for (u32 row = 0; row < ROWS; ++row) {
            const f32 along = static_cast<f32>(column) / (COLUMNS - 1), down = static_cast<f32>(row) / (ROWS - 1);
            cloth.positions.push_back({0, size.x * along, size.y * down - top});
            // The cloth keeps its own coordinates, which Paint doesn't reach, so the stripe is
            // chosen here in the same way.
            cloth.texCoords.push_back({(static_cast<f32>(stuff) + 0.5f) / 8, 0.5f});
            // A square is made from its last corner, so the first column and the first row have
            // none: 7 times 4 squares remain.
            if (!column || !row) continue;
            // With five rows, column 1 and row 1 is point 6 and its neighbour before is 1. The
            // triangles are then 0, 6, 5 and 0, 1, 6.
            const u16 here = static_cast<u16>(column * ROWS + row), before = static_cast<u16>(here - ROWS);
            // Adding 0 makes all six of them int, since a list in braces needs a single type.
            for (const u32 corner : {before - 1, here + 0, here - 1, before - 1, before + 0, here + 0})
                cloth.indices.push_back(static_cast<u16>(corner));
        }
    m_model.cloths.push_back(std::move(cloth));
    return *this;
}

// Call it once for a thing: its texture and material are taken to be number 1, right behind those
// of the constructor.
CThing& CThing::Trail(f32 width, f32 seconds) {
    m_model.texturePaths.push_back(PackFileName(TEXTURE_BEAM));
    m_model.materials.push_back({.flags = MATERIAL_TWO_SIDED | MATERIAL_NO_DEPTH_WRITE,
                                 .sortKind = 8,
                                 .layers = {{.texture = 1, .texFlags = LAYER_CLAMP, .texOp = LAYER_OP_BLEND}}});
    // The two ends of a slanted line across the path. As the thing flies along y, this line sweeps
    // out the band of light.
    m_model.actionPoints.push_back({1, {-width / 2, 0, -width / 2}, 0, 0});
    m_model.actionPoints.push_back({2, {width / 2, 0, width / 2}, 0, 0});
    m_model.streakSystems = {{.unread1 = 0, .materialIndex = 1, .transform = -1, .unread2 = 0}};
    MdlFileStreak streak = {};
    streak.startPoint = 1;
    streak.endPoint = 2;
    streak.lifeTime = seconds;
    // A new piece every 0.02 seconds: a trail of 0.22 seconds consists of about 11.
    streak.period = 0.02f;
    streak.textureScale = 1;
    m_model.streaks = {streak};
    return *this;
}

void PackThings() {
    // The head starts at 27, inside the shaft that ends at 28, so no gap shows, and it closes to a
    // point at 32. The two feathers stand at right angles, so one is visible from any side.
    CThing()
        .Rod(WOOD, {{{0, -2, 0}, 0.45f}, {{0, 28, 0}, 0.45f}})
        .Rod(IRON, {{{0, 27, 0}, 1.1f}, {{0, 32, 0}, 0.05f}})
        .Card(FEATHER, {-1.6f, -1, 0}, {3.2f, 0, 0}, {0, 5, 0})
        .Card(FEATHER, {0, -1, -1.6f}, {0, 0, 3.2f}, {0, 5, 0})
        .Trail(2.4f, 0.22f)
        .Store({FILE_ARROW});
    // What stands in for weapons
    CThing()
        .Rod(WOOD, {{{0, -5, 0}, 0.7f}, {{0, 18, 0}, 0.8f}})
        .Rod(IRON, {{{0, 17, 0}, 0.8f}, {{0, 20, 0}, 2.4f}, {{0, 24, 0}, 2.2f}, {{0, 26, 0}, 0.1f}})
        .Store({14392, 153621, 153624, 153627, 153630, 153633, 153636, 158394, 164529, 175885, 230701, 265607, 265608,
                369359, 369360});
    // The rings lie close together along x, so the tube becomes a round plate of radius 9. The
    // tiny rings at both ends close it.
    CThing().Rod(WOOD, {{{0, 0, 0}, 0.1f}, {{-0.3f, 0, 0}, 9}, {{-1.5f, 0, 0}, 8}, {{-3, 0, 0}, 0.1f}}).Store({369356});
    constexpr std::pair<u32, EStuff> FLAGS[] = {{254690, YELLOW}, {254695, RED}, {254696, BLUE}, {254697, GREEN}};
    // The pole reaches 4 units into the ground and 96 above it. The cloth begins at 94 and is 21
    // high, so it hangs down to 73.
    for (const auto& [fileId, stuff] : FLAGS)
        CThing().Rod(WOOD, {{{0, 0, 4}, 1.2f}, {{0, 0, -96}, 0.9f}}).Flag(stuff, 94, {34, 21}).Store({fileId});
}

}  // namespace

void PackEffectModels() {
    for (u32 color = 0; color < COLORS; ++color)
        ArtAddFile(FILE_EFFECT_TEXTURES + color, {AGES * CELL, FIGURES * CELL},
                   [color](CCanvas& canvas) { DrawFigures(canvas, s_inks[color]); });
    ArtAddFile(TEXTURE_THINGS, {64, 8}, DrawStuffs);
    ArtAddFile(TEXTURE_SIGNS, {256, 64}, DrawSigns);
    ArtAddFile(TEXTURE_BEAM, {16, 32}, DrawBeam);
    // One job builds all models. They name their textures only by file id, so it doesn't matter
    // whether the pictures are finished.
    PackAddJob([] {
        for (const Effect& effect : s_effects)
            PackEffect(effect);
        for (u32 marker = 0; marker < std::size(s_signs); ++marker)
            PackMarker(marker);
        PackLightning();
        PackDrop();
        PackThings();
    });
}
