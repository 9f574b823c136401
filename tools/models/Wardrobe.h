// What characters are put together from: their skeletons, faces, hair and clothes, as the client combines them.
//
// data/models/Composites.txt says what there is:
//
//     people  MAN WOMAN                the models whose skeletons they have
//     face    man|woman PART ...       to choose from; `hair` has the same
//     under   STYLE                    what lies below all clothes: the parts chest.STYLE, hands.STYLE, legs.STYLE, feet.STYLE
//     cape    PART                     which shows the emblem
//     dress   PROFESSION STYLE FESTIVE     the styles of its armour, and of what it wears for a feast
//     ids     armor|festive FIRST P Q COUNT R PIECE ...
//
// The last one gives composite ids to clothes: FIRST + P x profession + Q x piece + R x n, for n below COUNT.
// What a part looks like doesn't depend on who wears it, but where its picture lies does: each place has files of its own.
#pragma once

#include "ModelFile.h"

bool MakeWardrobe(const std::string& path, const std::vector<Description>& models, const Palette& palette,
                  const Output& output);
