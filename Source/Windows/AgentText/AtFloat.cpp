/*
 * Floating texts, signed numbers and text models start at an agent, rise, fade and destroy their
 * own frames. A floater takes its fields from the creation message, gets a box, and steps clear of
 * those in s_floaters. Only then does Begin link it into that list and subscribe it to the render
 * ticks that move and fade it. The plain text follows a Curve, while the model kinds share
 * CAtModelFloat and read scale, opacity and rise from a Spline. AtModelNumberInit has to run
 * before a number is created, because numbers use the shared materials and icon list.
 */
#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "Base/Math.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharConstWire.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "Ui/Core/UiIcon.h"
#include "View/AvApi.h"
#include "View/AvUiMsg.h"
#include "Windows/AgentText/AtInternal.h"

// What rises from an agent and fades. A floater steps aside once, when it begins.

namespace {

constexpr i32 CHILD_TEXT = 2;

// Derived classes call StepAside before Begin: the search must not find the floater itself, and
// Begin is what puts it into the list.
class CAtFloater : public CAtBase {
public:
    TLink m_floaterLink;

protected:
    void StepAside(f32 gap);
    void ShiftSideways(f32 way);
    void Begin();
    FrameId CreateText(u32 styles, const char16_t* text, GrColor color, u32 textStyle) const;
};
TList<CAtFloater> s_floaters{&CAtFloater::m_floaterLink};
// Side of the latest StepAside, true for left. It flips even when nothing was in the way.
bool s_goesLeft;

void CAtFloater::ShiftSideways(f32 way) {
    // The box moves at once for the next overlap test, and the offset keeps the same step for
    // later updates.
    Shift({way, 0});
    m_offset.x += way;
}

// One goes to the left, the next one to the right.
void CAtFloater::StepAside(f32 gap) {
    s_goesLeft = !s_goesLeft;
    const f32 side = s_goesLeft ? -1 : 1;
    bool hasMoved = false;
    for (const CAtFloater* other = s_floaters.Head(); other;) {
        const bool isInTheWay = AtOverlap(m_box, other->m_box);
        // Going left, a box from 10 to 50 against one from 30 to 70 moves by 20, so its right edge
        // lands on 30 and they only touch. Going right, the same pair takes two rounds, by 20 and
        // then by 40, until the box begins at 70.
        if (isInTheWay) ShiftSideways(side * (m_box.right - other->m_box.left));
        hasMoved |= isInTheWay;
        // A step may land on a floater that was already passed, so the search starts again from
        // the head. It ends after a full pass without an overlap.
        other = isInTheWay ? s_floaters.Head() : s_floaters.Next(other);
    }
    // The gap enters the offset alone, so m_box doesn't contain it until the box is computed
    // again.
    if (hasMoved) m_offset.x += side * gap;
}

void CAtFloater::Begin() {
    Move();
    Hide();
    Subscribe({FRAME_MSG_RENDER_BEGIN});  // a text has to be decoded first
    s_floaters.Link(this);
    FrameEnable(m_frameId, false);
}

// Joins the caller's styles with the common ones. The child gets the code CHILD_TEXT, by which a
// layout handler can find it again, so a floater has room for one such text.
FrameId CAtFloater::CreateText(u32 styles, const char16_t* text, GrColor color, u32 textStyle) const {
    styles |= CTLTEXT_STYLE_MODEL | CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_CENTER | FRAME_STYLE_PARENT_SIZE;
    const FrameId child = FrameCreate(m_frameId, styles, CHILD_TEXT, CtlTextProc);
    CtlTextSetColor(child, &color);
    CtlTextSetCodedText(child, text);
    CtlTextSetFlags(child, GR_TEXT_SHADOW_DOWN_RIGHT);
    FrameSetTextStyle(child, static_cast<i32>(textStyle));
    return child;
}

// ---- A plain text ----

class CAtFloat final : public CAtFloater {
public:
    void OnFrameCreate(FrameParam createParam) override {
        constexpr f32 GAP = 4;
        const auto& record = UiMsgAs<UiMsgAgentFloatText>(createParam);
        m_agent = record.agentId;
        m_color = record.color;
        // Any nonzero curve in the record picks the first, faster entry.
        m_curve = CURVES[record.curve ? 0 : 1];
        m_offset.y = START;
        m_text = CreateText(FRAME_STYLE_FILL, record.text, record.color, record.textStyle);
        SetFlags(AT_FLAG_OVER_HEAD, true);
        // The box has to be computed from the agent and the starting offset before StepAside can
        // compare it with others.
        Update();
        Move();
        StepAside(GAP);
        Begin();
    }

