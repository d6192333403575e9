#pragma once

void TradeReset();  // the game has ended
