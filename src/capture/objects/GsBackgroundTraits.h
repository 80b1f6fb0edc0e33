#pragma once

class GsBackground;
class ZxGiDrawable;

/// Lets a host background object write what it is into the background drawable of its kind. Main thread.
void readBackground(ZxGiDrawable& object, GsBackground& background);
