"""tools/forms finds the mistakes that the client would pass over."""

import subprocess
import sys
import tempfile
from pathlib import Path

GOOD = '[Good]\nDefSize = 100, 100\nA = 1, 2, 3, 4, R\n'
CASES = {
    GOOD: '',
    GOOD + '[GOOD]\n': 'b.txt:4: a second form GOOD',
    GOOD + 'a = 1, 2, 3, 4\n': 'b.txt:4: a second child a',
    GOOD + 'B = 1, 90, 3, 11, TL\n': "b.txt:4: B doesn't fit",
    'A = 1\n': 'b.txt:1: neither a form nor a child of one',
    '[Bad]\nA = 1, 2, 3, 4, R\n': "requires a non-zero 'DefSize' width",
    '[Bad]\nA = 1, 2, 70000, 4, TL\n': 'out of range',
}

for text, complaint in CASES.items():
    with tempfile.TemporaryDirectory() as folder:
        (Path(folder) / 'a.txt').write_text('[Other]\nA = 1, 2, 3, 4, TL\n')
        (Path(folder) / 'b.txt').write_text(text)
        run = subprocess.run([sys.argv[1], folder], capture_output=True, text=True)
        assert run.returncode == bool(complaint) and complaint in run.stderr, (text, run)
        assert complaint or not run.stderr, run.stderr
