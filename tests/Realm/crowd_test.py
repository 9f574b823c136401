#!/usr/bin/env python3
"""Five players ask the realm for anything, while they also log in, travel, leave and lose the connection:

    tests/Realm/crowd_test.py FOLDER_OF_MAPS [SEED [DEEDS]]

Nothing may be lost or doubled, what is refused changes nothing, and everybody sees what they have. Each run has another
seed, or the one in KY_SEED. Time passes only when all wait, so a slow machine changes nothing. A deed is chosen by a number
of its own from what there is then: so a list that fails can be done again without some of them, until all are needed.
"""
import asyncio
import contextlib
import inspect
import io
import multiprocessing
import os
import random
import selectors
import struct
import sys
import traceback
import unittest.mock
import warnings
from importlib.machinery import SourceFileLoader
from importlib.util import module_from_spec, spec_from_loader
from pathlib import Path

from stage import PROJECT, KnowsParty       # it finds the realm, too
import ledger
from authentication import AuthenticationConnection
from companion import Companion
from connection import Ended, Refused
from game import GameConnection
from game_creation import Creation
from game_trade import CRAFTED
from inventory import KINDS, Inventory
from life import Walker, populate
from match import Match
from paths import Paths
from place import Place
from sight import Sight
from words import DealKind, GuildInvitationKind, ItCliContainerKind, ItemType, KitKind
from world import District, World

DEEDS, PEOPLE, TRIES = 1500, 5, 3
MAPS = 1, 2, 12, 362, 377, 468, 730
TAKES_PART = {"ContainerAcceptAll", "take_all"}      # of what waits, as much as there is room for
KITS = KitKind.SALVAGES, KitKind.SALVAGES_MATERIALS, KitKind.SALVAGES_PARTS
USEFUL = [name for name, kind in KINDS.items() if kind.kit in KITS or kind.gives or kind.type == ItemType.UPGRADE]
OTHERWISE = {"Leave", "MapFilesDone", "MapFailed", "Ready",         # by the people themselves, or not on a map
             *(function.message for function in vars(Creation).values() if hasattr(function, "message"))}
RARE = {"TravelToMap", "TravelToDefault", "PartyEnterMap", "PartyEnter", "MatchObserve", "BattleChoose",
        "travel", "watch", "enter", "fall"}


class Clock(selectors.DefaultSelector):
    """Whoever waits has waited at once."""
    now = 1000.0

    def select(self, timeout=None):
        self.now += max(timeout or 0, 0)
        return super().select(0)


class Line:
    """Nobody listens at its other end."""
    def write(self, data):
        pass

    def close(self):
        pass

    def at_eof(self):
        return False

    def is_closing(self):
        return False

    def get_write_buffer_size(self):
        return 0

    def get_extra_info(self, name):
        return self if name == "socket" else ("127.0.0.1", 1)

    def getsockopt(self, *option):
        return b"\1"       # it is open

    @property
    def transport(self):
        return self

    def crypt(self, data):
        return data


class Realm:
    game_address = "127.0.0.4", 6112
    maps = {}       # what they are like, by file

    def __init__(self, folder):
        self.folder, self.places = folder, {}
        self.world = World(PROJECT / "realm/world.toml")
        self.library = unittest.mock.Mock(ids=set(), state=1)

    def place(self, map, district=None):
        first = District(self.world.region)
        district = district if district and self.world.has_districts(map) else first
        if (map.id, district) not in self.places:
            if map.file not in self.maps:
                file = (self.folder / f"{map.file}-1").read_bytes()
                self.maps[map.file] = Paths(file), Sight(file)
            place = self.places[map.id, district] = Place(map, *self.maps[map.file])
            populate(place)
            for companion in map.companion if district == first else ():
                Companion(self, place, **companion)
            if map.arena:
                place.begin_match(Match)
        return self.places[map.id, district]


class Login(AuthenticationConnection):
    def __init__(self, realm):
        super().__init__(realm, None, Line())
        self.outgoing, self.way = Line(), None
        self.greet()

    def log(self, text):
        pass

    def knows_password(self, account, *values):
        return account

    def send(self, message, *fields):
        super().send(message, *fields)
        if message == "AuthTransfer":
            self.way = fields


