/*
 * Checks marked-up text at three levels: the layout of its pieces, the parsing of a tag, and the
 * finished control with its links. For the layout, CNotes derives from CMarkup, which calls it
 * back for each text snippet and picture, and writes their places into a string. The parser tests
 * gather log lines through a sink, and the control tests read child buttons and notifications in a
 * CCtlScene.
 */
#include "Frame/Controls/CtlTextMl.h"

#include "Base/Log.h"
#include "Frame/Controls/CtlScene.h"
#include "Frame/Controls/CtlTextMlFlow.h"
#include "Frame/FrModel.h"

namespace {

using namespace CtlTextMl;

// Lists laid out with it still take their indent.
const Bullet NO_BULLET;

// Writes down where the pieces begin, counted from the upper left corner: "x,y:text", or "+text" on the same line.
class CNotes final : public CMarkup {
public:
    CNotes(FrameId id, const Bullet& bullet, std::span<const HGrMaterial> images)
        : CMarkup(id, {}, bullet, images, true) {}

    // The rect must be stored before Markup runs, since the callbacks count from its corner. The
    // notes aren't emptied, so an object serves one text.
    std::string Take(const char16_t* text, const Rect4f& rect) {
        m_rect = rect;
        m_size = Markup(text, rect);
        return m_notes;
    }
    Size2f m_size;

private:
    void OnSnippet(const State& state, const char16_t* text, u32 chars, const Rect4f& rect,
                   FrameTextParams* params) override {
        TArray<FrameTextLine> lines;
        // Makes the measuring hand back its lines, which tell where each one begins and what it
        // holds.
        params->flags |= FRAME_TEXT_PARAM_LINE_DATA;
        params->lineData = &lines;
        // Read before the measuring, which gets the same params and with them the offset. An
        // offset above 0 means that the snippet continues a line already begun.
        const bool goesOn = params->offset->x > 0;
        FrameMeasureText(m_frameId, text, chars, rect, 0, state.textStyle, state.textFlags, params);
        for (const FrameTextLine& line : lines) {
            if (goesOn && &line == lines.begin())
                m_notes += "+";
            else
                NotePlace({line.rect.left, line.rect.top});
            std::string ascii(line.text, line.text + line.charsDrawn);
            // "some words" becomes "some w..", while "too wide" has just 8 characters and stays
            // whole.
            if (ascii.size() > 8) ascii = ascii.substr(0, 6) + "..";
            m_notes += ascii;
            // The alpha is masked off, so red reads #16711680. Of the flags, bold is 1 and
            // underline 256, which makes 257 for both.
            if (state.textColor) m_notes += "#" + std::to_string(state.textColor & 0xFFFFFF);
            if (state.textFlags) m_notes += "!" + std::to_string(state.textFlags);
        }
    }
    // The bullets of a list arrive here too, as "[8]" in the first test.
    void OnImage(const State&, const Image& image) override {
        NotePlace({image.rect.left, image.rect.top});
        m_notes += "[" + std::to_string(static_cast<i32>(image.rect.Width())) + "]";
    }
    void NotePlace(Coord2f corner) {
        if (!m_notes.empty()) m_notes += " ";
        // Y grows upwards but the notes count down from the top: with a top of 300, a corner at
        // 284 is written as 16.
        m_notes += std::to_string(static_cast<i32>(corner.x - m_rect.left)) + "," +
                   std::to_string(static_cast<i32>(m_rect.top - corner.y)) + ":";
    }

    Rect4f m_rect;
    std::string m_notes;
};

std::string s_logged;

// Keeps what stands between "() " and the next full stop, and ends it with ";". It relies on a
// line having both.
void KeepLog(ELogSeverity, const char16_t* text) {
    const std::u16string_view line(text);
    const std::size_t start = line.find(u"() ") + 3, end = line.find(u'.', start);
    s_logged += std::string(line.begin() + static_cast<i64>(start), line.begin() + static_cast<i64>(end)) + ";";
}

}  // namespace

