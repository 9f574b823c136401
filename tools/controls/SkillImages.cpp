#include "Board.h"

#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmSkMarks.h"
#include "Ui/Game/Shared/Window/GmArriving.h"
#include "Ui/GameControls/UiIcon.h"

#include <cmath>

namespace
{
constexpr FrArea SIZE = {56, 56};
constexpr SkillId SKILL{180};

// The first skill that has a name and is so.
template <typename Rule>
SkillId Find(Rule rule)
{
    for (uint32_t i = 1; i < SKILL_COUNT; ++i)
        if (const ConstSkill& skill = ConstSkillGet(SkillId{i}); skill.name != TEXT_NONE && rule(skill))
            return SkillId{i};
    return {};
}

FrameId Add(Board& board, SkillId skill, uint32_t style = GM_SK_IMAGE_TYPED, FrArea size = SIZE)
{
    const FrameId image = board.Add(GmCtlSkImageProc, size, style);
    FrSendMessage(image, GmSkImageSkillMsg{skill});
    return image;
}

void ShowTypes(Board& board)
{
    constexpr uint32_t TYPES[] = {4, 6, 8, 14};
    for (const bool isElite : {false, true})
    {
        const auto isSo = [=](const ConstSkill& skill) { return !(skill.flags & SKILL_ELITE) != isElite; };
        for (const uint32_t type : TYPES)
            Add(board, Find([=](const ConstSkill& skill) { return skill.type == type && isSo(skill); }));
        Add(board, Find(isSo), 0);
    }
}

// An icon that is composed in a cell of an image list.
class Cell : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_cell = FrImageListAllocCell(m_list.get());
        const uint32_t flags = in.Number();
        UiIconSetSkillCell(m_list.get(), m_cell, flags == EMPTY ? SkillId{} : SKILL, flags == EMPTY ? 0 : flags);
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            FrContentAddImageListCell(Frame(), m_list.get(), m_cell, in.rect, 0);
    }

    static constexpr uint32_t EMPTY = 0x100;

private:
    Owned<HFrameImageList> m_list = UiIconCreateImageList(true);
    uint32_t m_cell = 0;
};
constexpr FrRow<Cell> CELL_ROWS[] = {FrOn<FrCreateMsg, &Cell::Create>, FrOn<FrBuildMsg, &Cell::Build>};
constinit const FrClass CELL = {.rows = CELL_ROWS, .close = UiIconShutdown};

// The signs alone, since it takes a target and a weapon to have each of them.
void ShowNeeds(Board& board)
{
    const auto add = [&](const GmSkSigns& signs) {
        FrSendMessage(board.Add(*GM_SK_MARK_KINDS[GM_SK_SIGNS].proc, {44, 44}), GmSkSignsMsg{signs});
    };
    for (uint32_t need = 0; need < 5; ++need)
        add({.need = need});
    for (uint32_t weapon = 0; weapon < GmSkSigns::NO_WEAPON; ++weapon)
        add({.weapon = weapon, .isUnmet = true});
}

void BuildSkillImages(Board& board)
{
    board.Row(u"Frames tell the type; the second five are elite, and each fifth frame tells nothing");
    ShowTypes(board);

    board.Row(u"Empty, and grey: empty, a skill, one in another size");
    Add(board, {});
    FrSendMessage(Add(board, {}), GmSkImageGreyMsg{true});
    FrSendMessage(Add(board, SKILL), GmSkImageGreyMsg{true});
    FrSendMessage(Add(board, SKILL, 0, {32, 32}), GmSkImageGreyMsg{true});
    Add(board, SKILL, 0, {32, 32});
    Add(board, SKILL, 0, {112, 112});

    board.Row(u"Crossed, ticked, barred here, a diamond, under the mouse, chosen, ready, waiting for the server");
    const auto mark = [&](const auto& message, SkillId skill = SKILL)
    {
        const FrameId image = Add(board, skill);
        FrSendMessage(image, message);
        return image;
    };
    mark(GmSkImageMark0Msg{true});
    mark(GmSkImageMark10Msg{true});
    mark(GmSkImageBarredMsg{true});
    mark(GmSkImageMark5Msg{true});
    mark(GmSkImageHoverMsg{true});
    mark(GmSkImageChosenMsg{true});
    mark(GmSkImageReadyMsg{true});
    mark(GmSkImageMark9Msg{true});

    board.Row(u"Keys; charged by a third, and about to lose it; a bar; a clock that has just begun, runs, never ends");
    for (const uint32_t key : {uint32_t{'1'}, KEY_PAD_0 + 0u, KEY_F1 + 11u})
        mark(GmSkImageKeyMsg{key});
    mark(GmSkImageChargeMsg{25, 75});
    FrSendMessage(mark(GmSkImageChargeMsg{50, 75}), GmSkImageChargeEndsMsg{0.3f});
    mark(GmSkImageBarMsg{6, 10});
    mark(GmSkImageClockMsg{20, 20});
    mark(GmSkImageClockMsg{7, 20});
    mark(GmSkImageClockMsg{INFINITY, INFINITY});

    board.Row(u"Attacks in a row, and other kinds with a sign");
    for (const uint32_t place : {1, 2, 3})
        Add(board, Find([=](const ConstSkill& skill) { return skill.comboState == place; }));
    Add(board, Find([](const ConstSkill& skill) { return skill.type == 25; }));

    board.Row(u"What skills take of the target, and which weapons are missing; an icon that is on its way");
    ShowNeeds(board);
    board.Add(GmArrivingProc, SIZE, 0, GmArrivingParam{FileId{1}});

    board.Row(u"Composed in cells: plain, empty, grey, locked, ticked and crossed");
    for (const uint32_t flags : {0u, Cell::EMPTY, +UI_ICON_GREY, +UI_ICON_LOCKED, +UI_ICON_OTHER_MARK, +UI_ICON_MARK})
        board.Add(CELL, SIZE, 0, flags);

    board.Row(u"All at once: key, charge and clock; key, waiting and chosen; just captured");
    const FrameId charged = mark(GmSkImageChargeMsg{50, 75});
    FrSendMessage(charged, GmSkImageClockMsg{7, 20});
    FrSendMessage(charged, GmSkImageKeyMsg{'2'});
    const FrameId waiting = mark(GmSkImageMark9Msg{true});
    FrSendMessage(waiting, GmSkImageChosenMsg{true});
    FrSendMessage(waiting, GmSkImageKeyMsg{'3'});
    board.Add(GmCtlSkImageProc, SIZE);
    const FrameId captured = Add(board, SKILL);
    board.Play(
        [=](User& user)
        {
            FrSendMessage(captured, GmSkImageFlashMsg{});
            user.Wait(1);
        });
}
const BoardEntry s_skillImages("skill-images", BuildSkillImages);
}
