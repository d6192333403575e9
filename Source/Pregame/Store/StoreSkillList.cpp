/*
 * Fills a list with the skills of a store entry. Rebuild works out the campaign from the entry id,
 * collects skill ids profession by profession and adds a header and still empty rows for each
 * block. The names are decoded one by one, and a block's rows get their skills only when its last
 * name has come, since the order depends on all of them. Icons take a separate path: each row asks
 * for its own and tries again on every update. The row numbers counted while adding items are the
 * addresses used later to fill them.
 */
#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "Frame/Controls/CtlFrameList.h"
#include "Game/Char/CharConst.h"
#include "Pregame/Store/StoreFile.h"
#include "Pregame/Store/StoreInternal.h"
#include "Text/ConstChar.h"
#include "Text/ConstSkill.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiIcon.h"

// The skills that an entry unlocks: by profession, then by name, two in a row.

namespace IUi::Store {
namespace {

struct Skill {
    u32 id;
    std::optional<std::u16string> name;  // once it is decoded
};

bool IsElite(u32 skillId) {
    return ConstSkillGetData(skillId).flags & SKILLFLAG_ELITE;
}

class CStoreSkillHeader : public CUiCtl {
    enum EChild : i32 { CHILD_NAME, CHILD_RULE };

    void OnFrameCreate(FrameParam profession) override {
        constexpr u32 TEXT_OF_ALL_PROFESSIONS = 57818;
        AddText(CHILD_NAME, profession ? ConstCharGetProfessionName(profession.Value()) : TEXT_OF_ALL_PROFESSIONS,
                {.textStyle = TEXT_STYLE_HEADER_2});
        AddRule(m_frameId, CHILD_RULE);
    }

    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        room.Gap(line);
        room.TopMiddle(CHILD_NAME);
        room.Inset(line / 2, UI_EDGES_H);
        room.Top(CHILD_RULE);
    }
};

// The span is sent by address and looks into the block's own vector, so a row takes over the ids
// and doesn't keep the span.
constexpr u32 ROW_MSG_SET = FRAME_MSG_EX;  // std::span<const Skill>, of one or two
constexpr u32 ROW_SKILLS = 2;

class CStoreSkillRow : public CUiCtl {
    static constexpr f32 ICON_SIZE = 32;
    struct Slot {  // its name is the child with its index
        u32 skillId = 0;
        bool isReady = false;
        u32 image = 0;
    };

    void OnFrameCreate(FrameParam) override {
        m_icons = UiIconCreateImageList(ROW_SKILLS, true);
        for (u32 i = 0; i < ROW_SKILLS; ++i) {
            AddText(static_cast<i32>(i), TEXT_EMPTY);
            // The image index is allocated once per slot and stays with it for the row's life;
            // later skills are drawn into the same image.
            m_slots[i].image = FrameImageListAllocIndex(m_icons);
        }
    }
    void OnFrameDestroy() override { HandleClose(m_icons); }

    void Set(const std::span<const Skill>& skills) {
        constexpr GrColor COLOR_ELITE = 0xFFE6B932;
        for (u32 i = 0; i < skills.size(); ++i) {
            // Only the image index is carried over. With isReady back to false, the icon of the
            // new skill is fetched and set again. If the row gets a single skill, the second slot
            // keeps id 0 and is neither fetched nor drawn.
            m_slots[i] = {skills[i].id, false, m_slots[i].image};
            const FrameId nameId = Child(static_cast<i32>(i));
            // The name is read without a check, so a row may be set only once all names of its
            // block are there, which OnFrameTextReady sees to.
            CtlTextSetText(nameId, skills[i].name->c_str());
            CtlTextSetColor(nameId, IsElite(skills[i].id) ? &COLOR_ELITE : &UI_COLOR_TEXT);
        }
        // Asks at once, so that an icon whose file is there already needn't wait for the next
        // update.
        FetchIcons();
    }

    void FetchIcons() {
        for (Slot& slot : m_slots) {
            if (!slot.skillId || slot.isReady) continue;
            slot.isReady = StoreFileFetch(UiGetSkillIconFileId(slot.skillId, false));
            // The file isn't there yet: the slot stays unready and the next update asks again.
            if (!slot.isReady) continue;
            UiIconSetSkill(m_icons, slot.image, slot.skillId, 0);
            Redraw();
        }
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_IMAGE_LAYER)) return;
        // This offset and the width of half a row below have to agree with Arrange, which leaves
        // the place for the icon free beside the name.
        const f32 bottom = FrameGetTextHeight(m_frameId) / 2;
        f32 left = 0;
        for (const Slot& slot : m_slots) {
            const Rect4f rect{left, bottom, left + ICON_SIZE, bottom + ICON_SIZE};
            // Moves on even if the icon isn't ready, so the second one keeps its half: in a row
            // 400 wide they start at 0 and 200.
            left += draw.size.width / ROW_SKILLS;
            if (slot.isReady) FrameAddImage(m_frameId, rect, m_icons, slot.image, FRAME_IMAGE_LAYER);
        }
    }

    void Arrange(CUiRoom& room) override {
        const f32 h = FrameGetTextHeight(m_frameId) / 2, half = room.GetRect().Width() / ROW_SKILLS;
        room.Inset(h, FRAME_MARGIN_BOTTOM);
        f32 height = ICON_SIZE;
        for (u32 i = 0; i < ROW_SKILLS; ++i) {
            CUiRoom cell = room;
            // The first cell gives up its right half, the second its left. Each then loses the
            // icon's width and a gap on the left, where OnFrameDraw puts the picture.
            cell.Inset(half, i ? FRAME_MARGIN_LEFT : FRAME_MARGIN_RIGHT);
            cell.Inset(ICON_SIZE + h, FRAME_MARGIN_LEFT);
            height = std::max(height, cell.Left(static_cast<i32>(i)).Height());
        }
        // The cells were copies, so the space is taken from the room itself only here: the icon's
        // height, or that of a name if it is taller.
        room.Gap(height);
    }

    HFrameImageList m_icons;
    Slot m_slots[ROW_SKILLS];

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ROW_MSG_SET, &CStoreSkillRow::Set>(),
                                             UiOn<FRAME_MSG_UPDATE, &CStoreSkillRow::FetchIcons>()};
};

