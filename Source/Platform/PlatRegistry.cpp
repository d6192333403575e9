/*
 * Keeps a registry of keys and values in text files. Nothing is cached: a handle holds just a root
 * and a path, and each look-up reads and parses the whole file again. Changes go through Edit,
 * which takes a lock, reads the file, lets the caller's function alter the list and writes
 * everything back when that function reports no error. Keys form a flat list with full paths, so
 * parents and children follow from the backslashes alone.
 */
#include <errno.h>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>

#include "Platform/PlatBase.h"
#include "Platform/PlatFileInternal.h"
#include "Platform/PlatStore.h"

// The file of a root has a line for each key and each of its values, which a person can read and mend:
//
//   [Software\Halcyra\Ostrevale]
//   "Path" = "\\home\\..."
//   "Territory" = 2

struct PlatRegKey {
    EPlatRegRoot root;
    std::u16string path;  // without a last '\'; empty for the root itself
};

namespace {

// The flag decides which of number and text counts.
struct Value {
    std::u16string name;
    bool isNumber;
    u32 number;
    std::u16string text;
};
struct Key {
    std::u16string path;
    std::vector<Value> values;
};
using Keys = std::vector<Key>;

std::u16string s_folder;  // of the tests

// Folds only the letters A to Z, so "PATH" is "path", but letters with accents must match exactly.
// Different lengths are never the same.
bool IsSame(std::u16string_view a, std::u16string_view b) {
    const auto fold = [](char16_t c) { return c >= u'A' && c <= u'Z' ? static_cast<char16_t>(c + 32) : c; };
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [&](char16_t x, char16_t y) { return fold(x) == fold(y); });
}
// Strictly below, at any depth: "A\B" and "A\B\C" are below "A", but "AB" isn't, since a backslash
// has to follow the parent's path. Every path that isn't empty is below the root.
bool IsBelow(std::u16string_view path, std::u16string_view parent) {
    return path.size() > parent.size() &&
           (parent.empty() || (path[parent.size()] == u'\\' && IsSame(path.substr(0, parent.size()), parent)));
}

// Leaves out extra backslashes: "A" and "\B\\C\" give "A\B\C". An empty name gives the parent's
// own path.
std::u16string Join(const PlatRegKey* parent, const char16_t* name) {
    std::u16string path = parent->path;
    for (const char16_t* at = name; *at;) {
        while (*at == u'\\')
            ++at;
        const char16_t* const from = at;
        while (*at && *at != u'\\')
            ++at;
        if (at == from) break;
        if (!path.empty()) path += u'\\';
        path.append(from, at);
    }
    return path;
}

// The pointer leads into the vector and holds only until a key is added or removed.
Key* Find(Keys& keys, std::u16string_view path) {
    const auto found = std::find_if(keys.begin(), keys.end(), [&](const Key& key) { return IsSame(key.path, path); });
    return found == keys.end() ? nullptr : &*found;
}
Value* Find(Key& key, const char16_t* name) {
    const auto found = std::find_if(key.values.begin(), key.values.end(),
                                    [&](const Value& value) { return IsSame(value.name, name); });
    return found == key.values.end() ? nullptr : &*found;
}

// ---- The file ----
std::string FolderOf(EPlatRegRoot root) {
    // One folder can serve both roots, because FileOf gives them different file names.
    if (!s_folder.empty()) return PlatPathToNative(s_folder.c_str());
    if (root == PLAT_REG_MACHINE) return "/etc/halcyra";
    return PlatSharedFolder();
}
std::string FileOf(EPlatRegRoot root) {
    return FolderOf(root) + (root == PLAT_REG_USER ? "/registry.txt" : "/machine-registry.txt");
}

// Keeps any text on one line and its quotes apart from the closing one: a"b becomes "a\"b". Going
// byte by byte is fine, as UTF-8 uses no ASCII bytes inside longer characters.
std::string Quote(const std::u16string& text) {
    std::string out = "\"";
    for (const char c : PlatToUtf8(text)) {
        if (c == '"' || c == '\\') out += '\\';
        if (c == '\n')
            out += "\\n";
        else
            out += c;
    }
    return out + '"';
}