class Client(KnowsParty, GameConnection):
    """Keeps what it is told of its things, of its party and of who is there, as clients do."""
    def __init__(self, realm):
        super().__init__(realm, Line(), Line())
        self.outgoing, self.order, self.neighbours = Line(), None, set()
        self.slots, self.counts, self.owners, self.purse, self.stored = {}, {}, {}, 0, 0

    def log(self, text):
        pass

    def send(self, *message):
        super().send(*message)
        self.hear(*message)

    def send_together(self, messages):
        super().send_together(messages)
        for message in messages:
            self.hear(*message)

    def hear(self, message, *fields):
        self.hear_of_party(message, *fields)
        if message == "TransferOrder":
            self.order = fields
        elif message == "AgentSpawn":
            self.neighbours.add(fields[0])
        elif message == "AgentRemove":
            self.neighbours.remove(fields[0])
        elif message == "InventoryCreate" and not fields[1]:
            self.slots, self.counts, self.owners, self.purse, self.stored = {}, {}, {}, 0, 0
        elif message == "ContainerAdd":
            self.owners[fields[3]] = fields[0]
        elif message == "InventoryDestroy":
            self.slots = {item: slot for item, slot in self.slots.items() if self.owners[slot[0]] != fields[0]}
        elif message == "ItemCreateInFull":
            self.counts[fields[0]] = fields[10]
        elif message == "ItemQuantity":
            self.counts[fields[0]] = fields[1]
        elif message in ("ItemPlace", "ItemMove", "BagUnequip"):
            _, item, *slot = fields
            assert item in self.counts, "the client doesn't know what it is shown"
            assert slot not in self.slots.values(), "something else lies there for the client"
            self.slots[item] = slot
        elif message == "ItemSwap":
            _, a, b = fields
            self.slots[a], self.slots[b] = self.slots[b], self.slots[a]
        elif message == "BagEquip":
            agent, _, container, _, bag = fields
            self.owners[container] = agent
            del self.slots[bag]
        elif message == "ItemReplace" and not fields[0] or message == "ItemTake":
            del self.slots[fields[-1]]
        elif message in ("GoldAdd", "GoldRemove"):
            self.purse += fields[1] if message == "GoldAdd" else -fields[1]
        elif message in ("StorageGoldAdd", "StorageGoldRemove"):
            self.stored += fields[1] if message == "StorageGoldAdd" else -fields[1]

    def check(self):
        mine = self.inventory
        if not self.life or mine.player is not self:
            return
        there = {item.id: ([item.container.id, item.slot], item.quantity) for item in mine.items}
        seen = {item: (slot, self.counts[item]) for item, slot in self.slots.items() if slot[0] in mine.containers}
        assert seen == there, f"{self.name} sees other things than there are"
        assert (self.purse, self.stored) == (mine.gold, mine.stored), f"{self.name} sees other gold than there is"
        assert all(player.place is self.place for player in self.party.players), "a party is in two places"
        assert self in self.party.players and self.party.size <= 8, "a party is not as it can be"
        self.check_party()
        assert self.neighbours == self.place.agents.keys(), f"{self.name} sees others than are there"


class Person:
    """Somebody at a computer."""
    def __init__(self, realm, account):
        self.realm, self.account, self.character = realm, account, account.characters[0]
        self.client, self.shown = None, b""

    async def come(self, chance):
        """From the start, or back after the connection was lost."""
        login = Login(self.realm)
        await login.log_in(1, 0, b"", self.account.name, self.character.name, "")
        if login in self.realm.world.entrants:
            await login.check_card(1, "".join(f"{field:02}" for field in login.fields))
        self.proof = login.proof
        if self.shown and chance.random() < 0.6:
            return self.connect(self.shown)
        await login.transfer(1, 0, 0, 0, 0, 0)
        token, map, _, value = login.way[1:]
        self.connect(struct.pack("<III", token, map, value))

    def connect(self, shown):
        client = Client(self.realm)
        blocks = self.proof + self.character.block
        self.client, self.shown = (None, b"") if client.admit(bytes(12) + shown + blocks + bytes(8)) else (client, shown)
        if self.client:
            client.greet()

    async def follow(self, chance):
        """To the next map; some are killed on the way."""
        client, (_, token, _, map, _, value, *_) = self.client, self.client.order
        with contextlib.suppress(Ended):
            await client.leave()
        self.lose()
        if chance.random() < 0.95:
            self.connect(struct.pack("<III", token, map, value))

    def lose(self):
        self.client.end()
        self.client = None


