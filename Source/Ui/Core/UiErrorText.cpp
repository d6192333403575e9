/*
 * Turns a failure into a coded text for the player. UiErrorGetText looks for a text that fits the
 * request, falls back to one that depends on the code alone, and finally adds the addresses of
 * servers where they help. The tables hold the plain cases; functions handle those that need a
 * name, a time, a territory or a second text. The code handed back is the one to show, which for
 * the store is put together from two numbers.
 */
#include <span>

#include "Base/Str.h"
#include "Game/Mission/MsCliConnect.h"
#include "Net/NetEvent.h"
#include "Net/NetLogin.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiError.h"

// Which text tells of which failure.

namespace {

struct ErrorText {
    u32 code;
    u32 textId;
};

// ---- By code alone ----

constexpr u32 TEXT_OTHER_ERROR = 1272;
constexpr u32 TEXT_CONNECTION = 1262;
// Codes without a row get TEXT_OTHER_ERROR. Codes 128 and 167 are missing because their texts take
// another text as an argument; UiErrorGetCodeText builds them. The row for 45 isn't used for a
// login, where GetLoginText gives the suspension text instead.
constexpr ErrorText s_codeTexts[] = {
    {3, TEXT_CONNECTION},
    {4, TEXT_CONNECTION},
    {5, 1258},
    {6, 1255},
    {7, 1257},
    {9, 1283},
    {10, TEXT_CONNECTION},
    {11, 1265},
    {12, 1256},
    {13, TEXT_CONNECTION},
    {15, TEXT_CONNECTION},
    {16, TEXT_CONNECTION},
    {17, 1279},
    {19, TEXT_CONNECTION},
    {20, TEXT_CONNECTION},
    {24, TEXT_CONNECTION},
    {26, 1264},
    {34, 1302},
    {35, 1282},
    {40, TEXT_CONNECTION},
    {41, 1266},
    {42, TEXT_CONNECTION},
    {43, 1267},
    {44, 1268},
    {45, 1271},
    {46, TEXT_CONNECTION},
    {47, 1281},
    {48, TEXT_CONNECTION},
    {49, 1263},
    {50, TEXT_CONNECTION},
    {56, TEXT_CONNECTION},
    {57, TEXT_CONNECTION},
    {58, 79601},
    {72, TEXT_CONNECTION},
    {93, 1284},
    {94, 1299},
    {95, 1300},
    {102, 1244},
    {103, 1243},
    {104, 1246},
    {105, 1247},
    {107, 1254},
    {109, TEXT_CONNECTION},
    {116, 1288},
    {119, 1250},
    {120, 1248},
    {121, 1249},
    {122, 1251},
    {125, 1297},
    {126, 1298},
    {127, TEXT_CONNECTION},
    {133, 1245},
    {140, 1306},
    {141, 1305},
    {164, 1259},
    {165, 1260},
    {180, 61773},
    {181, 41983},
    {186, 47358},
    {207, 59815},
    {223, 81475},
    {241, TEXT_CONNECTION},
    {247, 99707},
    {253, 79604},
};

// ---- Suspended accounts ----

// By the reason; with the number of hours that are left, and for good.
constexpr u32 TEXT_SUSPENDED = 1323, TEXT_SUSPENDED_FOREVER = 1310;
// Reason 25 has no row, since its text needs a further argument. Reasons 20, 26 and 27 have one
// only in the table below, so with a time left they get TEXT_SUSPENDED.
constexpr ErrorText s_suspensions[] = {
    {1, 1319},  {2, 1321},  {4, 1322},  {5, 1318},   {6, 1317},   {7, 1316},   {10, 1320},
    {12, 1324}, {13, 1325}, {14, 1326}, {15, 1327},  {16, 1328},  {17, 1329},  {18, 1330},
    {19, 1331}, {21, 1333}, {22, 1334}, {28, 85985}, {29, 88053}, {30, 88053},
};
constexpr ErrorText s_suspensionsForever[] = {
    {4, 1315},  {5, 1309},   {6, 1308},   {7, 1307},   {16, 1311},  {17, 1312},  {18, 1313},
    {19, 1314}, {20, 81870}, {26, 81875}, {27, 81874}, {29, 88053}, {30, 88053},
};

// The first matching row wins, so a second row with the same code would never be reached.
u32 Find(std::span<const ErrorText> texts, u32 code, u32 otherwise) {
    for (const ErrorText& text : texts) {
        if (text.code == code) return text.textId;
    }
    return otherwise;
}

// ---- The store ----

struct PortalTexts {  // for the portal's codes from the first to the last, one after the other
    // Both ends belong to the range.
    u32 firstCode, lastCode;
    u32 firstTextId;
};
// The ranges don't overlap, so a code fits one at most. There are gaps, for example 1033 to 1035
// and 1050, whose codes get no text from here. A range may only cover codes whose text ids follow
// one another without a break; otherwise it has to be split.
constexpr PortalTexts s_portalTexts[] = {
    {1001, 1008, 39379}, {1009, 1021, 39388}, {1022, 1022, 38529}, {1023, 1032, 39401}, {1036, 1049, 39411},
    {1051, 1071, 39425}, {1072, 1072, 40463}, {1073, 1078, 39446}, {1079, 1080, 38534}, {1081, 1082, 39452},
    {1083, 1087, 39372}, {1088, 1089, 39454}, {1090, 1090, 39377}, {1091, 1092, 39456}, {1093, 1093, 39378},
    {1094, 1110, 39458}, {1111, 1111, 39387}, {1112, 1125, 39475}, {1126, 1126, 40833}, {1129, 1129, 78168},
    {1131, 1131, 38529}, {1132, 1132, 77601}, {1133, 1133, 77643}, {1175, 1175, 58887}, {1187, 1187, 68153},
    {1188, 1188, 77602}, {1189, 1189, 81086}, {1190, 1203, 81326}, {1204, 1204, 81088}, {1205, 1238, 81340},
    {1239, 1240, 81089}, {1241, 1252, 81374}, {1253, 1253, 81091}, {1254, 1255, 81386}, {1256, 1257, 81092},
    {1258, 1288, 81388}, {1289, 1289, 81094}, {1290, 1296, 81419}, {1297, 1297, 81095}, {1298, 1322, 81426},
    {1323, 1323, 81096}, {1324, 1338, 81451}, {1339, 1339, 81087}, {1340, 1346, 81466}};

// Null if the store has no text of its own for the failure; UiErrorGetText then falls back to the
// text for error.code.
const char16_t* GetPortalText(const UiNetError& error) {
    switch (error.code) {
        case NET_ERR_SHOP_CLOSED:
            return TextEncodeId(40825);
        case 174:
            return TextEncodeId(41252);
        case NET_ERR_PORTAL:
        case 179:
            for (const PortalTexts& texts : s_portalTexts) {
                if (error.portalCode < texts.firstCode || error.portalCode > texts.lastCode) continue;
                // Portal code 1010 lies in the range from 1009, so its text is 39388 + 1010 - 1009
                // = 39389.
                const u32 textId = texts.firstTextId + error.portalCode - texts.firstCode;
                // An id without a text is passed over, and the search ends in null rather than in
                // an empty message.
                if (TextExists(textId)) return TextEncodeId(textId);
            }
    }
    return nullptr;
}

// ---- By the request ----

constexpr u32 TEXT_NAME_UNKNOWN = 1277;
constexpr u32 TEXT_EMAIL_IN_USE = 1270;

const char16_t* EncodeName(u32 textId, const char16_t* name) {
    return TextEncodeIdArgs(textId, {{TEXT_STR1, name}});
}

const char16_t* EncodeAccountName(u32 textId, const char16_t* name) {
    // The mask has eight characters whatever the name, so it doesn't give away the length.
    return EncodeName(textId, PrefGetFlag(PREF_FLAG_HIDE_ACCOUNT_NAME) ? u"********" : name);
}

// Owns the characters that Get returns, so the object must outlive their use as an argument.
class CAddressText {  // empty for no address
public:
    explicit CAddressText(const ExeAddress* address) {
        if (address && address->host) ExeAddrToString(*address, m_text, arrsize(m_text), EXE_ADDR_HOST_AND_PORT);
    }
    const char16_t* Get() const { return m_text; }

private:
    char16_t m_text[32] = {};
};

// Names the server that the failure tells of, and after a broken connection the last one that the player was on.
const char16_t* AddAddresses(u32 errorCode, const ExeAddress* address, const char16_t* text) {
    constexpr u32 TEXT_WITH_ADDRESS = 1241, TEXT_WITH_ADDRESSES = 38864;
    const CAddressText told(address);
    ExeAddress last;
    if (errorCode == NET_ERR_NO_SERVER) last = MissionCliGetLastServerAddr();
    const CAddressText kept(&last);
    // The last server counts only if it is known and isn't the one already told. With A told and B
    // kept both are named; with A and A, or with A alone, just A; with B alone, B; with neither
    // the text stays as it is.
    const bool isKeptNew = *kept.Get() && StrCmp(kept.Get(), told.Get()) != 0;
    if (*told.Get() && isKeptNew)
        return TextEncodeIdArgs(TEXT_WITH_ADDRESSES,
                                {{TEXT_CODED1, text}, {TEXT_STR2, told.Get()}, {TEXT_STR3, kept.Get()}});
    const char16_t* const server = isKeptNew ? kept.Get() : told.Get();
    return *server ? TextEncodeIdArgs(TEXT_WITH_ADDRESS, {{TEXT_CODED1, text}, {TEXT_STR2, server}}) : text;
}

// The district's servers take no accounts of the player's territory. Names the server when that is known.
const char16_t* GetTerritoryText(i32 territory, const ExeAddress* address) {
    constexpr u32 TEXT_REFUSED = 1295, TEXT_REFUSED_BY = 1296, TEXT_END = 17;
    // Texts that are already coded go in as TEXT_CODED arguments, plain strings such as the
    // address as TEXT_STR.
    const char16_t* const name = TextEncodeId(UiErrorTypeGetText(territory));
    const char16_t* const end = TextEncodeId(TEXT_END);
    const CAddressText server(address);
    if (!*server.Get()) return TextEncodeIdArgs(TEXT_REFUSED, {{TEXT_CODED1, name}, {TEXT_CODED2, end}});
    return TextEncodeIdArgs(TEXT_REFUSED_BY, {{TEXT_CODED1, name}, {TEXT_STR2, server.Get()}, {TEXT_CODED3, end}});
}

// Never returns null, so after a failed login the general fallback in UiErrorGetText isn't
// reached. Codes without a case here get their text by code alone.
const char16_t* GetLoginText(const UiNetError& error) {
    switch (error.code) {
        case 8:
            return GetTerritoryText(error.territory, error.address);
        case 18:
            return TextEncodeId(1280);
        case 21:
            return EncodeAccountName(TEXT_NAME_UNKNOWN, error.name);
        case 32:
            return TextEncodeId(1261);
        case 45:
            return UiErrorGetSuspensionText(error.suspensionMinutes, error.suspensionReason);
        case 224:
            return TextEncodeId(81871);
        case 225:
            return TextEncodeIdArgs(81873, {{TEXT_CODED1, TextEncodeId(81864)}});
        case 226:
            return TextEncodeId(82873);
        case 227:
            return TextEncodeId(89055);
        case 244:
            return EncodeAccountName(99708, error.name);
        case 249:
            return TextEncodeId(TEXT_OTHER_ERROR);
        case 250:
            return TextEncodeId(79602);
        case 252:
            return TextEncodeId(79603);
        default:
            return UiErrorGetCodeText(error.code);
    }
}

const char16_t* AddDiagnostics(const char16_t* text, const UiNetError& error) {
    const auto& [a, b, c, d] = error.diagnostics;
    // The first number decides: if it is 0, nothing is added, whatever the other three hold.
    if (!a) return text;
    char16_t numbers[64];
    // With 3, 1, 2 and -4 this adds an empty line and then [3:1:2:-4].
    StrPrintf(numbers, u"\n\n[%d:%u:%u:%d]", a, b, c, d);
    // The numbers are a plain string and have to be wrapped as a coded text before they can be
    // joined to one.
    return TextConcatCoded(text, EncodeName(TEXT_LITERAL, numbers));
}

// Of a request that names a character or an account. Null for other failures.
const char16_t* GetNameText(u32 netEvent, const UiNetError& error) {
    struct NameText {
        u32 netEvent;
        u32 code;
        u32 textId;
    };
    // Event and code must both match. None of these codes has a row in s_codeTexts, so 25 after
    // some other request ends in TEXT_OTHER_ERROR.
    constexpr NameText TEXTS[] = {
        {NET_EVENT_ACCOUNT_CREATED, 22, TEXT_EMAIL_IN_USE},
        {NET_EVENT_EMAIL_CHANGED, 22, TEXT_EMAIL_IN_USE},
        {NET_EVENT_CHARACTER_RENAMED, 25, 1273},
        {NET_EVENT_CHARACTER_RENAMED, 29, 1274},
        {NET_EVENT_CHARACTER_RENAMED, 31, 1275},
        {NET_EVENT_CHARACTER_PAID_RENAME, 25, 1273},
        {NET_EVENT_CHARACTER_PAID_RENAME, 29, 1274},
        {NET_EVENT_CHARACTER_PAID_RENAME, 31, 1275},
        {NET_EVENT_CHARACTER_PAID_RENAME, 232, 88054},
        {NET_EVENT_CHARACTER_PAID_RENAME, 235, 87738},
    };
    for (const NameText& text : TEXTS) {
        if (text.netEvent == netEvent && text.code == error.code) return EncodeName(text.textId, error.name);
    }
    return nullptr;
}

}  // namespace

