"""Trading: between two players, and with merchants."""

from connection import Refused, answers, command, expect
from inventory import MOST_GOLD, WORN_BAG
from person import Person

DONE, REFUSED, ENDED = 0, 1, 2


class Offer:
    def __init__(self, player):
        self.player = player
        self.items, self.gold = {}, 0               # quantities by item
        self.is_submitted = self.is_accepted = False


class Trade:
    """Between two who have both agreed to it. Whoever submits an offer can't change it before it is taken back."""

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

    def complete(self):
        """Nothing moves unless all of it can."""
        for own, other in self.offers, self.offers[::-1]:
            inventory = own.player.inventory
            expect(all(item.container and item in inventory.items and quantity <= item.quantity
                       for item, quantity in own.items.items()), f'{own.player.name} has not all of it any more')
            expect(own.gold <= inventory.gold, f'{own.player.name} has not the gold any more')
            expect(inventory.gold - own.gold + other.gold <= MOST_GOLD, f'{own.player.name} would have too much gold')
            leaving = sum(item.container.kind == WORN_BAG and quantity == item.quantity
                          for item, quantity in own.items.items())
            expect(inventory.room + leaving >= len(other.items), f'the bags of {own.player.name} are too full')
        given = [[own.player.inventory.give(item, quantity) for item, quantity in own.items.items()] for own in self.offers]
        for (own, other), items in zip((self.offers, self.offers[::-1]), reversed(given)):
            own.player.inventory.add_gold(other.gold - own.gold)
            for item in items:
                own.player.inventory.receive(item)


class Trades(Person):
    trade = None
    asked = None            # with whom one has asked to trade

    def answer_trade(self, is_done):
        self.send('TradeResult', DONE if is_done else REFUSED)

    def get_offers(self):
        return expect(self.trade, 'nobody trades').offers_of(self)

    def ask_to_trade(self, other):
        expect(other is not self and not self.trade and not other.trade, f'{other.name} can not trade now')
        self.asked = other
        other.send('TradeAsked', self.number)

    @answers('TradeAsk')
    async def ask_agent_to_trade(self, agent):
        self.ask_to_trade(self.find_neighbour(agent))

    @answers('TradeConfirm')
    async def confirm_trade(self, number):
        other = next((person for person in self.place.people if person.number == number), None)
        if not other or other.asked is not self or other.trade:
            self.send('TradeResult', ENDED)
            expect(False, f'player {number} has not asked')
        other.asked = None
        Trade(self, other)
        other.send('TradeStarted', self.number)

    @answers('TradeCancel')
    async def cancel_trade(self):
        self.end_trade()

    def end_trade(self):
        if self.trade:
            self.trade.end('TradeResult', ENDED)

    @answers('TradeOfferItem')
    async def offer_item(self, id, quantity):
        own, _ = self.get_offers()
        item = next((item for item in self.inventory.items if item.id == id), None)
        is_possible = item and item not in own.items and 0 < quantity <= item.quantity and not own.is_submitted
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
        is_possible = not own.is_submitted and gold <= self.inventory.gold
        if is_possible:
            own.gold, own.is_submitted = gold, True
            for item in own.items:
                other.player.send(*item.description)
            for item, quantity in own.items.items():
                other.player.send('TradePartnerItem', item.id, quantity)
        self.answer_trade(is_possible)
        if is_possible:
            other.player.send('TradePartnerGold', gold)

    @answers('TradeRetractOffer')
    async def retract_offer(self):
        own, other = self.get_offers()
        own.is_submitted = own.is_accepted = other.is_accepted = False
        self.answer_trade(True)
        other.player.send('TradePartnerRetracted')

    @answers('TradeRetractAcceptance')
    async def retract_acceptance(self):
        own, _ = self.get_offers()
        own.is_accepted = False
        self.answer_trade(True)

    @answers('TradeAccept')
    async def accept_trade(self):
        own, other = self.get_offers()
        if not own.is_submitted or not other.is_submitted:
            return self.answer_trade(False)
        own.is_accepted = True
        if not other.is_accepted:
            return self.answer_trade(True)
        try:
            self.trade.complete()
        except Refused:
            own.is_accepted = False
            self.answer_trade(False)
            raise
        self.answer_trade(True)
        return self.trade.end('TradeEnded')

    @command('trade')
    def be_asked_to_trade(self, name):
        """NAME, who then asks you to trade"""
        self.find_neighbour(name).ask_to_trade(self)
        return f'{name} wants to trade with {self.name}'
