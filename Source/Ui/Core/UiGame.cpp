#include <algorithm>
#include <utility>

#include "Download/DnApi.h"
#include "Frame/FrApi.h"
#include "Game/UiMsg.h"
#include "Text/ConstFile.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiRoot.h"
#include "Ui/Core/UiScreens.h"
#include "Ui/Pregame/UiPregame.h"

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

void ShowPregame(FrameId frameId) {
    SetDownloadMode(frameId, DOWNLOAD_MODE_PREGAME);
    FrameDestroyChildren(frameId);
    FrameCreate(frameId, FRAME_STYLE_FILL, GAME_CHILD_PREGAME, UiPregameProc, u"");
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
