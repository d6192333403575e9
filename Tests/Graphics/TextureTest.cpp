/*
 * Builds small textures of known greys, changes them through the handle calls and reads the pixels
 * back through the Ddi functions, so a result is judged as a back end would see it. Changes may be
 * put off: under the limit a frame carries out a part of the copies asked for, and
 * GrDeviceEndFrame moves the rest on. The clock, the limit and the hurry setting outlast a test,
 * so a test that changes one puts it back before it ends. The sheet test at the end leaves pixels
 * aside and checks how rectangles are handed out and taken back.
 */
#include "Graphics/GrTexture.h"

#include <gtest/gtest.h>

#include <random>

#include "Graphics/Recorder.h"
#include "Graphics/TextureInternal.h"
#include "Image/GrImage.h"
#include "Platform/PlatTime.h"

namespace {

constexpr u32 MODIFIABLE = GR_TEXTURE_ENABLE_MODIFICATION;

// A texture of one level whose pixels are opaque greys from `first` on.
HGrTexture Make(const Coord2u& dims, u32 first, u32 format = GR_FORMAT_ARGB8888, u32 levels = 1) {
    std::vector<GrColor> pixels(dims.x * dims.y);
    for (u32 i = 0; i < pixels.size(); ++i)
        pixels[i] = GrColorMake(first + i, first + i, first + i);
    // Nothing here frees the bits: GR_TEXTURE_TRANSFER_OWNERSHIP below hands them to the texture.
    u8** bits = GrImageAlloc(format, dims, levels);
    const u8* level = reinterpret_cast<const u8*>(pixels.data());
    // The pixels are made as ARGB8888 and converted here, so a coarse format rounds them before
    // the texture exists. This fills level 0; smaller levels are worked out from it.
    GrImageBlt(bits, nullptr, format, &level, nullptr, GR_FORMAT_ARGB8888, dims, 1, 0);
    if (levels > 1) GrImageBuildMips(bits, nullptr, format, dims.x, dims.y, 1, levels, 0);
    return GrTextureCreate({bits, format, dims, levels, MODIFIABLE | GR_TEXTURE_TRANSFER_OWNERSHIP});
}

// The grey values of a level, row by row, as a back end gets them.
std::vector<u32> Read(HGrTexture texture, u32 level = 0) {
    const u32 id = GrTextureFromHandle(texture)->GetId();
    Coord2u dims;
    u32 levels, flags;
    DdiTextureGetInfo(id, &dims, &levels, &flags);
    // The size is that of level 0, so it is halved once per level: 8x8 becomes 2x2 for level 2.
    for (u32 i = 0; i < level; ++i)
        dims = ImgHalveDims(dims);
    std::vector<GrColor> pixels(dims.x * dims.y);
    DdiTextureBlt(id, pixels.data(), GR_FORMAT_ARGB8888, dims.x * 4, level);
    // The three channels of a grey are equal, so the lowest byte stands for the pixel. Alpha is
    // not looked at.
    std::vector<u32> values;
    for (GrColor pixel : pixels)
        values.push_back(pixel & 0xFF);
    return values;
}

using Values = std::vector<u32>;

}  // namespace

TEST(Texture, CopiesWhatLiesInside) {
    const HGrTexture source = Make({4, 4}, 100);
    // An empty rect means the whole source, whose pixel (x, y) is 100 + 4y + x. At position (-2,
    // -3) the first dest pixel takes source pixel (2, 3), which is 114, and the next takes 115.
    // What sticks out is cut off: the rect {1, 2, 3, 9} ends with the source at row 4, so two rows
    // arrive.
    struct {
        Coord2i position;
        Rect4i rect;
        Values expected;
    } cases[] = {
        {{0, 0}, {}, {100, 101, 102, 104, 105, 106, 108, 109, 110}},
        {{-2, -3}, {}, {114, 115, 2, 3, 4, 5, 6, 7, 8}},
        {{2, 1}, {}, {0, 1, 2, 3, 4, 100, 6, 7, 104}},
        {{1, 0}, {1, 2, 3, 9}, {0, 109, 110, 3, 113, 114, 6, 7, 8}},
        {{3, 0}, {}, {0, 1, 2, 3, 4, 5, 6, 7, 8}},
    };
    for (const auto& c : cases) {
        // A fresh dest holds 0 to 8, which makes the pixels that were left alone recognisable.
        const HGrTexture dest = Make({3, 3}, 0);
        GrTextureBlt(dest, c.position, source, c.rect, 0, 0);
        EXPECT_EQ(Read(dest), c.expected) << c.position.x;
        HandleClose(dest);
    }
    HandleClose(source);
}

