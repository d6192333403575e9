#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Text/ConstMission.h"
#include "Text/ConstSkill.h"
#include "Windows/Skill/GmCtlSkList.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnIconButton.h"
#include "Windows/Vendor/VnUnlock.h"

// Skills: a trainer teaches them to the character, and reward points unlock them for the account.

namespace {

bool IsSkill(u32 skill) {
    return skill && skill < SKILLS;
}

u32 GetPvpForm(u32 skill) {
    const SkillRow& row = ConstSkillGetData(skill);
    return row.sealedDeckSkill != SKILLS && !(row.flags & SKILLFLAG_VARIANT) ? row.sealedDeckSkill : skill;
}

// If it is listed. It stays selected, so that a second click on the button buys nothing else.
void Relabel(FrameId listId, u32 skill, u32 flags) {
    if (!GmCtlSkListCountCopies(listId, skill)) return;
    const bool isSelected = GmCtlSkListGetSelection(listId).skillId == skill;
    FrameSendMsg(listId, GM_CTL_SKILL_LIST_MSG_REMOVE, skill);
    GmCtlSkListAdd(listId, {skill, flags});
    if (isSelected) FrameSendMsg(listId, GM_CTL_SKILL_LIST_MSG_SELECT, skill);
}

const char16_t* GetProfessionName(u32 profession) {
    return TextEncodeId(ConstCharGetProfessionName(profession < CHAR_PROFESSIONS ? profession : 0));
}

// ---- The trainer ----

// What the player lacks is in the colour of warnings.
const char16_t* GetCostText(u32 gold, u32 skillPoints) {
    constexpr u32 TEXT_SKILL_POINTS = 2507;
    const auto warn = [](const char16_t* text, bool isLacking) {
        return isLacking ? VnTextInColor(u"<c=@Warning>", text) : text;
    };
    const char16_t* const points =
        warn(VnTextWithNumber(TEXT_SKILL_POINTS, skillPoints), CharCliGetStat(CHAR_STAT_SKILL_POINTS) < skillPoints);
    return TextConcatCoded(TextConcatId(points, TEXT_LIST_SEPARATOR),
                           warn(ItemCliFormatGold(gold, 1), ItemCliGetGold() < gold));
}

class CLearnSkillPage : public CVnPage {
    enum EChild : i32 { CHILD_ACCEPT, CHILD_EXIT, CHILD_NOTICE, CHILD_LIST, CHILD_COST };

public:
    CLearnSkillPage()
        : CVnPage({CHAR_TRANSACTION_LEARN_SKILL, CHILD_ACCEPT, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_BOUGHT}) {}

private:
    static constexpr u32 TEXT_LEARN = 1039, TEXT_COST = 1047, TEXT_TWO_PROFESSIONS = 58900, TEXT_ONE_PROFESSION = 58901;
    static constexpr u32 FLAGS_KNOWN = GM_SK_ENTRY_DESATURATED | GM_SK_ENTRY_KNOWN;

    static u32 GetShownSkill(u32 skill) {
        const bool isPvp =
            MissionCliGetMapFlags() & MISSION_TEAMS || MissionCliGetMapCategory() == MISSION_CATEGORY_GUILD_HALL;
        return isPvp ? GetPvpForm(skill) : skill;
    }
    static bool IsKnown(u32 skill) {  // and can't be had once more
        return CharCliIsSkillLearned(skill) && !(ConstSkillGetData(skill).flags & SKILLFLAG_SEVERAL);
    }
    static const char16_t* GetCaption(u32 agentId) {
        const u32 secondary = CharCliAgentGetSecondaryProfession(agentId);
        const char16_t* const primary = GetProfessionName(CharCliAgentGetPrimaryProfession(agentId));
        if (!secondary || secondary >= CHAR_PROFESSIONS) return VnTextWithText(TEXT_ONE_PROFESSION, primary);
        return TextEncodeIdArgs(TEXT_TWO_PROFESSIONS,
                                {{TEXT_CODED1, primary}, {TEXT_CODED2, GetProfessionName(secondary)}});
    }

