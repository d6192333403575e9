#include <algorithm>
#include <map>

#include "Game/UiMsg.h"
#include "Net/GmTerritory.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDistrictInternal.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Core/UiCtl.h"

// Three lists, each of which narrows the one before: region, language, district.

namespace {

constexpr u32 TEXT_TRAVEL = 687;
constexpr u32 TEXT_SELECT = 35;

// A region is known by its first territory. The two of simplified Chinese are regions of their own.
i32 GetRegion(i32 territory) {
    return territory == TERRITORY_CHT || territory == TERRITORY_JAPAN ? TERRITORY_KOREA : territory;
}

struct Place {
    i32 territory;
    u32 language;
};
std::map<u32, Place> GetPlaces(i32 region) {  // that are open, by the language that is shown for them
    std::map<u32, Place> places;
    for (const i32 territory : DISTRICT_TERRITORY_ORDER) {
        if (GetRegion(territory) != region || !UiDistrictIsOpen(territory)) continue;
        for (const u32 language : GmTerritoryGetLanguages(territory))
            places.emplace(UiDistrictGetShownLanguage(territory, language), Place{territory, language});
    }
    return places;
}

class CUiCtlDistrictDlg : public CUiCtl {
    enum EChild : i32 { CHILD_OK, CHILD_CANCEL, CHILD_DISTRICT, CHILD_LANGUAGE, CHILD_REGION };

public:
    void OnFrameCreate(FrameParam createParam) override {
        m_chosen = *createParam.As<const UiDistrict>();
        const auto addButton = [&](i32 code, u32 styles, u32 textId) {
            const FrameId id = FrameCreate(m_frameId, styles | UI_STYLE_IN_LAYOUT | CTL_BTN_STYLE_NO_BOX, code,
                                           UiCtlBtnProc, TextEncodeId(textId));
            FrameSetClassFlags(id, UiCtlBtnProc, UI_BTN_WIDTH_100, 0);
        };
        addButton(CHILD_OK, CTL_BTN_STYLE_KEYS,
                  FrameTestStyles(m_frameId, UI_DISTRICT_DLG_STYLE_TRAVELS) ? TEXT_TRAVEL : TEXT_SELECT);
        addButton(CHILD_CANCEL, CTL_BTN_STYLE_KEY_9, TEXT_CANCEL);
        for (const i32 code : {CHILD_DISTRICT, CHILD_LANGUAGE, CHILD_REGION})
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, code, UiCtlDropListProc);
        FillRegions();
        FillLanguages();
        FillDistricts();
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        f32 lists = 0, listHeight = 0;
        for (const i32 code : {CHILD_DISTRICT, CHILD_LANGUAGE, CHILD_REGION}) {
            const Size2f size = FrameGetIdealSize(Child(code));
            lists += m_widths[code] = std::max(m_widths[code], size.width);
            listHeight = std::max(listHeight, size.height);
        }
        const Size2f ok = FrameGetIdealSize(Child(CHILD_OK)), cancel = FrameGetIdealSize(Child(CHILD_CANCEL));
        *measure.size = {std::max(lists, ok.width + cancel.width), listHeight + std::max(ok.height, cancel.height)};
    }

    void Arrange(CUiRoom& room) override {
        CUiRoom buttons = room;
        for (const i32 code : {CHILD_CANCEL, CHILD_OK})
            buttons.BottomRight(code);
        for (const i32 code : {CHILD_DISTRICT, CHILD_LANGUAGE})
            room.TopRight(code, {.width = m_widths[code]});
        room.Place(CHILD_REGION, FRAME_MARGIN_TOP | FRAME_MARGIN_FILL_H);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_OK || notify.childCode == CHILD_CANCEL) {
            if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) End(notify.childCode == CHILD_OK);
        } else if (notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT && notify.param.Value() != CTL_DROPLIST_INDEX_NULL) {
            OnSelect(notify.childCode, CtlDropListGetItemData(notify.frameId, notify.param.Value()));
        } else if (notify.notifyId == CTL_DROPLIST_NOTIFY_OPEN && notify.childCode == CHILD_DISTRICT) {
            m_waitingForDistrictCountUpdate = UiDistrictRequestCounts(m_chosen);
            ReopenDistricts();
        }
    }