TEST(Texture, KeepsItsLevelsTrue) {
    const HGrTexture dest = Make({8, 8}, 0, GR_FORMAT_ARGB8888, 4);
    const HGrTexture source = GrBuildColorTexture(0xFFFFFFFF);
    // White fills the lower right quarter. The last pixel of level 1 is made of 2x2 of those
    // pixels and that of level 2 of 4x4, so they turn white only if the smaller levels follow the
    // change.
    GrTextureCopy(dest, {4, 4}, source, 0);
    EXPECT_EQ(Read(dest)[63], 255u);
    EXPECT_EQ(Read(dest, 1)[15], 255u);
    EXPECT_EQ(Read(dest, 2)[3], 255u);
    // The old level 1 of 4x4 pixels takes the place of level 0 and must still hold the change.
    GrTextureRemoveLevel(dest, 0);
    EXPECT_EQ(Read(dest).size(), 16u);
    EXPECT_EQ(Read(dest)[15], 255u);
    HandleClose(source);
    HandleClose(dest);
}

// Files choose the format, and not every format can take every change by itself.
TEST(Texture, TakesEveryChangeInAnyFormat) {
    const CRecorder recorder;
    // Without the limit a copy has taken effect by the time Read looks, with no frame in between.
    GrTextureLimitModifications(false);
    constexpr u32 NEVER_IN_FILES = 1 << GR_FORMAT_R32F | 1 << GR_FORMAT_P8 | 1 << GR_FORMAT_INTZ | 1 << GR_FORMAT_UV88;
    for (u32 format = 0; format < GR_FORMATS; ++format) {
        if (NEVER_IN_FILES >> format & 1) continue;
        // 6x5 is no multiple of four either way, so formats stored in 4x4 blocks end in partly
        // filled ones.
        for (const Coord2u& dims : {Coord2u{8, 8}, {6, 5}}) {
            const HGrTexture dest = Make(dims, 100, format, 2), source = Make(dims, 0, format);
            // Read back rather than taken from Make, so the rounding by the format itself does not
            // count as a change.
            const Values before = Read(dest);
            // The source is 100 darker at each pixel, so colours that slipped through would miss
            // by far more than the 40 allowed below.
            GrTextureCopy(dest, {}, source, GR_BLT_PRESERVE_DEST_RGB);
            GrTextureCopy(dest, {}, source, GR_BLT_PRESERVE_DEST_RGB | GR_BLT_BLEND);
            const Values after = Read(dest);
            for (u32 i = 0; i < before.size(); ++i)
                EXPECT_NEAR(after[i], before[i], 40) << format;
            GrTextureAdjustColor(dest, 0, 1.1f, 1, 1, 1);
            GrTextureUnpack(dest, true);
            GrTextureCopy(dest, {}, source, GR_BLT_PRESERVE_DEST_ALPHA);
            GrTextureCopy(dest, {}, source, GR_BLT_PRESERVE_DEST_ALPHA | GR_BLT_BLEND);
            // A format without colour has no grey to take over. In the others the first pixel must
            // come near the 0 of the source.
            if (ImgFmtClassify(format) & IMG_FMT_COLOR) {
                EXPECT_NEAR(Read(dest)[0], 0, 40) << format;
            }
            HandleClose(dest);
            HandleClose(source);
        }
    }
    GrTextureLimitModifications(true);
    GrDeviceEndFrame({});  // the next test has a frame of its own
}

