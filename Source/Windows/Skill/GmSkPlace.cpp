/*
 * Runs the dialog that asks where on the skill bar a new skill should go. OnFrameCreate builds the
 * children from the message record, and FillSlots shows the current bar in them. A press on a slot
 * reaches Choose, which keeps the slot in m_slot and enables the equip button. Equip sends that
 * slot and destroys the frame, while cancel closes it and OnFrameClose sends NO_SLOT.
 */
#include <string>

#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Skill/GmCtlSkCard.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmSkLearn.h"
#include "Windows/Skill/GmTipSkill.h"

namespace {

constexpr i32 NO_SLOT = -1;
constexpr u32 TEXT_NEW_SKILL = 870, TEXT_PLACE_LATER = 873;

// Text ids and form name for one case. The forms differ in content too, as a skill that is not
// owned gets no TxtLater line.
struct Wording {
    u32 learned, noRoom, equip, cancel;
    const char16_t* form;
};
constexpr Wording OWNED{871, 872, 874, 875, u"GmSkillPlace"};
constexpr Wording LENT{56176, 56177, 56175, TEXT_CANCEL, u"GmSkillPlace-NotOwned"};

// By a tenth on every side, above its neighbours; or back to its place in the form.
void Magnify(FrameId slotId, bool isLarge) {
    FrameSetLayer(slotId, isLarge);
    if (!isLarge) return FrameSetPosition(slotId, {});
    // Starts from the current geometry, so a second enlargement without a reset would add to the
    // first. A slot of 50 by 50 at (100, 20) becomes 60 by 60 at (95, 15), its centre unmoved.
    Coord2f position;
    Size2f size;
    FrameGetGeometry(slotId, &position, &size);
    const f32 x = size.width / 10, y = size.height / 10;
    FrameSetRect(slotId, {position.x - x, position.y - y}, {size.width + 2 * x, size.height + 2 * y});
}

// A skill image that grows under the pointer.
u32 GmSkPlaceSlotProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    const u32 value = FrameParam(msg).Value();
    switch (hdr->msgId) {
        // With the skill image as base, messages that break out of this switch reach it through
        // FrameDefProc.
        case FRAME_MSG_CLASS_CREATE:
            *UiMsgAs<FrameMsgClassCreate>(msg).baseProc = GmCtlSkImageProc;
            return 0;
        case FRAME_MSG_MOUSE_HOVER:
            Magnify(frameId, value);
            break;
        // The old tip goes first, so a slot emptied with value 0 keeps none. The message still
        // travels on to the image, which has to show the skill.
        case GM_CTL_SKILL_IMAGE_MSG_SET_SKILL:
            FrameClearTip(frameId);
            if (!value) break;
            GmTipSkillSet(
                frameId,
                {.skillId = value, .powerType = TIP_SKILL_POWER_AGENT, .agentId = CharCliAgentGetControlled()});
            FrameSetTipPlacement(frameId, FRAME_TIP_TOP | FRAME_TIP_RIGHT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT,
                                 {-4, -13});
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

class CSkPlace : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& place = *createParam.As<const UiMsgSkillPlace>();
        const Wording& wording = place.isOwned ? OWNED : LENT;
        FrameSetTextStyle(Create(GM_SK_PLACE_TITLE, u"TxtTitle", CtlTextProc, TEXT_NEW_SKILL), TEXT_STYLE_HEADER_2);
        Create(GM_SK_PLACE_LEARNED, u"TxtLearned", CtlTextProc, wording.learned);
        Create(GM_SK_PLACE_NO_ROOM, u"TxtNoRoom", CtlTextProc, wording.noRoom);
        if (place.isOwned) Create(GM_SK_PLACE_LATER, u"TxtLater", CtlTextProc, TEXT_PLACE_LATER);
        // Starts disabled, as m_slot is NO_SLOT until Choose runs.
        Create(GM_SK_PLACE_EQUIP, u"BtnEquip", UiCtlBtnProc, wording.equip,
               CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEYS_ALT | FRAME_STYLE_DISABLED);
        Create(GM_SK_PLACE_CANCEL, u"BtnCancel", UiCtlBtnProc, wording.cancel, CTL_BTN_STYLE_NO_BOX);
        CreateSkills(place.skillId);
        FrameSetForm(m_frameId, wording.form);
        // Sends to the slot children, so CreateSkills has to come first.
        FillSlots();
    }
    void OnFrameClose(u32&) override { CharCliSendSkillPlace(NO_SLOT); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Slot codes run on from GM_SK_PLACE_FIRST_SLOT, so it must stay the last value of its
        // enum; a later code would be taken for a slot.
        if (notify.childCode >= GM_SK_PLACE_FIRST_SLOT) {
            if (notify.notifyId == FRAME_NOTIFY_MOUSE_DOWN) Choose(notify.childCode - GM_SK_PLACE_FIRST_SLOT);
        } else if (notify.childCode == GM_SK_PLACE_CANCEL && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            FrameClose(m_frameId);
        } else if (notify.childCode == GM_SK_PLACE_EQUIP && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            CharCliSendSkillPlace(m_slot);
            // Not FrameClose, as OnFrameClose would answer a second time, with NO_SLOT.
            FrameDestroy(m_frameId);
        }
    }

private:
    FrameId Slot(i32 slot) const { return Child(GM_SK_PLACE_FIRST_SLOT + slot); }
    FrameId Create(i32 code, const char16_t* name, FrameMsgProc proc, u32 text, u32 styles = 0) const {
        return FrameCreate(m_frameId, styles, code, proc, TextEncodeId(text), name);
    }

