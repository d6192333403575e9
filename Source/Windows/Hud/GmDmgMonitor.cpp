#include "Windows/Hud/GmDmgMonitor.h"

#include <algorithm>
#include <vector>

#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Text/ConstSkill.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiIcon.h"
#include "View/AvApi.h"
#include "Windows/Help/HelpGuide.h"
#include "Windows/Hud/GmEffectFloater.h"
#include "Windows/Skill/GmTipSkill.h"

namespace {

constexpr u32 TEXT_HIT_COUNT = 55319;
constexpr GrColor COLOR_TEXT = 0xFFFF8080;
constexpr f32 ICON_SIZE = 32;
constexpr f32 SHOWN_SECONDS = 4.75f, FADE_SECONDS = 0.25f;

bool IsPlayerDead() {
    const u32 agentId = CharCliAgentGetControlled();
    return !MissionCliIsObserver() && agentId && AvValidate(agentId) && AvGetCharFlags(agentId) & CHAR_STATUS_DEAD;
}

class CGmDmgEntry;
using Entries = std::vector<CGmDmgEntry*>;  // from the top

class CGmDmgEntry : public CUiCtl {  // the create parameter is the monitor's Entries
    enum EChild : i32 { CHILD_ICON, CHILD_NAME, CHILD_COUNT };

public:
    void OnFrameCreate(FrameParam createParam) override {
        createParam.As<Entries>()->push_back(this);
        m_images = UiIconCreateImageList(1, true);
        m_image = FrameImageListAllocIndex(m_images);
        m_nameId = AddText(CHILD_NAME, CTLTEXT_STYLE_SINGLE_LINE);
        m_countId = AddText(CHILD_COUNT, CTLTEXT_STYLE_RIGHT);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameDestroy() override { HandleClose(m_images); }

    u32 GetSkill() const { return m_skill; }  // 0: it is free
    f32 GetAge() const { return m_age; }

    void Hit(u32 skill) {
        m_hits = skill == m_skill ? m_hits + 1 : 1;
        m_skill = skill;
        m_age = 0;
        UiSetOpacity(m_frameId, 1);
        CtlTextSetCodedText(m_nameId, TextEncodeId(ConstSkillGetData(skill).name));
        CtlTextSetCodedText(m_countId, TextEncodeIdArgs(TEXT_HIT_COUNT, {{TEXT_NUM1, m_hits}}));
        FrameShow(m_countId, m_hits > 1);
        PopIcon();
    }

    void OnFramePrepare(f32 seconds) override {
        m_age += seconds;
        if (!m_skill || m_age <= SHOWN_SECONDS || IsPlayerDead() || FrameGetMouseFocus() == m_iconId) return;
        if (FrameGetOpacity(m_frameId) < 0.05f) m_skill = 0;
        FrameFade(m_frameId, 1, 0, FADE_SECONDS);
    }

    void OnFrameRectChanged(const FrameMsgRect&) override { FrameInvalidateLayout(m_frameId); }

    void OnFrameLayout(const FrameMsgLayout& layout) override {  // the icon stands at the edge of the screen
        constexpr f32 COUNT_WIDTH = 25, LEAST_NAME_WIDTH = 100;
        const auto [width, height] = layout.size;
        const bool isOnRight = FrameMapPoint(m_frameId, {width, 0}, FRAME_ROOT).x > 0.75f * FrameGetScreenSize().width;
        const f32 line = FrameGetTextHeight(m_frameId);
        f32 taken = 0;
        const auto place = [&](FrameId id, f32 ownWidth, f32 gap) {
            if (id)
                FrameSetRect(id, {isOnRight ? width - taken - ownWidth : taken, height - ICON_SIZE},
                             {ownWidth, ICON_SIZE});
            taken += ownWidth + gap;
        };
        place(m_iconId, ICON_SIZE, line / 2);
        place(m_countId, COUNT_WIDTH, line);
        FrameShow(m_nameId, width - taken >= LEAST_NAME_WIDTH);
        if (FrameIsShown(m_nameId)) place(m_nameId, std::min(FrameGetIdealSize(m_nameId).width, width - taken), 0);
        if (m_iconId) UiPlaceTipBeside(m_iconId, !isOnRight);
    }

private:
    FrameId AddText(i32 code, u32 styles) const {
        const FrameId id =
            FrameCreate(m_frameId, styles | FRAME_STYLE_PARENT_LAYOUT | CTLTEXT_STYLE_VCENTER, code, CtlTextProc);
        FrameSetTextStyle(id, TEXT_STYLE_HEADER_2);
        CtlTextSetColor(id, &COLOR_TEXT);
        CtlTextSetFlags(id, GR_TEXT_OUTLINE);
        return id;
    }

    void PopIcon() {
        constexpr Rect4f RECT{0, 0, 1, 1};
        constexpr FloaterKey<f32> OPACITY[] = {{0, FLOATER_HOLD, 1}};
        constexpr FloaterKey<Coord2f> OFFSET[] = {{0, FLOATER_HOLD, {ICON_SIZE / 2, ICON_SIZE / 2}}};
        constexpr FloaterKey<f32> SCALE[] = {
            {0, FLOATER_HOLD, 8}, {0.05f, FLOATER_EASE_IN, 48}, {0.1f, FLOATER_EASE_IN, ICON_SIZE}};

        UiIconSetSkill(m_images, m_image, m_skill, 0);
        Size2f texSize;
        Coord2f texOrigin;
        const HGrMaterial material = FrameImageListGetImage(m_images, m_image, &texSize, &texOrigin);
        const GmEffectFloaterCreate floater{
            FrameModelQuad(RECT, texOrigin, texSize, material), RECT, {1, 1}, OPACITY, OFFSET, SCALE};
        FrameDestroy(m_iconId);
        m_iconId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_ICON, GmEffectFloaterProc, &floater);
        HandleClose(floater.model);
        HandleClose(material);
        FrameSetMouseFlags(m_iconId, FRAME_MOUSE_HOVER, FRAME_ALL_FLAGS);
        GmTipSkillSet(m_iconId, {.skillId = m_skill});
        FrameInvalidateLayout(m_frameId);
    }

