/*
 * Keeps login secrets in the desktop's keyring and offers this as a table of four functions, which
 * PlatKeyringGet hands out unless PlatKeyringSet has put another in its place. Read, Write and
 * Erase block until the keyring answers. Each makes its call under a CTimeLimit, whose thread
 * cancels it after TIME_LIMIT, and which registers it in s_running so that Cancel can end it from
 * another thread. When the library or one of its functions can't be found, these three return
 * false.
 */
#include <dlfcn.h>
#include <string.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

#include "Platform/PlatBase.h"
#include "Platform/PlatStore.h"

// The desktop's keyring speaks through libsecret, which is used when it's installed. It keeps one line of
// text for each target: the user name, a line feed, and the bytes of the secret as hexadecimal digits.

namespace {

constexpr auto TIME_LIMIT = std::chrono::seconds(30);

// As libsecret defines it.
struct SecretSchema {
    const char* name;
    i32 flags;
    struct {
        const char* name;
        i32 type;
    } attributes[32];
    i32 reserved;
    void* reserved2[7];
};
// The schema has one attribute; the entry after it has a null name, which ends the list.
constexpr SecretSchema SCHEMA = {"org.halcyra.Login", 0, {{"target", 0}}, 0, {}};

struct Library {
    i32 (*store)(const SecretSchema*, const char* collection, const char* label, const char* password,
                 void* cancellable, void** error, ...);
    char* (*lookup)(const SecretSchema*, void* cancellable, void** error, ...);
    i32 (*clear)(const SecretSchema*, void* cancellable, void** error, ...);
    void (*free)(char* password);
    void* (*cancellableNew)();
    void (*cancel)(void* cancellable);
    void (*unref)(void* object);
    bool isWhole = false;

    Library() {
        void* const file = dlopen("libsecret-1.so.0", RTLD_NOW);
        if (!file) return;
        // Each Find below takes this back when its function is missing, so isWhole promises that
        // every pointer can be called. Check it before using one.
        isWhole = true;
        Find(file, "secret_password_store_sync", &store);
        Find(file, "secret_password_lookup_sync", &lookup);
        Find(file, "secret_password_clear_sync", &clear);
        Find(file, "secret_password_free", &free);
        // The g_ functions belong to libraries that libsecret depends on, and dlsym searches those
        // as well.
        Find(file, "g_cancellable_new", &cancellableNew);
        Find(file, "g_cancellable_cancel", &cancel);
        Find(file, "g_object_unref", &unref);
    }
    template <class F>
    void Find(void* file, const char* name, F* function) {
        *function = reinterpret_cast<F>(dlsym(file, name));
        isWhole &= *function != nullptr;
    }
};
const Library& Secret() {
    // Loaded by the first call, once even if several threads arrive together, and never unloaded.
    static const Library& library = *new Library;
    return library;
}

std::mutex s_runningLock;
void* s_running = nullptr;  // what the last call can be cancelled with, while it runs

// Holds the lock through the cancel. ~CTimeLimit needs the same lock in SetRunning before it gives
// up the object, so the object can't vanish in between.
void Cancel() {
    std::lock_guard lock(s_runningLock);
    if (s_running) Secret().cancel(s_running);
}

void SetRunning(void* cancellable) {
    std::lock_guard lock(s_runningLock);
    s_running = cancellable;
}

// Cancels a call that takes too long, because nobody answers the keyring's question.
class CTimeLimit {
public:
    CTimeLimit() : m_cancellable(Secret().cancellableNew()), m_thread([this] { Wait(); }) { SetRunning(m_cancellable); }
    // The order matters: first Cancel loses sight of the object, then the thread is told to end
    // and joined, and only then is the object released, because both may still be using it.
    ~CTimeLimit() {
        SetRunning(nullptr);
        {
            std::lock_guard lock(m_mutex);
            m_isDone = true;
        }
        m_condition.notify_one();
        m_thread.join();
        Secret().unref(m_cancellable);
    }
    void* Cancellable() { return m_cancellable; }

private:
    void Wait() {
        std::unique_lock lock(m_mutex);
        // wait_for is false only if the time ran out with m_isDone still unset. A call that ends
        // after 2 seconds sets it and wakes the thread, so nothing is cancelled. The flag also
        // covers a call that ends before this wait begins.
        if (!m_condition.wait_for(lock, TIME_LIMIT, [this] { return m_isDone; })) Secret().cancel(m_cancellable);
    }

