// What becomes of a line of the chat in a bubble.
#pragma once

#include <string>

// Takes links and paragraphs out of it, up to the first bracket that is neither.
void AtMonologSimplify(std::u16string& text);
