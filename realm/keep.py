"""Keeps what players have made of their accounts and guilds, from one start of the realm to the next."""

import fcntl
import os
import pickle


class Keeper:
    def __init__(self, world, path):
        """Only one realm at a time does so at a path."""
        self.world, self.path = world, path
        self.lock = open(path.with_suffix('.lock'), 'w')
        try:
            fcntl.flock(self.lock, fcntl.LOCK_EX | fcntl.LOCK_NB)
        except BlockingIOError:
            self.path = None
            print('Another realm runs, and keeps what its players have. This one forgets it.', flush=True)
        else:
            if path.exists():
                self.load()

    def load(self):
        """What the world's file says anew of an account counts; the characters that players have made stay with it."""
        try:
            accounts, guilds, described = pickle.loads(self.path.read_bytes())
        except Exception as reason:         # of an older realm, say: anything can be wrong with it
            former = self.path.rename(self.path.with_suffix('.old'))
            return print(f'What players had is in {former}, as it can\'t be read: {reason!r}', flush=True)
        former = {account.described.get('name', account.name): account for account in accounts}
        for account in self.world.accounts:
            if known := former.pop(account.name, None):
                if known.described == account.described:
                    vars(account).update(vars(known))
                else:
                    account.characters += [character for character in known.characters if not account.find(character.name)]
        self.world.accounts += former.values()
        if described == self.world.described_guilds:
            self.world.guilds = guilds
        for account in self.world.accounts:
            if account.find(account.played):
                print(f'{account.name} played {account.played} last', flush=True)

    def save(self):
        """At every moment there is a whole file."""
        if not self.path:
            return
        new = self.path.with_suffix('.new')
        try:
            new.write_bytes(pickle.dumps((self.world.accounts, self.world.guilds, self.world.described_guilds)))
            os.replace(new, self.path)
        except OSError as reason:           # a full disk, say: everybody plays on, and the next time it may work
            print(f'What players have now is not kept: {reason}', flush=True)


class Kept:
    """What a newer realm knows besides is as it is for somebody new."""
    NEW = ()            # the fields that one is made of
    FRESH = ()          # those that aren't kept

    def __getstate__(self):
        return {name: value for name, value in vars(self).items() if name not in self.FRESH}

    def __setstate__(self, state):
        self.__init__(*(state[name] for name in self.NEW))
        vars(self).update(state)
