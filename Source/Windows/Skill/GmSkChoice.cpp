/*
 * Runs two dialogs that offer a list of skills and act on the one accepted. CSkChoice holds what
 * they share: the list, the two buttons, the test whether a selection may be accepted, and the
 * click that calls Accept and takes the window down. CSkCapture fills its list once from the
 * create parameter, while CSkTome draws on the unlocked skills and fills again when learned or
 * unlocked skills change. Both have to create buttons and list before UpdateAccept, which reads
 * the one and enables the other.
 */
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Skill/GmCtlSkList.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Skill/GmSkLearn.h"

// Captures and tomes: the player chooses one skill of a list.

namespace {

enum EChoiceText : u32 {
    TEXT_BOSSES = 861,
    TEXT_CAPTURE = 863,
    TEXT_CAPTURE_NONE = 864,
    TEXT_CHOOSE = 865,
    TEXT_ALL_KNOWN = 866,
    TEXT_NONE_TO_CAPTURE = 867,
    TEXT_OF_BOTH_PROFESSIONS = 868,
    TEXT_OF_PROFESSION = 869,
    TEXT_LEARN = 58763,
    TEXT_ABOUT_TOMES = 58764,
    TEXT_ELITE_TOME_SKILLS = 58898,
    TEXT_TOME_SKILLS = 58899,
    TEXT_NEEDS_CHAPTER = 71304,
};
// Any flag on an entry keeps it from being accepted, as UpdateAccept asks for none.
constexpr u32 ENTRY_KNOWN = GM_SK_ENTRY_DESATURATED | GM_SK_ENTRY_KNOWN;

bool IsChapterOpen(u32 skillId) {
    // The chapter is the number of a bit in the mask. With mask 5 (bits 0 and 2), chapter 2 is
    // open, and chapter 1 is not.
    return MissionCliGetPvmChapterMask() >> ConstSkillGetData(skillId).chapter & 1;
}

class CSkChoice : public CUiCtl {
public:
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.frameId == m_listId && notify.notifyId == GM_CTL_SKILL_LIST_NOTIFY_SELECT) return UpdateAccept();
        // The derived classes number their children from 2, after the two buttons. A code above
        // GM_SK_CHOICE_CANCEL is therefore no button, and what is left is either accept or cancel.
        if (notify.childCode > GM_SK_CHOICE_CANCEL || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == GM_SK_CHOICE_CANCEL) return FrameClose(m_frameId);
        const GmSkListEntry selection = GmCtlSkListGetSelection(m_listId);
        // Holds because UpdateAccept enables the button only while a skill is selected.
        ASSERT(selection.skillId);
        Accept(selection.skillId);
        // Destroyed, not closed: closing leads to OnFrameClose, where CSkCapture would send a
        // cancel right after the choice.
        FrameDestroy(m_frameId);
    }

protected:
    // Called while the window still stands, so an override may use its members.
    virtual void Accept(u32 skillId) const = 0;

    void CreateButtons(u32 styles, u32 acceptText, u32 cancelText) const {
        styles |= CTL_BTN_STYLE_NO_BOX;
        FrameCreate(m_frameId, styles, GM_SK_CHOICE_ACCEPT, UiCtlBtnProc, TextEncodeId(acceptText));
        FrameCreate(m_frameId, styles, GM_SK_CHOICE_CANCEL, UiCtlBtnProc, TextEncodeId(cancelText));
    }
    void CreateList(i32 code, u32 prefType, const char16_t* caption) {
        m_listId = FrameCreate(m_frameId, 0, code, GmCtlSkListProc);
        GmCtlSkListSetUp(m_listId, CharCliAgentGetControlled(), prefType, caption);
    }
    // A skill the character knows is still listed, but greyed and flagged so that it can't be
    // accepted. The flag is set on adding and doesn't follow later changes.
    void Offer(u32 skillId) const {
        GmCtlSkListAdd(m_listId, {skillId, CharCliIsSkillLearned(skillId) ? ENTRY_KNOWN : 0});
    }

    // Has to run after anything that may change the selection or its flags, including the first
    // filling, when nothing may be selected at all.
    void UpdateAccept() const {
        const auto [skillId, flags] = GmCtlSkListGetSelection(m_listId);
        const FrameId acceptId = Child(GM_SK_CHOICE_ACCEPT);
        // Skill 0 means no selection, and the test then ends before the chapter is looked up.
        FrameEnable(acceptId, skillId && !flags && IsChapterOpen(skillId));
        // The tip explains only a missing chapter. In other cases it is cleared, or the one for an
        // earlier selection would stay.
        if (!skillId || IsChapterOpen(skillId)) return FrameClearTip(acceptId);
        const SkillRow& row = ConstSkillGetData(skillId);
        UiTipSetText(acceptId, TextEncodeIdArgs(TEXT_NEEDS_CHAPTER,
                                                {{TEXT_CODED1, TextEncodeId(row.name)},
                                                 {TEXT_CODED2, TextEncodeId(ConstChapterGetName(row.chapter))}}));
    }

    static void ArrangeButtons(CUiRoom& room, f32 minWidth) {
        // Buttons are placed from the right, so cancel comes first and ends up outermost, with
        // accept to its left.
        for (const i32 button : {GM_SK_CHOICE_CANCEL, GM_SK_CHOICE_ACCEPT})
            room.BottomRight(button, {.minWidth = minWidth});
        room.EndRow(FRAME_MARGIN_BOTTOM);
    }

    FrameId m_listId = 0;
};

