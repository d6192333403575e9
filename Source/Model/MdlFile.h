#pragma once
#include "Base/Coord.h"
#include "Base/Types.h"

// The records of a model file in its expanded form: what the expansion and the packer write and the loader reads.
// Model files are chunk files (Base/Riff.h). One archive file holds up to three of them, as numbered streams.
//
// All values are little-endian. A record is read whole from wherever it lies, so nothing here is padded. Records
// whose comments say that something follows are followed by as many elements as their counts tell. Times are ticks.

constexpr u32 MODEL_VERSION = 38;  // first word of the geometry and of the skeleton

constexpr i32 MODEL_TICKS_PER_SECOND = 100000;
constexpr f32 MODEL_SECONDS_PER_TICK = 0.00001f;

constexpr u32 MODEL_NUM_TEX_BLITIDS = 6;  // textures that an instance may bring itself
constexpr u32 MODEL_TEX_BLITID_SKIN = 0;

enum EModelStream : u8 {
    MODEL_STREAM_STORED = 0,       // as it was downloaded
    MODEL_STREAM_UI_IMPOSTOR = 1,  // a picture of the model for the interface, if it carries one
    MODEL_STREAM_EXPANDED = 2,
    MODEL_STREAM_COLLISION = 11,
    MODEL_STREAM_UI_IMPOSTOR_MASK = 12,
};

enum EModelChunk : u32 {
    MODEL_CHUNK_GEOMETRY = 4000,
    MODEL_CHUNK_SKELETON = 4001,
    MODEL_CHUNK_TEXTURE_PATHS = 4005,  // this and the following ones are lists of names
    MODEL_CHUNK_SOUND_PATHS = 4006,
    MODEL_CHUNK_SEQUENCE_FILES = 4008,  // whose skeletons lend their sequences
    MODEL_CHUNK_AMAT_PATHS = 4013,
    MODEL_CHUNK_SPAWN_FILES = 4014,  // that sequences spawn and link
    // Of the collision stream.
    MODEL_CHUNK_PATH_POINTS = 4004,
    MODEL_CHUNK_PATH_EXTENTS = 4007,
    MODEL_CHUNK_PLANES = 4011,
    MODEL_CHUNK_INFO = 4012,
};
// A list of names: u32 count, then that many terminated UTF-16 strings.

#pragma pack(push, 1)

// ---- Geometry, in the order of the chunk ----
enum EModelGeometrySection : u32 {  // of MdlFileGeometry::sectionFlags
    MODEL_SECTION_CLOTHS = 0x20,
    MODEL_SECTION_LIGHTNINGS = 0x80,
};

struct MdlFileGeometry {
    u32 version;
    u32 unread1;
    u32 sectionFlags;
    u32 modelSignature;  // both of the skeleton that this was made for
    u32 visibilitySignature;
    u32 unread2;
    u8 layeredMtlCount;  // below 255
    u8 binaryMtlCount;
    u16 binaryMtlConstCount;
    u8 shaderCount;  // texture layers of all layered materials, below 128
    u8 binaryTextureCount;
    u16 binaryMtlUvAnimCount;
    u32 texCoordByteFlag;  // 0 to 7; not 0: every layer and texture has a mode byte
    u32 classFlags;
    f32 detailThresholds[2];
    u8 lightCount;
    u8 streakSystemCount;
    u8 streakCount;
    u8 unread3;
    u32 cloudBlockBytes;
    u32 cloudCount;
    u32 emitterCount;
    u32 cloudKeyCount;
    u32 meshCount;  // below 255
    u32 visObjectListCount;
    u16 collisionCount;
    u16 taggedCollisionCount;
    u16 lightAnimCount;
    u16 lightningSystemCount;
};
static_assert(sizeof(MdlFileGeometry) == 84);

constexpr u8 MODEL_LIGHT_DIRECTIONAL = 1;  // any other type is a point
struct MdlFileLight {
    u8 type;
    u8 red, green, blue;
    f32 intensity;
    f32 rangeStart, rangeEnd;  // without an end it has no range
    Coord3f vector;            // where it stands, or where it shines
};
static_assert(sizeof(MdlFileLight) == 28);

// Followed by four groups, each with its times in seconds (f32) before its values: 3 bytes of colour, intensity,
// start and end of the range.
struct MdlFileLightAnim {
    u32 lightId;  // counts from 1
    u32 unread;
    u32 colorKeyCount;
    u32 intensityKeyCount;
    u32 rangeStartKeyCount;
    u32 rangeEndKeyCount;
};
static_assert(sizeof(MdlFileLightAnim) == 24);

