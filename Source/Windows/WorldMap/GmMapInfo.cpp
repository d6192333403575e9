/*
 * Shows the popup for a place on the world map, with its picture, description, holder and choice
 * of district, and for a port the list of places its ships sail to. What the dialog shows follows
 * from one member, destination: SetDestination replaces it and Update passes it on to the child
 * frames, which therefore have to be created first. The dialog doesn't travel itself. It notifies
 * its parent, which can then ask for the destination by message.
 */
#include "Windows/WorldMap/GmMapInfo.h"

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlTextSelectable.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstChar.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDistrict.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiMapPicture.h"
#include "Ui/Core/UiTabard.h"
#include "Windows/WorldMap/GmMapModels.h"

namespace {

// The codes by which Child finds a frame and a notification names its sender. The district and the
// three for ports aren't created for every place, so code that uses them has to allow for that.
enum EChild : i32 {
    CHILD_BORDER,
    CHILD_CANCEL,
    CHILD_TRAVEL,
    CHILD_DISTRICT,
    CHILD_PORTS_GAP,
    CHILD_PORTS,
    CHILD_PICTURE,
    CHILD_TABARD,
    CHILD_DESCRIPTION,
    CHILD_PORTS_TITLE,
    CHILD_TITLE,
};
constexpr i32 TEXT_STYLE_HEADER = 8;

u32 MapInfoTabardProc(const FrameHdr* hdr, const void* msg, void* out) {
    constexpr u32 FILE_BORDER = 175175;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiTabardProc;
            return 0;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {8, 5, 8, 8};
            return 0;
        case FRAME_MSG_DRAW:
            // The shift binds before the &, so this tests the bit of the background layer. The
            // message goes on to the default handling below in either case, which leaves the
            // tabard itself to the base.
            if (const auto& draw = *static_cast<const FrameMsgDraw*>(msg); draw.layers & 1 << FRAME_BACKGROUND_LAYER)
                FrameAddArtBorderThirds(hdr->frameId, draw.frameRect, ConstFileName(FILE_BORDER), {32, 32},
                                        GR_TEXOP_BLEND, 0, FRAME_BACKGROUND_LAYER);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

void AppendHolder(TArray<char16_t>& text, const GuildOutpostHolder& holder) {
    constexpr u32 TEXT_NAME_AND_TAG = 510, TEXT_HELD_BY = 692, TEXT_STANDING = 694;
    const char16_t* const alliance =
        TextEncodeIdArgs(TEXT_NAME_AND_TAG, {{TEXT_STR1, holder.name}, {TEXT_STR2, holder.tag}});
    // The alliance's name and tag are plain strings, but together they are already encoded text,
    // so they go in as a coded argument.
    TextAppendIdArgsToBuffer(text, TEXT_HELD_BY, {{TEXT_CODED1, alliance}});
    TextAppendIdToBuffer(text, TEXT_LINE_BREAK);
    // Only factions 0 and 1 are looked up by name.
    const u32 faction = holder.faction <= 1 ? ConstCharGetFactionName(holder.faction) : TEXT_UNKNOWN;
    TextAppendIdArgsToBuffer(text, TEXT_STANDING, {{TEXT_CODED1, TextEncodeId(faction)}, {TEXT_NUM1, holder.count}});
}

class CMapInfoDlg : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlDlgProc;
    static constexpr u32 STYLES = FRAME_STYLE_POPUP | FRAME_STYLE_EPHEMERAL;

private:
    void OnFrameCreate(FrameParam createParam) override;
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        MapAddCallout(m_frameId, draw, m_anchor, FRAME_BORDER_LAYER);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override;

    void CreateChildren() const;
    u32 CreatePortList(u32 world) const;  // the one that is selected; MISSIONS when no ship sails
    void SetDestination(u32 mission);
    UiMsgDistrict GetDestination() const { return destination; }
    void Update() const;

    // Where the journey would go, which for a port is the selected port and not the place that was
    // clicked. Update looks up its row, so mapId has to be a real mission and never MISSIONS.
    UiMsgDistrict destination{};
    Coord2f m_anchor;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<MAP_INFO_MSG_GET_DESTINATION, &CMapInfoDlg::GetDestination>(),
                                             UiOn<UI_MSG_ALLIANCE_CHANGED, &CMapInfoDlg::Update>()};
};

