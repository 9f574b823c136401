"""Players whom the realm plays itself, so that one client is enough to trade, to whisper or to be in a party."""

import asyncio

import coded
import log
from connection import carry_out, expect
from game_guild import Guilds
from game_heroes import LEASH
from game_items import Items
from game_search import Searches
from game_skills import make_ranks
from game_talk import Talk
from game_trade import Trades
from life import Player
from match import TEAMS, Fighter
from motion import distance
from place import OWN_SIDE
from texts import TEXT_YOU_SAID
from words import FriendStatus, ItCliContainerKind
from world import Account, Character, Ticket

THINKS = 0.5                # seconds until a companion answers
FOLLOWS = 250.0
READS = 1.5                 # seconds that one looks at an offer; the other may think again meanwhile
ARRIVES = 60.0, -100.0      # from where players do: where no hero or pet of theirs goes
WAITS = 60_000              # milliseconds, for those with whom it came to another map


class Companion(Items, Talk, Searches, Trades, Guilds):
    """What a client would be told comes to `send`. The functions that answer clients do what a companion wants."""
    status, language = FriendStatus.ONLINE, 0       # all that it reads is English
    only_follows = True

    def __init__(self, realm, place, at, looks_for=None, team=0, **character):
        """Of an arena's two teams, each is a party."""
        self.realm, self.place, self.ticket = realm, place, Ticket(Account(), Character(**character), place.map)
        self.character.ranks = make_ranks(self.character.level, self.character.profession, self.character.secondary_profession)
        self.number, self.thoughts, self.looks_for = next(place.numbers), set(), looks_for
        self.home = place, at
        self.make_agent(at, TEAMS[team - 1] if team else OWN_SIDE)
        self.appear(Fighter if team else Follower)
        self.inventory.player = self
        realm.world.clients.append(self)
        realm.world.players.append(self)
        realm.world.tell_friends(self.name)
        self.begin_party()
        if mates := next((person.party for person in place.people
                          if team and person is not self and person.agent.tag == self.agent.tag), None):
            mates.absorb(self.party)

    def begin_party(self):
        super().begin_party()
        if len(self.party.players) == 1:
            self.look_for_company()

    def look_for_company(self):
        if self.looks_for:
            self.party.search = self.looks_for
            self.party.tell_neighbours(*self.party.describe_search())

    def transfer(self, target, party, district=None):
        """Comes along, but neither to matches nor from one."""
        place = self.realm.place(target, district)
        if not (place.match or self.place.match):
            x, y = place.map.start
            self.move(place, (x + ARRIVES[0], y + ARRIVES[1]), party)

    def move(self, place, at, party=0):
        self.place.lives.remove(self.life)
        self.end_trade()
        self.leave_party()
        self.place.leave(self)
        self.place, self.number = place, next(place.numbers)
        self.ticket = Ticket(self.account, self.character, place.map, party)
        self.realm.world.tell_friends(self.name)
        self.make_agent(at)
        self.appear(Follower)
        self.life.leaves = place.clock + WAITS
        self.begin_party()
        place.wake()                            # the others may never arrive

    def log(self, text):
        log.tell(self.name, type(self), f'{self.name}: {text}')

    def send(self, message, *fields):
        if reaction := getattr(self, f'on_{message}', None):
            self.think(reaction(*fields))

    def think(self, deed):
        thought = asyncio.create_task(self.act(deed))
        self.thoughts.add(thought)              # else nobody would hold it
        thought.add_done_callback(self.thoughts.discard)

    async def act(self, deed):
        await asyncio.sleep(THINKS)
        await carry_out(self, deed)

    def on_PartyInvitationReceived(self, party):
        return self.accept_invitation(party)

    async def on_SearchAsked(self, first, second):
        if second == self.party.id:
            await self.ask_to_join(first)

    def on_GuildInvitation(self, guid, *others):
        return self.accept_guild_invitation(0, guid, others[-1])

    def on_TradeAsked(self, partner):
        return self.confirm_trade(partner)

    async def on_TradePartnerGold(self, gold):
        """Pays what merchants do, and agrees to anything."""
        own, _ = self.get_offers()
        if not own.is_submitted:
            await self.submit_offer(min(self.count_offered(), self.inventory.gold))
        await asyncio.sleep(READS)
        own, _ = self.get_offers()
        expect(own.gold <= self.count_offered(), 'the offer is another one now')
        await self.accept_trade()

    def count_offered(self):
        """What merchants would pay for it."""
        _, other = self.get_offers()
        return sum(item.worth * quantity for item, quantity in other.items.items())

    async def on_TradeEnded(self):
        """Whoever comes next finds as much gold and room as the first."""
        for item in [item for item in self.inventory.items if item.container.kind == ItCliContainerKind.BAG]:
            self.inventory.destroy(item)
        self.inventory.gold = self.character.gold

    def on_TradePartnerRetracted(self):
        return self.retract_offer()

    @property
    def character(self):
        return self.ticket.character

    @property
    def account(self):
        return self.ticket.account

    def hear(self, sender, words):
        """A whisper."""
        self.think(self.answer(sender, words))

    async def answer(self, sender, words):
        """To each client of whoever it was, as one doesn't know in which of them they play."""
        speaker = self.realm.world.find_client(sender)
        for client in self.realm.world.clients:
            if speaker and client.account is speaker.account:
                client.hear(self.name, coded.translate(client.language, TEXT_YOU_SAID, words))


class Follower(Player):
    """Walks behind whoever leads the party, and helps in fights. Goes home once nobody is left to follow."""
    leaves, uses_skills = 0, True

    def live(self):
        leader = self.agent.connection.party.leader
        if leader is not self.agent.connection:
            self.leaves = self.place.clock + WAITS
            foe = leader.life and leader.life.victim
            if not self.victim and not self.agent.is_dead and foe and self.pursues_to(foe.at):
                self.victim = foe
        elif self.place is not self.agent.connection.home[0] and self.place.clock >= self.leaves:
            return self.agent.connection.move(*self.agent.connection.home)
        return super().live()

    def pursues_to(self, point):
        """Comes along with who flees or goes on."""
        leader = self.agent.connection.party.leader
        return leader is self.agent.connection or distance(point, leader.agent.at) <= LEASH

    def wander(self):
        self.until = self.place.clock + 500
        leader = self.agent.connection.party.leader.agent
        if leader is not self.agent and leader.id in self.place.agents and distance(leader.at, self.agent.at) > FOLLOWS:
            return self.place.approach(self.agent, leader, fights=False)
        return super().wander()