// The layers of all layered materials follow the last record, as arrays: u16 texFlags, i8 texArray, u32
// texTransformHash, u8 texOp, u8 texIndex, and u8 texCoordMode if texCoordByteFlag is set.
struct MdlFileLayeredMtl {
    u8 mtlFlags;
    u8 sortKind;
    u32 colorTrackId;  // 0: none
    u8 pixelShaderId;
    u8 shaderCount;
};
static_assert(sizeof(MdlFileLayeredMtl) == 8);

// After the last record, as arrays: of the textures u16 texFlags, u8 texIndex, and u8 texCoordMode if
// texCoordByteFlag is set; of the constants u32 flags, u32 trackId, then their names, terminated; of the animations
// u32 flags, u32 uvAnimId.
struct MdlFileBinaryMtl {
    u8 mtlFlags;
    u8 amatIndex;
    u32 colorTrackId;
    u8 textureCount;
    u8 constCount;
    u8 uvAnimCount;
};
static_assert(sizeof(MdlFileBinaryMtl) == 9);

struct MdlFileClothSection {
    u32 bytes;  // of the records that follow
    u32 clothCount;
};
static_assert(sizeof(MdlFileClothSection) == 8);

enum EModelClothFlag : u8 {
    MODEL_CLOTH_FLAG_1 = 0x1,
    MODEL_CLOTH_NO_REDUCED_LEVEL = 0x2,
    MODEL_CLOTH_LOCK_ALL = 0x40,  // a lock word for every vertex
};

// Followed by: u32 group sizes; u32 transforms; u32 lock words; the vertices, a position and texture sets each; u16
// indices; MdlFileClothConstraint; f32 soft locks; for each of two edge lists the pairs of u16 and then the f32 rest
// lengths; u16 reduced indices; and unless MODEL_CLOTH_NO_REDUCED_LEVEL is set, for each soft vertex three f32
// weights, then for each three u16 corners.
struct MdlFileCloth {
    u32 groupCount;
    u32 transformCount;
    u32 materialIndex;
    u8 clothFlags;
    f32 mass;
    u8 rigidness;  // 1 to 31
    u8 bending;
    u8 texCoordSets;
    u16 vertexCount;
    u32 indexCount;
    u32 lockCount;
    u32 constraintCount;
    u16 softLockCount;
    u16 edgeCounts[2];
    u16 firstSoftVertex;
    u32 reducedIndexCount;
};
static_assert(sizeof(MdlFileCloth) == 46);

struct MdlFileClothConstraint {
    u32 transform;
    u32 kind;
    Coord3f point;
    Coord4f shape;
};
static_assert(sizeof(MdlFileClothConstraint) == 36);

// All systems, then all sources, then all targets; each system has the next ones.
struct MdlFileLightningSystem {
    u32 flags;  // EMdlLightningFlag
    u32 materialIndex;
    f32 lifetime[2];
    f32 restrikeRate;
    u32 segmentCount;
    f32 scrollRate;
    f32 textureLength;
    f32 halfWidth;
    f32 jitter;
    u32 sourceCount;
    u32 targetCount;
};
static_assert(sizeof(MdlFileLightningSystem) == 48);

struct MdlFileLightningSource {
    u32 actionPoint;
    u32 shape;
    f32 period;
    f32 range[2];
    u32 targetMask;
};
static_assert(sizeof(MdlFileLightningSource) == 24);

struct MdlFileLightningTarget {
    u32 actionPoint;
    u32 shape;
    f32 range[2];
};
static_assert(sizeof(MdlFileLightningTarget) == 16);

// Followed by: the u16 indices of each level whose count differs from that of the level before; the vertices; u32
// group sizes; u32 transforms; MdlFileLockedVertex.
struct MdlFileMesh {
    u16 materialIndex;   // layered materials first, then binary ones
    u16 isHiddenFar;     // at the coarsest level
    u32 indexCounts[3];  // of the three levels of detail, the finest first
    u32 vertexCount;
    u32 fvf;  // the file's own word for the vertex format
    u32 groupCount;
    u32 transformCount;
    u32 lockedVertexCount;
};
static_assert(sizeof(MdlFileMesh) == 36);

