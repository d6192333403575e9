#include "Windows/Party/GmSelectMission.h"

#include <algorithm>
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
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlRow.h"
#include "Ui/Core/UiMapPicture.h"
#include "Windows/Core/GmViewWindows.h"

namespace {

constexpr u32 ANY_MAP = 0;
constexpr UiTextLook HEADING{.textStyle = TEXT_STYLE_HEADER_1, .styles = CTLTEXT_STYLE_SINGLE_LINE};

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

// ---- A mission of the list; the create parameter is the map ----

class CMissionRow : public CUiRow {
    enum EChild : i32 { CHILD_PICTURE, CHILD_NAME, CHILD_DESCRIPTION };

    void OnFrameCreate(FrameParam createParam) override {
        const u32 mapId = createParam.Value();
        ASSERT(mapId < MISSIONS);
        const FrameId pictureId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | UI_MAP_PICTURE_STYLE_NO_CAPTION,
                                              CHILD_PICTURE, UiMapPictureProc, mapId);
        const FrameId nameId = AddText(CHILD_NAME, GetMapName(mapId), HEADING);
        const FrameId viewId = AddView(CHILD_DESCRIPTION, CtlTextMlProc, TextEncodeId(GetMapDescription(mapId)));
        const FrameId pageId = CtlViewGetPage(viewId);
        for (const FrameId id : {pictureId, nameId, viewId, pageId, FrameGetParent(pageId)})  // clicks are the row's
            FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {  // letters don't shrink with a small interface
        constexpr f32 HEIGHT = 100, LINES = 6.5f;
        *measure.size = {measure.maxSize.width, std::max(HEIGHT, LINES * FrameGetTextHeight(m_frameId))};
    }
    void Arrange(CUiRoom& room) override {
        room.Place(CHILD_PICTURE, FRAME_MARGIN_LEFT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H);
        room.Inset(GetHalfLine(m_frameId));
        room.Top(CHILD_NAME);
        room.Gap(FrameGetTextHeight(m_frameId) / 4);
        room.Rest(CHILD_DESCRIPTION);
    }
};

// ---- The foes; the create parameter points to their list ----

enum EFoesMsg : u32 {
    FOES_MSG_GET_CHOICE = FRAME_MSG_EX,  // out u32 value
    FOES_MSG_SHOW_MAP,                   // value
};

class CSelectFoe : public CUiCtl {
    enum EChild : i32 { CHILD_FOES, CHILD_DESCRIPTION, CHILD_LABEL, CHILD_MAP };
    static constexpr u32 TEXT_LABEL = 837, TEXT_ANY = 838, TEXT_ABOUT_ANY = 839;

    void OnFrameCreate(FrameParam createParam) override {
        const auto& foes = *createParam.As<const TArray<PartyMissionList::Foe>>();
        m_foes.assign(foes.begin(), foes.end());
        ASSERT(!m_foes.empty());
        AddText(CHILD_MAP, GetMapName(ANY_MAP), HEADING);
        AddText(CHILD_LABEL, TEXT_LABEL);
        const FrameId listId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_FOES, UiCtlDropListProc);
        CtlDropListAddItem(listId, TextEncodeId(TEXT_ANY), 0);
        for (const PartyMissionList::Foe& foe : m_foes)
            CtlDropListAddItem(listId, TextEncodeId(foe.name), 0);
        CtlDropListSelect(listId, 0);
        AddView(CHILD_DESCRIPTION, CtlTextMlProc, TextEncodeId(TEXT_ABOUT_ANY));
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_FOES || notify.notifyId != CTL_DROPLIST_NOTIFY_SELECT) return;
        const u32 index = notify.param.Value();
        CtlTextMlSetCodedText(CtlViewGetPage(Child(CHILD_DESCRIPTION)),
                              TextEncodeId(index ? m_foes[index - 1].description : TEXT_ABOUT_ANY));
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {measure.maxSize.width, 160}; }
    void Arrange(CUiRoom& room) override {
        const f32 half = GetHalfLine(m_frameId);
        room.Inset(half);
        room.Top(CHILD_MAP);
        room.Gap(half);
        room.Left(CHILD_LABEL);
        room.Inset(half, FRAME_MARGIN_LEFT);
        room.RestOfRow(CHILD_FOES);
        room.EndRow(FRAME_MARGIN_TOP);
        room.Inset(half, UI_EDGES_H);
        room.Gap(half);
        room.Rest(CHILD_DESCRIPTION);
    }

    u32 GetChoice() const {
        const u32 selection = CtlDropListGetSelection(Child(CHILD_FOES));
        return m_foes[selection ? selection - 1 : RandU32() % m_foes.size()].value;
    }
    void ShowMap(u32 mapId) { CtlTextSetCodedText(Child(CHILD_MAP), TextEncodeId(GetMapName(mapId))); }

    std::vector<PartyMissionList::Foe> m_foes;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FOES_MSG_GET_CHOICE, &CSelectFoe::GetChoice>(),
                                             UiOn<FOES_MSG_SHOW_MAP, &CSelectFoe::ShowMap>()};
};

