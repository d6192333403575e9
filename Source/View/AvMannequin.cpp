#include "View/AvMannequin.h"

#include <utility>

#include "Base/Math.h"
#include "Download/DnApi.h"
#include "View/AvAgent.h"
#include "View/AvShadow.h"

namespace {

struct Mannequin {
    Coord2f facing = {1, 0};
    Coord3f position;
    HCompositePlayer composite;
    HModel model;
    HShadow shadow;
};
Mannequin s_mannequins[MANNEQUINS];

Mannequin& MannequinGet(u32 index) {
    ASSERT(index < MANNEQUINS);
    return s_mannequins[index];
}

void Place(const Mannequin& mannequin) {
    if (mannequin.model)
        ModelSetPositionForward(mannequin.model, mannequin.position, {mannequin.facing.x, mannequin.facing.y, 0});
}

}  // namespace

void MannequinCreate(u32 index, u32 appearance, std::span<const CpsSummary::Item> items) {
    constexpr u32 SEQUENCE_SHOW = 2307259448;
    constexpr f32 SCALE = 2.5f;
    MannequinDestroy(index);
    Mannequin& mannequin = MannequinGet(index);
    mannequin.composite = CpsCreatePlayer(CPS_PLAYER_HIGH_DETAIL, CPS_RESOLUTION_FULL, appearance, mannequin.position,
                                          &mannequin.model, nullptr);
    TArray<u32> composites, files;
    for (const CpsSummary::Item& item : items) {
        CpsSetItem(mannequin.composite, item.compositeId, item.dyeColor, item.dye);
        composites.Add(item.compositeId);
    }
    CpsGetManifest(composites.Span(), &files);
    DownloadRequest(files.Span(), DOWNLOAD_FLAG_HIGH_PRIORITY);
    Place(mannequin);
    ModelPlaySequence(mannequin.model, SEQUENCE_SHOW, MODEL_PLAY_ONCE | MODEL_PLAY_AT_END | MODEL_PLAY_NO_BLEND);
    ModelSetScale(mannequin.model, SCALE);
}

void MannequinDestroy(u32 index) {
    Mannequin& mannequin = MannequinGet(index);
    HandleCloseSafe(std::exchange(mannequin.shadow, {}));
    HandleCloseSafe(std::exchange(mannequin.composite, {}));
    HandleCloseSafe(std::exchange(mannequin.model, {}));
}

void MannequinSetPlacement(u32 index, const Coord3f& position, Coord2f facing) {
    Mannequin& mannequin = MannequinGet(index);
    mannequin.position = position;
    mannequin.facing = facing == Coord2f{} ? Coord2f{1, 0} : MathNormalize(facing);
    Place(mannequin);
}

void MannequinRender(const Coord3f& eye, f32 seconds, ModelList* models) {
    for (Mannequin& mannequin : s_mannequins) {
        const Coord3f way = mannequin.position - eye;
        const f32 distance = MathLength(way);
        if (!mannequin.model || distance >= AV_VIEW_DISTANCE) {
            HandleCloseSafe(std::exchange(mannequin.shadow, {}));  // others want its outline
            continue;
        }
        if (!mannequin.shadow) mannequin.shadow = AvShadowCreate(mannequin.model, mannequin.position, false);
        AvShadowUpdate(mannequin.shadow, {.model = mannequin.model,
                                          .position = mannequin.position,
                                          .plane = 0,
                                          .seconds = seconds,
                                          .cameraDistance = distance});
        ModelAnimate(mannequin.model, 0, models, 0);
    }
}

void MannequinShutdown() {
    for (u32 index = 0; index < MANNEQUINS; ++index) {
        MannequinDestroy(index);
        s_mannequins[index] = {};
    }
}