    // Until the child exists m_text is 0, and the size is left as it came.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        if (m_text) *measure.size = FrameMeasure(m_text, measure.maxSize);
    }

    void OnFrameRenderBegin(const FrameMsgRenderBegin& msg) override {
        m_offset.y += m_curve.speed * msg.elapsed;
        // The part of the way already covered, from 0 at START to 1 after the full distance.
        const f32 part = (m_offset.y - START) / m_curve.distance;
        if (part > 1) return FrameDestroy(m_frameId);
        // The smallest of three values wins: the ramp up, the ramp down and 1. On the first curve
        // at part 0.7 the ramp down gives 0.3 / 0.5 = 0.6, hence an alpha of 153.
        const f32 opacity = std::min({part / m_curve.fadeIn, (1 - part) / (1 - m_curve.fadeOut), 1.0f});
        // Alpha sits in the top byte, and the mask keeps the record's colour below it.
        m_color = (m_color & 0xFFFFFF) | MathRoundToUnsigned(opacity * 255) << 24;
        CtlTextSetModelColor(m_text, &m_color);
        Update();
        Move();
    }

private:
    struct Curve {
        f32 distance, speed;
        f32 fadeIn, fadeOut;  // parts of the way
    };
    // The first curve lasts 50 / 40 = 1.25 seconds, the second 50 / 25 = 2 seconds.
    static constexpr Curve CURVES[] = {{50, 40, 0.05f, 0.5f}, {50, 25, 0.25f, 0.75f}};
    static constexpr f32 START = -15;

    FrameId m_text = 0;
    GrColor m_color = 0;
    Curve m_curve = {};
};

// ---- A model that grows, rises and fades ----

struct Spline {
    // Scale and rise are multiplied by the floater's base scale when they are read, opacity is
    // not.
    AtTrack scale, opacity, rise;
};
constexpr f32 SPLINE_SECONDS = 1.25f;
// A track with a single key yields that value at every time.
constexpr AtKey STEADY[] = {{0, 0.757401f}};
constexpr AtKey POP[] = {{0, 0.757401f}, {0.07879f, 1.230104f}, {0.248886f, 0.88414f}};
constexpr AtKey GROW[] = {{0, 0.432134f}, {0.218691f, 0.757401f}};
// It starts just above 0 because an opacity of 0 destroys the floater, which would otherwise end
// on its first tick.
constexpr AtKey SWELL[] = {{0, 0.001f},    {0.200865f, 0.37137f}, {0.424039f, 1},
                           {0.837391f, 1}, {1.080876f, 0.37137f}, {SPLINE_SECONDS, 0}};
constexpr AtKey LAST[] = {{0, 1}, {1.12f, 1}, {SPLINE_SECONDS, 0}};
constexpr AtKey RISE[] = {{0, 42.102146f}, {SPLINE_SECONDS, 150}};
constexpr AtKey STAY[] = {{0, 22.102146f}};
constexpr Spline SPLINE_GAIN = {{STEADY, true}, {SWELL, true}, {RISE, false}};
constexpr Spline SPLINE_LOSS = {{POP, true}, {LAST, true}, {RISE, true}};
constexpr Spline SPLINE_TEXT = {{GROW, false}, {LAST, false}, {STAY, false}};

class CAtModelFloat : public CAtFloater {
public:
    ~CAtModelFloat() override { HandleCloseSafe(m_model); }

    // Takes the size from GetSize instead of measuring the frame, and leaves the box alone while
    // the anchor is hidden.
    void Update() override {
        if (ComputeAnchor()) UpdateWithSize(GetSize());
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = GetSize(); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (m_model && draw.layers & 1 << FRAME_SELECTION_LAYER)
            FrameAddModels(m_frameId, {&m_model, 1}, FRAME_SELECTION_LAYER);
    }
    void OnFrameRenderBegin(const FrameMsgRenderBegin& msg) override;

protected:
    void Launch(const Spline& spline);
    // Uses the base scale only, so the box keeps its size while the spline makes the model swell
    // and shrink.
    Size2f GetSize() const { return {m_size.width * m_baseScale, m_size.height * m_baseScale}; }

