#pragma once
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemWire.h"
#include "Text/ConstLook.h"
#include "View/AvScene.h"

constexpr u32 ANNA = CCharRun::AGENT, WOLF = 20, GUIDE = 21;
constexpr u32 CLASS_WOLF = CHAR_CLASS_NPC + 1, CLASS_GUIDE = CHAR_CLASS_NPC + 2;

// With two classes of animals, and clothes for people.
class Agents : public Views {
protected:
    Agents() {
        for (const u32 id : {CLASS_WOLF, CLASS_GUIDE}) {
            CharMsgClass msg{.classId = id, .flags = CHAR_CLASS_MATCH_DEAD, .level = 3, .look = CHAR_CLASS_LOOK};
            msg.modelFileId = id == CLASS_WOLF ? FILE_HOUND : FILE_BOAR;
            SetText(msg.name, 26000);
            m_run.Receive(msg);
        }
    }
    void Dress(u32 agentId, u32 profession, u32 suit, u32 color) {
        for (u32 piece = 0; piece < ARMOR_PIECES; ++piece) {
            const u32 itemId = 100 * agentId + piece + 1;
            m_run.Receive(
                ItemMsgRecord{.itemId = itemId,
                              .fileId = ConstCompositeArmor(profession, suit, static_cast<EConstArmor>(piece)),
                              .type = 4,
                              .dye = ITEM_DYE_MATERIAL_ANY,
                              .color = color,
                              .value = 0,
                              .flags = ITEM_FLAG_COMPOSITE | ITEM_FLAG_NEW_COLOR,
                              .definition = 0,
                              .quantity = 1});
            constexpr u32 SLOTS[ARMOR_PIECES] = {5, 2, 6, 4, 3};
            m_run.Receive(CharMsgEquip{.agentId = agentId, .slot = SLOTS[piece], .itemId = itemId});
        }
    }
    bool Told(u32 uiMsg) {
        const MsgIds told = m_run.TakeUiMsgs();
        return std::ranges::count(told, uiMsg) == 1;
    }
};