class CStoreSkillList : public CUiCtl {
    enum EChild : i32 { CHILD_LIST, CHILD_TITLE };
    struct Block {  // of a profession
        u32 firstRow;
        std::vector<Skill> skills;
    };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_SKILLS_TITLE = 353;
        AddView(CHILD_LIST, CtlFrameListProc);
        AddText(CHILD_TITLE, TEXT_SKILLS_TITLE, {TEXT_STYLE_HEADER_2, UI_COLOR_SELECTED, GR_TEXT_SHADOW_DOWN_RIGHT});
    }

    StoreSkillCounts Rebuild(u32 entryId) {
        constexpr u32 PROFESSIONS_UP_TO[] = {7, 7, 9, 11, 11};  // by campaign, with 0 for "all"
        CtlFrameListClear(Child(CHILD_LIST));
        // The list has just been emptied, so the numbering starts again at 0 together with it.
        m_rowCount = 0;
        m_blocks.clear();
        StoreSkillCounts counts;
        const bool hasCore = StoreIsAmong(entryId, STORE_SKILLS_WITH_CORE, 3);
        // The three entries with core skills give campaigns 1 to 3. For the others the distance
        // from STORE_SKILLS is the campaign; an id below it wraps round to a huge number, which
        // the next check turns away like one that is too high.
        const u32 campaign = hasCore ? 1 + entryId - STORE_SKILLS_WITH_CORE : entryId - STORE_SKILLS;
        if (campaign >= std::size(PROFESSIONS_UP_TO)) return counts;
        for (u32 profession = 0; profession < PROFESSIONS_UP_TO[campaign]; ++profession) {
            std::vector<Skill> skills;
            if (hasCore) counts.core += Collect(0, profession, &skills);
            counts.campaign += Collect(campaign, profession, &skills);
            // With core skills every profession gets its header, even over an empty block;
            // otherwise a profession without skills is left out.
            if (hasCore || !skills.empty()) AddBlock(profession, std::move(skills));
        }
        return counts;
    }

    static u32 Collect(u32 campaign, u32 profession, std::vector<Skill>* skills) {
        constexpr u32 NOT_FOR_SALE = SKILLFLAG_NOT_FOR_TEAMS | 0x2000000;
        // The vector may already hold the core skills of this profession, so only the growth is
        // counted: 30 before and 42 after gives 12.
        const std::size_t before = skills->size();
        for (u32 index = 0, skillId; SkillIterNext(campaign, profession, &index, &skillId);)
            if (!(ConstSkillGetData(skillId).flags & NOT_FOR_SALE)) skills->push_back({skillId, {}});
        return static_cast<u32>(skills->size() - before);
    }

    void AddBlock(u32 profession, std::vector<Skill> skills) {
        const FrameId listId = Child(CHILD_LIST);
        CtlFrameListAddItem(listId, 0, m_rowCount++, UiCtlProc<CStoreSkillHeader>, profession);
        // The header has been counted by now, so firstRow is the first row of skills. In a fresh
        // list three skills give header 0, rows 1 and 2, and the next header is 3. Block and rows
        // must exist before the names are asked for, as the answer looks for both.
        m_blocks.push_back({m_rowCount, skills});
        for (u32 i = 0; i < skills.size(); i += ROW_SKILLS)
            CtlFrameListAddItem(listId, 0, m_rowCount++, UiCtlProc<CStoreSkillRow>);
        for (const Skill& skill : skills)  // a copy: the last name may come at once and sort the block
            FrameDecodeText(m_frameId, TextEncodeId(ConstSkillGetData(skill.id).name), skill.id);
    }

    // The name may be one of a list that was shown before.
    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        // A tag that no block holds is passed over. A late name for a skill that is shown again
        // fits just as well, since the tag is the skill's id.
        for (Block& block : m_blocks) {
            const auto skill = std::ranges::find(block.skills, ready.tag, &Skill::id);
            if (skill == block.skills.end()) continue;
            skill->name = ready.text;
            if (std::ranges::all_of(block.skills, [](const Skill& some) { return some.name.has_value(); }))
                ShowBlock(block);
        }
    }

    void ShowBlock(Block& block) const {
        // Core and campaign skills are mixed here, as only the name counts. Id and name move
        // together, so rows stay right.
        std::ranges::sort(block.skills, {}, &Skill::name);
        u32 row = block.firstRow;
        for (std::span<const Skill> rest = block.skills; !rest.empty();) {
            // An odd count leaves one for the last row: three skills go out as two and one.
            const std::span<const Skill> pair = rest.first(std::min<std::size_t>(rest.size(), ROW_SKILLS));
            FrameSendMsg(CtlFrameListGetItemFrameId(Child(CHILD_LIST), row++), ROW_MSG_SET, &pair);
            rest = rest.subspan(pair.size());
        }
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_TITLE);
        room.Gap(FrameGetTextHeight(m_frameId) / 2);
        room.Rest(CHILD_LIST);
    }

    u32 m_rowCount = 0;
    std::vector<Block> m_blocks;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<STORE_SKILL_LIST_MSG_SHOW, &CStoreSkillList::Rebuild>()};
};

}  // namespace

u32 StoreSkillListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreSkillList>(hdr, msg, out);
}

}  // namespace IUi::Store
