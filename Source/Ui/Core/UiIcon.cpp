/*
 * Loads icon textures, keeps the most recently used ones and composes framed skill icons in image
 * lists. Four caches, one for each kind of key, own their textures; the getters hand out
 * duplicates, while UiIconSetSkill uses the cached handle directly. A cell has two layers: the
 * icon goes into layer 0, the frame and marks into the second. The frame must be set before marks
 * are blended onto it, and graying comes last.
 */
#include "Ui/Core/UiIcon.h"

#include <list>
#include <unordered_map>
#include <utility>

#include "Game/UiMsg.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstItem.h"
#include "Text/ConstSkill.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "View/CpsApi.h"

namespace {

constexpr u32 FILE_OVERLAYS = 104946;
constexpr u32 FILE_EMPTY_SLOT = 122685;
constexpr u32 ICON_TEXTURE_FLAGS = GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_ENABLE_MODIFICATION;
constexpr Coord2u SKILL_ICON_MARGIN{4, 4};

// The values are indices into s_overlaysSkills, so their order has to match the images in the
// overlay file. OVERLAYS is the count.
enum EOverlay : u32 { OVERLAY_FRAME, OVERLAY_EMPTY, OVERLAY_ELITE, OVERLAY_MARK_1, OVERLAY_MARK_2, OVERLAYS };

// The list holds the entries in order of use, and the map finds an entry's place in it by key.
// Both change together: each key in the map points to one live list node.
class CUiIconCache {
public:
    explicit CUiIconCache(u32 maxCount) : m_maxCount(maxCount) {}

    template <class Load>
    HGrTexture Get(u32 key, const Load& load) {  // the cache's own handle
        if (const auto found = m_byKey.find(key); found != m_byKey.end()) {
            // Splicing moves the node without invalidating its iterator, so the map needs no
            // update.
            m_entries.splice(m_entries.end(), m_entries, found->second);
        } else {
            // Makes room before loading: with a limit of 89, the 90th key drops the entry that was
            // unused for longest.
            if (m_entries.size() == m_maxCount) Release(m_entries.front().key);
            m_byKey[key] = m_entries.insert(m_entries.end(), {key, load()});
        }
        // Both branches leave the wanted entry at the end. The handle stays the cache's, so it is
        // good only until that entry is released or pushed out.
        return m_entries.back().texture;
    }
    void Release(u32 key) {
        const auto found = m_byKey.find(key);
        // Releasing a key that was not loaded, or was already pushed out, does nothing.
        if (found == m_byKey.end()) return;
        HandleClose(found->second->texture);
        // The list node goes first, because its iterator is read from the map entry that is erased
        // next.
        m_entries.erase(found->second);
        m_byKey.erase(found);
    }
    void Clear() {
        while (!m_entries.empty())
            Release(m_entries.front().key);
    }

private:
    struct UiIconEntry {
        u32 key;
        HGrTexture texture;
    };
    const u32 m_maxCount;
    std::list<UiIconEntry> m_entries;  // the one that was used last at the end
    std::unordered_map<u32, std::list<UiIconEntry>::iterator> m_byKey;
};

CUiIconCache s_items(89), s_pvpItems(89), s_unlocks(89), s_skills(64);
HFrameImageList s_overlaysSkills;
HGrTexture s_emptySlot;

void SetFrame(HFrameImageList list, u32 index, u32 overlay) {
    // Creates the overlays on first use. AddMark does not, and relies on a SetFrame call before
    // it.
    UiIconCreateSkillOverlays();
    // Copies without blending, so whatever frame or marks the cell had on this layer are replaced.
    FrameImageListCopyImage(list, index, s_overlaysSkills, overlay, FRAME_IMAGE_SECOND_LAYER);
}

void AddMark(HFrameImageList list, u32 index, u32 overlay) {
    FrameImageListCopyImage(list, index, s_overlaysSkills, overlay, FRAME_IMAGE_SECOND_LAYER | FRAME_IMAGE_BLEND);
}

void MakeGray(HFrameImageList list, u32 index) {
    Size2f texSize;
    Coord2f texOrigin;
    const HGrTexture cell = FrameImageListExtractImage(list, index, &texSize, &texOrigin);
    GrTextureAdjustColor(cell, 0, 1, 0, 0.25f, 1);
    // The same gray picture goes into both layers, so a colored frame or mark does not remain on
    // top. Anything added after this would be in color again.
    for (const u32 layer : {0u, FRAME_IMAGE_SECOND_LAYER})
        FrameImageListSetImage(list, index, cell, {}, 0, layer);
    HandleClose(cell);
}

}  // namespace

HGrTexture UiIconGetItem(u32 itemId) {
    ASSERT(itemId);
    // The duplicate belongs to the caller and outlives the cache's own handle, which may be closed
    // as soon as another icon needs the room.
    return HandleDuplicate(s_items.Get(itemId, [&] { return CpsGetItemUiTexture(itemId); }));
}

