#pragma once
#include <optional>

#include "Base/Time.h"
#include "Pack/Art/Canvas.h"
#include "Pack/Shapes.h"
#include "Text/ConstFile.h"
#include "Text/ConstPropWire.h"

// The things of the valley. Each is built of beams, boards and stones with worn edges, in a few materials that all
// things share; Store leaves out faces that lie inside of other boxes, computes how much of the sky each corner sees,
// and darkens it by that. x runs to the right, y to the front, and heights are above the ground.
//
//   CProp chest;
//   chest.Box(PROP_WOOD, {.middle = {0, 0, 14}}, {40, 24, 28});
//   chest.Store(FILE_PROPS + PROP_CHEST);

enum EPropMaterial : u32 {
    PROP_ROCK,
    PROP_WOOD,
    PROP_MASONRY,
    PROP_PLASTER,
    PROP_SHINGLES,
    PROP_BARK,
    PROP_LEAVES,  // four twigs side by side, the last one a pine's; one below the other in PROP_TWIG_SHADES
    PROP_CLOTH,
    PROP_IRON,
    PROP_GLOW,  // shines by itself
    PROP_SHADE,
    PROP_BANNER,  // red, or in the colours of the team that holds it
    PROP_MATERIALS,
};

constexpr u32 PROP_TWIG_SHADES = 4;  // the darkest first
constexpr u32 FILE_CRYSTAL_MATERIAL = FILE_MODEL_TEXTURES + 93;
constexpr u32 FILE_FADING_CRYSTAL_MATERIAL = FILE_MODEL_TEXTURES + 95;
constexpr Coord3f PROP_CRAG_SIZE{620, 130, 400};  // a box that is rock all through, but for its ends

// What has grown at its foot: from its middle, to the right and to the front.
constexpr struct {
    Coord2f at;
    f32 scale;
} PROP_CRAG_CRYSTALS[] = {{{-130, 125}, 1}, {{40, 110}, 0.6f}};
constexpr Coord2f PROP_CRYSTALS_HALF{70, 60};  // with the points that lean over its edge

constexpr f32 PROP_BODY = 12;  // from the middle of who walks to his sides

struct PropPlace {  // a frame of unit vectors; heights as everywhere in this header
    Coord3f middle;
    Coord3f right{1, 0, 0}, front{0, 1, 0}, up{0, 0, 1};
};
PropPlace PropTurned(const Coord3f& middle, f32 turn, f32 lean = 0);  // to the left, seen from above; then forwards

class CProp {
public:
    CProp();

    void Box(EPropMaterial material, const PropPlace& place, const Coord3f& size, f32 wear = 1.2f);
    void Beam(EPropMaterial material, const Coord3f& from, const Coord3f& to, f32 width, f32 thickness);
    void Tube(EPropMaterial material, std::vector<ShapeRing> rings, u32 sides);
    void Rock(const Coord3f& middle, const Coord3f& size, u32 seed, u32 steps = 5);
    void Crag(const Coord3f& size, u32 seed);  // a ridge along x, nowhere lower or thinner but at its ends
    // Seen only from where it faces, so that nobody looks at leaves from inside. `light`: 0 to 1.
    void Twig(const Coord3f& at, const Coord3f& facing, f32 size, u32 twig, const Coord3f& normal, f32 light);
    // A ball of twigs around `middle`, lit as a whole. `twig`: which of the four.
    void Crown(const Coord3f& middle, f32 radius, f32 flatness, u32 count, f32 twigSize, u32 twig,
               const Coord3f& heart);

    // Nobody walks or looks through here, or comes nearer than `room`.
    void Block(Coord2f from, Coord2f to, f32 height, f32 turn = 0, f32 room = PROP_BODY);
    void BlockRound(Coord2f radii, f32 height, f32 room = PROP_BODY);
    void JoinBlocks();  // one walks around all of them as around one thing, without corners that hold
    void Screen(Coord2f from, Coord2f to, f32 bottom, f32 top, f32 turn = 0);  // only looks end here: a roof
    void Gable(Coord2f half, f32 eaves, f32 ridge);                            // such a one with its ridge along x
    // A way of its own along y, which is entered at its first end, or at both. `heights`: at even steps.
    void Deck(f32 from, f32 to, f32 width, std::span<const f32> heights, bool isOpenAtBothEnds);
    // What is built after this call swings back around a line along x when somebody opens the thing.
    void Hinge(const Coord3f& line);
    void Store(u32 file, f32 radius, f32 height);

    StoredModel model;
    CRandom random{1};
    f32 Within(f32 from, f32 to) { return std::lerp(from, to, random.Float()); }

private:
    void Outline(std::span<const Coord2f> corners);
    struct Occluder {
        PropPlace place;
        Coord3f half;
        f32 cut;  // how much of its edges is missing
    };
    StoredMesh& Mesh(EPropMaterial material);
    bool IsInside(const Coord3f& at) const;  // of any box
    void DropHidden(StoredMesh* mesh) const;
    f32 GetLight(const Coord3f& at, const Coord3f& normal) const;

    u32 m_meshes[PROP_MATERIALS];  // PROP_MATERIALS: none yet
    f32 m_blockRadius = 0;
    std::vector<Occluder> m_occluders;
    std::optional<Coord3f> m_hinge;
    std::size_t m_fixedOccluders = 0;  // which stay where they are
};

void PackPropTextures();
void PackPlants();
void PackCover();
void PackBuildings();
void PackPropThings();
void PackMine();

// For other models of salt: gives them its two pictures and its material, which shines where salt is broken.
void PropBeginSalt(StoredModel* model);
