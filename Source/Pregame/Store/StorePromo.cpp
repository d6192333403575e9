/*
 * Shows the store's two advertisements. CStorePromoBanner takes a promo id, looks it up in
 * s_banners and lays texts and an optional button over a picture centred in the frame. CStorePromo
 * is a page with fixed texts: it scales its banner art to its own width, puts some lines on it and
 * arranges the rest below, using the same Arrange for measuring and for layout. A click sends
 * STORE_PROMO_NOTIFY_CLICK, from the banner with its promo id, from the page without one.
 */
#include <algorithm>
#include <cmath>

#include "Frame/FrRect.h"
#include "Pregame/Store/StoreInternal.h"

// What the store advertises with: the banner of its home, and a whole page that it may open with.

namespace IUi::Store {
namespace {

// ---- The banner ----

struct TextColumn {  // as parts of the picture
    // On a picture of 1000 by 400 the defaults give a column 350 wide that starts at 625, with its
    // text hanging down from 200 above the lower edge.
    f32 width = 0.35f;
    f32 left = 0.625f;
    f32 top = 0.5f;  // from the bottom
};
enum EBannerFlag : u32 { HAS_BUTTON = 0x1, IS_LARGE = 0x2, IS_GOLD = 0x4 };
struct Banner {
    u32 fileId;
    u32 headline = TEXT_EMPTY, line = TEXT_EMPTY;
    u32 flags = 0;
    TextColumn column{};
};
constexpr TextColumn ABOVE_BUTTON{0.28333f, 0.66667f, 0.6f}, WIDE{0.4f, 0.575f, 0.47f};
constexpr u32 FILE_PAGE_BANNER = 341300;
// The promo id is the index into this table, so entries must keep their places. Fields left out
// take the defaults: the first entry has neither texts nor button, and {.top = 0.37f} keeps the
// usual width and left.
constexpr Banner s_banners[] = {
    {337049},
    {347722, 78771, 78769, 0, {0.375f, 0.05f, 0.85f}},
    {FILE_PAGE_BANNER, 80949, 80948, HAS_BUTTON, ABOVE_BUTTON},
    {FILE_PAGE_BANNER, 78772, 78770, HAS_BUTTON, ABOVE_BUTTON},
    {352364, 88095, TEXT_EMPTY, IS_LARGE, {0.6f, 0, 0.6f}},
    {353690, 88928, TEXT_EMPTY, 0, {.top = 0.37f}},
    {354847, 89037, TEXT_EMPTY, 0, {.top = 0.47f}},
    {357498, 90035},
    {361133, 92286},
    {368340, 92295},
    {353690, 92304, 93367, IS_LARGE, {0.75f, 0.41f, 0.45f}},
    {365004, 93056},
    {369093, 94066},
    {369569, 94706, TEXT_EMPTY, IS_GOLD, WIDE},
    {369567, 94706, TEXT_EMPTY, IS_GOLD, WIDE},
    {369559, 94706, TEXT_EMPTY, IS_GOLD, WIDE},
    {369565, 94699, 94703, IS_GOLD, WIDE},
    {369563, 94699, 94704, IS_GOLD, WIDE},
    {369561, 94699, 94705, IS_GOLD, WIDE},
    {371688, 96305},
    {373561, 97690},
    {375812, 97841},
};

// Only looks like one: the whole banner is clicked.
class CStorePromoButton : public CUiCtl {
    static constexpr i32 CHILD_TEXT = 0;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_MORE = 80950;
        AddText(CHILD_TEXT, TEXT_MORE);
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_HOVER, FRAME_ALL_FLAGS);
    }
    void OnFrameMouseHover(bool) override { Redraw(); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_HOVERED = 341296, FILE_PLAIN = 341298;
        if (!UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) return;
        const Rect4f& rect = draw.frameRect;
        FrameAddArtBorder(m_frameId, {rect.left - 9, rect.bottom - 22, rect.right + 25, rect.top + 12},
                          {16.6667f, 12, 34.3333f, 12},
                          ConstFileName(FrameIsHovered(m_frameId) ? FILE_HOVERED : FILE_PLAIN), {64, 64},
                          GR_TEXOP_BLEND, 0, FRAME_BACKGROUND_LAYER);
    }
    void Arrange(CUiRoom& room) override { room.Place(CHILD_TEXT, FRAME_MARGIN_CENTER); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 MIN_WIDTH = 120;
        const f32 line = FrameGetTextHeight(m_frameId);
        // One line height is added both ways, after the width is raised to the minimum: with a
        // line height of 16, a text of 90 by 16 gives a button of 136 by 32.
        const Size2f text = FrameMeasure(Child(CHILD_TEXT), {});
        *measure.size = {std::max(text.width, MIN_WIDTH) + line, text.height + line};
    }
};

