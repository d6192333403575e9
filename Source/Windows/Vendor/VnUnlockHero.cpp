#include <map>

#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharUiMsg.h"
#include "Text/ConstHero.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Windows/Item/GmDoll.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnUnlock.h"

// Unlocking heroes with reward points.

namespace {

struct HeroOffer {
    HeroOffer() = default;
    explicit HeroOffer(const u32 (&words)[9])
        : hero(words[0]),
          profession(words[3] < CHAR_PROFESSIONS ? words[3] : 0),
          geometryFileId(words[5]),
          modelFileId(words[6]),
          isUnlocked(words[8] & FLAG_UNLOCKED) {}

    HeroRow GetRow() const { return ConstHeroGetData(hero); }
    bool CanAfford() const { return VnGetRewardPoints() >= GetRow().cost; }
    const GrColor* GetCostColor() const {
        return isUnlocked ? &UI_COLOR_DISABLED : CanAfford() ? &UI_COLOR_TEXT : &VN_COLOR_LACKING;
    }

    static constexpr u32 FLAG_UNLOCKED = 0x2;
    u32 hero = 0;
    u32 profession = 0;
    u32 geometryFileId = 0, modelFileId = 0;
    bool isUnlocked = false;
};
constexpr u32 HERO_MSG_SHOW = CTL_FRAME_LIST_ITEM_MSG_SELECTED + 1;  // HeroOffer; to an entry or the preview

class CHeroEntry : public CVnRow {
    enum EChild : i32 { CHILD_NAME, CHILD_COST = 2, CHILD_SELECTION };

    void OnFrameCreate(FrameParam) override {
        CtlTextSetFlags(CreateText(CHILD_NAME, TEXT_EMPTY, CTLTEXT_STYLE_VCENTER, nullptr, UI_COLOR_TEXT),
                        GR_TEXT_HALO);
        CtlTextSetFlags(CreateText(CHILD_COST, TEXT_EMPTY,
                                   CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE | FRAME_STYLE_PARENT_LAYOUT),
                        GR_TEXT_HALO);
        CreateHighlight(CHILD_SELECTION);
    }
    bool OnMsg(u32 msgId, FrameParam msg, void* out) override {
        constexpr u32 TEXT_NAME_AND_PROFESSION = 56262;
        if (msgId != HERO_MSG_SHOW) return CVnRow::OnMsg(msgId, msg, out);
        const auto& offer = *msg.As<const HeroOffer>();
        CtlTextSetCodedText(
            Child(CHILD_NAME),
            TextEncodeIdArgs(TEXT_NAME_AND_PROFESSION,
                             {{TEXT_CODED1, TextEncodeId(offer.GetRow().name)},
                              {TEXT_CODED2, TextEncodeId(ConstCharGetProfessionName(offer.profession))}}));
        CtlTextSetCodedText(Child(CHILD_COST), offer.isUnlocked ? TextEncodeId(VN_TEXT_UNLOCKED)
                                                                : VnTextWithNumber(TEXT_NUMBER, offer.GetRow().cost));
        CtlTextSetColor(Child(CHILD_COST), offer.GetCostColor());
        return true;
    }
    void OnSelect(bool isSelected) override {
        CtlTextSetColor(Child(CHILD_NAME), isSelected ? &UI_COLOR_SELECTED : &UI_COLOR_TEXT);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        Rect4f margins{0, 0, layout.size.width, layout.size.height};
        FrameMarginsInset(VN_GAP, FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT, &margins);
        FrameMarginsLayout(Child(CHILD_COST), FRAME_MARGIN_RIGHT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H,
                           &margins);
        FrameMarginsLayout(Child(CHILD_NAME), VN_PLACE_REST, &margins);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, 2 * FrameGetTextHeight(m_frameId) + VN_GAP};
    }
};

