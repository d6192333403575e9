/*
 * Keeps the player's template files as records in the shared AccountContext, in step with its own
 * changes on the disk. AccountCliTemplateLoad scans a folder into records of templates and
 * folders, which the enumeration then walks by id. The data of a template is read and decoded when
 * first asked for, then cached in its record. Saving and deleting touch the file first and the
 * record only after success, then tell the frames. The codes in the files come from the functions
 * of AcctTemplate.h.
 */
#include "Game/Account/AcctCliTemplate.h"

#include <algorithm>

#include "Base/File.h"
#include "Base/Path.h"
#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Account/AcctInternal.h"
#include "Game/UiMsg.h"
#include "Platform/PlatFile.h"
#include "Setup/InInstall.h"

namespace {

// Indexed by type, so the order must follow EAccountTemplateType.
constexpr const char16_t* s_directory[ACCOUNT_TEMPLATE_TYPES] = {u"Templates\\Skills", u"Templates\\Equipment"};
constexpr char16_t EXTENSION[] = u".txt";
// Counts the backslash at the beginning. Save still checks the length of the full path.
constexpr u32 MAX_NAME_CHARS = 259;

// Listeners get the address of a local value, good only during the broadcast.
void Post(TUiMsg<const u32&> uiMsg, u32 value) {
    FrameBroadcastMsg(uiMsg, &value);
}

std::u16string GetFolder(u32 type) {
    char16_t path[PATH_CHARS];
    AccountCliTemplateGetFolder(type, ACCOUNT_TEMPLATE_STORE_LOCAL, path);
    return path;
}

// The id must belong to a present record. The reference goes into the vector, so adding or
// removing a template ends its use.
CTemplate& GetTemplate(u32 templateId) {
    auto& templates = AccountGetContext().templates;
    const auto found = std::find_if(templates.begin(), templates.end(),
                                    [&](const CTemplate& each) { return each.templateId == templateId; });
    if (found == templates.end()) ASSERT_FAIL("m_templateIdManager.Validate(templateId)");
    return *found;
}

// The path brings its own backslash: "\Team\Fire" becomes the folder followed by "\Team\Fire.txt".
std::u16string GetFile(u32 type, const std::u16string& path) {
    return GetFolder(type) + path + EXTENSION;
}

// ---- Names ----

// The text as the path of a template, which never leads out of its folder; empty when nothing of it is left.
std::u16string NormalizeName(const char16_t* name) {
    // As an example, "  ..\Fire: 1 " loses its leading spaces and dots, then the doubled
    // backslash, the colon and the last space, and ends as "\Fire 1".
    while (*name && *name <= u' ')
        ++name;
    while (*name == u'.')
        ++name;
    std::u16string path = u"\\";
    for (; *name && path.size() < MAX_NAME_CHARS; ++name) {
        // Dots go everywhere, not just in front, so no ".." can form further on: "a\..\b" becomes
        // "\a\b".
        if (*name < u' ' || StrChr(u".*:/<>|\"?", *name)) continue;
        if (*name == u'\\' && path.back() == u'\\') continue;
        path += *name;
    }
    // The backslash in front is above a space, so this stops there at the latest and back() below
    // has a character to read.
    while (!path.empty() && path.back() <= u' ')
        path.pop_back();
    // A path that ends with a backslash names a folder and no template, so "Team\" is refused like
    // an empty name.
    return path.back() == u'\\' ? std::u16string() : path;
}

// ---- Records ----

void AddDirs(u32 type, const std::u16string& path) {  // all that lead to the file or folder
    AccountContext& context = AccountGetContext();
    // Starts behind the first backslash and takes what stands before each later one: "\A\B\Fire"
    // gives "\A" and "\A\B". The last part is left out, so a folder must be passed with a
    // backslash at its end.
    for (std::size_t end = path.find(u'\\', 1); end != path.npos; end = path.find(u'\\', end + 1)) {
        const std::u16string dir = path.substr(0, end);
        const auto isKnown = [&](const CTemplateDir& each) { return each.type == type && each.path == dir; };
        // Many files share their folders, and a folder must keep one id.
        if (std::any_of(context.dirs.begin(), context.dirs.end(), isKnown)) continue;
        context.dirs.push_back({++context.lastId, type, dir});
    }
}

// Folders and templates draw from the same counter. It is raised before use, so no id is 0, and
// appending keeps the records in the order of ids that FindNext needs.
CTemplate& AddTemplate(u32 type, const std::u16string& path) {
    AccountContext& context = AccountGetContext();
    AddDirs(type, path);
    return context.templates.emplace_back(CTemplate{++context.lastId, type, path, {}, {}});
}

// The record is gone before the message goes out, so a listener must not look the id up. Taking
// the id by value matters, as the caller's copy may lie in the erased record.
void RemoveTemplate(u32 templateId) {
    std::erase_if(AccountGetContext().templates, [&](const CTemplate& each) { return each.templateId == templateId; });
    Post(UI_MSG_TEMPLATE_REMOVED, templateId);
}

// The filter ends with a backslash. "\A\" takes "\A\Fire" but not "\A\B\Fire", where another
// backslash follows.
bool LiesIn(const std::u16string& path, const char16_t* filter) {
    const u32 chars = StrLen(filter);
    return !path.compare(0, chars, filter) && path.find(u'\\', chars) == path.npos;
}

// Records lie in rising order of ids, so the first one above `previous` is the next. The walk goes
// on properly even if the previous record has been removed meanwhile.
template <class Record>
const Record* FindNext(const std::vector<Record>& records, u32 Record::*id, u32 type, const char16_t* filter,
                       u32 previous) {
    for (const Record& record : records) {
        if (record.*id > previous && record.type == type && LiesIn(record.path, filter)) return &record;
    }
    return nullptr;
}

// ---- Files ----

std::u16string ReadCode(const CTemplate& data, u32* error) {
    *error = ACCOUNT_TEMPLATE_BAD_FILE;
    // The error is set ahead of each step. Afterwards BAD_FILE alone means that the file couldn't
    // be opened, as an empty text may also come from an empty file.
    const HFile file = FileOpen(GetFile(data.type, data.path).c_str(), FILE_OPEN_READ | FILE_OPEN_SHARED_READ);
    if (!file) return {};
    const std::span<const char16_t> text = FileLockText(file);
    // Copied, because the text belongs to the lock that is released next.
    std::u16string code(text.begin(), text.end());
    FileUnlock(file, text.data());
    HandleClose(file);
    *error = ACCOUNT_TEMPLATE_BAD_CODE;
    // Decoding wants the exact code, so line breaks, spaces and a byte order mark, which an editor
    // may add, must go first.
    std::erase_if(code, [](char16_t character) { return character <= u' ' || character == 0xFEFF; });
    return code;
}

bool WriteCode(const std::u16string& path, const char16_t* code) {
    // A result other than 0 is a failure. The name may hold new folders, which must exist before
    // the file is written.
    if (PathCreateDirectory(path.c_str(), PATH_FLAG_PARENTS | PATH_FLAG_FILE)) return false;
    // Narrowing each character loses nothing, as codes are plain Base64 letters.
    const std::string text(code, code + StrLen(code));
    return PlatFileReplace(path.c_str(), {reinterpret_cast<const u8*>(text.data()), text.size()}, false);
}

// ---- Both kinds of templates ----

const char16_t* Encode(const AccountTemplateDataSkill& data) {
    return AccountCliTemplateEncodeSkills(data);
}
// These overloads let Load and Save choose the coder by the type of their data.
const char16_t* Encode(const AccountTemplateDataEquip& data) {
    return AccountCliTemplateEncodeEquip(data);
}
bool Decode(const std::u16string& code, AccountTemplateDataSkill* data, u32* error) {
    return AccountCliTemplateDecodeSkills(code.c_str(), data, error);
}
bool Decode(const std::u16string& code, AccountTemplateDataEquip* data, u32* error) {
    return AccountCliTemplateDecodeEquip(code.c_str(), data, error);
}

// `cache` names the member of the record that fits Data. Once it is filled the file isn't read
// again, so a change made to it by another program shows only after the type is unloaded and
// loaded.
template <class Data>
bool Load(u32 templateId, std::optional<Data> CTemplate::*cache, Data* data, u32* error) {
    CTemplate& entry = GetTemplate(templateId);
    if (!(entry.*cache)) {
        const std::u16string code = ReadCode(entry, error);
        // Decoded into a local, so a failure leaves the cache empty and the caller's data
        // untouched, and the next call tries again.
        Data read{};
        if (*error == ACCOUNT_TEMPLATE_BAD_FILE || !Decode(code, &read, error)) return false;
        entry.*cache = read;
    }
    *data = *(entry.*cache);
    *error = ACCOUNT_TEMPLATE_SUCCESS;
    return true;
}

// Each step sets the error that it would fail with, so the early returns need no code of their
// own.
template <class Data>
bool Save(u32 type, std::optional<Data> CTemplate::*cache, const char16_t* name, const Data& data, bool overwrite,
          u32* error) {
    const std::u16string path = NormalizeName(name);
    *error = ACCOUNT_TEMPLATE_BAD_NAME;
    if (path.empty()) return false;
    const std::u16string file = GetFile(type, path);
    *error = ACCOUNT_TEMPLATE_BAD_FILE;
    // The length must leave room for the ending null. A file that is there already counts as
    // BAD_FILE unless overwriting is allowed.
    if (file.size() >= PATH_CHARS || (!overwrite && PathIsFile(file.c_str()))) return false;
    // Comes before any change of the records: if writing fails, they stay as they were and no
    // message is sent.
    if (!WriteCode(file, Encode(data))) return false;
    *error = ACCOUNT_TEMPLATE_SUCCESS;

    auto& templates = AccountGetContext().templates;
    const auto known = std::find_if(templates.begin(), templates.end(),
                                    [&](const CTemplate& each) { return each.type == type && each.path == path; });
    // Kept in a variable because AddTemplate may move the vector, after which `known` can't be
    // compared any more.
    const bool isNew = known == templates.end();
    CTemplate& entry = isNew ? AddTemplate(type, path) : *known;
    entry.*cache = data;
    Post(isNew ? UI_MSG_TEMPLATE_ADDED : UI_MSG_TEMPLATE_CHANGED, entry.templateId);
    return true;
}

}  // namespace

