#include "Platform/PlatTextService.h"

static IPlatTextService* s_service = nullptr;

IPlatTextService* PlatTextServiceGet() {
    return s_service;
}
void PlatTextServiceSet(IPlatTextService* service) {
    s_service = service;
}
