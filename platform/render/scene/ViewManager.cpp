/*
 * Gathers a text dump of node trees and cameras in memory and writes it to a file at the end. The
 * two Saves that take an argument append to mText; the one without replaces the file by the whole
 * of mText and keeps the text, so only Release starts afresh. Numbers get 17 digits, with which a
 * double reads back exactly.
 */
#include "render/scene/ViewManager.h"

#include <fstream>
#include <iomanip>
#include <sstream>

#include "render/scene/ARenderNode.h"
#include "windows/SystemServices.h"

namespace VYR::Graphics {

ViewManager::ViewManager(AVirtualDevice*, ARenderCamera* camera, AFragment* fragment)
    : mCamera(camera), mFragment(fragment) {}
ViewManager::~ViewManager() = default;

namespace {

std::string Narrow(const UString* name) { return name ? windows::toPath(name->Text()).string() : std::string(); }

// Nodes at depth 64 are still written, but not what lies below them, which bounds the recursion. A
// null iterator writes nothing, and a node that two parents list comes out under both.
void Write(std::ostream& out, IWorldIterator* nodes, int depth) {
    while (ARenderNode* node = nodes ? nodes->Next() : nullptr) {
        const SBox3 box = node->WorldBox();
        out << std::string(static_cast<std::size_t>(depth) * 2, ' ') << Narrow(node->ClassName()) << " flags "
            << std::hex << node->mFlags.load() << std::dec;
        if (!box.IsEmpty())
            out << " box " << box.mMin.x << ' ' << box.mMin.y << ' ' << box.mMin.z << ' ' << box.mMax.x << ' '
                << box.mMax.y << ' ' << box.mMax.z;
        out << '\n';
        if (depth < 64)
            Write(out, node->GetIterator(AllNodes).get(), depth + 1);
    }
}

} // namespace

DataPackage::DataPackage(const std::wstring& path) : mPath(path) {}
DataPackage::~DataPackage() = default;

bool DataPackage::Save(IWorld* world, const UString* name) {
    if (!world)
        return false;
    std::ostringstream out;
    out << std::setprecision(17) << "world " << Narrow(name) << " nodes " << world->Count() << '\n';
    Write(out, world->GetIterator(AllNodes).get(), 1);
    mText += out.str();
    return true;
}

bool DataPackage::Save(ViewManager* view, const UString* name) {
    if (!view)
        return false;
    std::ostringstream out;
    out << std::setprecision(17) << "view " << Narrow(name) << '\n';
    if (const ARenderCamera* camera = view->Camera())
        for (const Matrix4<double>* matrix : {&camera->ViewMatrix(), &camera->ProjectionMatrix()}) {
            for (int i = 0; i < 16; ++i)
                out << (i ? " " : "  ") << matrix->Data()[i];
            out << '\n';
        }
    mText += out.str();
    return true;
}

bool DataPackage::Save() {
    std::ofstream file(windows::toPath(mPath));
    file << mText;
    // A file that didn't open has its fail bit set already, so this one test covers opening and
    // writing.
    return static_cast<bool>(file.flush());
}
void DataPackage::Release() { mText.clear(); }

} // namespace VYR::Graphics
