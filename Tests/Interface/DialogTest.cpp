#include "Base/Key.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/FrKey.h"
#include "Interface/UiRun.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Dialog/DlgDevSound.h"
#include "Ui/Dialog/DlgDevText.h"
#include "Ui/Dialog/DlgNetCancel.h"

namespace {

class DialogDeathTest : public UiRunDeathTest {};

FrameId s_dialogId;
u32 s_told;

u32 HearProc(const FrameHdr* hdr, const void* msg, void* out) {
    const auto* notify = static_cast<const FrameMsgNotify*>(msg);
    if (hdr->msgId == FRAME_MSG_NOTIFY && notify->notifyId >= FRAME_NOTIFY_EX) s_told = notify->notifyId;
    return FrameDefProc(hdr, msg, out);
}

}  // namespace

TEST_F(DialogDeathTest, TellOfAServerThatTakesItsTime) {
    Play({[] {
              FrameSubclass(s_stageId, HearProc);
              s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_POPUP, 0, DlgNetCancelProc);
          },
          [] {
              EXPECT_FALSE(FrameIsShown(s_dialogId));
              FrameRestartTimer(s_dialogId, 0, 0);  // no need to wait
          },
          [] {
              EXPECT_TRUE(FrameIsShown(s_dialogId));
              EXPECT_TRUE(PictureLooksLike("Interface", "NetCancel", DIMS));
              KeyOnDownEvent({KEY_ESCAPE, 0, 0});
              KeyOnUpEvent({KEY_ESCAPE, 0, 0});
              EXPECT_EQ(s_told, u32{DLG_MSG_NOTIFY_BTN_2});
              EXPECT_TRUE(FrameIsValid(s_dialogId));
          }});
}

TEST_F(DialogDeathTest, HaveRoomForTheirWholeTextInEverySize) {
    std::vector<std::function<void()>> steps;
    for (const i32 size : {0, 1, 2, 3})
        for (const u32 textId : {1244u, 1262u, 1863u, 55111u}) {
            steps.push_back([=] {
                FrameSetResolutionStep(size);
                s_dialogId = UiAsk(s_stageId, 0, DLG_MSG_STYLE_IMAGE_0, TextEncodeId(textId));
            });
            steps.push_back([=] {
                const CtlViewScrollData scroll = CtlViewGetVScrollData(FrameGetChild(s_dialogId, DLG_MSG_CHILD_TEXT));
                EXPECT_EQ(scroll.max, 0u) << textId << " in size " << size;
            });
        }
    Play(steps);
}

TEST_F(DialogDeathTest, ShowAllTextStyles) {
    Play({[] {
              s_dialogId = FrameCreate(s_stageId, 0, 0, DlgDevTextProc);
              TArray<char16_t> text;
              CtlTextGetText(CtlFrameListGetItemFrameId(FrameGetChild(s_dialogId, 0), 1), &text);
              EXPECT_EQ(std::u16string(text.begin()),
                        u"    * Style: BODY (0)\n"
                        u"    * Font: BODY (0)\n"
                        u"    * Effects: 0x10 (Shadow)\n"
                        u"    * Color (RGB): 0xF0F0F0 (240, 240, 240)\n"
                        u"    * Height: 14.0\n\n");
          },
          [] {}, [] { CtlViewSetVScrollPos(FrameGetChild(s_dialogId, 0), 100000); },
          [] { EXPECT_TRUE(PictureLooksLike("Interface", "DevText", DIMS)); }});
}

TEST_F(DialogDeathTest, TuneTheDistanceOfSounds) {
    Play({[] { s_dialogId = FrameCreate(s_stageId, 0, 0, DlgDevSoundProc); },
          [] {
              constexpr i32 UNIT = 10, UNIT_TEXT = 11, MAX_DISTANCE = 13;
              FrameSetFocus(FrameGetChild(s_dialogId, UNIT));
              KeyOnDownEvent({KEY_RIGHT, 0, 0});
              KeyOnUpEvent({KEY_RIGHT, 0, 0});
              const i32 unit = CtlSliderGetValue(FrameGetChild(s_dialogId, UNIT));
              EXPECT_GT(unit, 40);
              const auto getText = [](i32 code) {
                  TArray<char16_t> text;
                  CtlTextGetText(FrameGetChild(s_dialogId, code), &text);
                  return PlatToUtf8(text.begin());
              };
              EXPECT_EQ(getText(UNIT_TEXT), std::to_string(unit) + "'");
              EXPECT_EQ(getText(MAX_DISTANCE), "DefMaxDist: " + std::to_string(unit * 4) + ".00'");
          }});
}
