#pragma once
#include <string>
#include <vector>

#include "Base/Array.h"
#include "Model/MdlFile.h"

// Models as they are made, and their stored form: the one that file servers send and the client expands.
//
//   StoredModel rock;
//   rock.texturePaths = {texture};
//   rock.materials.push_back({.layers = {{.texture = 0}}});
//   rock.meshes.push_back(...);
//   PackStore(id, rock.Write());
//
// A model without any bones or sequences gets one of each, standing still. Times are ticks.

template <class T>
struct StoredKey {
    u32 time;
    T value;
};

struct StoredMesh {
    u32 material = 0;
    std::vector<u16> indices;
    std::vector<Coord3f> positions, normals;
    std::vector<Coord3f> tangents, bitangents;  // or none
    std::vector<std::vector<Coord2f>> texCoords;
    struct Group {  // the next vertices, which follow the mean of these bones
        u32 vertexCount;
        std::vector<u8> transforms;
    };
    std::vector<Group> groups;  // none: all follow the first bone
    std::vector<MdlFileLockedVertex> lockedVertices;
    bool isReduced = true;  // from afar
};

struct StoredLayer {
    u32 texture = 0;  // index of the path; 0x80: a cube
    u16 texFlags = 0;
    i8 texArray = 0;
    u8 texOp = 0;
    u32 uvAnimId = 0;
    u8 ownTexture = 0;  // of an instance that it may bring itself, counted from 1; 0: none
};
struct StoredMaterial {
    u8 flags = 0;
    u8 sortKind = 0;
    u8 pixelShaderId = 0;
    u32 colorTrackId = 0;
    std::vector<StoredLayer> layers;
};
struct StoredFileMaterial {      // a file says how it is drawn (GrMaterialBuildData)
    u8 file = 0;                 // index of the path
    std::vector<u8> textures{};  // indices of the paths; 0x80: a cube
};

struct StoredCloth {
    u32 material = 0;
    u8 flags = 0;  // EModelClothFlag
    u8 rigidness = 8;
    bool bends = true;
    std::vector<Coord3f> positions;  // the locked ones first
    std::vector<Coord2f> texCoords;
    std::vector<u16> indices;
    std::vector<std::vector<u32>> groups;  // the bones of each
    u32 lockCount = 0;
    std::vector<u32> lockGroups;  // for each locked vertex, or with MODEL_CLOTH_LOCK_ALL for each
    struct Weight {
        u16 vertex;
        u8 weight;
    };
    std::vector<Weight> weights;
};

struct StoredCollision {
    std::vector<u16> indices;
    std::vector<Coord3f> positions;
};

struct StoredSolid {
    u32 kind = 0;
    std::vector<Coord4f> planes;  // the normals point out of it; w is the negated distance from the origin
};

struct StoredCloud {
    MdlFileCloud cloud;
    std::vector<MdlFileEmitter> emitters;
};

struct StoredLightning {
    MdlFileLightningSystem system;
    std::vector<MdlFileLightningSource> sources;
    std::vector<MdlFileLightningTarget> targets;
};

// Bones stand depth first: each behind its parent, and behind all that hangs from its elder siblings.
struct StoredBone {
    i32 parent = -1;
    Coord3f pivot = {};  // in the model's space
    u32 flags = 0;       // EModelGeoAnimFlag; the hierarchy and the action points come by themselves
    std::vector<StoredKey<Coord3f>> positions = {};
    std::vector<StoredKey<Coord4f>> rotations = {};  // quaternions
    std::vector<StoredKey<Coord3f>> scales = {};
};

struct StoredUvAnim {
    MdlFileUvAnim anim;
    std::vector<StoredKey<Coord3f>> translations, scales;
};
struct StoredColorTrack {
    u32 id;
    std::vector<StoredKey<GrColor>> keys;
};
struct StoredVisTrack {
    u32 flags = 0;  // low 5 bits: the track that must be on, too
    bool initialState = false;
    std::vector<u32> times = {};  // at which it changes
    std::vector<MdlFileVisObject> objects = {};
};
struct StoredDeformer {
    MdlFileDeformer deformer;
    std::vector<u32> bones;  // numbers from 1
};

struct StoredSound {
    u32 sequenceId;
    u8 variant;  // which of the sequences with this id
    MdlFileSound sound;
};

struct StoredModel {
    u32 modelSignature = 0, visibilitySignature = 0;
    u32 geometryClassFlags = 0, skeletonClassFlags = 0;
    bool isComposited = false;  // a skeleton for geometry that is combined of parts
    bool isPart = false;        // such a part
    bool hasImpostor = false;

    std::vector<std::u16string> texturePaths, materialFiles, soundPaths, sequenceFiles, spawnFiles;
    std::vector<StoredMaterial> materials;
    std::vector<StoredFileMaterial> fileMaterials;  // their numbers follow those of the others
    f32 detailThresholds[2] = {};  // how far the surface may lie beside the true one from afar, and from farther
    std::vector<StoredMesh> meshes;
    std::vector<StoredCloth> cloths;
    std::vector<StoredCollision> collisions;
    std::vector<MdlFileLight> lights;
    std::vector<StoredCloud> clouds;
    std::vector<StoredLightning> lightnings;
    std::vector<MdlFileStreakSystem> streakSystems;
    std::vector<MdlFileStreak> streaks;  // ordered by their first point

    u32 linkPointId = 0;
    std::vector<MdlFileExtents> extents;
    std::vector<MdlFilePathPoint> pathPoints;      // where one can't walk
    std::vector<StoredSolid> solids;               // what one can't look through
    std::vector<MdlFileActionPoint> actionPoints;  // ordered by transform
    std::vector<StoredBone> bones;
    std::vector<MdlFileSequence> sequences;  // ordered by id
    struct Event {
        u32 time;
        u8 value;
    };
    std::vector<Event> events;
    std::vector<StoredSound> sounds;
    std::vector<MdlFileKeyedSound> keyedSounds;  // ordered by key
    std::vector<StoredVisTrack> visTracks;
    std::vector<StoredUvAnim> uvAnims;
    std::vector<StoredColorTrack> colorTracks;
    std::vector<StoredDeformer> deformers;  // ordered by sequence and variant
    std::vector<StoredKey<u8>> spawns;      // indices of spawn files

    std::vector<u8> picture, pictureDyes;  // files with the model as the interface shows it, and where it takes a dye

    std::vector<u8> Write() const;
};

// ---- The codings, as tests take them apart ----
void StoredWriteTimes(std::vector<u32> times, TArray<u8>* out);
void StoredWriteRotations(const std::vector<StoredKey<Coord4f>>& keys, TArray<u8>* out);
void StoredWriteMesh(const StoredMesh& mesh, TArray<u8>* out);
