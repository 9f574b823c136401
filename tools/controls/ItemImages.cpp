#include "Board.h"

#include "Text/Const/ConstItemColor.h"
#include "Text/Const/ConstItemPvp.h"
#include "Ui/Game/Item/GmCtlColorPick.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Window/GmCtlSelection.h"

namespace
{
constexpr FrArea SIZE = {52, 64};

void BuildItemImages(Board& board)
{
    constexpr uint32_t ITEM = 1, ARRIVING = PVP_ITEMS / 2;
    const auto add = [&](uint32_t flags, FrArea size = SIZE) {
        return board.Add(GmCtlItemImageProc, size, 0, GmItemImageParam{flags, 0, ITEM, GmItemKind::ITEM});
    };

    board.Row(u"Empty: plain, without a back, inactive, framed, another back");
    for (const uint32_t flags : {0u, +GM_ITEM_NO_BACK, +GM_ITEM_INACTIVE, +GM_ITEM_FRAMED, +GM_ITEM_OTHER_BACK})
        board.Add(GmCtlItemImageProc, SIZE, 0, GmItemImageParam{.flags = flags});

    board.Row(
        u"An item: plain, without a back, inactive, faded, marked, marked otherwise, hidden, framed, another back");
    for (const uint32_t flags : {0u, +GM_ITEM_NO_BACK, +GM_ITEM_INACTIVE, +GM_ITEM_FADED, +GM_ITEM_MARK,
                                 +GM_ITEM_OTHER_MARK, +GM_ITEM_HIDDEN, +GM_ITEM_FRAMED, +GM_ITEM_OTHER_BACK})
        add(flags);

    board.Row(u"Counts of 1, 2, 10 and 250; with a key; smaller; its model is on its way");
    for (const int32_t count : {1, 2, 10, 250})
        FrSendMessage(add(GM_ITEM_COUNT), GmItemImageCountMsg{count});
    FrSendMessage(add(0), GmItemImageKeyMsg{'3'});
    FrSendMessage(add(GM_ITEM_COUNT, {39, 48}), GmItemImageCountMsg{25});
    board.Add(GmCtlItemImageProc, SIZE, 0, GmItemImageParam{0, 0, ARRIVING, GmItemKind::PVP_ITEM});

    board.Row(u"Weapons for matches, one of each type");
    uint32_t shown = 0;     // a bit for each type
    for (uint32_t row = 1; row < PVP_ITEMS; ++row)
        if (const ConstPvpItem& weapon = ConstItemPvpGetItem(row); weapon.valid > 1 && !(shown >> weapon.type % 32 & 1))
        {
            shown |= 1u << weapon.type % 32;
            board.Add(GmCtlItemImageProc, SIZE, 0, GmItemImageParam{0, 0, row, GmItemKind::PVP_ITEM});
        }

    board.Row(u"Highlights: under the mouse, chosen, both");
    for (const uint32_t state : {1, 2, 3})
    {
        const FrameId selection = board.Add(GmCtlSelectionProc, SIZE);
        FrSendMessage(selection, GmSelectionHoverMsg{(state & 1) != 0});
        FrSendMessage(selection, GmSelectionChosenMsg{(state & 2) != 0});
    }

    board.Row(u"Dyes, of which the first shows none; one is chosen, one is under the mouse. Colours of teams");
    uint32_t dyes[DYE_COUNT - 1], teams[6];
    for (uint32_t i = 0; i < std::size(dyes); ++i)
        dyes[i] = i + 1;
    for (uint32_t i = 0; i < std::size(teams); ++i)
        teams[i] = i + 1;
    const FrameId pick = board.Add(GmCtlColorPickProc, {7 * 32, 64}, 0,
                                   GmColorPickParam{.colors = dyes, .firstIsNone = true, .rows = 2, .chosen = 4});
    board.Add(GmCtlColorPickProc, {6 * 32, 32}, 0, GmColorPickParam{.colors = teams, .isPalette = true});
    board.Play(
        [=](User& user)
        {
            user.Click(FrGetChild(pick, 9));
            user.Move(FrGetChild(pick, 2));
            user.Wait(1);
        });
}
const BoardEntry s_itemImages("item-images", BuildItemImages);
}
