#include "Ui/Game/Mission/GmNpcInteract.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Gadget/GdCli.h"
#include "Events/ChatEvents.h"
#include "Events/ControlEvents.h"
#include "Messages/AnswerKind.h"
#include "Messages/FixedAnswer.h"
#include "Platform/Os/OsUrl.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmTipSkill.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiUrl.h"

#include <algorithm>
#include <string>

namespace
{
constexpr uint32_t KINDS = ANSWER_WEB_PAGE + 1;

struct Sign     // the first of two cells; the second one is that under the mouse
{
    const UiArt* art;
    uint32_t cell;
};
constexpr Sign SIGNS[KINDS] = {
    // by AnswerKind
    {&ART_ANSWERS, 20},
    {&ART_ANSWERS, 12},
    {&ART_ANSWERS, 14},
    {&ART_ANSWERS, 2},
    {&ART_ANSWERS, 16},
    {&ART_ANSWERS, 8},
    {&ART_ANSWERS, 10},
    {&ART_ANSWERS, 6},
    {&ART_ANSWERS, 22},
    {&ART_ANSWERS, 18},
    {&ART_ANSWERS, 24},
    {&ART_ANSWERS_SMALL, 0},
    {nullptr, 0},
    {&ART_ANSWERS_SMALL, 10},
    {&ART_ANSWERS_SMALL, 12},
    {&ART_ANSWERS_SMALL, 2},
    {&ART_ANSWERS, 0},
    {&ART_ANSWERS, 2},
    {&ART_ANSWERS_SMALL, 4},
    {&ART_ANSWERS_SMALL, 20},
    {&ART_ANSWERS_SMALL, 18},
    {&ART_ANSWERS_SMALL, 6},
    {&ART_ANSWERS_SMALL, 8},
    {&ART_ANSWERS, 4},
    {&ART_ANSWERS_SMALL, 10},
    {&ART_ANSWERS_SMALL, 12},
    {&ART_ANSWERS_SMALL, 14},
    {nullptr, 0},
    {&ART_ANSWERS_SMALL, 16},
};

// A link in the text is an answer, too. Some say by their number what they are.
uint32_t KindOfLink(uint32_t link)
{
    switch (link)
    {
    case SAYS_LET_US_TRADE:
        return ANSWER_TRADES;
    case SAYS_GOODBYE:
        return ANSWER_FAREWELL;
    case SAYS_SHOW_ME:
        return ANSWER_SHOWS_MAP;
    default:
        return ANSWER_IN_TEXT;
    }
}

// --- An answer ---

struct Choice
{
    uint32_t kind = 0;
    uint32_t answer = 0;
    SkillId skill{};     // or a web page
};
struct AnswerParam
{
    Choice choice;
    CodedText text;
};
FR_MESSAGE_LIKE(6, GmNpcAnswerChosen, Choice);

class Answer : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Arrange(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer(m_isPressed ? Rect{5, 3, 3, 5} : Rect{4, 4, 4, 4}); }
    void Paint(FrPaintMsg& in)
    {
        if (in.part == 0)
            in.model = UiArtAdd(Frame(), m_isLit ? ART_PANEL_DARK : ART_PANEL_RAISED, in.rect, in.layer);
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        if (in.Has(LAYER) && Sign().art)
            UiArtAdd(Frame(), *Sign().art, {0, 0, SignSide(), in.rect.y1}, LAYER, Sign().cell + m_isLit);
    }

    void ChangeHover(const FrHoverChangeMsg& in)
    {
        const bool isLit = FrIsAncestor(Frame(), in.now);
        if (std::exchange(m_isLit, isLit) == isLit)
            return;
        FrSetFont(Child(TEXT), isLit ? TXT_CONTROL_HIGHLIGHT : TXT_CONTROL);
        FrSendMessage(Child(IMAGE), GmSkImageHoverMsg{isLit});
        FrInvalidate(Frame());
    }
    void Press(const FrPressMsg& in)
    {
        if (in.button == OsMouseButton::LEFT)
            SetPressed(true);
    }
    void Release(const FrReleaseMsg& in)
    {
        const bool wasPressed = m_isPressed;
        SetPressed(false);
        if (in.button == OsMouseButton::LEFT && wasPressed && in.isOver)
            FrNotifyParent(Frame(), GmNpcAnswerChosen{m_choice});
    }

private:
    enum : uint32_t
    {
        TEXT,
        IMAGE
    };
    static constexpr float IMAGE_SIDE = 32, GAP = 4;

