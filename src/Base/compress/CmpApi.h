// Compressed blocks: the format in which the archive stores its files and the servers send theirs.
//
// A block carries no lengths: the caller keeps the uncompressed and the stored length beside it. Equal lengths
// mean that the bytes are stored as they are. Both functions may be called on any thread.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// Compresses the source and answers the stored length, which is never above the source's.
// The destination holds at least as many bytes as the source and overlaps neither of the others.
// With a reference of a similar size, typically an older version of the same data, the block is coded against it
// and can only be read with the same reference. Flags are reserved and must be 0.
size_t CmpCompress(std::span<uint8_t> destination, std::span<const uint8_t> source,
                   std::span<const uint8_t> reference = {}, uint32_t flags = 0);

// Fills the destination, whose size is the uncompressed length, from a stored block. False for corrupt data:
// the destination may then hold a part of them. The block has no checksum; who needs one keeps it beside the block.
// The uncompressed length often comes from outside as well: bound it before you allocate the destination.
bool CmpDecompress(std::span<uint8_t> destination, std::span<const uint8_t> source,
                   std::span<const uint8_t> reference = {});
