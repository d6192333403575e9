/*
 * Describes the machine and its user in the program's own codes: hardware, memory, language,
 * region, code page, names and keys. Most answers are asked of the platform at each call and
 * translated through the constant tables here. The graphics and sound details are the exception:
 * OsSetAdapterInfo and OsSetSoundInfo leave them in s_adapter and s_sound, and OsQuerySystemInfo
 * copies them out, so they have to be set before the query to show up in it. Nothing guards these
 * two against use from several threads at once.
 */
#include "Base/OsSystem.h"

#include <algorithm>
#include <cstring>

#include "Base/Key.h"
#include "Base/Str.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatSystem.h"
#include "Platform/PlatTime.h"

namespace {

OsAdapterInfo s_adapter;
struct {
    char device[24];
    char driver[16];
    u32 word;
} s_sound;

// Ties a processor's feature bit to the program's own. The member pointer picks which of PlatCpu's
// feature words the mask is tested against.
struct Feature {
    u16 bit;
    u32 PlatCpu::*word;
    u32 mask;
};
constexpr Feature FEATURES[] = {
    {OS_CPU_CMOV, &PlatCpu::features, 1u << 15},
    {OS_CPU_EST, &PlatCpu::features2, 1u << 7},
    {OS_CPU_HYPER_THREADING, &PlatCpu::features, 1u << 28},
    {OS_CPU_MMX, &PlatCpu::features, 1u << 23},
    {OS_CPU_SERIAL_NUMBER, &PlatCpu::features, 1u << 18},
    {OS_CPU_SSE, &PlatCpu::features, 1u << 25},
    {OS_CPU_SSE2, &PlatCpu::features, 1u << 26},
    {OS_CPU_SSE3, &PlatCpu::features2, 1u << 0},
    {OS_CPU_TIME_STAMP, &PlatCpu::features, 1u << 4},
};

// Counts processor cycles across a sleep of about 100 ms and divides by the microseconds that
// really passed, as cycles per microsecond are MHz. With 100000 us and 299990000 cycles, adding us
// / 10 gives 300000000 and so 3000, where plain division would give 2999. The lower limit of 1
// keeps the division from failing.
u16 MeasureMhz() {
    const u64 counter = PlatTimeCounter();
    const u64 cycles = PlatCpuCycles();
    PlatSleep(100);
    const u64 us = std::max<u64>(1, (PlatTimeCounter() - counter) / (PLAT_COUNTER_FREQUENCY / 1'000'000));
    return static_cast<u16>((PlatCpuCycles() - cycles + us / 10) / us);  // rounded up from nine tenths
}

// A row matches either the language alone or the language with the country directly behind it.
struct LanguageRow {
    const char* locale;  // with a country where that makes a difference
    u32 language;
};
constexpr LanguageRow LANGUAGES[] = {
    {"ca", 5},   {"es", 5}, {"eu", 5}, {"gl", 5}, {"zhCN", 7}, {"zhSG", 7}, {"zhTW", 6}, {"zhHK", 6},
    {"zhMO", 6}, {"de", 3}, {"fr", 2}, {"it", 4}, {"ja", 8},   {"ko", 1},   {"pl", 9},   {"ru", 10},
};

// The virtual key may include OS_KEY_EXTENDED, which tells apart keys that share a code: 0x2e
// alone gives 92, with the flag 19.
struct KeyRow {
    u32 virtualKey;
    u32 key;
};
constexpr u32 E = OS_KEY_EXTENDED;
// Several keys can share a code: the number pad's with and without Num Lock. The first one stands for it.
constexpr KeyRow KEY_TABLE[] = {
    {0x41, 65},     {0x42, 66},      {0x43, 67},     {0x44, 68},     {0x45, 69},      {0x46, 70},      {0x47, 71},
    {0x48, 72},     {0x49, 73},      {0x4a, 74},     {0x4b, 75},     {0x4c, 76},      {0x4d, 77},      {0x4e, 78},
    {0x4f, 79},     {0x50, 80},      {0x51, 81},     {0x52, 82},     {0x53, 83},      {0x54, 84},      {0x55, 85},
    {0x56, 86},     {0x57, 87},      {0x58, 88},     {0x59, 89},     {0x5a, 90},      {0x30, 48},      {0x31, 49},
    {0x32, 50},     {0x33, 51},      {0x34, 52},     {0x35, 53},     {0x36, 54},      {0x37, 55},      {0x38, 56},
    {0x39, 57},     {0x60, 95},      {0x61, 96},     {0x62, 97},     {0x63, 98},      {0x64, 99},      {0x65, 100},
    {0x66, 101},    {0x67, 102},     {0x68, 103},    {0x69, 104},    {0x70, 32},      {0x71, 33},      {0x72, 34},
    {0x73, 35},     {0x74, 36},      {0x75, 37},     {0x76, 38},     {0x77, 39},      {0x78, 40},      {0x79, 41},
    {0x7a, 42},     {0x7b, 43},      {0x08, 18},     {0x14, 5},      {0x11, 1},       {0x1b, 9},       {0x12, 0},
    {0x0d, 20},     {0x10, 2},       {0x20, 21},     {0x09, 22},     {0x15, 112},     {0x19, 113},     {0x6b, 91},
    {0x0c, 100},    {0x6e, 92},      {0x2e, 92},     {0x28, 97},     {0x6f, 93},      {0x23, 96},      {0x24, 102},
    {0x2d, 95},     {0x25, 99},      {0x6a, 94},     {0x22, 98},     {0x21, 104},     {0x27, 101},     {0x6d, 106},
    {0x26, 103},    {0xba, 14},      {0xbb, 8},      {0xbc, 6},      {0xbd, 7},       {0xbe, 12},      {0xbf, 15},
    {0xc0, 17},     {0xdb, 10},      {0xdc, 4},      {0xdd, 13},     {0xde, 3},       {E | 0x2e, 19},  {E | 0xbf, 93},
    {E | 0x28, 28}, {E | 0x23, 23},  {E | 0x24, 24}, {E | 0x2d, 25}, {E | 0x25, 29},  {E | 0x22, 26},  {E | 0x90, 11},
    {E | 0x21, 27}, {E | 0x0d, 105}, {E | 0x27, 30}, {E | 0x26, 31}, {E | 0x11, 115}, {E | 0x12, 114},
};
static_assert(arrsize(KEY_TABLE) == 111);

// Two limits apply: the text is first cut to maxChars, then to what the destination can hold.
void Store(const std::u16string& text, u32 maxChars, u32 chars, char16_t* dest) {
    StrCopy(dest, text.substr(0, maxChars).c_str(), chars);
}

}  // namespace

