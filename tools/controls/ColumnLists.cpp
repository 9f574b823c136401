#include "Board.h"

#include "Ui/GameControls/UiCtlList.h"

namespace
{
template <const FrClass& PROC>
void BuildLists(Board& board)
{
    constexpr FrArea SIZE = {230, 130};
    constexpr TextId TEXTS[] = {TEXT_ENGLISH, TEXT_FRENCH, TEXT_GERMAN,  TEXT_ACCEPT,
                                TEXT_CANCEL,  TEXT_ONLINE, TEXT_OFFLINE, TEXT_WHAT_ADDRESS_IS_FOR};
    const auto cellOf = [](TextId text, uint32_t style = 0)
    { return CtlListCellDesc{.fields = CTL_LIST_TEXT | CTL_LIST_STYLE, .style = style, .text = text}; };

    const auto add = [&](uint32_t style, size_t rows, size_t columns = 1)
    {
        constexpr float WIDTHS[] = {0.4f, 0.3f};
        const CtlListCellDesc header[] = {cellOf(TEXT_NAME), cellOf(TEXT_ONLINE), cellOf(TEXT_OFFLINE)};
        const FrameId list = board.Add(
            PROC, SIZE, style, CtlListColumns{std::span(WIDTHS).first(columns - 1), std::span(header).first(columns)});
        for (size_t row = 0; row < rows; ++row)
        {
            const uint32_t rowStyle = row % 4 == 3 ? uint32_t{CTL_LIST_CELL_DISABLED} : 0;
            CtlListCellDesc cells[3];
            for (size_t column = 0; column < columns; ++column)
                cells[column] = cellOf(TEXTS[(row + column) % std::size(TEXTS)],
                                       rowStyle | (columns > 1) * CTL_LIST_CELL_SINGLE_LINE);
            FrSendMessage(list, CtlListInsertMsg{std::span(cells).first(columns)});
        }
        return list;
    };
    board.Row(u"Few rows, many, with the bar at the left, and stacked from below");
    const FrameId few = add(0, 3), many = add(0, 20), left = add(CTL_LIST_BAR_LEFT, 20),
                  below = add(CTL_LIST_FROM_BELOW, 20);
    board.Row(u"In columns: with a header, scrolled, with separators, and colours of their own");
    const FrameId headed = add(CTL_LIST_HEADER, 5, 3), scrolled = add(CTL_LIST_HEADER, 20, 3), colored = add(0, 3);
    const CtlListCellDesc separator{};
    FrSendMessage(colored, CtlListInsertMsg{{&separator, 1}});
    CtlListCellDesc cell = cellOf(TEXT_CANCEL);
    cell.fields |= CTL_LIST_COLOR;
    cell.color = 0xFFD9772B;
    FrSendMessage(colored, CtlListInsertMsg{{&cell, 1}});

    board.Play(
        [=](User& user)
        {
            user.Click(few);
            FrSendMessage(many, CtlListSelectMsg{12});
            FrSendMessage(left, CtlListSelectMsg{2});
            FrSendMessage(below, CtlListSelectMsg{2});
            FrSendMessage(headed, CtlListSelectMsg{2});
            FrSendMessage(scrolled, CtlListSelectMsg{18});
            user.Wait(0.1f);
        });
}
const BoardEntry s_plain("column-lists-plain", BuildLists<CtlListProc>);
const BoardEntry s_skinned("column-lists", BuildLists<UiCtlListProc>);
}
