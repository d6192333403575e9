#include <algorithm>
#include <utility>

#include "Download/DnApi.h"
#include "Frame/FrApi.h"
#include "Game/UiMsg.h"
#include "Text/ConstFile.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiRoot.h"
#include "Ui/Core/UiScreens.h"

// The Game frame shows the screens of the game one after the other, each as a child of its own code, and tells which
// one is showing.

namespace {

u32 s_instance;

// ---- Files are fetched in the order in which the screen needs them ----
// That begins when it has been drawn once: with the second update.

u32 s_downloadMode;
u32 s_downloadModeFrameCount;

void SetDownloadMode(FrameId frameId, u32 mode) {
    s_downloadMode = mode;
    s_downloadModeFrameCount = 0;
    FrameSubscribeMsg(frameId, FRAME_MSG_UPDATE);
}

void OnUpdate(FrameId frameId) {
    ASSERT(s_downloadModeFrameCount < 2);
    if (++s_downloadModeFrameCount < 2) return;
    DownloadSetMode(s_downloadMode);
    if (s_downloadMode == DOWNLOAD_MODE_PREGAME) DownloadQueueBackgroundManifests();
    FrameUnsubscribeMsg(frameId, FRAME_MSG_UPDATE);
}

// ---- Before the game ----

constexpr u32 FILE_VALLEY = 134761;
constexpr u32 FILE_LOGO = 164309;

// A picture that covers the screen, and the game's name.
void DrawBackground(FrameId frameId, Size2f size) {
    constexpr Coord2u PICTURE{1024, 512}, LOGO{512, 256};
    const f32 scale = std::max(size.width / PICTURE.x, size.height / PICTURE.y);
    if (scale <= 0) return;
    const Coord2u shown{std::min(static_cast<u32>(size.width / scale + 0.5f), PICTURE.x),
                        std::min(static_cast<u32>(size.height / scale + 0.5f), PICTURE.y)};
    FrameAddArt(frameId, {0, 0, size.width, size.height}, ConstFileName(FILE_VALLEY), PICTURE,
                {(PICTURE.x - shown.x) / 2, (PICTURE.y - shown.y) / 2}, shown, GR_TEXOP_LOAD, 0,
                FRAME_BACKGROUND_LAYER);

    const Coord2f center = FramePixelRound({size.width / 2, size.height * 0.72f});
    const f32 right = LOGO.x / 2, top = LOGO.y / 2;
    FrameAddArt(frameId, {center.x - right, center.y - top, center.x + right, center.y + top}, ConstFileName(FILE_LOGO),
                LOGO, {0, 0}, LOGO, GR_TEXOP_BLEND, 0, FRAME_BORDER_LAYER);
}

u32 PregameProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_DRAW) DrawBackground(hdr->frameId, static_cast<const FrameMsgDraw*>(msg)->size);
    return FrameDefProc(hdr, msg, out);
}

void ShowPregame(FrameId frameId) {
    SetDownloadMode(frameId, DOWNLOAD_MODE_PREGAME);
    FrameDestroyChildren(frameId);
    const FrameId pregameId = FrameCreate(frameId, FRAME_STYLE_FILL, GAME_CHILD_PREGAME, PregameProc);
    FrameSetCacheBit(pregameId, false);  // a hidden interface leaves it
}

u32 GetState(FrameId frameId) {
    const auto isShowing = [frameId](i32 childCode) {
        const FrameId child = FrameGetChild(frameId, childCode);
        return child && !FrameIsDestroying(child);
    };
    return isShowing(GAME_CHILD_PREGAME) ? UI_STATE_PREGAME_NONE : UI_STATE_NONE;
}

}  // namespace

u32 UiGameFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            ASSERT(!s_instance++);
            FrameSubscribeMsg(hdr->frameId, UI_MSG_GET_STATE);
            ShowPregame(hdr->frameId);
            break;
        case FRAME_MSG_DESTROY:
            ASSERT(!--s_instance);
            break;
        case FRAME_MSG_UPDATE:
            OnUpdate(hdr->frameId);
            break;
        case UI_MSG_GET_STATE: {
            i32* state = static_cast<i32*>(out);
            ASSERT(state);
            *state = static_cast<i32>(GetState(hdr->frameId));
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