class CStorePromoBanner : public CUiCtl {
    enum EChild : i32 { CHILD_PICTURE, CHILD_BUTTON, CHILD_LEFT, CHILD_RIGHT, CHILD_LINE, CHILD_HEADLINE };
    static constexpr Size2f SIZE{BANNER_DIMS.x, BANNER_DIMS.y};
    static constexpr f32 EDGE = 16;

    void OnFrameCreate(FrameParam promoId) override {
        constexpr u32 FILE_FILLER = 296965;
        constexpr GrColor COLOR_GOLD = 0xFFFFBA00;
        m_promoId = promoId.Value();
        // Layout later indexes the table with this id and doesn't check it again.
        ASSERT(m_promoId < std::size(s_banners));
        const Banner& banner = s_banners[m_promoId];
        AddImage(m_frameId, CHILD_PICTURE, banner.fileId, SIZE);
        // The fillers go one layer behind the picture and the texts one layer in front of it.
        for (const i32 side : {CHILD_LEFT, CHILD_RIGHT})
            FrameSetLayer(AddImage(m_frameId, side, FILE_FILLER, {64, 64}), -1);
        const UiTextLook line{TEXT_STYLE_BANNER_SUB, COLOR_WHITE, GR_TEXT_SHADOW_DOWN_RIGHT, CTLTEXT_STYLE_CENTER};
        // Starts as the look of the lesser line, so IS_LARGE and IS_GOLD change the headline
        // alone.
        UiTextLook headline = line;
        if (banner.flags & IS_LARGE) headline.textStyle = TEXT_STYLE_BANNER;
        if (banner.flags & IS_GOLD) headline.color = COLOR_GOLD;
        FrameSetLayer(AddText(CHILD_HEADLINE, banner.headline, headline), 1);
        FrameSetLayer(AddText(CHILD_LINE, banner.line, line), 1);
        if (banner.flags & HAS_BUTTON)
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_BUTTON, UiCtlProc<CStorePromoButton>);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!UiIsClick(mouse) || !FrameIsEffectivelyEnabled(m_frameId)) return;
        FrameNotify(m_frameId, STORE_PROMO_NOTIFY_CLICK, m_promoId);
        PlayClick();
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        // Negative when the frame is narrower than the picture, which then sticks out at both
        // ends. The floor keeps the picture on whole pixels.
        const f32 side = std::floor((layout.size.width - SIZE.width) / 2), lineHeight = FrameGetTextHeight(m_frameId);
        FrameSetRect(Child(CHILD_PICTURE), {side, 0}, SIZE);
        // The extra 1 covers what the floor leaves over on the right: with 101 to spare, side is
        // 50 but 51 remain there. In a narrow frame the fillers are 1 wide and lie outside it.
        const Size2f filler{std::max(side, 0.0f) + 1, SIZE.height};
        FrameSetRect(Child(CHILD_LEFT), {side - filler.width, 0}, filler);
        FrameSetRect(Child(CHILD_RIGHT), {side + SIZE.width, 0}, filler);

        const TextColumn& column = s_banners[m_promoId].column;
        const f32 width = column.width * SIZE.width;
        const auto measure = [&](i32 child) { return FrameMeasure(Child(child), {width, 0}); };
        // On a narrow screen the picture's ends are cut off, but none of its texts.
        const f32 half = std::max(measure(CHILD_HEADLINE).width, measure(CHILD_LINE).width) / 2;
        f32 left = side + column.left * SIZE.width;
        // The texts are centred in the column, so their right end lies at left + width / 2 + half
        // and must stay EDGE inside the frame. With a frame of 800, a column of 350 and a half of
        // 100, left is at most 509 and the text ends at 784.
        left = std::min(left, layout.size.width - EDGE - half - width / 2);
        f32 y = column.top * SIZE.height;
        const auto stack = [&](i32 child, f32 gap) {
            const f32 height = measure(child).height;
            y -= gap + height;
            FrameSetRect(Child(child), {left, y}, {width, height});
        };
        stack(CHILD_HEADLINE, 0);
        stack(CHILD_LINE, lineHeight - 10);
        // The child exists only for banners with HAS_BUTTON. It is centred in the column, one line
        // height below the texts: from y at 184, a button 32 high goes to 184 - 16 - 32 = 136.
        if (!Child(CHILD_BUTTON)) return;
        const Size2f button = FrameMeasure(Child(CHILD_BUTTON), {width, 0});
        FrameSetRect(Child(CHILD_BUTTON), {left + (width - button.width) / 2, y - lineHeight - button.height}, button);
    }

    // Asks for the whole width of the screen; the fillers take what the picture leaves free.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {FrameGetScreenSize().width, SIZE.height};
    }

    u32 m_promoId = 0;
};

