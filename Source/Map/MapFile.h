#pragma once
#include "Base/Coord.h"
#include "Base/Types.h"

// The records of a map file: what the packer and the expansion write, and the layers read. A map is a chunk file
// (Base/Riff.h) with a chunk for each layer, and that is a header and a stream of smaller chunks (Map/MsChunk.h).
//
// All values are little-endian. A record is read whole from wherever it lies, so nothing here is padded. Records whose
// comments say that something follows are followed by as many elements as their counts tell. A name is a place in the
// list of names that goes with the layer. Records with two forms are stored in the first one, and expanded into the
// second one when the file arrives.

constexpr u16 MAP_FILE_NO_NAME = 0xFFFF;

constexpr u32 MAP_FILE_MAGIC = 0x39871124, MAP_FILE_VERSION = 3;

#pragma pack(push, 1)

struct MapFileColor {
    u8 blue, green, red;
};

// ---- Parameters: u32 magic, u8 version, MapParams ----
constexpr u32 MAP_PARAMS_MAGIC = 0x5943EEEF;
constexpr u8 MAP_PARAMS_VERSION = 2;

// ---- Mission: u32 magic, u8 version, the camera's position and direction, then three lists with a u16 count each: two
// of the record, one of points ----
constexpr u32 MAP_MISSION_MAGIC = 0x40010020;
constexpr u8 MAP_MISSION_VERSION = 10;
struct MapFileStart {
    i32 x, y;
    i8 angle;  // 127 is half a turn
    u32 value;
};
static_assert(sizeof(MapFileStart) == 13);

// ---- Lights: u32 magic, u8 version, u16 count ----
constexpr u32 MAP_LIGHT_MAGIC = 0x4554494C;  // "LITE"
constexpr u8 MAP_LIGHT_VERSION = 2;
constexpr f32 MAP_LIGHT_MIN = -30, MAP_LIGHT_STEP = 0.234375f;
struct MapFileLight {
    i32 x, y, z;
    u32 nearRange, farRange;
    MapFileColor color;
    u8 intensity;  // in steps above the minimum
};
static_assert(sizeof(MapFileLight) == 24);

// ---- Locations: u32 magic, u32 version, two chunks with a u16 count each ----
constexpr u32 LOCATIONS_MAGIC = 0x090923F8, LOCATIONS_VERSION = 0;
struct MapFileLocation {  // expanded: LocationRecord
    f32 x, y;
    u8 angle;  // in 256ths of a turn
    u16 value;
};
static_assert(sizeof(MapFileLocation) == 11);

// ---- Sounds: u32 magic, u32 version; chunk 0 has the two default sounds, chunk 1 a u16 count ----
constexpr u32 MAP_SOUND_MAGIC = 0x6D736E64, MAP_SOUND_VERSION = 2;
struct MapFileEmitter {
    u16 soundA, soundB;  // names
    Coord2f at;
    u32 inner, outer, middle;  // radii
};
static_assert(sizeof(MapFileEmitter) == 24);

// ---- Pictures of the surroundings: u32 magic, u32 version; chunk 0 has a u16 count, then for each the bytes of its
// picture, its place and its flags, and the picture itself ----
constexpr u32 CUBE_MAP_MAGIC = 0x45425543;  // "CUBE"
constexpr u32 CUBE_MAP_VERSION = 2;
constexpr u32 CUBE_MAP_GLOBAL = 1;  // flag: the first picture serves for the whole map

