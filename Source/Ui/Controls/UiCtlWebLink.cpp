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
#include "Ui/Controls/UiCtlSkin.h"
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
        SetPage(URL_ID_HOME, {});
    }

    void OnFrameLanguage(const FrameMsgLanguage&) override { RefreshTip(); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_TEXTBTN_NOTIFY_CLICK) UiOpenUrlText(GetAddress().c_str());
        if (notify.notifyId == CTL_TEXTBTN_NOTIFY_TEXT)
            FrameNotify(m_frameId, UI_WEB_LINK_NOTIFY_CAPTION, notify.param);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        Rect4f room{0, 0, layout.size.width, layout.size.height};
        FrameMarginsLayout(m_buttonId, FRAME_MARGIN_LEFT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H, &room);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_buttonId, measure.maxSize);
        if (FrameTestStyles(m_frameId, UI_WEB_LINK_STYLE_SPACED)) measure.size->height += 8;
    }

    void Answer(u32 msgId, const void* msg, void* out) {
        const u32 id = FrameParam(msg).Value();
        switch (msgId) {
            case UI_WEB_LINK_MSG_SET_URL:
                ASSERT(id != URL_ID_NONE && id < URL_IDS);
                return SetPage(id, {});
            case UI_WEB_LINK_MSG_SET_QUEST:
                ASSERT(id < QUESTS);
                return SetPage(URL_ID_WIKI, GetGamePage("Quest", id));
            case UI_WEB_LINK_MSG_SET_GUILD:
                return SetPage(URL_ID_WIKI, GetGuildPage(static_cast<const char16_t*>(msg)));
            case UI_WEB_LINK_MSG_SET_MAP:
                return SetPage(URL_ID_WIKI, GetMapPage(*static_cast<const UiWebLinkMap*>(msg)));
            case UI_WEB_LINK_MSG_SET_SKILL:
                ASSERT(id < SKILLS);
                return SetPage(URL_ID_WIKI, GetGamePage("Skill", id));
            case UI_WEB_LINK_MSG_SET_PROFESSION:
                ASSERT(id < CHAR_PROFESSIONS);
                return SetPage(URL_ID_WIKI, GetGamePage("Skills_for_profession", id));
            case UI_WEB_LINK_MSG_GET_CAPTION: {
                auto& text = *static_cast<TArray<char16_t>*>(out);
                text.SetCount(CtlTextBtnGetTextLength(m_buttonId) + 1);
                return CtlTextBtnGetText(m_buttonId, text.Data(), text.Count());
            }
            case UI_WEB_LINK_MSG_IS_AVAILABLE:
                *static_cast<u32*>(out) = true;
                return;
            case UI_WEB_LINK_MSG_SET_CAPTION:
                return CtlTextBtnSetText(m_buttonId, static_cast<const char16_t*>(msg));
        }
    }

private:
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
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_LANGUAGE, &CUiCtlWebLink::OnFrameLanguage>()};
};

}  // namespace

u32 UiCtlWebLinkProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId >= FRAME_MSG_EX) UiCtlPtr<CUiCtlWebLink>(hdr)->Answer(hdr->msgId, msg, out);
    return UiCtlProc<CUiCtlWebLink>(hdr, msg, out);
}
