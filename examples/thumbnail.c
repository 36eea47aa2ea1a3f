/*
 * Shrinks a chequered grey picture to a quarter of its sides and prints one pixel of the
 * thumbnail. The size of the work buffer is asked for first, with the regions and interpolation of
 * the resizing itself.
 */
#include <stdio.h>
#include <stdlib.h>
#include <tessel.h>

int main(void) {
  static uint8_t picture[480][640], thumbnail[120][160];
  const ImageSize size = {640, 480};
  const ImageRect from = {0, 0, 640, 480}, to = {0, 0, 160, 120};
  for (int y = 0; y < 480; ++y)
    for (int x = 0; x < 640; ++x) picture[y][x] = (x + y) % 2 ? 200 : 0;

  int32_t bytes;
  if (tessel41qoviResizeGetBufSize(from, to, 1, Lanczos | AntialiasFlag, &bytes) != StatusOk) return 1;
  uint8_t* buffer = malloc(bytes);
  const double factor = 0.25, shift = factor / 2;  // with AntialiasFlag, this keeps the picture in its place
  // If malloc has failed, this returns StatusNullPointer, and free accepts the null.
  const Status status =
      tessel41qoviResizeSqrPixel_8u_C1R(&picture[0][0], size, 640, from, &thumbnail[0][0], 160, to, factor, factor,
                                        shift, shift, Lanczos | AntialiasFlag, buffer);
  free(buffer);
  printf("status %d: a chequer of 0 and 200 has become %d\n", (int)status, thumbnail[60][80]);
  return status;
}
