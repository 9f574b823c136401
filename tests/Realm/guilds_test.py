"""Guilds, their ranks, invitations and allies."""
import random
import time
import unittest.mock
from types import SimpleNamespace

from players import Client, PlayersTest, read     # it finds the realm, too
from authentication import AuthenticationConnection
from connection import Refused, carry_out
from game import GameConnection
from game_guild import LEADER, LOWEST, OFFICER
from words import AgentEventKind, FriendKind, FriendStatus, GuildInvitationKind, GuildRank, GuildResult, TransferKind
from world import Account, Character, Guild


class Guilds(PlayersTest):
    async def test_guilds_have_names_that_one_can_read(self):
        for name, tag in ("<c=@red>First", "One"), ("First\nto win", "One"), ("First", "<i>"), ("\u3164\u3164", "One"):
            await carry_out(self.hero, self.hero.found_guild(0, name, tag))
            self.assertIsNone(self.hero.guild)

    async def test_no_two_guilds_have_one_number(self):
        """Of 16 bits, as clients know them by: they would take one for the other."""
        world, numbers = self.realm.world, set()
        kept = {guild.number for guild in world.guilds}
        for _ in range(1 << 16):
            world.guilds.append(Guild("Ropes", "Rope"))
            numbers.add(world.guilds[-1].number)
            world.remove_guild(world.guilds[-1])
        self.assertFalse(numbers & kept)
        self.assertLess(max(numbers), 1 << 16)

    async def test_only_members_wake_in_a_guilds_hall(self):
        world, hall, no_map = self.realm.world, 468, 0
        client = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        client.send, self.realm.game_address = unittest.mock.Mock(), ("127.0.0.4", 6112)
        client.greet()
        for name, wakes in ("Test Hero", hall), ("A Guest", 1):
            client.enter(Account(), Character(name))
            await client.transfer(1, TransferKind.ANYWHERE, hall, 0, 0, 0)
            self.assertEqual([*world.tickets.values()][-1].map.id, wakes, name)
            client.enter(Account(), Character(name, map=19))            # where the hall's people went on a mission
            client.character.on_mission = True
            await client.transfer_with_block(1, TransferKind.ANYWHERE, no_map, 0, 0, world.find_host(world.maps[hall]).guid)
            ticket = [*world.tickets.values()][-1]
            self.assertEqual((ticket.map.id, ticket.on_mission), (wakes, False), name)
        for guild in world.find_host(world.maps[hall]).guid, bytes(16):         # one that has expelled the guest, or has ended
            client.character.map, client.character.town, client.character.on_mission = 19, 2, True
            await client.transfer_with_block(1, TransferKind.ANYWHERE, no_map, 0, 0, guild)
            ticket = [*world.tickets.values()][-1]
            self.assertEqual((ticket.map.id, ticket.on_mission), (2, False), "who was there comes back to the town from before")

    async def test_whoever_is_no_longer_at_home_in_a_hall_leaves_it(self):
        """And nobody else: clients show the way out to its people only."""
        world, self.realm.game_address = self.realm.world, ("127.0.0.4", 6112)
        hero, friend, third = self.hero, self.friend, Client(self.realm, self.place, "Third")
        for person, guild in (hero, "Ropes"), (third, "Knots"):
            await person.found_guild(0, guild, guild[:4])
        hall, hosts, allies = world.maps[468], hero.guild, third.guild
        world.find_host(hall).hall, hosts.hall, hosts.members[friend.name] = 0, hall.id, LOWEST
        hosts.allies.append(allies)
        allies.allies = hosts.allies
        people = hero, friend, third
        for person in people:
            person.ticket.map, person.shown, person.ticket.character.town = hall, b"", 2
        friend.party.absorb(hero.party)
        with unittest.mock.patch.multiple(Client, create=True, **{name: getattr(GameConnection, name) for name in ("go_home", "travel", "transfer")}):
            for deed, leaves, goes_to in (
                    (lambda: hero.expel(1, friend.name), friend, 2), (lambda: third.leave_alliance(1), third, 2),
                    (lambda: hero.leave_guild(1), hero, world.find_home(1).id)):          # with whom it ends
                await deed()
                self.assertEqual([(person, map) for person in people for _, _, _, map, *_ in person.take("TransferOrder")], [(leaves, goes_to)])

    @unittest.mock.patch("world.MOST_HEARD", 10 ** 6)
    async def test_all_know_the_ranks_in_their_guild(self):
        people = [self.hero, self.friend, *(Client(self.realm, self.place, name) for name in ("Third", "Fourth"))]
        await self.hero.found_guild(0, "Testers", "Test")
        guild, pick, most = self.hero.guild, random.Random(9), 1
        known = {}
        for step in range(2000):
            who, other = pick.sample(people, 2)
            deed = pick.choice([who.invite_into_guild, who.promote, who.demote, who.set_leader, who.expel,
                                who.leave_guild])
            if deed == who.leave_guild and len(guild.members) == 1:
                continue        # it would end
            named = [] if deed == who.leave_guild else [other.name]
            await carry_out(who, deed(step, *named, *([GuildInvitationKind.MEMBER] if deed == who.invite_into_guild else [])))
            await carry_out(other, other.accept_guild_invitation(step, guild.guid, GuildInvitationKind.MEMBER))
            self.assertEqual(list(guild.members.values()).count(LEADER), 1)
            most = max(most, len(guild.members))
            for person in people:
                ranks, rank = known.setdefault(person, {}), 0
                for message, *fields in person.told:
                    if message == "GuildMemberAdd":
                        ranks[fields[0]] = fields[-1]
                    elif message == "GuildMemberRank":
                        rank = fields[0]
                    elif message == "GuildMemberCommit":
                        ranks[fields[0]] = rank
                    elif message == "GuildMemberRemove":
                        del ranks[fields[0]]
                    elif message == "OwnGuildLeft":
                        ranks.clear()
                person.told.clear()
                self.assertEqual(ranks, guild.members if person.name in guild.members else {})
        self.assertEqual(most, len(people))

    async def test_strangers_see_whose_cape_one_wears(self):
        def seen(client):
            """The emblem of each cape, as far as the client knows the guild."""
            emblems, capes = {}, []
            for message, *fields in client.told:
                if message == "GuildDescribeInFull":
                    emblems[fields[0]] = fields[6:13]
                elif message == "AgentEvent" and fields[0] == AgentEventKind.GUILD:
                    capes.append(emblems.get(fields[2]))
            return capes

        await self.hero.found_guild(0, "Testers", "Test")
        emblem = list(self.hero.guild.emblem)
        self.assertEqual(seen(self.friend), [emblem])
        self.assertIn(emblem, seen(Client(self.realm, self.place, "Late")))

    async def test_guilds_say_whom_they_can_not_invite_and_who_has_to_go(self):
        hero, friend, MEMBER = self.hero, self.friend, GuildInvitationKind.MEMBER
        await hero.found_guild(0, "Testers", "Test")
        await hero.invite_into_guild(1, friend.name, MEMBER)
        await friend.decline_guild_invitation(1, hero.guild.guid, MEMBER)
        self.assertEqual([read(text) for text, in hero.take("TextPiece")], ["Old Friend declines."])
        await hero.invite_into_guild(1, friend.name, MEMBER)
        await friend.accept_guild_invitation(1, hero.guild.guid, MEMBER)
        for name, said in (friend.name, "Old Friend is in a guild already."), ("Nemo", 'There is no player called "Nemo" here.'):
            with self.assertRaises(Refused):
                await hero.invite_into_guild(1, name, MEMBER)
            self.assertEqual([read(text) for text, in hero.take("ChatPiece")], [said])
            self.assertEqual(hero.take("GuildResult")[-1], (1, GuildResult.TOLD))
        await hero.expel(1, friend.name)
        self.assertEqual([read(text) for text, in friend.take("TextPiece")], ["You are no longer in the guild."])

    async def test_a_large_guild_does_not_hold_up_the_others(self):
        """In a realm of many players, of whom each one who comes is told of all members."""
        world, hero = self.realm.world, self.hero
        names = [f"Member {chr(0xAC00 + number)}" for number in range(3000)]
        world.companions += [SimpleNamespace(name=name, left_at=5) for name in names]
        world.guilds.append(Guild("Large Guild", "LG", [hero.name, *names]))
        began = time.thread_time()
        hero.show_guild()
        self.assertLess(time.thread_time() - began, 0.5)
        self.assertEqual(len(hero.take("GuildMemberAdd")), len(names) + 1)

    async def test_guilds_go_on_while_a_member_loads_a_map(self):
        hero, friend = self.hero, self.friend
        await hero.found_guild(0, "Testers", "Test")
        friend.join_guild(hero.guild)
        friend.leave_party()
        self.place.leave(friend)
        friend.life = friend.agent = None
        await hero.set_emblem(0, 1, 2, 3, 4, 5, 6, 7)
        await hero.expel(1, friend.name)
        self.assertEqual((hero.guild.emblem, list(hero.guild.members)), ((1, 2, 3, 4, 5, 6, 7), [hero.name]))

    async def test_the_guilds_news_name_each_rank(self):
        hero, friend = self.hero, self.friend
        await hero.found_guild(0, "Testers", "Test")
        friend.join_guild(hero.guild)
        hero.take("GuildNews")
        for change in (hero.promote,) * 3 + (hero.demote,) * 3:
            await change(1, friend.name)
        self.assertEqual([news.removeprefix("Old Friend is ") for _, news in hero.take("GuildNews")], [
            "a member now", "a senior member now", "an officer now", "a senior member now", "a member now", "a newcomer now"])
        hero.show_guild()
        self.assertEqual([news for _, news in hero.take("GuildNews")], ["Hero has joined", "Old Friend has joined", "Old Friend is a newcomer now"],
                         "what has happened besides is still there")

    async def test_invitations_into_guilds_wait_until_one_has_a_guild(self):
        """Clients forget them on the way to another map, and when they hear of an own guild."""
        hero, friend, MEMBER = self.hero, self.friend, GuildInvitationKind.MEMBER
        await hero.found_guild(0, "Testers", "Test")
        for _ in range(2):
            await hero.invite_into_guild(1, friend.name, MEMBER)
            friend.show_guild()
            self.assertEqual([name for _, name, *_ in friend.take("GuildInvitation")], ["Testers"] * 2)
            await friend.found_guild(0, "Friends", "Fr")
            await friend.leave_guild(1)
        await friend.found_guild(0, "Friends", "Fr")
        await hero.invite_into_guild(1, "Friends", GuildInvitationKind.ALLIANCE)
        friend.show_guild()
        self.assertEqual([name for _, name, *_ in friend.take("GuildInvitation")], ["Testers"] * 2)
        friend.take("GuildReset")
        await friend.change_language(3)
        self.assertFalse(friend.take("GuildReset") + friend.take("GuildInvitation"), "it is there, and was told")

    async def test_whoever_invites_a_guild_in_vain_reads_why(self):
        hero, friend, ALLIANCE = self.hero, self.friend, GuildInvitationKind.ALLIANCE
        third = Client(self.realm, self.place, "Third")
        for person, name in ((hero, "First"), (friend, "Second"), (third, "Last")):
            await person.found_guild(0, name, name[:4])

        async def read_refusal(person, name):
            with self.assertRaises(Refused):
                await person.invite_into_guild(1, name, ALLIANCE)
            return [read(text) for text, in person.take("ChatPiece")]

        self.assertEqual(await read_refusal(hero, "Seconds"), ['There is no guild called "Seconds".'])
        await hero.invite_into_guild(1, "seco", ALLIANCE)            # as it stands over its people
        await hero.take_back_guild_invitation(1, ALLIANCE, "seco")
        await hero.invite_into_guild(1, "Second", ALLIANCE)
        self.assertEqual(await read_refusal(hero, "Second"), ["Second is invited."])
        await friend.accept_guild_invitation(1, hero.guild.guid, ALLIANCE)
        self.assertEqual(await read_refusal(third, "First"), ["First is in an alliance already."])
        self.assertEqual(await read_refusal(friend, "Last"), ["Only the guild that leads your alliance can invite Last."])
        third.guild.members = {"Somebody Else": GuildRank.LEADER}
        self.assertEqual(await read_refusal(hero, "Last"), ["The leader of Last is not online."])

    async def test_whoever_leads_a_guild_answers_those_that_want_it_as_an_ally(self):
        hero, friend, third, ALLIANCE = self.hero, self.friend, Client(self.realm, self.place, "Third"), GuildInvitationKind.ALLIANCE
        await hero.found_guild(0, "First", "One")
        await friend.found_guild(0, "Second", "Two")
        third.join_guild(friend.guild)
        asking = hero.guild.guid, ALLIANCE
        await hero.invite_into_guild(1, "Second", ALLIANCE)
        await friend.set_leader(1, "Third")
        self.assertEqual(friend.take("GuildInvitationRemove"), [asking])
        self.assertEqual([name for _, name, *_ in third.take("GuildInvitation")], ["First"])

        await friend.leave_guild(1)
        await third.leave_guild(1)
        self.assertEqual((third.take("GuildInvitationRemove"), hero.guild.asked), ([asking], []), "that guild is gone")
        await friend.found_guild(0, "Third", "Three")
        await hero.invite_into_guild(1, "Third", ALLIANCE)
        await hero.leave_guild(1)
        self.assertEqual(friend.take("GuildInvitationRemove"), [asking])

    async def test_guilds_become_allies(self):
        people = [self.hero, self.friend, Client(self.realm, self.place, "Third")]
        for person, name in zip(people, ("First", "Second", "Last")):
            await person.found_guild(0, name, name[:4])
        guilds = [person.guild for person in people]
        for name in "First", "Last":                            # neither answers
            await self.friend.invite_into_guild(1, name, GuildInvitationKind.ALLIANCE)
        for guest, guild in zip(people[1:], guilds[1:]):
            await self.hero.invite_into_guild(1, guild.name.lower(), GuildInvitationKind.ALLIANCE)
            await guest.accept_guild_invitation(1, guilds[0].guid, GuildInvitationKind.ALLIANCE)
        for person in people:
            self.assertEqual([guid for _, guid, _, _ in person.take("AllianceAdd")[-3:]], [guild.guid for guild in guilds])
            person.take("GuildInvitation")
            person.show_guild()
            self.assertEqual(person.take("GuildInvitation"), [], "allies can accept no other alliance")
        for _ in range(2):
            await carry_out(self.friend, self.friend.leave_alliance(1))
            await carry_out(self.hero, self.hero.leave_alliance(1))         # leads it
        self.assertEqual([len(guild.allies) for guild in guilds], [2, 1, 2])
        await people[2].leave_alliance(1)
        self.assertEqual(self.hero.take("AllianceRemove")[-1], (guilds[0].guid,))
        await self.hero.invite_into_guild(1, "Last", GuildInvitationKind.ALLIANCE)
        await people[2].accept_guild_invitation(1, guilds[0].guid, GuildInvitationKind.ALLIANCE)
        self.realm.world.leave_guilds(people[2].name)            # the only member is deleted
        self.assertEqual(self.hero.take("AllianceRemove")[-2:], [(guilds[2].guid,), (guilds[0].guid,)])

    async def test_an_alliance_has_an_end(self):
        hero, friend, third = self.hero, self.friend, Client(self.realm, self.place, "Third")
        for person, name in zip((hero, friend, third), ("First", "Second", "Last")):
            await person.found_guild(0, name, name[:4])
        for name in "Second", "Last":
            await hero.invite_into_guild(1, name, GuildInvitationKind.ALLIANCE)
        with unittest.mock.patch("game_guild.MOST_ALLIES", 2):
            await friend.accept_guild_invitation(1, hero.guild.guid, GuildInvitationKind.ALLIANCE)
            await carry_out(third, third.accept_guild_invitation(1, hero.guild.guid, GuildInvitationKind.ALLIANCE))
            await carry_out(hero, hero.invite_into_guild(1, "Last", GuildInvitationKind.ALLIANCE))
        self.assertEqual([len(person.guild.allies) for person in (hero, friend, third)], [2, 2, 1])
        for person in third, hero:
            self.assertEqual([read(text) for text, in person.take("ChatPiece")], ["This alliance has as many guilds as there can be."])

    async def test_others_have_time_to_see_each_cape(self):
        """Whoever changes it again at once gets it a little later."""
        await self.hero.found_guild(0, "First", "Frst")
        began = time.monotonic()
        with unittest.mock.patch("game_guild.CAPE_LASTS", 0.1):
            for border in 1, 2:
                await self.hero.set_emblem(0, 1, 2, 9, 0, 1, 2, border)
        self.assertGreaterEqual(time.monotonic() - began, 0.1)
        self.assertEqual(self.hero.guild.emblem[-1], 2)

    async def test_everybody_reads_of_the_guild_in_their_language(self):
        """Whatever another client speaks, in which the same character is chosen."""
        await self.hero.change_language(3)
        self.realm.world.clients.append(unittest.mock.Mock(character=self.hero.ticket.character, language=5))
        guild = Guild("Ropes", "Rope", [self.hero.name], "Mira comes along with whoever invites her")
        self.realm.world.guilds.append(guild)
        self.friend.join_guild(guild)
        self.hero.show_guild()
        news, messages = ([person.take(message) for person in (self.hero, self.friend)] for message in ("GuildNews", "GuildMessage"))
        self.assertEqual(news, [[(0, "Old Friend ist jetzt dabei")] * 2, [(0, "Old Friend has joined")]])
        self.assertEqual(messages, [[("Mira kommt mit, wenn man sie einlädt", "Hero")], [("Mira comes along with whoever invites her", "Hero")]])
        await self.hero.change_language(0)
        self.assertEqual(self.hero.take("GuildMessage"), [("Mira comes along with whoever invites her", "Hero")])
        guild.members.pop(self.hero.name)
        guild.invited[self.hero.name] = self.friend.name
        await self.hero.change_language(3)
        self.assertFalse(self.hero.take("GuildInvitation"), "it was told already")
        self.friend.show_guild()
        self.assertEqual(self.friend.take("GuildMessage"), [("Mira comes along with whoever invites her", "[Rope]")])

    async def test_an_invitation_names_who_asks_also_by_another_name(self):
        account, ana = Account(), Character("Ana")
        account.characters = [ana]
        guild = Guild("Ropes", "Rope", ["Ana"])
        self.realm.world.guilds, guild.invited = [guild], {self.hero.name: "Ana", "Gone": "Ana"}
        self.realm.world.rename(account, ana, "Anna")
        self.assertEqual(self.hero.take("GuildInvitationRemove"), [(guild.guid, GuildInvitationKind.MEMBER)])
        self.assertEqual([inviter for _, _, _, inviter, *_ in self.hero.take("GuildInvitation")], ["Anna"])

    async def test_guilds_and_friends_follow_names_and_guilds_outlive_their_leaders(self):
        world, account, ana, ben = self.realm.world, Account(), Character("Ana"), Character("Ben")
        account.characters = [ana, ben]
        guild, other = Guild("Ropes", "Rope", ["Ana", "Cato", "Ben"]), Guild("Knots", "Knot", ["Dora"])
        guild.allies = other.allies = [guild, other]
        world.guilds, other_account = [guild, other], world.accounts[0]
        account.played, other_account.friends = "Ana", {"Ana": 1}
        friend, mate = (unittest.mock.Mock(account=each, character=None) for each in (other_account, Account()))
        world.clients, other.invited = [friend, mate], {"Ana": "Ben", "Ben": "Ana"}
        world.rename(account, ana, "Anna")
        mate.send.assert_called_once_with("AuthFriend", 0, FriendKind.NONE, "Ana")          # whom its client may list as met
        self.assertEqual((account.played, other_account.friends, other.invited), ("Anna", {"Anna": 1}, {"Anna": "Ben", "Ben": "Anna"}))
        self.assertEqual([call.args for call in friend.send.call_args_list], [
            ("AuthFriend", 0, FriendKind.NONE, "Ana"), ("AuthFriend", 0, FriendKind.FRIEND, "Anna"),
            ("AuthNamesNotice", FriendStatus.OFFLINE, "Anna", "")])
        self.assertEqual(guild.members, {"Anna": LEADER, "Cato": OFFICER, "Ben": LOWEST})
        self.hero.ticket.character.name = "Cato"
        world.rename(account, ana, "Ann")
        self.assertEqual((self.hero.take("GuildMemberRemove"), [name for name, *_ in self.hero.take("GuildMemberAdd")]), ([("Anna",)], ["Ann"]))
        world.delete(account, ana)
        friend.send.assert_called_with("AuthFriend", 0, FriendKind.NONE, "Ann")
        self.assertEqual((guild.members, other_account.friends, [*other.invited]), ({"Cato": LEADER, "Ben": LOWEST}, {}, ["Ben"]))
        self.assertEqual((self.hero.take("GuildMemberRemove"), self.hero.take("OwnGuildRank")), ([("Ann",)], [(LEADER,)]))
        del guild.members["Cato"]
        world.delete(account, ben)
        self.assertEqual((world.guilds, other.allies), ([other], [other]))

    async def test_nobody_whom_the_realm_plays_inherits_a_guild(self):
        """They never ask anybody in. Where only they are left, the next who joins leads it."""
        world = self.realm.world
        guild, other = Guild("Ropes", "Rope", ["Ana", "Mira", self.hero.name]), Guild("Knots", "Knot", [self.friend.name])
        world.guilds, guild.asked = [guild, other], [other]
        world.leave_guilds("Ana")
        self.assertEqual(guild.members, {"Mira": OFFICER, self.hero.name: LEADER})
        world.leave_guilds(self.hero.name)
        self.assertEqual(guild.members, {"Mira": OFFICER})
        self.friend.show_guild()
        self.assertEqual([name for *_, name, _, _, _ in self.friend.take("GuildInvitation")], ["Mira"])
        self.hero.join_guild(guild)
        self.assertEqual(guild.members, {"Mira": OFFICER, self.hero.name: LEADER})


if __name__ == "__main__":
    unittest.main()
