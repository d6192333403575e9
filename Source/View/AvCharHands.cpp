/*
 * Works out what a character shows in its hands and on its body. RefreshHands is the centre: it
 * derives a weapon from the two hand items, lets the visible status replace it with props, then
 * fills the composite's slots and the links. It also stores m_rightType, m_soundClass and
 * m_modelClass, which the swing and hit code reads later, so it has to run after a change of hand
 * items or status. RefreshProps builds on it for the map, status, marker and aura objects.
 */
#include <algorithm>
#include <utility>

#include "Base/Log.h"
#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCli.h"
#include "Text/ConstEffect.h"
#include "View/AvChar.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvStreak.h"

// What a character holds and carries. Its weapons show in the slots of its composite, unless its status puts props in
// their place; and what it holds decides how it moves and what its blows sound like.

namespace {

constexpr u32 RIGHT = 0, LEFT = 1, HANDS = 2;  // slots
constexpr u32 MODEL_CLASS_SHIELD = 1, MODEL_CLASS_SWORD = 2, MODEL_CLASS_HAMMER = 3, MODEL_CLASS_THROWN = 5,
              MODEL_CLASS_BUNDLE = 6, MODEL_CLASS_PAIR = 9, MODEL_CLASS_SCYTHE = 10, MODEL_CLASS_SPEAR = 11;

struct Prop {
    u32 fileId = 0;
    EAvLinkKind kind = AV_LINK_RIGHT_HAND;
};

struct Weapon {
    u32 type;
    u32 modelClass;
    u32 soundClass;
    Prop sheathed = {};
};
// A row without a sheathed prop leaves file 0. The first spell class marks weapons whose sound
// GetWeapon takes from the item itself.
constexpr Weapon s_weapons[] = {
    {HELD_AXE, MODEL_CLASS_SWORD, SOUND_CLASS_AXE, {153621}},
    {HELD_BOW, AV_MODEL_CLASS_BOW, SOUND_CLASS_BOW, {153624, AV_LINK_LEFT_HAND}},
    {HELD_BUNDLE, MODEL_CLASS_BUNDLE, SOUND_CLASS_BODY},
    {HELD_HAMMER, MODEL_CLASS_HAMMER, SOUND_CLASS_HAMMER, {153627, AV_LINK_LEFT_HAND}},
    {HELD_WAND, AV_MODEL_CLASS_WAND, SOUND_CLASS_FIRST_SPELL, {153630}},
    {HELD_STAFF, AV_MODEL_CLASS_STAFF, SOUND_CLASS_FIRST_SPELL, {153633}},
    {HELD_SWORD, MODEL_CLASS_SWORD, SOUND_CLASS_SWORD, {153636}},
    {HELD_THROWN, MODEL_CLASS_THROWN, SOUND_CLASS_BODY},
    {HELD_TOSSED, MODEL_CLASS_THROWN, SOUND_CLASS_BODY},
    {HELD_DAGGERS, MODEL_CLASS_PAIR, SOUND_CLASS_DAGGERS, {164529, AV_LINK_BOTH_HANDS}},
    {HELD_SCYTHE, MODEL_CLASS_SCYTHE, SOUND_CLASS_SCYTHE, {265607, AV_LINK_LEFT_HAND}},
    {HELD_SPEAR, MODEL_CLASS_SPEAR, SOUND_CLASS_SPEAR, {265608}},
};

u32 GetHeldType(u32 itemId) {
    // Zero and items that fail validation count as empty hands, so item data is not asked for
    // them.
    return itemId && ItemCliValidate(itemId) ? ItemCliGetData(itemId)->type : u32{HELD_NOTHING};
}

Weapon GetWeapon(u32 rightItem, u32 leftItem) {
    const u32 type = GetHeldType(rightItem);
    const Weapon* const found = std::ranges::find(s_weapons, type, &Weapon::type);
    // Types without a row, empty hands among them, get model class 0 and the sounds of a body.
    Weapon weapon = found == std::end(s_weapons) ? Weapon{type, 0, SOUND_CLASS_BODY} : *found;
    if (type == HELD_BUNDLE && ItemCliGetStyleModifier(rightItem)) weapon.modelClass = MODEL_CLASS_HAMMER;
    if (weapon.soundClass == SOUND_CLASS_FIRST_SPELL)
        weapon.soundClass = AvSoundTileType(ItemCliGetSoundModifier(rightItem));
    // Comes last, so that a shield decides the stance over the weapon: sword and shield give class
    // 1 instead of 2. The sound class stays that of the sword.
    if (GetHeldType(leftItem) == HELD_SHIELD && type != HELD_WAND && type != HELD_SPEAR)
        weapon.modelClass = MODEL_CLASS_SHIELD;
    return weapon;
}

struct HeldProps {
    u32 modelClass;
    Prop hands[HANDS] = {};
};
// Starts from the weapon's own class with no props. A prop with a file later takes the place of
// the item in that hand.
HeldProps GetHeldProps(const AvCharData& data, const Weapon& weapon, bool isEmptyHanded) {
    constexpr u32 FILE_CLUB = 14392, MODE_CLUB_ANYWAY = 5;
    HeldProps props = {weapon.modelClass};
    // A bundle is never replaced. Empty hands get no props either, except in mode 5.
    if (weapon.type == HELD_BUNDLE || (isEmptyHanded && data.GetHandMode() != MODE_CLUB_ANYWAY)) return props;
    switch (data.GetHandMode()) {
        case 1:
            props = {MODEL_CLASS_SPEAR, {{369360}}};
            break;
        case 2:
            props = {MODEL_CLASS_SHIELD, {{369359}, {369356, AV_LINK_SHIELD}}};
            break;
        case 3:
            // With other weapons this mode changes nothing, and the real weapon stays visible.
            if (weapon.type == HELD_AXE || weapon.type == HELD_SWORD) props = {MODEL_CLASS_SHIELD, {{FILE_CLUB}}};
            break;
        case 4:
            props = {MODEL_CLASS_PAIR, {{FILE_CLUB}, {158394, AV_LINK_LEFT_HAND}}};
            break;
        case MODE_CLUB_ANYWAY:
            props = {MODEL_CLASS_SWORD, {{FILE_CLUB}}};
            break;
    }
    // Applied after the mode, so it wins the left hand. Mode 2 with selector 1 keeps 369359 on the
    // right and the shield stance, but shows 175885 instead of 369356.
    if (data.GetHandSelector() == 1) props.hands[LEFT] = {175885, AV_LINK_LEFT_HAND};
    if (data.GetHandSelector() == 2 && weapon.type == HELD_AXE) {
        props.modelClass = MODEL_CLASS_PAIR;
        props.hands[LEFT] = {230701, AV_LINK_LEFT_HAND};
    }
    return props;
}

}  // namespace

