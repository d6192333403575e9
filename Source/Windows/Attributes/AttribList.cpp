/*
 * Shows the attributes of one agent as a scrolling list of rows. A message names the agent, and
 * the list then enumerates that agent's entries and adds a row for each, with the attribute id as
 * the row's item code. Later messages add a missing row, delete one or refill the list. The list
 * never touches the numbers shown: each level control listens for changes to its own attribute.
 * Agent and attribute travel down from list to row to parts as one AttribOfAgent.
 */
#include <utility>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Attributes/AttribListInternal.h"

namespace {

constexpr GrColor COLOR_LOWERED = 0xFFE65046, COLOR_RAISED = 0xFF4BB3F6;
constexpr u32 TEXT_STYLES = CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER;

class CAttribLevel : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlPanelProc;

    void OnFrameCreate(FrameParam createParam) override {
        // Copied, because the parameter points to a local of CAttribList::AddRow that is gone when
        // later messages arrive.
        m_of = *createParam.As<const AttribOfAgent>();
        m_textId = FrameCreate(m_frameId, TEXT_STYLES | CTLTEXT_STYLE_CENTER, 0, CtlTextProc);
        CtlTextSetFlags(m_textId, GR_TEXT_HALO);
        Update();
        GmTipCharAttribSet(m_frameId, m_of, ATTRIB_ROW_LEVEL);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 1, 0, 1}; }
    void OnFrameLayout(const FrameMsgLayout& layout) override { FrameSetRect(m_textId, {0, -1}, layout.size); }

private:
    // Compares the shown level, which is cut off at 0, with the base. Base 9 and effective 12 give
    // 12 in the raised colour, effective 7 gives 7 in the lowered one. Base 0 and effective -1
    // show 0 in the plain colour.
    void Update() const {
        const u32 level = m_of.GetShownLevel(), base = m_of.Get().base;
        CtlTextSetCodedText(m_textId, TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, level}}));
        CtlTextSetColor(m_textId, level < base ? &COLOR_LOWERED : level > base ? &COLOR_RAISED : &UI_COLOR_TEXT);
    }

    void OnChanged(const UiMsgAttrib& changed) const {
        if (changed.agentId == m_of.agentId && changed.attrib->attrib == m_of.attrib) Update();
    }

    AttribOfAgent m_of{};
    FrameId m_textId = 0;

public:
    // Stands after the handlers, since the initialiser of a static member can name only members
    // declared before it.
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ATTRIB_CHANGED, &CAttribLevel::OnChanged>()};
};

class CAttribRow : public CUiCtl {
public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& of = *createParam.As<const AttribOfAgent>();
        // Checked before the id goes to the parts and to the lookup of the name.
        ASSERT(of.attrib < CHAR_ATTRIBS);
        FrameCreate(m_frameId, 0, ATTRIB_ROW_DECREASE, AttribBtnDecProc, &of, u"BtnDec");
        FrameCreate(m_frameId, 0, ATTRIB_ROW_INCREASE, AttribBtnIncProc, &of, u"BtnInc");
        FrameCreate(m_frameId, 0, ATTRIB_ROW_LEVEL, UiCtlProc<CAttribLevel>, &of, u"Level");
        const FrameId nameId = FrameCreate(m_frameId, TEXT_STYLES, ATTRIB_ROW_NAME, CtlTextProc,
                                           TextEncodeId(ConstAttribGetName(of.attrib)), u"Name");
        FrameSetMouseFlags(nameId, FRAME_MOUSE_HOVER, 0);
        CtlTextSetColor(nameId, &UI_COLOR_SELECTED);
        CtlTextSetFlags(nameId, GR_TEXT_HALO);
        GmTipCharAttribSet(nameId, of, ATTRIB_ROW_NAME);
        FrameSetForm(m_frameId, u"Attributes-ListItem");
    }
};

class CAttribList : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        const CtlViewChildCreate page{0, CtlFrameListProc, {}};
        m_viewId = FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE | CTL_VIEW_STYLE_SCROLL_ON_RIGHT,
                               0, UiCtlViewProc, &page);
        if (!FrameTestStyles(m_frameId, ATTRIB_LIST_STYLE_NO_PANEL)) FrameSubclass(m_viewId, UiCtlPanelProc);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_viewId, measure.maxSize);
    }

private:
    // The new agent is stored before Fill reads it. Setting the same agent again leaves the rows
    // alone, and 0 empties the list.
    void SetAgent(u32 agentId) {
        if (std::exchange(m_agentId, agentId) != agentId) Fill();
    }
    // A row that exists needs nothing here, as its CAttribLevel hears the same message. Only an
    // attribute without a row is handled.
    void OnChanged(const UiMsgAttrib& changed) const {
        if (changed.agentId == m_agentId && !HasRow(changed.attrib->attrib)) AddRow(changed.attrib->attrib);
    }
    void OnRemoved(const UiMsgAgentValue& attrib) const {
        if (attrib.agentId == m_agentId && HasRow(attrib.value)) CtlFrameListDeleteItem(m_viewId, attrib.value);
    }
    // The rows are built anew rather than compared, so that none of the former set remains.
    void OnReset(const UiMsgProfessions& professions) const {
        if (professions.agentId == m_agentId) Fill();
    }

    // A frame id of 0 means that there is no such row.
    bool HasRow(u32 attrib) const { return CtlFrameListGetItemFrameId(m_viewId, attrib); }
    void AddRow(u32 attrib) const {
        // Lives only during the call, so whatever needs it later must copy it while being created.
        const AttribOfAgent of{m_agentId, attrib};
        CtlFrameListAddItem(m_viewId, 0, attrib, UiCtlProc<CAttribRow>, &of);
    }
    void Fill() const {
        CtlFrameListClear(m_viewId);
        if (!m_agentId) return;
        // The cursor of the enumeration, which has to start at 0. A null entry ends the loop.
        u32 index = 0;
        while (const CharAttrib* entry = CharCliAttribEnum(m_agentId, &index))
            AddRow(entry->attrib);
    }

    FrameId m_viewId = 0;
    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ATTRIB_LIST_MSG_SET_AGENT, &CAttribList::SetAgent>(),
                                             UiOn<UI_MSG_ATTRIB_CHANGED, &CAttribList::OnChanged>(),
                                             UiOn<UI_MSG_ATTRIB_REMOVED, &CAttribList::OnRemoved>(),
                                             UiOn<UI_MSG_ATTRIB_RESET, &CAttribList::OnReset>()};
};

}  // namespace

u32 AttribListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAttribList>(hdr, msg, out);
}

bool AttribOfAgent::IsChangedBy(u32 msgId, FrameParam msg) const {
    // The message id decides how the payload is read, so it is tested before each cast. Free
    // points belong to the agent as a whole and so concern every attribute of it, while a changed
    // entry must match in both agent and attribute.
    if (msgId == UI_MSG_ATTRIB_POINTS_CHANGED) return UiMsgAs<u32>(msg) == agentId;
    if (msgId != UI_MSG_ATTRIB_CHANGED) return false;
    const auto& changed = UiMsgAs<UiMsgAttrib>(msg);
    return changed.agentId == agentId && changed.attrib->attrib == attrib;
}
