#pragma once
#include "Base/Types.h"

// What the server has reported of a character and the interface shows: bars, level, professions. It is kept by agent
// id, before there is a view and after it; the view keeps a copy (CAvChar), which changes when the player sees the
// reason.

enum EAvCharStat : u32 {
    AV_CHAR_STAT_ENERGY = 0,
    AV_CHAR_STAT_HEALTH = 1,
    AV_CHAR_STATS = 2,
};

enum EAvCharStatus : u32 {  // further bits of ECharStatus
    AV_CHAR_STATUS_EFFECT = 0x4,
    AV_CHAR_STATUS_PROP = 0x200,
    AV_CHAR_STATUS_POSE = 0x1000,
    AV_CHAR_STATUS_POSE_1 = 0x2000,
    AV_CHAR_STATUS_POSE_2 = 0x4000,
    AV_CHAR_STATUS_SHEATHED = 0x8000,
    AV_CHAR_STATUS_HAND_MODE = 0xFF0000,  // two numbers: what it holds in place of its weapons, and how those strike
    AV_CHAR_STATUS_HAND_SELECTOR = 0x7F000000,
    AV_CHAR_STATUS_REPORTED = 0x80008892,  // the interface hears of these
    AV_CHAR_STATUS_UNKNOWN = 0xFFFFFFFF,
};

constexpr u32 AV_LEVEL_UNKNOWN = 255;

// Fractions of the maximum. The value is what the server says, and the prediction has what was seen since then.
struct AvCharStat {
    f32 valueRate = 0;  // a second
    f32 predictedRate = 0;
    f32 value = 1;
    f32 predicted = 1;
    u32 maximum = 0;  // points

    f32 GetShown() const;
    void Advance(f32 seconds);
    f32 Predict(f32 amount);       // answers what it came to between empty and full
    void SetMaximum(u32 maximum);  // as many points are missing as before
};

struct AvCharData {
    u16 guild = 0;
    u8 primary = 0;  // professions
    u8 secondary = 0;
    u8 level = AV_LEVEL_UNKNOWN;
    u8 teamColor = 0;
    u8 pose = 0;
    AvCharStat stats[AV_CHAR_STATS];
    u32 status = 0;  // ECharStatus and EAvCharStatus

    u32 GetHandMode() const { return (status & AV_CHAR_STATUS_HAND_MODE) >> 16; }
    u32 GetHandSelector() const { return (status & AV_CHAR_STATUS_HAND_SELECTOR) >> 24; }
    bool IsDead() const;
    void Empty();  // it has died
};

AvCharData* AvCharDataGet(u32 agentId);         // made when it is missing
const AvCharData* AvCharDataFind(u32 agentId);  // null: nothing has been reported
void AvCharDataAdvance(f32 seconds);
void AvCharDataShutdown();
