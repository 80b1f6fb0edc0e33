/*
 * Answers an entity's questions about its surroundings from the draw state, the model and the
 * global kernel.
 */
#include "capture/QorContext.h"

#include "common/GsGlobals.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"

ZxDbDatabase* QorContext::database() const { return m_draw.model.database(); }
ZxGiGraphicsKernel* QorContext::graphicsKernel() const { return GsGlobals::get().kernel; }
// A world draw answers false here, whatever its view says.
bool QorContext::isViewDrawable() const { return m_isViewport && m_draw.view.isDrawable(); }
