#include "Frame/FrText.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "Base/Math.h"
#include "Base/Str.h"
#include "Frame/FrFont.h"
#include "Frame/FrInternal.h"
#include "Frame/FrMarkup.h"

namespace {

// ---- Where a line may break ----

// In the order of their codes: closing punctuation, small kana and the like; opening brackets and currency signs.
constexpr char16_t NO_BREAK_BEFORE[] =
    u"!\"%'),.:;?]}\u00B0\u00B7\u2013\u2014\u2019\u201D\u2022\u2025\u2026\u2027\u2032\u2033\u3001\u3002\u3009\u300B"
    u"\u300D\u300F\u3011\u3015\u301E\u3041\u3043\u3045\u3047\u3049\u3063\u3083\u3085\u3087\u308E\u30A1\u30A3\u30A5"
    u"\u30A7\u30A9\u30C3\u30E3\u30E5\u30E7\u30EE\u30FB\u30FC\uFF01\uFF05\uFF09\uFF0C\uFF0E\uFF1A\uFF1B\uFF1F\uFF3D"
    u"\uFF5D\uFF61\uFF64\uFF70\uFF9E\uFF9F\uFFE0";
constexpr char16_t NO_BREAK_AFTER[] =
    u"([\\{\u00A5\u2018\u2019\u201C\u2035\u3008\u300A\u300C\u300E\u3010\u3014\u301D\uFF04\uFF08\uFF3B\uFF5B\uFFE1"
    u"\uFFE5\uFFE6";

template <std::size_t N>
constexpr bool Contains(const char16_t (&table)[N], char16_t unit) {
    return std::binary_search(table, table + N - 1, unit);
}
static_assert(std::is_sorted(NO_BREAK_BEFORE, std::end(NO_BREAK_BEFORE) - 1));
static_assert(std::is_sorted(NO_BREAK_AFTER, std::end(NO_BREAK_AFTER) - 1));

bool IsBlank(char16_t unit) {  // or a control character
    return unit <= ' ';
}

bool IsEastAsian(char16_t unit) {
    return (unit >= 0x3000 && unit <= 0x9FAF) || (unit >= 0xAC00 && unit <= 0xD7A3) ||
           (unit >= 0xF900 && unit <= 0xFAFF) || (unit >= 0xFF00 && unit <= 0xFFDC);
}

bool FrameTextCanBreak(const char16_t* place, const char16_t* lineStart) {
    if (*place == '\n') return true;
    if (place == lineStart) return IsBlank(*place);
    if (!IsBlank(*place) && !IsEastAsian(*place) && !IsEastAsian(place[-1])) return false;
    return !Contains(NO_BREAK_BEFORE, *place) && !Contains(NO_BREAK_AFTER, place[-1]);
}

// ---- Lines ----

struct Line {
    const char16_t* text;
    u32 drawn;
    u32 used;  // with the character that broke it
    f32 width;
};

struct Font : FrameFont {
    u32 textFlags;