const char16_t* UiErrorGetCodeText(u32 errorCode) {
    switch (errorCode) {
        case 128:
            return TextEncodeIdArgs(81872, {{TEXT_CODED1, TextEncodeId(81862)}});
        case 167:
            return TextEncodeIdArgs(31413, {{TEXT_CODED1, TextEncodeId(31412)}});
        default:
            return TextEncodeId(Find(s_codeTexts, errorCode, TEXT_OTHER_ERROR));
    }
}

const char16_t* UiErrorGetSuspensionText(u32 minutes, u32 reason) {
    constexpr u32 TEXT_WITHOUT_TIME = 1271, LONGEST_HOURS = 8759;
    if (!minutes) return TextEncodeId(TEXT_WITHOUT_TIME);
    // Rounds up, so that a started hour counts: 60 minutes give 1, 61 give 2, and a single minute
    // gives 1, not 0. Adding 59 before the division could overflow for very large values.
    const u32 hours = minutes / 60 + (minutes % 60 != 0);
    // The longest time that is still shown in hours is 525540 minutes, exactly 8759 hours. One
    // minute more makes 8760 and counts as for good.
    if (hours > LONGEST_HOURS) return TextEncodeId(Find(s_suspensionsForever, reason, TEXT_SUSPENDED_FOREVER));
    // Stands after the check above, so reason 25 without an end gets TEXT_SUSPENDED_FOREVER.
    if (reason == 25) return TextEncodeIdArgs(79423, {{TEXT_CODED1, TextEncodeId(81877)}, {TEXT_NUM1, hours}});
    return TextEncodeIdArgs(Find(s_suspensions, reason, TEXT_SUSPENDED), {{TEXT_NUM1, hours}});
}