// ---- The store ----

void AccountCliTemplateLoad(u32 type) {
    ASSERT(type < ACCOUNT_TEMPLATE_TYPES);
    AccountContext& context = AccountGetContext();
    if (context.isReady[type]) return;
    // Set even if the scan finds nothing, so a missing folder isn't searched at each call.
    context.isReady[type] = true;
    const std::u16string folder = GetFolder(type);
    TArray<PathFound> found;
    PathFindFiles(found, (folder + u"\\*").c_str(), PATH_FIND_FILES | PATH_FIND_FOLDERS | PATH_FIND_TREE);
    for (const PathFound& file : found) {
        // Cuts off the folder but keeps the backslash after it, which gives the form that Save and
        // the filters use.
        const std::u16string path = file.path + folder.size();
        // A name on the disk may hold backslashes, which would lead out of the folder.
        if ((path + u'\\').find(u"\\..\\") != path.npos) continue;
        if (file.kind & PATH_FIND_FOLDERS) {
            // With the added backslash AddDirs takes in the folder itself, so empty folders are
            // listed too.
            AddDirs(type, path + u'\\');
        } else if (!StrCmpI(PathGetExtension(file.path), EXTENSION)) {
            // The extension is compared without regard to case but has the same length either way:
            // "\Fire.TXT" becomes "\Fire".
            AddTemplate(type, path.substr(0, path.size() - StrLen(EXTENSION)));
        }
    }
    // The templates found aren't announced one by one; listeners enumerate them on this message.
    Post(UI_MSG_TEMPLATE_STORE_READY, type);
}

