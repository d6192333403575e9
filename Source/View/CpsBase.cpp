/*
 * Keeps what a composite wears in its slots and builds the models linked to its body. Setting a
 * slot stores the item's data, with the file and dye of a costume laid over it, and marks the
 * links concerned as invalid. CpsUpdate later walks the pending composites, and Process unlinks,
 * creates, scales and dyes what was marked, so several changes between two updates cost one
 * rebuild. When a costume changes, SetSlotItem runs again for the slots it covers.
 */
#include <algorithm>
#include <bit>

#include "Base/Log.h"
#include "Game/Mission/MsCliConfig.h"
#include "Graphics/GrTexture.h"
#include "Image/ImgBlt.h"
#include "Text/ConstFile.h"
#include "View/CpsInternal.h"

namespace {

// Holds the living composites, so that item changes reach them; the cache is flushed when the last
// one goes.
TList<CICompositeBase> s_all(&CICompositeBase::m_linkToAll);
TList<CICompositeBase> s_pending(&CICompositeBase::m_linkToPending);

// What shows a costume: composites in the new kind of colours, one at a time.
constexpr u32 OVERRIDE_FLAGS = ITEM_FLAG_NEW_COLOR | ITEM_FLAG_COMPOSITE | ITEM_FLAG_CRAFT_ONE;

constexpr u32 LINK_LEFT = 0x1, LINK_RIGHT = 0x2;

// Bits of the links on which an item of this type is held.
u32 GetLinks(u32 itemType) {
    // Bit n stands for link n, the index into m_linkModels and m_linkSlot: 0x8 is link 3. Type 32
    // takes two links at once, and 0 means that no link shows the item.
    switch (itemType) {
        case 1:
        case 2:
        case 6:
        case 22:
        case 26:
        case 27:
        case 28:
        case 36:
        case 42:
            return LINK_RIGHT;
        case 5:
        case 12:
        case 15:
        case 35:
            return LINK_LEFT;
        case 16:
            return 0x4;
        case 24:
            return 0x8;
        case 32:
            return LINK_LEFT | LINK_RIGHT;
        default:
            return 0;
    }
}

// The slots that show pieces of a body costume, in the order in which they follow it, and the piece of each.
struct CostumePiece {
    u32 slot;
    u32 piece;
};
constexpr CostumePiece s_costumePieces[] = {
    {CPS_SLOT_FEET, 0}, {CPS_SLOT_LEGS, 1}, {CPS_SLOT_HANDS, 2}, {CPS_SLOT_CHEST, 3}};

// Things that are held follow the size of who holds them, within limits.
f32 GetLinkScale(HModel body) {
    // A default scale set on the body wins over any measuring.
    if (const f32 scale = ModelGetDefaultScale(body); scale != 1) return scale;
    constexpr f32 NORMAL = 72, MIN = 48, MAX = 96;
    f32 radius, top, bottom;
    ModelGetExtents(body, 0, &radius, &top, &bottom);
    const f32 height = (top - bottom) * ModelGetScale(body);
    // The limits lie outside the clamp: 48 / 72 is about 0.67 and 96 / 72 about 1.33. A height
    // beyond them thus gives exactly 0.8 or 1.2, and one between them gives 1.
    return height < MIN || height > MAX ? std::clamp(height / NORMAL, 0.8f, 1.2f) : 1;
}

}  // namespace

// ---- Life ----

CICompositeBase::CICompositeBase(HModel model) : m_model(model) {
    ASSERT(model);
    s_all.Link(this);
    // A new composite is pending at once, so the next CpsUpdate processes it even if no slot is
    // set.
    Queue();
}

CICompositeBase::~CICompositeBase() {
    HandleClose(m_model);
    for (const HModel link : m_linkModels)
        HandleCloseSafe(link);
    s_all.Unlink(this);
    if (s_all.IsEmpty()) CpsCacheFlush();
}

void CICompositeBase::Queue() {
    s_pending.Link(this);
}

void CpsUpdate() {
    for (CICompositeBase *composite = s_pending.Head(), *next; composite; composite = next) {
        // Read before Unlink, after which the composite no longer leads to its neighbour.
        next = s_pending.Next(composite);
        // A composite whose Process returns false stays in the list and gets another turn at the
        // next update.
        if (composite->Process()) s_pending.Unlink(composite);
    }
}

