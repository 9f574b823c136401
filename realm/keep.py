"""Keeps what players have made of their accounts and guilds, from one start of the realm to the next."""

import copy
import fcntl
import itertools
import os
import pickle
import time

from words import FriendStatus


def warn(text):
    """In the log, from which ./play shows it to the player."""
    print(f'Beware: {text}', flush=True)


class Keeper:
    def __init__(self, world, path):
        """Only one realm at a time does so at a path."""
        self.world, self.path = world, path
        path.parent.mkdir(parents=True, exist_ok=True)
        self.lock = open(path.with_suffix('.lock'), 'w')
        try:
            fcntl.flock(self.lock, fcntl.LOCK_EX | fcntl.LOCK_NB)
        except BlockingIOError:
            self.path = None
            warn('Another realm runs, and keeps what its players have. This one forgets it.')
        else:
            if path.exists():
                self.load()

    def load(self):
        new = copy.deepcopy((self.world.accounts, self.world.guilds))
        try:
            self.take_over(*pickle.loads(self.path.read_bytes()))
        except Exception as reason:         # of a newer realm, say: anything can be wrong with it
            self.world.accounts, self.world.guilds = new
            aside = self.path.rename(self.find_place_aside())
            warn(f'What players had can\'t be read, so all begin anew. It is kept in {aside}. The reason: {reason!r}')

    def take_over(self, accounts, guilds, described):
        """What the world's file says anew of an account or a guild counts; all else is as players have left it."""
        self.renew(accounts)
        former = {account.described.get('name', account.name): account for account in accounts}
        for account in self.world.accounts:
            if known := former.pop(account.name, None):
                self.recall(account, known)
        self.world.accounts += former.values()
        self.recall_guilds(guilds, described)

    @staticmethod
    def renew(accounts):
        """Older files have the cells of maps once for each player, which would be saved slowly, and heroes in no order."""
        share = {}.setdefault
        for character in (character for account in accounts for character in account.characters):
            character.seen = {map: {share(cell, cell) for cell in cells} for map, cells in character.seen.items()}
            character.company = [*character.company]

    @staticmethod
    def recall(account, known):
        """A character that has been played stays as it is, whatever the file says of it now."""
        now, before = account.described, known.described
        changed = {name for name in now.keys() | before.keys() if now.get(name) != before.get(name)} | {'described'}
        if 'password' in changed:           # which belongs to the name
            changed |= {'name', 'credential'}
        described = zip(account.characters, now.get('character', ()))
        newer = [character for character, values in described if values not in before.get('character', ())]
        vars(account).update({name: value for name, value in vars(known).items() if name not in changed})
        for character in newer:
            former = account.find(character.name)
            if not former and any(values['name'] == character.name for values in before.get('character', ())):
                continue            # whom the player has renamed or deleted since
            if former and (former.seen or former.name in account.mercenaries.values()):
                print(f'{former.name} has been played, so what the world\'s file says of them now does not count', flush=True)
                continue
            if former:
                account.delete(former)
            account.characters.append(character)

    def recall_guilds(self, guilds, described):
        """With their members. What the file says anew of one counts unless players have changed the same; one of which it says nothing
        any more is gone."""
        before, now = ({guild.name: guild for guild in guilds} for guilds in (self.world.make_former_guilds(described), self.world.guilds))
        kept = [guild for guild in guilds if guild.name in now or guild.name not in before]
        for guild in kept:
            if guild.name in before and guild.name in now:
                former = vars(before[guild.name])
                vars(guild).update({name: value for name, value in vars(now[guild.name]).items()
                                    if vars(guild).get(name) == former[name] != value})
        names = before.keys() | {guild.name for guild in kept}
        self.world.guilds = [guild for guild in self.world.guilds if guild.name not in names]
        for guild in kept:
            guild.allies[:] = [ally for ally in guild.allies if ally in kept]
            guild.asked = [ally for ally in guild.asked if ally in kept]
            for name in guild.members:
                self.world.leave_guild(name)
        self.world.guilds += kept

    def find_place_aside(self):
        """Where nothing is yet."""
        places = (self.path.with_name(f'{self.path.name}.unreadable-{number}') for number in itertools.count(1))
        return next(place for place in places if not place.exists())

    def save(self):
        """At every moment there is a whole file."""
        if not self.path:
            return
        for client in self.world.clients:       # who may end with the realm; those who hide were last seen before
            if client.character and client.status != FriendStatus.OFFLINE:
                client.character.left_at = int(time.time())
        new = self.path.with_suffix('.new')
        try:
            with open(new, 'wb') as file:
                pickle.dump((self.world.accounts, self.world.guilds, self.world.described_guilds), file)
                file.flush()
                os.fsync(file.fileno())
            os.replace(new, self.path)
        except Exception as reason:         # a full disk, say: everybody plays on, and the next time it may work
            warn(f'What players have now is not kept: {reason!r}')


class Kept:
    """What a newer realm knows besides is as it is for somebody new."""
    NEW = ()            # the fields that one is made of
    FRESH = ()          # those that aren't kept

    def __getstate__(self):
        return {name: value for name, value in vars(self).items() if name not in self.FRESH}

    def __setstate__(self, state):
        self.__init__(*(state[name] for name in self.NEW))
        vars(self).update(state)