// Clears the ready flag, so that the next load scans again. The id counter goes on, so an old id
// never names another template.
void AccountCliTemplateUnload(u32 type) {
    ASSERT(type < ACCOUNT_TEMPLATE_TYPES);
    AccountContext& context = AccountGetContext();
    context.isReady[type] = false;
    std::erase_if(context.dirs, [&](const CTemplateDir& dir) { return dir.type == type; });
    // Ids are gathered first, because RemoveTemplate erases from the vector that the loop walks.
    std::vector<u32> templateIds;
    for (const CTemplate& entry : context.templates) {
        if (entry.type == type) templateIds.push_back(entry.templateId);
    }
    for (const u32 templateId : templateIds)
        RemoveTemplate(templateId);
}

bool AccountCliTemplateIsReady(u32 type) {
    ASSERT(type < ACCOUNT_TEMPLATE_TYPES);
    return AccountGetContext().isReady[type];
}

// Writes the found id back for the next call. The 0 at the end would start the walk anew, so
// callers must stop there.
u32 AccountCliTemplateEnum(u32 type, const char16_t* filter, u32* templateId) {
    const CTemplate* const next =
        FindNext(AccountGetContext().templates, &CTemplate::templateId, type, filter, *templateId);
    return *templateId = next ? next->templateId : 0;
}

