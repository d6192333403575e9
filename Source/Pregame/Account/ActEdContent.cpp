/*
 * Fills a page with two lists from the access bits, rights and features that the network client
 * reports for the account. Constant tables pair each bit or feature with a text; the rows that
 * apply become text items, campaigns in the first list and all the rest in the second. The lists
 * have to exist before the tables are walked, and whether the second one needs its line for
 * "nothing" can only be told after the last table. The account is read once, while the page is
 * created.
 */
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Pregame/Account/ActWizard.h"
#include "Text/ConstFont.h"
#include "Text/ConstStore.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"

// What the account holds: its campaigns, and everything else.

namespace {

// A row counts when its access, rights and territories conditions all hold; one left at 0 holds by
// itself. chapter is no condition, it only picks the name put into the text.
struct Content {
    u32 textId;
    u64 access = 0;       // any of these bits; 0: whatever they are
    u64 rights = 0;       // the same
    u32 territories = 0;  // bit n: home territory n; 0: everywhere
    u32 chapter = 0;      // named in the text
};
// An account whose access value is 5 (bits 0 and 2) gets the rows 91 and 51763. The fourth
// campaign is looked up in the rights instead, at bit 17.
constexpr Content s_campaigns[] = {
    {.textId = 91, .access = 1 << 0, .chapter = 1},
    {.textId = 92, .access = 1 << 1, .chapter = 2},
    {.textId = 51763, .access = 1 << 2, .chapter = 3},
    {.textId = 57877, .rights = 1 << 17, .chapter = 4},
};
// A mask with a single bit, not a territory number, so further territories can be joined to it
// with |.
constexpr u32 KOREA = 1 << TERRITORY_KOREA;
constexpr Content s_others[] = {
    {.textId = 112, .rights = 1 << 6},
    {.textId = 119, .rights = 1 << 0},
    {.textId = 114, .rights = 1 << 1},
    {.textId = 96, .rights = 1 << 2},
    {.textId = 94, .rights = 1 << 3},
    {.textId = 97, .rights = 1 << 4},
    {.textId = 98, .rights = 1 << 5},
    {.textId = 118, .rights = 1 << 7, .territories = KOREA},
    {.textId = 117, .rights = 1 << 8, .territories = KOREA},
    {.textId = 93, .rights = 1 << 9, .territories = KOREA},
};

// A row with textId 0 must name an entry, since its name is then looked up in the store. The
// default STORE_ENTRIES is not looked up as long as textId is set.
struct Feature {
    u32 feature;
    u32 textId;  // 0: it is called as in the store
    u32 entry = STORE_ENTRIES;
    bool isCounted = true;
};
// Features may share a text, as 2 and 44 do. An account with both gets two lines of the same name,
// because counts are not added up.
constexpr Feature s_features[] = {{1, 0, STORE_CHARACTER_SLOT},
                                  {2, 2074},
                                  {3, 2075},
                                  {4, 2077},
                                  {5, 2076},
                                  {28, 0, STORE_SKILLS, false},
                                  {36, 78987},
                                  {44, 2074},
                                  {45, 2075},
                                  {89, 0, STORE_RENAME},
                                  {90, 0, STORE_STORAGE_PANE},
                                  {91, 0, STORE_MAKEOVER},
                                  {92, 0, STORE_FULL_MAKEOVER},
                                  {118, 0, STORE_MERCENARY}};

bool Applies(const Content& content) {
    const i32 territory = NetGameClientGetHomeTerritory();
    // The range is tested first because shifting by a negative or too large number is undefined.
    // >> binds tighter than &, so the last part reads the one bit of the home territory.
    const bool isHere = territory >= 0 && territory < TERRITORIES && content.territories >> territory & 1;
    return (!content.territories || isHere) && (!content.access || content.access & NetGameClientAccountGetAccess(1)) &&
           (!content.rights || content.rights & NetGameClientAccountGetRights(1));
}

// Makes a list item a text control by naming CtlTextProc as its base; what is not answered here
// goes on through FrameDefProc. The style is joined with |=, so styles the item already has stay.
u32 ItemProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = CtlTextProc;
            *create.styles |= CTLTEXT_STYLE_SINGLE_LINE;
            return 0;
        }
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {3, 3, 3, 3};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

class CActEdContent : public CUiCtl {
    enum EChild : i32 { CHILD_TEXT_MAJOR = 0, CHILD_LIST_MAJOR = 1, CHILD_TEXT_MINOR = 2, CHILD_LIST_MINOR = 3 };

    void OnFrameCreate(FrameParam) override {
        ActAddText(m_frameId, CHILD_TEXT_MAJOR, 126, u"TextMajor", 0, TEXT_STYLE_HEADER_2);
        ActAddText(m_frameId, CHILD_TEXT_MINOR, 127, u"TextMinor", 0, TEXT_STYLE_HEADER_2);
        const FrameId majorId = MakeList(CHILD_LIST_MAJOR, u"ListMajor");
        const FrameId minorId = MakeList(CHILD_LIST_MINOR, u"ListMinor");
        FrameSubclass(m_frameId, ActIllustrationProc, ACT_ILLUSTRATION_OTHER);
        FrameSetForm(m_frameId, u"ActEdContent");

        for (const Content& content : s_campaigns)
            AddContent(majorId, content);
        for (const Content& content : s_others)
            AddContent(minorId, content);
        for (const Feature& feature : s_features) {
            constexpr u32 TEXT_COUNTED = 120;
            const u32 count = NetGameClientAccountGetFeature(feature.feature);
            // A count of 0 gives no line. With a count of 2, feature 36 becomes text 120 filled
            // with 2 and the name from text 78987; feature 28 shows its bare name whatever the
            // count.
            if (!count) continue;
            const u32 nameId = feature.textId ? feature.textId : ConstStoreGetEntry(feature.entry).nameText;
            Add(minorId, feature.isCounted
                             ? TextEncodeIdArgs(TEXT_COUNTED, {{TEXT_NUM1, count}, {TEXT_CODED1, TextEncodeId(nameId)}})
                             : TextEncodeId(nameId));
        }
        constexpr u32 TEXT_NOTHING = 124;
        // Asked after both loops that fill this list; any earlier, the line could stand above real
        // items. The campaign list gets no such line and may stay empty.
        if (CtlFrameListIsEmpty(minorId)) Add(minorId, TextEncodeId(TEXT_NOTHING));
    }
    // The id returned is that of the scrolling view, and items are added through it. The create
    // data lives on the stack, so FrameCreate has to be done with it when it returns.
    FrameId MakeList(i32 code, const char16_t* name) const {
        const CtlViewChildCreate list{0, CtlFrameListProc, {}};
        const FrameId id = FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, code, UiCtlViewProc, &list, name);
        FrameSubclass(id, UiCtlPanelProc, UI_PANEL_DARK);
        return id;
    }
    void AddContent(FrameId listId, const Content& content) {
        if (Applies(content))
            Add(listId,
                TextEncodeIdArgs(content.textId, {{TEXT_CODED1, TextEncodeId(TEXT_CHAPTERS + content.chapter)}}));
    }
    void Add(FrameId listId, const char16_t* codedText) {
        CtlFrameListAddItem(listId, 0, m_items++, ItemProc, codedText);
    }

    // Runs on across both lists: after two campaigns with the numbers 0 and 1, the first item of
    // the other list gets 2.
    u32 m_items = 0;
};

}  // namespace

u32 ActEdContentProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CActEdContent>(hdr, msg, out);
}
