#pragma once
#include "Base/Types.h"

// Styles, states and flags of frames. Plain numbers and no enums: a word often joins the bits of the
// engine with those of a class.

// ---- Styles, given to FrameCreate or added by a class ----
constexpr u32 FRAME_STYLE_HIDDEN = 0x1;
constexpr u32 FRAME_STYLE_DISABLED = 0x2;
constexpr u32 FRAME_STYLE_EPHEMERAL = 0x8;          // a menu: a press outside, Escape or another menu destroys it
constexpr u32 FRAME_STYLE_MODAL = 0x10;             // shuts out the pointer and the keys of everything below it
constexpr u32 FRAME_STYLE_POPUP = 0x20;             // above the tree, in the order of activation; stays on the screen
constexpr u32 FRAME_STYLE_NORMALIZED_INPUT = 0x40;  // points run from -1 to 1; may draw in FRAME_MSG_RENDER_3D
constexpr u32 FRAME_STYLE_FILL = 0x80;              // always covers its parent's client rectangle
constexpr u32 FRAME_STYLE_PARENT_LAYOUT = 0x100;    // its parent is laid out again when its size may have changed
constexpr u32 FRAME_STYLE_PARENT_SIZE = 0x200;      // then its parent's size may have changed too
constexpr u32 FRAME_STYLE_OVERLAY = 0x400;          // above all popups, by layer
constexpr u32 FRAME_STYLE_TABSTOP = 0x1000;         // Tab and a click give it the focus (CtlDefProc)
constexpr u32 FRAME_STYLE_EX = 0x2000;              // the first bit that a class may use

// ---- State, changed by the engine only ----
constexpr u32 FRAME_STATE_SCROLLED = 0x1;
constexpr u32 FRAME_STATE_CLIPPED = 0x2;  // lies wholly outside what its parent shows
constexpr u32 FRAME_STATE_CREATED = 0x4;
constexpr u32 FRAME_STATE_DESTROYING = 0x8;
constexpr u32 FRAME_STATE_DISABLED = 0x10;
constexpr u32 FRAME_STATE_FOCUS = 0x20;
constexpr u32 FRAME_STATE_HOVER = 0x40;
constexpr u32 FRAME_STATE_DROP_TARGET = 0x80;
constexpr u32 FRAME_STATE_HIDDEN = 0x200;
constexpr u32 FRAME_STATE_OWN_OPACITY = 0x400;  // gets FRAME_MSG_OPACITY instead of having its models faded
constexpr u32 FRAME_STATE_LAID_OUT = 0x800;     // has a valid rectangle
constexpr u32 FRAME_STATE_NO_RENDER_3D = 0x1000;
constexpr u32 FRAME_STATE_LAYOUT_DIRTY = 0x2000;
constexpr u32 FRAME_STATE_CACHE = 0x4000;    // disappears while the interface is hidden, but for modal frames
constexpr u32 FRAME_STATE_MOVING = 0x8000;   // a window dragged by its title
constexpr u32 FRAME_STATE_SIZING = 0x10000;  // a window dragged by its border
constexpr u32 FRAME_STATE_TRANSPARENT = 0x20000;
constexpr u32 FRAME_STATE_INVISIBLE = FRAME_STATE_CLIPPED | FRAME_STATE_HIDDEN | FRAME_STATE_TRANSPARENT;
constexpr u32 FRAME_STATE_INITIAL = FRAME_STATE_CACHE | 0x100;

// ---- Placement ----
// Anchors of a FramePosition. Both sides stretch the frame, neither centres it.
constexpr u32 FRAME_ANCHOR_FORM = 0x1;  // by the parent's form, else at its corner; every new frame
constexpr u32 FRAME_ANCHOR_LEFT = 0x2;
constexpr u32 FRAME_ANCHOR_BOTTOM = 0x4;
constexpr u32 FRAME_ANCHOR_RIGHT = 0x8;
constexpr u32 FRAME_ANCHOR_TOP = 0x10;
constexpr u32 FRAME_ANCHOR_MAXIMIZED = 0x20;  // kept for the window's class

