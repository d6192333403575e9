#include "Base/Key.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/FrKey.h"
#include "Game/UiMsg.h"
#include "Interface/Hands.h"
#include "Interface/UiRun.h"
#include "Map/MapApi.h"
#include "Pregame/Options/DlgOptions.h"
#include "Pregame/Options/DlgTimeout.h"
#include "Sound/SndMain.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPlace.h"
#include "Ui/Core/UiLanguage.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"

namespace {

enum EPage : i32 { PAGE_GENERAL, PAGE_GRAPHICS, PAGE_AUDIO, PAGE_KEYS };

constexpr i32 CHILD_PAGES = 1;

FrameId s_optionsId;

void OpenWith(u32 styles) {
    s_optionsId = FrameCreate(s_stageId, FRAME_STYLE_POPUP | styles, 0, DlgOptionsProc, {}, u"Options");
    FrameSubclass(s_optionsId, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT);
    FrameSetTitle(s_optionsId, TextEncodeId(1345));
    FrameSetForm(s_stageId, u"UiOptions");
}
void Open() {
    OpenWith(0);
}
void Select(i32 page) {
    CtlPageSelectPage(FrameGetChild(s_optionsId, CHILD_PAGES), page);
}
FrameId Child(i32 page, i32 code) {
    FrameId id = CtlPageGetPageFrame(FrameGetChild(s_optionsId, CHILD_PAGES), page);
    if (page != PAGE_KEYS) id = FrameGetChild(CtlViewGetPage(id), 0);
    return FrameGetChild(id, code);
}
void PressKey(u32 key) {
    KeyOnDownEvent({key, 0, 0});
    KeyOnUpEvent({key, 0, 0});
}
void ChooseNext(i32 page, i32 listCode) {
    FrameSetFocus(Child(page, listCode));
    PressKey(KEY_DOWN);  // opens the list
    PressKey(KEY_DOWN);
    PressKey(KEY_ENTER);
}

class OptionsDeathTest : public UiRunDeathTest {};

// A window of the game, and who knows it.
u32 ContainerProc(const FrameHdr* hdr, const void* msg, void* out) {
    static constexpr UiWindow WINDOWS[] = {{1, 0, 20}};
    if (hdr->msgId == UI_MSG_GET_WINDOW_LIST) *static_cast<UiWindowList*>(out) = {s_stageId, WINDOWS, 10};
    return FrameDefProc(hdr, msg, out);
}

}  // namespace

TEST_F(OptionsDeathTest, LookAsAlways) {
    Play({Open, [] { EXPECT_TRUE(PictureLooksLike("Interface", "OptionsGeneral", DIMS)); },
          [] { Select(PAGE_GRAPHICS); }, [] { EXPECT_TRUE(PictureLooksLike("Interface", "OptionsGraphics", DIMS)); },
          [] {
              Select(PAGE_KEYS);
              FrameSetFocus(Child(PAGE_KEYS, 8));
              PressKey(KEY_F1);
          },
          [] {
              constexpr i32 ACTIONS = 2;
              s_isWaiting = [] { return !CtlViewGetVScrollData(Child(PAGE_KEYS, ACTIONS)).position; };
          },
          [] { EXPECT_TRUE(PictureLooksLike("Interface", "OptionsKeys", DIMS)); }});
}

TEST_F(OptionsDeathTest, WidenTheCamerasView) {
    Play({Open, [] {
              constexpr i32 FIELD_OF_VIEW = 37;
              CtlSliderSetValue(Child(PAGE_GENERAL, FIELD_OF_VIEW), 89);
              FrameSetFocus(Child(PAGE_GENERAL, FIELD_OF_VIEW));
              PressKey(KEY_RIGHT);
              GmCamResetModes();
              Coord3f eye, target;
              f32 fov;
              GmCamGetView(&eye, &target, &fov);
              EXPECT_NEAR(fov, 1.5708f, 0.001f);
          }});
}

TEST_F(OptionsDeathTest, BringTheWindowBackToItsPlace) {
    Play({[] {
        PrefSetValue(PREF_VALUE_WINDOW_POS_X, 30);
        PrefSetValue(PREF_VALUE_WINDOW_POS_Y, 40);
        PrefSetValue(PREF_VALUE_WINDOW_SIZE_X, 800);
        PrefSetValue(PREF_VALUE_WINDOW_SIZE_Y, 600);
        for (const u32 style : {1, 2, 0}) {
            UiSetWindowStyle(style);
            GrDeviceValidate({});
        }
        EXPECT_EQ(GrDeviceGetMetric({}, GR_METRIC_WINDOW_X), 30u);
        EXPECT_EQ(GrDeviceGetMetric({}, GR_METRIC_WINDOW_Y), 40u);
    }});
}

