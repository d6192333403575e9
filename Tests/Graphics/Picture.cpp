/*
 * Draws into memory and compares the result with pictures kept as PNG files. CPictureDevice sets
 * up the default device; the public comparison functions fetch pixels from it or from a screenshot
 * file and pass them to LooksLike, which cuts out a part if asked, counts clearly different pixels
 * and decides. On a mismatch it either replaces the kept picture, tells the caller quietly, or
 * writes what was drawn next to the test program and fails the test. The environment chooses
 * between the first and the others.
 */
#include "Graphics/Picture.h"

#include <gtest/gtest.h>
#include <png.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <utility>

#include "Graphics/GrTransform.h"
#include "Image/GrImage.h"
#include "Platform/PlatBase.h"

namespace {

std::string NativePath(const std::string& path) {
    const char* folder = std::getenv("QZ_TESTS");  // set by ctest; by hand tests start in the project's folder
    return std::string(folder ? folder : "Tests") + "/" + path;
}

// Room "Graphics" and name "PostTint" give Tests/Graphics/Pictures/PostTint.png when no folder is
// set.
std::string GetPath(const char* room, const std::string& name) {
    return NativePath(std::string(room) + "/Pictures/" + name + ".png");
}

// Takes the pixels by value because it changes them. Clearing three bits moves a channel by at
// most 7, well under the threshold in IsDifferent, so a picture still matches the frame it was
// written from. 0x00123456 is stored as 0xFF103050.
void Write(const std::string& path, std::vector<GrColor> pixels, const Coord2u& dims) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = dims.x;
    image.height = dims.y;
    image.format = PNG_FORMAT_BGRA;
    for (GrColor& pixel : pixels)
        pixel = (pixel & 0xF8F8F8) | 0xFF000000;  // what nobody sees would double the file
    EXPECT_TRUE(png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr)) << path;
}

// An empty result stands for a file that is absent or can't be decoded; callers have to test for
// it before they use dims.
std::vector<GrColor> Read(const std::string& path, Coord2u* dims) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&image, path.c_str())) return {};
    *dims = {image.width, image.height};
    // Has to come after the begin call, which fills in the format of the file itself. Set here, it
    // makes libpng convert to the layout of GrColor.
    image.format = PNG_FORMAT_BGRA;
    std::vector<GrColor> pixels(dims->x * dims->y);
    if (!png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr)) return {};
    return pixels;
}

std::vector<GrColor> ReadScreenshot(const std::string& path, Coord2u* dims) {
    std::ifstream stream(path, std::ios::binary);
    const std::vector<char> file{std::istreambuf_iterator<char>(stream), {}};
    u8** image;
    u32 format;
    if (!GrImageRead({reinterpret_cast<const u8*>(file.data()), file.size()}, &image, nullptr, &format, dims))
        return {};
    // Whatever format the file has, the blit converts its first level to the one that frames are
    // read in, so both kinds of source compare alike.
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

// Alpha is left out. A channel may be off by 32 and still pass: 100 and 132 count as the same, 100
// and 133 don't.
bool IsDifferent(GrColor a, GrColor b) {
    constexpr i32 CLEARLY = 32;  // of 255
    for (const u32 shift : {0, 8, 16})
        if (std::abs(static_cast<i32>(a >> shift & 255) - static_cast<i32>(b >> shift & 255)) > CLEARLY) return true;
    return false;
}

// isFault decides whether a mismatch fails the test or is merely returned, which lets a caller try
// again later. isStill tightens the limit for each square. The copy of drawn is needed because
// cutting out a part replaces it.
bool LooksLike(const char* room, const std::string& name, std::vector<GrColor> drawn, Coord2u dims, bool isFault,
               const PicturePart& part, bool isStill = false) {
    if (part.right) {
        EXPECT_TRUE(part.left < part.right && part.right <= dims.x && part.top < part.bottom && part.bottom <= dims.y);
        std::vector<GrColor> seen;
        // Right and bottom are exclusive. The rows are stepped by the full width, so dims may
        // shrink only after this loop.
        for (u32 y = part.top; y < part.bottom; ++y)
            seen.insert(seen.end(), &drawn[y * dims.x + part.left], &drawn[y * dims.x + part.right]);
        drawn = std::move(seen);
        dims = {part.right - part.left, part.bottom - part.top};
    }

    const std::string path = GetPath(room, name);
    Coord2u keptDims;
    const std::vector<GrColor> kept = Read(path, &keptDims);
    // The order matters: without a kept picture keptDims may never have been set.
    const bool isComparable = !kept.empty() && keptDims == dims;
    constexpr u32 SQUARE = 32;
    // The extra column and row take the incomplete squares at the right and lower edges. A width
    // of 160 gives 6 columns, the last of them unused.
    const u32 columns = dims.x / SQUARE + 1;
    std::vector<u32> squares(columns * (dims.y / SQUARE + 1));  // how many pixels differ in each
    std::vector<GrColor> difference;                            // red on what was drawn
    u32 different = 0;
    for (u32 i = 0; isComparable && i < kept.size(); ++i) {
        const bool isDifferent = IsDifferent(kept[i], drawn[i]);
        // Pixels that agree are shown at a quarter of their brightness so that the red stands out.
        // The mask removes the bits that the shift carries over from the next channel.
        difference.push_back(isDifferent ? 0xFF0000 : drawn[i] >> 2 & 0x3F3F3F);
        different += isDifferent;
        // In a picture 160 wide, pixel 6533 is at x = 133, y = 40, so it counts for row 1, column
        // 4: square 10.
        squares[i / dims.x / SQUARE * columns + i % dims.x / SQUARE] += isDifferent;
    }
    // What drivers draw in another way is scattered; a line of text that has moved isn't.
    const u32 allowed = isStill ? SQUARE * SQUARE / 16 : SQUARE * SQUARE;
    // Half a percent may differ overall: 96 pixels of a 160 by 120 picture. As this returns first,
    // a new picture is written just where the old one fails or is absent.
    if (isComparable && different <= kept.size() / 200 && std::ranges::max(squares) <= allowed) return true;
    if (PicturesAreNew()) {
        Write(path, drawn, dims);
        return true;
    }
    // Leaves no files behind, so a caller may ask repeatedly until the picture is right.
    if (!isFault) return false;
    const char* const copied = std::getenv("OWN_FOLDER");  // the program that this one is a copy of
    const std::string seen =
        (copied ? copied : std::filesystem::read_symlink("/proc/self/exe").string()) + "-" + name;  // beside it
    Write(seen + ".png", drawn, dims);
    // Without a kept picture of the same size the difference is empty and there is nothing to
    // write.
    if (isComparable) Write(seen + "-difference.png", difference, dims);
    ADD_FAILURE() << (isComparable ? std::to_string(different) + " pixels differ from " : "no picture of this size: ")
                  << path << "\n"
                  << seen << ".png is what was drawn. QZ_PICTURES=new in the environment keeps it.";
    return false;
}

}  // namespace

