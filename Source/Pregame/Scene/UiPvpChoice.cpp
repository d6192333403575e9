#include "Pregame/Scene/UiPvpChoice.h"

#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MsCli.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCardSelect.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"

namespace {

enum EChild : i32 { CHILD_TITLE = 1, CHILD_CARDS = 2, CHILD_BACK = 3, CHILD_NEXT = 4, CHILD_RESTRICTIONS = 5 };

struct Card {
    u32 fileId;
    u32 captionId;
    u32 restrictionId;  // why the account can't create one
    const char16_t* restrictionName;
    u32 (*getChapters)();  // 0: none
};
constexpr Card s_cards[] = {
    {164471, 380, 384, u"TxtPvmRestrict", MissionCliGetPvmChapterMask},
    {164473, 382, 85988, u"TxtPvpRestrict", MissionCliGetPvpChapterMask},
};

class CPvpChoice : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TITLE = 379;
        FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEY_9, CHILD_BACK, UiCtlBtnProc,
                    TextEncodeId(TEXT_BACK), u"Back");
        FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEYS_ALT, CHILD_NEXT, UiCtlBtnProc,
                    TextEncodeId(TEXT_NEXT), u"Next");
        FrameSetLayer(FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, CHILD_TITLE,
                                  UiCtlBannerTextProc, TextEncodeId(TEXT_TITLE), u"Title"),
                      1);
        constexpr CardSelectParams PARAMS{0.6f, 0.6f, -0.2f, 0, 1, 4};
        const FrameId cardsId = FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_CARDS, UiCardSelectProc, &PARAMS);
        FrameSetLayer(cardsId, -1);
        FrameSetTextStyle(cardsId, 9);
        for (u32 i = 0; i < arrsize(s_cards); ++i)
            AddCard(cardsId, i);
        for (u32 i = 0; i < arrsize(s_cards); ++i)
            if (s_cards[i].getChapters()) {
                UiCardSelectSelect(cardsId, i);
                break;
            }
        FrameSetForm(m_frameId, u"CharCreate-PvpPvm");
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE, 0);  // the pointer begins at no button
        FrameGamepadEnable(m_frameId);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (draw.layers >> FRAME_BACKGROUND_LAYER & 1) UiArtAddBanner(m_frameId, draw.size, FRAME_BACKGROUND_LAYER);
    }

    void OnFrameShow(bool isShown) override {
        if (isShown) UiCardSelectRestart(Child(CHILD_CARDS));
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        constexpr u32 SOUND_CLICK = 175328;
        if (notify.childCode == CHILD_CARDS) return OnCards(notify);
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        UiPlaySound(SOUND_CLICK);
        if (notify.childCode == CHILD_NEXT) Finish();
        if (notify.childCode != CHILD_BACK) return;
        FrameEnable(m_frameId, false);
        FrameNotify(m_frameId, PVP_CHOICE_NOTIFY_BACK);
    }

    static void AddCard(FrameId cardsId, u32 index) {
        const Card& card = s_cards[index];
        const bool isAllowed = card.getChapters();
        constexpr u32 OP = GR_TEXOP_BLEND;
        const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(card.fileId), GR_TEXTURE_ENABLE_MODIFICATION);
        if (!isAllowed) GrTextureAdjustColor(texture, 0, 1, 0, 0.3f, 0.8f);
        const HGrMaterial material =
            GrMaterialCreate(1, &texture, &OP, nullptr, nullptr, nullptr, GR_MATERIAL_NO_HAZE, GR_SORT_PLAIN);
        HandleClose(texture);
        UiCardSelectAdd(cardsId, isAllowed, material);
        HandleClose(material);
        UiCardSelectSetCaption(cardsId, index, 0, TextEncodeId(card.captionId));
    }

    void OnCards(const FrameMsgNotify& notify) {
        if (notify.notifyId == CARD_SELECT_NOTIFY_SELECT && notify.param.As<const CardSelectChoice>()->isActivated)
            return Finish();
        if (notify.notifyId != CARD_SELECT_NOTIFY_HOVER) return;
        const auto& hover = *notify.param.As<const CardSelectHover>();
        if (!s_cards[hover.index].getChapters()) ShowRestriction(hover.index, hover.isHovered);
    }

    void ShowRestriction(u32 index, bool show) {
        constexpr f32 FADE_SECONDS = 0.5f;
        const Card& card = s_cards[index];
        const i32 code = CHILD_RESTRICTIONS + static_cast<i32>(index);
        FrameId id = Child(code);
        if (!show) {
            if (id) FrameFade(id, 1, 0, FADE_SECONDS);
            return;
        }
        const bool isNew = !id;
        if (isNew) {
            id = FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, code, CtlTextProc,
                             TextEncodeId(card.restrictionId), card.restrictionName);
            FrameSubclass(id, UiArtPanelProc);
            FrameSetForm(m_frameId, u"CharCreate-PvpPvm");
        }
        FrameFade(id, 0, 1, FADE_SECONDS, isNew ? FRAME_FADE_FROM_SOURCE : 0);
    }

    // Without a choice there is nothing to go on with.
    void Finish() {
        const u32 card = UiCardSelectGetSelected(Child(CHILD_CARDS));
        if (card < arrsize(s_cards)) FrameNotify(m_frameId, PVP_CHOICE_NOTIFY_DONE, card);
    }
};

}  // namespace

u32 PvpChoiceProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPvpChoice>(hdr, msg, out);
}
