/*
 * Builds the notice for a newly unlocked hero, item, map or skill: a picture beside a header, a
 * name and a description. The message id in the create parameter picks the builder, which adds its
 * own kind of picture and then hands over to the shared code for the texts. The description's
 * decoding sets how long the blurb stays, and thereby lets the base class show it. When it
 * appears, the matching chat line is posted.
 */
#include <algorithm>
#include <string>

#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Account/AcctCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Chat/CommCli.h"
#include "Game/GmText.h"
#include "Game/UiMsg.h"
#include "Graphics/GrMaterial.h"
#include "Text/ConstFont.h"
#include "Text/ConstHero.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiMapPicture.h"
#include "Windows/Core/GmApi.h"
#include "Windows/Hud/GmBlurb.h"
#include "Windows/Hud/GmTransient.h"
#include "Windows/Item/GmDoll.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmSkHelpers.h"

namespace {

struct KindTexts {
    u32 header;
    u32 chatLine;
};
constexpr KindTexts HERO_TEXTS{55785, 55786}, ITEM_TEXTS{1154, 1157}, MAP_TEXTS{1155, 1158}, SKILL_TEXTS{1156, 1159};

constexpr UiSize PICTURE_SIZE{64, 64}, ITEM_PICTURE_SIZE{52, 64};

class CGmUnlockBlurb : public CGmTransient {
    // The values are child codes: the picture is 0, and the texts are 4, 5 and 6.
    enum EChild : i32 { CHILD_PICTURE, CHILD_HEADER = 4, CHILD_NAME, CHILD_DESCRIPTION };

public:
    void OnFrameCreate(FrameParam createParam) override {
        // The create data is used during creation alone. What is needed later is copied into
        // members or passed on to the children.
        const auto [msgId, msg] = *createParam.As<const GmUnlockBlurbCreate>();
        FrameSubclass(m_frameId, UiCtlTipProc);
        switch (msgId) {
            case UI_MSG_UNLOCK_HERO:
                return BuildHero(*msg.As<const CharHeroData>());
            case UI_MSG_UNLOCK_ITEM:
                return BuildItem(*msg.As<const UiMsgUnlockItem>());
            case UI_MSG_UNLOCK_MAP:
                return BuildMap(msg.Value());
            case UI_MSG_UNLOCK_SKILL:
                return BuildSkill(msg.Value());
            default:
                // Whoever creates the blurb must pass one of the four messages above; another id
                // has no builder.
                ASSERT_SWITCH(msgId);
        }
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        constexpr f32 LEAST_SECONDS = 6;
        // Only the description counts, as it is the longest part to read. Until it is decoded the
        // duration stays 0 and the blurb remains transparent even when its turn has come.
        if (notify.childCode != CHILD_DESCRIPTION || notify.notifyId != CTL_TEXT_ML_NOTIFY_DECODED) return;
        TArray<char16_t> text;
        CtlTextMlGetText(notify.frameId, &text);
        // The estimate serves as seconds: 4 is raised to 6, and 9 stays 9.
        SetDuration(std::max(LEAST_SECONDS, GmTextWidthEstimate(text.IsEmpty() ? u"" : text.Data())));
    }

    // The picture takes the upper left, and the texts are stacked with an inset of 8 from it. This
    // relies on m_pictureSize, which BuildTexts sets during creation.
    void Arrange(CUiRoom& room) override {
        room.FitWidth();
        room.TopLeft(CHILD_PICTURE, m_pictureSize);
        room.Inset(8, FRAME_MARGIN_LEFT);
        room.Top(CHILD_HEADER);
        room.Gap(2);
        room.Top(CHILD_NAME);
        room.Gap(8);
        room.Top(CHILD_DESCRIPTION);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        // A dismissed blurb goes at once, without the fade out that the timer would start.
        if (GmTransientIsDismissal(mouse)) FrameDestroy(m_frameId);
    }

private:
    // Posting here and not at creation keeps the chat line in step with the blurb while others are
    // queued before it. A blurb that goes away before its turn posts nothing.
    void OnShow() override {
        CommCliPostCodedText(COMM_SYSTEM, m_chatLine.c_str());
        FrameActivate(m_frameId);
    }

    FrameId AddChild(i32 code, u32 styles, FrameMsgProc proc, FrameParam createParam = {}) const {
        const FrameId id = FrameCreate(m_frameId, styles | UI_STYLE_IN_LAYOUT, code, proc, createParam);
        // Children take no mouse input, so a press on the picture or a text reaches the blurb and
        // can dismiss it.
        FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
        return id;
    }

