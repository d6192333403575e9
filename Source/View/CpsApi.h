#pragma once
#include <span>

#include "Base/Array.h"
#include "Game/Guild/GuildTabard.h"
#include "Model/MdlApi.h"

// Composites: models of characters that are put together while the game runs. A body of bones carries the geometry of
// face, hair, body and armour, whose textures are painted into those of the body in the colours of skin, hair and dye;
// held things are models of their own, linked to its hands.
//
//   HModel model;
//   f32 scale;
//   HCompositePlayer player = CpsCreatePlayer(0, CPS_RESOLUTION_FULL, appearance, position, &model, &scale);
//   CpsSetSlotItem(player, slot, itemId, 0);
//   ...
//   CpsUpdate();                 // once a frame, before models are animated: what changed is put together
//   ModelAnimate(model, ...);
//   ...
//   HandleClose(model);
//   HandleClose(player);
//
// Composite ids name the records of the data file; 0 is none. Where a composite may be null, it is that of the
// controlled character. All calls come from the game's thread.

using HComposite = THandle<struct HCompositeTag>;
using HCompositePlayer = HComposite;  // one that CpsCreatePlayer made; functions that take it want no other

constexpr u32 CPS_EQUIP_SLOTS = 9;  // 0 and 1 hands, 2 to 6 armour, 7 and 8 costumes of body and head
constexpr u32 COMPOSITE_COMPONENTS = 8;

enum ECpsResolution : u32 {
    CPS_RESOLUTION_FULL = 0,
    CPS_RESOLUTION_HALF = 1,
};
enum ECpsPlayerFlag : u32 {
    CPS_PLAYER_OTHER_SKELETON = 0x1,  // the one for dolls
    CPS_PLAYER_HIGH_DETAIL = 0x2,
    CPS_PLAYER_LINK_LOADED = 0x4,  // held things show only once they are loaded
};
enum ECpsType : u32 {  // what a composite is
    CPS_TYPE_SKELETON = 1,
    CPS_TYPE_OTHER_SKELETON = 2,
    CPS_TYPE_BODY = 3,  // four kinds of parts
    CPS_TYPE_EMBLEM = 9,
    CPS_TYPE_FACE = 10,  // of sex 1, then of sex 0
    CPS_TYPE_HAIR = 12,  // the same
    CPS_TYPE_ITEM = 14,  // from here on
    CPS_TYPES = 20,      // also: none
};

void CpsStartup();  // a missing or damaged data file ends the program
void CpsShutdown();
void CpsUpdate();

// ---- Life. `model` and `scale` may be null; the model is a handle of the caller's own ----
HCompositePlayer CpsCreatePlayer(u32 flags, u32 resolution, u32 appearance, const Coord3f& position, HModel* model,
                                 f32* scale);
HComposite CpsCreateMonster(u32 agentId, u32 classId, const Coord3f& position, HModel* model, f32* scale);
HComposite CpsCreateMonsterFromFiles(u32 modelFileId, u32 geometryFileId, const Coord3f& position, HModel* model,
                                     f32* scale);
void CpsSetControlledPlayer(HCompositePlayer player);  // or null; it is kept by a reference
void CpsApplyNpcComposites(HComposite composite, u32 agentId);

// ---- What it wears ----
void CpsSetSlotItem(HComposite composite, u32 slot, u32 itemId, u32 dyeColor);  // 0: empty; 0: the item's own
u32 CpsGetSlotItem(HComposite composite, u32 slot);
HModel CpsGetModel(HComposite composite);                              // a new handle, as is the next one
HModel CpsGetLinkModel(HComposite composite, u32 slot, u32 leftHand);  // null: none
u32 CpsGetItemClassFlags(HComposite composite, u32 slot);
void CpsOnItemChanged(u32 itemId);

// ---- Looks of players ----
void CpsSetItem(HCompositePlayer player, u32 compositeId, u32 dyeColor, u32 dye);  // without an item; may be null
void CpsResetItems(HCompositePlayer player);                                       // may be null
// Bits of components: their own parts of the body, and those of items.
void CpsSetComponentMasks(HCompositePlayer player, u32 setBase, u32 clearBase, u32 setItem, u32 clearItem);
// False for another profession, race or sex: then a new composite is needed. The player may be null.
bool CpsSetAppearance(HCompositePlayer player, u32 appearance, f32* scale);
void CpsSetEmblem(HCompositePlayer player, const GuildTabard* tabard, u32 teamColorId);  // null: the team's colour only
void CpsSetTeamColor(HCompositePlayer player, u32 teamColorId);
void CpsClearEmblem(HCompositePlayer player);

struct CpsSummary {
    struct Item {
        u32 compositeId;
        u32 dyeColor;
        u32 dye;
    };
    u32 appearance = 0;
    u32 count = 0;
    Item items[5] = {};
};
bool CpsGetSummary(HCompositePlayer player, CpsSummary* summary);  // may be null; false: there is none

// ---- Single items ----
HModel CpsCreateItemModel(u32 itemId, const Coord3f& position);  // an item whose file is a composite
u32 CpsGetItemGeometry(u32 compositeId);                         // file id, 0 none
// Pictures for the interface; always one. File ids are composites where the item's flags say so.
HGrTexture CpsGetItemUiTexture(u32 itemId);
HGrTexture CpsGetUiTexture(u32 fileId, u32 itemFlags);
HGrTexture CpsGetUiTextureDyed(u32 fileId, u32 itemFlags, u32 dyeColor, u32 dye);
HGrTexture CpsGetUiTextureById(u32 fileId);

// ---- Emblems ----
HGrTexture CpsCreateTabardTexture(u32 resolution);
void CpsPaintTabard(HGrTexture texture, u32 resolution, u32 teamColorId, const GuildTabard* tabard);

// ---- What there is ----
u32 CpsGetCompositeType(u32 compositeId);  // ECpsType; CPS_TYPES for an unknown one
bool CpsIsItemComposite(u32 compositeId);
bool CpsMatchComposite(u32 compositeId, u32 profession, u32 type);
std::span<const u16> CpsGetTypeList(u32 type, u32 race, u32 profession);  // composite ids
// Appends the files of some composites, or of all in their small form.
void CpsGetManifest(std::span<const u32> compositeIds, TArray<u32>* fileIds);
void CpsGetManifestAll(TArray<u32>* fileIds);
