// Keeps the library buildable while it is empty.
namespace {
[[maybe_unused]] int placeholder = 0;
}
