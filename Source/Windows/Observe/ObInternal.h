#pragma once
#include "Frame/FrApi.h"
#include "Game/Mission/MsCliObserve.h"

// The list of games in the window, and the card of the chosen one below it.

u32 ObGameListProc(const FrameHdr* hdr, const void* msg, void* out);

enum EObGames : u32 {  // those whose category is
    OB_GAMES_COLLAPSED = 1,
    OB_GAMES_EXPANDED = 2,
    OB_GAMES_ALL = OB_GAMES_COLLAPSED | OB_GAMES_EXPANDED,
};
enum EObGameListMsg : u32 {
    OB_LIST_MSG_ADD = FRAME_MSG_EX,  // MissionObserve
    OB_LIST_MSG_COLLECT,             // value: EObGames; out std::vector<u32>, to which their keys are appended
    OB_LIST_MSG_REMOVE,              // value: key
    OB_LIST_MSG_SELECT_FIRST,
};
enum EObGameListNotify : u32 {
    OB_LIST_NOTIFY_COLLAPSE = FRAME_NOTIFY_EX,  // or its opposite
    OB_LIST_NOTIFY_ACTIVATE,                    // a double click
    OB_LIST_NOTIFY_SELECT,                      // param: key, 0 none
};

u32 ObGameCardProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 OB_CARD_MSG_SHOW = FRAME_MSG_EX;  // value: key, 0 none

constexpr u32 OB_TEXT_THE_WILD = 834;  // who plays against a team that is alone
