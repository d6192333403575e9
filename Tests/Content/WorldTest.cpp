#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "Base/File.h"
#include "Base/OsTime.h"
#include "Base/Prop.h"
#include "Base/Riff.h"
#include "Base/Str.h"
#include "Download/DnManifest.h"
#include "Frame/FramePicture.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"
#include "Graphics/Picture.h"
#include "Image/GrImage.h"
#include "Map/MapInternal.h"
#include "Model/MdlAmet.h"
#include "Model/MdlApi.h"
#include "Model/MdlData.h"
#include "Model/MdlFile.h"
#include "Pack/People/People.h"
#include "Pack/Shapes.h"
#include "Platform/PlatTime.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"
#include "Text/ConstItemWire.h"
#include "Text/ConstKey.h"
#include "Text/ConstLand.h"
#include "Text/ConstTime.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "World.h"

namespace {

std::u16string Decode(const char16_t* codedText, u32 language = LANG_ENGLISH) {
    std::vector<std::u16string> answers;
    TextSetLanguage(language);
    const auto take = [](void* argument, const char16_t* text) {
        static_cast<std::vector<std::u16string>*>(argument)->push_back(text);
    };
    TextDecode(codedText, take, &answers);
    while (answers.empty()) {
        PlatSleep(1);
        TextUpdate(1);
    }
    return answers[0];
}

}  // namespace

TEST_F(SampleWorld, HoldsWhatTheClientOpensByItself) {
    for (u32 manifest = 0; manifest < 3; ++manifest)
        for (const u32 fileId : ConstManifestGet(manifest))
            EXPECT_TRUE(FileExistsId({}, fileId, 0)) << fileId;
    for (const u32 fileId :
         {FILE_SOUND_ENVIRONMENTS, FILE_MODEL_EFFECTS, FILE_ROCK})  // it can do without, but complains
        EXPECT_TRUE(FileExistsId({}, fileId, 0)) << fileId;
    for (u32 row = 0; row < CONST_FONT_ROWS; ++row)
        for (const char16_t* file : ConstFontGet(row).files)
            EXPECT_TRUE(FileExistsName({}, file)) << ExtractArchiveFileId(file);
}

// After a first installation nobody waits for the people of the selection, nor for the skills of the first map.
TEST_F(SampleWorld, BringsFirstWhatIsSeenFirst) {
    const auto brings = [](EDnManifest manifest, u32 fileId) {
        const std::vector<u32> files = DnManifestRead(manifest);
        return std::ranges::find(files, fileId) != files.end();
    };
    EXPECT_TRUE(brings(DN_MANIFEST_START, FILE_PEOPLE));
    EXPECT_TRUE(brings(DN_MANIFEST_START, FILE_CHARACTER_TEXTURES));
    EXPECT_TRUE(brings(DN_MANIFEST_GAME, ConstFileSkillIconHd(1)));
}

TEST_F(SampleWorld, HasTheSceneBehindTheLogin) {
    const CPictureDevice device({64, 64}, "Content");
    PropContextSet(nullptr);  // time goes on by itself
    for (const u32 fileId : {301007, 301072, 300851, 300852, 229360, 164377, 301016, 301026, 301069}) {
        const HModel model = ModelCreateBasic(ConstFileName(fileId), {});
        EXPECT_TRUE(ModelIsLoaded(model)) << fileId;  // else a white column stands there
        if (fileId == 301007) {
            constexpr u32 ORIGIN = 36543;
            TArray<Coord3f> positions, directions;
            ModelList list;
            ModelAnimate(model, 0, &list, 0);
            ModelGetActionPoints(model, ORIGIN, &positions, &directions);
            ASSERT_EQ(positions.Count(), 1);
            EXPECT_EQ(positions[0], Coord3f{});
            EXPECT_EQ(directions[0], (Coord3f{0, 1, 0}));  // towards the camera
        }
        HandleClose(model);
    }
    ModelShutdown();
}

