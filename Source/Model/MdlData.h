#pragma once
#include <memory>
#include <string>
#include <vector>

#include "Base/File.h"
#include "Base/Hash.h"
#include "Base/List.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Model/MdlFile.h"

// What a model file holds, as it lies in memory. Every instance of a file shares one geometry and one skeleton; they
// stay loaded while somebody holds them, and a moment longer. One thread uses all of this: the game's.

enum EModelDataKind : u32 {
    MODEL_DATA_SKELETON = 0,
    MODEL_DATA_GEOMETRY = 1,
};

struct MdlDataKey {
    EModelDataKind m_kind;
    std::u16string m_name;  // the file's; empty for a combined geometry
    u32 GetHash() const;
    bool operator==(const MdlDataKey& other) const;  // whatever the case of ASCII letters
};

class CModelData : public MdlDataKey {
public:
    CModelData(EModelDataKind kind, const char16_t* name) : MdlDataKey{kind, name} {}
    CModelData(const CModelData&) = delete;
    CModelData& operator=(const CModelData&) = delete;
    virtual ~CModelData() = default;

    u32 m_instanceCount = 0;  // holders
    u32 m_expiry = 0;         // milliseconds; while nobody holds it
    u32 m_missingFile = 0;    // of the archive, without which this is empty
    TLink m_unusedLink;
    THashLink m_hashLink;
};

// ---- Materials ----
// A material is named by its index: layered ones first, then binary ones.

struct MdlLayeredMtl {
    u32 flags;        // EGrMaterialFlag
    u32 flags2;       // EMdlMtlFlag2
    u32 shaderCount;  // its layers; those of the next material follow them
    u32 sortOrder;    // EGrSort
    u32 colorTrackId;
    u32 colorTrack;  // of the skeleton, counts from 1; 0: none. Set by the first build
    u32 pixelShaderId;
};

enum EMdlMtlFlag2 : u32 {
    MODEL_MTL2_RAMP = 0x1,  // on a cloud or lightning its colour track is a ramp over the age of the particles
    MODEL_MTL2_FOLLOW_SEQUENCE = 0x4,  // its tracks go by the sequence's time, else they run freely
    MODEL_MTL2_KEEP_TEXTURES = 0x8,    // in memory, for what comes and goes quickly
};

// The layers of all layered materials, each array with one element for every layer.
struct MdlMtlShaders {
    std::vector<u32> blit;  // low 5 bits: slot of an instance's own texture, if below 6; 0x20: a second one follows
    std::vector<u32> texFlags;
    std::vector<i32> texArray;
    std::vector<u32> texTransformHash;  // id of a texture animation; 0: none
    std::vector<i32> texTransform;      // slot of the model; set by the first build
    std::vector<u32> texOp;
    std::vector<u32> texIndex;  // low 7 bits: texture path; 0x80: a cube
};

constexpr u32 MDLEXP_MAX_MTL_SHADERS = 16;  // a material has fewer layers

struct MdlLayeredMtls {
    u32 texCoordByteFlag = 0;
    std::vector<MdlLayeredMtl> mtls;
    MdlMtlShaders shaders;
};

struct MdlBinaryMtl {
    u32 flags;
    u32 flags2;
    u32 amatIndex;
    u32 textureCount;  // in the order of the materials, like the animations
    u32 colorTrackId;
    u32 colorTrack;
    u32 firstConst, endConst;
    u32 uvAnimCount;
};

struct MdlMtlTexture {
    u32 texFlags;
    u32 texIndex;  // both as in MdlMtlShaders
    u32 blit;
};

enum EMdlMtlConstFlag : u32 {
    MODEL_CONST_FOLLOW_SEQUENCE = 0x1,
    MODEL_CONST_SCALAR = 0x2,
    MODEL_CONST_BYTES = 0x4,
};
struct MdlMtlConst {
    u32 flags;
    u32 trackId;
    u32 track;     // in the skeleton's list that the flags choose, counts from 1; 0: none. Set by the first build
    u32 constant;  // GrMatConstGetIndex
};

struct MdlMtlUvAnim {
    u32 flags;
    i32 texTransform;  // slot of the model; set by the first build
    u32 uvAnimId;      // 0: a reserved slot, the projection with flag 1 and else the identity
};

struct MdlBinaryMtls {
    std::vector<MdlBinaryMtl> mtls;
    std::vector<MdlMtlTexture> textures;
    std::vector<MdlMtlConst> consts;
    std::vector<MdlMtlUvAnim> uvAnims;
};

