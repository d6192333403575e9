#include <gtest/gtest.h>

#include <string>

#include "Base/Str.h"
#include "Text/ConstTxtEmb.h"
#include "Text/Lang.h"
#include "Text/TxtEmbInternal.h"

TEST(ConstTxtEmb, TranslationsTakeTheSameValues) {
    const auto values = [](const char16_t* text) {  // "%u%u%S"
        std::string found;
        for (; *text; ++text)
            if (*text == u'%') found += static_cast<char>(text[1]);
        return found;
    };
    for (u32 language = 0; language < LANGUAGES; ++language) {
        for (const TxtEmb& row : TxtEmbGetTranslation(language)) {
            char16_t english[1024];
            OsStrToWide(english, ConstTxtEmbGet(row.id), arrsize(english));
            EXPECT_EQ(values(row.text), values(english)) << row.id << " in " << language;
        }
    }
}
