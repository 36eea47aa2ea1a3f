// All that a test needs besides what it tests.
#pragma once
#include <gtest/gtest.h>

#include "support/host.h"
#include "support/picture.h"
#include "support/random.h"

namespace tessel::test {

// A number as its type can hold it. On the x87 unit, where references are computed too, a cast may keep more digits.
template <class T>
T asStored(T value) {
  const volatile T stored = value;
  return stored;
}

}  // namespace tessel::test