// ---- Items ----

void CAvChar::SetSlotItem(u32 slot, u32 itemId) {
    // The slot keeps its former item when the new one is unknown. Item 0 is valid here and empties
    // the slot.
    if (itemId && !ItemCliValidate(itemId))
        return LogMsg(LOG_ERROR, "(AgentId=%d) equipped unreported item #%d", GetId(), itemId);
    m_slotItems[slot] = itemId;
    // The hands depend on each other and on the status, so both are worked out again.
    if (slot < HANDS)
        RefreshHands();
    else
        ShowInSlot(slot, itemId);
}

void CAvChar::ShowInSlot(u32 slot, u32 itemId) {
    if (GetHeldType(itemId) == HELD_NOTHING) itemId = 0;  // it has gone since
    CpsSetSlotItem(m_composite, slot, itemId, 0);
    // A transformed body shows the hand items too, but none of the other slots.
    if (m_transformedComposite && slot < HANDS) CpsSetSlotItem(m_transformedComposite, slot, itemId, 0);
}

void CAvChar::SetWeapons(bool isEmpty) {
    // The items are read now but put on when the queued action runs.
    for (const u32 hand : {RIGHT, LEFT})
        m_actions.Queue(AV_CHAR_ACTION_EQUIP, {hand, isEmpty ? 0 : CharCliAgentGetProp(GetId(), hand)});
}

void CAvChar::RefreshHands() {
    // A dead character other than the player shows empty hands. m_slotItems is left untouched, so
    // a refresh once it lives again brings the items back.
    const bool hasLetGo = !m_player && m_dataVisible.IsDead();
    const u32 items[HANDS] = {hasLetGo ? 0 : m_slotItems[RIGHT], hasLetGo ? 0 : m_slotItems[LEFT]};
    const Weapon weapon = GetWeapon(items[RIGHT], items[LEFT]);
    HeldProps props = GetHeldProps(m_dataVisible, weapon, !items[RIGHT] && !items[LEFT]);
    constexpr u32 HAND_STATUS = AV_CHAR_STATUS_SHEATHED | AV_CHAR_STATUS_HAND_MODE | AV_CHAR_STATUS_HAND_SELECTOR;
    // Sheathing counts only when neither a hand mode nor a selector is set, since those bring
    // their own props.
    const bool isSheathed =
        (m_dataVisible.status & HAND_STATUS) == AV_CHAR_STATUS_SHEATHED && weapon.type != HELD_BUNDLE;
    if (isSheathed) props.hands[RIGHT] = weapon.sheathed;

    // Kinds can differ from the last time, so all four are cleared before the new props are added.
    m_links.RemoveKinds(AvLinkBit(AV_LINK_BOTH_HANDS) | AvLinkBit(AV_LINK_LEFT_HAND) | AvLinkBit(AV_LINK_RIGHT_HAND) |
                        AvLinkBit(AV_LINK_SHIELD));
    for (const u32 hand : {RIGHT, LEFT}) {
        const Prop& prop = props.hands[hand];
        // A prop hides the item of its hand. A sheathed right hand is emptied even if its weapon
        // has no sheathed prop, as with thrown ones. A sheathed sword thus clears the right slot
        // and links 153636, while a shield on the left stays.
        ShowInSlot(hand, prop.fileId || (isSheathed && hand == RIGHT) ? 0 : items[hand]);
        AddLinkObject(prop.kind, 0, prop.fileId);
    }
    m_rightType = weapon.type;
    m_soundClass = weapon.soundClass;
    // The new class is stored either way. The rest animation starts again only on a change of
    // class and out of an idle one, so that a swing under way is not cut off.
    if (std::exchange(m_modelClass, props.modelClass) == props.modelClass) return;
    if (m_animation == CHAR_ANIMATION_IDLE || m_animation == CHAR_ANIMATION_IDLE_COMBAT) PlayRest();
}

