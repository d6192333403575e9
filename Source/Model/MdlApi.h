#pragma once
#include <span>
#include <string>
#include <vector>

#include "Base/Array.h"
#include "Base/Coord.h"
#include "Base/File.h"
#include "Graphics/GrTypes.h"
#include "Model/MdlFile.h"

// Models as the game sees them: an instance of a model file that stands in the world, plays sequences, carries other
// models and is drawn.
//
//   HModel boar = ModelCreate(name, position, 0);
//   ModelPlaySequence(boar, SEQUENCE_WALK, 0);
//   ...
//   ModelUpdate(seconds);                    // once a frame, then for each model
//   ModelSetView(eye, direction);
//   ModelAnimate(boar, seconds, &models, 0); // what is to be drawn
//   HandleClose(boar);
//
// A file that is missing or damaged gives an instance, too; it shows a white column. World space has its up direction
// along -z; a model looks along y. All calls come from the game's thread.

using HModel = THandle<struct HModelTag>;
using ModelList = TArray<HGrModel>;

struct ModelSeqEvent;

// ---- Life ----
enum EModelCreateFlag : u32 {
    MODEL_CREATE_OWN_TEXTURES = 0x1,  // the caller brings all textures of its own; of a combined model only these
    MODEL_CREATE_NO_IMPOSTOR = 0x2,
    MODEL_CREATE_NO_SOUNDS = 0x4,
    MODEL_CREATE_PRIORITY_SOUNDS = 0x8,
    MODEL_CREATE_HIGH_DETAIL = 0x10,
    MODEL_CREATE_SHOW_AT_ONCE = 0x20,  // without waiting for its textures
    MODEL_CREATE_MTL_1000 = 0x40,      // the materials get the renderer's flags of these numbers
    MODEL_CREATE_MTL_100 = 0x80,
    MODEL_CREATE_MTL_800 = 0x100,
};
// `textures`: six of the instance's own, any of them null, or none. The caller keeps its handles.
HModel ModelCreate(const char16_t* fileName, const Coord3f& position, u32 flags,
                   std::span<const HGrTexture> textures = {});
HModel ModelCreateBasic(const char16_t* fileName, const Coord3f& position);

// A model whose bones come from one file and whose geometry is combined of others.
HModel ModelCreateFromSkeleton(const char16_t* skeletonFileName, const Coord3f& position, u32 flags,
                               std::span<const HGrTexture> textures = {});
// `results`, if given: the class flags of each file, 0 for one that doesn't fit the skeleton.
void ModelSetGeometryFiles(HModel model, std::span<const char16_t* const> fileNames, u32* results = nullptr);
void ModelSetGeometryFileIds(HModel model, std::span<const u32> fileIds, u32* results = nullptr);

bool ModelPreload(const char16_t* fileName);  // ask each frame: true when the model can be made without waiting
void ModelPreloadUpdate();
void ModelPreloadShutdown();
void ModelSetRetainData(bool retain);  // what nobody uses stays for a second even when no instance is left
void ModelShutdown();

// What the ground cover needs of small models. All arrays are as long as the list of names and filled with zeros.
enum EModelCluster : u32 {
    MODEL_CLUSTER_CLASS_1000 = 1,
    MODEL_CLUSTER_TEXCOORDS = 2,
};
void ModelGetClusterInfo(std::span<const char16_t* const> fileNames, HGrGeoset* geosets, u32* textureCount,
                         u32* textureIndices, HGrTexture* textures, u32* clusterFlags);

// ---- Each frame ----
enum EModelAnimate : u32 {
    MODEL_ANIMATE_NO_FADE = 0x1,  // between the model and its impostor
    MODEL_ANIMATE_KEEP_DETAIL = 0x2,
    MODEL_ANIMATE_HIDE_EFFECTS = 0x4,
    MODEL_ANIMATE_HIDE_SELF = 0x8,  // what is linked to it is still drawn
    MODEL_ANIMATE_HIDE_MESHES = 0x10,
    MODEL_ANIMATE_SMALL = 0x20,  // with KEEP_DETAIL: for a picture in which nobody sees full detail
};
void ModelUpdate(f32 seconds);
// Appends what is to be drawn to `grModels`; without a list time passes, and nothing else happens. Answers 1 when the
// impostor stands in for the model.
u32 ModelAnimate(HModel model, f32 seconds, ModelList* grModels, u32 flags);
i32 ModelGetClock();  // ticks

