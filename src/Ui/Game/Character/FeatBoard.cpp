#include "Ui/Game/Character/FeatBoard.h"

#include "AgentView/AvApi.h"
#include "Client/Mission/MsCli.h"
#include "Events/CharEvents.h"
#include "Events/MissionEvents.h"
#include "Text/Const/ConstFeat.h"
#include "Text/Const/ConstMission.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Agent/GmAgent.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
constexpr uint32_t CATEGORIES = 3, SETS = 13, MEDALS = 3;
constexpr TextId TABS[] = {TEXT_MISSIONS, TEXT_CHALLENGES, TEXT_HEROES};
constexpr TextId HEADINGS[] = {TEXT_DEEDS_IN_MISSIONS, TEXT_DEEDS_IN_CHALLENGES, TEXT_DEEDS_OF_HEROES};
constexpr float LINE = 14;

// Names an entry: the store keeps it.
struct FeatPlace
{
    uint32_t set = SETS, category = 0, position = 0;

    const MsCliFeat* Find() const { return set < SETS ? MsCliFeatGet(set, category, position) : nullptr; }
};

// --- The tip of an entry ---

class FeatDetail : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_place = in.Get<FeatPlace>();
        const MsCliFeat* feat = m_place.Find();
        if (!feat)
            return;
        AddText(MAP, TXT_HEADER_2, ConstMissionGet(MsCliGetMapId()).name);
        AddText(SUMMARY, TXT_HEADER_1,
                {TEXT_SCORE_AND_PLACE, Str1(TABS[m_place.category]),
                 Str2({TEXT_PLACE_NUMBER, Num1(m_place.position + 1)}), Num1(feat->score)});
        for (const std::u16string& line : feat->lines)
        {
            const uint32_t id = FIRST_LINE + 2 * m_lines++;
            AddText(id, TXT_BODY, {TEXT_STRING, Lit1(line.c_str())});
            FrHandlerPush(Child(id), &UiMarginsProc<2, 4, 2, 4>);
            FrSendMessage(FrCreate(Frame(), {.id = id + 1, .proc = &UiCtlBulletProc}), UiCtlBulletMsg{true});
        }
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        const float top = in.rect.y1;
        if (in.Has(LAYER))
            GmCellAdd(Frame(), ART_MEDALS_LARGE, std::min(m_place.position, MEDALS), {0, top - 96, 64, top}, LAYER);
    }
    void Measure(FrMeasureMsg& in) const
    {
        constexpr float LEAST_TEXT = 224, PICTURE = 96;
        const float text = std::max(FrMeasure(Child(MAP)).width, FrMeasure(Child(SUMMARY)).width);
        in.needed.width = LEFT + std::max(LEAST_TEXT, text);
        in.needed.height = std::max(PICTURE, Flow({in.needed.width, 0}, [](uint32_t, const Rect&) {}));
    }
    void Arrange(const FrLayoutMsg& in) const
    {
        for (uint32_t line = 0; line < m_lines; ++line)     // bullets where a row ends aren't seen
            FrShow(Child(FIRST_LINE + 2 * line + 1), false);
        Flow(in,
             [&](uint32_t id, const Rect& place)
             {
                 FrSetPlacement(Child(id), place);
                 FrShow(Child(id), true);
             });
    }

private:
    enum : uint32_t
    {
        MAP,
        SUMMARY,
        FIRST_LINE     // each with the bullet behind it
    };
    static constexpr float LEFT = 68;     // beside the picture

    // The lines follow each other like words. Returns the height of all.
    template <typename Place>
    float Flow(FrArea room, const Place& place) const
    {
        constexpr float GAP = 2, BULLET = 13, BULLET_ROOM = 15;
        float x = LEFT, y = room.height;     // the upper left corner of the next one
        const auto put = [&](uint32_t id)
        {
            const FrArea size = FrMeasure(Child(id));
            place(id, {x, y - size.height, x + size.width, y});
            return size;
        };
        for (const uint32_t id : {MAP, SUMMARY})
            y -= put(id).height + GAP;
        y -= LINE;
        float height = 0;
        for (uint32_t id = FIRST_LINE; id < FIRST_LINE + 2 * m_lines; id += 2)
        {
            const bool isFirst = id == FIRST_LINE, wraps = x + FrMeasure(Child(id)).width + BULLET_ROOM > room.width;
            if (wraps && !isFirst)
            {
                x = LEFT;
                y -= height;
            }
            else if (!isFirst)
            {
                const float middle = y - height / 2;
                place(id - 1, {x, middle - BULLET / 2, x + BULLET, middle + BULLET / 2});
                x += BULLET_ROOM;
            }
            const FrArea size = put(id);
            height = size.height;
            x += size.width + GAP;
        }
        return room.height - y + height;
    }
    void AddText(uint32_t id, uint32_t style, CodedText text) const
    {
        const FrameId frame =
            FrCreate(Frame(), {.id = id, .proc = &CtlTextProc, .style = FR_STYLE_ARRANGED, .parameter = text});
        CtlTextSetLook(frame, {.style = style});
    }

    FeatPlace m_place;
    uint32_t m_lines = 0;
};
constexpr FrRow<FeatDetail> DETAIL_ROWS[] = {
    FrOn<FrCreateMsg, &FeatDetail::Create>,
    FrOn<FrBuildMsg, &FeatDetail::Build>,
    FrOn<FrLayoutMsg, &FeatDetail::Arrange>,
    FrOn<FrMeasureMsg, &FeatDetail::Measure>,
};
constinit const FrClass FeatDetailProc = {.rows = DETAIL_ROWS, .base = &UiCtlTipProc};