TEST_F(SampleWorld, HasEffectsForModels) {
    ModelEffectsStartup(FILE_MODEL_EFFECTS, nullptr);
    constexpr u32 STRUCK = 8, TEAM_COLOR = 10;
    const CMdlEffectTable& effects = MdlGetEffectTable(false);
    const auto struck = effects.FindLayered(STRUCK), colored = effects.FindLayered(TEAM_COLOR);
    ASSERT_TRUE(struck && colored);
    EXPECT_EQ(struck->layers.size(), 1u);
    EXPECT_EQ(colored->flags, u32{MODEL_EFFECT_COLORED});
    constexpr u32 KEY_FADING = 1, KEY_PICTURE = 2;
    const ConstFileName crystal(FILE_MODEL_TEXTURES + 93);  // a material of its own
    for (const u32 key : {KEY_FADING, KEY_PICTURE, STRUCK})
        EXPECT_TRUE(effects.FindBinary(key, {}, std::u16string(crystal)));
    ModelEffectsStartup(0, nullptr);
}

// Each kind of part that a model can have is to be met somewhere.
TEST_F(SampleWorld, UsesWhatModelsCanHave) {
    std::map<std::string, u32> uses;
    for (u32 fileId = 1; fileId < FILE_PICTURES; ++fileId) {
        if (!FileExistsId(m_archive, fileId, MODEL_STREAM_EXPANDED)) continue;
        CModelGeometry* geometry;
        CModelSkeleton* skeleton;
        ModelLoad(PackFileName(fileId).c_str(), &geometry, &skeleton);
        CModelData* const halves[] = {geometry, skeleton};
        for (CModelData* half : halves)
            ModelDataAddRef(half);
        const MdlSkeletonData& data = *skeleton->m_data;
        const std::pair<const char*, std::size_t> parts[] = {
            {"lights", geometry->m_lights.size()},
            {"particles", geometry->m_sClouds.size()},
            {"cloths", geometry->m_cloths.size()},
            {"lightning", geometry->m_lightningSystems.size()},
            {"streaks", geometry->m_streaks.size()},
            {"shining materials", std::ranges::count_if(geometry->m_layeredMtls.mtls, &MdlLayeredMtl::pixelShaderId)},
            {"material files", geometry->m_binaryMtls.mtls.size()},
            {"tracks of colours", data.colorTracks.size()},
            {"tracks of what shows", data.visTracks.size()},
            {"mouths", skeleton->m_deformers.size()},
            {"models that they bring along", data.spawns.size()},
            {"borrowed sequences", skeleton->m_lineage.size()}};
        for (const auto& [part, count] : parts)
            uses[part] += static_cast<u32>(count);
        for (CModelData* half : halves)
            ModelDataRelease(half);
    }
    ModelDataFreeUnused();
    for (const auto& [part, count] : uses)
        EXPECT_GT(count, 0u) << part;
    EXPECT_FALSE(uses.empty());
}

// And each layer of a map.
TEST_F(SampleWorld, UsesWhatMapsCanHave) {
    const std::set<u32> needless = {5,
                                    11,  // there are none
                                    MAP_CHUNK_EDITOR_OLD,
                                    MAP_CHUNK_EDITOR,        // the client doesn't read them
                                    MAP_CHUNK_COLLISION,     // props have their own
                                    MAP_CHUNK_PATH_ENGINE};  // the path map answers all questions
    std::set<u32> kinds;
    for (u32 land = 0; land < LANDS; ++land) {
        const HFile file = FileOpenArchiveId(m_archive, ConstLandGetMapFile(land), 1, FILE_OPEN_READ);
        const std::span<const u8> data = FileLock(file);
        const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, data);
        for (u32 kind = 0; kind < MAP_CHUNKS; ++kind) {
            const u32 id = kind | MAP_STAGE_BLOAT << 28;
            if (RiffChunkLock(riff, id).empty()) continue;
            RiffChunkUnlock(riff, id);
            kinds.insert(kind);
        }
        HandleClose(riff);
        FileUnlock(file, data.data());
        HandleClose(file);
    }
    for (u32 kind = 0; kind < MAP_CHUNKS; ++kind)
        EXPECT_TRUE(kinds.contains(kind) || needless.contains(kind)) << kind;
}

