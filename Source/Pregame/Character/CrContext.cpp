/*
 * Keeps what the player has chosen for a new character and brings it to the game through requests,
 * one at a time. Choices that come too fast or during a request are only noted, as a pending
 * profession or as bits for slots, and Tick sends them later. ApplyProfession and SendSlot begin a
 * request; SetProfession, OnItemAdded and OnItemRemoved take in the result and end it. Changes are
 * broadcast as CR_MSG_ messages after the state has been stored, so that handlers can read it
 * back. CanCreate holds only when nothing is waiting or under way.
 */
#include "Pregame/Character/CrContext.h"

#include <bit>
#include <vector>

#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Sound/SndMain.h"
#include "Text/ConstLook.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiIcon.h"
#include "View/CpsApi.h"

namespace {

constexpr u32 PROFESSION_INTERVAL_MS = 50, SLOT_INTERVAL_MS = 500;  // after the last change

// ---- Choices: within a race they count from 0, in the appearance word through all races ----

struct Kind {
    u32 race, sex, profession;
};

// Properties without a list of choices, such as the height, give 0. GetChoice and
// MakeRandomAppearance depend on that number as the end of the valid indices.
u32 CountChoices(u32 property, const Kind& kind) {
    const auto countParts = [&kind](u32 type) {  // the type of sex 1 stands before that of sex 0
        return static_cast<u32>(CpsGetTypeList(type + !kind.sex, kind.race, kind.profession).size());
    };
    switch (property) {
        case CHAR_APPEARANCE_FACE:
            return countParts(CPS_TYPE_FACE);
        case CHAR_APPEARANCE_HAIR_STYLE:
            return countParts(CPS_TYPE_HAIR);
        case CHAR_APPEARANCE_HAIR_COLOR:
            return static_cast<u32>(ConstColorHairGet(kind.race, kind.sex, kind.profession).size());
        case CHAR_APPEARANCE_SKIN_COLOR:
            return static_cast<u32>(ConstColorSkinGet(kind.race, kind.sex, kind.profession).size());
    }
    return 0;
}

// Turns an index within the race into the value for the appearance word. Properties without a case
// keep their index as the value.
u32 ChoiceToValue(u32 property, u32 index, const Kind& kind) {
    switch (property) {
        case CHAR_APPEARANCE_FACE:
            // The faces of all earlier races come first. For race 2, with 5 faces in race 0 and 6
            // in race 1, index 3 becomes 5 + 6 + 3 = 14.
            for (u32 race = 0; race < kind.race; ++race)
                index += ConstCharGetAppearanceCount(CHAR_APPEARANCE_FACE, race, kind.profession, kind.sex);
            return index;
        case CHAR_APPEARANCE_HAIR_STYLE:
            return ConstCharGetHairStyleValue(index, kind.race, kind.profession, kind.sex);
        case CHAR_APPEARANCE_HAIR_COLOR:
            return ConstCharGetHairColorValue(index, kind.race, kind.profession);
        case CHAR_APPEARANCE_SKIN_COLOR:
            return ConstCharGetSkinColorValue(index, kind.race, kind.profession);
    }
    return index;
}

// Setting -1 fills the whole field with ones, which gives its mask. If a field took bits 4 to 7,
// the mask would be 0xF0, and 0x123 with the value 5 would become 0x153.
u32 Replace(u32 appearance, u32 property, u32 value) {
    return (appearance & ~CharCliAppearanceSet(property, -1)) | CharCliAppearanceSet(property, static_cast<i32>(value));
}

// Gives 0 if the kind lacks faces, hair styles or colours fit for a random pick. That check also
// keeps the divisions by the list sizes below from dividing by zero.
u32 MakeRandomAppearance(const Kind& kind) {
    const auto getColors = [&kind](u32 property, u32 (*getFlags)(u32)) {
        std::vector<u32> colors;
        // Keeps the indices, not the colours, because ChoiceToValue expects an index. Colours
        // without CONST_COLOR_RANDOM can still be chosen by hand.
        for (u32 i = 0; i < CountChoices(property, kind); ++i)
            if (getFlags(i) & CONST_COLOR_RANDOM) colors.push_back(i);
        return colors;
    };
    const u32 faces = CountChoices(CHAR_APPEARANCE_FACE, kind), styles = CountChoices(CHAR_APPEARANCE_HAIR_STYLE, kind);
    const std::vector<u32> hair = getColors(CHAR_APPEARANCE_HAIR_COLOR, ConstColorHairGetFlags),
                           skin = getColors(CHAR_APPEARANCE_SKIN_COLOR, ConstColorSkinGetFlags);
    if (!faces || !styles || hair.empty() || skin.empty()) return 0;
    u32 appearance = 0;
    // Only adds bits, so each property may be set just once on a word that starts at 0. To change
    // one later, Replace is needed.
    const auto set = [&](u32 property, u32 index) {
        appearance |= CharCliAppearanceSet(property, static_cast<i32>(ChoiceToValue(property, index, kind)));
    };
    set(CHAR_APPEARANCE_FACE, RandU32() % faces);
    set(CHAR_APPEARANCE_HAIR_STYLE, RandU32() % styles);
    set(CHAR_APPEARANCE_HAIR_COLOR, hair[RandU32() % hair.size()]);
    set(CHAR_APPEARANCE_SKIN_COLOR, skin[RandU32() % skin.size()]);
    set(CHAR_APPEARANCE_HEIGHT, RandU32() & 15);
    set(CHAR_APPEARANCE_RACE, kind.race);
    set(CHAR_APPEARANCE_PROFESSION, kind.profession);
    set(CHAR_APPEARANCE_SEX, kind.sex);
    return appearance;
}

}  // namespace

