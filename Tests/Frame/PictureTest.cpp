#include <gtest/gtest.h>

#include "Base/Str.h"
#include "Frame/FramePicture.h"
#include "Image/ImgFormat.h"

namespace {

struct Art {
    std::u16string panel = TestFilePath("Frame/Art/Panel.tga");
    std::u16string icons = TestFilePath("Frame/Art/Icons.tga");
};

// A window with a border, a caption, icons, a text that wraps, and stock parts.
void DrawWindow(FrameId id, const FrameMsgDraw& msg, const char16_t* caption) {
    static const Art art;
    const auto [width, height] = msg.size;
    const auto has = [&](u32 layer) { return msg.layers >> layer & 1; };
    if (has(FRAME_BORDER_LAYER))
        FrameAddArtBorderThirds(id, msg.frameRect, art.panel.c_str(), {32, 32}, GR_TEXOP_BLEND, 0, FRAME_BORDER_LAYER);
    if (has(FRAME_IMAGE_LAYER)) {
        for (u32 icon = 0; icon < 8; ++icon) {
            const f32 x = 14 + static_cast<f32>(icon) * 20;
            FrameAddArt(id, {x, 14, x + 16, 30}, art.icons.c_str(), {64, 32}, {icon % 4 * 16, icon / 4 * 16}, {16, 16},
                        GR_TEXOP_BLEND, 0, FRAME_IMAGE_LAYER);
        }
    }
    if (has(FRAME_BOX_LAYER)) FrameDrawPart(id, 1, 0, {12, 34, width - 12, 40}, FRAME_BOX_LAYER);
    if (!has(FRAME_TEXT_LAYER)) return;
    FrameAddText(id, caption, STR_ALL, {12, height - 28, width - 12, height - 8}, FRAME_TEXT_ALIGN_CENTER,
                 FRAME_TEXT_STYLE_DEFAULT, GR_TEXT_SHADOW_DOWN_RIGHT, 0xFFFFD890, nullptr, nullptr, FRAME_TEXT_LAYER);
    FrameAddText(id, u"The ferry leaves at dawn. Whoever misses it walks, and whoever walks meets the marsh.", STR_ALL,
                 {12, 44, width - 12, height - 32}, 0, FRAME_TEXT_STYLE_DEFAULT, 0, 0, nullptr, nullptr,
                 FRAME_TEXT_LAYER);
    FrameAddOutline(id, {10, 42, width - 10, height - 30}, 0xFFFFFFFF, 0x0F0F0F0F, FRAME_TEXT_LAYER);
}

CFramePicture::DrawFunction Window(const char16_t* caption) {
    return [caption](FrameId id, const FrameMsgDraw& msg) { DrawWindow(id, msg, caption); };
}

}  // namespace

TEST(FramePicture, Windows) {
    // The smaller screen shows everything scaled down, the larger one pixel for pixel.
    for (const auto& [name, dims] : {std::pair{"Windows640", Coord2u{640, 480}}, {"Windows1024", {1024, 768}}}) {
        CFramePicture picture(dims);
        const FrameId back = picture.Add(FRAME_ROOT, {20, 260, 320, 440}, Window(u"Behind"));
        const FrameId front = picture.Add(FRAME_ROOT, {160, 180, 420, 330}, Window(u"In front"));
        FrameSetLayer(front, 1);
        picture.Add(back, {220, 100, 290, 170}, Window(u"Child"));
        const FrameId faded = picture.Add(FRAME_ROOT, {440, 240, 620, 440}, Window(u"Half there"));
        FrameSetOpacity(faded, 0.5f);
        picture.Add(FRAME_ROOT, {300, 20, 560, 150}, Window(u"A question"), FRAME_STYLE_POPUP | FRAME_STYLE_MODAL);
        picture.Tick();
        picture.Tick(1);
        EXPECT_TRUE(picture.m_device.LooksLike(name));
    }
}
