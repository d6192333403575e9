/*
 * Builds one table of button keys for each modifier state at compile time and hands the tables to
 * the frame system at start. Separately it reads the tuning of the pointer from a profile file
 * into s_tuning, then passes dead zones, speed, acceleration and flick values on to the input
 * code. The getters return what was loaded last, so UiLoadGamepadTuning has to run before their
 * values mean anything. The slider functions convert between a stored preference and a speed, with
 * 0 kept for no choice.
 */
#include <cmath>
#include <numbers>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Profile.h"
#include "Event/OsInput.h"
#include "Frame/FrApi.h"
#include "Game/Mission/MsCliConfig.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "Text/ConstKey.h"
#include "Ui/Core/UiApi.h"

// What the buttons of gamepads do, and how the pointer moves that they drive.

namespace {

UiGamepadTuning s_tuning;

enum EGamepadAxisAction : u32 { AXIS_MOVEMENT = 1, AXIS_CAMERA = 2 };
// Indexed by axis: the first one moves, the second turns the camera. The same pair goes with each
// modifier's bindings.
constexpr u32 s_axisActions[GAMEPAD_AXIS_COUNT] = {AXIS_MOVEMENT, AXIS_CAMERA};

struct GamepadBindings {
    FrameGamepadButtonKeys buttons[GAMEPAD_BUTTON_COUNT];
};

// While a modifier is held, the buttons under the right thumb are its half of the skill bar.
constexpr GamepadBindings MakeBindings(u32 modifier) {
    // Starts zeroed, so a button that a case does not mention has no key in that table; it does
    // not fall back to the table without a modifier.
    GamepadBindings bindings{};
    FrameGamepadButtonKeys* const buttons = bindings.buttons;
    // Both shoulders keep their modifier keys in all tables, so they mean the same whichever of
    // them is already held.
    buttons[OS_PAD_LEFT_SHOULDER].key = CONST_KEY_GAMEPAD_MODIFIER1;
    buttons[OS_PAD_RIGHT_SHOULDER].key = CONST_KEY_GAMEPAD_MODIFIER2;
    switch (modifier) {
        case 0:
            buttons[OS_PAD_A].key = CONST_KEY_INTERACT;
            buttons[OS_PAD_B].key = CONST_KEY_CLOSE;
            buttons[OS_PAD_X].key = CONST_KEY_NEAR_ACT;
            buttons[OS_PAD_Y] = {0, CONST_KEY_GAMEPAD_INVENTORY, CONST_KEY_WORLD_MAP};
            buttons[OS_PAD_START] = {0, CONST_KEY_START_MENU, CONST_KEY_GAME_MENU};
            buttons[OS_PAD_BACK] = {0, CONST_KEY_VIRTUAL_POINTER, CONST_KEY_OPTIONS};
            buttons[OS_PAD_LEFT_TRIGGER].key = CONST_KEY_TARGET_LEFT;
            buttons[OS_PAD_RIGHT_TRIGGER].key = CONST_KEY_TARGET_RIGHT;
            buttons[OS_PAD_LEFT_STICK].key = CONST_KEY_RUN;
            buttons[OS_PAD_RIGHT_STICK].key = CONST_KEY_CAMERA_FOCUS;
            buttons[OS_PAD_UP].key = CONST_KEY_CYCLE_TARGETS;
            buttons[OS_PAD_DOWN].key = CONST_KEY_NEAR_CYCLE;
            buttons[OS_PAD_RIGHT].key = CONST_KEY_GAMEPAD_WEAPON_SET1;  // the next
            buttons[OS_PAD_LEFT].key = CONST_KEY_GAMEPAD_WEAPON_SET2;
            break;
        case 1:
            buttons[OS_PAD_UP].key = CONST_KEY_PARTY_MEMBER_PREVIOUS;
            buttons[OS_PAD_DOWN].key = CONST_KEY_PARTY_MEMBER_NEXT;
            buttons[OS_PAD_LEFT].key = CONST_KEY_SELF;
            buttons[OS_PAD_RIGHT].key = CONST_KEY_PARTY_CALL;
            buttons[OS_PAD_LEFT_STICK].key = CONST_KEY_TARGET_CLEAR;
            buttons[OS_PAD_RIGHT_STICK].key = CONST_KEY_FOE_NEAREST;
            buttons[OS_PAD_BACK].key = CONST_KEY_QUEST_LOG;
            break;
        case 2:
            buttons[OS_PAD_UP].key = CONST_KEY_ZOOM_IN;
            buttons[OS_PAD_DOWN].key = CONST_KEY_ZOOM_OUT;
            buttons[OS_PAD_RIGHT_TRIGGER].key = CONST_KEY_GAMEPAD_ZOOM_IN;  // of the world map
            buttons[OS_PAD_LEFT_TRIGGER].key = CONST_KEY_GAMEPAD_ZOOM_OUT;
            buttons[OS_PAD_RIGHT_STICK].key = CONST_KEY_REVERSE_CAMERA;
            buttons[OS_PAD_LEFT].key = CONST_KEY_PARTY_FOCUS;
            buttons[OS_PAD_RIGHT].key = CONST_KEY_LABELS;
            buttons[OS_PAD_LEFT_STICK].key = CONST_KEY_ACTION_CANCEL;
            buttons[OS_PAD_BACK].key = CONST_KEY_SCREENSHOT;
            break;
    }
    // The order decides which skill a button gets, and it relies on the skill key codes being
    // consecutive. Modifier 1 gives X, Y, B, A the offsets 0 to 3 from CONST_KEY_SKILL1; modifier
    // 2 gives them 4 to 7.
    constexpr u32 SKILL_BUTTONS[] = {OS_PAD_X, OS_PAD_Y, OS_PAD_B, OS_PAD_A};
    // Testing modifier first keeps the loop out of table 0, where modifier - 1 would wrap around
    // and the keys set above for A, B, X and Y would be overwritten.
    for (u32 i = 0; modifier && i < arrsize(SKILL_BUTTONS); ++i)
        buttons[SKILL_BUTTONS[i]].key = CONST_KEY_SKILL1 + (modifier - 1) * u32{arrsize(SKILL_BUTTONS)} + i;
    return bindings;
}
// The index is the modifier state: 0 for none, then the left and the right shoulder. MODIFIER_KEYS
// in UiGamepadStart has to keep the same order.
constexpr GamepadBindings s_bindings[OS_GAMEPAD_MODIFIER_COUNT] = {MakeBindings(0), MakeBindings(1), MakeBindings(2)};

}  // namespace