CrContext::CrContext(FrameId previewFrame) : m_previewFrame(previewFrame), m_sex(RandU32() & 1) {
    PrefLoadCharacter({});  // it has settings of its own
    PrefSetFlag(PREF_FLAG_WEAPON_SET1, 1);
    // The flag at + 1 is left out here because SetPvp writes it.
    PrefSetFlag(PREF_FLAG_WEAPON_SET1 + 2, 0);
    PrefSetFlag(PREF_FLAG_WEAPON_SET1 + 3, 0);
    TextSetSex(m_sex);
    // Every race, sex and profession gets a look of its own at the start. Going back to an earlier
    // combination therefore brings back its look with the changes made to it.
    for (u32 race = 0; race < CHAR_APPEARANCE_RACES; ++race)
        for (u32 sex = 0; sex < CHAR_APPEARANCE_SEXES; ++sex) {
            m_appearances[race][sex][0] = 0;  // everybody has a profession
            for (u32 profession = 1; profession < CHAR_PROFESSIONS; ++profession)
                m_appearances[race][sex][profession] = MakeRandomAppearance({race, sex, profession});
        }
    // One colour is drawn for all slots, so the first outfit matches.
    const u32 color = ConstItemGetCreationColor(RandU32() % CR_COLORS);
    for (u32& slotColor : m_slotColors)
        slotColor = color;
}

// ---- Looks ----

u32 CrContext::GetChoiceCount(u32 property) const {
    return CountChoices(property, {m_campaign, m_sex, m_profession});
}

// The reverse of ChoiceToValue, found by trying each index. A property without a list has a count
// of 0, so the loop doesn't run and the value itself is returned: a height of 7 gives 7.
u32 CrContext::GetChoice(u32 property) const {
    const u32 value = GetAppearance(property), count = GetChoiceCount(property);
    u32 index = 0;
    while (index < count && ChoiceToValue(property, index, {m_campaign, m_sex, m_profession}) != value)
        ++index;
    return index < count ? index : value;
}

// Only computes the word that the choice would give; SetAppearance is what stores it.
u32 CrContext::MakeChoice(u32 property, u32 index) const {
    return Replace(GetAppearanceWord(), property, ChoiceToValue(property, index, {m_campaign, m_sex, m_profession}));
}

void CrContext::SetAppearance(u32 property, u32 index) {
    ASSERT(property < CHAR_APPEARANCES);
    // Profession, sex and race pick the entry in m_appearances. Changing them inside a word would
    // make it disagree with its place in the table, so they have setters of their own.
    ASSERT(property != CHAR_APPEARANCE_PROFESSION);
    ASSERT(property != CHAR_APPEARANCE_SEX);
    ASSERT(property != CHAR_APPEARANCE_RACE);
    const u32 appearance = MakeChoice(property, index);
    if (std::exchange(m_appearances[m_campaign][m_sex][m_profession], appearance) != appearance)
        FrameBroadcastMsg(CR_MSG_APPEARANCE, property);
}

