#include "capture/QorContext.h"

#include "common/GsGlobals.h"
#include "kernel/GsGraphicsKernel.h"
#include "model/GsModel.h"
#include "view/GsView.h"

ZxDbDatabase* QorContext::database() const { return m_draw.model.database(); }
ZxGiGraphicsKernel* QorContext::graphicsKernel() const { return GsGlobals::get().kernel; }
bool QorContext::isViewDrawable() const { return m_isViewport && m_draw.view.isDrawable(); }