class Wishes:
    """What fits what there is."""
    def __init__(self, client, chance):
        self.client, self.any = client, chance
        self.mine, self.place, self.world = client.inventory, client.place, client.realm.world
        self.others = [player for player in self.place.people if player is not client]

    def one(self, things, otherwise=0):
        things = list(things)
        return self.any.choice(things) if things else otherwise

    def item(self, fits=lambda item: True):
        item = self.one(filter(fits, self.mine.items), None)
        return item.id if item else 0

    def fill(self, message):
        """The fields of any request, mostly with what is there."""
        client, agents = self.client, self.place.agents
        known = {
            "agent": [client.agent.id, self.one(agents),
                      *(agent.id for agent in agents.values() if agent.player or agent.item)],
            "container": [0, *self.mine.containers], "hero": [*self.world.heroes], "quest": range(1, 7),
            "name": [player.name for player in self.world.players],
            "guid": [guild.guid for guild in self.world.guilds],
            "map": [*self.world.maps], "answer": [*client.offered, 1], "skill": [0, *client.ticket.character.skills],
            "party": [player.party.id for player in self.place.people if player.party],
            "player": [player.number for player in self.place.people]}
        known |= {"target": known["agent"], "entry": known["party"], "partner": known["player"],
                  "otherSkill": known["skill"]}
        items = [item.id for item in self.mine.items]
        known |= dict.fromkeys(("item", "otherItem", "items", "bagItem", "given", "dyes"), items)
        known["wanted"] = [good.id for agent in agents.values() for good in agent.goods]
        return [self.pick(field, known.get(field.name) or range(9)) for field in client.messages.from_client[message][1]]

    def pick(self, field, values):
        kind = type(field).__name__
        if kind == "Array":
            return self.any.choices(values, k=self.any.randrange(min(field.most, 4) + 1))
        if kind == "Integer" or (kind in ("Text", "Block") and not isinstance(values, range)):
            return self.any.choice(values)
        if kind == "Several":
            x, y = (at + self.any.uniform(-100, 100) for at in self.client.agent.at[:2])
            return (x, y, 0)[:len(field.fields)]
        return {"Float": self.any.uniform(-1, 1), "Text": "x"}[kind] if kind in ("Float", "Text") else field.any(self.any)

    def deal(self):
        client, good = self.client, self.one(self.client.merchant.goods if self.client.merchant else (), None)
        item, count = self.one(self.mine.items, None), self.any.randint(1, 3)
        if not good or self.any.random() < 0.2:
            keeper = self.one((agent for agent in self.place.agents.values() if agent.goods), None)
            return keeper and client.speak_to(keeper)
        if client.merchant.trade == "crafter":
            price, needs = CRAFTED[good.kind.made]
            return client.deal_in_parts(DealKind.CRAFT, price, *self.gather("material", needs), 0, [good.id], b"\1")
        if client.merchant.trade == "collector":
            given = self.gather("name", dict([client.merchant.wants]))
            return client.deal_in_parts(DealKind.COLLECT, 0, *given, 0, [good.id], b"\1")
        if item and self.any.random() < 0.4:
            count = min(count, item.quantity)
            return client.deal_in_parts(DealKind.SELL, 0, [item.id], bytes([count]), item.worth * count, [], b"")
        return client.deal_in_parts(DealKind.BUY, good.kind.value * count, [], b"", 0, [good.id], bytes([count]))

    def gather(self, by, needs):
        """As many of the own things as are needed."""
        given, counts, needs = [], [], dict(needs)
        for item in self.mine.items:
            if count := min(needs.get(getattr(item.kind, by), 0), item.quantity):
                needs[getattr(item.kind, by)] -= count
                given.append(item.id), counts.append(count)
        return given, bytes(counts)

    def trade(self):
        client, other = self.client, self.one(self.others, None)
        if client.trade:
            return self.any.choice([client.accept_trade, client.accept_trade,
                                    lambda: client.offer_item(self.item(), self.any.choice([1, 2, 20])),
                                    lambda: client.submit_offer(self.any.choice([0, 5, 100]))])()
        if client.asker in self.others:
            return client.confirm_trade(client.asker.number)
        return other and client.ask_agent_to_trade(other.agent.id)

    def join(self):
        client, other = self.client, self.one(self.others, None)
        if client.party.received:
            return client.accept_invitation(min(party.id for party in client.party.received))
        return other and client.invite_player(other.agent.id)

    def hire(self):
        return self.client.add_henchman(self.one(life.agent.id for life in self.place.lives if isinstance(life, Walker)))

    def dress_hero(self):
        client, hero = self.client, self.one((hero.agent.id for hero in self.client.heroes), None)
        if not hero:
            return client.add_hero(self.one(self.world.heroes))
        if self.any.random() < 0.5:
            return client.equip_hero(hero, self.item())
        return client.unequip_hero(hero, self.any.randrange(7), 0, 0)

    def salvage(self):
        client = self.client
        if client.salvaged:
            return client.get_materials() if self.any.random() < 0.5 else client.get_part(0)
        kit, thing = self.item(lambda item: item.kind.kit in KITS), self.item(lambda item: item.kind.gives or item.upgrades)
        return client.begin_salvage(0, kit, thing)

    def upgrade(self):
        client = self.client
        if client.upgrade:
            return client.accept_upgrade()
        if client.upgraded:
            return client.choose_upgrade(0, self.item(lambda item: item.kind.type == ItemType.UPGRADE))
        return client.choose_upgraded(0, self.item(lambda item: item.kind.body_slot == 0))

    def guild(self):
        client, inviting = self.client, [guild for guild in self.world.guilds if self.client.name in guild.invited]
        if client.guild:
            other = self.one(player.name for player in self.world.players)
            return client.invite_into_guild(1, other, GuildInvitationKind.MEMBER)
        if inviting:
            return client.accept_guild_invitation(1, inviting[0].guid, GuildInvitationKind.MEMBER)
        return client.found_guild(0, f"Guild {self.any.choice('ABCDEFGHI')}", "Gd")

    def store(self):
        container, item = self.one(self.mine.containers.values()), self.one(self.mine.items, None)
        if not item:
            return None
        is_sorted = container.kind == ItCliContainerKind.MATERIALS
        slot = item.kind.material if is_sorted else self.any.randrange(len(container.slots))
        return self.client.move_item(item.id, container.id, slot)

    def pick_up(self):
        return self.client.pick_up(self.one(agent.id for agent in self.place.agents.values() if agent.item), 0)

    def take_all(self):
        return self.client.take_all(self.one(container.id for container in self.mine.containers.values()
                                             if container.kind == ItCliContainerKind.AUXILIARY))

    def answer(self):
        client = self.client
        if client.offered:
            return client.choose_answer(self.one(client.offered))
        keeper = self.one((agent for agent in self.place.agents.values()
                           if not agent.connection and client.has_business_with(agent)), None)
        return keeper and client.speak_to(keeper)

    def fight(self):
        """Some are beside their foe at once, and some need one blow only."""
        client = self.client
        foe = self.one((agent for agent in self.place.agents.values() if client.agent.harms(agent)), None)
        if not foe or client.agent.is_dead:
            return None
        if self.any.random() < 0.3:
            client.agent.motion.place, foe.health = foe.at, 0.01
        if self.any.random() < 0.5:
            return client.attack(foe.id, 0)
        return client.use_skill(*self.one(client.ticket.character.bar), foe.id, 0)

    def receive(self):
        """Sometimes nothing is left of what there was, or things wait."""
        kind = self.one(KINDS if self.any.random() < 0.5 else USEFUL)
        self.client.obey(self.one(["lose 9", "waiting", *[f'item "{kind}" {self.any.choice([1, 2, 5])}'] * 8]))

    def earn(self):
        self.client.obey(f"gold {self.any.choice([50, 1000, 99000, -500])}")

    def fall(self):
        self.client.obey("fall")

    def travel(self):
        return self.client.travel(self.one(MAPS))

    def watch(self):
        return self.client.observe_match(1)

    def enter(self):
        return self.client.enter_any(0)


