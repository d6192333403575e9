/*
 * Shows the folders and templates of one folder as a sorted list under its path, and tells its
 * parent about selections and double clicks. Creation asks the store to load; when the store
 * reports ready, Fill rebuilds the entries from m_path, and later changes of folder, agent or
 * store come back to Fill too. Each entry carries its identity in its child code, which GetCode
 * and GetItem convert. A template's entry gets the agent by message, tests whether the template
 * fits him, and asks the list to sort it anew when the result changes.
 */
#include <utility>

#include "Base/Path.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextSelectable.h"
#include "Frame/Controls/CtlView.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlRow.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Windows/Template/TemplatesInternal.h"

namespace {

constexpr u32 FILE_ENTRY_ICONS = 283991;
constexpr GrColor COLOR_UNFIT_SELECTED = 0xFFB4B4B4;
// The icon is drawn up to x = 16, so the indent leaves 4 between it and the text. It also ends at
// y = 18, within the minimum height of 20.
constexpr f32 TEXT_INDENT = 20, MIN_ENTRY_HEIGHT = 20, TIP_DISTANCE = 250;

// Folders and templates are numbered separately but share one space of child codes, so the lowest
// bit tells them apart: folder 3 is 6, template 3 is 7, the way up is 0. Ids must stay below 2^31,
// or the doubling loses the top bit.
u32 GetCode(const TemplatesSelection& item) {
    return item.id * 2 + item.isTemplate;
}
TemplatesSelection GetItem(u32 code) {
    return {code / 2, code % 2 != 0};
}

// ---- A folder or a template ----

enum EEntryMsg : u32 {
    ENTRY_MSG_GET = UI_ROW_MSG_EX,  // out const CEntry*
    ENTRY_MSG_SET_AGENT,
};
// Sent when the rank of an entry has changed, since the list wouldn't notice by itself.
constexpr u32 ENTRY_NOTIFY_RESORT = UI_ROW_NOTIFY_EX;

// One row of the list. Its item and name are fixed at creation; what changes later is the agent
// and whether the template fits him.
class CEntry : public CUiRow {
    enum EIcon : u32 { ICON_FOLDER, ICON_UP, ICON_TEMPLATE, ICONS };

public:
    static void Register() { s_imageList = UiCutImages(FILE_ENTRY_ICONS, {64, 16}, {16, 16}, ICONS); }
    // Leaves an empty handle behind, so that the shared list isn't closed twice.
    static void Unregister() { HandleClose(std::exchange(s_imageList, {})); }

    // The frame has to be a CEntry that exists: the handler for ENTRY_MSG_GET is what fills the
    // pointer, and it is dereferenced without a test. The reference lasts as long as the entry's
    // frame.
    static const CEntry& Of(FrameId frameId) {
        const CEntry* entry = nullptr;
        FrameSendMsg(frameId, ENTRY_MSG_GET, {}, &entry);
        return *entry;
    }
    // Tells whether A belongs after B. A higher rank goes further down; within a rank the names
    // decide.
    static bool Follows(FrameId frameA, FrameId frameB) {
        const CEntry &a = Of(frameA), &b = Of(frameB);
        if (a.GetRank() != b.GetRank()) return a.GetRank() > b.GetRank();
        return CtlTextSelectableCompareText(a.m_name.c_str(), b.m_name.c_str()) > 0;
    }
    const std::u16string& GetName() const { return m_name; }