// Place in a shrinking rectangle: FrameMarginsLayout and Ui::CLayout.
constexpr u32 FRAME_MARGIN_BOTTOM = 0x1;
constexpr u32 FRAME_MARGIN_CENTER = 0x2;  // on the axes without an edge or a fill
constexpr u32 FRAME_MARGIN_LEFT = 0x4;
constexpr u32 FRAME_MARGIN_RIGHT = 0x8;
constexpr u32 FRAME_MARGIN_TOP = 0x10;
constexpr u32 FRAME_MARGIN_FILL_H = 0x20;
constexpr u32 FRAME_MARGIN_FILL_V = 0x40;
constexpr u32 FRAME_MARGIN_STACK_H = 0x80;  // take the frame's width off the rectangle
constexpr u32 FRAME_MARGIN_STACK_V = 0x100;
constexpr u32 FRAME_MARGIN_EDGE_FLAGS = 0x1D;
constexpr u32 FRAME_MARGIN_HORIZONTAL_MASK = 0x2E;
constexpr u32 FRAME_MARGIN_VERTICAL_MASK = 0x53;

// Flags of a form's control. The letters of a form file are B L R T S H V.
constexpr u32 FRAME_FORM_BOTTOM = 0x1;  // keeps the distance to that edge
constexpr u32 FRAME_FORM_LEFT = 0x2;
constexpr u32 FRAME_FORM_RIGHT = 0x4;
constexpr u32 FRAME_FORM_TOP = 0x8;
constexpr u32 FRAME_FORM_SCREEN = 0x10;   // the container is the screen
constexpr u32 FRAME_FORM_HCENTER = 0x20;  // the position is an offset from the centre
constexpr u32 FRAME_FORM_VCENTER = 0x40;
constexpr u32 FRAME_FORM_BY_CODE = 0x80000000;  // set by the engine: found by child code

// Anchors of a tooltip (FrameSetTipPlacement), on the frame and on the tip; neither side = the centre.
constexpr u32 FRAME_TIP_BOTTOM = 0x1;
constexpr u32 FRAME_TIP_LEFT = 0x2;
constexpr u32 FRAME_TIP_RIGHT = 0x4;
constexpr u32 FRAME_TIP_TOP = 0x8;

// Layout items (FrameLayoutAdd): how a child hangs on its parent or on a sibling.
constexpr u32 FRAME_LAYOUT_ABOVE = 0x1;
constexpr u32 FRAME_LAYOUT_RIGHT_OF = 0x2;
constexpr u32 FRAME_LAYOUT_LEFT_OF = 0x4;
constexpr u32 FRAME_LAYOUT_BELOW = 0x8;
constexpr u32 FRAME_LAYOUT_SIBLING_CELL = 0x10;  // measured from the edge of the sibling's whole cell
constexpr u32 FRAME_LAYOUT_SPACED = 0x20;        // with a gap of one line of text
constexpr u32 FRAME_LAYOUT_BOTTOM = 0x40;
constexpr u32 FRAME_LAYOUT_CENTER = 0x80;
constexpr u32 FRAME_LAYOUT_LEFT = 0x100;
constexpr u32 FRAME_LAYOUT_RIGHT = 0x200;
constexpr u32 FRAME_LAYOUT_TOP = 0x400;
constexpr u32 FRAME_LAYOUT_PARENT = 0x800;  // the edges are the parent's; the first item always has it
constexpr u32 FRAME_LAYOUT_FILL_WIDTH = 0x10000;
constexpr u32 FRAME_LAYOUT_FILL_HEIGHT = 0x20000;
constexpr u32 FRAME_LAYOUT_NO_MEASURE_HEIGHT = 0x40000;
constexpr u32 FRAME_LAYOUT_NO_MEASURE_WIDTH = 0x80000;
constexpr u32 FRAME_LAYOUT_MATCH_SIBLING = 0x100000;     // as high (beside) or wide (above, below) as the sibling
constexpr u32 FRAME_LAYOUT_LIMIT_TO_SIBLING = 0x200000;  // at most that
constexpr u32 FRAME_LAYOUT_GROW_TO_SIBLING = 0x400000;   // at least that
constexpr u32 FRAME_LAYOUT_COLLAPSE_HIDDEN = 0x4000000;

