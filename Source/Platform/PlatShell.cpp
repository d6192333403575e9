/*
 * Connects the program with the user's desktop: it finds folders, starts programs, opens web
 * addresses, writes desktop entries, asks for a folder and turns end signals into a call. Folders
 * come from the environment or the user's settings, with fixed places below the home folder to
 * fall back on. Programs run through Start, and its callers have to collect the process
 * afterwards, by waiting themselves or by leaving it to Forget. After PlatPretend,
 * PlatProgramStart and PlatWebOpen still check what they get, but start nothing.
 */
#include "Platform/PlatShell.h"

#include <errno.h>
#include <fcntl.h>
#include <pwd.h>
#include <semaphore.h>
#include <signal.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <thread>
#include <vector>

#include "Platform/PlatBase.h"
#include "Platform/PlatFileInternal.h"

namespace {

std::string Home() {
    const char* home = std::getenv("HOME");
    // An empty or relative HOME is passed over for the user's entry in the system; without that,
    // too, the answer is empty.
    if (home && *home == '/') return home;
    const passwd* entry = getpwuid(geteuid());
    return entry ? entry->pw_dir : std::string();
}

// A base folder of the desktop standard: the variable counts only with an absolute path.
std::string BaseFolder(const char* variable, const char* belowHome) {
    const char* value = std::getenv(variable);
    return value && *value == '/' ? value : Home() + belowHome;
}

// A folder that the user may have moved or that has a name in the user's language.
std::string NamedFolder(const std::string& name, const char* belowHome) {
    std::ifstream file(BaseFolder("XDG_CONFIG_HOME", "/.config") + "/user-dirs.dirs");
    // The lines look like XDG_DESKTOP_DIR="$HOME/Desktop".
    const std::string start = name + "=\"";
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(start) || !line.ends_with('"')) continue;
        std::string value = line.substr(start.size(), line.size() - start.size() - 1);
        // Cutting 5 characters leaves the slash, so "$HOME/Desktop" becomes the home folder and
        // "/Desktop".
        if (value.starts_with("$HOME/")) value = Home() + value.substr(5);
        if (value.starts_with('/')) return value;
    }
    return Home() + belowHome;
}

// For "/a/b/c" this makes "/a", "/a/b" and then the whole path; the search starts at 1 to skip the
// first slash. Errors are ignored, as most folders exist already, and PlatUserFolder checks the
// result.
void CreateWithParents(const std::string& folder) {
    for (std::size_t slash = folder.find('/', 1); slash != folder.npos; slash = folder.find('/', slash + 1))
        mkdir(folder.substr(0, slash).c_str(), 0755);
    mkdir(folder.c_str(), 0755);
}

// Answers the process, or 0. Its output goes to `output` when that is a file.
pid_t Start(const std::string& program, const std::vector<std::string>& arguments, int output = -1) {
    // The pointers lead into the caller's strings, which outlive the spawn call.
    std::vector<char*> argv = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments)
        argv.push_back(const_cast<char*>(argument.c_str()));
    argv.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
    posix_spawn_file_actions_init(&actions);
    posix_spawnattr_init(&attributes);
    // The actions run in this order: the output has to become the child's standard output before
    // everything above standard error is closed.
    if (output >= 0) posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
    posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    // A child would inherit blocked and ignored signals, so it starts with none blocked and all at
    // their defaults.
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    pid_t process = 0;
    // A name without a slash is looked for on the search path, as with xdg-open and zenity. The
    // error is returned, not put into errno.
    const int error = posix_spawnp(&process, program.c_str(), &actions, &attributes, argv.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    if (error) PlatSetLastError(PlatErrorFromErrno(error));
    return error ? 0 : process;
}

int WaitFor(pid_t process) {
    int status = -1;
    while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
    }
    // Answers -1 for a process that a signal ended, and for a failed wait, because the first value
    // of status doesn't count as an exit either.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

void Forget(pid_t process) {  // the system wants to be asked for its end all the same
    std::thread(WaitFor, process).detach();
}

bool IsWebAddress(std::string_view address) {
    if (!address.starts_with("http://") && !address.starts_with("https://")) return false;
    for (const char c : address)
        if (static_cast<u8>(c) <= ' ') return false;
    return true;
}

