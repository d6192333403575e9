/*
 * Keeps the characters of the pregame scene in slots, each with a counted reference to its model.
 * A character added is placed, given its appearance and dressed; if files of its clothes are
 * missing, it wears starter equipment and waits in a queue that a timer has checked again. Slots
 * are known by index, also in that queue, so removing a character empties its slot without moving
 * the others, and releasing a model must drop its queued loads as well. The character being
 * created occupies a slot of the same list, but has no name there.
 */
#include "Pregame/Scene/PregameCharacters.h"

#include <algorithm>
#include <utility>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Str.h"
#include "Download/DnApi.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharConst.h"
#include "Net/NetCharacter.h"
#include "Text/ConstChar.h"

namespace {

constexpr u32 IDLE = 0x8985FC38;

// ---- Clothes ----

std::span<const CharSummary::Item> GetItems(const CharSummary& summary) {
    // A view into the summary, not a copy, so it mustn't outlive it.
    return {summary.items, summary.itemCount};
}

// Whether all files of its clothes are there.
bool HasFiles(const CharSummary& summary, bool request) {
    // Collects the files of the composite items only. An empty file list counts as complete. The
    // download is requested when the clothes are first loaded; the later checks pass false and
    // just look.
    TArray<u32> compositeIds, fileIds;
    for (const CharSummary::Item& item : GetItems(summary))
        if (CpsIsItemComposite(item.compositeId)) compositeIds.Add(item.compositeId);
    CpsGetManifest(compositeIds.Span(), &fileIds);
    if (request) DownloadRequest(fileIds.Span(), DOWNLOAD_FLAG_HIGH_PRIORITY);
    return std::ranges::all_of(fileIds, [](u32 fileId) { return FileExistsId({}, fileId, 0); });
}

// Only adds items and takes none off, so a model that already wears something else must be cleared
// first. Without displayFlag the two kinds of headgear are skipped.
void Dress(CUiChModel& model, const CharSummary& summary) {
    constexpr u32 TYPE_HELM = 17, TYPE_COSTUME_HEAD = 19;  // that the player may keep off
    for (const CharSummary::Item& item : GetItems(summary)) {
        const u32 type = CpsGetCompositeType(item.compositeId);
        if (!summary.displayFlag && (type == TYPE_HELM || type == TYPE_COSTUME_HEAD)) continue;
        if (CpsIsItemComposite(item.compositeId)) model.SetCompositeItem(item.compositeId, item.color, item.flag);
    }
}

void LoadParts(CPregameScene& scene, u32 slot, const CharSummary& summary) {
    constexpr u32 ANY_COLOR = 14;
    CUiChModel* const charModel = scene.charSlots[slot].model;
    ASSERT(charModel);
    if (HasFiles(summary, true)) return Dress(*charModel, summary);
    // Tested before the push: if the queue already has entries, its timer is already set.
    if (scene.deferred.empty()) FrameSetTimer(scene.frameId, PREGAME_TIMER_DEFERRED, 1);
    scene.deferred.push_back({slot, summary});
    // A summary without a chapter gets that of its profession. If that is 0 too, the maximum below
    // makes it 1.
    u32 chapter = summary.chapter;
    if (!chapter)
        chapter = ConstCharGetProfessionChapter(CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, summary.appearance));
    charModel->SetStarterEquipment(std::max(chapter, 1u), ANY_COLOR);
}

// PregameLoadDeferred asserts that each queued slot has a model, so no entry may stay behind when
// a model is released.
void ForgetDeferred(CPregameScene& scene, u32 slot) {
    std::erase_if(scene.deferred, [slot](const DeferredCharLoad& load) { return load.slot == slot; });
    if (scene.deferred.empty()) FrameKillTimer(scene.frameId, PREGAME_TIMER_DEFERRED);
}

// ---- Slots ----

