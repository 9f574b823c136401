"""Trading: between two players, and with merchants."""

import asyncio
import random
import time

import coded
import week
from connection import Refused, answers, command, expect
from game_looks import OFFICES
from game_quests import Quests
from game_talk import QUESTION
from inventory import KINDS, MOST_GOLD, NO_MATERIAL, STACK, Item
from motion import distance
from person import Person
from shared import read_table
from texts import (TEXT_AGREES_TO_TRADE, TEXT_ARENA_ISLAND, TEXT_BAGS_ARE_FULL, TEXT_BATTLES, TEXT_I_AM_WITH_YOU,
                   TEXT_I_COME_ALONG, TEXT_OTHER_PURSE_IS_FULL, TEXT_PURSE_IS_FULL, TEXT_SKILL_POINT_IS_MISSING,
                   TEXT_TOO_MUCH_AT_ONCE, TEXT_TOURNAMENT_IS_ELSEWHERE, TEXT_TOURNAMENT_IS_HERE, TEXT_TRADES_WITH_OTHER)
from words import ChatChannel, DealKind, DealRefusal, LessonFlags, ServiceKind, StorageFlags, TradeResult

MOST_UNSEEN = 100       # changes of an offer that a client hasn't heard of yet
MOST_OFFERED = 7        # things that the other one sees
ANSWERS = 10            # seconds, in which a client says whether it trades


class Offer:
    def __init__(self, player):
        self.player = player
        self.items, self.gold = {}, 0               # quantities by item
        self.is_submitted = self.is_accepted = False
        self.has_changed = False                    # since it was submitted first
        self.unseen, self.seen_at = 0, 0.0          # changes that the other one has not seen, and when they saw the last one
        self.looks = []                             # of the items, as the other one was shown them

    def look(self):
        return [(item.color, item.pages, *item.upgrades) for item in self.items]

    def submit(self, gold):
        self.gold, self.is_submitted, self.looks = gold, True, self.look()

    def be_seen(self):
        self.unseen, self.seen_at = self.unseen - 1, time.monotonic()

    def take_back(self):
        self.is_submitted, self.is_accepted, self.has_changed = False, False, True


class Trade:
    """Between two who have both agreed to it. Whoever submits an offer can't change it before it is taken back."""
    MOMENT = 0.4            # seconds, in which nobody understands that an offer has changed

    def __init__(self, *players):
        self.offers = [Offer(player) for player in players]
        for player in players:
            player.trade = self

    def offers_of(self, player):
        """The own one, and the other's."""
        return self.offers if self.offers[0].player is player else self.offers[::-1]

    def end(self, *message):
        for offer in self.offers:
            offer.player.trade = None
            offer.player.send(*message)

    def complete(self, last):
        """Nothing moves unless all of it can. Players hear of the end first, as then they still know what was offered."""
        for own, other in self.offers, self.offers[::-1]:
            inventory = own.player.inventory
            expect(all(item.container and item in inventory.items and quantity <= item.quantity
                       for item, quantity in own.items.items()), f'{own.player.name} has not all of it any more')
            expect(own.look() == own.looks, f'{own.player.name} has changed it since')
            expect(own.gold <= inventory.gold, f'{own.player.name} has not the gold any more')
            if other.gold > own.gold and inventory.gold - own.gold + other.gold > MOST_GOLD:
                own.player.tell_why_not(TEXT_PURSE_IS_FULL)
                other.player.tell_why_not(TEXT_OTHER_PURSE_IS_FULL, own.player.name)
                raise Refused(f'{own.player.name} would have too much gold')
            if inventory.count_free(own.items.items()) < inventory.count_needed(other.items.items(), own.items.items()):
                own.player.tell_why_not(TEXT_BAGS_ARE_FULL)
                other.player.send('TradePartnerLacksRoom')
                raise Refused(f'the bags of {own.player.name} are too full')
        last.answer_trade(True)
        self.end('TradeEnded')
        given = [[own.player.inventory.give(item, quantity) for item, quantity in own.items.items()] for own in self.offers]
        for (own, other), items in zip((self.offers, self.offers[::-1]), reversed(given)):
            own.player.inventory.add_gold(other.gold - own.gold)
            for item in items:
                own.player.inventory.receive(item)


