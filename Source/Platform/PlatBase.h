#pragma once
#include <string>
#include <string_view>

#include "Base/Types.h"

// What every other part of the platform layer and the text functions stand on: the last error of a
// thread, the user's code page, and the translation between the program's text and paths and the
// system's.

// ---- Last error ----
enum EPlatError : u32 {
    PLAT_ERROR_NONE = 0,
    PLAT_ERROR_FILE_NOT_FOUND = 2,
    PLAT_ERROR_PATH_NOT_FOUND = 3,
    PLAT_ERROR_TOO_MANY_FILES = 4,
    PLAT_ERROR_ACCESS_DENIED = 5,
    PLAT_ERROR_IN_USE = 32,
    PLAT_ERROR_BAD_PARAMETER = 87,
    PLAT_ERROR_DISK_FULL = 112,
    PLAT_ERROR_NOT_EMPTY = 145,
    PLAT_ERROR_EXISTS = 183,
    PLAT_ERROR_TIMEOUT = 258,
    PLAT_ERROR_IO = 1117,
    PLAT_ERROR_NO_RESOURCES = 1450,  // up to 1455: out of resources
    PLAT_ERROR_OUT_OF_MEMORY = 1455,
};
u32 PlatLastError();
void PlatSetLastError(u32 error);
u32 PlatErrorFromErrno(i32 error);
const char* PlatErrorText(u32 error);  // in English

// ---- Code pages ----
enum EPlatCodePage : u32 {
    PLAT_CODE_PAGE_JAPANESE = 932,
    PLAT_CODE_PAGE_SIMPLIFIED = 936,
    PLAT_CODE_PAGE_KOREAN = 949,
    PLAT_CODE_PAGE_TRADITIONAL = 950,
    PLAT_CODE_PAGE_CENTRAL = 1250,
    PLAT_CODE_PAGE_CYRILLIC = 1251,
    PLAT_CODE_PAGE_WESTERN = 1252,
    PLAT_CODE_PAGE_GB2312 = 20936,  // the ideographs in daily use, of which 936 is an extension; no user's page
};

class CPlatCodePage {
public:
    explicit CPlatCodePage(u32 id);
    CPlatCodePage(const CPlatCodePage&) = delete;
    CPlatCodePage& operator=(const CPlatCodePage&) = delete;

    u32 Id() const { return m_id; }
    char16_t Decode(const char*& text) const;         // takes one or two bytes, never beyond a terminator
    u32 Encode(char16_t unit, char (&out)[2]) const;  // answers the bytes: 1 or 2; '?' for what the page lacks

private:
    u32 m_id;
    char16_t m_toWide[0x10000];  // by the byte, or by lead byte * 256 + trail byte
    u16 m_fromWide[0x10000];
    bool m_isLead[256];
};
const CPlatCodePage& PlatCodePage();  // that of the user's language

// ---- UTF-8, as the system wants it ----
// Half surrogate pairs and broken bytes become U+FFFD.
std::string PlatToUtf8(std::u16string_view text);
std::u16string PlatFromUtf8(std::string_view text);

// ---- Paths ----
// Inside the program '\' separates; to the system goes '/', without a drive letter, in UTF-8. A path of
// 260 units or more can't be used: the answer is empty and the last error says so.
constexpr u32 PLAT_MAX_PATH = 260;
std::string PlatPathToNative(const char16_t* path);
std::u16string PlatPathFromNative(std::string_view native);
// The same for something that should exist: when it doesn't, its folder is searched once for a name that
// differs in ASCII case only.
std::string PlatPathFindNative(const char16_t* path);
