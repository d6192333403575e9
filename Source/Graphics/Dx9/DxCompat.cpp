/*
 * Turns a card's PCI numbers and driver version into the flags and values that the back end adapts
 * to. DxCompatFind goes through constant tables: the vendor number gives a vendor, vendor and
 * device number together give a family, and both with the driver version pick the rules whose
 * flags are joined. The family alone then picks two values. Nothing is kept between calls, and a
 * card that the tables don't know gets only the flag that the search starts with.
 */
#include <algorithm>

#include "Graphics/Dx9/DxAdapterInternal.h"

// Drivers of the time have faults that only their version tells. Rules for systems that this program never runs on are
// left out.

namespace {

// Numbers that VENDORS and RULES share. Zero means any vendor in a rule but an unknown vendor for
// a card, so a card without a row in VENDORS can match only rules with vendor 0.
enum EVendor : u32 {
    VENDOR_ANY = 0,
    VENDOR_AMD = 3,
    VENDOR_INTEL = 4,
    VENDOR_NVIDIA = 6,
    VENDOR_QUALCOMM = 7,
};
struct Vendor {
    u32 pciVendor;
    u32 vendor;  // some have two numbers
    const char16_t* name;
};
constexpr Vendor VENDORS[] = {
    {0x121A, 1, u""},
    {0x3D3D, 2, u"3dlabs"},
    {0x1002, VENDOR_AMD, u"AMD"},
    {0x8086, VENDOR_INTEL, u"Intel"},
    {0x102B, 5, u"matrox"},
    {0x12D2, VENDOR_NVIDIA, u"NVIDIA"},
    {0x10DE, VENDOR_NVIDIA, u"NVIDIA"},
    {0x4D4F4351, VENDOR_QUALCOMM, u"Qualcomm"},
    {0x5333, 8, u"s3"},
    {0x1039, 9, u"sis"},
    {0x1023, 10, u""},
};

// Family numbers run on across the vendors, so no family belongs to two of them. 0 stays free for
// devices without a row.
struct Device {
    u32 pciVendor;
    // Both ends belong to the range. Ranges may overlap, and then order decides: device 0x0324 of
    // 0x10DE stands in a row of family 47 and in a later one of family 48 and gets 47, while
    // 0x0325 gets 48.
    u32 first, last;  // PCI device numbers
    u32 family;
};
// The first row that holds a device counts.
constexpr Device DEVICES[] = {
    {0x121A, 0x0003, 0x0004, 1},  {0x121A, 0x0005, 0x0005, 2},  {0x121A, 0x0007, 0x0007, 3},
    {0x121A, 0x0009, 0x0009, 4},  {0x3D3D, 0x0004, 0x0005, 5},  {0x3D3D, 0x1004, 0x1004, 5},
    {0x3D3D, 0x0007, 0x0007, 6},  {0x3D3D, 0x0009, 0x0009, 6},  {0x3D3D, 0x0100, 0x0100, 6},
    {0x3D3D, 0x0301, 0x0301, 6},  {0x3D3D, 0x3D04, 0x3D07, 6},  {0x3D3D, 0x000A, 0x000A, 7},
    {0x1002, 0x4742, 0x4750, 8},  {0x1002, 0x4C47, 0x4C54, 8},  {0x1002, 0x5041, 0x5058, 9},
    {0x1002, 0x5245, 0x534E, 9},  {0x1002, 0x4C46, 0x4C46, 9},  {0x1002, 0x4335, 0x4337, 10},
    {0x1002, 0x4337, 0x4337, 11}, {0x1002, 0x4C59, 0x4C5A, 11}, {0x1002, 0x4C57, 0x4C57, 12},
    {0x1002, 0x4237, 0x4237, 13}, {0x1002, 0x4437, 0x4437, 13}, {0x1002, 0x5159, 0x515A, 13},
    {0x1002, 0xCAB3, 0xCAB3, 13}, {0x1002, 0x5144, 0x5144, 14}, {0x1002, 0x5157, 0x5157, 15},
    {0x1002, 0x4242, 0x4242, 16}, {0x1002, 0x5148, 0x5155, 16}, {0x1002, 0x4966, 0x496F, 17},
    {0x1002, 0x4C64, 0x4C64, 17}, {0x1002, 0x4C66, 0x4C66, 17}, {0x1002, 0x4C67, 0x4C6F, 17},
    {0x1002, 0x514D, 0x516D, 18}, {0x1002, 0x5833, 0x5838, 18}, {0x1002, 0x7834, 0x7834, 18},
    {0x1002, 0x5960, 0x5964, 19}, {0x1002, 0x5940, 0x5942, 19}, {0x1002, 0x5D44, 0x5D44, 19},
    {0x1002, 0x5C41, 0x5C41, 19}, {0x1002, 0x5C43, 0x5C43, 19}, {0x1002, 0x5C61, 0x5C63, 19},
    {0x1002, 0x4150, 0x4152, 20}, {0x1002, 0x4E44, 0x4E45, 21}, {0x1002, 0x4E64, 0x4E65, 21},
    {0x1002, 0x4E50, 0x4E50, 21}, {0x1002, 0x4148, 0x4148, 22}, {0x1002, 0x4168, 0x4168, 22},
    {0x1002, 0x4E48, 0x4E49, 22}, {0x1002, 0x4E4A, 0x4E4B, 22}, {0x1002, 0x4E68, 0x4E6B, 22},
    {0x1002, 0x5B60, 0x5B60, 23}, {0x1002, 0x5B70, 0x5B70, 23}, {0x1002, 0x5B64, 0x5B64, 23},
    {0x1002, 0x5B74, 0x5B74, 23}, {0x1002, 0x3E50, 0x3E50, 24}, {0x1002, 0x3E70, 0x3E70, 24},
    {0x1002, 0x3E54, 0x3E54, 24}, {0x1002, 0x3E74, 0x3E74, 24}, {0x1002, 0x4A48, 0x4A4E, 25},
    {0x1002, 0x4A68, 0x4A6E, 25}, {0x1002, 0x5548, 0x5554, 25}, {0x1002, 0x5568, 0x5568, 25},
    {0x8086, 0x7800, 0x7800, 26}, {0x8086, 0x7120, 0x712A, 27}, {0x8086, 0x1132, 0x1132, 28},
    {0x8086, 0x2562, 0x2562, 29}, {0x8086, 0x2582, 0x2582, 30}, {0x8086, 0x2782, 0x2782, 30},
    {0x8086, 0x2592, 0x2592, 30}, {0x8086, 0x2792, 0x2792, 30}, {0x8086, 0x2772, 0x2772, 31},
    {0x8086, 0x2776, 0x2776, 31}, {0x8086, 0x27A2, 0x27A2, 31}, {0x8086, 0x27A6, 0x27A6, 31},
    {0x8086, 0x2972, 0x2973, 31}, {0x8086, 0x29A2, 0x29A3, 32}, {0x8086, 0x2A02, 0x2A03, 32},
    {0x8086, 0x2992, 0x2993, 32}, {0x102B, 0x1000, 0x1001, 33}, {0x102B, 0x0520, 0x0521, 34},
    {0x102B, 0x0525, 0x0525, 35}, {0x102B, 0x1525, 0x1525, 36}, {0x102B, 0x1527, 0x1527, 37},
    {0x102B, 0x2527, 0x2527, 37}, {0x12D2, 0x0018, 0x0019, 38}, {0x10DE, 0x0020, 0x0020, 39},
    {0x10DE, 0x0028, 0x002D, 40}, {0x10DE, 0x00A0, 0x00A0, 40}, {0x10DE, 0x002E, 0x002F, 40},
    {0x10DE, 0x0100, 0x010F, 41}, {0x10DE, 0x0110, 0x011F, 42}, {0x10DE, 0x0150, 0x015F, 42},
    {0x10DE, 0x0170, 0x0173, 42}, {0x10DE, 0x0174, 0x017C, 45}, {0x10DE, 0x0180, 0x018F, 42},
    {0x10DE, 0x0200, 0x020F, 43}, {0x10DE, 0x0250, 0x025F, 44}, {0x10DE, 0x0280, 0x028F, 44},
    {0x10DE, 0x0300, 0x030F, 46}, {0x10DE, 0x0310, 0x031F, 46}, {0x10DE, 0x0321, 0x0324, 47},
    {0x10DE, 0x0330, 0x0338, 46}, {0x10DE, 0x0341, 0x0343, 46}, {0x10DE, 0x031A, 0x031B, 48},
    {0x10DE, 0x0324, 0x032C, 48}, {0x10DE, 0x014F, 0x014F, 49}, {0x10DE, 0x0221, 0x0221, 49},
    {0x10DE, 0x00F3, 0x00F3, 49}, {0x10DE, 0x0161, 0x0162, 49}, {0x10DE, 0x0167, 0x0167, 49},
    {0x10DE, 0x0164, 0x0164, 49}, {0x10DE, 0x00F1, 0x00F2, 50}, {0x10DE, 0x0140, 0x0148, 50},
    {0x10DE, 0x0040, 0x004E, 51}, {0x10DE, 0x00F0, 0x00F0, 51}, {0x10DE, 0x00F9, 0x00F9, 51},
    {0x10DE, 0x00C0, 0x00C1, 51}, {0x10DE, 0x00C2, 0x00C2, 51}, {0x10DE, 0x00C8, 0x00C8, 51},
    {0x10DE, 0x00C9, 0x00C9, 51}, {0x10DE, 0x0091, 0x0092, 52}, {0x10DE, 0x0099, 0x0099, 52},
    {0x5333, 0x8A20, 0x8A21, 59}, {0x5333, 0x8A22, 0x8A23, 60}, {0x5333, 0x8C10, 0x8C12, 60},
    {0x5333, 0x9102, 0x9102, 61}, {0x1039, 0x6300, 0x6300, 62},
};

constexpr u64 Version(u64 a, u64 b, u64 c, u64 d) {
    return a << 48 | b << 32 | c << 16 | d;
}
constexpr u64 NEWEST = ~u64{0};

// Vendor, family and version must match together. A rule can't take a flag away, and the order of
// rules means nothing, since matches are joined by OR.
struct Rule {
    u32 vendor, family;  // 0: any
    // From 5664 to 5673 covers the builds 5664 to 5672, and from 1240 to 1241 just the build 1240.
    u64 from, to;        // driver versions, without the last one
    u32 flags;
};
// Some spans stand twice, under 4.14 and under 6.14, because a range compares the whole number and
// can't ignore the leading part. A rule that names a family must name the vendor which that
// family's PCI number maps to, or it never matches.
constexpr Rule RULES[] = {
    {VENDOR_AMD, 8, 0, NEWEST, 0x8000},
    {VENDOR_AMD, 9, 0, NEWEST, 0x8000},
    {VENDOR_NVIDIA, 38, 0, NEWEST, 0x20},
    {VENDOR_NVIDIA, 0, 0, Version(6, 0, 0, 0), 0x4000},
    {VENDOR_NVIDIA, 0, Version(4, 13, 1, 1240), Version(4, 13, 1, 1241), 0x100},
    {VENDOR_NVIDIA, 0, Version(5, 13, 1, 1240), Version(5, 13, 1, 1241), 0x100},
    {VENDOR_NVIDIA, 0, 0, Version(6, 13, 10, 4072), 0x800000},
    {VENDOR_NVIDIA, 41, 0, NEWEST, 0x200000},
    {VENDOR_NVIDIA, 42, 0, NEWEST, 0x200000},
    {VENDOR_NVIDIA, 43, 0, NEWEST, 0x200000},
    {VENDOR_NVIDIA, 43, 0, NEWEST, 0x400},
    {VENDOR_NVIDIA, 41, 0, NEWEST, 0x1},
    {VENDOR_NVIDIA, 42, 0, NEWEST, 0x1},
    {VENDOR_NVIDIA, 43, 0, NEWEST, 0x1},
    {VENDOR_NVIDIA, 44, 0, NEWEST, 0x1},
    {VENDOR_NVIDIA, 0, 0, NEWEST, 0x1000000},
    {VENDOR_AMD, 13, 0, NEWEST, 0x10},
    {VENDOR_AMD, 14, 0, NEWEST, 0x10},
    {VENDOR_AMD, 15, 0, NEWEST, 0x10},
    {VENDOR_NVIDIA, 46, Version(4, 14, 10, 5664), Version(4, 14, 10, 5673), 0x8},
    {VENDOR_NVIDIA, 46, Version(6, 14, 10, 5664), Version(6, 14, 10, 5673), 0x8},
    {VENDOR_NVIDIA, 47, Version(4, 14, 10, 5664), Version(4, 14, 10, 5673), 0x8},
    {VENDOR_NVIDIA, 47, Version(6, 14, 10, 5664), Version(6, 14, 10, 5673), 0x8},
    {VENDOR_NVIDIA, 48, Version(4, 14, 10, 5664), Version(4, 14, 10, 5673), 0x8},
    {VENDOR_NVIDIA, 48, Version(6, 14, 10, 5664), Version(6, 14, 10, 5673), 0x8},
    {VENDOR_INTEL, 0, 0, NEWEST, 0x80},
    {VENDOR_AMD, 13, Version(4, 14, 10, 6094), Version(4, 14, 10, 6497), 0x40},
    {VENDOR_AMD, 13, Version(6, 14, 10, 6094), Version(6, 14, 10, 6497), 0x40},
    {VENDOR_AMD, 10, Version(4, 14, 10, 6094), Version(4, 14, 10, 6497), 0x40},
    {VENDOR_AMD, 10, Version(6, 14, 10, 6094), Version(6, 14, 10, 6497), 0x40},
    {VENDOR_INTEL, 27, 0, NEWEST, 0x1000},
    {VENDOR_NVIDIA, 39, 0, NEWEST, 0x1000},
    {VENDOR_NVIDIA, 40, 0, NEWEST, 0x1000},
    {VENDOR_NVIDIA, 0, Version(4, 14, 10, 5664), Version(4, 14, 10, 5673), 0x200},
    {VENDOR_NVIDIA, 0, Version(6, 14, 10, 5664), Version(6, 14, 10, 5673), 0x200},
    {VENDOR_AMD, 16, 0, NEWEST, 0x20000},
    {VENDOR_AMD, 17, 0, NEWEST, 0x20000},
    {VENDOR_AMD, 18, 0, NEWEST, 0x20000},
    {VENDOR_AMD, 19, 0, NEWEST, 0x20000},
    {VENDOR_INTEL, 30, 0, NEWEST, 0x4000040},
    {VENDOR_INTEL, 31, 0, NEWEST, 0x4000040},
    {VENDOR_INTEL, 32, 0, NEWEST, 0x4000040},
    {VENDOR_INTEL, 26, 0, NEWEST, 0x8000000},
    {VENDOR_INTEL, 27, 0, NEWEST, 0x8000000},
    {VENDOR_INTEL, 28, 0, NEWEST, 0x8000000},
    {VENDOR_INTEL, 29, 0, NEWEST, 0x8000000},
    {VENDOR_INTEL, 30, 0, NEWEST, 0x10000000},
    {VENDOR_INTEL, 31, 0, NEWEST, 0x10000000},
    {VENDOR_INTEL, 32, 0, NEWEST, 0x10000000},
    {VENDOR_AMD, 0, Version(4, 14, 10, 0), Version(4, 14, 10, 9138), 0x400000},
    {VENDOR_AMD, 0, Version(6, 14, 10, 0), Version(6, 14, 10, 6476), 0x400000},
    {VENDOR_NVIDIA, 0, Version(4, 14, 10, 0), Version(4, 14, 10, 6176), 0x400000},
    {VENDOR_NVIDIA, 0, Version(6, 14, 10, 0), Version(6, 14, 10, 6177), 0x400000},
    {VENDOR_QUALCOMM, 0, 0, NEWEST, 0x20000},
};

// Both ends belong to the range. MakeDevice writes the two values out as GR_METRIC_VENDOR_FAMILY
// and GR_METRIC_VENDOR_FAMILY2.
struct FamilyValues {
    u32 first, last;  // families
    u32 values[2];
};
// The ranges don't overlap, so a family finds one row at most. Families in a gap, such as 18 and
// 25, find none and keep the values that DxCompat starts with.
constexpr FamilyValues FAMILY_VALUES[] = {
    {13, 15, {1, 0}}, {16, 17, {1, 1}}, {19, 24, {1, 1}}, {26, 29, {0, 0}}, {30, 32, {1, 1}}, {38, 42, {0, 0}},
    {43, 44, {1, 1}}, {45, 45, {0, 1}}, {46, 46, {1, 1}}, {47, 48, {0, 1}}, {49, 49, {1, 1}},
};

}  // namespace