TEST_F(SampleWorld, ThingsBringTheirPicturesWhenTheyAreDownloaded) {
    const auto read = [this](u32 fileId, u8 stream) {
        std::vector<u8> copy;
        if (const HFile file = FileOpenArchiveId(m_archive, fileId, stream, FILE_OPEN_READ)) {
            const std::span<const u8> data = FileLock(file);
            copy.assign(data.begin(), data.end());
            FileUnlock(file, data.data());
            HandleClose(file);
        }
        return copy;
    };
    for (const u32 fileId : {u32{FILE_ITEM_SHIELD}, GetArmorModel(0, 0, ARMOR_CHEST)}) {
        const std::vector<u8> model = read(fileId, MODEL_STREAM_STORED),
                              picture = read(fileId, MODEL_STREAM_UI_IMPOSTOR);
        ASSERT_EQ(RiffGetType(model), RIFF_TYPE_PORTRAIT_MODEL) << fileId;
        ASSERT_FALSE(picture.empty());
        const auto found = std::ranges::search(model, picture);
        EXPECT_FALSE(found.empty()) << fileId;
    }
}

TEST_F(SampleWorld, HasASkyForWhatShines) {
    const HFile file = FileOpenId(FILE_ENVIRONMENT_CUBE, FILE_OPEN_READ);
    const std::span<const u8> data = FileLock(file);
    u8*** bits;
    u32 format;
    Coord2u dims;
    ASSERT_TRUE(GrImageReadCube(data, &bits, &format, &dims));
    GrImageFree(bits);
    FileUnlock(file, data.data());
    HandleClose(file);
}

TEST_F(SampleWorld, SignsFitOnTheCursorThatTheyAreLaidOver) {
    constexpr u32 CURSOR = 9085, SIGNS[] = {9079, 89820, 111825, 152353};  // a dye, a refusal, a tool, a lens
    const auto measure = [](u32 fileId) {
        u8** bits = nullptr;
        GrColor* palette;
        u32 format;
        Coord2u dims;
        EXPECT_TRUE(GrImageReadFile(ConstFileName(fileId), &bits, &palette, &format, &dims)) << fileId;
        GrImageFree(bits);
        return dims;
    };
    for (const u32 sign : SIGNS)
        EXPECT_EQ(measure(sign), measure(CURSOR)) << sign;
}

TEST_F(SampleWorld, SpeaksEveryLanguage) {
    const std::pair<u32, std::u16string> names[] = {{LANG_ENGLISH, u"English"}, {LANG_GERMAN, u"Deutsch"},
                                                    {LANG_FRENCH, u"Français"}, {LANG_RUSSIAN, u"Русский"},
                                                    {LANG_POLISH, u"Polski"},   {LANG_PSEUDO, u"Ťéššť"}};
    for (const auto& [language, name] : names)
        EXPECT_EQ(Decode(TextEncodeId(LangGetNameText(language)), language), name);
    EXPECT_EQ(Decode(TextEncodeId(TEXT_OK), LANG_KOREAN), u"OK");  // has few words of its own
    EXPECT_EQ(Decode(TextConcatId(TextEncodeId(TEXT_PROFESSIONS + 4), TEXT_FEMALE)), u"Hedge Witch");
    EXPECT_EQ(Decode(ConstKeyGetText(KEY_ESCAPE)), u"Escape");
    EXPECT_EQ(Decode(ConstKeyGetText(CONST_KEY_CLOSE)), u"Close or Cancel");
}