// ---- The window ----

class CSelectMission : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_ENTER = 31436;
        const auto& list = *createParam.As<const PartyMissionList>();
        m_missionList.assign(list.mapIds.begin(), list.mapIds.end());
        ASSERT(!m_missionList.empty());
        AddButton(SELECT_MISSION_CHILD_ACCEPT, TEXT_ENTER);
        AddButton(SELECT_MISSION_CHILD_CANCEL, TEXT_CANCEL);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, SELECT_MISSION_CHILD_FOES, UiCtlProc<CSelectFoe>, &list.foes);
        const FrameId listId = AddList(SELECT_MISSION_CHILD_LIST);
        CtlFrameListAddItem(listId, 0, ANY_MAP, UiCtlProc<CMissionRow>, ANY_MAP);
        for (const u32 mapId : m_missionList)
            if (!CtlFrameListGetItemFrameId(listId, mapId))
                CtlFrameListAddItem(listId, 0, mapId, UiCtlProc<CMissionRow>, mapId);
    }
    void Arrange(CUiRoom& room) override {
        for (const i32 button : {SELECT_MISSION_CHILD_CANCEL, SELECT_MISSION_CHILD_ACCEPT})
            room.BottomRight(button, {.minWidth = 100});
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Bottom(SELECT_MISSION_CHILD_FOES);
        room.Rest(SELECT_MISSION_CHILD_LIST);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const bool isClick = notify.notifyId == CTL_BTN_NOTIFY_CLICK;
        if (notify.childCode == SELECT_MISSION_CHILD_ACCEPT && isClick) return Accept();
        if (notify.childCode == SELECT_MISSION_CHILD_CANCEL && isClick) return FrameDestroy(m_frameId);
        if (notify.childCode != SELECT_MISSION_CHILD_LIST) return;
        if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT)
            Send(SELECT_MISSION_CHILD_FOES, FOES_MSG_SHOW_MAP, notify.param);
        else if (UiRowIsActivated(notify))
            CtlBtnClick(Child(SELECT_MISSION_CHILD_ACCEPT));
    }
    void Accept() const {
        u32 choice[2] = {};  // map, foes
        const bool haveSelection = CtlFrameListGetSelection(Child(SELECT_MISSION_CHILD_LIST), &choice[0]);
        ASSERT(haveSelection);
        if (choice[0] == ANY_MAP) choice[0] = m_missionList[RandU32() % m_missionList.size()];
        Send(SELECT_MISSION_CHILD_FOES, FOES_MSG_GET_CHOICE, {}, &choice[1]);
        const FrameId frameId = m_frameId;
        FrameNotify(frameId, SELECT_MISSION_NOTIFY_CHOSEN, choice);
        if (FrameIsValid(frameId)) FrameDestroy(frameId);
    }

    std::vector<u32> m_missionList;
};

}  // namespace

u32 GmSelectMissionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSelectMission>(hdr, msg, out);
}
