// Stand-in for a Windows program that exists here only for Linux, such as Java or the browser. Requests the Linux program from
// relay.mjs, forwards input and output, and ends together with it.
#include <winsock2.h>
#include <io.h>
#include <stdio.h>

// Subjects of messages to relay.mjs, besides the numbers of file descriptors. That file describes the format.
enum { PASSWORD = 10, WORD_OF_COMMAND, VARIABLE, FOLDER, EXIT_CODE };

#pragma pack(1)
typedef struct { BYTE subject; DWORD length; } Head;

static SOCKET relay;
static CRITICAL_SECTION sending;

static void sendMessage(BYTE subject, const void *bytes, DWORD length) {
  Head head = { subject, length };
  WSABUF parts[] = { { sizeof head, (char *)&head }, { length, (char *)bytes } };
  DWORD sent;
  EnterCriticalSection(&sending);
  WSASend(relay, parts, 2, &sent, 0, NULL, NULL);
  LeaveCriticalSection(&sending);
}

static void sendText(BYTE subject, const wchar_t *text) {
  sendMessage(subject, text, wcslen(text) * sizeof *text);
}

static void receive(void *bytes, int length) {
  for (int done = 0, count; done < length; done += count) {
    count = recv(relay, (char *)bytes + done, length - done, 0);
    if (count <= 0) ExitProcess(1);
  }
}

static DWORD WINAPI passInputOn(void *number) {
  BYTE descriptor = (INT_PTR)number;
  char bytes[65536];
  DWORD count;
  while (ReadFile((HANDLE)_get_osfhandle(descriptor), bytes, sizeof bytes, &count, NULL) && count > 0) sendMessage(descriptor, bytes, count);
  sendMessage(descriptor, bytes, 0);
  return 0;
}

static void connectToRelay(void) {
  // The relay's port and password are read from a file, as some programs are started without their parent's environment variables.
  FILE *file = fopen("C:\\relay.txt", "r");
  unsigned short port;
  wchar_t password[64];
  if (!file || fwscanf(file, L"%hu %63ls", &port, password) != 2) ExitProcess(1);
  fclose(file);

  WSADATA unused;
  WSAStartup(MAKEWORD(2, 2), &unused);
  relay = socket(AF_INET, SOCK_STREAM, 0);
  struct sockaddr_in address = { .sin_family = AF_INET, .sin_port = htons(port), .sin_addr.s_addr = htonl(INADDR_LOOPBACK) };
  if (connect(relay, (struct sockaddr *)&address, sizeof address)) ExitProcess(1);
  setsockopt(relay, IPPROTO_TCP, TCP_NODELAY, (char *)&(BOOL){ TRUE }, sizeof(BOOL));
  sendText(PASSWORD, password);
}

/** Converts an argument like Java does on Windows: characters outside of the system's code page become similar ones, or question marks. */
static wchar_t *readAsJava(const wchar_t *word) {
  static char bytes[32768];
  static wchar_t text[32768];
  WideCharToMultiByte(1252, 0, word, -1, bytes, sizeof bytes, NULL, NULL);
  MultiByteToWideChar(1252, 0, bytes, -1, text, ARRAYSIZE(text));
  return text;
}

int wmain(int count, wchar_t **words, wchar_t **variables) {
  static wchar_t path[32768];
  InitializeCriticalSection(&sending);
  connectToRelay();

  GetModuleFileNameW(NULL, path, ARRAYSIZE(path));
  sendText(WORD_OF_COMMAND, path);
  BOOL isJava = !wcsncmp(wcsrchr(path, L'\\') + 1, L"java", 4);
  for (int index = 1; index < count; index++) sendText(WORD_OF_COMMAND, isJava ? readAsJava(words[index]) : words[index]);
  while (*variables) sendText(VARIABLE, *variables++);
  GetCurrentDirectoryW(ARRAYSIZE(path), path);
  sendText(FOLDER, path);

  // Forwards stdin, and descriptor 3, from which the browser reads its commands.
  CreateThread(NULL, 0, passInputOn, (void *)0, 0, NULL);
  CreateThread(NULL, 0, passInputOn, (void *)3, 0, NULL);
  for (;;) {
    Head head;
    DWORD written;
    receive(&head, sizeof head);
    BYTE *bytes = malloc(head.length);
    receive(bytes, head.length);
    if (head.subject == EXIT_CODE) ExitProcess(bytes[0]);
    WriteFile((HANDLE)_get_osfhandle(head.subject), bytes, head.length, &written, NULL);
    free(bytes);
  }
}