    u32 Fit(const char16_t* text, u32 length, f32 room, f32* fitted) const {
        u32 count;
        GrFontFitText(font, text, length, room, height, textFlags, &count, fitted);
        return count;
    }
};

Line FrameTextFitLine(const Font& font, const char16_t* text, u32 length, f32 room, f32 indent, bool singleLine) {
    Line line{text, 0, 0, 0};
    const u32 fitting = font.Fit(text, length, room - indent, &line.width);
    line.drawn = line.used = fitting;
    if (singleLine) return line;

    const char16_t* const end = std::find(text, text + fitting, u'\n');
    const u32 rest = static_cast<u32>(end - text);
    if (rest == length || !*end) {
        line.drawn = line.used = rest;
    } else {
        const char16_t* place = end;
        while (place != text && !FrameTextCanBreak(place, text))
            --place;
        if (FrameTextCanBreak(place, text)) {
            line.used = static_cast<u32>(place - text) + IsBlank(*place);
            while (place != text && IsBlank(place[-1]))
                --place;
            line.drawn = static_cast<u32>(place - text);
        } else if (indent > 0) {
            line.drawn = line.used = 0;  // the word has more room on the next line
        } else {
            line.drawn = line.used = rest;
        }
    }
    if (line.drawn != fitting) line.drawn = font.Fit(text, line.drawn, room, &line.width);
    return line;
}

// As many lines as have room; answers where the text goes on behind them. Only the first one is indented.
const char16_t* FrameTextBreakLines(const Font& font, const char16_t* text, u32 length, f32 width, f32 indent, f32 most,
                                    bool singleLine, TArray<Line>* lines) {
    lines->Truncate(0);
    while (length && *text && static_cast<f32>(lines->Count()) < most) {
        const f32 lineIndent = lines->IsEmpty() ? indent : 0;
        const Line line = FrameTextFitLine(font, text, length, width, lineIndent, singleLine);
        if (!line.used && lineIndent <= 0) break;  // too narrow for a single character
        lines->Add(line);
        text += line.used;
        length -= line.used;
    }
    return text;
}

// A text that goes on behind its last line ends in dots, unless somebody lays it out himself, with parameters.
// `width` is what is left of that line.
void Shorten(const Font& font, const char16_t* end, f32 width, Line* line) {
    constexpr std::u16string_view DOTS = u"...";
    static std::u16string s_text;
    f32 dotsWidth;
    if (font.Fit(DOTS.data(), DOTS.size(), width, &dotsWidth) < DOTS.size()) return;
    const u32 rest = static_cast<u32>(std::find(line->text, end, u'\n') - line->text);
    const u32 fitting = font.Fit(line->text, rest, width - dotsWidth, &line->width);
    s_text.assign(line->text, fitting).append(DOTS);
    *line = {s_text.c_str(), static_cast<u32>(s_text.size()), rest, line->width + dotsWidth};
}

// Of these effects only one at a time.
u32 OnlyOneEffect(u32 textFlags) {
    constexpr u32 EFFECTS[] = {GR_TEXT_BOLD, GR_TEXT_OUTLINE, GR_TEXT_HALO, GR_TEXT_SHADOW_DOWN_RIGHT};
    constexpr u32 ALL = GR_TEXT_BOLD | GR_TEXT_OUTLINE | GR_TEXT_HALO | GR_TEXT_SHADOW_DOWN_RIGHT;
    for (const u32 effect : EFFECTS) {
        if (textFlags & effect) return (textFlags & ~ALL) | effect;
    }
    return textFlags;
}

// ---- Styles and decoding ----

TArray<FrameTextStyle> s_styles;
FrameTextCutWatcher s_cutWatcher;

void TakePlainText(const char16_t* codedText, FrameTextCallback callback, void* argument) {
    callback(argument, codedText);
}
FrameTextDecoder s_decoder{TakePlainText, nullptr};
decltype(FrameTextDecoder::decode) s_decodeMarkup = nullptr;

void OnTextReady(void* argument, const char16_t* text) {
    auto* request = static_cast<FrameTextRequest*>(argument);
    const FrameMsgTextReady msg{request->tag, text};
    Frame* frame = FrameFromId(request->frameId);
    delete request;
    FrameSend(frame, FRAME_MSG_TEXT_READY, &msg);
}

void Cancel(FrameTextRequest* request) {
    FrameTextDecodeCancel(OnTextReady, request);
    delete request;
}

void Decode(FrameId frameId, const char16_t* string, u32 tag, decltype(FrameTextDecoder::decode) decode) {
    ASSERT(string);
    Frame* frame = FrameFromId(frameId);
    TList<FrameTextRequest>& requests = frame->m_textRequests;
    for (FrameTextRequest* request = requests.Head(); request; request = requests.Next(request)) {
        if (request->tag != tag) continue;
        Cancel(request);
        break;
    }
    auto* request = new FrameTextRequest{frameId, tag, {}};
    requests.Link(request);
    decode(string, OnTextReady, request);
}

}  // namespace

// ---- Layout ----