    HGrModel m_model;
    Size2f m_size = {};     // of all that it shows, before any scale
    Coord2f m_middle = {};  // of the model, around which it grows
    f32 m_roomBelow = 0;    // for a text under the model

private:
    void PlaceModel(f32 scale);

    const Spline* m_spline = nullptr;
    f32 m_baseOffset = 0;
    f32 m_baseScale = 1;
    f32 m_time = 0;
};

// Scaling happens between two translations, so m_middle stays in the centre of the box's width at
// any scale. The room below isn't scaled, because the text in it isn't either.
void CAtModelFloat::PlaceModel(f32 scale) {
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {GetSize().width / 2, m_roomBelow + m_middle.y * m_baseScale, 0});
    GrTransformScale(GR_TRANSFORM_WORLD, scale);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {-m_middle.x, -m_middle.y, 0});
    GrModelSetTransform(m_model, 0);
    // The world transform is shared state, so it is put back to identity once the model has taken
    // its copy of the placement.
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
}

// Needs m_size, m_middle and m_roomBelow to be final, since the base scale, the box and the side
// step are all worked out here, once.
void CAtModelFloat::Launch(const Spline& spline) {
    constexpr f32 TINY = 0.0025f, SMALLEST = 0.5f, GAP = 10;
    m_spline = &spline;
    // A setting of 0 gives 0.7, 50 gives 1.1 and 100 gives 1.5.
    const f32 wish = static_cast<f32>(PrefGetValue(PREF_VALUE_FLOATER_SCALE)) / 100 * 0.8f + 0.7f;
    // Falls with the squared distance: 1.1 at the camera, 1 at a square of 1000000, 0.8 at
    // 3000000. Without a valid agent it is 1.
    const f32 nearness = AvValidate(m_agent) ? 1.1f - GetCameraDistanceSq() / 3000000 * 0.3f : 1;
    // An interface scale above 1 is divided out again, one below 1 has no effect. The result never
    // drops under SMALLEST, however far the agent is.
    m_baseScale = std::max(std::min(1.0f, 1 / FrameGetInterfaceScale()) * wish * nearness, SMALLEST);
    // Gives the model a transform before the first tick sets the real scale. It reads m_baseScale,
    // so it has to follow the line above.
    PlaceModel(TINY);
    SetFlags(AT_FLAG_AT_CHEST, true);
    FrameInvalidateSize(m_frameId);
    Update();
    Move();
    // When the only other floater still has an all-zero box there is no place to compare with, so
    // the new one moves right by its whole width plus the gap, without flipping the side.
    const CAtFloater* const first = s_floaters.Head();
    if (first && first == s_floaters.Tail() && first->GetBox() == Rect4f{})
        ShiftSideways(GetSize().width + GAP);
    else if (first)
        StepAside(GAP);
    // The rise of each tick is added to this height, not to the previous tick's, so nothing
    // accumulates.
    m_baseOffset = m_offset.y;
    Begin();
}

void CAtModelFloat::OnFrameRenderBegin(const FrameMsgRenderBegin& msg) {
    m_time += msg.elapsed;
    const f32 scale = m_spline->scale.Evaluate(m_time) * m_baseScale;
    // A smooth track can overshoot its keys. Halfway between the two keys of 1 in SWELL it gives
    // about 1.08, hence the cap.
    const f32 opacity = std::min(m_spline->opacity.Evaluate(m_time), 1.0f);
    // Whichever comes first ends the floater: the time, a vanished scale or a vanished opacity.
    if (m_time >= SPLINE_SECONDS || scale <= 0 || opacity <= 0) return FrameDestroy(m_frameId);
    m_offset.y = m_baseOffset + m_spline->rise.Evaluate(m_time) * m_baseScale;
    FrameSetOpacity(m_frameId, opacity);
    PlaceModel(scale);
    Update();
    Move();
}

