#pragma once

/// Makes the agent "ImposterSwapAgent" known to the class factory: it turns nodes into what is drawn, as the render
/// library's "SwapAgent" does, and can show a node as a single point. At the kernel's start; repeating is harmless.
void createImposterSwapAgent();
/// At the kernel's end.
void removeImposterSwapAgent();
