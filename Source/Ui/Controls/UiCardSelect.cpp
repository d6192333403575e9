#include "Ui/Controls/UiCardSelect.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Base/Key.h"
#include "Base/Math.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/GrImage.h"
#include "Text/ConstFile.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiLanguage.h"

namespace {

constexpr u32 NO_CARD = 0xFFFFFFFF;
constexpr u32 SOUND_HOVER = 175324, SOUND_APPEAR = 175326, SOUND_SELECT = 175330;

// ---- The frame around a picture: four corner pieces, which all cards share ----

constexpr u32 CORNERS = 4;  // top left and right, bottom left and right
constexpr f32 CORNER_INSET = 0.18036f;

struct FrameVertex {
    Coord3f position;
    u32 group;
    Coord3f normal;
    Coord2f texture;
};
static_assert(sizeof(FrameVertex) == 36);

// A moulding that runs along both sides of a corner: four ridges, from the outer edge to the inner one.
HGrGeoset CreateFrameGeoset() {
    struct Ridge {
        f32 inset, z;
        f32 slope;  // of the normal, outwards
    };
    constexpr Ridge RIDGES[] = {
        {0, 0.01f, 0.95f}, {0.005f, -0.012f, 0.6f}, {0.017f, -0.012f, -0.6f}, {0.024f, 0.004f, -0.95f}};
    constexpr f32 OUTER = 0.195f, END = 0.091f;
    std::vector<FrameVertex> vertices;
    std::vector<u16> indices;
    for (u32 corner = 0; corner < CORNERS; ++corner) {
        const f32 sx = corner & 1 ? 1 : -1, sy = corner & 2 ? -1 : 1;
        for (u32 arm = 0; arm < 2; ++arm) {  // along the top or bottom, then along the side
            const u16 first = static_cast<u16>(vertices.size());
            for (const f32 isCorner : {0.0f, 1.0f})
                for (const Ridge& ridge : RIDGES) {
                    const f32 across = OUTER - ridge.inset, along = isCorner ? across : END;
                    const f32 facing = -std::sqrt(1 - ridge.slope * ridge.slope);
                    const Coord2f place = arm ? Coord2f{across, along} : Coord2f{along, across};
                    const Coord2f slope = arm ? Coord2f{ridge.slope, 0} : Coord2f{0, ridge.slope};
                    vertices.push_back({{sx * place.x, sy * place.y, ridge.z},
                                        corner,
                                        {sx * slope.x, sy * slope.y, facing},
                                        {(along - END) / (OUTER - END), ridge.inset / 0.024f}});
                }
            const bool isTurned = (sx * sy > 0) != (arm != 0);
            for (u16 i = 0; i + 1 < static_cast<u16>(arrsize(RIDGES)); ++i) {
                const u16 a = first + i, b = a + 1, c = a + arrsize(RIDGES), d = c + 1;
                if (isTurned)
                    indices.insert(indices.end(), {a, c, b, b, c, d});
                else
                    indices.insert(indices.end(), {a, b, c, b, d, c});
            }
        }
    }
    constexpr u32 GROUPS[CORNERS] = {0, 1, 2, 3};
    return GrGeosetCreateGrouped(static_cast<u32>(vertices.size()),
                                 GR_FVF_POSITION | GR_FVF_GROUP | GR_FVF_NORMAL | GR_FVF_TEXCOORDS(1), vertices.data(),
                                 static_cast<u32>(indices.size()), indices.data(), CORNERS, nullptr, CORNERS, GROUPS);
}

// What shines on the moulding: a soft spot, by where the surface looks.
HGrTexture CreateShineTexture() {
    constexpr u32 SIZE = 32;
    u8** const bits = GrImageAlloc(GR_FORMAT_ARGB8888, {SIZE, SIZE}, 1);
    auto* pixel = reinterpret_cast<GrColor*>(bits[0]);
    const auto toUnit = [](u32 i) { return (static_cast<f32>(i) + 0.5f) * 2 / SIZE - 1; };
    for (u32 y = 0; y < SIZE; ++y)
        for (u32 x = 0; x < SIZE; ++x) {
            const f32 light = std::max(0.0f, 1 - std::hypot(toUnit(x), toUnit(y)));
            *pixel++ = 0xFF000000 | static_cast<u32>(200 * light * light) * 0x010101;
        }
    const HGrTexture texture =
        GrTextureCreate({.bits = bits, .format = GR_FORMAT_ARGB8888, .dims = {SIZE, SIZE}, .levels = 1, .flags = 0});
    GrImageFree(bits);
    return texture;
}

HGrModel CreateFrameModel() {
    constexpr u32 FILE_FRAME = 164307;
    const HGrTexture textures[] = {GrTextureCreateFromFile(ConstFileName(FILE_FRAME), 0), CreateShineTexture()};
    constexpr u32 OPS[] = {GR_TEXOP_LOAD, GR_TEXOP_ADD};
    constexpr u32 FLAGS[] = {0, GR_TEXFLAG_TRANSFORM | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V};
    constexpr i32 ARRAYS[] = {0, GR_TEXARRAY_CAMERA_NORMAL}, TRANSFORMS[] = {0, 0};
    const HGrMaterial material =
        GrMaterialCreate(2, textures, OPS, FLAGS, ARRAYS, TRANSFORMS, GR_MATERIAL_NO_HAZE, GR_SORT_PLAIN);
    const HGrGeoset geoset = CreateFrameGeoset();
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    HandleClose(geoset);
    HandleClose(material);
    HandleClose(textures[0]);
    HandleClose(textures[1]);
    return model;
}

HGrModel s_frameModel;
u32 s_cardCount;  // of all carousels

HGrModel TakeFrameModel() {
    if (!s_cardCount++) s_frameModel = CreateFrameModel();
    return GrModelClone(s_frameModel);
}

void ReleaseFrameModel() {
    ASSERT(s_cardCount);
    if (!--s_cardCount) HandleClose(std::exchange(s_frameModel, {}));
}

// ---- The ring of light around the selected picture ----

HGrModel CreateRingModel(const Rect4f& picture) {
    constexpr f32 INNER = -0.015f, OUTER = 0.0234375f;
    constexpr u32 FILE_LIGHT = 164397, RINGS = 3;
    const f32 perimeter = 2 * (picture.Width() + picture.Height());
    const f32 repeats = std::max(1.0f, std::round(perimeter / 0.6f));
    std::vector<f32> vertices;
    std::vector<u16> indices;
    const Coord2f corners[] = {{picture.left, picture.top},
                               {picture.right, picture.top},
                               {picture.right, picture.bottom},
                               {picture.left, picture.bottom},
                               {picture.left, picture.top}};
    f32 distance = 0;
    for (u32 i = 0; i < arrsize(corners); ++i) {
        if (i) distance += std::fabs(corners[i].x - corners[i - 1].x) + std::fabs(corners[i].y - corners[i - 1].y);
        for (u32 ring = 0; ring < RINGS; ++ring) {
            const f32 offset = ring == 0 ? INNER : ring == 1 ? 0 : OUTER;
            for (const f32 value : {corners[i].x + (corners[i].x < 0 ? -offset : offset),
                                    corners[i].y + (corners[i].y < 0 ? -offset : offset), -0.01f,
                                    distance / perimeter * repeats, static_cast<f32>(ring) / (RINGS - 1)})
                vertices.push_back(value);
        }
        for (u32 ring = 0; i && ring + 1 < RINGS; ++ring) {
            const u16 a = static_cast<u16>((i - 1) * RINGS + ring), b = a + 1, c = a + RINGS, d = c + 1;
            indices.insert(indices.end(), {a, b, c, b, d, c});
        }
    }
    const HGrGeoset geoset = GrGeosetCreate(arrsize(corners) * RINGS, GR_FVF_POSITION | GR_FVF_TEXCOORDS(1),
                                            vertices.data(), static_cast<u32>(indices.size()), indices.data());
    constexpr u32 OP = GR_TEXOP_ADD_ALPHA, FLAGS = GR_TEXFLAG_TRANSFORM | GR_TEXFLAG_CLAMP_V;
    const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(FILE_LIGHT), 0);
    const HGrMaterial material = GrMaterialCreate(
        1, &texture, &OP, &FLAGS, nullptr, nullptr,
        GR_MATERIAL_NO_HAZE | GR_MATERIAL_NO_DEPTH_WRITE | GR_MATERIAL_DISABLE_CULLING, GR_SORT_TRANSLUCENT);
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    HandleClose(texture);
    HandleClose(material);
    HandleClose(geoset);
    return model;
}

