#include "Board.h"

#include "Model/CpsApi.h"
#include "Net/Client/GcAccount.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/Screens/Character/UiChDelete.h"
#include "Ui/Screens/Character/UiChSelect.h"
#include "Ui/Screens/Character/UiChSummary.h"
#include "Ui/Screens/Character/UiKindPage.h"
#include "Ui/Screens/Character/UiStoreOffer.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"

#include <cstring>

namespace
{
constexpr FileId COMPOSITES{13290};

struct Look
{
    const char16_t* name;
    uint32_t profession, second;
    uint32_t level;
    uint32_t appearance;     // without the profession
    uint32_t dye;
};
constexpr Look LOOKS[] = {
    {u"Ada Stonehand", 1, 3, 20, 0x02008C40, 2}, {u"Bertram", 3, 0, 4, 0x01020A40, 3},
    {u"Cordula Rain", 6, 5, 17, 0x03010461, 4},  {u"Doran Ashwood", 4, 2, 9, 0x00028842, 5},
    {u"Elin", 5, 0, 1, 0x0102046B, 6},
};

// An account with two chapters, some characters, and a place that is free.
void FillAccount(size_t characters)
{
    CompositeInitialize(COMPOSITES);
    GcAccountReset();
    GcGetAccount().characters.Clear();
    GcAccountSetMasks({~0ull, ~0ull});
    for (size_t i = 0; i < characters; ++i)
    {
        const Look& look = LOOKS[i % std::size(LOOKS)];
        std::u16string name = look.name;
        if (i >= std::size(LOOKS))
            name += static_cast<char16_t>(u'a' + i / std::size(LOOKS));
        GcCharacterSummary& character = *GcAccountAddCharacter(name.c_str());
        CharSummary summary = UiChSummaryReset(MapId{static_cast<uint32_t>(1 + 40 * i)});
        summary.character = look.appearance | look.profession << 20;
        summary.secondProfession = static_cast<uint8_t>(look.second);
        summary.level = static_cast<uint8_t>(look.level);
        summary.itemCount = 4;
        for (uint16_t piece = 0; piece < 4; ++piece)
            summary.items[piece] = {static_cast<uint16_t>(4001 + 10 * look.profession + piece),
                                    static_cast<uint16_t>(look.dye), 1};
        Array<uint8_t> record;
        CharSummaryWrite(summary, record);
        character.size = record.Count();
        std::memcpy(character.data, record.Data(), record.Count());
    }
}

FrameId Fill(Board& board, const FrClass& proc, const FrParam& parameter = {})
{
    return FrCreate(board.Frame(), {.id = 1000, .proc = &proc, .style = FR_STYLE_FILL, .parameter = parameter});
}

void BuildChoosing(Board& board)
{
    FillAccount(std::size(LOOKS));
    Fill(board, UiPregameProc);
    board.Play([=](User& user) { user.Wait(3); });
    board.Play("next",
               [=](User& user)
               {
                   user.Key(KEY_RIGHT);
                   user.Wait(2);
               });
}
const BoardEntry s_choosing("choosing", BuildChoosing);

void BuildMany(Board& board)
{
    FillAccount(14);
    Fill(board, UiPregameProc);
    board.Play([=](User& user) { user.Wait(3); });
}
const BoardEntry s_many("choosing-many", BuildMany);

void BuildKind(Board& board)
{
    Fill(board, CrPvpPvmProc);
    board.Play([=](User& user) { user.Wait(3); });
}
const BoardEntry s_kind("character-kind", BuildKind);

void BuildDialogs(Board& board)
{
    const auto add = [&](const FrClass& proc)
    { FrHandlerPush(board.Add(proc, {}, 0, UiChNameParam{u"Ada Stonehand"}), &UiCtlDlgProc); };
    FillAccount(1);
    board.Row(u"Deletes a character, gives it another name, and does so for money");
    add(UiChDeleteProc);
    add(UiChRenameProc);
    add(UiChPaidRenameProc);
}
const BoardEntry s_dialogs("character-dialogs", BuildDialogs);

// --- A new character ---

void BuildCreation(Board& board)
{
    constexpr uint32_t CHOOSING = 1, CREATION = 1001;
    FillAccount(2);
    const FrameId pregame = Fill(board, UiPregameProc), frame = board.Frame();
    const auto play = [&](const char* name, CrState state, float seconds)
    {
        board.Play(name,
                   [=](User& user)
                   {
                       CrContextSetState(state);
                       user.Wait(seconds);
                   });
    };
    board.Play("chapter",
               [=](User& user)
               {
                   FrNotifyParent(FrGetChild(pregame, CHOOSING), UiChCreateWanted{3});
                   FrSendMessage(pregame, UiPregameHideMsg{});
                   const FrameId window = FrCreate(frame, {.id = CREATION,
                                                           .proc = &CharCreateProc,
                                                           .style = FR_STYLE_FILL,
                                                           .parameter = CharCreateParam{false, pregame}});
                   FrSetDrawOrder(window, 1);
                   CrContextConfirmProfession(ProfessionId{1});     // as the server would
                   user.Wait(3);
               });
    play("profession", CrState::PROFESSION, 3);
    play("sex", CrState::SEX, 3);
    play("appearance", CrState::APPEARANCE, 3);
    board.Play("colors",
               [=](User& user)
               {
                   constexpr uint32_t APPEARANCE = 0, HAIR_COLOR = 1;
                   user.Move(FrGetChild(FrGetChild(FrGetChild(frame, CREATION), APPEARANCE), HAIR_COLOR));
                   user.Wait(2);
                   user.Key(KEY_RIGHT);
                   user.Key(KEY_RIGHT);
                   user.Key(KEY_DOWN);
                   user.Wait(1);
               });
    play("body", CrState::BODY, 3);
    play("name", CrState::NAME, 2);
}
const BoardEntry s_creation("creation", BuildCreation);

void BuildOffers(Board& board)
{
    constexpr uint32_t GIFT = 0x20, NEWS = 0x4, FOR_AN_OCCASION = 0x800;
    GcAccountReset();
    board.Row(u"What the store offers: by itself, and what the server wants to be shown");
    for (const auto& [flags, size] :
         {std::pair{0u, FrArea{160, 256}}, {GIFT, {244, 256}}, {FOR_AN_OCCASION, {244, 256}}, {NEWS, {263, 392}}})
        FrSendMessage(board.Add(UiStoreOfferProc, size), UiStoreOfferFlagsMsg{flags});
    board.Play([](User& user) { user.Wait(1); });
}
const BoardEntry s_offers("offers", BuildOffers);
}
