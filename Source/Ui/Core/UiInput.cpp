#include "Ui/Core/UiInput.h"

#include <algorithm>
#include <utility>

#include "Image/ImgFormat.h"
#include "Text/ConstFile.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiApi.h"

namespace {

constexpr u32 FILE_KEY_ICONS = 143032;
constexpr u32 FILE_GAMEPAD_ICONS = 382156;
constexpr u32 KEY_ICONS = 22;
constexpr u32 GAMEPAD_ICONS = 32;
constexpr u32 GAMEPAD_FAMILIES = 3;  // the first one: none is in use

HFrameImageList s_keyIcons;
HFrameImageList s_gamepadIcons[GAMEPAD_FAMILIES];

// The icons of the digits 1 to 9 and 0 come first, then those of F1 to F12.
constexpr u32 NO_ICON = 0xFFFFFFFF;
u32 FindKeyIcon(u32 key) {
    if (key >= KEY_F1 && key <= KEY_F12) return 10 + key - KEY_F1;
    u32 digit = key - '0';
    if (digit > 9) digit = key - KEY_KEYPAD_0;
    return digit > 9 ? NO_ICON : (digit + 9) % 10;
}

}  // namespace

u32 UiInputGetKey(u32 command) {
    u32 place = 0, key;
    return FrameEnumKeyRemap(command, &place, &key) ? key : 0;
}

void UiInputShowHotkey(FrameId windowId, u32 command) {
    const u32 key = UiInputGetKey(command);
    FrameSetHotkeyText(windowId, key ? ConstKeyGetText(key) : TextEncodeId(TEXT_EMPTY));
}

UiInputIcon UiInputGetCommandIcon(u32 command) {
    UiInputIcon icon;
    if (UiGetActiveGamepadFamily()) {
        FrameGamepadBinding binding;
        if (FrameGamepadFindBinding(command, &binding)) {
            icon = UiInputGetGamepadButtonIcon(binding.button);
            icon.binding = binding;
            return icon;
        }
    }

    icon.key = UiInputGetKey(command);
    const u32 index = FindKeyIcon(icon.key);
    if (index == NO_ICON) return icon;
    if (!s_keyIcons) {
        s_keyIcons = FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND,
                                                 GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR, {24, 24}, {128, 128},
                                                 ConstFileName(FILE_KEY_ICONS), KEY_ICONS);
    }
    icon.kind = UI_INPUT_ICON_KEY;
    icon.images = s_keyIcons;
    icon.index = index;
    return icon;
}

UiInputIcon UiInputGetGamepadButtonIcon(u32 button) {
    ASSERT(button < GAMEPAD_BUTTON_COUNT);
    const u32 family = std::max(UiGetActiveGamepadFamily(), 1u);
    ASSERT(family < GAMEPAD_FAMILIES);
    HFrameImageList& images = s_gamepadIcons[family];
    if (!images) {
        images = FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND,
                                             GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA,
                                             {64, 64}, {256, 512}, ConstFileName(FILE_GAMEPAD_ICONS), GAMEPAD_ICONS);
    }
    UiInputIcon icon;
    icon.kind = UI_INPUT_ICON_GAMEPAD;
    icon.images = images;
    icon.index = (button + GAMEPAD_ICONS - 1) % GAMEPAD_ICONS;  // no button: the last one
    return icon;
}

void UiInputAddIcon(FrameId frameId, const Rect4f& rect, const UiInputIcon& icon, u32 layer) {
    if (icon.kind) FrameAddImage(frameId, rect, icon.images, icon.index, layer);
}

void UiInputReleaseIcons() {
    HandleCloseSafe(std::exchange(s_keyIcons, {}));
    for (HFrameImageList& images : s_gamepadIcons)
        HandleCloseSafe(std::exchange(images, {}));
}
