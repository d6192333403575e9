#include "Text/ConstTxtEmb.h"

#include <string>

#include "Base/Assert.h"
#include "Base/OsSystem.h"
#include "Base/Sites.h"
#include "Base/Str.h"
#include "Text/Lang.h"
#include "Text/TextId.h"

namespace {

struct TxtEmb {
    u32 id;
    const char16_t* english;
    const char16_t* german;  // null: as in English
};

constexpr TxtEmb s_textEmbs[] = {
    // Installer
    {TXT_EMB_INSTALLED_AT, u"Ostrevale is currently installed at this location:",
     u"Ostrevale ist zurzeit hier installiert:"},
    {TXT_EMB_WHAT_TO_DO, u"What would you like to do?", u"Was möchten Sie tun?"},
    {TXT_EMB_RUN, u"> Run Ostrevale from its current location", u"> Ostrevale von dort starten"},
    {TXT_EMB_REINSTALL, u"> Reinstall Ostrevale to its current location", u"> Ostrevale dort neu installieren"},
    {TXT_EMB_UNINSTALL, u"> Uninstall Ostrevale", u"> Ostrevale deinstallieren"},
    {TXT_EMB_CANT_INSTALL,
     u"Unable To Install\n\nThe installer could not write Ostrevale to the specified directory. Please check that you "
     u"have administrative access, that you have permission to install programs in the specified directory, and that "
     u"there is sufficient space available on the drive.",
     u"Installation nicht möglich\n\nOstrevale konnte nicht in den gewählten Ordner geschrieben werden. Bitte prüfen "
     u"Sie, ob Sie dort Programme installieren dürfen und ob genügend Platz frei ist."},
    {TXT_EMB_CHANGE, u"Change...", u"Ändern..."},
    {TXT_EMB_PRODUCT, u"Ostrevale", u"Ostrevale"},
    {TXT_EMB_LOCATION, u"&Location", u"&Ort"},
    {TXT_EMB_FOLDERS, u"&Folders", u"O&rdner"},
    {TXT_EMB_SELECT_FOLDER, u"Select installation folder", u"Ordner für die Installation wählen"},
    {TXT_EMB_INVALID_FOLDER, u"Invalid folder name", u"Ungültiger Ordnername"},
    {TXT_EMB_CANT_CREATE_FOLDER, u"Error: unable to create folder.", u"Fehler: Der Ordner kann nicht erstellt werden."},
    {TXT_EMB_FOLDER_OK, u"OK", u"OK"},
    {TXT_EMB_FOLDER_CANCEL, u"Cancel", u"Abbrechen"},
    {TXT_EMB_PROGRAM_FOLDER, u"C:\\Program Files", u"C:\\Program Files"},
    {TXT_EMB_WEB_SITE, u"Ostrevale Web Site", u"Ostrevale im Internet"},
    {TXT_EMB_SUPPORT_SITE, u"Ostrevale Support Web Site", u"Hilfe zu Ostrevale"},
    {TXT_EMB_WEB_ADDRESS, u"" SITE_PRODUCT, nullptr},
    {TXT_EMB_SUPPORT_ADDRESS, u"" SITE_HELP, nullptr},
    {TXT_EMB_DISK_FULL,
     u"The location you've chosen to install Ostrevale is on a disk that doesn't have enough free space.\n"
     u"    Required:  %u MB\n    Available: %u MB\n\n"
     u"Please choose an alternate location or free additional disk space to proceed with installation.",
     u"Auf dem Datenträger, den Sie für Ostrevale gewählt haben, ist nicht genügend Platz frei.\n    Nötig:  %u MB\n   "
     u" Frei:   %u MB\n\nBitte wählen Sie einen anderen Ort oder schaffen Sie dort Platz."},
    {TXT_EMB_UNINSTALLED, u"Uninstall Successful", u"Ostrevale wurde deinstalliert."},

    // Start-up
    {TXT_EMB_REPAIRING, u"Repairing data archive...", u"Datenarchiv wird repariert..."},
    {TXT_EMB_CANT_CONNECT,
     u"Unable To Connect\n\nOstrevale is unable to connect to the Halcyra network. Please verify that your Internet "
     u"connection is working, or try again in a few minutes.",
     u"Keine Verbindung\n\nOstrevale erreicht das Netz von Halcyra nicht. Bitte prüfen Sie Ihre Internetverbindung "
     u"oder versuchen Sie es in einigen Minuten noch einmal."},
    {TXT_EMB_CANT_OPEN_ARCHIVE,
     u"Unable To Open Archive File\n\nOstrevale is unable to access its archive file %S. Please verify that this file "
     u"is accessible and writeable, and that no other program is currently using it.",
     u"Datenarchiv nicht lesbar\n\nOstrevale kann sein Datenarchiv %S nicht öffnen. Bitte prüfen Sie, ob die Datei "
     u"gelesen und geschrieben werden darf und ob kein anderes Programm sie benutzt."},
    {TXT_EMB_ALREADY_RUNNING,
     u"Already Running\n\nOstrevale is unable to start because another copy is already running on this computer, or "
     u"because the application has insufficient rights to successfully detect whether another copy is already running "
     u"on this computer.",
     u"Läuft bereits\n\nOstrevale kann nicht starten, weil es auf diesem Computer schon läuft oder weil ihm die Rechte "
     u"fehlen, das festzustellen."},
    {TXT_EMB_OK, u"OK", u"OK"},
    {TXT_EMB_CONNECTING_TO, u"Connecting to Halcyra", u"Verbindung zu Halcyra"},
    {TXT_EMB_CONNECTING, u"Connecting to Halcyra...", u"Verbindung zu Halcyra..."},
    {TXT_EMB_DOWNLOADING, u"Downloading...", u"Wird geladen..."},
    {TXT_EMB_DOWNLOADING_MB, u"Downloading %u.%uMB (%uKB/sec)", u"Lade %u,%u MB (%u KB/s)"},
    {TXT_EMB_DOWNLOADING_KB, u"Downloading %uKB (%uKB/sec)", u"Lade %u KB (%u KB/s)"},
    {TXT_EMB_DECOMPRESSING, u"Decompressing", u"Wird entpackt"},
    {TXT_EMB_LOADING, u"Loading", u"Start"},
    {TXT_EMB_DOWNLOAD_FAILED, u"Download failed!", u"Download fehlgeschlagen!"},
    {TXT_EMB_FILE_REMAINING, u"%u file remaining", u"noch %u Datei"},
    {TXT_EMB_FILES_REMAINING, u"%u files remaining", u"noch %u Dateien"},
    {TXT_EMB_INSTALLING, u"Installing data archive...", u"Datenarchiv wird installiert..."},
    {TXT_EMB_INSERT_DISC, u"Please insert disc %u.", u"Bitte legen Sie Disc %u ein."},
    {TXT_EMB_VIRUS_SCANNER, u"Disable virus scanner if you experience installation issues.",
     u"Schalten Sie bei Problemen mit der Installation den Virenscanner aus."},

    // Crash report
    {TXT_EMB_CRASH_SEND, u"&Send report to Halcyra", u"Bericht an Halcyra &senden"},
    {TXT_EMB_CRASH_DONT_SEND, u"Don't send", u"Nicht senden"},
    {TXT_EMB_CRASH_INTRO,
     u"A serious error has occurred that prevents the program from continuing to run; however, your help can help "
     u"prevent this error from occurring in the future by reporting the error to Halcyra. Please press the send button "
     u"to report this error.",
     u"Ein schwerer Fehler hat das Programm beendet. Wenn Sie ihn Halcyra melden, helfen Sie, dass er nicht wieder "
     u"vorkommt. Drücken Sie dazu bitte auf den Knopf zum Senden."},
    {TXT_EMB_CRASH_PRIVACY,
     u"Your assistance in tracking this error is greatly appreciated, and your email address will not be used for any "
     u"purpose other than in relation to this error report.",
     u"Vielen Dank für Ihre Hilfe. Ihre E-Mail-Adresse wird nur für Fragen zu diesem Bericht verwendet."},
    {TXT_EMB_CRASH_NOTES, u"&Please enter any notes you think might be helpful to solving this problem.",
     u"&Bitte schreiben Sie hier, was zur Lösung des Problems helfen könnte."},
    {TXT_EMB_CRASH_ADDRESS, u"&Include email reply address", u"E-Mail-&Adresse für Antworten mitsenden"},
    {TXT_EMB_CRASH_SENT, u"Your error log has been sent to Halcyra. Your help is appreciated!",
     u"Ihr Bericht ist bei Halcyra angekommen. Vielen Dank für Ihre Hilfe!"},
    {TXT_EMB_CRASH_NOT_SENT, u"An error prevented your email from being sent to Halcyra!",
     u"Ihr Bericht konnte nicht an Halcyra gesendet werden!"},
    {TXT_EMB_CRASH_CANCEL, u"Cancel send:%u", u"Abbrechen:%u"},
    {TXT_EMB_CRASH_DETAILS, u"Sho&w details >>", u"Ein&zelheiten >>"},

    // Alerts
    {TXT_EMB_ALERT_TITLE, u"Ostrevale", u"Ostrevale"},
    {TXT_EMB_ALERT_YES, u"Yes", u"Ja"},
    {TXT_EMB_ALERT_NO, u"No", u"Nein"},
    {TXT_EMB_ALERT_OK, u"OK", u"OK"},
    {TXT_EMB_ALERT_CONTINUE, u"Do you want to continue?", u"Möchten Sie fortfahren?"},
    {TXT_EMB_OLD_VIDEO_CARD,
     u"Ostrevale has detected that your System’s Video Card is an unsupported hardware device. Please be certain that "
     u"your Video Card meets the minimum system requirements to play Ostrevale as intended.",
     u"Ostrevale kennt die Grafikkarte Ihres Computers nicht. Bitte stellen Sie sicher, dass sie die "
     u"Mindestanforderungen von Ostrevale erfüllt."},
    {TXT_EMB_DRIVER_ERROR,
     u"Ostrevale has encountered an unrecoverable graphics driver error and must terminate.\n\nClicking on the URL "
     u"below will open a web page with more information.",
     u"In der Grafikausgabe ist ein Fehler aufgetreten, nach dem Ostrevale beendet werden muss.\n\nDie Seite unter der "
     u"folgenden Adresse hilft weiter."},
    {TXT_EMB_NO_3D,
     u"Unable to initialize 3D output. Please verify that you have installed DirectX 9 and an updated video driver."
     u"\n\nClick the URL below to open a web page with more information.",
     u"Die 3D-Ausgabe kann nicht gestartet werden. Bitte stellen Sie sicher, dass DirectX 9 und ein aktueller "
     u"Grafiktreiber installiert sind.\n\nDie Seite unter der folgenden Adresse hilft weiter."},
    {TXT_EMB_CANT_REVERT_VIDEO,
     u"Unable to revert to previous video settings. Please verify that you have installed DirectX 9 and an updated "
     u"video driver.\n\nClick the URL below to open a web page with more information.",
     u"Die früheren Grafikeinstellungen können nicht wiederhergestellt werden. Bitte stellen Sie sicher, dass DirectX "
     u"9 und ein aktueller Grafiktreiber installiert sind.\n\nDie Seite unter der folgenden Adresse hilft weiter."},

    // The network diagnosis
    {TXT_EMB_DIAG_TITLE, u"Ostrevale Network Diagnosis", u"Ostrevale: Prüfung der Verbindung"},
    {TXT_EMB_DIAG_RUNNING, u"The way to the servers is being tested. This takes a few seconds.",
     u"Der Weg zu den Servern wird geprüft. Das dauert ein paar Sekunden."},
    {TXT_EMB_DIAG_GOOD, u"All servers can be reached.", u"Alle Server sind zu erreichen."},
    {TXT_EMB_DIAG_BAD,
     u"Not all servers can be reached. Please check your connection to the Internet, and whether a firewall keeps "
     u"Ostrevale from using it.",
     u"Nicht alle Server sind zu erreichen. Bitte prüfen Sie Ihre Verbindung zum Internet, und ob eine Firewall "
     u"Ostrevale daran hindert."},
    {TXT_EMB_DIAG_REPORT, u"The support team can learn more from this file:", u"Mehr verrät der Hilfe diese Datei:"},
};

struct Texts {
    std::string text[TEXTEMBS];

    Texts() {
        char converted[1024];
        const bool isGerman = OsLocaleGetLanguage() == LANG_GERMAN;
        for (const TxtEmb& row : s_textEmbs)
            text[row.id].assign(converted, OsStrToAnsi(converted, isGerman && row.german ? row.german : row.english,
                                                       arrsize(converted)));
    }
};

constexpr u32 s_secureBits[(TEXT_NONE + 31) / 32] = {};  // none

}  // namespace

const char* ConstTxtEmbGet(u32 textEmb) {
    ASSERT(textEmb < TEXTEMBS);
    static const Texts& texts = *new Texts;  // the crash report needs them to the very end
    return texts.text[textEmb].c_str();
}

const u32* ConstTxtEmbGetSecureBits() {
    return s_secureBits;
}
