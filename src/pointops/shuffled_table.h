// A table of 256 bytes as sixteen pages, each of which fits into a register. There a shuffle finds the entries of many
// pixels at once: it goes by the lowest four bits of an index, and yields 0 for a negative one.
//
// The pages of each half of the table are kept as changes from the page before. An index falls by 16 from page to page,
// so a pixel adds up the changes on the way to its own page, and no more. Its highest bit chooses between the halves.
#pragma once
#include "core/vector.h"

namespace tessel::VARIANT::pointops {

template <class Bytes>
class ShuffledTable {
 public:
  explicit ShuffledTable(const uint8_t* entries) {
    for (auto& half : changes_) {
      Bytes before{};
      for (Bytes& change : half) {
        const Bytes page = loadPage(entries);
        change = page ^ std::exchange(before, page);
        entries += PageSize;
      }
    }
  }

  // The count is a multiple of the lanes.
  void lookUp(const uint8_t* from, uint8_t* to, int count) const {
    for (int x = 0; x < count; x += sizeof(Bytes)) store(to + x, entriesOf(load<Bytes>(from + x)));
  }

 private:
  static constexpr int PageSize = 16, PagesPerHalf = 8;

  static Bytes loadPage(const uint8_t* entries) {
    if constexpr (sizeof(Bytes) == 32) return Bytes(_mm256_broadcastsi128_si256(load<__m128i>(entries)));
    else return load<Bytes>(entries);
  }

  static Bytes pick(Bytes page, Bytes index) {
    if constexpr (sizeof(Bytes) == 32) return Bytes(_mm256_shuffle_epi8(__m256i(page), __m256i(index)));
    else return Bytes(_mm_shuffle_epi8(__m128i(page), __m128i(index)));
  }

  Bytes entriesOf(Bytes pixels) const {
    Bytes index = pixels & 127, lower{}, upper{};
    for (int page = 0; page < PagesPerHalf; ++page, index -= PageSize) {
      lower ^= pick(changes_[0][page], index);
      upper ^= pick(changes_[1][page], index);
      asm("" : "+x"(lower), "+x"(upper), "+x"(index));  // in any other order the registers would not suffice
    }
    return LanesLike<int8_t, Bytes>(pixels) < 0 ? upper : lower;
  }

  Bytes changes_[2][PagesPerHalf];
};

}  // namespace tessel::VARIANT::pointops