class Trades(Person):
    trade = None
    asker = None            # who wants to trade, until one's client has answered,
    asked_at = 0.0          # and since when

    def answer_trade(self, is_done):
        self.send('TradeResult', TradeResult.DONE if is_done else TradeResult.REFUSED)

    def get_offers(self):
        return expect(self.trade, 'nobody trades').offers_of(self)

    def ask_to_trade(self, other):
        """Clients agree at once, and know one trade only: two that begin would end each other."""
        for person in self.place.people:
            if person.asker and time.monotonic() > person.asked_at + ANSWERS:
                person.asker.take_back_question()       # else nobody could trade with whoever has asked
        if other.asker is self or self.asker is other:
            return              # a double click, or both want it
        is_busy = other.trade or other.asker or any(person.asker is other for person in self.place.people)
        if is_busy:
            self.tell_why_not(TEXT_TRADES_WITH_OTHER, other.name)
        expect(other is not self and not self.trade and not is_busy, f'{other.name} can not trade now')
        self.check_is_welcome(other)
        self.need_attention(QUESTION)
        other.asker, other.asked_at = self, time.monotonic()
        other.send('TradeAsked', self.number)

    @answers('TradeAsk')
    async def ask_agent_to_trade(self, agent):
        self.end_key_walk()
        self.ask_to_trade(self.find_neighbour(agent))

    @answers('TradeConfirm')
    async def confirm_trade(self, number):
        other = next((person for person in self.place.people if person.number == number), None)
        is_asked = other and other is self.asker
        if is_asked:
            self.asker = None
        if not is_asked or other.trade or self.trade:
            if not self.asker and not self.trade:       # else the client would close what it shows now
                self.send('TradeResult', TradeResult.ENDED)
            expect(False, f'player {number} has not asked')
        Trade(self, other)
        other.send('TradeStarted', self.number)

    @answers('TradeCancel')
    async def cancel_trade(self):
        self.asker = None
        self.end_trade()

    def end_trade(self):
        self.take_back_question()
        if self.trade:
            self.trade.end('TradeResult', TradeResult.ENDED)

    def take_back_question(self):
        """To which no answer has come."""
        for person in self.place.people if self.place else ():
            if person.asker is self:
                person.asker = None
                if not person.trade:
                    person.send('TradeResult', TradeResult.ENDED)

    @answers('TradeOfferItem')
    async def offer_item(self, id, quantity):
        own, _ = self.get_offers()
        item = next((item for item in self.inventory.items if item.id == id), None)
        is_possible = (item and item not in own.items and 0 < quantity <= item.quantity and not own.is_submitted
                       and len(own.items) < MOST_OFFERED)
        if is_possible:
            own.items[item] = quantity
        self.answer_trade(is_possible)

    @answers('TradeWithdrawItem')
    async def withdraw_item(self, id, quantity):
        own, _ = self.get_offers()
        item = next((item for item in own.items if item.id == id), None)
        is_possible = item and not own.is_submitted
        if is_possible:
            del own.items[item]
        self.answer_trade(is_possible)

    @answers('TradeSubmit')
    async def submit_offer(self, gold):
        own, other = self.get_offers()
        is_possible = not own.is_submitted and gold <= self.inventory.gold and own.unseen < MOST_UNSEEN
        if is_possible:
            own.submit(gold)
            for item in own.items:
                other.player.send(*item.description)
            for item, quantity in own.items.items():
                other.player.send('TradePartnerItem', item.id, quantity)
        self.answer_trade(is_possible)
        if is_possible:
            other.player.send('TradePartnerGold', gold)
        if is_possible and own.has_changed:
            own.unseen += 1
            other.player.probe(own.be_seen)

    @answers('TradeRetractOffer')
    async def retract_offer(self):
        own, other = self.get_offers()
        own.take_back()
        other.is_accepted = False
        self.answer_trade(True)
        other.player.send('TradePartnerRetracted')

    @answers('TradeRetractAcceptance')
    async def retract_acceptance(self):
        """It takes the offer back, too."""
        await self.retract_offer()

    @answers('TradeAccept')
    async def accept_trade(self):
        """It counts for what its sender has seen."""
        own, other = self.get_offers()
        has_seen = not other.unseen and time.monotonic() >= other.seen_at + Trade.MOMENT
        if not own.is_submitted or not other.is_submitted or not has_seen:
            return self.answer_trade(False)
        if own.is_accepted:
            return self.answer_trade(True)
        if not self.ticket.account.makes_news():        # the other one reads of it, or why it fails
            self.tell_why_not(TEXT_TOO_MUCH_AT_ONCE)
            return self.answer_trade(False)
        own.is_accepted = True
        if not other.is_accepted:
            other.player.tell(ChatChannel.GAME, coded.text(TEXT_AGREES_TO_TRADE, self.name))
            return self.answer_trade(True)
        try:
            return self.trade.complete(self)
        except Refused:
            own.is_accepted = False
            self.answer_trade(False)
            raise

    @command('trade')
    def be_asked_to_trade(self, name):
        """NAME, who then asks you to trade"""
        self.find_neighbour(name).ask_to_trade(self)
        return f'{name} wants to trade with {self.name}'


