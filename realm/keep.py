"""Keeps what players have made of their accounts and guilds, from one start of the realm to the next."""

import asyncio
import contextlib
import fcntl
import gc
import itertools
import json
import os
import signal
import time
from pathlib import Path

import ledger
from words import FriendStatus


AFTER_STANDARD = 3              # the first file that a process opens by itself
IS_KEPT, IS_NOT_KEPT, HAS_FAILED = range(3)         # how a copy of the realm ends
LETS_IN = {'banned': 0, 'card': False, 'confirmed': True}        # what an account is unless the world's file says otherwise


def warn(text):
    """In the log, from which ./play shows it to the player."""
    print(f'Beware: {text}', flush=True)


def open_private(path, flags):
    """Or fails, where it is a pipe that nobody reads."""
    return os.open(path, flags | os.O_NONBLOCK, 0o600)


class Keeper:
    def __init__(self, world, path):
        """Only one realm at a time does so at a path. What stands there is nobody else's business: it logs players in."""
        path = path.resolve(strict=path.is_symlink())       # to another disk, say, without which the realm doesn't start
        self.world, self.path, self.new, self.is_kept = world, path, path.with_name(f'{path.name}.new'), True
        path.parent.mkdir(parents=True, exist_ok=True)
        self.lock_path = path.with_name(f'{path.name}.lock')
        for file in path, self.new, self.lock_path, *path.parent.glob(f'{path.name}.unreadable-*'):
            with contextlib.suppress(OSError):          # most aren't there
                file.chmod(0o600)
        self.await_copy()                   # which has its realm's lock, too, until it has closed what it doesn't need
        try:
            self.lock = self.take_lock('w')
        except BlockingIOError:
            self.path = self.lock = None
            warn('Another realm runs, and keeps what its players have. This one forgets it.')
        else:
            self.await_copy()               # of a realm that has ended since
            if path.exists():
                if not path.is_file():          # of a pipe, the realm would wait for the end
                    raise OSError(f'{path} is no file, so what players have can not be kept there')
                self.load()

    def take_lock(self, mode):
        lock = open(self.lock_path, mode, opener=open_private)
        fcntl.flock(lock, fcntl.LOCK_EX | fcntl.LOCK_NB)
        return lock

    def await_copy(self):
        """Of a realm that was killed while it saved: soon it has written what players had then."""
        with contextlib.suppress(OSError), open(self.new, opener=open_private) as file:
            fcntl.flock(file, fcntl.LOCK_EX)

    def load(self):
        text, strays = self.path.read_bytes(), []       # or else the realm doesn't start: what a disk or another owner withholds is there
        gc.disable()                        # it would look through all that has been read so far, again and again
        try:
            self.take_over(*ledger.read(text, strays))
        except json.JSONDecodeError as reason:
            self.tell_mistyped(reason.doc[:reason.pos], reason.msg)
        except UnicodeDecodeError as reason:
            self.tell_mistyped(reason.object[:reason.start].decode(errors='replace'), 'no UTF-8')
        except ledger.Mistyped as reason:
            self.refuse(f'at {reason}')
        except Exception as reason:         # of a newer realm, say: anything can be wrong with it
            self.world.begin_anew()
            aside = self.path.rename(self.find_place_aside())
            warn(f'What players had can\'t be read, so all begin anew. It is kept in {aside}. The reason: {reason!r}')
        else:
            self.leave_out(strays, text)
        finally:
            gc.freeze()                     # most of it stays as long as the realm, which would stand still for each look through it
            gc.enable()

    def tell_mistyped(self, sound, reason):
        """Whoever has forgotten a comma mends it: nobody begins anew for that."""
        line, last = sound.rstrip().count('\n') + 1, sound.rstrip()[-30:]
        self.refuse(f'in line {line}, behind "{last}": {reason}')

    def refuse(self, where):
        raise SystemExit(f'{self.path} is mistyped {where}. Mend it, or move it away: then all begin anew')

    def leave_out(self, strays, text):
        """Who plays on keeps the file, so there is a copy for whoever mends the rest."""
        if strays:
            aside = self.find_place_aside()
            try:
                os.link(self.path, aside)           # needs no room, and the next file takes only the other one's place
            except OSError:                         # not on every disk
                with open(aside, 'xb', opener=open_private) as file:
                    file.write(text)
            for stray in strays:
                warn(f'This can\'t be read, so it is left out. It is kept in {aside}: {stray}')

    def take_over(self, accounts, guilds, described):
        """What the world's file says anew of an account or a guild counts; all else is as players have left it. The file speaks of an
        account by the name that it had there, whatever its player calls it now, or else of one that a player has made."""
        first = accounts[::-1]          # of two with one name, as former realms let them be, that is whom players find
        known = {account.described['name'].lower(): account for account in first if account.described}
        self.names = {account.name.lower(): account for account in first}
        self.people = {character.name.lower(): (account, character) for account in accounts for character in account.characters}
        kept = []
        for new in self.world.accounts:
            former, other = known.pop(new.name.lower(), None), self.names.get(new.name.lower())
            if not former and other and other.described:
                warn(f'{new.name} is what a player calls another account, so that of the world\'s file is left out')
                continue
            former = former or other
            if former:
                self.recall(former, new)
            else:
                new.characters = [character for character in new.characters if self.is_free(character)]
            kept.append(former or new)
        for account in known.values():          # of which the file says nothing any more
            vars(account).update({name: value for name, value in LETS_IN.items() if name in account.described})
            account.described = {name: value for name, value in account.described.items() if name not in LETS_IN}
        self.world.accounts = kept + [account for account in accounts if account not in kept]
        self.recall_guilds(guilds, described)

    def is_free(self, character):
        """Its name. Whoever was never played gives it away when the file has them elsewhere now."""
        account, former = self.people.get(character.name.lower(), (None, None))
        if former and not self.is_played(account, former) and not self.is_described(account, former):
            others = [values for values in account.described.get('character', ()) if values.get('name') != former.described]
            account.described = account.described | {'character': others}       # or else it would count as deleted by the player
            account.delete(former)
            del self.people[former.name.lower()]
        is_free = character.name.lower() not in self.people
        if not is_free:
            warn(f'A player has a character called {character.name}, so that of the world\'s file is left out')
        return is_free

    @staticmethod
    def is_played(account, character):
        return bool(character.seen) or character.name != character.described or character.name in account.mercenaries.values()

    def is_described(self, account, character):
        """Still in the same account."""
        name = account.described['name'].lower()
        return any(values['name'].lower() == name and any(each.get('name') == character.described for each in values.get('character', ()))
                   for values in self.world.described_accounts)

    def recall(self, account, new):
        """A character that has been played stays as it is, whatever the file says of it now."""
        now, before = new.described, account.described
        changed = {name for name in now.keys() | before.keys() if now.get(name) != before.get(name)} | {'described'}
        if 'password' in changed:           # which belongs to the name
            if self.names.get(new.name.lower(), account) is account:
                if account.name.lower() != new.name.lower():
                    warn(f'{account.name} is called {new.name} again, with the new password of the world\'s file')
                changed |= {'name', 'credential'}
                self.names[new.name.lower()] = account
            else:
                warn(f'{new.name} is another account now, so {account.name} keeps its password')
        vars(account).update({name: value for name, value in vars(new).items() if name in changed})
        described = before.get('character', ())
        for character, values in zip(new.characters, now.get('character', ())):
            former = next((each for each in account.characters if each.described == character.name), None)
            if values in described or not former and any(each['name'] == character.name for each in described):
                continue            # nothing new, or the player has deleted that one since
            if former and self.is_played(account, former):
                print(f'{former.name} has been played, so what the world\'s file says of them now does not count', flush=True)
                continue
            if former:
                account.delete(former)
                del self.people[former.name.lower()]
            if self.is_free(character):
                account.characters.append(character)

    def recall_guilds(self, guilds, described):
        """With their members. What the file says anew of one counts unless players have changed the same; one of which it says nothing
        any more is gone, unless players have joined it. Small letters or not, a name is the same one."""
        before, now = ({guild.name.lower(): guild for guild in guilds}
                       for guilds in (self.world.make_former_guilds(described), self.world.guilds))
        for guild in guilds:
            known = guild.described.lower()
            if known and known not in now and guild.members.keys() - before[known].members:
                warn(f'Players have joined {guild.name}, so it stays, though the world\'s file says nothing of it any more')
                guild.described = ''        # as if they had founded it
        kept = [guild for guild in guilds if not guild.described or guild.described.lower() in now]
        homes = {name: guild for guild in reversed(kept) for name in guild.members}
        for guild in guilds:
            if guild not in kept:
                warn(f'The guild {guild.name} is gone, as the world\'s file says nothing of it any more')
            elif guild.described:
                former = vars(before[guild.described.lower()])
                vars(guild).update({name: value for name, value in vars(now[guild.described.lower()]).items()
                                    if vars(guild).get(name) == former[name] != value})
            elif guild.name.lower() in now.keys() - before.keys():
                warn(f'Players have founded {guild.name}, so that of the world\'s file is left out')
        names = before.keys() | {guild.name.lower() for guild in kept}
        self.world.guilds = [guild for guild in self.world.guilds if guild.name.lower() not in names]
        for guild in kept:
            guild.allies[:] = [ally for ally in guild.allies if ally in kept]
            guild.asked = [ally for ally in guild.asked if ally in kept]
        self.world.guilds += kept
        for name, guild in homes.items():
            if name in guild.members:       # whatever others the file now says
                self.world.leave_guilds(name, besides=guild)

    def find_place_aside(self):
        """Where nothing is yet."""
        places = (self.path.with_name(f'{self.path.name}.unreadable-{number}') for number in itertools.count(1))
        return next(place for place in places if not place.exists())

    def follow_lock(self):
        """Somebody may have moved the files, or their folder, while everybody plays: into the trash, say. Where they were deleted, another
        realm may have begun since, whose players would lose all."""
        if not os.fstat(self.lock.fileno()).st_nlink:
            if self.lock_path.exists():
                raise OSError(f'the files were deleted, and {self.path} belongs to another realm now')
            with contextlib.suppress(OSError):      # with what is around it, as somebody who wants nothing of all that may have done
                self.path.parent.mkdir()
            deleted, self.lock = self.lock, self.take_lock('x')
            return deleted.close()
        lock = Path(f'/proc/self/fd/{self.lock.fileno()}')
        with contextlib.suppress(OSError):          # this system doesn't say where it is
            place = lock.readlink()
            if place != self.lock_path and place.samefile(lock):
                self.lock_path = place
                self.path, self.new = place.with_name(self.path.name), place.with_name(self.new.name)
                warn(f'Somebody has moved the files of what players have. From now on it is kept in {self.path}')

    def begin_file(self):
        """Which is locked until it has taken the former one's place."""
        self.follow_lock()
        self.new.unlink(missing_ok=True)
        file = open(self.new, 'w', opener=open_private)
        fcntl.flock(file, fcntl.LOCK_EX)
        return file

    def save(self, is_last=False, file=None):
        """At every moment there is a whole file. Where there is no room for another one, everybody plays on, and the next time it
        may work."""
        if not self.path:
            return
        for client in self.world.clients:       # who may end with the realm; those who hide were last seen before
            if client.character and client.status != FriendStatus.OFFLINE:
                client.character.left_at = int(time.time())
        try:
            with file or self.begin_file() as file:
                file.writelines(ledger.write(self.world.accounts, self.world.guilds, self.world.described_guilds))
                file.flush()
                os.fsync(file.fileno())
                os.replace(self.new, self.path)
        except Exception as reason:
            with contextlib.suppress(OSError):
                if file:                    # else it is another realm's, perhaps
                    self.new.unlink()       # others need what room there is
            if self.is_kept or is_last:
                warn(f'What players have now is not kept: {reason!r}')
            self.is_kept = False
        else:
            if not self.is_kept:
                print('What players have is kept again', flush=True)
            self.is_kept = True

    async def save_aside(self):
        """The same while everybody plays on: a copy of the realm writes what they have at this moment, however long that takes."""
        if not self.path:
            return None
        signal.signal(signal.SIGCHLD, signal.SIG_DFL)       # if whoever started the realm ignores it, nobody hears how the copy ends
        try:
            with self.begin_file() as file:         # the copy has it, too, and its lock, also if the realm is killed
                copy = os.fork()
                if not copy:
                    self.save_as_copy(file)
        except OSError:         # there is no room for one
            return self.save()
        while not (ended := os.waitpid(copy, os.WNOHANG))[0]:
            await asyncio.sleep(0.05)
        code = os.waitstatus_to_exitcode(ended[1])
        if code not in (IS_KEPT, IS_NOT_KEPT):      # the system may have killed it for its memory
            return self.save()
        self.is_kept = code == IS_KEPT

    def save_as_copy(self, file):
        """Without the realm's lines: players hear that one has ended when nobody has it any more."""
        code = HAS_FAILED
        try:
            gc.disable()        # old things would close files that have the numbers of theirs now
            signal.set_wakeup_fd(-1)
            os.closerange(AFTER_STANDARD, file.fileno())
            os.closerange(file.fileno() + 1, os.sysconf('SC_OPEN_MAX'))
            self.save(file=file)
            code = IS_KEPT if self.is_kept else IS_NOT_KEPT
        finally:
            os._exit(code)
