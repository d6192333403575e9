#include "Ui/Controls/UiCtlDistrict.h"

#include <algorithm>
#include <vector>

#include "Frame/Dialog/DlgMsg.h"
#include "Game/UiMsg.h"
#include "Net/GmTerritory.h"
#include "Net/NetLogin.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDistrictInternal.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiDistrictCounts.h"
#include "Ui/Core/UiLanguage.h"

namespace {

constexpr u32 TEXT_ANY_DISTRICT = 68155;
constexpr u32 TEXT_DISTRICT_NUMBER = 68157;
constexpr u32 TEXT_DISTRICT = 68159;
constexpr u32 TEXT_REGION_AND_LANGUAGE = 68160;
constexpr u32 TEXT_AMERICA = 68161, TEXT_ASIA = 68162, TEXT_EUROPE = 68163, TEXT_INTERNATIONAL = 68164;
constexpr u32 TEXT_MORE_DISTRICTS = 68165;
constexpr u32 TEXT_ASK_TRAVEL = 1144;

constexpr u32 MAX_DISTRICTS = 0xFFF;  // whatever a server counts

bool IsDistrictLanguage(i32 territory, u32 language) {
    return GmDistrictLanguage(territory, language) == language;
}

bool IsSame(const UiDistrict& a, const UiDistrict& b) {
    return a.mapId == b.mapId && a.territory == b.territory && a.language == b.language && a.district == b.district;
}

const char16_t* GetName(const UiDistrict& district) {
    const char16_t* place = TextEncodeId(UiDistrictGetRegionText(district.territory));
    if (district.territory != TERRITORY_INTERNATIONAL) {
        const u32 language = LangGetNameText(UiDistrictGetShownLanguage(district.territory, district.language));
        place =
            TextEncodeIdArgs(TEXT_REGION_AND_LANGUAGE, {{TEXT_CODED1, place}, {TEXT_CODED2, TextEncodeId(language)}});
    }
    return TextEncodeIdArgs(TEXT_DISTRICT,
                            {{TEXT_CODED1, place}, {TEXT_CODED2, UiDistrictGetNumberText(district.district)}});
}

UiDistrict GetHomeDistrict(u32 mapId) {  // where the player was before he went abroad
    const i32 territory = static_cast<i32>(PrefGetValue(PREF_VALUE_HOME_DISTRICT_TERRITORY));
    const u32 language = PrefGetValue(PREF_VALUE_HOME_DISTRICT_LANGUAGE);
    if (territory >= 0 && territory < TERRITORIES && UiDistrictIsOpen(territory) &&
        IsDistrictLanguage(territory, language))
        return {mapId, territory, language, 0};
    const i32 home = NetGameClientGetHomeTerritory();
    return {mapId, home, GmDistrictLanguage(home, UiLanguageGetCurrent(LANGUAGE_USE_TEXT)), 0};
}

bool HasOtherPlaces(const UiDistrict& current) {
    if (ConstMissionGetData(current.mapId).category == MISSION_CATEGORY_INTERNATIONAL &&
        UiDistrictIsOpen(TERRITORY_INTERNATIONAL))
        return false;
    return std::ranges::any_of(DISTRICT_TERRITORY_ORDER, [&](i32 territory) {
        return UiDistrictIsOpen(territory) &&
               (territory != current.territory || GmTerritoryGetLanguages(territory).size() > 1);
    });
}

class CUiCtlDistrict : public CUiCtl {
    enum EChild : i32 { CHILD_LIST, CHILD_SELECTION_DIALOG, CHILD_QUESTION };
    enum EWait : u32 { WAIT_COUNTS = 0x1, WAIT_TRAVEL = 0x2, WAIT_DIALOG = 0x4, WAIT_QUESTION = 0x8 };

public:
    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        m_listId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LIST, UiCtlDropListProc);
        CtlDropListSetMaxListHeight(m_listId, 150);
    }

    void OnFrameEnable(bool) override { SetWaits(m_waits); }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, FrameGetIdealSize(m_listId).height};
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        Size2f size = FrameMeasure(m_listId, layout.size);
        if (FrameTestStyles(m_frameId, UI_DISTRICT_STYLE_FULL_WIDTH)) size.width = layout.size.width;
        FrameSetRect(m_listId, {}, size);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const auto is = [&](i32 child, u32 id) { return notify.childCode == child && notify.notifyId == id; };
        if (is(CHILD_LIST, CTL_DROPLIST_NOTIFY_OPEN)) return OnOpen();
        if (is(CHILD_LIST, CTL_DROPLIST_NOTIFY_SELECT)) return OnSelect(notify.param.Value());
        if (is(CHILD_SELECTION_DIALOG, UI_DISTRICT_DLG_NOTIFY_CHANGED))
            return SetTarget(*notify.param.As<UiDistrict>());
        if (is(CHILD_SELECTION_DIALOG, UI_DISTRICT_DLG_NOTIFY_CANCEL)) return GiveUp(WAIT_DIALOG);
        if (is(CHILD_QUESTION, DLG_MSG_NOTIFY_BTN_4)) return GiveUp(WAIT_QUESTION);
        if (is(CHILD_QUESTION, DLG_MSG_NOTIFY_BTN_6)) return Go();
        if (is(CHILD_SELECTION_DIALOG, UI_DISTRICT_DLG_NOTIFY_OK)) {
            SetTarget(*notify.param.As<UiDistrict>());
            Go();
        }
    }