    ::Sign Sign() const { return SIGNS[m_choice.kind]; }
    float SignSide() const
    {
        return FrIsValid(Child(IMAGE)) ? IMAGE_SIDE : Sign().art ? static_cast<float>(Sign().art->cell.width) : 0;
    }
    float TextLeft() const { return SignSide() > 0 ? SignSide() + GAP : 0; }
    void SetPressed(bool isPressed)
    {
        if (std::exchange(m_isPressed, isPressed) != isPressed)
            FrInvalidateRect(Frame());
    }

    Choice m_choice;
    bool m_isLit = false, m_isPressed = false;
};

void Answer::Create(const FrCreateMsg& in)
{
    const auto& param = in.Get<AnswerParam>();
    m_choice = param.choice;
    if (m_choice.kind >= KINDS)
        m_choice.kind = ANSWER_BELOW;     // one without a sign
    const FrameId text =
        FrCreate(Frame(), {.id = TEXT, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED, .parameter = param.text});
    FrSetFont(text, TXT_CONTROL);
    FrIgnoreMouse(text);
    if (m_choice.kind != ANSWER_LEARNS || m_choice.skill == SkillId{} || m_choice.skill >= SKILL_NONE)
        return;
    const FrameId image = FrCreate(Frame(), {.id = IMAGE, .proc = &GmCtlSkImageProc});
    FrIgnoreMouse(image);
    FrSendMessage(image, GmSkImageSkillMsg{m_choice.skill});
    FrTipSet(Frame(), &GmTipSkillProc, GmTipSkillParam{.skill = m_choice.skill, .mode = GmTipSkillRank::ALL});
    FrTipSetPlacement(Frame(), FR_TIP_LEFT | FR_TIP_TOP, FR_TIP_LEFT | FR_TIP_BOTTOM);
}

void Answer::Arrange(const FrLayoutMsg& in)
{
    const float low = (in.height - IMAGE_SIDE) / 2;
    FrSetPlacement(Child(IMAGE), {0, low, IMAGE_SIDE, low + IMAGE_SIDE});
    const float left = TextLeft();
    const float height = FrMeasure(Child(TEXT), {in.width - left, 0}).height;
    FrSetPlacement(Child(TEXT), {left, (in.height - height) / 2, in.width, (in.height + height) / 2});
}

void Answer::Measure(FrMeasureMsg& in)
{
    constexpr float LEAST = 16;
    const float left = TextLeft();
    const FrArea text = FrMeasure(Child(TEXT), {in.width > 0 ? std::max(in.width - left, 1.0f) : 0, 0});
    in.needed = {left + text.width, std::max({text.height, SignSide(), LEAST})};
}

constexpr FrRow<Answer> ANSWER_ROWS[] = {
    FrOn<FrCreateMsg, &Answer::Create>,
    FrOn<FrLayoutMsg, &Answer::Arrange>,
    FrOn<FrMeasureMsg, &Answer::Measure>,
    FrOn<FrMarginsMsg, &Answer::GetMargins>,
    FrOn<FrPaintMsg, &Answer::Paint>,
    FrOn<FrBuildMsg, &Answer::Build>,
    // the mouse
    FrHear<FrHoverChangeMsg, &Answer::ChangeHover>,
    FrOn<FrPressMsg, &Answer::Press>,
    FrOn<FrReleaseMsg, &Answer::Release>,
};
constinit const FrClass ANSWER = {.rows = ANSWER_ROWS};

// --- What is said, with the answers ---

FR_MESSAGE(64, GmNpcAnswerMsg, uint32_t answer;);     // one from below
FR_MESSAGE(6, GmNpcLeft);
FR_MESSAGE(7, GmNpcAnswerBelow, uint32_t answer; const char16_t* text;);

