"""What the realm says, in a log that stays small whatever strangers do."""

import contextlib
import fcntl
import os
import stat
import time
import traceback
from collections import Counter

MOST_SIZE = 64 << 20        # bytes of its file: then the older half goes
MOST_WAITING = 64 << 10     # bytes that a terminal which stands still gets later
MOST_ALIKE = 1000           # lines of a kind because of one address, until they are summed up

told = Counter()            # lines since the last sum, by whose they are and their kind
left_out = {}               # the last one of those that the log doesn't have, in the same way
faults = set()              # of the realm, that it has


class Log:
    """Everybody plays on when it can't be written, as its disk is full or its terminal closed."""
    def __init__(self, file):
        self.file = file
        self.line = ''
        self.waiting = b''
        with contextlib.suppress(OSError):      # the terminal is another user's, say
            self.open_anew(file.fileno())

    @staticmethod
    def open_anew(number):
        """Nobody waits for a terminal that stands still, as its user looks back in it, or for a pipe: then lines are lost. It is opened
        once more for that, or whoever else writes there would lose theirs, too. Of a file, what is new stands at its end, also after
        another program has emptied it."""
        kind = os.fstat(number).st_mode
        if stat.S_ISREG(kind):
            fcntl.fcntl(number, fcntl.F_SETFL, fcntl.fcntl(number, fcntl.F_GETFL) | os.O_APPEND)
        if stat.S_ISCHR(kind) or stat.S_ISFIFO(kind):
            own = os.open(f'/proc/self/fd/{number}', os.O_WRONLY | os.O_NOCTTY | os.O_NONBLOCK)
            os.dup2(own, number)
            os.close(own)

    def write(self, text):
        """Lines are written whole, or lost whole."""
        lines, end, self.line = (self.line + text).rpartition('\n')
        if end and len(self.waiting) < MOST_WAITING:
            self.waiting += (lines + end).encode(errors='backslashreplace')
        self.flush()

    def flush(self):
        with contextlib.suppress(OSError):
            if self.waiting:
                self.waiting = self.waiting[os.write(self.file.fileno(), self.waiting):]
                if os.fstat(self.file.fileno()).st_size > MOST_SIZE:
                    self.shorten()

    def shorten(self):
        file, newer = self.file.fileno(), b''
        with contextlib.suppress(OSError), open(f'/proc/self/fd/{file}', 'rb') as written:      # one may only write it, perhaps
            written.seek(-MOST_SIZE // 2, os.SEEK_END)
            newer = written.read()
        os.ftruncate(file, 0)
        self.file.buffer.write(newer[newer.find(b'\n') + 1:])
        self.file.flush()


def say(text):
    print(time.strftime('%H:%M:%S'), text, flush=True)


def tell(whose, kind, text):
    told[whose, kind] += 1
    if told[whose, kind] > MOST_ALIKE:
        left_out[whose, kind] = text
    else:
        say(text)


def sum_up():
    """What has been left out since the last time."""
    for (whose, kind), text in left_out.items():
        say(f'{whose}: {told[whose, kind] - MOST_ALIKE} more lines such as "{text}"')
    told.clear()
    left_out.clear()


def tell_fault(fault):
    """Each once, however often somebody causes it."""
    *_, place = [None, *((frame.f_code, line) for frame, line in traceback.walk_tb(fault.__traceback__))]
    if (type(fault), place) not in faults:
        faults.add((type(fault), place))
        traceback.print_exception(fault)


def tell_of_task(loop, context):
    """What goes wrong where nobody waits for it."""
    if fault := context.get('exception'):
        tell_fault(fault)
    else:
        tell('The realm', context['message'], context['message'])
