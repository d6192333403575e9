/*
 * Draws controls into an 800 x 600 picture and checks the pixels, for gallery pages against stored
 * looks and for an edit field against itself at another width.
 */
#include <gtest/gtest.h>

#include "Frame/Controls/CtlEdit.h"
#include "Frame/FramePicture.h"
#include "Gallery/Gallery.h"

// What the stock controls look like. The gallery shows them in a window, too.

TEST(CtlPicture, Gallery) {
    CFramePicture picture({800, 600});
    const FrameId id = GalleryCreate();
    for (i32 page = 0; page < GALLERY_PAGES; ++page) {
        GallerySelectPage(id, page);
        for (u32 tick = 0; tick < 4; ++tick)  // until everything has found its place
            picture.Tick();
        EXPECT_TRUE(picture.m_device.LooksLike(("Gallery" + std::to_string(page)).c_str()));
    }
}

TEST(CtlPicture, AFieldShowsTheLettersThatOneIsTyping) {
    const auto shoot = [](f32 fieldWidth) {
        CFramePicture picture({800, 600});
        const FrameId id = FrameCreate(FRAME_ROOT, 0, 0, CtlEditProc);
        FrameSetRect(id, {}, {fieldWidth, 28});
        CtlEditSetText(id, u"The quick brown fox jumps over the lazy dog");
        // With the caret at the start, both widths show the text from its first letter.
        CtlEditSetSelection(id, 0, 0);
        picture.Tick();
        std::vector<GrColor> pixels = picture.m_device.Read();
        for (u32 i = 0; i < pixels.size(); ++i) {
            // Blanks the columns from 170 on, where the narrow field ends and the wide one goes
            // on, so just the shared part is compared.
            if (i % 800 >= 170) pixels[i] = 0;
        }
        return pixels;
    };
    EXPECT_TRUE(shoot(200) == shoot(600)) << "what has no room is cut off";
}