TEST_F(OptionsDeathTest, LanguagesStayOpenWhileTextsComeLate) {
    static constexpr auto getList = [] { return Child(PAGE_GENERAL, 33); };
    static constexpr auto openAndGetTexts = [] {
        constexpr u32 KEEP_FONTS = 1, TEMPORARY = 2;
        FrameSetFocus(getList());
        PressKey(KEY_DOWN);
        FrameSetLanguage(UiLanguageGet(LANGUAGE_USE_TEXT), KEEP_FONTS | TEMPORARY);  // as with each such file
    };
    static u32 s_count;
    Play({Open,
          [] {
              s_count = CtlDropListGetItemCount(getList());
              EXPECT_GT(s_count, 1u);
              openAndGetTexts();
          },
          [] {
              EXPECT_TRUE(CtlDropListIsOpen(getList()));
              PressKey(KEY_ESCAPE);
          },
          [] {
              EXPECT_FALSE(CtlDropListIsOpen(getList()));
              EXPECT_EQ(CtlDropListGetItemCount(getList()), s_count);
              openAndGetTexts();
              FrameDestroy(s_optionsId);
          }});
}

TEST_F(OptionsDeathTest, ChangeAtOnceWhatThePlayerChooses) {
    static TArray<char16_t> s_english, s_other;
    constexpr i32 HEADER = 32, TEXT_LANGUAGE = 33, FIELD_OF_VIEW = 37, DONT_WALK = 8, SCALE = 15, QUALITY = 14;
    constexpr i32 CAPTURE = 8, BIND = 9, UNDO = 12;
    Play({Open,
          [] {
              const u32 clickWalks = PrefGetFlag(PREF_FLAG_CLICK_WALKS);
              CtlBtnClick(Child(PAGE_GENERAL, DONT_WALK));
              EXPECT_NE(PrefGetFlag(PREF_FLAG_CLICK_WALKS), clickWalks);
              EXPECT_EQ(CtlBtnIsChecked(Child(PAGE_GENERAL, DONT_WALK)), clickWalks != 0);

              CtlTextGetText(Child(PAGE_GENERAL, HEADER), &s_english);
              ChooseNext(PAGE_GENERAL, TEXT_LANGUAGE);
              EXPECT_EQ(PrefGetValue(PREF_VALUE_LANGUAGE), LANG_GERMAN);  // nobody has translated into the others
          },
          [] {
              EXPECT_EQ(UiLanguageGet(LANGUAGE_USE_TEXT), LANG_GERMAN);
              EXPECT_EQ(PrefGetValue(PREF_VALUE_LANGUAGE), LANG_GERMAN);
              CtlTextGetText(Child(PAGE_GENERAL, HEADER), &s_other);
              EXPECT_NE(std::u16string(s_other.begin()), s_english.begin());
              char16_t name[64] = {};
              CtlDropListGetItemText(Child(PAGE_GENERAL, TEXT_LANGUAGE), 0, arrsize(name), name);
              EXPECT_EQ(std::u16string(name), u"Englisch (English)");

              Select(PAGE_GRAPHICS);
          },
          [] {
              ChooseNext(PAGE_GRAPHICS, SCALE);
              EXPECT_EQ(PrefGetEnum(PREF_ENUM_UI_SCALE), 1u);
              EXPECT_EQ(FrameGetResolutionStep(), 1);
              FrameSetFocus(Child(PAGE_GRAPHICS, QUALITY));
              PressKey(KEY_RIGHT);
              EXPECT_EQ(MapGetPref(MAP_PREF_TEX_QUALITY), 2u);
              EXPECT_EQ(MapGetPref(MAP_PREF_REFLECTIONS), 1u);
              EXPECT_EQ(AvGetPrefValue(AV_PREF_SHADOWS), 2u);
              Select(PAGE_KEYS);
          },
          [] {
              FrameSetFocus(Child(PAGE_KEYS, CAPTURE));
              PressKey(KEY_F1 + 4);
              CtlBtnClick(Child(PAGE_KEYS, BIND));
              EXPECT_EQ(PrefGetKeys()[KEY_F1 + 4], u32{CONST_KEY_FIRST});
              CtlBtnClick(Child(PAGE_KEYS, UNDO));
              EXPECT_TRUE(std::ranges::equal(PrefGetKeys(), ConstKeyGetDefaultBindings()));
              PressKey(KEY_ESCAPE);  // belongs to the field
              EXPECT_TRUE(FrameIsValid(s_optionsId));
              FrameDestroy(s_optionsId);
              OpenWith(DLG_OPTIONS_STYLE_PREGAME);
              Select(PAGE_GENERAL);
          },
          [] {
              const FrameId behindId =
                  FrameCreate(s_stageId, CTL_BTN_STYLE_KEY_9, 60, UiCtlBtnProc, TextEncodeId(1345));
              FrameSetLayer(behindId, -1);
              const FrameId logInId = FrameCreate(s_stageId, CTL_BTN_STYLE_KEYS_ALT | CTL_BTN_STYLE_RADIO, 61,
                                                  UiCtlBtnProc, TextEncodeId(1345));
              FrameSetLayer(logInId, -1);
              ChooseNext(PAGE_GENERAL, TEXT_LANGUAGE);
              FrameSetFocus(Child(PAGE_GENERAL, FIELD_OF_VIEW));
              PressKey(KEY_SPACE);
              PressKey(KEY_ENTER);
              EXPECT_FALSE(CtlBtnIsChecked(logInId));
              const FrameId usedLastId = Child(PAGE_GENERAL, DONT_WALK);
              FrameSetFocus(usedLastId);
              EXPECT_TRUE(FrameHasFocus(usedLastId));
              PressKey(KEY_ESCAPE);
              EXPECT_FALSE(FrameIsValid(s_optionsId));
          }});
}