// ---- Input ----
constexpr u32 FRAME_ALL_FLAGS = 0xFFFFFFFF;  // to clear them all

constexpr u32 FRAME_MOUSE_LEFT = 0x1;
constexpr u32 FRAME_MOUSE_MIDDLE = 0x2;
constexpr u32 FRAME_MOUSE_RIGHT = 0x4;
constexpr u32 FRAME_MOUSE_DROP = 0x8;    // can be a drop target
constexpr u32 FRAME_MOUSE_HOVER = 0x10;  // a tooltip needs it
constexpr u32 FRAME_MOUSE_WHEEL = 0x20;
constexpr u32 FRAME_MOUSE_SCROLL = 0x40;
constexpr u32 FRAME_MOUSE_DEFAULT = FRAME_MOUSE_LEFT | FRAME_MOUSE_HOVER;

constexpr u32 FRAME_TOUCH_SINGLE = 0x1;
constexpr u32 FRAME_TOUCH_MULTI = 0x2;  // may hold more than one

constexpr u32 FRAME_GAMEPAD_MSG = 0x1;             // gets FRAME_MSG_GAMEPAD
constexpr u32 FRAME_GAMEPAD_STICK_ROOT = 0x2;      // gets FRAME_MSG_GAMEPAD_STICK
constexpr u32 FRAME_GAMEPAD_BUTTON_ROOT = 0x4;     // gets FRAME_MSG_GAMEPAD_BUTTON_DOWN and _UP
constexpr u32 FRAME_GAMEPAD_NAVIGABLE = 0x8;       // can be the gamepad focus
constexpr u32 FRAME_GAMEPAD_CANDIDATE = 0x10;      // directions lead to it
constexpr u32 FRAME_GAMEPAD_SNAP = 0x20;           // the pointer snaps to it
constexpr u32 FRAME_GAMEPAD_SCOPE = 0x40;          // directions search inside it
constexpr u32 FRAME_GAMEPAD_SELF_NAVIGATE = 0x80;  // gets FRAME_MSG_GAMEPAD_NAVIGATE first

constexpr u32 FRAME_KEY_PRIORITY = 0x1;  // wins over the focus
constexpr u32 FRAME_KEY_ALT = 0x2;       // exactly these modifiers must be held; not the bits of a key record
constexpr u32 FRAME_KEY_ANY_MODIFIERS = 0x4;
constexpr u32 FRAME_KEY_CTRL = 0x8;
constexpr u32 FRAME_KEY_REPEAT = 0x10;
constexpr u32 FRAME_KEY_SHIFT = 0x20;
constexpr u32 FRAME_KEY_REGISTERED = 0x40;  // set by the engine
constexpr u32 FRAME_KEY_ALWAYS = 0x80;      // no modal frame shuts it out

// ---- Text ----
// How a text lies in its rectangle. (How its letters look is the text flags of the fonts.)
constexpr u32 FRAME_TEXT_ALIGN_CENTER = 0x1;
constexpr u32 FRAME_TEXT_ALIGN_RIGHT = 0x2;
constexpr u32 FRAME_TEXT_VALIGN_CENTER = 0x4;
constexpr u32 FRAME_TEXT_VALIGN_BOTTOM = 0x8;
constexpr u32 FRAME_TEXT_SINGLE_LINE = 0x10;

constexpr i32 FRAME_TEXT_STYLE_DEFAULT = -1;  // the frame's own, which a new frame takes from its parent