// ---- A card ----

struct CardSelectCard {
    CardSelectCard(const Rect4f& picture, const CardSelectCardParams& params)
        : frameModel(TakeFrameModel()), ringModel(CreateRingModel(picture)), isEnabled(params.isEnabled) {
        const UiArtTexCoords texture{params.texFrom,
                                     {params.texTo.x - params.texFrom.x, params.texTo.y - params.texFrom.y}};
        const HGrGeoset quad = UiArtCreateQuad({picture.Width(), picture.Height()}, {&texture, 1});
        pictureModel = GrModelCreate(1, &quad, &params.material);
        HandleClose(quad);
    }
    ~CardSelectCard() {
        ClearCaption();
        HandleClose(frameModel);
        HandleClose(ringModel);
        HandleClose(pictureModel);
        ReleaseFrameModel();
    }
    CardSelectCard(const CardSelectCard&) = delete;
    CardSelectCard& operator=(const CardSelectCard&) = delete;

    void ClearCaption() {
        for (const HGrModel model : captionModels)
            HandleClose(model);
        captionModels.Truncate(0);
    }

    HGrModel frameModel, ringModel, pictureModel;
    bool isEnabled;
    bool hasAppeared = false;
    bool isHovered = false;
    bool isDrawn = false;
    TSmoothDamp<f32> scale{0.1f, 1, 1};
    TSmoothDamp<f32> fadeIn{0.2f, 0, 1};  // from lying to standing
    f32 ringScroll = 0;
    std::u16string codedCaption, caption;  // decoded
    bool isCaptionVertical = false;
    TArray<HGrModel> captionModels;
};

