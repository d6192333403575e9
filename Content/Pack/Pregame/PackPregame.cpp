#include "Pack/Pack.h"
#include "Pack/Pregame/Evening.h"

void PackPregame() {
    PackEveningLand();
    PackEveningSky();
    PackEveningThings();
}