struct MdlFileLockedVertex {  // on the seam to another part, ordered by vertex
    u32 vertex;
    u32 keys[2];
};
static_assert(sizeof(MdlFileLockedVertex) == 12);

struct MdlFileCollision {  // followed by u16 indices and the positions
    u32 indexCount;
    u32 vertexCount;
};
static_assert(sizeof(MdlFileCollision) == 8);

struct MdlFileStreakSystem {
    u32 unread1;
    u32 materialIndex;
    i32 transform;  // -1: the root
    u32 unread2;
};
static_assert(sizeof(MdlFileStreakSystem) == 16);

struct MdlFileStreak {  // ordered by startPoint
    u32 flags;          // EMdlStreakFlag
    u32 system;
    u32 emitter;               // counts within the system
    u32 startPoint, endPoint;  // action points, by index
    Coord3f startVelocity, endVelocity;
    u32 unread[6];
    f32 lifeTime;
    f32 period;
    f32 textureScale;
    u32 colorTrackId;
};
static_assert(sizeof(MdlFileStreak) == 84);

struct MdlFileVisObject {  // each list is a u32 count and its objects; list i belongs to visibility track i
    u32 type;              // EMdlVisObject
    u32 index;
};
static_assert(sizeof(MdlFileVisObject) == 8);

// The cloud block: clouds, emitters, then of the keys the planes (4 f32), the coefficients (f32) and the types (u32).
// Each cloud has the next emitters and keys.
struct MdlFileCloud {
    u32 cloudFlags;
    i32 transform;  // -1: the root
    u32 materialIndex;
    u32 scaleTrackId;
    f32 scale;
    u32 unread;
    f32 drag;
    Coord3f force;
    Coord3f acceleration;
    f32 particleLifetime[2];
    u32 flipbookCellX;  // 0: no flipbook, and then all of them are
    u32 flipbookCellY;
    u32 flipbookStart;
    u32 flipbookCount;
    f32 flipbookFps;
    u32 emitterCount;
    u32 keyCount;
};
static_assert(sizeof(MdlFileCloud) == 88);

struct MdlFileEmitter {
    u32 transform;
    Coord3f offset;
    u32 sortKey;  // low byte: the index of its action point
    u32 kind;
    f32 period;
    f32 shapeSize[2];
    Coord3f velocity;
    f32 inheritVelocity[2];
    f32 radialSpeed[2];
    f32 randomSpeed[2];
    f32 particleMass[2];
};
static_assert(sizeof(MdlFileEmitter) == 80);

// ---- Skeleton, in the order of the chunk ----
struct MdlFileSkeleton {
    u32 version;
    u32 unread1;
    u32 sectionFlags;  // EModelSkeletonSection
    u32 modelSignature;
    u32 visibilitySignature;
    u32 extentsCount;
    u32 seqCount;
    u32 classFlags;
    f32 impostorSize;
    u32 linkPointId;
    f32 defaultScale;
    u32 geoAnimCount;
    i32 finalPopCount;
    u32 actionPointCount;
    u32 visTrackCount;
    u16 eventCount;
    u16 spawnCount;
    u32 soundCount;
    u32 keyedSoundCount;
    u32 uvAnimCount;
    u32 uvWord;
    u16 colorTrackCount;
    u16 deformerCount;
    u8 floatTrackCount;
    u8 constFloatTrackCount;
    u8 constByteTrackCount;
    u8 constVectorTrackCount;
};
static_assert(sizeof(MdlFileSkeleton) == 88);

enum EModelSkeletonSection : u32 {
    MODEL_SKELETON_SECTION_COMPOSITED = 0x1,
    MODEL_SKELETON_SECTION_IMPOSTOR = 0x6,  // any of them
};

struct MdlFileExtents {  // ordered by set
    u32 set;             // 0 to 2
    f32 radius, top, bottom;
};
static_assert(sizeof(MdlFileExtents) == 16);

struct MdlFileActionPoint {  // ordered by transform
    u32 id;
    Coord3f offset;
    u32 transform;
    u32 visTrack;  // counts from 1; 0: none
};
static_assert(sizeof(MdlFileActionPoint) == 24);

