#include "Frame/Controls/CtlTextSelectable.h"
#include "Frame/FrInternal.h"
#include "Game/UiMsg.h"
#include "Interface/Hands.h"
#include "Interface/UiRun.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlAnimSelection.h"
#include "Ui/Controls/UiCtlHint.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlTipBtn.h"
#include "Ui/Controls/UiCtlWebLink.h"
#include "Ui/Core/UiIcon.h"

namespace {

class SmallControlsDeathTest : public UiRunDeathTest {};

std::string s_address;
u32 s_clicks;
HFrameImageList s_icons;

u32 HostProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == UI_MSG_OPEN_URL) s_address = static_cast<const char*>(msg);
    if (hdr->msgId == FRAME_MSG_NOTIFY)
        s_clicks += static_cast<const FrameMsgNotify*>(msg)->notifyId == CTL_BTN_NOTIFY_CLICK;
    if (hdr->msgId == FRAME_MSG_DRAW && s_icons && static_cast<const FrameMsgDraw*>(msg)->layers & 1) {
        for (u32 i = 0; i < 5; ++i) {
            const f32 x = 20 + 60 * static_cast<f32>(i);
            FrameAddImage(hdr->frameId, {x, 200, x + 56, 256}, s_icons, i, 0);
        }
    }
    return FrameDefProc(hdr, msg, out);
}

FrameId MakeHost() {
    const FrameId hostId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, HostProc);
    FrameSubscribeMsg(hostId, UI_MSG_OPEN_URL);
    return hostId;
}

}  // namespace

TEST_F(SmallControlsDeathTest, AWebLinkOpensThePageOfItsThing) {
    Play({[] {
        const FrameId linkId = FrameCreate(MakeHost(), 0, 0, UiCtlWebLinkProc);
        const UiWebLinkMap outpost{1, 0}, land{1, 1};
        const struct {
            u32 msgId;
            FrameParam thing;
            const char* page;
        } cases[] = {{UI_WEB_LINK_MSG_SET_SKILL, 7, "Skill_7"},
                     {UI_WEB_LINK_MSG_SET_MAP, &outpost, "Outpost_1"},
                     {UI_WEB_LINK_MSG_SET_MAP, &land, "Explorable_1"},
                     {UI_WEB_LINK_MSG_SET_GUILD, u"A&B", "A%26B"}};
        for (const auto& test : cases) {
            FrameSendMsg(linkId, test.msgId, test.thing);
            FrameSendMsg(FrameGetChild(linkId, 0), FRAME_MSG_EX);  // a click
            EXPECT_TRUE(s_address.ends_with(test.page)) << s_address;
        }
    }});
}

TEST_F(SmallControlsDeathTest, ButtonsTakeTheClicksThatAreTheirs) {
    static FrameId s_slantId;
    Play({[] {
              const FrameId hostId = MakeHost();
              const FrameParam caption = TextEncodeId(TEXT_OK);
              CtlBtnClick(FrameCreate(hostId, 0, 0, UiCtlTipBtnProc, &caption));
              EXPECT_EQ(s_clicks, 1u);
              s_slantId = FrameCreate(hostId, 0, 1, UiCtlSlantBtnProc);
              FrameSetRect(s_slantId, {200, 200}, {40, 40});
          },
          [] {
              u32 element;
              EXPECT_EQ(FrameHitTest({210, 230}, FRAME_MOUSE_LEFT, &element), s_slantId);
              EXPECT_NE(FrameHitTest({230, 210}, FRAME_MOUSE_LEFT, &element), s_slantId);
          }});
}

TEST_F(SmallControlsDeathTest, ARowLightsUpWhereItCanBeChosen) {
    static FrameId s_rowId;
    static const auto isLit = [] { return !FrameContentGetLayer(FrameFromId(s_rowId), FRAME_IMAGE_LAYER).empty(); };
    Play({[] {
              s_rowId = FrameCreate(MakeHost(), 0, 0, UiCtlSelectableTextProc, TextEncodeId(TEXT_OK));
              FrameSetRect(s_rowId, {200, 200}, {100, 20});
          },
          [] { PointAt(GetMiddle(s_rowId)); },
          [] {
              EXPECT_TRUE(isLit());
              CtlTextSelectableSetSelectable(s_rowId, false);
          },
          [] { EXPECT_FALSE(isLit()); }});
}

TEST_F(SmallControlsDeathTest, IconsAreFramedMarkedAndGrayed) {
    static FrameId s_ringId;
    Play({[] {
              s_icons = UiIconCreateImageList(5, false);
              for (const u32 flags : {0x0, 0x1, 0x4, 0x18})
                  UiIconSetSkill(s_icons, FrameImageListAllocIndex(s_icons), 1, flags);
              UiIconSetSkill(s_icons, FrameImageListAllocIndex(s_icons), 0, 0);
              const FrameId hostId = MakeHost(), hintId = FrameCreate(hostId, 0, 0, nullptr);
              FrameSubclass(hintId, UiCtlHintProc, UI_HINT_CLOSE | UI_HINT_WARNING);
              FrameSetRect(hintId, {20, 100}, {200, 80});
              s_ringId = FrameCreate(hostId, 0, 1, UiCtlAnimSelectionProc);
              FrameSetRect(s_ringId, {240, 100}, {77, 77});
          },
          [] {}, [] {}, [] {},
          [] {
              EXPECT_TRUE(PictureLooksLike("Interface", "Icons", DIMS));
              HandleClose(std::exchange(s_icons, {}));
          }});
}
