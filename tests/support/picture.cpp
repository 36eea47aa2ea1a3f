/*
 * Gives test pictures memory with a forbidden page at either end. The constructor maps the pages,
 * fills the usable part with a known byte and places the rows near one end, so a stray access
 * faults there; gapsAreUntouched later looks for changed bytes around the rows. The comparisons in
 * the header build on the helpers at the end.
 */
#include "support/picture.h"

#include <cstdlib>

#ifdef _WIN32
#include <windows.h>
#else
#include <sys/mman.h>
#endif

namespace tessel::test {
namespace {

constexpr size_t Page = 4096;

// All but the first and the last page may be used.
uint8_t* mapPages(size_t bytes) {
#ifdef _WIN32
  auto* const pages = static_cast<uint8_t*>(VirtualAlloc(nullptr, bytes, MEM_RESERVE, PAGE_NOACCESS));
  const bool mapped = pages && VirtualAlloc(pages + Page, bytes - 2 * Page, MEM_COMMIT, PAGE_READWRITE);
#else
  auto* const pages = static_cast<uint8_t*>(mmap(nullptr, bytes, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  const bool mapped = pages != MAP_FAILED && mprotect(pages + Page, bytes - 2 * Page, PROT_READ | PROT_WRITE) == 0;
#endif
  if (!mapped) throw std::bad_alloc();
  return pages;
}

// How far an emulator reads beyond what it is told to.
int overread() {
  static const char* const bytes = std::getenv("TESSEL_OVERREAD");
  return bytes ? std::atoi(bytes) : 0;
}

bool areUntouched(const uint8_t* first, const uint8_t* end) {
  // Comparing the range with itself shifted by one byte proves that all bytes equal the first.
  return first == end || (*first == GuardedRows::Untouched && std::memcmp(first, first + 1, end - first - 1) == 0);
}

}  // namespace

void GuardedRows::Unmap::operator()(uint8_t* pages) const {
#ifdef _WIN32
  VirtualFree(pages, 0, MEM_RELEASE);
#else
  munmap(pages, bytes);
#endif
}

GuardedRows::GuardedRows(int rowBytes, int height, Placement placement)
    : rowBytes_(rowBytes), height_(height), step_(rowBytes + placement.gap), pages_(nullptr, Unmap{}) {
  if (!placement.atFront) placement.distance += overread();
  // Three rows of 10 bytes with gap 3 and distance 1 use 2 * 13 + 10 + 1 = 37 bytes of one page,
  // so the last row ends 1 byte before the forbidden page. The last row has no gap after it.
  const size_t used = size_t(height - 1) * step_ + rowBytes + placement.distance, usable = (used / Page + 1) * Page;
  pages_ = {mapPages(usable + 2 * Page), Unmap{usable + 2 * Page}};
  uint8_t* const begin = pages_.get() + Page;
  std::memset(begin, Untouched, usable);
  first_ = placement.atFront ? begin + placement.distance : begin + usable - used;
}

bool GuardedRows::gapsAreUntouched() const {
  const uint8_t* gap = pages_.get() + Page;
  // The gap starts at the usable memory's beginning, then at the end of each row; what follows the
  // last row is checked after the loop.
  for (int y = 0; y < height_; gap = row(y++) + rowBytes_)
    if (!areUntouched(gap, row(y))) return false;
  return areUntouched(gap, pages_.get() + pages_.get_deleter().bytes - Page);
}

bool isNear(double actual, double expected, double tolerance) {
  // Equality comes first because the difference of two equal infinities is a NaN.
  return actual == expected || std::abs(actual - expected) <= tolerance || (std::isnan(actual) && std::isnan(expected));
}

testing::AssertionResult differsAt(int x, int y, double actual, double expected) {
  return testing::AssertionFailure() << "element (" << x << ", " << y << ") is " << actual << ", not " << expected;
}

testing::AssertionResult gapsAreUntouched(const GuardedRows& rows) {
  if (rows.gapsAreUntouched()) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "bytes beside the rows were written";
}

}  // namespace tessel::test