// ---- The row ----

class CUiCardSelect : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override;
    void OnFrameGamepadTarget(Coord2f point, FrameGamepadTarget& target) override;
    void OnFrameKeyDown(const FrameMsgKey& key) override;
    void OnFrameLanguage(const FrameMsgLanguage&) override;
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override;
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override;
    void OnFrameScroll(const FrameMsgMouse& mouse) override;
    void OnFramePrepare(f32 seconds) override;
    void OnFrameRender3d(const FrameMsgRender3d&) override;
    void OnFrameLayout(const FrameMsgLayout& layout) override;
    void OnFrameTextReady(const FrameMsgTextReady& ready) override;

    bool Navigate(const FrameMsgGamepadNavigate& navigate);
    std::optional<u32> OnNavigate(const FrameMsgGamepadNavigate& navigate) {
        return Navigate(navigate) ? std::optional(1u) : std::nullopt;
    }
    void Add(const CardSelectCardParams& params);
    void Clear() {
        m_cards.clear();
        m_selected = NO_CARD;
    }
    void Enable(u32 index, bool enable);
    void EnableCard(u32 index) { Enable(index, true); }
    void DisableCard(u32 index) { Enable(index, false); }
    void Restart();
    void SetCaption(const CardSelectCaption& msg);
    void SetPicture(const CardSelectPicture& picture) {
        ASSERT(picture.index < m_cards.size());
        GrModelSetMaterialAll(m_cards[picture.index]->pictureModel, picture.material);
    }
    u32 GetSelected() const { return m_selected; }
    void SetSelected(u32 index);
    void Select(u32 index, bool isActivated);
    void ScrollIntoView();

    f32 GetPlace(u32 index) const;  // on the arc; 0 to 1 is on the screen
    bool IsVisible(u32 index) const { return IsOnArc(GetPlace(index)); }
    u32 IsCardVisible(u32 index) const { return index < m_cards.size() && IsVisible(index); }
    static bool IsOnArc(f32 place) { return place >= 0 && place <= 1; }
    bool IsAtRest() const { return std::fabs(m_scroll.value - m_scroll.target) < 0.001f; }
    void SetScroll(f32 value) { m_scroll.value = m_scroll.target = value; }
    void LayOutPath(Size2f size);
    void Evaluate(f32 place, Coord3f* position, Coord3f* tangent) const;
    void PlaceCard(CardSelectCard& card, f32 place) const;
    void LimitScroll();
    void BuildCaption(CardSelectCard& card);
    u32 FindCard(Coord2f point) const;  // whose picture lies there
    f32 GetScreenX(f32 place) const;

    // The camera, for as long as the object lives.
    class Camera {
    public:
        explicit Camera(const CUiCardSelect& select);
        ~Camera() {
            GrTransformPop(GR_TRANSFORM_PROJECTION);
            GrTransformPop(GR_TRANSFORM_VIEW);
        }
    };

    CardSelectParams m_params;
    Rect4f m_pictureRect;
    std::vector<std::unique_ptr<CardSelectCard>> m_cards;
    Size2f m_frameSize;
    f32 m_fov = 1.308997f;  // horizontal
    f32 m_viewWidth = 2;
    TArray<Coord3f> m_path;
    Coord2f m_pointer;
    bool m_isGamepadPointer = false;
    TArray<HGrModel> m_renderList;
    u32 m_selected = NO_CARD;
    TSmoothDamp<f32> m_scroll{0.5f};
    u32 m_fadeState = 0;  // the cards begin to come with the third update
    f32 m_fadeClock = 0;
    Size2f m_captionBox;  // of a picture, in the units of the frame

