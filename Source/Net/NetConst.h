#pragma once
#include "Base/Types.h"

// Numbers that the client and its servers agree on.

enum ETerritory : i32 {
    TERRITORY_INTERNATIONAL = -2,
    TERRITORY_UNKNOWN = -1,
    TERRITORY_AMERICA = 0,
    TERRITORY_KOREA = 1,
    TERRITORY_EUROPE = 2,
    TERRITORY_CHT = 3,  // Traditional Chinese
    TERRITORY_JAPAN = 4,
    TERRITORY_CHS = 5,  // Simplified Chinese
    TERRITORY_CHINA = 6,
    TERRITORIES = 7,  // also stands for none
};

// What a server answers to a request; the interface has a text for each.
enum ENetResult : u32 {
    NET_SUCCESS = 0,
    NET_CANCELLED = 1,
    NET_ERR_TRANSACTION_IN_PROGRESS = 34,
};
