/*
 * Runs the page on which the player unlocks heroes with reward points. Offers arrive as records of
 * nine words; Fill turns them into HeroOffer values, keeps them in m_offers by hero and adds a row
 * for each new one. Update sends the offers to their rows and sets the balance, the cost and the
 * accept button, so it has to follow each change to m_offers. A selection also goes to the
 * preview. Accepting stores the hero in m_pendingHero, and OnDone marks that one as unlocked.
 */
#include <map>

#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharUiMsg.h"
#include "Text/ConstHero.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Windows/Item/GmDoll.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnUnlock.h"

// Unlocking heroes with reward points.

namespace {

struct HeroOffer {
    HeroOffer() = default;
    // Taking the array by reference fixes its length, so a record of another size does not
    // compile. Words 1, 2, 4 and 7 are not used. A profession out of range becomes 0, which keeps
    // the later name lookup within the known ones.
    explicit HeroOffer(const u32 (&words)[9])
        : hero(words[0]),
          profession(words[3] < CHAR_PROFESSIONS ? words[3] : 0),
          geometryFileId(words[5]),
          modelFileId(words[6]),
          isUnlocked(words[8] & FLAG_UNLOCKED) {}

    HeroRow GetRow() const { return ConstHeroGetData(hero); }
    const char16_t* GetProfession() const {
        const CharHeroData* const data = CharCliHeroFind(hero);
        // Without data for the hero the male form is used.
        return TextConcatId(TextEncodeId(ConstCharGetProfessionName(profession)),
                            data && data->isFemale ? TEXT_FEMALE : TEXT_MALE);
    }
    bool CanAfford() const { return VnGetRewardPoints() >= GetRow().cost; }
    const GrColor* GetCostColor() const {
        // Being unlocked is tested first, so such a hero looks disabled whatever the balance is.
        // Only for the others does the colour tell whether the points suffice.
        return isUnlocked ? &UI_COLOR_DISABLED : CanAfford() ? &UI_COLOR_TEXT : &VN_COLOR_LACKING;
    }

    static constexpr u32 FLAG_UNLOCKED = 0x2;
    // 0 stands for no hero, and Add passes over such an offer.
    u32 hero = 0;
    u32 profession = 0;
    u32 geometryFileId = 0, modelFileId = 0;
    bool isUnlocked = false;
};
constexpr u32 HERO_MSG_SHOW = UI_ROW_MSG_EX;  // HeroOffer; to an entry or the preview

class CHeroEntry : public CUiRow {
    enum EChild : i32 { CHILD_NAME, CHILD_COST = 2 };

    void OnFrameCreate(FrameParam) override {
        AddText(CHILD_NAME, TEXT_EMPTY,
                {.color = UI_COLOR_TEXT, .textFlags = GR_TEXT_HALO, .styles = CTLTEXT_STYLE_VCENTER});
        AddText(CHILD_COST, TEXT_EMPTY,
                {.textFlags = GR_TEXT_HALO, .styles = CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE});
    }
    // Only sets texts and a colour, so it can run any number of times for one row; Update relies
    // on that. The colour of the name is left alone because it shows the selection.
    void ShowHero(const HeroOffer& offer) {
        constexpr u32 TEXT_NAME_AND_PROFESSION = 56262;
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeIdArgs(TEXT_NAME_AND_PROFESSION,
                                                                {{TEXT_CODED1, TextEncodeId(offer.GetRow().name)},
                                                                 {TEXT_CODED2, offer.GetProfession()}}));
        CtlTextSetCodedText(Child(CHILD_COST), offer.isUnlocked ? TextEncodeId(VN_TEXT_UNLOCKED)
                                                                : VnTextWithNumber(TEXT_NUMBER, offer.GetRow().cost));
        CtlTextSetColor(Child(CHILD_COST), offer.GetCostColor());
    }
    void OnSelect() override { CtlTextSetColor(Child(CHILD_NAME), IsSelected() ? &UI_COLOR_SELECTED : &UI_COLOR_TEXT); }
    // The cost takes its place at the right first and the name gets what is left. The other way
    // round nothing would remain for the cost.
    void Arrange(CUiRoom& room) override {
        room.Inset(VN_GAP, UI_EDGES_H);
        room.Right(CHILD_COST);
        room.Rest(CHILD_NAME);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, 2 * FrameGetTextHeight(m_frameId) + VN_GAP};
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<HERO_MSG_SHOW, &CHeroEntry::ShowHero>()};
};