class CHeroPreview : public CVnControl {
    enum EChild : i32 { CHILD_DOLL, CHILD_NAME, CHILD_PROFESSION, CHILD_DESCRIPTION };

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_NAME, UiCtlHeaderTextProc);
        FrameSetTextStyle(CreateText(CHILD_PROFESSION, TEXT_EMPTY, FRAME_STYLE_PARENT_LAYOUT), TEXT_STYLE_HEADER_1);
        CtlViewSetPage(FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_DESCRIPTION, UiCtlViewProc), 0,
                       CtlTextMlProc);
    }
    bool OnMsg(u32 msgId, FrameParam msg, void*) override {
        if (msgId != HERO_MSG_SHOW) return false;
        const auto& offer = *msg.As<const HeroOffer>();
        CreateDoll(offer);
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeId(offer.GetRow().name));
        CtlTextSetCodedText(Child(CHILD_PROFESSION), TextEncodeId(ConstCharGetProfessionName(offer.profession)));
        CtlTextMlSetCodedText(CtlViewGetPage(Child(CHILD_DESCRIPTION)), TextEncodeId(offer.GetRow().description));
        return true;
    }
    void CreateDoll(const HeroOffer& offer) const {
        constexpr DollControl CONTROL{.canRotate = true, .hasCursor = true, .focusMode = 4};
        UiDestroyChild(m_frameId, CHILD_DOLL);
        const FrameId dollId = FrameCreate(m_frameId, DOLL_STYLE_SAME_HEIGHT, CHILD_DOLL, GmDollProc);
        if (offer.modelFileId) {
            const HComposite composite =
                CpsCreateMonsterFromFiles(offer.modelFileId, offer.geometryFileId, {}, nullptr, nullptr);
            FrameSendMsg(dollId, DOLL_MSG_SET_COMPOSITE, &composite);
            HandleCloseSafe(composite);
        } else if (const CharHeroData* const data = CharCliHeroFind(offer.hero)) {  // looks like a player
            FrameSendMsg(dollId, DOLL_MSG_SET_APPEARANCE, data->appearance);
            for (u32 index = 0; index < CHAR_LOOK_PARTS; ++index) {
                const CpsSummary::Item part{data->items[index] & 0xFFFF, data->dyes[index], data->items[index] >> 16};
                if (part.compositeId) FrameSendMsg(dollId, DOLL_MSG_SET_PART, &part);
            }
        }
        FrameSendMsg(dollId, DOLL_MSG_SET_CONTROL, &CONTROL);
        FrameInvalidateLayout(m_frameId);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 DOLL_WIDTH = 96;
        if (const FrameId dollId = Child(CHILD_DOLL)) FrameSetRect(dollId, {}, {DOLL_WIDTH, layout.size.height});
        Rect4f margins{0, 0, layout.size.width, layout.size.height};
        FrameMarginsInset(DOLL_WIDTH + VN_GAP, FRAME_MARGIN_LEFT, &margins);
        FrameMarginsLayout(Child(CHILD_NAME), VN_PLACE_TOP, &margins);
        FrameMarginsLayout(Child(CHILD_PROFESSION), VN_PLACE_TOP, &margins);
        FrameMarginsLayout(Child(CHILD_DESCRIPTION), VN_PLACE_REST, &margins);
    }
};

enum EChild : i32 {
    CHILD_HELP,
    CHILD_BALANCE,
    CHILD_COST,
    CHILD_LIST,
    CHILD_ACCEPT,
    CHILD_EXIT,
    CHILD_NOTICE,
    CHILD_PREVIEW,
};

class CUnlockHeroPage : public CVnPage {
public:
    CUnlockHeroPage()
        : CVnPage({CHAR_TRANSACTION_UNLOCK_HERO, CHILD_ACCEPT, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_NONE}) {}

private:
    static constexpr u32 TEXT_UNLOCK = 35046, TEXT_COST = 54516, TEXT_HELP = 54517, TEXT_IS_UNLOCKED = 54559;