void CpsOnItemChanged(u32 itemId) {
    // Empty slots hold id 0, so a zero would match all of them.
    ASSERT(itemId);
    for (CICompositeBase* composite = s_all.Head(); composite; composite = s_all.Next(composite))
        composite->OnItemChanged(itemId);
}

// ---- Slots ----

// What the slot shows in place of its item: the costume itself, or a piece of it.
bool CICompositeBase::ResolveCostume(u32 slot, u32 itemId) {
    // Professions count from 1 and the pieces of a set from 0, hence the - 1 below. Without a
    // valid profession the override stays as it is and no change is reported.
    const u32 profession = GetProfession();
    if (!profession || profession >= CHAR_PROFESSIONS) return false;
    u32 shown = 0;
    if (slot == CPS_SLOT_COSTUME_BODY || slot == CPS_SLOT_COSTUME_HEAD) {
        shown = itemId ? ItemCliGetData(itemId)->fileId : 0;
    } else if (slot == CPS_SLOT_HEAD) {
        if (m_slotItemId[CPS_SLOT_COSTUME_HEAD])
            if (const u32 set = ConstCostume2FindSet(m_slotItemData[CPS_SLOT_COSTUME_HEAD].fileId, 0))
                shown = ConstCostume2GetPiece(set, profession - 1);
    } else if (m_slotItemId[CPS_SLOT_COSTUME_BODY]) {
        const auto piece = std::ranges::find(s_costumePieces, slot, &CostumePiece::slot);
        // The costume is found by the file stored for its slot, so that slot must be up to date
        // before the covered ones are resolved. A set of 0 leaves `shown` at 0, and the slot shows
        // its own item.
        const u32 set = ConstCostume1FindSet(m_slotItemData[CPS_SLOT_COSTUME_BODY].fileId, 0);
        if (set && piece != std::end(s_costumePieces)) shown = ConstCostumeGetPiece(set, piece->piece, profession - 1);
    }
    // True also when the same costume file shows as before. Its dye may be another one, and only a
    // true result makes SetSlotItem go through the whole change again.
    const bool isOther = std::exchange(m_slotOverride[slot], shown) != shown;
    return isOther || shown;
}

// Pieces take the costume's dye.
void CICompositeBase::ApplyOverride(u32 slot, ItemData* data) const {
    data->fileId = m_slotOverride[slot];
    data->flags |= OVERRIDE_FLAGS;
    // The costume slots keep the dye of their own item.
    if (slot == CPS_SLOT_COSTUME_BODY || slot == CPS_SLOT_COSTUME_HEAD) return;
    const ItemData& costume = m_slotItemData[slot == CPS_SLOT_HEAD ? CPS_SLOT_COSTUME_HEAD : CPS_SLOT_COSTUME_BODY];
    data->dye = costume.dye;
    data->color = costume.color;
}

void CICompositeBase::SetSlotItem(u32 slot, u32 itemId, u32 dyeOverride) {
    ASSERT(slot < arrsize(m_slotItemId));
    if (itemId && !ItemCliValidate(itemId)) {  // it hasn't been described, or is gone
        LogMsg(LOG_ERROR, "Composite: slot %u shows an unknown item (%u)", slot, itemId);
        // From here on an unknown item is handled like an empty slot, so whatever showed there
        // before is removed.
        itemId = 0;
    }
    // Has to come first, since it sets the m_slotOverride that the branches below read.
    const bool hasCostumeChanged = ResolveCostume(slot, itemId);
    const u32 oldId = m_slotItemId[slot];
    ItemData& stored = m_slotItemData[slot];
    // An empty slot counts as empty only if no costume piece shows in it. The old state is dropped
    // before RefreshCostumed, so that covered slots no longer find the costume.
    if (!itemId && !m_slotOverride[slot]) {
        if (!oldId && !hasCostumeChanged) return;
        OnSlotRemoved(slot);
        stored = {};
        m_slotItemId[slot] = 0;
        if (hasCostumeChanged) RefreshCostumed(slot);
        return;
    }
    // With no item but a costume piece, the data starts out blank and ApplyOverride fills in file,
    // flags and dye.
    ItemData data = itemId ? *ItemCliGetData(itemId) : ItemData{};
    const bool isCostume = slot == CPS_SLOT_COSTUME_BODY || slot == CPS_SLOT_COSTUME_HEAD;
    if (m_slotOverride[slot]) ApplyOverride(slot, &data);
    // A given dye is for the item or the costume itself; a piece keeps the dye that it took from
    // its costume.
    if (dyeOverride && (isCostume || !m_slotOverride[slot])) {
        data.flags |= ITEM_FLAG_NEW_COLOR;
        data.color = static_cast<u16>(dyeOverride);
    }
    const bool hasColorChanged = (data.flags ^ stored.flags) & ITEM_FLAG_NEW_COLOR || data.color != stored.color;
    // If only the colour differs, a refresh is enough; if nothing differs, no link is rebuilt.
    if (itemId == oldId && !hasCostumeChanged) {
        if (!hasColorChanged) return;
        stored = data;
        return OnSlotRefresh(slot);
    }
    // The file id is asked as well, because a costume piece can show without an item. Removal
    // comes before the new data is set: done afterwards, it would clear the links that OnSlotSet
    // has just claimed.
    if (oldId || stored.fileId) OnSlotRemoved(slot);
    m_slotItemId[slot] = itemId;
    stored = data;
    OnSlotSet(slot);
    // Comes after `stored` is written, because covered slots look up the costume's file and dye
    // there.
    if (hasCostumeChanged) RefreshCostumed(slot);
}