void FrameTextBuild(const Frame* frame, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags,
                    i32 styleIndex, u32 textFlags, GrColor color, FrameTextParams* params, TArray<HGrModel>* models) {
    ASSERT(text);
    ASSERT(params || models);
    const FrameTextStyle& style =
        FrameTextStyleGet(styleIndex == FRAME_TEXT_STYLE_DEFAULT ? frame->m_textStyle : static_cast<u32>(styleIndex));
    Font font{FrameFontGet(style.font), 0};
    const f32 fontHeight = font.height;
    ASSERT(fontHeight);
    font.textFlags = OnlyOneEffect(textFlags | style.flags | font.flags);
    if (!(color >> 24)) color = style.color;

    const u32 wanted = params ? params->flags : 0;
    Coord2f* const offset = wanted & FRAME_TEXT_PARAM_OFFSET ? params->offset : nullptr;
    const f32 top = offset ? std::max(rect.bottom, rect.top + offset->y) : rect.top;
    // A window that is too small for its borders leaves a rectangle that is turned inside out.
    const bool isValid = rect.left <= rect.right && rect.bottom <= top;
    const f32 width = isValid ? rect.Width() : 0, height = isValid ? top - rect.bottom : 0;
    const f32 gap = 2 * FrameGetPixelSize();  // between two lines
    const f32 advance = fontHeight + gap;

    static TArray<Line> lines;
    const bool singleLine = layoutFlags & FRAME_TEXT_SINGLE_LINE;
    const f32 most = singleLine ? 1 : std::max(1.0f, MathRound((height + gap) / advance));
    const char16_t* const next =
        FrameTextBreakLines(font, text, length, width, offset ? offset->x : 0, most, singleLine, &lines);
    if ((!params || wanted & FRAME_TEXT_PARAM_DOTS) && !lines.IsEmpty()) {
        const char16_t* end = next;
        while (static_cast<u32>(end - text) < length && *end)
            ++end;
        // Nothing is missed of the dots that lead to a page number.
        const bool isWhole = std::all_of(next, end, [](char16_t unit) { return IsBlank(unit) || unit == u'.'; });
        const f32 indent = offset && lines.Count() == 1 ? offset->x : 0;
        if (!isWhole) Shorten(font, end, width - indent, lines.end() - 1);
        if (!isWhole && s_cutWatcher) s_cutWatcher(frame->m_id, {text, end});
    }
    if (wanted & FRAME_TEXT_PARAM_CHARS) {
        ASSERT(params->chars);
        *params->chars = static_cast<u32>(next - text);
    }
    Rect4f* const bounds = wanted & FRAME_TEXT_PARAM_BOUNDS ? params->bounds : nullptr;
    if (wanted & FRAME_TEXT_PARAM_BOUNDS) {
        ASSERT(params->bounds);
        *bounds = {rect.right, top, rect.left, rect.bottom};
    }
    TArray<FrameTextLine>* const lineData = wanted & FRAME_TEXT_PARAM_LINE_DATA ? params->lineData : nullptr;
    if (wanted & FRAME_TEXT_PARAM_LINE_DATA) {
        ASSERT(params->lineData);
        lineData->Reserve(lineData->Count() + lines.Count(), lineData->Count());
    }

    const f32 lineCount = static_cast<f32>(lines.Count());
    f32 y = top - fontHeight;
    if (layoutFlags & FRAME_TEXT_VALIGN_BOTTOM)
        y = rect.bottom + (lineCount - 1) * advance;
    else if (layoutFlags & FRAME_TEXT_VALIGN_CENTER)
        y = (lineCount * advance - gap + rect.bottom + top) / 2 - fontHeight;
    y = std::min(y + font.lineOffset, top);
    for (const Line& line : lines) {
        const bool isFirst = &line == lines.begin();
        f32 x = rect.left;
        if (layoutFlags & FRAME_TEXT_ALIGN_RIGHT)
            x = rect.right - line.width;
        else if (layoutFlags & FRAME_TEXT_ALIGN_CENTER)
            x = (rect.left + rect.right - line.width) / 2;
        if (offset) {
            if (isFirst) {
                if (bounds) bounds->left = x;
                const bool isCentered =
                    !(layoutFlags & FRAME_TEXT_ALIGN_RIGHT) && layoutFlags & FRAME_TEXT_ALIGN_CENTER;
                x += isCentered ? offset->x / 2 : offset->x;
            } else {
                offset->y -= advance;
            }
            offset->x = x + line.width - rect.left;
        }
        const Coord2f place = FramePixelRound({x, y});
        const Rect4f lineRect{place.x, place.y, place.x + line.width, place.y + fontHeight};
        if (bounds)
            *bounds = {std::min(bounds->left, lineRect.left), std::min(bounds->bottom, lineRect.bottom),
                       std::max(bounds->right, lineRect.right), std::max(bounds->top, lineRect.top)};
        if (lineData) lineData->Add({line.text, line.drawn, line.used, lineRect});
        if (models)
            models->Add(GrFontBuildModel(font.font, line.text, line.drawn, fontHeight, {place.x, place.y, 0}, lineRect,
                                         color, font.textFlags));
        y -= advance;
    }
}

void FrameTextSetCutWatcher(FrameTextCutWatcher watcher) {
    s_cutWatcher = watcher;
}

