/*
 * Lets a player found a guild by giving a name and a tag and paying the offered price. Build makes
 * one of two forms: a guild member sees the name of his guild, anyone else gets the fields, the
 * price and an accept button. The fields sit inside a scrolling view, and CNames passes their
 * notifications on, so that Update can judge the input again. Accepting reads both fields and
 * sends the request. The page closes when the request is done or the player joins a guild, and it
 * is built anew when a member's guild data is reset.
 */
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Item/ItemInventory.h"
#include "Ui/Controls/UiNameCreator.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Item/GmGold.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnPage.h"

// A player without a guild founds one: it needs a name, a tag and some gold.

namespace {

// ---- The fields for name and tag, which scroll ----

class CNames : public CUiCtl {
public:
    enum EChild : i32 { CHILD_NAME, CHILD_TAG, CHILD_NAME_LABEL, CHILD_TAG_LABEL };

private:
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_NAME = 1025, TEXT_TAG = 1026;
        constexpr UiTextLook LABEL{.textStyle = TEXT_STYLE_HEADER_1, .color = UI_COLOR_SELECTED};
        AddText(CHILD_NAME_LABEL, TEXT_NAME, LABEL);
        AddText(CHILD_TAG_LABEL, TEXT_TAG, LABEL);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_NAME, UiNameCreatorProc, NAME_CREATOR_GUILD);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TAG, UiNameCreatorProc, NAME_CREATOR_GUILD_TAG);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Passes on the notification without its parameter or the field it came from, so the page
        // learns that something changed and asks both fields itself.
        if (notify.notifyId >= FRAME_NOTIFY_EX) FrameNotify(m_frameId, notify.notifyId);
    }
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        room.Top(CHILD_NAME_LABEL);
        room.Gap(line / 2);
        room.Top(CHILD_NAME);
        room.Gap(2 * line);
        room.Top(CHILD_TAG_LABEL);
        room.Gap(line / 2);
        room.Top(CHILD_TAG);
    }
};

// ---- The page ----

class CRegisterPage : public CVnPage {
    enum EChild : i32 { CHILD_ACCEPT, CHILD_EXIT, CHILD_NAMES, CHILD_MEMBER, CHILD_GOLD, CHILD_NOTICE };

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;

    CRegisterPage()
        : CVnPage({CHAR_TRANSACTION_GUILD_REGISTER, CHILD_ACCEPT, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_NONE}) {}

private:
    void OnOpen(const CharTransactionService& offer) override {
        m_price = offer.value;
        Build();
    }
    void Build() {
        constexpr u32 TEXT_MEMBER = 1032, TEXT_ACCEPT = 35;
        // Build also runs on an open page, from OnReset, so the children of the former form have
        // to go first.
        FrameDestroyChildren(m_frameId);
        // Any guild number other than 0 makes the player a member. Update and OnReset go by this
        // stored answer and not by the current one.
        m_isMember = GuildCliGetPlayerGuild();
        if (m_isMember) {
            const char16_t* const name = GuildCliGetName(0);
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_MEMBER, CtlTextProc,
                        TextEncodeIdArgs(TEXT_MEMBER, {{TEXT_STR1, name ? name : u""}}));
        } else {
            AddView(CHILD_NAMES, UiCtlProc<CNames>);
            FrameSendMsg(
                FrameCreate(m_frameId, GM_GOLD_STYLE_PRICE | FRAME_STYLE_PARENT_LAYOUT, CHILD_GOLD, GmGoldProc),
                GM_GOLD_MSG_SET_AMOUNT, m_price);
        }
        CreateButtons(TEXT_ACCEPT);
        // The button is made for members too, but they just see the one for leaving.
        FrameShow(Child(CHILD_ACCEPT), !m_isMember);
        // Has to follow CreateButtons, because it sets the state of the accept button.
        Update();
    }

    void OnFrameShow(bool isShown) override {
        // A member's form has no fields that could take the focus.
        if (isShown && !m_isMember) FrameSetFocus(GetField(CNames::CHILD_NAME));
    }
    FrameId GetField(i32 code) const { return FrameGetChild(CtlViewGetPage(Child(CHILD_NAMES)), code); }
    void Update() const {
        // The membership test must stay first: it ends the expression before GetField looks for
        // fields that a member's form doesn't have.
        EnableAccept(!m_isMember && !m_isIssued && ItemCliGetGold() >= m_price &&
                     UiNameCreatorIsValid(GetField(CNames::CHILD_TAG)) &&
                     UiNameCreatorIsValid(GetField(CNames::CHILD_NAME)));
    }

    void OnAccept() override {
        decltype(GuildRecord::tag) tag;
        // The name goes into a member because GetFailureText may need it after the request; the
        // tag is needed just for the call.
        UiNameCreatorGetName(GetField(CNames::CHILD_NAME), m_name, arrsize(m_name));
        UiNameCreatorGetName(GetField(CNames::CHILD_TAG), tag, arrsize(tag));
        m_isIssued = CharCliGuildRegister(m_price, m_name, tag);
        Update();
    }
    void OnFailed(u32) override { Update(); }
    void OnDone() override { Close(); }
    // The text for a name that is taken includes the name. It uses the one that was sent, as the
    // field may hold another by now. Other reasons get the general text.
    const char16_t* GetFailureText(u32 reason) const override {
        constexpr u32 REASON_TAKEN = 14;
        if (reason != REASON_TAKEN) return CVnPage::GetFailureText(reason);
        return TextEncodeIdArgs(VnTransactionFailureText(m_traits.service, reason), {{TEXT_STR1, m_name}});
    }

    // Closes the page however the player came to his guild, since he can't found another.
    void OnJoined() { Close(); }
    void OnReset() {
        // A player who is filling in the fields keeps them; a rebuild would discard what he has
        // typed.
        if (m_isMember) Build();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_NAMES) return CVnPage::OnFrameNotify(notify);
        if (notify.notifyId == NAME_CREATOR_NOTIFY_ESCAPE) return Close();
        // Build creates the fields before the buttons, so once the accept button exists both
        // fields do too and Update can ask them.
        if (notify.notifyId == NAME_CREATOR_NOTIFY_CHANGED && Child(CHILD_ACCEPT))
            Update();  // not while the fields are being made
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_MEMBER);
        PlaceButtons(room);
        room.Bottom(CHILD_GOLD);
        room.Inset(VN_GAP, FRAME_MARGIN_BOTTOM);
        // The fields come last and take the height that the other parts leave; what doesn't fit is
        // reached by scrolling.
        room.Rest(CHILD_NAMES);
    }

    u32 m_price = 0;
    bool m_isMember = false;
    decltype(GuildRecord::name) m_name = {};  // that was sent last

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_GUILD_JOINED, &CRegisterPage::OnJoined>(), UiOn<UI_MSG_GUILD_RESET, &CRegisterPage::OnReset>(),
        UiOn<UI_MSG_ITEM_GOLD_CHANGED, &CRegisterPage::Update>(), UiOnAll(CVnPage::HANDLERS)};
};

}  // namespace

u32 VnGuildRegisterProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CRegisterPage>(hdr, msg, out);
}
