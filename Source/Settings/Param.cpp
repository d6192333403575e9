/*
 * Reads the command line into three arrays, one each for flags, strings and numbers, and answers
 * questions about it by id. The range an id lies in picks the array, and its distance from the
 * start of that range picks the slot. ParamParse must run before the getters are of use, as until
 * then everything is 0 or empty. ParamSave and ParamLoad carry the same arrays through a
 * recording.
 */
#include "Settings/Param.h"

#include "Base/Cmd.h"
#include "Base/Path.h"
#include "Base/Str.h"

namespace {

// ParamParse sorts the results by id and not by type, so a string option needs an id from the
// string range and a number one from the number range. Ids without a row can't be given by the
// user, but ParamSetFlag can set them.
constexpr CmdDefinition s_options[] = {
    {CMD_TYPE_STRING, u"authsrv", PARAM_AUTHSRV},
    {CMD_TYPE_SWITCH, u"autologin", PARAM_AUTOLOGIN},
    {CMD_TYPE_SWITCH, u"bmp", PARAM_BMP},
    {CMD_TYPE_STRING, u"character", PARAM_CHARACTER},
    {CMD_TYPE_SWITCH, u"diag", PARAM_DIAG},
    {CMD_TYPE_SWITCH, u"dsound", PARAM_DSOUND},
    {CMD_TYPE_STRING, u"email", PARAM_EMAIL},
    {CMD_TYPE_SWITCH, u"exit", PARAM_EXIT},
    {CMD_TYPE_UNSIGNED, u"fps", PARAM_FPS},
    {CMD_TYPE_SWITCH, u"fqdn", PARAM_FQDN},
    {CMD_TYPE_SWITCH, u"lodfull", PARAM_LODFULL},
    {CMD_TYPE_SWITCH, u"image", PARAM_IMAGE},
    {CMD_TYPE_SWITCH, u"log", PARAM_LOG},
    {CMD_TYPE_STRING, u"map", PARAM_MAP},
    {CMD_TYPE_SWITCH, u"mce", PARAM_MCE},
    {CMD_TYPE_SWITCH, u"mute", PARAM_MUTE},
    {CMD_TYPE_SWITCH, u"nodownload", PARAM_NODOWNLOAD},
    {CMD_TYPE_SWITCH, u"nofqdn", PARAM_NOFQDN},
    {CMD_TYPE_SWITCH, u"nopatchui", PARAM_NOPATCHUI},
    {CMD_TYPE_SWITCH, u"noshaders", PARAM_NOSHADERS},
    {CMD_TYPE_SWITCH, u"nosound", PARAM_NOSOUND},
    {CMD_TYPE_SWITCH, u"noui", PARAM_NOUI},
    {CMD_TYPE_SWITCH, u"oldfov", PARAM_OLDFOV},
    {CMD_TYPE_SWITCH, u"smix", PARAM_SMIX},
    {CMD_TYPE_STRING, u"password", PARAM_PASSWORD},
    {CMD_TYPE_SWITCH, u"perf", PARAM_PERF},
    {CMD_TYPE_STRING, u"playback", PARAM_PLAYBACK},
    {CMD_TYPE_UNSIGNED, u"port", PARAM_PORT},
    {CMD_TYPE_STRING, u"portal", PARAM_PORTAL},
    {CMD_TYPE_STRING, u"portaldll", PARAM_PORTALDLL},
    {CMD_TYPE_SWITCH, u"prefresetlocal", PARAM_PREFRESETLOCAL},
    {CMD_TYPE_STRING, u"record", PARAM_RECORD},
    {CMD_TYPE_SWITCH, u"repair", PARAM_REPAIR},
    {CMD_TYPE_SWITCH, u"resetmap", PARAM_RESETMAP},
    {CMD_TYPE_SWITCH, u"sndasio", PARAM_SNDASIO},
    {CMD_TYPE_SWITCH, u"sndfastbuf", PARAM_SNDFASTBUF},
    {CMD_TYPE_SWITCH, u"sndwinmm", PARAM_SNDWINMM},
    {CMD_TYPE_UNSIGNED, u"sai", PARAM_SAI},
    {CMD_TYPE_UNSIGNED, u"stress", PARAM_STRESS},
    {CMD_TYPE_SWITCH, u"uisizenormal", PARAM_UISIZENORMAL},
    {CMD_TYPE_SWITCH, u"uninstall", PARAM_UNINSTALL},
    {CMD_TYPE_SWITCH, u"update", PARAM_UPDATE},
    {CMD_TYPE_SWITCH, u"windowed", PARAM_WINDOWED},
};

// The ranges give 44 flags, 12 strings and 6 numbers. Gaps in the numbering are slots that stay
// unused.
u32 s_flags[PARAM_STRING_FIRST - PARAM_FLAG_FIRST];
char16_t s_strings[PARAM_VALUE_FIRST - PARAM_STRING_FIRST][PATH_CHARS];
u32 s_values[PARAM_TERM - PARAM_VALUE_FIRST];

}  // namespace

