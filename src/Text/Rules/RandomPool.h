// Random bytes for secrets: keys, padding and challenges. The game's own luck comes from Random.h.
#pragma once

#include <cstdint>
#include <span>

// Fills the buffer. What it held before is mixed in, so that a caller can add to the randomness. Any thread may call.
void RandomPoolFill(std::span<uint8_t> buffer);
uint32_t RandomPoolGet32();
