#pragma once
#include <optional>

#include "Frame/Controls/CtlBtn.h"
#include "Game/Char/CharCliService.h"
#include "Windows/Vendor/VnParts.h"

// A page of the vendor window. It has a button that deals and one that leaves, and hears what the server says to its
// transaction: a failure is shown in a box, a success has a sound.

constexpr u32 VN_PAGE_MSG_REFRESH = FRAME_MSG_EX;      // another tab has been chosen
constexpr u32 VN_PAGE_NOTIFY_CLOSE = FRAME_NOTIFY_EX;  // the whole window

enum EVnSound : u32 {
    VN_SOUND_NONE = 0,
    VN_SOUND_BOUGHT = 144759,
    VN_SOUND_MADE = 144760,
    VN_SOUND_SOLD = 144761,
    VN_SOUND_CUSTOMIZED = 144762,
};

u32 VnTransactionFailureText(u32 service, u32 reason);  // a string id

struct VnPageTraits {
    u32 service;
    i32 acceptCode, exitCode, noticeCode;
    EVnSound sound;
};

struct VnGoods {  // one side of a transaction
    u32 gold = 0;
    std::span<const u32> items = {};
    std::span<const u32> quantities = {};  // none: whole stacks
};

class CVnPage : public CUiCtl {
protected:
    explicit CVnPage(const VnPageTraits& traits) : m_traits(traits) {}

    virtual void OnOpen(const CharTransactionService& offer) = 0;
    virtual void OnAccept() = 0;
    virtual const char16_t* GetFailureText(u32 reason) const;  // coded
    virtual void OnFailed(u32 /*reason*/) {}  // these two only while it is issued, which it no longer is then
    virtual void OnDone() {}
    virtual void OnUnlocked() {}  // some transaction has ended: what is asked goes out again
    void OnFrameNotify(const FrameMsgNotify& notify) override;  // of its two buttons
    void OnFrameMeasure(const FrameMsgMeasure&) override {}     // the window has a size of its own

    void CreateButtons(u32 acceptText, const char16_t* acceptName = nullptr,
                       const char16_t* exitName = u"BtnExit") const;
    void PlaceButtons(CUiRoom& room, u32 edge = FRAME_MARGIN_BOTTOM) const;  // on the right
    void EnableAccept(bool enable) const { Enable(m_traits.acceptCode, enable); }
    void PressAccept() const;  // if it is enabled

    bool Transact(const VnGoods& given, const VnGoods& received);  // false: another one waits for its answer
    bool Choose(u32 number);                                       // the same for one that is a choice of the talk
    void AskForGoods(u32 filter);                                  // as soon as no transaction waits
    void ShowNotice(const char16_t* codedText) const;
    void PlaySound() const;
    void Close() const { FrameNotify(m_frameId, VN_PAGE_NOTIFY_CLOSE); }

    const VnPageTraits m_traits;
    bool m_isIssued = false;

private:
    void OnFrameCreate(FrameParam createParam) final;
    void OnTransactionFailed(const UiMsgTransactionFailed& failure);
    void OnTransactionDone(const u32& service);
    bool TakeAnswer(u32 service);  // false: it isn't for this page

    std::optional<u32> m_unsentFilter;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_TRANSACTION_FAILED, &CVnPage::OnTransactionFailed>(),
                                             UiOn<UI_MSG_CHAR_TRANSACTION_DONE, &CVnPage::OnTransactionDone>()};
};

constexpr u32 VnChoice(u32 service, u32 number) {  // for CharCliSendDialogChoice
    return service << 24 | (number & 0xFFFFFF);
}