u32 FindSlot(const CPregameScene& scene, const char16_t* name) {
    // Slots with an empty name are passed over: those never filled, those removed and the one for
    // creation. An empty name therefore finds nothing.
    for (u32 i = 0; i < scene.charSlots.size(); ++i)
        if (scene.charSlots[i].name[0] && !StrCmp(scene.charSlots[i].name, name)) return i;
    return PREGAME_NO_SLOT;
}

void ReleaseSlot(CPregameScene& scene, u32 slot) {
    ForgetDeferred(scene, slot);
    // The pointer is cleared as the reference is given back, which marks the slot as free and
    // makes a second call harmless.
    if (CUiChModel* model = std::exchange(scene.charSlots[slot].model, nullptr)) model->Release();
}

void PlaceCharacter(const CPregameScene& scene, CUiChModel& model) {
    model.SetPosition(scene.origin, scene.forward);
    model.SetSequences(UI_CH_MODEL_IDLE, {&IDLE, 1});
    model.Restart();
}

}  // namespace

void PregameAddCharacter(CPregameScene& scene, const CharSelectSlot& added) {
    PregameCharSlot slot{};
    if (!added.character || !added.model) {
        // An entry without character or model still takes up a slot, so each call adds exactly
        // one.
        scene.charSlots.push_back(slot);
        return;
    }
    const CharacterInfo& character = *added.character;
    // The slot's own reference, given back in ReleaseSlot.
    added.model->AddRef();
    slot.model = added.model;
    StrCopy(slot.name, character.characterName, arrsize(slot.name));
    scene.charSlots.push_back(slot);
    PlaceCharacter(scene, *slot.model);

    CUiChSummary summary;
    // The length is capped at the size of the array it describes. An invalid summary is logged,
    // but the character keeps its slot and goes on with what Get returns.
    if (!summary.Decode({character.summary, std::min<u32>(character.summaryBytes, sizeof character.summary)}))
        LogMsg(LOG_ERROR,
               "Character summary invalid for '%s'.  Please log in with this character to correct the problem.",
               slot.name);
    const u32 appearance = summary.Get().appearance;
    // A race outside the known ones falls back to appearance 0.
    const bool isKnown = CharCliAppearanceGet(CHAR_APPEARANCE_RACE, appearance) < CHAR_APPEARANCE_RACES;
    slot.model->SetAppearance(isKnown ? appearance : 0);
    LoadParts(scene, static_cast<u32>(scene.charSlots.size() - 1), summary.Get());
}

void PregameRemoveCharacter(CPregameScene& scene, const char16_t* name) {
    const u32 slot = FindSlot(scene, name);
    if (slot == PREGAME_NO_SLOT) return;
    ReleaseSlot(scene, slot);
    // The emptied name keeps FindSlot from returning this slot, which stays in the list so that
    // later indices remain valid.
    scene.charSlots[slot].name[0] = 0;
    if (scene.focusSlot == slot) scene.focusSlot = PREGAME_NO_SLOT;
}

void PregameRenameCharacter(CPregameScene& scene, const CharacterNames& names) {
    const u32 slot = FindSlot(scene, names.oldName);
    if (slot != PREGAME_NO_SLOT)
        StrCopy(scene.charSlots[slot].name, names.newName, arrsize(scene.charSlots[slot].name));
}

void PregameClearCharacters(CPregameScene& scene) {
    // The slots must be released one by one first; clear alone wouldn't give back the references
    // or empty the queue.
    for (u32 i = 0; i < scene.charSlots.size(); ++i)
        ReleaseSlot(scene, i);
    scene.charSlots.clear();
    scene.focusSlot = scene.savedFocus = scene.charCreation = PREGAME_NO_SLOT;
}

void PregameFocusCharacter(CPregameScene& scene, const char16_t* name) {
    PregameFocusSlot(scene, name ? FindSlot(scene, name) : PREGAME_NO_SLOT);
}

