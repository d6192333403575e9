#pragma once
#include "Base/Coord.h"

// Colours of the game as changes of a picture's own colours, for GrTextureAdjustColor.

struct ConstColorInfo {
    f32 brightness, contrast;
    f32 hue;  // radians
    f32 saturation, value;
};
struct ConstColorEntry {  // the same in bytes; {128, 64, 0, 64, 128} changes nothing
    u8 brightness, contrast, hue, saturation, value;
};
ConstColorInfo ConstColorEntryToFloats(const ConstColorEntry& entry);
ConstColorInfo ConstColorHsvToFloats(i8 hue, i8 saturation, i8 value);  // hundredths: of a turn, and more or less

constexpr u32 COLOR_IDS = 8;                               // of teams; also in place of one: none
const ConstColorInfo& ConstColorGetTeamInfo(u32 colorId);  // from 1 on; those above 7 look like 7
GrColor ConstColorGetTeam(u32 colorId);
GrColor ConstColorGetTeamAlt(u32 colorId);  // lighter, for texts

// ---- Guilds ----
constexpr u32 COLOR_COUNT_GUILD = 16;
constexpr u32 COLOR_COUNT_GUILD_BRIGHTNESS = 16;
struct ConstColorGuild {
    u32 colorId;
    u32 brightness;
};
u32 ConstColorPackGuild(const ConstColorGuild& color);
ConstColorGuild ConstColorUnpackGuild(u32 packed);  // below 256
ConstColorInfo ConstColorGetGuildColor(const ConstColorGuild& color);
ConstColorInfo ConstColorUnpackTabard(u32 packed);           // the same from the packed form
GrColor ConstColorGuildToRgb(const ConstColorGuild& color);  // what it makes of a cape's cloth

// ---- Items: up to four dyes, 4 bits each, on a material; or the older form without the flag ITEM_FLAG_NEW_COLOR ----
constexpr u32 ITEM_COLORS = 14;            // dyes; also: none
constexpr u32 ITEM_DYE_MATERIALS = 50;     // on which a dye may look different
constexpr u32 ITEM_DYE_MATERIAL_ANY = 43;  // where the item names none
bool ConstItemColorIsIdentity(u32 color, u32 itemFlags);
ConstColorInfo ConstItemColorUnpack(u32 color, u32 itemFlags, u32 material);
const ConstColorEntry& ConstItemGetDyeHsl(u32 dye, u32 material);
GrColor ConstItemDyeToRgb(const ConstColorEntry& dye);
