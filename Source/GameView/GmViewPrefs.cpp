/*
 * Carries the player's switches from the preferences to the camera, walking, targeting and name
 * labels. One table ties each preference to a function that applies it; GmViewApplyPrefs goes
 * through all rows, GmViewOnFlagPref only through those of the preference that changed. Several
 * functions also depend on the kind of map or on observing, and they settle that when called, so a
 * new map needs them applied again.
 */
#include "Game/Mission/MsCli.h"
#include "GameView/GmViewInternal.h"
#include "Settings/Pref.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmWalk.h"

// The player's options, handed on to those who keep a copy of them.

namespace {

// Masks of EAvFilter.
constexpr u32 FILTER_LIVING_FOES = 0x2008;
constexpr u32 FILTER_THINGS_AND_TALKERS = AV_FILTER_ITEMS | AV_FILTER_GADGETS | AV_FILTER_TALKERS | AV_FILTER_HENCHMEN;
constexpr u32 FILTER_THINGS_AND_FRIENDS = 0x8000693;
constexpr u32 FILTER_NEAR = 0x404;
constexpr u32 FILTER_NEAR_TEAMS = 0x800249F;

void GmViewApplyAllyPrefs(bool isOn) {
    // All three must hold: the option, a game map and a mission with teams. Otherwise the plain
    // near filter applies.
    const bool showsTeams = isOn && GmViewIsGameMap() && MissionCliGetMapFlags() & MISSION_TEAMS;
    AvSetNearLabelFilter(showsTeams ? GmViewWithoutSelf(FILTER_NEAR_TEAMS) : FILTER_NEAR);
}

void GmViewApplyTargetPrefs(bool isOn) {
    AvSetTargetSearchNearManual(isOn && GmViewIsGameMap());
}

// The flag must be set first, because GmViewApplyLabelPrefs builds the filter from the flags.
void SetNames(u32 flag, bool isOn) {
    g_gmView.Set(flag, isOn);
    GmViewApplyLabelPrefs();
}

struct FlagPref {
    u32 pref;
    void (*apply)(bool isOn);
};
// The two click rows store the opposite of their preference: with PREF_FLAG_CLICK_WALKS on,
// GM_VIEW_FLAG_NO_CLICK_WALK is cleared.
constexpr FlagPref s_flagPrefs[] = {
    {PREF_FLAG_SKILL_FLOATERS, [](bool isOn) { AvSetSkillNoticeMode(isOn); }},
    {PREF_FLAG_CLICK_ACTS, [](bool isOn) { g_gmView.Set(GM_VIEW_FLAG_DOUBLE_CLICK_ACTS, !isOn); }},
    {PREF_FLAG_CLICK_WALKS, [](bool isOn) { g_gmView.Set(GM_VIEW_FLAG_NO_CLICK_WALK, !isOn); }},
    {PREF_FLAG_INVERT_CAMERA, GmCamSetInvertY},
    {PREF_FLAG_WALK_DOUBLE_TAP, GmWalkSetDoubleTap},
    {PREF_FLAG_AUTO_TARGET_COMBAT, AvSetDirectionalTargeting},
    {PREF_FLAG_AUTO_TARGET, AvSetProximityTargeting},
    {PREF_FLAG_TARGET_HIGHLIGHT, GmViewApplyAllyPrefs},
    {PREF_FLAG_SHOW_OTHER_NAMES, [](bool isOn) { SetNames(GM_VIEW_FLAG_OTHER_NAMES, isOn); }},
    {PREF_FLAG_SHOW_TARGET_NAMES, [](bool isOn) { SetNames(GM_VIEW_FLAG_TARGET_NAMES, isOn); }},
    {PREF_FLAG_GAMEPAD_ADVANCED_TARGETING_DYNAMIC_MODE, GmViewApplyTargetPrefs},
};

}  // namespace

u32 GmViewWithoutSelf(u32 filter) {
    return MissionCliIsObserver() ? filter : filter | AV_FILTER_NOT_FOLLOWED;
}

u32 GmViewGetFoeFilter() {
    return GmViewIsGameMap() ? FILTER_LIVING_FOES : AV_FILTER_OWN | AV_FILTER_NOT_FOLLOWED;
}

u32 GmViewGetAllyFilter() {
    constexpr u32 FILTER_FRIENDS = 0x8000093;
    return GmViewIsGameMap() ? GmViewWithoutSelf(FILTER_FRIENDS) : AV_FILTER_TALKERS | AV_FILTER_HENCHMEN;
}

void GmViewApplyLabelPrefs() {
    // The two name options add up; with both off the filter is 0.
    u32 filter = g_gmView.Has(GM_VIEW_FLAG_TARGET_NAMES) ? GmViewGetFoeFilter() : 0;
    if (g_gmView.Has(GM_VIEW_FLAG_OTHER_NAMES))
        filter |= GmViewIsOutpost() ? FILTER_THINGS_AND_TALKERS : GmViewWithoutSelf(FILTER_THINGS_AND_FRIENDS);
    AvSetLabelFilter(filter);
}

void GmViewApplyPrefs() {
    for (const FlagPref& row : s_flagPrefs)
        row.apply(PrefGetFlag(row.pref));
}

void GmViewOnFlagPref(u32 pref) {
    // A preference without a row changes nothing here.
    for (const FlagPref& row : s_flagPrefs)
        if (row.pref == pref) row.apply(PrefGetFlag(pref));
}
