#include "Ui/Game/Vendor/GuCape.h"

#include "Client/Character/ChCli.h"
#include "Client/Guild/GuCli.h"
#include "Events/CharEvents.h"
#include "Events/GuildEvents.h"
#include "Text/Const/ConstGuild.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiTabard.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{
// What can be chosen, by a slider each. A colour is one of sixteen, in sixteen shades.
struct Part
{
    uint32_t EmblemDesign::*value;
    TextId label;
    uint32_t (*count)();
    FileId (*picture)(uint32_t index) = nullptr;     // what has none is offered once: it leaves the part away
};
uint32_t CountBorders()
{
    return 14;     // the first is none
}
uint32_t CountColors()
{
    return 256;
}
constexpr Part PARTS[] = {
    {&EmblemDesign::shape, TEXT_CAPE_SHAPE, ConstGuildGetCapeShapeCount},
    {&EmblemDesign::border, TEXT_CAPE_BORDER, CountBorders},
    {&EmblemDesign::background, TEXT_CAPE_CLOTH_COLOR, CountColors},
    {&EmblemDesign::pattern, TEXT_CAPE_PATTERN, ConstGuildGetCapeTrimCount, ConstGuildGetCapeTrim},
    {&EmblemDesign::patternColor, TEXT_CAPE_PATTERN_COLOR, CountColors},
    {&EmblemDesign::design, TEXT_CAPE_EMBLEM, ConstGuildGetEmblemCount, ConstGuildGetEmblem},
    {&EmblemDesign::designColor, TEXT_CAPE_EMBLEM_COLOR, CountColors},
};
constexpr uint32_t PART_COUNT = std::size(PARTS);

std::vector<uint32_t> ListChoices(const Part& part)
{
    std::vector<uint32_t> choices;
    bool hasNone = false;
    for (uint32_t index = 0; index < part.count(); ++index)
        if (!part.picture || part.picture(index) != FILE_ID_NONE || !std::exchange(hasNone, true))
            choices.push_back(index);
    return choices;
}

enum : uint32_t
{
    TAKE,
    PREVIEW,
    NOT_LEADER,
    FIRST_LABEL,
    FIRST_SLIDER = FIRST_LABEL + PART_COUNT
};

class GuCape : public GmPlain
{
public:
    void Create();
    void Arrange(const FrLayoutMsg& in);
    void Hear(const FrNotifyMsg& in)
    {
        const auto* changed = in.As<CtlChanged>();
        if (!changed || in.child < FIRST_SLIDER)
            return;
        const uint32_t part = in.child - FIRST_SLIDER;
        m_design.*PARTS[part].value = m_choices[part][static_cast<uint32_t>(changed->value)];
        Show();
    }
    void Take()
    {
        GmAwait(Child(TAKE));
        CharCliGuildSetTabard(0, m_design);
    }
    void Refresh() override
    {
        const bool leads = GuCliGetOwnGuildId() != GuildId{} && GuCliGetOwnRank() >= GUILD_RANK_LEADER;
        FrEnable(Child(TAKE), leads);
        FrShow(Child(NOT_LEADER), !leads);
    }

private:
    void Show() { FrSendMessage(Child(PREVIEW), UiTabardMsg{{0, &m_design}}); }

    EmblemDesign m_design{};
    std::vector<uint32_t> m_choices[PART_COUNT];     // by the place of the slider
};

// It begins with what the guild wears.
void GuCape::Create()
{
    if (const EmblemDesign* worn = GuCliGuildGetTabard({}))
        m_design = *worn;
    for (const Part& part : PARTS)
        m_design.*part.value = std::min(m_design.*part.value, part.count() - 1);
    FrCreate(Frame(), {.id = PREVIEW, .proc = &UiTabardProc, .style = UI_TABARD_FINE | FR_STYLE_ARRANGED});
    FrCreate(Frame(), {.id = NOT_LEADER,
                       .proc = &CtlTextMlProc,
                       .style = FR_STYLE_ARRANGED,
                       .parameter = TEXT_ONLY_LEADER_CHOOSES_CAPE});
    FrCreate(
        Frame(),
        {.id = TAKE, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART | FR_STYLE_ARRANGED, .parameter = TEXT_TAKE_CAPE});
    for (uint32_t i = 0; i < PART_COUNT; ++i)
    {
        FrCreate(
            Frame(),
            {.id = FIRST_LABEL + i, .proc = &CtlTextProc, .style = FR_STYLE_ARRANGED, .parameter = PARTS[i].label});
        const FrameId slider =
            FrCreate(Frame(), {.id = FIRST_SLIDER + i, .proc = &UiCtlSliderSkinProc, .style = FR_STYLE_ARRANGED});
        const std::vector<uint32_t>& choices = m_choices[i] = ListChoices(PARTS[i]);
        FrSendMessage(slider, CtlSliderRangeMsg{{0, static_cast<int32_t>(choices.size()) - 1}});
        const auto worn = std::ranges::find(choices, m_design.*PARTS[i].value);
        CtlSliderSetValue(slider, worn == choices.end() ? 0 : static_cast<int32_t>(worn - choices.begin()));
    }
    Show();
}

void GuCape::Arrange(const FrLayoutMsg& in)
{
    constexpr uint32_t LINE = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    constexpr float GAP = 6, SIDE = 180, BUTTON = 28, SLIDER = 28;
    FrRoom all = in;
    Margins room(all), below(all);
    below.Place(Child(TAKE), MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH,
                {MARGINS_LEAST_WIDTH | MARGINS_HEIGHT, 120, BUTTON});
    below.Place(Child(NOT_LEADER), MARGINS_BOTTOM | MARGINS_FILL_WIDTH, {.flags = MARGINS_HEIGHT, .height = BUTTON});
    room.Inset(MARGINS_BOTTOM, BUTTON + GAP);
    room.Place(Child(PREVIEW), MARGINS_LEFT | MARGINS_FILL_HEIGHT | MARGINS_CUT_WIDTH, {MARGINS_WIDTH, SIDE});
    room.Inset(MARGINS_LEFT, GAP);
    for (uint32_t i = 0; i < PART_COUNT; ++i)
    {
        room.Place(Child(FIRST_LABEL + i), LINE);
        room.Place(Child(FIRST_SLIDER + i), LINE, {.flags = MARGINS_HEIGHT, .height = SLIDER});
        room.Inset(MARGINS_TOP, GAP);
    }
}

constexpr FrRow<GuCape> ROWS[] = {
    FrOn<FrCreateMsg, &GuCape::Create>,
    FrOn<FrLayoutMsg, &GuCape::Arrange>,
    FrOn<FrNotifyMsg, &GuCape::Hear>,
    FrFrom<TAKE, CtlClicked, &GuCape::Take>,
    // what comes of it
    FrHear<VendorRefused, &GuCape::Later>,
    FrHear<GuildEmblemChanged, &GuCape::Later>,
    FrHear<OwnGuildSet, &GuCape::Later>,
    FrHear<OwnGuildCleared, &GuCape::Later>,
    FrHear<OwnGuildRankChanged, &GuCape::Later>,
};
}

constinit const FrClass GuCapeProc = {.rows = ROWS};
