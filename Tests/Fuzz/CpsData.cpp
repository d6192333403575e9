#include "View/CpsData.h"

#include "View/CpsApi.h"

// The data of composites comes from a file server. What is taken can be looked up without leaving its tables.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    if (!CpsDataParse({bytes, size})) return 0;
    const u32 count = static_cast<u32>(CpsDataGetItems().size());
    for (u32 race = 0; race < 4; ++race)
        for (u32 profession = 0; profession < 11; ++profession)
            for (u32 type = 0; type < CPS_TYPES; ++type)
                for (const u16 id : CpsGetTypeList(type, race, profession))
                    if (id >= count) __builtin_trap();
    for (u32 id = 0; id <= count; ++id)
        if (CpsIsItemComposite(id) && CpsDataGetItem(id).GetType() < CPS_TYPE_ITEM) __builtin_trap();
    return 0;
}
