#pragma once
#include <string_view>

#include "Base/Str.h"
#include "Frame/FrApi.h"

// The tags of marked-up texts. A tag is '<', its name, parameters with white space between them, and '>'. Names are
// recognised by their beginning and in any case. What makes no sense is logged and left out.

namespace CtlTextMl {

enum ETag : i32 {
    TAG_BR = 0,      // line break
    TAG_BRX = 1,     // one and a half lines high
    TAG_IMG = 2,     // picture
    TAG_P = 3,       // two lines high
    TAG_QUOTE = 4,   // the next "=" characters, or all that follow, are no markup
    TAG_A = 5,       // link; this tag and those below have an end: "</a>"
    TAG_B = 6,       // bold
    TAG_C = 7,       // colour
    TAG_FONT = 8,    // text style
    TAG_INDENT = 9,  //
    TAG_LI = 10,     // line of a list
    TAG_U = 11,      // underlined
    TAG_S = 12,      // struck out
};

enum EParam : u32 {
    PARAM_HALIGN = 0x1,
    PARAM_ART_SIZE = 0x2,
    PARAM_CONSUME_V = 0x4,
    PARAM_FILE_ID = 0x8,
    PARAM_COLOR = 0x10,
    PARAM_SIZE = 0x20,
    PARAM_HOVER_COLOR = 0x40,
    PARAM_TEXT_FLOW = 0x80,
    PARAM_VIEW_POS = 0x100,
    PARAM_VIEW_SIZE = 0x200,
    PARAM_VALUE = 0x400,
    PARAM_TEXT = 0x800,
};

enum EAlign : u32 { ALIGN_CENTER = 1, ALIGN_LEFT = 2, ALIGN_RIGHT = 3 };

constexpr u32 TEXT_CHARS = 128;  // of a "text=", with the terminator

struct Tag {
    i32 token = 0;  // ETag
    bool isOpening = false;
    bool isClosing = false;
    const char16_t* context = nullptr;  // the tag in its text, for the log

    u32 specified = 0;  // EParam
    Size2f artSize;
    u32 align = ALIGN_LEFT;
    u32 consumeHeight = 0;
    u32 fileId = 0;
    u32 textFlow = 1;
    GrColor color = 0;
    Size2f size;
    GrColor hoverColor = 0;
    Coord2f viewPos;
    Size2f viewSize;
    u32 value = 0;             // "=", the tag's own
    std::u16string_view text;  // in the marked-up text
};

// The text begins with '<'. The cursor moves behind the tag; false for an unknown one.
bool ParseTag(const char16_t** cursor, Tag* tag);

// Logs what is wrong with a tag. The format ends with %s for the tag itself.
void ReportV(const char* format, StrArgs args);
template <class... Args>
void Report(const char* format, const Args&... args) {
    ReportV(format, {CStrArg(args)...});
}

}  // namespace CtlTextMl
