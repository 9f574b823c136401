// Messages of the item client: items, what they lie in, and equipment.
#pragma once

#include "Net/Client/Groups/GameMsg.h"

// clang-format off

// To the server

GAME_OUT(104, 8, "i4", uint32_t item;);
GAME_OUT(105, 16, "i4, i4, i1", uint32_t item, other, value;);
GAME_OUT(106, 20, "i4, i1, i2, i1", uint32_t item, page, container, slot;);
GAME_OUT(107, 8, "i2", uint32_t value;);
GAME_OUT(108, 8, "i4", uint32_t item;);
GAME_OUT(109, 28, "i4, a4x4", uint32_t item; MsgArray<uint32_t, 4> items;);
GAME_OUT(110, 12, "i4, i1", uint32_t bag, position;);
GAME_OUT(111, 12, "i4, i4", uint32_t item, other;);
GAME_OUT(112, 12, "i4, i4", uint32_t item, value;);
GAME_OUT(113, 12, "i4, i4", uint32_t a, b;);
GAME_OUT(114, 12, "i4, i4", uint32_t a, b;);
GAME_OUT(115, 8, "i4", uint32_t item;);
GAME_OUT(116, 60, "i1, g6{i1, i4}", uint32_t value; struct Item { uint32_t count, item; }; MsgArray<Item, 6> items;);
GAME_OUT(117, 16, "i4, i2, i1", uint32_t item, container, slot;);
GAME_OUT(118, 8, "i2", uint32_t container;);
GAME_OUT(119, 12, "i1, i1", uint32_t position, value;);
GAME_OUT(120, 20, "i4, i4, i2, i1", uint32_t item, count, container, slot;);
GAME_OUT(122, 16, "i2, i4, i4", uint32_t agent, item, other;);
GAME_OUT(123, 4, "-");
GAME_OUT(124, 4, "-");
GAME_OUT(125, 4, "-");
GAME_OUT(126, 8, "i1", uint32_t value;);
GAME_OUT(127, 12, "i4, i4", uint32_t a, b;);
GAME_OUT(128, 16, "i4, i2, i1", uint32_t bag, container, position;);
GAME_OUT(129, 8, "i4", uint32_t item;);
GAME_OUT(130, 12, "i1, i4", uint32_t value, item;);
GAME_OUT(131, 12, "i2, i4", uint32_t agent, item;);
GAME_OUT(132, 4, "-");
GAME_OUT(133, 4, "-");
GAME_OUT(134, 8, "i1", uint32_t value;);
GAME_OUT(135, 12, "i1, i1", uint32_t slot, color;);
GAME_OUT(136, 8, "i2", uint32_t agent;);
GAME_OUT(137, 36, "i2, i2, a4x2, i1, i1, i1", uint32_t agent, item; MsgArray<uint16_t, 4> upgrades; uint32_t a, b, c;);
GAME_OUT(138, 16, "i1, i1, i1", uint32_t a, b, c;);

// From the server

