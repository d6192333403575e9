#pragma once
#include <span>

#include "Base/Types.h"

// The data file of composites: for each race, profession and type a list of composite ids, and for each id a record
// that names the files it is made of. It is read once, when the game starts; what these functions answer lives until it
// is read again.

constexpr u32 CPS_DATA_FILES = 11;

enum ECpsDataFlag : u32 {
    CPS_DATA_FILE_MASK = 0x7FF,      // which files the record names
    CPS_DATA_COLORED_SKIN = 0x800,   // the skin texture takes colours even without a mask
    CPS_DATA_OVERLAY = 0x4000,       // worn over the part of the body, not in its place
    CPS_DATA_DEVELOPMENT = 0x20000,  // not for players
    CPS_DATA_PROFESSION_SHIFT = 18,  // 4 bits
    CPS_DATA_TYPE_SHIFT = 22,        // ECpsType
};
enum ECpsDataFile : u32 {  // the first five for sex 0, behind them the same for sex 1
    CPS_DATA_FILE_GEOMETRY = 0,
    CPS_DATA_FILE_COLOR = 1,
    CPS_DATA_FILE_DYE_MASK = 2,
    CPS_DATA_FILE_SKIN = 3,
    CPS_DATA_FILE_SKIN_MASK = 4,
    CPS_DATA_FILES_OF_SEX = 5,
    CPS_DATA_FILE_SHARED_GEOMETRY = 10,
};

struct CpsDataItem {
    u32 header = 0;
    u32 file[CPS_DATA_FILES] = {};  // ids, 0 none

    u32 GetType() const { return header >> CPS_DATA_TYPE_SHIFT; }
    u32 GetProfession() const { return header >> CPS_DATA_PROFESSION_SHIFT & 15; }
};

void CpsDataLoad(u32 fileId);  // a missing or damaged file ends the program
bool CpsDataParse(std::span<const u8> data);
// Of a race without such composites the list of the profession's home.
std::span<const u16> CpsDataGetTypeList(u32 type, u32 race, u32 profession);
const CpsDataItem& CpsDataGetItem(u32 compositeId);
std::span<const CpsDataItem> CpsDataGetItems();  // the first one stands for no composite
bool CpsDataGetFileFlag(u32 file);               // a texture, whose half size is the next file