TEST_F(SampleWorld, TellsTimesAsALanguageDoes) {
    setenv("TZ", "UTC", 1);
    const u64 time = OsTimeFromDesc({2026, 3, 5, 0, 0, 7, 9});  // a Thursday
    EXPECT_EQ(Decode(ConstTimeFormatLongDate(time)), u"Thursday, March 5, 2026");
    EXPECT_EQ(Decode(ConstTimeFormatLongDate(time), LANG_GERMAN), u"Donnerstag, 5. März 2026");
    EXPECT_EQ(Decode(ConstTimeFormatDate(time, true)), u"3/5/2026");
    EXPECT_EQ(Decode(ConstTimeFormatDate(time, false), LANG_GERMAN), u"5.3.2026");
    EXPECT_EQ(Decode(ConstTimeFormatClock(time, CONST_CLOCK_24_HOURS | CONST_CLOCK_TWO_DIGITS)), u"00:07");
    EXPECT_EQ(Decode(ConstTimeFormatClock(time, CONST_CLOCK_AM_PM)), u"12:07 am");
    EXPECT_EQ(Decode(ConstTimeFormatClock(time, CONST_CLOCK_AS_GIVEN)), u"12:07");
    EXPECT_EQ(Decode(ConstTimeFormatSeconds(61)), u"01:01");
    EXPECT_EQ(Decode(ConstTimeFormatSeconds(3600 * 100)), u"100:00:00");
    EXPECT_EQ(Decode(ConstTimeFormatHoursMinutes(7259)), u"2 h 0 min");
    EXPECT_EQ(Decode(ConstTimeFormatElapsed(86400 * 9)), u"1 wk");
}

TEST_F(SampleWorld, WritesInFiveSizes) {
    CPictureDevice device({640, 480}, "Content");
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF1B1916);
    f32 top = 476;
    const auto draw = [&](const ConstFont& row, const std::u16string& text) {
        const HGrFont font = GrFontCreate(false, row.extents);
        for (u32 i = 0; i < CONST_FONT_FILES; ++i) {
            const ConstFontRange& range = ConstFontGetGlyphCache()[i];
            GrFontAddFile(font, static_cast<char16_t>(range.first), static_cast<char16_t>(range.last), row.files[i]);
        }
        const f32 height = static_cast<f32>(row.extents.y);
        top -= height + 2;
        const HGrModel model = GrFontBuildModel(font, text.c_str(), static_cast<u32>(text.size()), height, {8, top, 1},
                                                {0, top, 640, top + height}, 0xFFFFEAB8, GR_TEXT_SHADOW_DOWN_RIGHT);
        GrModelSetFrustum(model);
        GrDeviceRender({}, {&model, 1}, 0);
        HandleClose(model);
        HandleClose(font);
    };
    for (u32 size = 0; size < CONST_FONT_SIZES; ++size) {
        draw(ConstFontGet(size * CONST_FONTS + FONT_BODY),
             u"Boars root in the meadows: 1,234 × ½ → “Grüße, Żółć, Привет, Ωmega”");
        draw(ConstFontGet(size * CONST_FONTS + FONT_BODY_EMPHASIS), Decode(TextEncodeId(TEXT_MISSIONS + 3)));
    }
    for (const u32 font : {FONT_TITLEBAR, FONT_HEADER_1, FONT_HEADER_2, FONT_CINECAPTION, FONT_BANNER_SUB, FONT_BANNER})
        draw(ConstFontGet(font), Decode(TextEncodeId(TEXT_MISSIONS)));
    EXPECT_TRUE(device.LooksLike("Fonts"));
}