GAME_IN(310, 16, "i4, i2, i4", uint32_t item, agent; float seconds;);
GAME_IN(311, 8, "i4", uint32_t value;);
GAME_IN(312, 12, "i4, i4", uint32_t a, b;);
GAME_IN(313, 76, "i4, i1, s8, s8, s8, s8", uint32_t row, column; char16_t text1[8], text2[8], text3[8], text4[8];);
GAME_IN(314, 12, "i4, i4", uint32_t item, quantity;);
GAME_IN(315, 72, "i4, s32", uint32_t item; char16_t text[32];);
GAME_IN(316, 12, "i4, i4", uint32_t item, file;);
GAME_IN(317, 12, "i1, i4", uint32_t kind, value;);
GAME_IN(318, 16, "i4, i2, i1", uint32_t a, b, c;);
GAME_IN(319, 20, "i2, i4, i2, i1", uint32_t agent, item, container, slot;);
GAME_IN(320, 28, "i2, i1, i1, i2, i1, i4", uint32_t agent, kind, position, container, slotCount, bagItem;);
GAME_IN(321, 12, "i2, i4", uint32_t agent, amount;);
GAME_IN(322, 12, "i2, i4", uint32_t agent, amount;);
GAME_IN(323, 8, "i2", uint32_t agent;);
GAME_IN(324, 12, "i2, i2", uint32_t agent, container;);
GAME_IN(325, 12, "i2, i1", uint32_t agent, otherAgent;);
GAME_IN(326, 8, "i2", uint32_t agent;);
GAME_IN(327, 24, "i2, i1, i2, i1, i4", uint32_t agent, position, container, slotCount, bagItem;);
GAME_IN(328, 20, "i2, i1, i4, i4", uint32_t agent, set, mainItem, offItem;);
GAME_IN(329, 12, "i2, i1", uint32_t agent, set;);
GAME_IN(330, 16, "i2, i2, i1", uint32_t agent, container, slotCount;);
GAME_IN(332, 20, "i2, i4, i2, i1", uint32_t agent, item, container, slot;);
GAME_IN(333, 16, "i2, i1, i1", uint32_t agent, positionA, positionB;);
GAME_IN(334, 12, "i2, i4", uint32_t agent, item;);
GAME_IN(335, 12, "i2, i2", uint32_t agent, container;);
GAME_IN(336, 12, "i2, i4", uint32_t agent, amount;);
GAME_IN(337, 12, "i2, i4", uint32_t agent, amount;);
GAME_IN(338, 12, "i2, i4", uint32_t agent, item;);
GAME_IN(339, 16, "i2, i4, i4", uint32_t agent, itemA, itemB;);
GAME_IN(341, 20, "i2, i4, i2, i1", uint32_t agent, bagItem, container, slot;);
GAME_IN(342, 16, "i4, i1, i1", uint32_t item, b, c;);
GAME_IN(343, 12, "i4, i4", uint32_t item, value;);
GAME_IN(344, 8, "i4", uint32_t item;);
GAME_IN(345, 20, "i4, i4, i4, i4", uint32_t item, x, y, age;);
GAME_IN(346, 12, "i1, i1", uint32_t slot, value;);
GAME_IN(347, 12, "i4, i2", uint32_t item, agent;);
GAME_IN(348, 12, "i4, i1", uint32_t item, profession;);
GAME_IN(349, 12, "i4, i4", uint32_t a, b;);
GAME_IN(350, 208, "i2, g7{i1, i2, i1, i2, i2, i2, i2}",
        uint32_t agent; struct Entry { uint32_t a, b, c, e[3], d; }; MsgArray<Entry, 7> entries;);
GAME_IN(351, 12, "i4, i4", uint32_t newItem, oldItem;);
GAME_IN(352, 40, "i4, i4, i1, i1, i2, i2, i1, i4, i4",
        uint32_t item, file, type, dye, color, kind, kindByte, flags, amount;);
GAME_IN(353, 40, "i4, i4, i1, i1, i2, i2, i1, i4, i4",
        uint32_t item, file, type, dye, color, kind, kindByte, flags, amount;);
GAME_IN(354, 404, "i4, i4, i4, s64, g64{i4}",
        uint32_t item, key, quantity; char16_t name[64]; MsgArray<uint32_t, 64> modifiers;);
GAME_IN(355, 436, "i4, i4, i1, i1, i2, i2, i1, i4, i4, i4, i4, s64, g64{i4}",
        uint32_t item, file, type, dye, color, kind, kindByte, flags, amount, key, quantity; char16_t name[64];
        MsgArray<uint32_t, 64> modifiers;);
GAME_IN(356, 436, "i4, i4, i1, i1, i2, i2, i1, i4, i4, i4, i4, s64, g64{i4}",
        uint32_t item, file, type, dye, color, kind, kindByte, flags, amount, key, quantity; char16_t name[64];
        MsgArray<uint32_t, 64> modifiers;);
GAME_IN(357, 28, "i2, i4, a3x4", uint32_t a, item; MsgArray<uint32_t, 3> values;);
GAME_IN(358, 4, "-");
GAME_IN(359, 4, "-");
GAME_IN(360, 4, "-");
GAME_IN(361, 8, "i1", uint32_t a;);
GAME_IN(362, 12, "i2, i2", uint32_t a, b;);
GAME_IN(363, 12, "i1, i4", uint32_t a, b;);
GAME_IN(364, 28, "i2, i4, a3x4", uint32_t a, b; MsgArray<uint32_t, 3> values;);
GAME_IN(365, 4, "-");
GAME_IN(366, 4, "-");
GAME_IN(367, 8, "i1", uint32_t a;);

// clang-format on
