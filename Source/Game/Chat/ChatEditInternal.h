#pragma once
#include "Game/Chat/ChatEdit.h"

void ChatEditReset();  // for another account
