/*
 * Keeps the texts that are built into the program, for the installer, start-up, crash reports,
 * alerts and the network diagnosis, and hands them out as narrow strings. The first call of
 * ConstTxtEmbGet converts the English table and then, where the code page allows it, lays the
 * translation for the default language over it. Later calls only index the finished strings, so
 * the language and code page of that first call hold until the program ends.
 */
#include "Text/ConstTxtEmb.h"

#include <string>

#include "Base/Assert.h"
#include "Base/OsSystem.h"
#include "Base/Sites.h"
#include "Base/Str.h"
#include "Text/Lang.h"
#include "Text/TextId.h"
#include "Text/TxtEmbInternal.h"

namespace {

// The fallback for every language, so a text that is missing here and in the translation comes out
// empty. Rows are placed by their id, and their order is free. Some texts are patterns with %u or
// %S: a change or a translation must keep the number, order and type of these, as they have to
// match the arguments of whoever fills them in. The web addresses put an empty u"" before a macro,
// so that the compiler joins both into one UTF-16 literal.
constexpr TxtEmb s_english[] = {
    // Installer
    {TXT_EMB_INSTALLED_AT, u"Ostrevale is currently installed at this location:"},
    {TXT_EMB_WHAT_TO_DO, u"What would you like to do?"},
    {TXT_EMB_RUN, u"> Run Ostrevale from its current location"},
    {TXT_EMB_REINSTALL, u"> Reinstall Ostrevale to its current location"},
    {TXT_EMB_UNINSTALL, u"> Uninstall Ostrevale"},
    {TXT_EMB_CANT_INSTALL,
     u"Unable To Install\n\nThe installer could not write Ostrevale to the specified directory. Please check that you "
     u"have administrative access, that you have permission to install programs in the specified directory, and that "
     u"there is sufficient space available on the drive."},
    {TXT_EMB_CHANGE, u"Change..."},
    {TXT_EMB_PRODUCT, u"Ostrevale"},
    {TXT_EMB_LOCATION, u"&Location"},
    {TXT_EMB_FOLDERS, u"&Folders"},
    {TXT_EMB_SELECT_FOLDER, u"Select installation folder"},
    {TXT_EMB_INVALID_FOLDER, u"Invalid folder name"},
    {TXT_EMB_CANT_CREATE_FOLDER, u"Error: unable to create folder."},
    {TXT_EMB_FOLDER_OK, u"OK"},
    {TXT_EMB_FOLDER_CANCEL, u"Cancel"},
    {TXT_EMB_PROGRAM_FOLDER, u"C:\\Program Files"},
    {TXT_EMB_WEB_SITE, u"Ostrevale Web Site"},
    {TXT_EMB_SUPPORT_SITE, u"Ostrevale Support Web Site"},
    {TXT_EMB_WEB_ADDRESS, u"" SITE_PRODUCT},
    {TXT_EMB_SUPPORT_ADDRESS, u"" SITE_HELP},
    {TXT_EMB_DISK_FULL,
     u"The location you've chosen to install Ostrevale is on a disk that doesn't have enough free space.\n"
     u"    Required:  %u MB\n    Available: %u MB\n\n"
     u"Please choose an alternate location or free additional disk space to proceed with installation."},
    {TXT_EMB_UNINSTALLED, u"Uninstall Successful"},

    // Start-up
    {TXT_EMB_REPAIRING, u"Repairing data archive..."},
    {TXT_EMB_CANT_CONNECT,
     u"Unable To Connect\n\nOstrevale is unable to connect to the Halcyra network. Please verify that your Internet "
     u"connection is working, or try again in a few minutes."},
    {TXT_EMB_CANT_OPEN_ARCHIVE,
     u"Unable To Open Archive File\n\nOstrevale is unable to access its archive file %S. Please verify that this file "
     u"is accessible and writeable, and that no other program is currently using it."},
    {TXT_EMB_ALREADY_RUNNING,
     u"Already Running\n\nOstrevale is unable to start because another copy is already running on this computer, or "
     u"because the application has insufficient rights to successfully detect whether another copy is already running "
     u"on this computer."},
    {TXT_EMB_OK, u"OK"},
    {TXT_EMB_CONNECTING_TO, u"Connecting to Halcyra"},
    {TXT_EMB_CONNECTING, u"Connecting to Halcyra..."},
    {TXT_EMB_DOWNLOADING, u"Downloading..."},
    {TXT_EMB_DOWNLOADING_MB, u"Downloading %u.%uMB (%uKB/sec)"},
    {TXT_EMB_DOWNLOADING_KB, u"Downloading %uKB (%uKB/sec)"},
    {TXT_EMB_DECOMPRESSING, u"Decompressing"},
    {TXT_EMB_LOADING, u"Loading"},
    {TXT_EMB_DOWNLOAD_FAILED, u"Download failed!"},
    {TXT_EMB_FILE_REMAINING, u"%u file remaining"},
    {TXT_EMB_FILES_REMAINING, u"%u files remaining"},
    {TXT_EMB_INSTALLING, u"Installing data archive..."},
    {TXT_EMB_INSERT_DISC, u"Please insert disc %u."},
    {TXT_EMB_VIRUS_SCANNER, u"Disable virus scanner if you experience installation issues."},

    // Crash report
    {TXT_EMB_CRASH_SEND, u"&Send report to Halcyra"},
    {TXT_EMB_CRASH_DONT_SEND, u"Don't send"},
    {TXT_EMB_CRASH_INTRO,
     u"A serious error has occurred that prevents the program from continuing to run; however, your help can help "
     u"prevent this error from occurring in the future by reporting the error to Halcyra. Please press the send button "
     u"to report this error."},
    {TXT_EMB_CRASH_PRIVACY,
     u"Your assistance in tracking this error is greatly appreciated, and your email address will not be used for any "
     u"purpose other than in relation to this error report."},
    {TXT_EMB_CRASH_NOTES, u"&Please enter any notes you think might be helpful to solving this problem."},
    {TXT_EMB_CRASH_ADDRESS, u"&Include email reply address"},
    {TXT_EMB_CRASH_SENT, u"Your error log has been sent to Halcyra. Your help is appreciated!"},
    {TXT_EMB_CRASH_NOT_SENT, u"An error prevented your email from being sent to Halcyra!"},
    {TXT_EMB_CRASH_CANCEL, u"Cancel send:%u"},
    {TXT_EMB_CRASH_DETAILS, u"Sho&w details >>"},

    // Alerts
    {TXT_EMB_ALERT_TITLE, u"Ostrevale"},
    {TXT_EMB_ALERT_YES, u"Yes"},
    {TXT_EMB_ALERT_NO, u"No"},
    {TXT_EMB_ALERT_OK, u"OK"},
    {TXT_EMB_ALERT_CONTINUE, u"Do you want to continue?"},
    {TXT_EMB_OLD_VIDEO_CARD,
     u"Ostrevale has detected that your System’s Video Card is an unsupported hardware device. Please be certain that "
     u"your Video Card meets the minimum system requirements to play Ostrevale as intended."},
    {TXT_EMB_DRIVER_ERROR,
     u"Ostrevale has encountered an unrecoverable graphics driver error and must terminate.\n\nClicking on the URL "
     u"below will open a web page with more information."},
    {TXT_EMB_NO_3D,
     u"Unable to initialize 3D output. Please verify that you have installed an updated video driver with OpenGL ES 3: "
     u"for most cards that is Mesa.\n\nClick the URL below to open a web page with more information."},
    {TXT_EMB_CANT_REVERT_VIDEO,
     u"Unable to revert to previous video settings. Please verify that you have installed an updated video driver with "
     u"OpenGL ES 3: for most cards that is Mesa.\n\nClick the URL below to open a web page with more information."},

    // The network diagnosis
    {TXT_EMB_DIAG_TITLE, u"Ostrevale Network Diagnosis"},
    {TXT_EMB_DIAG_RUNNING, u"The way to the servers is being tested. This takes a few seconds."},
    {TXT_EMB_DIAG_GOOD, u"All servers can be reached."},
    {TXT_EMB_DIAG_BAD,
     u"Not all servers can be reached. Please check your connection to the Internet, and whether a firewall keeps "
     u"Ostrevale from using it."},
    {TXT_EMB_DIAG_REPORT, u"The support team can learn more from this file:"},
};

// All texts in the code page of the system, indexed by the id of the text. The strings are filled
// in the constructor and not touched afterwards, which is what lets ConstTxtEmbGet give out bare
// pointers into them.
struct Texts {
    std::string text[TEXTEMBS];

