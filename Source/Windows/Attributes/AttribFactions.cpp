/*
 * Lists the factions as rows with an icon, a name, a standing bar and a tooltip. The page makes a
 * row for each faction once and afterwards only shows or hides them, while each row reads its own
 * stats again when messages come. The faction's number ties this together: it is the index into
 * s_factions, the code of the list item and the create parameter of the row.
 */
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstChar.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Windows/Attributes/AttribFrameInternal.h"

// How the character stands with each faction.

namespace {

constexpr u32 TEXT_STANDING = 31262;
constexpr u32 FACTION_EVERYWHERE = 2;  // the others show in their own world, or once they were served
constexpr u32 WORLD_OF_FACTIONS = 2;

// The standing fills the bar. The total goes into the tooltip, and for factions other than 2 a
// nonzero total also brings out the hidden rows.
struct Faction {
    u32 standingStat;
    u32 totalStat;
    u32 iconFile;
    u32 tipText;
};
// Looked up by faction number, so the order of the entries matters.
constexpr Faction s_factions[CHAR_FACTIONS] = {
    {CHAR_STAT_FACTION_0, CHAR_STAT_FACTION_0_TOTAL, 191406, 695},
    {CHAR_STAT_FACTION_1, CHAR_STAT_FACTION_1_TOTAL, 191408, 696},
    {CHAR_STAT_FACTION_2, CHAR_STAT_FACTION_2_TOTAL, 191412, 27708},
    {CHAR_STAT_FACTION_3, CHAR_STAT_FACTION_3_TOTAL, 369945, 95124},
};

const char16_t* GetTipText(u32 faction) {
    return TextEncodeIdArgs(s_factions[faction].tipText, {{TEXT_NUM1, CharCliGetStat(s_factions[faction].totalStat)}});
}

class CFactionIcon : public CUiCtl {
public:
    void OnFrameCreate(FrameParam createParam) override { m_fileId = createParam.Value(); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER))
            UiDrawArtPart(m_frameId, {0, 0, draw.clientRect, FRAME_IMAGE_LAYER, {}}, m_fileId, {32, 32});
    }

private:
    u32 m_fileId = 0;
};

class CFactionRow : public CAttribBarRow {
public:
    void OnFrameCreate(FrameParam createParam) override {
        m_charFaction = createParam.Value();
        // Guards the lookups in s_factions, which begin on the next line.
        ASSERT(m_charFaction < CHAR_FACTIONS);
        UiCreatePassive(m_frameId, 0, CHILD_LEAD, UiCtlProc<CFactionIcon>, s_factions[m_charFaction].iconFile);
        CreateNameAndBar();
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeId(ConstCharGetFactionName(m_charFaction)));
        CtlTextSetColor(Child(CHILD_NAME), &UI_COLOR_SELECTED);
        AttribSetLiveTip(m_frameId, GetTipText, m_charFaction, UI_MSG_CHAR_STAT_CHANGED);
        Update();
    }

private:
    // Runs for any stat or maximum, of this faction or another, since the messages are not
    // filtered; it only reads the current values and sets the bar.
    void Update() const {
        const u32 standing = CharCliGetStat(s_factions[m_charFaction].standingStat);
        const u32 maximum = CharCliGetFactionMax(m_charFaction);
        SetBar(standing, maximum, TextEncodeIdArgs(TEXT_STANDING, {{TEXT_NUM1, standing}, {TEXT_NUM2, maximum}}));
    }

    u32 m_charFaction = 0;

public:
    // This array hides the one of CAttribBarRow, so the base's handlers are joined in; without
    // them the row would miss its first and last flags.
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_STAT_CHANGED, &CFactionRow::Update>(),
                                             UiOn<UI_MSG_FACTION_0_MAX_CHANGED, &CFactionRow::Update>(),
                                             UiOn<UI_MSG_FACTION_1_MAX_CHANGED, &CFactionRow::Update>(),
                                             UiOn<UI_MSG_FACTION_2_MAX_CHANGED, &CFactionRow::Update>(),
                                             UiOn<UI_MSG_FACTION_3_MAX_CHANGED, &CFactionRow::Update>(),
                                             UiOnAll(CAttribBarRow::HANDLERS)};
};

class CFactionsPage : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        m_listId = CAttribBarRow::CreateList(m_frameId);
        for (u32 faction = 0; faction < CHAR_FACTIONS; ++faction)
            CtlFrameListAddItem(m_listId, 0, faction, UiCtlProc<CFactionRow>, faction);
        // Only the place in the list changes; the item keeps its code, so ShowRows can still
        // address it by faction number.
        CtlFrameListMoveItem(m_listId, FACTION_EVERYWHERE, CTL_FRAME_LIST_FIRST);
        ShowRows();
    }

private:
    void OnStat(u32 stat) const {
        if (stat == CHAR_STAT_FACTION_0_TOTAL || stat == CHAR_STAT_FACTION_1_TOTAL) ShowRows();
    }
    void ShowRows() const {
        const u32 mapId = MissionCliGetMapId();
        // MISSIONS is not a map to look up, so it is ruled out before the data is read. One
        // nonzero total of faction 0, 1 or 3 brings out all rows, not only its own.
        const bool showsAll = (mapId != MISSIONS && ConstMissionGetData(mapId).world == WORLD_OF_FACTIONS) ||
                              CharCliGetStat(CHAR_STAT_FACTION_0_TOTAL) || CharCliGetStat(CHAR_STAT_FACTION_1_TOTAL) ||
                              CharCliGetStat(CHAR_STAT_FACTION_3_TOTAL);
        for (u32 faction = 0; faction < CHAR_FACTIONS; ++faction)
            CtlFrameListShowItem(m_listId, faction, showsAll || faction == FACTION_EVERYWHERE);
        // Hiding rows can change which one is first or last. When only faction 2 shows, its row
        // stands at both ends.
        CAttribBarRow::MarkEnds(m_listId);
    }

    FrameId m_listId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_STAT_CHANGED, &CFactionsPage::OnStat>()};
};

}  // namespace

u32 AttribFactionsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CFactionsPage>(hdr, msg, out);
}
