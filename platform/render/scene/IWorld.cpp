/*
 * Defaults for a world without the optional features: notifications are dropped, and loading and
 * saving report false. The plain GetIterator leads back into the derived class, as a walk with
 * filter 0.
 */
#include "render/scene/IWorld.h"

namespace VYR::Objects {

IteratorPtr IWorld::GetIterator() { return GetIterator(0); }
void IWorld::NodeAboutToChange(Graphics::ARenderNode*, std::uint32_t) {}
void IWorld::NodeChanged(Graphics::ARenderNode*, std::uint32_t) {}
bool IWorld::Load(Graphics::DataPackage&) { return false; }
bool IWorld::Save(Graphics::DataPackage&) { return false; }
bool IWorld::IsConsolidated() const { return false; }
bool IWorld::SupportsNotification() const { return false; }
void IWorld::SupportsNotification(bool) {}
Lumex::ILumexWorld* IWorld::ILumexWorld() { return nullptr; }

} // namespace VYR::Objects
