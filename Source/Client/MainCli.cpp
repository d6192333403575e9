#include "Client/MainCli.h"

#include <cstring>

#include "Base/Hash.h"
#include "Base/Time.h"
#include "Net/NetCli.h"
#include "Net/NetConst.h"
#include "Settings/LoginBlock.h"
#include "Settings/Pref.h"
#include "Setup/InInstall.h"
#include "Text/ConstTxtEmb.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"

namespace {

constexpr u32 MAX_FRAME_RATE = 60;

LoginBlock s_login;

void SeedRandom() {
    const u64 now = TimeGetFileTime();  // which a played back run has from its recording
    const u32 low = static_cast<u32>(now), high = static_cast<u32>(now >> 32);
    const u32 a = (high << 22 | low >> 10) ^ ~low;
    const u32 b = ~high ^ low;
    RandSeed(HashBytes(&a, sizeof a), HashBytes(&b, sizeof b));
}

// An installation without a territory gets the one that the player has chosen last.
void ChooseTerritory() {
    if (InInstallGetTerritory() >= TERRITORIES) InInstallSetTerritory(PrefGetValue(PREF_VALUE_TERRITORY));
}

void MainGameStart() {
    if (!NetClientStart()) EventQuit();
}

void MainOnQuit(const EventInfo&, const void*) {
    PrefFlushLocal();
    NetClientShutdown();
}

}  // namespace

void MainOnCreate(const EventInfo&, const void* payload) {
    const EventStart& start = *static_cast<const EventStart*>(payload);
    if (start.bytes == sizeof s_login) std::memcpy(&s_login, &start + 1, sizeof s_login);
    EventRegisterHandler(EVENT_QUIT, MainOnQuit, 0);
    EventSetFrameRateLimit(MAX_FRAME_RATE);
    SeedRandom();
    TextSetSecureStrings(TEXT_NONE, ConstTxtEmbGetSecureBits());
    ChooseTerritory();
    MainGameStart();
}