HGrTexture UiIconGetPvpItem(u32 pvpIndex, u32 extra) {
    ASSERT(pvpIndex);
    // Folds both numbers into one key, which is unique as long as pvpIndex stays below
    // ITEM_PVP_ITEM_COUNT. If that were 100, index 7 with extra 2 would give 207.
    return HandleDuplicate(s_pvpItems.Get(extra * ITEM_PVP_ITEM_COUNT + pvpIndex, [&] {
        const ItemPvpRow& row = ConstItemPvpGetItem(pvpIndex);
        return CpsGetUiTextureDyed(row.fileId, row.flags, row.word, extra);
    }));
}

HGrTexture UiIconGetUnlock(u32 unlockIndex) {
    ASSERT(unlockIndex);
    return HandleDuplicate(s_unlocks.Get(unlockIndex, [&] {
        const ItemPvpUnlockRow& row = ConstItemPvpGetUnlock(unlockIndex);
        return CpsGetUiTexture(row.fileId, row.flags);
    }));
}

void UiIconRelease(u32 itemId) {
    s_items.Release(itemId);
}

void UiIconReleaseItem(u32 itemId) {
    // Has to come before the broadcast: a window that asks again while handling it would otherwise
    // get the old texture from the cache.
    UiIconRelease(itemId);
    FrameBroadcastMsg(UI_MSG_ICON_CHANGED, itemId);
}

HFrameImageList UiIconCreateImageList(u32 /*capacity*/, bool isSmall) {
    constexpr u32 FADES = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    const u32 flags = isSmall ? FADES : 0;
    const HFrameImageList list =
        FrameImageListCreate(GR_FORMAT_ARGB8888, isSmall ? GR_TEXOP_BLEND : GR_TEXOP_LOAD, flags, UI_ICON_DIMS);
    // The second layer blends in both kinds of list, since the icon below has to show through the
    // frame.
    FrameImageListAddLayer(list, GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, flags);
    FrameImageListSetMaterialFlags(list, GR_MATERIAL_WAIT_UNTIL_READY, GR_SORT_PLAIN);
    return list;
}

void UiIconSetSkill(HFrameImageList list, u32 index, u32 skillId, u32 flags) {
    // This flag wins over skillId. Otherwise an id of 0 or one beyond the table gets the empty
    // overlay, and the marks and graying below apply in all three cases.
    if (flags & UI_ICON_SKILL_EMPTY_SLOT) {
        if (!s_emptySlot) s_emptySlot = GrTextureCreateFromFile(ConstFileName(FILE_EMPTY_SLOT), ICON_TEXTURE_FLAGS);
        FrameImageListSetImage(list, index, s_emptySlot, SKILL_ICON_MARGIN, 0, 0);
        SetFrame(list, index, OVERLAY_FRAME);
    } else if (skillId && skillId < SKILLS) {
        const HGrTexture icon = s_skills.Get(skillId, [&] {
            // A skill without an icon file shows the empty slot picture, cached under the skill's
            // own key.
            const u32 fileId = UiGetSkillIconFileId(skillId, false);
            return GrTextureCreateFromFile(ConstFileName(fileId ? fileId : FILE_EMPTY_SLOT), ICON_TEXTURE_FLAGS);
        });
        FrameImageListSetImage(list, index, icon, SKILL_ICON_MARGIN, 0, 0);
        SetFrame(list, index, OVERLAY_FRAME);
        if (ConstSkillGetData(skillId).flags & SKILLFLAG_ELITE) AddMark(list, index, OVERLAY_ELITE);
    } else {
        // Only the second layer is written here; layer 0 keeps what it had.
        SetFrame(list, index, OVERLAY_EMPTY);
    }
    if (flags & UI_ICON_SKILL_MARK_2) AddMark(list, index, OVERLAY_MARK_2);
    if (flags & UI_ICON_SKILL_MARK_1) AddMark(list, index, OVERLAY_MARK_1);
    if (flags & UI_ICON_SKILL_GRAY) MakeGray(list, index);
}

void UiIconSetFromFile(HFrameImageList list, u32 index, const char16_t* filename) {
    ASSERT(filename && filename[0]);
    // Not cached: each call loads the file anew and closes its own handle once the cell is set.
    const HGrTexture icon = GrTextureCreateFromFile(filename, ICON_TEXTURE_FLAGS);
    FrameImageListSetImage(list, index, icon, {}, 0, 0);
    HandleClose(icon);
    SetFrame(list, index, OVERLAY_FRAME);
}

void UiIconCreateSkillOverlays() {
    if (!s_overlaysSkills) s_overlaysSkills = UiCutImages(FILE_OVERLAYS, {256, 128}, UI_ICON_DIMS, OVERLAYS);
}

void UiIconShutdown() {
    // The globals are emptied as their handles are closed, so the checks for an existing handle
    // load them again on next use. The caches likewise stay usable after Clear.
    HandleCloseSafe(std::exchange(s_overlaysSkills, {}));
    HandleCloseSafe(std::exchange(s_emptySlot, {}));
    for (CUiIconCache* cache : {&s_items, &s_pvpItems, &s_unlocks, &s_skills})
        cache->Clear();
}
