/*
 * Switches between two views of an agent's skills: descriptions of those on the bar, or the bar
 * beneath a list to drag from. PREF_FLAG_DECK_SKILLS alone decides: the toggle writes it, and
 * OnPref has ShowView bring the children in line. GetSkills picks what the list offers for the
 * agent and map, and Refill puts it in, while single skills are added or removed in place. Ids
 * pass through GmSkGetFormForMap on their way to the list, so counting and removing use that form
 * too. The selection is kept in GmContext, outside the panel.
 */
#include <utility>

#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Chat/CommCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/ConstSealedDeck.h"
#include "Text/ConstTitle.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlTextShy.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmContext.h"
#include "Windows/Hud/GmSkBar.h"
#include "Windows/Skill/GmCtlSkList.h"
#include "Windows/Skill/GmDeckBuilder.h"
#include "Windows/Skill/GmSkHelpers.h"

namespace {

enum EPanelText : u32 {
    TEXT_ONLY_IN_OUTPOSTS = 43669,
    TEXT_NO_SKILLS = 43670,
    TEXT_SKILLS_OF = 44160,
    TEXT_BAR_IS_FIXED = 78941,
    TEXT_SEALED_DECK = 82871,
};

// ---- The handle between the two views ----

class CToggleBtn : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlBtnProc;
    static constexpr u32 STYLES = CTL_BTN_STYLE_TOGGLE | CTL_BTN_STYLE_CLICK_ON_PRESS;
    // The images are shared by all toggles, so this has to run once before the first is drawn.
    // Unregister leaves an empty handle behind, and only then does the assertion let this run
    // again.
    static void Register() {
        constexpr u32 FILE_TOGGLE = 277152;
        ASSERT(!s_imageList);
        // An area of 64 by 64 in cuts of 64 by 16 gives the four images that drawing chooses from.
        s_imageList = UiCutImages(FILE_TOGGLE, {64, 64}, {64, 16}, 4);
    }
    static void Unregister() { HandleClose(std::exchange(s_imageList, {})); }

    // Claims draw messages for other layers too, though it paints only in the background, so that
    // the base button doesn't add its own picture. Everything else is passed on.
    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId != FRAME_MSG_DRAW) return false;
        const auto& draw = UiMsgAs<FrameMsgDraw>(msg);
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) {
            constexpr f32 OVERLAP = 5;
            // Picks image 0 to 3: checked adds 2 and hovered adds 1, so a checked toggle under the
            // mouse shows image 3. Both vertical edges are lowered by OVERLAP, which moves the
            // image without changing its height.
            FrameAddImage(m_frameId, {0, -OVERLAP, draw.size.width, draw.size.height - OVERLAP}, s_imageList,
                          2 * CtlBtnIsChecked(m_frameId) + FrameIsHovered(m_frameId), FRAME_BACKGROUND_LAYER);
        }
        return true;
    }
    // Hovering is part of the image index, so a change of it needs a new drawing.
    void OnFrameMouseHover(bool) override { Redraw(); }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {64, 12}; }

private:
    static inline HFrameImageList s_imageList;
};
constexpr FrameMsgProc DeckBuilderToggleBtnProc = UiCtlProc<CToggleBtn>;

// ---- What the list offers ----

bool IsOwnCharacter(u32 agentId) {
    // Agent 0 is refused first; otherwise no agent would count as the player's own whenever none
    // is controlled.
    return agentId && agentId == CharCliAgentGetControlled();
}

bool HeroCanUse(u32 agentId, u32 skillId) {
    const SkillRow& row = ConstSkillGetData(skillId);
    // A skill tied to a title is refused, and so is one with any of the bits in
    // SKILLFLAGS_NOT_FOR_TEAMS.
    if (row.title != TITLES || row.flags & SKILLFLAGS_NOT_FOR_TEAMS) return false;
    // Profession 0 marks a skill that belongs to none, which any hero may use.
    return !row.profession || row.profession == CharCliAgentGetPrimaryProfession(agentId) ||
           row.profession == CharCliAgentGetSecondaryProfession(agentId);
}

