"""Heroes, henchmen, mercenaries and pets."""
import asyncio
import itertools
import math
import unittest.mock
from pathlib import Path
from types import SimpleNamespace

from players import Client, PlayersTest, load_run, read     # it finds the realm, too
from authentication import AuthenticationConnection
from companion import Companion
from connection import Refused, carry_out
from deeds import find_skill
from game_equipment import ITEMS
from game_heroes import AVOIDS, FIGHTS, GUARDS, PETS
from game_looks import FIRST_MERCENARY
from game_quests import QUESTS
from game_skills import SKILLS
from game_trade import Trade
from inventory import Item, armour
from life import populate
from match import Match
from motion import distance
from place import ELBOW_ROOM, FOE, OWN_SIDE, Agent, Place
from texts import TEXT_COMPANION_HAS_FALLEN, TEXT_NO_COMPANION
from use import Use
from words import AgentType, FriendKind, FriendStatus, InstanceKind, PartyResult, ServerResult
from world import Account, Character, Map


class Heroes(PlayersTest):
    async def test_a_henchman_whom_two_have_hired_comes_once(self):
        hero, friend = self.hero, self.friend
        ines = self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420060), (0.0, 0.0), "Ines", OWN_SIDE))
        for player in hero, friend:
            await player.add_henchman(ines.id)
        hero.party.absorb(friend.party)
        self.assertEqual(hero.party.henchmen, [ines])

    async def test_players_lead_those_whom_the_realm_plays(self):
        """Whoever asked whom. But fighters stay in their match."""
        ines = Companion(self.realm, self.place, (50.0, 0.0), name="Ines", looks_for="Company")
        await self.hero.ask_to_join(ines.party.id)
        await ines.ask_to_join(self.hero.party.id)
        self.assertEqual((self.hero.party.players, self.hero.leads), ([self.hero, ines], True))
        self.assertEqual(self.friend.take("SearchEntry")[-1][7:9], ("", "Hero"), "her words are not the hero's")
        arena = next(map for map in self.realm.world.maps.values() if map.arena)
        self.hero.begin_mission(arena.id, [arena])
        self.assertEqual(read("".join(text for text, in self.hero.take("ChatPiece"))), "Ines does not come along into battles.")
        await self.hero.cancel_start()
        await self.hero.end_search()
        await self.hero.go_alone()
        self.assertEqual(self.friend.take("SearchEntry")[-1][7:9], ("Company", "Ines"), "she looks for others again")

        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        arena.match = Match(arena)
        self.realm.place = lambda map, district: self.place
        runa = Companion(self.realm, arena, (-9.0, 0.0), team=1, name="Runa")
        runa.transfer(self.place.map, 7)
        self.assertIs(runa.place, arena)

    async def test_who_falls_outside_of_a_town_is_not_replaced_at_once(self):
        self.place.map.kind = InstanceKind.FIELD
        self.addCleanup(setattr, self.place.map, "kind", InstanceKind.TOWN)
        with self.assertRaises(Refused):
            await self.hero.add_hero(1)
        self.assertEqual((self.hero.heroes, self.hero.take("PartyResult")), ([], [(PartyResult.CANNOT_NOW,)]))

    async def test_pets_are_as_strong_as_those_to_whom_they_belong(self):
        for level, expected in (1, 5), (20, 20):
            self.hero.ticket.character.level = level
            self.hero.call_pet()
            self.assertEqual(self.hero.pets[0].agent.level, expected)
            self.hero.call_pet()

    async def test_a_companion_comes_when_it_is_called(self):
        """From a fight far away, and back to life. Those of heroes are others."""
        hero, place = self.hero, self.place
        hero.quests[2] = True
        hero.add(2)
        self.assertEqual(([pet.agent.name for pet in hero.pets], hero.agent.pets), (["Bear"], []))
        call = find_skill(4)
        place.tell(*place.affect(hero.agent, hero.agent, call, 0, call.deeds))
        pet, = hero.agent.pets
        for health in 1.0, 0.0:
            pet.health, pet.motion.place = health, (3000.0, 0.0)
            place.tell(*place.affect(hero.agent, hero.agent, call, 0, call.deeds))
            self.assertLess(distance(pet.at, hero.agent.at), 200)
            self.assertGreater(pet.health, 0)
        pounce = Use(hero.life, find_skill(300), 0, place.add(Agent(
            place, AgentType.CHARACTER, place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100)))
        self.assertNotIn(pounce.find_hindrance(), (TEXT_COMPANION_HAS_FALLEN, TEXT_NO_COMPANION))
        pet.health = 0
        self.assertEqual(pounce.find_hindrance(), TEXT_COMPANION_HAS_FALLEN)

    async def test_pets_come_along_into_another_party(self):
        self.friend.call_pet()
        pet = self.friend.pets[0].agent.id
        self.hero.party.invite(self.friend.party)
        self.friend.told.clear()
        await self.friend.accept_invitation(self.hero.party.id)
        told = [(message, fields[0]) for message, *fields in self.friend.told if pet in fields[:1] or message == "MatchPartyAdd"]
        steps = [("AgentRemove", pet), ("AgentGone", pet), ("AgentSpawn", pet), ("MatchPartyAdd", self.hero.party.id), ("MinionAdd", pet)]
        self.assertEqual([step for step in told if step in steps], steps)
        self.assertEqual(self.hero.take("MinionAdd") + self.hero.take("AgentGone"), [])

    async def test_companions_come_along_and_go_home(self):
        home, away = self.place, Place(Map(2, 410000))
        self.realm.place = lambda map, district: away
        friend = Companion(self.realm, home, (50.0, 0.0), name="Friend")
        self.hero.party.absorb(friend.party)
        client = unittest.mock.Mock(character=None)
        client.account.friends = {"Friend": FriendKind.FRIEND}
        self.realm.world.clients.append(client)
        Trade(self.friend, friend)
        friend.transfer(away.map, self.hero.party.id)
        client.send.assert_any_call("AuthStatusNotice", away.map.id, 0, 0, 0, "Friend")
        self.assertIsNone(self.friend.trade)
        self.assertEqual(([person.name for person in away.people], self.hero.party.size), (["Friend"], 1))
        friend.life.live()
        self.assertIs(friend.place, away)           # waits for the others
        self.hero.place = away
        self.hero.make_agent(away.map.start)
        self.hero.call_pet()                        # a wolf is longer than people
        self.assertGreater(distance(self.hero.pets[0].agent.at, friend.agent.at), 2 * ELBOW_ROOM)
        friend.life.leaves = 0
        await self.until(lambda: friend.place is home)
        away.task.cancel()

    async def test_heroes_keep_the_order_in_which_they_were_chosen(self):
        """By it keys and flags know them, on each map."""
        self.hero.ticket.character.quests = self.friend.ticket.character.quests = dict.fromkeys(QUESTS, True)
        for number in 3, 1, 2:
            self.hero.add(number)
        self.hero.dismiss(self.hero.heroes[1])
        self.friend.ticket.character.company = self.hero.ticket.character.company
        self.friend.bring_company()
        self.assertEqual([ally.hero.id for ally in self.friend.heroes], [3, 2])

    async def test_mercenaries_come_along_until_they_are_deleted(self):
        hero, gone, stays = self.hero, FIRST_MERCENARY, FIRST_MERCENARY + 1
        character, account = hero.ticket.character, Account()
        hero.ticket.account, account.characters = account, [character, Character("Sister")]
        account.mercenaries = {gone: "Brother", stays: "Sister", stays + 1: character.name}
        character.company = [gone, stays, stays + 1]
        hero.bring_company()
        self.assertEqual(([ally.hero.name for ally in hero.heroes], character.company), (["Sister"], [stays]))

        account.rename(account.find("Sister"), "Twin")
        self.assertEqual(hero.find_mercenary(stays).name, "Twin")
        account.delete(account.find("Twin"))
        account.characters.append(Character("Twin"))
        self.assertIsNone(hero.find_mercenary(stays))

    async def test_a_mercenary_whom_another_client_deletes_leaves_with_nothing_of_the_player(self):
        """And is called as that one has renamed her before."""
        hero, account, sister = self.hero, Account(), Character("Sister")
        hero.ticket.account, account.characters, account.mercenaries = account, [hero.ticket.character, sister], {FIRST_MERCENARY: "Sister"}
        hero.add(FIRST_MERCENARY)
        self.realm.world.rename(account, sister, "Twin")
        self.assertEqual([(ally.hero.name, ally.agent.name) for ally in hero.heroes], [("Twin", "Twin")])
        agent, blade = hero.heroes[0].agent.id, hero.own("blade")
        self.realm.world.delete(account, sister)
        with self.assertRaises(Refused):
            await hero.equip_hero(agent, blade.id)
        self.assertIn(blade, hero.inventory.items)

    async def test_the_bar_of_a_mercenary_can_be_changed(self):
        """Also with a skill that nobody has unlocked, and when he has learnt another profession since it was put together."""
        hero, account, sister, NEEDLE, GASH, POWDER, BURST = self.hero, Account(), Character("Sister", secondary_profession=6), 6, 150, 452, 902
        hero.ticket.account, account.characters, account.mercenaries = account, [hero.ticket.character, sister], {FIRST_MERCENARY: "Sister"}
        sister.skills = NEEDLE, GASH
        hero.ticket.character.hero_bars[FIRST_MERCENARY] = [NEEDLE, POWDER]
        hero.add(FIRST_MERCENARY)
        agent = hero.heroes[0].agent
        await hero.put_skill(agent.id, 1, BURST, 0)
        await hero.move_skill(agent.id, NEEDLE, 0, 2)
        self.assertEqual(agent.skills[:3], [0, BURST, NEEDLE])
        for skills in [], [GASH, NEEDLE]:           # as a template is loaded
            await hero.put_skills(agent.id, skills)
        self.assertEqual(agent.skills[:3], [GASH, NEEDLE, 0])

    async def test_a_character_is_one_mercenary(self):
        hero, first = self.hero, FIRST_MERCENARY
        sister = Character("Sister")
        hero.ticket.account.characters = [hero.ticket.character, sister]
        sister.hero_bars, sister.hero_professions, sister.unused = {first: [1]}, {first: 3}, {first: 1}     # of a former one there
        await hero.set_mercenary(first, 1)
        self.assertEqual((sister.hero_bars, sister.hero_professions, sister.unused), ({}, {}, {}))
        with self.assertRaises(Refused):
            await hero.set_mercenary(first + 1, 1)
        await hero.set_mercenary(first, 0)
        await hero.set_mercenary(first + 1, 1)
        self.assertEqual(hero.ticket.account.mercenaries, {first + 1: hero.name})

    async def test_companions_are_known_before_they_are_there(self):
        ada = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        ada.send = unittest.mock.Mock()
        ada.enter(Account(), Character("Ada"))
        await ada.change_friend(1, FriendKind.FRIEND, "Ines")
        await ada.whisper('"Ines,Hello')
        ada.send.assert_called_with("AuthTextsNotice", ServerResult.NOT_ONLINE, 0, "Ines", "")
        Companion(self.realm, self.place, (50.0, 0.0), name="Ines")
        ada.send.assert_called_with("AuthNamesNotice", FriendStatus.ONLINE, "Ines", "Ines")

    async def test_companions_can_be_reached_before_anybody_comes_to_their_maps(self):
        run = load_run()
        realm = run.Realm.__new__(run.Realm)
        realm.world, realm.places, realm.maps = self.realm.world, {}, Path("none")
        realm.bring_companions()
        found = realm.world.find_presence(("Mira", "Odo", "Ines", "Runa"))
        self.assertEqual([name for name, (_, is_here) in found.items() if is_here], ["Mira", "Odo", "Ines"])

    async def test_henchmen_come_along_until_they_are_sent_away(self):
        hero = self.hero
        hero.ticket.character.henchmen = [("Wen", 420050, 6, 10), ("Hob", 420030, 1, 8)]
        hero.bring_company()
        self.assertEqual(hero.hired, [], "there are others in towns")
        self.place.map.kind = 1
        hero.bring_company()
        (_, wen, *others), _ = hero.take("HenchmanJoin")
        self.assertEqual(others, ["Wen", 6, 10])
        await hero.remove_henchman(wen)
        self.assertEqual([ally.agent.name for ally in hero.hired], ["Hob"])
        self.assertEqual([name for name, *_ in hero.ticket.character.henchmen], ["Hob"], "also for who goes on with the mission later")
        self.assertIsNone(hero.find(wen))
        self.friend.party.absorb(hero.party)
        for left in ["Hob"], []:                # leaves the others, and then only followers
            await hero.go_alone()
            self.assertEqual([henchman.name for henchman in hero.party.henchmen], left)
        pet = hero.bring("Wolf", 420100, 5).agent
        await carry_out(hero, hero.add_henchman(pet.id))
        self.assertNotIn(pet, hero.party.henchmen)
        hero.leave_party()
        self.assertEqual(len(hero.take("HenchmanLeave")), 2)

    async def test_companions_keep_apart_and_friends_are_no_targets(self):
        hero = self.hero
        hero.ticket.character.quests = dict.fromkeys(QUESTS, True)      # some heroes join after one
        for number in hero.realm.world.heroes:
            hero.add(number)
        hero.call_pet()
        allies = [*hero.heroes, *hero.pets]
        await hero.place_flag_for_all((500.0, 0.0, 0))
        self.assertEqual(len({ally.agent.end for ally in hero.heroes}), len(hero.heroes))
        await hero.place_flag_for_all((math.inf, math.inf, 0))
        first, second = allies[:2]
        for ally in first, second:      # as a fight has left them
            ally.agent.motion.stop(self.place.clock)
            ally.agent.motion.place, ally.agent.corners = (60.0, 0.0), []
        second.wander()
        self.assertGreater(distance(second.agent.end, first.agent.end), 45)
        await hero.attack(hero.heroes[0].agent.id, 0)
        self.assertIsNone(hero.life.victim)
        for ally in allies:
            ally.struck(hero.agent)
            self.assertIsNone(ally.victim)
        keepers = {pet.keeper: pet.agent for pet in hero.pets}
        hero.call_pet()
        self.assertEqual(hero.take("AgentGone"), [(keepers.pop(hero.agent).id,)])
        (keeper, pet), = keepers.items()        # a hero's own one, which goes with him
        hero.dismiss(next(ally for ally in hero.heroes if ally.agent is keeper))
        self.assertEqual((hero.take("AgentGone"), hero.pets), ([(pet.id,)], []))

    async def test_a_companion_plays_along(self):
        mira = Companion(self.realm, self.place, (50.0, 50.0), name="Mira", gold=100)
        await self.hero.invite_by_name("mira")
        await self.until(lambda: self.hero.party is mira.party)
        await self.hero.chat("#Hello", 0)
        blade = self.hero.own("blade")
        await self.hero.ask_agent_to_trade(mira.agent.id)
        await self.until(lambda: self.hero.trade)
        await self.hero.offer_item(blade.id, 1)
        await self.hero.submit_offer(0)
        await self.until(lambda: self.hero.take("TradePartnerGold") == [(20,)])
        await self.until(lambda: mira.trade.offers_of(mira)[0].is_accepted)
        await self.hero.accept_trade()
        self.assertEqual((mira.inventory.items, self.hero.inventory.gold), ([blade], 20))
        await self.until(lambda: (mira.inventory.items, mira.inventory.gold) == ([], 100))      # for the next one

    async def test_allies_forget_a_target_that_has_fallen(self):
        hero, (target, other) = self.hero, (self.place.add(Agent(
            self.place, AgentType.CHARACTER, self.place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100)) for _ in range(2))
        hero.add(6)
        ysolde, = hero.heroes
        await hero.set_target(ysolde.agent.id, target.id)
        self.assertIs(ysolde.choose(), target)
        target.health, hero.life.victim, ysolde.mode = 0, other, FIGHTS
        self.assertIs(ysolde.choose(), other)
        self.assertEqual(hero.take("CommanderTarget"), [(ysolde.agent.id, target.id), (ysolde.agent.id, 0)])

    async def test_heroes_leave_a_chosen_foe_when_they_are_called_back(self):
        hero = self.hero
        wolf = self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100))
        hero.add(6)
        ysolde, = hero.heroes
        agent = ysolde.agent.id
        for call_back in (lambda: hero.set_mode(agent, AVOIDS), lambda: hero.place_flag(agent, (-300.0, 0.0, 0)),
                          lambda: hero.place_flag_for_all((-300.0, 0.0, 0))):
            await hero.set_target(agent, wolf.id)
            ysolde.live()
            self.assertIs(ysolde.victim, wolf)
            await call_back()
            ysolde.live()
            self.assertIsNone(ysolde.victim)
            for forget in hero.place_flag(agent, (math.inf, math.inf, 0)), hero.place_flag_for_all((math.inf, math.inf, 0)):
                await forget

    async def test_the_windows_of_heroes_stay_open_when_their_player_leaves_a_party(self):
        """They close when the client hears that one goes."""
        hero, friend = self.hero, self.friend
        hero.add(6)
        friend.party.absorb(hero.party)
        await hero.go_alone()
        self.assertEqual((len(hero.take("HeroLeave")), len(friend.take("HeroLeave"))), (0, 1))
        self.assertEqual((hero.party.heroes, friend.party.heroes), (hero.heroes, []))

    async def test_allies_who_are_left_behind_come_along_and_fight_nobody_there(self):
        hero, place = self.hero, self.place
        wolf = place.add(Agent(place, AgentType.CHARACTER, place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100))
        hero.add(6)
        ysolde, = hero.heroes
        place.lives.append(SimpleNamespace(agent=wolf, victim=ysolde.agent))
        for x, mode, foe in (0.0, GUARDS, wolf), (0.0, FIGHTS, wolf), (2000.0, GUARDS, None), (2000.0, FIGHTS, None):
            with self.subTest(x=x, mode=mode):
                hero.agent.motion.place, ysolde.mode, ysolde.victim = (x, 0.0), mode, None
                self.assertIs(ysolde.choose(), foe)
                ysolde.struck(wolf)
                self.assertIs(ysolde.victim, foe)

    async def test_heroes_who_guard_somebody_help_them_and_each_other(self):
        hero, wolf = self.hero, self.bring_wolf()
        for number in 1, 6:
            hero.add(number)
        edric, ysolde = hero.heroes
        life = SimpleNamespace(agent=wolf, victim=None)
        self.place.lives.append(life)
        for attacked, fought, helps in ((None, wolf, False), (self.friend.agent, None, False), (self.friend.agent, wolf, True),
                                        (edric.agent, None, True), (hero.agent, None, True)):
            life.victim, hero.life.victim = attacked, fought
            self.assertIs(ysolde.choose(), wolf if helps else None)
        life.victim, self.friend.agent.most_health, hero.life.victim = self.friend.agent, 100, None
        with unittest.mock.patch.object(self.place, "match", SimpleNamespace()):
            self.assertIs(ysolde.choose(), wolf, "somebody of the same team")
        hero.party.absorb(self.friend.party)
        self.assertIs(ysolde.choose(), wolf, "somebody of the party")

    async def test_another_shape_lasts_for_a_while(self):
        """Also those who come later see it."""
        hero = self.hero
        with unittest.mock.patch("game_heroes.MASK_LASTS", 0.05):
            hero.change_shape("wolf")
            (_, shape), = self.friend.take("AgentTransform")
            late = Client(self.realm, self.place, "Late")
            self.assertEqual((late.take("AgentTransform"), late.take("NpcDefine")[shape - 1][:2]), ([(hero.agent.id, shape)], (shape, PETS["wolf"])))
            await asyncio.sleep(0.1)
        self.assertEqual((self.friend.take("AgentTransform"), hero.take("ScreenEffect")[-1]), ([(hero.agent.id, 0)], (0, 0)))

    async def test_who_avoids_fights_uses_one_skill_and_no_more(self):
        hero, wolf = self.hero, self.bring_wolf()
        hero.add(1)
        edric, = hero.heroes
        for mode, goes_on in (AVOIDS, None), (GUARDS, wolf):
            edric.mode = mode
            edric.go_on_after_blow(wolf)
            self.assertIs(edric.victim, goes_on)

    async def test_companions_leave_a_fight_that_one_flees_from(self):
        mira, wolf = Companion(self.realm, self.place, (50.0, 0.0), name="Mira"), self.bring_wolf()
        self.hero.party.absorb(mira.party)
        for x, foe in (0.0, wolf), (2000.0, None):
            self.hero.agent.motion.place, self.hero.life.victim = (x, 0.0), wolf
            mira.life.live()
            self.assertIs(mira.life.victim, foe)
        mira.life.until = 0
        mira.life.live()
        self.assertTrue(mira.agent.is_walking)

    async def test_the_seal_is_not_used_up_on_pets(self):
        hero, friend = self.hero, self.friend
        hero.party.absorb(friend.party)
        hero.call_pet()
        pet, (seal,) = hero.pets[0].agent, [skill for skill in map(find_skill, SKILLS) if skill.does("revive")][:1]
        friend.agent.motion.place = 900.0, 0.0
        pet.health = 0
        find = lambda chosen: Use(hero.life, seal, 0, chosen).target
        self.assertEqual((find(None), find(pet)), (None, pet))
        friend.agent.health = 0
        self.assertEqual((find(None), find(self.bring_wolf())), (friend.agent, friend.agent))

    async def test_heroes_use_what_somebody_near_them_needs(self):
        hero, friend = self.hero, self.friend
        hero.party.absorb(friend.party)
        hero.add(6)
        ysolde, = hero.heroes
        agent, HEALS, HEALS_ALL, HASTENS, HASTENS_FRIEND = ysolde.agent, 3, 456, 167, 463
        friend.agent.motion.place = 5000.0, 0.0
        for skill, health, friends, fights, target in (
                (HEALS, 0.5, 0.2, False, hero.agent), (HEALS, 1.0, 0.2, False, None), (HEALS_ALL, 0.5, 1.0, False, agent), (HEALS_ALL, 1.0, 1.0, False, None),
                (HASTENS, 1.0, 1.0, False, agent), (HASTENS, 1.0, 1.0, True, None), (HASTENS_FRIEND, 1.0, 1.0, True, None)):
            with self.subTest(skill, health=health, friends=friends, fights=fights):
                hero.agent.health, friend.agent.health, agent.skills, agent.energy = health, friends, [skill] + [0] * 7, 1.0
                ysolde.victim, ysolde.is_fighting, agent.use, agent.resting = self.bring_wolf(), fights, None, {}
                with unittest.mock.patch.object(ysolde, "use") as use:
                    ysolde.choose_skill()
                self.assertEqual([call.args[0] for call in use.mock_calls], [skill] if target else [])
                if target:
                    self.assertIs(Use(ysolde, find_skill(skill), 0, use.mock_calls[0].args[2]).target, target)

    async def test_heroes_stay_at_their_flag(self):
        """Unless a foe comes there, or the player chooses one for them. Nor do they leave it to heal somebody."""
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde, = hero.heroes
        ysolde.agent.skills = [3] + [0] * 7        # heals a friend
        wolf = place.add(Agent(place, AgentType.CHARACTER, place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100))
        await hero.place_flag(ysolde.agent.id, (3000.0, 0.0, 0))
        ysolde.agent.motion.stop(place.clock)
        ysolde.agent.motion.place = (3000.0, 0.0)
        for x, stays in (0.0, True), (2500.0, False):
            hero.agent.motion.place = wolf.motion.place = (x, 0.0)
            hero.life.victim, hero.agent.health = wolf, 0.1
            place.lives.append(SimpleNamespace(agent=wolf, victim=hero.agent))
            for mode in GUARDS, FIGHTS:
                with self.subTest(x=x, mode=mode):
                    ysolde.mode = mode
                    self.assertIs(ysolde.choose(), None if stays else wolf)
            ysolde.choose_skill()
            self.assertEqual(bool(ysolde.agent.use), not stays)
        hero.agent.motion.place = wolf.motion.place = (0.0, 0.0)
        await hero.set_target(ysolde.agent.id, wolf.id)
        self.assertIs(ysolde.choose(), wolf)

    async def test_each_hero_has_a_flag_and_all_have_one(self):
        hero, A, B, NOWHERE = self.hero, (900.0, 0.0), (0.0, 900.0), (math.inf, math.inf)
        for number in 1, 6:
            hero.add(number)
        first, second = hero.heroes
        flags = lambda: [ally.flag and ally.flag[:2] for ally in hero.heroes]
        await hero.place_flag(first.agent.id, (*A, 0))
        await hero.place_flag_for_all((*B, 0))
        self.assertEqual(flags(), [A, B])
        await hero.place_flag(first.agent.id, (*NOWHERE, 0))
        self.assertEqual(flags(), [B, B])
        await hero.place_flag(second.agent.id, (*A, 0))
        await hero.place_flag_for_all((*NOWHERE, 0))
        self.assertEqual(flags(), [None, A])

    async def test_henchmen_heed_the_flag_for_all_and_pets_stay_with_the_player(self):
        hero = self.hero
        hero.ticket.character.henchmen, self.place.map.kind = [("Wen", 420050, 6, 10)], 1
        hero.bring_company()
        hero.call_pet()
        for place in (900.0, 0.0, 0), (math.inf, math.inf, 0):
            await hero.place_flag_for_all(place)
            self.assertEqual([ally.flag for ally in hero.hired + hero.pets], [place if math.isfinite(place[0]) else None, None])

    async def test_one_order_to_attack_does_not_make_a_pet_wild(self):
        hero, place = self.hero, self.place
        hero.call_pet()
        pet, = hero.pets
        wolf = place.add(Agent(place, AgentType.CHARACTER, place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100))
        await hero.set_target(pet.agent.id, wolf.id)
        await hero.set_mode(pet.agent.id, FIGHTS)
        self.assertEqual((pet.choose(), pet.mode, hero.take("CommanderMode")), (wolf, GUARDS, [(pet.agent.id, GUARDS)]))
        wolf.health = 0
        self.assertIsNone(pet.choose())
        await hero.set_mode(pet.agent.id, FIGHTS)
        self.assertEqual(pet.mode, FIGHTS)

    async def test_heroes_who_lie_on_the_ground_go_to_their_flag_later(self):
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde, = hero.heroes
        agent, lance = ysolde.agent, ysolde.agent.skills[0]
        for how in dict(health=0.0, lies_until=0), dict(health=1.0, lies_until=place.clock + 1000):
            with self.subTest(**how):
                vars(agent).update(how)
                await hero.place_flag(agent.id, (900.0, 0.0, 0))
                self.assertFalse(agent.is_walking)
                if agent.is_dead:
                    with self.assertRaises(Refused):
                        await hero.use_hero_skill(agent.id, lance, 0, 0)
        agent.lies_until = 0
        ysolde.wander()
        self.assertEqual(agent.end, (900.0, 0.0))

    async def test_heroes_end_their_spell_before_they_go_to_a_flag(self):
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde = hero.heroes[0]
        use = ysolde.agent.use = Use(ysolde, find_skill(self.find_lance()), 0, self.bring_wolf())
        use.lands = place.clock + 5000
        await hero.place_flag(ysolde.agent.id, (900.0, 0.0, 0))
        ysolde.live()
        self.assertFalse(ysolde.agent.is_walking)
        use.lands = 1
        use.live()
        ysolde.wander()
        self.assertEqual(ysolde.agent.end, (900.0, 0.0))

    async def test_the_sign_of_what_a_hero_uses_stays(self):
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde = hero.heroes[0].agent
        foe = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (80.0, 0.0), "Wolf", FOE, most_health=100))
        used, rests = [skill for skill in ysolde.skills if find_skill(skill).seconds and find_skill(skill).rests][:2]
        ysolde.resting[rests, 0] = math.inf
        for skill in used, used, rests:
            await carry_out(hero, hero.use_hero_skill(ysolde.id, skill, 0, foe.id))
            signs = [message for message in hero.told if message[0].startswith("SkillActive")]
            self.assertEqual(signs[-1], ("SkillActiveSet", ysolde.id, used, 0))

    async def test_what_a_hero_shall_not_use_after_all_breaks_off_nothing_else(self):
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde = hero.heroes[0].agent
        foe = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (80.0, 0.0), "Wolf", FOE, most_health=100))
        first, second = [skill for skill in ysolde.skills if find_skill(skill).seconds and find_skill(skill).rests][:2]
        for skill in first, second:
            await hero.use_hero_skill(ysolde.id, skill, 0, foe.id)
        self.assertEqual((ysolde.use.has_begun, ysolde.use.next.skill.id), (True, second))
        for skill, expected in (second, first), (second, first), (first, None):
            await hero.forget_hero_skill(ysolde.id, skill, 0)
            self.assertEqual((ysolde.use and ysolde.use.skill.id, ysolde.use and ysolde.use.next), (expected, None))

    async def test_heroes_keep_their_own_armour(self):
        """What they were given in former times comes back."""
        hero, coat = self.hero, Item(armour(4011))
        hero.inventory.receive(coat)
        hero.add(1)
        with self.assertRaises(Refused):
            await hero.equip_hero(hero.heroes[0].agent.id, coat.id)
        hero.ticket.character.chapter = 0
        made = next(row for row, kind in ITEMS.items() if kind.body_slot == coat.kind.body_slot)
        with self.assertRaises(Refused):
            await hero.make_for_matches(hero.heroes[0].agent.id, made, [], 0, coat.kind.body_slot, 0)
        self.assertEqual(hero.inventory.items, [coat])
        gear = hero.heroes[0].agent.inventory
        gear.receive(hero.inventory.give(coat), (gear.equipment, coat.kind.body_slot))
        hero.dismiss(hero.heroes[0])
        hero.add(1)
        self.assertEqual((hero.inventory.items, gear.equipment.slots[coat.kind.body_slot]), ([coat], None))

    async def test_heroes_stand_in_nobody_where_walls_leave_little_room(self):
        """As between a stall and a house."""
        hero, place = self.hero, self.place
        place.leave(self.friend)
        place.paths = SimpleNamespace(step=lambda start, way: None, holds=lambda spot: spot[0] > 80)
        for number in 1, 6:
            hero.add(number)
        people = [hero.agent, *(ally.agent for ally in hero.heroes)]
        for one, other in itertools.combinations(people, 2):
            self.assertGreater(distance(one.at, other.at), 20)

    async def test_heroes_stand_beside_the_player_also_along_a_wall(self):
        """Right behind they would be in the picture's middle, before the one whom it is about."""
        hero, place = self.hero, self.place
        for wall in 60, -60:
            place.paths = SimpleNamespace(holds=lambda spot: False, step=lambda start, way: (
                None if (start[1] + way[1]) / wall > 1 else (start[0] + way[0], start[1] + way[1], start[2])))
            hero.add(1)
            hero.add(6)
            for ally in hero.heroes[:]:
                self.assertGreater(abs(ally.agent.at[1] - hero.agent.at[1]), 20)
                hero.dismiss(ally)

    async def test_heroes_keep_what_they_are_given(self):
        hero, YSOLDE, STAFF, HERO_CONTAINER = self.hero, 6, 0, 1006
        blade, rod = hero.own("blade"), hero.own("rod")
        hero.add(YSOLDE)
        ysolde = hero.heroes[0].agent
        staff = ysolde.inventory.equipment.slots[STAFF]
        self.assertEqual(hero.take("ItemPlace")[-1], (ysolde.id, staff.id, HERO_CONTAINER, STAFF))
        await hero.equip_hero(ysolde.id, blade.id)
        self.assertEqual((hero.take("ItemPlace")[-1], ysolde.weapon), ((ysolde.id, blade.id, HERO_CONTAINER, STAFF), blade))
        self.assertEqual(self.friend.take("EquipmentSetAll")[-1][:2], (ysolde.id, blade.id))
        self.assertEqual(hero.inventory.items, [staff, rod])
        await hero.unequip_hero(ysolde.id, STAFF, rod.container.id, rod.slot)      # onto another weapon
        self.assertEqual((ysolde.weapon, hero.inventory.items), (rod, [staff, blade]))
        await hero.unequip_hero(ysolde.id, STAFF, 0, 255)
        self.assertEqual((ysolde.weapon, len(hero.inventory.items)), (None, 3))
        with self.assertRaises(Refused):
            await hero.unequip_hero(ysolde.id, STAFF, 0, 255)
        await hero.equip_hero(ysolde.id, rod.id)

        other = self.friend
        other.add(YSOLDE)
        self.assertEqual(other.heroes[0].agent.weapon.kind.name, "quarterstaff", "each player has an own one")
        for change, bar in ((lambda: hero.put_skill(ysolde.id, 4, 900, 0), [902, 901, 903, 3, 900]),
                            (lambda: hero.put_skill(ysolde.id, 4, 903, 0), [902, 901, 903, 3, 900]),       # is there already
                            (lambda: hero.put_skill(ysolde.id, 4, 150, 0), [902, 901, 903, 3, 900]),       # of another profession
                            (lambda: hero.swap_skills(ysolde.id, 902, 0, 901, 0), [901, 902, 903, 3, 900]),
                            (lambda: hero.move_skill(ysolde.id, 901, 0, 5), [0, 902, 903, 3, 900, 901]),
                            (lambda: hero.put_skills(ysolde.id, [3, 904]), [3, 904])):
            await carry_out(hero, change())
            self.assertEqual(ysolde.skills, [*bar, *[0] * 8][:8])
        self.assertEqual([*hero.take("SkillBarLoad")[-1][1]], ysolde.skills)
        AVOIDS = 2
        await hero.set_mode(ysolde.id, AVOIDS)
        hero.dismiss(hero.heroes[0])
        hero.add(YSOLDE)
        self.assertEqual(hero.heroes[0].mode, AVOIDS)
        again = hero.heroes[0].agent
        self.assertEqual((again.weapon, again.skills[:3]), (rod, [3, 904, 0]))

    async def test_heroes_exchange_their_weapons_for_the_client_too(self):
        hero, slots = self.hero, {}
        hero.ticket.character.quests = dict.fromkeys(QUESTS, True)      # some join after one
        for number in 6, 3:
            hero.add(number)
        agents = [ally.agent for ally in hero.heroes]
        weapons = [agent.weapon for agent in agents]
        await hero.equip_hero(agents[1].id, weapons[0].id)
        for message, *fields in hero.told:
            if message == "ItemTake":
                del slots[fields[1]]
            elif message == "ItemPlace":
                self.assertNotIn(fields[2:], slots.values(), "something else lies there")
                slots[fields[1]] = fields[2:]
        self.assertEqual([agent.weapon for agent in agents], weapons[::-1])
        self.assertEqual([slots[agent.weapon.id] for agent in agents], [[1006, 0], [1003, 0]])

    async def test_who_can_be_hired_says_so(self):
        for kind, has_business in (0, True), (1, False):
            self.place.map = Map(1, 410000, kind=kind, walker=[{"name": "Hob", "model": 420030, "points": [(0.0, 0.0)]}])
            populate(self.place)
            *_, hob = (agent for agent in self.place.agents.values() if agent.name == "Hob")
            self.assertEqual(self.hero.has_business_with(hob), has_business)
            await carry_out(self.hero, self.hero.add_henchman(hob.id))
            self.assertEqual(hob in self.hero.party.henchmen, has_business, "elsewhere nobody could send him away")
        self.place.map.kind = 0
        self.hero.speak_to(hob)
        self.assertIn("I come along", read("".join(piece for piece, in self.hero.take("DialogPiece"))))
        self.hero.party.add_henchman(hob)
        self.hero.speak_to(hob)
        self.assertIn("I am with you", read("".join(piece for piece, in self.hero.take("DialogPiece"))))

    async def test_what_a_hero_may_not_use_by_itself_moves_with_the_skill(self):
        hero = self.hero
        hero.add(1)
        edric, = hero.heroes
        agent, (first, second, third, *_) = edric.agent.id, edric.agent.skills
        await hero.toggle_slot(agent, 0)
        for change, expected in ((lambda: hero.swap_skills(agent, first, 0, third, 0), 0b100), (lambda: hero.move_skill(agent, first, 0, 7), 0x80),
                                 (lambda: hero.put_skill(agent, 7, 1, 0), 0), (lambda: hero.toggle_slot(agent, 1), 0b10),
                                 (lambda: hero.put_skills(agent, [first, second]), 0)):
            await change()
            self.assertEqual(hero.find_unused(edric), expected)

    async def test_every_hero_learns_another_profession_and_its_skills(self):
        hero, ALCHEMIST, BARD, POWDER = self.hero, 3, 4, 452
        hero.ticket.character.quests = dict.fromkeys(QUESTS, True)      # some join after one
        for number in self.realm.world.heroes:
            with self.subTest(number):
                hero.add(number)
                ally = hero.heroes[0].agent
                bar = list(ally.skills)
                await hero.choose_profession(ally.id, BARD if ally.professions[0] == ALCHEMIST else ALCHEMIST)
                await hero.put_skill(ally.id, 7, POWDER, 0)
                if ally.professions[0] != ALCHEMIST:
                    self.assertEqual((ally.skills[7], ally.skills[:4]), (POWDER, bar[:4]))
                    await hero.choose_profession(ally.id, 8)
                    self.assertEqual(ally.skills[7], 0)
                hero.dismiss(hero.heroes[0])
                hero.add(number)
                self.assertNotEqual(hero.heroes[0].agent.professions[1], 0)
                hero.dismiss(hero.heroes[0])
        character = hero.ticket.character
        character.secondary_profession, character.bar = ALCHEMIST, [(POWDER, 0), (150, 0), (3, 0)]
        await hero.choose_profession(hero.agent.id, BARD)
        self.assertEqual(character.bar, [(0, 0), (150, 0), (3, 0)])


if __name__ == "__main__":
    unittest.main()
