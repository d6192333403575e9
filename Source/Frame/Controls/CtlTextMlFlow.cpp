/*
 * Lays out marked-up text in a rectangle whose y axis points up, so moving down lowers m_flow.top.
 * Markup walks the characters once and passes runs to AddText and tags to AddTag. Both work on
 * shared state: m_flow is the free room, m_offset the place in it where the line goes on, and
 * m_floats the pictures beside the text. Tags that are open wait in m_tags, and the style is
 * worked out anew when one comes or goes. The pieces go out through OnSnippet and OnImage. An
 * object serves one pass, as Markup does not reset the tags, the floats or m_isFull.
 */
#include "Frame/Controls/CtlTextMlFlow.h"

#include "Base/File.h"
#include "Base/Math.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"

namespace CtlTextMl {

namespace {

constexpr f32 INDENT_IN_LINES = 3;
constexpr f32 BULLET_DISTANCE_IN_LINES = 0.5f;
constexpr u32 ALL_CHARS = 0xFFFFFFFF;

// Adds 30 to each colour channel, stops at 255 and keeps the alpha. 0xFF64BEEB becomes 0xFF82DCFF:
// 0xEB + 30 is 265 and is cut to 0xFF.
GrColor Brighten(GrColor color) {
    constexpr u32 MORE = 30;
    GrColor result = color & 0xFF000000;
    for (u32 shift = 0; shift < 24; shift += 8)
        result |= std::min((color >> shift & 0xFF) + MORE, 255u) << shift;
    return result;
}

// Adds one open tag to the state. UpdateState applies the oldest tag first, so an inner tag
// overrides an outer one, and what the inner one leaves out stays as it was. AddTag keeps only
// opening tags, so the others do not get here.
void Apply(const Tag& tag, State* state) {
    const bool hasValue = tag.specified & PARAM_VALUE;
    switch (tag.token) {
        case TAG_A:
            state->isInAnchor = true;
            state->anchorId = hasValue ? tag.value : 0xFFFFFFFF;
            if (tag.specified & PARAM_COLOR) {
                state->anchorColor = tag.color;
                // The hover colour follows the link's colour unless the tag names its own, so this
                // has to come before the check for PARAM_HOVER_COLOR.
                state->hoverColor = Brighten(tag.color);
            }
            if (tag.specified & PARAM_HOVER_COLOR) state->hoverColor = tag.hoverColor;
            // This is a view into the marked-up text and not a copy, so that text must outlive the
            // states that hold it.
            state->anchorText = tag.text;
            break;
        case TAG_B:
            state->textFlags |= GR_TEXT_BOLD;
            break;
        case TAG_U:
            state->textFlags |= GR_TEXT_UNDERLINE;
            break;
        case TAG_S:
            state->textFlags |= GR_TEXT_STRIKE;
            break;
        case TAG_C:
            // A tag without a value gives opaque white. It cannot give 0, which stands for the
            // text style's own colour.
            state->textColor = hasValue ? tag.value : 0xFFFFFFFF;
            break;
        case TAG_FONT:
            state->textStyle = hasValue ? static_cast<i32>(tag.value) : FRAME_TEXT_STYLE_DEFAULT;
            break;
        case TAG_INDENT:
        case TAG_LI:
            ++state->indentLevel;
            break;
        default:
            ASSERT_SWITCH(tag.token);
    }
}

}  // namespace

// The caller owns the handle that comes back and has to close it, as MarkupTagImage does. The
// texture's handle is closed here.
HGrMaterial CreateMaterial(const char16_t* artFile, u32 texFlags) {
    const HGrTexture texture = GrTextureCreateFromFile(artFile, GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT);
    ASSERT(texture);
    const u32 op = GR_TEXOP_BLEND;
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &op, &texFlags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    ASSERT(material);
    HandleClose(texture);
    return material;
}

CMarkup::CMarkup(FrameId frameId, const State& base, const Bullet& bullet, std::span<const HGrMaterial> images,
                 bool wantsImages)
    : m_frameId(frameId),
      m_base(base),
      m_bullet(bullet),
      m_images(images),
      m_wantsImages(wantsImages),
      m_defaultHeight(FrameGetTextHeight(frameId)),
      m_gap(2 * FrameGetPixelSize()),
      m_state(base) {}

Size2f CMarkup::Markup(const char16_t* text, const Rect4f& rect) {
    m_rect = m_flow = rect;
    // The used area starts out empty in the upper left corner, and only Grow extends it. Line
    // breaks with nothing visible after them therefore add no size.
    m_right = rect.left;
    m_bottom = rect.top;
    m_line = GetLineHeight();
    while (*text && !m_isFull) {
        // While characters are quoted, '<' is text like any other. In "<quote=3>a<b>c" the run
        // "a<b" is laid out as it stands, and ">c" follows as ordinary text.
        if (m_quoted || *text != u'<') {
            text += AddText(text);
            continue;
        }
        Tag tag;
        if (ParseTag(&text, &tag)) AddTag(tag);
    }
    // Texts are moved to whole pixels, by up to half a one. In a frame of this size the lines must break alike.
    const f32 width = m_right - rect.left;
    // A text that showed nothing answers a width of 0, where the rounding would have made a pixel
    // of it.
    return {width > 0 ? FramePixelCeil(width + FrameGetPixelSize() / 2) : 0, rect.top - m_bottom};
}

// ---- Lines ----

f32 CMarkup::GetLineHeight() const {
    return m_state.textStyle == FRAME_TEXT_STYLE_DEFAULT ? m_defaultHeight : FrameGetTextStyleHeight(m_state.textStyle);
}

void CMarkup::EndLine(f32 height) {
    // The offset's y is negative once the text has wrapped. With the top at 100, an offset of -32
    // and a height of 16, the next line starts at 52.
    m_flow.top += m_offset.y - height;
    m_offset = {};
    m_isLineBegun = false;
}

void CMarkup::EndLineIfBegun(f32 gap) {
    // Without a begun line the height is 0, but the offset is still taken into the top and
    // cleared.
    EndLine(m_isLineBegun ? m_line + gap : 0);
}

void CMarkup::Grow(f32 right, f32 bottom) {
    m_right = std::max(m_right, right);
    m_bottom = std::min(m_bottom, bottom);
}

// ---- Text ----

u32 CMarkup::AddText(const char16_t* text) {
    u32 chars = 0;
    while (text[chars] && (m_quoted ? chars < m_quoted : text[chars] != u'<'))
        ++chars;

    // A new line that starts at or below the nearest lower edge of a picture must not keep the
    // narrow width, so the room is updated before the text is placed.
    if (!m_isLineBegun && m_flow.top + m_offset.y <= m_flow.bottom) UpdateFloats(false);
    const f32 advance = m_line + m_gap;
    // One line more than fits is offered, so that the last may start beside a picture and hang
    // past its lower edge. With 50 of height and an advance of 16, the quotient 3.125 gives 4
    // lines.
    const f32 lines = std::trunc((m_flow.top - m_flow.bottom) / advance) + 1;
    const Rect4f rect{m_flow.left, m_flow.top - advance * lines, m_flow.right, m_flow.top};
    u32 used = 0;
    Rect4f bounds{m_rect.right, m_rect.top, m_rect.left, m_rect.bottom};  // nothing yet
    FrameTextParams params;
    params.flags = FRAME_TEXT_PARAM_BOUNDS | FRAME_TEXT_PARAM_CHARS | FRAME_TEXT_PARAM_OFFSET;
    params.bounds = &bounds;
    params.chars = &used;
    params.offset = &m_offset;
    OnSnippet(m_state, text, chars, rect, &params);
    ASSERT(used <= chars);
    // ALL_CHARS is not counted down, so a quote without a number lasts to the end of the text.
    if (m_quoted != ALL_CHARS) m_quoted -= std::min(m_quoted, used);

    const bool isSeen = !MathRectIsEmpty(bounds);
    // With the pictures at the right, so that the lines break alike where only that much room is given.
    if (isSeen) Grow(bounds.right + m_rect.right - m_flow.right, bounds.bottom);
    m_isLineBegun = m_offset.x > 0;
    if (used && text[used - 1] == u'\n') EndLine(advance);
    const bool fits = used == chars;
    // The text has passed the picture when it ran out of room, or when the top of its last line is
    // at or below the nearest lower edge.
    const bool isAtBottom = !fits || (isSeen && bounds.bottom + m_line <= m_flow.bottom);
    const bool isBelowFloats = isAtBottom && UpdateFloats(!fits);
    // The pass ends when characters are left over and the area offered already reached the bottom
    // of the whole rectangle. It also ends when nothing was placed and no picture made room, since
    // Markup would otherwise try the same character forever.
    if (!fits && (rect.bottom <= m_rect.bottom || (!used && !isBelowFloats))) m_isFull = true;
    return used;
}

// Pictures whose lower edge the text has reached make room. False when none did. A line that is full ends; one that
// lies below the picture already goes on where it was.
bool CMarkup::UpdateFloats(bool endsLine) {
    const f32 oldLeft = m_flow.left;
    bool isWider = false;
    for (u32 index = m_floats.Count(); index--;) {
        // A copy, because the entry is deleted before its values are used. Going backwards keeps
        // the remaining indexes right.
        const Float image = m_floats[index];
        if (image.rect.bottom < m_flow.bottom) continue;
        m_floats.DeleteOrdered(index);
        // Such a picture no longer bounds the text's height, but the text keeps its narrow width
        // below it.
        if (!image.flows) continue;
        if (endsLine) {
            EndLineIfBegun(m_gap);
            m_flow.top = std::min(m_flow.top, image.rect.bottom);
        }
        // The left edge is worked out from the present indent level, because tags may have changed
        // it since the picture was placed.
        if (image.isLeft)
            m_flow.left = m_rect.left + INDENT_IN_LINES * m_defaultHeight * static_cast<f32>(m_state.indentLevel);
        else
            m_flow.right = m_rect.right;
        isWider = true;
    }
    // The pictures that remain decide anew: the highest of their lower edges is the next to be
    // reached, and the innermost of their sides bound the text.
    m_flow.bottom = m_rect.bottom;
    for (const Float& image : m_floats) {
        m_flow.bottom = std::max(m_flow.bottom, image.rect.bottom);
        if (image.isLeft)
            m_flow.left = std::max(m_flow.left, image.rect.right);
        else
            m_flow.right = std::min(m_flow.right, image.rect.left);
    }
    // The left edge moved, so the offset changes the other way to keep the line in place. From a
    // left edge of 50 to 0, an offset of 20 becomes 70.
    if (m_isLineBegun) m_offset.x += oldLeft - m_flow.left;
    return isWider;
}

// ---- Tags ----

void CMarkup::UpdateState() {
    const u32 oldLevel = m_state.indentLevel;
    // Starting over from the base lets tags be closed in any order, since nothing has to be
    // undone.
    m_state = m_base;
    for (const Tag& tag : m_tags)
        Apply(tag, &m_state);
    if (const f32 line = GetLineHeight(); line != m_line) {
        // This has to run before m_line changes, as the line that ends still has the old height.
        EndLineIfBegun();
        m_line = line;
    }
    // The levels are unsigned and are converted before the subtraction, which would wrap when a
    // level closes. From level 2 to 1 with a default height of 16, the left edge moves by -48.
    const f32 indent =
        INDENT_IN_LINES * m_defaultHeight * (static_cast<f32>(m_state.indentLevel) - static_cast<f32>(oldLevel));
    m_flow.left += indent;
    if (m_isLineBegun) m_offset.x = std::max(0.0f, m_offset.x - indent);  // the line goes on where it was
}

void CMarkup::AddTag(const Tag& tag) {
    if (tag.isOpening) {
        // The bullet is placed before the tag counts, so m_flow.left is still the edge without the
        // new indent.
        if (tag.token == TAG_LI) AddBullet(tag);
        m_tags.Add(tag);
        UpdateState();
        return;
    }
    if (tag.isClosing) {
        // The newest open tag of the kind is closed, even if others were opened after it. An end
        // without a beginning changes nothing.
        for (u32 index = m_tags.Count(); index--;) {
            if (m_tags[index].token != tag.token) continue;
            m_tags.DeleteOrdered(index);
            UpdateState();
            return;
        }
        return;
    }
    switch (tag.token) {
        case TAG_BR:
            EndLine(m_line);
            break;
        case TAG_BRX:
            EndLine(FramePixelCeil(1.5f * m_line));
            break;
        case TAG_P:
            EndLine(2 * m_line);
            break;
        case TAG_IMG:
            MarkupTagImage(tag);
            break;
        case TAG_QUOTE:
            m_quoted = tag.specified & PARAM_VALUE ? tag.value : ALL_CHARS;
            break;
        default:
            ASSERT_SWITCH(tag.token);
    }
}

// ---- Images ----

void CMarkup::ShowImage(HGrMaterial material, const Rect4f& rect, Size2f artSize, Coord2f viewPos, Size2f viewSize) {
    // The view becomes a fraction of the artwork: a view of 32 by 32 at (32, 0) in art of 64 by 64
    // gives a size of 0.5 and an origin of (0.5, 0).
    OnImage(m_state, {material,
                      rect,
                      {viewSize.width / artSize.width, viewSize.height / artSize.height},
                      {viewPos.x / artSize.width, viewPos.y / artSize.height}});
}

void CMarkup::AddBullet(const Tag& tag) {
    // The line ends even in a pass without images, so that every pass breaks its lines alike.
    EndLineIfBegun();
    if (!m_wantsImages || !m_bullet.material) return;
    const Size2f size = tag.specified & PARAM_SIZE ? tag.size : m_bullet.viewSize;
    // The bullet's right edge is 2.5 default heights in and the text starts at 3. With a height of
    // 16 and no offset, that is 40 and 48.
    const f32 right = m_flow.left + (INDENT_IN_LINES - BULLET_DISTANCE_IN_LINES) * m_defaultHeight + m_bullet.offset.x;
    const f32 top = m_flow.top + m_bullet.offset.y;
    ShowImage(m_bullet.material, {right - size.width, top - size.height, right, top}, m_bullet.artSize,
              m_bullet.viewPos, m_bullet.viewSize);
}

bool CMarkup::HasImage(const Tag& tag) const {
    // An index goes before a file ID when a tag has both; OpenImage chooses in the same order.
    if (tag.specified & PARAM_VALUE) {
        const u32 count = static_cast<u32>(m_images.size());
        if (tag.value < count) return true;
        Report(
            "CtlTextMl::MarkupTagImage() ERROR: The image index of an image tag is %u, but only %u image filenames "
            "have been specified (max image index = %u). Context: \"%s\".",
            tag.value, count, count ? count - 1 : 0, tag.context);
        return false;
    }
    if (!(tag.specified & PARAM_FILE_ID)) {
        Report(
            "CtlTextMl::MarkupTagImage() ERROR: Either the image index or file ID of an image tag must be specified. "
            "Examples: \"img=3\" or \"img fileId=1337\". Context: \"%s\".",
            tag.context);
        return false;
    }
    if (tag.fileId && FileExistsId({}, tag.fileId, 0)) return true;
    Report(
        "CtlTextMl::MarkupTagImage() ERROR: The image file specified using file ID %u does not exist in this client's "
        "archive. Context: \"%s\".",
        tag.fileId, tag.context);
    return false;
}

HGrMaterial CMarkup::OpenImage(const Tag& tag) const {
    // HasImage must have accepted the tag, as the index is not checked again. The duplicate lets
    // the caller close the result without closing the handle in m_images.
    if (tag.specified & PARAM_VALUE) return HandleDuplicate(m_images[tag.value]);
    char16_t path[4];
    FileIdToPath(tag.fileId, path);
    return CreateMaterial(path, IMAGE_TEXTURE_FLAGS);
}

void CMarkup::MarkupTagImage(const Tag& tag) {
    const bool hasArtSize = tag.specified & PARAM_ART_SIZE, hasViewSize = tag.specified & PARAM_VIEW_SIZE;
    if (hasViewSize && !hasArtSize)
        Report(
            "CtlTextMl::MarkupTagImage() WARNING: It does not make sense to specify a view size without also "
            "specifying the artwork size. Context: \"%s\".",
            tag.context);
    if (tag.specified & PARAM_VALUE && tag.specified & PARAM_FILE_ID)
        Report(
            "CtlTextMl::MarkupTagImage() WARNING: It does not make sense to specify both an image index and a file ID. "
            "Only one will be used. Context: \"%s\".",
            tag.context);
    // The checks come before the first change to the flow, so a refused picture does not even end
    // the line.
    if (!HasImage(tag)) return;
    if (!(tag.specified & PARAM_SIZE)) {
        Report(
            "CtlTextMl::MarkupTagImage() ERROR: The placement size of an image tag must be specified. Example: "
            "\"size=(32,32)\" Context: \"%s\".",
            tag.context);
        return;
    }
    // Missing sizes are replaced by the placement size. A tag with nothing but "size=" thus shows
    // its whole artwork once.
    const Size2f size = tag.size, artSize = hasArtSize ? tag.artSize : size,
                 viewSize = hasViewSize ? tag.viewSize : size;
    if (std::min({size.width, size.height, artSize.width, artSize.height, viewSize.width, viewSize.height}) <= 0) {
        Report(
            "CtlTextMl::MarkupTagImage() ERROR: All size parameters must have dimensions greater than zero. Context: "
            "\"%s\".",
            tag.context);
        return;
    }

    EndLineIfBegun(m_gap);
    Rect4f rect{m_flow.left, m_flow.top - size.height, 0, m_flow.top};
    if (tag.align == ALIGN_CENTER)
        rect.left = (m_flow.left + m_flow.right - size.width) / 2;
    else if (tag.align == ALIGN_RIGHT)
        rect.left = m_flow.right - size.width;
    rect.right = rect.left + size.width;
    // Only the drawing depends on the kind of pass; the room is taken either way.
    if (m_wantsImages) {
        const HGrMaterial material = OpenImage(tag);
        ShowImage(material, rect, artSize, tag.viewPos, viewSize);
        HandleClose(material);
    }
    // The picture counts with its width and not with its position: one of 50 at the right of a
    // free width of 200 needs 50. This must precede the narrowing below, which would count it
    // twice.
    Grow(m_flow.left + size.width + m_rect.right - m_flow.right, rect.bottom);

    // These pictures have no text beside them, so the flow goes on below and nothing is kept in
    // m_floats.
    if (tag.align == ALIGN_CENTER || tag.consumeHeight) {
        m_flow.top = rect.bottom;
        return;
    }
    const bool isLeft = tag.align == ALIGN_LEFT;
    if (isLeft)
        m_flow.left = rect.right;
    else
        m_flow.right = rect.left;
    m_flow.bottom = std::max(m_flow.bottom, rect.bottom);
    m_floats.Add({rect, isLeft, tag.textFlow != 0});
}

}  // namespace CtlTextMl