class CSkCapture : public CSkChoice {
    enum EChild : i32 { CHILD_BOSSES = 2, CHILD_LIST, CHILD_HEADING, CHILD_INFO };

public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& capture = *createParam.As<const UiMsgSkillCapture>();
        ASSERT(capture.bossCount);
        CreateButtons(CTL_BTN_STYLE_ASPECT_4_5, TEXT_CAPTURE, TEXT_CAPTURE_NONE);
        const FrameId bossesId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_BOSSES, CtlFrameListProc);
        bool isAnyHere = false;  // else they have fallen on another map, where the player was cut off
        for (u32 i = 0; i < capture.bossCount; ++i) {
            const char16_t* const name = CharCliAgentGetName(capture.bosses[i]);
            // A boss without a name is left out, and the others keep their index in the capture as
            // code.
            if (name) CtlFrameListAddItem(bossesId, 0, i, CtlTextMlProc, name);
            isAnyHere |= name != nullptr;
        }
        CreateList(CHILD_LIST, GM_CTL_SKILL_LIST_PREF_CAPTURE, GetCaption());
        const FrameId headingId =
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_HEADING, CtlTextMlProc, TextEncodeId(TEXT_BOSSES));
        FrameSetTextStyle(headingId, TEXT_STYLE_HEADER_2);
        // With no name to list, the heading would stand over nothing.
        FrameShow(headingId, isAnyHere);

        const std::span skills(capture.skills, capture.skillCount);
        for (const u32 skillId : skills)
            Offer(skillId);
        // For an empty span this is the end at once, so areAllKnown is true there too. That is why
        // the text below asks for the empty case first.
        const auto firstNew = std::ranges::find_if_not(skills, CharCliIsSkillLearned);
        const bool areAllKnown = firstNew == skills.end();
        // Starts on the first skill that is new to the character, so that the window opens with
        // something to accept.
        if (!areAllKnown) FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_SELECT, *firstNew);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_INFO, CtlTextMlProc,
                    TextEncodeId(skills.empty() ? TEXT_NONE_TO_CAPTURE
                                 : areAllKnown  ? TEXT_ALL_KNOWN
                                                : TEXT_CHOOSE));
        UpdateAccept();
    }
    // The capture is over already, so the window goes without the cancel that closing would send.
    void OnEnd() { FrameDestroy(m_frameId); }
    // Reached through the cancel button, by way of FrameClose.
    void OnFrameClose(u32&) override { CharCliSendSkillCaptureCancel(); }
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        ArrangeButtons(room, 120);
        room.TopNarrow(CHILD_INFO);
        room.Gap(line);
        room.TopNarrow(CHILD_HEADING);
        room.Inset(20, FRAME_MARGIN_LEFT);
        room.TopNarrow(CHILD_BOSSES);
        // Takes back the inset that sets the bosses in under their heading, so the list has the
        // full width.
        room.Widen();
        room.Gap(line);
        room.Rest(CHILD_LIST);
    }