public:
    static constexpr u32 STYLES = FRAME_STYLE_NORMALIZED_INPUT;
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_GAMEPAD_NAVIGATE, &CUiCardSelect::OnNavigate>(),
                                             UiOn<CARD_SELECT_MSG_ADD, &CUiCardSelect::Add>(),
                                             UiOn<CARD_SELECT_MSG_CLEAR, &CUiCardSelect::Clear>(),
                                             UiOn<CARD_SELECT_MSG_DISABLE, &CUiCardSelect::DisableCard>(),
                                             UiOn<CARD_SELECT_MSG_ENABLE, &CUiCardSelect::EnableCard>(),
                                             UiOn<CARD_SELECT_MSG_GET_SELECTED, &CUiCardSelect::GetSelected>(),
                                             UiOn<CARD_SELECT_MSG_IS_VISIBLE, &CUiCardSelect::IsCardVisible>(),
                                             UiOn<CARD_SELECT_MSG_RESTART, &CUiCardSelect::Restart>(),
                                             UiOn<CARD_SELECT_MSG_SELECT, &CUiCardSelect::SetSelected>(),
                                             UiOn<CARD_SELECT_MSG_SET_PICTURE, &CUiCardSelect::SetPicture>(),
                                             UiOn<CARD_SELECT_MSG_SET_CAPTION, &CUiCardSelect::SetCaption>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CUiCardSelect::OnFrameLanguage>(),
                                             UiOn<FRAME_MSG_PREPARE, &CUiCardSelect::OnFramePrepare>()};
};

// ---- Places ----

f32 CUiCardSelect::GetPlace(u32 index) const {
    const f32 steps = static_cast<f32>(m_params.visibleCards - 1);
    return 0.5f + (static_cast<f32>(index) - static_cast<f32>(m_cards.size() - 1) * 0.5f) / steps + m_scroll.value;
}

void CUiCardSelect::LayOutPath(Size2f size) {
    const f32 aspect = size.width / size.height;
    if (2 / aspect <= 1.2f * m_params.cardHeight) {
        m_viewWidth = 1.2f * m_params.cardHeight * aspect;
        m_fov = 2 * std::atan(m_viewWidth * 0.3836635f);
    } else {
        m_viewWidth = 2;
        m_fov = 1.308997f;
    }
    const u32 points = std::max(m_params.visibleCards - 1, 2u);
    const f32 radius = 0.5f * (m_viewWidth + m_params.cardWidth);
    m_path.Truncate(0);
    for (u32 i = 0; i < points; ++i) {
        const f32 angle = MATH_PI * static_cast<f32>(i) / static_cast<f32>(points - 1);
        m_path.Add({-std::cos(angle) * radius, 0,
                    m_params.edgeDepth + std::sin(angle) * radius * (m_params.centerDepth - m_params.edgeDepth)});
    }
}

// A smooth curve through the points.
void CUiCardSelect::Evaluate(f32 place, Coord3f* position, Coord3f* tangent) const {
    ASSERT(place >= 0 && place <= 1);
    const f32 f = static_cast<f32>(m_path.Count() - 1) * place;
    const u32 from = MathFloorToUnsigned(f), to = MathCeilToUnsigned(f);
    ASSERT(to < m_path.Count());
    const Coord3f p0 = m_path[from ? from - 1 : from], p1 = m_path[from], p2 = m_path[to],
                  p3 = m_path[std::min(to + 1, m_path.Count() - 1)];
    const f32 u = f - static_cast<f32>(from);
    const Coord3f a = (p3 - p0 + (p1 - p2) * 3) * 0.5f, b = p0 - p1 * 2.5f + p2 * 2 - p3 * 0.5f, c = (p2 - p0) * 0.5f;
    *position = ((a * u + b) * u + c) * u + p1;
    *tangent = (a * (3 * u) + b * 2) * u + c;
}

CUiCardSelect::Camera::Camera(const CUiCardSelect& select) {
    constexpr f32 DISTANCE = 100;
    const Size2f size = select.m_frameSize;
    const f32 width = std::tan(select.m_fov / 2) * DISTANCE;
    const f32 height = size.width > 0 && size.height > 0 ? width * size.height / size.width : width;
    GrTransformPush(GR_TRANSFORM_PROJECTION);
    GrTransformPush(GR_TRANSFORM_VIEW);
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformFrustum(GR_TRANSFORM_PROJECTION, {-width, -height, width, height}, DISTANCE);
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformLookAt(GR_TRANSFORM_VIEW, {0, 0, -1.3032253f}, {}, {0, 1, 0});
}

Coord2f ToScreen(const Coord3f& point) {
    Coord3f view = point;
    GrTransformPoints(GR_TRANSFORM_VIEW, false, {&view, 1});
    Coord4f clip{view.x, view.y, view.z, 1};
    GrTransformProject({&clip, 1});
    return {clip.x / clip.w, clip.y / clip.w};
}

f32 CUiCardSelect::GetScreenX(f32 place) const {
    Coord3f position, tangent;
    Evaluate(place, &position, &tangent);
    return ToScreen(position).x;
}

