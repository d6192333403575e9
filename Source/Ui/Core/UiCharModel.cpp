#include "Ui/Core/UiCharModel.h"

#include <utility>

#include "Game/Item/ItemCli.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrModel.h"

// ---- Lights ----

namespace {

u32 s_charLightRefCount;
HGrLightZone s_zone;
HGrLight s_lights[2];

HGrLight CreateLight(GrRgb color, f32 intensity, GrRgb ambient, const Coord3f& direction) {
    const f32 scale = ModelGetLightingMode() ? 0.5f : 1;
    const HGrLight light = GrLightCreateInZone(s_zone, GR_LIGHT_DIRECTIONAL, color, intensity * scale);
    GrLightSetColor2(light, ambient, scale);
    GrLightSetDirection(light, direction, false);
    return light;
}

}  // namespace

void UiCharModelLightsAcquire() {
    if (s_charLightRefCount++) return;
    s_zone = GrLightZoneCreate(GR_LIGHT_ZONE_ALONE);
    s_lights[0] = CreateLight({134, 164, 209}, 0.347f, {112, 98, 98}, {0.219465f, -0.845841f, 0.484308f});
    s_lights[1] = CreateLight({255, 205, 125}, 0.323232f, {0, 0, 0}, {0, -1, 0});
}

void UiCharModelLightsRelease() {
    ASSERT(s_charLightRefCount);
    if (--s_charLightRefCount) return;
    for (HGrLight& light : s_lights)
        HandleClose(std::exchange(light, {}));
    HandleClose(std::exchange(s_zone, {}));
}

void UiCharModelLightsApply(std::span<const HGrModel> models) {
    ASSERT(s_charLightRefCount);
    ASSERT(!models.empty());
    GrModelsSetLightZone(models, s_zone);
}

// ---- Pose ----

namespace {

// Kinds of poses, the most fitting first: a letter stands for a sequence.
const char* GetPoses(u32 itemType) {
    switch (itemType) {
        case 1:
        case 2:
        case 12:
        case 27:
            return "wstuhcr";
        case 5:
            return "bswuhcr";
        case 6:
            return "phbuscr";
        case 15:
            return "hbwsucr";
        case 22:
            return "rswcubh";
        case 24:
            return "stuhbcr";
        case 26:
            return "crswuhb";
        case 28:
            return "tsrcubh";
        case 32:
            return "dswtuhc";
        case 35:
            return "yhcwsur";
        case 36:
            return "atrswch";
        default:
            return "usthbcr";
    }
}

constexpr u32 POSE_FIRST = 0x8985FC25;  // of the letter "a", and so on
constexpr u32 POSE_ANY = 0x33E46F23;

}  // namespace

void UiCharModelPlayPose(HModel model, u32 itemId, bool isAlternate) {
    ASSERT(model);
    u32 count = 0, index = 0;
    for (const char* pose = GetPoses(itemId ? ItemCliGetData(itemId)->type : u32{ITEM_TYPES}); !count; ++pose) {
        ModelFindSequence(model, *pose ? POSE_FIRST + static_cast<u32>(*pose - 'a') : POSE_ANY, &count, &index);
        if (!*pose) break;
    }
    ModelPlaySequenceIndex(model, count ? index : 0,
                           MODEL_PLAY_KEEP_TIME | (isAlternate ? u32{MODEL_PLAY_NO_BLEND} : 0u));
}

// ---- Equipment ----

void UiCharModelSetEquipment(HComposite composite, HModel model, std::span<const u32> itemIds,
                             std::span<const u32> dyes, u32 slot, u32 flags) {
    const auto getItem = [itemIds](u32 at) { return ItemCliValidate(itemIds[at]) ? itemIds[at] : 0; };
    const auto set = [&](u32 at, u32 itemId) {
        CpsSetSlotItem(composite, at, itemId, itemId && !dyes.empty() ? dyes[at] : 0);
    };
    const bool isHidden = (slot == ITEM_EQUIP_HELM && flags & UI_CHAR_MODEL_HIDE_HELM) ||
                          (slot == ITEM_EQUIP_COSTUME_1 && flags & UI_CHAR_MODEL_HIDE_COSTUME_1) ||
                          (slot == ITEM_EQUIP_COSTUME_2 && flags & UI_CHAR_MODEL_HIDE_COSTUME_2);
    if (slot > ITEM_EQUIP_SECONDARY_HAND) return set(slot, isHidden ? 0 : getItem(slot));

    const u32 primary = getItem(ITEM_EQUIP_PRIMARY_HAND);
    const bool isTwoHanded = primary && ItemCliGetData(primary)->flags & ITEM_FLAG_TWO_HANDED;
    set(ITEM_EQUIP_SECONDARY_HAND, isTwoHanded ? 0 : getItem(ITEM_EQUIP_SECONDARY_HAND));
    set(ITEM_EQUIP_PRIMARY_HAND, primary);
    UiCharModelPlayPose(model, primary ? primary : getItem(slot), flags & UI_CHAR_MODEL_ALTERNATE_POSE);
}
