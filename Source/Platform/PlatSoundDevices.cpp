/*
 * Keeps one pointer for each of the three sound interfaces, null until one is set; the objects
 * still belong to whoever set them.
 */
#include "Platform/PlatSoundDevices.h"

static IPlatWave* s_wave = nullptr;
static IPlatWasapi* s_wasapi = nullptr;
static IPlatAsio* s_asio = nullptr;

IPlatWave* PlatWaveGet() {
    return s_wave;
}
void PlatWaveSet(IPlatWave* library) {
    s_wave = library;
}
IPlatWasapi* PlatWasapiGet() {
    return s_wasapi;
}
void PlatWasapiSet(IPlatWasapi* library) {
    s_wasapi = library;
}
IPlatAsio* PlatAsioGet() {
    return s_asio;
}
void PlatAsioSet(IPlatAsio* library) {
    s_asio = library;
}