    void OnFrameCreate(FrameParam) override {
        m_item = GetItem(static_cast<u32>(FrameGetChildCode(m_frameId)));
        if (!m_item.isTemplate) {
            const std::u16string_view path = m_item.id ? AccountCliTemplateDirGetPath(m_item.id) : u"..";
            // Keeps what follows the last '\', so "\A\B" becomes "B". In ".." there is none: rfind
            // gives npos, npos + 1 wraps to 0, and the whole text stays.
            m_name = path.substr(path.rfind(u'\\') + 1);
            return;
        }
        m_name = AccountCliTemplateGetName(m_item.id);
    }
    const CEntry* Get() const { return this; }
    // Fill sends this to templates but not to folders, which therefore keep agent 0 and get no tip
    // from here. The agent must be stored before Check, which reads it.
    void SetAgent(u32 agentId) {
        m_agentId = agentId;
        TemplatesTipSet(m_frameId, m_item.id, m_agentId);
        Check();
    }
    void OnTemplateChanged(const u32& id) {
        // The id alone isn't enough, as a folder may have the same number.
        if (m_item.isTemplate && id == m_item.id) Check();
    }
    void OnProfessionsChanged(const UiMsgAgentValue& bits) {
        // A newly gained profession can make a template fit that was grey before.
        if (m_item.isTemplate && bits.agentId == m_agentId) Check();
    }
    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        if (!FrameHasTip(m_frameId)) return;
        // Shifts the tip by the width of the row, but by 250 at most: a row of 180 gives 180, one
        // of 400 gives 250.
        FrameSetTipPlacement(m_frameId, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, FRAME_TIP_TOP | FRAME_TIP_LEFT,
                             {std::min(rect.size.width, TIP_DISTANCE), 0});
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {1, 0, 1, 2}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, std::max(FrameGetTextHeight(m_frameId), MIN_ENTRY_HEIGHT)};
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        CUiRow::OnFrameDraw(draw);
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER)) {
            const u32 icon = m_item.isTemplate ? ICON_TEMPLATE : m_item.id ? ICON_FOLDER : ICON_UP;
            FrameAddImage(m_frameId, {0, 2, 16, 18}, s_imageList, icon, FRAME_IMAGE_LAYER);
        }
        if (!UiIsLayer(draw, FRAME_TEXT_LAYER)) return;
        // First index: whether the template is unfit; second: whether the row is selected.
        const GrColor colors[2][2] = {{UI_COLOR_TEXT, UI_COLOR_SELECTED}, {UI_COLOR_DISABLED, COLOR_UNFIT_SELECTED}};
        // The right edge is never less than the indent, so a row narrower than 20 gives an empty
        // rectangle and not an inverted one.
        FrameAddText(m_frameId, m_name.c_str(), static_cast<u32>(m_name.size()),
                     {TEXT_INDENT, 0, std::max(draw.size.width, TEXT_INDENT), draw.size.height},
                     FRAME_TEXT_SINGLE_LINE | FRAME_TEXT_VALIGN_CENTER, FRAME_TEXT_STYLE_DEFAULT, 0,
                     colors[m_errorDetected][IsSelected()], nullptr, nullptr, FRAME_TEXT_LAYER);
    }

private:
    // 0 for the way up, 1 for folders, 2 for templates that fit, 3 for those that don't, so unfit
    // ones gather at the end.
    u32 GetRank() const { return m_item.isTemplate ? 2u + m_errorDetected : m_item.id != 0; }
    void Check() {
        TemplateData data;
        // Without an agent nothing is unfit. A template that can't be loaded counts as unfit, and
        // so does any while the agent is in no outpost, because canApply is false there too.
        const bool isUnfit = m_agentId && (data.Load(m_item.id) != ACCOUNT_TEMPLATE_SUCCESS ||
                                           !TemplatesCanApply(m_agentId, data).canApply);
        // Stores the new state and compares the old one with it, so redrawing and sorting happen
        // only on a change.
        if (std::exchange(m_errorDetected, isUnfit) == isUnfit) return;
        Redraw();
        FrameNotify(m_frameId, ENTRY_NOTIFY_RESORT);
    }

    static inline HFrameImageList s_imageList;
    TemplatesSelection m_item;
    std::u16string m_name;
    u32 m_agentId = 0;
    bool m_errorDetected = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ENTRY_MSG_GET, &CEntry::Get>(),
                                             UiOn<ENTRY_MSG_SET_AGENT, &CEntry::SetAgent>(),
                                             UiOn<UI_MSG_TEMPLATE_CHANGED, &CEntry::OnTemplateChanged>(),
                                             UiOn<UI_MSG_PROFESSION_BITS_CHANGED, &CEntry::OnProfessionsChanged>()};
};

