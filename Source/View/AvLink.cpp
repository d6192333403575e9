#include "View/AvLink.h"

#include <algorithm>

#include "Graphics/GrModel.h"
#include "Text/ConstFile.h"
#include "View/AvTrigger.h"
#include "View/AvUtil.h"

namespace {

bool ComesInPairs(EAvLinkKind kind) {
    return kind == AV_LINK_EMOTE_PROP || kind == AV_LINK_BOTH_HANDS;
}

u32 GetPoint(EAvLinkKind kind, bool isSecond, HModel model) {
    if (ComesInPairs(kind)) return isSecond ? AV_POINT_RIGHT_HAND : AV_POINT_LEFT_HAND;
    switch (kind) {
        case AV_LINK_ARROW:
        case AV_LINK_RIGHT_HAND:
            return AV_POINT_RIGHT_HAND;
        case AV_LINK_MAP_PROP:
            return AV_POINT_HEAD;
        case AV_LINK_NPC_MARKER:
            return AV_POINT_ORIGIN;
        case AV_LINK_LEFT_HAND:
            return AV_POINT_LEFT_HAND;
        case AV_LINK_SHIELD:
            return AV_POINT_SHIELD;
        default:
            return ModelGetLinkPoint(model);
    }
}

}  // namespace

void CAvLinks::Add(HModel body, EAvLinkKind kind, u32 key, u32 fileId, f32 scale) {
    if (!fileId || Has(kind, key) || !AvUtilHasModel(fileId)) return;
    if (const f32 bodyScale = ModelGetDefaultScale(body); bodyScale != 1) scale = bodyScale;
    for (u32 i = 0; i < (ComesInPairs(kind) ? 2 : 1); ++i) {
        const HModel model = ModelCreate(ConstFileName(fileId), {}, MODEL_CREATE_NO_IMPOSTOR);
        if (scale != 1 && scale != 0) ModelSetScale(model, scale);
        ModelSetRenderGroup(model, GR_MODEL_DECAL);
        u32 point = GetPoint(kind, i, model);
        if (Coord3f place; !point || !AvUtilGetActionPoint(body, point, &place)) point = AV_POINT_ORIGIN;
        ModelLink(body, point, model, MODEL_LINK_OWN_OPACITY);
        m_objects.push_back({kind, key, point, model, HandleDuplicate(body)});
    }
}

bool CAvLinks::Has(EAvLinkKind kind, u32 key) const {
    return std::ranges::any_of(m_objects, [&](const LinkObject& object) {
        return object.kind == kind && object.key == key && !object.isDetaching;
    });
}

void CAvLinks::Remove(EAvLinkKind kind, u32 key) {
    for (LinkObject& object : m_objects)
        if (object.kind == kind && object.key == key) Detach(&object);
    Update();
}

void CAvLinks::RemoveKinds(u32 kindBits) {
    for (LinkObject& object : m_objects)
        if (AvLinkBit(object.kind) & kindBits) Detach(&object);
    Update();
}

void CAvLinks::Detach(LinkObject* object) {
    if (std::exchange(object->isDetaching, true)) return;
    object->endTime = TriggerGetClock() + ModelGetParticleLife(object->model, true);
}

void CAvLinks::Update() {
    std::erase_if(m_objects, [](const LinkObject& object) {
        const bool isOver = object.isDetaching && object.endTime <= TriggerGetClock();
        if (isOver) Release(object);
        return isOver;
    });
}

void CAvLinks::Clear() {
    for (const LinkObject& object : m_objects)
        Release(object);
    m_objects.clear();
}

void CAvLinks::Release(const LinkObject& object) {
    ModelUnlink(object.body, object.point, object.model);
    HandleClose(object.model);
    HandleClose(object.body);
}
