// Part of each library. Its static objects are never destroyed, for hosts keep the system in static objects of their
// own, which may end after those of the libraries. What belongs to a thread still goes with it.

/// The compiler has every static object registered here to be destroyed at the end of the program. Hidden, this stands
/// before the one of the C library for the code of this library alone.
extern "C" [[gnu::visibility("hidden")]] int __cxa_atexit(void (*)(void*), void*, void*) { return 0; }
