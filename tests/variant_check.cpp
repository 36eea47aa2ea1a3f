// Ends a test program as skipped, before any of its code has run, on a processor that lacks the program's variant.
#include <cstdlib>

#include "core/runtime/dispatch.h"

[[gnu::constructor(101)]] static void skipWithoutVariant() {
  constexpr int skipped = 77;
  if (!tessel::canRun(tessel::CodeVariant(REQUIRED_VARIANT))) std::_Exit(skipped);
}