// The two ways in which desktop entries escape: any value, and the words of a command line inside of one.
std::string EscapeValue(std::string_view text) {
    std::string out;
    for (const char c : text) {
        if (c == '\\') out += '\\';
        if (c == '\n')
            out += "\\n";
        else
            out += c;
    }
    return out;
}
// Doubles the percent sign, which starts a field code in a command line: 5%$ becomes "5%%\$".
std::string QuoteWord(std::string_view word) {
    std::string out = "\"";
    for (const char c : word) {
        if (c == '"' || c == '`' || c == '$' || c == '\\') out += '\\';
        if (c == '%') out += '%';
        out += c;
    }
    return out + '"';
}

}  // namespace

std::atomic<bool> g_platPretends{false};

void PlatPretend() {
    g_platPretends = true;
}

std::u16string PlatUserFolder(EPlatUserFolder folder, bool create) {
    std::string path;
    switch (folder) {
        case PLAT_FOLDER_HOME:
            path = Home();
            break;
        case PLAT_FOLDER_DOCUMENTS:
            path = NamedFolder("XDG_DOCUMENTS_DIR", "/Documents");
            break;
        case PLAT_FOLDER_DESKTOP:
            path = NamedFolder("XDG_DESKTOP_DIR", "/Desktop");
            break;
        case PLAT_FOLDER_MENU:
            path = BaseFolder("XDG_DATA_HOME", "/.local/share") + "/applications";
            break;
        case PLAT_FOLDER_PROGRAMS:
            path = Home() + "/.local/opt";
            break;
        case PLAT_FOLDER_CONFIG:
            path = BaseFolder("XDG_CONFIG_HOME", "/.config");
            break;
    }
    // Takes "/home/me/" to "/home/me", but leaves a lone "/" as it is.
    while (path.size() > 1 && path.ends_with('/'))
        path.pop_back();
    if (create) CreateWithParents(path);
    struct stat info;
    // Whether or not it was to be created, a folder that isn't there gives an empty answer.
    if (stat(path.c_str(), &info) || !S_ISDIR(info.st_mode)) return {};
    return PlatPathFromNative(path);
}

std::string PlatSharedFolder() {
    const std::u16string config = PlatUserFolder(PLAT_FOLDER_CONFIG, true);
    if (config.empty()) return {};
    const std::string folder = PlatPathToNative(config.c_str()) + "/halcyra";
    mkdir(folder.c_str(), 0700);
    return folder;
}

std::vector<std::u16string> PlatCommandLine() {
    // The system ends each word with a zero byte here, so words may hold spaces and line breaks.
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::vector<std::u16string> words;
    for (std::string word; std::getline(file, word, '\0');)
        words.push_back(PlatFromUtf8(word));
    return words;
}

// Overwrites the words where they stand. With the program's own argument array, PlatCommandLine
// sees the asterisks from then on, so it has to be called before this if the secret is needed.
void PlatCommandLineHide(char** arguments, const char16_t* secret) {
    const std::string text = PlatToUtf8(secret);
    // An empty text would be found again and again at the same place, without end.
    for (; *arguments && !text.empty(); ++arguments)  // the option's own name may hold the word, too
        for (char* found = *arguments; (found = std::strstr(found, text.c_str())); found += text.size())
            std::memset(found, '*', text.size());
}

void PlatWritePrivately() {
    // Holds for the whole process from here on: a folder made with 0755 gets 0700.
    umask(077);
}

void PlatSay(const char16_t* text) {
    std::fprintf(stderr, "%s\n", PlatToUtf8(text).c_str());
}

bool PlatProgramStart(const char16_t* path, std::span<const std::u16string> arguments) {
    const std::string program = PlatPathFindNative(path);
    if (program.find('/') == program.npos) return false;  // never one that happens to be on the search path
    if (g_platPretends) return true;
    std::vector<std::string> words;
    for (const std::u16string& argument : arguments)
        words.push_back(PlatToUtf8(argument));
    const pid_t process = Start(program, words);
    if (process) Forget(process);
    return process;
}