void CUiCardSelect::PlaceCard(CardSelectCard& card, f32 place) const {
    constexpr EGrTransform WORLD = GR_TRANSFORM_WORLD, TEXTURE = GR_TRANSFORM_TEXTURE;
    Coord3f position, x;
    Evaluate(place, &position, &x);
    x = MathDot(x, x) < 1e-8f ? Coord3f{1, 0, 0} : MathNormalize(x);
    const Coord3f y{0, 1, 0}, z{x.y * y.z - x.z * y.y, x.z * y.x - x.x * y.z, x.x * y.y - x.y * y.x};
    GrTransformPush(WORLD);
    GrTransformLoadIdentity(WORLD);
    GrTransformMultAxes(WORLD, {x.x, y.x, z.x, position.x}, {x.y, y.y, z.y, position.y}, {x.z, y.z, z.z, position.z});
    GrTransformRotate(WORLD, (card.fadeIn.value - 1) * MATH_PI / 2, {1, 0, 0});
    GrTransformScale(WORLD, card.scale.value);
    GrModelSetTransform(card.ringModel, 0);

    const auto set = [](HGrModel model, u32 index, const Coord3f& offset) {
        GrTransformPush(WORLD);
        GrTransformTranslate(WORLD, offset);
        GrModelSetTransform(model, index);
        GrTransformPop(WORLD);
    };
    const Rect4f& rect = m_pictureRect;
    set(card.pictureModel, 0, {rect.left, rect.bottom, -0.005f});
    for (u32 corner = 0; corner < CORNERS; ++corner)
        set(card.frameModel, corner,
            {corner & 1 ? rect.right - CORNER_INSET : rect.left + CORNER_INSET,
             corner & 2 ? rect.bottom + CORNER_INSET : rect.top - CORNER_INSET, 0});

    if (card.captionModels.Count() && m_captionBox.width > 0) {
        const f32 unit = rect.Width() / m_captionBox.width;
        GrTransformTranslate(WORLD, {0, 0, -0.02f});
        if (card.isCaptionVertical) GrTransformRotate(WORLD, -MATH_PI / 2, {0, 0, 1});
        GrTransformScale(WORLD, unit);
        for (const HGrModel model : card.captionModels)
            GrModelSetTransform(model, 0);
    }
    GrTransformPop(WORLD);

    GrTransformPush(TEXTURE);
    GrTransformLoadIdentity(TEXTURE);
    GrTransformTranslate(TEXTURE, {card.ringScroll, 0, 0});
    GrModelSetTextureTransform(card.ringModel, 0);
    GrTransformLoadIdentity(TEXTURE);
    GrTransformTranslate(TEXTURE, {0.5f, 0.5f, 0});
    GrTransformScale3(TEXTURE, {0.5f, -0.5f, 1});
    GrModelSetTextureTransform(card.frameModel, 0);
    GrTransformPop(TEXTURE);
}

// ---- Captions ----

void CUiCardSelect::BuildCaption(CardSelectCard& card) {
    constexpr GrColor WHITE = 0xFFFFFFFF, GREY = 0xFFA0A0A0;
    card.ClearCaption();
    if (card.caption.empty() || m_captionBox.width <= 0) return;
    // The middle of the picture is the origin; the text stands at its lower edge.
    Size2f box = m_captionBox;
    if (card.isCaptionVertical) std::swap(box.width, box.height);
    FrameBuildText(m_frameId, card.caption.c_str(), static_cast<u32>(card.caption.size()),
                   {-box.width / 2, -0.46875f * box.height, box.width / 2, box.height / 2},
                   FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_BOTTOM, FRAME_TEXT_STYLE_DEFAULT, GR_TEXT_HALO,
                   card.isEnabled ? WHITE : GREY, nullptr, &card.captionModels);
}

void CUiCardSelect::SetCaption(const CardSelectCaption& msg) {
    ASSERT(msg.index < m_cards.size());
    CardSelectCard& card = *m_cards[msg.index];
    card.codedCaption = msg.text;
    card.isCaptionVertical = msg.flags & CARD_SELECT_CAPTION_VERTICAL;
    FrameDecodeText(m_frameId, card.codedCaption.c_str(), msg.index);
}

void CUiCardSelect::OnFrameTextReady(const FrameMsgTextReady& ready) {
    if (ready.tag >= m_cards.size()) return;
    CardSelectCard& card = *m_cards[ready.tag];
    card.caption = ready.text;
    // Chinese is written downwards, a character in each line.
    if (card.isCaptionVertical && UiLanguageGet(LANGUAGE_USE_TEXT) == LANG_CHINESE_SIMPLIFIED) {
        for (std::size_t i = 1; i < card.caption.size(); i += 2)
            card.caption.insert(i, 1, u'\n');
        card.isCaptionVertical = false;
    }
    BuildCaption(card);
}