    void CreateSkills(u32 skillId) const {
        const FrameId cardId = FrameCreate(m_frameId, 0, GM_SK_PLACE_CARD, GmCtlSkCardProc, {}, u"SkillInfo");
        FrameSubclass(cardId, UiCtlPanelProc, UI_PANEL_LIGHT);
        FrameSendMsg(cardId, GM_CTL_SKILL_CARD_MSG_SET_AGENT, CharCliAgentGetControlled());
        FrameSendMsg(cardId, GM_CTL_SKILL_CARD_MSG_SET_SKILL, skillId);
        const FrameId borderId = FrameCreate(m_frameId, 0, GM_SK_PLACE_BORDER, UiCtlPanelProc, {}, u"IconBorder");
        // Without mouse input and one layer down, the border stays out of the way of the slots.
        FrameSetMouseFlags(borderId, 0, FRAME_ALL_FLAGS);
        FrameSetLayer(borderId, -1);
        const FrameId newId =
            FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, GM_SK_PLACE_NEW_SKILL, GmCtlSkImageProc, {}, u"SkillIconNew");
        FrameSendMsg(newId, GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, skillId);
        for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot) {
            // A single digit counted from 1, so slot 0 is SkillIcon1; this works for up to nine
            // slots.
            const std::u16string name = std::u16string(u"SkillIcon") + static_cast<char16_t>(u'1' + slot);
            FrameCreate(m_frameId, 0, GM_SK_PLACE_FIRST_SLOT + static_cast<i32>(slot), GmSkPlaceSlotProc, {},
                        name.c_str());
        }
    }
    void OnSkillBar(const u32& agentId) const {
        // The message may name another agent, whose bar is not shown here.
        if (agentId == CharCliAgentGetControlled()) FillSlots();
    }
    void FillSlots() const {
        for (u32 slot = 0, skillId, copy; slot < CHAR_SKILL_HOTKEYS; ++slot) {
            CharCliSkillBarGetSkill(CharCliAgentGetControlled(), slot, &skillId, &copy);
            FrameSendMsg(Slot(static_cast<i32>(slot)), GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, skillId);
        }
    }

    // The new skill hovers above the one that it is to replace.
    void Choose(i32 slot) {
        if (slot == m_slot) return;
        if (m_slot != NO_SLOT) FrameSendMsg(Slot(m_slot), GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_5, false);
        m_slot = slot;
        FrameSendMsg(Slot(slot), GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_5, true);
        constexpr f32 GAP = 2;
        Coord2f position;
        Size2f slotSize, size;  // the slot is magnified as a rule
        // Centres the new icon over the slot, GAP beyond its normal edge. Slots grow evenly on all
        // sides, so their size at this moment does not matter: for a new icon of 50, a slot of 60
        // at (95, 15) gives x = 95 + 5 = 100 and y = 15 + 55 + 2 = 72, and the same slot at rest,
        // 50 at (100, 20), gives 100 and 20 + 50 + 2 = 72.
        FrameGetGeometry(Slot(slot), &position, &slotSize);
        FrameGetGeometry(Child(GM_SK_PLACE_NEW_SKILL), nullptr, &size);
        FrameMove(Child(GM_SK_PLACE_NEW_SKILL), {position.x + (slotSize.width - size.width) / 2,
                                                 position.y + (slotSize.height + size.height) / 2 + GAP});
        FrameShow(Child(GM_SK_PLACE_NEW_SKILL), true);
        Enable(GM_SK_PLACE_EQUIP, true);
    }

    i32 m_slot = NO_SLOT;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_SKILL_BAR_CHANGED, &CSkPlace::OnSkillBar>()};
};

}  // namespace

u32 GmSkPlaceProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkPlace>(hdr, msg, out);
}
