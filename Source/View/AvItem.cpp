#include "View/AvItem.h"

#include <algorithm>
#include <utility>

#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstColor.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "View/AvChar.h"
#include "View/AvGadget.h"
#include "View/AvManager.h"
#include "View/AvSelect.h"
#include "View/AvSeq.h"
#include "View/AvUtil.h"
#include "View/CpsTexture.h"

namespace {

constexpr u32 FLAG_SHOWN = AV_FLAG_STATE_1;
constexpr u32 FLAG_PICKED = AV_FLAG_STATE_2;

constexpr u32 FILE_GLOW = 23098;
constexpr u32 FILE_DROP = 84584;
constexpr u32 POINT_DROP = 36543;
constexpr u32 SEQUENCE_IDLE = 809390854;
constexpr u32 ITEM_FLAG_NO_GLOW = 0x2000;

struct Pair {
    u32 item;  // agents
    u32 other;
};
TArray<u32> s_waitingItems;  // hidden until their source lets them go
TArray<Pair> s_drops;        // what waits in a gadget, or for a death
TArray<Pair> s_pickedItems;  // who is about to pick them up

template <class T, class Test>
bool Take(TArray<T>* array, T* taken, Test test) {
    T* const found = std::find_if(array->begin(), array->end(), test);
    if (found == array->end()) return false;
    *taken = *found;
    *found = *array->Top();
    array->SetCount(array->Count() - 1);
    return true;
}

struct ItemSounds {
    u32 drop, pickUp;
};
ItemSounds GetSounds(u32 type) {
    switch (type) {
        case 0:
        case 19:
            return {91602, 91603};
        case 2:
        case 15:
        case 16:
        case 24:
            return {91612, 91613};
        case 4:
        case 13:
        case 27:
        case 32:
            return {91617, 91618};
        case 5:
        case 26:
            return {91626, 91627};
        case 7:
            return {91604, 91605};
        case 10:
            return {91619, 91620};
        case 20:
            return {91606, 91611};
    }
    return {91607, 91614};
}
void PlaySound(u32 fileId, const Coord3f& position) {
    AvSoundPlayFile(ConstFileName(fileId), position, false);
}

}  // namespace

CAvItem::CAvItem(u32 agentId, u32 itemId) : CAvAgent(agentId, AV_TYPE_ITEM), m_itemId(itemId) {
    CAvItem::RebuildModel();
    u32 taken;
    if (Take(&s_waitingItems, &taken, [&](u32 waiting) { return waiting == agentId; })) return;
    m_flags |= FLAG_SHOWN;
    FinishAppear();
}

CAvItem::~CAvItem() {
    Pair taken;
    const auto isThis = [&](const Pair& pair) { return pair.item == GetId(); };
    if (TestFlags(FLAG_PICKED)) Take(&s_pickedItems, &taken, isThis);
    Take(&s_drops, &taken, isThis);
    HandleCloseSafe(m_dropModel);
    HandleCloseSafe(m_glowModel);
}

void CAvItem::RebuildModel() {
    const ItemData& data = *ItemCliGetData(m_itemId);
    HModel model;
    if (data.flags & ITEM_FLAG_COMPOSITE) {
        model = CpsCreateItemModel(m_itemId, GetPosition());
    } else {
        model = ModelCreate(ConstFileName(AvUtilGetModelFile(data.fileId)), GetPosition(), 0);
        HGrTexture texture, base;
        ModelGetTexture(model, 1, &texture, &base);
        if (texture && !ConstItemColorIsIdentity(data.color, data.flags))
            CpsTexAdjustColor(texture, CpsUnpackDye(data.color, data.flags, data.dye));
        HandleCloseSafe(texture);
        HandleCloseSafe(base);
    }
    if (GetModel()) {
        if (m_dropModel) ModelUnlink(m_dropModel, POINT_DROP, GetModel());
        ReleaseModel();
    }
    SetModel(model);
    if (m_dropModel) ModelLink(m_dropModel, POINT_DROP, model, 0);
    ModelPlaySequence(model, SEQUENCE_IDLE, MODEL_PLAY_AT_END | MODEL_PLAY_NO_BLEND);
    HandleClose(model);
}

