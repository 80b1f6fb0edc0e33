// Diagnostic save of a scene into a small text file. Draw thread.
#pragma once

#include <string>
#include <vector>

#include "render/device/ARenderCamera.h"
#include "render/fragments/AFragment.h"
#include "render/scene/IWorld.h"

namespace VYR::Graphics {

class ViewManager {
public:
    ViewManager(AVirtualDevice*, ARenderCamera*, AFragment*);
    virtual ~ViewManager();
    ARenderCamera* Camera() const { return mCamera.Get(); }
    AFragment* Fragment() const { return mFragment.Get(); }

private:
    AutoPtr<ARenderCamera> mCamera;
    AutoPtr<AFragment> mFragment;
};

class DataPackage {
public:
    explicit DataPackage(const std::wstring& path);
    ~DataPackage();
    bool Save(IWorld*, const UString* name);
    bool Save(ViewManager*, const UString* name);
    /// Writes the file; false when the path can't be written.
    bool Save();
    void Release();

private:
    std::wstring mPath;
    std::string mText;
};

} // namespace VYR::Graphics
