#include <gtest/gtest.h>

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
