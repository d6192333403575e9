#include "Windows/Party/GmSelectMission.h"

#include <cmath>
#include <vector>

#include "Base/Time.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Party/PartyEnter.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiMapPicture.h"
#include "Ui/Core/UiMargins.h"
#include "Windows/Core/GmCtlSelection.h"
#include "Windows/Core/GmViewWindows.h"

namespace {

constexpr u32 ANY_MAP = 0;
constexpr u32 IN_LAYOUT = FRAME_STYLE_PARENT_LAYOUT;
constexpr u32 HEADING = IN_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE;

u32 GetMapName(u32 mapId) {
    constexpr u32 TEXT_ANY_MISSION = 841;
    return mapId == ANY_MAP ? TEXT_ANY_MISSION : ConstMissionGetData(mapId).name;
}
u32 GetMapDescription(u32 mapId) {
    constexpr u32 TEXT_ABOUT_ANY_MISSION = 840;
    return mapId == ANY_MAP ? TEXT_ABOUT_ANY_MISSION : ConstMissionGetData(mapId).description;
}
f32 GetHalfLine(FrameId frameId) {
    return std::ceil(FrameGetTextHeight(frameId) / 2);
}
FrameId CreateDescription(FrameId parentId, i32 child, u32 text) {
    const FrameId id = FrameCreate(parentId, IN_LAYOUT | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, child, UiCtlViewProc);
    CtlViewSetPage(id, 0, CtlTextMlProc, TextEncodeId(text));
    return id;
}

// ---- A mission of the list; the create parameter is the map ----

class CMissionEntry : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam, void*) override {
        if (msgId != CTL_FRAME_LIST_ITEM_MSG_SELECTED && msgId != CTL_FRAME_LIST_ITEM_MSG_DESELECTED) return false;
        FrameSendMsg(FrameGetChild(m_frameId, CHILD_SELECTION), GM_CTL_SELECTION_MSG_SELECT,
                     msgId == CTL_FRAME_LIST_ITEM_MSG_SELECTED);
        return true;
    }

private:
    enum EChild : i32 { CHILD_SELECTION, CHILD_DESCRIPTION, CHILD_NAME, CHILD_PICTURE };

    void OnFrameCreate(FrameParam createParam) override {
        const u32 mapId = createParam.Value();
        ASSERT(mapId < MISSIONS);
        FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_SELECTION, GmCtlSelectionProc), -1);
        const FrameId pageId =
            CtlViewGetPage(CreateDescription(m_frameId, CHILD_DESCRIPTION, GetMapDescription(mapId)));
        for (const FrameId id : {pageId, FrameGetParent(pageId)})  // clicks on the text choose the mission, too
            FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
        FrameSetTextStyle(FrameCreate(m_frameId, HEADING, CHILD_NAME, CtlTextProc, TextEncodeId(GetMapName(mapId))),
                          TEXT_STYLE_HEADER_1);
        FrameCreate(m_frameId, IN_LAYOUT | UI_MAP_PICTURE_STYLE_NO_CAPTION, CHILD_PICTURE, UiMapPictureProc, mapId);
        for (const i32 child : {CHILD_SELECTION, CHILD_DESCRIPTION, CHILD_NAME, CHILD_PICTURE})
            FrameSetMouseFlags(FrameGetChild(m_frameId, child), 0, FRAME_ALL_FLAGS);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        constexpr u32 DOUBLE_CLICK = 0x1;
        if (!UiIsClick(mouse)) return;
        const FrameId frameId = m_frameId;
        FrameNotify(frameId, CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
        if (mouse.flags & DOUBLE_CLICK && FrameIsValid(frameId)) FrameNotify(frameId, NOTIFY_DOUBLE_CLICK);
    }
    void OnFrameMouseHover(bool isHovered) override {
        FrameSendMsg(FrameGetChild(m_frameId, CHILD_SELECTION), GM_CTL_SELECTION_MSG_HIGHLIGHT, isHovered);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 HEIGHT = 100;
        *measure.size = {measure.maxSize.width, HEIGHT};
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const f32 line = FrameGetTextHeight(m_frameId), half = GetHalfLine(m_frameId);
        Rect4f margins = UiMarginsOf(layout.size);
        FrameMarginsLayout(FrameGetChild(m_frameId, CHILD_SELECTION), UI_MARGINS_FILL, &margins);
        FrameMarginsLayout(FrameGetChild(m_frameId, CHILD_PICTURE),
                           FRAME_MARGIN_LEFT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H, &margins);
        FrameMarginsInset(half, FRAME_MARGIN_EDGE_FLAGS, &margins);
        FrameMarginsLayout(FrameGetChild(m_frameId, CHILD_NAME), UI_MARGINS_NEXT_LINE, &margins);
        FrameMarginsInset(line / 4, FRAME_MARGIN_TOP, &margins);
        FrameMarginsLayout(FrameGetChild(m_frameId, CHILD_DESCRIPTION), UI_MARGINS_FILL, &margins);
    }

