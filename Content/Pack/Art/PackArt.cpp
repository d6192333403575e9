/*
 * Turns a list of picture sizes and file ids into drawn and encoded pictures for the pack. PackArt
 * first lets the ArtAdd functions register drawings of their own by file id, then reads the list;
 * an id without such a drawing gets one by a rule from its size. Ids that come to the same picture
 * share one Picture, which a single job draws once and stores under each of them. Registering has
 * to be finished before the list is read, or the ids would fall to the rules.
 */
#include <cstdio>
#include <cstring>
#include <map>
#include <memory>
#include <tuple>

#include "Pack/Art/Art.h"

namespace {

struct Picture {
    Coord2u dims;
    ArtDraw draw;
    std::vector<u32> fileIds;
};
std::map<u32, std::shared_ptr<Picture>> s_own;  // by file id

// What is drawn by size, and a number that tells pictures of that size apart.
std::pair<ArtDraw, u32> FindRule(Coord2u dims, Coord2u cell, u32 fileId) {
    // Ids 100, 102, 104 become 50, 51, 52 and so run through neighbouring variants; taken
    // undivided modulo an even count they would reach just every other one.
    const u32 number = fileId / 2;  // ids often come in steps of two
    // A cell size goes before all rules on the picture's size. The number may stay 0, as the
    // caller's key holds the cell as well.
    if (cell.x) return {[=](CCanvas& canvas) { ArtDrawSheet(canvas, cell); }, 0};
    if (dims.x == 1024)
        return {[=](CCanvas& canvas) { ArtDrawValley(canvas, number % VALLEY_VIEWS); }, number % VALLEY_VIEWS};
    if (dims.y == 512) return {[=](CCanvas& canvas) { ArtDrawCard(canvas, number % MOTIFS); }, number % MOTIFS};
    if (dims.x == 512 && dims.y >= 128) return {ArtDrawTitle, 0};
    if (dims == Coord2u{64, 64}) {
        const u32 motif = number % MOTIFS;
        return {[=](CCanvas& canvas) { MotifDraw(canvas, motif, {32, 32}, 48, INK_TEXT); }, motif};
    }
    return {ArtDrawPanel, 0};
}

}  // namespace

// The size stays empty until PackArt meets one of the ids in the list. An id registered twice
// keeps its first drawing.
void ArtAdd(std::initializer_list<u32> fileIds, ArtDraw draw) {
    const auto picture = std::make_shared<Picture>(Picture{{}, std::move(draw), {}});
    for (const u32 fileId : fileIds)
        if (!s_own.emplace(fileId, picture).second)
            PackError("Content/Pack/Art", "Picture " + std::to_string(fileId) + " is drawn twice");
}

// Goes past s_own and the list: the caller states the size, and the picture is stored under this
// one id.
void ArtAddFile(u32 fileId, Coord2u dims, ArtDraw draw) {
    PackAddJob([=] {
        CCanvas canvas(dims);
        draw(canvas);
        PackStore(fileId, canvas.Encode());
    });
}

void PackArt() {
    ArtAddControls();
    ArtAddIcons();
    ArtAddAgentTexts();
    ArtAddCompass();
    ArtAddWorldMap();
    ArtAddMapMarks();
    ArtAddInventory();
    ArtAddMenu();
    ArtAddParty();
    ArtAddSkills();
    ArtAddSkillBar();
    ArtAddBuilds();
    ArtAddContests();
    ArtAddScenes();
    ArtAddStore();
    ArtAddVendor();
    ArtAddBooks();

    std::vector<std::shared_ptr<Picture>> pictures;
    std::map<std::tuple<u32, u32, u32, u32, u32>, std::shared_ptr<Picture>> ruled;
    for (const PackLine& line : PackReadLines(PackFolder() / "Art/Pictures.txt")) {
        Coord2u dims, cell;
        int read = 0;
        // The second %n overwrites the first where a cell size follows, so `read` ends behind
        // whatever matched: 5 for "64x64", 11 for "64x64/32x32". %n isn't counted in the result,
        // hence 2 is enough without cells.
        if (std::sscanf(line.text.c_str(), "%ux%u%n/%ux%u%n", &dims.x, &dims.y, &read, &cell.x, &cell.y, &read) < 2) {
            PackError(line.place, "a line is 'width x height = file ids'");
            continue;
        }
        const char* text = line.text.c_str() + read + std::strspn(line.text.c_str() + read, " =");
        for (int next; std::sscanf(text, "%u%n", &read, &next) == 1; text += next) {
            const u32 fileId = static_cast<u32>(read);
            std::shared_ptr<Picture> picture;
            if (const auto own = s_own.find(fileId); own != s_own.end()) {
                picture = own->second;
                if (!picture->fileIds.empty() && picture->dims != dims)
                    PackError(line.place, std::to_string(fileId) + " has another size than those it is drawn with");
                // Taken out once listed, so that what remains after the loop was registered but
                // never listed.
                s_own.erase(own);
            } else {
                const auto [draw, number] = FindRule(dims, cell, fileId);
                // Size, cell and variant settle how a ruled picture looks, so ids that agree in
                // all five numbers share one drawing.
                std::shared_ptr<Picture>& found = ruled[{dims.x, dims.y, cell.x, cell.y, number}];
                if (!found) found = std::make_shared<Picture>(Picture{{}, draw, {}});
                picture = found;
            }
            picture->dims = dims;
            // The first id queues the picture; later ones just add themselves to it.
            if (picture->fileIds.empty()) pictures.push_back(picture);
            picture->fileIds.push_back(fileId);
        }
    }
    for (const auto& [fileId, picture] : s_own)
        PackError("Content/Art/Pictures.txt", "has no picture " + std::to_string(fileId));

    // The largest first, so that none of them is begun last.
    std::stable_sort(pictures.begin(), pictures.end(),
                     [](const auto& a, const auto& b) { return a->dims.x * a->dims.y > b->dims.x * b->dims.y; });
    for (const std::shared_ptr<Picture>& picture : pictures) {
        // The job holds a share of the picture, since the lists here are gone once this returns.
        PackAddJob([picture] {
            CCanvas canvas(picture->dims);
            picture->draw(canvas);
            const PackData data = canvas.Encode();
            for (const u32 fileId : picture->fileIds)
                PackStore(fileId, data);
        });
    }
}