// A line is 14 units high, and lines that wrap stand 2 apart. Lists are indented by 42.
TEST(CtlTextMl, FlowsAroundPicturesAndThroughLists) {
    CCtlScene scene;
    const HGrMaterial image = FrameModelColorMaterial(0xFFFFFFFF);
    const Bullet bullet{image, {8, 8}, {}, {8, 8}, {0, -3}};
    // A <br> moves down by 14, a <brx> by 21 and a <p> by 28, while a plain line feed takes 14 + 2
    // = 16. Tags needn't nest, closing tags without an opening one are ignored, and a <quote=3>
    // shows the next three characters as they stand. Text runs beside a picture as long as its
    // line begins above the lower edge: next to one 20 high, the line at 16 stands at x = 50 and
    // the one at 32 at x = 0. Pictures without a known index or a full size vanish.
    const struct {
        const char16_t* text;
        const char* notes;
    } cases[] = {
        {u"", ""},
        {u"plain", "0,0:plain"},
        {u"a<br>b<brx>c<p>d", "0,0:a 0,14:b 0,35:c 0,63:d"},
        {u"a\nb<b>c</b>", "0,0:a 0,16:b+c!1"},
        {u"<b><u>a</b>b</u>c", "0,0:a!257+b!256+c"},
        {u"</b>a</u>", "0,0:a"},
        {u"<c=#FF0000>a</c>b<c=@Warning>c<c=0x102>d", "0,0:a#16711680+b+c#15532034+d#258"},
        {u"<quote=3><b>x</b>", "0,0:<b>+x"},
        {u"<quote>a<b>b", "0,0:a<b>b"},
        {u"<nonsense>a<c=#FF>b<c=#FF0000", "0,0:a+b#16777215"},
        {u"<li>a</li><li>b</li>c", "27,3:[8] 42,0:a 27,17:[8] 42,14:b+c"},
        {u"a<indent>b<br>c</indent><br>d", "0,0:a 42,0:b 42,14:c 0,28:d"},
        // Beside the picture and below it.
        {u"<img=0 size=(50,40)>a\nb\nc\nd\ne", "0,0:[50] 50,0:a 50,16:b 50,32:c 0,48:d 0,64:e"},
        {u"<img=0 size=(50,20)>a\nb\nc<b>d</b>", "0,0:[50] 50,0:a 50,16:b 0,32:c+d!1"},
        {u"<img=0 size=(50,10)>a<br>b<b>c</b>", "0,0:[50] 50,0:a 0,14:b+c!1"},
        {u"<img=0 size=(50,20)>some words<b>d</b>", "0,0:[50] 50,0:some w..+d!1"},
        {u"<img=0 size=(50,20) halign=right>a<br>b", "150,0:[50] 0,0:a 0,14:b"},
        {u"a<img=0 size=(50,20) halign=center>b", "0,0:a 75,16:[50] 0,36:b"},
        {u"<img=0 size=(50,20) consumeV=1>b", "0,0:[50] 0,20:b"},
        {u"<img=0 size=(199,20)>too wide", "0,0:[199] 0,20:too wide"},
        {u"<img=1 size=(9,9)>a<img=0>b<img size=(9,9)>c<img=0 size=(0,9)>d", "0,0:a+b+c+d"},
    };
    for (const auto& test : cases) {
        CNotes notes(scene.m_owner, bullet, {&image, 1});
        // The rect is 200 wide, so a picture of 50 stands at 150 on the right and at 75 in the
        // middle.
        EXPECT_EQ(notes.Take(test.text, {100, 0, 300, 300}), test.notes);
    }
}

