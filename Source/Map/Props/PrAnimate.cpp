/*
 * Turns the props found visible into graphics models to draw. PrAnimate walks the lists that
 * PrUpdateVisible has filled, so that call must come first, and a prop without a model gets one
 * when its turn comes. What was set on a prop lives in the prop itself, so PrCreateModel can apply
 * it to each new model. The first pass rebuilds props.grModels, and each prop remembers its range
 * there, which the test for fading then reads.
 */
#include <algorithm>
#include <limits>

#include "Base/Math.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/PostProc.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Props/PrInternal.h"

namespace {

constexpr u32 CLASS_SOLID = 0x40;  // a model's flag: it never fades
constexpr f32 MIN_HIDING_HEIGHT = 36;

// Neighbours that show the same model don't move in step.
constexpr f32 TIME_FACTORS[] = {1.0f, 1.04f, 1.01f, 1.05f, 1.02f, 1.06f, 1.03f};

// These index the array that PrCreateModel hands to ModelCreate; slots 0 to 2 stay null there.
enum ETextureSlot : u32 { SLOT_OWN = 3, SLOT_CUBE = 4, SLOT_REFRACTION = 5, SLOTS = 6 };

enum EVisMode : u32 { VIS_WITHOUT_COLLISION, VIS_WITHOUT_SIGHT, VIS_BOTH, VIS_SHADE_9, VIS_SHADE_10, VIS_COMPLEXITY };

// The instance's own copy of a texture, as the file has it, or null.
HGrTexture GetFreshTexture(HModel model, bool* isSecond) {
    // Texture 2 wins if the model has both. Restoring it keeps changes from piling up: a second
    // colour adjustment starts from the file's colours, not from the first one's result.
    for (const u32 slot : {2, 1}) {
        HGrTexture texture;
        ModelGetTexture(model, slot, &texture, nullptr);
        if (!texture) continue;
        ModelRestoreTexture(model, slot);
        *isSecond = slot == 2;
        return texture;
    }
    return {};
}

// Reads the prop's range in props.grModels, so it must run after AnimateProp has filled that
// range. A model whose top is at 36 or lower never counts as hiding the target.
bool HidesTarget(const CProps& props, const Prop& prop) {
    const PrModelData& model = props.modelData[prop.modelName];
    return props.isFadeEnabled && !model.isSolid && model.top > MIN_HIDING_HEIGHT &&
           MapHidesTarget({prop.position.x, prop.position.y, model.radius},
                          props.grModels.Span().subspan(prop.grIndex, prop.grCount), props.viewer, props.target);
}

void UpdateOpacity(const CProps& props, f32 seconds, Prop& prop) {
    const f32 before = prop.fade.GetOpacity();
    prop.fade.Update(seconds, HidesTarget(props, prop));
    const f32 opacity = prop.fade.GetOpacity();
    if (opacity != before) ModelSetOpacity(prop.model, MathRoundToUnsigned(opacity * 255));
}

void UpdateRefraction(CProps& props) {
    const HGrTexture texture = PostProcGetRenderTarget(POST_SURFACE_SCENE);
    // Only a changed render target is handed to the models that exist. Later models take it from
    // props.refraction, so this must run before props are animated.
    if (std::exchange(props.refraction, texture) == texture) return;
    for (const Prop& prop : props.props)
        if (prop.flags & PROP_REFRACTS && prop.model) ModelSetTexture(prop.model, SLOT_REFRACTION, texture);
}

void AnimateProp(CProps& props, Prop& prop, f32 seconds, u32 frame, ModelList* models, u32 flags) {
    if (prop.model && ModelHasCome(prop.model)) HandleClose(std::exchange(prop.model, {}));
    if (!prop.model) PrCreateModel(props, prop);
    // A prop on both lists is animated twice in a frame. The second time passes 0 seconds, or its
    // time would advance twice.
    const bool isMoved = std::exchange(prop.lastFrame, frame) == frame;  // in another pass
    ModelAnimate(prop.model, isMoved ? 0 : seconds, models, flags);
}

}  // namespace