void UiGamepadStart() {
    if (!FeatureIsEnabled(FEATURE_GAMEPAD)) return;
    FrameGamepadSupportEnable();
    for (u32 modifier = 0; modifier < OS_GAMEPAD_MODIFIER_COUNT; ++modifier)
        FrameGamepadSetBindings(modifier, s_bindings[modifier].buttons, s_axisActions);
    constexpr u32 MODIFIER_KEYS[] = {0, CONST_KEY_GAMEPAD_MODIFIER1, CONST_KEY_GAMEPAD_MODIFIER2};
    FrameGamepadSetModifierKeys(MODIFIER_KEYS);
    // The bindings are installed whatever the player's preference says; the preference only sets
    // the modifier mode.
    FrameSetGamepadModifierMode(PrefGetFlag(PREF_FLAG_ENABLE_GAMEPAD));
}

void UiLoadGamepadTuning(u32 fileId) {
    const HProfile profile = ProfileCreate();
    // Without the file the defaults hold.
    if (!ProfileAddFile(profile, ConstFileName(fileId)))
        LogMsg(LOG_ERROR, "Frame: Failed to load form file %#08x", fileId);
    const auto read = [&](const char16_t* key, f32 defaultValue, u32 index = 0) {
        return ProfileGetFloat(profile, u"", key, defaultValue, index);
    };
    UiGamepadTuning& tuning = s_tuning;
    // The file gives the angle in degrees, but its cosine is stored: 45 becomes about 0.707. A
    // larger angle therefore gives a smaller value.
    tuning.autorunCancel = std::cos(read(u"GamepadAutorunCancelAngle", 45) * std::numbers::pi_v<f32> / 180);
    tuning.cursorAccelerationTime = read(u"GamepadCursorAccelerationTime", 0.5f);
    tuning.cursorMaxSnapArea = read(u"GamepadCursorMaxSnapArea", 10000);
    tuning.cursorDiameter = ProfileGetUnsigned(profile, u"", u"GamepadCursorDiameter", 40);
    tuning.cursorOverlaySize = ProfileGetUnsigned(profile, u"", u"GamepadCursorOverlaySize", 14);
    // All speeds come from one key, each from the value at its own index; an entry that is not
    // there becomes 1.
    for (u32 i = 0; i < arrsize(tuning.cursorSpeeds); ++i)
        tuning.cursorSpeeds[i] = read(u"GamepadCursorSpeeds", 1, i);
    tuning.cursorDeadZones[0] = read(u"GamepadCursorXDeadzone", 0.05f);
    tuning.cursorDeadZones[1] = read(u"GamepadCursorYDeadzone", 0.05f);
    tuning.flickThreshold = read(u"GamepadFlickThreshold", 0.8f);
    tuning.flickTimeout = read(u"GamepadFlickTimeout", 0.3f);
    // The read lambda uses this handle, so all reading has to be done by here.
    HandleClose(profile);

    FrameGamepadSetDeadZones(tuning.cursorDeadZones[0], tuning.cursorDeadZones[1]);
    const u32 chosen = PrefGetValue(PREF_VALUE_GAMEPAD_CURSOR_SPEED);
    // A stored preference of 0 means that the player chose nothing, and the tuned speed applies.
    // That speed comes from s_tuning, so this has to follow the reading above.
    const f32 speed = chosen ? UiGamepadSliderToSpeed(chosen) : UiGetGamepadCursorSpeed();
    // The acceleration is what reaches full speed in the given time: speed 1 in 0.5 seconds gives
    // 2. A time of 0 or less passes 0 and avoids the division.
    GamepadSetSpeed(speed, tuning.cursorAccelerationTime > 0 ? speed / tuning.cursorAccelerationTime : 0);
    GamepadSetFlickParams(tuning.flickThreshold, tuning.flickTimeout, tuning.cursorMaxSnapArea);
}

