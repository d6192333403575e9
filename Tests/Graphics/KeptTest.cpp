#include "Graphics/GrKept.h"

#include <gtest/gtest.h>

#include <functional>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Recorder.h"

namespace {

class KeptModels : public testing::Test {
protected:
    KeptModels() {
        for (u32 i = 0; i < GR_TRANSFORMS; ++i)
            GrTransformLoadIdentity(static_cast<EGrTransform>(i));
        for (u32 i = 0; i < 4; ++i)
            m_models.push_back(CreateQuad(i < 2 ? 0xFF0000FF : 0xFF00FF00));
    }
    ~KeptModels() override {
        for (HGrModel model : m_models)
            HandleClose(model);
    }

    static HGrModel CreateQuad(GrColor color) {
        const HGrMaterial material = GrBuildColorMaterial(color, GR_MATERIAL_FLAT, 0);
        const HGrModel model = GrBuildQuadModel({0, 0, 1, 1}, 0, GR_TEXTURE_MODE_PICTURE, material);
        HandleClose(material);
        GrModelSetFrustum(model);
        return model;
    }

    // What the back end gets, but for the addresses of constants.
    template <class Draw>
    std::vector<std::vector<u64>> Record(Draw draw) {
        m_recorder.Clear();
        draw();
        GrDeviceFlush({});
        std::vector<std::vector<u64>> records;
        for (CRecorder::Record& record : m_recorder.m_records) {
            if (record.id == DDI_CMD_DRAW_GEOSET) {
                reinterpret_cast<DdiCmdDrawGeoset*>(record.bytes.data())->consts = nullptr;
                record.bytes.back() &= 0xFFFFFFFF;  // the number of constants, without what pads the record
            }
            records.push_back(record.bytes);
        }
        return records;
    }
    bool DrawsAsOthersDo(CGrKeptModels& kept) {
        const auto expected = Record([&] { GrDeviceRender({}, m_models, GR_RENDER_KEEP_ORDER); });
        const auto drawn = Record([&] { kept.Render({}); });
        return drawn == expected && Record([&] { kept.Render({}); }) == expected;
    }

    CRecorder m_recorder;
    std::vector<HGrModel> m_models;
};

}  // namespace

TEST_F(KeptModels, DrawLikeOthersAfterEveryChange) {
    CGrKeptModels kept;
    kept.Set(m_models);
    EXPECT_TRUE(DrawsAsOthersDo(kept));
    const HGrModel model = m_models[1];
    const HGrMaterial material = GrBuildSolidMaterial(0xFFFF0000);
    const HGrGeoset box = GrBuildBoxGeoset({}, {1, 1, 1});
    const std::function<void()> changes[] = {
        [&] { GrModelSetColor(model, 0xFF102030); },
        [&] { GrModelSetOpacity(model, 100); },
        [&] { GrModelSetSubmodelColor(model, 0, 0x10203040); },
        [&] { GrModelSetVisible(model, false); },
        [&] { GrModelSetVisible(model, true); },
        [&] { GrModelShowSubmodel(model, 0, false); },
        [&] { GrModelShowSubmodel(model, 0, true); },
        [&] { GrModelSetMaterial(model, 0, material); },
        [&] { GrModelSetGeoset(model, 0, box); },
        [&] {
            GrTransformTranslate(GR_TRANSFORM_VIEW, {1, 2, 3});
            GrModelsSetFrustum(m_models);
        },
        [&] {
            HandleClose(m_models[2]);
            m_models[2] = CreateQuad(0xFFFFFF00);
            kept.Replace(2, {&m_models[2], 1});
        },
        [&] {
            m_models.push_back(CreateQuad(0xFFFFFFFF));
            kept.Set(m_models);
        },
        [&] {
            GrModelSetSubmodelParam(model, 0, 3, {1, 2, 3, 4});
        },
    };
    for (const auto& change : changes) {
        SCOPED_TRACE(&change - changes);
        change();
        EXPECT_TRUE(DrawsAsOthersDo(kept));
    }
    HandleClose(box);
    HandleClose(material);
}

TEST_F(KeptModels, MayStandInSeveralLists) {
    CGrKeptModels kept;
    kept.Set(m_models);
    {
        CGrKeptModels other;
        other.Set(m_models);
        EXPECT_TRUE(DrawsAsOthersDo(other));
        GrModelSetOpacity(m_models[0], 7);
        EXPECT_TRUE(DrawsAsOthersDo(kept));
        EXPECT_TRUE(DrawsAsOthersDo(other));
    }
    EXPECT_TRUE(DrawsAsOthersDo(kept));
    GrModelSetOpacity(m_models[0], 9);
    EXPECT_TRUE(DrawsAsOthersDo(kept));
}

// The back end asks for what the records name, also when nobody else has it any more.
TEST_F(KeptModels, LiveAsLongAsTheyAreDrawn) {
    CGrKeptModels kept;
    HGrModel model = CreateQuad(0xFF123456);
    GrModelSetTag(model, 17);
    kept.Set({&model, 1});
    HandleClose(model);
    static const GrDdiCallbacks* s_callbacks;
    static u32 s_tags;
    s_callbacks = m_recorder.m_callbacks;
    s_tags = 0;
    m_recorder.m_onRecord = [](const GrCommand& record) {
        if (record.id == DDI_CMD_DRAW_GEOSET)
            s_tags += s_callbacks->DdiModelGetTag(static_cast<const DdiCmdDrawGeoset&>(record).model);
    };
    for (u32 frame = 0; frame < 3; ++frame) {
        kept.Render({});
        if (frame == 2) kept.Set({});  // before the queue has run
        GrDeviceFlush({});
    }
    EXPECT_EQ(s_tags, 3 * 17u);
}
