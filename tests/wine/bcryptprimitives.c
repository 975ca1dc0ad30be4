// Wine 8 lacks this library of Windows 10. Programs written in Rust or Go get random bytes from it, and do not start without it.
#include <windows.h>
#include <ntsecapi.h>

__declspec(dllexport) BOOL WINAPI ProcessPrng(BYTE *bytes, SIZE_T count) {
  return RtlGenRandom(bytes, count);
}
