/* Is compiled with a default convention in which the callee pops its arguments, and without a frame pointer. Unless the
 * header overrides that convention, the stack is off after the call, and the return goes astray. */
#include <tessel.h>

__attribute__((noipa)) static int32_t bufferSize(void) {
  const ImageSize mask = {3, 3};
  int32_t bytes = 0;
  tessel41qoviFilterMaxGetBufferSize_32f_C1R(10, mask, &bytes);
  return bytes;
}

int main(void) { return bufferSize() != 512; }
