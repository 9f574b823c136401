// Expansion: model files travel and are stored compact; from them come the streams that the client reads.
#pragma once

#include "Base/rtl/Ids.h"

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

// An animation file that a model refers to. Empty what there is none of.
struct ModelAnimationFile
{
    std::vector<uint8_t> expanded;
    std::vector<uint8_t> compact;     // tells which files it refers to in turn
};
using ModelFindAnimation = std::function<ModelAnimationFile(const std::u16string& name)>;

struct ModelExpanded
{
    bool isWhole = false;     // else some chunk was damaged, and is left out
    std::vector<uint8_t> model;
    std::vector<uint8_t> collision;
    std::vector<uint8_t> picture;
    std::vector<uint8_t> pictureMask;
};

// Any thread may call it: it depends on its arguments alone. The name is for log lines. Nothing for what is no model,
// or is cut off. Without a way to find animation files the model has only its own sequences.
ModelExpanded ModelExpand(std::span<const uint8_t> compact, const char16_t* name,
                          const ModelFindAnimation& findAnimation);

// Expands a file of the archive and stores its streams there. False when it was damaged. With a place for the state, the
// pictures wait for a second call.
struct ModelBloatState;
bool ModelBloatFile(FileId file, std::span<const uint8_t> compact, std::shared_ptr<ModelBloatState>* state = nullptr);

// Stores only the pictures. False when the model has none.
bool IMdlDecompUnpackUiImpostor(FileId file);

// The image file in a chunk with a picture, behind the header that most of them have.
std::span<const uint8_t> ModelGetPictureFile(std::span<const uint8_t> chunk);
