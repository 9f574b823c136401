"""The realm's maps: what lives there goes on by itself, and all that is told of it are messages that clients know."""
import itertools
import math
import unittest
from types import SimpleNamespace

from stage import PROJECT, PlaceTest, Told     # it finds the realm, too
from inventory import KINDS, Item
from life import Creature, Player, Walker, populate
from motion import Motion, distance
from place import FOE, LOOKS_ON, OWN_SIDE, Agent
from shared import DATA, Table, read_table
from words import AgentType, CharStateFlags, SpawnKind
from world import Map, World


class Viewer(Told):
    """A connection."""
    guild = party = life = None
    pets, morale = (), 100

    def __init__(self, number=1):
        super().__init__()
        self.number = number
        self.ticket = SimpleNamespace(character=SimpleNamespace(name="Test Hero", appearance=0, secondary_profession=0,
                                                                title=0, chapter=1, level=5, bar=[], ranks={}, visibility=255))

    def win(self):
        pass

    def offer_skills(self, fallen):
        pass

    def lose_sight(self, agent):
        pass

    def fall(self, seconds):
        pass

    def rise(self):
        pass


class Places(PlaceTest):
    def enter(self, at=(0.0, 0.0)):
        viewer = Viewer()
        self.place.look(viewer)
        agent = Agent(self.place, AgentType.CHARACTER, SpawnKind.PLAYER | 1, at, "Test Hero", OWN_SIDE, 288.0, most_health=100)
        agent.connection = viewer
        self.place.lives.append(Player(self.place, self.place.add(agent)))
        return viewer, agent

    def test_walks_as_the_client_reckons(self):
        motion = Motion((0.0, 0.0), 0)
        motion.walk(1000, (300.0, 400.0), 50.0)
        self.assertEqual(motion.arrival, 11000)
        self.assertLess(distance(motion.at(6000), (150.0, 200.0)), 0.001)
        self.assertEqual(motion.at(11000), (300.0, 400.0))

    def test_goes_round_corners(self):
        """Over a bridge, which is plane 1: a message tells of each part of the way, and on which plane it begins."""
        way = [(100.0, 0.0, 1), (100.0, 50.0, 0), (0.0, 50.0, 0)]
        self.place.paths = SimpleNamespace(find=lambda start, goal: list(way))
        viewer, agent = self.enter()
        self.place.walk(agent, (0.0, 50.0))
        self.live(3)
        self.assertEqual(viewer.take("AgentMove"), [(agent.id, goal, plane) for goal, plane in zip(way, (0, 1, 0))])
        self.assertEqual(agent.spot, (0.0, 50.0, 0))
        self.assertFalse(agent.is_walking)

    def test_walls_slow_down_whoever_keys_lead_along_them(self):
        """As the client does: by how much of the way it gets on, and never to less than a third."""
        wall = [(30.0, 40.0, 0), (30.0, 140.0, 0), (130.0, 140.0, 0)]
        self.place.paths = SimpleNamespace(slide=lambda start, way: list(wall), step=lambda start, way: way)
        viewer, agent = self.enter()
        self.place.slide(agent, agent.spot, (500.0, 0.0), 0.66, 4)
        self.live(3)
        factors = [round(factor, 4) for _, factor, manner in viewer.take("AgentPace")]
        self.assertEqual(factors, [round(0.66 * part, 4) for part in (0.61, 0.33, 1)])
        self.assertEqual(agent.at, (130.0, 140.0))

        self.place.paths.slide = lambda start, way: [(130.0, 540.0, 0)]
        self.place.slide(agent, (30.0, 540.0, 0), (500.0, 0.0))     # the client is ahead, and no wall leads it aside
        self.assertEqual(agent.factor, 1)

    def test_keys_lead_onto_a_bridge_through_its_end(self):
        """The client is there a little earlier."""
        end, ahead, beyond = (20.0, 0.0, 1), (30.0, 0.0, 1), (130.0, 0.0, 1)
        self.place.paths = SimpleNamespace(find=lambda start, goal: [end, goal], slide=lambda start, way: [beyond],
                                           step=lambda start, way: way)
        viewer, agent = self.enter()
        self.place.slide(agent, ahead, (100.0, 0.0))
        self.live(3)
        self.assertEqual(viewer.take("AgentMove"), [(agent.id, goal, plane) for goal, plane in ((end, 0), (ahead, 1), (beyond, 1))])

    def test_keys_say_where_one_looks(self):
        """Also along a wall, and until one stands: a turn that comes before then would be lost."""
        self.place.paths = SimpleNamespace(slide=lambda start, way: [(0.0, 50.0, 0)], step=lambda start, way: way)
        viewer, agent = self.enter()
        viewer.told.clear()
        for direction, expected in (4, (-1, 0)), (7, (0, -1)), (3, (0.894, 0.447)):
            self.place.slide(agent, agent.spot, (500.0, 0.0), 1, direction)
            (who, facing, _), = viewer.take("AgentFacing")
            self.assertEqual((who, *(round(part, 3) for part in facing)), (agent.id, *expected))
        self.assertEqual({manner for *_, manner in viewer.take("AgentPace")}, {LOOKS_ON})
        self.place.turn(agent, math.pi / 2, 1)
        self.assertEqual(viewer.take("AgentTurn"), [])
        self.live(1)
        self.assertEqual(viewer.take("AgentTurn"), [(agent.id, math.pi / 2, 1)])
        self.assertAlmostEqual(agent.motion.facing[1], 1)       # as those who come later see it

        self.place.turn(agent, math.inf, 1)
        self.place.slide(agent, agent.spot, (0.0, 0.0))         # before a wall
        self.assertEqual(viewer.take("AgentTurnEnd"), [(agent.id,)])

    def test_who_is_behind_a_corner_goes_round_it(self):
        """The client is ahead: a straight way to where it is led next would cross the wall."""
        self.place.paths = SimpleNamespace(slide=lambda start, way: [(200.0, 200.0, 0)], step=lambda start, way: None,
                                           find=lambda start, goal: [(100.0, 0.0, 0), goal])
        viewer, agent = self.enter()
        self.place.slide(agent, (100.0, 100.0, 0), (100.0, 100.0))
        self.live(3)
        self.assertEqual([goal[:2] for _, goal, _ in viewer.take("AgentMove")], [(100, 0), (100, 100), (200, 200)])

    def test_gates_stay_shut_for_whoever_comes_later(self):
        viewer, _ = self.enter()
        self.place.set_gates(3, 1, 3)
        self.place.set_gates(3, 2, 2)
        self.assertEqual(viewer.take("PropGates"), [(3, 1, 3), (3, 2, 2)])
        self.assertEqual(self.enter()[0].take("PropGates"), [(3, 3, 0xFFFFFFFF)])

    def test_what_the_world_names_can_be_told(self):
        self.place.map = World(PROJECT / "realm/world.toml").maps[1]
        populate(self.place)
        viewer, _ = self.enter()
        self.live(60)
        self.assertEqual(len(viewer.take("AgentSpawn")) >= len(self.place.agents), True)
        self.assertTrue(viewer.take("AgentMove"))

    def test_each_of_a_party_finds_what_a_quest_wants(self):
        self.place.map = Map(1, 410000, item=[{"kind": "red cloth", "at": (0.0, 0.0)}])
        populate(self.place)
        _, agent = self.enter()
        for _ in range(3):
            [cloth] = [other for other in self.place.agents.values() if other.item]
            self.place.take(agent, cloth)
            self.live(15)

    def test_maps_are_what_the_client_calls_them(self):
        """It has words for towns, and for where one fights."""
        kinds = Table(DATA / "tables/MapKind.txt").given
        for map in World(PROJECT / "realm/world.toml").maps.values():
            words, _ = kinds[read_table("Mission")[map.id].kind]
            self.assertIn("inField" if map.kind else "inTown", words, map.id)

    def test_a_bad_temper_strikes_until_somebody_falls(self):
        viewer, hero = self.enter()
        wolf = Agent(self.place, AgentType.CHARACTER, self.place.define(420100), (500.0, 0.0), "Wolf", FOE, 200.0, 16.0, 100)
        wolf.health = 100               # lives long enough
        self.place.lives.append(Creature(self.place, self.place.add(wolf), is_hostile=True))
        self.live(8)
        self.assertLess(distance(wolf.at, hero.at), hero.reach(wolf) + 6)
        self.assertTrue(viewer.take("AgentFollow"))
        self.live(60)
        self.assertEqual(viewer.take("AgentStateFlagsLater"), [(hero.id, CharStateFlags.DEAD)])
        self.assertGreaterEqual(len(viewer.take("AgentValueWithTarget")), 20)
        self.live(21)
        self.assertEqual(viewer.take("AgentStateFlagsLater")[0], (hero.id, 0))

        self.live(40)                       # it leaves alone who has risen
        rested = hero.health
        self.assertGreaterEqual(rested, 0.5)
        hero.spared_until = 0               # and fights again
        self.live(40)
        self.assertLess(hero.health, rested)

    def test_who_rests_recovers(self):
        viewer, hero = self.enter()
        self.place.hurt(hero, hero, 50)
        self.live(7)
        self.assertEqual(hero.health, 0.5)
        hero.health = 0.598                     # as after something that takes health each second
        self.live(60)
        self.assertEqual(hero.health, 1)
        gains = [value for *_, value in viewer.take("AgentValueWithTarget") if value > 0]
        self.assertEqual([gain for gain in gains if gain < 0.005], [])      # clients would show a 0

    def test_players_fight_wherever_they_go(self):
        _, hero = self.enter()
        wolf = Agent(self.place, AgentType.CHARACTER, self.place.define(420100), (3000.0, 0.0), "Wolf", FOE, 200.0, 16.0, 100)
        self.place.lives[0].victim = self.place.add(wolf)
        self.live(32)
        self.assertTrue(wolf.is_dead)

    def test_players_strike_back_while_they_stand_about(self):
        _, hero = self.enter()
        hero.inventory = SimpleNamespace(seen=[Item(KINDS["blade"])])
        wolves = [self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420100), (60.0, y), "Wolf", FOE, 200.0, 16.0,
                                       100)) for y in (-40.0, 40.0)]
        self.place.lives += [Creature(self.place, wolf, is_hostile=True) for wolf in wolves]
        self.live(20)
        self.assertTrue(all(wolf.is_dead for wolf in wolves))

        archer = self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420100), (600.0, 0.0), "Archer", FOE, 200.0,
                                      16.0, 100))
        self.place.hurt(archer, hero, 10)
        self.assertIsNone(self.place.lives[0].victim)       # too far away
        archer.motion.place = 60.0, 0.0
        self.place.walk(hero, (-300.0, 0.0))
        self.place.hurt(archer, hero, 10)
        self.assertIsNone(self.place.lives[0].victim)       # the hero leaves

    def test_those_who_fight_somebody_stand_around_them(self):
        _, hero = self.enter()
        hero.health = 10                # lives long enough
        wolves = [self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420100), (500.0, 0.0), "Wolf", FOE, 200.0,
                                       16.0, 100)) for _ in range(3)]
        self.place.lives += [Creature(self.place, wolf, is_hostile=True) for wolf in wolves]
        self.live(8)
        self.place.walk(hero, (-30.0, 0.0))     # too little to follow, too far to strike
        self.live(3)
        for wolf, other in itertools.combinations(wolves, 2):
            self.assertGreater(distance(wolf.at, other.at), 40)
        for wolf in wolves:
            self.assertLess(distance(wolf.at, hero.at), hero.reach(wolf) + 6)

    def test_bows_wound_from_afar_when_the_arrow_lands(self):
        viewer, hero = self.enter()
        hero.inventory = SimpleNamespace(seen=[Item(KINDS["longbow"])])
        wolf = Agent(self.place, AgentType.CHARACTER, self.place.define(420100), (900.0, 0.0), "Wolf", FOE, 200.0, 16.0, 100)
        self.place.lives[0].victim = self.place.add(wolf)
        wolf.inventory = SimpleNamespace(seen=[None, Item(KINDS["shield"])])
        self.live(1)
        self.assertTrue(viewer.take("ProjectileLaunch"))
        self.assertEqual(wolf.health, 1)
        self.live(1)
        self.assertTrue(viewer.take("ProjectileAwait"))
        self.assertAlmostEqual(wolf.health, 0.74)       # 30 points, less 15 percent: both by their levels, and more for four of them
        self.assertEqual(hero.at, (0.0, 0.0))

    def test_energy_comes_back(self):
        _, hero = self.enter()
        self.assertTrue(hero.spend(20))
        self.assertFalse(hero.spend(15))
        self.live(6)
        self.assertTrue(hero.spend(15))

    def test_the_dead_drop_things_and_come_back_or_are_raised(self):
        viewer, hero = self.enter()
        wolf = Agent(self.place, AgentType.CHARACTER, self.place.define(420100), (100.0, 0.0), "Wolf", FOE, 200.0, 16.0, 100)
        drops = "pelt"
        self.place.lives.append(Creature(self.place, self.place.add(wolf), drops=drops))
        self.place.lives[0].victim = wolf
        self.live(25)
        self.assertTrue(wolf.is_dead)
        self.assertEqual(viewer.take("ItemDropFrom")[0][1], wolf.id)
        self.live(21)
        self.assertNotIn(wolf.id, self.place.agents)
        self.live(41)
        self.assertEqual([agent.name for agent in self.place.agents.values()].count("Wolf"), 1)

        reborn = next(agent for agent in self.place.agents.values() if agent.name == "Wolf")
        self.place.hurt(hero, reborn, 150)
        self.place.hurt(reborn, hero, 1000)
        healer = Agent(self.place, AgentType.CHARACTER, self.place.define(420050), (0.0, 0.0), "Healer", OWN_SIDE, 288.0, 12.0, 100)
        self.place.lives.append(Walker(self.place, self.place.add(healer), [(0.0, 0.0), (50.0, 0.0)]))
        self.live(1)
        self.assertEqual((reborn.is_dead, hero.is_dead), (True, False))

    def test_steps_of_the_clock_come_before_whatever_moves(self):
        viewer, hero = self.enter()
        viewer.told.clear()
        self.now += 0.05
        self.place.walk(hero, (100.0, 0.0), factor=0.66, manner=LOOKS_ON)
        self.assertEqual([message[0] for message in viewer.told], ["ClockStep", "AgentPace", "AgentMove", "AgentChecksum"])

    def test_who_leaves_is_gone_for_the_others(self):
        first, _ = self.enter()
        second, other = self.enter()
        self.assertEqual(len(first.take("PlayerJoin")), 2)
        self.place.leave(second)
        self.assertEqual(first.take("AgentRemove"), [(other.id,)])


if __name__ == "__main__":
    unittest.main()
