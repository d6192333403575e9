#pragma once
#include "Base/Coord.h"
#include "Text/TextId.h"

// Campaigns ("chapters") and the maps of the world ("missions": each is an outpost, a land to explore, or a mission
// in the proper sense).

constexpr u32 CHAPTERS = 6;
constexpr u32 MISSION_CHAPTER_COUNT = 5;
constexpr u32 MISSIONS = 877;  // also: none
constexpr u32 QUESTS = 1452;   // also: none

// String ids.
u32 ConstChapterGetName(u32 chapter);
u32 ConstChapterGetInfoName(u32 chapter);   // on the character's panel
u32 ConstChapterGetListName(u32 chapter);   // in lists
u32 ConstChapterGetGroupName(u32 chapter);  // over the things that belong to it
u32 ConstChapterGetPort(u32 chapter);       // the map where ships land, or MISSIONS

enum EMissionCategory : u32 {
    MISSION_CATEGORY_OUTPOST = 0,
    MISSION_CATEGORY_NO_ELITE = 1,
    MISSION_CATEGORY_EXPLORABLE = 2,
    MISSION_CATEGORY_GUILD_HALL = 4,
    MISSION_CATEGORY_MISSION = 5,
    MISSION_CATEGORY_MISSION_OUTPOST = 6,
    MISSION_CATEGORY_UNAVAILABLE = 10,
    MISSION_CATEGORY_BATTLE_OUTPOST = 15,
    MISSION_CATEGORY_PVP = 16,
    MISSION_CATEGORY_INTERNATIONAL = 19,
    MISSION_CATEGORY_NEVER_STORED = 21,
};

enum EMissionFlags : u32 {
    MISSION_NO_PARTY_MARKERS = 0x10,
    MISSION_HIDDEN = 0x20,  // on the world map
    MISSION_ASK_SMALL_PARTY = 0x100,
    MISSION_KEEP_LOCATION = 0x400,  // the character's summary keeps the place it came from
    MISSION_PORT = 0x10000,
    MISSION_NO_FOE_COLORS = 0x20000,
    MISSION_TEAMS = 0x40000,
    MISSION_NO_PARTY_FORMING = 0x80000,
    MISSION_FROM_LIST = 0x100000,
    MISSION_NO_ENTER_BUTTON = 0x1000000,
    MISSION_NO_HEROES = 0x4000000,
    MISSION_STANDS_FOR_SUCCESSOR = 0x8000000,
    MISSION_COUNTS_OBJECTIVES = 0x10000000,
};

struct MissionRow {
    u32 world = 0;
    u32 region = 0;  // below 27: the loading picture, the background of the character list
    u32 category = MISSION_CATEGORY_UNAVAILABLE;
    u32 flags = 0;
    u32 picture = 0;  // file ids, 0 none
    u32 minimap = 0;
    u32 fullParty = 0;
    u32 maxParty = 0;
    u32 maxPlayers = 0;
    u32 factionThreshold = 0;  // not 0: an alliance can hold the town
    u32 faction = 4;           // 0, 1, or 4 for none of the two
    u32 iconGroup = 0;
    u32 eliteRule = 0;  // 20 allows elite skills in MISSION_CATEGORY_NO_ELITE
    u32 quest = QUESTS;
    u32 successor = MISSIONS;
    Coord2u marker;                   // on the world map; (0, 0) none
    Rect4i outpostRect, missionRect;  // on the world map, while the current map is an outpost or a game map
    u32 name = TEXT_NONE;
    u32 description = TEXT_NONE;
};
const MissionRow& ConstMissionGetData(u32 missionId);

// ---- Worlds: the pictures of the world map ----
constexpr u32 WORLDS = 9;
constexpr u32 CONST_WORLD_CHUNK_SIZE = 512;  // texels on each side, and map units
struct WorldRow {
    u32 lead;
    Coord2u chunks;     // numbers of pictures on each side
    Coord2u parchment;  //
    u32 parchmentTile;  // texels
    Coord2u satellite;
    Rect4i rect;  // what there is to see, in map units
};
const WorldRow& ConstWorldGetData(u32 world);
