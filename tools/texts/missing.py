#!/usr/bin/env python3
"""What a language lacks, in data/texts.

    missing.py                  how many texts each language lacks, and how many are too long
    missing.py fr               the same for each part of en.txt
    missing.py fr WORD...       the missing texts themselves, as they stand in en.txt: of parts whose title has the word,
                                of "named" texts, or of all; "new" are those whose English changed after the translation
    missing.py fr long          texts that may not fit where they are shown

A text is missing when English has words there and the language has no line, even if that would say the same. Parts of
en.txt with "the same in all languages" in their title need none.
A text may be too long when it takes much more room than in English and in German, which are known to fit. Sentences
take another line, and the texts that scripts and tables show have room: so both are left out.
"""
import re
import signal
import subprocess
import sys
import unicodedata
from pathlib import Path

TEXTS = Path(__file__).resolve().parents[2] / "data/texts"
LINE = re.compile(r"(\d+)(?:-(\d+))?\t(?:([A-Z][A-Z0-9_]*)\t)?(.*)")
TITLE = re.compile(r"# -+ (.*) -+$")
NOT_SHOWN = re.compile(r"%(?:num|str)\d%|\[[^]]*\]|<[^>]*>|\\n")     # but filled in, or resolved
SPARE, SPARE_PART = 3, 1.3      # letters that any room has left, and how much of its length it may grow


def read(language):
    return parse((TEXTS / f"{language}.txt").read_text("utf-8"))


def parse(file):
    """The texts by their numbers, each with its name and the title of its part."""
    texts, title = {}, ""
    for line in file.splitlines():
        if found := TITLE.match(line):
            title = found[1]
        elif found := LINE.fullmatch(line):
            for number in range(int(found[1]), int(found[2] or found[1]) + 1):
                texts[number] = found[4], found[3], title
    return texts


def width(text):
    """In letters; those of Chinese, Japanese and Korean are twice as wide."""
    return sum(2 if unicodedata.east_asian_width(c) in "WF" else 1 for c in NOT_SHOWN.sub("", text))


def has_words(text):
    return re.search(r"[^\W\d_]{2}", NOT_SHOWN.sub("", text))


def is_long(own, *others):
    return not re.search(r"[.!?。！？]", others[0]) and width(own) > max(map(width, others)) * SPARE_PART + SPARE


def changed_since(language, english):
    """Texts whose English said something else when the language's own line was last touched, by the history of the files."""
    def git(*arguments):
        return subprocess.run(["git", *arguments], cwd=TEXTS, check=True, capture_output=True, encoding="utf-8").stdout

    then, changed = {}, set()
    for commit, line in re.findall(r"^([0-9a-f]{40}) .*\n(?:[a-z].*\n)*\t(.*)$", git("blame", "--line-porcelain", f"{language}.txt"),
                                   re.MULTILINE):
        if (found := LINE.fullmatch(line)) and int(commit, 16):     # 0 is not committed yet
            if commit not in then:
                then[commit] = parse(git("show", f"{commit}:./en.txt"))
            number = int(found[1])
            if number in english and then[commit].get(number, (english[number],))[0] != english[number]:
                changed.add(number)
    return changed


def main():
    signal.signal(signal.SIGPIPE, signal.SIG_DFL)       # for those who read only the first lines
    wanted = sys.argv[1:]
    if wanted and not re.fullmatch(r"[a-z]{2}(-\w+)?", wanted[0]):
        print(__doc__.strip(), file=sys.stderr)
        return 2
    english, german = read("en"), read("de")
    needed = {number: text for number, (text, _, title) in english.items()
              if has_words(text) and "the same in all languages" not in title}
    for language in wanted[:1] or sorted(path.stem for path in TEXTS.glob("*.txt") if path.stem != "en"):
        own = read(language)
        missing = [number for number in needed if number not in own]
        long = [number for number in needed if number in own and english[number][1] and
                is_long(own[number][0], needed[number], german.get(number, ("",))[0])]
        if not wanted:
            print(f"{language:8} {len(missing):5} of {len(needed)} missing {len(long):5} long")
    if len(wanted) == 1:
        for title in dict.fromkeys(english[number][2] for number in needed):
            of_part = [number for number in needed if english[number][2] == title]
            lacks = sum(number in missing for number in of_part)
            print(f"{lacks:5} of {len(of_part):5}  {title}")
        print(f"{len(missing):5} of {len(needed):5}  all; named: {sum(bool(english[number][1]) for number in missing)}; "
              f"long: {len(long)}")
    for word in wanted[1:]:
        if word == "long":
            print(*(f"{number}\t{own[number][0]}\t{needed[number]}" for number in long), sep="\n")
            continue
        chosen = changed_since(language, needed) if word == "new" else {
            number for number in missing
            if word == "all" or word == "named" and english[number][1] or word.lower() in english[number][2].lower()}
        print(*(f"{number}\t{needed[number]}" for number in needed if number in chosen), sep="\n")
    return 0


if __name__ == "__main__":
    sys.exit(main())