// Device 0x0200 of vendor 0x10DE with driver 6.14.10.5670 is vendor 6, family 43. The rules for
// the family add 0x200000, 0x400 and 0x1; those for the whole vendor add 0x1000000, 0x200 and
// 0x400000. That makes 0x1600601 besides the first flag, and the family values are 1 and 1.
DxCompat DxCompatFind(u32 vendorId, u32 deviceId, u64 driverVersion) {
    DxCompat compat;
    compat.flags = DX_COMPAT_NO_CLIP_PLANES;
    u32 vendor = VENDOR_ANY, family = 0;
    // The search doesn't stop at a match, so a PCI number must have just one row here; of two, the
    // last would count.
    for (const Vendor& row : VENDORS) {
        if (row.pciVendor != vendorId) continue;
        vendor = row.vendor;
        compat.vendor = row.name;
    }
    const auto device = std::find_if(std::begin(DEVICES), std::end(DEVICES), [&](const Device& row) {
        return row.pciVendor == vendorId && deviceId >= row.first && deviceId <= row.last;
    });
    // Without a row the family stays 0: rules for the whole vendor still apply, but none that
    // names a family.
    if (device != std::end(DEVICES)) family = device->family;
    for (const Rule& rule : RULES)
        if ((!rule.vendor || rule.vendor == vendor) && (!rule.family || rule.family == family) &&
            driverVersion >= rule.from && driverVersion < rule.to)
            compat.flags |= rule.flags;
    for (const FamilyValues& row : FAMILY_VALUES)
        if (family >= row.first && family <= row.last) std::copy_n(row.values, 2, compat.families);
    return compat;
}
