/*
 * Tells the reactors that a drawable ends, when its derived parts are already gone.
 */
#include "host/ZxGiDrawable.h"

#include "host/ZxGiDrawableEvent.h"

ZxGiDrawable::~ZxGiDrawable() { ZxGiDrawableEvent::instance()->destroyed(this); }
