#include "Graphics/Picture.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "Graphics/GrTransform.h"
#include "Image/GrImage.h"
#include "Platform/PlatBase.h"

namespace {

std::string NativePath(const std::string& path) {
    const char* folder = std::getenv("QZ_TESTS");  // set by ctest; by hand tests start in the project's folder
    return std::string(folder ? folder : "Tests") + "/" + path;
}

void Write(const std::string& path, const std::vector<GrColor>& pixels, const Coord2u& dims) {
    const u8* const bits = reinterpret_cast<const u8*>(pixels.data());
    u8** image = GrImageAlloc(GR_FORMAT_RGB888, dims, 1);
    GrImageBlt(image, nullptr, GR_FORMAT_RGB888, &bits, nullptr, GR_FORMAT_XRGB8888, dims, 1, 0);
    TArray<u8> file;
    EXPECT_TRUE(GrImageWrite(file, u"tga", image, nullptr, GR_FORMAT_RGB888, dims, 1));
    GrImageFree(image);
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.Data()), file.Count());
}

std::vector<GrColor> Read(const std::string& path, Coord2u* dims) {
    std::ifstream stream(path, std::ios::binary);
    const std::vector<char> file{std::istreambuf_iterator<char>(stream), {}};
    u8** image;
    u32 format;
    if (!GrImageRead({reinterpret_cast<const u8*>(file.data()), file.size()}, &image, nullptr, &format, dims))
        return {};
    std::vector<GrColor> pixels(dims->x * dims->y);
    u8* const bits = reinterpret_cast<u8*>(pixels.data());
    GrImageBlt(&bits, nullptr, GR_FORMAT_XRGB8888, image, nullptr, format, *dims, 1, 0);
    GrImageFree(image);
    return pixels;
}

std::vector<GrColor> ReadFrame(const Coord2u& dims) {
    std::vector<GrColor> pixels(dims.x * dims.y);
    EXPECT_TRUE(GrDeviceReadPixels({}, GR_FORMAT_XRGB8888, dims, pixels.data()));
    return pixels;
}

bool LooksLike(const char* room, const char* name, const std::vector<GrColor>& drawn, const Coord2u& wanted,
               bool isFault = true) {
    constexpr u32 CLEARLY = 32;         // different, of 255
    constexpr u32 ALLOWED_SHARE = 200;  // one pixel of so many
    const std::string path = NativePath(std::string(room) + "/Pictures/" + name + ".tga");
    const char* mode = std::getenv("QZ_PICTURES");
    if (mode && !std::strcmp(mode, "new")) {
        Write(path, drawn, wanted);
        return true;
    }
    Coord2u dims;
    const std::vector<GrColor> pixels = Read(path, &dims);
    if (pixels.empty() || dims != wanted) return false;
    u32 different = 0;
    for (u32 i = 0; i < pixels.size(); ++i)
        for (u32 shift = 0; shift < 24; shift += 8) {
            const i32 difference =
                static_cast<i32>(pixels[i] >> shift & 255) - static_cast<i32>(drawn[i] >> shift & 255);
            if (static_cast<u32>(std::abs(difference)) <= CLEARLY) continue;
            ++different;
            break;
        }
    if (different * ALLOWED_SHARE <= pixels.size()) return true;
    if (!isFault) return false;
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");  // beside it
    const std::string seen = program + "-" + name + ".tga";
    Write(seen, drawn, wanted);
    ADD_FAILURE() << different << " pixels differ from " << path << "; " << seen << " is what was drawn";
    return false;
}

}  // namespace

std::u16string TestFilePath(const char* path) {
    return PlatPathFromNative(NativePath(path));
}

CPictureDevice::CPictureDevice(const Coord2u& dims, const char* room) : m_dims(dims), m_room(room) {
    unsetenv("DISPLAY");
    m_device = GrDeviceCreate(GR_INTERFACE_GLES3);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_BORDERLESS, 0);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, dims.x);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, dims.y);
    EXPECT_TRUE(GrDeviceValidate({}));
    for (u32 i = 0; i < GR_TRANSFORMS; ++i)
        GrTransformLoadIdentity(static_cast<EGrTransform>(i));
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, {0, 0, static_cast<f32>(dims.x), static_cast<f32>(dims.y)}, 100);
}

CPictureDevice::~CPictureDevice() {
    HandleClose(m_device);
}

std::vector<GrColor> CPictureDevice::Read() const {
    return ReadFrame(m_dims);
}

bool PictureLooksLike(const char* room, const char* name, const Coord2u& dims) {
    return LooksLike(room, name, ReadFrame(dims), dims);
}

bool PictureFileLooksLike(const char* room, const char* name, const std::string& path, bool isFault,
                          const std::array<u32, 4>& part) {
    Coord2u dims;
    const std::vector<GrColor> pixels = Read(path, &dims);
    EXPECT_FALSE(pixels.empty()) << path;
    if (pixels.empty()) return false;
    const auto [left, top, right, bottom] = part;
    if (!right) return LooksLike(room, name, pixels, dims, isFault);
    EXPECT_TRUE(right <= dims.x && bottom <= dims.y) << path;
    std::vector<GrColor> seen;
    for (u32 y = top; y < bottom; ++y)
        seen.insert(seen.end(), &pixels[y * dims.x + left], &pixels[y * dims.x + right]);
    return LooksLike(room, name, seen, {right - left, bottom - top}, isFault);
}