// The slots that the costume covers, or did, show what is theirs now.
void CICompositeBase::RefreshCostumed(u32 slot) {
    // Each covered slot is set again with the item it already has. None of them is a costume slot,
    // so the nested call refreshes nothing further and the recursion ends.
    const auto refresh = [this](u32 covered) { SetSlotItem(covered, m_slotItemId[covered], 0); };
    if (slot == CPS_SLOT_COSTUME_BODY) {
        for (const CostumePiece& piece : s_costumePieces)
            refresh(piece.slot);
        if (MissionCliGetConfigValue(u"CostumeRefreshFix", 1)) refresh(CPS_SLOT_HEAD);
    } else if (slot == CPS_SLOT_COSTUME_HEAD) {
        refresh(CPS_SLOT_HEAD);
    }
}

void CICompositeBase::CopyCostumeDye(u32 costumeSlot, u32 slot) {
    m_slotItemData[slot].dye = m_slotItemData[costumeSlot].dye;
    m_slotItemData[slot].color = m_slotItemData[costumeSlot].color;
    OnSlotRefresh(slot);
}

void CICompositeBase::OnItemChanged(u32 itemId) {
    for (u32 slot = 0; slot < CPS_EQUIP_SLOTS; ++slot) {
        if (m_slotItemId[slot] != itemId) continue;
        // The data is copied anew from the item, so the costume file has to be laid over it once
        // more.
        ItemData data = *ItemCliGetData(itemId);
        if (m_slotOverride[slot]) ApplyOverride(slot, &data);
        m_slotItemData[slot] = data;
        // Covered slots hold copies of the costume's dye, and they have other item ids, so this
        // loop wouldn't update them by itself.
        if (m_slotOverride[slot] && slot == CPS_SLOT_COSTUME_HEAD) CopyCostumeDye(slot, CPS_SLOT_HEAD);
        if (m_slotOverride[slot] && slot == CPS_SLOT_COSTUME_BODY)
            for (const CostumePiece& piece : s_costumePieces)
                CopyCostumeDye(slot, piece.slot);
        OnSlotRefresh(slot);
    }
}

// ---- Links ----

u32 CICompositeBase::GetItemClassFlags(u32 slot) {
    const u32 links = m_slotItemId[slot] ? GetLinks(m_slotItemData[slot].type) : 0;
    // Takes the lowest link of the item: bits 0x3 give link 0, and 0x4 gives link 2. Until Process
    // has built the model the answer is 0.
    const HModel model = links ? m_linkModels[std::countr_zero(links)] : HModel();
    return model ? ModelGetClassFlags(model) : 0;
}

HModel CICompositeBase::GetLinkModel(u32 slot, u32 hand) const {
    ASSERT(slot < arrsize(m_slotItemId));
    const u32 links = m_slotItemId[slot] ? GetLinks(m_slotItemData[slot].type) : 0;
    if (!links) return {};
    // For bits 0x3, hand 0 gives link 0 and any other value link 1. With a single bit both ways
    // agree: 0x2 gives link 1 for either hand.
    const u32 link = hand ? std::bit_width(links) - 1 : std::countr_zero(links);  // of the one or two
    const HModel model = m_linkModels[link];
    return model ? HandleDuplicate(model) : model;
}