void OsQuerySystemInfo(OsSystemInfo* info) {
    *info = {};
    info->version = 3;
    info->size = sizeof *info;
    info->processors = static_cast<u16>(PlatCpuCount());

    const PlatCpu cpu = PlatCpuGet();
    std::memcpy(info->cpuVendor, cpu.vendor, sizeof info->cpuVendor);
    info->cpuSignature = cpu.signature & 0xFFF;
    for (const Feature& feature : FEATURES)
        if (cpu.*feature.word & feature.mask) info->cpuFeatures |= feature.bit;
    // The top bit of the extended word is read as 3DNow! only for this vendor, so it stands
    // outside the table.
    if (!std::memcmp(cpu.vendor, "AuthenticAMD", sizeof cpu.vendor) && cpu.extended >> 31)
        info->cpuFeatures |= OS_CPU_3DNOW;
    // This makes the query block for about a tenth of a second. Without a cycle counter the speed
    // stays 0.
    if (info->cpuFeatures & OS_CPU_TIME_STAMP) info->cpuMhz = MeasureMhz();

    const PlatVersion version = PlatKernelVersion();
    info->osMajor = static_cast<u8>(version.major);
    info->osMinor = static_cast<u8>(version.minor);
    info->osBuild = version.build;
    info->memoryMb = static_cast<u32>(PlatMemoryGet().total >> 20);

    info->adapterWord1 = s_adapter.word1;
    info->adapterWord2 = s_adapter.word2;
    info->adapterMemoryMb = s_adapter.memoryMb;
    StrCopy(info->adapterDescription, s_adapter.description, sizeof info->adapterDescription);
    StrCopy(info->adapterText2, s_adapter.text2, sizeof info->adapterText2);
    // Copies as many bytes as the destination has, so the arrays in s_sound must be at least that
    // long.
    std::memcpy(info->soundDevice, s_sound.device, sizeof info->soundDevice);
    std::memcpy(info->soundDriver, s_sound.driver, sizeof info->soundDriver);
    info->soundWord = s_sound.word;
}