void PregameFocusSlot(CPregameScene& scene, u32 index) {
    ASSERT(index == PREGAME_NO_SLOT || index < scene.charSlots.size());
    // Stores the new focus and compares the old one in a single step; the same slot again changes
    // nothing. An empty slot or no focus leaves the marker where it is, but the camera is still
    // framed.
    if (std::exchange(scene.focusSlot, index) == index) return;
    if (index != PREGAME_NO_SLOT && scene.charSlots[index].model)
        PregamePlaceFocusMarker(scene, *scene.charSlots[index].model);
    PregameFrameCamera(scene, false);
}

void PregameLoadDeferred(CPregameScene& scene) {
    // The predicate does the work: it dresses each character whose files have arrived and returns
    // true to take it out of the queue.
    std::erase_if(scene.deferred, [&scene](const DeferredCharLoad& load) {
        if (!HasFiles(load.summary, false)) return false;
        CUiChModel* const charModel = scene.charSlots[load.slot].model;
        ASSERT(charModel);
        // Takes off the starter equipment, which Dress would otherwise leave on wherever the
        // clothes don't replace it.
        charModel->ClearItems();
        Dress(*charModel, load.summary);
        return true;
    });
    // Sets the timer again for as long as something is waiting.
    if (!scene.deferred.empty()) FrameSetTimer(scene.frameId, PREGAME_TIMER_DEFERRED, 1);
}

// ---- The new one ----

void PregamePrepareCreation(CPregameScene& scene) {
    // Does nothing without a slot to create in, or while a creation is already under way.
    if (scene.createSlot == PREGAME_NO_SLOT || scene.charCreation != PREGAME_NO_SLOT) return;
    ASSERT(scene.createSlot < scene.charSlots.size());
    u32 slot = scene.createSlot;
    if (scene.charSlots[slot].model) {  // taken: the first free one
        const auto isFree = [](const PregameCharSlot& other) { return !other.model; };
        // If no slot is free, the search ends at the size of the list: with three taken slots it
        // gives 3, and the slot added next has just that index.
        slot = static_cast<u32>(std::ranges::find_if(scene.charSlots, isFree) - scene.charSlots.begin());
        if (slot == scene.charSlots.size()) scene.charSlots.push_back({});
    }
    scene.charCreation = slot;
    auto* model = new CUiChModel;
    // This reference belongs to the slot, and PregameCancelCreation or PregameClearCharacters
    // gives it back.
    model->AddRef();
    model->MakeControlled();
    PlaceCharacter(scene, *model);
    scene.charSlots[slot] = {model, {}};
    scene.focusSlot = PREGAME_NO_SLOT;
}

void PregameCancelCreation(CPregameScene& scene) {
    // The index is reset before ReleaseSlot runs. The slot itself stays in the list, free for the
    // next creation.
    if (scene.charCreation != PREGAME_NO_SLOT) ReleaseSlot(scene, std::exchange(scene.charCreation, PREGAME_NO_SLOT));
}

CUiChModel* PregameGetCreation(const CPregameScene& scene) {
    // One comparison covers both no creation and an index out of range; it relies on
    // PREGAME_NO_SLOT being greater than any index in use.
    return scene.charCreation < scene.charSlots.size() ? scene.charSlots[scene.charCreation].model : nullptr;
}

void PregameSetCreationAppearance(CPregameScene& scene, u32 appearance) {
    CUiChModel* const model = PregameGetCreation(scene);
    if (!model) return;
    model->SetAppearance(appearance);
    CpsUpdate();
    model->Animate(0, nullptr);
    // While the camera is turning or close it is left alone, so a change of appearance doesn't
    // reframe it.
    if (scene.mode != PREGAME_CAMERA_TURN && scene.mode != PREGAME_CAMERA_CLOSE) PregameFrameCamera(scene, false);
    // Read after the new appearance is set, so that the place is scaled to match the model as it
    // is now.
    ModelSetScale(scene.models[PREGAME_MODEL_PLACE], model->GetScale());
}
