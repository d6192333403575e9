#pragma once
#include "Base/List.h"
#include "Game/Item/ItemCli.h"
#include "Text/ConstChar.h"
#include "View/CpsApi.h"
#include "View/CpsTexture.h"

// What stands behind the handles of composites: a body and the things linked to it (CpsBase.cpp), and what players have
// besides (CpsPlayer.cpp).

constexpr u32 CPS_KEY = HANDLE_KEY("comp");
constexpr u32 CPS_LINKS = 4;

enum ECpsSlot : u32 {
    CPS_SLOT_CHEST = 2,
    CPS_SLOT_LEGS = 3,
    CPS_SLOT_HEAD = 4,
    CPS_SLOT_FEET = 5,
    CPS_SLOT_HANDS = 6,
    CPS_SLOT_COSTUME_BODY = 7,
    CPS_SLOT_COSTUME_HEAD = 8,
    CPS_SLOT_NONE = CPS_EQUIP_SLOTS,
};

class CICompositePlayer;

class CICompositeBase : public CRefObject {
public:
    explicit CICompositeBase(HModel model);
    ~CICompositeBase() override;

    void SetSlotItem(u32 slot, u32 itemId, u32 dyeOverride);
    void OnItemChanged(u32 itemId);
    HModel GetLinkModel(u32 slot, u32 hand) const;  // a new handle, or null
    void Queue();                                   // to be processed with the next CpsUpdate

    virtual u32 GetItemClassFlags(u32 slot);
    virtual void OnSlotSet(u32 slot);
    virtual void OnSlotRefresh(u32 slot);  // other colours only
    virtual void OnSlotRemoved(u32 slot);  // while it still has its data
    virtual bool Process();                // false: again in the next frame
    virtual bool CanLink(HModel) { return true; }
    virtual u32 GetProfession() { return CHAR_PROFESSIONS; }
    virtual CICompositePlayer* AsPlayer() { return nullptr; }

    HModel m_model;  // the body
    HModel m_linkModels[CPS_LINKS];
    u32 m_linkInvalid = 0;                                                                    // bits of links
    u8 m_linkSlot[CPS_LINKS] = {CPS_SLOT_NONE, CPS_SLOT_NONE, CPS_SLOT_NONE, CPS_SLOT_NONE};  // whose item each shows
    ItemData m_slotItemData[CPS_EQUIP_SLOTS] = {};
    u32 m_slotItemId[CPS_EQUIP_SLOTS] = {};
    u32 m_slotOverride[CPS_EQUIP_SLOTS] = {};  // composite that a costume shows in its place
    TLink m_linkToAll, m_linkToPending;

private:
    bool ResolveCostume(u32 slot, u32 itemId);  // true: it may look different from now on
    void ApplyOverride(u32 slot, ItemData* data) const;
    void RefreshCostumed(u32 slot);
    void CopyCostumeDye(u32 costumeSlot, u32 slot);
    u32 GetLinksOf(u32 slot) const;
    void MarkLinks(u32 links, u32 slot);
    void RebuildLink(u32 link);
    void DyeLink(HModel model, const ItemData& data) const;
};

// Handles of composites, or the controlled player for a null one that may be so.
CICompositeBase* CpsFromHandle(HComposite composite);
CICompositePlayer* CpsGetPlayer(HCompositePlayer composite);  // null: there is none

class CICompositePlayer final : public CICompositeBase {
public:
    struct Kind {
        u32 race, sex, profession;
    };
    CICompositePlayer(HModel model, u32 flags, u32 resolution, u32 appearance, const Kind& kind);

    u32 GetItemClassFlags(u32 slot) override;
    void OnSlotSet(u32 slot) override;
    void OnSlotRefresh(u32 slot) override;
    void OnSlotRemoved(u32 slot) override;
    bool Process() override;
    bool CanLink(HModel model) override;
    u32 GetProfession() override { return m_kind.profession; }
    CICompositePlayer* AsPlayer() override { return this; }

    bool SetAppearance(u32 appearance, f32* scale);
    void SetItem(u32 compositeId, u32 dyeColor, u32 itemFlags, u32 dye);
    void ResetItems();
    void SetComponentMasks(u32 setBase, u32 clearBase, u32 setItem, u32 clearItem);
    void SetEmblem(u32 teamColorId, const GuildTabard* tabard);
    void ClearEmblem();
    void GetSummary(CpsSummary* summary) const;

    const Kind m_kind;

private:
    void BuildBase();
    void SetBase(u32 component, u32 compositeId);
    void PickFace();
    void PickHair();
    ConstColorEntry PickHairColor() const;
    ConstColorEntry PickSkinColor() const;
    void MarkDirty(u32 components);
    void ShowHead(u32 components, bool isShown);
    bool CoversHead() const;  // the costumes do
    bool CoversFace() const;
    void RemoveItem(u32 slot);
    void PollTextures();

    u32 m_appearance;
    const u32 m_flags;  // ECpsPlayerFlag
    const u32 m_resolution;
    CCompositeComponent m_componentBase[COMPOSITE_COMPONENTS];  // parts of the body; the last one is the emblem
    CCompositeComponent m_componentItem[COMPOSITE_COMPONENTS];
    // Class flags of the pieces that the body was last made of, and which of them is the item of a component.
    static constexpr u8 NO_PIECE = 255;
    u32 m_componentClassFlags[2 * COMPOSITE_COMPONENTS] = {};
    u8 m_componentClassIndex[COMPOSITE_COMPONENTS] = {};
    // Bits of components:
    u32 m_geometryDirty = 0xFF, m_textureDirty = 0xFF;
    u32 m_texturePending = 0;  // some pictures are still placeholders
    u32 m_showBase = 0xFF, m_showItem = 0xFF;
};

// The geometry file of an item for this player, or for sex 0 without one; 0 none.
u32 CpsGetCompositeGeometry(u32 compositeId, const CICompositePlayer* player);
HModel CpsPlayerCreateItemModel(const CICompositePlayer* player, u32 itemId, const Coord3f& position);
