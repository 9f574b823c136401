#include "../Support/Account.h"
#include "../Support/Server.h"
#include "Board.h"
#include "Client/Chat/CtChat.h"
#include "Client/Friend/Friend.h"
#include "Events/ChatEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Ui/Frame/FrModel.h"
#include "Ui/Game/Chat/GmChat.h"
#include "Ui/Game/Chat/GmFriendsList.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr FrArea CHAT = {336, 212};

// Over a piece of meadow, as it is seen in the game.
class Meadow : public CtlInstance
{
public:
    Meadow()
    {
        CtChatInit();
        m_server.Enter(InstanceKind::TOWN);
    }
    ~Meadow() override { CtChatExit(); }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            FrContentAddModel(Frame(), FrModelColorMaterial(0xFF5D7845), in.rect, 0);
    }
    void Create()
    {
        struct Chat
        {
            uint32_t mode, tab;
        };
        constexpr Chat CHATS[] = {{0, 0}, {2, 3}, {1, 4}, {1, 5}};
        PrSetFlag(PR_FLAG_CHAT_HINT, 0);
        for (uint32_t i = 0; i < std::size(CHATS); ++i)
        {
            PrSetNumber(PR_NUMBER_CHAT_STATE, CHATS[i].mode);
            PrSetNumber(PR_NUMBER_CHAT_TAB, CHATS[i].tab);
            const float x = 8 + (CHAT.width + 16) * static_cast<float>(i % 2);
            const float y = 8 + (CHAT.height + 16) * static_cast<float>(i < 2);
            FrSetPlacement(FrCreate(Frame(), {.id = i, .proc = &GmChatProc}), {x, y, x + CHAT.width, y + CHAT.height});
        }
    }

private:
    GameServer m_server;
};
constexpr FrRow<Meadow> MEADOW_ROWS[] = {FrOn<FrCreateMsg, &Meadow::Create>, FrOn<FrBuildMsg, &Meadow::Build>};
constinit const FrClass MEADOW = {.rows = MEADOW_ROWS};

void Say(uint32_t channel, const char16_t* name, const char16_t* tag, const char16_t* text)
{
    GamePost(SenderLine{channel, CodedText(TEXT_STRING, Lit1(text)), name, tag});
}

void BuildChat(Board& board)
{
    board.Row(u"Closed, writing one line, open, and whispering");
    const FrameId meadow = board.Add(MEADOW, {2 * CHAT.width + 32, 2 * CHAT.height + 32});
    board.Play(
        [=](User& user)
        {
            Say(3, u"Tall Mira", u"", u"Has anybody seen the bridge? I've been walking up and down the river all day.");
            Say(9, u"Odo", u"Bees", u"Try [Old bow;OwAAAAAAAAAAAAAA] there.");
            Say(11, u"Tall Mira", u"", u"<b>Wait</b> for me!");
            Say(12, u"Baker Finn", u"", u"Bread, still warm");
            Say(0, u"Odo", u"Bees", u"Who comes along?");
            GamePost(ChatLine{CHAT_GAME, CodedText(TEXT_IS_HERE, Str1({TEXT_STRING, Lit1(u"Odo")}))});
            GamePost(ChatLine{CHAT_AWAY, CodedText(TEXT_MARKED_AS_AWAY)});
            user.Wait(0.5f);
            const auto write = [&](uint32_t chat, uint32_t box, std::u16string_view text)
            {
                user.Click(FrGetChild(FrGetChild(meadow, chat), box));
                user.Type(text);
            };
            write(1, 1, u"On my way");
            write(2, 1, u"Buying 橋 and мост");
            FrSendMessage(FrGetChild(meadow, 3), GmChatWhisperMsg{u"Tall Mira"});
            user.Wait(0.1f);
            write(3, 1, u"Hello");
            user.Wait(0.5f);
        });
}
const BoardEntry s_chat("chat", BuildChat);

// --- Friends ---

class Circle : public CtlInstance
{
public:
    Circle()
    {
        FriendStartup();
        m_server.Enter(InstanceKind::TOWN);
    }
    ~Circle() override { FriendShutdown(); }
    void Create()
    {
        enum : uint32_t
        {
            FRIEND = 1,
            IGNORED = 2
        };
        enum : uint32_t
        {
            OFFLINE,
            ONLINE,
            BUSY,
            AWAY
        };
        const auto add =
            [](uint32_t kind, uint32_t status, const char16_t* name, const char16_t* character, uint32_t map)
        {
            GcFriendReply entry{.listKind = kind};
            GcNamesNotice state{.value = status};
            GcStatusNotice place{.location = map};
            for (char16_t* to : {entry.name, state.name, place.name})
                StrCopyW(to, name, FRIEND_NAME);
            StrCopyW(state.secondName, character, FRIEND_NAME);
            TellAccount(entry);
            TellAccount(state);
            TellAccount(place);
        };
        add(FRIEND, ONLINE, u"Odo Beekeeper", u"Baker Finn", 2);
        add(FRIEND, AWAY, u"Ana", u"Ana", 3);
        add(FRIEND, BUSY, u"Wilhelmina Longwords", u"Wilhelmina Longname", 2);
        add(FRIEND, OFFLINE, u"Old Tom", u"", 0);
        add(IGNORED, ONLINE, u"Gold Seller", u"", 0);
        FriendListAdd(u"Tall Mira", u"Tall Mira", FriendKind::MET);
        UiCtlDlgDress(FrCreate(Frame(), {.proc = &GmFriendsPanelProc, .style = FR_STYLE_FILL}), TEXT_FRIENDS_2);
    }

private:
    GameServer m_server;
};
constexpr FrRow<Circle> CIRCLE_ROWS[] = {FrOn<FrCreateMsg, &Circle::Create>};
constinit const FrClass CIRCLE = {.rows = CIRCLE_ROWS};

void BuildFriends(Board& board)
{
    board.Row(u"Friends");
    const FrameId circle = board.Add(CIRCLE, {300, 420});
    board.Play([](User& user) { user.Wait(0.5f); });
    board.Play("menu",
               [=](User& user)
               {
                   user.Move(circle, {24, 290});
                   user.Click();
                   user.Wait(0.5f);
               });
}
const BoardEntry s_friends("friends", BuildFriends);
}