private:
    void Accept(u32 skillId) const override { CharCliSendSkillCapture(skillId); }

    static const char16_t* GetCaption() {
        const CharPlayerData* player = CharCliPlayerGetData(MissionCliGetPlayerId());
        // Without data for the player there are no professions to name, and the caption stays
        // empty.
        if (!player) return TextEncodeId(TEXT_EMPTY);
        return TextEncodeIdArgs(player->secondary ? TEXT_OF_BOTH_PROFESSIONS : TEXT_OF_PROFESSION,
                                {{TEXT_CODED1, GmSkGetProfessionText(player->primary)},
                                 {TEXT_CODED2, GmSkGetProfessionText(player->secondary)}});
    }
    // The entry is taken out and offered again because Offer then finds the skill learned and
    // flags it. Skills that aren't on the list are ignored, or learning one elsewhere would add
    // it. The selection may have been this very skill, so the button is checked again.
    void OnLearned(u32 skillId) const {
        if (!GmCtlSkListCountCopies(m_listId, skillId)) return;
        FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_REMOVE, skillId);
        Offer(skillId);
        UpdateAccept();
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_SKILL_LEARNED, &CSkCapture::OnLearned>(),
                                             UiOn<UI_MSG_SKILL_CAPTURE_END, &CSkCapture::OnEnd>()};
};

class CSkTome : public CSkChoice {
    enum EChild : i32 { CHILD_LIST = 2, CHILD_INFO };

public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        // Copied into the window, since item, profession and kind are needed long after creation,
        // by Fill, Accept and the handlers.
        m_tome = *createParam.As<const UiMsgTomeOpen>();
        ASSERT(m_tome.itemId);
        CreateButtons(FRAME_STYLE_PARENT_LAYOUT, TEXT_LEARN, TEXT_CANCEL);
        CreateList(CHILD_LIST, GM_CTL_SKILL_LIST_PREF_TOME,
                   TextEncodeIdArgs(m_tome.isElite ? TEXT_ELITE_TOME_SKILLS : TEXT_TOME_SKILLS,
                                    {{TEXT_CODED1, GmSkGetProfessionText(m_tome.profession)}}));
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_INFO, CtlTextMlProc, TextEncodeId(TEXT_ABOUT_TOMES));
        Fill();
    }
    // Accept uses up this very item, so without it there is nothing left to choose for.
    void OnItemRemoved(const UiMsgItemPlace& place) {
        if (place.itemId == m_tome.itemId) FrameClose(m_frameId);
    }
    // Closes only if neither profession is that of the tome. For a tome of profession 3, a change
    // to 1 and 3 keeps the window, and a change to 1 and 5 closes it.
    void OnProfessions(const UiMsgProfessions& of) {
        if (of.agentId == CharCliAgentGetControlled() && of.primary != m_tome.profession &&
            of.secondary != m_tome.profession)
            FrameClose(m_frameId);
    }
    void Arrange(CUiRoom& room) override {
        ArrangeButtons(room, 100);
        room.Top(CHILD_INFO);
        room.Inset(FrameGetTextHeight(m_frameId) / 2, UI_EDGES_V);
        room.Rest(CHILD_LIST);
    }

private:
    void Accept(u32 skillId) const override { ItemCliUseTome(m_tome.itemId, skillId); }

    // Also the handler for five messages, whose contents it ignores: it reads everything anew. The
    // selection is noted before the list is cleared and set again afterwards.
    void Fill() const {
        const u32 selected = GmCtlSkListGetSelection(m_listId).skillId;
        FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_CLEAR);
        for (const u32 skillId : GmSkGetUnlocked()) {
            const SkillRow& row = ConstSkillGetData(skillId);
            // Both sides are made bool, so any value but 0 in the message counts as elite.
            const bool isElite = row.flags & SKILLFLAG_ELITE;
            // Skills of a closed chapter are left out here, whereas a capture lists them and
            // explains with a tip why they can't be taken.
            if (row.profession == m_tome.profession && isElite == bool(m_tome.isElite) && IsChapterOpen(skillId))
                Offer(skillId);
        }
        FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_SELECT, selected);
        UpdateAccept();
    }

    UiMsgTomeOpen m_tome{};

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_SKILL_LEARNED, &CSkTome::Fill>(),        UiOn<UI_MSG_SKILLS_LEARNED_SET, &CSkTome::Fill>(),
        UiOn<UI_MSG_SKILL_FORGOTTEN, &CSkTome::Fill>(),      UiOn<UI_MSG_UNLOCK_SKILL, &CSkTome::Fill>(),
        UiOn<UI_MSG_UNLOCKED_SKILLS_SET, &CSkTome::Fill>(),  UiOn<UI_MSG_ITEM_REMOVED, &CSkTome::OnItemRemoved>(),
        UiOn<UI_MSG_ATTRIB_RESET, &CSkTome::OnProfessions>()};
};

}  // namespace

u32 GmSkCaptureProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkCapture>(hdr, msg, out);
}

u32 GmSkTomeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkTome>(hdr, msg, out);
}