// ---- A number ----

enum ENumberLook : u32 { LOOK_GAIN, LOOK_KIND_2, LOOK_OTHER_KINDS, LOOK_LOSS_BY_FOE, LOOK_LOSS_BY_FRIEND, LOOKS };
// Indexed by ENumberLook and shared by all numbers, so a floater must not close them.
HGrMaterial s_numberMaterials[LOOKS];
HFrameImageList s_skillIcons;

// Glyph quads are twice as wide as the step between them, so neighbours overlap by half.
constexpr f32 GLYPH_SIZE = 32, GLYPH_STEP = 16;
struct Quad {
    f32 left;
    Coord2f texOrigin;  // its upper left corner
    Size2f texSize;
};
// Builds one geoset with four vertices and two triangles for each quad, every quad GLYPH_SIZE wide
// and high.
HGrGeoset CreateQuads(std::span<const Quad> quads) {
    struct Vertex {
        Coord3f position;
        Coord2f uv;
    };
    std::vector<Vertex> vertices;
    std::vector<u16> indices;
    for (const Quad& quad : quads) {
        // The indices go in before this quad's vertices, so vertices.size() is still the number of
        // its first corner.
        for (const u32 corner : {0, 1, 2, 2, 1, 3})
            indices.push_back(static_cast<u16>(vertices.size() + corner));
        // Corners come out as lower left, upper left, lower right, upper right. The texture runs
        // downwards while y runs upwards, hence 1 - y.
        for (const f32 x : {0.0f, 1.0f})
            for (const f32 y : {0.0f, 1.0f})
                vertices.push_back({{quad.left + x * GLYPH_SIZE, y * GLYPH_SIZE, 0},
                                    quad.texOrigin + Coord2f{x * quad.texSize.width, (1 - y) * quad.texSize.height}});
    }
    return GrGeosetCreate(static_cast<u32>(vertices.size()), GR_FVF_POSITION | GR_FVF_TEXCOORDS(1), vertices.data(),
                          static_cast<u32>(indices.size()), indices.data());
}

// An agent that is no longer valid counts as a foe.
bool IsFriend(u32 agentId) {
    return AvValidate(agentId) && AvGetAllegiance(agentId) != CHAR_ALLEGIANCE_ENEMY;
}

ENumberLook GetLook(const UiMsgAgentFloatNumber& record) {
    // A nonzero kind decides before the points do. With kind 0, zero points get a loss look.
    if (record.kind) return record.kind == 2 ? LOOK_KIND_2 : LOOK_OTHER_KINDS;
    return record.points > 0 ? LOOK_GAIN : IsFriend(record.source) ? LOOK_LOSS_BY_FRIEND : LOOK_LOSS_BY_FOE;
}

class CAtModelNumber final : public CAtModelFloat {
public:
    ~CAtModelNumber() override {
        // Only a number with an icon has taken a place in the shared list.
        if (m_skillImage != NO_IMAGE) FrameImageListFreeIndex(s_skillIcons, m_skillImage);
    }

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 MODE_ICON = 1, MODE_NAME = 2;
        const auto& record = UiMsgAs<UiMsgAgentFloatNumber>(createParam);
        m_agent = record.agentId;
        m_offset.y = -NAME_ROOM;
        BuildModel(record, record.mode == MODE_ICON ? record.skill : 0);
        // The name widens the box that BuildModel has measured, and Launch needs the final box, so
        // the three keep this order.
        if (record.skill && record.mode == MODE_NAME) AddName(record);
        Launch(record.points > 0 ? SPLINE_GAIN : SPLINE_LOSS);
    }

    // The name keeps its size, whatever the scale of the number.
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const FrameId name = Child(CHILD_TEXT);
        if (name) FrameMove(name, {(layout.size.width - FrameMeasure(name, {}).width) / 2, 0});
    }