void CUiCardSelect::OnFrameLanguage(const FrameMsgLanguage&) {
    for (u32 i = 0; i < m_cards.size(); ++i) {
        m_cards[i]->ClearCaption();
        m_cards[i]->caption.clear();
        if (!m_cards[i]->codedCaption.empty()) FrameDecodeText(m_frameId, m_cards[i]->codedCaption.c_str(), i);
    }
}

// ---- Life ----

void CUiCardSelect::OnFrameCreate(FrameParam createParam) {
    m_params = *createParam.As<const CardSelectParams>();
    ASSERT(m_params.visibleCards >= 2);
    const f32 right = m_params.cardWidth / 2 * 0.875f, top = m_params.cardHeight / 2 * 0.875f;
    m_pictureRect = {-right, -top, right, top};
    LayOutPath({1, 1});
    for (const u32 key : {KEY_DOWN, KEY_LEFT, KEY_RIGHT, KEY_UP})
        FrameRegisterKey(m_frameId, key, FRAME_KEY_ANY_MODIFIERS);
    FrameSetGamepadFlags(
        m_frameId, FRAME_GAMEPAD_NAVIGABLE | FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP | FRAME_GAMEPAD_SELF_NAVIGATE,
        0);
    GamepadSetMargin(m_frameId, -40);
    FrameSetMouseFlags(m_frameId, FRAME_MOUSE_SCROLL, 0);
}

void CUiCardSelect::OnFrameLayout(const FrameMsgLayout& layout) {
    m_frameSize = layout.size;
    if (m_frameSize.width <= 0 || m_frameSize.height <= 0) return;
    LayOutPath(m_frameSize);
    const Camera camera(*this);
    const Coord2f from = ToScreen({m_pictureRect.left, m_pictureRect.bottom, m_params.centerDepth});
    const Coord2f to = ToScreen({m_pictureRect.right, m_pictureRect.top, m_params.centerDepth});
    m_captionBox = {(to.x - from.x) * m_frameSize.width / 2 / m_params.textScale,
                    (to.y - from.y) * m_frameSize.height / 2 / m_params.textScale};
    for (const auto& card : m_cards)
        BuildCaption(*card);
}

void CUiCardSelect::Add(const CardSelectCardParams& params) {
    m_cards.push_back(std::make_unique<CardSelectCard>(m_pictureRect, params));
}

void CUiCardSelect::Enable(u32 index, bool enable) {
    if (index >= m_cards.size()) return;
    m_cards[index]->isEnabled = enable;
    BuildCaption(*m_cards[index]);
    if (enable || index != m_selected) return;
    for (u32 step = 1; step < m_cards.size(); ++step) {
        const u32 next = (index + step) % static_cast<u32>(m_cards.size());
        if (m_cards[next]->isEnabled) return Select(next, false);
    }
}

void CUiCardSelect::Restart() {
    m_fadeState = 0;
    m_fadeClock = 0;
    for (const auto& card : m_cards) {
        card->fadeIn.value = 0;
        card->fadeIn.target = 1;
        card->hasAppeared = false;
    }
}

// ---- Each frame ----

void CUiCardSelect::LimitScroll() {
    const f32 cards = static_cast<f32>(m_cards.size()), visible = static_cast<f32>(m_params.visibleCards);
    const f32 limit = ((cards - 1) * 0.5f - (visible * 0.5f - 2)) / (visible - 1);
    if (limit < 0 || cards <= visible - 2)
        SetScroll(0);
    else if (std::fabs(m_scroll.value) > limit)
        SetScroll(std::copysign(limit, m_scroll.value));
}

