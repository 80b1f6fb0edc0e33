#pragma once

class GsRegenPacket;
class ZxGiDrawable;

// Two ways to let a packet's drawable draw itself into the packet's stream. Main thread, outside any view's draw walk.

/// Through the view's draw adapters: all that entities can draw is recorded, with the attributes of the place where the
/// walk met the node.
void drawThroughAdapters(GsRegenPacket& packet, ZxGiDrawable& drawable);
/// Without a view: calls are only noted, and what takes long is left to the regen thread.
void drawThroughContext(GsRegenPacket& packet, ZxGiDrawable& drawable);
