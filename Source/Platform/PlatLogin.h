#pragma once

// The shop platform that may have started the program, with devices and players of its own. There is none on this
// system: a test installs one.

class IPlatLogin {
public:
    virtual bool IsHandheld() = 0;  // its small computer, held in both hands

protected:
    ~IPlatLogin() = default;
};

IPlatLogin* PlatLoginGet();  // null when there is none
void PlatLoginSet(IPlatLogin* login);