// A window with what most windows hold.
TEST_F(SampleWorld, DrawsWindowsAndControls) {
    WorldRegisterFonts();
    CFramePicture picture({1024, 768}, "Content");
    const auto border = [](FrameId id, const Rect4f& rect, u32 fileId, Coord2u dims, u32 layer) {
        char16_t name[FILE_ID_MAX_PATH];
        FileIdToPath(fileId, name);
        FrameAddArtBorderThirds(id, rect, name, dims, GR_TEXOP_BLEND, 0, layer);
    };
    const auto art = [](FrameId id, const Rect4f& rect, u32 fileId, Coord2u dims, Coord2u from, Coord2u size,
                        u32 layer) {
        char16_t name[FILE_ID_MAX_PATH];
        FileIdToPath(fileId, name);
        FrameAddArt(id, rect, name, dims, from, size, GR_TEXOP_BLEND, 0, layer);
    };
    const auto text = [](FrameId id, const Rect4f& rect, u32 stringId, u32 style, u32 flags) {
        FrameAddText(id, Decode(TextEncodeId(stringId)).c_str(), STR_ALL, rect, flags, static_cast<i32>(style), 0, 0,
                     nullptr, nullptr, 6);
    };
    FrameSetTextDecoder({TextDecode, TextDecodeCancel});
    const FrameId window = picture.Add(FRAME_ROOT, {10, 10, 380, 290}, [&](FrameId id, const FrameMsgDraw& msg) {
        const f32 width = msg.size.width, top = msg.size.height;
        if (msg.layers >> 1 & 1) {
            border(id, {-3, top - 20, width + 3, top + 12}, 134731, {128, 32}, 1);
            border(id, {-3, -5, width + 3, top - 20}, 134711, {128, 128}, 1);
        }
        if (msg.layers >> 2 & 1) {
            art(id, {width - 24, top - 18, width - 8, top - 2}, 134733, {128, 16}, {0, 0}, {16, 16}, 2);
            border(id, {24, 20, 130, 54}, 134705, {32, 32}, 2);
            border(id, {140, 20, 246, 54}, 134704, {32, 32}, 2);
            border(id, {24, 64, 200, 98}, 134713, {128, 32}, 2);
            border(id, {210, 68, 340, 92}, 134717, {32, 16}, 2);
            art(id, {24, 106, 42, 124}, 134699, {128, 32}, {42, 0}, {21, 21}, 2);
            art(id, {24, 140, 80, 196}, 144535, {256, 64}, {64, 0}, {64, 64}, 2);
            border(id, {100, 108, 340, 124}, 205438, {16, 16}, 2);
            art(id, {102, 110, 240, 122}, 205426, {16, 16}, {0, 0}, {4, 16}, 2);
            art(id, {240, 110, 338, 122}, 205426, {16, 16}, {4, 0}, {12, 16}, 2);
        }
        if (!(msg.layers >> 6 & 1)) return;
        FrameAddText(id, FrameGetTitle(id), STR_ALL, {16, top - 20, width - 46, top},
                     FRAME_TEXT_SINGLE_LINE | FRAME_TEXT_VALIGN_CENTER, TEXT_STYLE_BODY_EMPHASIS, 0, 0, nullptr,
                     nullptr, 6);
        text(id, {96, 136, width - 24, 200}, TEXT_MISSIONS + 3, TEXT_STYLE_BODY, 0);
        text(id, {24, 200, width - 24, 240}, TEXT_MISSIONS + 2, TEXT_STYLE_HEADER_1, 0);
        text(id, {24, 22, 130, 54}, TEXT_OK, TEXT_STYLE_CONTROL, FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_CENTER);
        text(id, {141, 21, 247, 53}, TEXT_CANCEL, TEXT_STYLE_CONTROL,
             FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_CENTER);
        text(id, {38, 66, 160, 98}, TEXT_PROFESSIONS + 1, TEXT_STYLE_CONTROL, FRAME_TEXT_VALIGN_CENTER);
    });
    FrameSetTitle(window, TextEncodeId(TEXT_MISSIONS));
    while (!*FrameGetTitle(window))
        TextUpdate(1);
    picture.Tick();
    picture.Tick(1);
    EXPECT_TRUE(picture.m_device.LooksLike("Window"));
}
