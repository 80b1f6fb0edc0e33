#pragma once

#include "older/KW_Dynamic_Routines.h"

#include <string>

/// A dynamic library of the older graphics library, from which one routine is taken. Owned by the registry, loaded
/// once, kept until the process ends; used under the registry's lock.
class BaseModule {
public:
    enum Kind { kDevice = 0, kFontEngine = 2 };

    BaseModule(Kind kind, std::wstring file, std::wstring directory);
    BaseModule(const BaseModule&) = delete;
    ~BaseModule() { unload(); }

    bool load();
    void unload();
    Kind kind() const { return m_kind; }
    const std::wstring& file() const { return m_file; }
    KW_Routine routine() const { return m_routine; }

private:
    const char* routineName() const { return m_kind == kDevice ? "KW_Device" : "KW_Font_Engine"; }

    const Kind m_kind;
    const std::wstring m_file, m_directory;
    KW_Routine m_routine = nullptr;
};

// Any thread. Empty handles when a module can't be loaded, is of another kind, or its routine refuses.

/// New renderer data from a device driver module.
KV_Renderer createDriverRendererData(const std::wstring& file, const std::wstring& directory);
/// A font engine for the renderer; without one the module is only loaded.
KV_Handle<KV_Font_Engine> acquireFontEngine(const KV_Renderer* renderer, const std::wstring& directory);
/// The renderer data that all views share, made by the host's interactive driver on first use. Main thread.
KV_Renderer sharedRendererData();
