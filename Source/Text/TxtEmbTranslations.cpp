#include "Text/Lang.h"
#include "Text/TxtEmbInternal.h"

namespace {

constexpr TxtEmb s_german[] = {
    {TXT_EMB_INSTALLED_AT, u"Ostrevale ist zurzeit hier installiert:"},
    {TXT_EMB_WHAT_TO_DO, u"Was möchtest du tun?"},
    {TXT_EMB_RUN, u"> Ostrevale von dort starten"},
    {TXT_EMB_REINSTALL, u"> Ostrevale dort neu installieren"},
    {TXT_EMB_UNINSTALL, u"> Ostrevale deinstallieren"},
    {TXT_EMB_CANT_INSTALL,
     u"Installation nicht möglich\n\nOstrevale konnte nicht in den gewählten Ordner geschrieben werden. Bitte prüfe, "
     u"ob du dort Programme installieren darfst und ob genügend Platz frei ist."},
    {TXT_EMB_CHANGE, u"Ändern..."},
    {TXT_EMB_LOCATION, u"&Ort"},
    {TXT_EMB_FOLDERS, u"O&rdner"},
    {TXT_EMB_SELECT_FOLDER, u"Ordner für die Installation wählen"},
    {TXT_EMB_INVALID_FOLDER, u"Ungültiger Ordnername"},
    {TXT_EMB_CANT_CREATE_FOLDER, u"Fehler: Der Ordner kann nicht erstellt werden."},
    {TXT_EMB_FOLDER_CANCEL, u"Abbrechen"},
    {TXT_EMB_WEB_SITE, u"Ostrevale im Internet"},
    {TXT_EMB_SUPPORT_SITE, u"Hilfe zu Ostrevale"},
    {TXT_EMB_DISK_FULL,
     u"Auf dem Datenträger, den du für Ostrevale gewählt hast, ist nicht genügend Platz frei.\n    Nötig:  %u MB\n   "
     u" Frei:   %u MB\n\nBitte wähle einen anderen Ort oder schaffe dort Platz."},
    {TXT_EMB_UNINSTALLED, u"Ostrevale wurde deinstalliert."},
    {TXT_EMB_REPAIRING, u"Datenarchiv wird repariert..."},
    {TXT_EMB_CANT_CONNECT,
     u"Keine Verbindung\n\nOstrevale erreicht das Netz von Halcyra nicht. Bitte prüfe deine Internetverbindung "
     u"oder versuche es in einigen Minuten noch einmal."},
    {TXT_EMB_CANT_OPEN_ARCHIVE,
     u"Datenarchiv nicht lesbar\n\nOstrevale kann sein Datenarchiv %S nicht öffnen. Bitte prüfe, ob die Datei "
     u"gelesen und geschrieben werden darf und ob kein anderes Programm sie benutzt."},
    {TXT_EMB_ALREADY_RUNNING,
     u"Läuft bereits\n\nOstrevale kann nicht starten, weil es auf diesem Computer schon läuft oder weil ihm die Rechte "
     u"fehlen, das festzustellen."},
    {TXT_EMB_CONNECTING_TO, u"Verbindung zu Halcyra"},
    {TXT_EMB_CONNECTING, u"Verbindung zu Halcyra..."},
    {TXT_EMB_DOWNLOADING, u"Wird geladen..."},
    {TXT_EMB_DOWNLOADING_MB, u"Lade %u,%u MB (%u KB/s)"},
    {TXT_EMB_DOWNLOADING_KB, u"Lade %u KB (%u KB/s)"},
    {TXT_EMB_DECOMPRESSING, u"Wird entpackt"},
    {TXT_EMB_LOADING, u"Start"},
    {TXT_EMB_DOWNLOAD_FAILED, u"Download fehlgeschlagen!"},
    {TXT_EMB_FILE_REMAINING, u"noch %u Datei"},
    {TXT_EMB_FILES_REMAINING, u"noch %u Dateien"},
    {TXT_EMB_INSTALLING, u"Datenarchiv wird installiert..."},
    {TXT_EMB_INSERT_DISC, u"Bitte lege Disc %u ein."},
    {TXT_EMB_VIRUS_SCANNER, u"Schalte bei Problemen mit der Installation den Virenscanner aus."},
    {TXT_EMB_CRASH_SEND, u"Bericht an Halcyra &senden"},
    {TXT_EMB_CRASH_DONT_SEND, u"Nicht senden"},
    {TXT_EMB_CRASH_INTRO,
     u"Ein schwerer Fehler hat das Programm beendet. Wenn du ihn Halcyra meldest, hilfst du, dass er nicht wieder "
     u"vorkommt. Drücke dazu bitte auf den Knopf zum Senden."},
    {TXT_EMB_CRASH_PRIVACY,
     u"Vielen Dank für deine Hilfe. Deine E-Mail-Adresse wird nur für Fragen zu diesem Bericht verwendet."},
    {TXT_EMB_CRASH_NOTES, u"&Bitte schreibe hier, was zur Lösung des Problems helfen könnte."},
    {TXT_EMB_CRASH_ADDRESS, u"E-Mail-&Adresse für Antworten mitsenden"},
    {TXT_EMB_CRASH_SENT, u"Dein Bericht ist bei Halcyra angekommen. Vielen Dank für deine Hilfe!"},
    {TXT_EMB_CRASH_NOT_SENT, u"Dein Bericht konnte nicht an Halcyra gesendet werden!"},
    {TXT_EMB_CRASH_CANCEL, u"Abbrechen:%u"},
    {TXT_EMB_CRASH_DETAILS, u"Ein&zelheiten >>"},
    {TXT_EMB_ALERT_YES, u"Ja"},
    {TXT_EMB_ALERT_NO, u"Nein"},
    {TXT_EMB_ALERT_CONTINUE, u"Möchtest du fortfahren?"},
    {TXT_EMB_OLD_VIDEO_CARD,
     u"Ostrevale kennt die Grafikkarte deines Computers nicht. Bitte stelle sicher, dass sie die "
     u"Mindestanforderungen von Ostrevale erfüllt."},
    {TXT_EMB_DRIVER_ERROR,
     u"In der Grafikausgabe ist ein Fehler aufgetreten, nach dem Ostrevale beendet werden muss.\n\nDie Seite unter der "
     u"folgenden Adresse hilft weiter."},
    {TXT_EMB_NO_3D,
     u"Die 3D-Ausgabe kann nicht gestartet werden. Bitte stelle sicher, dass ein aktueller Grafiktreiber mit "
     u"OpenGL ES 3 installiert ist: für die meisten Karten ist das Mesa.\n\nDie Seite unter der folgenden Adresse "
     u"hilft weiter."},
    {TXT_EMB_CANT_REVERT_VIDEO,
     u"Die früheren Grafikeinstellungen können nicht wiederhergestellt werden. Bitte stelle sicher, dass ein "
     u"aktueller Grafiktreiber mit OpenGL ES 3 installiert ist: für die meisten Karten ist das Mesa.\n\nDie Seite "
     u"unter der folgenden Adresse hilft weiter."},
    {TXT_EMB_DIAG_TITLE, u"Ostrevale: Prüfung der Verbindung"},
    {TXT_EMB_DIAG_RUNNING, u"Der Weg zu den Servern wird geprüft. Das dauert ein paar Sekunden."},
    {TXT_EMB_DIAG_GOOD, u"Alle Server sind zu erreichen."},
    {TXT_EMB_DIAG_BAD,
     u"Nicht alle Server sind zu erreichen. Bitte prüfe deine Verbindung zum Internet, und ob eine Firewall "
     u"Ostrevale daran hindert."},
    {TXT_EMB_DIAG_REPORT, u"Mehr verrät der Hilfe diese Datei:"},
};

// French, Italian and Spanish wait for the texts of the game: players get none of them before LangIsUsable names it.
constexpr TxtEmb s_french[] = {
    {TXT_EMB_INSTALLED_AT, u"Ostrevale est actuellement installé à cet endroit :"},
    {TXT_EMB_WHAT_TO_DO, u"Que voulez-vous faire ?"},
    {TXT_EMB_RUN, u"> Lancer Ostrevale depuis son emplacement actuel"},
    {TXT_EMB_REINSTALL, u"> Réinstaller Ostrevale à son emplacement actuel"},
    {TXT_EMB_UNINSTALL, u"> Désinstaller Ostrevale"},
    {TXT_EMB_CANT_INSTALL,
     u"Installation impossible\n\nOstrevale n'a pas pu être écrit dans le répertoire choisi. Veuillez vérifier que "
     u"vous avez le droit d'y installer des programmes et qu'il y a assez de place sur le disque."},
    {TXT_EMB_CHANGE, u"Changer..."},
    {TXT_EMB_LOCATION, u"&Emplacement"},
    {TXT_EMB_FOLDERS, u"&Dossiers"},
    {TXT_EMB_SELECT_FOLDER, u"Choisissez le dossier d'installation"},
    {TXT_EMB_INVALID_FOLDER, u"Nom de dossier incorrect"},
    {TXT_EMB_CANT_CREATE_FOLDER, u"Erreur : impossible de créer le dossier."},
    {TXT_EMB_FOLDER_CANCEL, u"Annuler"},
    {TXT_EMB_WEB_SITE, u"Site d'Ostrevale"},
    {TXT_EMB_SUPPORT_SITE, u"Site d'assistance d'Ostrevale"},
    {TXT_EMB_DISK_FULL,
     u"Il n'y a pas assez de place sur le disque que vous avez choisi pour Ostrevale.\n    Nécessaire : %u Mo\n    "
     u"Disponible : %u Mo\n\nVeuillez choisir un autre emplacement ou libérer de la place."},
    {TXT_EMB_UNINSTALLED, u"Désinstallation terminée"},
    {TXT_EMB_REPAIRING, u"Réparation de l'archive de données..."},
    {TXT_EMB_CANT_CONNECT,
     u"Connexion impossible\n\nOstrevale ne peut pas se connecter au réseau Halcyra. Veuillez vérifier votre connexion "
     u"Internet ou réessayer dans quelques minutes."},
    {TXT_EMB_CANT_OPEN_ARCHIVE,
     u"Archive inaccessible\n\nOstrevale ne peut pas ouvrir son archive %S. Veuillez vérifier que ce fichier peut être "
     u"lu et écrit et qu'aucun autre programme ne l'utilise."},
    {TXT_EMB_ALREADY_RUNNING,
     u"Déjà lancé\n\nOstrevale ne peut pas démarrer parce qu'il est déjà lancé sur cet ordinateur ou parce que le "
     u"programme n'a pas le droit de le vérifier."},
    {TXT_EMB_CONNECTING_TO, u"Connexion à Halcyra"},
    {TXT_EMB_CONNECTING, u"Connexion à Halcyra..."},
    {TXT_EMB_DOWNLOADING, u"Téléchargement..."},
    {TXT_EMB_DOWNLOADING_MB, u"Téléchargement : %u,%u Mo (%u Ko/s)"},
    {TXT_EMB_DOWNLOADING_KB, u"Téléchargement : %u Ko (%u Ko/s)"},
    {TXT_EMB_DECOMPRESSING, u"Décompression"},
    {TXT_EMB_LOADING, u"Chargement"},
    {TXT_EMB_DOWNLOAD_FAILED, u"Échec du téléchargement !"},
    {TXT_EMB_FILE_REMAINING, u"%u fichier restant"},
    {TXT_EMB_FILES_REMAINING, u"%u fichiers restants"},
    {TXT_EMB_INSTALLING, u"Installation de l'archive de données..."},
    {TXT_EMB_INSERT_DISC, u"Veuillez insérer le disque %u."},
    {TXT_EMB_VIRUS_SCANNER, u"Désactivez l'antivirus si l'installation échoue."},
    {TXT_EMB_CRASH_SEND, u"&Envoyer le rapport à Halcyra"},
    {TXT_EMB_CRASH_DONT_SEND, u"Ne pas envoyer"},
    {TXT_EMB_CRASH_INTRO,
     u"Une erreur grave s'est produite et le programme ne peut pas continuer. Vous pouvez aider à éviter qu'elle se "
     u"reproduise en la signalant à Halcyra. Pour cela, veuillez appuyer sur le bouton d'envoi."},
    {TXT_EMB_CRASH_PRIVACY,
     u"Merci de votre aide. Votre adresse e-mail ne sera utilisée qu'en rapport avec ce signalement."},
    {TXT_EMB_CRASH_NOTES, u"&Notez ici ce qui pourrait aider à résoudre ce problème."},
    {TXT_EMB_CRASH_ADDRESS, u"&Joindre une adresse e-mail pour la réponse"},
    {TXT_EMB_CRASH_SENT, u"Votre rapport d'erreur a été envoyé à Halcyra. Merci de votre aide !"},
    {TXT_EMB_CRASH_NOT_SENT, u"Une erreur a empêché l'envoi de votre e-mail à Halcyra !"},
    {TXT_EMB_CRASH_CANCEL, u"Annuler l'envoi :%u"},
    {TXT_EMB_CRASH_DETAILS, u"&Détails >>"},
    {TXT_EMB_ALERT_YES, u"Oui"},
    {TXT_EMB_ALERT_NO, u"Non"},
    {TXT_EMB_ALERT_CONTINUE, u"Voulez-vous continuer ?"},
    {TXT_EMB_OLD_VIDEO_CARD,
     u"Ostrevale a détecté que votre carte graphique n'est pas prise en charge. Veuillez vous assurer qu'elle répond à "
     u"la configuration minimale requise."},
    {TXT_EMB_DRIVER_ERROR,
     u"Le pilote graphique a rencontré une erreur et Ostrevale doit s'arrêter.\n\nCliquez sur l'adresse ci-dessous "
     u"pour en savoir plus."},
};

constexpr TxtEmb s_italian[] = {
    {TXT_EMB_INSTALLED_AT, u"Ostrevale è attualmente installato in questa posizione:"},
    {TXT_EMB_WHAT_TO_DO, u"Che cosa vuoi fare?"},
    {TXT_EMB_RUN, u"> Avvia Ostrevale dalla posizione attuale"},
    {TXT_EMB_REINSTALL, u"> Reinstalla Ostrevale nella posizione attuale"},
    {TXT_EMB_UNINSTALL, u"> Disinstalla Ostrevale"},
    {TXT_EMB_CHANGE, u"Cambia..."},
    {TXT_EMB_LOCATION, u"&Posizione"},
    {TXT_EMB_FOLDERS, u"&Cartelle"},
    {TXT_EMB_SELECT_FOLDER, u"Scegli la cartella di installazione"},
    {TXT_EMB_INVALID_FOLDER, u"Nome di cartella non valido"},
    {TXT_EMB_CANT_CREATE_FOLDER, u"Errore: impossibile creare la cartella."},
    {TXT_EMB_FOLDER_CANCEL, u"Annulla"},
    {TXT_EMB_UNINSTALLED, u"Disinstallazione completata"},
    {TXT_EMB_REPAIRING, u"Riparazione dell'archivio dati..."},
    {TXT_EMB_CANT_CONNECT,
     u"Connessione impossibile\n\nOstrevale non riesce a connettersi alla rete Halcyra. Controlla la connessione a "
     u"Internet o riprova tra qualche minuto."},
    {TXT_EMB_CONNECTING_TO, u"Connessione a Halcyra"},
    {TXT_EMB_CONNECTING, u"Connessione a Halcyra..."},
    {TXT_EMB_DOWNLOADING, u"Download in corso..."},
    {TXT_EMB_DECOMPRESSING, u"Decompressione"},
    {TXT_EMB_LOADING, u"Caricamento"},
    {TXT_EMB_DOWNLOAD_FAILED, u"Download non riuscito!"},
    {TXT_EMB_FILE_REMAINING, u"%u file rimanente"},
    {TXT_EMB_FILES_REMAINING, u"%u file rimanenti"},
    {TXT_EMB_INSTALLING, u"Installazione dell'archivio dati..."},
    {TXT_EMB_INSERT_DISC, u"Inserisci il disco %u."},
    {TXT_EMB_CRASH_SEND, u"&Invia il rapporto a Halcyra"},
    {TXT_EMB_CRASH_DONT_SEND, u"Non inviare"},
    {TXT_EMB_CRASH_SENT, u"Il rapporto è stato inviato a Halcyra. Grazie dell'aiuto!"},
    {TXT_EMB_CRASH_DETAILS, u"&Dettagli >>"},
    {TXT_EMB_ALERT_YES, u"Sì"},
    {TXT_EMB_ALERT_NO, u"No"},
    {TXT_EMB_ALERT_CONTINUE, u"Vuoi continuare?"},
};

constexpr TxtEmb s_spanish[] = {
    {TXT_EMB_INSTALLED_AT, u"Ostrevale está instalado actualmente en esta ubicación:"},
    {TXT_EMB_WHAT_TO_DO, u"¿Qué quieres hacer?"},
    {TXT_EMB_RUN, u"> Ejecutar Ostrevale desde su ubicación actual"},
    {TXT_EMB_REINSTALL, u"> Reinstalar Ostrevale en su ubicación actual"},
    {TXT_EMB_UNINSTALL, u"> Desinstalar Ostrevale"},
    {TXT_EMB_CHANGE, u"Cambiar..."},
    {TXT_EMB_OK, u"Aceptar"},
    {TXT_EMB_FOLDER_OK, u"Aceptar"},
    {TXT_EMB_ALERT_OK, u"Aceptar"},
    {TXT_EMB_LOCATION, u"&Ubicación"},
    {TXT_EMB_FOLDERS, u"&Carpetas"},
    {TXT_EMB_SELECT_FOLDER, u"Elige la carpeta de instalación"},
    {TXT_EMB_INVALID_FOLDER, u"Nombre de carpeta no válido"},
    {TXT_EMB_CANT_CREATE_FOLDER, u"Error: no se puede crear la carpeta."},
    {TXT_EMB_FOLDER_CANCEL, u"Cancelar"},
    {TXT_EMB_UNINSTALLED, u"Desinstalación completada"},
    {TXT_EMB_REPAIRING, u"Reparando el archivo de datos..."},
    {TXT_EMB_CANT_CONNECT,
     u"No hay conexión\n\nOstrevale no puede conectarse a la red Halcyra. Comprueba tu conexión a Internet o inténtalo "
     u"de nuevo dentro de unos minutos."},
    {TXT_EMB_CONNECTING_TO, u"Conexión con Halcyra"},
    {TXT_EMB_CONNECTING, u"Conectando con Halcyra..."},
    {TXT_EMB_DOWNLOADING, u"Descargando..."},
    {TXT_EMB_DECOMPRESSING, u"Descomprimiendo"},
    {TXT_EMB_LOADING, u"Cargando"},
    {TXT_EMB_DOWNLOAD_FAILED, u"¡La descarga ha fallado!"},
    {TXT_EMB_FILE_REMAINING, u"queda %u archivo"},
    {TXT_EMB_FILES_REMAINING, u"quedan %u archivos"},
    {TXT_EMB_INSTALLING, u"Instalando el archivo de datos..."},
    {TXT_EMB_INSERT_DISC, u"Introduce el disco %u."},
    {TXT_EMB_CRASH_SEND, u"&Enviar el informe a Halcyra"},
    {TXT_EMB_CRASH_DONT_SEND, u"No enviar"},
    {TXT_EMB_CRASH_SENT, u"El informe se ha enviado a Halcyra. ¡Gracias por tu ayuda!"},
    {TXT_EMB_CRASH_DETAILS, u"&Detalles >>"},
    {TXT_EMB_ALERT_YES, u"Sí"},
    {TXT_EMB_ALERT_NO, u"No"},
    {TXT_EMB_ALERT_CONTINUE, u"¿Quieres continuar?"},
};

}  // namespace

std::span<const TxtEmb> TxtEmbGetTranslation(u32 language) {
    switch (language) {
        case LANG_FRENCH:
            return s_french;
        case LANG_GERMAN:
            return s_german;
        case LANG_ITALIAN:
            return s_italian;
        case LANG_SPANISH:
            return s_spanish;
        default:
            return {};
    }
}