void PrCreateModel(CProps& props, Prop& prop) {
    HGrTexture textures[SLOTS];
    if (prop.textureName != PROP_NONE)
        textures[SLOT_OWN] = GrTextureCreateFromFile(props.names[prop.textureName].c_str(), 0);
    if (prop.flags & PROP_MIRRORS_CUBE) textures[SLOT_CUBE] = MapCubeMapGetTexture(prop.position);
    if (prop.flags & PROP_REFRACTS) textures[SLOT_REFRACTION] = props.refraction;
    prop.model = ModelCreate(props.names[prop.modelName].c_str(), prop.position,
                             prop.flags & PROP_MTL_1000 ? u32{MODEL_CREATE_MTL_1000} : 0, textures);
    HandleCloseSafe(textures[SLOT_OWN]);

    ModelPlaySequence(prop.model, prop.sequenceId, prop.sequenceFlags);
    // A callback outranks a colour adjustment: with both set, only the callback runs. Index 0
    // means none.
    if (prop.textureCallback)
        PrApplyTextureCallback(props, prop);
    else if (prop.colorAdjust)
        PrApplyColorAdjust(props, prop);
    if (prop.flags & (PROP_ALWAYS_VISIBLE | PROP_HAS_PLANE))
        ModelSetImpostorDistance(prop.model, std::numeric_limits<f32>::infinity());
    PrApplyVisMode(prop, props.visMode, PROP_VIS_NORMAL);

    PrModelData& data = props.modelData[prop.modelName];
    // Extents read before the model is loaded are provisional: isKnown stays false, and the next
    // model made under this name reads them again.
    if (!data.isKnown) {
        data.isKnown = ModelIsLoaded(prop.model);
        ModelGetExtents(prop.model, 0, &data.radius, &data.top, &data.bottom);
        data.isSolid = ModelGetClassFlags(prop.model) & CLASS_SOLID;
    }
    ModelSetPosition(prop.model, prop.position, prop.forward, prop.up);
    if (prop.scale != 1) ModelSetScale(prop.model, prop.scale);
    // The circle grows with the scale: radius 100 at scale 2 gives 200. PrUpdateVisible takes
    // always-visible props from a separate list, not from the partition.
    if (!(prop.flags & PROP_ALWAYS_VISIBLE))
        PartitionUpdateCircle(props.partition, &prop, {prop.position.x, prop.position.y}, data.radius * prop.scale);
    ModelSetRenderGroup(prop.model, GR_MODEL_IMPOSTOR);  // as the picture that stands in for it
}

void PrApplyColorAdjust(const CProps& props, const Prop& prop) {
    bool isSecond;
    const HGrTexture texture = GetFreshTexture(prop.model, &isSecond);
    if (!texture) return;
    const PrColorAdjust& adjust = props.colorAdjusts[prop.colorAdjust];
    GrTextureAdjustColor(texture, adjust.brightness, adjust.contrast, adjust.hue, adjust.saturation, adjust.value);
    HandleClose(texture);
}

void PrApplyTextureCallback(const CProps& props, const Prop& prop) {
    bool isSecond;
    const HGrTexture texture = GetFreshTexture(prop.model, &isSecond);
    if (!texture) return;
    const CProps::TextureCallback& callback = props.textureCallbacks[prop.textureCallback];
    // Without a callback the texture has still been restored, which is how PrSetTextureCallback
    // takes back an earlier change.
    if (callback.call) callback.call(texture, callback.user, isSecond);
    HandleClose(texture);
}

void PrApplyVisMode(const Prop& prop, u32 mode, u32 oldMode) {
    ASSERT(prop.model);
    // Of these modes only VIS_COMPLEXITY changes the material mode, so only leaving it has
    // something to put back. The shade is set anew each time.
    if (oldMode == VIS_COMPLEXITY) ModelSetMaterialMode(prop.model, MODEL_MATERIAL_NORMAL);
    u32 shade = 0;
    switch (mode) {
        case VIS_WITHOUT_COLLISION:
            shade = prop.flags & PROP_WITHOUT_COLLISION ? 0 : 2;
            break;
        case VIS_WITHOUT_SIGHT:
            shade = prop.flags & PROP_WITHOUT_SIGHT ? 0 : 1;
            break;
        case VIS_BOTH:
            shade = prop.flags & (PROP_WITHOUT_COLLISION | PROP_WITHOUT_SIGHT) ? 0 : 3;
            break;
        case VIS_SHADE_9:
            shade = 9;
            break;
        case VIS_SHADE_10:
            shade = 10;
            break;
        case VIS_COMPLEXITY:
            ModelSetMaterialMode(prop.model, MODEL_MATERIAL_COMPLEXITY);
            break;
    }
    ModelSetDebugDisplay(prop.model, shade);
}

void PrAnimate(CProps& props, bool secondPass, f32 seconds, u32 frame, ModelList* models, ModelList* modelsB) {
    ASSERT(models);
    UpdateRefraction(props);
    if (secondPass) {
        // This pass leaves props.grModels and the ranges in it as the first pass made them, and
        // updates no fade.
        for (Prop* prop : props.visibleInWater)
            AnimateProp(props, *prop, seconds, frame, models, MODEL_ANIMATE_KEEP_DETAIL);
        return;
    }
    ++props.generation;
    props.grModels.Truncate(0);
    // The start moves with the frame number: in frame 9 it is 9 % 7 = 2, so the first prop gets
    // 1.01. A prop that keeps its place in the list gets each factor once in seven frames, on
    // average 7.21 / 7 = 1.03, so such props don't drift apart for good.
    u32 factor = frame % std::size(TIME_FACTORS);
    for (Prop* prop : props.visible) {
        prop->grIndex = props.grModels.Count();
        AnimateProp(props, *prop, seconds * TIME_FACTORS[factor], frame, &props.grModels, 0);
        factor = (factor + 1) % std::size(TIME_FACTORS);
        prop->grCount = props.grModels.Count() - prop->grIndex;
        prop->generation = props.generation;
        UpdateOpacity(props, seconds, *prop);
        const std::span<const HGrModel> own = props.grModels.Span().subspan(prop->grIndex, prop->grCount);
        models->Append(own);
        if (modelsB && prop->flags & PROP_REFRACTS) modelsB->Append(own);
    }
}