    // The order matters: English goes in first and the translation replaces the rows that it has,
    // so whatever it lacks stays English. The other way round, English would overwrite the
    // translation.
    Texts() {
        constexpr u32 WESTERN = 1;  // the code page that has the letters of all translations
        Take(s_english);
        // On any other code page the letters of a translation could be lost in the conversion to
        // narrow characters, so English is kept there whatever the language is.
        if (OsGetCodePageClass() == WESTERN) Take(TxtEmbGetTranslation(LangGetDefault()));
    }
    // Works for both tables: assign replaces what an earlier pass left under the same id. The one
    // buffer can serve all rows because each string makes its own copy before the next row is
    // converted.
    void Take(std::span<const TxtEmb> rows) {
        // The conversion is told this size as its limit, so each text must fit into it once
        // converted. Letters may take more than one byte on some code pages.
        char converted[1024];
        for (const TxtEmb& row : rows)
            text[row.id].assign(converted, OsStrToAnsi(converted, row.text, arrsize(converted)));
    }
};

// Sized for one bit per string id below TEXT_NONE, in words of 32. The + 31 rounds up: 33 ids
// would need two words, where a plain division would give one and leave the last id without a bit.
constexpr u32 s_secureBits[(TEXT_NONE + 31) / 32] = {};  // none

}  // namespace

// The pointer belongs to the table and stays valid until the process ends; callers neither free it
// nor need to copy it.
const char* ConstTxtEmbGet(u32 textEmb) {
    ASSERT(textEmb < TEXTEMBS);
    // Allocated and never deleted, so no destructor takes the strings away while the program shuts
    // down. A static local is set up once, on the first call, even if several threads arrive
    // together.
    static const Texts& texts = *new Texts;  // the crash report needs them to the very end
    return texts.text[textEmb].c_str();
}

// Gives the whole array without its length; a reader has to keep to ids below TEXT_NONE.
const u32* ConstTxtEmbGetSecureBits() {
    return s_secureBits;
}