TEST(CtlTextMl, MeasuresIndentsAndPicturesToo) {
    CCtlScene scene;
    const HGrMaterial image = FrameModelColorMaterial(0xFFFFFFFF);
    const auto sizeOf = [&](const char16_t* text) {
        CNotes notes(scene.m_owner, NO_BULLET, {&image, 1});
        // So much room that nothing wraps. A picture at the right stands far out, yet only its own
        // width may count.
        notes.Take(text, {0, 0, 100000, 100000});
        return notes.m_size;
    };
    const Size2f text = sizeOf(u"text");
    EXPECT_EQ(text.height, 14);
    EXPECT_NEAR(sizeOf(u"<li>text").width, text.width + 42, 1);
    EXPECT_EQ(sizeOf(u"a<br>text").height, 28);
    EXPECT_EQ(sizeOf(u"<img=0 size=(50,40)>").height, 40);
    EXPECT_EQ(sizeOf(u"<img=0 size=(50,40) halign=right>").width, 51);
    EXPECT_NEAR(sizeOf(u"<img=0 size=(50,40) halign=right>text").width, text.width + 50, 1);
}

TEST(CtlTextMl, FitsIntoTheSizeThatItMeasures) {
    CCtlScene scene;
    const HGrMaterial image = FrameModelColorMaterial(0xFFFFFFFF);
    const char16_t* const texts[] = {
        u"Begin the journey as <b>anna</b>?",
        u"One <b>two</b> three <u>four</u> five <img=0 size=(20,30) halign=right>six <b>seven</b> eight<li>nine "
        u"<b>ten</b>",
    };
    for (const char16_t* text : texts) {
        // Steps of 7.3 give 33 widths for each text, most of them with a fraction. If the measured
        // width came out slightly too small, a word would wrap in the second layout and make it
        // higher.
        for (f32 width = 60; width < 300; width += 7.3f) {
            CNotes first(scene.m_owner, NO_BULLET, {&image, 1}), second(scene.m_owner, NO_BULLET, {&image, 1});
            first.Take(text, {0, 0, width, 1000});
            second.Take(text, {0, 0, first.m_size.width, first.m_size.height});
            EXPECT_EQ(second.m_size.height, first.m_size.height) << width;
        }
    }
}

TEST(CtlTextMl, LogsWhatMakesNoSense) {
    const struct {
        const char16_t* text;
        const char* logged;
    } cases[] = {
        {u"<c=#12345G>",
         "ERROR: A non-hex character was found in some text that should be a set of six hex digits;"
         "ERROR: Invalid unsigned integer detected;"},
        {u"<a=1,000>",
         "WARNING: An unexpected digit separator was found inside of text for an unsigned integer;"
         "ERROR: Invalid parameter name detected;"},
        {u"<a =1 =2>", "WARNING: Redundant tag parameter found and ignored;ERROR: Invalid parameter name detected;"},
        {u"<a=1 color=@NoColor>", "ERROR: Invalid color detected;"},
        {u"<img halign=up>", "ERROR: Unknown alignment name detected;"},
        {u"<img size=(1 2)>",
         "ERROR: A dimension delimeter was expected, but could not be found;"
         "ERROR: Invalid coordinate format detected;"},
        {u"<img size=(1, 2 >",
         "ERROR: 2 dimensions were expected, but the coordinate's end was not found after 2 "
         "dimensions were parsed out;ERROR: Invalid coordinate format detected;"},
        {u"<img size=(1, 2) viewPos=(3,4) text=any = thing>", ""},
    };
    // The sink is a plain function, so it writes to a global string, which is cleared for each
    // text. It must be removed again, or later tests would log into it too.
    LogSinkRegister(KeepLog);
    for (const auto& test : cases) {
        s_logged.clear();
        const char16_t* cursor = test.text;
        Tag tag;
        // Bad parameters are logged but don't make the parsing fail, and the cursor still ends
        // behind the tag.
        EXPECT_TRUE(ParseTag(&cursor, &tag));
        EXPECT_EQ(*cursor, 0);
        EXPECT_EQ(s_logged, test.logged);
    }
    LogSinkUnregister(KeepLog);
}

