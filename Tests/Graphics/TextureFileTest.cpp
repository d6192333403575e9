/*
 * Checks textures that are made from files which may come late, change, be missing or be damaged.
 * The fixture supplies a recording device and a temporary folder; tests create a texture by path,
 * write the file before or after, and end frames until the texture has noticed. They then look at
 * its state, size and first pixel. Changes asked for before the file is there are expected to be
 * kept and applied in order once it has come.
 */
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "Base/Str.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/Recorder.h"
#include "Graphics/TextureInternal.h"
#include "Image/GrImage.h"

namespace {

class TextureFile : public testing::Test {
protected:
    TextureFile() {
        // mkdtemp replaces the six X in place, so it needs a string of its own that can be written
        // to.
        std::string name = std::filesystem::temp_directory_path() / "textureXXXXXX";
        m_folder = mkdtemp(name.data());
    }
    ~TextureFile() override { std::filesystem::remove_all(m_folder); }

    // Returned by value, so a c_str() taken from the result is valid just until the end of the
    // calling statement.
    std::u16string Path(const char* name) const {
        char16_t path[260];
        StrFromUtf8(path, (m_folder / name).c_str(), 260);
        return path;
    }
    // A picture of one colour.
    void Write(const char* name, GrColor color, u32 side = 8) const {
        u8** bits = GrImageAlloc(GR_FORMAT_ARGB8888, {side, side}, 1);
        std::fill_n(reinterpret_cast<GrColor*>(bits[0]), side * side, color);
        TArray<u8> file;
        // A failure leaves this function alone; the calling test goes on without the file.
        ASSERT_TRUE(GrImageWrite(file, u"tga", bits, nullptr, GR_FORMAT_ARGB8888, {side, side}, 1));
        GrImageFree(bits);
        // The temporary stream is closed at the end of the statement, so the file is complete when
        // Write returns.
        std::ofstream(m_folder / name, std::ios::binary)
            .write(reinterpret_cast<const char*>(file.Data()), file.Count());
    }
    // Ends frames until the file has been looked at again.
    template <class Done>
    static bool Wait(Done done) {
        // The first 200 frames follow each other without a pause, the others with 1 ms each, so a
        // vain wait lasts at least 1.8 seconds. The condition is called many times, and once more
        // for the result, so it must not change anything.
        for (u32 i = 0; i < 2000 && !done(); ++i) {
            GrDeviceEndFrame({});
            std::this_thread::sleep_for(std::chrono::milliseconds(i < 200 ? 0 : 1));
        }
        return done();
    }

    CRecorder m_recorder;
    std::filesystem::path m_folder;
};

struct Info {
    explicit Info(const CGrTexture* texture) { DdiTextureGetInfo(texture->GetId(), &dims, &levels, &flags); }
    Coord2u dims;
    u32 levels, flags;
};

GrColor FirstPixel(const CGrTexture* texture) {
    // Room for 8 by 8 pixels, so the texture must not be larger. The placeholder of 4 by 4 fits
    // too.
    GrColor pixels[64];
    DdiTextureBlt(texture->GetId(), pixels, GR_FORMAT_ARGB8888, Info(texture).dims.x * 4, 0);
    return pixels[0];
}

}  // namespace

TEST_F(TextureFile, ShowsNothingUntilItIsThere) {
    const HGrTexture handle = GrTextureCreateFromFile(Path("late.tga").c_str(), 0);
    // The same path and flags give the same texture, not a second one.
    const HGrTexture again = GrTextureCreateFromFile(Path("late.tga").c_str(), 0);
    const CGrTexture* texture = GrTextureFromHandle(handle);
    EXPECT_EQ(GrTextureFromHandle(again), texture);
    EXPECT_EQ(Info(texture).dims, (Coord2u{4, 4}));
    EXPECT_EQ(FirstPixel(texture), 0u);
    const u32 op = 0;
    const HGrMaterial material = GrMaterialCreate(1, &handle, &op, nullptr, nullptr, nullptr, 0, 0);
    EXPECT_FALSE(GrMaterialIsReady(material));
    // Reports the placeholder as present in the back end, so that a command to destroy it is due
    // when the real texture replaces it.
    m_recorder.m_callbacks->DdiIdSetPresent(m_recorder.m_deviceId, DDI_ID_TEXTURE, texture->GetId());

    Write("late.tga", 0xFF123456);
    EXPECT_TRUE(Wait([&] { return texture->IsReady(); }));
    EXPECT_TRUE(GrMaterialIsReady(material));
    EXPECT_EQ(Info(texture).dims, (Coord2u{8, 8}));
    GrDeviceFlush({});
    EXPECT_EQ(m_recorder.All<DdiCmdDestroyResource>().size(), 1u);  // the placeholder

    // The bits are read again when the back end needs them once more.
    EXPECT_EQ(FirstPixel(texture), 0xFF123456);
    // Once the bits count as uploaded, the next look at them has to fetch them from the file.
    DdiTextureUploaded(texture->GetId());
    EXPECT_EQ(FirstPixel(texture), 0xFF123456);
    // Another file has taken its place meanwhile, which has no room there.
    DdiTextureUploaded(texture->GetId());
    Write("late.tga", 0xFF123456, 32);
    // A file of 32 by 32 cannot fill a texture of 8 by 8: its pixels are blank, and its size
    // stays.
    EXPECT_EQ(FirstPixel(texture), 0u);
    EXPECT_EQ(Info(texture).dims, (Coord2u{8, 8}));
    HandleClose(material);
    HandleClose(handle);
    HandleClose(again);
}

