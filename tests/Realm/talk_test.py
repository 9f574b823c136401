"""What players say to each other, and who their friends are."""
import contextlib
import time
import unittest.mock

from players import Client, NewCharacter, PlayersTest, read     # it finds the realm, too
import coded
from authentication import AuthenticationConnection
from companion import Companion
from connection import Refused, carry_out
from game import GameConnection
from game_map import Maps
from inventory import Item, Kind
from log import Log
from place import Agent
from texts import TEXT_CANCEL
from words import AgentType, CallKind, ChatChannel, FriendKind, FriendStatus, GuildInvitationKind, ItemType
from world import MOST_HEARD, PAUSE, Account, Character, Guild, Ticket


class Talks(PlayersTest):
    async def test_are_heard_on_the_map_and_number_their_lines(self):
        await self.hero.chat("!Good day", 0)
        self.assertEqual(self.friend.take("ChatPlayerLine"), [(self.hero.number, 3)])
        for _ in range(16):
            await self.hero.chat('"Old Friend,Psst', 0)
        self.assertEqual(self.hero.take("ChatForward"), [(number % 16,) for number in range(1, 17)])

    async def test_whole_lines_are_heard_whatever_is_typed(self):
        """Some characters take the room of two, and the field may have cut one in half."""
        for words in "x" * 118 + "\N{GRINNING FACE}", "\N{GRINNING FACE}" * 59 + "\uD83D", "x" * 119 + "\uD83D":
            await self.hero.chat("!" + words, 0)
            heard = "".join(piece for piece, in self.friend.take("ChatPiece"))
            units = lambda text: text.encode("utf-16-le", "surrogatepass")
            self.assertIn(units(words), units(heard))

    async def test_others_hear_so_much_of_one_account_and_no_more(self):
        hero, friend = self.hero, self.friend
        self.realm.world.guilds = [Guild("Ropes", "Rope", [hero.name])]
        for ask in (lambda: hero.chat("!Buy", 0), lambda: hero.call_target(CallKind.TARGET, friend.agent.id),
                    lambda: hero.chat("/invite Old Friend", 0), lambda: hero.invite_player(friend.agent.id),
                    lambda: hero.invite_by_name(friend.name), lambda: hero.ask_agent_to_trade(friend.agent.id),
                    lambda: hero.invite_into_guild(1, friend.name, GuildInvitationKind.MEMBER),
                    lambda: hero.set_guild_message(1, "Buy"), lambda: hero.ask_to_join(friend.party.id),
                    lambda: Maps.draw(hero, 1, [5]), lambda: Maps.draw(hero, 1, [5, 6])):
            hero.ticket.account.heard_until = 0
            heard = []
            for _ in range(5 * MOST_HEARD):
                hero.party.end_invitations(), hero.end_trade(), hero.guild.invited.clear(), hero.party.asked.clear()
                await carry_out(hero, ask())
                found = [message for message, *_ in (*hero.told, *friend.told)
                         if message in ("ChatPlayerLine", "PartyInvitationReceived", "TradeAsked", "GuildInvitation", "GuildMessage",
                                        "SearchAsked", "CompassPing", "CompassDrawing")]
                heard.append(bool(found))
                hero.told.clear(), friend.told.clear()
            self.assertTrue(heard[0])
            self.assertFalse(heard[-1])
        with unittest.mock.patch("time.monotonic", return_value=time.monotonic() + MOST_HEARD * PAUSE):
            await hero.chat("!Sorry", 0)
        self.assertTrue(friend.take("ChatPlayerLine"))

    async def test_questions_that_nobody_hears_leave_the_next_ones_free(self):
        """Who looks for members often meets some who have a guild already, or are gone."""
        hero, friend = self.hero, self.friend
        self.realm.world.guilds = [Guild("Ropes", "Rope", [hero.name])]
        for _ in range(MOST_HEARD):
            await carry_out(hero, hero.invite_by_name("Nobody"))
            await carry_out(hero, hero.invite_into_guild(1, "Nobody", GuildInvitationKind.MEMBER))
        await hero.invite_into_guild(1, friend.name, GuildInvitationKind.MEMBER)
        self.assertTrue(friend.take("GuildInvitation"))

    async def test_nobody_says_what_only_the_realm_can(self):
        """Signs that end what was typed: others would read any text behind it, and long ones in each other."""
        await self.hero.chat(f"!Hello{coded.END}{coded.AND}{coded.text(TEXT_CANCEL)}{coded.AND}{coded.plain('.')[:-1]}", 0)
        [(heard,)] = self.friend.take("ChatPiece")
        self.assertEqual(heard.index(coded.END), len(heard) - 1)
        self.assertNotIn(coded.AND, heard)

    async def test_whoever_is_in_the_game_before_the_log_in_sees_themselves_as_here_after_it(self):
        """As after a lost connection."""
        hero, client = self.hero, AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        client.send, hero.ticket.character.left_at = unittest.mock.Mock(), 1
        client.greet()
        self.realm.world.guilds = [Guild("Ropes", "Rope", [hero.name])]
        hero.show_guild()
        client.enter(Account(), hero.ticket.character)
        self.assertEqual((hero.take("GuildMemberValues"), hero.take("GuildMemberCommit")), ([(0, 1)], [(hero.name,)]))

    async def test_other_news_does_not_wait_for_the_greeting_to_end(self):
        self.place.map.greets = "Maren"
        self.addCleanup(setattr, self.place.map, "greets", "")
        self.hero.show_quests()
        self.hero.notify(1)
        self.hero.notify(1)
        told = [message for message, *_ in self.hero.told if message in ("Hint", "HintRemove", "TextNoticeEnd")]
        self.assertEqual(told, ["Hint", "HintRemove", "TextNoticeEnd", "TextNoticeEnd"])

    async def test_friends_see_whichever_character_one_plays(self):
        ada, bo = (AuthenticationConnection(self.realm, None, unittest.mock.Mock()) for _ in range(2))
        ada.send, bo.send, account = unittest.mock.Mock(), unittest.mock.Mock(), Account()
        account.characters = [Character("Bo"), Character("Other")]
        ada.enter(Account(), Character("Ada"))
        ada.account.friends["Bo"] = FriendKind.FRIEND
        for character in account.characters:
            bo.enter(account, character)
            ada.send.assert_called_with("AuthNamesNotice", FriendStatus.ONLINE, "Bo", character.name)
            await ada.whisper('"Bo,Hello')
            bo.send.assert_called_with("AuthTextNotice", 0, "Ada", "Hello")
        self.realm.world.delete(account, account.characters[1])
        ada.send.assert_called_with("AuthNamesNotice", FriendStatus.OFFLINE, "Bo", "")
        bo.enter(account, account.characters[0])
        bo.leave()
        ada.send.assert_called_with("AuthNamesNotice", FriendStatus.OFFLINE, "Bo", "")

    async def test_friends_see_on_which_map_one_is(self):
        ada, bo = (AuthenticationConnection(self.realm, None, unittest.mock.Mock()) for _ in range(2))
        account, character, told = Account(), Character("Bo"), []
        account.characters = [character]
        bo.send, ada.send = unittest.mock.Mock(), lambda message, *values: message == "AuthStatusNotice" and told.append(values[0])
        ada.enter(Account(), Character("Ada"))
        bo.enter(account, character)
        await ada.change_friend(1, FriendKind.FRIEND, "Bo")
        self.realm.place, players = lambda *_: self.place, []
        for map in 2, 19:
            players.append(GameConnection(self.realm, None, unittest.mock.Mock(**{"get_extra_info.return_value": None})))
            players[-1].send, players[-1].ticket = unittest.mock.Mock(), Ticket(account, character, self.realm.world.maps[map])
            players[-1].greet()
        for player in players:
            player.has_left = True
            player.end()
        self.assertEqual(told, [0, 2, 19, 19, 0])

    async def test_a_friend_is_looked_for_once_however_many_hear_of_them(self):
        """That takes longer the more clients there are."""
        world, clients = self.realm.world, [AuthenticationConnection(self.realm, None, unittest.mock.Mock()) for _ in range(5)]
        for client in clients:
            client.enter(Account(), Character("Ada"))
            client.account.friends["Mira"] = FriendKind.FRIEND
            client.send = unittest.mock.Mock()
        with unittest.mock.patch.object(world, "describe_friend", wraps=world.describe_friend) as describe:
            world.tell_friends("Mira")
        describe.assert_called_once_with("Mira")
        for client in clients:
            self.assertEqual([call.args for call in client.send.call_args_list], world.describe_friend("Mira"))

    async def test_are_heard_though_the_log_finds_no_room(self):
        full = unittest.mock.Mock(**{f"{name}.side_effect": OSError for name in ("write", "flush", "fileno")})
        with contextlib.redirect_stdout(Log(full)):
            print("What was asked", flush=True)
            await self.hero.chat("!Good day", 0)
        self.assertEqual(self.friend.take("ChatPlayerLine"), [(self.hero.number, 3)])

    async def test_the_party_hears_calls(self):
        hero, friend = self.hero, self.friend
        friend.party.absorb(hero.party)
        wolf = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Wolf", most_health=100))
        blade, shield = hero.own("blade"), hero.own("shield")
        for call, expected in ((lambda: hero.call_target(10, wolf.id), "My target: Wolf"),
                               (lambda: hero.attack(wolf.id, 1), "My target: Wolf"),
                               (lambda: hero.call_target(0, wolf.id), "Fallen: Wolf"),
                               (lambda: hero.call_target(5, wolf.id), "Wolf has: Health, 100 of 100"),
                               (lambda: hero.call_target(1, hero.agent.id), "I have: Energy, 30 of 30"),
                               (lambda: hero.call_target(2, hero.agent.id), "I have: Level 1"),
                               (lambda: hero.use_skill(150, 0, wolf.id, 1), "I use: Keen Gash. Target: Wolf"),
                               (lambda: hero.call_effect(hero.agent.id, 151), "I have: Drilled Posture"),
                               (lambda: hero.call_effect(wolf.id, 151), "Wolf has: Drilled Posture"),
                               (lambda: hero.call_foreign_use(wolf.id, 1), "Wolf uses: Second Wind"),
                               (lambda: hero.call_weapons(hero.agent.id, blade.id, shield.id), "I have: Blade, Shield")):
            await carry_out(hero, call())
            self.assertEqual((read("".join(text for text, in friend.take("ChatPiece"))), len(friend.take("ChatPlayerLine"))),
                             (expected, 1))
        self.assertEqual(friend.take("PlayerMark"), [(hero.number, wolf.id)] * 2)

    async def test_nobody_hears_what_opponents_can_do(self):
        self.hero.ticket.character.bar = self.friend.ticket.character.bar = [(150, 0)]
        for other, heard in (self.friend, []), (self.hero, ["I have: Keen Gash", "I have: Energy, 30 of 30"]):
            for kind in CallKind.SKILLS, CallKind.ENERGY:
                await carry_out(self.hero, self.hero.call_target(kind, other.agent.id))
            self.assertEqual([read(text) for text, in self.hero.take("ChatPiece")], heard)

    async def test_lines_reach_whom_they_are_for(self):
        hero, friend, third = self.hero, self.friend, Client(self.realm, self.place, "Third")
        third.party.absorb(friend.party)

        async def hear(line):
            """Who does, and what the speaker is told instead."""
            for person in hero, friend, third:
                person.told.clear()
            await hero.chat(line, 0)
            why = [read(text) for text, in hero.take("ChatPiece")] if hero.take("ChatLine") else []
            return "".join(person.name[0] for person in (hero, friend, third) if person.take("ChatPlayerLine")), *why

        no_guild, no_allies = "You are in no guild.", "Your guild has no allies."
        self.assertEqual([await hear(line) for line in ("!All", "#Party", "@Guild", "%Allies")],
                         [("HOT",), ("H",), ("", no_guild), ("", no_guild)])
        await hero.found_guild(0, "First", "One")
        self.assertEqual([await hear(line) for line in ("@Guild", "%Allies")], [("H",), ("", no_allies)])
        await friend.found_guild(0, "Second", "Two")
        hero.guild.allies = friend.guild.allies = [hero.guild, friend.guild]
        self.assertEqual([await hear(line) for line in ("@Guild", "%Allies")], [("H",), ("HO",)])

        third.leave_party()             # who loads the map knows nobody there, and is told the name
        self.place.viewers.remove(third)
        third.ticket.party = hero.party.number
        self.assertEqual(await hear("#We wait"), ("H",))
        self.assertEqual(third.take("ChatSenderLine"), [(ChatChannel.PARTY, "Hero", "")])

    async def test_companions_answer_in_each_client_of_the_account(self):
        mira, hero = Companion(self.realm, self.place, (50.0, 0.0), name="Mira"), self.hero.ticket
        clients = [unittest.mock.Mock(character=hero.character, account=hero.account, language=language) for language in (3, 0)]
        self.realm.world.clients += clients
        await mira.answer("Hero", "hello")
        self.assertEqual([client.hear.call_args.args for client in clients],
                         [("Mira", "Ihr habt gesagt: hello"), ("Mira", "You said: hello")])

    async def test_who_is_ignored_asks_in_vain(self):
        """With whichever character."""
        hero, friend, world = self.hero, self.friend, self.realm.world
        hero.ticket.account.characters = [hero.ticket.character, Character("Brother")]
        world.accounts += [hero.ticket.account, friend.ticket.account]
        friend.ticket.account.friends = {"Brother": FriendKind.IGNORED}
        world.clients.append(unittest.mock.Mock(character=friend.ticket.character, account=friend.ticket.account, language=0))
        await hero.found_guild(0, "First", "One")
        for player in hero, friend:
            await player.announce(0, "", 0)
        for ask in (lambda: hero.invite_player(friend.agent.id), lambda: hero.ask_agent_to_trade(friend.agent.id),
                    lambda: hero.invite_into_guild(0, friend.name, GuildInvitationKind.MEMBER),
                    lambda: hero.ask_to_join(friend.party.id)):
            hero.told.clear()
            friend.told.clear()
            with self.assertRaises(Refused):
                await ask()
            self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["Old Friend ignores you."])
            self.assertEqual(friend.told, [])
        for _ in "Brother", "Hero":         # whom the list names once the brother is deleted
            friend.told.clear()
            await hero.chat("!Hello again", 0)
            self.assertEqual(friend.told, [])
            if brother := hero.ticket.account.find("Brother"):
                world.delete(hero.ticket.account, brother)
        self.assertEqual(friend.ticket.account.friends, {"Hero": FriendKind.IGNORED})
        await friend.invite_player(hero.agent.id)
        await hero.invite_player(friend.agent.id)
        self.assertIs(hero.party, friend.party, "who is asked may agree")

    async def test_nobody_escapes_by_a_new_character(self):
        """Who deletes the only one is ignored by the name of the next."""
        world, account, other, only = self.realm.world, Account("a@example.test"), Account("b@example.test"), Character("Loud")
        account.characters, other.friends = [only], {"Loud": FriendKind.IGNORED}
        world.accounts += [account, other]
        world.delete(account, only)
        self.assertEqual(other.friends, {}, "anybody may be called so next")
        maker = NewCharacter(self.realm)
        maker.ticket.account = account
        await maker.try_profession(1, 1)
        await maker.create_character("Louder", bytes(8))
        self.assertEqual((other.friends, account.ignored_by), ({"Louder": FriendKind.IGNORED}, []))

    async def test_who_whispers_to_somebody_away_is_told(self):
        clients = []
        for player in self.hero, self.friend:
            client = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
            client.send = unittest.mock.Mock()
            client.greet()
            client.enter(player.ticket.account, player.ticket.character)
            clients.append(client)
        for status, expected in ((FriendStatus.ONLINE, []), (FriendStatus.AWAY, ["Old Friend is away, and may answer later."])):
            await clients[1].set_status(status)
            await clients[0].whisper('"old friend,Hello')
            clients[1].send.assert_called_with("AuthTextNotice", 0, "Hero", "Hello")
            self.assertEqual([read(text) for text, in self.hero.take("ChatPiece")], expected)

    async def test_whoever_plays_hears_whispers_though_another_client_chooses_a_character(self):
        player, chooser, friend = clients = [AuthenticationConnection(self.realm, None, unittest.mock.Mock()) for _ in range(3)]
        for client, person in zip(clients, (self.hero, self.hero, self.friend)):
            client.send = unittest.mock.Mock()
            client.greet()
            client.enter(person.ticket.account, person.ticket.character)
        await friend.whisper('"hero,Hello')
        for client in player, chooser:
            client.send.assert_called_with("AuthTextNotice", 0, "Old Friend", "Hello")

    async def test_a_command_without_a_name_means_whom_one_has_chosen(self):
        hero, friend = self.hero, self.friend
        await hero.chat("/report", friend.agent.id)
        self.assertEqual(hero.take("VoteAsked"), [("Old Friend", False)])
        await hero.chat("/invite ", friend.agent.id)
        self.assertEqual(friend.party.received, {hero.party})
        for nobody in 0, hero.agent.id:
            await carry_out(hero, hero.chat("/report", nobody))
            self.assertEqual([read(text) for text, in hero.take("ChatPiece")],
                             ['Write the name behind "/report", or choose the player first.'])

    async def test_the_chat_lets_one_leave_a_party(self):
        hero, friend = self.hero, self.friend
        friend.party.absorb(hero.party)
        for line in "/Leave ", "/leave":
            await carry_out(hero, hero.chat(line, 0))
        self.assertEqual((friend.party.players, hero.party.players), ([friend], [hero]))
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["You are not in a party."])

    async def test_commands_that_make_no_sense_do_no_harm(self):
        """Nor what such a command has left in a character that is kept."""
        hero = self.hero
        hero.commands = GameConnection.commands
        for line in "pet Wolf", "book 99", "effect 99999", "item 4 4 4", "gold x":
            self.assertIn(": ", GameConnection.obey(hero, line))
        self.assertIn("to capture", GameConnection.obey(hero, "capture"), "the chat shows an answer")
        hero.ticket.character.pet = "Wolf"
        hero.inventory.receive(Item(Kind("half of book 99", 420595, ItemType.BOOK, book=99)))
        hero.inventory.enter(hero)
        hero.bring_company()
        self.assertEqual((hero.pets, hero.ticket.character.pet), ([], "Wolf"))


if __name__ == "__main__":
    unittest.main()