// ---- Props ----

void CAvChar::AddLinkObject(EAvLinkKind kind, u32 key, u32 fileId, f32 scale) {
    // The dead get no new links, which is why RefreshProps has to run again after a death.
    if (!m_dataVisible.IsDead()) m_links.Add(GetModel(), kind, key, fileId, scale);
}

// All that follows from its status and from the map, also on a new body and after a death.
void CAvChar::RefreshProps() {
    constexpr u32 FILE_MAP_PROP = 14930, FILE_STATUS_PROP = 195371;
    constexpr u32 MAP_TYPES_WITH_PROP[] = {3, 19};
    RefreshHands();
    if (m_player && std::ranges::count(MAP_TYPES_WITH_PROP, AvMapGetMapType()))
        AddLinkObject(AV_LINK_MAP_PROP, 0, FILE_MAP_PROP);
    if (m_dataVisible.status & AV_CHAR_STATUS_PROP)
        AddLinkObject(AV_LINK_STATUS_PROP, 0, FILE_STATUS_PROP);
    else
        m_links.Remove(AV_LINK_STATUS_PROP, 0);
    // Shows the same marker again, as its link may have gone with the old body.
    if (m_npcMarker) ShowNpcMarker(*m_npcMarker);
    RefreshAuras();
}

void CAvChar::RefreshAuras() {
    // Keyed by the aura, so several can be worn at once. The scale follows the body: twice the
    // normal radius gives scale 2.
    for (const u32 aura : m_auras)
        AddLinkObject(AV_LINK_AURA, aura, ConstAuraGetData(aura).modelFileId, GetRadius() / AV_NORMAL_RADIUS);
}

void CAvChar::ShowNpcMarker(u32 marker) {
    // The first flag wins if a class has both; with neither, variant 0 is taken.
    const u32 flags = GetClass().flags, variant = flags & CHAR_CLASS_MARKER_1 ? 1 : flags & CHAR_CLASS_MARKER_2 ? 2 : 0;
    if (m_npcMarker != marker) m_links.RemoveKinds(AvLinkBit(AV_LINK_NPC_MARKER));
    m_npcMarker = marker;
    AddLinkObject(AV_LINK_NPC_MARKER, marker, ConstNpcBangGet(marker).modelFileIds[variant]);
    ManagerApplyLabelFilters(this);
}

void CAvChar::HideNpcMarker() {
    m_npcMarker.reset();
    m_links.RemoveKinds(AvLinkBit(AV_LINK_NPC_MARKER));
    ManagerApplyLabelFilters(this);
}

// ---- Swings ----

HModel CAvChar::GetWeaponModel(u32 hand) const {
    // The caller owns the returned handle. It may be empty, so close it with HandleCloseSafe. Bare
    // hands yield a duplicate of the body's own model, which is closed the same way.
    if (!TestFlags(AV_FLAG_MODEL_TESTS)) return {};
    return m_rightType == HELD_NOTHING ? HandleDuplicate(GetModel())
                                       : CpsGetLinkModel(GetShownComposite(), RIGHT, hand);
}

void CAvChar::StartWeaponStreaks(u32 streakClass, f32 seconds) {
    constexpr f32 LONGEST = 30;
    // Nobody would see the streaks of a body that is not drawn or fully transparent.
    if (!m_renderCount || !GetShownAlpha()) return;
    // Daggers streak from both models, anything else from the first alone.
    for (u32 hand = 0; hand < (m_rightType == HELD_DAGGERS ? HANDS : 1); ++hand) {
        const HModel weapon = GetWeaponModel(hand);
        AvStreakCreate(streakClass, weapon, std::min(seconds, LONGEST), false);
        HandleCloseSafe(weapon);
    }
}

void CAvChar::PlaySwingSound() {
    const HModel weapon = GetWeaponModel(RIGHT);
    AvSoundModelEvent(weapon, SOUND_EVENT_SWING, GetPosition(), IsFollowed());
    HandleCloseSafe(weapon);
}
