/*
 * Runs frames on a null graphics device whose command entry is replaced by TakeAlpha, so that a
 * test can read the alpha of a drawn model as a number. Frames made by Add() log their draw
 * requests, and Tick() lets the scene and then the frame contents run before it returns that log.
 * GetAlpha() renders one layer of a frame through Draw(), which passes its result on in s_alpha.
 * The image list test at the end needs none of this and checks indices and texture positions.
 */
#include <gtest/gtest.h>

#include "Frame/FrModel.h"
#include "Frame/FrameScene.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrModel.h"
#include "Image/ImgFormat.h"

// When frames are asked to draw, and how their models fade. What it looks like is for PictureTest.cpp.

namespace {

// Lies outside the alpha range of 0 to 255, so a model drawn with alpha 0 can be told from one
// that was not drawn.
constexpr i32 NOT_DRAWN = -1;
i32 s_alpha;  // of the last draw that reached the back end

// Records differ in size and tell their own length, so the walk advances by record.bytes. The cast
// to the draw command is valid just for a matching id. The alpha is the top byte of the colour,
// and a later draw overwrites an earlier one.
u32 TakeAlpha(u32, u32 bytes, const GrCommand* commands) {
    const u8* at = reinterpret_cast<const u8*>(commands);
    for (const u8* const end = at + bytes; at < end;) {
        const auto& record = *reinterpret_cast<const GrCommand*>(at);
        if (record.id == DDI_CMD_DRAW_GEOSET)
            s_alpha = static_cast<i32>(static_cast<const DdiCmdDrawGeoset&>(record).color >> 24);
        at += record.bytes;
    }
    return DDI_RESULT_OK;
}

class FrameContent : public testing::Test {
protected:
    // Members are initialised in the order of their declaration, so TakeAlpha is in place before
    // the device is created. m_before has to stay declared first.
    FrameContent() : m_before(DdiSetEntry(GR_INTERFACE_NULL, TakeAlpha)), m_device(GrDeviceCreate(GR_INTERFACE_NULL)) {}
    // The scene is reset by hand because members are destroyed after this body, when the device
    // would already be closed. The old entry returns last, once the device no longer draws.
    ~FrameContent() override {
        m_scene.reset();
        HandleClose(m_device);
        DdiSetEntry(GR_INTERFACE_NULL, m_before);
    }

    // Writes down what it is asked for, and adds a model to each of these layers.
    FrameId Add(const std::string& name, const std::string& parent = "", u32 styles = 0) {
        // The callback outlives this call, so [=] copies the name instead of keeping the
        // reference.
        return m_scene->Add(
            name, parent, {0, 0, 50, 50}, styles, [=, this](const FrameHdr& hdr, const void* msg, void*) {
                if (hdr.msgId != FRAME_MSG_DRAW) return;
                const u32 layers = static_cast<const FrameMsgDraw*>(msg)->layers;
                m_scene->Note(name + (layers == FRAME_ALL_FLAGS ? ".all" : "." + std::to_string(layers)));
                // The quads are opaque white, so the alpha read back from them is the opacity of
                // the frame alone.
                for (u32 layer = 0; layer < FRAME_CONTENT_LAYERS; ++layer) {
                    if (layers >> layer & 1)
                        FrameAddMaterialQuad(hdr.frameId, {0, 0, 9, 9}, FrameModelColorMaterial(0xFFFFFFFF), {1, 1}, {},
                                             layer);
                }
            });
    }
    // With 0 seconds, what is invalid gets built but no fade or blink moves on.
    std::string Tick(f32 seconds = 0) {
        m_scene->Tick();
        FrameContentTick(seconds);
        return m_scene->Log();
    }
    static i32 Draw(std::span<const HGrModel> models) {
        s_alpha = NOT_DRAWN;
        GrDeviceRender({}, models, GR_RENDER_KEEP_ORDER);
        GrDeviceFlush({});
        return s_alpha;
    }
    static i32 GetAlpha(FrameId frameId, u32 layer = FRAME_TEXT_LAYER) {
        return Draw(FrameContentGetLayer(FrameFromId(frameId), layer));
    }

    const DdiExecute m_before;
    const HGrDevice m_device;
    std::unique_ptr<CFrameScene> m_scene = std::make_unique<CFrameScene>();
};

}  // namespace

