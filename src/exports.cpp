// The entry points of the library. An export loads its module's dispatch index and jumps through its own table to the
// routine of that processor variant, which finds the arguments where the caller left them and returns to the caller.
//
// The stubs are assembly because the compiler copies the arguments of a forwarding function, doubles even through the
// x87 unit, as soon as one of them is a record.
#include "core/runtime/dispatch.h"

#ifdef _WIN32
#define C_SYMBOL(name) "_" #name
#define JUMP_THROUGH(table, index) \
  "movl " index                    \
  ", %eax\n"                       \
  "jmp *" table " + 4(, %eax, 4)"
#else  // position-independent code learns its own address first
#define C_SYMBOL(name) #name
#define JUMP_THROUGH(table, index) \
  "call 1f\n"                      \
  "1: popl %ecx\n"                 \
  "movl " index                    \
  " - 1b(%ecx), %eax\n"            \
  "jmp *" table " + 4 - 1b(%ecx, %eax, 4)"
#endif

// ---- Modules: an index, and the Init that sets it ----

#define MODULE(module, init)                                                                   \
  [[gnu::used]] static tessel::ModuleDispatchIndex module##Index asm(#module ".index") = {-1}; \
  [[gnu::used]] static Status module##Init() asm(#module ".init");                             \
  Status module##Init() { return tessel::chooseVariant(module##Index); }                       \
  Status init() { return module##Init(); }

MODULE(vision, tessel41qovcvInit)
MODULE(image, tessel41qoviInit)
MODULE(matrix, tessel41qovmInit)

// ---- Exports: a stub, and a table that begins with the entry for index -1 ----

#define FOR_EACH_VARIANT(DO, ...) \
  DO(generic, __VA_ARGS__)        \
  DO(sse2, __VA_ARGS__)           \
  DO(ssse3, __VA_ARGS__) DO(ssse3movbe, __VA_ARGS__) DO(sse41, __VA_ARGS__) DO(avx, __VA_ARGS__) DO(avx2, __VA_ARGS__)
#define ONE(...) +1
static_assert(FOR_EACH_VARIANT(ONE) == tessel::VariantCount);

#define DECLARE(variant, name, routine) \
  namespace tessel::variant {           \
  decltype(name) routine;               \
  }
#define ENTRY(variant, routine) tessel::variant::routine,

template <class Routine>
struct DispatchTable {
  void (*initStub)();
  Routine* routines[tessel::VariantCount];
};

#define EXPORT(module, name, routine)                                                                    \
  FOR_EACH_VARIANT(DECLARE, name, routine)                                                               \
  [[gnu::naked]] static void routine##InitStub() {                                                       \
    asm("call " #module ".init\n" JUMP_THROUGH(#routine ".table", #module ".index"));                    \
  }                                                                                                      \
  [[gnu::used]] static constexpr DispatchTable<decltype(name)> routine##Table asm(#routine ".table") = { \
      routine##InitStub, {FOR_EACH_VARIANT(ENTRY, routine)}};                                            \
  TESSEL_API void routine##ExportStub() asm(C_SYMBOL(name));                                             \
  [[gnu::naked]] void routine##ExportStub() { asm(JUMP_THROUGH(#routine ".table", #module ".index")); }

#include "exports.inc"
