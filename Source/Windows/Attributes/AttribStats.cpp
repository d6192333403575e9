/*
 * Shows the experience, the level and the skill points of the character. The row creates a bar and
 * two stat controls, and each of the three rereads its number from the client when a message names
 * its stat. The tooltips are built from current values as well, so no number is stored between
 * updates.
 */
#include "Base/Log.h"
#include "Game/Char/CharCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlStat.h"
#include "Windows/Attributes/AttribFrame.h"
#include "Windows/Attributes/AttribFrameInternal.h"

// Level and skill points above the bar of experience.

namespace {

enum EStatText : u32 {
    TEXT_LEVEL = 768,
    TEXT_LEVEL_TIP = 769,
    TEXT_SKILL_POINTS = 772,
    TEXT_SKILL_POINTS_TIP = 773,
    TEXT_TO_NEXT_LEVEL = 774,
    TEXT_TO_NEXT_SKILL_POINT = 775,
    TEXT_EXPERIENCE = 776,
};
constexpr u32 HIGHEST_LEVEL = 20;
constexpr u32 EXPERIENCE_SKIN = 4;

u32 GetStatName(u32 stat) {
    if (stat == CHAR_STAT_LEVEL) return TEXT_LEVEL;
    if (stat == CHAR_STAT_SKILL_POINTS) return TEXT_SKILL_POINTS;
    // A stat without a name still gets a text, so the control works and the log tells which stat
    // it was.
    LogMsg(LOG_ERROR, "GmCharStat has no name for stat %u.", stat);
    return TEXT_UNKNOWN;
}

const char16_t* GetStatTip(u32 stat) {
    // The unary plus makes plain integers of the enum values, so that both arms of the conditional
    // have one type.
    if (stat != CHAR_STAT_SKILL_POINTS) return TextEncodeId(stat == CHAR_STAT_LEVEL ? +TEXT_LEVEL_TIP : +TEXT_UNKNOWN);
    const u32 total = CharCliGetStat(CHAR_STAT_SKILL_POINTS_TOTAL);
    // Unspent points are limited to the total, so the difference cannot wrap. A total of 10 with 3
    // unspent gives 7 spent, and more unspent than total gives 0.
    const u32 spent = total - std::min(CharCliGetStat(stat), total);
    return TextEncodeIdArgs(TEXT_SKILL_POINTS_TIP, {{TEXT_NUM1, spent}, {TEXT_NUM2, total}});
}

// One stat with its name, number and tooltip. The create parameter is the stat itself, not a
// pointer to it.
class CCharStat : public CUiCtl {
public:
    void OnFrameCreate(FrameParam createParam) override {
        m_charStat = createParam.Value();
        ASSERT(m_charStat < CHAR_STATS);
        m_statId = FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE, 0, UiCtlStatProc);
        FrameSendMsg(m_statId, UI_CTL_STAT_MSG_SET_NAME, TextEncodeId(GetStatName(m_charStat)));
        AttribSetLiveTip(m_statId, GetStatTip, m_charStat, UI_MSG_CHAR_STAT_CHANGED);
        Update();
    }
    void OnStat(u32 stat) {
        if (stat == m_charStat) Update();
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_statId, measure.maxSize);
    }

private:
    void Update() const { FrameSendMsg(m_statId, UI_CTL_STAT_MSG_SET_NUMBER, CharCliGetStat(m_charStat)); }

    u32 m_charStat = 0;
    FrameId m_statId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_STAT_CHANGED, &CCharStat::OnStat>()};
};

// A snapshot of the points and the bounds of the current step. The points are initialised before
// the constructor's body runs, which needs them to look up the two bounds.
struct Experience {
    Experience() { CharCliGetExperienceRange(points, &levelStart, &levelTerm); }
    u32 points = CharCliGetStat(CHAR_STAT_EXPERIENCE);
    u32 levelStart, levelTerm;
};

// Tells how many points are missing: with 4200 points and an upper bound of 5000 it is 800. From
// level 20 on the text speaks of the next skill point. The key is unused and is there for the
// signature that AttribSetLiveTip expects.
const char16_t* GetExperienceTip(u32) {
    const Experience experience;
    return TextEncodeIdArgs(
        CharCliGetStat(CHAR_STAT_LEVEL) >= HIGHEST_LEVEL ? TEXT_TO_NEXT_SKILL_POINT : TEXT_TO_NEXT_LEVEL,
        {{TEXT_NUM1, experience.levelTerm - experience.points}});
}

class CStatsRow : public CUiCtl {
    enum EChild : i32 { CHILD_BAR, CHILD_LEVEL, CHILD_POINTS };

public:
    void OnFrameCreate(FrameParam) override {
        m_barId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_BAR, UiCtlProgressStatProc);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LEVEL, GmCharStatProc, CHAR_STAT_LEVEL);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_POINTS, GmCharStatProc, CHAR_STAT_SKILL_POINTS);
        FrameSendMsg(m_barId, UI_PROGRESS_STAT_MSG_SET_SKIN, EXPERIENCE_SKIN);
        FrameSetMouseFlags(m_barId, FRAME_MOUSE_DEFAULT, 0);
        AttribSetLiveTip(m_barId, GetExperienceTip, 0, UI_MSG_CHAR_STAT_CHANGED);
        FrameSetTipPlacement(m_barId, FRAME_TIP_TOP, FRAME_TIP_BOTTOM, {});
        // Comes last, since it writes to the bar through m_barId.
        Update();
    }
    void OnStat(u32 stat) {
        // Level and skill points are left to the two stat controls, which listen for themselves.
        if (stat == CHAR_STAT_EXPERIENCE) Update();
    }
    void Arrange(CUiRoom& room) override {
        // Placed first to take the bottom edge. The two numbers go into the room that is left.
        room.Bottom(CHILD_BAR);
        room.BottomLeft(CHILD_LEVEL);
        room.BottomRight(CHILD_POINTS);
    }

private:
    // The bar counts from the start of the step, its text gives all points. With bounds 2000 and
    // 5000, 2600 points fill 600 of 3000 while the text says 2600. If there is no upper bound the
    // bar is simply full, 1 of 1, as a difference to the marker would mean nothing.
    void Update() const {
        constexpr u32 NO_NEXT_LEVEL = 0xFFFFFFFF;
        const Experience experience;
        const bool isLast = experience.levelTerm == NO_NEXT_LEVEL;
        CtlProgressSetMax(m_barId, isLast ? 1 : experience.levelTerm - experience.levelStart);
        CtlProgressSetValue(m_barId, isLast ? 1 : experience.points - experience.levelStart);
        CtlProgressSetCodedText(m_barId, TextEncodeIdArgs(TEXT_EXPERIENCE, {{TEXT_NUM1, experience.points}}));
    }

    FrameId m_barId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_STAT_CHANGED, &CStatsRow::OnStat>()};
};

}  // namespace

// Needs a stat below CHAR_STATS as its create parameter.
u32 GmCharStatProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCharStat>(hdr, msg, out);
}

u32 AttribStatsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStatsRow>(hdr, msg, out);
}