TEST(Texture, DuplicatesChangeAlone) {
    const HGrTexture original = Make({2, 2}, 7);
    const HGrTexture copy = GrTextureDuplicate(original);
    GrTextureAdjustColor(copy, 0, 0, 0, 1, 1);  // no contrast: grey
    EXPECT_EQ(Read(original), (Values{7, 8, 9, 10}));
    // The parentheses matter: Values(4, 128) is four times 128, while braces would make the two
    // values 4 and 128.
    EXPECT_EQ(Read(copy), (Values(4, 128)));
    // The duplicate of a built colour texture leads to the same object, yet it is a handle of its
    // own and is closed as one.
    const HGrTexture shared = GrBuildColorTexture(0), same = GrTextureDuplicate(shared);
    EXPECT_EQ(GrTextureFromHandle(shared), GrTextureFromHandle(same));
    for (HGrTexture texture : {original, copy, shared, same})
        HandleClose(texture);
}

TEST(Texture, ChangesInTheOrderOfTheCalls) {
    static constexpr PlatClock STANDING = {[] { return 0u; }, [] { return u64{0}; }, [] { return u64{0}; }};
    PlatTimeSetClock(&STANDING);  // no frame has time for more than it has to do
    CRecorder recorder;
    for (u32 i = 0; i < 2; ++i)
        GrDeviceEndFrame({});
    const HGrTexture work = Make({1, 1}, 0), dest = GrTextureCreateEmpty(GR_FORMAT_ARGB8888, {64, 1}, 1, 0);
    // More than one frame takes: each copy must see the work texture as it was when it was asked for.
    std::vector<HGrTexture> sources;
    // The one pixel of work is overwritten 64 times and copied on each time. In another order
    // pixel i of dest could show a grey other than i + 1.
    for (u32 i = 0; i < 64; ++i) {
        sources.push_back(Make({1, 1}, i + 1));
        GrTextureCopy(work, {}, sources.back(), 0);
        GrTextureCopy(dest, {static_cast<i32>(i), 0}, work, 0);
    }
    const auto count = [&] {
        const Values values = Read(dest);
        return std::count_if(values.begin(), values.end(), [](u32 value) { return value; });
    };
    // Each pixel takes two copies, so 30 pixels mean that at least 60 of the 128 are done. The
    // next frame brings 30 pixels more, and the one after it the last 4.
    EXPECT_EQ(count(), 30);
    // Copies that read from work are still waiting when its handle is closed, and they have to go
    // through all the same.
    HandleClose(work);
    GrDeviceEndFrame({});
    EXPECT_EQ(count(), 60);
    GrDeviceEndFrame({});
    const Values values = Read(dest);
    for (u32 i = 0; i < 64; ++i)
        EXPECT_EQ(values[i], i + 1);
    for (HGrTexture source : sources)
        HandleClose(source);
    HandleClose(dest);
    GrDeviceEndFrame({});
    PlatTimeSetClock(nullptr);
}

TEST(Texture, ChangesWhatIsUrgentFirst) {
    static constexpr PlatClock STANDING = {[] { return 0u; }, [] { return u64{0}; }, [] { return u64{0}; }};
    PlatTimeSetClock(&STANDING);
    CRecorder recorder;
    for (u32 i = 0; i < 2; ++i)
        GrDeviceEndFrame({});
    const HGrTexture source = Make({1, 1}, 7), crowd = GrTextureCreateEmpty(GR_FORMAT_ARGB8888, {512, 1}, 1, 0);
    const HGrTexture work = Make({1, 1}, 0), own = Make({1, 1}, 0);
    for (i32 i = 0; i < 512; ++i)
        GrTextureCopy(crowd, {i, 0}, source, 0);
    // Marks the changes asked for until it is switched off. They overtake the crowd but keep their
    // own order: own must get the 7 that work has just received, not its old 0.
    GrTextureHurryModifications(true);
    GrTextureCopy(work, {}, source, 0);
    GrTextureCopy(own, {}, work, 0);
    GrTextureHurryModifications(false);
    // Urgent does not mean at once: until the frame ends, own keeps its old value.
    EXPECT_EQ(Read(own)[0], 0u);
    GrDeviceEndFrame({});
    EXPECT_EQ(Read(own)[0], 7u);
    EXPECT_EQ(Read(crowd)[511], 0u);
    // Without the limit a single frame clears what is left of the queue.
    GrTextureLimitModifications(false);
    GrDeviceEndFrame({});
    GrTextureLimitModifications(true);
    EXPECT_EQ(Read(crowd)[511], 7u);
    for (const HGrTexture texture : {source, crowd, work, own})
        HandleClose(texture);
    PlatTimeSetClock(nullptr);
}

