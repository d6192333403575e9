/*
 * Runs the vendor page on which a guild cape is designed and bought. m_tabard is the design that
 * its parts share: each picker writes its own fields into it on VN_TABARD_MSG_WRITE, the doll
 * shows it, and OnAccept sends it off with the price. Build chooses between the designer and a
 * bare notice by whether the player has a guild, and runs again when that changes. News about rank
 * and gold leads only to a fresh look at the accept button. The button procedure at the end draws
 * the small picture buttons, here and in the pattern picker.
 */
#include "Windows/Vendor/VnGuildTabard.h"

#include "Game/Char/CharCli.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Item/ItemInventory.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Item/GmAgentDoll.h"
#include "Windows/Item/GmGold.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnPage.h"

// The leader of a guild designs its cape on his own figure, and buys it.

namespace {

// One list serves all art buttons. It lives from the registration of their class to its end, not
// with a single button.
HFrameImageList s_buttonImages;

class CTabardPage : public CVnPage {
    enum EChild : i32 {
        CHILD_HELP,
        CHILD_DOLL,
        CHILD_COLORS,
        CHILD_EMBLEMS,
        CHILD_PATTERNS,
        CHILD_ZOOM,
        CHILD_ACCEPT,
        CHILD_RANDOM,
        CHILD_EXIT,
        CHILD_GOLD,
        CHILD_NOTICE,
    };
    // These children understand the VN_TABARD_MSG messages and send VN_TABARD_NOTIFY_CHANGED.
    static constexpr EChild PICKERS[] = {CHILD_COLORS, CHILD_EMBLEMS, CHILD_PATTERNS};

public:
    CTabardPage() : CVnPage({CHAR_TRANSACTION_GUILD_TABARD, CHILD_ACCEPT, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_NONE}) {}

private:
    void OnOpen(const CharTransactionService& offer) override {
        // Kept in a member because OnGuild can build the page again, when the offer is no longer
        // at hand.
        m_price = offer.value;
        Build();
    }
    void Build() {
        // On a second run the old children must go first, as the new ones take the same child
        // codes.
        FrameDestroyChildren(m_frameId);
        m_hasGuild = GuildCliGetPlayerGuild();
        if (m_hasGuild) return BuildDesigner();
        constexpr u32 TEXT_NO_GUILD = 1037;
        AddText(CHILD_HELP, TEXT_NO_GUILD, {.name = u"TxtHelp"});
        CreateButtons(TEXT_ACCEPT, nullptr, u"BtnCancel");
        FrameShow(Child(CHILD_ACCEPT), false);
        FrameSetForm(m_frameId, u"VnGuildTabard-Empty");
    }
    void BuildDesigner() {
        constexpr u32 TEXT_RANDOM = 34, TEXT_HELP = 1027;
        AddText(CHILD_HELP, TEXT_HELP, {.textStyle = TEXT_STYLE_HEADER_2, .name = u"TxtHelp"});
        FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_DOLL, GmAgentDollProc, {}, u"Doll"), -1);
        // Null when there is no cape yet. The pickers then start from their own defaults until
        // Randomize changes them.
        const GuildTabard* const own = GuildCliGetTabard(0);
        FrameCreate(m_frameId, 0, CHILD_COLORS, VnGuildTabardColorProc, own, u"ColorPicker");
        FrameCreate(m_frameId, 0, CHILD_EMBLEMS, VnGuildTabardEmblemProc, own, u"EmblemPicker");
        FrameCreate(m_frameId, 0, CHILD_PATTERNS, VnGuildTabardPatternProc, own, u"PatternPicker");
        FrameSubclass(FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, CHILD_ZOOM, UiCtlBtnProc, {}, u"BtnZoom"),
                      VnArtButtonProc, VN_ART_BUTTON_ZOOM);
        AddButton(CHILD_RANDOM, TEXT_RANDOM, 0, u"BtnRandom");
        CreateButtons(TEXT_ACCEPT, u"BtnAccept", u"BtnCancel");
        FrameSendMsg(FrameCreate(m_frameId, GM_GOLD_STYLE_PRICE, CHILD_GOLD, GmGoldProc, {}, u"Gold"),
                     GM_GOLD_MSG_SET_AMOUNT, m_price);

        Send(CHILD_DOLL, AGENT_DOLL_MSG_SET_AGENT, CharCliAgentGetControlled());
        // ToggleZoom flips the flag before it sends the focus, so false here makes the page open
        // on the cape, also after a rebuild.
        m_isNear = false;
        ToggleZoom();
        // The pickers already got this cape at their creation, so a copy brings m_tabard in line
        // with them. Without a cape, Randomize fills both the pickers and m_tabard.
        if (own) {
            m_tabard = *own;
            ShowDesign();
        } else {
            Randomize();
        }
        FrameSetForm(m_frameId, u"VnGuildTabard-Full");
    }

    void ToggleZoom() {
        m_isNear = !m_isNear;
        const DollFocus focus{m_isNear ? DOLL_FOCUS_CAPE : DOLL_FOCUS_WHOLE, false};
        Send(CHILD_DOLL, AGENT_DOLL_MSG_SET_FOCUS, &focus);
    }
    // The pickers don't notify the page when they are told to randomize, so it has to collect the
    // result itself. Their order doesn't matter, since no two of them write the same field.
    void Randomize() {
        for (const EChild picker : PICKERS)
            Send(picker, VN_TABARD_MSG_RANDOMIZE);
        for (const EChild picker : PICKERS)
            Send(picker, VN_TABARD_MSG_WRITE, &m_tabard);
        ShowDesign();
    }
    void ShowDesign() const {
        Send(CHILD_DOLL, AGENT_DOLL_MSG_SET_EMBLEM, &m_tabard);
        UpdateButton();
    }
    // Must follow every change of design, gold, rank or purchase state, since nothing else here
    // sets the accept button.
    void UpdateButton() const {
        constexpr u32 TEXT_ONLY_LEADER = 62358;
        const GuildTabard* const own = GuildCliGetTabard(0);
        const bool isLeader = GuildCliGetPlayerRank() == GUILD_RANK_LEADER;
        // The exact price is enough: at a price of 2000, 2000 gold will do and 1999 won't. A
        // design equal to the present cape can't be bought, while a guild without a cape may buy
        // any.
        EnableAccept(!m_isIssued && ItemCliGetGold() >= m_price && isLeader && !(own && *own == m_tabard));
        if (isLeader)
            FrameClearTip(Child(CHILD_ACCEPT));
        else
            UiTipSetText(Child(CHILD_ACCEPT), TextEncodeId(TEXT_ONLY_LEADER));
    }

    void OnAccept() override {
        const GuildTabard& t = m_tabard;
        // The parts are matched by position, not by name, so their order here matters. The result
        // goes into m_isIssued before UpdateButton reads it, which keeps the button disabled while
        // a purchase is under way.
        m_isIssued = CharCliGuildSetTabard(
            m_price, {t.background, t.patternColors, t.emblemColors, t.pattern, t.variant, t.emblem, t.flags});
        UpdateButton();
    }
    void OnFailed(u32) override { Update(); }
    void OnDone() override { Close(); }

    // Builds anew only if the guild has come or gone. Otherwise a rebuild would replace the design
    // in progress with the present cape or a random one.
    void OnGuild() {
        if (m_hasGuild != (GuildCliGetPlayerGuild() != 0))
            Build();
        else
            Update();
    }
    // The page without a guild has its accept button hidden, so there is nothing to judge.
    void Update() const {
        if (m_hasGuild) UpdateButton();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_ZOOM && notify.notifyId == CTL_BTN_NOTIFY_CLICK) ToggleZoom();
        if (notify.childCode == CHILD_RANDOM && notify.notifyId == CTL_BTN_NOTIFY_CLICK) Randomize();
        // The notification comes from the picker that changed, so only this one is asked to write
        // and the rest of the design stays as it is.
        if (std::ranges::count(PICKERS, notify.childCode) && notify.notifyId == VN_TABARD_NOTIFY_CHANGED) {
            FrameSendMsg(notify.frameId, VN_TABARD_MSG_WRITE, &m_tabard);
            ShowDesign();
        }
        // The base sees all notifications, including those already handled above.
        CVnPage::OnFrameNotify(notify);
    }

    static constexpr u32 TEXT_ACCEPT = 35;
    u32 m_price = 0;
    bool m_hasGuild = false;
    bool m_isNear = true;
    GuildTabard m_tabard{};

