#include <algorithm>

#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Party/PartyCli.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Windows/Party/PtParts.h"
#include "Windows/Party/PtSearchInternal.h"

// The pages of heroes and of henchmen.

namespace {

constexpr u32 ENTRY_MSG_MARK = FRAME_MSG_EX + 3;  // value: he is in the party

// The create parameter is its coded text.
class CCompanionEntry : public CPtListItem {
    enum EChild : i32 { CHILD_NAME, CHILD_MARKER };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_IN_PARTY = 57760, STYLES = CTLTEXT_STYLE_SINGLE_LINE | FRAME_STYLE_PARENT_LAYOUT;
        FrameCreate(m_frameId, STYLES, CHILD_NAME, CtlTextProc, createParam);
        FrameCreate(m_frameId, STYLES | FRAME_STYLE_HIDDEN, CHILD_MARKER, CtlTextProc, TextEncodeId(TEXT_IN_PARTY));
        OnSelect();
    }
    void Arrange(CUiRoom& room) override {
        room.Inset(4);
        room.Right(CHILD_MARKER);
        room.RestOfRow(CHILD_NAME);
    }
    void OnSelect() override {
        const GrColor name = GetColor(IsShown(CHILD_MARKER)), marker = GetColor(true);
        CtlTextSetColor(Child(CHILD_NAME), &name);
        CtlTextSetColor(Child(CHILD_MARKER), &marker);
    }
    void Mark(bool isInParty) {
        Show(CHILD_MARKER, isInParty);
        OnSelect();
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ENTRY_MSG_MARK, &CCompanionEntry::Mark>()};
};

class CCompanionList : public CUiCtl {
protected:
    virtual const char16_t* Describe(u32 id) const = 0;
    virtual bool IsInParty(u32 id) const = 0;

    void CreateList() const {
        constexpr u32 STYLES = CTL_FRAME_LIST_STYLE_AUTO_SELECT | CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR;
        FrameSubclass(PtCreateView(m_frameId, 0, CHILD_LIST, STYLES, CtlFrameListSelectProc), UiCtlPanelProc);
    }
    void Add(const u32& id) const {
        if (!id || CtlFrameListGetItemFrameId(GetList(), id)) return;
        Mark(CtlFrameListAddItem(GetList(), 0, id, UiCtlProc<CCompanionEntry>, Describe(id)), id);
    }
    void Remove(const u32& id) const {
        if (CtlFrameListGetItemFrameId(GetList(), id)) CtlFrameListDeleteItem(GetList(), id);
    }
    void MarkAll() const {
        for (const FrameId itemId : CtlFrameListGetItems(GetList()))
            Mark(itemId, static_cast<u32>(FrameGetChildCode(itemId)));
    }

private:
    static constexpr i32 CHILD_LIST = 0;

    void OnFrameNotify(const FrameMsgNotify& notify) override { PtPassListNotify(m_frameId, notify); }
    void Arrange(CUiRoom& room) override { room.Rest(CHILD_LIST); }

    FrameId GetList() const { return Child(CHILD_LIST); }
    void Mark(FrameId itemId, u32 id) const { FrameSendMsg(itemId, ENTRY_MSG_MARK, IsInParty(id)); }
    u32 GetSelection() const {
        u32 id = 0;
        return CtlFrameListGetSelection(GetList(), &id) ? id : 0;
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SEARCH_LIST_MSG_GET_SELECTION, &CCompanionList::GetSelection>(),
                                             UiOn<UI_MSG_PARTY_CHANGED, &CCompanionList::MarkAll>()};
};

class CPtSearchHeroList : public CCompanionList {
    void OnFrameCreate(FrameParam) override {
        CreateList();
        for (const u32 heroId : PtGetAvailableHeroes())
            Add(heroId);
    }
    void RemoveLost() const {
        const TArray<u32> heroIds = PtGetAvailableHeroes();
        for (u32 heroId = 1; heroId < HEROES; ++heroId)
            if (!std::ranges::count(heroIds, heroId)) Remove(heroId);
    }
    const char16_t* Describe(u32 heroId) const override { return PtDescribeHero(heroId); }
    bool IsInParty(u32 heroId) const override { return CharCliHeroFind(heroId) && CharCliHeroFind(heroId)->agentId; }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_HERO_AVAILABLE, &CPtSearchHeroList::Add>(),
                                             UiOn<UI_MSG_HERO_BLOCKED, &CPtSearchHeroList::RemoveLost>(),
                                             UiOn<UI_MSG_HERO_ADDED, &CPtSearchHeroList::MarkAll>(),
                                             UiOn<UI_MSG_HERO_REMOVED, &CPtSearchHeroList::MarkAll>(),
                                             UiOnAll(CCompanionList::HANDLERS)};
};

class CPtSearchHenchmanList : public CCompanionList {
    void OnFrameCreate(FrameParam) override {
        CreateList();
        for (u32 index = 0; const u32 agentId = CharCliAvailableHenchmanEnum(&index);)
            Add(agentId);
    }
    const char16_t* Describe(u32 agentId) const override { return PtDescribeAgent(agentId); }
    bool IsInParty(u32 agentId) const override { return PartyCliFindHenchman(PT_OWN_PARTY, agentId); }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_HENCHMAN_ADDED, &CPtSearchHenchmanList::Add>(),
                                             UiOn<UI_MSG_HENCHMAN_REMOVED, &CPtSearchHenchmanList::Remove>(),
                                             PtOnMembership<&CPtSearchHenchmanList::MarkAll>(),
                                             UiOnAll(CCompanionList::HANDLERS)};
};

}  // namespace

void PtPassListNotify(FrameId holderId, const FrameMsgNotify& notify) {
    if (UiRowIsActivated(notify)) {
        FrameNotify(holderId, SEARCH_LIST_NOTIFY_ACTIVATE);
    } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) {
        FrameNotify(holderId, SEARCH_LIST_NOTIFY_SELECT, notify.param);
    } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_DESELECT) {
        FrameNotify(holderId, SEARCH_LIST_NOTIFY_SELECT, 0);
    }
}

Rect4f CPtListItem::GetHighlightRect(const FrameMsgDraw& draw) const {
    const Rect4f& rect = draw.frameRect;
    return {rect.left, rect.bottom + 2, rect.right, rect.top - 2};
}

GrColor CPtListItem::GetColor(bool isMuted) const {
    constexpr GrColor MUTED_SELECTED = 0xFFB4B4B4;
    if (isMuted) return IsSelected() ? MUTED_SELECTED : UI_COLOR_DISABLED;
    return IsSelected() ? UI_COLOR_SELECTED : UI_COLOR_TEXT;
}

void CPtListItem::OnFrameMeasure(const FrameMsgMeasure& measure) {
    CUiCtl::OnFrameMeasure(measure);
    measure.size->height = std::max(24.0f, FrameGetTextHeight(m_frameId) + 8);
}

u32 PtSearchHeroListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtSearchHeroList>(hdr, msg, out);
}

u32 PtSearchHenchmanListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtSearchHenchmanList>(hdr, msg, out);
}
