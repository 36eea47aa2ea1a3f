// The routines behind the exports, as one processor variant has them. Each has the type of its export.
#pragma once
#include "core/variant.h"

namespace tessel::VARIANT {

#define EXPORT(module, name, routine) decltype(name) routine;
#include "exports.inc"
#undef EXPORT

}  // namespace tessel::VARIANT