// ---- Environment: u32 magic, u16 version, u16 whether the sky has an offset of its haze. A table of rows for each
// group of settings, then the default and the regions, which name a row of each table. Most numbers are bytes: those
// from 0 to 1 in steps of 1/256, angles in 256ths of a turn ----
constexpr u32 ENV_FILE_MAGIC = 0x92991030;
constexpr u16 ENV_FILE_VERSION = 16;
enum EEnvFileChunk : u32 {
    ENV_FILE_CLOUDS = 0,  // the first eight are the tables, in the order of a region's rows
    ENV_FILE_POST_PROCESS = 1,
    ENV_FILE_HAZE = 2,
    ENV_FILE_LIGHT = 3,
    ENV_FILE_EXTRA = 4,  // a name
    ENV_FILE_SKY = 5,
    ENV_FILE_WATER = 6,
    ENV_FILE_WIND = 7,
    ENV_FILE_TABLES = 8,
    ENV_FILE_DEFAULT = 8,  // u16 rows, u8 elevation of the sun
    ENV_FILE_REGIONS = 9,
    ENV_FILE_TAGS = 11,
    ENV_FILE_POLYGONS = 12,  // optional
};
struct EnvFileClouds {
    u8 opacity, thickness;
    u32 altitude;
    u8 tiling;  // 1 to 16
    u8 speed;
    u16 texture;
};
struct EnvFilePostProcess {
    u8 bloom, saturation, tintAmount;
    MapFileColor tint;
};
struct EnvFileHaze {
    MapFileColor color;
    u32 start, end;
    i32 rangeA, rangeB;
};
struct EnvFileLight {
    MapFileColor ambient;
    u8 ambientIntensity;
    MapFileColor sun;
    u8 sunIntensity;
};
struct EnvFileSky {  // followed by u8 offset of the haze, if the header says so
    u8 upperScale;
    u16 layers[3];
    u16 sunTexture;
    u8 hazeFalloff;
    u16 scroll1, scroll2;  // -1 to 1
    u8 sunSize;
};
struct EnvFileWater {
    u8 kind, content;
    u8 unread[3];
    f32 offset;
    f32 amplitude, noiseScale;
    f32 perturbation, perturbationSpeed;
    f32 patternScale, patternSpeed;
    f32 fresnel, specular, specularSize;
    MapFileColor absorption;
    u8 absorptionAlpha;
    MapFileColor pattern;
    u8 patternAlpha;
    u16 patternTexture, perturbationTexture;
};
struct EnvFileWind {
    u8 heading, elevation, gusts, strength;
};
struct EnvFileRows {  // of each table
    u16 rows[ENV_FILE_TABLES];
};
struct EnvFileRegion {
    EnvFileRows rows;  // 0: that of the default
    i32 x, y;
    u32 inner, outer;
};
struct EnvFileTag {
    u16 id;
    u16 region;  // ENV_FILE_TAG_DEFAULT, or its place
    u8 isOff;
};
constexpr u16 ENV_FILE_TAG_DEFAULT = 0xFFFF;
struct EnvFilePolygon {  // followed by the points
    u8 pointCount;
    u16 region;
};
static_assert(sizeof(EnvFileClouds) == 10 && sizeof(EnvFilePostProcess) == 6 && sizeof(EnvFileHaze) == 19);
static_assert(sizeof(EnvFileLight) == 8 && sizeof(EnvFileSky) == 15 && sizeof(EnvFileWater) == 57);
static_assert(sizeof(EnvFileWind) == 4 && sizeof(EnvFileRegion) == 32);
static_assert(sizeof(EnvFileTag) == 5 && sizeof(EnvFilePolygon) == 3);

// ---- Shores: u32 magic, u32 version, u32 count ----
constexpr u32 SHORE_MAGIC = 0x53484F52, SHORE_VERSION = 3;
struct MapFileShore {  // followed by the points and the u32 name of the texture
    u32 flags;         // 1: the last point leads to the first
    f32 height, alpha, frequency;
    u32 pointCount;
};
static_assert(sizeof(MapFileShore) == 20);

// ---- Props: u32 magic, u8 version ----
constexpr u32 PROPS_MAGIC = 0x39583392;
constexpr u8 PROPS_VERSION = 17, PROPS_VERSION_NEWEST = 18;  // which are read alike
enum EPropsChunk : u32 {
    PROPS_CHUNK_PROPS = 0,      // u16 count
    PROPS_CHUNK_COLLISION = 1,  // this and the next two are only in the expanded form
    PROPS_CHUNK_OWNERS = 2,
    PROPS_CHUNK_PORTALS = 3,
    PROPS_CHUNK_PLANES = 4,    // u16 count, then pairs of u16 key and prop
    PROPS_CHUNK_TEXTURES = 6,  // optional; u8 0, u16 count, then pairs of u16 prop and name
};
constexpr f32 PROP_MIN_SCALE = 0.0078125f, PROP_SCALE_STEP = 1.9921875f / 256;
struct MapFileProp {  // followed by the outline: pairs of i16, from the position
    u16 model;
    Coord3f position;
    u8 angles[3];
    u8 scale;  // in steps above the minimum
    u8 flags;  // EPropFlag
    u8 outlinePoints;
};
struct MapFilePropExpanded {  // followed by the outline: Coord2f
    u16 model;
    Coord3f position, up, forward;
    f32 scale;
    f32 radius;
    u8 flags;
    u8 outlinePoints;
};
static_assert(sizeof(MapFileProp) == 20 && sizeof(MapFilePropExpanded) == 48);

