"""Altered clients say anything at any time:

    tests/Realm/forged_test.py FOLDER_OF_MAPS [SEED [TIMES]]

Each message goes so many times, with what there is in it or with anything, whatever its sender does just then. It may be refused, and
end the line, but no fault of the realm may come of it.
"""
import asyncio
import contextlib
import io
import os
import random
import struct
import sys
import unittest.mock
import warnings
from pathlib import Path

from crowd_test import Client, Clock, Crowd, Login, Realm, Wishes     # it finds the realm, too
import keys
import ledger
import wire
from connection import Ended
from words import TransferKind
from world import Character

TIMES = 3
TOWN, VALLEY, MATCH = 2, 1, 12
PLACES = {"makes a character": None, "loads a map": VALLEY, "is in the valley": VALLEY, "has fallen there": VALLEY, "is in a town": TOWN,
          "goes elsewhere": TOWN, "watches a match": MATCH}


class Forger:
    def __init__(self, realm, chance):
        self.realm, self.any = realm, chance
        self.account, self.careful = map(realm.world.find_account, ("tester@example.test", "careful@example.test"))

    # ---------------------------------------------------------------------------------------------- whatever they do

    async def log_in(self, account):
        """By the name that it has now, and with somebody to play."""
        login = Login(self.realm)
        account.characters = account.characters or [Character(f"Hero {self.any.random()}")]
        await login.log_in(1, 0, b"", account.name, "", "")
        return login

    async def call(self, state):
        """A line to the authentication server."""
        if state == "has just called":
            return Login(self.realm)
        return await self.log_in(self.careful if state == "owes the values of the card" else self.account)

    async def play(self, state):
        """Or one to the game server."""
        login, map = await self.log_in(self.account), PLACES[state]
        await login.transfer(1, TransferKind.ANYWHERE if map else TransferKind.CREATION, 0 if map == MATCH else map or 0, 0, 0, 0)
        token, place, _, value = login.way[1:]
        client = Client(self.realm)
        assert not client.admit(bytes(12) + struct.pack("<III", token, place, value) + login.proof + bytes(24))
        client.greet()
        if not map:
            return client
        if state != "loads a map":
            await client.enter()
        if state == "has fallen there":
            client.obey("fall")
        elif state == "goes elsewhere":
            client.travel(VALLEY)
        elif state == "watches a match":
            await client.observe_match(1)
            _, token, _, place, _, value, *_ = client.order
            with contextlib.suppress(Ended):
                await client.leave()
            client.end()
            client = Client(self.realm)
            assert not client.admit(bytes(12) + struct.pack("<III", token, place, value) + bytes(40))
            client.greet()
            await client.enter()
        return client

    # ---------------------------------------------------------------------------------------------- what they say

    def make_up(self, line, message):
        """Its fields, as they come from the line."""
        _, fields = line.messages.from_client[message]
        values = [field.any(self.any) for field in fields]
        if getattr(line, "life", None) and self.any.random() < 0.6:
            values = [self.any.choice(pair) for pair in zip(values, Wishes(line, self.any).fill(message))]
        names = [character.name for character in self.account.characters] + [self.account.name, "Mira", ""]
        values = [self.any.choice(names)[:field.size // 2] if isinstance(field, wire.Text) and self.any.random() < 0.5 else value
                  for field, value in zip(fields, values)]
        return wire.pack(fields, values), fields

    async def say(self, line, message):
        packed, fields = self.make_up(line, message)
        stream = io.BytesIO(packed)

        async def take(size):
            return stream.read(size)

        with contextlib.suppress(wire.BadMessage):
            values = await wire.read(fields, take)
            answer = line.functions.get(message)
            await (line.answer(answer, message, values) if answer else asyncio.sleep(0, line.answer_other(message, values)))


async def try_all(folder, chance, times, faults):
    realm = Realm(folder)
    realm.keys = keys.make()
    forger = Forger(realm, chance)
    states = [(forger.call, state) for state in ("has just called", "is logged in", "owes the values of the card")]
    for begin, state in [*states, *((forger.play, state) for state in PLACES)]:
        line = await begin(state)
        messages = [*{*line.messages.names.values()}] * times
        chance.shuffle(messages)
        for message in messages:
            try:
                await forger.say(line, message)
                await asyncio.sleep(0.3 if chance.random() < 0.1 else 0)
                is_over = line not in realm.world.players and begin == forger.play and state != "makes a character"
            except Ended:
                is_over = True
            if faults:
                return print(f"Somebody who {state} says {message}: {faults[0]}")
            if is_over or chance.random() < 0.01:
                line.end()
                line = await begin(state)
        line.end()
    world = realm.world
    kept = "".join(ledger.write(world.accounts, world.guilds, world.described_guilds))
    assert "".join(ledger.write(*ledger.read(kept.encode(), []))) == kept, "another realm would have something else"
    return None


def main(folder, seed=os.environ.get("KY_SEED") or random.randrange(10 ** 6), times=TIMES):
    print(f"Seed {seed}", flush=True)
    warnings.simplefilter("ignore")     # of deeds that don't begin any more when a line ends
    clock, crowd = Clock(), Crowd(folder, seed)
    random.seed(int(seed))
    with contextlib.ExitStack() as stack:
        for name in "monotonic", "time":
            stack.enter_context(unittest.mock.patch(f"time.{name}", lambda: clock.now))
        stack.enter_context(unittest.mock.patch("log.tell_fault", crowd.note_fault))
        loop = asyncio.SelectorEventLoop(clock)
        loop.set_task_factory(crowd.make_task)
        loop.set_exception_handler(lambda _, context: "handle" in context and crowd.note_fault(context["exception"]))
        loop.run_until_complete(try_all(Path(folder), random.Random(int(seed)), int(times), crowd.faults))
    return bool(crowd.faults)


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))
