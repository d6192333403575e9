#pragma once
#include "Game/Char/CharConst.h"
#include "Ui/Core/UiScreens.h"

// What the player has chosen so far for a new character. The pages of the creation read it and write it, and hear of
// changes by the messages CR_MSG_ (Game/UiMsg.h); they never talk to each other. The game server dresses the character:
// it is asked one thing at a time, and answers with items.

enum ECreateState : u32 {
    CREATE_STATE_CHAPTER = 0,
    CREATE_STATE_PROFESSION = 1,
    CREATE_STATE_SEX = 2,
    CREATE_STATE_APPEARANCE = 3,
    CREATE_STATE_BODY = 4,
    CREATE_STATE_NAME = 5,
    CREATE_STATES = 6,  // also: none yet
};

enum ECrSlot : u32 {  // of the equipment
    CR_SLOT_HEAD = 0,
    CR_SLOT_TORSO = 1,
    CR_SLOT_LEGS = 2,
    CR_SLOT_HANDS = 3,
    CR_SLOT_FEET = 4,
    CR_ARMOR_SLOTS = 5,  // then the hands
    EQUIPMENT_SLOTS = 9,
};
constexpr u32 CR_COLORS = 8;  // that are offered for clothes: ConstItemGetCreationColor

enum ECrFlag : u32 { CR_FLAG_SHOW_HELM = 0x1, CR_FLAG_PVP = 0x2 };

class CrContext {
public:
    explicit CrContext(FrameId previewFrame);  // the scene that shows the character
    void Tick();                               // sends what has waited; with each frame

    // ---- For the screen ----
    void SetPvp(bool isPvp);
    void MarkCreated() { m_isCreated = true; }  // the server is asked nothing more
    void SetProfession(u32 profession);         // as the server has it
    void OnItemAdded(u32 itemId);
    void OnItemRemoved(u32 itemId);
    bool CanCreate() const;

    // ---- For the pages ----
    u32 GetAppearanceWord() const { return GetAppearanceWordForSex(m_sex); }
    u32 GetAppearanceWordForSex(u32 sex) const { return m_appearances[m_campaign][sex][m_profession]; }
    u32 GetAppearance(u32 property) const { return CharCliAppearanceGet(property, GetAppearanceWord()); }
    u32 GetChoiceCount(u32 property) const;         // for faces, hair, and colours of hair and skin
    u32 GetChoice(u32 property) const;              // its index
    u32 MakeChoice(u32 property, u32 index) const;  // the current word with another choice
    u32 GetCampaignIndex() const { return m_campaign; }
    u32 GetSex() const { return m_sex; }
    u32 GetChapter() const { return m_chapter; }
    u32 GetProfession() const { return m_profession; }
    u32 GetState() const { return m_state; }
    FrameId GetPreviewFrame() const { return m_previewFrame; }
    bool IsPvp() const { return TestFlags(CR_FLAG_PVP); }
    bool TestFlags(u32 mask) const { return m_flags & mask; }
    bool IsProfessionAvailable(u32 profession) const;
    u32 GetSlotColour(u32 slot) const;
    u32 GetSlotItem(u32 slot) const;  // 0 none
    bool IsSlotBusy(u32 slot) const;  // it will have another item
    static u32 SlotToEquipSlot(u32 slot);

    void SetSex(u32 sex);
    void SetAppearance(u32 property, u32 index);  // of a choice; of the height the value
    void SetChapter(u32 chapter);
    void SetNameValid(bool isValid);
    void RequestProfession(u32 profession);
    void SetSlotColour(u32 slot, u32 color);
    void SetFlags(u32 mask) { ChangeFlags(m_flags | mask); }
    void ClearFlags(u32 mask) { ChangeFlags(m_flags & ~mask); }
    void SetState(u32 state);

private:
    static constexpr u32 PROFESSION_NONE = CHAR_PROFESSIONS;

    void ChangeFlags(u32 flags);
    void ApplyProfession(u32 profession);
    void SendSlot(u32 slot);
    void BeginNetRequest();
    void EndNetRequest();
    void PlayMusic() const;

    u32 m_appearances[CHAR_APPEARANCE_RACES][CHAR_APPEARANCE_SEXES][CHAR_PROFESSIONS];
    const FrameId m_previewFrame;
    bool m_isNameValid = false;
    bool m_isCreated = false;
    bool m_netRequestPending = false;
    u32 m_flags = 0;
    u32 m_campaign = 0;
    u32 m_chapter = 0;  // 0 none yet
    u32 m_sex;
    u32 m_profession = 1;
    u32 m_state = CREATE_STATES;
    u32 m_slotItems[EQUIPMENT_SLOTS] = {};
    u32 m_slotColors[EQUIPMENT_SLOTS];
    u32 m_requestedSlots = 0, m_deferredSlots = 0;  // bits
    u32 m_slotTime = 0;                             // ms, of the last change
    u32 m_pendingProfession = PROFESSION_NONE;
    u32 m_professionTime = 0;
};
