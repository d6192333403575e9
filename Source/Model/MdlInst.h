#pragma once
#include <cmath>

#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlApi.h"
#include "Model/MdlData.h"
#include "Sound/SndMain.h"

// An instance of a model, as the files of this room see it.

enum EModelFlag : u32 {  // of CModel::m_flags; the low bits are EModelCreateFlag
    MODEL_FLAG_HIGH_DETAIL = 0x10,
    MODEL_FLAG_POSE_EFFECT_MODEL = 0x400,  // the debug display moves like the model
    MODEL_FLAG_EFFECT_PROJECTION = 0x800,
    MODEL_FLAG_OPAQUE_ONLY = 0x1000,  // an effect colours it: never drawn with the translucent materials
    MODEL_FLAG_PARENT_OPACITY = 0x2000,
    MODEL_FLAG_PARENT_SEQUENCE = 0x4000,
    MODEL_FLAG_PLACE_ONLY = 0x8000,  // not drawn by its parent
    MODEL_FLAG_OVERLAY = 0x10000,
    MODEL_FLAG_BASIS = 0x20000,  // forward and up count
    MODEL_FLAG_ALWAYS_ANIMATED = 0x40000,
    MODEL_FLAG_TRANSIENT = 0x80000,  // removed from its parent when finished
    MODEL_FLAG_STOP_EMITTING = 0x100000,
    MODEL_FLAG_ALWAYS_SHOWN = 0x200000,
    MODEL_FLAG_SOUNDS = 0x400000,
    MODEL_FLAG_LINKED = 0x800000,
    MODEL_FLAG_LOADED = 0x1000000,
    MODEL_FLAG_POSED = 0x2000000,
    // Any of the highest six asks for animation.
    MODEL_FLAG_DIRTY = 0x4000000,
    MODEL_FLAG_IMPOSTOR = 0x8000000,
    MODEL_FLAG_PARTICLES = 0x10000000,
    MODEL_FLAG_COLORS_DIRTY = 0x20000000,
    MODEL_FLAG_COLORS_ANIMATED = 0x40000000,
    MODEL_FLAG_PARAMS_ANIMATED = 0x80000000,
    MODEL_FLAG_BUSY_MASK = 0xFC000000,
};

enum EModelFlag2 : u32 {
    MODEL_FLAG2_DETAIL_MASK = 0x7,  // 1, 2 or 4; 0 before the first choice
    MODEL_FLAG2_CLOTH_LOW_DETAIL = 0x8,
    MODEL_FLAG2_FADING_IN = 0x10,
    MODEL_FLAG2_WAS_READY = 0x20,  // its materials, at least once
    MODEL_FLAG2_CLOUDS_HIDDEN = 0x40,
    MODEL_FLAG2_MESHES_HIDDEN = 0x80,
    MODEL_FLAG2_HAS_SPAWNED = 0x100,  // what its skeleton brings along from the start
    MODEL_FLAG2_UNSEEN = 0x200,       // time has passed since its last pose
};

enum EModelHidden : u8 {
    MODEL_HIDDEN_BY_TRACK = 1,
    MODEL_HIDDEN_FAR = 2,
    MODEL_HIDDEN_BY_CALLER = 4,
};

struct MdlSlot {
    u32 flags;  // EModelPlay
    i32 time;   // on the timeline of the sequence's animation set
    const MdlSequence* sequence;
};

struct MdlDeformerEntry {  // ordered by bone
    MdlSlot slot;
    u32 bone;
    f32 weight;
};

struct MdlSound {
    HSound sound;
    Coord3f position;  // in the model's space
};
struct MdlSoundValue {  // ordered by key
    u32 key;
    i32 value;
};

struct MdlCloudRef {
    bool enabled;
    HGrCloud cloud;
};

struct MdlStreakEnds {
    u32 emitter;     // of its streak
    u32 colorTrack;  // counts from 1; 0: none
    Coord3f startVelocity, endVelocity;
};

