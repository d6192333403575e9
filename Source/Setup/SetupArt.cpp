/*
 * Keeps the setup pictures in the program's read-only data, taken in by the assembler, and hands
 * out one of them as a view of its undecoded bytes.
 */
#include "Setup/SetupArt.h"

#include "Base/Assert.h"

// The assembler takes the files in; CMakeLists.txt tells it where they are.
#define ART(name, file)                                                                                   \
    asm(".section .rodata\n" #name ": .incbin \"Setup/Art/" file "\"\n" #name "End: .byte 0\n.previous"); \
    extern "C" const u8 name[], name##End[];

// The End label stands on an added zero byte, so end minus begin is the file's size without it: a
// file of 300 bytes gives a span of 300.
ART(SetupArtBackground, "Background.jpg")
ART(SetupArtLogo, "Logo.png")
ART(SetupArtBar, "Bar.png")
ART(SetupArtHeader, "Header.png")
ART(SetupArtEmblem, "Emblem.png")
ART(SetupArtFolder, "Folder.png")
ART(SetupArtIcon, "Icon.png")

std::span<const u8> SetupArtGet(ESetupArt art) {
    static constexpr struct {
        const u8 *begin, *end;
    } s_files[] = {
        // in the order of ESetupArt
        {SetupArtBackground, SetupArtBackgroundEnd},
        {SetupArtLogo, SetupArtLogoEnd},
        {SetupArtBar, SetupArtBarEnd},
        {SetupArtHeader, SetupArtHeaderEnd},
        {SetupArtEmblem, SetupArtEmblemEnd},
        {SetupArtFolder, SetupArtFolderEnd},
        {SetupArtIcon, SetupArtIconEnd},
    };
    ASSERT(art < arrsize(s_files));
    return {s_files[art].begin, s_files[art].end};
}