WISHES = [getattr(Wishes, name) for name in (
    "deal", "trade", "join", "hire", "dress_hero", "salvage", "upgrade", "guild", "store", "pick_up", "take_all", "answer",
    "fight", "receive", "earn", "fall", "travel", "watch", "enter")]
REQUESTS = [message for message in GameConnection.functions if message not in OTHERWISE]


class Crowd:
    """Does deeds until one fails."""
    def __init__(self, folder, seed):
        self.folder, self.seed = folder, seed
        self.faults, self.gone, self.done, self.is_over = [], set(), [], False

    def do(self, numbers):
        """What failed, and the deeds until then."""
        clock = Clock()
        random.seed(self.seed)
        with contextlib.ExitStack() as stack:
            for name in "monotonic", "time":
                stack.enter_context(unittest.mock.patch(f"time.{name}", lambda: clock.now))
            stack.enter_context(contextlib.redirect_stdout(io.StringIO()))
            for name in "destroy", "receive":
                stack.enter_context(unittest.mock.patch.object(Inventory, name, self.note_gone(getattr(Inventory, name))))
            stack.enter_context(unittest.mock.patch("log.tell_fault", self.note_fault))
            loop = asyncio.SelectorEventLoop(clock)
            loop.set_task_factory(self.make_task)
            loop.set_exception_handler(lambda _, context: "handle" in context and self.note_fault(context["exception"]))
            try:
                loop.run_until_complete(self.live(numbers))
            finally:
                self.is_over = True
                for task in asyncio.all_tasks(loop):
                    task.cancel()
                loop.run_until_complete(asyncio.sleep(0))
                loop.close()
        return self.faults[0] if self.faults else None

    def note_gone(self, function):
        """Things that were used up, or have joined others."""
        def note(inventory, item, *others):
            function(inventory, item, *others)
            if not item.container:
                self.gone.add(item)
        return note

    def make_task(self, loop, deed, **options):
        task = asyncio.Task(deed, loop=loop, **options)
        task.add_done_callback(lambda _: task.cancelled() or self.note_fault(task.exception()))
        return task

    def note_fault(self, fault):
        if fault and not self.is_over and not isinstance(fault, Ended):
            frames = [frame for frame in traceback.extract_tb(fault.__traceback__) if "asyncio" not in frame.filename]
            where = " > ".join(f"{Path(frame.filename).name}:{frame.lineno}" for frame in frames[-4:])
            self.faults.append(f"{type(fault).__name__}: {fault} ({where})")

    async def live(self, numbers):
        self.realm = Realm(self.folder)
        for map in MAPS:
            self.realm.place(self.realm.world.maps[map])
        accounts = [account for account in self.realm.world.accounts if account.characters and not account.banned]
        people = [Person(self.realm, account) for account in accounts[:PEOPLE]]
        for character in [character for account in accounts for character in account.characters]:
            for number, hero in self.realm.world.heroes.items():     # else their things would come when one asks
                character.hero_gear.setdefault(number, hero.make_gear())
        for number in numbers:
            chance = random.Random(f"{self.seed} {number}")
            random.seed(chance.random())
            person = chance.choice(people)
            self.done.append((number, f"{person.character.name}: "))
            try:
                await self.take_turn(person, chance)
                for other in people:
                    if other.client:
                        other.client.check()
                self.list_things()
                if number % 100 == 0:
                    self.check_kept()
            except Exception as fault:
                self.note_fault(fault)
            await asyncio.sleep(chance.choice([0.05, 0.2, 0.5, 1, 4]) if chance.random() < 0.3 else 0)
            if self.faults:
                return

    def check_kept(self):
        """Another realm would have all of it."""
        world = self.realm.world
        kept = "".join(ledger.write(world.accounts, world.guilds, world.described_guilds))
        assert "".join(ledger.write(*ledger.read(kept.encode(), []))) == kept, "another realm would have something else"

    def tell(self, text):
        number, begin = self.done[-1]
        self.done[-1] = number, begin + str(text)

    async def take_turn(self, person, chance):
        client = person.client
        if client and client.has_left and not client.order:      # another client plays the account
            client = person.client = None
        if not client:
            self.tell("comes")
            return await person.come(chance)
        if client.order and chance.random() < 0.7:
            self.tell("goes to the next map")
            return await person.follow(chance)
        if chance.random() < 0.01:
            self.tell("loses the connection")
            return person.lose()
        if not client.life:
            if client.ticket.observes and client.place and client in client.place.viewers:
                self.tell("has watched enough")
                return client.obey("travel 2")
            self.tell("enters")
            return None if client.order else await client.enter()
        wishes, request = Wishes(client, chance), chance.choice(REQUESTS)
        wish = chance.choice(WISHES)
        if chance.random() < 0.4:
            fields = wishes.fill(request)
            name, deed = request, lambda: GameConnection.functions[request](client, *fields)
            self.tell(f"{request} {fields}")
        else:
            name, deed = wish.__name__, lambda: wish(wishes)
            self.tell(name)
        if name not in RARE or chance.random() < 0.2:
            await self.ask(name, deed)

    async def ask(self, name, deed):
        before, gold = self.list_things()
        try:
            answer = deed()
            if inspect.isawaitable(answer):
                await answer
        except Refused as reason:
            is_same = name in TAKES_PART or self.list_things() == (before, gold)
            assert is_same, f"{name} was refused ({reason}), but changed something"
        else:
            after, gold_after = self.list_things()
            count, count_after = (sum(quantity for _, quantity, *_ in things.values()) for things in (before, after))
            is_same = (count, gold) == (count_after, gold_after)
            assert is_same or name not in ("trade", "TradeAccept"), f"{name} has made or lost gold or things"
            lost = before.keys() - after.keys() - self.gone
            names = [item.kind.name for item in lost if item.kind.name != "gold"]
            assert not names, f"{name} has lost {names}"

    def list_things(self):
        """Where each is, and what it is like; and all gold."""
        places, gold = {}, 0
        characters = [character for account in self.realm.world.accounts for character in account.characters]
        inventories = [character.inventory for character in characters]
        inventories += [gear for character in characters for gear in character.hero_gear.values()]
        inventories += [player.inventory for player in self.realm.world.players if isinstance(player, Companion)]
        found = [(item, container.id, slot) for inventory in inventories for container in inventory.containers.values()
                 for slot, item in enumerate([*container.slots, container.bag]) if item]
        for place in self.realm.places.values():
            for agent in place.agents.values():
                found += [(item, place.map.id, agent.id) for item in (agent.item, agent.bundle) if item]
                gold += agent.item.kind.value if agent.item and agent.item.kind.name == "gold" else 0
        for item, *where in found:
            assert item not in places, f"{item.kind.name} is in two places"
            places[item] = where, item.quantity, list(item.upgrades), item.pages
        return places, gold + sum(inventory.gold + inventory.stored for inventory in inventories)