void CMapInfoDlg::CreateChildren() const {
    constexpr u32 TEXT_TRAVEL = 687;
    constexpr u32 BUTTON = CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_ASPECT_4_5;
    const FrameId id = m_frameId;
    const FrameId borderId = FrameCreate(id, 0, CHILD_BORDER, UiCtlPanelProc, {}, u"BorderThumb");
    FrameSetClassFlags(borderId, UiCtlPanelProc, UI_PANEL_OVERLAY, 0);
    FrameSetLayer(borderId, 2);
    FrameCreate(id, BUTTON | CTL_BTN_STYLE_KEY_9, CHILD_CANCEL, UiCtlBtnProc, TextEncodeId(TEXT_CANCEL), u"BtnCancel");
    FrameCreate(id, BUTTON | CTL_BTN_STYLE_KEYS_ALT, CHILD_TRAVEL, UiCtlBtnProc, TextEncodeId(TEXT_TRAVEL),
                u"BtnTravel");
    // Starts without a mission; like the title and the description, it gets its content from
    // Update.
    FrameCreate(id, UI_MAP_PICTURE_STYLE_NO_FRAME, CHILD_PICTURE, UiMapPictureProc, MISSIONS, u"ImgThumb");
    FrameSetLayer(FrameCreate(id, 0, CHILD_TABARD, MapInfoTabardProc, {}, u"TabardAlliance"), 1);
    CtlViewSetPage(FrameCreate(id, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_DESCRIPTION, UiCtlViewProc, {}, u"TxtDesc"), 0,
                   CtlTextMlProc);
    constexpr u32 TITLE = CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_CENTER;
    FrameSetTextStyle(FrameCreate(id, TITLE, CHILD_TITLE, CtlTextProc, {}, u"TxtTitle"), TEXT_STYLE_HEADER);
}

u32 CMapInfoDlg::CreatePortList(u32 world) const {
    constexpr u32 TEXT_PORTS = 697;
    FrameCreate(m_frameId, UI_DIVIDER_STYLE_VERTICAL, CHILD_PORTS_GAP, UiCtlDividerProc, {}, u"GapPorts");
    FrameSetTextStyle(FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE, CHILD_PORTS_TITLE, CtlTextProc,
                                  TextEncodeId(TEXT_PORTS), u"TxtPorts"),
                      TEXT_STYLE_HEADER);
    const FrameId listId =
        FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_PORTS, UiCtlViewProc, {}, u"ListPorts");
    CtlViewSetPage(listId, CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR | CTL_FRAME_LIST_STYLE_AUTO_SELECT,
                   CtlFrameListSelectProc);
    FrameSubclass(listId, UiCtlPanelProc);
    for (const u32 port : MapGetPortList(world))
        if (const MissionRow& row = ConstMissionGetData(port); row.world != world)
            CtlFrameListAddItem(listId, CTL_TEXT_SELECTABLE_STYLE_SINGLE_LINE, port, UiCtlSelectableTextProc,
                                TextEncodeId(row.name));
    u32 selected;
    // The list selects an item by itself, so there is no selection only when it has no items.
    return CtlFrameListGetSelection(listId, &selected) ? selected : MISSIONS;
}

void CMapInfoDlg::OnFrameCreate(FrameParam createParam) {
    ASSERT(createParam);
    const auto [mission, anchor] = *createParam.As<const MapInfoCreate>();
    const MissionRow& row = ConstMissionGetData(mission);
    const bool isHall = row.category == MISSION_CATEGORY_GUILD_HALL, isPort = row.flags & MISSION_PORT;
    // A guild hall has no choice of district and a port has a list in addition to it, so each has
    // a layout of its own and a place can't be both.
    ASSERT(!isHall || !isPort);
    m_anchor = anchor;
    CreateChildren();
    if (!isHall)
        FrameCreate(m_frameId, UI_DISTRICT_STYLE_FULL_WIDTH, CHILD_DISTRICT, UiCtlDistrictProc, {}, u"District");
    // Any other place is its own goal. A port leads to the selected one, or to MISSIONS when the
    // list is empty.
    const u32 goal = isPort ? CreatePortList(row.world) : mission;
    FrameSetForm(m_frameId, isHall ? u"GmMapInfo-GuildHall" : isPort ? u"GmMapInfo-UsingPortList" : u"GmMapInfo");
    Enable(CHILD_TRAVEL, goal != MISSIONS);
    // Without a goal the dialog still has to show something, so it describes the port itself, with
    // the travel button disabled.
    SetDestination(goal != MISSIONS ? goal : mission);
    FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_SCOPE, 0);
}