private:
    void OnCounts(const UiMsgDistrictCounts& counted) {
        if (!(m_waits & WAIT_COUNTS) || !UiDistrictIsCounted(m_current, counted)) return;
        SetWaits(m_waits & ~WAIT_COUNTS);
        Rebuild();
        if (FrameGetFocus() == m_focusAtOpen) CtlDropListOpenList(m_listId);  // else it would take the player's Enter
    }
    void OnEntering(const u32& isEntering) {
        if (!isEntering) OnStay();
    }
    void OnStay() {
        if (m_waits & WAIT_TRAVEL) GiveUp(WAIT_TRAVEL);
    }

    void SetWaits(u32 waits) {
        m_waits = waits;
        if (m_listId) FrameEnable(m_listId, !waits && FrameIsEnabled(m_frameId));
    }

    void SetCurrent(const UiDistrict& district) {
        if (IsSame(district, m_current)) return;
        m_current = district;
        SetWaits(m_waits & ~(WAIT_COUNTS | WAIT_TRAVEL));  // they were about the one before
        SetTarget(m_waits ? m_target : district);
    }
    void SetTarget(const UiDistrict& district) {
        m_target = district;
        Rebuild();
    }
    void GiveUp(u32 wait) {
        SetWaits(m_waits & ~wait);
        SetTarget(m_current);
    }

    // ---- The entries; "more districts" stands behind them ----

    void Add(const UiDistrict& district) {
        if (std::ranges::any_of(m_entries, [&](const UiDistrict& entry) { return IsSame(entry, district); })) return;
        m_entries.push_back(district);
        CtlDropListAddItem(m_listId, GetName(district), 0);
        if (IsSame(district, m_target)) CtlDropListSelect(m_listId, static_cast<u32>(m_entries.size()) - 1);
    }

    void Rebuild() {
        CtlDropListCloseList(m_listId);
        CtlDropListClear(m_listId);
        m_entries.clear();
        const auto [mapId, territory, language, number] = m_current;
        if (mapId >= MISSIONS) return;

        const u32 count = std::max(UiDistrictGetCount(m_current).value_or(0), 1u);
        for (u32 district = 0; district <= count; ++district)
            Add({mapId, territory, language, district});
        Add(m_current);
        Add(m_target);
        for (const u32 other : GmTerritoryGetLanguages(territory)) {
            if (other == LANG_ENGLISH || other == UiLanguageGetCurrent(LANGUAGE_USE_TEXT))
                Add({mapId, territory, other, 0});
        }
        if (!HasOtherPlaces(m_current)) return;
        if (territory == TERRITORY_INTERNATIONAL)
            Add(GetHomeDistrict(mapId));
        else if (UiDistrictIsOpen(TERRITORY_INTERNATIONAL))
            Add({mapId, TERRITORY_INTERNATIONAL, GmDistrictLanguage(TERRITORY_INTERNATIONAL, LANG_ENGLISH), 0});
        CtlDropListAddItem(m_listId, TextEncodeId(TEXT_MORE_DISTRICTS), 0);
    }

    void OnOpen() {
        if (m_current.mapId >= MISSIONS) return;
        Rebuild();
        m_focusAtOpen = FrameGetFocus();
        if (UiDistrictRequestCounts(m_current)) return SetWaits(m_waits | WAIT_COUNTS);
        CtlDropListOpenList(m_listId);
    }

    // ---- Choosing ----

    bool Travels() const { return FrameTestStyles(m_frameId, UI_DISTRICT_STYLE_TRAVELS); }

    void OnSelect(u32 index) {
        if (index == CTL_DROPLIST_INDEX_NULL) return;
        if (index >= m_entries.size()) return OpenDialog();
        m_target = m_entries[index];
        if (!Travels()) return Go();
        if (!IsSame(m_target, {MissionCliGetMapId(), MissionCliGetDistrictTerritory(), MissionCliGetDistrictLanguage(),
                               MissionCliGetDistrict()}))
            Ask();
    }

    void OpenDialog() {
        ASSERT(!Child(CHILD_SELECTION_DIALOG));
        SetWaits(m_waits | WAIT_DIALOG);
        SetTarget({m_current.mapId, m_current.territory, m_current.language, 0});
        FrameCreate(m_frameId, FRAME_STYLE_MODAL | (Travels() ? UI_DISTRICT_DLG_STYLE_TRAVELS : 0),
                    CHILD_SELECTION_DIALOG, UiCtlDistrictDlgProc, &m_target, u"DlgDistrict");
        FrameSetForm(m_frameId, u"UiCtlDistrict");
    }

    void Ask() {
        SetWaits(m_waits | WAIT_QUESTION);
        const FrameId id = FrameCreate(m_frameId, DLG_MSG_STYLE_BTN_4 | DLG_MSG_STYLE_BTN_6 | DLG_MSG_STYLE_IMAGE_1,
                                       CHILD_QUESTION, UiCtlDlgMsgProc, TextEncodeId(TEXT_ASK_TRAVEL), u"DlgQuestion");
        FrameSubclass(id, UiCtlDlgProc);
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_6, TextEncodeId(TEXT_YES));
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_4, TextEncodeId(TEXT_NO));
        FrameSetForm(m_frameId, u"UiCtlDistrict");
    }

    void Go() {
        UiDistrict chosen = m_target;
        if (UiDistrictGetCount(chosen) == 0) chosen.district = 0;
        SetWaits(Travels() ? WAIT_TRAVEL : 0u);
        if (Travels())
            FrameBroadcastMsg(UI_MSG_TRAVEL, &chosen);
        else
            FrameNotify(m_frameId, UI_DISTRICT_NOTIFY_CHOSEN, &chosen);
    }

    FrameId m_listId = 0;
    UiDistrict m_current{MISSIONS, TERRITORIES, 0, 0};
    UiDistrict m_target = m_current;  // that the list shows
    std::vector<UiDistrict> m_entries;
    u32 m_waits = 0;  // the list is disabled during any of them
    FrameId m_focusAtOpen = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_DISTRICT_MSG_SET, &CUiCtlDistrict::SetCurrent>(),
                                             UiOn<UI_MSG_DISTRICT_COUNTS_READY, &CUiCtlDistrict::OnCounts>(),
                                             UiOn<UI_MSG_PARTY_ENTERING_CHANGED, &CUiCtlDistrict::OnEntering>(),
                                             UiOn<UI_MSG_PARTY_REFUSED, &CUiCtlDistrict::OnStay>(),
                                             UiOn<UI_MSG_TRAVEL_CANCELLED, &CUiCtlDistrict::OnStay>()};
};

}  // namespace

