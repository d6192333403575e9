#include "Ui/Controls/UiCtlWebLink.h"

#include <string>

#include "Base/Str.h"
#include "Base/Url.h"
#include "Frame/Controls/CtlTextBtn.h"
#include "Text/ConstChar.h"
#include "Text/ConstMission.h"
#include "Text/ConstSkill.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"

namespace {

constexpr u32 URL_ID_HOME = 4;
constexpr u32 URL_CHARS = 256;

std::string GetGamePage(const char* kind, u32 id) {
    return std::string("Game_link:") + kind + "_" + std::to_string(id);
}

std::string GetGuildPage(const char16_t* guildName) {
    ASSERT(guildName);
    ASSERT(guildName[0]);
    char name[URL_CHARS], escaped[URL_CHARS];
    StrToUtf8(name, guildName, arrsize(name));
    UrlEncode(escaped, name, arrsize(escaped));
    return std::string("Guild:") + escaped;
}

std::string GetMapPage(const UiWebLinkMap& msg) {
    ASSERT(msg.missionId < MISSIONS);
    const bool isExplorable = ConstMissionGetData(msg.missionId).category == MISSION_CATEGORY_EXPLORABLE;
    return GetGamePage(!msg.missionMap ? "Outpost" : isExplorable ? "Explorable" : "Mission", msg.missionId);
}

class CUiCtlWebLink : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        m_buttonId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, 0, CtlTextBtnProc, TextEncodeId(TEXT_UNKNOWN));
        FrameSetGamepadFlags(m_buttonId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        SetPage(URL_ID_HOME, {});
    }

    void OnFrameLanguage(const FrameMsgLanguage&) override { RefreshTip(); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_TEXTBTN_NOTIFY_CLICK) UiOpenUrlText(GetAddress().c_str());
        if (notify.notifyId == CTL_TEXTBTN_NOTIFY_TEXT)
            FrameNotify(m_frameId, UI_WEB_LINK_NOTIFY_CAPTION, notify.param);
    }

    void Arrange(CUiRoom& room) override {
        room.Place(0, FRAME_MARGIN_LEFT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_buttonId, measure.maxSize);
        if (FrameTestStyles(m_frameId, UI_WEB_LINK_STYLE_SPACED)) measure.size->height += 8;
    }

private:
    void ShowUrl(u32 urlId) {
        ASSERT(urlId != URL_ID_NONE && urlId < URL_IDS);
        SetPage(urlId, {});
    }
    void ShowQuest(u32 quest) {
        ASSERT(quest < QUESTS);
        SetPage(URL_ID_WIKI, GetGamePage("Quest", quest));
    }
    void ShowGuild(const char16_t* name) { SetPage(URL_ID_WIKI, GetGuildPage(name)); }
    void ShowMap(const UiWebLinkMap& map) { SetPage(URL_ID_WIKI, GetMapPage(map)); }
    void ShowSkill(u32 skill) {
        ASSERT(skill < SKILLS);
        SetPage(URL_ID_WIKI, GetGamePage("Skill", skill));
    }
    void ShowProfession(u32 profession) {
        ASSERT(profession < CHAR_PROFESSIONS);
        SetPage(URL_ID_WIKI, GetGamePage("Skills_for_profession", profession));
    }
    TArray<char16_t> GetCaption() const {
        TArray<char16_t> text;
        text.SetCount(CtlTextBtnGetTextLength(m_buttonId) + 1);
        CtlTextBtnGetText(m_buttonId, text.Data(), text.Count());
        return text;
    }
    void SetCaption(const char16_t* codedText) const { CtlTextBtnSetText(m_buttonId, codedText); }

    void SetPage(u32 urlId, std::string pageName) {
        m_urlId = urlId;
        m_pageName = std::move(pageName);
        RefreshTip();
    }

    std::string GetAddress() const {  // in the language of this moment
        char address[URL_CHARS];
        if (m_pageName.empty())
            UrlGet(m_urlId, URL_CHARS, address);
        else
            UrlGetPage(m_urlId, m_pageName.c_str(), URL_CHARS, address);
        return address;
    }

    void RefreshTip() const {
        std::string address = GetAddress();
        for (const char* scheme : {"http://", "https://"}) {
            if (!StrCmpI(address.c_str(), scheme, StrLen(scheme))) address.erase(0, StrLen(scheme));
        }
        if (UrlIsWiki(address.c_str())) address = address.substr(0, address.find('/'));
        char16_t text[URL_CHARS];
        StrFromUtf8(text, address.c_str(), URL_CHARS);
        UiTipSetText(m_buttonId, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}}));
    }

    FrameId m_buttonId = 0;
    u32 m_urlId = URL_ID_HOME;
    std::string m_pageName;  // in the wiki

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_WEB_LINK_MSG_SET_URL, &CUiCtlWebLink::ShowUrl>(),
                                             UiOn<UI_WEB_LINK_MSG_SET_QUEST, &CUiCtlWebLink::ShowQuest>(),
                                             UiOn<UI_WEB_LINK_MSG_SET_GUILD, &CUiCtlWebLink::ShowGuild>(),
                                             UiOn<UI_WEB_LINK_MSG_SET_MAP, &CUiCtlWebLink::ShowMap>(),
                                             UiOn<UI_WEB_LINK_MSG_SET_SKILL, &CUiCtlWebLink::ShowSkill>(),
                                             UiOn<UI_WEB_LINK_MSG_SET_PROFESSION, &CUiCtlWebLink::ShowProfession>(),
                                             UiOn<UI_WEB_LINK_MSG_GET_CAPTION, &CUiCtlWebLink::GetCaption>(),
                                             UiOn<UI_WEB_LINK_MSG_SET_CAPTION, &CUiCtlWebLink::SetCaption>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CUiCtlWebLink::OnFrameLanguage>()};
};

}  // namespace

u32 UiCtlWebLinkProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiCtlWebLink>(hdr, msg, out);
}
