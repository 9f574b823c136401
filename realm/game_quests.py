"""Talks with people, their quests, and what they do for whoever asks. All of it stands in people.toml."""

import tomllib
from dataclasses import dataclass
from pathlib import Path

import coded
from connection import answers, command, expect
from game_talk import PIECE
from inventory import KINDS
from person import GREETING, Person
from place import PLANE
from shared import by_id, read_table
from texts import (TEXT_ARENA_ISLAND, TEXT_BATTLES, TEXT_EMPTY, TEXT_HAS_FIRST_TASK, TEXT_HAS_TASK, TEXT_HAS_WANTED_THING,
                   TEXT_HEROES_COME_ALONG, TEXT_NEEDED_ELSEWHERE, TEXT_NEEDED_IN_SAME_CHAPTER, TEXT_PARTY_ENTER,
                   TEXT_QUESTS_ARE_DONE, TEXT_RECEIVE_ALL, TEXT_RECEIVE_GOLD_TOO, TEXT_STAR_SHOWS_WAY, TEXT_WELCOME,
                   TEXT_WELCOME_TO_BATTLES)
from wire import pack_bits
from words import AgentEventKind as Event, AnswerKind, FixedAnswer, ObjectiveTextFlags, QuestFlags

OFFERS, ENDS, ASKS = 0x1000, 0x2000, 0x4000     # answers that take a quest or end it, or ask for a favour, with its number
EXCLAMATION = 0
GREETING_SECONDS = 300      # or until there is other news
NOWHERE = (float('inf'), float('inf'), 0)


def shorten(text, most):
    """To whole sentences where one fits, else to whole words."""
    if len(text) <= most:
        return text
    end = max(text.rfind(mark, 0, most + 1) for mark in ('. ', '! ', '? '))
    return text[:end + 1] if end > 0 else text[:most].rpartition(' ')[0] + '…'


@dataclass
class Quest:
    id: int
    name: int
    summary: int
    giver: str
    ends_with: str
    offer: str
    taken: str
    done: str
    at: tuple
    map: int = 1
    after: int = 0
    wants: str = ''
    experience: int = 0
    gold: int = 0
    skill_points: int = 0
    sends: tuple = ()


@dataclass
class Favour:
    who: str
    says: str
    answer: str
    does: str


PEOPLE = tomllib.loads(Path(__file__).with_name('people.toml').read_text())
QUESTS = by_id(Quest(**values) for values in PEOPLE['quest'])
FAVOURS = [Favour(**values) for values in PEOPLE['favour']]