TEST_F(FrameContent, IsBuiltWhenItMustBe) {
    const FrameId a = Add("a"), b = Add("b", "a");
    EXPECT_EQ(Tick(), "a.all b.all");
    EXPECT_EQ(Tick(), "");
    FrameInvalidateLayers(b, 0x40);
    FrameInvalidateLayers(a, 0x10);
    FrameInvalidateLayers(a, 0x20);
    // Requests for one frame are joined into one mask, 0x10 | 0x20 = 48. The frames come in the
    // order in which they were first invalidated.
    EXPECT_EQ(Tick(), "b.64 a.48");
    // Building two layers again replaced their quads; otherwise the count would have grown.
    EXPECT_EQ(FrameFromId(a)->m_models.Count(), 10u);
    // A new position leaves the models usable, a new size does not.
    FrameMove(a, {100, 100});
    EXPECT_EQ(Tick(), "");
    FrameSetWidth(a, 60);
    EXPECT_EQ(Tick(), "a.all");
    FrameShow(a, false);
    // Below a hidden parent the models are thrown away and not built. The request stays open until
    // the frame is shown.
    FrameInvalidate(b);
    EXPECT_EQ(Tick(), "");
    EXPECT_EQ(FrameFromId(b)->m_models.Count(), 0u);
    FrameShow(a, true);
    EXPECT_EQ(Tick(), "b.all a.all");
    FrameMove(a, {-200, 0});  // off the screen
    EXPECT_EQ(Tick(), "");
    FrameMove(a, {0, 0});
    EXPECT_EQ(Tick(), "a.all b.all");
}

TEST_F(FrameContent, MayBeInvalidatedWhileItIsBuilt) {
    u32 builds = 0, wanted = 1000;
    // The frame asks for another build from within its build until the count reaches wanted.
    // Without a limit per tick the first Tick() would go through all 1000.
    const FrameId id = m_scene->Add("restless", "", {0, 0, 9, 9}, 0, [&](const FrameHdr& hdr, const void*, void*) {
        if (hdr.msgId == FRAME_MSG_DRAW && ++builds < wanted) FrameInvalidateLayers(hdr.frameId, 1);
    });
    Tick();
    EXPECT_LT(builds, 20u);  // the rest has to wait
    const u32 before = builds;
    Tick();
    EXPECT_GT(builds, before);
    // Two more builds are below the limit, so one tick finishes them and then stops by itself.
    wanted = builds + 2;
    Tick();
    EXPECT_EQ(builds, wanted);
    m_scene->On("restless", [](const FrameHdr& hdr, const void*, void*) {
        // Destroys the frame in the middle of its own drawing; the builder has to notice that and
        // let go of it.
        if (hdr.msgId == FRAME_MSG_DRAW_PART) FrameDestroy(hdr.frameId);
    });
    FrameInvalidate(id);
    Tick();
    EXPECT_FALSE(FrameIsValid(id));
}

TEST_F(FrameContent, FadesWithItsParent) {
    const FrameId parent = Add("parent"), child = Add("child", "parent");
    const FrameId popup = Add("popup", "parent", FRAME_STYLE_POPUP);
    Tick();
    FrameSetOpacity(child, 0.5f);
    // Fades from 1 to 0 in one second. Halfway, the parent has 0.5 * 255, rounded to 128, and the
    // child 0.5 * 0.5 * 255, rounded to 64. The popup does not take on the opacity of its parent.
    FrameFade(parent, 1, 0, 1);
    Tick(0.5f);
    EXPECT_EQ(GetAlpha(parent), 128);
    EXPECT_EQ(GetAlpha(child), 64);
    EXPECT_EQ(GetAlpha(popup), 255);
    FrameInvalidate(child);
    Tick();
    EXPECT_EQ(GetAlpha(child), 64);  // what is built meanwhile, too
    Tick(0.5f);
    EXPECT_FALSE(FrameIsVisible(child));
    // At opacity 0 the parent counts as hidden, and that does reach the popup, unlike the partial
    // fade.
    EXPECT_FALSE(FrameIsVisible(popup));  // its parent is
    FrameSetOpacity(parent, 1);
    Tick();
    EXPECT_EQ(GetAlpha(parent), 255);

    // A fade from elsewhere is reached along its own line.
    FrameFade(parent, 0.5f, 0, 1);
    Tick(1);
    EXPECT_FLOAT_EQ(FrameGetOpacity(parent), 0.5f);
    // A duration of 0 arrives at its target on the next tick, however short.
    FrameFade(parent, 0.2f, 1, 0, FRAME_FADE_FROM_SOURCE);
    Tick(0.01f);
    EXPECT_EQ(FrameGetOpacity(parent), 1);
    // The tick that completes the fade leaves the frame in place; the one after it destroys the
    // frame.
    FrameFade(parent, 1, 0, 0.1f, FRAME_FADE_DESTROY);
    Tick(0.2f);
    EXPECT_TRUE(FrameIsValid(parent));
    Tick();
    EXPECT_FALSE(FrameIsValid(parent));
}

