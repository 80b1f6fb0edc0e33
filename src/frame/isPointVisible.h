#pragma once

class GsDrawView;
class ZxGePoint3d;

/// Whether a square of that many pixels at the point would be seen in the view's last picture. True where nothing can
/// be said. Draw thread.
bool isPointVisible(GsDrawView& view, const ZxGePoint3d& point, double size);