class CHeroPreview : public CUiCtl {
    enum EChild : i32 { CHILD_DOLL, CHILD_NAME, CHILD_PROFESSION, CHILD_DESCRIPTION };

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_NAME, UiCtlHeaderTextProc);
        AddText(CHILD_PROFESSION, TEXT_EMPTY, {.textStyle = TEXT_STYLE_HEADER_1});
        AddView(CHILD_DESCRIPTION, CtlTextMlProc);
    }
    void ShowHero(const HeroOffer& offer) {
        // The doll depends on the whole offer and is made anew, while the texts below are just
        // replaced in controls that stay.
        CreateDoll(offer);
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeId(offer.GetRow().name));
        CtlTextSetCodedText(Child(CHILD_PROFESSION), offer.GetProfession());
        CtlTextMlSetCodedText(CtlViewGetPage(Child(CHILD_DESCRIPTION)), TextEncodeId(offer.GetRow().description));
    }
    // Destroying the old doll first frees its child code and keeps parts of the last hero from
    // carrying over. An offer with a model file is shown as that model; otherwise the look comes
    // from the client's data for the hero. If there is neither, the doll gets no look but still
    // its control settings.
    void CreateDoll(const HeroOffer& offer) const {
        constexpr DollControl CONTROL{.canRotate = true, .hasCursor = true, .focusMode = 4};
        UiDestroyChild(m_frameId, CHILD_DOLL);
        const FrameId dollId = FrameCreate(m_frameId, DOLL_STYLE_SAME_HEIGHT, CHILD_DOLL, GmDollProc);
        if (offer.modelFileId) {
            const HComposite composite =
                CpsCreateMonsterFromFiles(offer.modelFileId, offer.geometryFileId, {}, nullptr, nullptr);
            FrameSendMsg(dollId, DOLL_MSG_SET_COMPOSITE, &composite);
            // The composite was created here, so its handle is closed here, and not before the
            // doll has had the message that points to it.
            HandleCloseSafe(composite);
        } else if (const CharHeroData* const data = CharCliHeroFind(offer.hero)) {  // looks like a player
            FrameSendMsg(dollId, DOLL_MSG_SET_APPEARANCE, data->appearance);
            for (u32 index = 0; index < CHAR_LOOK_PARTS; ++index) {
                // An item word holds two values: the lower 16 bits go into the first field, the
                // upper 16 into the third. For example, 0x00030125 gives 0x125 and 3. A part
                // without a compositeId is skipped.
                const CpsSummary::Item part{data->items[index] & 0xFFFF, data->dyes[index], data->items[index] >> 16};
                if (part.compositeId) FrameSendMsg(dollId, DOLL_MSG_SET_PART, &part);
            }
        }
        FrameSendMsg(dollId, DOLL_MSG_SET_CONTROL, &CONTROL);
        // The new doll has no place until the layout is done again.
        FrameInvalidateLayout(m_frameId);
    }
    void Arrange(CUiRoom& room) override {
        constexpr f32 DOLL_WIDTH = 96;
        room.Place(CHILD_DOLL, FRAME_MARGIN_LEFT | FRAME_MARGIN_FILL_V, {.width = DOLL_WIDTH});
        // Keeps the three texts clear of the doll, which fills the left edge over the full height.
        room.Inset(DOLL_WIDTH + VN_GAP, FRAME_MARGIN_LEFT);
        room.Top(CHILD_NAME);
        room.Top(CHILD_PROFESSION);
        room.Rest(CHILD_DESCRIPTION);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<HERO_MSG_SHOW, &CHeroPreview::ShowHero>()};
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
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_HELP, CtlTextMlProc, TextEncodeId(TEXT_HELP));
        AddText(CHILD_BALANCE, TEXT_EMPTY, {.color = UI_COLOR_SELECTED, .styles = CTLTEXT_STYLE_RIGHT});
        AddText(CHILD_COST, TEXT_EMPTY, {.styles = CTLTEXT_STYLE_RIGHT});
        // Starts hidden; Arrange shows it once a hero is selected and there is enough height.
        FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, CHILD_PREVIEW, UiCtlProc<CHeroPreview>);
        AddList(CHILD_LIST);
        CreateButtons(TEXT_UNLOCK);
        Update();
    }

    // Null if the selection is not among the offers, as when nothing is selected. The pointer
    // leads into the map and survives later insertions, because std::map does not move its
    // elements.
    const HeroOffer* GetSelected() const {
        const auto found = m_offers.find(VnListGetSelection(Child(CHILD_LIST)));
        return found == m_offers.end() ? nullptr : &found->second;
    }
    void Update() const {
        CtlTextSetCodedText(Child(CHILD_BALANCE), VnTextWithNumber(VN_TEXT_REWARD_POINTS, VnGetRewardPoints()));
        // All rows are told, not just the selected one, since a new balance can change the colour
        // of each cost.
        for (const auto& [hero, offer] : m_offers)
            FrameSendMsg(CtlFrameListGetItemFrameId(Child(CHILD_LIST), hero), HERO_MSG_SHOW, &offer);
        const HeroOffer* const offer = GetSelected();
        // The offer is tested first because the later conditions read from it. The button needs a
        // selected hero that is still locked and affordable, and no request under way.
        EnableAccept(offer && !m_isIssued && !offer->isUnlocked && offer->CanAfford());
        FrameShow(Child(CHILD_COST), offer);
        FrameInvalidateLayout(m_frameId);
        // The cost has been hidden by now if nothing is selected, and the rest needs an offer.
        if (!offer) return;
        CtlTextSetCodedText(Child(CHILD_COST),
                            offer->isUnlocked ? VnTextWithText(TEXT_IS_UNLOCKED, TextEncodeId(offer->GetRow().name))
                                              : VnTextWithNumber(TEXT_COST, offer->GetRow().cost));
        CtlTextSetColor(Child(CHILD_COST), offer->GetCostColor());
    }

    void OnStat(u32 stat) {
        // The balance and the colours of the costs depend on this one stat, so changes to others
        // are ignored.
        if (stat == CHAR_STAT_FACTION_2) Update();
    }
    void Fill(const UiMsgUnlockHeroes& offers) {
        for (const auto& words : std::span(offers.heroes, offers.count))
            Add(HeroOffer(words));
        // Once for the whole batch: rows just added stay empty until this sends them their offers.
        Update();
    }
    void Add(const HeroOffer& offer) {
        // The second part of the result is true only for a new key, so a hero that comes again
        // replaces his offer without getting another row. Heroes 5, 7 and 5 give two rows, and 5
        // keeps the later offer.
        if (offer.hero && m_offers.insert_or_assign(offer.hero, offer).second)
            CtlFrameListAddItem(Child(CHILD_LIST), 0, offer.hero, UiCtlProc<CHeroEntry>);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return CVnPage::OnFrameNotify(notify);
        // Activating a row counts as pressing the accept button.
        if (UiRowIsActivated(notify)) return PressAccept();
        if (notify.notifyId != CTL_FRAME_LIST_NOTIFY_SELECT) return;
        // The preview is fed only here. It shows neither the cost nor whether the hero is
        // unlocked, so Update need not reach it.
        Send(CHILD_PREVIEW, HERO_MSG_SHOW, GetSelected());
        Update();
    }
    void OnAccept() override {
        // Needs a selection, without which Update keeps the button disabled. The hero is stored
        // only if Choose succeeds, so a refused attempt leaves m_pendingHero as it was.
        if (Choose(GetSelected()->hero)) m_pendingHero = GetSelected()->hero;
    }
    void OnFailed(u32) override { Update(); }
    void OnDone() override {
        // Goes by the stored hero, because the selection may have moved on since the request.
        // Setting the flag here lets the row change without waiting for a new record.
        m_offers[m_pendingHero].isUnlocked = true;
        Update();
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 PREVIEW_HEIGHT = 150;
        room.Top(CHILD_HELP);
        room.Gap(VN_GAP);
        room.Top(CHILD_BALANCE);
        PlaceButtons(room);
        room.Bottom(CHILD_COST);
        room.Inset(VN_GAP, UI_EDGES_V);
        // At least 300 must be left for a preview of 150, so the list keeps 150 less the gap. In a
        // lower window the preview goes and the list gets everything.
        const bool hasPreview = GetSelected() && room.GetRect().Height() >= 2 * PREVIEW_HEIGHT;
        FrameShow(Child(CHILD_PREVIEW), hasPreview);
        if (hasPreview) {
            room.Top(CHILD_PREVIEW, {.height = PREVIEW_HEIGHT});
            room.Gap(VN_GAP);
        }
        room.Rest(CHILD_LIST);
    }

    std::map<u32, HeroOffer> m_offers;  // each has its row
    u32 m_pendingHero = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_UNLOCK_HEROES, &CUnlockHeroPage::Fill>(),
                                             UiOn<UI_MSG_CHAR_STAT_CHANGED, &CUnlockHeroPage::OnStat>(),
                                             UiOnAll(CVnPage::HANDLERS)};
};

}  // namespace

u32 VnUnlockHeroProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUnlockHeroPage>(hdr, msg, out);
}
