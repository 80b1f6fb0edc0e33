#pragma once

#include "older/KV_Renderer.h"

namespace Veltrane::Tessaro::PAL {
class FontProvider;
}

/// What the loader's answer is cast to. Each call may answer a new object with count 0, or null.
using KW_Routine = void (*)();
using KW_Device_Routine = KV_Renderer_Data* (*)();
using KW_Font_Engine_Routine = KV_Font_Engine* (*)(KV_Renderer renderer,
                                                   Veltrane::Tessaro::PAL::FontProvider* provider);

/// Driver modules, all built in: "KW_Device" of the device modules and "KW_Font_Engine" of "gdifont17.pvd"; else null.
KW_Routine KW_Load_Current_Dynamic_Routine(const wchar_t* file, const char* routine, const wchar_t* directory,
                                           int* status = nullptr);
void KW_Unload_Dynamic_Routine(const wchar_t* file, const char* routine, int* status = nullptr);
/// Loads not yet unloaded.
int KW_Loaded_Routines();
/// The module can't be loaded from now on.
void KW_Forget_Module(const std::wstring& file);
