#include "GameView/GmProximity.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlImageList.h"
#include "Game/Item/ItemCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiInput.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCoreAction.h"
#include "Windows/Hud/GmAgentStatus.h"
#include "Windows/Item/GmCtlItemImage.h"

namespace {

// ---- The list ----

constexpr f32 JOIN_DISTANCE = 138, LEAVE_DISTANCE = 156;

std::vector<UiMsgProximity> s_list;
f32 s_timer;

bool IsWithin(u32 agentId, f32 distance) {
    if (!AvValidate(agentId)) return false;
    const Coord3f way = AvGetPosition(agentId) - AvGetFocusPosition();
    return MathDot(way, way) <= distance * distance;
}

template <class Keeps>
void RemoveAllBut(Keeps keeps) {
    for (std::size_t i = s_list.size(); i--;) {
        const UiMsgProximity entry = s_list[i];
        if (keeps(entry.agentId)) continue;
        s_list.erase(s_list.begin() + static_cast<std::ptrdiff_t>(i));
        FrameBroadcastMsg(UI_MSG_PROXIMITY_REMOVED, &entry);
    }
}

void Scan() {
    constexpr u32 FILTER = AV_FILTER_OWN | AV_FILTER_FRIENDS | AV_FILTER_HENCHMEN | AV_FILTER_TALKERS |
                           AV_FILTER_GADGETS | AV_FILTER_ITEMS | AV_FILTER_NO_DEAD | AV_FILTER_ITEMS_FOR_PLAYER |
                           AV_FILTER_NOT_FOLLOWED;
    TArray<u32> candidates;
    if (AgentIsValid(AvGetViewAgent())) {
        const Coord3f& at = AvGetFocusPosition();
        AvEnumAgentsInArea({at.x - LEAVE_DISTANCE, at.y - LEAVE_DISTANCE, at.x + LEAVE_DISTANCE, at.y + LEAVE_DISTANCE},
                           FILTER, &candidates);
    }
    RemoveAllBut([&](u32 agentId) { return std::ranges::count(candidates, agentId); });
    for (u32 i = candidates.Count(); i--;) {
        const u32 agentId = candidates[i];
        if (!IsWithin(agentId, JOIN_DISTANCE) || std::ranges::count(s_list, agentId, &UiMsgProximity::agentId))
            continue;
        const UiMsgProximity entry{agentId, CoreActionGetDefault(agentId)};
        if (!CoreActionIsProximity(entry.action)) continue;
        s_list.push_back(entry);
        FrameBroadcastMsg(UI_MSG_PROXIMITY_ADDED, &entry);
    }
}

// ---- The prompt ----

constexpr f32 ICON = 24, ROW_BORDER = 2.4f, ROW_HEIGHT = ICON + 2 * ROW_BORDER;
constexpr u32 ROW_MSG_HIGHLIGHT = FRAME_MSG_EX;

class CProximityRow : public CUiCtl {
    enum EChild : i32 { CHILD_PICTURE, CHILD_NAME };

    void OnFrameCreate(FrameParam createParam) override {
        const auto& entry = *createParam.As<const UiMsgProximity>();
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        CreatePicture(entry);
        const u32 styles =
            PARTY_ENTRY_STYLE_NO_LEVEL | (entry.action == WORLD_ACTION_INTERACT ? PARTY_ENTRY_STYLE_CHARACTER : 0);
        const FrameId nameId = FrameCreate(m_frameId, styles, CHILD_NAME, GmPartyEntryProc);
        FrameSendMsg(nameId, PARTY_ENTRY_MSG_SET_AGENT, entry.agentId);
        FrameSendMsg(nameId, PARTY_ENTRY_MSG_SET_TEXT_STYLE, TEXT_STYLE_HEADER_1);
    }

    void CreatePicture(const UiMsgProximity& entry) const {
        constexpr u32 FILE_TALK = 151338, FILE_USE = 382152;
        const FrameId id = FrameCreate(m_frameId, 0, CHILD_PICTURE, UiCtlImageFitProc, UI_IMAGE_FIT_INSIDE);
        if (entry.action == WORLD_ACTION_PICK_UP) {
            const GmCtlItemImageCreate item{.flags = GM_CTL_ITEM_NO_BACKGROUND | GM_CTL_ITEM_NO_TIP,
                                            .id = ItemCliGetAgentItemId(entry.agentId)};
            FrameCreate(id, FRAME_STYLE_FILL, 0, GmCtlItemImageProc, &item);
            return;
        }
        const HFrameImageList images = entry.action == WORLD_ACTION_USE ? UiCutImages(FILE_USE, {64, 64}, {64, 64}, 1)
                                                                        : UiCutImages(FILE_TALK, {64, 32}, {32, 16}, 1);
        CtlImageListSetImage(id, images, 0);
        HandleClose(images);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_BACKGROUND = 382150;
        constexpr Coord2u DIMS{256, 64};
        constexpr f32 INDENT = 9.6f;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            FrameAddArt(m_frameId, {INDENT, 0, draw.size.width + INDENT, draw.size.height},
                        ConstFileName(FILE_BACKGROUND), DIMS, {}, DIMS, GR_TEXOP_BLEND, 0, FRAME_BACKGROUND_LAYER);
        if (m_isHighlighted && UiIsLayer(draw, FRAME_IMAGE_LAYER))
            UiInputAddIcon(m_frameId, {0, ROW_BORDER, ICON, ROW_BORDER + ICON},
                           UiInputGetCommandIcon(CONST_KEY_NEAR_ACT), FRAME_IMAGE_LAYER);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        FrameSetRect(Child(CHILD_PICTURE), {ICON, ROW_BORDER}, {ICON, ICON});
        FrameSetRect(Child(CHILD_NAME), {2 * ICON, ROW_BORDER}, {std::max(layout.size.width - ICON, 1.0f), ICON});
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {std::max(measure.maxSize.width, ICON), ROW_HEIGHT};
    }