class Quests(Person):
    speaker = None              # the person who speaks with the player
    offered = ()                # answers that this person waits for
    signs = frozenset()         # the agents that have one over their heads
    provided = frozenset()      # the quests for which the player has what somebody wants

    @property
    def quests(self):
        """Those of the character: True once they are done."""
        return self.ticket.character.quests

    @property
    def taken(self):
        return [QUESTS[id] for id, is_done in self.quests.items() if not is_done]

    @property
    def has_done_all(self):
        return all(self.quests.get(id) for id in QUESTS)

    def show_quests(self):
        """On entering: they have no details until the client asks for them."""
        for quest in self.taken:
            self.send('QuestDefine', quest.id, 0, coded.text(quest.name), coded.text(quest.summary), coded.text(TEXT_EMPTY), 0)
            self.send('QuestMarkerKnown', quest.id, *self.find_goal(quest))
        followed, here = self.ticket.character.followed, self.taken_here
        if self.quests.get(followed) is False and (not here or QUESTS[followed] in here):
            self.send('QuestActivate', followed, *self.find_goal(QUESTS[followed]))
        elif followed:              # it is elsewhere, or was kept from when nobody followed another one by themselves
            self.follow_another(followed)
        self.show_done()
        self.provided = self.find_provided()
        self.show_task_here()
        character = self.ticket.character
        if not character.is_greeted and (greeting := self.find_greeting()):
            character.is_greeted = self.is_being_greeted = True
            self.send('Hint', GREETING, greeting, GREETING_SECONDS, 0, 0)
        if not self.has_done_all or not character.is_greeted:
            self.show_way_on()      # whoever comes back may have forgotten it
        character.is_greeted = character.is_greeted or self.has_done_all

    def find_greeting(self):
        """For newcomers: how one walks, and what there is to do. Or None."""
        character, map = self.ticket.character, self.place.map
        if character.chapter:
            is_new = map.greets and character.level == 1 and not self.quests
            return coded.text(TEXT_WELCOME, coded.say(map.greets)) if is_new else None
        is_new = map.id == self.realm.world.find_home(0).id and not character.deeds
        return coded.text(TEXT_WELCOME_TO_BATTLES, coded.text(TEXT_BATTLES)) if is_new else None

    def show_done(self):
        self.send('QuestsCompleted', pack_bits(id for id, is_done in self.quests.items() if is_done))

    def show_signs(self):
        """Over the heads of those who have a quest for the character, or wait for what it brings."""
        self.tell_wanted()
        signs = {other.id for other in self.place.agents.values() if not other.connection and self.find_news(other)}
        for agent in signs - self.signs:
            self.send('AgentEvent', Event.SIGN, agent, EXCLAMATION)
        for agent in self.signs - signs:
            self.send('AgentEvent', Event.NO_SIGN, agent, 0)
        if signs != self.signs:
            self.signs = signs
            for quest in self.taken:
                self.send('QuestMarkerMove', quest.id, *self.find_goal(quest))

    def find_goal(self, quest):
        """A place and its map: once one has what somebody wants, it is where they wait."""
        keepers = self.realm.world.maps[quest.map].keeper if quest.wants and self.find_wanted(quest) else ()
        at = next((keeper['at'] for keeper in keepers if keeper['name'] == quest.ends_with), quest.at)
        return (*at, PLANE), quest.map

    # ------------------------------------------------------------------------------------------------- talks

    @property
    def quests_here(self):
        """People with the same name live elsewhere, too."""
        return [quest for quest in QUESTS.values() if quest.map == self.place.map.id]

    @property
    def taken_here(self):
        return [quest for quest in self.taken if quest in self.quests_here]

    def has_something_to_say(self, other):
        return (any(other.name in (quest.giver, quest.ends_with) for quest in self.quests_here) or
                any(other.name == favour.who for favour in FAVOURS))

    def find_news(self, other):
        """The quest that somebody offers now, or that ends with him; or None."""
        for quest in self.quests_here:
            state = self.quests.get(quest.id)
            if other.name == quest.ends_with and self.can_end(quest):
                return quest
            if state is None and other.name == quest.giver and (not quest.after or self.quests.get(quest.after)):
                return quest

    def talk_about_quests(self, other):
        """False when there is nothing to talk about now."""
        if quest := self.find_news(other):
            if quest.id in self.quests:
                return self.converse(other, quest.done, (AnswerKind.HANDS_OVER, 'Take the reward', ENDS | quest.id))
            return self.converse(other, quest.offer, (AnswerKind.ACCEPTS, 'I will do it', OFFERS | quest.id))
        if quest := next((quest for quest in self.taken_here if other.name == quest.giver), None):
            return self.converse(other, quest.taken)
        if favour := next((favour for favour in FAVOURS if other.name == favour.who), None):
            return self.converse(other, favour.says, (AnswerKind.ACCEPTS, favour.answer, ASKS | FAVOURS.index(favour)))
        if other.goods or other.teaches or other.keeps_storage or other.trade != 'merchant':
            return False
        return self.converse(other, self.find_way_on() or 'A quiet day, for once.')

    def converse(self, other, words, *choices):
        self.send_text(coded.say(words), 'DialogPiece')
        self.send('DialogText', other.id)
        for kind, answer, number in (*choices, (AnswerKind.FAREWELL, 'Farewell', FixedAnswer.GOODBYE)):
            self.send('DialogAnswerOffer', kind, coded.say(answer), number, 0)
        self.speaker, self.offered = other, [number for _, _, number in choices]
        return True

    def read_sign(self, sign):
        self.offered = ()
        self.send_text(coded.say(sign.says), 'GadgetDialogPiece')
        self.send('GadgetDialogText', sign.id)

    @answers('DialogAnswer')
    async def choose_answer(self, answer):
        expect(answer in self.offered, f'nobody waits for the answer {answer}')
        self.speaker, self.offered, number = None, (), answer & 0xFFF
        if answer & OFFERS:
            self.take_quest(QUESTS[number])
        elif answer & ENDS and self.can_end(QUESTS[number]):    # else it was given up meanwhile, or the item is gone
            self.end_quest(QUESTS[number])
        self.send('DialogText', 0)          # without a text it ends the talk
        if answer & ASKS:
            self.log(self.obey(FAVOURS[number].does))

    # ------------------------------------------------------------------------------------------------- quests

    def take_quest(self, quest):
        is_first = not self.quests
        self.end_greeting()
        self.quests[quest.id], self.ticket.character.followed = False, quest.id
        self.send('QuestAdd', quest.id, *self.find_goal(quest), QuestFlags.MARKER_KNOWN, coded.text(quest.name),
                  coded.text(quest.summary), coded.text(TEXT_EMPTY), 0)
        self.show_task(quest)
        if is_first:
            self.send('ObjectiveTextAdd', coded.text(TEXT_STAR_SHOWS_WAY), 0)
        self.show_signs()

    def show_task(self, quest):
        self.send('ObjectiveTextAdd', coded.text(quest.name), ObjectiveTextFlags.IS_HEADING | ObjectiveTextFlags.CLEARS)
        self.send('ObjectiveTextAdd', coded.text(quest.summary), 0)

    def show_task_here(self):
        """Of the quest that one follows, or of another."""
        if here := self.taken_here:
            quest = next((quest for quest in here if quest.id == self.ticket.character.followed), here[0])
            self.show_task(quest)
            if quest.id in self.provided:
                self.send('ObjectiveTextAdd', coded.text(TEXT_HAS_WANTED_THING, coded.say(quest.ends_with)), 0)

    def show_tasks_left(self):
        """On the screen, in place of one that is over."""
        self.send('ObjectiveTextsClear')
        self.show_task_here()

    def follow_another(self, ended):
        """One that is left, if the player has followed this one."""
        character = self.ticket.character
        if character.followed == ended and self.taken:
            quest = next(iter(self.taken_here), self.taken[0])
            character.followed = quest.id
            self.send('QuestActivate', quest.id, *self.find_goal(quest))

    def can_end(self, quest):
        return self.quests.get(quest.id) is False and (not quest.wants or self.find_wanted(quest))

    def find_wanted(self, quest):
        return next((item for item in self.inventory.items if item.kind is KINDS[quest.wants]), None)

    def needs(self, drops):
        return any(quest.wants == drops and not self.find_wanted(quest) for quest in self.taken)

    def find_provided(self):
        return {quest.id for quest in self.taken if quest.wants and self.find_wanted(quest)}

    def tell_wanted(self):
        """Whoever has what a quest needs hears it, and what to do once it is gone again."""
        former, self.provided = self.provided, self.find_provided()
        for quest in self.taken:
            if quest.id in self.provided - former:
                self.send('ObjectiveTextAdd', coded.text(TEXT_HAS_WANTED_THING, coded.say(quest.ends_with)), 0)
            elif quest.id in former - self.provided:
                self.send('ObjectiveTextsClear')
                self.show_task(quest)

    def end_quest(self, quest):
        self.complete(quest)
        if quest.wants:
            self.inventory.give(self.find_wanted(quest), 1)
        self.show_tasks_left()
        self.inventory.let_wait(*quest.sends)
        self.show_signs()
        if self.has_done_all:
            self.ticket.character.is_greeted = False        # whoever travels at once hears the way on again there
            self.send('CreditsShow', max(read_table('Mission')[quest.map].campaign for quest in QUESTS.values()))
        if any(hero.joins_after == quest.id for hero in self.realm.world.heroes.values()):
            self.send('ObjectiveTextAdd', coded.text(TEXT_HEROES_COME_ALONG), 0)
        self.show_way_on()

    def show_way_on(self):
        if way := self.find_way_on():
            self.send('ObjectiveTextAdd', way, 0)

    def find_way_on(self):
        """To whoever has the next quest; or None. Once all those here are done, he is elsewhere: each place stands on the map
        of its own chapter, which one has to choose there, unless one is in it."""
        left = [quest for quest in QUESTS.values() if not self.quests.get(quest.id)]
        if self.has_done_all:
            return coded.text(TEXT_QUESTS_ARE_DONE, coded.text(TEXT_PARTY_ENTER), coded.text(TEXT_ARENA_ISLAND))
        if not self.quests and (self.is_being_greeted or not self.ticket.character.chapter):
            return None             # a notice tells it, or one is for matches only
        if here := [quest for quest in left if quest in self.quests_here]:
            has_task = TEXT_HAS_TASK if self.quests else TEXT_HAS_FIRST_TASK
            return None if any(quest in self.taken for quest in here) else coded.text(has_task, coded.say(here[0].giver))
        if not self.quests_here and (self.place.map.kind or self.realm.world.find_host(self.place.map)):
            return None             # there is something else to do, or one visits a guild
        places = read_table('Mission')

        def is_near(quest):
            return places[quest.map].worldMap == places[self.place.map.id].worldMap
        following = max(left, key=lambda quest: (is_near(quest), quest in self.taken, quest.id == self.ticket.character.followed))
        place = places[following.map]
        if is_near(following):
            return coded.text(TEXT_NEEDED_IN_SAME_CHAPTER, coded.text(place.name))
        return coded.text(TEXT_NEEDED_ELSEWHERE, coded.text(place.name), coded.text(read_table('Chapter')[place.campaign].name))

    def complete(self, quest):
        self.quests[quest.id] = True
        self.send('QuestComplete', quest.id)
        self.follow_another(quest.id)
        self.send('QuestReward', quest.experience, quest.skill_points, quest.gold)
        self.inventory.earn_gold(quest.gold)
        if quest.skill_points:
            self.earn_skill_points(quest.skill_points)
        self.gain(quest.experience)
        self.meet_heroes(quest.id)

    @command('quest')
    def take_by_command(self, id):
        """ID, which you then have; again, and it is done"""
        quest = expect(QUESTS.get(int(id)), f'there is no quest {id}')
        if self.quests.get(quest.id) is False:
            self.complete(quest)
            self.show_tasks_left()
            self.show_signs()
            return f'quest {id} is done'
        self.take_quest(quest)
        self.show_done()        # it may have been among them
        return f'{self.name} has quest {id}'

    def find_taken(self, quest):
        expect(self.quests.get(quest) is False, f'quest {quest} is not in the log')
        return QUESTS[quest]

    @answers('QuestAskDetails')
    async def tell_details(self, quest):
        found = self.find_taken(quest)
        reward = (coded.text(TEXT_RECEIVE_ALL, found.experience, found.gold, found.skill_points) if found.skill_points else
                  coded.text(TEXT_RECEIVE_GOLD_TOO, found.experience, found.gold))
        words = found.offer
        if len(coded.say(words)) > PIECE:
            words = shorten(words, PIECE)
        self.send('QuestDetails', quest, coded.say(words), reward)

    @answers('QuestAbandon')
    async def give_up_quest(self, quest):
        self.find_taken(quest)
        del self.quests[quest]
        self.send('QuestRemove', quest)
        self.follow_another(quest)
        self.show_tasks_left()
        self.show_signs()
        self.show_way_on()

    @answers('QuestSetActive')
    async def follow_quest(self, quest, has_no_marker):
        found = self.find_taken(quest)
        self.ticket.character.followed = quest
        if has_no_marker:
            self.send('QuestMarkerKnown', quest, *self.find_goal(found))

    @answers('QuestClearActive')
    async def follow_no_quest(self):
        self.ticket.character.followed = 0
