#pragma once
#include <span>

#include "Base/Types.h"

// The shop platform that may have started the program, with devices and players of its own. There is none on this
// system: whoever builds for one hands it in with PlatLoginSet.

class IPlatLogin {
public:
    virtual bool IsHandheld() = 0;  // its small computer, held in both hands
    virtual bool HasLogin() = 0;    // its players can log in without a password
    // A proof of who they are, for a service of ours. The procedure may be called on any thread, with an empty one when
    // there is none. False: it isn't called.
    virtual bool RequestTicket(const char* service, void (*proc)(std::span<const u8> ticket)) = 0;

protected:
    ~IPlatLogin() = default;
};

IPlatLogin* PlatLoginGet();  // null when there is none
void PlatLoginSet(IPlatLogin* login);
