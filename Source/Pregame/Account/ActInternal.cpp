/*
 * Takes a dialog through one login and builds the small controls the account screens have in
 * common. ActLogIn checks the typed name, lets ActWaitForLogin lock the dialog and put up the
 * cancel popup, and then sends the request. ActEndWait takes the wait down once the answer is
 * there, and ActShowLoginError or ActRememberLogin deals with the outcome. No state is kept here:
 * the popup is found again by its child code, and what must last goes into preferences and
 * parameters.
 */
#include "Pregame/Account/ActInternal.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Friend/Friend.h"
#include "Game/Mission/MsCli.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Net/GmName.h"
#include "Net/NetLogin.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlUrl.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiError.h"
#include "Ui/Dialog/DlgNetCancel.h"

// ActEndWait takes back the popup and the subscription, but it doesn't enable the dialog again.
void ActWaitForLogin(FrameId dialogId, const ActLoginCodes& codes) {
    FrameEnable(dialogId, false);
    FrameCreate(dialogId, FRAME_STYLE_POPUP, codes.wait, DlgNetCancelProc);
    FrameSubscribeMsg(dialogId, FRAME_MSG_NET);
}

bool ActLogIn(FrameId dialogId, const ActLoginCodes& codes, const ActCredentials& credentials) {
    constexpr u32 TEXT_NO_ADDRESS = 1276;
    // Comes before the check because a refused name leaves the dialog behind an error box, where
    // it must be disabled too.
    FrameEnable(dialogId, false);
    char16_t lower[NET_ACCOUNT_CHARS], checked[NET_ACCOUNT_CHARS];
    StrCopyLower(lower, credentials.account, NET_ACCOUNT_CHARS);
    // A nonzero result means refusal. Only the lower-case copy is checked, and the error text
    // quotes the validator's output; the login below sends the name as it was typed.
    if (GmEmailValidate(checked, lower, NET_ACCOUNT_CHARS, EMAIL_ANY_HOST | EMAIL_BACKSLASH_AT)) {
        UiErrorShowText(dialogId, codes.error, TextEncodeIdArgs(TEXT_NO_ADDRESS, {{TEXT_STR1, checked}}), true, false);
        return false;
    }
    // The wait is set up before the request goes out, so the dialog already listens when the
    // answer comes.
    ActWaitForLogin(dialogId, codes);
    FriendListClear();
    NetGameClientPortalLogin(credentials.account, credentials.password, ParamGetString(PARAM_CHARACTER));
    return true;
}

void ActCancelLogin(FrameId waitId) {
    // The popup is disabled, not destroyed: cancelling can't be asked for twice, and ActEndWait
    // still finds it to remove.
    FrameEnable(waitId, false);
    NetGameClientCancel(NET_REQUEST_LOGIN);
}

void ActEndWait(FrameId dialogId, i32 waitCode) {
    // There may be no popup under this code; the subscription is dropped either way.
    if (const FrameId waitId = FrameGetChild(dialogId, waitCode)) FrameDestroy(waitId);
    FrameUnsubscribeMsg(dialogId, FRAME_MSG_NET);
}

// Result 3039 is shown as 247, any other result as it is. The server address handed on points into
// login, which must therefore stay alive during the call.
FrameId ActShowLoginError(FrameId dialogId, i32 errorCode, const NetLogin& login, u32 netEvent) {
    return UiErrorShowNet(
        dialogId, errorCode, netEvent,
        {.code = login.result == ACT_ERR_SEVERAL_LOGINS ? ACT_ERR_ONE_TIME_CODE : login.result,
         .name = login.accountName,
         .address = &login.server,
         .territory = login.refusedTerritory,
         .suspensionMinutes = login.suspensionMinutes,
         .suspensionReason = login.suspensionReason,
         .diagnostics = {login.diagnosticA, login.diagnosticB, login.diagnosticC, login.diagnosticD}});
}

