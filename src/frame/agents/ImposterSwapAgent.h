#pragma once

/// Makes the agent "ImposterSwapAgent" known to the class factory: it turns nodes into what is drawn by means of the
/// render library's "SwapAgent". At the kernel's start; repeating is harmless.
void createImposterSwapAgent();
/// At the kernel's end.
void removeImposterSwapAgent();