// Builds the deck from its seed and rules, then narrows it to what the agent can use, unless the
// deck is to be shown whole.
TArray<u32> GetSealedSkills(u32 agentId, const UiMsgSealedDeck& deck) {
    constexpr u32 MAX_SHOWN = 1000;
    TArray<u32> skills;
    SealedDeckRules rules{.count = deck.count};
    std::copy_n(deck.flags, SEALED_DECK_CHAPTERS, rules.hasChapter);
    ConstSealedDeckBuild(&skills, deck.seed, rules);
    // Even a deck that is to be shown whole is narrowed once it has more than MAX_SHOWN skills:
    // 1000 are returned as they are, 1001 are filtered.
    if (deck.showsAll && skills.Count() <= MAX_SHOWN) return skills;
    TArray<u32> usable;
    for (const u32 skillId : skills) {
        const SkillRow& row = ConstSkillGetData(skillId);
        // Of the second profession only the skills that aren't elite are kept; those of the first
        // and of no profession stay, elite or not.
        const bool isOfSecondary = row.profession == CharCliAgentGetSecondaryProfession(agentId);
        if (!row.profession || row.profession == CharCliAgentGetPrimaryProfession(agentId) ||
            (isOfSecondary && !(row.flags & SKILLFLAG_ELITE)))
            usable.Add(skillId);
    }
    return usable;
}

// The source depends on map and agent: a fixed bar offers just its own skills, the player's
// character its deck or what it owns, a hero the unlocked skills it can use. Any other agent gets
// an empty list, for which ShowView puts up the notice.
TArray<u32> GetSkills(u32 agentId, const UiMsgSealedDeck& deck) {
    TArray<u32> skills;
    if (MissionCliIsMapChapter5()) {
        // The test lowers hotKey before the body runs, so the slots are read from the last down to
        // 0. Empty ones give skill 0 and are left out.
        for (u32 hotKey = CHAR_SKILL_HOTKEYS, skillId, copy; hotKey--;) {
            CharCliSkillBarGetSkill(agentId, hotKey, &skillId, &copy);
            if (skillId) skills.Add(skillId);
        }
    } else if (IsOwnCharacter(agentId)) {
        // A seed of 0 means that there is no deck. Heroes don't come this way and keep their
        // unlocked skills.
        if (deck.seed) return GetSealedSkills(agentId, deck);
        for (u32 index = 0, skillId, copies; CharCliSkillEnumOwned(&index, &skillId, &copies);) {
            // A skill owned three times is added three times, so the list holds as many copies as
            // the character does.
            while (copies--)
                skills.Add(skillId);
        }
    } else if (CharCliHeroFindByAgent(agentId)) {
        for (const u32 skillId : GmSkGetUnlocked())
            if (HeroCanUse(agentId, skillId)) skills.Add(skillId);
    }
    return skills;
}

// Word 0 belongs to the player's character and those after it to the heroes in the order of their
// enumeration, so the second hero has word 2. Null if the agent is neither, or if there are more
// heroes than words. The pointer leads into the context itself, so writing through it is what
// saves a selection.
u32* FindSelectionMemory(u32 agentId) {
    const std::span words = GmContextGet().deckBuilder;
    if (IsOwnCharacter(agentId)) return &words[0];
    u32 index = 0;
    for (u32& word : words.subspan(1)) {
        const CharHero* hero = CharCliHeroEnum(&index);
        if (!hero) break;
        if (hero->agentId == agentId) return &word;
    }
    return nullptr;
}

// ---- The panel ----

