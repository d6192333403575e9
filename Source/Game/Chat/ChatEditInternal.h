#pragma once

void ChatEditReset();  // for another account