    void BuildHero(const CharHeroData& hero) {
        const FrameId dollId = AddChild(
            CHILD_PICTURE, DOLL_STYLE_BACKGROUND | DOLL_STYLE_SAME_HEIGHT | DOLL_STYLE_CLEAR_FIRST, GmDollProc);
        // A hero with a model file is built from its files; one without is dressed from the
        // appearance data. The control, tint and focus below apply to either.
        if (hero.modelFileId) {
            const HComposite composite =
                CpsCreateMonsterFromFiles(hero.modelFileId, hero.geometryFileId, {}, nullptr, nullptr);
            FrameSendMsg(dollId, DOLL_MSG_SET_COMPOSITE, &composite);
            // The composite was made here, so its handle is closed here, after the doll has
            // received it.
            HandleClose(composite);
        } else {
            FrameSendMsg(dollId, DOLL_MSG_SET_APPEARANCE, hero.appearance);
        }
        const DollControl still{false, false, DOLL_FOCUS_MODES};
        const DollTint tint{0xFFFFFFFF, true};
        const DollFocus portrait{DOLL_FOCUS_PORTRAIT, true};
        FrameSendMsg(dollId, DOLL_MSG_SET_CONTROL, &still);
        FrameSendMsg(dollId, DOLL_MSG_SET_TINT, &tint);
        FrameSendMsg(dollId, DOLL_MSG_SET_FOCUS, &portrait);
        const HeroRow row = ConstHeroGetData(hero.hero);
        BuildTexts(HERO_TEXTS, TextEncodeId(row.name), TextEncodeId(row.description));
    }

    void BuildItem(const UiMsgUnlockItem& item) {
        const FrameId imageId = AddChild(CHILD_PICTURE, 0, CtlImgProc);
        // Without an icon the image child stays empty but keeps its place, so the texts don't
        // shift.
        if (item.iconFileId) {
            const HGrTexture texture = CpsGetUiTextureById(item.iconFileId);
            const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
            const HGrMaterial material =
                GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, 0);
            // The item picture is narrower than the common square: 52 / 64 = 0.8125 of the
            // texture's width goes with its full height, which keeps the proportions.
            CtlImgSetImage(imageId, material, {ITEM_PICTURE_SIZE.width, ITEM_PICTURE_SIZE.height},
                           {ITEM_PICTURE_SIZE.width / PICTURE_SIZE.width, 1}, {});
            // Both handles are local. They are closed in reverse order, and only after the image
            // has been given the material.
            HandleClose(material);
            HandleClose(texture);
        }
        // A missing name or description becomes an empty string, so the three text children exist
        // in any case and the description can still report its decoding.
        BuildTexts(ITEM_TEXTS, GameShowText(item.name ? item.name : u""),
                   GameShowText(item.description ? item.description : u""), ITEM_PICTURE_SIZE);
    }

    void BuildMap(u32 mapId) {
        AddChild(CHILD_PICTURE, UI_MAP_PICTURE_STYLE_NO_CAPTION, UiMapPictureProc, mapId);
        const MissionRow& map = ConstMissionGetData(mapId);
        BuildTexts(MAP_TEXTS, TextEncodeId(map.name), TextEncodeId(map.description));
    }

    void BuildSkill(u32 skillId) {
        FrameSendMsg(AddChild(CHILD_PICTURE, 0, GmCtlSkImageProc), GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, skillId);
        BuildTexts(SKILL_TEXTS, TextEncodeId(ConstSkillGetData(skillId).name), GmSkGetDescriptionDefault(skillId));
    }

    // Each builder ends with this call. The name is used twice, in its own child and as the
    // argument of the chat line, which is put together now but posted by OnShow.
    void BuildTexts(KindTexts kind, const char16_t* name, const char16_t* description,
                    const UiSize& pictureSize = PICTURE_SIZE) {
        m_pictureSize = pictureSize;
        m_chatLine = TextEncodeIdArgs(kind.chatLine, {{TEXT_CODED1, name}});
        FrameSetTextStyle(AddChild(CHILD_HEADER, 0, CtlTextProc, TextEncodeId(kind.header)), TEXT_STYLE_BANNER_SUB);
        FrameSetTextStyle(AddChild(CHILD_NAME, 0, CtlTextProc, name), TEXT_STYLE_HEADER_2);
        AddChild(CHILD_DESCRIPTION, 0, CtlTextMlProc, description);
    }

    UiSize m_pictureSize;
    // An owned copy, because the line has to last from creation until the blurb's turn comes.
    std::u16string m_chatLine;  // coded
};

}  // namespace

u32 GmUnlockBlurbProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmUnlockBlurb>(hdr, msg, out);
}
