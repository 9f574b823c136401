"""What skills look like: the columns of the table of skills that data/skill-looks.txt tells. The realm reads them, too."""
import re

# Where each of a skill's effects shows itself, by its place in the column. Clients show the first by themselves, as soon as the
# skill begins; servers tell of the others, when they come.
USER, MARK, GROUND, FLIGHT = range(4)
# Movements of people, as tools/models numbers them.
MOVEMENTS = {"-": 0, "lunge": 0x3A000001, "sweep": 0x3A000002, "smash": 0x3A000003, "flurry": 0x3A000004, "lay": 0x3A000005,
             "shout": 0x3A000006, "raise": 0x3A000007, "hurl": 0x3160244C}
ATTACK = 14
STREAKS, USUAL_STREAK = {"fire": 5, "storm": 7, "dream": 7, "shadow": 7}, 6      # rows of Streak.txt


class BadLooks(Exception):
    pass


def read_texts(path):
    return {int(number): text for number, text in
            re.findall(r"^(\d+)\t(?:[A-Z][A-Z0-9_]*\t)?(.*)$", path.read_text("utf-8"), re.MULTILINE)}


class Looks:
    def __init__(self, data, effects):
        """effects: the number of each, by its file."""
        self.lines = {"element": [], "type": [], "deed": [], "skill": []}
        path = data / "skill-looks.txt"
        for number, line in enumerate(path.read_text("utf-8").splitlines(), 1):
            kind, *rest = re.sub(r"\s*#.*", "", line).strip().split(None, 1) or [""]
            if kind and (kind not in self.lines or not rest):
                raise BadLooks(f"{path}:{number}: {line} isn't understood")
            if kind:
                words = {"element": 1, "type": 5, "deed": 4, "skill": 6}[kind]
                self.lines[kind].append((number, rest[0].split(None, words)))
        self.path, self.effects = path, {}
        spells = (data / "models/Spells.txt").read_text("utf-8")
        elements = re.findall(r"^inks +(\S+)", spells, re.MULTILINE)
        for family, file in re.findall(r"^family +(\S+) +(\d+)", spells, re.MULTILINE):
            for place, element in enumerate(elements):
                self.effects[family, element] = effects.get(int(file) + place)

    def effect(self, family, element, number):
        if family == "-":
            return None
        if not self.effects.get((family, element)):
            raise BadLooks(f"{self.path}:{number}: there is no effect {family} {element}")
        return self.effects[family, element]

    def element(self, tip, attribute, profession):
        for place in (lambda words: words.lower() in tip if words[0].islower() else False,
                      lambda words: words == attribute, lambda words: words == profession, lambda words: words == "any"):
            for _, (name, words) in self.lines["element"]:
                if any(place(word.strip()) for word in words.split(";")):
                    return name
        raise BadLooks(f"{self.path}: nothing is told of {attribute} and {profession}")

    def look(self, name, tip, kind, activation, attribute, profession):
        """The numbers of the skill's four effects, its movement and what its weapon leaves in the air; None for what is none."""
        for number, (element, user, mark, ground, flight, movement, skill) in self.lines["skill"]:
            if skill == name:
                break
        else:
            tip = tip.lower()
            element = self.element(tip, attribute, profession)
            number, user, movement = 0, "-", "-"
            for number, (one, user, movement, seconds, long_user, long_movement) in self.lines["type"]:
                if int(one) == kind:
                    if activation >= float(seconds):
                        user, movement = long_user, long_movement
                    break
            else:
                return None
            for number, (mark, ground, flight, strike, words) in self.lines["deed"]:
                if any(word.strip() in tip for word in words.split(";")):
                    break
            else:
                raise BadLooks(f"{self.path}: no deed fits {name}: {tip}")
            movement = strike if kind == ATTACK else movement
        if movement not in MOVEMENTS:
            raise BadLooks(f"{self.path}:{number}: there is no movement {movement}")
        streak = STREAKS.get(element, USUAL_STREAK) if kind == ATTACK else 0
        return [self.effect(one, element, number) for one in (user, mark, ground, flight)], MOVEMENTS[movement], streak


def give_looks(data, tables):
    """Fills in what the table of skills leaves to this."""
    texts = read_texts(data / "texts/en.txt")
    effects = {int(cells["file"]): row for row, (cells, _) in tables["Effect"].given.items()}
    looks = Looks(data, effects)

    def name(table, row):
        cells, _ = tables[table].given.get(int(row), ({}, 0))
        return texts.get(int(cells.get("name", 0)), "")

    named = [cells for cells, _ in tables["Skill"].given.values() if "name" in cells]
    names = {texts[int(cells["name"])] for cells in named}
    for number, line in looks.lines["skill"]:
        if line[-1] not in names:
            raise BadLooks(f"{looks.path}:{number}: no skill is called {line[-1]}")
    for cells in named:
        look = looks.look(texts[int(cells["name"])], texts[int(cells["description"])], int(cells.get("type", 0)),
                          float(cells.get("activation", 0)), name("Attrib", cells.get("attribute", -1)),
                          name("Profession", cells.get("profession", 0)))
        if look:
            shown, movement, streak = look
            cells.setdefault("effects", ",".join("none" if effect is None else str(effect) for effect in shown))
            cells.setdefault("visualKeys", f"{movement:#x}")
            cells.setdefault("code3", str(streak))


class Look:
    """The numbers of a skill's effects; 0 for those that it doesn't have."""

    def __init__(self, user, mark, ground, flight):
        self.user, self.mark, self.ground, self.flight = user, mark, ground, flight


def read_looks(data):
    """The look of each skill, by its number."""
    from tables import Table

    tables = {name: Table(data / f"tables/{name}.txt") for name in ("Attrib", "Effect", "Profession", "Skill")}
    give_looks(data, tables)
    return {skill: Look(*(int(effect) if effect != "none" else 0 for effect in cells["effects"].split(",")))
            for skill, (cells, _) in tables["Skill"].given.items() if "effects" in cells}