u32 AccountCliTemplateDirEnum(u32 type, const char16_t* filter, u32* dirId) {
    const CTemplateDir* const next = FindNext(AccountGetContext().dirs, &CTemplateDir::dirId, type, filter, *dirId);
    return *dirId = next ? next->dirId : 0;
}

// The text belongs to the record and lasts only until the list of folders changes.
const char16_t* AccountCliTemplateDirGetPath(u32 dirId) {
    for (const CTemplateDir& dir : AccountGetContext().dirs) {
        if (dir.dirId == dirId) return dir.path.c_str();
    }
    ASSERT_FAIL("m_templateIdManager.Validate(dirId)");
}

void AccountCliTemplateGetFolder(u32 type, u32 store, char16_t* path) {
    ASSERT(type < ACCOUNT_TEMPLATE_TYPES);
    ASSERT(store < ACCOUNT_TEMPLATE_STORES);
    char16_t base[PATH_CHARS];
    InInstallGetUserDataPath(arrsize(base), base);
    PathJoin(path, base, s_directory[type], PATH_CHARS);
}

// ---- Templates ----

const char16_t* AccountCliTemplateGetName(u32 templateId) {
    // Stored paths begin with a backslash, so one is always found: "\Team\Fire" gives "Fire".
    return StrRChr(GetTemplate(templateId).path.c_str(), u'\\') + 1;
}

u32 AccountCliTemplateGetType(u32 templateId) {
    return GetTemplate(templateId).type;
}

u32 AccountCliTemplateGetStore(u32 templateId) {
    // Called only for its check of the id.
    GetTemplate(templateId);
    return ACCOUNT_TEMPLATE_STORE_LOCAL;
}

bool AccountCliTemplateLoadSkills(u32 templateId, AccountTemplateDataSkill* data, u32* error) {
    return Load(templateId, &CTemplate::skills, data, error);
}

bool AccountCliTemplateLoadEquip(u32 templateId, AccountTemplateDataEquip* data, u32* error) {
    return Load(templateId, &CTemplate::equip, data, error);
}

bool AccountCliTemplateSaveSkills(u32 store, const char16_t* name, const AccountTemplateDataSkill& data, bool overwrite,
                                  u32* error) {
    ASSERT(store < ACCOUNT_TEMPLATE_STORES);
    // The type and the member must belong together, as Save takes both on trust. `store` is
    // checked but chooses nothing, there being just one.
    return Save(ACCOUNT_TEMPLATE_TYPE_SKILL, &CTemplate::skills, name, data, overwrite, error);
}

bool AccountCliTemplateSaveEquip(u32 store, const char16_t* name, const AccountTemplateDataEquip& data, bool overwrite,
                                 u32* error) {
    ASSERT(store < ACCOUNT_TEMPLATE_STORES);
    return Save(ACCOUNT_TEMPLATE_TYPE_EQUIP, &CTemplate::equip, name, data, overwrite, error);
}

// Saves a copy under the new name, then deletes the old file, so a failure on the way never loses
// the template. The renamed template has a new id, and listeners hear of one added and one
// removed. Nothing is overwritten: a name already in use, even its own, is refused.
bool AccountCliTemplateRename(u32 templateId, const char16_t* name, u32* error) {
    bool isSaved;
    if (AccountCliTemplateGetType(templateId) == ACCOUNT_TEMPLATE_TYPE_SKILL) {
        AccountTemplateDataSkill data;
        isSaved = AccountCliTemplateLoadSkills(templateId, &data, error) &&
                  AccountCliTemplateSaveSkills(ACCOUNT_TEMPLATE_STORE_LOCAL, name, data, false, error);
    } else {
        AccountTemplateDataEquip data;
        isSaved = AccountCliTemplateLoadEquip(templateId, &data, error) &&
                  AccountCliTemplateSaveEquip(ACCOUNT_TEMPLATE_STORE_LOCAL, name, data, false, error);
    }
    return isSaved && AccountCliTemplateDelete(templateId, error);
}

bool AccountCliTemplateDelete(u32 templateId, u32* error) {
    const CTemplate& entry = GetTemplate(templateId);
    const bool isDeleted = FileDelete(GetFile(entry.type, entry.path).c_str(), nullptr);
    *error = isDeleted ? ACCOUNT_TEMPLATE_SUCCESS : ACCOUNT_TEMPLATE_BAD_FILE;
    // `entry` refers to the erased record after this and must not be used.
    if (isDeleted) RemoveTemplate(templateId);
    return isDeleted;
}