private:
    void OnCounts(const UiMsgDistrictCounts& counted) {
        if (!m_waitingForDistrictCountUpdate || !UiDistrictIsCounted(m_chosen, counted)) return;
        m_waitingForDistrictCountUpdate = false;
        ReopenDistricts();
    }

    void Add(i32 code, const char16_t* text, u32 data, bool isChosen) const {
        CtlDropListAddItem(Child(code), text, data);
        if (isChosen) CtlDropListSelect(Child(code), CTL_DROPLIST_INDEX_NULL);
    }

    void FillRegions() const {
        for (const i32 region : DISTRICT_TERRITORY_ORDER) {
            if (!GetPlaces(region).empty())
                Add(CHILD_REGION, TextEncodeId(UiDistrictGetRegionText(region)), static_cast<u32>(region),
                    region == GetRegion(m_chosen.territory));
        }
    }

    u32 GetShownLanguage() const { return UiDistrictGetShownLanguage(m_chosen.territory, m_chosen.language); }

    void FillLanguages() const {
        CtlDropListClear(Child(CHILD_LANGUAGE));
        for (const auto& [language, place] : GetPlaces(GetRegion(m_chosen.territory)))
            Add(CHILD_LANGUAGE, TextEncodeId(LangGetNameText(language)), language, language == GetShownLanguage());
        FrameShow(Child(CHILD_LANGUAGE), m_chosen.territory != TERRITORY_INTERNATIONAL);
        FrameInvalidateLayout(m_frameId);
    }

    void FillDistricts() {
        const u32 count = std::max(UiDistrictGetCount(m_chosen).value_or(0), 1u);
        if (m_chosen.district > count) m_chosen.district = 0;
        CtlDropListClear(Child(CHILD_DISTRICT));
        for (u32 district = 0; district <= count; ++district)
            Add(CHILD_DISTRICT, UiDistrictGetNumberText(district), district, district == m_chosen.district);
        for (const i32 code : {CHILD_DISTRICT, CHILD_LANGUAGE, CHILD_REGION})
            Enable(code, !m_waitingForDistrictCountUpdate && CtlDropListGetItemCount(Child(code)) > 1);
    }

    void ReopenDistricts() {
        CtlDropListCloseList(Child(CHILD_DISTRICT));
        FillDistricts();
        if (!m_waitingForDistrictCountUpdate) CtlDropListOpenList(Child(CHILD_DISTRICT));
    }

    void OnSelect(i32 code, u32 data) {
        if (code == CHILD_DISTRICT) {
            m_chosen.district = data;
        } else {
            const auto places =
                GetPlaces(code == CHILD_REGION ? static_cast<i32>(data) : GetRegion(m_chosen.territory));
            const auto same = places.find(code == CHILD_REGION ? GetShownLanguage() : data);
            const Place place = (same == places.end() ? places.begin() : same)->second;
            m_chosen.territory = place.territory;
            m_chosen.language = place.language;
            if (code == CHILD_REGION) FillLanguages();
            FillDistricts();
        }
        FrameNotify(m_frameId, UI_DISTRICT_DLG_NOTIFY_CHANGED, &m_chosen);
    }

    void End(bool isAccepted) const {
        const FrameId frameId = m_frameId;
        const UiDistrict chosen = m_chosen;
        FrameNotify(frameId, isAccepted ? UI_DISTRICT_DLG_NOTIFY_OK : UI_DISTRICT_DLG_NOTIFY_CANCEL, &chosen);
        FrameDestroy(frameId);
    }

    UiDistrict m_chosen{};
    f32 m_widths[CHILD_REGION + 1] = {};  // of the lists; they only grow, so that the dialog keeps still
    bool m_waitingForDistrictCountUpdate = false;

public:
    static constexpr FrameMsgProc BASE = UiCtlDlgProc;
    static constexpr u32 STYLES = FRAME_STYLE_POPUP;
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_DISTRICT_COUNTS_READY, &CUiCtlDistrictDlg::OnCounts>()};
};

}  // namespace

u32 UiCtlDistrictDlgProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiCtlDistrictDlg>(hdr, msg, out);
}