void OsGetMemoryStatus(OsMemoryStatus* status) {
    // Sizes are cut down to whole MiB. The last field is the percentage in use; as the free share
    // is rounded down, it is rounded up: with 255 of 1000 bytes available it is 100 - 25 = 75.
    const PlatMemory memory = PlatMemoryGet();
    const auto mib = [](u64 bytes) { return static_cast<u32>(bytes >> 20); };
    *status = {mib(memory.total),
               mib(memory.available),
               mib(memory.totalSwap),
               mib(memory.availableSwap),
               mib(memory.totalAddress),
               mib(memory.availableAddress),
               memory.total ? static_cast<u32>(100 - memory.available * 100 / memory.total) : 0};
}

void OsSetAdapterInfo(const OsAdapterInfo& info) {
    s_adapter = info;
}

void OsSetSoundInfo(const char* device, const char* driver, u32 channels2d, u32 channels3d, u32 eaxLevel) {
    StrCopy(s_sound.device, device, sizeof s_sound.device);
    StrCopy(s_sound.driver, driver, sizeof s_sound.driver);
    // Packs the EAX level into bits 0 to 3, the 2D channels into bits 4 to 15 and the 3D channels
    // above: 64 2D channels, 32 3D channels and level 2 give 0x200402. Nothing is masked, so a
    // level above 15 or more than 4095 2D channels would run into the next field.
    s_sound.word = (channels3d << 12 | channels2d) << 4 | eaxLevel;
}

u32 OsLocaleGetLanguage() {
    const PlatLocale locale = PlatLocaleGet();
    // Chinese is listed only with countries: zh with TW gives "zhTW" and so 6, while zh with an
    // unlisted country gives 0. German matches by "de" whatever the country. 0 also stands for
    // every language without a row.
    const std::string name = std::string(locale.language) + locale.country;
    for (const LanguageRow& row : LANGUAGES)
        if (!std::strcmp(row.locale, locale.language) || name == row.locale) return row.language;
    return 0;
}

i32 OsLocaleGetRegion() {
    const std::string country = PlatLocaleGet().country;
    if (country == "US" || country == "CA") return 0;
    return country == "KR" ? 1 : -1;
}

u32 OsGetCodePageClass() {
    // The position decides the answer: 949 is second and gives 2. A new page therefore belongs at
    // the end, or the later classes shift. 0 means a page that isn't listed.
    constexpr u32 PAGES[] = {1252, 949, 950, 936, 932, 1250, 1251};
    const u32* const found = std::find(std::begin(PAGES), std::end(PAGES), PlatCodePage().Id());
    return found == std::end(PAGES) ? 0 : static_cast<u32>(found - PAGES) + 1;
}

void OsGetComputerName(u32 chars, char16_t* dest) {
    char name[65];
    PlatHostName(name, sizeof name);
    Store(PlatFromUtf8(name), 15, chars, dest);
}

void OsGetUserName(u32 chars, char16_t* dest) {
    Store(PlatUserName(), 256, chars, dest);
}

u32 OsKeyFromVirtual(u32 virtualKey) {
    // The flag is part of the comparison, so an extended code without a row of its own is unknown
    // even if the plain code has one.
    for (const KeyRow& row : KEY_TABLE)
        if (row.virtualKey == virtualKey) return row.key;
    return KEY_UNKNOWN;
}

u32 OsKeyToVirtual(u32 key) {
    // The order of the rows matters here. Both 0x65 and 0x0c become key 100, but 100 turns back
    // into 0x65, the earlier row, so a virtual key doesn't always survive the way there and back.
    for (const KeyRow& row : KEY_TABLE)
        if (row.key == key) return row.virtualKey;
    return OS_KEY_UNKNOWN;
}