    void Highlight(bool isHighlighted) {
        m_isHighlighted = isHighlighted;
        FrameInvalidateLayers(m_frameId, 1 << FRAME_IMAGE_LAYER);
    }

    bool m_isHighlighted = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ROW_MSG_HIGHLIGHT, &CProximityRow::Highlight>()};
};

// The rows have their agents as codes.
class CProximityPrompt : public CUiCtl {
    void Add(const UiMsgProximity& entry) {
        m_rows.push_back(entry);
        CtlFrameListAddItem(GetList(), 0, entry.agentId, UiCtlProc<CProximityRow>, &entry);
        if (!m_selected.agentId) Select(entry);
        UpdateCycleIcon();
    }

    void Remove(const UiMsgProximity& entry) {
        const u32 agentId = entry.agentId;
        const auto row = std::ranges::find(m_rows, agentId, &UiMsgProximity::agentId);
        if (row == m_rows.end()) return;
        CtlFrameListDeleteItem(GetList(), agentId);
        const auto next = m_rows.erase(row);
        if (agentId == m_selected.agentId)
            Select(m_rows.empty() ? UiMsgProximity{} : next == m_rows.end() ? m_rows.back() : *next);
        UpdateCycleIcon();
    }

    void UpdateCycleIcon() const {
        const FrameId id = Child(CHILD_CYCLE_ICON);
        const UiInputIcon icon = UiInputGetCommandIcon(CONST_KEY_NEAR_CYCLE);
        FrameShow(id, FrameIsGamepadActive() && m_rows.size() > 1 && icon.kind);
        if (icon.kind) CtlImageListSetImage(id, icon.images, icon.index);
    }

    enum EChild : i32 { CHILD_CYCLE_ICON = 0, CHILD_LIST = 2 };

    FrameId GetList() const { return Child(CHILD_LIST); }

    void Select(const UiMsgProximity& entry) {
        m_selected = entry;
        for (const UiMsgProximity& row : m_rows)
            FrameSendMsg(CtlFrameListGetItemFrameId(GetList(), row.agentId), ROW_MSG_HIGHLIGHT, row == entry);
        FrameBroadcastMsg(UI_MSG_PROXIMITY_SELECTED, &entry);
    }

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, CHILD_CYCLE_ICON, UiCtlImageFitProc, UI_IMAGE_FIT_INSIDE);
        FrameCreate(m_frameId, 0, CHILD_LIST, CtlFrameListProc);
        for (const FrameId id : {m_frameId, GetList()})
            FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
        for (const u32 key : {CONST_KEY_NEAR_CYCLE, CONST_KEY_NEAR_ACT})
            FrameRegisterKey(m_frameId, key, 0);
    }

    void OnFrameDestroy() override {
        m_rows.clear();
        if (m_selected.agentId) Select({});
    }

    void OnFrameKeyDown(const FrameMsgKey& key) override {
        const UiMsgProximity selected = m_selected;
        if (!selected.agentId) return;
        if (key.key == CONST_KEY_NEAR_CYCLE) {
            const auto next = std::ranges::find(m_rows, selected) + 1;
            Select(next == m_rows.end() ? m_rows.front() : *next);
        } else if (key.key == CONST_KEY_NEAR_ACT && AvValidate(selected.agentId)) {
            FrameNotify(m_frameId, PROXIMITY_NOTIFY_ACT, &selected);
        }
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 CYCLE_ICON = 28;
        const auto [width, height] = layout.size;
        FrameSetRect(Child(CHILD_CYCLE_ICON), {0, height - 2 * ROW_HEIGHT - CYCLE_ICON / 2}, {CYCLE_ICON, CYCLE_ICON});
        FrameSetRect(GetList(), {CYCLE_ICON, 0}, {std::max(width - CYCLE_ICON, 1.0f), height});
    }

    std::vector<UiMsgProximity> m_rows;
    UiMsgProximity m_selected;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PROXIMITY_ADDED, &CProximityPrompt::Add>(),
                                             UiOn<UI_MSG_PROXIMITY_REMOVED, &CProximityPrompt::Remove>(),
                                             UiOn<FRAME_MSG_GAMEPAD_MODE, &CProximityPrompt::UpdateCycleIcon>()};
};

}  // namespace

void ProximityUpdate(f32 seconds) {
    constexpr f32 SCAN_SECONDS = 0.2f;
    RemoveAllBut([](u32 agentId) { return IsWithin(agentId, LEAVE_DISTANCE); });
    s_timer += seconds;
    if (s_timer < SCAN_SECONDS) return;
    s_timer = std::fmod(s_timer, SCAN_SECONDS);
    if (!MissionCliIsObserver()) Scan();
}

bool ProximityHasAction(u32 action) {
    return std::ranges::count(s_list, action, &UiMsgProximity::action);
}

void ProximityClear() {
    RemoveAllBut([](u32) { return false; });
    s_timer = 0;
}

u32 GmProximityProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CProximityPrompt>(hdr, msg, out);
}
