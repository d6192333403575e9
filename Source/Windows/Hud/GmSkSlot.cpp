/*
 * Shows one slot of a character's skill bar and handles clicks, drags and drops on it.
 * SKILL_SLOT_MSG_SET_AGENT ties the slot to a character; while m_agentId is 0, clicks and drops do
 * nothing. GmSkSlotRefresh reads the slot into m_slot and sends its whole state to an image child,
 * and later messages, filtered by agent, update single parts of that picture. Clicks and drops ask
 * the client code to act, and the slot reads itself anew on UI_MSG_SKILL_BAR_CHANGED.
 * GmSkSlotPlaceSkill holds the rules for putting a skill on a bar.
 */
#include <bit>
#include <limits>
#include <utility>

#include "Base/BitArray.h"
#include "Frame/Controls/CtlImg.h"
#include "Game/Account/AcctCli.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Chat/CommCli.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Text/ConstSealedDeck.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Hud/GmHudInternal.h"
#include "Windows/Hud/GmSkBar.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Skill/GmTipSkill.h"

namespace {

constexpr u32 FILE_CURSOR_ARROW = 8957;
constexpr u32 FILE_CURSOR_HAND = 9075;
constexpr u32 FILE_CURSOR_REFUSED = 89820;

// The drop target writes its answer into the accept field, and the drag source reads it when the
// drag ends. Zero has to remain the refusal, because OnFrameDragMove tests accept just for being
// nonzero. On DROP_AWAY the source slot is emptied.
enum EDrop : i32 { DROP_REFUSED = 0, DROP_INTO_SLOT = 3, DROP_AWAY = 5 };

constexpr u32 HINT_FIRST_SLOT = 6;  // the hints from here on point at the slots

struct TipPlace {
    u32 anchors;
    u32 tipAnchors;
    Coord2f offset;
};
constexpr u32 UPPER_LEFT = FRAME_TIP_LEFT | FRAME_TIP_TOP, LOWER_LEFT = FRAME_TIP_LEFT | FRAME_TIP_BOTTOM;
constexpr u32 UPPER_RIGHT = FRAME_TIP_RIGHT | FRAME_TIP_TOP;
// Indexed directly by m_edge, so the rows must stay in the order of the edge values. Each row
// joins two different corners and shifts by 18 along one axis: rows 0 and 3 along y, rows 1 and 2
// along x.
constexpr TipPlace s_tipPlaces[SKILL_BAR_MODE_EDGES] = {
    {UPPER_LEFT, LOWER_LEFT, {0, 18}},
    {UPPER_RIGHT, UPPER_LEFT, {18, 0}},
    {UPPER_LEFT, UPPER_RIGHT, {-18, 0}},
    {LOWER_LEFT, UPPER_LEFT, {0, -18}},
};

CharSkillInfo GetSlot(u32 agentId, u32 hotKey) {
    CharSkillInfo slot{};
    if (agentId) CharCliSkillBarGetSkill(agentId, hotKey, &slot.skill, &slot.copy);
    return slot;
}

// The result is a number that GmSkSlotPlaceSkill compares with the next free copy. For an agent
// other than the player's own it is at most 1, and 0 unless that agent is a hero and the account
// has unlocked the skill. For the player's character some maps grant 1 outright; otherwise the
// value of CharCliIsSkillLearned is the count.
u32 CountCopies(u32 agentId, u32 skillId) {  // that the agent may put on its bar
    if (agentId != CharCliAgentGetControlled()) {
        const CBitArray* unlocked = nullptr;
        AccountCliGetUnlockedSkills(&unlocked);
        return CharCliHeroFindByAgent(agentId) && unlocked && unlocked->IsSet(skillId);
    }
    const u32 mapId = MissionCliGetMapId();
    if (ConstMissionAllowsAllSkills(mapId) || (ConstSealedDeckIsMap(mapId) && GmSkIsInSealedDeck(skillId))) return 1;
    return CharCliIsSkillLearned(skillId);
}

class CGmSkSlot : public CUiCtl {
    enum EChild : i32 { CHILD_SHADE = 0, CHILD_IMAGE = 2 };