// A login by platform sets its flag and leaves the stored e-mail alone. One by password overwrites
// the e-mail, with an empty string if the player doesn't want it kept, so no earlier name stays
// behind.
void ActRememberLogin(const NetLogin& login, bool isByPlatform) {
    enum EMethod : u32 { METHOD_PASSWORD = 1, METHOD_PLATFORM = 2 };
    if (isByPlatform) {
        PrefSetFlag(PREF_FLAG_PLATFORM_AUTO_LOGIN, 1);
    } else {
        PrefSetString(PREF_STRING_EMAIL, PrefGetFlag(PREF_FLAG_EMAIL_ADDRESS) ? login.accountName : u"");
        PrefSetString(PREF_STRING_SECURITY_CHARACTER_NAME, u"");
    }
    PrefSetValue(PREF_VALUE_LAST_LOGIN_METHOD, isByPlatform ? METHOD_PLATFORM : METHOD_PASSWORD);
    MissionCliResetChapterMasks();
}

bool ActTakeAutoLogin() {
    // Read before it is cleared: the first call gets the option, a later one gets false unless it
    // was set again.
    const bool isWanted = ParamGetFlag(PARAM_AUTOLOGIN);
    ParamSetFlag(PARAM_AUTOLOGIN, 0);
    return isWanted;
}

FrameId ActAddText(FrameId parentId, i32 code, u32 textId, const char16_t* name, u32 styles, i32 textStyle) {
    const FrameId id = FrameCreate(parentId, styles, code, CtlTextProc, TextEncodeId(textId), name);
    if (textStyle >= 0) FrameSetTextStyle(id, textStyle);
    return id;
}

FrameId ActAddBtn(FrameId parentId, i32 code, u32 textId, const char16_t* name, u32 styles, i32 textStyle) {
    const FrameId id = FrameCreate(parentId, styles, code, UiCtlBtnProc, TextEncodeId(textId), name);
    if (textStyle >= 0) FrameSetTextStyle(id, textStyle);
    return id;
}

namespace {

// Both kinds of link end here and differ in proc and createParam only. The colour calls are made
// on either, so proc must be a control that accepts the CtlTextBtn setters.
FrameId AddLink(FrameId parentId, i32 code, FrameMsgProc proc, FrameParam createParam, const char16_t* name) {
    const FrameId id = FrameCreate(parentId, 0, code, proc, createParam, name);
    CtlTextBtnSetColor(id, &ACT_COLOR_LINK);
    CtlTextBtnSetHoverColor(id, &ACT_COLOR_LINK_HOVERED);
    FrameSetGamepadFlags(id, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
    FrameSubclass(id, UiArtCornerMarkerProc);
    return id;
}

}  // namespace

FrameId ActAddLink(FrameId parentId, i32 code, u32 textId, const char16_t* name) {
    return AddLink(parentId, code, CtlTextBtnProc, TextEncodeId(textId), name);
}

FrameId ActAddSupportLink(FrameId parentId, i32 code) {
    return AddLink(parentId, code, UiCtlUrlProc, UI_URL_SUPPORT, u"UrlSupport");
}

FrameId ActAddPicture(FrameId parentId, i32 code, const char16_t* name, u32 fileId, Coord2u fileDims, Coord2u dims) {
    const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(fileId), 0);
    const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    // Each handle is closed only after the object built from it exists: the texture after the
    // material, the material after the frame.
    HandleClose(texture);
    const Size2f size{static_cast<f32>(dims.x), static_cast<f32>(dims.y)};
    // The second member is the share of the file that is shown: 300 by 200 out of a 512 by 256
    // file gives about 0.586 by 0.781. The casts come before the division, since whole numbers
    // would give 0.
    const CtlImgImage image{
        material, {size.width / static_cast<f32>(fileDims.x), size.height / static_cast<f32>(fileDims.y)}, {}, size};
    const FrameId id = FrameCreate(parentId, 0, code, CtlImgProc, &image, name);
    HandleClose(material);
    return id;
}

u32 ActBottomBarProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CREATE) FrameSetMouseFlags(hdr->frameId, 0, FRAME_ALL_FLAGS);
    if (hdr->msgId == FRAME_MSG_DRAW) {
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) UiArtAddBanner(hdr->frameId, draw.size, FRAME_BACKGROUND_LAYER);
    }
    return FrameDefProc(hdr, msg, out);
}

const char16_t* ActGetShownName(const char16_t* accountName) {
    // The asterisks number eight whatever the name's length, so they don't give that away.
    // Otherwise the caller's own pointer comes back and lasts no longer than its string.
    return PrefGetFlag(PREF_FLAG_HIDE_ACCOUNT_NAME) ? u"********" : accountName;
}