// ---- Geometry ----
struct MdlMesh {
    u32 materialIndex = 0;
    u32 fvf = 0;              // EGrFvf
    u32 indexCounts[3] = {};  // of the levels of detail
    u32 vertexCount = 0;
    bool isHiddenFar = false;  // at the coarsest level
    std::vector<u8> vertices;
    std::vector<u16> indices[3];  // empty for a level with the count of the level before, which it shares
    std::vector<u32> groupSizes;
    std::vector<u32> transforms;  // of the groups, one after the other
    std::vector<MdlFileLockedVertex> lockedVertices;

    const std::vector<u16>& GetIndices(u32 level) const {
        while (level && indexCounts[level] == indexCounts[level - 1])
            --level;
        return indices[level];
    }
};

struct MdlCloth {
    MdlFileCloth header = {};  // counts are those of the vectors
    std::vector<u32> groupSizes;
    std::vector<u32> transforms;
    std::vector<u32> lockWords;
    std::vector<u8> vertices;
    std::vector<u16> indices;
    std::vector<MdlFileClothConstraint> constraints;
    std::vector<f32> softLocks;
    std::vector<u16> edges[2];  // pairs of vertices
    std::vector<f32> edgeLengths[2];
    std::vector<u16> reducedIndices;
    std::vector<f32> barycentric;
    std::vector<u16> barycentricVertIndex;
};

struct MdlLightAnim {
    u32 lightId;  // counts from 1
    std::vector<i32> colorTimes, intensityTimes, rangeStartTimes, rangeEndTimes;
    std::vector<GrRgb> colors;
    std::vector<f32> intensities, rangeStarts, rangeEnds;
};

enum EMdlVisObject : u32 {  // what a visibility track shows and hides
    MODEL_VIS_SUBMODEL = 0,
    MODEL_VIS_LIGHT = 1,
    MODEL_VIS_CLOUD = 2,
    MODEL_VIS_ACTION_POINT = 3,
    MODEL_VIS_CLOTH = 4,
    MODEL_VIS_SUBMODEL_2 = 5,
};

enum EModelGeometryFlag : u32 {
    MODEL_GEOMETRY_FLAG_ROOT_TRANSFORM = 0x1,  // effects hang from the slot after the last transform
    MODEL_GEOMETRY_FLAG_EFFECTS = 0x2,         // clouds, cloths or lightnings
    MODEL_GEOMETRY_FLAG_RESERVE_TEX_IDENTITY_TRANSFORM = 0x4,
    MODEL_GEOMETRY_FLAG_RESERVE_TEX_PROJECTION_TRANSFORM = 0x8,
    MODEL_GEOMETRY_FLAG_COMPOSITED = 0x10,
    MODEL_GEOMETRY_FLAG_CLASS_1000 = 0x20,
    MODEL_GEOMETRY_FLAG_LOOSE_FILE = 0x40,
};

enum EMdlLightningFlag : u32 {
    MODEL_LIGHTNING_TARGET_HEIGHT = 0x1,   // ends at the height of the instance's second point
    MODEL_LIGHTNING_BETWEEN_POINTS = 0x2,  // from the instance's first point to its second
    MODEL_LIGHTNING_BOLT_PHASE = 0x4,
};

enum EMdlStreakFlag : u32 {
    MODEL_STREAK_RENDERER_MASK = 0x7,  // EGrStreakFlag
    MODEL_STREAK_FOLLOW_SEQUENCE = 0x8,
};

struct MdlMtls;  // a material set

struct MdlGeometryContent {
    u32 m_geometryFlags = 0;
    u32 m_modelSignature = 0;
    u32 m_visibilitySignature = 0;
    u32 m_classFlags = 0;
    u32 m_transformCount = 0;  // the root slot comes after them

    std::vector<std::u16string> m_texPaths;
    std::vector<std::u16string> m_amatPaths;
    MdlLayeredMtls m_layeredMtls;
    MdlBinaryMtls m_binaryMtls;

