// Installing in steps that can be undone, and uninstalling: the same steps undone without having been taken.
//
// There are two variants of most entries, for the whole machine and for one user. The first that succeeds, or the other of
// one that fails, decides for all steps after it.
#pragma once

#include "Platform/Install/InInstall.h"
#include "Win/Shell.h"

#include <memory>
#include <string>
#include <vector>

enum InStepFlags : uint32_t
{
    IN_STEP_MACHINE = 1,     // as InWhere
    IN_STEP_USER = 2,
    IN_STEP_OPTIONAL = 4     // nothing depends on its success
};

class InStep
{
public:
    InStep(uint32_t stepFlags, std::u16string stepName) : flags(stepFlags), name(std::move(stepName)) {}
    virtual ~InStep() = default;

    // When it fails, it leaves everything as it was.
    virtual bool Apply() = 0;

    // Brings back what Apply found; without Apply, removes what it makes. False, with the last error set, when some of it
    // stays.
    virtual bool Undo() = 0;

    const uint32_t flags;
    const std::u16string name;     // the file or entry that it makes
};
using InSteps = std::vector<std::unique_ptr<InStep>>;

struct InPlan
{
    const char16_t* program;                  // the path that is registered
    const char16_t* written;                  // where the image goes: the same, unless that program runs
    const CptSignedFile* image = nullptr;     // null for uninstalling
    const char16_t* productKey;
    GUID gameId;
};
InSteps InMakeSteps(const InPlan& plan);

// Makes a folder, with those on the way to it, and removes again just what it made.
std::unique_ptr<InStep> InMakeFolderStep(const char16_t* path);

// All of them, or none: true when no step stopped it.
bool InApplySteps(const InSteps& steps);

// Undoes what was installed there, the last step first. Answers a line for each thing that could not be removed.
std::u16string InRemoveSteps(const InSteps& steps, InWhere where);

// Such a line, with the system's error.
std::u16string InExplainLeft(const std::u16string& name, uint32_t error);

// Null where the system has no list of games.
Com<IGameExplorer> InOpenGames();
