/*
 * Holds a plain pointer to the login platform, null until one is set.
 */
#include "Platform/PlatLogin.h"

static IPlatLogin* s_login = nullptr;

IPlatLogin* PlatLoginGet() {
    return s_login;
}

void PlatLoginSet(IPlatLogin* login) {
    s_login = login;
}
