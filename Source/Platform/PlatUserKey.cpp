#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Platform/PlatFileInternal.h"
#include "Platform/PlatStore.h"
#include "Platform/PlatSystem.h"

bool PlatUserKeyGet(const char* name, std::span<u8, 32> key, bool create) {
    const std::string path = PlatSharedFolder() + '/' + name + ".key";
    const int file = open(path.c_str(), O_RDWR | O_NOFOLLOW | O_CLOEXEC | (create ? O_CREAT : 0), 0600);
    if (file < 0) return false;
    struct stat status;
    const bool isOurs = !flock(file, LOCK_EX) && !fstat(file, &status) && S_ISREG(status.st_mode) &&
                        status.st_uid == getuid() && !(status.st_mode & 077);
    const auto bytes = static_cast<ssize_t>(key.size());
    bool isThere = isOurs && pread(file, key.data(), key.size(), 0) == bytes;
    if (isOurs && !isThere && create)
        isThere = PlatRandomBytes(key) && pwrite(file, key.data(), key.size(), 0) == bytes && !fsync(file);
    close(file);
    return isThere;
}
