"""Fights in the realm: skills do what their tips say, and cost nothing when they can't."""
import asyncio
import itertools
import math
import unittest
from types import SimpleNamespace
from unittest import mock

from stage import PROJECT, PlaceTest, Told     # it finds the realm, too
import coded
import mastery
from connection import Refused
from deeds import find_skill
from fights import BEAR, SPARED, Effect, Spirit
from game import LOADS
from game_fights import Combat
from game_quests import QUESTS
from inventory import KINDS, Inventory, Item
from life import Creature, Walker, populate
from motion import distance
from place import ANIMAL, ENERGY, FOE, GESTURES, Agent, Place, count_health
from shared import read_table
from texts import TEXT_NOBODY_FALLEN, TEXT_NO_ADRENALINE, TEXT_NO_COMPANION, TEXT_NO_ENEMY, TEXT_NO_ENERGY, TEXT_WRONG_WEAPON
from use import Use
from words import AgentEventKind as Event, AgentType, CharStateFlags, GadgetFlags, SoundType
from world import Account, Character, Ticket, World

BURST, LANCE, MANTLE, WEIGHT, GASH, TOLL, POSTURE, SLAM, CALL, RAGE = 902, 907, 903, 900, 150, 164, 151, 153, 161, 162
WILTING, HALT, ECHO, DRAIN, RETURN, CIRCLE, SNARE, SPIRIT, SONG, ARROW, STORM, FOCUS = 751, 750, 752, 606, 2, 1202, 301, 1200, 603, 303, 912, 315


class Hero(Told, Combat):
    guild = party = None

    def __init__(self, place, name, at=(0.0, 0.0), level=1):
        super().__init__()
        self.place, self.number = place, next(place.numbers)
        self.ticket = Ticket(Account(), Character(name, level=level), place.map)
        self.make_agent(at)
        place.look(self)
        self.appear()

    def tell_why_not(self, text):
        self.told.append(("why not", text))


