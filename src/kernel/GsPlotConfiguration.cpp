/*
 * Gives KV_Plot_Config_Manager three independent search paths, each with a getter and a setter
 * over one string member. No path is checked or normalized: a getter returns just the text last
 * set. The interface destructors add no clean-up of their own.
 */
#include "older/KV_Plot_Config.h"

// The plot-configuration library declares these interfaces and takes their destructors and search paths from here.

KV_Plot_Style::~KV_Plot_Style() = default;
KV_Style_Sheet_Configuration::~KV_Style_Sheet_Configuration() = default;
KV_Media_Info::~KV_Media_Info() = default;
KV_Media_Names::~KV_Media_Names() = default;
KV_Plot_Config::~KV_Plot_Config() = default;
KV_Plotter_Data::~KV_Plotter_Data() = default;
KV_Thin_Plot_Config_Manager::~KV_Thin_Plot_Config_Manager() = default;
PCM_Class_Factory::~PCM_Class_Factory() = default;

std::wstring KV_Plot_Config_Manager::get_driver_search_path() const { return driver_search_path; }
std::wstring KV_Plot_Config_Manager::get_udm_search_path() const { return udm_search_path; }
std::wstring KV_Plot_Config_Manager::get_style_sheet_search_path() const { return style_sheet_search_path; }
// The text is copied, so the view need only last for the call.
void KV_Plot_Config_Manager::set_driver_search_path(std::wstring_view path) { driver_search_path = path; }
void KV_Plot_Config_Manager::set_udm_search_path(std::wstring_view path) { udm_search_path = path; }
void KV_Plot_Config_Manager::set_style_sheet_search_path(std::wstring_view path) { style_sheet_search_path = path; }
