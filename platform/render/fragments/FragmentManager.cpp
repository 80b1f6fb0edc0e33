/*
 * Keeps a table of prototype fragments and hands out clones of them by name. LoadLibrary registers
 * the C++ classes with the factory on its first call, empties the table and lets
 * FragmentFile::Read fill it again through two callbacks, one that finds fragments and one that
 * stores them.
 */
#include "render/fragments/FragmentManager.h"

#include <fstream>
#include <mutex>

#include "render/device/Sys.h"
#include "render/fragments/FragmentFile.h"
#include "render/fragments/LibraryClasses.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "windows/SystemServices.h"

namespace VYR::Graphics {

FragmentManager::FragmentManager() = default;
FragmentManager::~FragmentManager() = default;

AutoPtr<AFragment> FragmentManager::LoadFragment(const UString* name) {
    // The key is the address of the UString, so equal text in another UString object is not found.
    const auto found = mTable.find(name);
    if (found == mTable.end())
        return nullptr;
    AutoPtr<AFragment> copy = found->second->Clone();
    return copy;
}

bool FragmentManager::LoadLibrary(const KString& path) {
    static std::once_flag classes;
    std::call_once(classes, [] {
        AddFrameFragments(ObjModel::Factory());
        AddSceneEffects(ObjModel::Factory());
    });
    mTable.clear();
    const auto report = [&](int line, const std::wstring& text) {
        Sys::Warning((path + L":" + std::to_wstring(line) + L": " + text).c_str());
    };
    std::ifstream file(windows::toPath(path));
    if (!file) {
        Sys::Error((path + L" can't be read, and nothing is drawn without it").c_str());
        return false;
    }
    // What is already stored wins over a class of the same name; the factory is asked for the
    // rest.
    const auto find = [&](const UString* name) {
        AutoPtr<AFragment> fragment = LoadFragment(name);
        if (!fragment)
            fragment = ObjModel::Factory().Create<AFragment>(name);
        return fragment;
    };
    return FragmentFile::Read(
        file, find, [&](const UString* name, AFragment* fragment) { mTable[name] = fragment; }, report);
}

} // namespace VYR::Graphics
