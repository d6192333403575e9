#include "Frame/Controls/Ctl3dModel.h"

#include "Frame/CtlInstance.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlApi.h"

namespace {

constexpr u32 MODEL_FLAGS = MODEL_CREATE_NO_IMPOSTOR | MODEL_CREATE_HIGH_DETAIL | MODEL_CREATE_SHOW_AT_ONCE;
constexpr f32 FIELD_OF_VIEW = 0.5235988f;
constexpr f32 FAR_PLANE = 1000;

struct Light {
    GrRgb secondColor;
    f32 secondIntensity;
    Coord3f direction;
    GrRgb mainColor;
    f32 mainIntensity;
};
struct Play {
    u32 flags;
    u32 sequenceId;
};

class C3dModel : public CtlInstance<C3dModel> {
public:
    ~C3dModel() override {
        CloseLight();
        HandleCloseSafe(m_model);
    }

private:
    void OnFrameMsg(const FrameHdr* hdr, const void* msg, void*) override {
        switch (hdr->msgId) {
            case CTL_3D_MODEL_MSG_SET_EYE:
                m_eye = *static_cast<const Coord3f*>(msg);
                break;
            case CTL_3D_MODEL_MSG_SET_TARGET:
                m_target = *static_cast<const Coord3f*>(msg);
                break;
            case CTL_3D_MODEL_MSG_SET_LIGHT:
                SetLight(*static_cast<const Light*>(msg));
                break;
            case CTL_3D_MODEL_MSG_SET_MODEL:
                HandleCloseSafe(m_model);
                m_model = ModelCreate(static_cast<const char16_t*>(msg), {}, MODEL_FLAGS);
                break;
            case CTL_3D_MODEL_MSG_PLAY_SEQUENCE: {
                const Play& play = *static_cast<const Play*>(msg);
                ASSERT(m_model);
                ModelPlaySequence(m_model, play.sequenceId, play.flags);
                break;
            }
        }
    }

    void OnFrameRender3d(const FrameMsgRender3d& msg) override {
        ASSERT(m_model);
        ASSERT(m_light);
        m_grModels.Truncate(0);
        ModelAnimate(m_model, msg.elapsed, &m_grModels, 0);

        GrTransformPush(GR_TRANSFORM_PROJECTION);
        GrTransformPush(GR_TRANSFORM_VIEW);
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformLookAt(GR_TRANSFORM_VIEW, m_eye, m_target, {0, 0, -1});
        FrameSetProjection(m_frameId, FIELD_OF_VIEW, FAR_PLANE, GR_PERSPECTIVE_WIDTH);
        GrModelsSetFrustum(m_grModels.Span());
        GrModelsSetLightZone(m_grModels.Span(), m_zone);

        GrDeviceClear({}, GR_CLEAR_DEPTH, 0);
        GrLightEnable(m_light);
        GrDevicePushHaze({});
        GrDeviceSetHaze({}, 0, 0, 0);
        GrDeviceSetHazeRange({}, 0, 0);
        GrDeviceRender({}, m_grModels.Span(), 0);
        GrLightDisable(m_light);
        GrDevicePopHaze({});
        GrTransformPop(GR_TRANSFORM_VIEW);
        GrTransformPop(GR_TRANSFORM_PROJECTION);
    }

    void SetLight(const Light& light) {
        CloseLight();
        if (!light.mainIntensity && !light.secondIntensity) return;
        m_zone = GrLightZoneCreate(GR_LIGHT_ZONE_ALONE);
        m_light = GrLightCreateInZone(m_zone, GR_LIGHT_DIRECTIONAL, light.mainColor, light.mainIntensity);
        GrLightSetDirection(m_light, light.direction, false);
        GrLightSetColor2(m_light, light.secondColor, light.secondIntensity);
        GrLightDisable(m_light);  // it shines only on this model
    }
    void CloseLight() {
        HandleCloseSafe(std::exchange(m_light, {}));
        HandleCloseSafe(std::exchange(m_zone, {}));
    }

    Coord3f m_eye, m_target;
    HGrLight m_light;
    HGrLightZone m_zone;
    HModel m_model;
    ModelList m_grModels;
};

}  // namespace

u32 Ctl3dModelProc(const FrameHdr* hdr, const void* msg, void* out) {
    return C3dModel::FrameProc(hdr, msg, out);
}

void Ctl3dModelSetEye(FrameId frameId, const Coord3f& eye) {
    FrameSendMsg(frameId, CTL_3D_MODEL_MSG_SET_EYE, &eye);
}

void Ctl3dModelSetTarget(FrameId frameId, const Coord3f& target) {
    FrameSendMsg(frameId, CTL_3D_MODEL_MSG_SET_TARGET, &target);
}

void Ctl3dModelSetLight(FrameId frameId, const Coord3f& direction, GrRgb mainColor, f32 mainIntensity,
                        GrRgb secondColor, f32 secondIntensity) {
    const Light light = {secondColor, secondIntensity, direction, mainColor, mainIntensity};
    FrameSendMsg(frameId, CTL_3D_MODEL_MSG_SET_LIGHT, &light);
}

void Ctl3dModelSetModel(FrameId frameId, const char16_t* fileName) {
    FrameSendMsg(frameId, CTL_3D_MODEL_MSG_SET_MODEL, fileName);
}

void Ctl3dModelPlaySequence(FrameId frameId, u32 sequenceId, u32 flags) {
    const Play play = {flags, sequenceId};
    FrameSendMsg(frameId, CTL_3D_MODEL_MSG_PLAY_SEQUENCE, &play);
}
