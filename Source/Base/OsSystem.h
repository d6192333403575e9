#pragma once
#include "Base/Types.h"

// The machine, its user's language and region, and the engine's key codes.

struct OsSystemInfo {  // also sent to the account server as it stands
    u16 version;
    u16 size;
    u16 processors;
    u16 cpuFeatures;   // OS_CPU_ bits
    u16 cpuMhz;        // 0 when unknown
    u16 cpuSignature;  // stepping, model and family, 4 bits each
    char cpuVendor[12];
    u8 osMajor;
    u8 osMinor;
    u16 reserved1;
    u32 osBuild;
    u32 memoryMb;
    u16 directxLevel;
    u16 reserved2;
    u32 adapterWord2;
    u32 adapterWord1;
    u32 adapterMemoryMb;
    char adapterDescription[64];
    char adapterText2[20];
    char soundDevice[24];
    char soundDriver[16];
    u32 soundWord;
};
static_assert(sizeof(OsSystemInfo) == 180);

enum EOsCpu : u16 {
    OS_CPU_3DNOW = 0x1,
    OS_CPU_CMOV = 0x2,
    OS_CPU_EST = 0x4,
    OS_CPU_HYPER_THREADING = 0x8,
    OS_CPU_MMX = 0x10,
    OS_CPU_SERIAL_NUMBER = 0x20,
    OS_CPU_SSE = 0x40,
    OS_CPU_SSE2 = 0x80,
    OS_CPU_SSE3 = 0x100,
    OS_CPU_TIME_STAMP = 0x200,
};

void OsQuerySystemInfo(OsSystemInfo* info);  // takes a tenth of a second to measure the clock

struct OsMemoryStatus {  // in MiB
    u32 totalPhysical, availablePhysical;
    u32 totalPageFile, availablePageFile;
    u32 totalVirtual, availableVirtual;
    u32 load;  // percent of the physical memory in use
};
void OsGetMemoryStatus(OsMemoryStatus* status);

struct OsAdapterInfo {
    u32 word1;  // vendor
    u32 word2;  // device
    u32 memoryMb;
    char description[64];
    char text2[16];
};
void OsSetAdapterInfo(const OsAdapterInfo& info);  // by the graphics device
void OsSetSoundInfo(const char* device, const char* driver, u32 channels2d, u32 channels3d, u32 eaxLevel);

u32 OsLocaleGetLanguage();                          // the program language that suits the user
i32 OsLocaleGetRegion();                            // 0 North America, 1 Korea, -1 elsewhere
u32 OsGetCodePageClass();                           // 1 to 7 for the code pages 1252, 949, 950, 936, 932, 1250 and 1251
void OsGetComputerName(u32 chars, char16_t* dest);  // at most 15 characters
void OsGetUserName(u32 chars, char16_t* dest);

// ---- Keys ----
// A virtual key with this bit is the second key of its kind, such as the arrows beside the number pad.
constexpr u32 OS_KEY_EXTENDED = 0x80000000;
constexpr u32 OS_KEY_UNKNOWN = 0xFFFFFFFF;
u32 OsKeyFromVirtual(u32 virtualKey);  // the engine's key code, by the key's place on a US keyboard, or KEY_UNKNOWN
u32 OsKeyToVirtual(u32 key);           // OS_KEY_UNKNOWN for a key without one
