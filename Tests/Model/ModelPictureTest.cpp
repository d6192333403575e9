#include <thread>

#include "Graphics/Picture.h"
#include "Image/GrImage.h"
#include "Model/ModelFiles.h"

// A small lit and textured model in two poses, from its stored file to the picture.

namespace {

constexpr Coord2u SIZE = {160, 160};

// Bands of two colours, dark at one edge.
void WriteTexture(u32 fileId) {
    u8** bits = GrImageAlloc(GR_FORMAT_ARGB8888, {32, 32}, 0);
    GrColor* pixel = reinterpret_cast<GrColor*>(bits[0]);
    for (u32 y = 0; y < 32; ++y)
        for (u32 x = 0; x < 32; ++x)
            *pixel++ = x < 3 || y < 3 ? 0xFF302018 : y / 8 % 2 ? 0xFFC08040 : 0xFFE0D0A0;
    GrImageBuildMips(bits, nullptr, GR_FORMAT_ARGB8888, 32, 32, 1, 0, 0);
    TArray<u8> file;
    EXPECT_TRUE(GrImageWrite(file, u"dds", bits, nullptr, GR_FORMAT_ARGB8888, {32, 32}, 0));
    GrImageFree(bits);
    CModelFiles::Write(fileId, file.Span());
}

void Draw(HModel model, f32 seconds) {
    // Textures arrive after the first frame that asks for them.
    for (u32 frame = 0; frame < 200; ++frame) {
        ModelList list;
        ModelAnimate(model, frame ? 0 : seconds, &list, 0);
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF405060);
        GrModelsSetFrustum(list.Span());
        GrDeviceRender({}, list.Span(), 0);
        GrDeviceFlush({});
        if (ModelFromHandle(model)->m_flags2 & MODEL_FLAG2_WAS_READY && list.Count()) return;
        GrDeviceEndFrame({});
        ModelUpdate(1);  // it fades in
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ADD_FAILURE() << "never ready";
}

}  // namespace

TEST(ModelPicture, AnAnimatedModelInTwoPoses) {
    const CPictureDevice device(SIZE, "Model");
    const CModelFiles files;
    WriteTexture(5);
    StoredModel source = MakePost();
    source.texturePaths = {files.Name(5)};
    source.materials[0].layers[0].texFlags = 0xA;  // modulated by the light
    source.isComposited = false;
    {
        const ModelHolder post(ModelCreateBasic(files.Write(7, source).c_str(), {}));
        const HGrLight sun = GrLightCreate(GR_LIGHT_DIRECTIONAL, {255, 240, 220}, 1);
        GrLightSetColor2(sun, {80, 90, 110}, 1);
        GrLightSetDirection(sun, {1, 1, 1.5f}, false);
        const Coord3f eye = {-130, -150, -110}, aim = {0, 0, -50};
        PictureLookFrom(eye, aim, 0.7f, 1000);
        ModelSetView(eye, aim - eye);

        ModelPlaySequence(post, POST_STILL, MODEL_PLAY_NO_BLEND);
        Draw(post, 0);
        EXPECT_TRUE(device.LooksLike("Upright"));
        ModelPlaySequence(post, POST_BEND, MODEL_PLAY_NO_BLEND);
        Draw(post, 0.6f);
        EXPECT_TRUE(device.LooksLike("Bent"));
        HandleClose(sun);
    }
}
