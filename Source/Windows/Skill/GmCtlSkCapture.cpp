/*
 * Plays an effect of three seconds and then destroys its own frame. The cards are quads in one
 * geoset, each in a group with a transform of its own, so a single model carries them all.
 * OnFramePrepare adds up the time, Pose turns it into a colour for the model and a transform for
 * each group, and OnFrameDraw only hands the model over.
 */
#include <numbers>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Skill/GmCtlSkImageEffect.h"

// Two stars that turn against each other, and a halo that closes in on them.

namespace {

constexpr u32 FILE_FLASH = 85012;
constexpr f32 SECONDS = 3;
constexpr f32 FADE_PART = 0.1f;  // of the time, at either end
constexpr f32 PI = std::numbers::pi_v<f32>;

struct Card {
    Rect4i texels;  // of 128 x 128
    f32 firstScale, lastScale;
    f32 lastAngle;
};
// Some texel edges lie outside the texture, such as -1 and 130, so the material has to clamp both
// coordinates. The signs of the angles set the directions: the first card makes half a turn one
// way, the second 108 degrees the other way.
constexpr Card s_cards[] = {
    {{-1, 3, 51, 55}, 1, 0.75f, PI},
    {{-1, 3, 51, 55}, 1, 0.75f, -PI * 3 / 5},
    {{50, 48, 130, 128}, 1.5f, 0.75f, PI / 2},
};
constexpr u32 CARDS = arrsize(s_cards);

HGrGeoset CreateCards() {
    struct Vertex {
        Coord3f position;
        u32 group;
        Coord2f texCoord;
    };
    TArray<Vertex> vertices;
    TArray<u16> indices;
    u32 transforms[CARDS];
    for (u32 card = 0; card < CARDS; ++card) {
        const Rect4i& texels = s_cards[card].texels;
        const auto add = [&](f32 x, f32 y, i32 u, i32 v) {
            vertices.Add({{x, y, 0}, card, Coord2f{static_cast<f32>(u), static_cast<f32>(v)} * (1 / 128.0f)});
        };
        // The indices go in before the card's vertices, while the count is still the number of its
        // first corner: card 1 starts at 4 and gets 4, 6, 5, 4, 7, 6.
        for (const u32 corner : {0, 2, 1, 0, 3, 2})
            indices.Add(static_cast<u16>(vertices.Count() + corner));
        add(-1, 1, texels.left, texels.bottom);
        add(1, 1, texels.right, texels.bottom);
        add(1, -1, texels.right, texels.top);
        add(-1, -1, texels.left, texels.top);
        transforms[card] = card;
    }
    return GrGeosetCreateGrouped(vertices.Count(), GR_FVF_POSITION | GR_FVF_GROUP | GR_FVF_TEXCOORDS(1),
                                 vertices.Data(), indices.Count(), indices.Data(), CARDS, nullptr, CARDS, transforms);
}

class CCapture : public CUiCtl {
public:
    ~CCapture() override { HandleClose(m_model); }

private:
    void OnFrameCreate(FrameParam) override {
        const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(FILE_FLASH), 0);
        const u32 op = GR_TEXOP_ADD_ALPHA;
        const u32 flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA |
                          GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
        const HGrMaterial material =
            GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
        const HGrGeoset geoset = CreateCards();
        m_model = GrModelCreate(1, &geoset, &material);
        // The model goes on using all three after this, so m_model is the one handle left for the
        // destructor.
        HandleClose(geoset);
        HandleClose(material);
        HandleClose(texture);
        GrModelSetMode(m_model, GR_MODEL_INTERFACE);
        Pose();
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFramePrepare(f32 seconds) override {
        m_elapsed += seconds;
        // Past the end Pose must not run: part would exceed 1 and the level would be negative
        // before its cast to unsigned.
        if (m_elapsed > SECONDS)
            FrameDestroy(m_frameId);
        else
            Pose();
    }
    void OnFrameRectChanged(const FrameMsgRect& rect) override { m_size = rect.size; }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BOX_LAYER)) FrameAddModels(m_frameId, {&m_model, 1}, FRAME_BOX_LAYER);
    }

    void Pose() const {
        const f32 part = m_elapsed / SECONDS;
        // After 0.15 seconds part is 0.05, half of the fade, so the level is 127. From 0.3 to 2.7
        // seconds it stays at 255.
        const u32 level = static_cast<u32>(255 * std::min(std::min(part, 1 - part) / FADE_PART, 1.0f));
        GrModelSetColor(m_model, GrColorMake(level, level, level, level));
        // The cards reach from -1 to 1, so this is half a side at scale 1. A frame of 100 by 60
        // gives 64, and the halo shrinks from 96 to 48.
        const f32 reach = 0.8f * (m_size.width + m_size.height) / 2;
        for (u32 group = 0; group < CARDS; ++group) {
            const Card& card = s_cards[group];
            const f32 scale = reach * (card.firstScale + (card.lastScale - card.firstScale) * part);
            GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
            GrTransformScaleTranslate(GR_TRANSFORM_WORLD, {scale, scale, scale},
                                      {m_size.width / 2, m_size.height / 2, 0});
            GrTransformRotate(GR_TRANSFORM_WORLD, card.lastAngle * part, {0, 0, -1});
            GrModelSetTransform(m_model, group);
        }
    }

    HGrModel m_model;
    Size2f m_size;
    f32 m_elapsed = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_PREPARE, &CCapture::OnFramePrepare>()};
};

}  // namespace

u32 GmCtlSkCaptureProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCapture>(hdr, msg, out);
}