void ModelForceHighDetail(bool on);  // both count
i32 ModelSuspendImpostors(bool on);  // answers 1 or -1
void ModelSetWind(const Coord3f& wind);

// ---- Place ----
void ModelSetPosition(HModel model, const Coord3f& position, const Coord3f& forward, const Coord3f& up);
void ModelSetPositionForward(HModel model, const Coord3f& position, const Coord3f& forward);
void ModelSetPositionOnly(HModel model, const Coord3f& position);
void ModelSetScale(HModel model, f32 scale);
f32 ModelGetScale(HModel model);
// The rows of the matrix by which a model stands in the world.
void ModelMakeBasis(const Coord3f& position, const Coord3f& forward, const Coord3f& up, f32 scale, Coord4f* xRow,
                    Coord4f* yRow, Coord4f* zRow);

// The camera by which models choose their detail and turn towards the viewer. Who draws models elsewhere pushes a view
// and pops it afterwards.
constexpr u32 MODEL_VIEW_ABUSE = 10;
void ModelSetView(const Coord3f& position, const Coord3f& direction);
void ModelPushView();
void ModelPopView();

// ---- Sequences ----
enum EModelPlay : u32 {
    MODEL_PLAY_AT_END = 0x1,
    MODEL_PLAY_NO_BLEND = 0x2,
    MODEL_PLAY_ONCE = 0x4,
    MODEL_PLAY_FROZEN = 0x8,
    MODEL_PLAY_KEEP_TIME = 0x10,  // if it plays already
};
struct ModelSeqInfo {
    u32 id = 0;
    f32 duration = 0;  // seconds
    f32 value = 0;
};
struct ModelSeqFallback {
    u32 id;
    u32 fallback;  // 0xFFFFFFFF: none
};
void ModelPlaySequence(HModel model, u32 sequenceId, u32 flags);  // one that is missing plays the first
void ModelPlaySequenceIndex(HModel model, u32 sequenceIndex, u32 flags);
// Blends a sequence over the one that plays, for a while. Times in seconds.
void ModelPlaySequenceOverlay(HModel model, u32 sequenceIndex, f32 startOffset, f32 blendTime, f32 rampIn, f32 rampOut,
                              f32 blendRatio);
void ModelFindSequence(HModel model, u32 sequenceId, u32* seqCount, u32* seqStartIndex);
void ModelGetSequenceInfo(HModel model, u32 sequenceIndex, ModelSeqInfo* data);
std::span<const ModelSeqEvent> ModelGetSequenceEvents(HModel model, u32 sequenceIndex);
void ModelGetSequenceIds(HModel model, TArray<u32>* sequenceArray);           // appends
void ModelSetSequenceFallbacks(std::span<const ModelSeqFallback> fallbacks);  // once

// Some bones follow another sequence, by a weight of 0 to 1.
void ModelPlayDeformer(HModel model, u32 sequenceId, f32 weight, u32 flags);
void ModelSetDeformerTime(HModel model, u32 sequenceId, f32 fraction);
void ModelStopDeformer(HModel model, u32 sequenceId);

// ---- Links ----
enum EModelLink : u32 {
    MODEL_LINK_TRANSIENT = 0x1,  // plays the parent's sequence once, then it is removed
    MODEL_LINK_OWN_OPACITY = 0x2,
    MODEL_LINK_ALWAYS_SHOWN = 0x4,  // even while the action point is switched off
    MODEL_LINK_PLACE_ONLY = 0x8,    // its owner animates and draws it
    MODEL_LINK_OWN_SEQUENCE = 0x10,
};
void ModelLink(HModel parent, u32 actionPointId, HModel child, u32 flags);
void ModelUnlink(HModel parent, u32 actionPointId, HModel child);
u32 ModelGetLinkPoint(HModel model);
void ModelGetActionPoints(HModel model, u32 id, TArray<Coord3f>* positions, TArray<Coord3f>* directions);  // append
void ModelGetActionPointIds(HModel model, TArray<u32>* ids);
bool ModelGetFocusPoint(HModel model, u32 kind, Coord3f* position, f32* radius);