    FrameId m_iconId = 0, m_nameId = 0, m_countId = 0;
    HFrameImageList m_images;
    u32 m_image = 0;
    u32 m_skill = 0;
    u32 m_hits = 0;
    f32 m_age = 0;  // seconds since the last hit

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_PREPARE, &CGmDmgEntry::OnFramePrepare>()};
};

class CGmDmgMonitor : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const f32 rowHeight = ICON_SIZE + FrameGetTextHeight(m_frameId) / 2;
        m_rows = static_cast<u32>(layout.size.height / rowHeight);
        for (; m_entries.size() > m_rows; m_entries.pop_back())
            FrameDestroy(m_entries.back()->ThisFrame());
        for (f32 y = layout.size.height; const CGmDmgEntry* entry : m_entries)
            FrameSetRect(entry->ThisFrame(), {0, y -= rowHeight}, {layout.size.width, rowHeight});
    }

    void OnHit(const UiMsgDamage& damage) {
        const u32 skill = damage.skill;
        HelpGuideAddRecentSkill(skill);
        if (!skill || skill >= SKILLS || !m_rows) return;
        auto entry = std::ranges::find(m_entries, skill, &CGmDmgEntry::GetSkill);
        if (entry == m_entries.end()) entry = std::ranges::find(m_entries, 0u, &CGmDmgEntry::GetSkill);
        if (entry != m_entries.end()) return (*entry)->Hit(skill);
        if (m_entries.size() == m_rows) return std::ranges::max(m_entries, {}, &CGmDmgEntry::GetAge)->Hit(skill);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, static_cast<i32>(m_entries.size()), UiCtlProc<CGmDmgEntry>,
                    &m_entries);
        m_entries.back()->Hit(skill);
    }

private:
    Entries m_entries;
    u32 m_rows = 0;  // that it has room for

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_DAMAGE_TAKEN, &CGmDmgMonitor::OnHit>()};
};

}  // namespace

u32 GmDmgMonitorProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmDmgMonitor>(hdr, msg, out);
}