    void OnFrameCreate(FrameParam createParam) override {
        m_hotKey = createParam.Value();
        ASSERT(m_hotKey < CHAR_SKILL_HOTKEYS);
        m_imageId = UiCreatePassive(m_frameId, FRAME_STYLE_FILL | GM_CTL_SKILL_IMAGE_STYLE_WARN_ON_FAILED_REQUIREMENTS,
                                    CHILD_IMAGE, GmCtlSkImageProc);
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        if (Has(SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON)) Subscribe({FRAME_MSG_MOUSE_FOCUS});
    }
    void OnFrameMouseFocus(const FrameMsgMouseFocus& focus) override {  // the whole bar lights up as one button
        Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_8,
             FrameIsValid(focus.newId) && FrameIsDescendant(FrameGetParent(m_frameId), focus.newId));
    }
    void OnFrameMouseHover(bool isHovered) override {
        if (!Has(SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON))
            Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_8, isHovered && m_slot.skill);
    }

    // The order of the tests decides what a click means: switching a hero's skill on or off, then
    // the callout, then the deck builder, then using the skill. Dragging is left for a filled slot
    // that IsUsable turns down, so a bar with SKILL_SLOT_STYLE_USE_ON_CLICK starts no drags on a
    // game map.
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!UiIsClick(mouse) || !m_agentId) return;
        if (m_slot.skill && IsOfHero() && Ask(UI_MSG_QUERY_SUPPRESSED)) {
            CharCliHeroToggleSkill(m_agentId, m_hotKey);
        } else if (HudIsOutpost() && GmChatIsCalloutKeyDown()) {
            CharCliSendCallout(CHAR_CALLOUT_SKILL_SLOT, m_agentId);
        } else if (Has(SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON)) {
            const u32 agentId = m_agentId;
            FrameBroadcastMsg(UI_MSG_DECK_OPEN, &agentId);
        } else if (IsUsable()) {
            Use();
        } else if (m_slot.skill) {
            BeginDrag();
        }
    }

    bool Has(u32 style) const { return FrameTestStyles(m_frameId, style); }
    bool IsOwn() const { return m_agentId && m_agentId == CharCliAgentGetControlled(); }
    bool IsOfHero() const { return CharCliHeroFindByAgent(m_agentId); }
    bool IsUsable() const { return Has(SKILL_SLOT_STYLE_USE_ON_CLICK) && m_slot.skill && HudIsGameMap(); }
    bool Holds(u32 skill, u32 copy) const { return skill == m_slot.skill && copy == m_slot.copy; }
    void Show(u32 msgId, FrameParam msg) const { FrameSendMsg(m_imageId, msgId, msg); }
    static u32 Ask(u32 msgId) {
        u32 answer = 0;
        FrameBroadcastMsg(msgId, {}, &answer);
        return answer;
    }

    void Use() const {
        if (IsOwn())
            GmSkUseHotkey(m_agentId, m_hotKey);
        else if (CharCliSkillBarIsActive(m_agentId, m_hotKey))
            CharCliHeroCancelSkill(m_agentId, m_hotKey);
        else
            CharCliHeroUseSkill(m_agentId, m_hotKey, AvGetTarget());
    }

    // ---- Following the character ----

    void SetAgent(u32 agentId) {
        // The new agent is stored before anything else, as the calls below work from m_agentId.
        // Being told the same agent again changes nothing.
        if (std::exchange(m_agentId, agentId) == agentId) return;
        Show(GM_CTL_SKILL_IMAGE_MSG_SET_AGENT, agentId);
        GmSkSlotRefresh();
        const bool hasLabel = Has(SKILL_SLOT_STYLE_USE_ON_CLICK) && !Has(SKILL_SLOT_STYLE_NO_HOTKEY_LABEL) && IsOwn();
        Show(GM_CTL_SKILL_IMAGE_MSG_SET_HOTKEY, hasLabel ? CONST_KEY_SKILL1 + m_hotKey : 0);
        GmSkSlotSetDarkened(Ask(UI_MSG_DECK_QUERY_AGENT));
    }

    void OnBarChanged(const u32& agentId) {
        if (agentId != m_agentId) return;
        const u32 oldSkill = m_slot.skill;
        GmSkSlotRefresh();
        if (m_slot.skill && m_slot.skill != oldSkill && HudIsGameMap()) Show(GM_CTL_SKILL_IMAGE_MSG_PLAY_CAPTURE, {});
    }
    void OnAdrenaline(const UiMsgAdrenaline& gained) const {
        if (gained.agentId == m_agentId) Show(GM_CTL_SKILL_IMAGE_MSG_SET_ADRENALINE_TIMER, &gained.seconds);
    }
    void OnAdrenalineUpdated(const u32& agentId) const {
        if (agentId == m_agentId) GmSkSlotUpdateAdrenaline();
    }
    void OnDisabled(const UiMsgSkillSlot& slot) const {
        if (slot.agentId != m_agentId || slot.hotkey != m_hotKey) return;
        Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_0, slot.isDisabled);
        GmSkSlotUpdateTip();
    }
    void OnFlags(const UiMsgCharFlags& change) const {
        if (change.agentId == m_agentId && change.changed & CHAR_STATUS_DEAD) GmSkSlotUpdateDisabled();
    }
    void OnPending(const UiMsgSkillState& state) const { ShowState(state, GM_CTL_SKILL_IMAGE_MSG_SHOW_PENDING); }
    void OnActive(const UiMsgSkillState& state) const { ShowState(state, GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_10); }
    // These messages name a skill and its copy, not a slot, so each slot checks whether it holds
    // that very pair. With one skill on the bar as copy 0 and copy 1, only the matching slot
    // changes.
    void ShowState(const UiMsgSkillState& state, u32 imageMsg) const {
        if (state.agentId == m_agentId && Holds(state.skill, state.copy)) Show(imageMsg, state.isOn);
    }
    void OnRecharge(const UiMsgSkillRecharge& recharge) const {
        const GmSkTime time{recharge.secondsLeft, recharge.secondsTotal};
        if (recharge.agentId == m_agentId && Holds(recharge.skill, recharge.copy))
            Show(GM_CTL_SKILL_IMAGE_MSG_SET_RECHARGE, &time);
    }
    void OnHint(u32 hintId) const {
        if (hintId == HINT_FIRST_SLOT + m_hotKey && IsOwn()) Show(GM_CTL_SKILL_IMAGE_MSG_PLAY_CAPTURE, {});
    }
    void OnPref(const UiMsgPref& change) const {
        if (change.pref == PREF_FLAG_HIDE_SKILL_TIPS) GmSkSlotUpdateTip();
    }
    void SetEdge(u32 edge) {
        ASSERT(edge < SKILL_BAR_MODE_EDGES);
        m_edge = edge;
        GmSkSlotUpdateTip();
    }

    // Reads the slot first, as the updates after it work from m_slot. Every state is sent for an
    // empty slot too, as false or zero, since the image would otherwise go on showing the overlays
    // and recharge of the skill that was there before.
    void GmSkSlotRefresh() {
        m_slot = GetSlot(m_agentId, m_hotKey);
        const bool isFilled = m_slot.skill;
        Show(GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, m_slot.skill);
        GmSkSlotUpdateAdrenaline();
        Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_0, isFilled && CharCliSkillBarIsDisabled(m_agentId, m_hotKey));
        Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_PENDING, isFilled && CharCliSkillBarGetInfo(m_agentId, m_hotKey));
        Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_10, isFilled && CharCliSkillBarIsActive(m_agentId, m_hotKey));
        const GmSkTime recharge = GetRecharge();
        Show(GM_CTL_SKILL_IMAGE_MSG_SET_RECHARGE, &recharge);
        GmSkSlotUpdateDisabled();
        Show(GM_CTL_SKILL_IMAGE_MSG_SET_FALLBACK_OVERLAY, IsUsable());
        GmSkSlotUpdateTip();
    }
    void GmSkSlotUpdateDisabled() const {
        const bool isUsable = !(AvGetCharFlags(m_agentId) & CHAR_STATUS_DEAD) && GmSkIsAllowedInMap(m_slot.skill);
        Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_DISABLED, m_slot.skill && !isUsable);
    }
    // Returns the seconds left and the full length. The full length is raised to the time left if
    // that is longer: 2500 ms of a usual 10 seconds gives {2.5, 10}, while 12000 ms gives {12,
    // 12}. SKILL_RECHARGE_NEVER as the time left gives infinity for both; as the usual time it
    // makes the time left the full length.
    GmSkTime GetRecharge() const {
        constexpr f32 FOREVER = std::numeric_limits<f32>::infinity();
        const u32 ms = m_slot.skill ? CharCliSkillBarGetRechargeMs(m_agentId, m_hotKey) : 0;
        if (!ms) return {};
        if (ms == SKILL_RECHARGE_NEVER) return {FOREVER, FOREVER};
        const f32 left = static_cast<f32>(ms) / 1000;
        const u32 usual = ConstSkillGetData(m_slot.skill).recharge;
        return {left, usual == SKILL_RECHARGE_NEVER ? left : std::max(left, static_cast<f32>(usual))};
    }
    void GmSkSlotUpdateAdrenaline() const {
        GmSkAdrenaline adrenaline;
        if (m_slot.skill && HudIsGameMap())
            adrenaline = {CharCliSkillBarGetAdrenaline(m_agentId, m_hotKey),
                          ConstSkillGetData(m_slot.skill).adrenalineCost};
        Show(GM_CTL_SKILL_IMAGE_MSG_SET_ADRENALINE, &adrenaline);
    }
    // The tip is rebuilt whole, so a change of the skill, the disabled state, the preference or
    // the edge has to end up here. A hero's skill gets the hint for the opposite of its present
    // state: a disabled one shows how to enable it.
    void GmSkSlotUpdateTip() const {
        if (!m_slot.skill || (PrefGetFlag(PREF_FLAG_HIDE_SKILL_TIPS) && !Has(SKILL_SLOT_STYLE_ALWAYS_TIP)))
            return FrameClearTip(m_frameId);
        TipSkillMsgCreate tip{.skillId = m_slot.skill, .powerType = TIP_SKILL_POWER_AGENT, .agentId = m_agentId};
        if (IsOfHero()) {
            tip.flags =
                CharCliSkillBarIsDisabled(m_agentId, m_hotKey) ? FLAG_SHOW_ENABLE_AI_HINT : FLAG_SHOW_DISABLE_AI_HINT;
        }
        GmTipSkillSet(m_frameId, tip);
        if (m_edge == SKILL_BAR_MODE_EDGES) return;
        const TipPlace& place = s_tipPlaces[m_edge];
        FrameSetTipPlacement(m_frameId, place.anchors, place.tipAnchors, place.offset);
    }
    void GmSkSlotSetDarkened(u32 isDarkened) const {  // while the deck builder is open, which has a bar of its own
        constexpr GrColor SHADE = 0xA0000000;
        if (!Has(SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON)) return;
        Show(GM_CTL_SKILL_IMAGE_MSG_SET_DESATURATED, isDarkened);
        // The old shade goes first, so being told twice that the deck builder is open does not
        // leave two children under one code.
        UiDestroyChild(m_frameId, CHILD_SHADE);
        if (!isDarkened) return;
        const CtlImgImage shade{FrameModelColorMaterial(SHADE), {1, 1}, {}, {}};
        UiCreatePassive(m_frameId, FRAME_STYLE_FILL, CHILD_SHADE, CtlImgProc, &shade, 2);
    }

    // ---- Dragging ----

    void BeginDrag() const {
        Size2f size;
        FrameGetGeometry(m_imageId, nullptr, &size);
        const FrameId dragId = FrameCreateDragFrame(0, GmCtlSkImageProc, {}, size, {size.width / 2, size.height / 2});
        FrameSendMsg(dragId, GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, m_slot.skill);
        const GmSkDrag drag{m_slot.skill, m_agentId, m_hotKey};
        FrameDragDropBegin(m_frameId, 0, FRAME_DROP_ON_RELEASE, GM_DRAG_SKILL, &drag, sizeof drag);
    }
    // A hotKeyIndex equal to CHAR_SKILL_HOTKEYS marks a skill from outside the bar, which is why
    // it passes just in an outpost. A slot that already has the same skill refuses it, and that
    // covers the slot the drag started from.
    bool Accepts(const GmSkDrag& drag) const {  // outside of outposts skills can only change places
        return m_agentId && drag.agentId == m_agentId && drag.skillId != m_slot.skill &&
               (HudIsOutpost() || drag.hotKeyIndex < CHAR_SKILL_HOTKEYS);
    }
    void OnFrameDragMove(const FrameMsgDrag& msg) override {
        if (msg.dragType != GM_DRAG_SKILL) return;
        FrameSetCursor(m_frameId, ConstFileName(msg.accept ? FILE_CURSOR_HAND : FILE_CURSOR_ARROW), {});
        if (!msg.accept) FrameSetCursorImage(m_frameId, ConstFileName(FILE_CURSOR_REFUSED));
    }
    void OnFrameDragEnd(const FrameMsgDrag& msg) override {
        if (msg.dragType != GM_DRAG_SKILL) return;
        const GmSkDrag& drag = *msg.data.As<const GmSkDrag>();
        if (msg.accept.Value() == DROP_AWAY && GetSlot(drag.agentId, drag.hotKeyIndex).skill == drag.skillId)
            CharCliSkillBarSetSkill(drag.agentId, drag.hotKeyIndex, 0, 0);  // unless the bar has changed meanwhile
        FrameDestroyDragFrame();
        FrameClearCursor(m_frameId);
    }
    void OnFrameDragOver(const FrameMsgDrag& msg) override {
        if (msg.dragType != GM_DRAG_SKILL) return;
        const bool isAccepted = Accepts(*msg.data.As<const GmSkDrag>());
        Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_14, isAccepted);
        *msg.accept.As<i32>() = isAccepted ? DROP_INTO_SLOT : DROP_REFUSED;
    }
    void OnFrameDragHover(bool isOver) override {
        if (!isOver) Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_14, false);
    }
    void OnFrameDrop(const FrameMsgDrag& msg) override {
        if (msg.dragType != GM_DRAG_SKILL) return;
        const GmSkDrag& drag = *msg.data.As<const GmSkDrag>();
        ASSERT(drag.hotKeyIndex <= CHAR_SKILL_HOTKEYS);
        Show(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_14, false);
        if (!Accepts(drag)) return;  // the bar has changed meanwhile
        // A skill from outside goes through the placing rules. One from this bar swaps with this
        // slot, which leaves the set of skills as it was, provided the source slot still holds the
        // dragged skill.
        if (drag.hotKeyIndex == CHAR_SKILL_HOTKEYS)
            GmSkSlotPlaceSkill(m_agentId, m_hotKey, drag.skillId);
        else if (GetSlot(m_agentId, drag.hotKeyIndex).skill == drag.skillId)
            CharCliSkillBarSwap(m_agentId, drag.hotKeyIndex, m_hotKey);
    }

    FrameId m_imageId = 0;
    u32 m_agentId = 0;
    u32 m_hotKey = 0;
    // The slot as last read by GmSkSlotRefresh, the one place that writes it. Code that needs
    // another slot or the present state calls GetSlot.
    CharSkillInfo m_slot{};
    u32 m_edge = SKILL_BAR_MODE_EDGES;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SKILL_SLOT_MSG_SET_AGENT, &CGmSkSlot::SetAgent>(),
                                             UiOn<SKILL_SLOT_MSG_SET_EDGE, &CGmSkSlot::SetEdge>(),
                                             UiOn<UI_MSG_ADRENALINE_GAINED, &CGmSkSlot::OnAdrenaline>(),
                                             UiOn<UI_MSG_ADRENALINE_UPDATED, &CGmSkSlot::OnAdrenalineUpdated>(),
                                             UiOn<UI_MSG_SKILL_SLOT_DISABLED, &CGmSkSlot::OnDisabled>(),
                                             UiOn<UI_MSG_SKILL_PENDING, &CGmSkSlot::OnPending>(),
                                             UiOn<UI_MSG_SKILL_ACTIVE, &CGmSkSlot::OnActive>(),
                                             UiOn<UI_MSG_SKILL_RECHARGE, &CGmSkSlot::OnRecharge>(),
                                             UiOn<UI_MSG_SKILL_BAR_CHANGED, &CGmSkSlot::OnBarChanged>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CGmSkSlot::OnPref>(),
                                             UiOn<UI_MSG_DECK_AGENT_CHANGED, &CGmSkSlot::GmSkSlotSetDarkened>(),
                                             UiOn<UI_MSG_HINT_SHOWN, &CGmSkSlot::OnHint>(),
                                             UiOn<UI_MSG_CHAR_FLAGS_CHANGED, &CGmSkSlot::OnFlags>()};
};

}  // namespace