enum EModelGeoAnimFlag : u32 {
    MODEL_GEO_ANIM_POP_MASK = 0xFF,  // levels to go up before this one; the parent (from 1) in composited skeletons
    MODEL_GEO_ANIM_ACTION_POINT_SHIFT = 8,
    MODEL_GEO_ANIM_ACTION_POINT_MASK = 0x1F,
    MODEL_GEO_ANIM_LIGHT = 0x4000000,
    MODEL_GEO_ANIM_NO_TRANSFORM = 0x10000000,  // nothing is drawn with it
    MODEL_GEO_ANIM_FACES_CAMERA = 0x40000000,
    MODEL_GEO_ANIM_FACES_CAMERA_UPRIGHT = 0x80000000,
};

struct MdlFileGeoAnim {
    Coord3f pivot;
    u32 flags;
};
static_assert(sizeof(MdlFileGeoAnim) == 16);

// After all geo animations, for each of them: i32 times and offsets from the pivot; i32 times and rotations (x, y, z,
// w); i32 times and scales.
struct MdlFileGeoAnimKeys {
    u16 positionKeyCount;
    u16 rotationKeyCount;
    u16 scaleKeyCount;
};
static_assert(sizeof(MdlFileGeoAnimKeys) == 6);

struct MdlFileVisTrack {  // followed by the times at which the state flips
    u32 flags;            // low 5 bits: the track that must be on, too
    u32 keyCount;
    u32 initialState;
};
static_assert(sizeof(MdlFileVisTrack) == 12);

// Events: all u32 times, then all u8 values.

struct MdlFileSequence {  // ordered by id
    u8 skelIndex;         // 0: this skeleton, k: that of the k-th sequence file
    u32 id;
    u32 start, end;
    u8 firstEvent, endEvent;
    i32 loopStart;
    f32 value;
};
static_assert(sizeof(MdlFileSequence) == 23);

struct MdlFileDeformer {  // followed by the u32 numbers of its bones, from 1; ordered by sequence and variant
    u32 unread;
    u32 sequenceId;
    u32 variant;
    u32 boneCount;
};
static_assert(sizeof(MdlFileDeformer) == 16);

// Sounds: for each the u32 index of its sequence, ascending, then the records. An index beyond the sequences makes an
// ambient sound.
struct MdlFileSound {
    i32 time;  // from the start of the sequence
    u32 pathIndex;
    f32 range;
    i16 x, y, z;
};
static_assert(sizeof(MdlFileSound) == 18);

struct MdlFileKeyedSound {  // ordered by key
    u32 pathIndex;
    u32 unread;
    u32 key;
};
static_assert(sizeof(MdlFileKeyedSound) == 12);

struct MdlFileUvAnim {
    Coord3f offset;
    u32 flags;  // EMdlUvAnimFlag
    u32 id;
};
static_assert(sizeof(MdlFileUvAnim) == 20);

struct MdlFileUvAnimKeys {  // after all of them, for each: i32 times and translations; i32 times and scales
    u16 translationKeyCount;
    u16 scaleKeyCount;
};
static_assert(sizeof(MdlFileUvAnimKeys) == 4);

struct MdlFileTrack {  // followed by its u32 times and then its values
    u32 id;
    u32 keyCount;
};
static_assert(sizeof(MdlFileTrack) == 8);

// Spawns: all i32 times, ascending, then the records.
constexpr i32 MODEL_SPAWN_AT_BUILD = 0x7FFFFFFF;
struct MdlFileSpawn {
    u32 flag;  // 0: spawn
    u32 fileIndex;
};
static_assert(sizeof(MdlFileSpawn) == 8);

// ---- Collision stream ----
struct MdlFileInfo {
    u32 version;  // 1
    u32 classFlags;
    u32 linkFlags;
};
static_assert(sizeof(MdlFileInfo) == 12);

constexpr u32 MODEL_PATH_POINTS_VERSION = 2;
constexpr u32 MODEL_PATH_EXTENTS_VERSION = 1;  // the records are MdlFileExtents
constexpr u32 MODEL_PLANES_VERSION = 1;

// Chunks of points and extents: u32 version, u32 count, then the records.
enum EModelPathPoint : u8 {
    MODEL_FLAG_COLLISION_SINGLE = 0x1,  // stands alone; other points follow each other in strips
    MODEL_FLAG_COLLISION_END = 0x2,     // of a strip
};
struct MdlFilePathPoint {
    u8 polygon;  // 0: none, as with the next two
    u8 flags;
    u8 portal;
    u8 linkedPolygon;
    Coord3f position;
};
static_assert(sizeof(MdlFilePathPoint) == 16);

// Planes: u32 version, u32 count of solids, then for each u32 kind (0 to 4), u32 count, and the planes as four f32.

#pragma pack(pop)
