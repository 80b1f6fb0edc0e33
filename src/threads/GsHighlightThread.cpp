#include "threads/GsHighlightThread.h"

GsHighlightThread::GsHighlightThread() : GsRequestBasedThread("GS Highlight Thread", true) {}
GsHighlightThread::~GsHighlightThread() { stop(); }

// Models apply their highlights at once, so there is never anything to wait for.
void GsHighlightThread::synchronize(bool) {}
void GsHighlightThread::deferRelease(GsNode*) {}
