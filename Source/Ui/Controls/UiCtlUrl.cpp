#include "Ui/Controls/UiCtlUrl.h"

#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"

namespace {

struct UrlInfo {
    u32 urlId;  // of Base/Url.h
    u32 textId;
};
constexpr UrlInfo s_urlInfo[] = {
    {26, 40153}, {27, 13},    {28, 14},    {29, 16},    {30, 15},    {31, 40153}, {32, 13},    {33, 89069}, {34, 16},
    {35, 15},    {36, 15},    {4, 12},     {8, 31412},  {17, 59044}, {40, 87515}, {41, 87516}, {42, 87517}, {43, 87518},
    {44, 87519}, {45, 87520}, {46, 87521}, {47, 87522}, {48, 87523}, {49, 87524}, {50, 87524}, {51, 87523},
};
static_assert(arrsize(s_urlInfo) == UI_URLS);

const UrlInfo& GetInfo(u32 url) {
    ASSERT(url < arrsize(s_urlInfo));
    return s_urlInfo[url];
}

}  // namespace

u32 UiCtlUrlProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = CtlTextBtnProc;
            *create.baseCreateParam = TextEncodeId(GetInfo(create.createParam.Value()).textId);
            return 0;
        }
        case FRAME_MSG_CREATE:
            UiSetWord(hdr, static_cast<const FrameMsgCreate*>(msg)->createParam.Value());
            break;
        case FRAME_MSG_NOTIFY_SELF:
            if (static_cast<const FrameMsgNotify*>(msg)->notifyId == CTL_TEXTBTN_NOTIFY_CLICK)
                UiOpenUrl(GetInfo(UiGetWord(hdr)).urlId);
            break;
        case UI_CTL_URL_MSG_SET: {
            const u32 url = FrameParam(msg).Value();
            CtlTextBtnSetText(hdr->frameId, TextEncodeId(GetInfo(url).textId));
            UiSetWord(hdr, url);
            break;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