    void OnOpen(const CharTransactionService& offer) override {
        CreateButtons(TEXT_LEARN, u"BtnAccept", u"BtnCancel");
        CtlTextMlSetThirdColor(FrameCreate(m_frameId, 0, CHILD_COST, CtlTextMlProc, {}, u"TxtCost"), &UI_COLOR_TEXT);
        const FrameId listId = FrameCreate(m_frameId, 0, CHILD_LIST, GmCtlSkListProc, {}, u"ListStock");
        FrameSetForm(m_frameId, u"VnLearnSkill");
        const u32 agentId = CharCliAgentGetControlled();
        GmCtlSkListSetUp(listId, agentId, GM_CTL_SKILL_LIST_PREF_TRAINER, GetCaption(agentId));
        for (const auto& [skill, isUnlocked] : std::span(offer.skills.skills, offer.skills.count)) {
            if (!IsSkill(skill)) continue;
            GmCtlSkListAdd(listId, {GetShownSkill(skill),
                                    (isUnlocked ? u32{GM_SK_ENTRY_UNLOCKED} : 0) | (IsKnown(skill) ? FLAGS_KNOWN : 0)});
        }
        Refresh();
    }

    void Refresh() const {
        const u32 points = CharCliGetStat(CHAR_STAT_SKILL_POINTS);
        const u32 gold = SkillPriceTable(CharCliGetStat(CHAR_STAT_SKILL_POINTS_TOTAL) - points);
        const GmSkListEntry selected = GmCtlSkListGetSelection(Child(CHILD_LIST));
        EnableAccept(selected.skillId && !m_transactionSkillId && !(selected.flags & GM_SK_ENTRY_DESATURATED) &&
                     ItemCliGetGold() >= gold && points);
        CtlTextMlSetCodedText(Child(CHILD_COST), TextEncodeIdArgs(TEXT_COST, {{TEXT_CODED1, GetCostText(gold, 1)},
                                                                              {TEXT_NUM1, points},
                                                                              {TEXT_NUM2, ItemCliGetGold()}}));
    }

    void OnReset(const UiMsgProfessions& reset) {  // the list is that of other professions
        if (reset.agentId == CharCliAgentGetControlled()) Close();
    }
    void OnLearned(u32 skill) {
        if (IsKnown(skill)) Relabel(Child(CHILD_LIST), GetShownSkill(skill), FLAGS_KNOWN);
        if (skill == m_transactionSkillId) {
            m_transactionSkillId = 0;
            m_isIssued = false;
            PlaySound();
        }
        Refresh();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return CVnPage::OnFrameNotify(notify);
        if (notify.notifyId == GM_CTL_SKILL_LIST_NOTIFY_SELECT) Refresh();
        if (notify.notifyId == GM_CTL_SKILL_LIST_NOTIFY_ACTIVATE) PressAccept();
    }
    void OnAccept() override {
        const u32 skill = GmCtlSkListGetSelection(Child(CHILD_LIST)).skillId;
        if (skill && Choose(GmSkGetOriginal(skill))) m_transactionSkillId = GmSkGetOriginal(skill);
    }
    void OnDone() override {
        m_transactionSkillId = 0;
        Refresh();
    }
    void OnFailed(u32) override { OnDone(); }

    u32 m_transactionSkillId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ATTRIB_RESET, &CLearnSkillPage::OnReset>(),
                                             UiOn<UI_MSG_SKILL_LEARNED, &CLearnSkillPage::OnLearned>(),
                                             UiOn<UI_MSG_CHAR_STAT_CHANGED, &CLearnSkillPage::Refresh>(),
                                             UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CLearnSkillPage::Refresh>(),
                                             UiOnAll(CVnPage::HANDLERS)};
};

// ---- Unlocking ----

