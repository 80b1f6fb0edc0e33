/*
 * Gives plot-configuration objects a set of separate base classes, each with a virtual destructor,
 * so that an object can be deleted through a pointer to its base. A manager beside them keeps
 * three search paths as wide strings and reaches them through getters and setters. Destructors and
 * path methods are only declared here, so a program must link against their definitions.
 */
#pragma once

#include <string>
#include <string_view>

/// Plot-configuration interfaces. The graphics system defines and exports their destructors and the search paths.
class KV_Plot_Style {
public:
    virtual ~KV_Plot_Style();
};
class KV_Style_Sheet_Configuration {
public:
    virtual ~KV_Style_Sheet_Configuration();
    // Untyped and null at first; a user must know the real type before casting.
    void* data = nullptr;
};
class KV_Media_Info {
public:
    virtual ~KV_Media_Info();
};
class KV_Media_Names {
public:
    virtual ~KV_Media_Names();
};
class KV_Plot_Config {
public:
    virtual ~KV_Plot_Config();
};
class KV_Plotter_Data {
public:
    virtual ~KV_Plotter_Data();
};
class KV_Thin_Plot_Config_Manager {
public:
    virtual ~KV_Thin_Plot_Config_Manager();
};
class PCM_Class_Factory {
public:
    virtual ~PCM_Class_Factory();
};

// Unlike the classes above it has no virtual destructor, so an object of a derived class must not
// be deleted through a pointer to this one.
class KV_Plot_Config_Manager {
public:
    std::wstring get_driver_search_path() const;
    std::wstring get_udm_search_path() const;
    std::wstring get_style_sheet_search_path() const;
    void set_driver_search_path(std::wstring_view path);
    void set_udm_search_path(std::wstring_view path);
    void set_style_sheet_search_path(std::wstring_view path);

    std::wstring driver_search_path, udm_search_path, style_sheet_search_path;
};