TEST(Texture, ChangesFasterWhenThereIsTime) {
    // A lambda that captures nothing can become a function pointer but cannot read a local
    // variable of this test, so the time is static.
    static constinit u64 s_now = 0;
    static constexpr PlatClock CLOCK = {[] { return 0u; }, [] { return s_now; }, [] { return u64{0}; }};
    PlatTimeSetClock(&CLOCK);
    CRecorder recorder;
    for (u32 i = 0; i < 2; ++i)
        GrDeviceEndFrame({});
    const HGrTexture source = Make({1, 1}, 7), dest = GrTextureCreateEmpty(GR_FORMAT_ARGB8888, {1024, 1}, 1, 0);
    for (i32 i = 0; i < 1024; ++i)
        GrTextureCopy(dest, {i, 0}, source, 0);
    EXPECT_EQ(Read(dest)[1023], 0u);
    s_now += PLAT_COUNTER_FREQUENCY / 10;  // a slow frame
    // A tenth of a second has passed on the test's clock, enough for this frame to finish the 1024
    // copies. With a standing clock the ordering test gets 30 pairs a frame.
    GrDeviceEndFrame({});
    EXPECT_EQ(Read(dest)[1023], 7u);
    HandleClose(source);
    HandleClose(dest);
    GrDeviceEndFrame({});
    PlatTimeSetClock(nullptr);
}

TEST(Texture, TellsTheBackEndWhatChanged) {
    CRecorder recorder;
    const HGrTexture dest = Make({8, 8}, 0, GR_FORMAT_DXT1, 4), source = GrBuildColorTexture(0xFFFFFFFF);
    const u32 id = GrTextureFromHandle(dest)->GetId();
    GrTextureCopy(dest, {4, 0}, source, 0);
    GrDeviceFlush({});
    EXPECT_TRUE(recorder.m_records.empty());  // it has never seen the texture
    // From here on the back end counts as holding the texture. The first copy is not made up for
    // later: the single update covers the second rectangle alone.
    recorder.m_callbacks->DdiIdSetPresent(recorder.m_deviceId, DDI_ID_TEXTURE, id);
    GrTextureCopy(dest, {4, 4}, source, 0);
    GrDeviceFlush({});
    const auto updates = recorder.All<DdiCmdTextureUpdateRect>();
    ASSERT_EQ(updates.size(), 1u);
    EXPECT_EQ(updates[0].rect, (Rect4i{4, 4, 8, 8}));

    // The back end keeps pixels and asks for the rectangle in every level.
    std::vector<GrColor> levels[4] = {std::vector<GrColor>(64), std::vector<GrColor>(16), std::vector<GrColor>(4),
                                      std::vector<GrColor>(1)};
    void* dests[4];
    u32 pitches[4];
    for (u32 i = 0; i < 4; ++i) {
        dests[i] = levels[i].data();
        pitches[i] = (8 >> i) * 4;
    }
    // The rectangle is given for level 0 and shrinks with the levels, to {2, 2, 4, 4} in level 1
    // and {1, 1, 2, 2} in level 2. In level 3 it is half a pixel, which must be written and not
    // rounded away.
    recorder.m_callbacks->DdiTextureBltRect(id, dests, GR_FORMAT_ABGR8888, pitches, {8, 8}, {4, 4, 8, 8}, 4);
    EXPECT_EQ(levels[0][63], 0xFFFFFFFFu);
    // The buffer starts as zeros and even black would bring its opaque alpha, so 0 means that
    // nothing was written outside the rectangle.
    EXPECT_EQ(levels[0][0], 0u);
    EXPECT_EQ(levels[1][15], 0xFFFFFFFFu);
    EXPECT_NE(levels[3][0], 0u);
    HandleClose(source);
    HandleClose(dest);
}