// Takes a quoted text off the line; false when it doesn't begin with one.
bool TakeQuoted(std::string_view* line, std::u16string* text) {
    if (!line->starts_with('"')) return false;
    std::string bytes;
    for (std::size_t i = 1; i < line->size(); ++i) {
        char c = (*line)[i];
        if (c == '"') {
            line->remove_prefix(i + 1);
            *text = PlatFromUtf8(bytes);
            return true;
        }
        if (c == '\\' && i + 1 < line->size()) {
            c = (*line)[++i];
            if (c == 'n') c = '\n';
        }
        bytes += c;
    }
    // The closing quote is missing. The line is still whole, so a value goes on to the number
    // branch of ReadLine, which drops it at the quote mark.
    return false;
}

// Lines that fit neither form are skipped, and so are gone from the file after the next successful
// Edit.
void ReadLine(std::string_view line, Keys* keys) {
    if (line.starts_with('[') && line.ends_with(']')) {
        keys->push_back({PlatFromUtf8(line.substr(1, line.size() - 2)), {}});
        return;
    }
    Value value = {};
    // A value belongs to the last key line above it; before the first one it has nowhere to go.
    if (keys->empty() || !TakeQuoted(&line, &value.name) || !line.starts_with(" = ")) return;
    line.remove_prefix(3);
    if (!TakeQuoted(&line, &value.text)) {
        value.isNumber = true;
        for (const char c : line) {
            if (c < '0' || c > '9') return;
            value.number = value.number * 10 + static_cast<u32>(c - '0');
        }
    }
    keys->back().values.push_back(std::move(value));
}