// ---- The list ----

class CTemplatesList : public CUiCtl {
    enum EChild : i32 { CHILD_ENTRIES, CHILD_PATH };

public:
    void OnFrameCreate(FrameParam createParam) override {
        // Copied, since the type and agent are needed long after creation.
        m_target = *createParam.As<const UiMsgTemplateLoad>();
        ASSERT(m_target.type < ACCOUNT_TEMPLATE_TYPES);
        const CtlViewChildCreate page{0, CtlFrameListSelectProc, {}};
        m_viewId = FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_ENTRIES, UiCtlViewProc, &page);
        FrameSubclass(m_viewId, UiCtlPanelProc);
        CtlFrameListSetSortFunc(m_viewId, CEntry::Follows);
        m_pathId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_PATH, CtlTextProc);
        FrameSetTextStyle(m_pathId, TEXT_STYLE_CONTROL);
        // Last, because the answer of the store leads to Fill, which needs both child frames and
        // the sort function.
        Reload();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.frameId != m_viewId) return;
        if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT)
            return FrameNotify(m_frameId, TEMPLATES_LIST_NOTIFY_SELECT);
        if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_DESELECT)
            return FrameNotify(m_frameId, TEMPLATES_LIST_NOTIFY_DESELECT);
        if (notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return;
        // The list wraps what an entry has sent: the outer notification comes from the view, the
        // inner one holds the entry's code and its own notifyId. Apart from ENTRY_NOTIFY_RESORT,
        // whatever arrives here opens the folder or activates the template.
        const auto& entry = *notify.param.As<const FrameMsgNotify>();
        const u32 code = static_cast<u32>(entry.childCode);
        if (entry.notifyId == ENTRY_NOTIFY_RESORT)
            CtlFrameListResortItem(m_viewId, code);
        else if (GetItem(code).isTemplate)
            FrameNotify(m_frameId, TEMPLATES_LIST_NOTIFY_ACTIVATE);
        else
            Navigate(GetItem(code));
    }
    void Arrange(CUiRoom& room) override {
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        room.Gap(gap);
        room.Top(CHILD_PATH);
        room.Gap(gap);
        room.Rest(CHILD_ENTRIES);
    }

