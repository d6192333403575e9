#include "Screens/UiScreen.h"

#include <algorithm>
#include <bitset>
#include <utility>

#include "Base/Path.h"
#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Chat/CommCli.h"
#include "Graphics/GrDevice.h"
#include "Image/GrImage.h"
#include "Map/MapApi.h"
#include "Model/MdlApi.h"
#include "Platform/PlatBase.h"
#include "Settings/Param.h"
#include "Setup/InInstall.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"

namespace {

constexpr u32 NUMBERS = 1000;
constexpr u32 TEXT_SAVED = 1862;
constexpr u32 TEXT_NO_ROOM = 1863;

bool s_waitComplete;  // between the two calls
bool s_isUiHidden;

// What makes the world look its best, and costs too much for every frame.
struct Detail {
    u32 texture;
    u32 terrain;
    u32 reflections;
    u32 shadows;
};
Detail s_detail;  // while the screenshot is taken: the player's own

Detail GetDetail() {
    return {GrDeviceGetMetric({}, GR_METRIC_TEXTURE_DETAIL), MapGetPref(MAP_PREF_TEX_QUALITY),
            MapGetPref(MAP_PREF_REFLECTIONS), AvGetPrefValue(AV_PREF_SHADOWS)};
}

void SetDetail(const Detail& detail) {
    for (const u32 mode : {GR_MODE_FULL_SCREEN, GR_MODE_WINDOWED})
        GrDeviceSetModeMetric({}, mode, GR_METRIC_TEXTURE_DETAIL, detail.texture);
    MapSetPref(MAP_PREF_TEX_QUALITY, detail.terrain);
    MapSetPref(MAP_PREF_REFLECTIONS, detail.reflections);
    AvSetPrefValue(AV_PREF_SHADOWS, detail.shadows);
    MapApplyTexturePrefs();
}

class CPicture {
public:
    CPicture(u32 format, const Coord2u& dims) : m_format(format), m_dims(dims), m_bits(GrImageAlloc(format, dims, 1)) {}
    ~CPicture() { GrImageFree(m_bits); }
    CPicture(const CPicture&) = delete;
    CPicture& operator=(const CPicture&) = delete;

    bool Read() { return GrDeviceReadPixels({}, m_format, m_dims, m_bits[0]); }
    void Convert(const CPicture& source) {
        GrImageBlt(m_bits, nullptr, m_format, source.m_bits, nullptr, source.m_format, m_dims, 1, 0);
    }
    bool Write(const char16_t* path) const { return GrImageWriteFile(path, m_bits, nullptr, m_format, m_dims, 1); }

private:
    u32 m_format;
    Coord2u m_dims;
    u8** m_bits;
};

bool WritePicture(char16_t* path) {
    const Coord2u dims{GrDeviceGetMetric({}, GR_METRIC_WIDTH), GrDeviceGetMetric({}, GR_METRIC_HEIGHT)};
    if (!dims.x || !dims.y) return false;
    CPicture picture(GR_FORMAT_XRGB8888, dims);
    if (!picture.Read()) return false;
    if (!ParamGetFlag(PARAM_BMP) && picture.Write(path)) return true;
    PathSetExt(path, path, u".bmp", PATH_CHARS);
    CPicture bitmap(GR_FORMAT_RGB888, dims);
    bitmap.Convert(picture);
    return bitmap.Write(path);
}

// With the path as the user's system writes it.
void TellSaved(const char16_t* path) {
    char16_t native[PATH_CHARS];
    StrFromUtf8(native, PlatPathToNative(path).c_str(), PATH_CHARS);
    CommCliPostCodedText(COMM_SYSTEM, TextEncodeIdArgs(TEXT_SAVED, {{TEXT_STR1, native}}));
}

}  // namespace

void UiScreenBegin(bool keepUi) {
    if (std::exchange(s_waitComplete, true)) return;
    if (!keepUi) {
        s_isUiHidden = true;
        FrameShowCachedFrames(false);
        AvHideLabels();
    }
    FrameShowCursor(false);
    ModelSuspendImpostors(true);
    s_detail = GetDetail();
    SetDetail({.texture = 0, .terrain = 3, .reflections = 3, .shadows = std::max(s_detail.shadows, 3u)});
}

void UiScreenComplete() {
    ASSERT(s_waitComplete);
    char16_t path[PATH_CHARS];
    if (UiScreenMakePath(PATH_CHARS, path) && WritePicture(path))
        TellSaved(path);
    else
        CommCliPostCodedText(COMM_SYSTEM, TextEncodeId(TEXT_NO_ROOM));

    if (std::exchange(s_isUiHidden, false)) {
        FrameShowCachedFrames(true);
        AvShowLabels();
    }
    FrameShowCursor(true);
    ModelSuspendImpostors(false);
    SetDetail(s_detail);
    s_waitComplete = false;
}

bool UiScreenMakePath(u32 chars, char16_t* path) {
    char16_t folder[PATH_CHARS], pattern[PATH_CHARS];
    InInstallGetUserDataPath(PATH_CHARS, folder);
    PathJoin(folder, folder, u"Screens", PATH_CHARS);
    if (PathCreateDirectory(folder, PATH_FLAG_PARENTS)) return false;

    PathJoin(pattern, folder, u"qz???.???", PATH_CHARS);
    TArray<PathFound> found;
    PathFindFiles(found, pattern, PATH_FIND_FILES);
    std::bitset<NUMBERS> used;
    u32 largest = 0;
    for (const PathFound& file : found) {
        const char16_t* const extension = PathGetExtension(file.path);
        if (extension - PathGetFileName(file.path) < 3) continue;
        const u32 number = StrToUnsigned(extension - 3, nullptr, 10);
        if (number >= NUMBERS) continue;
        used.set(number);
        largest = std::max(largest, number);
    }
    u32 number = largest + 1;
    for (u32 i = 1; number == NUMBERS && i < NUMBERS; ++i) {
        if (!used[i]) number = i;
    }
    if (number == NUMBERS) return false;
    char16_t name[16];
    StrPrintf(name, u"qz%03u.jpg", number);
    PathJoin(path, folder, name, chars);
    return true;
}