def load_shorten():
    loader = SourceFileLoader("play", str(PROJECT / "tests/Restless/play"))
    play = module_from_spec(spec_from_loader("play", loader))
    loader.exec_module(play)
    return play.shorten


def attempt(folder, seed, numbers):
    """In a process of its own, so that each begins with the same numbers."""
    warnings.simplefilter("ignore")     # of deeds that don't begin any more when all ends
    crowd = Crowd(folder, seed)
    return crowd.do(numbers), crowd.done


def main(folder, seed=os.environ.get("KY_SEED") or random.randrange(10 ** 6), deeds=DEEDS):
    folder, seed = Path(folder), int(seed)
    print(f"Seed {seed}", flush=True)
    with multiprocessing.get_context("fork").Pool(TRIES, maxtasksperchild=1) as pool:
        failure, done = pool.apply(attempt, (folder, seed, range(int(deeds))))
        if not failure:
            return print(f"{len(done)} deeds, and nothing failed.")
        print(f"{failure}\nafter {len(done)} deeds. The shortest list is looked for.", flush=True)

        def fails(lists):
            nonlocal done
            for numbers, (other, others) in zip(lists, pool.starmap(attempt, [(folder, seed, each) for each in lists], 1)):
                if other and other.partition(" (")[0] == failure.partition(" (")[0]:
                    done = others
                    return numbers
            return None

        for _ in load_shorten()([number for number, _ in done], fails, TRIES, first=0):
            pass
    print(f"These {len(done)} deeds fail; the last are:", *(f"{number:6} {text}" for number, text in done[-100:]), sep="\n")
    print(f"To do it again: tests/Realm/crowd_test.py {folder} {seed} {deeds}")
    return 1


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))