u32 UiCtlDistrictProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiCtlDistrict>(hdr, msg, out);
}

bool UiDistrictIsOpen(i32 territory) {
    return GmTerritoryIsCompatible(NetGameClientGetHomeTerritory(), territory);
}

u32 UiDistrictGetRegionText(i32 territory) {
    switch (territory) {
        case TERRITORY_AMERICA:
            return TEXT_AMERICA;
        case TERRITORY_EUROPE:
            return TEXT_EUROPE;
        case TERRITORY_INTERNATIONAL:
            return TEXT_INTERNATIONAL;
        default:
            return TEXT_ASIA;
    }
}

u32 UiDistrictGetShownLanguage(i32 territory, u32 language) {
    switch (territory) {
        case TERRITORY_KOREA:
            return LANG_KOREAN;
        case TERRITORY_CHT:
            return LANG_CHINESE_TRADITIONAL;
        case TERRITORY_JAPAN:
            return LANG_JAPANESE;
        case TERRITORY_CHS:
        case TERRITORY_CHINA:
            return LANG_CHINESE_SIMPLIFIED;
        default:
            return GmDistrictLanguage(territory, language);
    }
}

const char16_t* UiDistrictGetNumberText(u32 district) {
    return district ? TextEncodeIdArgs(TEXT_DISTRICT_NUMBER, {{TEXT_NUM1, district}}) : TextEncodeId(TEXT_ANY_DISTRICT);
}

std::optional<u32> UiDistrictGetCount(const UiDistrict& district) {
    const auto [mapId, territory, language, number] = district;
    if (DistrictCountsGetStatus(mapId, territory) == DISTRICT_COUNTS_NONE) return {};
    return std::min(DistrictCountsGet(mapId, territory, GmDistrictLanguage(territory, language)), MAX_DISTRICTS);
}

bool UiDistrictRequestCounts(const UiDistrict& district) {
    if (DistrictCountsGetStatus(district.mapId, district.territory) == DISTRICT_COUNTS_FRESH) return false;
    DistrictCountsRequest(district.mapId, district.territory);
    return true;
}

bool UiDistrictIsCounted(const UiDistrict& district, const UiMsgDistrictCounts& counted) {
    return counted.mapId == district.mapId && counted.territory == district.territory;
}