void CrContext::SetSex(u32 sex) {
    if (std::exchange(m_sex, sex) == sex) return;
    // Comes before the broadcast, because handlers fetch texts that depend on the sex, such as the
    // names on the profession cards.
    TextSetSex(sex == 1);
    FrameBroadcastMsg(CR_MSG_SEX);
}

// ---- Campaign and profession ----

bool CrContext::IsProfessionAvailable(u32 profession) const {
    // Chapter 0 marks a profession that every campaign has; any other belongs to that chapter
    // alone.
    const u32 chapter = ConstCharGetProfessionChapter(profession);
    return !chapter || chapter == m_chapter;
}

// Chapters count from 1 and campaigns from 0, so chapter 3 is campaign 2. Chapter 0 stands for no
// campaign: m_campaign keeps its last value and a waiting profession is dropped.
void CrContext::SetChapter(u32 chapter) {
    constexpr u32 CHAPTER_4 = 4;
    // Stored first, because IsProfessionAvailable below compares with it.
    m_chapter = chapter;
    if (chapter) {
        ASSERT(chapter != CHAPTER_4);
        m_campaign = chapter - 1;
        ASSERT(m_campaign < CHAR_APPEARANCE_RACES);
        u32& appearance = m_appearances[m_campaign][m_sex][m_profession];
        appearance = Replace(appearance, CHAR_APPEARANCE_RACE, m_campaign);
        // A profession that the new campaign lacks is replaced by 1.
        const u32 profession = IsProfessionAvailable(m_profession) ? m_profession : 1;
        // ApplyProfession may not start while another request is open, so the profession is left
        // for Tick. Otherwise it goes out at once, without the interval that RequestProfession
        // observes.
        if (m_isCreated || m_netRequestPending) {
            m_pendingProfession = profession;
            m_professionTime = TimeGetMs();
        } else {
            ApplyProfession(profession);
        }
    } else {
        m_pendingProfession = PROFESSION_NONE;
    }
    FrameBroadcastMsg(CR_MSG_CHAPTER, chapter);
}

void CrContext::SetPvp(bool isPvp) {
    constexpr u32 PREF_FLAG_PVP = PREF_FLAG_WEAPON_SET1 + 1;
    m_flags = isPvp ? m_flags | CR_FLAG_PVP : m_flags & ~u32{CR_FLAG_PVP};
    PrefSetFlag(PREF_FLAG_PVP, isPvp);
    SetState(CREATE_STATE_CHAPTER);
}

// Here the profession really changes; until then m_profession keeps the old one. It is stored
// before the broadcasts because their handlers read it, and EndNetRequest closes the request that
// ApplyProfession began.
void CrContext::SetProfession(u32 profession) {
    ASSERT(profession && profession < CHAR_PROFESSIONS);
    m_profession = profession;
    FrameBroadcastMsg(CR_MSG_PROFESSION);
    FrameBroadcastMsg(CR_MSG_APPEARANCE, CHAR_APPEARANCE_PROFESSION);
    EndNetRequest();
    PlayMusic();
}

// Sends at once when idle, otherwise keeps only the latest wish. With clicks at 0, 20 and 40 ms
// the first is sent, the second is overwritten by the third, and that one goes out from Tick at 90
// ms at the earliest, once the first is answered.
void CrContext::RequestProfession(u32 profession) {
    if (!m_isCreated && !m_netRequestPending && TimeGetMs() - m_professionTime >= PROFESSION_INTERVAL_MS)
        return ApplyProfession(profession);
    const bool couldCreate = CanCreate();
    m_pendingProfession = profession;
    m_professionTime = TimeGetMs();
    // A pending profession always makes CanCreate false, so there is a change to report only if it
    // was true before.
    if (couldCreate) FrameBroadcastMsg(CR_MSG_CAN_CREATE);
}