void CUiCardSelect::OnFramePrepare(f32 seconds) {
    constexpr f32 APPEAR_SECONDS = 0.5f, EDGE = 0.75f;
    const u32 cards = static_cast<u32>(m_cards.size());
    if (m_fadeState < 2)
        ++m_fadeState;
    else
        m_fadeClock += seconds;
    const bool isFadeStarting = m_fadeState == 1;
    for (u32 i = 0; i < cards; ++i) {
        CardSelectCard& card = *m_cards[i];
        const f32 delay = cards > 1 ? static_cast<f32>(i) / static_cast<f32>(cards - 1) * APPEAR_SECONDS : 0;
        if (m_fadeClock <= delay) continue;
        MathSmoothDamp(card.fadeIn, seconds);
        if (!std::exchange(card.hasAppeared, true)) UiPlaySound(SOUND_APPEAR);
    }

    const Camera camera(*this);
    const Coord3f eye = GrTransformUnproject(m_pointer.x, m_pointer.y, false);
    const Coord3f direction = GrTransformGetPickDirection(m_pointer.x, m_pointer.y);
    const bool isFrameHovered = FrameIsHovered(m_frameId);
    MathSmoothDamp(m_scroll, seconds);
    if (isFrameHovered && IsAtRest() && std::fabs(m_pointer.x) > EDGE) {
        const f32 depth = (std::fabs(m_pointer.x) - EDGE) * 4;
        const f32 step = 8 / static_cast<f32>(m_params.visibleCards) * seconds * depth * depth;
        SetScroll(m_scroll.value - std::copysign(step, m_pointer.x));
    }
    LimitScroll();

    u32 wanted = NO_CARD;
    for (u32 i = 0; i < cards; ++i) {
        CardSelectCard& card = *m_cards[i];
        const f32 place = GetPlace(i);
        card.isDrawn = IsOnArc(place) && card.fadeIn.value > 0;
        if (!IsOnArc(place)) continue;
        const bool isSelected = i == m_selected;
        card.scale.target = isSelected ? 1.2f : card.isHovered ? 1.1f : 1;
        MathSmoothDamp(card.scale, seconds);
        card.ringScroll = std::fmod(card.ringScroll + seconds * 0.5f, 1.0f);
        PlaceCard(card, place);
        f32 distance = FLT_MAX;
        const bool isHit = isFrameHovered && GrModelIntersectRay(card.pictureModel, eye, direction, 0.01f, &distance);
        const bool isHovered = isHit || isSelected;
        if (std::exchange(card.isHovered, isHovered) == isHovered) continue;
        const CardSelectHover hover{isHit, i};
        const FrameId frameId = m_frameId;
        FrameNotify(frameId, CARD_SELECT_NOTIFY_HOVER, &hover);
        if (!FrameIsValid(frameId)) return;
        if (!isFadeStarting) UiPlaySound(SOUND_HOVER);
        if (m_isGamepadPointer && isHit && !isSelected) wanted = i;
    }
    if (wanted != NO_CARD && m_cards[wanted]->isEnabled) Select(wanted, false);
}

void CUiCardSelect::OnFrameRender3d(const FrameMsgRender3d&) {
    m_renderList.Truncate(0);
    for (u32 i = 0; i < m_cards.size(); ++i) {
        const CardSelectCard& card = *m_cards[i];
        if (!card.isDrawn) continue;
        m_renderList.Add(card.pictureModel);
        for (const HGrModel model : card.captionModels)
            m_renderList.Add(model);
        if (i == m_selected) m_renderList.Add(card.ringModel);
        m_renderList.Add(card.frameModel);
    }
    const Camera camera(*this);
    GrModelsSetFrustum(m_renderList.Span());
    GrDeviceClear({}, GR_CLEAR_DEPTH, 0);
    GrDeviceRender({}, m_renderList.Span(), 0);
}

// ---- Choosing ----

void CUiCardSelect::Select(u32 index, bool isActivated) {
    UiPlaySound(SOUND_SELECT);
    m_selected = index;
    if (!isActivated) ScrollIntoView();
    const CardSelectChoice choice{isActivated, index};
    FrameNotify(m_frameId, CARD_SELECT_NOTIFY_SELECT, &choice);  // may destroy this
}

void CUiCardSelect::ScrollIntoView() {
    if (m_selected >= m_cards.size()) return;
    u32 first = 0;
    while (first < m_cards.size() && !IsVisible(first))
        ++first;
    if (first == m_cards.size()) return;
    m_scroll.target = m_scroll.value;  // the row may still be on its way to the card before
    const f32 place = GetPlace(m_selected);
    if (place > 0.9f) m_scroll.target = m_scroll.value - (place - GetPlace(first + m_params.visibleCards - 3));
    if (place < 0.1f) m_scroll.target = m_scroll.value - (place - GetPlace(first + 1));
}

// The row begins with its first card if the chosen one and its neighbour have room then: none seems to be missing.
void CUiCardSelect::SetSelected(u32 index) {
    m_selected = index;
    if (index >= m_cards.size()) return;
    const f32 step = 1 / static_cast<f32>(m_params.visibleCards - 1);  // the outermost places are beside the screen
    const f32 neighbour = GetPlace(std::min(index + 1, static_cast<u32>(m_cards.size()) - 1));
    m_scroll.target = m_scroll.value + std::min(step - GetPlace(0), 1 - step - neighbour);
}

u32 CUiCardSelect::FindCard(Coord2f point) const {
    const Camera camera(*this);
    const Coord3f eye = GrTransformUnproject(point.x, point.y, false);
    const Coord3f direction = GrTransformGetPickDirection(point.x, point.y);
    for (u32 i = 0; i < m_cards.size(); ++i) {
        f32 distance = FLT_MAX;
        if (IsVisible(i) && GrModelIntersectRay(m_cards[i]->pictureModel, eye, direction, 0.01f, &distance)) return i;
    }
    return NO_CARD;
}

void CUiCardSelect::OnFrameMouseDown(const FrameMsgMouse& mouse) {
    const u32 index = FindCard(mouse.point);
    if (index == NO_CARD) return;
    if (m_cards[index]->isEnabled)
        Select(index, mouse.flags & 3);
    else
        FrameNotify(m_frameId, CARD_SELECT_NOTIFY_DISABLED, index);
}