class CSkillPanel : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        CreateChildren();
        if (ConstSealedDeckIsMap(MissionCliGetMapId())) m_deck = GmCtlSkListGetSealedDeck();
        if (m_deck.seed) CommCliPostCodedText(COMM_SYSTEM, TextEncodeId(TEXT_SEALED_DECK));
        // This notice exists only outside of outposts, which is why ShowView and ArrangeEditing
        // test its id before they use it.
        if (MissionCliGetMap() != MISSION_MAP_OUTPOST) {
            const FrameId noticeId = CreateNotice(
                DECK_SKILLS_LOCKED_NOTICE, MissionCliIsMapChapter5() ? TEXT_BAR_IS_FIXED : TEXT_ONLY_IN_OUTPOSTS);
            FrameSendMsg(noticeId, UI_CTL_TEXT_SHY_MSG_WATCH, DECK_SKILLS_BAR);
        }
        ShowView();
    }

    void OnPref(const UiMsgPref& changed) {
        if (changed.pref == PREF_FLAG_DECK_SKILLS) ShowView();
    }
    // Professions matter to the list only for a hero or a sealed deck; the skills a character owns
    // are listed whatever their profession.
    void OnProfessions(const UiMsgProfessions& of) {
        if (of.agentId == m_agentId && (IsHero() || m_deck.seed)) Refill();
    }
    // The list is drawn from the bar only on a map with a fixed bar. Elsewhere a change of the bar
    // leaves it as it is.
    void OnBar(const u32& agentId) {
        if (agentId == m_agentId && MissionCliIsMapChapter5()) Refill();
    }
    // Here the whole set is new, so the list is rebuilt; single changes go through OnLearned and
    // OnForgotten.
    void OnLearnedSkills() {
        if (IsOwnCharacter(m_agentId)) Refill();
    }
    void OnLearned(u32 skillId) {
        if (IsOwnCharacter(m_agentId)) Add(skillId);
    }
    void OnForgotten(u32 skillId) {
        if (IsOwnCharacter(m_agentId)) Remove(skillId);
    }
    void OnUnlockedSkills() {
        if (IsHero()) Refill();
    }
    void OnUnlocked(u32 skillId) {
        // GetSkills offers a hero each skill once, so one that is already listed isn't added a
        // second time.
        if (IsHero() && HeroCanUse(m_agentId, skillId) && !CountCopies(skillId)) Add(skillId);
    }
    // The message brings only a seed. Count and chapters are fixed here, while showsAll is carried
    // over from the deck before.
    void DealDeck(u32 seed) {
        constexpr u32 SKILLS_IN_A_DECK = 20;
        SetDeck({seed, SKILLS_IN_A_DECK, {1, 1, 1, 1, 1}, m_deck.showsAll});
    }
    void SetDeck(const UiMsgSealedDeck& deck) {
        // Kept whoever is shown: GetSkills turns to it once the panel is on the player's own
        // character.
        m_deck = deck;
        Refill();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Flips the preference and nothing else; the views change when OnPref hears of it.
        if (notify.childCode == DECK_SKILLS_TOGGLE && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            return PrefSetFlag(PREF_FLAG_DECK_SKILLS, !PrefGetFlag(PREF_FLAG_DECK_SKILLS));
        if (notify.childCode != DECK_SKILLS_LIST) return;
        // The last chance to save, while the list can still be asked for its selection.
        if (notify.notifyId == FRAME_NOTIFY_DESTROY)
            SaveSelection();
        else if (notify.notifyId == GM_CTL_SKILL_LIST_NOTIFY_DRAG_SIZE)
            Send(DECK_SKILLS_BAR, SKILL_BAR_MSG_GET_ICON_SIZE, {}, notify.data.As<Size2f>());
        else if (notify.notifyId == GM_CTL_SKILL_LIST_NOTIFY_MAY_DRAG)
            *notify.data.As<u32>() = MissionCliGetMap() == MISSION_MAP_OUTPOST;
    }

    void Arrange(CUiRoom& room) override {
        // The bar is shown exactly while the player edits, as ShowView sets it, so it tells which
        // arrangement is due.
        if (IsShown(DECK_SKILLS_BAR)) return ArrangeEditing(room);
        room.Gap(-2);
        room.TopMiddle(DECK_SKILLS_TOGGLE);
        room.Gap(4);
        room.Rest(DECK_SKILLS_DESCRIPTIONS);
    }

private:
    bool IsHero() const { return CharCliHeroFindByAgent(m_agentId); }

    void CreateChildren() {
        // Raised by a layer because ArrangeEditing lays it over the list.
        FrameSetLayer(FrameCreate(m_frameId, CToggleBtn::STYLES, DECK_SKILLS_TOGGLE, DeckBuilderToggleBtnProc), 1);
        const CtlViewChildCreate page{0, DeckBuilderSkillPageProc, {}};
        FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, DECK_SKILLS_DESCRIPTIONS, UiCtlViewProc, &page);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | SKILL_BAR_STYLE_SINGLE_ROW | SKILL_SLOT_STYLE_ALWAYS_TIP,
                    DECK_SKILLS_BAR, GmSkBarProc);
        m_listId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | GM_CTL_SKILL_LIST_STYLE_NO_CARD, DECK_SKILLS_LIST,
                               GmCtlSkListProc);
        CreateNotice(DECK_SKILLS_EMPTY_NOTICE, TEXT_NO_SKILLS);
    }
    FrameId CreateNotice(i32 code, u32 text) const {
        const FrameId noticeId =
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, code,
                        UiCtlTextShyProc, TextEncodeId(text));
        FrameSubclass(noticeId, UiCtlTipProc);
        FrameSetLayer(noticeId, 1);
        return noticeId;
    }

    // Reads both the preference and whether the list is empty, so whatever alters the list must
    // end here, as Refill, Add and Remove do. Editing with an empty list, for example, shows the
    // bar and the notice but hides the list.
    void ShowView() const {
        const bool isEditing = PrefGetFlag(PREF_FLAG_DECK_SKILLS), isEmpty = GmCtlSkListIsEmpty(m_listId);
        // The toggle is checked while the descriptions are shown, the opposite of the flag.
        CtlBtnSetChecked(Child(DECK_SKILLS_TOGGLE), !isEditing);
        FrameInvalidate(Child(DECK_SKILLS_TOGGLE));
        FrameShow(Child(DECK_SKILLS_DESCRIPTIONS), !isEditing);
        FrameShow(Child(DECK_SKILLS_BAR), isEditing);
        FrameShow(m_listId, isEditing && !isEmpty);
        FrameShow(Child(DECK_SKILLS_EMPTY_NOTICE), isEditing && isEmpty);
        if (const FrameId noticeId = Child(DECK_SKILLS_LOCKED_NOTICE)) FrameShow(noticeId, isEditing);
        FrameInvalidateLayout(m_frameId);
    }
    void ArrangeEditing(CUiRoom& room) const {
        // Works on a copy that lacks the upper half, so the bar is given room in the lower half
        // only. The room itself stays whole: with a height of 400 and a bar of 60, the list gets
        // 400 - 60 - 2 = 338.
        CUiRoom lowerHalf = room;
        lowerHalf.Gap(room.GetRect().Height() / 2);
        const Rect4f bar = lowerHalf.BottomMiddle(DECK_SKILLS_BAR);
        const FrameId noticeId = Child(DECK_SKILLS_LOCKED_NOTICE);
        // Lies exactly over the bar. While measuring, the rectangle is only provisional, so no
        // frame is moved.
        if (noticeId && !room.IsMeasuring())
            FrameSetRect(noticeId, {bar.left, bar.bottom}, {bar.Width(), bar.Height()});
        room.Inset(bar.Height(), FRAME_MARGIN_BOTTOM);
        room.Place(DECK_SKILLS_TOGGLE, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_CENTER);  // over the list
        room.Inset(2, FRAME_MARGIN_BOTTOM);
        room.Rest(DECK_SKILLS_LIST);
        // Gets the same area as the list, since ShowView never shows the two together.
        room.Rest(DECK_SKILLS_EMPTY_NOTICE);
    }

    // ---- The list ----

    void SetAgent(u32 agentId) {
        if (agentId == m_agentId) return;
        // Must come before m_agentId changes, or the old agent's selection would be written into
        // the new agent's word.
        SaveSelection();
        m_agentId = agentId;
        Send(DECK_SKILLS_DESCRIPTIONS, DECK_PANEL_MSG_SET_AGENT, agentId);
        Send(DECK_SKILLS_BAR, SKILL_BAR_MSG_SET_AGENT, agentId);
        const char16_t* name = agentId ? CharCliAgentGetName(agentId) : nullptr;
        GmCtlSkListSetUp(m_listId, agentId, GM_CTL_SKILL_LIST_PREF_DECK_BUILDER,
                         TextEncodeIdArgs(TEXT_SKILLS_OF, {{TEXT_CODED1, name ? name : TextEncodeId(TEXT_UNKNOWN)}}));
        Refill();
    }
    void SaveSelection() const {
        // An agent without a word in the context loses its selection here.
        if (u32* memory = FindSelectionMemory(m_agentId)) *memory = GmCtlSkListGetSelection(m_listId).skillId;
    }
    // Empties the list and fills it again. The selection is restored last, when the entries are
    // there to be found; its id was read from the list, so it already has the form for the map.
    void Refill() const {
        FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_CLEAR);
        for (const u32 skillId : GetSkills(m_agentId, m_deck))
            GmCtlSkListAdd(m_listId, {GmSkGetFormForMap(skillId)});
        ShowView();
        if (const u32* memory = FindSelectionMemory(m_agentId))
            FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_SELECT, *memory);
    }
    // The list holds skills in their form for the map, so an id has to be turned into that form
    // before it is compared.
    u32 CountCopies(u32 skillId) const { return GmCtlSkListCountCopies(m_listId, GmSkGetFormForMap(skillId)); }
    void Add(u32 skillId) const {
        GmCtlSkListAdd(m_listId, {GmSkGetFormForMap(skillId)});
        ShowView();
    }
    void Remove(u32 skillId) const {  // all its copies
        // Asks again after each removal, so it relies on the message taking at least one copy out.
        while (CountCopies(skillId))
            FrameSendMsg(m_listId, GM_CTL_SKILL_LIST_MSG_REMOVE, GmSkGetFormForMap(skillId));
        ShowView();
    }

    FrameId m_listId = 0;
    u32 m_agentId = 0;
    UiMsgSealedDeck m_deck;

