/*
 * Reads one tag at a time out of marked-up text into a Tag. ParseTag finds the name in TAG_NAMES,
 * then ConvertParamSeries takes the parameters one by one and ConvertParam picks the reader for
 * each value. They all move one shared cursor, so each reader has to leave it where the next is to
 * go on. A value that cannot be read is reported and skipped, and the rest of the tag still
 * counts. The terminating zero ends a tag just as '>' does.
 */
#include "Frame/Controls/CtlTextMlTag.h"

#include "Base/Log.h"
#include "Base/TokenTable.h"
#include "Frame/FrText.h"

namespace CtlTextMl {

namespace {

// These bits lie above the values of ETag, so that one table entry can carry both. "</b" yields
// 0x206, which ParseTag splits into a closing tag and TAG_B.
constexpr i32 OPENING = 0x100;
constexpr i32 CLOSING = 0x200;

// "<brx" stands before "<br", and that before "<b".
constexpr CTokenTable::Token TAG_NAMES[] = {
    {u"<brx", TAG_BRX},
    {u"<br", TAG_BR},
    {u"<img", TAG_IMG},
    {u"<p", TAG_P},
    {u"<quote", TAG_QUOTE},
    {u"<a", OPENING | TAG_A},
    {u"</a", CLOSING | TAG_A},
    {u"<b", OPENING | TAG_B},
    {u"</b", CLOSING | TAG_B},
    {u"<c", OPENING | TAG_C},
    {u"</c", CLOSING | TAG_C},
    {u"<font", OPENING | TAG_FONT},
    {u"</font", CLOSING | TAG_FONT},
    {u"<indent", OPENING | TAG_INDENT},
    {u"</indent", CLOSING | TAG_INDENT},
    {u"<li", OPENING | TAG_LI},
    {u"</li", CLOSING | TAG_LI},
    {u"<u", OPENING | TAG_U},
    {u"</u", CLOSING | TAG_U},
    {u"<s", OPENING | TAG_S},
    {u"</s", CLOSING | TAG_S},
};

// The '=' belongs to the name, so the cursor stands on the value once a name is found. A lone "="
// is the tag's own value, as in "<img=3>". The numbers are single bits that add up in
// Tag::specified.
constexpr CTokenTable::Token PARAM_NAMES[] = {
    {u"halign=", PARAM_HALIGN},
    {u"artSize=", PARAM_ART_SIZE},
    {u"consumeV=", PARAM_CONSUME_V},
    {u"fileId=", PARAM_FILE_ID},
    {u"color=", PARAM_COLOR},
    {u"size=", PARAM_SIZE},
    {u"hoverColor=", PARAM_HOVER_COLOR},
    {u"textFlow=", PARAM_TEXT_FLOW},
    {u"viewPos=", PARAM_VIEW_POS},
    {u"viewSize=", PARAM_VIEW_SIZE},
    {u"=", PARAM_VALUE},
    {u"text=", PARAM_TEXT},
};

constexpr CTokenTable::Token ALIGN_NAMES[] = {
    {u"center", ALIGN_CENTER},
    {u"left", ALIGN_LEFT},
    {u"right", ALIGN_RIGHT},
};

// Makes the colour opaque. The table holds signed numbers, so the result is negative there, and
// ConvertName turns it back into the same bits.
constexpr i32 Rgb(u32 color) {
    return static_cast<i32>(0xFF000000 | color);
}
constexpr CTokenTable::Token COLOR_NAMES[] = {
    {u"CinName", Rgb(0xFFD373)},       {u"ItemCommon", Rgb(0xFFFFFF)}, {u"ItemEnhance", Rgb(0xA0F5F8)},
    {u"ItemUncommon", Rgb(0xB38AEC)},  {u"ItemRare", Rgb(0xFFD24F)},   {u"ItemUnique", Rgb(0x00FF00)},
    {u"ItemUniquePvp", Rgb(0xED1C24)}, {u"ItemDull", Rgb(0xA0A0A0)},   {u"ItemBasic", Rgb(0xFFFFFF)},
    {u"ItemBonus", Rgb(0xA0F5F8)},     {u"ItemAssign", Rgb(0x6CC16D)}, {u"ItemCustom", Rgb(0xA0A0A0)},
    {u"ItemRestrict", Rgb(0xF67D4D)},  {u"ItemSell", Rgb(0xFFFF00)},   {u"Label", Rgb(0xFFEAB8)},
    {u"Quest", Rgb(0x00FF00)},         {u"SkillDull", Rgb(0xA0A0A0)},  {u"Warning", Rgb(0xED0002)},
};

// Besides the blank, these are the control characters from tab to carriage return.
bool IsWhite(char16_t c) {
    return c == u' ' || (c >= 9 && c <= 13);
}
bool IsEnd(char16_t c) {
    return !c || c == u'>';
}
bool IsDigit(char16_t c) {
    return c >= u'0' && c <= u'9';
}
i32 HexValue(char16_t c) {  // -1: none
    if (IsDigit(c)) return c - u'0';
    const char16_t lower = CharToLowerAscii(c);
    return lower >= u'a' && lower <= u'f' ? lower - u'a' + 10 : -1;
}

void SkipWhite(const char16_t** cursor) {
    while (IsWhite(**cursor))
        ++*cursor;
}
// Moves to the next white space or the end of the tag, where the series can pick up again after an
// error.
void SkipParam(const char16_t** cursor) {
    while (!IsWhite(**cursor) && !IsEnd(**cursor))
        ++*cursor;
}

// ---- Values ----

enum ESeparator { WARN_OF_SEPARATORS, MAY_BE_SEPARATED };

// Looks up a colour, or else a text style, by the name at the cursor. The name ends at a blank or
// at the end of the tag.
bool ConvertName(const char16_t** cursor, bool isColor, u32* value) {
    char16_t name[80];
    u32 length = 0;
    for (; **cursor != u' ' && !IsEnd(**cursor); ++*cursor) {
        // Characters past the 79th are dropped, but the cursor still passes them, so they are not
        // taken for another parameter.
        if (length < arrsize(name) - 1) name[length++] = **cursor;
    }
    name[length] = 0;
    i32 found;
    if (isColor) {
        static const CTokenTable s_colors(COLOR_NAMES);
        if (!s_colors.Find(name, &found)) return false;
    } else {
        // A negative style means that there is none of this name. Colours cannot be tested this
        // way, since opaque ones are negative as signed numbers.
        found = FrameTextStyleFind(name);
        if (found < 0) return false;
    }
    *value = static_cast<u32>(found);
    return true;
}

// Reads a number in one of five forms: "@" and a colour name, "$" and a text style name, "#" and
// six hex digits, "0x" and up to eight, or plain decimal digits.
bool ConvertParamUnsigned(const char16_t** cursor, const char16_t* context, ESeparator separator, u32* value) {
    // A reference to the caller's cursor, so moving one moves the other.
    const char16_t*& text = *cursor;
    *value = 0;
    // The increment in the argument takes the cursor past the sign before ConvertName starts to
    // read.
    if (*text == u'@' || *text == u'$') return ConvertName(cursor, *text++ == u'@', value);
    if (*text == u'#') {
        ++text;
        // Exactly six digits are needed. The end of the text is no hex digit either, so a short
        // number stops there and fails.
        for (u32 digit = 0; digit < 6; ++digit, ++text) {
            if (HexValue(*text) < 0) {
                Report(
                    "CtlTextMl::ConvertParamUnsigned() ERROR: A non-hex character was found in some text that should "
                    "be a set of six hex digits. Both upper and lower case letters are accepted. Example of a correct "
                    "number: \"#32F00d\". Context: \"%s\".",
                    context);
                return false;
            }
            *value = *value << 4 | static_cast<u32>(HexValue(*text));
        }
        *value |= 0xFF000000;
        return true;
    }
    // Unlike the "#" form this one adds no alpha: "0x80FFFFFF" keeps its 0x80.
    if (*text == u'0' && CharToLowerAscii(text[1]) == u'x') {
        text += 2;
        u32 digits = 0;
        for (; digits < 8 && HexValue(*text) >= 0; ++digits, ++text)
            *value = *value << 4 | static_cast<u32>(HexValue(*text));
        // "0x" without a digit behind it is not a number.
        return digits;
    }
    if (!IsDigit(*text)) return false;
    // A number beyond 32 bits wraps around without a report.
    for (; IsDigit(*text); ++text)
        *value = *value * 10 + static_cast<u32>(*text - u'0');
    // The number still counts up to the separator: "1,000" gives 1, and ",000" is left at the
    // cursor. Coordinates must not warn here, as a comma stands between their numbers.
    if (separator == WARN_OF_SEPARATORS && (*text == u',' || *text == u'.'))
        Report(
            "CtlTextMl::ConvertParamUnsigned() WARNING: An unexpected digit separator was found inside of text for an "
            "unsigned integer. If this is because of a numerical substitution being made during text decoding, please "
            "use \"[nosep]\" to remove these digit serperators. Context: \"%s\".",
            context);
    return true;
}

// Reads "(x, y)" with white space allowed around the numbers. They are unsigned integers, so "(-5,
// 2)" fails at the sign, and "(1.5, 2)" fails because a '.' stands where the comma should be.
bool ConvertParamCoordinateFloat(const char16_t** cursor, const char16_t* context, f32* x, f32* y) {
    constexpr u32 DIMS = 2;
    const char16_t*& text = *cursor;
    f32* const values[DIMS] = {x, y};
    *x = *y = 0;
    if (*text != u'(') {
        Report(
            "CtlTextMl::ConvertParamCoordinateFloat() ERROR: Coordinates must begin with a left parenthesis. Example: "
            "\"(200, 100)\" Context: \"%s\".",
            context);
        return false;
    }
    ++text;
    for (u32 parsed = 0; parsed < DIMS; ++parsed) {
        SkipWhite(cursor);
        // The comma is asked for only before the second number.
        if (parsed && *text != u',') {
            Report(
                "CtlTextMl::ConvertParamCoordinateFloat() ERROR: A dimension delimeter was expected, but could not be "
                "found. Context: \"%s\".",
                context);
            return false;
        }
        if (parsed) ++text;
        SkipWhite(cursor);
        u32 value;
        if (!ConvertParamUnsigned(cursor, context, MAY_BE_SEPARATED, &value)) {
            Report(
                "CtlTextMl::ConvertParamCoordinateFloat() ERROR: %u dimensions were expected, but only %u dimension(s) "
                "could be parsed out. Context: \"%s\".",
                DIMS, parsed, context);
            return false;
        }
        *values[parsed] = static_cast<f32>(value);
    }
    SkipWhite(cursor);
    if (*text != u')') {
        Report(
            "CtlTextMl::ConvertParamCoordinateFloat() ERROR: %u dimensions were expected, but the coordinate's end was "
            "not found after %u dimensions were parsed out. Context: \"%s\".",
            DIMS, DIMS, context);
        return false;
    }
    ++text;
    return true;
}

// ---- Parameters ----

constexpr char INVALID_ALIGN[] =
    "CtlTextMl::ConvertParamSeries() ERROR: Unknown alignment name detected. Context: \"%s\".";
constexpr char INVALID_COLOR[] = "CtlTextMl::ConvertParamSeries() ERROR: Invalid color detected. Context: \"%s\".";
constexpr char INVALID_COORDINATE[] =
    "CtlTextMl::ConvertParamSeries() ERROR: Invalid coordinate format detected. Context: \"%s\".";
constexpr char INVALID_UNSIGNED[] =
    "CtlTextMl::ConvertParamSeries() ERROR: Invalid unsigned integer detected. Context: \"%s\".";

// What is wrong with the value, or null.
const char* ConvertParam(const char16_t** cursor, u32 param, Tag* tag) {
    // The three helpers read a value into a field and answer null or the message that fits. Only
    // plain numbers warn of separators.
    const auto number = [&](u32* value) {
        return ConvertParamUnsigned(cursor, tag->context, WARN_OF_SEPARATORS, value) ? nullptr : INVALID_UNSIGNED;
    };
    const auto color = [&](GrColor* value) {
        return ConvertParamUnsigned(cursor, tag->context, MAY_BE_SEPARATED, value) ? nullptr : INVALID_COLOR;
    };
    const auto coordinate = [&](f32* x, f32* y) {
        return ConvertParamCoordinateFloat(cursor, tag->context, x, y) ? nullptr : INVALID_COORDINATE;
    };
    switch (param) {
        case PARAM_HALIGN: {
            static const CTokenTable s_aligns(ALIGN_NAMES);
            i32 align;
            if (!s_aligns.ParseToken(cursor, &align)) return INVALID_ALIGN;
            tag->align = static_cast<u32>(align);
            return nullptr;
        }
        case PARAM_ART_SIZE:
            return coordinate(&tag->artSize.width, &tag->artSize.height);
        case PARAM_CONSUME_V:
            return number(&tag->consumeHeight);
        case PARAM_FILE_ID:
            return number(&tag->fileId);
        case PARAM_COLOR:
            return color(&tag->color);
        case PARAM_SIZE:
            return coordinate(&tag->size.width, &tag->size.height);
        case PARAM_HOVER_COLOR:
            return color(&tag->hoverColor);
        case PARAM_TEXT_FLOW:
            return number(&tag->textFlow);
        case PARAM_VIEW_POS:
            return coordinate(&tag->viewPos.x, &tag->viewPos.y);
        case PARAM_VIEW_SIZE:
            return coordinate(&tag->viewSize.width, &tag->viewSize.height);
        case PARAM_VALUE:
            return number(&tag->value);
        case PARAM_TEXT: {
            // The text runs to the end of the tag, blanks included, so "text=" has to be the last
            // parameter. What is kept is a view of at most 127 characters, while the cursor passes
            // them all.
            const char16_t* const start = *cursor;
            while (!IsEnd(**cursor))
                ++*cursor;
            tag->text = {start, std::min<std::size_t>(static_cast<std::size_t>(*cursor - start), TEXT_CHARS - 1)};
            return nullptr;
        }
        default:
            ASSERT_SWITCH(param);
    }
}

// Reads parameters until the tag ends. The cursor is then on '>' or on the terminating zero, and
// ParseTag relies on that.
void ConvertParamSeries(const char16_t** cursor, Tag* tag) {
    static const CTokenTable s_names(PARAM_NAMES);
    for (SkipWhite(cursor); !IsEnd(**cursor); SkipWhite(cursor)) {
        i32 name;
        if (!s_names.ParseToken(cursor, &name)) {
            Report("CtlTextMl::ConvertParamSeries() ERROR: Invalid parameter name detected. Context: \"%s\".",
                   tag->context);
            // Skipping the unknown word lets the parameters behind it still be read.
            SkipParam(cursor);
            continue;
        }
        const u32 param = static_cast<u32>(name);
        // The first value that was read stands; a repeat does not replace it.
        if (tag->specified & param) {
            Report(
                "CtlTextMl::ConvertParamSeries() WARNING: Redundant tag parameter found and ignored. Full Context: "
                "\"%s\".",
                tag->context);
            continue;
        }
        if (const char* error = ConvertParam(cursor, param, tag)) {
            Report(error, tag->context);
            SkipParam(cursor);
        } else {
            // The bit is set only after success, so a parameter whose value failed may be given
            // once more.
            tag->specified |= param;
        }
    }
}

}  // namespace

bool ParseTag(const char16_t** cursor, Tag* tag) {
    static const CTokenTable s_tags(TAG_NAMES);
    *tag = {};
    // Kept before the cursor moves, so that reports can show the tag from its '<'.
    tag->context = *cursor;
    const bool isKnown = s_tags.ParseToken(cursor, &tag->token);
    if (isKnown) {
        tag->isOpening = tag->token & OPENING;
        tag->isClosing = tag->token & CLOSING;
        tag->token &= ~(OPENING | CLOSING);
        ConvertParamSeries(cursor, tag);
    } else {
        Report("CtlTextMl::Markup() ERROR: Invalid tag name detected. Context: \"%s\".", tag->context);
        // An unknown tag is passed over as a whole, so none of it shows up as text.
        while (!IsEnd(**cursor))
            ++*cursor;
    }
    // Steps over the '>', but not over the terminating zero, where the loop in CMarkup::Markup has
    // to stop.
    if (**cursor) ++*cursor;
    return isKnown;
}

void ReportV(const char* format, StrArgs args) {
    char text[1024];
    StrPrintfV(text, arrsize(text), format, args);
    // The context runs on to the end of the whole text, so the message is cut behind the first
    // '>'. This relies on no format containing a '>' before its context.
    if (const char* end = StrChr(text, '>')) text[end - text + 1] = 0;
    LogMsgThrottled(LOG_ERROR, __FILE__, __LINE__, "%s", text);  // every layout and drawing comes by here
}

}  // namespace CtlTextMl