// ---- Falling ----

void CAvItem::Appear(bool withDrop) {
    m_flags |= FLAG_SHOWN;
    RefreshLabel();
    ManagerApplyLabelFilters(this);  // they pass over what isn't there yet
    if (withDrop && AvUtilHasModel(FILE_DROP)) {
        m_dropModel = ModelCreate(ConstFileName(FILE_DROP), GetPosition(), 0);
        const u32 sequence = AvSeqPickVariant(m_dropModel, 0, 0);
        if (sequence != AV_SEQ_NONE) {
            ModelLink(m_dropModel, POINT_DROP, GetModel(), 0);
            TriggerAddForAgent(TRIGGER_TYPE_ITEM_DROPPED, AvUtilGetSeqDuration(m_dropModel, sequence), 0, 0, GetId());
            return;
        }
        HandleClose(std::exchange(m_dropModel, {}));
    }
    FinishAppear();
}

void CAvItem::OnTrigger(CTrigger* trigger) {
    if (trigger->GetType() != TRIGGER_TYPE_ITEM_DROPPED || !m_dropModel) return;
    ModelUnlink(m_dropModel, POINT_DROP, GetModel());
    ManagerReleaseLater(std::exchange(m_dropModel, {}));
    Place();
    FinishAppear();
}

void CAvItem::FinishAppear() {
    if (!ItemCliValidate(m_itemId)) return;  // it was taken away while it fell
    const ItemData& data = *ItemCliGetData(m_itemId);
    if (!m_glowModel && !(data.flags & ITEM_FLAG_NO_GLOW) && AvUtilHasModel(FILE_GLOW))
        m_glowModel = ModelCreate(ConstFileName(FILE_GLOW), GetPosition(), 0);
    PlaySound(GetSounds(data.type).drop, GetPosition());
    RefreshLabel();
}

void ItemWaitForSource(u32 itemAgent, u32 sourceAgent) {
    const CAvChar* const character = ManagerFindChar(sourceAgent);
    const CAvGadget* const gadget = ManagerFindGadget(sourceAgent);
    const bool isDying = character && AvCharDataGet(sourceAgent)->IsDead() && !character->TestState(AV_CHAR_DEAD);
    if (!isDying && (!gadget || gadget->HasOpened())) return;  // nobody would let it go
    s_waitingItems.Add(itemAgent);
    s_drops.Add({itemAgent, sourceAgent});
}

void ItemsRelease(u32 sourceAgent) {
    Pair taken;
    while (Take(&s_drops, &taken, [&](const Pair& pair) { return pair.other == sourceAgent; })) {
        if (CAvItem* const item = ManagerFindItem(taken.item)) item->Appear(true);
    }
}

// ---- Picking up ----

void CAvItem::HoldForPickup(u32 characterAgent) {
    s_pickedItems.Add({GetId(), characterAgent});
    SetFlags(FLAG_PICKED, true);
}

void CAvItem::RemoveUnlessPicked() {
    if (!TestFlags(FLAG_PICKED)) ManagerRemoveAgent(this);
}

void ItemsPickedUp(u32 characterAgent) {
    Pair taken;
    while (Take(&s_pickedItems, &taken, [&](const Pair& pair) { return pair.other == characterAgent; })) {
        CAvItem* const item = ManagerFindItem(taken.item);
        if (!item) continue;
        if (characterAgent == ManagerGetViewAgent()) {
            const u32 itemId = item->GetItemId();
            if (ItemCliValidate(itemId)) PlaySound(GetSounds(ItemCliGetData(itemId)->type).pickUp, item->GetPosition());
            FrameBroadcastMsg(UI_MSG_ITEM_PICKED_UP, itemId);
        }
        item->SetFlags(FLAG_PICKED, false);
        ManagerRemoveAgent(item);
    }
}

void ItemViewsShutdown() {
    s_waitingItems.Clear();
    s_drops.Clear();
    s_pickedItems.Clear();
}

// ---- Who may take it ----

void CAvItem::SetOwner(u32 agentId) {
    if (std::exchange(m_owner, agentId) == agentId) return;
    AvSelectRefresh(GetId());
    if (TestFlags(FLAG_SHOWN)) RefreshLabel();
}

