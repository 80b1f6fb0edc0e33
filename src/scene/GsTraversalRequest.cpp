/*
 * Keeps a stack of accumulated transforms for a walk that the view carries out; the bottom entry
 * stays, so that there is a last one to read, and isIdentity follows each change.
 */
#include "scene/GsTraversalRequest.h"

#include "common/GsMatrixHelpers.h"
#include "scene/GsViewState.h"

void GsTraversalRequest::begin(GsSceneModel& model) {
    clearTransforms();
    depth = 0;
    view->traverseForHost(*this, model);
}

void GsTraversalRequest::clearTransforms() {
    transforms.assign(1, ZxGeMatrix3d::kIdentity);
    isIdentity = true;
}

void GsTraversalRequest::pushTransform(const KV_Matrix& matrix) {
    transforms.push_back(transforms.back() * copyKvMatrixToGeMatrix(matrix));
    // Tested on the product, since moves by 5 and by -5 cancel out.
    isIdentity = transforms.back().isEqualTo(ZxGeMatrix3d::kIdentity);
}

// Pushes instead of overwriting, so that one popTransform brings back what held before.
void GsTraversalRequest::pushPlace(const KV_Matrix& matrix) {
    transforms.push_back(copyKvMatrixToGeMatrix(matrix));
    isIdentity = transforms.back().isEqualTo(ZxGeMatrix3d::kIdentity);
}

void GsTraversalRequest::popTransform() {
    if (transforms.size() > 1)
        transforms.pop_back();
    isIdentity = transforms.back().isEqualTo(ZxGeMatrix3d::kIdentity);
}