std::u16string TestFilePath(const char* path) {
    return PlatPathFromNative(NativePath(path));
}

bool PictureIsKept(const char* room, const std::string& name) {
    return std::filesystem::exists(GetPath(room, name));
}

// Any other value of the variable, and none at all, means that pictures are compared.
bool PicturesAreNew() {
    const char* const mode = std::getenv("QZ_PICTURES");
    return mode && !std::strcmp(mode, "new");
}

// room is kept as a pointer, so the string must outlive the device; a literal does.
CPictureDevice::CPictureDevice(const Coord2u& dims, const char* room) : m_dims(dims), m_room(room) {
    // Has to precede the creation of the device: without DISPLAY there is no default X display to
    // open a window on.
    unsetenv("DISPLAY");
    m_device = GrDeviceCreate(GR_INTERFACE_GLES3);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_BORDERLESS, 0);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, dims.x);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, dims.y);
    EXPECT_TRUE(GrDeviceValidate({}));
    // Transforms may hold what an earlier test left, so each is reset before the projection makes
    // one unit one pixel.
    for (u32 i = 0; i < GR_TRANSFORMS; ++i)
        GrTransformLoadIdentity(static_cast<EGrTransform>(i));
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, {0, 0, static_cast<f32>(dims.x), static_cast<f32>(dims.y)}, 100);
}

CPictureDevice::~CPictureDevice() {
    HandleClose(m_device);
}

// Needs a valid default device, as the aspect comes from its size. The identity replaces the
// projection that CPictureDevice has set up. Up is -z because heights grow downwards.
void PictureLookFrom(const Coord3f& eye, const Coord3f& target, f32 fieldOfView, f32 farDistance) {
    // Converted before dividing: 200 by 150 as integers would give 1 instead of 1.33.
    const f32 width = static_cast<f32>(GrDeviceGetMetric({}, GR_METRIC_WIDTH));
    const f32 aspect = width / static_cast<f32>(GrDeviceGetMetric({}, GR_METRIC_HEIGHT));
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformPerspective(GR_TRANSFORM_PROJECTION, fieldOfView, farDistance, aspect, GR_PERSPECTIVE_HEIGHT);
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, {0, 0, -1});
}

std::vector<GrColor> CPictureDevice::Read() const {
    return ReadFrame(m_dims);
}

bool PictureLooksLike(const char* room, const std::string& name, const Coord2u& dims) {
    return LooksLike(room, name, ReadFrame(dims), dims, true, {});
}

bool PictureStillLooksLike(const char* room, const std::string& name, const Coord2u& dims, bool isFault,
                           const PicturePart& part) {
    return LooksLike(room, name, ReadFrame(dims), dims, isFault, part, true);
}

bool PictureFileLooksLike(const char* room, const std::string& name, const std::string& path, bool isFault,
                          const PicturePart& part) {
    Coord2u dims;
    const std::vector<GrColor> pixels = ReadScreenshot(path, &dims);
    EXPECT_FALSE(pixels.empty()) << path;
    // An unreadable screenshot is reported above and never reaches the comparison.
    return !pixels.empty() && LooksLike(room, name, pixels, dims, isFault, part);
}