    std::vector<MdlMesh> m_meshes;
    std::vector<HGrGeoset> m_geosets;  // once built: of all meshes for the finest level, then for the next ones
    std::vector<HGrGeoset> m_collisions;
    std::vector<MdlFileLight> m_lights;
    std::vector<MdlLightAnim> m_lightAnims;
    std::vector<MdlCloth> m_cloths;
    std::vector<MdlFileLightningSystem> m_lightningSystems;
    std::vector<MdlFileLightningSource> m_lightningSources;
    std::vector<MdlFileLightningTarget> m_lightningTargets;
    std::vector<MdlFileStreakSystem> m_streakSystems;
    std::vector<MdlFileStreak> m_streaks;
    std::vector<std::vector<MdlFileVisObject>> m_visObjectLists;  // one for each visibility track

    std::vector<MdlFileCloud> m_sClouds;
    std::vector<MdlFileEmitter> m_emitters;  // by action point
    std::vector<u8> m_emitterClouds;         // for each emitter its cloud, and its number in it
    std::vector<u8> m_emitterOrdinals;
    std::vector<Coord4f> m_cloudPlanes;  // the keys of all clouds, in their order
    std::vector<f32> m_cloudDrags;
    std::vector<u32> m_cloudTypes;

    // Set by the first build, which links the materials to the tracks of the skeleton.
    bool m_isLinked = false;
    std::vector<u32> m_submodelMtls;  // of what is drawn: meshes, clouds, cloths, lightnings, streak systems

    // What the materials keep with the geometry (MdlTex.h).
    std::vector<HGrTexture> m_baseTexs;  // for each path; null before it is needed
    std::vector<HGrTexture> m_srcTexs;
    HGrTexture m_blitBaseTexs[MODEL_NUM_TEX_BLITIDS];
    HGrTexture m_blitSrcTexs[MODEL_NUM_TEX_BLITIDS];
    std::vector<MdlMtls*> m_lMtls;

    u32 GetMtlCount() const { return static_cast<u32>(m_layeredMtls.mtls.size() + m_binaryMtls.mtls.size()); }
    u32 GetPartCount() const {
        return static_cast<u32>(m_meshes.size() + m_sClouds.size() + m_cloths.size() + m_lightningSystems.size() +
                                m_streakSystems.size());
    }
};

class CModelGeometry : public CModelData, public MdlGeometryContent {
public:
    explicit CModelGeometry(const char16_t* name) : CModelData(MODEL_DATA_GEOMETRY, name) {}
    ~CModelGeometry() override;
};

// ---- Skeleton ----
// The keys of one channel. The times lie together for the search, and the values, four floats each, follow at the next
// multiple of 16 bytes. Whoever keeps a track keeps the skeleton that it comes from.
struct MdlKeys {
    const i32* times = nullptr;  // rising
    u32 count = 0;
    const Coord4f* Values() const { return reinterpret_cast<const Coord4f*>(times + ((count + 3) & ~3u)); }
};

// One bone, for the loop that poses: a line of the cache.
struct MdlGeoAnim {
    Coord3f pivot;
    u32 flags;         // EModelGeoAnimFlag
    MdlKeys position;  // offsets from the pivot
    MdlKeys rotation;  // quaternions x, y, z, w
    MdlKeys scale;
};
static_assert(sizeof(MdlGeoAnim) == 64);

enum EMdlUvAnimFlag : u32 {
    MODEL_UV_ANIM_FREE_RUNNING = 0x8000000,  // by the model clock, whatever sequence plays
    MODEL_UV_ANIM_GENERATED = 0x20000000,    // of coordinates that come from the view
};
struct MdlUvAnim {
    Coord3f offset;
    u32 flags;
    u32 id;
    MdlKeys translation;
    MdlKeys scale;
};

template <class V>
struct TMdlTrack {
    u32 id = 0;
    std::vector<i32> times;
    std::vector<V> values;
};

struct MdlVisTrack {
    u32 flags;
    u32 initialState;
    std::vector<i32> times;
};

struct ModelSeqEvent {
    u32 value;
    f32 time;  // seconds
};

struct MdlSequence {
    u32 id;
    u32 animationSet;  // 0: the skeleton's own, k: that of m_lineage[k - 1]
    i32 start, end;
    i32 loopStart;  // from the start
    f32 value;
    u32 eventCount;
    const ModelSeqEvent* events;
};

struct MdlDeformer {
    u32 sequenceId;
    u32 variant;
    std::vector<u32> bones;  // numbers from 1
};

struct MdlExtents {
    f32 radius = 36, top = 72, bottom = 0;
};