void CICompositeBase::OnSlotSet(u32 slot) {
    // Claims the links by item type; if another slot held one of them, the slot set last shows
    // there.
    MarkLinks(GetLinks(m_slotItemData[slot].type), slot);
}

void CICompositeBase::OnSlotRefresh(u32 slot) {
    // Goes by the links that the slot still holds, not by item type, so a refresh doesn't take
    // back a link that another slot has claimed since.
    MarkLinks(GetLinksOf(slot), slot);
}

void CICompositeBase::OnSlotRemoved(u32 slot) {
    // For the same reason, removing an item leaves alone a link that now shows another slot.
    MarkLinks(GetLinksOf(slot), CPS_SLOT_NONE);
}

// The links that show it. One that it has had may show another slot by now.
u32 CICompositeBase::GetLinksOf(u32 slot) const {
    u32 links = 0;
    for (u32 link = 0; link < CPS_LINKS; ++link)
        if (m_linkSlot[link] == slot) links |= 1u << link;
    return links;
}

void CICompositeBase::MarkLinks(u32 links, u32 slot) {
    // Items without a link, such as armour, don't queue the composite here.
    if (!links) return;
    for (u32 link = 0; link < CPS_LINKS; ++link)
        if (links >> link & 1) m_linkSlot[link] = static_cast<u8>(slot);
    // Marks add up until Process clears them; a link marked twice is rebuilt once, from the slot
    // noted last.
    m_linkInvalid |= links;
    Queue();
}

bool CICompositeBase::Process() {
    for (u32 link = 0; link < CPS_LINKS; ++link)
        if (m_linkInvalid >> link & 1) RebuildLink(link);
    m_linkInvalid = 0;
    return true;
}

void CICompositeBase::RebuildLink(u32 link) {
    static constexpr u32 s_actionPoint[CPS_LINKS] = {0x0932B878, 0x5F19EA9B, 0x00009A20, 0x002AE38F};
    HModel& shown = m_linkModels[link];
    if (shown) {
        // The old model is unlinked while its handle is still open, and before any early return,
        // so a link that ends up empty shows nothing.
        ModelUnlink(m_model, s_actionPoint[link], shown);
        HandleClose(std::exchange(shown, {}));
    }
    if (m_linkSlot[link] == CPS_SLOT_NONE) return;
    const ItemData& data = m_slotItemData[m_linkSlot[link]];
    if (!data.fileId || !FileExistsId({}, data.fileId, 0)) return;  // it comes when the slot is set again
    const HModel model = ModelCreate(ConstFileName(data.fileId), {}, MODEL_CREATE_NO_IMPOSTOR);
    // A model that is turned down is closed here, as nothing else holds it yet.
    if (!CanLink(model)) return HandleClose(model);
    ModelSetScale(model, GetLinkScale(m_model));
    ModelLink(m_model, s_actionPoint[link], model, 0);
    if (!ConstItemColorIsIdentity(data.color, data.flags)) DyeLink(model, data);
    // Kept open until the next rebuild or the destructor.
    shown = model;
}

void CICompositeBase::DyeLink(HModel model, const ItemData& data) const {
    constexpr u32 BLIT_ARMOR = 1;
    HGrTexture target, base;
    ModelGetTexture(model, BLIT_ARMOR, &target, &base);
    if (target) {
        // With a base the dye goes on a separate copy, because the undyed target is needed for
        // blending. Without one, `work` is a second handle to the target itself, which is tinted
        // all over.
        const HGrTexture work = base ? GrTextureDuplicate(target) : HandleDuplicate(target);
        CpsTexAdjustColor(work, CpsUnpackDye(data.color, data.flags, data.dye));
        if (base) {  // its alpha tells where the dye goes
            GrTextureCopy(work, {}, base, GR_BLT_PRESERVE_DEST_RGB);
            // Only where the base's alpha lets it through does the dyed copy replace the target's
            // colours; the target's own alpha stays.
            GrTextureCopy(target, {}, work, GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_ALPHA);
        }
        HandleClose(work);
    } else {
        LogMsg(LOG_ERROR,
               "Linked item specifies a custom color but uses a model file %xthat does not define an armor texture.",
               data.fileId);
    }
    HandleCloseSafe(target);
    HandleCloseSafe(base);
}