public:
    static constexpr u32 NOTIFY_DOUBLE_CLICK = 9;
};

// ---- The foes; the create parameter points to their list ----

enum EFoesMsg : u32 {
    FOES_MSG_GET_CHOICE = FRAME_MSG_EX,  // out u32 value
    FOES_MSG_SHOW_MAP,                   // value
};

class CSelectFoe : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        if (msgId == FOES_MSG_SHOW_MAP) {
            CtlTextSetCodedText(FrameGetChild(m_frameId, CHILD_MAP), TextEncodeId(GetMapName(msg.Value())));
        } else if (msgId == FOES_MSG_GET_CHOICE) {
            const u32 selection = CtlDropListGetSelection(FrameGetChild(m_frameId, CHILD_FOES));
            *static_cast<u32*>(out) = m_foes[selection ? selection - 1 : RandU32() % m_foes.size()].value;
        } else {
            return false;
        }
        return true;
    }

private:
    enum EChild : i32 { CHILD_FOES, CHILD_DESCRIPTION, CHILD_LABEL, CHILD_MAP };
    static constexpr u32 TEXT_LABEL = 837, TEXT_ANY = 838, TEXT_ABOUT_ANY = 839;

    void OnFrameCreate(FrameParam createParam) override {
        const auto& foes = *createParam.As<const TArray<PartyMissionList::Foe>>();
        m_foes.assign(foes.begin(), foes.end());
        ASSERT(!m_foes.empty());
        const FrameId listId = FrameCreate(m_frameId, IN_LAYOUT, CHILD_FOES, UiCtlDropListProc);
        CtlDropListAddItem(listId, TextEncodeId(TEXT_ANY), 0);
        for (const PartyMissionList::Foe& foe : m_foes)
            CtlDropListAddItem(listId, TextEncodeId(foe.name), 0);
        CtlDropListSelect(listId, 0);
        CreateDescription(m_frameId, CHILD_DESCRIPTION, TEXT_ABOUT_ANY);
        FrameCreate(m_frameId, HEADING, CHILD_LABEL, CtlTextProc, TextEncodeId(TEXT_LABEL));
        FrameSetTextStyle(FrameCreate(m_frameId, HEADING, CHILD_MAP, CtlTextProc, TextEncodeId(GetMapName(ANY_MAP))),
                          TEXT_STYLE_HEADER_1);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_FOES || notify.notifyId != CTL_DROPLIST_NOTIFY_SELECT) return;
        const u32 index = notify.param.Value();
        CtlTextMlSetCodedText(CtlViewGetPage(FrameGetChild(m_frameId, CHILD_DESCRIPTION)),
                              TextEncodeId(index ? m_foes[index - 1].description : TEXT_ABOUT_ANY));
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 HEIGHT = 160;
        *measure.size = {measure.maxSize.width, HEIGHT};
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const f32 half = GetHalfLine(m_frameId);
        const FrameId listId = FrameGetChild(m_frameId, CHILD_FOES);
        Rect4f margins = UiMarginsOf(layout.size);
        FrameMarginsInset(half, FRAME_MARGIN_EDGE_FLAGS, &margins);
        FrameMarginsLayout(FrameGetChild(m_frameId, CHILD_MAP), UI_MARGINS_NEXT_LINE, &margins);
        FrameMarginsInset(half, FRAME_MARGIN_TOP, &margins);

        Rect4f row = margins;
        row.bottom = row.top - FrameMeasure(listId, {}).height;
        FrameMarginsLayout(FrameGetChild(m_frameId, CHILD_LABEL), UI_MARGINS_MIDDLE_LEFT, &row);
        FrameMarginsInset(half, FRAME_MARGIN_LEFT, &row);
        FrameMarginsLayout(listId, UI_MARGINS_ACROSS_TOP, &row);
        FrameMarginsInset(margins.top - row.bottom + half, FRAME_MARGIN_TOP, &margins);
        FrameMarginsLayout(FrameGetChild(m_frameId, CHILD_DESCRIPTION), UI_MARGINS_FILL, &margins);
    }

    std::vector<PartyMissionList::Foe> m_foes;
};

