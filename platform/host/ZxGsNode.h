/// Handle of a scene node: owned by the display system, handed back to it by the host.
#pragma once

class ZxGsNode {
public:
    virtual ~ZxGsNode() = default;
};