class Body : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& conversation = in.Get<Conversation>();
        m_isCharacter = conversation.isCharacter;
        const FrameId text = FrCreate(Frame(), {.id = TEXT,
                                                .proc = &CtlTextMlProc,
                                                .style = CTL_TEXT_ML_TAKES_LINKS | FR_STYLE_ARRANGED,
                                                .parameter = CodedText(conversation.text)});
        FrSendMessage(text, CtlTextMlColorMsg{CTL_COLOR_TEXT});
    }
    void Arrange(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);

    // --- Answers that are offered ---

    void Offer(const DialogAnswerOffered& in)
    {
        if (m_offered == MOST_ANSWERS)
            return;
        ++m_offered;
        if (in.kind == ANSWER_BELOW)
            FrNotifyParent(Frame(), GmNpcAnswerBelow{in.answer, in.text});
        else
            Add(ANSWERS, {in.kind, in.answer, in.skill}, CodedText(in.text));
    }

    // Those in the text stand before the others. Whenever the text is decoded anew, it tells them again.
    void OfferLinks(const CtlTextMlLinks& in)
    {
        while (FrIsValid(Child(LINKS)))
            FrDestroy(Child(LINKS));
        const FrameId first = Child(ANSWERS);
        for (const CtlTextMlLink& link : in.links.subspan(0, std::min(in.links.size(), MOST_ANSWERS)))
        {
            const FrameId answer = Add(LINKS, {KindOfLink(link.link), link.link}, {TEXT_STRING, Lit1(link.text)});
            if (FrIsValid(first))
                FrMoveInSiblings(answer, FrPlace::BEFORE, first);
        }
    }

    // --- One of them is chosen. The server hears only the first. ---

    void Choose(const FrNotifyMsg& in)
    {
        const auto* choice = in.As<GmNpcAnswerChosen>();
        if (!choice)
            return;
        if (choice->kind == ANSWER_WEB_PAGE && OpenPage(IdNumber(choice->skill)))
            m_waiting = choice->answer;
        else
            Send(choice->answer);
    }
    void ChooseBelow(const GmNpcAnswerMsg& in) { Send(in.answer); }
    void EndPage()
    {
        if (const std::optional<uint32_t> answer = std::exchange(m_waiting, {}))
            Send(*answer);
    }

private:
    enum : uint32_t
    {
        TEXT,
        ANSWERS,     // many have the same number
        LINKS
    };
    static constexpr float GAP = 4, MOST_WIDTH = 250;
    static constexpr size_t MOST_ANSWERS = 256;     // of each kind: all are measured anew with each

    FrameId Add(uint32_t id, const Choice& choice, CodedText text)
    {
        return FrCreate(
            Frame(), {.id = id, .proc = &ANSWER, .style = FR_STYLE_ARRANGED, .parameter = AnswerParam{choice, text}});
    }
    void Send(uint32_t answer)
    {
        if (answer == SAYS_GOODBYE)
            FrNotifyParent(Frame(), GmNpcLeft{});
        else if (!std::exchange(m_hasAnswered, true))
            m_isCharacter ? CharCliDialogAnswer(answer) : CharCliDialogAnswerThing(answer);
    }

    // The answer waits until the player has decided about the page. False when there is none.
    static bool OpenPage(uint32_t link)
    {
        char address[512] = {};
        if (link == 0 || link >= OS_URL_LINKS)
            return false;
        OsUrlBuild(link, sizeof address, address);
        if (*address)
            UiOpenUrl(address);
        return *address;
    }

    size_t m_offered = 0;
    bool m_isCharacter = false;
    bool m_hasAnswered = false;
    std::optional<uint32_t> m_waiting;
};

void Body::Arrange(const FrLayoutMsg& in)
{
    float top = in.height;
    const auto place = [&](FrameId child, float width)
    {
        const float height = FrMeasure(child, {width, 0}).height, left = (in.width - width) / 2;
        FrSetPlacement(child, {left, top - height, left + width, top});
        top -= height;
    };
    place(Child(TEXT), in.width);
    top -= FrGetFontHeight(Frame());
    for (const FrameId child : FrGetChildren(Frame()))
        if (child != Child(TEXT))
        {
            place(child, std::min(in.width, MOST_WIDTH));
            top -= GAP;
        }
}

void Body::Measure(FrMeasureMsg& in)
{
    float height = FrMeasure(Child(TEXT), {in.width, 0}).height;
    for (const FrameId child : FrGetChildren(Frame()))
        if (child != Child(TEXT))
            height += FrMeasure(child, {std::min(in.width, MOST_WIDTH), 0}).height + GAP;
    in.needed = {in.width, height + FrGetFontHeight(Frame())};
}

constexpr FrRow<Body> BODY_ROWS[] = {
    FrOn<FrCreateMsg, &Body::Create>,
    FrOn<FrLayoutMsg, &Body::Arrange>,
    FrOn<FrMeasureMsg, &Body::Measure>,
    FrHear<DialogAnswerOffered, &Body::Offer>,
    FrFrom<0, CtlTextMlLinks, &Body::OfferLinks>,
    // what is chosen
    FrOn<FrNotifyMsg, &Body::Choose>,
    FrOn<GmNpcAnswerMsg, &Body::ChooseBelow>,
    FrHear<UrlCancelled, &Body::EndPage>,
    FrHear<UrlOpened, &Body::EndPage>,
};
constinit const FrClass BODY = {.rows = BODY_ROWS};