// ---- Looks ----
void ModelSetOpacity(HModel model, u32 opacity);  // 0 to 255
void ModelAddEffect(HModel model, u32 id);
void ModelRemoveEffect(HModel model, u32 id);
void ModelSetTexture(HModel model, u32 blitTexId, HGrTexture texture);                  // null: the file's own
void ModelGetTexture(HModel model, u32 blitTexId, HGrTexture* blit, HGrTexture* base);  // new handles, or null
void ModelRestoreTexture(HModel model, u32 blitTexId);
HGrTexture ModelCreateWhiteTexture(u32 textureFlags);  // to draw others into: small, with levels, as blocks
enum EModelMaterialMode : u32 {
    MODEL_MATERIAL_NORMAL = 0,
    MODEL_MATERIAL_SOURCE = 1,
    MODEL_MATERIAL_COMPLEXITY = 2,
};
bool ModelSetMaterialMode(HModel model, u32 mode);
void ModelSetParam(HModel model, u32 index, const Coord4f& value);
void ModelSetRenderGroup(HModel model, u32 mode);  // EGrModelMode
void ModelSetDebugDisplay(HModel model, u32 type);
void ModelSetLightingMode(i32 mode);
i32 ModelGetLightingMode();
void ModelSuspendMaterialWait(bool on);  // counts
// The files that say what effects do: one of the archive, and one for models from loose files. 0 or null: none.
void ModelEffectsStartup(u32 fileId, const char16_t* looseFile);
void ImpostorInitSheets();  // once there is a graphics device
void ImpostorReleaseGraphics();

// ---- Sounds ----
void ModelSetSoundValue(HModel model, u32 key, i32 value);  // for the scripts of all its sounds
void ModelGetSoundFiles(HModel model, u32 key, std::vector<const char16_t*>* files);  // appends

// ---- Questions ----
bool ModelIsLoaded(HModel model);
bool ModelHasCome(HModel model);  // a file that was missing; whoever has made the model makes it anew
bool ModelIsPosed(HModel model);
const std::u16string& ModelGetFileName(HModel model);
u32 ModelGetClassFlags(HModel model);     // of the geometry
u32 ModelGetSkeletonFlags(HModel model);  // the skeleton's class flags
f32 ModelGetDefaultScale(HModel model);
void ModelGetExtents(HModel model, u32 set, f32* radius, f32* top, f32* bottom);
void ModelSetImpostorDistance(HModel model, f32 distance);  // 0: the default, infinity: never
f32 ModelGetParticleLife(HModel model, bool stopEmitting);  // seconds

// ---- Collision; layers count from 1 ----
// The triangles above and below a point, as a geoset that changes only when they do.
void ModelGetCollisionGeoset(HModel model, const Coord3f& point, u32 layer, f32 radius, HGrGeoset* geoset,
                             u32* checksum, bool* geosetChanged);
bool ModelIntersectRay(HModel model, const Coord3f& origin, const Coord3f& direction, f32 radius, f32* dist,
                       u32* layer);
bool ModelGetHeight(HModel model, const Coord3f& point, u32 layer, f32 radius, f32* height);

// What the collision stream of a model file says, without an instance. Null when there is none, which is logged.
HFile ModelOpenCollisionData(const char16_t* fileName, u32* error = nullptr);
void ModelReadFileInfo(HFile file, u32* linkFlags, u32* classFlags, TArray<MdlFilePathPoint>* pathPoints,
                       TArray<MdlFileExtents>* extents);  // any may be null; the arrays are appended to
void ModelReadPlanes(HFile file, TArray<u32>* flags, TArray<u32>* planeCounts, TArray<Coord4f>* planes);