// A missing file is an empty registry; false when there is one that can't be read.
bool Read(EPlatRegRoot root, Keys* keys) {
    const int file = open(FileOf(root).c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return errno == ENOENT;
    std::string text;
    char buffer[4096];
    ssize_t bytes;
    while ((bytes = read(file, buffer, sizeof buffer)) > 0)
        text.append(buffer, static_cast<std::size_t>(bytes));
    close(file);
    for (std::string_view rest = text; !rest.empty();) {
        // The last line may lack its line break; find then gives npos, and the smaller of the two
        // is the end of the text.
        const std::size_t end = std::min(rest.find('\n'), rest.size());
        ReadLine(rest.substr(0, end), keys);
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    // After a failed read this is -1 and the list may be incomplete. Edit must not write such a
    // list back, or the rest would be lost.
    return bytes == 0;
}

bool Write(const Keys& keys) {
    std::string text;
    for (const Key& key : keys) {
        text += '[' + PlatToUtf8(key.path) + "]\n";
        for (const Value& value : key.values)
            text +=
                Quote(value.name) + " = " + (value.isNumber ? std::to_string(value.number) : Quote(value.text)) + '\n';
    }
    return PlatFileReplaceNative(FileOf(PLAT_REG_USER), text, 0600);
}

// Runs a change that answers a PlatBase.h error, and keeps what it did. Other programs wait meanwhile.
template <class Change>
u32 Edit(const PlatRegKey* key, Change change) {
    if (key->root != PLAT_REG_USER) return PLAT_ERROR_ACCESS_DENIED;
    const std::string folder = FolderOf(PLAT_REG_USER);
    // The lock has a file of its own and is held from before the read until after the write.
    // Otherwise two programs could start from the same state, and the later write would undo the
    // earlier one.
    const int lock = open((folder + "/registry.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock < 0) return PLAT_ERROR_ACCESS_DENIED;
    // A signal can interrupt the wait, which then starts again.
    while (flock(lock, LOCK_EX) && errno == EINTR) {
    }
    Keys keys;
    u32 error = Read(PLAT_REG_USER, &keys) ? change(keys) : PLAT_ERROR_ACCESS_DENIED;
    if (!error && !Write(keys)) error = PLAT_ERROR_IO;
    // Closing also gives up the lock, so it has to come after Write.
    close(lock);
    return error;
}

std::optional<Value> ReadValue(PlatRegKey* key, const char16_t* name) {
    Keys keys;
    // To the caller, a file that can't be read looks the same as a missing value.
    if (!Read(key->root, &keys)) return {};
    Key* const found = Find(keys, key->path);
    Value* const value = found ? Find(*found, name) : nullptr;
    if (!value) return {};
    return *value;
}

bool WriteValue(PlatRegKey* key, const Value& value) {
    return !Edit(key, [&](Keys& keys) -> u32 {
        Key* const found = Find(keys, key->path);
        if (!found) return PLAT_ERROR_FILE_NOT_FOUND;  // deleted since it was opened
        // The old value is replaced as a whole, with its type and the spelling of its name.
        if (Value* const old = Find(*found, value.name.c_str()))
            *old = value;
        else
            found->values.push_back(value);
        return PLAT_ERROR_NONE;
    });
}

}  // namespace

PlatRegKey* PlatRegRoot(EPlatRegRoot root) {
    // Both roots live until the program ends. PlatRegClose deletes what it gets, so they must not
    // be passed to it.
    static PlatRegKey& user = *new PlatRegKey{PLAT_REG_USER, {}};
    static PlatRegKey& machine = *new PlatRegKey{PLAT_REG_MACHINE, {}};
    return root == PLAT_REG_USER ? &user : &machine;
}

PlatRegKey* PlatRegOpen(PlatRegKey* parent, const char16_t* name) {
    Keys keys;
    std::u16string path = Join(parent, name);
    if (!Read(parent->root, &keys) || !Find(keys, path)) return nullptr;
    return new PlatRegKey{parent->root, std::move(path)};
}

PlatRegKey* PlatRegCreate(PlatRegKey* parent, const char16_t* name) {
    std::u16string path = Join(parent, name);
    // A line break would split the key's line in the file.
    if (path.find(u'\n') != path.npos) return nullptr;
    const u32 error = Edit(parent, [&](Keys& keys) -> u32 {
        // Adds each missing key on the way down: for "A\B\C" first "A", then "A\B", then the whole
        // path, where end is npos. The break must come before the next search, as npos + 1 is 0
        // and would start over.
        for (std::size_t end = path.find(u'\\'); !path.empty(); end = path.find(u'\\', end + 1)) {
            if (!Find(keys, path.substr(0, end))) keys.push_back({path.substr(0, end), {}});
            if (end == path.npos) break;
        }
        return PLAT_ERROR_NONE;
    });
    return error ? nullptr : new PlatRegKey{parent->root, std::move(path)};
}

void PlatRegClose(PlatRegKey* key) {
    delete key;
}

u32 PlatRegDelete(PlatRegKey* parent, const char16_t* name) {
    return Edit(parent, [&, path = Join(parent, name)](Keys& keys) -> u32 {
        Key* const found = Find(keys, path);
        if (!found) return PLAT_ERROR_FILE_NOT_FOUND;
        // Children are entries of their own in the list and would stay behind without their
        // parent.
        for (const Key& key : keys)
            if (IsBelow(key.path, path)) return PLAT_ERROR_NOT_EMPTY;
        keys.erase(keys.begin() + (found - keys.data()));
        return PLAT_ERROR_NONE;
    });
}

std::vector<std::u16string> PlatRegList(PlatRegKey* key) {
    Keys keys;
    std::vector<std::u16string> names;
    if (!Read(key->root, &keys)) return names;
    // Skips the parent's path and its backslash. Below "A" that is 2: "A\B" has no further
    // backslash and gives "B", while "A\B\C" has one and is left out.
    const std::size_t from = key->path.empty() ? 0 : key->path.size() + 1;
    for (const Key& each : keys)
        if (IsBelow(each.path, key->path) && each.path.find(u'\\', from) == each.path.npos)
            names.push_back(each.path.substr(from));
    return names;
}

std::optional<std::u16string> PlatRegReadText(PlatRegKey* key, const char16_t* value) {
    std::optional<Value> found = ReadValue(key, value);
    // A number isn't turned into text; the wrong type counts as missing.
    if (!found || found->isNumber) return {};
    return std::move(found->text);
}

std::optional<u32> PlatRegReadNumber(PlatRegKey* key, const char16_t* value) {
    const std::optional<Value> found = ReadValue(key, value);
    if (!found || !found->isNumber) return {};
    return found->number;
}

bool PlatRegWriteText(PlatRegKey* key, const char16_t* value, const char16_t* text) {
    return WriteValue(key, {value, false, 0, text});
}

bool PlatRegWriteNumber(PlatRegKey* key, const char16_t* value, u32 number) {
    return WriteValue(key, {value, true, number, {}});
}

bool PlatRegDeleteValue(PlatRegKey* key, const char16_t* value) {
    return !Edit(key, [&](Keys& keys) -> u32 {
        Key* const found = Find(keys, key->path);
        Value* const old = found ? Find(*found, value) : nullptr;
        if (!old) return PLAT_ERROR_FILE_NOT_FOUND;
        found->values.erase(found->values.begin() + (old - found->values.data()));
        return PLAT_ERROR_NONE;
    });
}

// Null brings the usual folders back. Handles that are already open follow the change, since they
// hold no folder.
void PlatRegSetFolder(const char16_t* folder) {
    s_folder = folder ? folder : u"";
}