const UiGamepadTuning& UiGetGamepadTuning() {
    return s_tuning;
}

f32 UiGetGamepadCursorSpeed() {
    // Of the tuned speeds, the second is the one used when the player has not chosen any.
    return s_tuning.cursorSpeeds[1];
}

// 0 stands for the tuned speed.
f32 UiGamepadSliderToSpeed(u32 value) {
    // The caller must sort out 0 first, since value - 1 is unsigned and would wrap to a huge
    // speed. From there 1 gives 0.0, 101 gives 1.0 and 151 gives 1.5.
    return static_cast<f32>(value - 1) / 100;
}
u32 UiGamepadSpeedToSlider(f32 speed) {
    // Adding 1 keeps a chosen speed of 0 distinct from no choice: 0.0 becomes 1 and 1.0 becomes
    // 101. Rounding absorbs the float error, so a slider value survives the way there and back.
    return MathRoundToUnsigned(speed * 100) + 1;
}

u32 UiGetActiveGamepadFamily() {
    const i32 pad = FrameGamepadGetActivePad();
    // A negative pad number means there is none; it is tested before the cast, which would turn it
    // into a huge index.
    return FrameIsGamepadActive() && pad >= 0 ? OsGamepadGetApi(static_cast<u32>(pad)) : 0;
}
