#pragma once
#include <optional>

#include "Frame/FrApi.h"
#include "Game/Mission/MsCli.h"
#include "Net/NetConst.h"

// What the list of districts and its dialog share.

using UiDistrict = UiMsgDistrict;

constexpr i32 DISTRICT_TERRITORY_ORDER[] = {TERRITORY_AMERICA, TERRITORY_EUROPE,       TERRITORY_KOREA,
                                            TERRITORY_JAPAN,   TERRITORY_CHT,          TERRITORY_CHINA,
                                            TERRITORY_CHS,     TERRITORY_INTERNATIONAL};

bool UiDistrictIsOpen(i32 territory);  // to the player's account
// The name of its region, which some territories share, and the language by which the player knows it there.
u32 UiDistrictGetRegionText(i32 territory);
u32 UiDistrictGetShownLanguage(i32 territory, u32 language);
const char16_t* UiDistrictGetNumberText(u32 district);

std::optional<u32> UiDistrictGetCount(const UiDistrict& district);  // of its kind; nothing while unknown
bool UiDistrictRequestCounts(const UiDistrict& district);           // false: they are fresh
bool UiDistrictIsCounted(const UiDistrict& district, const UiMsgDistrictCounts& counted);

// The create parameter is the district to begin with. It ends after its last notification.
u32 UiCtlDistrictDlgProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_DISTRICT_DLG_STYLE_TRAVELS = 0x1000;

enum EUiDistrictDlgNotify : u32 {
    UI_DISTRICT_DLG_NOTIFY_OK = FRAME_MSG_EX,  // param: the district
    UI_DISTRICT_DLG_NOTIFY_CANCEL,
    UI_DISTRICT_DLG_NOTIFY_CHANGED,  // param: the district
};