Size2f FrameMeasureText(FrameId frameId, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags,
                        i32 style, u32 textFlags, FrameTextParams* params) {
    FrameTextParams measure;
    if (params) measure = *params;
    Rect4f bounds;
    if (!(measure.flags & FRAME_TEXT_PARAM_BOUNDS)) measure.bounds = &bounds;
    measure.flags |= FRAME_TEXT_PARAM_BOUNDS;
    FrameTextBuild(FrameFromId(frameId), text, length, rect, layoutFlags, style, textFlags, 0, &measure, nullptr);
    if (!MathRectIsValid(*measure.bounds)) return {};
    return {measure.bounds->Width(), measure.bounds->Height()};
}

void FrameBuildText(FrameId frameId, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags, i32 style,
                    u32 textFlags, GrColor color, FrameTextParams* params, TArray<HGrModel>* models) {
    FrameTextBuild(FrameFromId(frameId), text, length, rect, layoutFlags, style, textFlags, color, params, models);
}

void FrameAddText(FrameId frameId, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags, i32 style,
                  u32 textFlags, GrColor color, FrameTextParams* params, TArray<HGrModel>* models, u32 layer) {
    ASSERT(layer < FRAME_CONTENT_LAYERS);
    static TArray<HGrModel> own;
    own.Truncate(0);
    TArray<HGrModel>& target = models ? *models : own;
    const u32 first = target.Count();
    Frame* frame = FrameFromId(frameId);
    FrameTextBuild(frame, text, length, rect, layoutFlags, style, textFlags, color, params, &target);
    if (target.Count() != first) FrameContentAdd(frame, target.Span().subspan(first), layer, !models);
}

void FrameAddTextRecord(FrameId frameId, const FrameMsgText& record) {
    FrameAddText(frameId, record.text, record.length, record.rect, record.layoutFlags, FRAME_TEXT_STYLE_DEFAULT,
                 record.textFlags, 0, record.params, record.models, FRAME_TEXT_LAYER);
}

// ---- Styles ----

void FrameTextStyleRegister(u32 style, u32 font, u32 flags, GrColor color, const char16_t* tag) {
    ASSERT(color >> 24);
    while (s_styles.Count() <= style)
        s_styles.Add({});
    s_styles[style] = {font, flags, color, tag};
}

const FrameTextStyle& FrameTextStyleGet(u32 style) {
    static constexpr FrameTextStyle DEFAULT;
    if (s_styles.IsEmpty()) return DEFAULT;
    return s_styles[std::min(style, s_styles.Count() - 1)];
}

i32 FrameTextStyleFind(const char16_t* textMlFontTag) {
    ASSERT(textMlFontTag);
    for (u32 style = 0; style < s_styles.Count(); ++style) {
        if (s_styles[style].tag && !StrCmpI(s_styles[style].tag, textMlFontTag)) return static_cast<i32>(style);
    }
    return -1;
}

void FrameSetTextStyle(FrameId frameId, i32 style) {
    Frame* frame = FrameFromId(frameId);
    frame->m_textStyle = static_cast<u32>(style);
    FrameSend(frame, FRAME_MSG_TEXT_STYLE);
}

f32 FrameGetTextStyleHeight(i32 style) {
    ASSERT(style != FRAME_TEXT_STYLE_DEFAULT);
    return FrameFontGet(FrameTextStyleGet(static_cast<u32>(style)).font).height;
}

f32 FrameGetTextHeight(FrameId frameId) {
    return FrameFontGet(FrameTextStyleGet(FrameFromId(frameId)->m_textStyle).font).height;
}

// ---- Decoding ----

void FrameSetTextDecoder(const FrameTextDecoder& decoder) {
    ASSERT(decoder.decode);
    ASSERT(decoder.cancel);
    s_decoder = decoder;
}

void FrameTextDecode(const char16_t* codedText, FrameTextCallback callback, void* argument) {
    s_decoder.decode(codedText, callback, argument);
}

void FrameTextDecodeCancel(FrameTextCallback callback, void* argument) {
    if (s_decoder.cancel) s_decoder.cancel(callback, argument);
}

void FrameDecodeText(FrameId frameId, const char16_t* string, u32 tag) {
    Decode(frameId, string, tag, s_decoder.decode);
}

void FrameSetMarkupDecoder(decltype(FrameTextDecoder::decode) decode) {
    s_decodeMarkup = decode;
}

void FrameDecodeMarkup(FrameId frameId, const char16_t* string, u32 tag) {
    Decode(frameId, string, tag, s_decodeMarkup ? s_decodeMarkup : s_decoder.decode);
}

void FrameTextDestroy(Frame* frame) {
    while (FrameTextRequest* request = frame->m_textRequests.Head())
        Cancel(request);
}