class CUnlockSkillPage : public CVnUnlockPage {
    enum : i32 { CHILD_LIST = CHILD_EX, CHILD_BALANCE, CHILD_COST, CHILD_HELP, CHILD_FILTERS };

public:
    CUnlockSkillPage()
        : CVnUnlockPage(CHAR_TRANSACTION_UNLOCK_SKILL, {CHILD_BALANCE, CHILD_COST, CHILD_HELP, CHILD_FILTERS}) {}

private:
    static constexpr u32 TEXT_UNLOCK = 1078, TEXT_HELP = 1079, TEXT_CAPTION = 58902;
    static constexpr u32 FLAGS_UNLOCKED = GM_SK_ENTRY_DESATURATED | GM_SK_ENTRY_UNLOCKED;

    void OnOpen(const CharTransactionService&) override {
        m_listId = FrameCreate(m_frameId, 0, CHILD_LIST, GmCtlSkListProc);
        const CharPlayerData* const player = CharCliPlayerGetData(MissionCliGetPlayerId());
        Build(TEXT_HELP, TEXT_UNLOCK, VnProfessionButtonProc,
              std::span(VN_FILTER_PROFESSIONS).first(CHAR_PROFESSIONS - 1), player ? player->primary : 0);
        FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_SET_AGENT, CharCliAgentGetControlled());
        FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_SET_PREF_TYPE, GM_CTL_SKILL_LIST_PREF_UNLOCK);
    }

    void UpdateCost() {
        constexpr VnUnlockCost PLAIN{VN_UNLOCK_SKILL, 1000}, ELITE{VN_UNLOCK_ELITE_SKILL, 3000};
        const GmSkListEntry selected = GmCtlSkListGetSelection(m_listId);
        if (!selected.skillId || selected.flags & GM_SK_ENTRY_DESATURATED) return SetCost({});
        SetCost(ConstSkillGetData(selected.skillId).flags & SKILLFLAG_ELITE ? ELITE : PLAIN);
    }
    void OnFilter(u32 profession) override {
        FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_CLEAR);
        SetCost({});
        AskForGoods(profession << 16);
        FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_SET_CAPTION,
                     VnTextWithText(TEXT_CAPTION, GetProfessionName(profession)));
    }
    void Add(std::span<const u32> skills, u32 flags) const {
        for (const u32 skill : skills)
            if (IsSkill(skill)) GmCtlSkListAdd(m_listId, {GetPvpForm(skill), flags});
    }

    void Fill(const UiMsgUnlockSkills& offer) {
        FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_CLEAR);
        Add({offer.unlocked, offer.unlockedCount}, FLAGS_UNLOCKED);
        Add({offer.unlockable, offer.unlockableCount}, 0);
        UpdateCost();
    }
    void OnUnlocked(u32 skill) {
        if (IsSkill(skill)) Relabel(m_listId, GetPvpForm(skill), FLAGS_UNLOCKED);
        UpdateCost();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return CVnUnlockPage::OnFrameNotify(notify);
        if (notify.notifyId == GM_CTL_SKILL_LIST_NOTIFY_SELECT) UpdateCost();
        if (notify.notifyId == GM_CTL_SKILL_LIST_NOTIFY_ACTIVATE) PressAccept();
    }
    void OnAccept() override {
        if (const u32 skill = GmCtlSkListGetSelection(m_listId).skillId) Choose(GmSkGetOriginal(skill));
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 GAP_BELOW_FILTERS = 12, MIN_LIST_HEIGHT = 250;
        PlaceSurroundings(room, GAP_BELOW_FILTERS, MIN_LIST_HEIGHT);
        room.Rest(CHILD_LIST);
    }

    FrameId m_listId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_UNLOCK_SKILLS, &CUnlockSkillPage::Fill>(),
                                             UiOn<UI_MSG_UNLOCK_SKILL, &CUnlockSkillPage::OnUnlocked>(),
                                             UiOnAll(CVnUnlockPage::HANDLERS)};
};

}  // namespace

u32 VnLearnSkillProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CLearnSkillPage>(hdr, msg, out);
}

u32 VnUnlockSkillProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUnlockSkillPage>(hdr, msg, out);
}