TEST_F(FrameContent, LeavesModelsTheirOwnOpacity) {
    const FrameId id = m_scene->Add("pale", "", {0, 0, 50, 50}, 0, [](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId != FRAME_MSG_DRAW || !(static_cast<const FrameMsgDraw*>(msg)->layers >> FRAME_TEXT_LAYER & 1))
            return;
        HGrModel model;
        FrameAddMaterialQuad(hdr.frameId, {0, 0, 9, 9}, FrameModelColorMaterial(0xFFFFFFFF), {1, 1}, {},
                             FRAME_TEXT_LAYER, &model);
        GrModelSetOpacity(model, 100);
        // Gives back the handle that the handler received. The layer goes on drawing the model.
        HandleClose(model);
    });
    // First the existing models are adjusted, then they are built anew. In both cases the frame's
    // factor applies to the model's own 100 and not to the previous product: 0.25 after 0.5 gives
    // 25, not 12.
    for (const bool isAnew : {false, true}) {
        for (const auto& [opacity, alpha] : {std::pair{0.5f, 50}, {0.25f, 25}, {1.0f, 100}}) {
            FrameSetOpacity(id, opacity);
            if (isAnew) FrameInvalidate(id);
            Tick();
            EXPECT_EQ(GetAlpha(id), alpha) << isAnew;
        }
    }
    FrameSetOpacity(id, 0.5f);
    // A colour set later replaces the model's own alpha, and the frame's factor still applies: 200
    // * 0.5 = 100.
    GrModelSetColor(FrameContentGetLayer(FrameFromId(id), FRAME_TEXT_LAYER)[0], 0xC8FFFFFF);  // 200
    EXPECT_EQ(GetAlpha(id), 100);
}

TEST_F(FrameContent, ShowsTheCaretWhereTheKeysGo) {
    const FrameId a = Add("a"), b = Add("b");
    Tick();
    const auto hasCaret = [](FrameId id) { return GetAlpha(id, FRAME_CARET_LAYER) != NOT_DRAWN; };
    EXPECT_FALSE(hasCaret(a));
    FrameSetFocus(a);
    EXPECT_TRUE(hasCaret(a));
    Tick(0.6f);
    EXPECT_FALSE(hasCaret(a));
    // Building the frame anew must not restart the blinking. At 0.7 seconds the caret is still
    // hidden, and at 1.2 it is back.
    FrameInvalidate(a);
    Tick(0.1f);
    EXPECT_FALSE(hasCaret(a));
    Tick(0.5f);
    EXPECT_TRUE(hasCaret(a));
    FrameSetFocus(b);
    EXPECT_FALSE(hasCaret(a));
    EXPECT_TRUE(hasCaret(b));
    // Destroys the frame that holds the caret, then lets the blinking run on without it.
    FrameDestroy(b);
    Tick(1);
}

TEST_F(FrameContent, DimsWhatLiesBehindAModalFrame) {
    const FrameId modal = Add("modal", "", FRAME_STYLE_MODAL | FRAME_STYLE_POPUP);
    const auto alpha = [&] { return Draw({&FrameFromId(modal)->m_backdrop->model, 1}); };
    Tick();
    EXPECT_EQ(alpha(), 0);
    Tick(0.125f);
    // Half the time to 51 already brings 38, about three quarters of the way.
    EXPECT_EQ(alpha(), 38);  // quickly at first
    Tick(0.125f);
    EXPECT_EQ(alpha(), 51);
    // The backdrop keeps its 51: neither the opacity of the modal frame nor a rebuild changes it.
    FrameSetOpacity(modal, 0.5f);
    FrameInvalidate(modal);
    Tick(1);
    EXPECT_EQ(alpha(), 51);
}

// ---- Image lists ----

TEST(FrameImageList, PacksImagesIntoPages) {
    const auto origin = [](HFrameImageList list, u32 index) {
        Size2f size;
        Coord2f position;
        HandleClose(FrameImageListGetImage(list, index, &size, &position));
        return position;
    };
    const HFrameImageList art =
        FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {32, 32}, {256, 128}, u"no such file", 30);
    // A page of 256 by 128 holds 8 images of 32 per row, so index 9 is in column 1, row 1. The
    // extra half texel puts the position on the centre of the first texel. The missing file
    // doesn't keep the list from being made.
    EXPECT_EQ(origin(art, 9), (Coord2f{32.5f / 256, 32.5f / 128}));
    HandleClose(art);

    const HFrameImageList list = FrameImageListCreate(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {24, 600});
    EXPECT_EQ(FrameImageListGetImageDims(list), (Size2f{24, 600}));
    for (u32 index = 0; index < 6; ++index)
        EXPECT_EQ(FrameImageListAllocIndex(list), index);
    // Freed indices are handed out again, the last one freed first: 5, then 3. After that the list
    // grows to 6.
    FrameImageListFreeIndex(list, 3);
    FrameImageListFreeIndex(list, 5);
    for (const u32 index : {5, 3, 6})
        EXPECT_EQ(FrameImageListAllocIndex(list), index);
    // 24 by 600 is rounded up to a page of 32 by 1024, which has room for one image. Index 6
    // therefore starts in the corner of a page of its own.
    EXPECT_EQ(origin(list, 6), (Coord2f{0.5f / 32, 0.5f / 1024}));
    HandleClose(list);
}
