/*
 * Turns handles into composite objects and passes calls on to them, after checking what each call
 * requires. Players are looked up through CpsGetPlayer, which puts the controlled one in place of
 * null; calls that can't accept that assert a handle first. The creating functions give the new
 * composite its body model and the caller a second handle to it. The rest works on single items
 * and records of the data file: interface pictures, dyed through a mask, type checks, and lists of
 * files. CpsStartup has to load that data before records are asked for.
 */
#include <algorithm>

#include "Base/Log.h"
#include "Game/Char/CharCli.h"
#include "Graphics/GrTexture.h"
#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"
#include "Text/ConstFile.h"
#include "View/CpsData.h"
#include "View/CpsInternal.h"

namespace {

// Holds a reference of its own, so the composite lives on when its creator closes the handle.
HCompositePlayer s_controlledPlayer;

}  // namespace

CICompositeBase* CpsFromHandle(HComposite handle) {
    CICompositeBase* const composite = HandleGet<CICompositeBase>(handle, CPS_KEY);
    ASSERT(composite);
    return composite;
}

CICompositePlayer* CpsGetPlayer(HCompositePlayer composite) {
    // Null comes back only if no handle was given and there is no controlled player either. A
    // composite that isn't a player fails the assert below.
    const HCompositePlayer handle = composite ? composite : s_controlledPlayer;
    if (!handle) return nullptr;
    CICompositePlayer* const player = CpsFromHandle(handle)->AsPlayer();
    ASSERT(player);
    return player;
}

void CpsStartup() {
    CpsDataLoad(FILE_COMPOSITE_DATA);
    // From here on a changed item reaches all living composites, which copy its data again into
    // the slots that show it.
    g_itemHooks.onItemChanged = CpsOnItemChanged;
}

void CpsShutdown() {
    CpsCacheFlush();
    CpsSetControlledPlayer({});
}

// ---- Life ----

HComposite CpsCreateMonster(u32 agentId, u32 classId, const Coord3f& position, HModel* model, f32* scale) {
    const HModel body = CpsCacheCreateMonsterModel(agentId, classId, position);
    constexpr u32 NORMAL = 100;
    // The top byte of the appearance is the size in percent: 0x78 is 120 and gives a scale of 1.2.
    // At 100 the model is left as it was created, and the caller still gets 1.
    const u32 percent = CharCliAgentGetClassAppearance(agentId) >> 24;
    const f32 bodyScale = static_cast<f32>(percent) * 0.01f;
    if (percent != NORMAL) ModelSetScale(body, bodyScale);
    if (scale) *scale = bodyScale;
    // The composite keeps `body` and closes it in its destructor; the caller has to close this
    // duplicate itself.
    if (model) *model = HandleDuplicate(body);
    return HandleCreate<HComposite>(new CICompositeBase(body), "HComposite", CPS_KEY);
}

HComposite CpsCreateMonsterFromFiles(u32 modelFileId, u32 geometryFileId, const Coord3f& position, HModel* model,
                                     f32* scale) {
    const HModel body = CpsCacheCreateModelFromFiles(modelFileId, geometryFileId, position);
    // There is no agent here to take a size from, so the scale told is 1.
    if (scale) *scale = 1;
    if (model) *model = HandleDuplicate(body);
    return HandleCreate<HComposite>(new CICompositeBase(body), "HComposite", CPS_KEY);
}

void CpsSetControlledPlayer(HCompositePlayer player) {
    // The new handle is duplicated before the old one is closed. Setting the same player again
    // therefore can't drop its last reference in between.
    const HCompositePlayer old = std::exchange(s_controlledPlayer, player ? HandleDuplicate(player) : player);
    HandleCloseSafe(old);
}

void CpsApplyNpcComposites(HComposite composite, u32 agentId) {
    ASSERT(composite);
    ASSERT(agentId);
    // Classes without the flag keep the geometry they were created with, and so do those for which
    // no composites are found.
    if (!(CharCliAgentGetClassInfo(agentId)->flags & CHAR_CLASS_COMPOSITE)) return;
    u32 ids[CPS_NPC_COMPOSITES];
    if (const u32 count = CpsGetNpcComposites(agentId, ids))
        ModelSetGeometryFileIds(CpsFromHandle(composite)->m_model, {ids, count});
}

// ---- What it wears ----

void CpsSetSlotItem(HComposite composite, u32 slot, u32 itemId, u32 dyeColor) {
    CpsFromHandle(composite)->SetSlotItem(slot, itemId, dyeColor);
}

u32 CpsGetSlotItem(HComposite composite, u32 slot) {
    const auto& m_slotItemId = CpsFromHandle(composite)->m_slotItemId;
    ASSERT(slot < arrsize(m_slotItemId));
    return m_slotItemId[slot];
}

HModel CpsGetModel(HComposite composite) {
    return HandleDuplicate(CpsFromHandle(composite)->m_model);
}

HModel CpsGetLinkModel(HComposite composite, u32 slot, u32 hand) {
    return CpsFromHandle(composite)->GetLinkModel(slot, hand);
}

