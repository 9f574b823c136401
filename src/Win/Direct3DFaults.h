// Failures on request: a graphics driver hardly ever loses a device or runs out of memory when a test wants it to.
//
// The environment variable KY_D3D_FAIL asks for one in a running client, as CALL:RESULT[:COUNT[:SKIP[:BETWEEN]]],
// for example Present:0x88760868 or CreateTexture:0x8876017C:3:100.
#pragma once

#include "Win/Types.h"

enum class GfxCall
{
    // of the root object
    GET_ADAPTER_IDENTIFIER,
    GET_DEVICE_CAPS,
    CHECK_FORMAT,     // of textures, targets and depth buffers
    CHECK_MULTISAMPLE,
    ENUM_ADAPTER_MODES,
    CREATE_DEVICE,

    // of the device
    TEST_COOPERATIVE_LEVEL,
    RESET,
    GET_DISPLAY_MODE,     // of the device, and of its adapter
    BEGIN_SCENE,
    END_SCENE,
    CLEAR,
    PRESENT,
    GET_BACK_BUFFER,
    GET_DEPTH_STENCIL_SURFACE,
    SET_RENDER_TARGET,
    SET_DEPTH_STENCIL_SURFACE,
    CREATE_RENDER_TARGET,
    CREATE_DEPTH_STENCIL_SURFACE,
    CREATE_OFFSCREEN_PLAIN_SURFACE,
    GET_RENDER_TARGET_DATA,
    STRETCH_RECT,
    SET_VIEWPORT,
    CREATE_TEXTURE,
    CREATE_CUBE_TEXTURE,
    GET_SURFACE_LEVEL,
    LOCK_TEXTURE,     // or a surface
    UPDATE_TEXTURE,
    CREATE_VERTEX_BUFFER,
    CREATE_INDEX_BUFFER,
    LOCK_BUFFER,
    CREATE_VERTEX_DECLARATION,
    CREATE_VERTEX_SHADER,
    CREATE_PIXEL_SHADER,
    SET_STATE,     // render, sampler and texture-stage states, when they change; transforms, lights, clip planes
    SET_TEXTURE,
    SET_SHADER,       // and their constants
    SET_VERTICES,     // declarations, vertex formats, streams and indices
    DRAW,
    VALIDATE_DEVICE,
    COUNT
};

// Lets the next calls of a kind fail with the result, after as many that still succeed as skip says. A failed call
// changes nothing. D3DERR_DEVICELOST from any call leaves the device lost until a Reset succeeds.
void GfxFailNext(GfxCall call, HRESULT result, int count = 1, int skip = 0);

// Forgets every failure that is still due.
void GfxFailNothing();

// Refuses vertex shaders that need more than the oldest cards had: 12 temporaries, 96 constants, 128 instructions.
void GfxLimitVertexShaders(bool limited);