    void* m_cancellable;
    std::mutex m_mutex;
    std::condition_variable m_condition;
    bool m_isDone = false;
    // Declared last, so that the mutex, the condition and the flag exist before Wait runs on the
    // new thread.
    std::thread m_thread;
};

// Hands the record to found, whose pointers are good only during that call, since the block is
// wiped and freed afterwards. False when there is no record or it has no line feed; found isn't
// called then.
bool Read(const char16_t* target, PlatSecretProc found, void* argument) {
    if (!Secret().isWhole) return false;
    char* record;
    {
        // The inner block ends the time limit before found runs, so the time spent there doesn't
        // count.
        CTimeLimit limit;
        record = Secret().lookup(&SCHEMA, limit.Cancellable(), nullptr, "target", PlatToUtf8(target).c_str(), nullptr);
    }
    if (!record) return false;
    // Measured before decoding, because the secret may contain a zero byte, at which strlen would
    // stop and leave the rest unwiped.
    const std::size_t length = strlen(record);
    const char* digits = strchr(record, '\n');
    if (digits) {
        // Copies the name out before the bytes overwrite it. "bob\n4a6f" gives the user "bob", and
        // digits moves on to the 4.
        const std::u16string user = PlatFromUtf8({record, digits++});
        // The bytes take the place of their digits, so that there is one block to wipe.
        u8* const bytes = reinterpret_cast<u8*>(record);
        u32 count = 0;
        const auto value = [](char digit) { return static_cast<u8>(digit <= '9' ? digit - '0' : digit - 'a' + 10); };
        // Writing can't overtake reading: byte n goes to offset n, while its digits start at 2n +
        // 1 or later. In "bob\n4a6f" the digits at 4 to 7 become 0x4a and 0x6f at 0 and 1. A
        // single digit left at the end is ignored.
        for (; digits[0] && digits[1]; digits += 2)
            bytes[count++] = static_cast<u8>(value(digits[0]) << 4 | value(digits[1]));
        found(argument, user.c_str(), bytes, count);
    }
    explicit_bzero(record, length);
    Secret().free(record);
    return digits;
}

bool Write(const char16_t* target, const char16_t* user, const void* secret, u32 bytes) {
    if (!Secret().isWhole) return false;
    // Read splits at the first line feed, so the user name mustn't contain one.
    std::string record = PlatToUtf8(user) + '\n';
    record.reserve(record.size() + 2 * bytes);  // growing would leave a copy behind
    for (u32 i = 0; i < bytes; ++i) {
        const u8 byte = static_cast<const u8*>(secret)[i];
        // High half first and in lower case, which is what Read decodes: 0x4a becomes "4a".
        record += "0123456789abcdef"[byte >> 4];
        record += "0123456789abcdef"[byte & 15];
    }
    const std::string name = PlatToUtf8(target);
    CTimeLimit limit;
    const bool isStored = Secret().store(&SCHEMA, nullptr, name.c_str(), record.c_str(), limit.Cancellable(), nullptr,
                                         "target", name.c_str(), nullptr);
    explicit_bzero(record.data(), record.size());
    return isStored;
}

bool Erase(const char16_t* target) {
    if (!Secret().isWhole) return false;
    CTimeLimit limit;
    return Secret().clear(&SCHEMA, limit.Cancellable(), nullptr, "target", PlatToUtf8(target).c_str(), nullptr);
}

constexpr PlatKeyring DESKTOP = {Read, Write, Erase, Cancel};
const PlatKeyring* s_keyring = &DESKTOP;

}  // namespace

const PlatKeyring& PlatKeyringGet() {
    return *s_keyring;
}

// Null brings the desktop's keyring back. Only the pointer is kept, so the table must live as long
// as it is in use.
void PlatKeyringSet(const PlatKeyring* keyring) {
    s_keyring = keyring ? keyring : &DESKTOP;
}