// ---- The page ----

// The strip of the tabs, mirrored, behind a line of text.
u32 StoreRuleProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_DRAW && UiIsLayer(*static_cast<const FrameMsgDraw*>(msg), FRAME_BACKGROUND_LAYER)) {
        // Three rows of the strip as a part of its height. The quad's v runs from 1 - 2 * RIM to
        // RIM; if the strip had 64 rows, that would be from row 58 to row 3.
        constexpr f32 RIM = 3.0f / TAB_STRIP_DIMS.y;
        const Rect4f& rect = static_cast<const FrameMsgDraw*>(msg)->frameRect;
        const f32 reach = FrameGetTextHeight(hdr->frameId) / 4;
        const HGrMaterial material = CreateMaterial(FILE_TAB_STRIP);
        FrameAddMaterialQuad(hdr->frameId, {rect.left, rect.bottom - reach, rect.right, rect.top + reach}, material,
                             {-1, 1 - 2 * RIM}, {1, RIM}, FRAME_BACKGROUND_LAYER);
        HandleClose(material);
    }
    return FrameDefProc(hdr, msg, out);
}

class CStorePromo : public CUiCtl {
    // OnFrameCreate numbers the texts from CHILD_LINK on in the order of LINES, so the two must
    // match. The 12 lines take 5 to 16. The bullets need 1 to 4 and the points 8 to 11, which is
    // why numbers are skipped after both.
    enum EChild : i32 {
        CHILD_PICTURE = 0,
        CHILD_BULLETS = 1,
        CHILD_LINK = 5,  // the first of the lines
        CHILD_SLOGAN,
        CHILD_PRICE,
        CHILD_POINTS,
        CHILD_TITLE = 12,
        CHILD_OFFER,
        CHILD_OFFER_TITLE,
        CHILD_TERMS,
        CHILD_TERMS_TITLE,
    };
    static constexpr i32 POINTS = 4;
    static constexpr f32 DESIGN_WIDTH = BANNER_DIMS.x, PICTURE_SIZE = 256, LOW_PICTURE_SIZE = 200;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 FILE_PICTURE = 327193, FILE_BULLET = 327191;
        constexpr struct {
            u32 textId;
            i32 textStyle = TEXT_STYLE_BODY;
            u32 styles = 0;
            bool hasPrice = false;  // the next two strings are for currency 2 and 3
        } LINES[] = {{63737, TEXT_STYLE_HEADER_2, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER},
                     {75236, TEXT_STYLE_BANNER_SUB, CTLTEXT_STYLE_CENTER},
                     {75240, TEXT_STYLE_HEADER_1, CTLTEXT_STYLE_CENTER, true},
                     {63494},
                     {63611},
                     {63728},
                     {63729},
                     {63438, TEXT_STYLE_HEADER_1},
                     {63731, TEXT_STYLE_BODY, 0, true},
                     {63730, TEXT_STYLE_HEADER_1},
                     {63736},
                     {63735, TEXT_STYLE_HEADER_1}};
        AddImage(m_frameId, CHILD_PICTURE, FILE_PICTURE, {PICTURE_SIZE, PICTURE_SIZE});
        for (i32 point = 0; point < POINTS; ++point)
            AddImage(m_frameId, CHILD_BULLETS + point, FILE_BULLET, {32, 32});
        // Currency 0 is raised to 1 first, as the unsigned subtraction would wrap round.
        // Currencies 0 and 1 use the line's own text; for currency 3 the price line is 75240 + 2 =
        // 75242.
        const u32 priceText = std::max(StoreGetCart().GetCurrency(), 1u) - 1;
        for (i32 code = CHILD_LINK; const auto& line : LINES)
            AddText(code++, line.textId + (line.hasPrice ? priceText : 0),
                    {line.textStyle, COLOR_WHITE, GR_TEXT_SHADOW_DOWN_RIGHT, line.styles});
        // The link is a plain text child: StoreHoverProc lights it up, and the page itself tests
        // clicks against its rectangle in OnFrameMouseDown.
        FrameSubclass(Child(CHILD_LINK), StoreHoverProc);
        FrameSetMouseFlags(Child(CHILD_LINK), FRAME_MOUSE_HOVER, FRAME_ALL_FLAGS);
        for (const i32 title : {CHILD_OFFER_TITLE, CHILD_TERMS_TITLE})
            FrameSubclass(Child(title), StoreRuleProc);
        FrameSubclass(m_frameId, StorePanelProc);
    }

    static f32 GetBannerHeight(f32 width) { return width * BANNER_DIMS.y / DESIGN_WIDTH; }
    static bool IsLow() { return FrameGetScreenSize().height < 740; }  // the page would reach beyond the screen
    // With a line height of 16 the gap is 8, or 4 on a low screen.
    f32 GetGap() const { return FrameGetTextHeight(m_frameId) / (IsLow() ? 4 : 2); }
    static f32 GetStripHeight(f32 width) { return width * STRIP_SOURCE.y / DESIGN_WIDTH; }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_GROUND = 327189, LAYER = FRAME_IMAGE_LAYER;
        if (!UiIsLayer(draw, LAYER)) return;
        const auto [width, height] = draw.size;
        // y counts from the bottom, so the parts are taken off the top: with a height of 600, a
        // banner of 200 and a strip of 50, the banner starts at 400, the strip at 350, and the
        // ground fills what is below.
        const f32 strip = height - GetBannerHeight(width), ground = strip - GetStripHeight(width);
        DrawArt(m_frameId, {0, strip, width, height}, FILE_PAGE_BANNER, BANNER_DIMS, LAYER);
        DrawArt(m_frameId, {0, ground, width, strip}, FILE_STRIP, STRIP_DIMS, LAYER, STRIP_SOURCE);
        DrawArt(m_frameId, {0, 0, width, ground}, FILE_GROUND, {256, 256}, LAYER);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!UiIsClick(mouse)) return;
        Coord2f at;
        Size2f size;
        FrameGetGeometry(Child(CHILD_LINK), &at, &size);
        // Any click on the page makes the sound, but only one within the link notifies.
        if (FrameRectContains({at.x, at.y, at.x + size.width, at.y + size.height}, mouse.point))
            FrameNotify(m_frameId, STORE_PROMO_NOTIFY_CLICK);
        PlayClick();
    }

    // Places count from the banner's upper left corner, in its pixels.
    void PlaceOnBanner(const Rect4f& page) const {
        const f32 scale = page.Width() / DESIGN_WIDTH;
        // A height of 0 means as high as the text needs at the scaled width. On a page half as
        // wide as DESIGN_WIDTH the slogan is 182 wide, 14 from the left and 75 below the top. x
        // counts from 0, so the page's rectangle has to begin there.
        const auto place = [&](i32 child, Coord2f at, Size2f size) {
            const f32 width = size.width * scale,
                      height = size.height ? size.height * scale : FrameMeasure(Child(child), {width, 0}).height;
            FrameSetRect(Child(child), {at.x * scale, page.top - at.y * scale - height}, {width, height});
        };
        place(CHILD_SLOGAN, {28, 150}, {364, 0});
        place(CHILD_PRICE, {675, 40}, {319, 0});
        place(CHILD_LINK, {720, 179}, {220, 34});
    }

    void Arrange(CUiRoom& room) override {
        const f32 h = GetGap(), width = room.GetRect().Width();
        // Has to run before the insets, while the room is still the whole page. Measuring can do
        // without it, since the banner's height is set aside in the next line anyway.
        if (!room.IsMeasuring()) PlaceOnBanner(room.GetRect());
        room.Gap(GetBannerHeight(width) + GetStripHeight(width) + 2 * h);
        room.Inset(h, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_RIGHT);
        room.Inset(2 * h, FRAME_MARGIN_LEFT);
        room.Top(CHILD_TITLE);
        room.Inset(h, UI_EDGES_V);
        room.Bottom(CHILD_TERMS);

        // The terms are already placed, so the side follows the height they leave: 230 gives 230,
        // or 200 on a low screen. The lower limit keeps it positive when nothing is left.
        const f32 side = std::clamp(room.GetRect().Height(), 1.0f, IsLow() ? LOW_PICTURE_SIZE : PICTURE_SIZE);
        room.TopRight(CHILD_PICTURE, {side, side});
        room.Inset(h, FRAME_MARGIN_BOTTOM);
        room.Bottom(CHILD_TERMS_TITLE);
        for (i32 point = 0; point < POINTS; ++point)
            ArrangePoint(room, point);
        room.Gap(h);
        room.Top(CHILD_OFFER_TITLE);
        room.Gap(h);
        room.Top(CHILD_OFFER);
        // No child follows; the gap counts towards the used height that OnFrameMeasure reads.
        room.Gap(2 * h);
    }

    void ArrangePoint(CUiRoom& room, i32 point) const {  // on one middle line
        const Size2f bullet = FrameMeasure(Child(CHILD_BULLETS + point), {});
        const f32 textWidth = std::max(room.GetRect().Width() - bullet.width, 1.0f);
        const f32 textHeight = FrameMeasure(Child(CHILD_POINTS + point), {textWidth, 0}).height;
        const f32 height = std::max(bullet.height, textHeight);
        // The copy places bullet and text side by side while room stays as it was; room then moves
        // down by the whole row. With a bullet of 32 and a text 20 high, the row is 32 and the
        // text starts 6 lower.
        CUiRoom row = room;
        row.TopLeft(CHILD_BULLETS + point, {bullet.width, height});
        row.Gap((height - textHeight) / 2);
        row.Top(CHILD_POINTS + point);
        room.Gap(height + GetGap());
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 BESIDE = 40;
        // On a screen 800 wide the page gets 760 at most. The height then comes from running
        // Arrange in a room that only measures.
        const f32 width = std::min({FrameGetScreenSize().width - BESIDE, DESIGN_WIDTH, measure.maxSize.width});
        CUiRoom room(m_frameId, {width, measure.maxSize.height}, true);
        Arrange(room);
        *measure.size = {width, room.GetUsed().height};
    }
};

}  // namespace

u32 StorePromoBannerProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStorePromoBanner>(hdr, msg, out);
}

u32 StorePromoProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStorePromo>(hdr, msg, out);
}

}  // namespace IUi::Store