private:
    // Lays out the glyphs from left to right, with m_size.width as the pen, then the icon if there
    // is one.
    void BuildModel(const UiMsgAgentFloatNumber& record, u32 iconSkill) {
        constexpr u32 COLUMNS = 4;
        constexpr f32 CELL = 1.0f / COLUMNS, ICON_GAP = 10, ROOM_TO_GROW = 1.25f;
        std::vector<Quad> quads;
        for (const u8 glyph : AtGetNumberGlyphs(record.points)) {
            // Glyph 11, the plus, lies in column 3 and row 2, so its texture origin is 0.75, 0.5.
            const Coord2f cell = {static_cast<f32>(glyph % COLUMNS), static_cast<f32>(glyph / COLUMNS)};
            // Half of the overlap hangs out on the left: for +25 the quads begin at -8, 8 and 24,
            // and the width becomes 48.
            quads.push_back({m_size.width - (GLYPH_SIZE - GLYPH_STEP) / 2, cell * CELL, {CELL, CELL}});
            m_size.width += GLYPH_STEP;
        }
        HGrGeoset geosets[2] = {CreateQuads(quads)};
        HGrMaterial materials[2] = {s_numberMaterials[GetLook(record)]};
        if (iconSkill) {
            m_skillImage = FrameImageListAllocIndex(s_skillIcons);
            UiIconSetSkill(s_skillIcons, m_skillImage, iconSkill, 0);
            // After a width of 48 the icon begins at 58 and the width grows to 90. Its texture
            // place is filled in by the next call.
            Quad icon = {m_size.width + ICON_GAP, {}, {}};
            materials[1] = FrameImageListGetImage(s_skillIcons, m_skillImage, &icon.texSize, &icon.texOrigin);
            geosets[1] = CreateQuads({&icon, 1});
            m_size.width += ICON_GAP + GLYPH_SIZE;
        }
        m_size.height = GLYPH_SIZE + NAME_ROOM;
        // Taken before the width gets its extra room, so it is the true centre of the glyphs: 24
        // for a width of 48, which then becomes 60.
        m_middle = {m_size.width / 2, GLYPH_SIZE / 2};
        m_size.width *= ROOM_TO_GROW;
        m_model = GrModelCreate(iconSkill ? 2 : 1, geosets, materials);
        // The first material belongs to s_numberMaterials and stays open. Without an icon the
        // second geoset and material are empty, hence the tolerant calls.
        HandleClose(geosets[0]);
        HandleCloseSafe(geosets[1]);
        HandleCloseSafe(materials[1]);
    }

    void AddName(const UiMsgAgentFloatNumber& record) {
        constexpr GrColor BY_FRIEND = 0xFFFFFF00, BY_FOE = 0xFFFF8080;
        const FrameId name = CreateText(FRAME_STYLE_PARENT_LAYOUT, record.name,
                                        IsFriend(record.source) ? BY_FRIEND : BY_FOE, record.textStyle);
        const Size2f size = FrameMeasure(name, {});
        // m_middle needs no change, since PlaceModel centres the number in whatever width results
        // here.
        m_size = {std::max(m_size.width, size.width), m_size.height + size.height};
        m_roomBelow = NAME_ROOM;
    }

    static constexpr u32 NO_IMAGE = ~0u;
    static constexpr f32 NAME_ROOM = 20;
    u32 m_skillImage = NO_IMAGE;
};

// ---- A text as a model ----

class CAtModelText final : public CAtModelFloat {
public:
    void OnFrameCreate(FrameParam createParam) override {
        const auto& record = UiMsgAs<UiMsgAgentFloatModelText>(createParam);
        m_agent = record.agentId;
        m_color = record.color;
        FrameSetTextStyle(m_frameId, static_cast<i32>(record.textStyle));
        FrameDecodeText(m_frameId, record.text, 0);
    }

    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        // The model is built once; a later ready message would otherwise replace it and launch the
        // floater again.
        if (!ready.text || m_model) return;
        // Allows a full glyph square per character, so ten characters may take 320 by 32.
        const Rect4f room = {0, 0, GLYPH_SIZE * static_cast<f32>(std::u16string_view(ready.text).size()), GLYPH_SIZE};
        m_size = FrameMeasureText(m_frameId, ready.text, STR_ALL, room, FRAME_TEXT_ALIGN_CENTER,
                                  FRAME_TEXT_STYLE_DEFAULT, 0);
        TArray<HGrModel> models;
        FrameBuildText(m_frameId, ready.text, STR_ALL, {0, 0, m_size.width, m_size.height}, FRAME_TEXT_ALIGN_CENTER,
                       FRAME_TEXT_STYLE_DEFAULT, GR_TEXT_HALO, m_color, nullptr, &models);
        if (models.IsEmpty()) return FrameDestroy(m_frameId);
        // Keeps a handle of its own to the first model, so the loop below can close the whole
        // array.
        m_model = HandleDuplicate(models[0]);
        for (const HGrModel model : models)
            HandleClose(model);
        m_middle = {m_size.width / 2, m_size.height / 2};
        Redraw();
        // The floater starts moving only here, as its size is unknown until the text is decoded.
        Launch(SPLINE_TEXT);
    }