u32 CpsGetItemClassFlags(HComposite composite, u32 slot) {
    ASSERT(slot < CPS_EQUIP_SLOTS);
    return CpsFromHandle(composite)->GetItemClassFlags(slot);
}

// ---- Looks of players ----

void CpsSetItem(HCompositePlayer composite, u32 id, u32 dyeColor, u32 dye) {
    // The item flag for new colours is set only along with a dye; with dye 0 the colour goes
    // through without it. Without any player the call does nothing.
    ASSERT(id);
    if (CICompositePlayer* const player = CpsGetPlayer(composite))
        player->SetItem(id, dyeColor, dye ? u32{ITEM_FLAG_NEW_COLOR} : 0, dye);
}

void CpsResetItems(HCompositePlayer composite) {
    if (CICompositePlayer* const player = CpsGetPlayer(composite)) player->ResetItems();
}

void CpsSetComponentMasks(HCompositePlayer composite, u32 setBase, u32 clearBase, u32 setItem, u32 clearItem) {
    // No fallback to the controlled player here: the masks belong to one given composite.
    ASSERT(composite);
    CpsGetPlayer(composite)->SetComponentMasks(setBase, clearBase, setItem, clearItem);
}

bool CpsSetAppearance(HCompositePlayer composite, u32 appearance, f32* scale) {
    // Either handle will do, but one must exist, since the result is used without a null check.
    ASSERT(composite || s_controlledPlayer);
    return CpsGetPlayer(composite)->SetAppearance(appearance, scale);
}

void CpsSetEmblem(HCompositePlayer composite, const GuildTabard* tabard, u32 teamColorId) {
    ASSERT(composite);
    CpsGetPlayer(composite)->SetEmblem(teamColorId, tabard);
}

void CpsSetTeamColor(HCompositePlayer composite, u32 teamColorId) {
    ASSERT(teamColorId);
    // Without a tabard only the colour of the team is passed on. SetEmblem's other caller may give
    // both.
    CpsSetEmblem(composite, nullptr, teamColorId);
}

void CpsClearEmblem(HCompositePlayer composite) {
    ASSERT(composite);
    CpsGetPlayer(composite)->ClearEmblem();
}

bool CpsGetSummary(HCompositePlayer composite, CpsSummary* summary) {
    ASSERT(summary);
    *summary = {};
    const CICompositePlayer* const player = CpsGetPlayer(composite);
    if (player) player->GetSummary(summary);
    return player;
}

// ---- Single items ----

HModel CpsCreateItemModel(u32 itemId, const Coord3f& position) {
    ASSERT(itemId);
    ASSERT(ItemCliGetData(itemId)->flags & ITEM_FLAG_COMPOSITE);
    // Built with the looks of the controlled player, or with null if there is none.
    return CpsPlayerCreateItemModel(CpsGetPlayer({}), itemId, position);
}

u32 CpsGetItemGeometry(u32 compositeId) {
    return CpsGetCompositeGeometry(compositeId, CpsGetPlayer({}));
}

namespace {

constexpr u32 UI_TEXTURE_FLAGS = GR_TEXTURE_ENABLE_MODIFICATION | GR_TEXTURE_KEEP_RESIDENT | GR_TEXTURE_FULL_DETAIL;

// The picture with its own colours, and over it, where the mask says so, in those of the dye.
HGrTexture DyePicture(HGrTexture texture, HGrTexture mask, const ConstColorInfo& color) {
    // The dye goes on a full copy first. Neither `texture` nor `mask` is closed or changed here;
    // both stay the caller's.
    const HGrTexture dyed = GrTextureCreateEmpty(GR_FORMAT_DXT5, {64, 64}, 0, UI_TEXTURE_FLAGS);  // takes any mask
    GrTextureCopy(dyed, {}, texture, 0);
    CpsTexAdjustColor(dyed, color);
    // Only the alpha of the mask is taken over; the dyed colours stay.
    GrTextureCopy(dyed, {}, mask, GR_BLT_PRESERVE_DEST_RGB);
    const HGrTexture both = GrTextureCreateEmpty(GR_FORMAT_DXT3, {64, 64}, 0, UI_TEXTURE_FLAGS);
    GrTextureCopy(both, {}, texture, 0);
    // Blending by that alpha puts the dye where the mask is opaque and leaves the plain picture
    // where it is clear. The picture's own alpha is kept, so its outline doesn't change.
    GrTextureCopy(both, {}, dyed, GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_ALPHA);
    HandleClose(dyed);
    return both;
}

// Takes three steps: a composite id becomes the file id of its geometry, the picture and its mask
// are loaded from that file, and the dye is applied if there are both a mask and a colour that
// changes something. The texture returned is the caller's to close.
HGrTexture LoadUiTexture(u32 fileId, u32 itemFlags, u32 dyeColor, u32 dye) {
    if (itemFlags & ITEM_FLAG_COMPOSITE) {
        const u32 geometry = CpsGetItemGeometry(fileId);
        if (!geometry) {
            LogMsg(LOG_ERROR, "LoadUiTexture(): Composite %u does not have geometry.", fileId);
            // A composite without geometry gets a plain white texture, without any dyeing.
            return GrBuildColorTexture(0xFFFFFFFF);
        }
        fileId = geometry;
    }
    HGrTexture texture, maskTexture;
    if (fileId)
        CpsLoadUiImpostor(ConstFileName(fileId), &texture, UI_TEXTURE_FLAGS, &maskTexture, GR_TEXTURE_SOURCE_ONLY);
    ASSERT(texture || !maskTexture);
    if (!texture) {
        texture = GrTextureCreateFromFile(ConstFileName(FILE_ITEM_PICTURE), UI_TEXTURE_FLAGS);
        maskTexture = GrTextureCreateFromFile(ConstFileName(FILE_ITEM_PICTURE + 1), UI_TEXTURE_FLAGS);
        LogMsg(LOG_ERROR, "LoadUiTexture(): Model (fileId = 0x%x) missing ui texture.", fileId);
    }
    // DyePicture runs before the exchange, while `texture` still holds the plain picture; the
    // exchange then hands that one over to be closed.
    if (maskTexture && !ConstItemColorIsIdentity(dyeColor, itemFlags))
        HandleClose(std::exchange(texture, DyePicture(texture, maskTexture, CpsUnpackDye(dyeColor, itemFlags, dye))));
    HandleCloseSafe(maskTexture);
    return texture;
}

}  // namespace

