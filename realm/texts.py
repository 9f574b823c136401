"""The numbers of texts by the names that data/texts/en.txt gives them: TEXT_CANCEL for the line of "Cancel", as in the client."""

from shared import NAMED_TEXTS

globals().update({f'TEXT_{name}': number for name, number in NAMED_TEXTS.items()})