// --- The window ---

class NpcInteract : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void AddButton(const GmNpcAnswerBelow& in)
    {
        const FrameId button = FrCreate(Frame(), {.id = BUTTON,
                                                  .proc = &UiCtlBtnProc,
                                                  .style = CTL_BTN_ART | FR_STYLE_ARRANGED,
                                                  .parameter = CodedText(in.text)});
        FrSetUserValue(button, in.answer);
        FrMoveInSiblings(button, FrPlace::AFTER);
    }
    void Choose(const FrNotifyMsg& in)
    {
        if (in.child == BUTTON && in.As<CtlClicked>())
            FrSendMessage(Child(VIEW), GmNpcAnswerMsg{FrGetUserValue(in.frame)});
    }
    void Leave() { FrClose(Frame()); }
    void Arrange(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);

private:
    enum : uint32_t
    {
        NAME,
        BUTTON,     // many have the same number
        VIEW
    };
    // Of the buttons side by side, each of which is at least so wide.
    template <typename Proc>
    FrArea ForButtons(Proc proc) const
    {
        constexpr float LEAST = 100;
        FrArea all;
        for (const FrameId child : FrGetChildren(Frame()))
            if (FrGetChildId(child) == BUTTON)
            {
                FrArea size = FrMeasure(child);
                size.width = std::max(size.width, LEAST);
                proc(child, size);
                all = {all.width + size.width, std::max(all.height, size.height)};
            }
        return all;
    }
};

void NpcInteract::Create(const FrCreateMsg& in)
{
    const auto& conversation = in.Get<Conversation>();
    const CodedText name = !AvAgentIsValid(conversation.agent) ? CodedText()
                           : conversation.isCharacter          ? CharCliAgentFindName(conversation.agent)
                                                               : GdCliAgentGetName(conversation.agent);
    if (name && *name)
        FrSetFont(FrCreate(Frame(), {.id = NAME, .proc = &CtlTextProc, .style = FR_STYLE_ARRANGED, .parameter = name}),
                  TXT_HEADER_2);
    FrCreate(Frame(), {.id = VIEW,
                       .proc = &UiCtlViewProc,
                       .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_ARRANGED,
                       .parameter = CtlViewContent{&BODY, 0, conversation}});
}

void NpcInteract::Arrange(const FrLayoutMsg& in)
{
    float right = in.width;
    const float below = ForButtons(
                            [&](FrameId button, FrArea size)
                            {
                                FrSetPlacement(button, {right - size.width, 0, right, size.height});
                                right -= size.width;
                            })
                            .height;
    float top = in.height;
    if (FrIsValid(Child(NAME)))
    {
        const float height = FrMeasure(Child(NAME), {in.width, 0}).height;
        FrSetPlacement(Child(NAME), {0, top - height, in.width, top});
        top -= height + FrGetFontHeight(Frame());
    }
    FrSetPlacement(Child(VIEW), {0, below, in.width, std::max(top, below)});
}

void NpcInteract::Measure(FrMeasureMsg& in)
{
    constexpr float LEAST_WIDTH = 272, MOST_HEIGHT = 350;
    const FrArea buttons = ForButtons([](FrameId, FrArea) {});
    in.needed.width = std::max(buttons.width, LEAST_WIDTH);
    in.needed.height = buttons.height;
    if (FrIsValid(Child(NAME)))
        in.needed.height += FrMeasure(Child(NAME), {in.needed.width, 0}).height + FrGetFontHeight(Frame());
    in.needed.height += FrMeasure(Child(VIEW), {in.needed.width, MOST_HEIGHT}).height;
}

constexpr FrRow<NpcInteract> ROWS[] = {
    FrOn<FrCreateMsg, &NpcInteract::Create>,
    FrOn<FrLayoutMsg, &NpcInteract::Arrange>,
    FrOn<FrMeasureMsg, &NpcInteract::Measure>,
    FrOn<FrNotifyMsg, &NpcInteract::Choose>,
    FrFrom<2, GmNpcAnswerBelow, &NpcInteract::AddButton>,
    FrFrom<2, GmNpcLeft, &NpcInteract::Leave>,
};
}

constinit const FrClass GmNpcInteractProc = {.rows = ROWS, .base = &CtlDefProc};