    void OnOpen(const CharTransactionService&) override {
        constexpr u32 LINE = FRAME_STYLE_PARENT_LAYOUT | CTLTEXT_STYLE_RIGHT;
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_HELP, CtlTextMlProc, TextEncodeId(TEXT_HELP));
        CreateText(CHILD_BALANCE, TEXT_EMPTY, LINE, nullptr, UI_COLOR_SELECTED);
        CreateText(CHILD_COST, TEXT_EMPTY, LINE);
        FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, CHILD_PREVIEW, UiCtlProc<CHeroPreview>);
        CreateList(CHILD_LIST);
        CreateButtons(TEXT_UNLOCK);
        Subscribe({UI_MSG_CHAR_STAT_CHANGED, UI_MSG_UNLOCK_HEROES});
        Update();
    }

    const HeroOffer* GetSelected() const {
        const auto found = m_offers.find(VnListGetSelection(Child(CHILD_LIST)));
        return found == m_offers.end() ? nullptr : &found->second;
    }
    void Update() const {
        CtlTextSetCodedText(Child(CHILD_BALANCE), VnTextWithNumber(VN_TEXT_REWARD_POINTS, VnGetRewardPoints()));
        for (const auto& [hero, offer] : m_offers)
            FrameSendMsg(CtlFrameListGetItemFrameId(Child(CHILD_LIST), hero), HERO_MSG_SHOW, &offer);
        const HeroOffer* const offer = GetSelected();
        EnableAccept(offer && !m_isIssued && !offer->isUnlocked && offer->CanAfford());
        FrameShow(Child(CHILD_COST), offer);
        FrameInvalidateLayout(m_frameId);
        if (!offer) return;
        CtlTextSetCodedText(Child(CHILD_COST),
                            offer->isUnlocked ? VnTextWithText(TEXT_IS_UNLOCKED, TextEncodeId(offer->GetRow().name))
                                              : VnTextWithNumber(TEXT_COST, offer->GetRow().cost));
        CtlTextSetColor(Child(CHILD_COST), offer->GetCostColor());
    }

    void OnPageMsg(u32 msgId, FrameParam msg) override {
        if (msgId == UI_MSG_UNLOCK_HEROES) {
            const auto& offers = *msg.As<const UiMsgUnlockHeroes>();
            for (const auto& words : std::span(offers.heroes, offers.count))
                Add(HeroOffer(words));
        }
        if (msgId == UI_MSG_UNLOCK_HEROES || VnIsRewardPointsChange(msgId, msg)) Update();
    }
    void Add(const HeroOffer& offer) {
        if (offer.hero && m_offers.insert_or_assign(offer.hero, offer).second)
            CtlFrameListAddItem(Child(CHILD_LIST), 0, offer.hero, UiCtlProc<CHeroEntry>);
    }
    void OnPageChild(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return;
        if (VnListIsDoubleClick(notify)) return PressAccept();
        if (notify.notifyId != CTL_FRAME_LIST_NOTIFY_SELECT) return;
        FrameSendMsg(Child(CHILD_PREVIEW), HERO_MSG_SHOW, GetSelected());
        Update();
    }
    void OnAccept() override {
        if (Choose(GetSelected()->hero)) m_pendingHero = GetSelected()->hero;
    }
    void OnFailed(u32) override { Update(); }
    void OnDone() override {
        m_offers[m_pendingHero].isUnlocked = true;
        Update();
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 BUTTON_WIDTH = 100, PREVIEW_HEIGHT = 150;
        Rect4f margins{0, 0, layout.size.width, layout.size.height};
        FrameMarginsLayout(Child(CHILD_HELP), VN_PLACE_TOP, &margins);
        FrameMarginsInset(VN_GAP, FRAME_MARGIN_TOP, &margins);
        FrameMarginsLayout(Child(CHILD_BALANCE), VN_PLACE_TOP, &margins);
        PlaceButtons(BUTTON_WIDTH, &margins);
        FrameMarginsLayout(Child(CHILD_COST), VN_PLACE_BOTTOM, &margins);
        FrameMarginsInset(VN_GAP, FRAME_MARGIN_TOP | FRAME_MARGIN_BOTTOM, &margins);
        const bool hasPreview = GetSelected() && margins.top - margins.bottom >= 2 * PREVIEW_HEIGHT;
        FrameShow(Child(CHILD_PREVIEW), hasPreview);
        if (hasPreview) {
            FrameSetRect(Child(CHILD_PREVIEW), {0, margins.top - PREVIEW_HEIGHT}, {layout.size.width, PREVIEW_HEIGHT});
            FrameMarginsInset(PREVIEW_HEIGHT + VN_GAP, FRAME_MARGIN_TOP, &margins);
        }
        FrameMarginsLayout(Child(CHILD_LIST), VN_PLACE_REST, &margins);
    }

    std::map<u32, HeroOffer> m_offers;  // each has its row
    u32 m_pendingHero = 0;
};

}  // namespace

u32 VnUnlockHeroProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUnlockHeroPage>(hdr, msg, out);
}