public:
    // UI_MSG_ATTRIB_RESET carries the agent's professions, which is why it leads to OnProfessions.
    static constexpr UiHandler HANDLERS[] = {UiOn<DECK_PANEL_MSG_SET_AGENT, &CSkillPanel::SetAgent>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CSkillPanel::OnPref>(),
                                             UiOn<UI_MSG_ATTRIB_RESET, &CSkillPanel::OnProfessions>(),
                                             UiOn<UI_MSG_SKILL_BAR_CHANGED, &CSkillPanel::OnBar>(),
                                             UiOn<UI_MSG_SKILLS_LEARNED_SET, &CSkillPanel::OnLearnedSkills>(),
                                             UiOn<UI_MSG_SKILL_LEARNED, &CSkillPanel::OnLearned>(),
                                             UiOn<UI_MSG_SKILL_FORGOTTEN, &CSkillPanel::OnForgotten>(),
                                             UiOn<UI_MSG_UNLOCKED_SKILLS_SET, &CSkillPanel::OnUnlockedSkills>(),
                                             UiOn<UI_MSG_UNLOCK_SKILL, &CSkillPanel::OnUnlocked>(),
                                             UiOn<UI_MSG_SEALED_DECK, &CSkillPanel::DealDeck>(),
                                             UiOn<UI_MSG_SEALED_DECK_SETTINGS, &CSkillPanel::SetDeck>()};
};

}  // namespace

u32 DeckBuilderSkillPanelProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkillPanel>(hdr, msg, out);
}
