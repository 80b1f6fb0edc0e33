#pragma once

class GsRegenPacket;
class ZxGiDrawable;

/// Lets a packet's drawable draw itself into the packet's stream. Main thread, outside any view's draw walk.
void drawDrawableGsPath(GsRegenPacket& packet, ZxGiDrawable& drawable);