const char16_t* UiErrorGetText(u32 netEvent, const UiNetError& error, u32* errorCode) {
    ASSERT(errorCode);
    *errorCode = error.code;
    // The cases below may replace this text. Those for the login and the store do so without
    // looking at it, which loses nothing, as GetNameText has no rows for their events.
    const char16_t* text = GetNameText(netEvent, error);
    const ExeAddress* address = nullptr;  // that the text doesn't name yet
    switch (netEvent) {
        case NET_EVENT_LOGIN:
            text = AddDiagnostics(GetLoginText(error), error);
            // For code 8 GetTerritoryText has already dealt with the address; passing it on would
            // name the server twice.
            if (error.code != 8) address = error.address;
            break;
        case NET_EVENT_EMAIL_CHANGED:
            if (error.code == 70) text = TextEncodeId(1252);
            break;
        case NET_EVENT_GAME_CONNECTED:
            if (error.code == 19) text = TextEncodeId(error.flag ? 1290 : 1289);
            if (error.code == 33) text = TextEncodeId(1291);
            address = error.address;
            break;
        case NET_EVENT_CHARACTER_PLAYED:
            // Takes the territory from the client's own login, where the login case above uses the
            // one in the error.
            if (error.code == 8)
                text = GetTerritoryText(NetGameClientGetHomeTerritory(), error.address);
            else
                address = error.address;
            break;
        case NET_EVENT_SHOP_STARTED:
        case NET_EVENT_SHOP_CHECKOUT:
            text = GetPortalText(error);
            // Code 179 with portal code 1010 becomes 1791010. The two parts stay readable as long
            // as the portal code has at most four digits. This happens even if no portal text was
            // found.
            if (error.code == NET_ERR_PORTAL || error.code == 179) *errorCode = error.code * 10000 + error.portalCode;
            break;
        case NET_EVENT_ACCOUNT_CREATED:
        case NET_EVENT_PLATFORM_LINK:
            address = error.address;
            break;
    }
    // Looks up error.code and not *errorCode, since a combined number has no row in the table.
    if (!text) text = UiErrorGetCodeText(error.code);
    // Called even without an address, because for NET_ERR_NO_SERVER the last server can still be
    // added, whatever the request was.
    return AddAddresses(*errorCode, address, text);
}
