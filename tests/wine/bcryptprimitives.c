// Every Windows 10 has this library, and Wine 8 has not. Programs written in Rust or Go take random bytes from it, and don't load without.
#include <windows.h>
#include <ntsecapi.h>

__declspec(dllexport) BOOL WINAPI ProcessPrng(BYTE *bytes, SIZE_T count) {
  return RtlGenRandom(bytes, count);
}