private:
    GrColor m_color = 0;
};

}  // namespace

// Keys must be sorted by time. Before the first key and after the last one the nearest value
// holds, and an empty track gives 0.
f32 AtTrack::Evaluate(f32 time) const {
    if (keys.empty()) return 0;
    const std::size_t next =
        static_cast<std::size_t>(std::ranges::lower_bound(keys, time, {}, &AtKey::time) - keys.begin());
    if (next == keys.size()) return keys.back().value;
    if (!next) return keys[0].value;
    // The key before lies strictly earlier than time and the next one doesn't, so the divisor is
    // never 0.
    const f32 f = (time - keys[next - 1].time) / (keys[next].time - keys[next - 1].time);
    const f32 p1 = keys[next - 1].value, p2 = keys[next].value;
    // RISE read this way at 0.625 seconds is halfway from 42.1 to 150, about 96.
    if (!isSmooth) return p1 + f * (p2 - p1);
    // At either end the outer neighbour is missing, and the end key stands in for it.
    const f32 p0 = keys[next > 1 ? next - 2 : 0].value, p3 = keys[std::min(next + 1, keys.size() - 1)].value;
    // A Catmull-Rom curve, which passes through p1 at f = 0 and p2 at f = 1.
    return p1 + f * ((p2 - p0) / 2 + f * (p0 + 2 * p2 - (p3 + 5 * p1) / 2 + f * (p3 + 3 * p1 - p0 - 3 * p2) / 2));
}

// Digits are their own glyph numbers and the sign comes first: -120 becomes 10, 1, 2, 0. Zero is a
// single digit without a sign.
std::vector<u8> AtGetNumberGlyphs(i32 value) {
    constexpr u32 DIGITS_MAX = 5;
    if (!value) return {u8{0}};
    std::vector<u8> glyphs;
    // The wider type lets the smallest i32 be negated without overflow.
    for (i64 rest = std::abs(i64{value}); rest && glyphs.size() < DIGITS_MAX; rest /= 10)
        glyphs.push_back(static_cast<u8>(rest % 10));
    glyphs.push_back(value < 0 ? FLOATER_MINUS : FLOATER_PLUS);
    std::ranges::reverse(glyphs);
    return glyphs;
}

void AtModelNumberInit() {
    // In the order of ENumberLook, which indexes the materials made from them.
    constexpr u32 FILES[LOOKS] = {265565, 265566, 265569, 265567, 265568};
    constexpr u32 OP = GR_TEXOP_BLEND, FLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    s_goesLeft = false;
    s_skillIcons = UiIconCreateImageList(1, true);
    for (u32 look = 0; look < LOOKS; ++look) {
        const HGrTexture texture =
            GrTextureCreateFromFile(ConstFileName(FILES[look]), GR_TEXTURE_KEEP_RESIDENT | GR_TEXTURE_FULL_DETAIL);
        s_numberMaterials[look] =
            GrMaterialCreate(1, &texture, &OP, &FLAGS, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_TRANSLUCENT);
        HandleClose(texture);
    }
}

// Floaters with an icon give their place back to s_skillIcons when destroyed, so they have to be
// gone before this runs.
void AtModelNumberShutdown() {
    for (HGrMaterial& material : s_numberMaterials)
        HandleClose(std::exchange(material, {}));
    HandleClose(std::exchange(s_skillIcons, {}));
}

u32 AtFloatProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtFloat>(hdr, msg, out);
}
u32 AtModelNumberProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtModelNumber>(hdr, msg, out);
}
u32 AtModelTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtModelText>(hdr, msg, out);
}