void ParamParse() {
    static bool s_isParsed = false;
    if (s_isParsed) return;
    s_isParsed = true;
    const HCmdParser parser = CmdParserCreate(s_options);
    // A word that means nothing must not cost the options behind it.
    CmdParse(parser, {.extraWord = [](const char16_t*, void*) { return true; }});
    // Everything is copied out of the parser, so it can be closed below. "fps" with id 58, for
    // example, lands in s_values[58 - 56], the third slot.
    for (const CmdDefinition& option : s_options) {
        const u32 id = option.id;
        if (id < PARAM_STRING_FIRST)
            s_flags[id] = CmdGetValue(parser, id);
        else if (id < PARAM_VALUE_FIRST)
            StrCopy(s_strings[id - PARAM_STRING_FIRST], CmdGetString(parser, id), PATH_CHARS);
        else
            s_values[id - PARAM_VALUE_FIRST] = CmdGetValue(parser, id);
    }
    HandleClose(parser);
}

u32 ParamGetFlag(u32 flag) {
    ASSERT(flag - PARAM_FLAG_FIRST < arrsize(s_flags));
    return s_flags[flag - PARAM_FLAG_FIRST];
}

const char16_t* ParamGetString(u32 string) {
    // One comparison checks both ends: an id below the range wraps round when subtracted, so 43 -
    // 44 becomes 0xFFFFFFFF and fails.
    ASSERT(string - PARAM_STRING_FIRST < arrsize(s_strings));
    return s_strings[string - PARAM_STRING_FIRST];
}

u32 ParamGetValue(u32 value) {
    ASSERT(value - PARAM_VALUE_FIRST < arrsize(s_values));
    return s_values[value - PARAM_VALUE_FIRST];
}

bool ParamSetFlag(u32 flag, u32 value) {
    ASSERT(flag - PARAM_FLAG_FIRST < arrsize(s_flags));
    s_flags[flag - PARAM_FLAG_FIRST] = value;
    return true;
}

bool ParamSetString(u32 string, const char16_t* text) {
    ASSERT(string - PARAM_STRING_FIRST < arrsize(s_strings));
    StrCopy(s_strings[string - PARAM_STRING_FIRST], text, PATH_CHARS);
    return true;
}

// ---- Recordings ----

static bool IsRecorded(u32 string) {
    // The password stays out of recordings, and a run keeps its own paths for playing back and
    // recording. Saving and loading must both ask here, or the strings would be read into the
    // wrong slots.
    return string != PARAM_PASSWORD && string != PARAM_PLAYBACK && string != PARAM_RECORD;
}

// The order is flags, numbers, then each recorded string as its length and its characters without
// a terminator. There are no ids in it, so a change to the ranges or to IsRecorded makes older
// recordings unreadable.
void ParamSave(TArray<u8>* blob) {
    CByteWriter writer(*blob);
    writer.Write(s_flags);
    writer.Write(s_values);
    for (u32 string = PARAM_STRING_FIRST; string < PARAM_VALUE_FIRST; ++string) {
        if (!IsRecorded(string)) continue;
        const std::u16string_view text = ParamGetString(string);
        writer.Write(static_cast<u32>(text.size()));
        writer.WriteArray(std::span(text));
    }
}

void ParamLoad(CByteReader* blob) {
    // Flags are joined, so a switch given to the playback stays on. Numbers and strings are
    // replaced by the recorded ones.
    for (u32& flag : s_flags)
        flag |= blob->Read<u32>();
    blob->ReadTo(s_values, sizeof s_values);
    for (u32 string = PARAM_STRING_FIRST; string < PARAM_VALUE_FIRST; ++string) {
        if (!IsRecorded(string)) continue;
        TArray<char16_t> text;
        blob->ReadArray(&text, blob->Read<u32>());
        // The terminator isn't in the recording and has to be added before the text is used as a
        // string.
        text.Add(0);
        ParamSetString(string, text.Data());
    }
}