TEST(Texture, OffersFormatsBestFirst) {
    const auto list = [](u32 format) {
        const HGrTexture texture = GrTextureCreateEmpty(format, {4, 4}, 1, 0);
        const u32 id = GrTextureFromHandle(texture)->GetId();
        Values formats;
        u32 candidate, bits;
        // The number of formats found so far is the index to ask for next. Past the last one the
        // call fails and sets the candidate to GR_FORMATS.
        while (DdiTextureGetFormat(id, static_cast<u32>(formats.size()), &candidate, &bits))
            formats.push_back(candidate);
        EXPECT_EQ(candidate, u32{GR_FORMATS});
        HandleClose(texture);
        return formats;
    };
    for (const u32 format : {GR_FORMAT_DXT1, GR_FORMAT_DXT5, GR_FORMAT_ARGB4444, GR_FORMAT_RGB565}) {
        const Values formats = list(format);
        EXPECT_EQ(formats.front(), format);
        const bool hasAlpha = ImgFmtClassify(format) & IMG_FMT_ALPHA;
        EXPECT_EQ(formats.back(), u32{hasAlpha ? GR_FORMAT_ABGR8888 : GR_FORMAT_BGR888});
    }
    EXPECT_EQ(list(GR_FORMAT_VU88)[1], u32{GR_FORMAT_UV88});
    // DXT1 can hold fully transparent pixels, and ARGB1555 has the one bit of alpha they need.
    const Values dxt1 = list(GR_FORMAT_DXT1);
    EXPECT_TRUE(std::find(dxt1.begin(), dxt1.end(), u32{GR_FORMAT_ARGB1555}) != dxt1.end());
}

TEST(TextureSheet, PacksAndTakesBack) {
    const HGrTextureSheet sheet = GrTextureSheetCreate({256, 256});
    std::mt19937 random(3);
    struct Part {
        HGrTexture texture;
        Rect4i rect;
    };
    std::vector<Part> parts;
    for (u32 i = 0; i < 3000; ++i) {
        const Coord2u dims = {8u << random() % 4, 8u << random() % 4};
        // The forecast must agree with the allocation that follows, which gives an empty handle
        // when there is no room.
        const bool fits = GrTextureSheetCanFit(sheet, dims);
        Part part;
        part.texture = GrTextureSheetAlloc(sheet, dims, &part.rect);
        ASSERT_EQ(static_cast<bool>(part.texture), fits);
        if (fits) {
            EXPECT_EQ(Coord2i(part.rect.Width(), part.rect.Height()), Coord2i(dims.x, dims.y));
            // Two rectangles are apart if one ends where the other begins, or before it, on either
            // axis. Right and bottom lie just outside, so edges may touch.
            for (const Part& other : parts)
                ASSERT_TRUE(other.rect.right <= part.rect.left || part.rect.right <= other.rect.left ||
                            other.rect.bottom <= part.rect.top || part.rect.bottom <= other.rect.top);
            parts.push_back(part);
        }
        // Freeing when the sheet is full, and otherwise in about one round of four, keeps it
        // crowded while holes of mixed sizes open up. Swapping the part to the end lets pop_back
        // remove it.
        if (!fits || random() % 4 == 0) {
            std::swap(parts[random() % parts.size()], parts.back());
            HandleClose(parts.back().texture);
            parts.pop_back();
        }
    }
    // The handle of a part leads to the texture of the whole sheet; its rect says where in it the
    // part lies.
    EXPECT_EQ(GrTextureFromHandle(parts[0].texture)->m_dims, (Coord2u{256, 256}));
    for (const Part& part : parts)
        HandleClose(part.texture);
    Rect4i rect;
    // This fits only if the space of the small parts has grown together again into one piece.
    const HGrTexture all = GrTextureSheetAlloc(sheet, {256, 256}, &rect);
    EXPECT_TRUE(all);
    EXPECT_TRUE(GrTextureSheetIsFull(sheet));
    HandleClose(sheet);
    HandleClose(all);
}
