#pragma once
#include "Base/ByteReader.h"

// What the user gave on the command line, such as "log" or "email=me@example.org". Read once at start-up; every
// part of the client asks here by number. What wasn't given is 0 or empty. Unknown options are ignored.

enum EParam : u32 {
    // Flags
    PARAM_FLAG_FIRST = 0,
    PARAM_AUTOLOGIN = 1,  // log in at once with the stored credentials
    PARAM_BMP = 2,        // screenshots as BMP files
    PARAM_DIAG = 4,       // run the network diagnosis only
    PARAM_DSOUND = 5,
    PARAM_IMAGE = 6,
    PARAM_NO_WAIT_PROMPT_DELAY = 7,  // no option
    PARAM_PLATFORM_LOGIN = 8,        // no option: offer it without the platform's library
    PARAM_NOFQDN = 9,
    PARAM_FQDN = 10,
    PARAM_LODFULL = 14,  // models in full detail
    PARAM_LOG = 15,      // write the log file
    PARAM_MUTE = 18,
    PARAM_LOGIN_FLAG0 = 19,  // no option
    PARAM_NODOWNLOAD = 20,   // start with the files that are there
    PARAM_NOPATCHUI = 21,    // update without a window
    PARAM_NOSHADERS = 22,
    PARAM_NOSOUND = 23,
    PARAM_NOUI = 24,
    PARAM_OLDFOV = 25,
    PARAM_SMIX = 26,
    PARAM_PERF = 27,
    PARAM_LOGIN_FLAG1 = 28,  // no option
    PARAM_MCE = 29,
    PARAM_REPAIR = 30,
    PARAM_RESETMAP = 31,
    PARAM_SNDASIO = 32,
    PARAM_SNDFASTBUF = 33,
    PARAM_SNDWINMM = 34,
    PARAM_UNINSTALL = 37,
    PARAM_UPDATE = 38,
    PARAM_WINDOWED = 40,
    PARAM_PREFRESETLOCAL = 41,  // start with the default preferences
    PARAM_EXIT = 42,            // quit right after the start of the log
    PARAM_UISIZENORMAL = 43,

    // Strings
    PARAM_STRING_FIRST = 44,
    PARAM_AUTHSRV = 45,
    PARAM_CHARACTER = 46,
    PARAM_EMAIL = 47,
    PARAM_MAP = 48,
    PARAM_PASSWORD = 50,
    PARAM_PLAYBACK = 51,  // a recording to play back
    PARAM_PORTALDLL = 53,
    PARAM_PORTAL = 54,
    PARAM_RECORD = 55,  // where to write a recording of this run

    // Numbers
    PARAM_VALUE_FIRST = 56,
    PARAM_PORT = 56,
    PARAM_FPS = 58,
    PARAM_STRESS = 60,
    PARAM_SAI = 61,
    PARAM_TERM = 62,
};

void ParamParse();  // the process command line; later calls do nothing

// Each asserts an id of its own kind.
u32 ParamGetFlag(u32 id);
const char16_t* ParamGetString(u32 id);  // never null
u32 ParamGetValue(u32 id);
bool ParamSetFlag(u32 id, u32 value);
bool ParamSetString(u32 id, const char16_t* text);

// For recordings: a run that is played back has the options of the recorded one, but for its password. Switches can be
// given to it besides.
void ParamSave(TArray<u8>* blob);
void ParamLoad(CByteReader* blob);