bool PlatWebOpen(const char16_t* address) {
    const std::string text = PlatToUtf8(address);
    if (!IsWebAddress(text)) return false;
    if (g_platPretends) return true;
    const pid_t process = Start("xdg-open", {text});
    if (!process) return false;
    // It fails at once or hands over to the browser; some browsers keep it until they end.
    for (u32 i = 0; i < 50; ++i) {
        int status;
        // The wait gives 0 while the process runs. After 50 rounds of 10 ms, about half a second,
        // a process still running counts as a success and is left to Forget.
        if (waitpid(process, &status, WNOHANG)) return WIFEXITED(status) && !WEXITSTATUS(status);
        usleep(10'000);
    }
    Forget(process);
    return true;
}

bool PlatShortcutWrite(const char16_t* path, const PlatShortcut& shortcut) {
    const std::string native = PlatPathToNative(path);
    // "/home/me/Game.desktop" gives the name "Game". Without a slash, npos + 1 is 0 and the name
    // starts at the front.
    const std::size_t nameAt = native.rfind('/') + 1;
    const std::string name = native.substr(nameAt, native.rfind('.') - nameAt);
    const std::string target = PlatPathToNative(shortcut.target);
    // The word is quoted first and the result escaped as a value: a $ in the path becomes \$ and
    // then \\$. A reader of the entry undoes this the other way round.
    std::string text = "[Desktop Entry]\nType=Application\nCategories=Game;\nName=" + EscapeValue(name) +
                       "\nExec=" + EscapeValue(QuoteWord(target)) +
                       "\nStartupWMClass=" + EscapeValue(target.substr(target.rfind('/') + 1)) + '\n';
    if (*shortcut.icon) text += "Icon=" + EscapeValue(PlatPathToNative(shortcut.icon)) + '\n';
    std::string names, groups;
    for (const PlatShortcutAction& action : shortcut.actions) {
        const std::string address = PlatToUtf8(action.target);
        // The number is the action's position, so the first is Action0; the list and the group's
        // heading must use the same id.
        const std::string id = "Action" + std::to_string(&action - shortcut.actions.data());
        std::string command =
            IsWebAddress(address) ? "xdg-open " + QuoteWord(address) : QuoteWord(PlatPathToNative(action.target));
        if (*action.argument) command += ' ' + QuoteWord(PlatToUtf8(action.argument));
        names += id + ';';
        groups += "\n[Desktop Action " + id + "]\nName=" + EscapeValue(PlatToUtf8(action.name)) +
                  "\nExec=" + EscapeValue(command) + '\n';
    }
    // The list belongs to the main group, so it has to come before the first action's heading.
    // That is why both are gathered apart.
    if (!names.empty()) text += "Actions=" + names + '\n' + groups;
    return PlatFileReplaceNative(native, text, 0777);
}

EPlatPick PlatFolderPick(const char16_t* title, std::u16string* folder) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC)) return PLAT_PICK_MISSING;
    const pid_t process = Start("zenity", {"--file-selection", "--directory", "--title=" + PlatToUtf8(title)}, ends[1]);
    // While this program holds a writing end, the loop below would never see the end of the
    // output.
    close(ends[1]);
    std::string answer;
    char buffer[512];
    for (ssize_t bytes; process && (bytes = read(ends[0], buffer, sizeof buffer)) > 0;)
        answer.append(buffer, static_cast<std::size_t>(bytes));
    close(ends[0]);
    const int result = process ? WaitFor(process) : -1;
    if (answer.ends_with('\n')) answer.pop_back();
    // Zenity ends with 1 when the user cancels. Any other failure, also -1 when it didn't start,
    // counts as missing.
    if (result == 1) return PLAT_PICK_CANCELLED;
    if (result || answer.empty()) return PLAT_PICK_MISSING;
    *folder = PlatPathFromNative(answer);
    return PLAT_PICK_DONE;
}

void PlatOnEndRequest(void (*proc)()) {
    // A signal handler may call very little, but sem_post is allowed. So the procedure runs on an
    // ordinary thread, once; later signals only raise the count. The semaphore must be ready
    // before the handlers are set, and is static because the thread and the handlers outlive this
    // call.
    static sem_t s_requests;
    sem_init(&s_requests, 0, 0);
    std::thread([proc] {
        // An interrupted wait returns an error and is simply repeated.
        while (sem_wait(&s_requests)) {
        }
        proc();
    }).detach();
    struct sigaction action {};
    action.sa_handler = [](int) { sem_post(&s_requests); };
    action.sa_flags = SA_RESTART;
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        sigaction(signal, &action, nullptr);
}