// ---- Content layers, drawn in this order ----
constexpr u32 FRAME_CONTENT_LAYERS = 10;
enum EFrameLayer : u32 {
    FRAME_BACKGROUND_LAYER = 0,
    FRAME_BORDER_LAYER = 1,  // of a window
    FRAME_BUTTON_LAYER = 2,
    FRAME_TITLE_LAYER = 3,
    FRAME_BOX_LAYER = 4,    // boxes, tracks, arrows, the selected row
    FRAME_IMAGE_LAYER = 5,  // images, thumbs
    FRAME_TEXT_LAYER = 6,
    FRAME_CARET_LAYER = 7,  // seen in the focused frame only, blinking
    FRAME_SELECTION_LAYER = 8,
    FRAME_OVERLAY_LAYER = 9,
};

constexpr u32 FRAME_FADE_DESTROY = 0x1;      // destroy the frame at the end
constexpr u32 FRAME_FADE_FOCUS = 0x2;        // give it the focus at the end
constexpr u32 FRAME_FADE_FROM_SOURCE = 0x4;  // start at the source opacity at once

// ---- Relations, elements, cursors ----
enum EFrameRelation : u32 {
    FRAME_REL_DEPTH_FIRST = 0,  // the lowest child in drawing order
    FRAME_REL_CHILD_FIRST = 1,
    FRAME_REL_DEPTH_NEXT = 2,
    FRAME_REL_CHILD_LAST = 3,
    FRAME_REL_DEPTH_PREV = 4,
    FRAME_REL_CHILD_NEXT = 5,
    FRAME_REL_CHILD_PREV = 6,
    FRAME_REL_DEPTH_LAST = 7,
};

enum EFrameElement : u32 {
    FRAME_ELEMENT_NONE = 0,
    FRAME_ELEMENT_CLIENT = 1,
    FRAME_ELEMENT_CLOSE = 2,
    FRAME_ELEMENT_TOP_LEFT = 4,
    FRAME_ELEMENT_TOP_RIGHT = 5,
    FRAME_ELEMENT_BOTTOM_RIGHT = 6,
    FRAME_ELEMENT_BOTTOM_LEFT = 7,
    FRAME_ELEMENT_TOP = 8,
    FRAME_ELEMENT_RIGHT = 9,
    FRAME_ELEMENT_BOTTOM = 10,
    FRAME_ELEMENT_LEFT = 11,
    FRAME_ELEMENT_TITLE = 12,
    FRAME_ELEMENT_MAXIMIZE = 13,
};

constexpr i32 FRAME_CHILD_TIP = -1;  // children of the root that the engine makes
constexpr i32 FRAME_CHILD_DRAG = -2;
constexpr i32 FRAME_CHILD_POINTER = -3;  // of the gamepad

enum EFrameCursor : u32 {
    FRAME_CURSOR_ARROW = 0,
    FRAME_CURSOR_LINK = 1,
    FRAME_CURSOR_SIZE_H = 2,
    FRAME_CURSOR_SIZE_V = 3,
    FRAME_CURSOR_SIZE_RISING = 4,   // top right to bottom left
    FRAME_CURSOR_SIZE_FALLING = 5,  // top left to bottom right
    FRAME_CURSORS = 6,
};

// ---- Gamepad ----
constexpr u32 GAMEPAD_BUTTON_COUNT = 21;
constexpr u32 GAMEPAD_AXIS_COUNT = 6;
constexpr u32 OS_GAMEPAD_MODIFIER_COUNT = 3;
constexpr u32 FRAME_GAMEPAD_MODIFIER_NONE = 0;

enum EFrameGamepadAction : u32 {
    FRAME_GAMEPAD_ACTION_NONE = 0,
    FRAME_GAMEPAD_ACTION_ACCEPT = 1,
    FRAME_GAMEPAD_ACTION_CANCEL = 2,
    FRAME_GAMEPAD_ACTION_LEFT = 3,
    FRAME_GAMEPAD_ACTION_RIGHT = 4,
    FRAME_GAMEPAD_ACTION_UP = 5,
    FRAME_GAMEPAD_ACTION_DOWN = 6,
};