TEST_F(TextureFile, IsWaitedForUnlessItIsMissing) {
    Write("there.tga", 0xFF123456);
    const HGrTexture there = GrTextureCreateFromFile(Path("there.tga").c_str(), 0);
    const HGrTexture missing = GrTextureCreateFromFile(Path("missing.tga").c_str(), 0);
    // Must return although one file does not exist; that texture goes on waiting.
    GrTextureWaitForFiles();
    EXPECT_TRUE(GrTextureFromHandle(there)->IsReady());
    EXPECT_EQ(GrTextureFromHandle(missing)->m_state, CGrTexture::WAITING);
    HandleClose(there);
    HandleClose(missing);
}

TEST_F(TextureFile, ChangesWaitForIt) {
    const HGrTexture source = GrTextureCreateFromFile(Path("source.tga").c_str(), GR_TEXTURE_ENABLE_MODIFICATION);
    const HGrTexture copy = GrTextureDuplicate(source);
    const HGrTexture dest = GrTextureCreateEmpty(GR_FORMAT_ARGB8888, {8, 8}, 1, 0);
    const HGrTexture green = GrBuildColorTexture(0xFF00FF00);
    // The order matters: dest has to receive the file's colour before copy is overwritten with
    // green. Carried out the other way round, dest would be green as well.
    GrTextureCopy(dest, {}, copy, 0);
    GrTextureCopy(copy, {}, green, 0);
    // The waiting changes still need these textures, so closing the handles must not end them.
    HandleClose(source);
    HandleClose(green);
    Write("source.tga", 0xFFABCDEF);
    // Waits for the later of the two changes, by which time the earlier one must have been made.
    EXPECT_TRUE(Wait([&] { return FirstPixel(GrTextureFromHandle(copy)) == 0xFF00FF00; }));
    EXPECT_EQ(FirstPixel(GrTextureFromHandle(dest)), 0xFFABCDEF);
    HandleClose(copy);
    HandleClose(dest);
}

// Else they would keep their textures, and those their files, for ever.
TEST(TextureChanges, DontOutlastTheLastDevice) {
    // Declared outside the block so that the handle outlives the recorder, whose end is what is
    // being tested. This is also why the test does without the fixture, which would keep its own
    // recorder to the end.
    HGrTexture late;
    {
        const CRecorder recorder;
        late = GrTextureCreateFromFile(u"never.tga", GR_TEXTURE_ENABLE_MODIFICATION);
        // The file never comes, so the flip stays in the queue and is counted as one waiting
        // write.
        GrTextureFlip(late, 1);
        EXPECT_EQ(GrTextureFromHandle(late)->m_waitingWrites, 1u);
    }
    EXPECT_EQ(GrTextureFromHandle(late)->m_waitingWrites, 0u);
    HandleClose(late);
}

TEST_F(TextureFile, StaysBlankWhenItIsDamaged) {
    std::ofstream(m_folder / "bad.tga") << "This is no picture.";
    const HGrTexture handle = GrTextureCreateFromFile(Path("bad.tga").c_str(), GR_TEXTURE_ENABLE_MODIFICATION);
    const CGrTexture* texture = GrTextureFromHandle(handle);
    EXPECT_TRUE(Wait([&] { return texture->m_state == CGrTexture::BROKEN; }));
    // A broken texture will never have bits to change, so this must not remain as a waiting write.
    GrTextureAdjustColor(handle, 1, 1, 0, 1, 1);
    GrDeviceEndFrame({});
    EXPECT_EQ(texture->m_waitingWrites, 0u);
    EXPECT_EQ(FirstPixel(texture), 0u);
    HandleClose(handle);
}