class Fights(PlaceTest):
    def setUp(self):
        super().setUp()
        self.hero, self.friend = Hero(self.place, "Hero"), Hero(self.place, "Friend", (0.0, 100.0))
        self.hero.party = self.friend.party = SimpleNamespace(id=1, players=[self.hero, self.friend])
        self.foe, self.other = self.bring((80.0, 0.0)), self.bring((80.0, 60.0))

    def bring(self, at, level=1, tag=FOE):
        """Somebody who stands there and does nothing."""
        agent = Agent(self.place, AgentType.CHARACTER, self.place.define(420100, level), at, "Foe", tag, 200.0, 16.0, 100)
        life = Creature(self.place, self.place.add(agent))
        life.fight = life.wander = life.choose_skill = lambda: None
        self.place.lives.append(life)
        return agent

    def use(self, skill, target=None, user=None, seconds=4):
        """With all adrenaline that it needs, and the weapon."""
        user = user or self.hero
        self.take_weapon(user, skill)
        user.ticket.character.bar[0] = (skill, 0)
        user.agent.charges[skill, 0] = 1000
        user.try_skill(user.life, skill, 0, target.id if target else 0)
        self.live(seconds)
        user.life.give_up()

    @staticmethod
    def take_weapon(user, skill):
        """One that the skill needs, or none."""
        weapons = (Item(kind) for kind in KINDS.values() if kind.damage and not kind.upgrades)
        for weapon in weapons if find_skill(skill).row.weapons else ():
            user.agent.inventory = Inventory()
            user.agent.inventory.wear_or_carry(weapon)
            if find_skill(skill).fits(user.agent):
                return
        user.agent.inventory = Inventory()

    def points(self, agent):
        return round(agent.health * agent.most_health)

    def test_each_skill_does_something(self):
        """All that somebody can learn: their tips are in the table of deeds."""
        idle = {0, 1912, 2854, 3068}        # they only show something
        for number in read_table("Skill").keys() - idle:
            skill = find_skill(number)
            self.assertTrue(skill.deeds, skill.row.name)
            self.assertLessEqual(skill.energy, ENERGY, number)
            for deed in skill.deeds:
                self.assertTrue(hasattr(self.place, deed.does) or deed.does in skill.find_changes([deed], 0)
                                or deed.does in ("strike", "ailment", "curse", "blessing"), deed)

    def test_numbers_of_tips_count(self):
        for skill, target, rank, expected in ((BURST, self.foe, 0, (24, 24)), (LANCE, self.foe, 5, (51, 0)), (DRAIN, self.foe, 0, (12, 0)),
                                          (GASH, self.foe, 0, (2 + 3 * 22 + 4 * 3, 0))):       # three blows with a blade; it bleeds for 4 seconds
            with self.subTest(skill):
                self.foe.health = self.other.health = 1.0
                self.hero.agent.energy = 1.0
                self.hero.ticket.character.ranks = {find_skill(skill).attribute: rank}
                self.use(skill, target, seconds=6 if skill == GASH else 4)
                lost = (100 - self.points(self.foe), 100 - self.points(self.other))
                self.assertEqual(lost, expected)

    def test_what_cannot_be_costs_nothing(self):
        hero = self.hero.agent
        cases = ((BURST, self.friend.agent, TEXT_NO_ENEMY), (BURST, None, TEXT_NO_ENEMY), (GASH, self.friend.agent, TEXT_NO_ENEMY),
                 (RETURN, None, TEXT_NOBODY_FALLEN), (300, self.foe, TEXT_NO_COMPANION), (TOLL, self.foe, TEXT_NO_ADRENALINE), (BURST, self.foe, TEXT_NO_ENERGY),
                 (GASH, self.foe, TEXT_WRONG_WEAPON))
        for skill, target, reason in cases:
            with self.subTest(skill=skill, reason=reason):
                hero.energy = hero.energy_at = 0 if reason == TEXT_NO_ENERGY else 1
                hero.energy_at = self.place.clock
                self.hero.ticket.character.bar[0] = (skill, 0)
                self.take_weapon(self.hero, BURST if reason == TEXT_WRONG_WEAPON else skill)
                before = hero.energy
                self.hero.try_skill(self.hero.life, skill, 0, target.id if target else 0)
                self.assertEqual(self.hero.take("why not"), [(reason,)])
                self.assertEqual(self.hero.take("SkillPendingRemove"), [(hero.id, skill, 0)])
                self.assertEqual((hero.energy, hero.use, self.friend.agent.health, hero.health), (before, None, 1, 1))
        with self.assertRaises(Refused):
            self.hero.try_skill(self.hero.life, LANCE, 0, self.foe.id)       # isn't in the bar

    def test_beaten_foes_come_back_elsewhere(self):
        """And not within those who wait where they fell."""
        life = next(life for life in self.place.lives if life.agent is self.foe)
        for _ in range(10):
            life.return_anew()
            self.assertGreater(min(distance(life.agent.at, one.agent.at) for one in (self.hero, self.friend)), 150)

    def test_what_clients_bar_in_matches_does_nothing_there(self):
        NEEDLE = 6
        for match in SimpleNamespace(find_team=lambda agent: 0, bring_back=lambda life: None), None:
            self.place.match, self.foe.health = match, 1
            self.use(NEEDLE, self.foe)
            self.assertEqual(self.foe.health < 1, not match)

    def test_what_lasts_counts_until_it_ends(self):
        """The skill, who has it, and how a blow of 20 points changes, or something else."""
        hero, foe = self.hero.agent, self.foe
        for skill, target, measure, changed in (
                (MANTLE, hero, lambda: self.lose(hero), 18), (WEIGHT, foe, lambda: foe.speed, 100), (RAGE, hero, lambda: hero.interval, 1315.8),
                (POSTURE, hero, lambda: hero.total("block"), 30), (FOCUS, hero, lambda: hero.total("aim"), 4), (CALL, self.friend.agent, lambda: self.friend.agent.total("might"), 4),
                (CIRCLE, self.friend.agent, lambda: self.friend.agent.total("guard"), 4)):
            with self.subTest(skill):
                usual = measure()
                self.hero.told.clear()
                self.use(skill, target)
                self.assertAlmostEqual(measure(), changed, 1)
                begun = self.hero.take("BuffTargetAddTimed") + self.hero.take("BuffTargetAdd")
                self.assertIn(target.id, [agent for agent, *_ in begun])
                self.live(20)
                self.assertAlmostEqual(measure(), usual, 1)
                self.assertEqual(len(self.hero.take("BuffTargetRemove")), len(begun))
                hero.energy = 1.0

    def test_first_attributes_do_what_their_tips_promise(self):
        hero, foe = self.hero.agent, self.foe
        foe.effects.append(Effect(find_skill(MANTLE), 0, foe, {"armor": 50}, math.inf))
        use = lambda skill: Use(self.hero.life, find_skill(skill), 0, foe)

        def cast(skill):
            begun = use(skill)
            begun.begin()
            return begun.lands - self.place.clock

        def gain(skill):
            hero.energy, hero.energy_at = 0.5, self.place.clock
            self.place.meet_effects(hero, find_skill(skill))
            return round(hero.energy * 30)

        def hit():
            foe.health = 1.0
            self.place.wound(hero, foe, 50)
            return 100 - self.points(foe)

        for attribute, measure, usual, better in (
                (mastery.INNER_SPRING, lambda: hero.most_energy, 30, 54), (mastery.DEEP_ROOTS, lambda: use(FOCUS).energy, 15, 10),
                (mastery.DISTILLATION, lambda: hero.rank(find_skill(455)), 0, 3), (mastery.STEADFASTNESS, hit, 25, 34),
                (mastery.FORESIGHT, lambda: round(cast(ECHO)), 900, 540), (mastery.PERFECT_PITCH, lambda: gain(SONG), 15, 21),
                (mastery.BEARING, lambda: gain(CALL), 15, 16)):
            with self.subTest(attribute):
                found = []
                for self.hero.ticket.character.ranks in {}, {attribute: 12}:
                    found.append(measure())
                self.assertEqual(found, [usual, better])
        self.hero.ticket.character.ranks, foe.effects[0].changes = {mastery.STEADFASTNESS: 12}, {"armor": -50}
        self.assertEqual(hit(), 75, "whoever has less than none is hit as hard")

    def lose(self, agent):
        agent.health = 1.0
        self.place.hurt(self.foe, agent, 20)
        self.hero.life.give_up()
        lost = agent.most_health - self.points(agent)
        agent.health = 1.0
        return lost

    def test_health_goes_and_comes_with_time(self):
        self.use(WILTING, self.foe, seconds=9)                  # 4 points a second, for 6 seconds
        self.assertEqual(self.points(self.foe), 76)
        self.assertEqual([value for kind, agent, value in self.hero.take("AgentValue") if kind == Event.HEALTH_RATE], [-0.04, 0])
        self.live(20)
        self.foe.health = 0.1
        self.use(WILTING, self.foe, seconds=6)
        self.assertTrue(self.foe.is_dead)
        self.assertIs(self.foe.winner, self.hero)
        *_, (kind, victim, user, part) = self.hero.take("AgentValueWithTarget")
        self.assertEqual((kind, victim, user, round(part, 3)), (Event.WOUND, self.foe.id, self.hero.agent.id, -0.01), "one point was left")

    def test_a_wound_counts_once_when_it_bleeds(self):
        """Clients show it when the blow lands, and would take it from a health that has it already."""
        self.use(GASH, self.foe, seconds=3)
        told = [value for kind, agent, value in self.hero.take("AgentValue") if kind == Event.HEALTH_FRACTION]
        self.assertEqual(told, [])

    def test_one_always_sees_where_a_snare_lies(self):
        """However the steps of the place fall."""
        LASTS = 4.2                                             # as data/models/Spells.txt has it
        self.foe.motion.place = self.other.motion.place = 600.0, 0.0
        self.use(SNARE)
        seen = []
        for step in [0.11, 0.1, 0.12, 0.13] * 80:
            self.now += step - 0.1
            self.live(0.1)
            seen += [self.now] * len(self.friend.take("GroundEffect"))
            self.friend.told.clear()
        self.assertLess(max(after - before for before, after in itertools.pairwise(seen)), LASTS)

    def test_what_lies_in_wait_strikes_later(self):
        """A snare, a spirit, and what spells cost or bring when somebody casts the next one."""
        life = next(life for life in self.place.lives if life.agent is self.foe)
        self.foe.motion.place = self.other.motion.place = 600.0, 0.0
        self.use(SNARE, seconds=6)
        self.assertEqual(self.foe.health, 1)
        self.assertEqual(len(self.friend.take("GroundEffect")), 2)      # one still sees where it lies
        del life.fight
        life.victim = self.hero.agent                           # and doesn't get nearer than it needs to strike
        self.live(3)
        self.assertEqual((self.points(self.foe), self.foe.speed), (85, 100))
        life.fight = lambda: None
        self.foe.motion.place = self.other.motion.place = 80.0, 0.0

        self.hero.agent.energy = self.foe.health = 1.0
        self.use(SPIRIT, seconds=10)
        self.assertLess(self.foe.health + self.other.health, 2)
        spirit = next(agent for agent in self.place.agents.values() if agent.master)
        self.assertIn(("AgentName", spirit.id, coded.text(26299)), self.hero.told)
        self.live(30)
        self.assertNotIn(spirit.id, self.place.agents)
        self.assertIn((spirit.id,), self.hero.take("AgentGone"))

        foe, hero, self.friend.agent.tag = self.friend, self.hero.agent, FOE
        hero.energy, hero.health = 1.0, 0.5
        self.use(SONG, seconds=2)
        self.use(ECHO, self.hero.agent, foe)
        before = self.points(hero)
        self.use(BURST, foe.agent, seconds=2)
        self.assertEqual(self.points(hero), before + 12 - 20)

    def test_weapons_do_what_their_tips_promise(self):
        """A glaive reaches several, a shield only helps against blows."""
        bystander, far = self.bring((0.0, -80.0), tag=ANIMAL), self.bring((0.0, 300.0))
        hero = self.hero.agent
        hero.inventory.wear_or_carry(Item(KINDS["glaive"]))
        self.place.strike(hero, self.foe)
        lost = [100 - self.points(agent) for agent in (self.foe, self.other, bystander, far)]
        self.assertEqual(lost, [25, 25, 0, 0])

        hero.inventory = Inventory()
        hero.inventory.wear_or_carry(Item(KINDS["shield"]))
        lost = []
        for skill in None, find_skill(GASH), find_skill(BURST):
            hero.health = 1.0
            self.place.wound(self.foe, hero, 20, skill)
            lost.append(hero.most_health - self.points(hero))
        self.assertEqual(lost, [17, 17, 20])

    def test_storms_follow_whom_they_were_called_on(self):
        self.foe.motion.place = 600.0, 0.0
        self.use(STORM, self.foe, seconds=1)
        self.foe.motion.place = 80.0, 0.0           # where somebody else is, too
        self.live(4)
        self.assertEqual((self.points(self.foe), self.points(self.other)), (100 - 3 * 6, 100 - 2 * 6))
        self.assertEqual([place[0] for place, *_ in self.friend.take("GroundEffect")], [600, 80])

    def test_spells_are_broken_off(self):
        friend = self.friend.agent.id
        held = [(friend, CharStateFlags.HELD), (friend, 0)]     # else clients would let them walk
        for skill, falls, states in (HALT, [], []), (SLAM, [(Event.FALLS, friend, 2.0)], held):
            with self.subTest(skill):
                caster = self.friend
                caster.agent.tag = FOE
                caster.ticket.character.bar[0] = (LANCE, 0)
                caster.try_skill(caster.life, LANCE, 0, self.hero.agent.id)
                self.use(skill, caster.agent, seconds=3)
                self.assertEqual(self.hero.agent.health, 1)
                self.assertIn((Event.SKILL_CANCELLED, caster.agent.id, 0), self.hero.take("AgentEvent"))
                self.assertEqual([value for value in self.hero.take("AgentValue") if value[0] == Event.FALLS], falls)
                self.assertEqual(caster.take("SkillPendingRemove"), [(caster.agent.id, LANCE, 0)])
                self.live(2)
                self.assertEqual(self.hero.take("AgentStateFlags"), states)
                self.hero.agent.energy = caster.agent.energy = caster.agent.health = 1.0

    def test_casters_fall_though_their_spell_ends_before_the_blow(self):
        caster = self.friend
        caster.agent.tag = FOE
        for skill, waits, falls in (LANCE, 0.6, True), (LANCE, 2, False), (POSTURE, 0, False):
            with self.subTest(skill, waits=waits):
                caster.agent.energy, caster.agent.health = 1.0, 1.0
                caster.ticket.character.bar[0] = (skill, 0)
                caster.try_skill(caster.life, skill, 0, self.hero.agent.id)
                self.live(waits)
                self.hero.agent.resting, self.hero.agent.energy = {}, 1.0
                self.use(SLAM, caster.agent, seconds=3)
                self.assertEqual(any(event == Event.FALLS for event, *_ in self.hero.take("AgentValue")), falls)
                caster.life.give_up()

    def test_who_was_thrown_down_uses_a_skill_once_they_stand(self):
        hero = self.hero
        for skill in POSTURE, LANCE:
            with self.subTest(skill):
                hero.agent.lies_until, hero.agent.charges = self.place.clock + 2000, {(skill, 0): 1000}
                hero.ticket.character.bar[0] = (skill, 0)
                asyncio.run(hero.use_skill(skill, 0, self.foe.id, 0))
                self.live(1)
                self.assertEqual((hero.agent.resting, hero.take("AgentEventWithTarget")), ({}, []))
                self.live(5)
                self.assertTrue(hero.agent.resting)
                hero.agent.resting = {}
                hero.told.clear()

    def test_who_walks_breaks_off_a_spell_but_no_focus(self):
        hero = self.hero
        for skill, goes_on in (LANCE, False), (FOCUS, True):
            with self.subTest(skill):
                self.take_weapon(hero, skill)
                hero.agent.energy = 1.0
                hero.ticket.character.bar[0] = (skill, 0)
                hero.try_skill(hero.life, skill, 0, self.foe.id)
                hero.stop_acting(walks=True)
                self.live(3)
                self.assertEqual(bool(hero.agent.resting), goes_on)
        hero.agent.energy, hero.agent.resting, hero.ticket.character.bar[:2] = 1.0, {}, [(FOCUS, 0), (LANCE, 0)]
        for skill in FOCUS, LANCE:
            hero.try_skill(hero.life, skill, 0, self.foe.id)
        hero.take("SkillPendingRemove")
        hero.stop_acting(walks=True)
        self.assertEqual(hero.take("SkillPendingRemove"), [(hero.agent.id, LANCE, 0)])
        self.live(5)
        self.assertEqual(list(hero.agent.resting), [(FOCUS, 0)], "nor does a spell that waits for it stop whoever walks")

    def test_blows_are_broken_off(self):
        life = next(life for life in self.place.lives if life.agent is self.foe)
        del life.fight
        life.victim = self.hero.agent
        self.live(0.5)
        self.assertTrue(life.is_fighting)
        self.place.tell(*self.place.interrupt(self.hero.agent, self.foe, 12, find_skill(HALT)))
        self.assertIn((Event.STOPS, self.foe.id, 0), self.hero.take("AgentEvent"))
        self.live(0.7)
        self.assertEqual(self.hero.agent.health, 1)             # it would have landed
        self.live(1)
        self.assertLess(self.hero.agent.health, 1)

    def test_blows_land_on_who_goes_on_and_not_on_who_runs(self):
        hero, foe = self.hero, self.foe
        for speed, is_hit in (0, True), (60, True), (100, True), (200, True), (288, False):
            with self.subTest(speed):
                foe.health, foe.speed = 1.0, float(speed or 1)
                self.place.put(foe, (80.0, 0.0))
                self.place.put(hero.agent, (0.0, 0.0))
                hero.life.victim = foe
                self.live(0.2)
                self.place.walk(foe, (9000.0 if speed else 80.0, 0.0))
                self.live(4)
                self.assertEqual(foe.health < 1, is_hit)
                hero.life.give_up()

    def test_blows_take_their_time_also_when_the_foe_goes_on(self):
        self.foe.most_health, self.foe.speed = 10000, 100.0
        self.hero.life.victim = self.foe
        self.place.walk(self.foe, (9000.0, 0.0))
        self.live(17.5)
        self.assertIn(len([event for event, *_ in self.hero.take("AgentEvent") if event == Event.BLOW_LANDS]), (9, 10))

    def test_nobody_runs_after_foes_whom_others_have_beaten_or_who_only_struck_them(self):
        hero, far = self.hero, self.bring((2000.0, 0.0))
        hero.ticket.character.bar[0] = (LANCE, 0)
        for begin in lambda: asyncio.run(hero.attack(far.id, 0)), lambda: hero.try_skill(hero.life, LANCE, 0, far.id):
            far.health = 1.0
            begin()
            self.live(1)
            self.assertTrue(hero.agent.is_walking)
            self.place.hurt(self.friend.agent, far, math.inf)
            self.live(0.2)
            self.assertFalse(hero.agent.is_walking)
        hero.life.meant = None
        for asked_for in False, True:
            self.place.put(hero.agent, (0.0, 0.0))
            self.place.put(self.foe, (80.0, 0.0))
            hero.life.struck(self.foe)
            if asked_for:
                asyncio.run(hero.attack(self.foe.id, 0))
            self.place.put(self.foe, (900.0, 0.0))
            self.live(1)
            self.assertEqual(hero.agent.is_walking, asked_for)

    def test_nobody_strikes_while_they_cast(self):
        agent = Agent(self.place, AgentType.CHARACTER, self.place.define(420100, 1), (0.0, 20.0), "Caster", FOE, 200.0, 16.0, 100)
        agent.skills = [BURST]
        life = Creature(self.place, self.place.add(agent))
        life.victim = self.hero.agent
        self.place.lives.append(life)
        self.live(0.5)
        begun = [kind for kind, who, *_ in self.hero.take("AgentEventWithTarget") if who == agent.id]
        self.assertEqual(begun, [Event.SKILL])

    def test_interruptions_do_not_wait_for_the_own_blow(self):
        for skill, waits in (HALT, False), (SLAM, False), (LANCE, True):
            with self.subTest(skill):
                hero = self.hero
                self.take_weapon(hero, skill)
                hero.agent.energy, hero.life.victim = 1.0, self.foe
                self.live(0.3)
                self.assertTrue(hero.life.is_fighting and not hero.life.has_struck)
                hero.ticket.character.bar[0] = (skill, 0)
                hero.try_skill(hero.life, skill, 0, self.foe.id)
                self.assertEqual(hero.agent.use.has_begun, not waits)
                self.live(4)
                self.assertLess(self.foe.health, 1)
                hero.life.give_up()
                self.foe.health = 1.0

    def test_spirits_leave_animals_in_peace_that_do_not_fight(self):
        self.place.remove(self.foe)
        self.place.remove(self.other)
        animal = self.bring((300.0, 0.0), tag=ANIMAL)
        self.use(SPIRIT, seconds=8)
        self.assertEqual(animal.health, 1)
        next(life for life in self.place.lives if life.agent is animal).victim = self.hero.agent
        self.live(4)
        self.assertLess(animal.health, 1)

    def test_animals_suffer_only_when_they_are_chosen(self):
        animal = self.bring((80.0, 30.0), tag=ANIMAL)
        for skill, target in (BURST, self.foe), (STORM, self.foe), (SNARE, None):
            self.hero.agent.energy = 1.0
            self.use(skill, target)
            self.assertEqual(animal.health, 1)
        self.hero.agent.energy, self.hero.agent.resting = 1.0, {}
        self.use(BURST, animal)
        self.assertLess(animal.health, 1)

    def test_what_somebody_weaker_does_ends_nothing_stronger(self):
        hero, call, place = self.hero.agent, find_skill(CALL), self.place
        for rank, seconds, expected in (12, 10, 12), (0, 5, 12), (0, 20, 0), (6, 15, 6), (12, 5, 12), (0, 3, 12):
            place.begin_effect(hero, hero, call, rank, {"might": rank}, seconds)
            self.assertEqual(hero.total("might"), expected)

    def test_one_takes_only_the_health_that_there_is(self):
        self.hero.agent.health, self.foe.health = 0.5, 0.03
        self.place.drain(self.hero.agent, self.foe, 40, find_skill(DRAIN))
        self.assertAlmostEqual(self.hero.agent.health, 0.53)

    def test_two_postures_do_not_make_one_untouchable(self):
        hero, hits = self.hero.agent, 0
        hero.effects = [Effect(find_skill(skill), 8, hero, {"block": 50}) for skill in (POSTURE, CALL)]
        for _ in range(1000):
            hits += not self.place.block(self.foe, hero)
        self.assertAlmostEqual(hits, 250, delta=60)

    def test_healers_heal_whoever_rests_near_them(self):
        self.place.map.kind = 1
        healer = Walker(self.place, self.bring((30.0, 0.0), tag=self.hero.agent.tag), [(30.0, 0.0), (40.0, 0.0)])
        self.hero.agent.health = 0.4
        for since, expected in (0, 0.4), (3000, 1):
            self.hero.agent.struck_at = self.place.clock - since
            healer.wander()
            self.assertEqual(self.hero.agent.health, expected)

    def test_a_spirit_takes_the_place_of_the_former_one(self):
        for user in self.hero, self.hero, self.friend:
            user.agent.resting.clear()
            self.use(SPIRIT, user=user)
        spirits = [agent.master for agent in self.place.agents.values() if agent.master]
        self.assertEqual(spirits, [self.hero, self.friend])

    def test_one_sees_the_spirit_that_one_summons(self):
        for facing in (1.0, 0.0), (0.0, -1.0):
            with self.subTest(facing=facing):
                user = self.hero.agent
                user.motion.facing = facing
                user.resting.clear()
                self.use(SPIRIT)
                *_, spirit = (agent for agent in self.place.agents.values() if agent.master)
                self.assertGreater(sum((there - here) * way for there, here, way in zip(spirit.at, user.at, facing)), 0)

    def test_a_spirit_goes_with_whoever_has_summoned_it(self):
        for user in self.hero, self.friend:
            self.use(SPIRIT, user=user)
        self.place.lives.remove(self.hero.life)
        self.place.leave(self.hero)
        self.live(0.2)
        self.assertEqual([agent.master for agent in self.place.agents.values() if agent.master], [self.friend])

    def test_nobody_uses_skills_in_vain_by_themselves(self):
        """Most creatures cast no spells, and whoever does nothing can't be kept from it."""
        life = next(life for life in self.place.lives if life.agent is self.other)
        life.victim, caster = self.hero.agent, self.hero
        for skill in ECHO, HALT:
            with self.subTest(find_skill(skill).name):
                caster.ticket.character.bar[0] = GASH, 0
                self.assertFalse(life.helps_now(find_skill(skill), self.other))
                caster.ticket.character.bar[0] = LANCE, 0
                caster.agent.resting.clear()
                caster.try_skill(caster.life, LANCE, 0, self.foe.id)
                self.assertTrue(life.helps_now(find_skill(skill), self.other))
                caster.stop_acting()

    def test_one_sees_a_spirit_fall(self):
        self.use(SPIRIT, seconds=4)
        spirit = next(life.agent for life in self.place.lives if isinstance(life, Spirit))
        self.place.hurt(self.foe, spirit, math.inf)
        self.live(2)
        self.assertIn(spirit.id, self.place.agents)
        self.live(1)
        self.assertNotIn(spirit.id, self.place.agents)

    def test_whoever_comes_later_sees_who_sits(self):
        hero, here = self.hero.agent, [(Event.GESTURE, self.hero.agent.id, GESTURES["sit"][0])]
        shown = lambda: [fields for message, *fields in self.place.appearance(hero) if fields[0] == Event.GESTURE]
        for stand_up in lambda: self.place.walk(hero, (50.0, 0.0)), lambda: self.place.gesture(hero, "wave"), \
                lambda: self.place.begin_skill(hero, hero, find_skill(LANCE)), lambda: self.place.hurt(self.foe, hero, math.inf):
            self.place.gesture(hero, "sit")
            self.assertEqual([tuple(each) for each in shown()], here)
            stand_up()
            self.assertEqual(shown(), [])

    def test_whoever_comes_later_knows_each_effect_that_ends(self):
        """And hears nothing of those on somebody who has gone."""
        self.use(CIRCLE, seconds=3)
        late = Hero(self.place, "Late", (5000.0, 0.0))
        self.place.remove(self.friend.agent)
        self.live(20)
        known = [(agent, number) for agent, _, _, number, _ in late.take("BuffTargetAddTimed")]
        self.assertEqual(late.take("BuffTargetRemove"), [(agent, number) for agent, number in known if agent != self.friend.agent.id])
        self.assertEqual(len(known), 2)

    def test_the_fallen_rise_by_a_skill_that_is_used_up(self):
        fallen = self.friend.agent
        self.place.hurt(self.foe, fallen, 200)
        self.use(RETURN)
        self.assertEqual((fallen.health, fallen.energy), (1, 25 / fallen.most_energy))
        self.assertTrue(self.hero.take("SkillRechargeDisable"))
        with self.assertRaises(Refused):
            self.use(RETURN)

    def test_whoever_has_risen_neither_strikes_nor_uses_skills_before_others_see_them_stand(self):
        life = next(life for life in self.place.lives if life.agent is self.foe)
        for deed in 'choose_skill', 'fight':
            for lies in 0, 1:       # the last one of a match rises at once
                with self.subTest(deed, lies=lies), mock.patch.object(life, deed, side_effect=lambda: done.append(self.place.clock)):
                    self.foe.spared_until = 0
                    self.place.hurt(self.hero.agent, self.foe, 200)
                    self.live(lies)
                    self.place.raise_up(self.foe, self.foe)
                    life.victim, risen, done = self.hero.agent, self.place.clock, []
                    self.live(3)
                    self.assertGreater(done[0], risen + 1300)       # as long as clients show it

    def test_who_no_longer_needs_a_skill_gets_none(self):
        """It is broken off, and not used up."""
        hero, fallen = self.hero, self.friend.agent
        self.place.hurt(self.foe, fallen, 200)
        for skill, target, change in ((RETURN, fallen, lambda: self.place.raise_up(fallen, fallen)),
                                      (LANCE, self.foe, lambda: self.place.hurt(fallen, self.foe, 200)),
                                      (LANCE, self.other, lambda: self.place.remove(self.other))):
            with self.subTest(skill):
                hero.agent.energy = 1.0
                hero.ticket.character.bar[0] = (skill, 0)
                hero.try_skill(hero.life, skill, 0, target.id)
                self.live(1)
                change()
                self.live(4)
                self.assertIn((Event.SKILL_CANCELLED, hero.agent.id, 0), hero.take("AgentEvent"))
                self.assertEqual(hero.agent.resting, {})

    def test_who_chose_a_foe_is_not_asked_to_choose_one_when_it_dies_before_the_skill(self):
        hero, far = self.hero, self.bring((3000.0, 0.0))
        hero.ticket.character.bar[0] = (LANCE, 0)
        hero.try_skill(hero.life, LANCE, 0, far.id)
        self.assertFalse(hero.agent.use.has_begun)
        self.place.hurt(self.friend.agent, far, 200)
        self.live(1)
        self.assertIsNone(hero.agent.use)
        self.assertEqual(hero.take("why not"), [])
        hero.try_skill(hero.life, LANCE, 0, far.id)
        self.assertEqual(hero.take("why not"), [(TEXT_NO_ENEMY,)])

    def test_clients_hear_in_which_order_a_skill_happens(self):
        """Of spells and attacks: how it begins, what ties the wound to it, and which skill the wound names."""
        for skill, begins, lands in (LANCE, Event.SKILL, None), (GASH, Event.ATTACK_SKILL, Event.SKILL_BLOW_LANDS), (
                DRAIN, Event.SKILL, Event.SKILL_LANDS), (ARROW, Event.ATTACK_SKILL, None):
            with self.subTest(skill):
                self.hero.agent.energy = self.foe.health = 1.0
                self.hero.told.clear()
                self.use(skill, self.foe)
                told = [message for message in self.hero.told if message[0] in (
                    "AgentEvent", "AgentEventWithTarget", "AgentValueWithTarget", "ProjectileLaunch", "ProjectileAwait")]
                wound = next(i for i, message in enumerate(told) if message[:3] == ("AgentValueWithTarget", Event.WOUND, self.foe.id))
                self.assertEqual(told[0][1], begins)
                completes = Event.SKILL_BLOW_LANDS if begins == Event.ATTACK_SKILL else Event.SKILL_LANDS
                self.assertEqual(told[1], ("AgentEvent", completes, self.hero.agent.id, 0))     # or its bar would never end
                self.assertEqual(told[wound - 1], ("AgentEvent", Event.CAUSE, self.foe.id, skill))
                tie = told[wound - 2] if told[wound - 2][1] != Event.EFFECT_TOWARDS else told[wound - 3]
                self.assertEqual(tie[1] if lands else tie[0], lands or "ProjectileAwait")

    def test_what_works_at_once_waits_for_no_blow(self):
        """Clients show what lands together with the blow or spell in progress."""
        for skill in POSTURE, CALL:
            with self.subTest(skill):
                self.hero.agent.energy = 1.0
                self.hero.told.clear()
                self.use(skill)
                events = [event[0] for event in self.hero.take("AgentEvent") + self.hero.take("AgentEventWithTarget")]
                self.assertIn(Event.SKILL_USED, events)
                self.assertTrue({Event.SKILL, Event.SKILL_LANDS}.isdisjoint(events), events)

    def test_who_is_cursed_strikes_back(self):
        self.use(ECHO, self.foe, seconds=2)
        self.assertIs(next(life for life in self.place.lives if life.agent is self.foe).victim, self.hero.agent)
        self.assertEqual(self.foe.health, 1)

    def test_a_skill_that_strikes_chooses_whom_one_fights(self):
        """Else one would run back to the former foe after it."""
        self.hero.life.victim = self.other
        self.live(3)
        self.take_weapon(self.hero, GASH)
        self.hero.ticket.character.bar[0] = (GASH, 0)
        self.hero.try_skill(self.hero.life, GASH, 0, self.foe.id)
        self.live(2)
        self.assertIs(self.hero.life.victim, self.foe)

    def test_whom_one_chooses_while_a_skill_strikes_comes_next(self):
        hero = self.hero
        self.take_weapon(hero, GASH)
        hero.ticket.character.bar[:2] = (GASH, 0), (SLAM, 0)
        for skill in GASH, SLAM:
            hero.agent.charges[skill, 0] = 1000
        asyncio.run(hero.attack(self.foe.id, 0))
        self.live(3)
        for skill in GASH, SLAM:
            hero.try_skill(hero.life, skill, 0, self.foe.id)
        self.live(0.1)
        self.assertEqual((hero.agent.use.has_begun, hero.agent.use.next.skill.id), (True, SLAM))
        asyncio.run(hero.attack(self.other.id, 0))
        self.assertIsNone(hero.agent.use.next)
        self.live(2)
        self.assertIs(hero.life.victim, self.other)
        hero.agent.charges[GASH, 0], hero.agent.resting, hero.agent.energy = 1000, {}, 1.0
        hero.try_skill(hero.life, GASH, 0, self.foe.id)
        self.live(1)
        self.assertTrue(hero.agent.use.has_begun)
        asyncio.run(hero.attack(self.other.id, 0))
        self.live(2)
        self.assertIs(hero.life.victim, self.other, "also whom one fought before it")

    def test_who_strikes_back_takes_the_chosen_foe(self):
        life, other = self.hero.life, self.bring((60.0, 30.0))
        self.hero.ticket.character.bar[0] = (BURST, 0)
        life.struck(other)
        self.assertIs(life.victim, other)
        self.hero.try_skill(life, BURST, 0, self.foe.id)
        self.assertIs(life.victim, self.foe)
        life.give_up()
        life.struck(other)
        self.assertIs(life.victim, self.foe)
        self.place.hurt(self.hero.agent, self.foe, 200)
        life.give_up()
        life.struck(other)
        self.assertIs(life.victim, other)

    def test_what_lands_sounds_like_what_was_sent(self):
        for kind, sound in ("longbow", SoundType.POINTED), ("javelin", SoundType.POINTED), ("rod", SoundType.MAGIC), ("quarterstaff", SoundType.MAGIC):
            with self.subTest(kind):
                self.hero.agent.inventory = Inventory()
                self.hero.agent.inventory.wear_or_carry(Item(KINDS[kind]))
                self.hero.told.clear()
                self.place.strike(self.hero.agent, self.foe)
                self.live(1)
                self.assertEqual([message[3] for message in self.hero.told if message[0] == "ProjectileAwait"], [sound])

    def test_the_ground_shakes_where_something_heavy_strikes(self):
        bear = self.bring((0.0, 50.0))
        bear.spawn_value = self.place.define(BEAR, 10)
        for agent, skill, shakes in (self.foe, None, False), (bear, None, True), (self.hero.agent, None, False), (self.hero.agent, SLAM, True):
            self.take_weapon(self.hero, SLAM)
            victim = self.foe if agent is self.hero.agent else self.hero.agent
            victim.health = 1.0
            self.place.strike(agent, victim, skill and find_skill(skill))
            self.assertEqual([agent for _, _, agent in self.friend.take("CameraShakeFromAgent")], [victim.id] * shakes)

    def test_chests_are_seen_and_heard_while_they_open(self):
        chest = Agent(self.place, AgentType.GADGET, self.place.define_chest(420480, "Chest"), (50.0, 0.0), "Chest")

        async def open_it():
            self.place.open(chest)
        asyncio.run(open_it())
        (_, flags), = self.hero.take("GadgetFlags")
        self.assertEqual(flags, GadgetFlags.IS_OPEN | GadgetFlags.OPENS)

    def test_better_weapons_hit_harder(self):
        blows = []
        for kind in None, *sorted((kind for kind in KINDS if KINDS[kind].damage and not KINDS[kind].upgrades), key=lambda kind: KINDS[kind].value):
            self.hero.agent.inventory = Inventory()
            if kind:
                self.hero.agent.inventory.wear_or_carry(Item(KINDS[kind]))
            blows.append(self.hero.agent.blow)
        self.assertEqual((blows, blows[0] < blows[1] < blows[-1]), (sorted(blows), True))

    def test_what_the_fallen_leave_vanishes(self):
        life = next(life for life in self.place.lives if life.agent is self.foe)
        life.drops = "pelt"
        self.place.hurt(self.hero.agent, self.foe, 200)
        pelts = lambda: [agent for agent in self.place.agents.values() if agent.name == "pelt"]
        self.live(30)
        self.assertEqual(len(pelts()), 1)
        self.live(300)
        self.assertEqual(pelts(), [])

    def test_what_the_fallen_leave_is_for_one_of_the_winners_at_first(self):
        life = next(life for life in self.place.lives if life.agent is self.foe)
        life.drops = "pelt"
        self.place.hurt(self.hero.agent, self.foe, 200)
        self.live(10)
        pelt = next(agent for agent in self.place.agents.values() if agent.name == "pelt")
        kept_from = lambda: [player for player in (self.hero, self.friend) if pelt.is_kept_from(player.agent)]
        self.assertEqual(len(kept_from()), 1)
        self.assertEqual([player.take("ItemAssign")[0][:2] for player in (self.hero, self.friend)], [(pelt.item.id, pelt.owner.id)] * 2)
        self.live(60)
        self.assertEqual(kept_from(), [])
        self.friend.agent.motion.place, life.agent.winner = (5000.0, 0.0), self.hero
        life.leave_things()
        *_, pelt = (agent for agent in self.place.agents.values() if agent.name == "pelt")
        self.assertEqual((kept_from(), pelt.is_kept_from(Hero(self.place, "Thief").agent)), ([self.friend], True), "nobody waits for who is far off")
        self.friend.agent.motion.place, self.friend.only_follows = life.agent.at, True
        for _ in range(9):
            life.leave_things()
            *_, pelt = (agent for agent in self.place.agents.values() if agent.name == "pelt")
            self.assertNotIn(self.hero, kept_from(), "nor for whom the realm plays")

    def test_who_strikes_last_takes_nothing_from_those_who_have_fought(self):
        thief = Hero(self.place, "Thief")
        thief.party = SimpleNamespace(id=2, players=[thief])
        hero, friend = self.hero, self.friend
        for blows, winner in (([(hero, 60), (thief, 40)], hero), ([(hero, 40), (thief, 60)], thief), ([(hero, 30), (friend, 25), (thief, 45)], hero),
                              ([(hero, 60), (friend, 40)], friend), ([(hero, 60), (None, -60), (thief, 100)], thief)):
            for player, points in blows:
                if player:
                    self.place.hurt(player.agent, self.foe, points)
                else:
                    self.foe.health = 1.0
            with self.subTest(blows=[(player and player.name, points) for player, points in blows]):
                self.assertEqual((self.foe.is_dead, self.foe.winner.name), (True, winner.name))
            self.foe.health = 1.0
        self.place.hurt(hero.agent, self.foe, 60)
        self.place.remove(hero.agent)
        self.place.hurt(thief.agent, self.foe, 40)
        self.assertIs(self.foe.winner, thief, "who has gone needs nothing")

    def test_what_both_need_is_for_one_after_the_other(self):
        life = next(life for life in self.place.lives if life.agent is self.foe)
        life.drops, life.agent.winner = "pelt", self.hero
        for _ in range(9):
            with mock.patch.object(Hero, "needs", lambda player, drops: True):
                life.leave_things()
                life.leave_things()
            pelts = [agent for agent in self.place.agents.values() if agent.item]
            self.assertEqual({pelt.owner for pelt in pelts}, {self.hero.agent, self.friend.agent})
            for pelt in pelts:
                self.place.remove(pelt)

    def test_everybody_sees_who_is_cursed_or_bleeds(self):
        for skill, sign in (WILTING, CharStateFlags.CURSED), (GASH, CharStateFlags.AFFLICTED):
            with self.subTest(find_skill(skill).name):
                self.foe.health = 1.0
                self.friend.take("AgentStateFlags")
                self.use(skill, self.foe)
                told = [flags for agent, flags in self.friend.take("AgentStateFlags") if agent == self.foe.id]
                self.assertTrue(told and told[0] & sign)
                self.live(60)
                self.assertEqual(self.friend.take("AgentStateFlags")[-1], (self.foe.id, 0))

    def test_what_hits_have_brought_is_lost_after_a_while(self):
        self.hero.ticket.character.bar[0] = (TOLL, 0)
        for wait, left in (20, 1), (30, 0):
            self.hero.agent.charge(25)
            self.live(wait)
            self.assertEqual(len(self.hero.agent.charges), left)
        self.assertEqual(self.hero.take("AdrenalineClear"), [(self.hero.agent.id,)])

    def test_who_walks_by_keys_stops_for_a_skill_that_is_refused(self):
        """The client leaves the walk to the skill. What one can use on the way stops nobody."""
        hero = self.hero
        for skill, energy, goes_on in (LANCE, 1.0, False), (LANCE, 0.0, False), (POSTURE, 0.0, True):
            with self.subTest(find_skill(skill).name, energy=energy):
                hero.ticket.character.bar = [(skill, 0)]
                hero.agent.energy, hero.agent.energy_at = energy, self.place.clock
                self.place.slide(hero.agent, hero.agent.spot, (0.0, -900.0))
                hero.try_skill(hero.life, skill, 0, 0 if energy else self.foe.id)
                self.live(0.3)
                self.assertEqual(hero.agent.is_walking, goes_on)
                while hero.agent.use:
                    hero.agent.use.cancel()

    def test_what_can_not_be_done_yet_keeps_what_waits(self):
        hero, far = self.hero, self.bring((1400.0, 0.0))
        hero.ticket.character.bar = [(LANCE, 0), (TOLL, 0)]
        self.take_weapon(hero, TOLL)
        hero.try_skill(hero.life, LANCE, 0, far.id)
        hero.try_skill(hero.life, TOLL, 0, far.id)          # which needs hits
        self.assertEqual(hero.agent.use.skill.id, LANCE)
        self.assertEqual([text for text, in hero.take("why not")], [TEXT_NO_ADRENALINE])

    def test_a_key_that_is_pressed_twice_uses_a_skill_once(self):
        hero = self.hero
        hero.ticket.character.bar = [(LANCE, 0), (BURST, 0)]
        hero.agent.energy, hero.agent.energy_at = 1.0, self.place.clock
        for skill in LANCE, LANCE, BURST, LANCE:
            hero.try_skill(hero.life, skill, 0, self.foe.id)
            self.live(0.1)
        self.assertEqual((hero.agent.use.skill.id, hero.agent.use.next.skill.id), (LANCE, BURST))

    def test_a_skill_that_takes_its_hits_is_not_wanted_twice(self):
        hero = self.hero
        self.take_weapon(hero, TOLL)
        hero.ticket.character.bar = [(TOLL, 0)]
        hero.agent.charges[TOLL, 0] = find_skill(TOLL).adrenaline
        for _ in range(2):
            hero.try_skill(hero.life, TOLL, 0, self.foe.id)
            self.live(0.1)
        self.assertTrue(hero.agent.use.has_begun)
        self.live(4)
        self.assertEqual(hero.take("why not"), [])

    def test_daggers_strike_in_a_row(self):
        OPENING, SECOND, THIRD = 1052, 1055, 1059
        hero, told = self.hero, []
        for skill, foe in (THIRD, self.foe), (SECOND, self.foe), (OPENING, self.foe), (THIRD, self.foe), (SECOND, self.other), (SECOND, self.foe), (
                THIRD, self.foe):
            foe.health = 1.0
            self.take_weapon(hero, skill)
            hero.agent.charges[skill, 0] = 1000
            hindrance = Use(hero.life, find_skill(skill), 0, foe).find_hindrance()
            told.append(coded.TEXTS.get(hindrance))
            if not hindrance:
                self.use(skill, foe)
        second, opening = "A second attack comes first.", "An opening attack comes first."
        self.assertEqual(told, [second, opening, "", second, opening, "", ""])

    def test_a_row_can_be_asked_for_at_once(self):
        """Also while a blow is on its way, and twice; whoever turns to another foe forgets it."""
        hero, row = self.hero, (1064, 1055, 1096)
        hero.ticket.character.bar = [(skill, 0) for skill in row]
        self.take_weapon(hero, row[0])
        for other, landed in (None, [*row]), (self.other, []):
            with self.subTest(other):
                self.foe.health, hero.agent.resting, hero.agent.charges = 1.0, {}, {(row[2], 0): 1000}
                asyncio.run(hero.attack(self.foe.id, 0))
                self.live(0.2)
                hero.told.clear()
                for skill in 1064, 1055, 1055, 1096:
                    hero.try_skill(hero.life, skill, 0, self.foe.id)
                if other:
                    asyncio.run(hero.attack(other.id, 0))
                self.live(6)
                self.assertEqual([values[3] for values in hero.take("AgentEventWithTarget")
                                  if values[0] == Event.ATTACK_SKILL], landed)
                self.assertEqual((hero.take("why not"), hero.agent.use), ([], None))
                self.assertEqual(len(hero.take("SkillPendingRemove")), 4, "one for each that was asked for")
        hero.life.give_up()
        hero.agent.energy, hero.agent.energy_at, hero.agent.resting = 0.2, self.place.clock, {}     # for the first of them only
        for skill in row:
            hero.try_skill(hero.life, skill, 0, self.foe.id)
        self.live(3)
        self.assertEqual(hero.take("why not"), [(TEXT_NO_ENERGY,)])

    def test_one_fight_is_long_enough_for_attacks_that_need_hits(self):
        """Also for a whole chain, and at half of all levels on a wolf."""
        hero = self.hero
        hero.ticket.character.level = 10
        for attacks in (1064, 1055, 1096), (190,), (1378,), (1529,):
            with self.subTest(attacks):
                foe, left = self.bring((80.0, 0.0), level=3), list(attacks)
                foe.most_health = count_health(3)
                self.take_weapon(hero, attacks[0])
                hero.agent.charges, hero.ticket.character.bar = {}, [(skill, 0) for skill in attacks]
                asyncio.run(hero.attack(foe.id, 0))
                while left and not foe.is_dead:
                    if not hero.agent.use and not Use(hero.life, find_skill(left[0]), 0, foe).find_hindrance():
                        hero.try_skill(hero.life, left.pop(0), 0, foe.id)
                    self.live(0.1)
                self.assertEqual(left, [])
                self.place.remove(foe)

    def test_who_follows_somebody_keeps_on(self):
        goals, gaps = [(600.0, 100.0), (600.0, 900.0)], []

        async def sleep(seconds):
            self.live(seconds)
            if not self.friend.agent.is_walking and not self.hero.agent.is_walking:
                gaps.append(distance(self.hero.agent.at, self.friend.agent.at))
                if not goals:
                    raise asyncio.CancelledError
                self.place.walk(self.friend.agent, goals.pop(0))

        self.place.remove(self.foe), self.place.remove(self.other)
        with mock.patch.object(asyncio, "sleep", sleep), self.assertRaises(asyncio.CancelledError):
            asyncio.run(self.hero.go_along_with(self.friend.agent))
        self.assertEqual([gap for gap in gaps if not 40 < gap < 140], [])
        self.assertEqual(len(gaps), 3)

    def test_skills_are_offered_to_the_whole_party_after_the_fight(self):
        """Whoever struck last, also somebody whom the realm plays and who learns nothing. Nobody's fight is covered, nor a talk or an offer."""
        far, companion = Hero(self.place, "Far", (9000.0, 0.0)), Hero(self.place, "Companion", (0.0, 200.0))
        self.hero.party.players += [far, companion]
        companion.party, companion.only_follows = self.hero.party, True
        self.foe.skills, offers = [LANCE], []
        for player in self.hero.party.players:
            player.offer_skills = lambda fallen, name=player.name: offers.append((name, fallen))
        self.place.hurt(companion.agent, self.foe, 200)
        wolf = next(life for life in self.place.lives if life.agent is self.other)
        wolf.victim = companion.agent
        self.live(8)
        self.assertEqual(offers, [])
        wolf.victim, self.hero.captured = None, (7, 8)
        self.live(1)
        self.assertEqual(offers, [("Friend", self.foe)])
        self.hero.captured, self.hero.life.victim = (), self.other
        self.other.most_health = 10000
        self.live(1)
        self.hero.life.give_up()
        self.assertEqual(offers, [("Friend", self.foe)])
        wolf.victim, self.hero.is_talking = None, True
        self.live(1)
        self.assertEqual(offers, [("Friend", self.foe)])
        self.hero.is_talking = False
        self.live(1)
        self.assertEqual(offers, [("Friend", self.foe), ("Hero", self.foe)])

    def test_a_long_fight_is_not_covered_either(self):
        """The fallen lie there for as long: the offer names them."""
        self.foe.skills, offers = [LANCE], []
        self.hero.offer_skills = self.friend.offer_skills = offers.append
        self.place.hurt(self.hero.agent, self.foe, 200)
        wolf = next(life for life in self.place.lives if life.agent is self.other)
        wolf.victim = self.hero.agent
        self.live(70)
        self.assertEqual((offers, self.foe.id in self.place.agents), ([], True))
        wolf.victim = None
        self.live(1)
        self.assertEqual((offers, self.foe.id in self.place.agents), ([self.foe, self.foe], False))

    def test_nobody_keeps_the_fallen_there_by_fighting_on(self):
        """Else no other one would come for all who want to learn the same."""
        self.foe.skills, offers = [LANCE], []
        self.hero.offer_skills = self.friend.offer_skills = offers.append
        self.place.hurt(self.hero.agent, self.foe, 200)
        next(life for life in self.place.lives if life.agent is self.other).victim = self.hero.agent
        self.other.most_health = 100000
        self.live(150)
        self.assertEqual((offers, self.foe.id in self.place.agents), ([self.foe, self.foe], False))

    def test_bad_tempers_go_for_the_nearest(self):
        """Also for a hero who was sent ahead, but for nobody whose player has just arrived."""
        wolf = next(life for life in self.place.lives if life.agent is self.foe)
        wolf.is_hostile, self.foe.motion.place = True, (500.0, 0.0)
        ahead = self.bring((300.0, 0.0), tag=self.hero.agent.tag)
        ahead.master, self.hero.agent.spared_until, self.friend.agent.spared_until = self.hero, self.place.clock + 2000, math.inf
        self.live(1)
        self.assertIsNone(wolf.victim)
        self.live(2)
        self.assertIs(wolf.victim, ahead)

    def test_nobody_is_spared_for_long_in_a_match_while_heroes_fight_for_them(self):
        """Else one could stand there for minutes, and not lose. Elsewhere they may still be loading the map."""
        ahead = self.bring((300.0, 0.0), tag=self.hero.agent.tag)
        match = SimpleNamespace(find_team=lambda agent: 0, bring_back=lambda life: None)
        for self.place.match, is_hurt in (None, False), (match, True):
            ahead.master, self.hero.agent.spared_until = self.hero, self.place.clock + LOADS
            self.live(30)
            self.place.hurt(self.foe, self.hero.agent, 10)
            self.assertEqual(self.hero.agent.health, 1)
            self.place.hurt(ahead, self.foe, 1)
            self.live(SPARED // 1000 + 1)
            self.place.hurt(self.foe, self.hero.agent, 10)
            self.assertEqual(self.hero.agent.health < 1, is_hurt)

    def test_who_is_spared_sees_bad_tempers_go(self):
        """And not stand there until they strike."""
        wolf = next(life for life in self.place.lives if life.agent is self.foe)
        wolf.is_hostile, wolf.until = True, math.inf
        for player in self.hero, self.friend:
            player.agent.spared_until = self.place.clock + 10000

        def find_nearest():
            return min(distance(self.foe.at, player.agent.at) for player in (self.hero, self.friend))

        self.live(5)
        self.assertGreater(find_nearest(), 250)
        self.place.walk(self.foe, self.hero.agent.at)           # as it wanders about
        for _ in range(30):
            self.live(0.1)
            self.assertGreater(find_nearest(), 200)
        self.live(3)
        self.assertIsNotNone(wolf.victim)

    def test_who_rises_alone_is_left_alone_until_they_do_something(self):
        """Else whoever has left the game to itself would fall again and again. Others of a party could fight meanwhile."""
        self.foe.motion.place = self.other.motion.place = (5000.0, 0.0)
        for party, falls_again in (self.hero.party, True), (None, False):
            self.hero.party = party
            self.place.hurt(self.foe, self.hero.agent, math.inf)
            self.place.raise_up(self.hero.agent, self.friend.agent)
            self.live(60)
            self.place.hurt(self.foe, self.hero.agent, math.inf)
            self.assertEqual(self.hero.agent.is_dead, falls_again)
        self.hero.stop_acting(walks=True)
        self.live(SPARED // 1000 + 1)
        self.place.hurt(self.foe, self.hero.agent, math.inf)
        self.assertTrue(self.hero.agent.is_dead)

    def test_shy_animals_are_enemies_while_they_fight(self):
        """Also to whoever comes there meanwhile."""
        bear = self.bring((100.0, 0.0), tag=ANIMAL)
        life = next(life for life in self.place.lives if life.agent is bear)
        self.place.hurt(self.hero.agent, bear, 1)
        self.live(1)
        self.assertEqual(self.hero.take("AgentTag"), [(bear.id, FOE)])
        self.assertIn(FOE, next(message for message in self.place.appearance(bear) if message[0] == "AgentSpawn"))
        life.give_up()
        self.live(1)
        self.assertEqual(self.hero.take("AgentTag"), [(bear.id, ANIMAL)])

    def test_creatures_go_for_who_shoots_them_from_afar(self):
        """For a while; else they stay near home."""
        wolf, far = self.place.add(self.bring((0.0, 2000.0))), (0.0, 3000.0)
        life = next(life for life in self.place.lives if life.agent is wolf)
        life.range = 100
        self.assertFalse(life.pursues_to(far))
        self.place.hurt(self.hero.agent, wolf, 1)
        self.assertTrue(life.pursues_to(far))
        self.live(10)
        self.assertFalse(life.pursues_to(far))

    def test_strong_foes_beat_newcomers(self):
        del self.foe, self.other
        strong = self.bring((60.0, 0.0), level=12)
        life = next(life for life in self.place.lives if life.agent is strong)
        del life.fight
        life.victim = self.hero.agent
        self.live(20)
        self.assertTrue(self.hero.agent.is_dead)
        self.live(15)
        self.assertFalse(self.hero.agent.is_dead)


class Newcomer(PlaceTest):
    def test_one_can_win_alone_what_the_first_quests_ask_for(self):
        quest = next(quest for quest in QUESTS.values() if quest.wants == "pelt")
        self.place = Place(World(PROJECT / "realm/world.toml").maps[quest.map])
        populate(self.place)
        hero = Hero(self.place, "New", [value - 500 for value in quest.at])
        hero.agent.inventory.wear_or_carry(Item(KINDS["blade"]))
        hero.life.victim = prey = self.place.near(quest.at, 600, hero.agent.harms)
        self.live(30)
        self.assertEqual((hero.agent.is_dead, prey.is_dead), (False, True))


if __name__ == "__main__":
    unittest.main()
