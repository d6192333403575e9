#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Base/File.h"
#include "Base/Io.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"
#include "Graphics/Picture.h"
#include "Platform/PlatTime.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"
#include "Text/ConstKey.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"

namespace {

// The archive that the build has packed, opened as the client opens it.
class World : public testing::Test {
protected:
    World() {
        char16_t path[PATH_CHARS];
        PathGetProgramDir(path, PATH_CHARS);
        PathJoin(path, path, u"Qz.snapshot", PATH_CHARS);
        m_archive = FileOpenArchive(path, FILE_OPEN_READ);
        if (!m_archive) abort();
        FileSetDefaultArchive(m_archive);
        PropContextSet(m_context);
        TextCacheConfigure(nullptr, TEXT_STRINGS_PER_FILE);
        for (u32 i = 0; i < LangGetCount(); ++i)
            TextCacheSetLanguageFiles(LangGetByIndex(i), ConstTextGetFileIds(LangGetByIndex(i)));
    }
    ~World() override {
        PropContextSet(nullptr);
        PropContextDestroy(m_context);
        HandleClose(m_archive);
        IoShutdown();
    }

    HArchive m_archive;
    PropContext* m_context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
};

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

TEST_F(World, HoldsWhatTheClientOpensByItself) {
    for (u32 manifest = 0; manifest < 3; ++manifest)
        for (const u32 fileId : ConstManifestGet(manifest))
            EXPECT_TRUE(FileExistsId({}, fileId, 0)) << fileId;
    for (u32 row = 0; row < CONST_FONT_ROWS; ++row)
        for (const char16_t* file : ConstFontGet(row).files)
            EXPECT_TRUE(FileExistsName({}, file)) << ExtractArchiveFileId(file);
}

TEST_F(World, SpeaksEveryLanguage) {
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

TEST_F(World, WritesInFiveSizes) {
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
