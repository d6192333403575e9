#include "Windows/Vendor/VnPage.h"

#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiError.h"

u32 VnTransactionFailureText(u32 service, u32 reason) {
    constexpr u32 REASON_NAME = 2, TEXT_BAD_ACCOUNT_NAME = 58770, TEXT_BAD_GUILD_NAME = 1033, TEXT_FAILED = 1084;
    constexpr struct {
        u32 reason, text;
    } TEXTS[] = {{1, 58771}, {3, 1083},  {5, 1085},  {6, 1086},  {7, 1088},  {8, 1089},  {9, 1087}, {10, 1055},
                 {11, 1064}, {12, 1035}, {14, 1034}, {15, 1091}, {17, 1090}, {18, 1092}, {19, 1093}};
    if (reason == REASON_NAME && service == CHAR_TRANSACTION_ACCT_NAME_SET) return TEXT_BAD_ACCOUNT_NAME;
    if (reason == REASON_NAME && service == CHAR_TRANSACTION_GUILD_REGISTER) return TEXT_BAD_GUILD_NAME;
    for (const auto& row : TEXTS)
        if (row.reason == reason) return row.text;
    return TEXT_FAILED;
}

void CVnPage::OnFrameCreate(FrameParam createParam) {
    ASSERT(createParam);
    const auto& offer = *createParam.As<const CharTransactionService>();
    ASSERT(offer.service == m_traits.service);
    OnOpen(offer);
}

bool CVnPage::TakeAnswer(u32 service) {
    if (m_unsentFilter) AskForGoods(*m_unsentFilter);
    OnUnlocked();
    return service == m_traits.service && std::exchange(m_isIssued, false);
}

void CVnPage::OnTransactionFailed(const UiMsgTransactionFailed& failure) {
    if (!TakeAnswer(failure.service)) return;
    ShowNotice(GetFailureText(failure.reason));
    OnFailed(failure.reason);
}

void CVnPage::OnTransactionDone(const u32& service) {
    if (!TakeAnswer(service)) return;
    PlaySound();
    OnDone();
}

void CVnPage::OnFrameNotify(const FrameMsgNotify& notify) {
    if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
    if (notify.childCode == m_traits.acceptCode)
        OnAccept();
    else if (notify.childCode == m_traits.exitCode)
        Close();
}

const char16_t* CVnPage::GetFailureText(u32 reason) const {
    return TextEncodeId(VnTransactionFailureText(m_traits.service, reason));
}

void CVnPage::CreateButtons(u32 acceptText, const char16_t* acceptName, const char16_t* exitName) const {
    constexpr u32 STYLES = CTL_BTN_STYLE_NO_BOX;
    FrameCreate(m_frameId, STYLES | FRAME_STYLE_DISABLED, m_traits.acceptCode, UiCtlBtnProc, TextEncodeId(acceptText),
                acceptName);
    FrameCreate(m_frameId, STYLES, m_traits.exitCode, UiCtlBtnProc, TextEncodeId(VN_TEXT_EXIT), exitName);
}

void CVnPage::PlaceButtons(CUiRoom& room, u32 edge) const {
    constexpr f32 WIDTH = 120, HEIGHT = 24, GAP = 4;
    for (const i32 button : {m_traits.exitCode, m_traits.acceptCode}) {
        room.Place(button, edge | FRAME_MARGIN_RIGHT | FRAME_MARGIN_STACK_H, {WIDTH, HEIGHT});
        room.Inset(GAP, FRAME_MARGIN_RIGHT);
    }
    room.EndRow(edge);
    room.Inset(VN_GAP, edge);
}

void CVnPage::PressAccept() const {
    CtlBtnClick(Child(m_traits.acceptCode));
}

bool CVnPage::Transact(const VnGoods& given, const VnGoods& received) {
    if (given.items.size() > CHAR_MAX_TRANSACT_ITEM_COUNT) {
        ShowNotice(TextEncodeId(VN_TEXT_TOO_MANY_STACKS));
        return false;
    }
    if (CharCliTransact(m_traits.service, given.gold, given.items, given.quantities, received.gold, received.items,
                        received.quantities))
        return false;
    return m_isIssued = true;
}

bool CVnPage::Choose(u32 number) {
    if (!CharCliSendDialogChoice(VnChoice(m_traits.service, number))) return false;
    EnableAccept(false);
    return m_isIssued = true;
}

void CVnPage::AskForGoods(u32 filter) {
    m_unsentFilter = filter;
    if (CharCliSendDialogChoice(VnChoice(m_traits.service, filter))) m_unsentFilter.reset();
}

void CVnPage::ShowNotice(const char16_t* codedText) const {
    UiDestroyChild(m_frameId, m_traits.noticeCode);
    UiErrorShowText(m_frameId, m_traits.noticeCode, codedText, false, false);
}

void CVnPage::PlaySound() const {
    if (m_traits.sound) UiPlaySound(m_traits.sound);
}
