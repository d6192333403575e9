/*
 * Moves one cinematic from waiting to running and back to none. The server's messages and
 * CinCliAdvance note what is due, and CinematicTick makes the change with the next frame; only a
 * start with the view already open begins at once. Begin and Leave are counterparts: what one does
 * to hooks and downloads, the other undoes.
 */
#include "Game/Cinematic/CinematicCli.h"

#include "Base/PropState.h"
#include "Download/DnApi.h"
#include "Frame/FrApi.h"
#include "Game/Cinematic/CinematicInternal.h"
#include "Game/Cinematic/CinematicWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

CinematicHooks g_cinematicHooks;

namespace {

enum ECinematicPhase : u32 {
    CINEMATIC_PHASE_NONE,
    CINEMATIC_PHASE_WAITING,  // for the game view
    CINEMATIC_PHASE_RUNNING,
};

struct CinematicState {
    u32 script = 0;
    u32 flag = 0;
    ECinematicPhase phase = CINEMATIC_PHASE_NONE;
    bool isAtEnd = false;
};
const TPropState<PROP_CINEMATIC, CinematicState> s_cinematic;

void Begin() {
    // Set first, so that the hook and the receivers of the message find the cinematic running.
    s_cinematic->phase = CINEMATIC_PHASE_RUNNING;
    g_cinematicHooks.begin();
    DownloadSetSuspended(true);
    const u32 flag = s_cinematic->flag;
    FrameBroadcastMsg(UI_MSG_CINEMATIC_START, &flag);
}
void Leave() {
    *s_cinematic = {};
    g_cinematicHooks.end();
    DownloadSetSuspended(false);
}

void OnStart(const CinematicMsgStart& message) {
    // A start during another cinematic is dropped, and the first one goes on.
    if (s_cinematic->phase != CINEMATIC_PHASE_NONE) return;
    *s_cinematic = {message.scriptId, message.flag, CINEMATIC_PHASE_WAITING, false};
    if (MissionCliIsViewOpen()) Begin();
}
void OnVotes(const CinematicMsgVotes& message) {
    const UiMsgCinematicVotes msg{message.votes, message.total};
    FrameBroadcastMsg(UI_MSG_CINEMATIC_VOTES, &msg);
}
void OnEnd(const CinematicMsgEnd&) {
    // Only a mark. If it comes while the start still waits, one tick begins and the next one
    // leaves, so the frames get both messages.
    s_cinematic->isAtEnd = true;
}

const CMsgModule s_messages(MSG_CHANNEL_GAME, {MsgSend<CinematicCmdSkip>()},
                            {MsgReceive<OnStart>(), MsgReceive<OnVotes>(), MsgReceive<OnEnd>()});

}  // namespace

bool CinematicCliIsRunning() {
    return s_cinematic->phase == CINEMATIC_PHASE_RUNNING;
}
void CinematicCliRequestSkip() {
    if (CinematicCliIsRunning()) GcSendMessage(CinematicCmdSkip{});
}

// Nobody has written a script yet: each ends with its first picture, which is the one that the player saw before.
u32 CinCliAdvance(f32, CinematicCamera* camera) {
    ASSERT(CinematicCliIsRunning());
    *camera = {{}, {1, 0, 0}, 1};
    // The values above stand if no frame answers: an eye at the origin that looks along x.
    FrameBroadcastMsg(UI_MSG_GET_CAMERA, {}, camera);
    ASSERT(camera->fieldOfView != 0);
    s_cinematic->isAtEnd = true;
    return CINEMATIC_ENDED;
}

void CinematicTick() {
    if (s_cinematic->phase == CINEMATIC_PHASE_WAITING) {
        Begin();
    } else if (CinematicCliIsRunning() && s_cinematic->isAtEnd) {
        Leave();
        FrameBroadcastMsg(UI_MSG_CINEMATIC_END);
    }
}
void CinematicReset() {
    // The end hook belongs to a begin hook, which a waiting cinematic hasn't reached. No end
    // message is sent here.
    if (CinematicCliIsRunning())
        Leave();
    else
        *s_cinematic = {};
}