HGrTexture CpsGetItemUiTexture(u32 itemId) {
    ASSERT(itemId);
    const ItemData& data = *ItemCliGetData(itemId);
    return LoadUiTexture(data.fileId, data.flags, data.color, data.dye);
}

HGrTexture CpsGetUiTexture(u32 fileId, u32 itemFlags) {
    return CpsGetUiTextureDyed(fileId, itemFlags, 0, 0);
}

HGrTexture CpsGetUiTextureDyed(u32 fileId, u32 itemFlags, u32 dyeColor, u32 dye) {
    ASSERT(fileId || !(itemFlags & ITEM_FLAG_COMPOSITE));
    // The colour is always read in the new kind here, whatever the flags of the caller say.
    return LoadUiTexture(fileId, itemFlags | ITEM_FLAG_NEW_COLOR, dyeColor, dye);
}

HGrTexture CpsGetUiTextureById(u32 fileId) {
    ASSERT(fileId);
    return LoadUiTexture(fileId, ITEM_FLAG_NEW_COLOR, 0, 0);
}

// ---- What there is ----

u32 CpsGetCompositeType(u32 id) {
    const std::span<const CpsDataItem> items = CpsDataGetItems();
    // Id 0, ids past the end and records with a type above the known ones all give CPS_TYPES; a
    // stored type of 25 comes back as 20.
    return id && id < items.size() ? std::min(items[id].GetType(), u32{CPS_TYPES}) : u32{CPS_TYPES};
}

bool CpsIsItemComposite(u32 id) {
    const u32 type = CpsGetCompositeType(id);
    return type >= CPS_TYPE_ITEM && type < CPS_TYPES;
}

bool CpsMatchComposite(u32 id, u32 profession, u32 type) {
    // The type is compared before the record is read. An unknown id has type CPS_TYPES, and asking
    // for that very type must not lead to a record that doesn't exist.
    return CpsGetCompositeType(id) == type && type < CPS_TYPES && CpsDataGetItem(id).GetProfession() == profession;
}

std::span<const u16> CpsGetTypeList(u32 type, u32 race, u32 profession) {
    return CpsDataGetTypeList(type, race, profession);
}

void CpsGetManifest(std::span<const u32> ids, TArray<u32>* files) {
    ASSERT(files);
    for (const u32 id : ids) {
        const u32 type = CpsGetCompositeType(id);
        // Skeletons, faces and other parts that aren't items are logged but still listed; unknown
        // ids are logged and dropped. Files that several composites share are added once for each.
        if (type < CPS_TYPE_ITEM || type == CPS_TYPES)
            LogMsg(LOG_PERF, "Non-item composite %u requested for manifest", id);
        if (type == CPS_TYPES) continue;
        const CpsDataItem& item = CpsDataGetItem(id);
        if (item.header & CPS_DATA_DEVELOPMENT) continue;
        for (const u32 file : item.file) {
            // The bit has to be free in plain ids.
            ASSERT(!(file & FILE_ID_RESERVED_BIT));
            if (file) files->Add(file);
        }
    }
}

void CpsGetManifestAll(TArray<u32>* files) {
    ASSERT(files);
    // Record 0 means none and is skipped. The minimum keeps the start of the subspan within bounds
    // when there are no records at all.
    for (const CpsDataItem& item : CpsDataGetItems().subspan(std::min<std::size_t>(CpsDataGetItems().size(), 1))) {
        if (item.header & CPS_DATA_DEVELOPMENT) continue;
        // Each file id is raised by the flag of its place in the record, unlike the plain ids of
        // CpsGetManifest.
        for (u32 i = 0; i < CPS_DATA_FILES; ++i)
            if (item.file[i]) files->Add(item.file[i] + CpsDataGetFileFlag(i));
    }
}
