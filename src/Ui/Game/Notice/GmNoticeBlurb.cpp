#include "Ui/Game/Notice/GmNoticeBlurb.h"

#include "Client/Character/ChCli.h"
#include "Events/CharEvents.h"
#include "Messages/ObjectiveTextFlags.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiApi.h"

#include <algorithm>

namespace
{
// --- A line ---

FR_MESSAGE(64, GmNoticeBulletMsg, bool isShown;);

class Line : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& line = in.Get<ObjectiveTextAdded>();
        const bool isHeading = line.value & OBJECTIVE_TEXT_IS_HEADING;
        FrIgnoreMouse(Frame());
        const FrameId text = FrCreate(
            Frame(),
            {.id = TEXT, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED, .parameter = CodedText(line.text)});
        FrIgnoreMouse(text);
        FrSetFont(text, isHeading ? TXT_HEADER_2 : TXT_HEADER_1);
        if (isHeading)
            FrSendMessage(text, CtlTextMlColorMsg{CTL_COLOR_LABEL});
        else
            FrSendMessage(FrCreate(Frame(), {.id = BULLET, .proc = &UiCtlBulletProc, .style = FR_STYLE_ARRANGED}),
                          UiCtlBulletMsg{false});
    }
    void ShowBullet(const GmNoticeBulletMsg& in) { FrShow(Child(BULLET), in.isShown); }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({4, 2, 4, 2}); }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        if (FrIsShown(Child(BULLET)))
        {
            constexpr float GAP = 4;
            room.Place(Child(BULLET), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH);
            room.Inset(MARGINS_LEFT, GAP);
        }
        room.Place(Child(TEXT), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    }

private:
    enum : uint32_t
    {
        TEXT,
        BULLET
    };
};
constexpr FrRow<Line> LINE_ROWS[] = {
    FrOn<FrCreateMsg, &Line::Create>,   FrOn<FrMarginsMsg, &Line::GetMargins>,      FrOn<FrLayoutMsg, &Line::Arrange>,
    FrOn<FrMeasureMsg, &Line::Arrange>, FrOn<GmNoticeBulletMsg, &Line::ShowBullet>,
};
constinit const FrClass LINE = {.rows = LINE_ROWS};

// --- The box ---

class Blurb : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(FrCreate(
            Frame(), {.proc = &CtlFrameListProc, .style = CTL_FRAME_LIST_NARROW | FR_STYLE_FILL | FR_STYLE_MEASURES}));
        FrHandlerPush(Frame(), &UiCtlTipProc, 1);
        FrHandlerPush(Frame(), &GmNoticeProc, GM_NOTICE_FRONT | GM_NOTICE_CLICK | GM_NOTICE_RETURNS | GM_NOTICE_SHARES);
        for (const CharCliObjectiveText& line : CharCliObjectiveTextEnum())
            Add({line.text.c_str(), line.value});
    }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float MOST = 500;
        in.needed = FrMeasure(Child(0), {in.width > 0 ? std::min(in.width, MOST) : MOST, 0});
    }

    void Add(const ObjectiveTextAdded& in);
    void Clear()
    {
        m_isCleared = true;
        FrSendMessage(Frame(), GmNoticeEndMsg{});
    }
    void Ring()
    {
        constexpr FileId NOTICE{144773};
        if (std::exchange(m_isNew, false))
            UiPlaySound(NOTICE);
    }

private:
    bool m_isCleared = false;     // with the next line
    bool m_isNew = false;         // nobody has seen what is in it
};

// A single line has no bullet.
void Blurb::Add(const ObjectiveTextAdded& in)
{
    constexpr float SECONDS = 20;
    const FrameId list = Child(0);
    if (!in.text || !*in.text)
        return;
    if (std::exchange(m_isCleared, false) || in.value & OBJECTIVE_TEXT_CLEARS)
        FrSendMessage(list, CtlFrameListClearMsg{});
    const bool isFirst = FrSendMessage(list, CtlFrameListIsEmptyMsg{}).isEmpty;
    m_isNew = m_isNew || isFirst || !FrIsShown(Frame());     // it comes anew
    CtlFrameListAddItem(list, {.proc = &LINE, .style = FR_STYLE_ARRANGED, .parameter = in});
    const CtlFrameListFindMsg first = FrSendMessage(list, CtlFrameListFindMsg{{FrRelative::FIRST, 0}});
    FrSendMessage(first.item, GmNoticeBulletMsg{!isFirst});
    FrSendMessage(Frame(), GmNoticeStayMsg{SECONDS});
}

constexpr FrRow<Blurb> ROWS[] = {
    FrOn<FrCreateMsg, &Blurb::Create>,       FrOn<FrMeasureMsg, &Blurb::Measure>,
    FrHear<ObjectiveTextAdded, &Blurb::Add>, FrHear<ObjectiveTextsCleared, &Blurb::Clear>,
    FrOn<GmNoticeShownMsg, &Blurb::Ring>,
};
}

constinit const FrClass GmNoticeBlurbProc = {.rows = ROWS, .style = FR_STYLE_WINDOW};