// Called on a change of state and on a change of profession, so the track fits whichever of the
// two came last.
void CrContext::PlayMusic() const {
    constexpr i32 MUSIC_PROFESSION = 4;
    constexpr u32 TRACKS[CHAR_PROFESSIONS] = {0,          0xBD8403A2, 0xBFC032E8, 0x84342CB6, 0x4362D1C8, 0xC7B94686,
                                              0x57339EEC, 0xA068CDB1, 0xD22A5138, 0xBD6A64DC, 0xBEC4444D};
    if (m_state == CREATE_STATE_PROFESSION) SndSetMusicState(MUSIC_PROFESSION, static_cast<i32>(TRACKS[m_profession]));
}

// ---- Equipment ----

u32 CrContext::SlotToEquipSlot(u32 slot) {
    constexpr u32 NONE = ITEM_EQUIP_SLOTS;
    constexpr u32 EQUIP_SLOTS[EQUIPMENT_SLOTS] = {ITEM_EQUIP_HELM,
                                                  ITEM_EQUIP_CHEST,
                                                  ITEM_EQUIP_LEGS,
                                                  ITEM_EQUIP_GLOVES,
                                                  ITEM_EQUIP_BOOTS,
                                                  ITEM_EQUIP_PRIMARY_HAND,
                                                  ITEM_EQUIP_SECONDARY_HAND,
                                                  NONE,
                                                  NONE};
    ASSERT(slot < EQUIPMENT_SLOTS);
    return EQUIP_SLOTS[slot];
}

u32 CrContext::GetSlotColour(u32 slot) const {
    ASSERT(slot < EQUIPMENT_SLOTS);
    return m_slotColors[slot];
}

// Gives 0 for a slot without counterpart, while items aren't available, and for an item that isn't
// active.
u32 CrContext::GetSlotItem(u32 slot) const {
    const u32 equipSlot = SlotToEquipSlot(slot);
    if (equipSlot == ITEM_EQUIP_SLOTS || !ItemCliIsAvailable()) return 0;
    u32 isActive = 0;
    const u32 itemId = ItemCliGetEquippedItem(ItemCliGetPlayerInventoryId(), equipSlot, &isActive);
    return isActive ? itemId : 0;
}

// Busy means waiting to be sent or sent without an answer. With deferred bits 100 and requested
// bits 001, slots 0 and 2 are busy.
bool CrContext::IsSlotBusy(u32 slot) const {
    ASSERT(slot < EQUIPMENT_SLOTS);
    return (m_deferredSlots | m_requestedSlots) >> slot & 1;
}

// The colour is stored before anything is sent, and SendSlot reads it from m_slotColors. Several
// quick changes to a slot thus end in one request with the last colour.
void CrContext::SetSlotColour(u32 slot, u32 color) {
    ASSERT(slot < EQUIPMENT_SLOTS);
    if (std::exchange(m_slotColors[slot], color) == color) return;
    const bool couldCreate = CanCreate();
    if (IsPvp() && !GetSlotItem(slot)) {
        // Without an item there is nothing to colour, so a waiting request is dropped. That can
        // make CanCreate true again, which is why the end of the method compares both ways.
        m_deferredSlots &= ~(1u << slot);
    } else if (m_isCreated || m_netRequestPending || TimeGetMs() - m_slotTime < SLOT_INTERVAL_MS) {
        m_deferredSlots |= 1u << slot;
        m_slotTime = TimeGetMs();
    } else {
        // BeginNetRequest reports the change of CanCreate itself on this path.
        return SendSlot(slot);
    }
    if (CanCreate() != couldCreate) FrameBroadcastMsg(CR_MSG_CAN_CREATE);
}

void CrContext::OnItemAdded(u32 itemId) {
    UiIconRelease(itemId);
    const u32 equipSlot = ItemCliGetEquipSlot(itemId);
    for (u32 slot = 0; slot < EQUIPMENT_SLOTS; ++slot) {
        // The second test matters for items without an equip slot: they would otherwise match the
        // slots whose table entry is also ITEM_EQUIP_SLOTS.
        if (SlotToEquipSlot(slot) != equipSlot || equipSlot == ITEM_EQUIP_SLOTS) continue;
        m_slotItems[slot] = itemId;
        m_requestedSlots &= ~(1u << slot);
        FrameBroadcastMsg(CR_MSG_SLOT_ITEM, slot);
        break;
    }
    EndNetRequest();
}