// ---- Plants: u32 magic, u8 version (expanded: u32) ----
constexpr u32 ZONES_MAGIC = 0x59220320;
constexpr u8 ZONES_VERSION = 10;
enum EZonesChunk : u32 {
    ZONES_CHUNK_DEFS = 1,
    ZONES_CHUNK_TEXTURES = 2,
    ZONES_CHUNK_ZONES = 3,
    ZONES_CHUNK_COVERAGE = 4,  // only in the expanded form
};
constexpr f32 ZONE_MIN_ALTITUDE = -25000, ZONE_ALTITUDE_STEP = 0.762939453125f;
struct MapFileZone {  // followed by u32 count and the corners
    u32 def;
    u8 seed;
    u16 altitude;  // in steps above the minimum
};
struct MapFileZoneExpanded {  // followed by u32 count, the corners, u32 offset and ZnCellRect of its coverage
    u32 def;
    u8 seed;
    f32 altitude;
};
static_assert(sizeof(MapFileZone) == 7 && sizeof(MapFileZoneExpanded) == 9);

// ---- Land: u32 magic, u32 version ----
constexpr u32 TRN_DATA_MAGIC = 0x87821134, TRN_DATA_VERSION = 17;
enum ETrnData : u32 {  // in this order but for the third
    TRN_DATA_HEADER = 0,
    TRN_DATA_HEIGHTS = 1,
    TRN_DATA_TILES = 2,
    TRN_DATA_TILE_TYPES = 4,
    TRN_DATA_TILE_IDS = 5,
    TRN_DATA_VARIATIONS = 3,
    TRN_DATA_INTENSITY = 9,  // only in the expanded form
    TRN_DATA_SHADOWS = 7,
    TRN_DATA_SHINY = 3,  // optional, at the end
};
struct TrnFileHeader {
    u8 viewRange;  // chunks, and 0x80
    u8 tileSide;   // XY_DIST
    u8 lastChunkY, lastChunkX;
    u8 sunElevation;      // 254 is a right angle
    u16 shadowColor;      // RGB 5-6-5
    u8 ambient, diffuse;  // halves of a 255th
};
struct TrnFileHeaderExpanded {
    Coord2u dims;  // in tiles
    f32 viewDistance;
    f32 sunElevation;
    u16 shadowColor;
    f32 ambient, diffuse;
};
static_assert(sizeof(TrnFileHeader) == 9 && sizeof(TrnFileHeaderExpanded) == 26);

// ---- Paths: u32 magic, u8 version (expanded: u32), u32 sequence. They travel without path maps ----
constexpr u32 PATH_MAGIC = 0xEEFE704C;
constexpr u8 PATH_VERSION = 12;
enum EPathChunk : u32 {
    PATH_CHUNK_START_POINTS = 7,  // u16 count, then the points
    PATH_CHUNK_MAPS = 8,          // u32 count; each has the chunks of EPathMapChunk
    PATH_CHUNK_PROPS = 12,
    PATH_CHUNK_OBSTACLES = 13,
    PATH_CHUNK_CHECKSUM = 14,  // u32, u8 whether it is wrong
};
enum EPathMapChunk : u32 {  // in this order
    PATH_MAP_CHUNK_COUNTS = 0,
    PATH_MAP_CHUNK_START_POINTS = 11,
    PATH_MAP_CHUNK_VERTICES = 1,
    PATH_MAP_CHUNK_TRAPEZOIDS = 2,
    PATH_MAP_CHUNK_ROOT = 3,  // u8 kind of node
    PATH_MAP_CHUNK_X_NODES = 4,
    PATH_MAP_CHUNK_Y_NODES = 5,
    PATH_MAP_CHUNK_SINK_NODES = 6,       // u32 trapezoids
    PATH_MAP_CHUNK_TRAPEZOID_REFS = 10,  // u32 trapezoids
    PATH_MAP_CHUNK_PORTALS = 9,
};
constexpr u32 PATH_FIRST_NODES[] = {0, 0x40000000, 0x80000000};  // a reference to a node: its place among its kind
struct PathFileCounts {
    u32 startPoints, vertices, trapezoids, xNodes, yNodes, sinkNodes, portals, trapezoidRefs;
};
struct PathFileTrapezoid {
    i32 upperLeft, upperRight, lowerLeft, lowerRight;  // its neighbours; -1: none
    u16 portalLeft, portalRight;
    f32 yUpper, yLower;
    f32 xUpperLeft, xUpperRight, xLowerLeft, xLowerRight;
};
struct PathFileXNode {
    u32 start, end;  // vertices
    u32 right, left;
};
struct PathFileYNode {
    u32 vertex;
    u32 above, below;
};
struct PathFilePortal {
    u16 count, first;  // of its trapezoids, among the references
    u16 targetMap;
    u16 number;  // the same on the other side
    u8 flags;
};
static_assert(sizeof(PathFileCounts) == 32 && sizeof(PathFileTrapezoid) == 44);
static_assert(sizeof(PathFileXNode) == 16 && sizeof(PathFileYNode) == 12 && sizeof(PathFilePortal) == 9);

#pragma pack(pop)
