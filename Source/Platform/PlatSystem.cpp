/*
 * Answers questions about the processor, memory, disk, user, network and locale by asking the
 * kernel, the C library or the environment anew at each call. Facts that can't be found mostly
 * come back as zero or empty instead of as an error. The memory figures come from text below
 * /proc, read into a buffer on the stack and searched by label. One function differs: it changes
 * how malloc hands memory back.
 */
#include "Platform/PlatSystem.h"

#include <cpuid.h>
#include <errno.h>
#include <fcntl.h>
#include <langinfo.h>
#include <locale.h>
#include <malloc.h>
#include <net/if.h>
#include <netinet/in.h>
#include <pwd.h>
#include <sys/ioctl.h>
#include <sys/random.h>
#include <sys/statvfs.h>
#include <sys/utsname.h>
#include <unistd.h>
#include <x86intrin.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <thread>

#include "Platform/PlatBase.h"

namespace {

// Files below /proc are read without the heap: crash reports want these facts, too.
template <std::size_t N>
void ReadText(const char* path, char (&text)[N]) {
    // A file that can't be opened thus leaves an empty text, in which every search finds nothing
    // and gives 0.
    text[0] = 0;
    const int file = open(path, O_RDONLY | O_CLOEXEC);
    if (file < 0) return;
    const ssize_t bytes = read(file, text, N - 1);
    text[bytes > 0 ? bytes : 0] = 0;
    close(file);
}

u64 FindKb(const char* text, const char* name) {
    // The label is skipped, then strtoull skips the blanks: "MemTotal:   2048 kB" gives 2048 *
    // 1024 = 2097152 bytes.
    const char* at = std::strstr(text, name);
    return at ? std::strtoull(at + std::strlen(name), nullptr, 10) * 1024 : 0;
}

bool IsLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

}  // namespace

PlatCpu PlatCpuGet() {
    PlatCpu cpu = {};
    u32 highest, a, b, c, d;
    if (!__get_cpuid(0, &highest, &b, &c, &d)) return cpu;
    // The vendor's letters lie in EBX, EDX, ECX, in this order: "Genu", "ineI", "ntel".
    std::memcpy(cpu.vendor, &b, 4);
    std::memcpy(cpu.vendor + 4, &d, 4);
    std::memcpy(cpu.vendor + 8, &c, 4);
    __get_cpuid(1, &cpu.signature, &b, &cpu.features2, &cpu.features);
    if (__get_cpuid(0x80000001, &a, &b, &c, &d)) cpu.extended = d;
    return cpu;
}

u64 PlatCpuCycles() {
    return __rdtsc();
}

u32 PlatCpuCount() {
    // The library answers 0 when it can't tell.
    return std::max(1u, std::thread::hardware_concurrency());
}

PlatVersion PlatKernelVersion() {
    PlatVersion version = {};
    utsname name;
    // "6.8.0-45-generic" gives 6, 8 and 0; parts that can't be read stay 0.
    if (!uname(&name)) std::sscanf(name.release, "%u.%u.%u", &version.major, &version.minor, &version.build);
    return version;
}

PlatMemory PlatMemoryGet() {
    char text[4096];
    ReadText("/proc/meminfo", text);
    PlatMemory memory;
    memory.total = FindKb(text, "MemTotal:");
    memory.available = FindKb(text, "MemAvailable:");
    memory.totalSwap = FindKb(text, "SwapTotal:");
    memory.availableSwap = FindKb(text, "SwapFree:");
    // 128 TiB, the half of a 48-bit address space that belongs to the process.
    memory.totalAddress = u64{1} << 47;
    ReadText("/proc/self/status", text);
    memory.availableAddress = memory.totalAddress - FindKb(text, "VmSize:");
    return memory;
}

void PlatMemoryKeep() {
    // Blocks below 32 MiB now come from the heap instead of a mapping of their own, which each
    // free would give back. The heap's end is only returned once more than 64 MiB of it are free.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
}