// The part of a skeleton that nobody changes any more; copies of the skeleton share it.
struct MdlSkeletonData {
    std::vector<MdlSequence> sequences;  // by id
    std::vector<ModelSeqEvent> events;
    std::vector<u32> soundSequences;  // for each sound the index of its sequence
    std::vector<MdlFileSound> sounds;
    std::vector<MdlFileKeyedSound> keyedSounds;
    std::vector<std::u16string> soundPaths;
    std::vector<std::u16string> sequenceFiles;
    std::vector<std::u16string> spawnFiles;
    std::vector<i32> spawnTimes;
    std::vector<MdlFileSpawn> spawns;
    std::vector<MdlVisTrack> visTracks;
    std::vector<TMdlTrack<GrColor>> colorTracks;
    std::vector<TMdlTrack<f32>> floatTracks;
    std::vector<TMdlTrack<f32>> constFloatTracks;
    std::vector<TMdlTrack<u8>> constByteTracks;
    std::vector<TMdlTrack<Coord4f>> constVectorTracks;
    std::vector<u8> geoAnimKeys, uvAnimKeys;  // where the MdlKeys point to
};

enum EModelSkeletonFlag : u32 {
    MODEL_SKELETON_FLAG_IMPOSTOR = 0x1,  // may be drawn as a picture from afar
    MODEL_SKELETON_FLAG_ANIMATED = 0x2,
    MODEL_SKELETON_FLAG_COMPOSITED = 0x4,  // made for geometry that is combined of several files
};

constexpr u32 MODEL_EXTENTS_SETS = 3;

struct MdlSkeletonContent {
    MdlSkeletonContent();

    bool IsValid() const { return !m_data->sequences.empty(); }

    u32 m_skeletonFlags = 0;
    u32 m_modelSignature = 0;
    u32 m_visibilitySignature = 0;
    u32 m_classFlags = 0;
    MdlExtents m_extents[MODEL_EXTENTS_SETS];
    u32 m_linkPointId = 0;
    f32 m_defaultScale = 0;  // 0: 1
    f32 m_impostorSize = 0;

    std::shared_ptr<const MdlSkeletonData> m_data;  // never null

    // What combining rewrites.
    u32 m_finalPopCount = 0;
    std::vector<MdlGeoAnim> m_geoAnims;
    std::vector<MdlFileActionPoint> m_actionPoints;  // by transform
    std::vector<MdlUvAnim> m_uvAnims;
    std::vector<MdlDeformer> m_deformers;  // by sequence and variant
};

class CModelSkeleton : public CModelData, public MdlSkeletonContent {
public:
    explicit CModelSkeleton(const char16_t* name) : CModelData(MODEL_DATA_SKELETON, name) {}
    ~CModelSkeleton() override;

    std::vector<CModelSkeleton*> m_lineage;  // those of the sequence files; holds them
    CModelSkeleton* m_parent = nullptr;      // what this is a copy of; holds it
};

// Puts emitters in the order of their action points. Each has its cloud in `clouds`.
void MdlSortEmitters(CModelGeometry* geometry, std::span<const MdlFileEmitter> emitters, std::span<const u8> clouds);

i32 MdlSecondsToTicks(f32 seconds);                            // towards 0
f32 ImpostorSizeFromSkeleton(const CModelSkeleton& skeleton);  // from how far on a picture will do

// A file that a model file names: loose files lie beside it, archive files stand for themselves.
std::u16string MdlResolvePath(const std::u16string& modelFile, const std::u16string& path);

// ---- Loading ----
// Finds or reads a model file. Answers without adding a reference; what isn't wanted may be null. What can't be read
// is there, too, but empty; it is looked for again the next time when a file was missing.
void ModelLoad(const char16_t* fileName, CModelGeometry** geometry, CModelSkeleton** skeleton);

bool ModelDataIsCached(EModelDataKind kind, const char16_t* fileName);
void ModelDataAddRef(CModelData* data);
void ModelDataRelease(CModelData* data, bool immediate = false);  // else it waits a second for a new holder
void ModelDataExpire();
void ModelDataFreeUnused();
void ModelDataNoInstances();  // the last instance is gone

void ModelGeometryReset(CModelGeometry* geometry);  // as if new; name and holders stay
void ModelSkeletonReset(CModelSkeleton* skeleton);

// A copy of a skeleton for one instance, whose geometry is combined and whose bones are rewritten.
CModelSkeleton* ModelSkeletonClone(CModelSkeleton* source);
void ModelSkeletonRefreshClone(CModelSkeleton* clone);  // as it was copied
