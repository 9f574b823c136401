"""Walking among others, and what one does on the way."""
import asyncio
import gc
import itertools
import math
import unittest.mock
import warnings
from types import SimpleNamespace

from players import PlayersTest     # it finds the realm, too
from connection import Refused, carry_out
from inventory import KINDS, Item
from motion import distance
from place import ELBOW_ROOM, FOE, OWN_SIDE, Agent
from words import AgentEventKind, AgentType


class Ways(PlayersTest):
    async def test_keys_lead_nobody_on_who_does_something_else(self):
        """The client leaves the walk to that, also when nothing comes of it. Who has clicked on a place goes on to it."""
        hero, friend, place = self.hero, self.friend, self.place
        foe = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (900.0, 0.0), "Foe", FOE, most_health=100))
        foe.health = 0.0
        kept = place.lay((200.0, 100.0), Item(KINDS["pelt"]), None, friend.agent)
        friend.asker = friend
        for deed in (lambda: hero.attack(foe.id, False), lambda: hero.pick_up(kept.id, False), lambda: hero.speak(foe.id, False),
                     lambda: hero.ask_agent_to_trade(friend.agent.id)):
            for by_keys in True, False:
                place.slide(hero.agent, hero.agent.spot, (900.0, 0.0)) if by_keys else place.walk(hero.agent, (900.0, 0.0))
                await asyncio.sleep(0.01)
                hero.told.clear()
                await carry_out(hero, deed())
                await asyncio.sleep(0.01)
                place.tick()
                self.assertEqual(hero.agent.is_walking, not by_keys)
                self.assertTrue(hero.take("AgentMove"))         # which the client follows from then on

    async def test_who_fights_steps_out_of_the_others_place(self):
        hero, place = self.hero, self.place
        hero.add(1)
        ally, = hero.heroes
        foe = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (60.0, 0.0), "Wolf", FOE, most_health=100))
        ally.agent.motion.stop(place.clock)
        ally.agent.motion.place, ally.victim = hero.agent.at, foe       # it has moved between them
        ally.fight()
        self.assertGreater(distance(ally.agent.end, hero.agent.at), ELBOW_ROOM)
        self.assertLess(distance(ally.agent.end, foe.at), ally.agent.reach(foe) + 1)
        ally.agent.motion.place, ally.agent.motion.arrival = hero.agent.at, 0
        for _ in range(2):
            ally.fight()
        self.assertTrue(ally.is_fighting, "where there is no room it strikes all the same")

    async def test_who_finds_no_room_on_a_bridge_waits_behind_the_others(self):
        hero, place = self.hero, self.place
        place.paths = SimpleNamespace(find_shut=tuple, find=lambda start, goal: [goal], step=lambda start, way: (
            (start[0] + way[0], start[1] + way[1], start[2]) if abs(start[1] + way[1]) < 22 else None))
        place.remove(self.friend.agent)
        hero.agent.motion.place = (0.0, 0.0)
        hero.add(1)
        ally, = hero.heroes
        wolf = lambda at: place.add(Agent(place, AgentType.CHARACTER, place.define(420100), at, "Wolf", FOE, 200.0, 16.0, 100))
        foe, _ = wolf((80.0, 0.0)), wolf((160.0, 0.0))
        ally.agent.motion.stop(place.clock)
        ally.agent.motion.place = (5.0, 5.0)
        place.approach(ally.agent, foe)
        waits = ally.agent.end
        self.assertGreater(distance(waits, hero.agent.at), ELBOW_ROOM)
        self.assertLess(waits[0], 0)
        hero.agent.health = 0.0                     # the fallen are in nobody's way
        place.approach(ally.agent, foe)
        self.assertLess(distance(ally.agent.end, foe.at), ally.agent.reach(foe) + 1)

    async def test_who_stands_behind_a_bench_is_not_run_into(self):
        place, hero = self.place, self.hero.agent
        place.paths = SimpleNamespace(find_shut=tuple, find=lambda start, goal: [(400.0, 300.0, 0), goal], step=lambda start, way: None,
                                      holds=lambda spot: False)
        keeper = place.add(Agent(place, AgentType.CHARACTER, 0, (400.0, 0.0), "Keeper"))
        place.approach(hero, keeper, fights=False)
        self.assertEqual(hero.end[0], 400)
        self.assertAlmostEqual(hero.end[1], hero.arm(keeper), delta=11)

    async def test_one_speaks_to_merchants_across_their_bench(self):
        """But who comes from behind it stays there."""
        place, hero = self.place, self.hero.agent
        place.paths = SimpleNamespace(find_shut=tuple, find=lambda start, goal: [goal], holds=lambda spot: True,
                                      step=lambda start, way: None if way[1] < -50 else (start[0] + way[0], start[1] + way[1], 0))
        keeper = place.add(Agent(place, AgentType.CHARACTER, 0, (400.0, 0.0), "Keeper"))
        keeper.motion.face((400.0, -100.0))
        for start, end in ((200.0, -300.0), (400.0, -hero.arm(keeper))), ((400.0, 300.0), (400.0, hero.arm(keeper))):
            hero.motion.place = start
            place.approach(hero, keeper, fights=False)
            self.assertLess(distance(hero.end, end), 1)

    async def test_what_lies_on_a_bridge_is_taken_there(self):
        """And not below it."""
        self.place.paths = SimpleNamespace(find_shut=tuple, find=lambda start, goal: [goal], step=lambda start, way: (
            start[0] + way[0], start[1] + way[1], start[2]))
        self.friend.agent.motion.plane = 1
        self.friend.inventory.add_gold(5)
        await self.friend.drop_gold(5)
        lying = next(agent for agent in self.place.agents.values() if agent.item)
        self.assertTrue(await self.hero.go_to(lying))
        self.assertEqual(self.hero.agent.goal_plane, 1)

    async def test_a_map_never_runs_out_of_ids(self):
        """They come again, but not while somebody is there or has just gone, and then whoever saw the former one die forgets it."""
        place, before, wolf = self.place, next(self.place.ids), self.bring_wolf()
        self.assertIn(before, itertools.islice(place.ids, 1 << 16))
        place.remove(wolf)
        self.assertNotEqual(next(place.ids), wolf.id, "it has just gone")
        self.assertIn(before, itertools.islice(place.ids, 1 << 16))
        self.hero.told.clear()
        self.assertEqual(self.bring_wolf().id, wolf.id)
        told = [message for message in self.hero.told if wolf.id in message[1:3]]
        self.assertEqual(told[:3], [("AgentStateFlags", wolf.id, 0), ("AgentEvent", AgentEventKind.FULL_HEALTH, wolf.id, 0),
                                    ("Morale", wolf.id, 100)])
        self.assertIn("AgentSpawn", [name for name, *_ in told[3:]])

    async def test_who_falls_on_the_way_to_somebody_stays_there(self):
        hero, smith = self.hero, self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (900.0, 0.0), "Smith", most_health=100))
        smith.keeps_storage = True
        way = asyncio.create_task(hero.go_and_speak(smith))
        await asyncio.sleep(0)
        self.assertTrue(hero.agent.is_walking)
        self.place.hurt(smith, hero.agent, math.inf)
        with self.assertRaises(Refused):
            await asyncio.wait_for(way, 5)
        self.assertFalse(hero.agent.is_walking)

    async def test_a_fault_in_one_stops_nobody_else_on_the_map(self):
        broken, other = (SimpleNamespace(agent=None, victim=None, live=unittest.mock.Mock()) for _ in range(2))
        broken.live.side_effect = ZeroDivisionError
        self.place.lives += [broken, other]
        with unittest.mock.patch("traceback.print_exception") as told:
            await self.until(lambda: other.live.call_count > 1)
            told.assert_called_once()
            with unittest.mock.patch.object(self.place, "turn_corner", side_effect=ValueError):
                self.hero.agent.corners = [(0.0, 0.0, 0)]
                count = other.live.call_count
                await self.until(lambda: other.live.call_count > count + 1)
            self.assertEqual(told.call_count, 2)

    async def test_second_thoughts_leave_no_deed_behind(self):
        """A double click on what lies there: the first deed is given up before it began."""
        hero, lying = self.hero, self.place.lay((0.0, 0.0), Item(KINDS["pelt"]))
        with warnings.catch_warnings(record=True) as warned:
            warnings.simplefilter("always")
            for _ in range(2):
                await hero.pick_up(lying.id, 0)
            await self.until(hero.deed.done)
            gc.collect()
        self.assertEqual([str(warning.message) for warning in warned], [])

    async def test_who_fights_on_the_way_speaks_to_nobody(self):
        hero, place = self.hero, self.place
        maren, wolf = (place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (0.0, y), name, side, most_health=1000))
                       for name, y, side in (("Maren", 400.0, OWN_SIDE), ("Wolf", -100.0, FOE)))
        lance = self.find_lance()
        hero.ticket.character.bar[0] = lance, 0
        for deed in lambda: hero.attack(wolf.id, 0), lambda: hero.use_skill(lance, 0, wolf.id, 0):
            await hero.speak(maren.id, 0)
            await asyncio.sleep(0.1)
            self.assertTrue(hero.agent.is_walking)
            await deed()
            await self.until(hero.deed.done)
            self.assertEqual(hero.take("DialogText"), [])
            hero.life.give_up()

    async def test_whoever_changes_their_mind_uses_no_skill_on_the_former_foe(self):
        hero, place = self.hero, self.place
        far, near = (place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (0.0, y), "Wolf", FOE, most_health=1000))
                     for y in (3000.0, -400.0))
        lying = place.lay((300.0, 0.0), Item(KINDS["pelt"]))
        lance = self.find_lance()
        hero.ticket.character.bar[0] = lance, 0
        for target, deed in ((far, lambda: hero.attack(near.id, 0)), (far, lambda: hero.pick_up(lying.id, 0)),
                             (near, lambda: hero.pick_up(lying.id, 0))):
            await hero.use_skill(lance, 0, target.id, 0)
            self.assertEqual(hero.agent.use.has_begun, target is near)
            await deed()
            self.assertIsNone(hero.agent.use)


if __name__ == "__main__":
    unittest.main()