TEST_F(OptionsDeathTest, BindTheKeysOfTheScreenshot) {
    Play({Open, [] { Select(PAGE_KEYS); },
          [] {
              constexpr i32 CAPTURE = 8, BIND = 9;
              constexpr u32 AS_ROOT = FRAME_KEY_PRIORITY | FRAME_KEY_ANY_MODIFIERS | FRAME_KEY_ALWAYS;
              FrameRegisterKey(s_stageId, CONST_KEY_SCREENSHOT, AS_ROOT);
              u32 keys[KEYS];
              FrameGetKeyRemap(keys);
              keys['P'] = CONST_KEY_SCREENSHOT;
              FrameSetKeyRemap(keys);
              for (const u32 key : {KEY_F12, KEY_PRINT_SCREEN, EKey{'P'}}) {
                  FrameSetFocus(Child(PAGE_KEYS, CAPTURE));
                  PressKey(key);
                  EXPECT_TRUE(FrameIsEnabled(Child(PAGE_KEYS, BIND))) << key;
                  PressKey(KEY_BACKSPACE);
              }
          }});
}

TEST_F(OptionsDeathTest, SetTheVolumesAndTheOutput) {
    constexpr i32 MASTER = 2, MUSIC = 4, QUIET_IN_BACKGROUND = 13, QUALITY = 17, SOFTWARE_3D = 20, RESET = 21;
    static const auto press = [](i32 code, u32 key) {
        FrameSetFocus(Child(PAGE_AUDIO, code));
        PressKey(key);
    };
    Play({Open, [] { Select(PAGE_AUDIO); },
          [] {
              CtlBtnClick(Child(PAGE_AUDIO, RESET));
              EXPECT_NEAR(SndGetTypeScale(SND_TYPE_MUSIC), 0.8f, 0.001f);
              EXPECT_EQ(PrefGetValue(PREF_VALUE_VOL_MUSIC), 80u);
              EXPECT_EQ(PrefGetValue(PREF_VALUE_VOL_MASTER), 100u);
              EXPECT_EQ(SndGetDeviceChoice(), u32{SND_DEVICE_OPENAL});
          },
          [] { EXPECT_TRUE(PictureLooksLike("Interface", "OptionsAudio", DIMS)); },
          [] {
              press(MUSIC, KEY_LEFT);
              const u32 music = PrefGetValue(PREF_VALUE_VOL_MUSIC);
              EXPECT_LT(music, 80u);
              EXPECT_NEAR(SndGetTypeScale(SND_TYPE_MUSIC), static_cast<f32>(music) / 100, 0.002f);
              press(MASTER, KEY_LEFT);
              EXPECT_LT(PrefGetValue(PREF_VALUE_VOL_MASTER), 100u);
              press(QUALITY, KEY_RIGHT);
              EXPECT_EQ(SndGetQuality(), 3u);
              CtlBtnClick(Child(PAGE_AUDIO, QUIET_IN_BACKGROUND));
              EXPECT_TRUE(SndGetGlobalFocus());
              EXPECT_TRUE(PrefGetFlag(PREF_FLAG_SOUND_GLOBAL_FOCUS));
              CtlBtnClick(Child(PAGE_AUDIO, SOFTWARE_3D));
              EXPECT_FALSE(SndGetUseOpenAL());
              EXPECT_FALSE(PrefGetFlag(PREF_FLAG_SOUND_SOFTWARE_3D));
          }});
}

