#pragma once
#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "Base/File.h"

// Pack makes the data archive of the sample world from the sources in Content/. Each kind of content has a function
// here that adds jobs; the jobs run side by side and hand over the files that they made. What is wrong in a source is
// told with its place, and then no archive is written.
//
//   PackBegin("Content");
//   PackTexts();
//   PackFiles& files = PackRun();
//   if (PackGetErrors().empty()) PackWrite("Qz.snapshot", files);

using PackData = std::vector<u8>;
using PackFiles = std::map<u32, std::map<u8, PackData>>;  // by file id and stream

void PackBegin(const std::filesystem::path& folder);
void PackAddJob(std::function<void()> job);  // also from a job
PackFiles& PackRun();
const std::set<std::string>& PackGetErrors();
bool PackWrite(const std::filesystem::path& path, const PackFiles& files);  // equal files give equal archives
// Lets the client read what only it can judge, and writes the ground of its maps to the second path, if there is one.
void PackCheck(const std::filesystem::path& path, const std::filesystem::path& groundPath = {});
void PackClose(HArchive archive);  // waits until everything is on disk

// From jobs.
void PackStore(u32 fileId, PackData data, u8 stream = 0);
void PackStoreBorrower(u32 fileId, PackData data);  // a model with sequences of another file, which is no borrower
void PackStoreWithPicture(u32 fileId, const struct StoredModel& model);  // for the interface
void PackError(const std::string& place, const std::string& text);       // "Content/Text/en/Base.txt:12"

// ---- Sources ----
const std::filesystem::path& PackFolder();
// All files with this extension in a folder of Content and below it, in order of their names.
std::vector<std::filesystem::path> PackFindFiles(const std::filesystem::path& folder, const char* extension);

struct PackLine {
    std::string place;
    std::string text;  // without blanks at its ends, and not empty
};
std::vector<PackLine> PackReadLines(const std::filesystem::path& file);  // without comments, which begin with ';'
PackData PackProfile(const std::u16string& text);                        // as the client reads settings

// Where Debian installs the fonts that letters are drawn with.
#define PACK_FONTS "/usr/share/fonts/opentype/linux-libertine/"

// ---- Kinds of content ----
void PackTexts();
void PackForms();
void PackSettings();
void PackManifests(PackFiles* files);  // of all the others
void PackLicence();
void PackEffects();
void PackModels();
void PackPregame();
void PackPeople();
void PackEffectModels();
void PackBodySounds();
void PackItems();
void PackCipherCase();
void PackMirror();
void PackFonts();
void PackArt();
void PackSounds();
void PackMap();
bool PackExpandMaps();  // need all that stands on them in the default archive
// Where one can walk in each land, for the realm; needs the expanded maps there.
bool PackGround(const std::filesystem::path& target);
