#pragma once
#include <gtest/gtest.h>

#include "Base/File.h"
#include "Base/Io.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"

// With the fonts and styles of the game's texts.
inline void WorldRegisterFonts() {
    for (u32 i = 0; i < CONST_FONTS * CONST_FONT_SIZES; ++i) {
        const ConstFont& row = ConstFontGet(i);
        FrameFontRange ranges[CONST_FONT_FILES];
        for (u32 range = 0; range < CONST_FONT_FILES; ++range)
            ranges[range] = {ConstFontGetGlyphCache()[range].first, ConstFontGetGlyphCache()[range].last};
        FrameFontRegister(row.language, row.sizeStep, row.font, row.flags, row.extents, row.files, ranges, row.offset);
    }
    for (u32 i = 0; i < TEXT_STYLES; ++i) {
        const ConstTxtStyle& row = ConstTxtStyleGet(i);
        FrameTextStyleRegister(row.style, row.font, row.flags,
                               0xFF000000 | static_cast<u32>(row.red << 16 | row.green << 8 | row.blue), row.tag);
    }
}

// The archive that the build has packed, opened as the client opens it.
class SampleWorld : public testing::Test {
protected:
    SampleWorld() {
        char16_t path[PATH_CHARS];
        PathGetProgramDir(path, PATH_CHARS);
        PathJoin(path, path, u"Qz.snapshot", PATH_CHARS);
        m_archive = FileOpenArchive(path, FILE_OPEN_READ | FILE_OPEN_SHARED_READ);
        if (!m_archive) abort();
        FileSetDefaultArchive(m_archive);
        PropContextSet(m_context);
        TimeSetContextClock(TimeSecondsToFileTime(800'000'000), 5000);
        TextCacheConfigure(nullptr, TEXT_STRINGS_PER_FILE);
        for (u32 i = 0; i < LangGetCount(); ++i)
            TextCacheSetLanguageFiles(LangGetByIndex(i), ConstTextGetFileIds(LangGetByIndex(i)));
    }
    ~SampleWorld() override {
        PropContextSet(nullptr);
        PropContextDestroy(m_context);
        HandleClose(m_archive);
        IoShutdown();
    }

    HArchive m_archive;
    PropContext* m_context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
};
