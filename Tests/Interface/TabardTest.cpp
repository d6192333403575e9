#include "Ui/Core/UiTabard.h"

#include "Interface/UiRun.h"
#include "View/CpsApi.h"

namespace {

using TabardDeathTest = UiRunDeathTest;

constexpr GuildTabard OAK{0x12, 0x45, 0x78, 1, 2, 3, 1}, PLAIN{0x53, 0, 0, 0, 0, 0, 0};

FrameId Show(i32 place, u32 styles, const UiTabardRequest& request) {
    const FrameId id = FrameCreate(s_stageId, styles, place, UiTabardProc, &request);
    FrameSetRect(id, {static_cast<f32>(place) * 100, 0}, {100, 128});
    return id;
}

}  // namespace

TEST_F(TabardDeathTest, FramesShareThePicturesOfCapes) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
              s_beforeFrame = [] {
                  CpsStartup();
                  Show(0, 0, {0, &OAK});
                  Show(1, 0, {0, &OAK});
                  Show(2, UI_TABARD_STYLE_COMPACT, {0, &OAK});
                  Show(3, UI_TABARD_STYLE_FOLDS, {0, &OAK});
                  Show(4, 0, {0, &PLAIN});
                  Show(5, 0, {1, nullptr});
              };
          },
          [] {},
          [] {
              EXPECT_TRUE(PictureLooksLike("Interface", "Tabards", DIMS));
              EXPECT_EQ(UiTabardCountPictures(), 5u);
              EXPECT_EQ(FrameMeasure(FrameGetChild(s_stageId, 0), {200, 100}), (Size2f{50, 100}));
              EXPECT_EQ(FrameMeasure(FrameGetChild(s_stageId, 0), {40, 200}), (Size2f{40, 80}));
              s_beforeFrame = [] {
                  FrameDestroy(FrameGetChild(s_stageId, 0));
                  EXPECT_EQ(UiTabardCountPictures(), 5u);
                  const UiTabardRequest none{};
                  FrameSendMsg(FrameGetChild(s_stageId, 1), UI_TABARD_MSG_SET, &none);
                  EXPECT_EQ(UiTabardCountPictures(), 4u);
                  FrameDestroyChildren(s_stageId);
                  EXPECT_EQ(UiTabardCountPictures(), 0u);
              };
          }});
}
