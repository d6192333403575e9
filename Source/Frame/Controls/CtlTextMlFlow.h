#pragma once
#include <span>

#include "Frame/Controls/CtlTextMlTag.h"

// Lays out a marked-up text: lines of text that flow around pictures, with lists and changes of style. What becomes of
// the pieces is up to the classes that derive from CMarkup; each pass over a text is one object.

namespace CtlTextMl {

struct State {  // that the tags around a piece of text add up to
    bool isInAnchor = false;
    u32 anchorId = 0xFFFFFFFF;
    GrColor anchorColor = 0xFF64BEEB;
    GrColor hoverColor = 0xFF78D2FF;
    u32 anchorFlags = 0x100;  // EGrTextFlag of links
    std::u16string_view anchorText;
    GrColor textColor = 0;  // 0: the text style's
    u32 textFlags = 0;      // EGrTextFlag
    i32 textStyle = FRAME_TEXT_STYLE_DEFAULT;
    u32 indentLevel = 0;
};

struct Image {
    HGrMaterial material;
    Rect4f rect;
    Size2f texSize;
    Coord2f texOrigin;
};

struct Bullet {
    HGrMaterial material;  // null: lists have none
    Size2f artSize;
    Coord2f viewPos;
    Size2f viewSize;
    Coord2f offset;
};

constexpr u32 BULLET_TEXTURE_FLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
constexpr u32 IMAGE_TEXTURE_FLAGS =
    BULLET_TEXTURE_FLAGS | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
HGrMaterial CreateMaterial(const char16_t* artFile, u32 texFlags);

class CMarkup {
public:
    CMarkup(FrameId frameId, const State& base, const Bullet& bullet, std::span<const HGrMaterial> images,
            bool wantsImages);
    CMarkup(const CMarkup&) = delete;
    CMarkup& operator=(const CMarkup&) = delete;

    // Answers the room that was used, from the upper left corner of the rectangle.
    Size2f Markup(const char16_t* text, const Rect4f& rect);

protected:
    ~CMarkup() = default;
    // Lays out as much of the characters as fits and fills in the `params`: bounds, chars and offset.
    virtual void OnSnippet(const State& state, const char16_t* text, u32 chars, const Rect4f& rect,
                           FrameTextParams* params) = 0;
    virtual void OnImage(const State&, const Image&) {}  // only for a pass that wants them

    const FrameId m_frameId;

private:
    struct Float {  // a picture with text beside it
        Rect4f rect;
        bool isLeft;
        bool flows;  // the text takes the whole width again below it
    };

    u32 AddText(const char16_t* text);
    void AddTag(const Tag& tag);
    void AddBullet(const Tag& tag);
    void MarkupTagImage(const Tag& tag);
    bool HasImage(const Tag& tag) const;
    HGrMaterial OpenImage(const Tag& tag) const;
    void ShowImage(HGrMaterial material, const Rect4f& rect, Size2f artSize, Coord2f viewPos, Size2f viewSize);

    f32 GetLineHeight() const;
    void EndLine(f32 height);
    void EndLineIfBegun(f32 gap = 0);
    void UpdateState();
    bool UpdateFloats(bool endsLine);
    void Grow(f32 right, f32 bottom);

    const State m_base;
    const Bullet m_bullet;
    const std::span<const HGrMaterial> m_images;
    const bool m_wantsImages;
    const f32 m_defaultHeight;
    const f32 m_gap;  // between two lines

    State m_state;
    TArray<Tag> m_tags;  // that are open, the oldest first
    TArray<Float> m_floats;
    Rect4f m_rect;
    Rect4f m_flow;     // where the text goes
    Coord2f m_offset;  // from its upper left corner to where the text goes on
    f32 m_line = 0;    // height
    bool m_isLineBegun = false;
    bool m_isFull = false;
    u32 m_quoted = 0;               // characters that are no markup
    f32 m_right = 0, m_bottom = 0;  // of everything so far
};

}  // namespace CtlTextMl
