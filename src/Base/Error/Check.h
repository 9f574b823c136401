// Checks of what callers pass and of what must hold.
//
// A check that fails is reported, and in the client the report ends the process; in tests the call goes on.
// So every site is  if (!ED_CHECK(condition)) return neutral;  and nothing that failed its check is used.
// Data from files, servers or players is never checked here: it is refused with an error.
#pragma once

// Reports a failed check: what was expected, and where. A null file stands for "EdError.cpp".
void EdAssertFailed(const char* expression, const char* file, int line);

// What happens on a failed check. The one that stands when the program starts writes the crash report and
// ends the process. Answers the handler that stood before; null brings back the first one.
using EdAssertHandler = void (*)(const char* expression, const char* file, int line);
EdAssertHandler EdSetAssertHandler(EdAssertHandler handler);

// The path of a source file from its folder in src/ on, whatever folder the build ran in.
constexpr const char* EdSourceName(const char* path)
{
    const char* name = path;
    for (const char* at = path; *at; ++at)
        if (at[0] == 's' && at[1] == 'r' && at[2] == 'c' && at[3] == '/')
            name = at + 4;
    return name;
}

#define ED_SOURCE_FILE EdSourceName(__FILE__)

// True when the condition holds; else reports it and is false.
#define ED_CHECK(condition)                                                                                            \
    (__builtin_expect(static_cast<bool>(condition), 1) || (EdAssertFailed(#condition, ED_SOURCE_FILE, __LINE__), false))

// Reports a state that must not be reached, with a message of its own.
#define ED_FAIL(message) EdAssertFailed(message, ED_SOURCE_FILE, __LINE__)

// Whether this build looks after each change whether what a module keeps is still in order. In others the functions named
// Validate... do nothing.
#ifdef NDEBUG
constexpr bool ED_VALIDATES = false;
#else
constexpr bool ED_VALIDATES = true;
#endif