// ---- The window ----

class CSelectMission : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_ENTER = 31436, PUSH = IN_LAYOUT | CTL_BTN_STYLE_NO_BOX;
        constexpr u32 SELECTING = CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR | CTL_FRAME_LIST_STYLE_AUTO_SELECT;
        const auto* list = createParam.As<const PartyMissionList>();
        ASSERT(list);
        m_missionList.assign(list->mapIds.begin(), list->mapIds.end());
        ASSERT(!m_missionList.empty());
        FrameCreate(m_frameId, PUSH, SELECT_MISSION_CHILD_ACCEPT, UiCtlBtnProc, TextEncodeId(TEXT_ENTER));
        FrameCreate(m_frameId, PUSH, SELECT_MISSION_CHILD_CANCEL, UiCtlBtnProc, TextEncodeId(TEXT_CANCEL));
        FrameCreate(m_frameId, IN_LAYOUT, SELECT_MISSION_CHILD_FOES, UiCtlProc<CSelectFoe>, &list->foes);
        const FrameId listId =
            FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, SELECT_MISSION_CHILD_LIST, UiCtlViewProc);
        CtlViewSetPage(listId, SELECTING, CtlFrameListSelectProc);
        FrameSubclass(listId, UiCtlPanelProc);
        const auto add = [listId](u32 mapId) {
            if (!CtlFrameListGetItemFrameId(listId, mapId))
                CtlFrameListAddItem(listId, 0, mapId, UiCtlProc<CMissionEntry>, mapId);
        };
        add(ANY_MAP);
        for (const u32 mapId : m_missionList)
            add(mapId);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const bool isClick = notify.notifyId == CTL_BTN_NOTIFY_CLICK;
        if (notify.childCode == SELECT_MISSION_CHILD_ACCEPT && isClick) return Accept();
        if (notify.childCode == SELECT_MISSION_CHILD_CANCEL && isClick) return FrameDestroy(m_frameId);
        if (notify.childCode != SELECT_MISSION_CHILD_LIST) return;
        if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT)
            FrameSendMsg(Child(SELECT_MISSION_CHILD_FOES), FOES_MSG_SHOW_MAP, notify.param);
        else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM &&
                 notify.param.As<const FrameMsgNotify>()->notifyId == CMissionEntry::NOTIFY_DOUBLE_CLICK)
            CtlBtnClick(Child(SELECT_MISSION_CHILD_ACCEPT));
    }
    void Accept() const {
        u32 choice[2] = {};  // map, foes
        const bool haveSelection = CtlFrameListGetSelection(Child(SELECT_MISSION_CHILD_LIST), &choice[0]);
        ASSERT(haveSelection);
        if (choice[0] == ANY_MAP) choice[0] = m_missionList[RandU32() % m_missionList.size()];
        FrameSendMsg(Child(SELECT_MISSION_CHILD_FOES), FOES_MSG_GET_CHOICE, {}, &choice[1]);
        const FrameId frameId = m_frameId;
        FrameNotify(frameId, SELECT_MISSION_NOTIFY_CHOSEN, choice);
        if (FrameIsValid(frameId)) FrameDestroy(frameId);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 BUTTON_WIDTH = 100;
        Rect4f margins = UiMarginsOf(layout.size), row = margins;
        const f32 height = UiMarginsPlaceRow(m_frameId, {SELECT_MISSION_CHILD_CANCEL, SELECT_MISSION_CHILD_ACCEPT},
                                             UI_MARGINS_BOTTOM_RIGHT, &row, BUTTON_WIDTH);
        FrameMarginsInset(height, FRAME_MARGIN_BOTTOM, &margins);
        FrameMarginsLayout(Child(SELECT_MISSION_CHILD_FOES), UI_MARGINS_ACROSS_BOTTOM, &margins);
        FrameMarginsLayout(Child(SELECT_MISSION_CHILD_LIST), UI_MARGINS_FILL, &margins);
    }

    std::vector<u32> m_missionList;
};

}  // namespace

u32 GmSelectMissionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSelectMission>(hdr, msg, out);
}