public:
    // Joining or leaving may change the whole page, whereas rank and gold bear on the button
    // alone.
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_GUILD_JOINED, &CTabardPage::OnGuild>(), UiOn<UI_MSG_GUILD_RESET, &CTabardPage::OnGuild>(),
        UiOn<UI_MSG_GUILD_RANK_CHANGED, &CTabardPage::Update>(), UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CTabardPage::Update>(),
        UiOnAll(CVnPage::HANDLERS)};
};

}  // namespace

u32 VnGuildTabardProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTabardPage>(hdr, msg, out);
}

u32 VnArtButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_REGISTER: {
            constexpr u32 FILE_BUTTONS = 409303, BUTTONS = 10;
            // A sheet of 128 by 64 has room for six pictures of 21 across and three down, enough
            // for the ten.
            s_buttonImages = UiCutImages(FILE_BUTTONS, {128, 64}, {21, 21}, BUTTONS);
            return 0;
        }
        case FRAME_MSG_CLASS_UNREGISTER:
            HandleClose(std::exchange(s_buttonImages, {}));
            return 0;
        case FRAME_MSG_DRAW_PART: {  // each picture stands before that of the pushed button
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            // VN_ART_BUTTON_LEFT is 0 and can't be tested as a flag, so it is what remains at the
            // end. For the zoom button this gives 9, and 9 - 1 = 8 while it isn't pushed.
            const u32 pushed = hdr->flags & VN_ART_BUTTON_LEFT_LARGE    ? 1
                               : hdr->flags & VN_ART_BUTTON_RIGHT       ? 5
                               : hdr->flags & VN_ART_BUTTON_RIGHT_LARGE ? 7
                               : hdr->flags & VN_ART_BUTTON_ZOOM        ? 9
                                                                        : 3;
            if (part.part == CTL_BTN_PART_BODY)
                FrameAddImage(hdr->frameId, part.rect, s_buttonImages, pushed - !CtlBtnIsPushed(hdr->frameId),
                              part.layer, part.data.As<HGrModel>());
            return 0;
        }
        // Without insets the picture has the whole button to itself.
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}