TEST(CtlTextMl, LinksAreButtons) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlTextMlProc, 0, {0, 0, 60, 100},
                                  u"=<a=7 text=where to>a_link that_wraps</a> and <a=8>another</a>");
    scene.Tick();
    std::vector<Rect4f> links;
    // A link that wraps has a button for each of its pieces, so two links give at least three
    // children here.
    for (FrameId btn = FrameGetRelative(id, FRAME_REL_CHILD_FIRST); btn;
         btn = FrameGetRelative(id, FRAME_REL_CHILD_NEXT, btn))
        links.push_back(FrameFromId(btn)->m_outerRect);
    ASSERT_GE(links.size(), 3u);
    scene.Told();
    // This is the second piece of the first link, and it tells the same id, 7, as the first would.
    scene.Click(links[1].left + 3, links[1].bottom + 3);
    scene.Click(links.back().left + 3, links.back().bottom + 3);
    EXPECT_EQ(scene.Told(), "8(7) 8(8)");

    char16_t text[20];
    CtlTextMlGetAnchorText(id, 7, text, 20);
    // The pieces are joined without the space at which the line was broken.
    EXPECT_EQ(text, std::u16string(u"a_linkthat_wraps"));
    CtlTextMlGetAnchorText(id, 7, text, 5);
    // The size counts the terminator, so 5 leaves room for 4 characters.
    EXPECT_EQ(text, std::u16string(u"a_li"));
    CtlTextMlGetAnchorParam(id, 7, text, 20);
    EXPECT_EQ(text, std::u16string(u"where to"));
    CtlTextMlGetAnchorParam(id, 9, text, 20);
    // An id that isn't there empties the buffer, which still held "where to".
    EXPECT_EQ(text, std::u16string());
}

TEST(CtlTextMl, OffersItsTextToTheParent) {
    CCtlScene scene;
    // Static because `listen` has to be a plain function and can't capture, and therefore cleared
    // before use.
    static std::u16string s_seen;
    s_seen.clear();
    const FrameMsgProc listen = [](const FrameHdr* hdr, const void* msg, void* out) -> u32 {
        if (hdr->msgId != FRAME_MSG_NOTIFY_SELF) return FrameDefProc(hdr, msg, out);
        const auto& notify = *static_cast<const FrameMsgNotify*>(msg);
        if (notify.notifyId == CTL_TEXT_ML_NOTIFY_FILTER)
            (*notify.data.As<TArray<char16_t>>())[0] = u'X';
        else if (notify.notifyId == CTL_TEXT_ML_NOTIFY_ANCHORS) {
            const auto& list = *notify.data.As<CtlTextMlAnchors>();
            // An id is written as one digit, which is enough for 3 and 4.
            for (u32 i = 0; i < list.count; ++i)
                s_seen += static_cast<char16_t>(u'0' + list.anchors[i].id) + std::u16string(list.anchors[i].text);
        }
        return 0;
    };
    const FrameId id = scene.Make(CtlTextMlProc, CTL_TEXT_ML_STYLE_LIST_ANCHORS, {0, 0, 60, 100});
    // Has to come before the text is set, as the filter and the list of links are offered while
    // the text is being taken in.
    FrameSubclass(id, listen);
    CtlTextMlSetOption(id, true);
    CtlTextMlSetCodedText(id, u"=some <a=3>link</a>, <a=4>more</a>");
    EXPECT_EQ(scene.Told(), "9 10 7");
    EXPECT_EQ(s_seen, u"3link4more");
    TArray<char16_t> text;
    CtlTextMlGetText(id, &text);
    EXPECT_EQ(text[0], u'X');
    scene.Tick();
    EXPECT_EQ(FrameGetRelative(id, FRAME_REL_CHILD_FIRST), 0u);  // the links aren't shown
}