void CUiCardSelect::OnFrameMouseMove(const FrameMsgMouse& mouse) {
    m_pointer = mouse.point;
    m_isGamepadPointer = mouse.flags & 2;
}

void CUiCardSelect::OnFrameKeyDown(const FrameMsgKey& key) {
    if (key.key < KEY_DOWN || key.key > KEY_UP) return;
    const u32 cards = static_cast<u32>(m_cards.size());
    if (!cards) return;
    const u32 step = key.key >= KEY_RIGHT ? 1 : cards - 1;
    u32 index = m_selected < cards ? m_selected : step == 1 ? cards - 1 : 0;
    for (u32 tries = 0; tries < cards; ++tries) {
        index = (index + step) % cards;
        if (m_cards[index]->isEnabled) return Select(index, false);
    }
}

void CUiCardSelect::OnFrameScroll(const FrameMsgMouse& mouse) {
    if (FrameIsHovered(m_frameId) && IsAtRest())
        SetScroll(m_scroll.value + mouse.amount * -0.013333334f / static_cast<f32>(m_params.visibleCards));
}

// ---- Gamepads ----

void CUiCardSelect::OnFrameGamepadTarget(Coord2f point, FrameGamepadTarget& target) {
    const Camera camera(*this);
    f32 nearest = FLT_MAX;
    for (u32 i = 0; i < m_cards.size(); ++i) {
        const f32 place = GetPlace(i);
        if (place < 0.1f || place > 0.9f) continue;
        const f32 x = GetScreenX(place);
        if (std::fabs(x - point.x) >= nearest) continue;
        nearest = std::fabs(x - point.x);
        target.point = {x, 0};
    }
}

bool CUiCardSelect::Navigate(const FrameMsgGamepadNavigate& navigate) {
    if (navigate.direction.x == 0) return false;
    const u32 current = FindCard(navigate.point);
    const Camera camera(*this);
    f32 nearest = FLT_MAX;
    for (u32 i = 0; i < m_cards.size(); ++i) {
        const f32 place = GetPlace(i);
        if (i == current || place < 0.1f || place > 0.9f) continue;
        const f32 x = GetScreenX(place), distance = (x - navigate.point.x) * navigate.direction.x;
        if (distance <= 0 || distance >= nearest) continue;
        nearest = distance;
        GamepadMovePointer(FrameMapPoint(m_frameId, FrameNormalizedToLocal(m_frameId, {x, 0}), FRAME_ROOT));
    }
    return true;
}

// ---- Messages ----

}  // namespace

u32 UiCardSelectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiCardSelect>(hdr, msg, out);
}

void UiCardSelectAdd(FrameId frameId, bool isEnabled, HGrMaterial material, Coord2f texFrom, Coord2f texTo) {
    const CardSelectCardParams params{isEnabled, material, texFrom, texTo};
    FrameSendMsg(frameId, CARD_SELECT_MSG_ADD, &params);
}

void UiCardSelectClear(FrameId frameId) {
    FrameSendMsg(frameId, CARD_SELECT_MSG_CLEAR);
}

void UiCardSelectEnable(FrameId frameId, u32 index, bool enable) {
    FrameSendMsg(frameId, enable ? CARD_SELECT_MSG_ENABLE : CARD_SELECT_MSG_DISABLE, index);
}

u32 UiCardSelectGetSelected(FrameId frameId) {
    u32 index = NO_CARD;
    FrameSendMsg(frameId, CARD_SELECT_MSG_GET_SELECTED, {}, &index);
    return index;
}

bool UiCardSelectIsVisible(FrameId frameId, u32 index) {
    u32 isVisible = 0;
    FrameSendMsg(frameId, CARD_SELECT_MSG_IS_VISIBLE, index, &isVisible);
    return isVisible;
}

void UiCardSelectRestart(FrameId frameId) {
    FrameSendMsg(frameId, CARD_SELECT_MSG_RESTART);
}

void UiCardSelectSelect(FrameId frameId, u32 index) {
    FrameSendMsg(frameId, CARD_SELECT_MSG_SELECT, index);
}

void UiCardSelectSetPicture(FrameId frameId, u32 index, HGrMaterial material) {
    const CardSelectPicture picture{index, material};
    FrameSendMsg(frameId, CARD_SELECT_MSG_SET_PICTURE, &picture);
}

void UiCardSelectSetCaption(FrameId frameId, u32 index, u32 flags, const char16_t* codedText) {
    const CardSelectCaption caption{index, flags, frameId, codedText};
    FrameSendMsg(frameId, CARD_SELECT_MSG_SET_CAPTION, &caption);
}