bool CAvItem::IsForPlayer() const {
    return !AgentIsValid(m_owner) || m_owner == ManagerGetViewAgent();
}

void CAvItem::RefreshLabel() {
    const bool isQuiet = ItemCliValidate(m_itemId) && ItemCliGetData(m_itemId)->flags & ITEM_FLAG_NO_LABEL;
    SetFlags(AV_FLAG_NO_NEAR_LABEL, isQuiet || !IsForPlayer());
    ShowLabelAnew();  // in the colour of whose it is now
}

void CAvItem::GetLabels(AvLabel* label, AvLabel* target) {
    constexpr u32 TEXT_RESERVED_FOR = 2502;
    constexpr GrColor OTHERS = 0xFF808080;
    *label = {};
    if (target) *target = {};
    if (!ItemCliValidate(m_itemId)) return;
    const bool isForPlayer = IsForPlayer();
    const GrColor color = isForPlayer ? 0 : OTHERS;
    *label = {.text = ItemCliGetName({.itemId = m_itemId, .flags = isForPlayer ? 255u : 254u, .count = 0}),
              .isAlwaysShown = 1,
              .color = color,
              .nearColor = color};
    if (!target) return;
    target->text = ItemCliGetDescription(m_itemId, 255);
    u32 definition = 0;
    if (!m_owner || !AgentGetDefData(m_owner, &definition, nullptr) || definition != QZ_AGENTDEF_CHAR) return;
    const char16_t* const name = CharCliAgentGetName(m_owner);
    if (!name) return;
    target->text = target->text ? TextConcatIdArgs(TextConcatId(target->text, TEXT_LINE_BREAK), TEXT_RESERVED_FOR,
                                                   {{TEXT_CODED1, name}})
                                : TextEncodeIdArgs(TEXT_RESERVED_FOR, {{TEXT_CODED1, name}});
}

bool CAvItem::GetSelectionArt(u32 variant, GrColor* color) {
    *color = variant ? 0xFF00FF00 : 0x6000FF00;
    return true;
}

bool CAvItem::MatchFilter(u32 mask, f32* weight) {
    constexpr u32 FOR_PLAYER = 0x1000000;
    if (!CAvAgent::MatchFilter(mask, weight) || TestFlags(FLAG_PICKED) || !TestFlags(FLAG_SHOWN)) return false;
    return !(mask & FOR_PLAYER) || IsForPlayer();
}

// ---- Each frame ----

void CAvItem::Update(f32 seconds) {
    if (TestFlags(FLAG_PICKED)) return;
    if (m_owner && !AgentIsValid(m_owner)) SetOwner(0);  // now it is anybody's
    CAvAgent::Update(seconds);
}

bool CAvItem::HitTest(const Coord3f& start, const Coord3f& direction, f32* distance) {
    constexpr f32 WIDER = 1.5f, HEIGHT_MIN = 25;  // small things are hard to hit
    const Coord3f& position = GetPosition();
    return GetShownAlpha() && AvUtilRayCylinder({{position.x, position.y},
                                                 GetRadius() * WIDER,
                                                 position.z - std::max(GetHeight(), HEIGHT_MIN),
                                                 position.z},
                                                start, direction, distance);
}

bool CAvItem::Render(bool isHidden, f32 seconds, ModelList* models) {
    if (isHidden) return false;
    if (ManagerTestFlags(AV_MANAGER_CINEMATIC)) {
        constexpr u32 TYPE_STAGE_THING = 21;
        const u32 type = ItemCliValidate(m_itemId) ? ItemCliGetData(m_itemId)->type : u32{ITEM_TYPES};
        if (type != ITEM_TYPE_BUNDLE && type != TYPE_STAGE_THING) return false;
    }
    UpdateFade();
    if (!TestFlags(FLAG_SHOWN) || !GetShownAlpha()) return false;
    ModelAnimate(m_dropModel ? m_dropModel : GetModel(), seconds, models, 0);
    if (m_glowModel) ModelAnimate(m_glowModel, seconds, models, 0);
    m_flags |= AV_FLAG_MODEL_TESTS;
    return true;
}