private:
    std::u16string GetPath() const { return m_path; }
    void OpenFolder() {
        // With nothing selected GetSelection answers a default item, which counts as a template,
        // so no folder is opened.
        if (!GetSelection().isTemplate) Navigate(GetSelection());
    }
    void SetAgent(u32 agentId) {
        m_target.agentId = agentId;
        Fill();
    }
    void OnAdded(const u32& templateId) const {
        // The message doesn't say which folder the template is in, so the list is filled again and
        // the enumeration decides whether it shows.
        if (AccountCliTemplateGetType(templateId) == m_target.type) Fill();
    }
    void OnRemoved(const u32& templateId) const {
        // A template of another folder or type has no entry here, and Find then skips the
        // deletion.
        if (const TemplatesSelection item{templateId}; Find(item)) CtlFrameListDeleteItem(m_viewId, GetCode(item));
    }
    void OnStore(const u32& type) const {
        if (type == m_target.type) Fill();
    }

    FrameId Find(const TemplatesSelection& item) const { return CtlFrameListGetItemFrameId(m_viewId, GetCode(item)); }
    TemplatesSelection GetSelection() const {
        u32 code;
        return CtlFrameListGetSelection(m_viewId, &code) ? GetItem(code) : TemplatesSelection{};
    }
    void Select(const TemplatesSelection& item) const {
        // An item that isn't in the current folder clears the selection, and so does the default
        // item with id 0.
        Find(item) ? CtlFrameListSelect(m_viewId, GetCode(item)) : CtlFrameListClearSelection(m_viewId);
    }

    void Reload() const {  // the store says when it is ready
        AccountCliTemplateUnload(m_target.type);
        AccountCliTemplateLoad(m_target.type);
    }
    // Goes down by appending the name and a '\', or up by cutting the last part: in "\A\B\" the
    // search starts at index 3, before the closing '\', finds the one at 2, and leaves "\A\". The
    // name must be read before Fill, which removes the entry. At the root there is no way up to
    // follow, as Fill adds none.
    void Navigate(const TemplatesSelection& folder) {
        if (folder.id)
            m_path += CEntry::Of(Find(folder)).GetName() + u'\\';
        else
            m_path.resize(m_path.rfind(u'\\', m_path.size() - 2) + 1);
        // Fill would restore the selection otherwise; after going up, the new ".." has the same
        // code 0 as the old one and would be selected again.
        CtlFrameListClearSelection(m_viewId);
        Fill();
    }
    void Fill() const {
        ShowPath();
        // Has to be read before the list is cleared, and is put back at the end if the item is
        // still there.
        const TemplatesSelection selection = GetSelection();
        CtlFrameListClear(m_viewId);
        const auto add = [this](const TemplatesSelection& item) {
            return CtlFrameListAddItem(m_viewId, 0, GetCode(item), UiCtlProc<CEntry>);
        };
        // The root is the single '\', so a longer path means that there is a folder above.
        if (m_path.size() > 1) add({0, false});
        for (u32 id = 0; AccountCliTemplateDirEnum(m_target.type, m_path.c_str(), &id);)
            add({id, false});
        for (u32 id = 0; AccountCliTemplateEnum(m_target.type, m_path.c_str(), &id);)
            FrameSendMsg(add({id, true}), ENTRY_MSG_SET_AGENT, m_target.agentId);
        Select(selection);
    }
    void ShowPath() const {
        char16_t folder[PATH_CHARS];
        AccountCliTemplateGetFolder(m_target.type, ACCOUNT_TEMPLATE_STORE_LOCAL, folder);
        // The '\' at the front of m_path joins the two parts. Slashes are replaced in this copy
        // for display, while m_path keeps the form that the store is asked with.
        std::u16string path = folder + m_path;
        std::ranges::replace(path, u'\\', u'/');
        CtlTextSetText(m_pathId, path.c_str());
    }

    UiMsgTemplateLoad m_target{};
    // Relative to the store's folder, and begins and ends with '\' at all times; Navigate relies
    // on that to cut off the last part.
    std::u16string m_path = u"\\";
    FrameId m_viewId = 0, m_pathId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<TEMPLATES_LIST_MSG_GET_PATH, &CTemplatesList::GetPath>(),
                                             UiOn<TEMPLATES_LIST_MSG_GET_SELECTION, &CTemplatesList::GetSelection>(),
                                             UiOn<TEMPLATES_LIST_MSG_OPEN_FOLDER, &CTemplatesList::OpenFolder>(),
                                             UiOn<TEMPLATES_LIST_MSG_RELOAD, &CTemplatesList::Reload>(),
                                             UiOn<TEMPLATES_LIST_MSG_SELECT, &CTemplatesList::Select>(),
                                             UiOn<TEMPLATES_LIST_MSG_SET_AGENT, &CTemplatesList::SetAgent>(),
                                             UiOn<UI_MSG_TEMPLATE_ADDED, &CTemplatesList::OnAdded>(),
                                             UiOn<UI_MSG_TEMPLATE_REMOVED, &CTemplatesList::OnRemoved>(),
                                             UiOn<UI_MSG_TEMPLATE_STORE_READY, &CTemplatesList::OnStore>()};
};

}  // namespace

// Makes the class, which is local to this file, available to others as a frame procedure.
u32 TemplatesListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTemplatesList>(hdr, msg, out);
}
