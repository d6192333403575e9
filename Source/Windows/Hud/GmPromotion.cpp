/*
 * Shows one message about a feature that the account may try, as a single text that fills the
 * frame. Creation copies the needed values out of the message and then runs the timer handler by
 * hand, which writes the text and sets itself again for the next second while time is left.
 * GetText chooses the wording by message type and by the feature found on the account. A click on
 * a link in that text opens shop pages for two of the features; for the others it broadcasts a
 * leave confirmation and closes the frame.
 */
#include "Windows/Hud/GmPromotion.h"

#include <algorithm>

#include "Base/Math.h"
#include "Base/Sites.h"
#include "Base/Url.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Account/AcctCli.h"
#include "Game/UiMsg.h"
#include "Net/NetLogin.h"
#include "Text/ConstPromotion.h"
#include "Text/ConstTime.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 TEXT_CURRENT = 83571;
constexpr u32 TEXT_DETAIL = 82406;
constexpr u32 TEXT_LINK_ACCOUNT = 82765, TEXT_LINK_TWO_SHOPS = 82767, TEXT_LINK_SHOP = 91505;

// The lowest feature of the range that the account has wins; PROMOTION_FEATURE_NONE means that it
// has none of them.
u32 FindFeature() {
    constexpr u32 HELD_AS = 11;  // the account has it under a lower number
    for (u32 feature = PROMOTION_FEATURE_FIRST; feature <= PROMOTION_FEATURE_LAST; ++feature)
        if (NetGameClientAccountGetFeature(feature - HELD_AS)) return feature;
    return PROMOTION_FEATURE_NONE;
}

class CPromotion : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        const auto& [type, msg] = *createParam.As<const GmPromotionCreate>();
        if (type > PROMOTION_MSG_REPEAT) ASSERT_SWITCH(type);
        m_type = type;
        m_promotion = msg->promotion;
        // An offer has no countdown: its seconds stay 0, so the timer handler writes the text once
        // and sets no timer.
        if (type != PROMOTION_MSG_OFFER) m_secondsLeft = static_cast<f32>(msg->secondsLeft);
        if (type == PROMOTION_MSG_TIMED) m_endTime = msg->endTime;
        m_isCurrent = type == PROMOTION_MSG_REPEAT && msg->isCurrent;
        // For a promotion that runs now, the account's own value replaces that of the message,
        // unless it is ACCOUNT_PROMOTIONS.
        if (m_isCurrent && AccountCliGetPromotion() != ACCOUNT_PROMOTIONS) m_promotion = AccountCliGetPromotion();
        m_textId = FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE, 0, CtlTextMlProc);
        // Has to come after m_textId is set, as the handler writes into that child.
        OnFrameTimer({});
    }

    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code) return;
        // Stops at 0, since DescribeTime turns this into an unsigned number. With 0.4 left and 1
        // elapsed it becomes 0, the text is written a last time and the timer isn't set again.
        m_secondsLeft = std::max(m_secondsLeft - timer.elapsed, 0.0f);
        CtlTextMlSetCodedText(m_textId, GetText());
        if (m_secondsLeft > 0) FrameSetTimer(m_frameId, 0, 1);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_TEXT_ML_NOTIFY_CLICK) return;
        // PROMOTION_FEATURE_TWO_SHOPS opens both pages, PROMOTION_FEATURE_SHOP just the search.
        if (m_feature == PROMOTION_FEATURE_TWO_SHOPS) UrlOpenA(SITE_RETAILER_HOME);
        if (m_feature == PROMOTION_FEATURE_TWO_SHOPS || m_feature == PROMOTION_FEATURE_SHOP) {
            UrlOpenA(SITE_RETAILER_SEARCH);
            return;
        }
        FrameBroadcastMsg(UI_MSG_LEAVE_CONFIRM, true);
        FrameDestroy(m_frameId);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = FrameMeasure(m_textId, {400, 0}); }

    const char16_t* GetText() const {
        const char16_t* const detail = TextEncodeId(ConstAccountPromotionGetDetailText(m_promotion, m_feature));
        if (m_type == PROMOTION_MSG_OFFER)
            return AddShopLink(Describe(ConstAccountFeatureOfferText(m_feature), detail));
        if (m_isCurrent) return Describe(TEXT_CURRENT, detail);

        const char16_t* const text = DescribeTime();
        // The first feature shows its time alone, without detail or link.
        if (m_feature == PROMOTION_FEATURE_FIRST) return text;
        const char16_t* const withDetail = TextConcatIdArgs(text, TEXT_DETAIL, {{TEXT_CODED1, detail}});
        const char16_t* const withLink = AddShopLink(withDetail);
        // AddShopLink hands back the same pointer when the feature has no shop, so comparing
        // pointers tells whether a link was added. If not, the account link takes its place.
        return withLink != withDetail ? withLink : TextConcatId(withDetail, TEXT_LINK_ACCOUNT);
    }

    const char16_t* DescribeTime() const {
        const u32 seconds = MathRoundToUnsigned(m_secondsLeft);
        if (m_type == PROMOTION_MSG_TIMED)
            return Describe(ConstAccountFeatureTimedText(m_feature),
                            ConstTimeFormatLongDate(TimeSecondsToFileTime(m_endTime)),
                            ConstTimeFormatHoursMinutes(seconds));
        // The unit goes by the unrounded time: 59.7 seconds left are given in seconds, 60 in hours
        // and minutes.
        return Describe(ConstAccountFeatureCountdownText(m_feature),
                        m_secondsLeft < 60 ? ConstTimeFormatSimpleElapsed({TIME_UNIT_SECONDS, seconds})
                                           : ConstTimeFormatHoursMinutes(seconds));
    }

    // All texts here share one argument layout: the promotion's number and name first, then up to
    // two parts from the caller. Callers with one part leave the third as the empty text.
    const char16_t* Describe(u32 textId, const char16_t* second,
                             const char16_t* third = TextEncodeId(TEXT_EMPTY)) const {
        return TextEncodeIdArgs(textId,
                                {{TEXT_NUM1, ConstAccountPromotionGetNumber(m_promotion)},
                                 {TEXT_CODED1, TextEncodeId(ConstAccountPromotionGetNameText(m_promotion, m_feature))},
                                 {TEXT_CODED2, second},
                                 {TEXT_CODED3, third}});
    }

    const char16_t* AddShopLink(const char16_t* text) const {
        if (m_feature != PROMOTION_FEATURE_TWO_SHOPS && m_feature != PROMOTION_FEATURE_SHOP) return text;
        return TextConcatIdArgs(text, m_feature == PROMOTION_FEATURE_SHOP ? TEXT_LINK_SHOP : TEXT_LINK_TWO_SHOPS,
                                {{TEXT_NUM1, ConstAccountFeatureGetLinkNumber(m_feature)}});
    }

    // Looked up once, when the object is made, and so ready before OnFrameCreate first asks for a
    // text.
    const u32 m_feature = FindFeature();
    u32 m_type = 0;
    u32 m_promotion = 0;
    f32 m_secondsLeft = 0;
    u32 m_endTime = 0;
    bool m_isCurrent = false;
    FrameId m_textId = 0;
};

}  // namespace

u32 GmPromotionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPromotion>(hdr, msg, out);
}