TRADES = {'merchant': DealKind.BUY, 'collector': DealKind.COLLECT, 'crafter': DealKind.CRAFT, 'trader': DealKind.TRADE_BUY,
          'trainer': DealKind.TRAIN}
BOUGHT_WITH = {DealKind.SELL: DealKind.BUY, DealKind.TRADE_SELL: DealKind.TRADE_BUY}        # who sells also buys
SERVICES = {'registrar': DealKind.FOUND_GUILD, 'tailor': DealKind.CAPE}
# What crafters need for things of each sort: gold, and numbers of materials.
CRAFTED = {number: (row.amount, dict(zip(row.materials, row.quantities))) for number, row in read_table('CraftedItem').items()}
IN_ONE_MESSAGE = 16
FOLLOWS = 5             # times that one goes after somebody with whom one wants to speak
STROLL = 500.0          # units, by which one may have gone off in the middle of a deal


class Merchants(Quests):
    """They pay half of what they ask."""
    merchant = None         # to whom the player has spoken
    met_at = 0.0, 0.0       # where the player stood then

    @answers('NpcInteract')
    async def speak(self, agent, tells_party):
        if tells_party:
            self.call_way(agent)
        self.start(self.go_and_speak(self.find(agent)))

    async def go_and_speak(self, other):
        expect(other and self.has_business_with(other), 'nobody there has anything to say')
        expect(self.life and not self.agent.is_down, 'who watches or lies on the ground says nothing')
        self.life.give_up()
        for _ in range(FOLLOWS):            # who walks about may have gone on
            self.place.approach(self.agent, other, fights=False)
            while self.agent.is_walking:
                await asyncio.sleep(0.05)
            expect(not self.agent.is_down, 'who falls on the way says nothing')
            if is_there := distance(self.agent.at, other.at) < 2 * self.agent.arm(other):
                break
        expect(is_there, f'{other.name} is too far away')
        self.place.turn_to(self.agent, other)
        self.speak_to(other)

    def has_business_with(self, other):
        return (other.goods or other.teaches or other.keeps_storage or other.trade in (*SERVICES, *OFFICES)
                or self.has_something_to_say(other) or other.can_be_hired)

    def speak_to(self, other):
        if other.can_be_hired and not self.find_news(other):
            return self.converse(other, coded.text(TEXT_I_AM_WITH_YOU if other in self.party.henchmen else TEXT_I_COME_ALONG))
        if self.talk_about_quests(other):
            return
        if other.keeps_storage:
            self.send('ServiceOpen', 0, ServiceKind.STORAGE, StorageFlags.HAS_MATERIALS | StorageFlags.HAS_EXTRA_PANE)
        if other.trade in OFFICES:
            self.send('ServiceOpen', other.id, OFFICES[other.trade], 0)
        if other.trade == 'herald':
            is_here = read_table('Mission')[self.place.map.id].name == TEXT_ARENA_ISLAND
            way = ((TEXT_TOURNAMENT_IS_HERE, coded.text(TEXT_BATTLES)) if is_here else
                   (TEXT_TOURNAMENT_IS_ELSEWHERE, coded.text(TEXT_ARENA_ISLAND), coded.text(read_table('Chapter')[0].name)))
            self.send('NpcSpeech', other.id, coded.say(other.name), 1, coded.text(*way))
        if other.trade in SERVICES:         # whose window takes the place of the merchant's
            self.merchant = None
            self.send('VendorAgent', other.id)
            self.send('VendorOpen', SERVICES[other.trade], 0)
        if other.goods or other.teaches:
            self.merchant, self.met_at = other, self.agent.at
            is_sold = TRADES[other.trade] == DealKind.BUY       # else their value isn't the price
            for item in other.goods:
                self.send(*item.describe(item.kind.value if is_sold else item.worth))
            self.send('VendorAgent', other.id)
            self.show_goods()
            if TRADES[other.trade] == DealKind.TRAIN and not self.ticket.character.skill_points:
                self.tell_why_not(TEXT_SKILL_POINT_IS_MISSING)

    def show_goods(self):
        other, kind = self.merchant, TRADES[self.merchant.trade]
        points = self.ticket.character.skill_points
        shown = ([skill | (not points) * LessonFlags.IS_MARKED for skill in self.find_lessons(other)] if kind == DealKind.TRAIN else
                 [item.id for item in other.goods])
        if kind == DealKind.COLLECT:
            thing, count = other.wants
            shown.insert(0, KINDS[thing].key | count << 24)
        for start in range(0, len(shown), IN_ONE_MESSAGE):
            self.send('VendorListA', shown[start:start + IN_ONE_MESSAGE])
        if kind == DealKind.COLLECT:
            self.send('VendorText', kind, coded.say(other.says))
        elif kind == DealKind.TRAIN:
            self.send('VendorSkills', kind)
        else:
            self.send('VendorGoods', kind, 0)

    def show_lessons(self):
        """While his window may be open."""
        if self.stays_with(self.merchant) and self.merchant.teaches:
            self.show_goods()

    def stays_with(self, other):
        """Clients close windows of talks and merchants without a word when one goes off or fights."""
        return bool(other) and distance(self.agent.at, other.at) < 2 * self.agent.arm(other) and not self.life.victim

    @property
    def is_talking(self):
        """Or trades. Nobody hears a farewell."""
        return self.stays_with(self.speaker) or self.stays_with(self.merchant)

    @command('meet')
    def speak_to_anybody(self):
        """somebody of this map speaks to you"""
        people = [agent for agent in self.place.agents.values() if self.has_business_with(agent)]
        person = random.choice(expect(people, 'nobody is here'))
        self.speak_to(person)
        return f'{person.name} listens'

    @command('talk')
    def speak_from_afar(self, name):
        """PERSON, from where you are"""
        people = (agent for agent in self.place.agents.values()
                  if agent.name.lower() == name.lower() and self.has_business_with(agent))
        self.speak_to(expect(next(people, None), f'there is no {name} to talk with'))
        return f'{name} listens'

    @answers('MerchantDeal')
    async def deal(self, kind, value, given, gold, wanted):
        await self.deal_in_parts(kind, value, given, b'', gold, wanted, b'')

    @answers('MerchantDealInParts')
    async def deal_in_parts(self, kind, value, given, given_quantities, gold, wanted, wanted_quantities):
        """Buys for `value`, sells for `gold`, or gives things and `value` for another one."""
        try:
            self.check_merchant(BOUGHT_WITH.get(kind, kind))
            if kind in (DealKind.COLLECT, DealKind.CRAFT):
                self.exchange(kind, value, self.find_given(given, given_quantities), self.find_goods(wanted, wanted_quantities))
            elif kind in (DealKind.BUY, DealKind.TRADE_BUY):
                self.buy(value, self.find_goods(wanted, wanted_quantities))
            else:
                expect(kind in BOUGHT_WITH, f'nobody makes deals of kind {kind}')
                self.sell(gold, self.find_given(given, given_quantities))
        except Refused as refusal:
            self.send('VendorRefused', DealRefusal.TOLD if refusal.is_told else DealRefusal.NO_REASON)
            raise

    def check_merchant(self, *kinds):
        """Whether one stands before somebody who makes such deals, or any."""
        expect(self.merchant, 'one must speak to a merchant first')
        expect(not kinds or TRADES[self.merchant.trade] in kinds, f'{self.merchant.name} makes no such deal')
        expect(distance(self.agent.at, self.met_at) <= STROLL, f'{self.merchant.name} is too far away')

    def find_goods(self, wanted, quantities):
        goods = {item.id: item for item in self.merchant.goods}
        expect(all(id in goods for id in wanted) and len(set(wanted)) == len(wanted), 'the merchant does not have that')
        expect(all(0 < quantity <= STACK for quantity in quantities), 'nobody sells so many')
        return list(zip((goods[id].kind for id in wanted), quantities or [goods[id].quantity for id in wanted]))

    def find_given(self, given, quantities):
        items = [self.inventory.find(id) for id in given]
        expect(len(set(given)) == len(given), 'nobody has a thing twice')
        parts = list(zip(items, quantities or [item.quantity for item in items]))
        expect(all(0 < quantity <= item.quantity for item, quantity in parts), 'there are not so many')
        return parts

    def buy(self, price, parts):
        expect(parts and price == sum(kind.value * quantity for kind, quantity in parts), f'{price} gold is not the price')
        made = [item for kind, quantity in parts for item in (
            [Item(kind, quantity)] if kind.stacks else [Item(kind) for _ in range(quantity)])]
        self.inventory.check_room(*made)
        self.inventory.add_gold(-price)
        for item in made:
            self.inventory.receive(item)

    def sell(self, price, parts):
        worth = sum(item.worth * quantity for item, quantity in parts)
        if price != worth:                  # the traders' week has begun or ended
            for item in self.inventory.items:
                self.send(*item.description)
        expect(parts and price == worth, f'{price} gold is not the price')
        self.inventory.add_gold(price)
        for item, quantity in parts:
            self.inventory.change_quantity(item, item.quantity - quantity)

    def exchange(self, kind, gold, given, wanted):
        """One piece at a time."""
        expect(len(wanted) == 1 and wanted[0][1] == 1, 'nobody makes several at once')
        made, offered = wanted[0][0], {}
        for item, quantity in given:
            offered[item.kind.material] = offered.get(item.kind.material, 0) + quantity
        if kind == DealKind.COLLECT:
            thing, count = self.merchant.wants
            price, needed = 0, {KINDS[thing].material: count}
        else:
            price, needed = CRAFTED[made.made]
        expect(gold == price and offered == needed and NO_MATERIAL not in offered, 'that is not the price')
        things = [Item(made) for _ in range(week.factor(week.COLLECTORS if kind == DealKind.COLLECT else week.CRAFTERS))]
        self.inventory.check_room(*things, leaving=given)
        self.inventory.add_gold(-gold)
        for item, quantity in given:
            self.inventory.change_quantity(item, item.quantity - quantity)
        for thing in things:
            self.inventory.receive(thing)

    @answers('DialogAnswer')
    async def choose_answer(self, answer):
        """To a trainer it is the number of a skill."""
        if answer in self.offered or not self.merchant or not self.merchant.teaches:
            return await super().choose_answer(answer)
        character = self.ticket.character
        self.check_merchant()
        if answer not in self.find_lessons(self.merchant) or answer in character.skills or not character.skill_points:
            self.send('VendorRefused', 0)
            expect(False, f'nobody teaches skill {answer}')
        self.take_lesson(answer)
        if not character.skill_points:
            self.show_goods()

    @answers('MerchantAskPrice')
    async def ask_price(self, kind, flag, given_value, given, wanted_value, wanted):
        try:
            self.check_merchant(DealKind.BUY, DealKind.TRADE_BUY)
            price = sum(kind.value * quantity for kind, quantity in self.find_goods(wanted, b''))
            worth = sum(item.worth * quantity for item, quantity in self.find_given(given, b''))
        except Refused:
            self.send('VendorRefused', 0)
            raise
        self.send('VendorPrice', kind, worth + price)

    @answers('MerchantCancel')
    async def end_deals(self, kind):
        self.merchant = None

    def fall(self, seconds):
        """Clients close the window then, and don't say so."""
        super().fall(seconds)
        self.merchant = None