u32 GmSkSlotProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmSkSlot>(hdr, msg, out);
}

// Works on the original form of the skill, so its variants count as one. If the character may have
// no copy, the bar is left untouched. Otherwise the lowest copy number not yet on the bar is
// placed; once the allowed copies are all there, copy 0 moves to the new slot.
void GmSkSlotPlaceSkill(u32 agentId, u32 hotKey, u32 sourceSkillId) {
    constexpr u32 TEXT_TOO_MANY = 72196, MOST_NOT_FOR_TEAMS = 3;
    ASSERT(sourceSkillId);
    const u32 skillId = GmSkGetOriginal(sourceSkillId);
    const u32 copies = CountCopies(agentId, skillId);
    if (!copies) return;

    // A snapshot from before any change: the conflict test and the names in the notices below rely
    // on it after slots have been cleared.
    u32 skills[CHAR_SKILL_HOTKEYS];
    u32 copiesInUse = 0;  // bits
    u32 firstCopyAt = hotKey;
    for (u32 i = 0; i < CHAR_SKILL_HOTKEYS; ++i) {
        const CharSkillInfo slot = GetSlot(agentId, i);
        skills[i] = slot.skill;
        if (slot.skill != skillId || slot.copy >= CHAR_SKILL_HOTKEYS) continue;
        copiesInUse |= 1u << slot.copy;
        if (!slot.copy) firstCopyAt = i;
    }
    // Counts the unbroken run of ones from bit 0. With copies 0 and 2 on the bar the mask is 101
    // in binary and the result is 1, so copy 1 is placed if at least 2 are allowed.
    const u32 nextCopy = static_cast<u32>(std::countr_one(copiesInUse));
    // copies is at least 1 here, so bit 0 is set and the loop has found firstCopyAt. With 1 copy
    // allowed, sitting in slot 2, a drop on slot 5 clears slot 2 and then fills slot 5.
    if (nextCopy >= copies) {  // all are there: the first one moves
        CharCliSkillBarSetSkill(agentId, firstCopyAt, 0, 0);
        return CharCliSkillBarSetSkill(agentId, hotKey, skillId, 0);
    }

    const u32 conflicts = ConstSkillGetBarConflicts(skillId, hotKey, skills);
    for (u32 i = 0; i < CHAR_SKILL_HOTKEYS; ++i) {
        // Bit i stands for slot i: a mask of 100100 in binary empties slots 2 and 5.
        if (!(conflicts >> i & 1)) continue;
        CharCliSkillBarSetSkill(agentId, i, 0, 0);
        const SkillRow& removed = ConstSkillGetData(skills[i]);
        if (!(removed.flags & SKILLFLAG_NOT_FOR_TEAMS)) continue;
        CommCliPostCodedText(COMM_SYSTEM, TextEncodeIdArgs(TEXT_TOO_MANY, {{TEXT_NUM1, MOST_NOT_FOR_TEAMS},
                                                                           {TEXT_CODED1, TextEncodeId(removed.name)}}));
    }
    // Comes after the clearing, so that a conflict in the target slot cannot wipe out the new
    // skill.
    CharCliSkillBarSetSkill(agentId, hotKey, skillId, nextCopy);
}