void CMapInfoDlg::SetDestination(u32 mission) {
    // Starts afresh for each destination: a district that was chosen for the last one is dropped,
    // and the territory and language go back to the preferred ones.
    destination = {.mapId = mission, .territory = 0, .language = 0, .district = 0};
    UiGetPreferredDistrict(mission, &destination.territory, &destination.language);
    Update();
}

void CMapInfoDlg::Update() const {
    constexpr u32 TEXT_NOT_HELD = 693;
    const MissionRow& row = ConstMissionGetData(destination.mapId);
    // A guild hall has no such child.
    if (const FrameId districtId = Child(CHILD_DISTRICT)) {
        UiMsgDistrict district = destination;
        // Districts are those of the successor when the mission stands for one. This is done on a
        // copy, as the picture, the title and the journey keep the mission's own id.
        district.mapId = MapResolveMission(district.mapId);
        FrameSendMsg(districtId, UI_DISTRICT_MSG_SET, &district);
    }
    Send(CHILD_PICTURE, UI_MAP_PICTURE_MSG_SET, destination.mapId);
    CtlTextSetCodedText(Child(CHILD_TITLE), TextEncodeId(row.name));

    // Null has two meanings here: the place can't be held, or nobody holds it now. The threshold
    // tells them apart below, where only the second case gets a sentence about it.
    const GuildOutpostHolder* const holder =
        row.factionThreshold ? GuildCliGetOutpostHolder(destination.mapId) : nullptr;
    TArray<char16_t> text;
    if (row.factionThreshold) {
        holder ? AppendHolder(text, *holder) : TextAppendIdToBuffer(text, TEXT_NOT_HELD);
        TextAppendIdToBuffer(text, TEXT_PARAGRAPH);
    }
    TextAppendIdToBuffer(text, row.description);
    CtlTextMlSetCodedText(Child(CHILD_DESCRIPTION), text.Data());

    // Hidden as well as shown here, because the selection can move from a place with a holder to
    // one without.
    FrameShow(Child(CHILD_TABARD), holder);
    if (!holder) return;
    const UiTabardRequest tabard{0, &holder->tabard};
    Send(CHILD_TABARD, UI_TABARD_MSG_SET, &tabard);
}

void CMapInfoDlg::OnFrameNotify(const FrameMsgNotify& notify) {
    const auto is = [&](EChild child, u32 notifyId) {
        return notify.childCode == child && notify.notifyId == notifyId;
    };
    if (is(CHILD_CANCEL, CTL_BTN_NOTIFY_CLICK)) {
        // The frame is gone after this, so nothing may use the dialog's members any more; the
        // chain of else keeps it that way.
        FrameDestroy(m_frameId);
    } else if (is(CHILD_TRAVEL, CTL_BTN_NOTIFY_CLICK)) {
        // Carries no destination, as the receiver can get the current one with
        // MAP_INFO_MSG_GET_DESTINATION.
        FrameNotify(m_frameId, MAP_INFO_NOTIFY_TRAVEL);
    } else if (is(CHILD_DISTRICT, UI_DISTRICT_NOTIFY_CHOSEN)) {
        const UiMsgDistrict& chosen = *notify.param.As<const UiMsgDistrict>();
        // Keeps the own mapId, because the control was given the resolved mission and may name
        // that one instead.
        destination = {destination.mapId, chosen.territory, chosen.language, chosen.district};
    } else if (is(CHILD_PORTS, CTL_FRAME_LIST_NOTIFY_SELECT)) {
        SetDestination(notify.param.Value());
    } else if (is(CHILD_PORTS, CTL_FRAME_LIST_NOTIFY_ITEM)) {
        // The list wraps what its item reports, so there are two layers to open: the item's
        // notification, and in that the mouse message which tells a double click from a single
        // one.
        const FrameMsgNotify& item = *notify.param.As<const FrameMsgNotify>();
        if (item.notifyId == CTL_TEXT_SELECTABLE_NOTIFY_ACTIVATE &&
            UiIsDoubleClick(*item.param.As<const FrameMsgMouse>()))
            FrameNotify(m_frameId, MAP_INFO_NOTIFY_TRAVEL);
    }
}

}  // namespace

u32 MapInfoProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMapInfoDlg>(hdr, msg, out);
}
