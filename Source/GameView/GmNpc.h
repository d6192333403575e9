#pragma once
#include "Frame/FrMsg.h"

// What a character or a gadget says to the player, with the answers that the server allows. One window takes one
// answer. The create parameter points to a UiMsgNpcInteract that has a text.
u32 GmNpcInteractProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmNpcChild : i32 { GM_NPC_CHILD_NAME, GM_NPC_CHILD_BUTTON, GM_NPC_CHILD_VIEW };
// Of the view's page; the user data of a choice is its id.
enum EGmNpcPageChild : i32 { GM_NPC_PAGE_CHILD_TEXT, GM_NPC_PAGE_CHILD_CHOICE, GM_NPC_PAGE_CHILD_TEXT_CHOICE };