constexpr u32 MODEL_BONE_HINTS = 3;
// Of CModel::m_params. The two points are those in the world between which lightnings run.
constexpr u32 MODEL_PARAM_EFFECT_COLOR = 0, MODEL_PARAM_FROM = 1, MODEL_PARAM_TO = 2, MODEL_PARAM_BASE_COLOR = 3;

class CModel;
struct MdlActionPoint {
    Coord3f position;   // world space; infinite before the first pose
    Coord3f direction;  // of the bone's y axis
    bool enabled = true;
    u32 id = 0;
    std::vector<CModel*> children;
};

class CModel final : public CRefObject {
public:
    CModel(CModelSkeleton* skeleton, CModelGeometry* geometry, u32 flags, const Coord3f& position);
    ~CModel() override;

    CModelGeometry* m_geom = nullptr;
    CModelSkeleton* m_skel = nullptr;

    Coord3f m_position;
    Coord3f m_forward = {0, 1, 0};
    Coord3f m_up = {0, 0, -1};
    f32 m_scale = 1;

    u32 m_flags = 0;   // EModelFlag
    u32 m_flags2 = 0;  // EModelFlag2

    HGrModel m_grModel;        // submodels: meshes, clouds, cloths, lightnings, streaks
    HGrModel m_grEffectModel;  // the debug display, if any
    u32 m_transformCount = 0;  // of the renderer model, written by the pose
    GrMatrix m_root = {};      // its first one, while there is no pose
    u32 m_debugDisplay = 0;
    u32 m_impostor = 0;  // 0: none
    f32 m_impostorDistanceSq = INFINITY;

    // Sequences.
    MdlSlot m_main = {};
    MdlSlot m_blend = {};
    i32 m_blendClock = 0, m_blendTime = 0, m_rampIn = 0, m_rampOut = 0;  // ticks
    f32 m_blendWeight = 0;
    std::vector<MdlDeformerEntry> m_deformers;
    std::vector<u16> m_keyHints;  // where the bones' keys were found last, for the main and the blend slot

    // Links.
    GrMatrix m_parentPlacement = GR_MATRIX_IDENTITY;  // the point that it hangs from
    std::vector<MdlActionPoint> m_actionPoints;       // as the skeleton's
    u32 m_childCount = 0;

    // Effects.
    std::vector<MdlCloudRef> m_clouds;
    std::vector<HGrCloth> m_iCloths;
    std::vector<HGrLight> m_lights;
    std::vector<HGrLightning> m_iLightnings;
    std::vector<HGrStreak> m_streaks;
    std::vector<MdlStreakEnds> m_streakEnds;
    i32 m_cloudTicks = 0;           // not yet handed to the clouds
    u32 m_visibility = 0xFFFFFFFF;  // tracks that are on
    std::vector<u8> m_hidden;       // for each submodel, why it isn't drawn: EModelHidden

    // Materials.
    MdlMtls* m_iOpaqueMtls = nullptr;
    MdlMtls* m_iTranslucentMtls = nullptr;
    HGrTexture m_blitTexs[MODEL_NUM_TEX_BLITIDS];
    u8 m_effectIds[4] = {};
    u32 m_mtlMode = MODEL_MATERIAL_NORMAL;
    Coord4f m_params[4] = {{}, {}, {}, {0.4f, 0.4f, 0.5f, 1}};
    u32 m_targetOpacity = 255, m_opacity = 255;
    i32 m_fadeStart = 0;  // model clock; 0: no fade

    // Sounds.
    std::vector<MdlSound> m_sounds, m_ambientSounds;
    std::vector<MdlSoundValue> m_soundValues;
};

constexpr u32 MODEL_KEY = HANDLE_KEY("mdl ");
CModel* ModelFromHandle(HModel model);  // there must be one
HModel ModelCreateFromData(CModelSkeleton* skeleton, CModelGeometry* geometry, const Coord3f& position, u32 flags,
                           std::span<const HGrTexture> textures = {});

// Makes everything that is drawn; once, and again when the geometry was replaced.
void ModelBuild(CModel* model);
void ModelGeometryBuildGeosets(CModelGeometry* geometry);
// Gives meshes and cloths the materials that the opacity asks for.
void ModelBindMaterials(CModel* model);
