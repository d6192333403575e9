#include <fstream>
#include <iterator>
#include <map>

#include "Pack/Pack.h"
#include "Platform/PlatBase.h"
#include "Text/ConstFile.h"

// All forms in one file. Two windows or children of the same name would become one without a word.
void PackForms() {
    PackAddJob([] {
        std::string all;
        std::map<std::string, std::string> places;  // of all sections, and of the keys in each
        for (const std::filesystem::path& file : PackFindFiles("Forms", ".txt")) {
            std::string section;
            for (const PackLine& line : PackReadLines(file)) {
                std::string name = line.text.substr(0, line.text.find_last_not_of(" \t", line.text.find('=') - 1) + 1);
                for (char& letter : name)
                    letter = static_cast<char>(std::tolower(letter));
                const bool isSection = line.text.front() == '[';
                if (isSection)
                    section = name;
                else if (section.empty() || line.text.find('=') == std::string::npos)
                    PackError(line.place, "a line is '[Window]' or, below that, 'Child = left, top, width, height'");
                const auto [first, isNew] = places.emplace(isSection ? name : section + name, line.place);
                if (!isNew) PackError(line.place, "the same name is in " + first->second);
                all += line.text + '\n';
            }
        }
        PackStore(FILE_FORMS, PackProfile(PlatFromUtf8(all)));
    });
}

// Settings that the client reads as they are.
void PackSettings() {
    static constexpr struct {
        u32 fileId;
        const char* name;
    } FILES[] = {
        {FILE_SOUND_CATEGORIES, "SoundCategories.txt"},
        {FILE_SOUND_ENVIRONMENTS, "SoundEnvironments.txt"},
        {FILE_GAMEPAD_PROFILE, "Gamepad.txt"},
    };
    for (const auto& file : FILES) {
        PackAddJob([&file] {
            std::string all;
            for (const PackLine& line : PackReadLines(PackFolder() / "Settings" / file.name))
                all += line.text + '\n';
            PackStore(file.fileId, PackProfile(PlatFromUtf8(all)));
        });
    }
}

// Texts that are shown as they are written, with one line for each paragraph.
void PackLicence() {
    static constexpr struct {
        u32 fileId;
        const char* name;
    } FILES[] = {{381417, "en.txt"}, {381418, "fr.txt"}, {381419, "de.txt"}, {381420, "es.txt"}};
    for (const auto& file : FILES) {
        PackAddJob([&file] {
            std::ifstream stream(PackFolder() / "Licence" / file.name);
            const std::string text{std::istreambuf_iterator<char>(stream), {}};
            if (text.empty()) PackError(std::string("Content/Licence/") + file.name, "there is no licence");
            PackStore(file.fileId, PackProfile(PlatFromUtf8(text)));
        });
    }
}