// --- An entry ---

class FeatEntry : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr TxtStyle STYLES[] = {TXT_HEADER_2, TXT_HEADER_1, TXT_HEADER_1, TXT_BODY};
        m_place = in.Get<FeatPlace>();
        const MsCliFeat* feat = m_place.Find();
        if (!feat)
            return;
        const TxtStyle style = STYLES[std::min(m_place.position, MEDALS)];
        if (!HasMedal())
            AddText(POSITION, style, {TEXT_PLACE_NUMBER, Num1(m_place.position + 1)});
        AddText(SCORE, style, {TEXT_NUMBER, Num1(feat->score)});
        AddText(NAME, style, {TEXT_STRING, Lit1(feat->name.c_str())});
        if (feat->hasDetails)
            FrTipSet(Frame(), &FeatDetailProc, m_place);
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t BACK_LAYER = 0, LAYER = 5, PALE = 0x20FFFFFF;
        if (in.Has(BACK_LAYER) && m_place.position % 2 == 0)
            FrContentAddRect(Frame(), in.outer, PALE, BACK_LAYER);
        if (!in.Has(LAYER) || !HasMedal())
            return;
        const float half = (m_place.position == 0 ? 32.0f : 24.0f) / 2, y = (in.rect.y0 + in.rect.y1) / 2;
        GmCellAdd(Frame(), ART_MEDALS, m_place.position, {COLUMN / 2 - half, y - half, COLUMN / 2 + half, y + half},
                  LAYER);
    }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({20, 4, 20, 4}); }
    void Arrange(FrRoom& in)
    {
        constexpr uint32_t CELL = MARGINS_LEFT | MARGINS_CENTRE;
        constexpr float SCORE_WIDTH = 90, GAP = 4, LEAST = 20;
        Margins room(in);
        room.Place(Child(POSITION), CELL, {MARGINS_WIDTH, COLUMN});
        room.Inset(MARGINS_LEFT, COLUMN + GAP);
        room.Place(Child(SCORE), CELL, {MARGINS_WIDTH, SCORE_WIDTH});
        room.Inset(MARGINS_LEFT, SCORE_WIDTH + GAP);
        room.Place(Child(NAME), CELL);
        if (in.isMeasured)
            in.needed.height = std::max(in.needed.height, m_place.position == 0 ? 32.0f : LEAST);
    }
    // The tip opens away from the edge of the screen.
    void Placed()
    {
        const bool isRight = FrMapPoint(Frame(), {}).x + FrGetSize(Frame()).width / 2 > FrGetScreenSize().width / 2;
        FrTipSetPlacement(Frame(), isRight ? FR_TIP_LEFT : FR_TIP_RIGHT, isRight ? FR_TIP_RIGHT : FR_TIP_LEFT);
    }

private:
    enum : uint32_t
    {
        POSITION,
        SCORE,
        NAME
    };
    static constexpr float COLUMN = 40;

    bool HasMedal() const { return m_place.position < MEDALS; }
    void AddText(uint32_t id, uint32_t style, CodedText text) const
    {
        const FrameId frame = FrCreate(
            Frame(),
            {.id = id, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_ARRANGED, .parameter = text});
        CtlTextSetLook(frame, {.style = style, .color = CTL_COLOR_TEXT});
    }

    FeatPlace m_place;
};
constexpr FrRow<FeatEntry> ENTRY_ROWS[] = {
    FrOn<FrCreateMsg, &FeatEntry::Create>,      FrOn<FrBuildMsg, &FeatEntry::Build>,
    FrOn<FrMarginsMsg, &FeatEntry::GetMargins>, FrOn<FrLayoutMsg, &FeatEntry::Arrange>,
    FrOn<FrMeasureMsg, &FeatEntry::Arrange>,    FrOn<FrPlacedMsg, &FeatEntry::Placed>,
};
constinit const FrClass FeatEntryProc = {.rows = ENTRY_ROWS};

// --- A category ---

FR_MESSAGE(64, FeatShowMsg, uint32_t set;);

