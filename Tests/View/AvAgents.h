#pragma once
#include "Game/Item/ItemWire.h"
#include "Text/ConstEffect.h"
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
    void CreateItem(u32 itemId, u32 type) {
        m_run.Receive(ItemMsgRecord{.itemId = itemId,
                                    .fileId = FILE_ARROW,
                                    .type = static_cast<u8>(type),
                                    .dye = 0,
                                    .color = 0,
                                    .value = 0,
                                    .flags = ITEM_FLAG_NEW_COLOR,
                                    .definition = 0,
                                    .quantity = 1});
    }

    void Happen(u32 agentId, CharMsgEvent event) {
        event.agentId = agentId;
        m_run.Receive(event);
    }
    // Frames in which nothing is drawn. Answers how many models the last one had behind those of the agents.
    u32 Run(f32 seconds, f32 frame = 0.05f) {
        u32 first = 0, count = 0;
        ModelList models;
        for (f32 passed = frame / 2; passed < seconds; passed += frame) {
            Pass(frame);
            ModelUpdate(frame);
            AvSetCamera(AvGetPosition(ANNA) - Coord3f{0, 300, 100}, AvGetPosition(ANNA));
            models.SetCount(0);
            AvCollectRender(frame, &models, &first, &count);
        }
        return models.Count() - first - count;
    }

    bool Told(u32 uiMsg) {
        const MsgIds told = m_run.TakeUiMsgs();
        return std::ranges::count(told, uiMsg) == 1;
    }
};