u64 PlatDiskFree(const char16_t* path) {
    const std::string native = PlatPathFindNative(path);
    struct statvfs info;
    if (native.empty()) return 0;
    if (statvfs(native.c_str(), &info)) {
        PlatSetLastError(PlatErrorFromErrno(errno));
        return 0;
    }
    // f_bavail leaves out the blocks reserved for root and counts in units of f_frsize; it is
    // widened before the multiplication.
    return u64{info.f_bavail} * info.f_frsize;
}

std::u16string PlatUserName() {
    char buffer[4096];
    passwd entry, *found = nullptr;
    if (!getpwuid_r(geteuid(), &entry, buffer, sizeof buffer, &found) && found) return PlatFromUtf8(found->pw_name);
    return PlatEnvironment("USER");
}

void PlatHostName(char* name, u32 bytes) {
    if (gethostname(name, bytes)) name[0] = 0;
    name[bytes - 1] = 0;
}

u32 PlatHostAddresses(std::span<u32> addresses) {
    ifreq rows[16];
    ifconf list = {};
    list.ifc_len = sizeof rows;
    list.ifc_req = rows;
    // Nothing is sent through this socket; the ioctl merely needs one to ask about interfaces.
    const int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (socket < 0) return 0;
    const bool isKnown = !ioctl(socket, SIOCGIFCONF, &list);
    close(socket);
    u32 count = 0;
    // The kernel has set ifc_len to the bytes it filled, so this visits 16 rows at most.
    for (u32 i = 0; isKnown && i < static_cast<u32>(list.ifc_len) / sizeof(ifreq) && count < addresses.size(); ++i) {
        sockaddr_in address;
        std::memcpy(&address, &rows[i].ifr_addr, sizeof address);
        const u32 host = ntohl(address.sin_addr.s_addr);
        if (host >> 24 != 127) addresses[count++] = host;
    }
    return count;
}

PlatLocale PlatLocaleGet() {
    PlatLocale locale = {};
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* text = std::getenv(name);
        if (!text || !*text) continue;
        // "de_CH.UTF-8"; "C" and "POSIX" say nothing.
        u32 length = 0;
        while (IsLetter(text[length]))
            ++length;
        // The first variable that isn't empty decides, even if it names no language: "C" has one
        // letter and "POSIX" five, so both fields stay empty.
        if (length < 2 || length > 3) break;
        std::memcpy(locale.language, text, length);
        if (text[length] == '_' && IsLetter(text[length + 1]) && IsLetter(text[length + 2]))
            std::memcpy(locale.country, text + length + 1, 2);
        break;
    }
    return locale;
}

std::u16string PlatClockPattern() {
    // A locale object of its own leaves the locale of the process, and so its other threads,
    // untouched.
    const locale_t locale = newlocale(LC_TIME_MASK, "", nullptr);
    if (!locale) return u"HH:mm:ss";
    const char* format = nl_langinfo_l(T_FMT, locale);
    const bool hasHalfDays = std::strstr(format, "%I") || std::strstr(format, "%l") || std::strstr(format, "%r");
    freelocale(locale);
    return hasHalfDays ? u"hh:mm:ss tt" : u"HH:mm:ss";
}

std::u16string PlatEnvironment(const char* name) {
    const char* value = std::getenv(name);
    return value ? PlatFromUtf8(value) : std::u16string();
}

std::u16string PlatEnvironmentPath(const char* name) {
    const char* value = std::getenv(name);
    return value ? PlatPathFromNative(value) : std::u16string();
}

bool PlatRandomBytes(std::span<u8> out) {
    // getrandom may fill only a part or be interrupted by a signal; the loop goes on with what is
    // left.
    while (!out.empty()) {
        const ssize_t bytes = getrandom(out.data(), out.size(), 0);
        if (bytes < 0 && errno != EINTR) return false;
        if (bytes > 0) out = out.subspan(static_cast<std::size_t>(bytes));
    }
    return true;
}