class FeatCategory : public GmLate
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_category = std::min(in.Number(), CATEGORIES - 1);
        FrIgnoreMouse(Frame());
        FrCreate(Frame(), {.id = HEADING,
                           .proc = &CtlTextProc,
                           .style = FR_STYLE_ARRANGED | CTL_TEXT_CENTRE,
                           .parameter = HEADINGS[m_category]});
        FrCreate(Frame(), {.id = LIST, .proc = &CtlFrameListProc, .style = FR_STYLE_ARRANGED});
        // Servers don't always tell that a list is empty: this shows slowly, so that one that comes is there before.
        FrFade(FrCreate(Frame(), {.id = NOBODY,
                                  .proc = &CtlTextProc,
                                  .style = FR_STYLE_ARRANGED | CTL_TEXT_CENTRE,
                                  .parameter = TEXT_NO_SCORES}),
               FR_FADE_JUMP, 0, 1, 1);
    }
    void Show(const FeatShowMsg& in)
    {
        m_set = in.set;
        Later();
    }
    void Refresh() override
    {
        const FrameId list = Child(LIST);
        FrSendMessage(list, CtlFrameListClearMsg{});
        for (FeatPlace place = {m_set, m_category, 0}; place.Find(); ++place.position)
            CtlFrameListAddItem(list, {.id = place.position, .proc = &FeatEntryProc, .parameter = place});
        FrShow(Child(NOBODY), !FeatPlace{m_set, m_category, 0}.Find());
        FrUpdateRect(Frame());
    }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Place(Child(HEADING), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Place(Child(LIST), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        if (FrIsShown(Child(NOBODY)))
            room.Place(Child(NOBODY), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    }

private:
    enum : uint32_t
    {
        HEADING,
        LIST,
        NOBODY     // in place of an empty list
    };
    uint32_t m_set = SETS, m_category = 0;
};
constexpr FrRow<FeatCategory> CATEGORY_ROWS[] = {
    FrOn<FrCreateMsg, &FeatCategory::Create>,
    FrOn<FeatShowMsg, &FeatCategory::Show>,
    FrOn<FrLayoutMsg, &FeatCategory::Arrange>,
    FrOn<FrMeasureMsg, &FeatCategory::Arrange>,
};
constinit const FrClass FeatCategoryProc = {.rows = CATEGORY_ROWS};

// --- The board ---

class FeatBoard : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrCreate(Frame(), {.id = ABOUT, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
        const FrameId pages = FrCreate(Frame(), {.id = PAGES, .proc = &UiCtlPageProc, .style = FR_STYLE_ARRANGED});
        for (uint32_t category = 0; category < CATEGORIES; ++category)
            CtlPageAdd(pages, TABS[category],
                       {.id = category,
                        .proc = &UiCtlViewProc,
                        .style = CTL_VIEW_BAR_RIGHT,
                        .parameter = CtlViewContent{&FeatCategoryProc, 0, category}});
        FrSetMinSize(Frame(), {320, 300});
        Choose(in.Get<FeatBoardOpened>());
    }
    void Open(const FeatBoardOpened& in)
    {
        Choose(in);
        Refresh();
    }
    void Choose(const FeatBoardOpened& in)
    {
        if (in.set >= SETS)
            return;
        m_set = in.set;
        FrSetLabel(Frame(), AvAgentIsValid(in.agent) ? GmAgentGetName(in.agent) : CodedText(TEXT_EMPTY));
        const TextId about = ConstFeatGet(m_set).name;
        CtlTextMlSetText(Child(ABOUT), about == TEXT_NONE ? CodedText(TEXT_EMPTY) : CodedText(about));
    }

    // The store answers at once, or asks the server when its list is old.
    void Refresh()
    {
        constexpr float SECONDS = 30;
        if (m_set >= SETS)
            return;
        FrTimerKill(Frame(), 0);
        FrTimerSet(Frame(), 0, SECONDS);
        MsCliFeatRequest(m_set, static_cast<uint32_t>(std::max(CtlPageGetShown(Child(PAGES)), 0)));
    }
    void Show(const FeatsListed& in)
    {
        if (in.set == m_set && in.category < CATEGORIES)
            FrSendMessage(CtlViewGetContent(CtlPageGet(Child(PAGES), static_cast<int32_t>(in.category))),
                          FeatShowMsg{m_set});
    }
    void Arrange(FrRoom& in)
    {
        constexpr FrArea USUAL = {400, 380};
        Margins room(in);
        room.Place(Child(ABOUT), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, LINE);
        room.Place(Child(PAGES), MARGINS_FILL);
        if (in.isMeasured)
            in.needed = USUAL;
    }

private:
    enum : uint32_t
    {
        ABOUT,
        PAGES
    };
    uint32_t m_set = SETS;
};
constexpr FrRow<FeatBoard> ROWS[] = {
    FrOn<FrCreateMsg, &FeatBoard::Create>,      FrHear<FeatBoardOpened, &FeatBoard::Open>,
    FrOn<FrReadyMsg, &FeatBoard::Refresh>,      FrOn<FrTimerMsg, &FeatBoard::Refresh>,
    FrFrom<1, CtlChanged, &FeatBoard::Refresh>, FrHear<FeatsListed, &FeatBoard::Show>,
    FrOn<FrLayoutMsg, &FeatBoard::Arrange>,     FrOn<FrMeasureMsg, &FeatBoard::Arrange>,
};
}

constinit const FrClass FeatBoardProc = {.rows = ROWS, .base = &CtlDefProc};