// The slot is found by the remembered id, not by asking the item for its equip slot. An id that no
// slot holds changes no slot, but the request still ends.
void CrContext::OnItemRemoved(u32 itemId) {
    UiIconRelease(itemId);
    for (u32 slot = 0; slot < EQUIPMENT_SLOTS; ++slot) {
        if (m_slotItems[slot] != itemId) continue;
        m_slotItems[slot] = 0;
        m_requestedSlots &= ~(1u << slot);
        FrameBroadcastMsg(CR_MSG_SLOT_ITEM, slot);
        break;
    }
    EndNetRequest();
}

// ---- Requests ----

void CrContext::Tick() {
    if (m_isCreated || m_netRequestPending) return;
    const u32 now = TimeGetMs();
    if (m_pendingProfession != PROFESSION_NONE && now - m_professionTime >= PROFESSION_INTERVAL_MS)
        return ApplyProfession(m_pendingProfession);
    if (!m_deferredSlots || now - m_slotTime < SLOT_INTERVAL_MS) return;
    // The lowest waiting slot goes first: bits 10100 give slot 2 and leave 10000. SendSlot
    // restarts the interval, so slot 4 follows at least 500 ms later. The test for zero above
    // keeps the shift in range.
    const u32 slot = static_cast<u32>(std::countr_zero(m_deferredSlots));
    m_deferredSlots &= ~(1u << slot);
    SendSlot(slot);
}

// Asks for the profession but leaves m_profession alone, which SetProfession changes. The pending
// mark is cleared first, so BeginNetRequest can see whether creating was possible and report that
// it no longer is.
void CrContext::ApplyProfession(u32 profession) {
    m_pendingProfession = PROFESSION_NONE;
    m_professionTime = TimeGetMs();
    BeginNetRequest();
    CharCliCreateSetPreview(IsPvp() ? 0 : m_chapter, profession);
    // The colours are set again after each new preview, so that its equipment has the chosen ones.
    for (u32 slot = 0; slot < EQUIPMENT_SLOTS; ++slot)
        if (SlotToEquipSlot(slot) != ITEM_EQUIP_SLOTS) ItemCliSetEquipColor(SlotToEquipSlot(slot), m_slotColors[slot]);
}

void CrContext::SendSlot(u32 slot) {
    // Stays set until OnItemAdded or OnItemRemoved reports the slot's item, and IsSlotBusy answers
    // true until then.
    m_requestedSlots |= 1u << slot;
    m_slotTime = TimeGetMs();
    BeginNetRequest();
    ItemCliSetEquipColor(SlotToEquipSlot(slot), m_slotColors[slot]);
}

void CrContext::BeginNetRequest() {
    // Only one request may be open, so every caller checks m_netRequestPending before it gets
    // here.
    ASSERT(!m_netRequestPending);
    const bool couldCreate = CanCreate();
    m_netRequestPending = true;
    if (couldCreate) FrameBroadcastMsg(CR_MSG_CAN_CREATE);
}

void CrContext::EndNetRequest() {
    m_netRequestPending = false;
    if (CanCreate()) FrameBroadcastMsg(CR_MSG_CAN_CREATE);
}

// ---- The rest ----

bool CrContext::CanCreate() const {
    return m_isNameValid && !m_netRequestPending && !m_deferredSlots && m_pendingProfession == PROFESSION_NONE;
}

void CrContext::SetNameValid(bool isValid) {
    const bool couldCreate = CanCreate();
    m_isNameValid = isValid;
    if (CanCreate() != couldCreate) FrameBroadcastMsg(CR_MSG_CAN_CREATE);
}

void CrContext::ChangeFlags(u32 flags) {
    if (std::exchange(m_flags, flags) != flags) FrameBroadcastMsg(CR_MSG_FLAGS);
}

void CrContext::SetState(u32 state) {
    ASSERT(state < CREATE_STATES);
    if (std::exchange(m_state, state) == state) return;
    FrameBroadcastMsg(CR_MSG_STATE);
    // Follows the assignment because PlayMusic looks at m_state and does nothing outside the
    // profession step.
    PlayMusic();
}