TEST_F(OptionsDeathTest, PlaceTheWindowsOfTheGame) {
    constexpr i32 PAGE_CUSTOMIZE = 4, VISIBILITY = 5, UNDO = 1, WINDOW = 1, OUTLINE = 10;
    static PrefWindow s_atOpen;
    static const auto getX = [] {
        Coord2f position;
        FrameGetGeometry(FrameGetChild(s_stageId, WINDOW), &position);
        return position.x;
    };
    static const auto getPage = [] {
        return CtlPageGetPageFrame(FrameGetChild(s_optionsId, CHILD_PAGES), PAGE_CUSTOMIZE);
    };
    Play({[] {
              FrameSubclass(s_stageId, ContainerProc);
              FrameSubscribeMsg(s_stageId, UI_MSG_GET_WINDOW_LIST);
              const FrameId id = FrameCreate(s_stageId, FRAME_STYLE_POPUP, WINDOW, nullptr);
              FrameSubclass(id, UiCtlDlgProc, UI_DLG_TITLE);
              FrameSetTitle(id, TextEncodeId(38704));
              FrameSetRect(id, {20, 500}, {160, 120});
              s_atOpen = PrefGetWindow(20);
          },
          Open,
          [] {
              Select(PAGE_CUSTOMIZE);
              FrameBroadcastMsg(UI_MSG_PLACEMENT_SHOW, 1);
          },
          [] {
              const FrameId boxId = FrameGetChild(CtlViewGetPage(FrameGetChild(getPage(), VISIBILITY)), 20);
              const bool wasVisible = PrefGetWindowVisible(20);
              CtlBtnClick(boxId);
              EXPECT_NE(PrefGetWindowVisible(20), wasVisible);
              FrameSetFocus(FrameGetChild(s_stageId, OUTLINE));
              PressKey(KEY_RIGHT);
          },
          [] {
              EXPECT_EQ(getX(), 21);
              EXPECT_EQ(PrefGetWindow(20).right, 181);
              EXPECT_EQ(PrefGetWindow(20).left, 21);
              EXPECT_TRUE(PictureLooksLike("Interface", "OptionsWindows", DIMS));
              DoubleClickOn(FrameGetChild(s_stageId, OUTLINE));
              EXPECT_EQ(PrefGetWindow(20).left, s_atOpen.left);
              EXPECT_NE(PrefGetWindowVisible(20), (s_atOpen.flags & PREF_WINDOW_VISIBLE) != 0);
              CtlBtnClick(FrameGetChild(getPage(), UNDO));
              EXPECT_TRUE(PrefWindowEqual(PrefGetWindow(20), s_atOpen));
          },
          [] {
              const Coord2f grip = GetMiddle(FrameGetChild(s_stageId, OUTLINE));
              PointAt(grip);
              MouseOnDownEvent(MakeMouseEvent(grip, 0, true));
              PointAt(grip + Coord2f{30, 0}, true);
          },
          [] {
              EXPECT_EQ(getX(), 51);
              FrameDestroy(s_optionsId);  // while it is still held
              EXPECT_FALSE(FrameGetChild(s_stageId, OUTLINE));
              EXPECT_EQ(PrefGetWindow(20).left, 51);
          }});
}

TEST_F(OptionsDeathTest, TakeBackWhatNobodyConfirms) {
    static u32 s_answer;
    Play({[] {
              FrameSubclass(s_stageId, [](const FrameHdr* hdr, const void* msg, void* out) {
                  const auto* notify = static_cast<const FrameMsgNotify*>(msg);
                  if (hdr->msgId == FRAME_MSG_NOTIFY && notify->notifyId >= FRAME_NOTIFY_EX)
                      s_answer = notify->notifyId;
                  return FrameDefProc(hdr, msg, out);
              });
              const FrameId id = FrameCreate(s_stageId, FRAME_STYLE_POPUP, 5, DlgTimeoutProc, TextEncodeId(1373));
              DlgTimeoutStart(id, 1);
              s_isWaiting = [] { return !s_answer; };
          },
          [] {
              EXPECT_EQ(s_answer, u32{DLG_MSG_NOTIFY_BTN_4});
              EXPECT_FALSE(FrameGetChild(s_stageId, 5));
          }});
}

TEST_F(OptionsDeathTest, EitherEnterAssignsTheCapturedKey) {
    Play({Open, [] { Select(PAGE_KEYS); },
          [] {
              constexpr i32 CAPTURE = 8;
              for (const u32 enter : {KEY_ENTER, KEY_KEYPAD_ENTER}) {
                  const u32 key = enter == KEY_ENTER ? KEY_F1 + 4 : KEY_F1 + 5;
                  const u32 before = PrefGetKeys()[enter];
                  FrameSetFocus(Child(PAGE_KEYS, CAPTURE));
                  PressKey(key);
                  PressKey(enter);
                  EXPECT_EQ(PrefGetKeys()[key], u32{CONST_KEY_FIRST}) << enter;
                  PressKey(KEY_ENTER);
                  EXPECT_EQ(PrefGetKeys()[enter], before) << enter;
              }
          }});
}
