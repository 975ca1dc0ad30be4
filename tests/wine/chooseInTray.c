// chooseInTray LAUNCHER ENTRY: chooses the entry with this number in the tray menu of the launcher with this process id. Wine
// shows no tray icons here, so this program sends the message of a click. Fails if the icon's window does not exist yet.
#include <windows.h>
#include <tlhelp32.h>

static DWORD findParent(DWORD process) {
  HANDLE all = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
  PROCESSENTRY32 each = { sizeof each };
  for (BOOL isThere = Process32First(all, &each); isThere; isThere = Process32Next(all, &each)) {
    if (each.th32ProcessID == process) return each.th32ParentProcessID;
  }
  return 0;
}

int main(int count, char **words) {
  for (HWND window = NULL; (window = FindWindowExA(NULL, window, "SystrayClass", NULL)); ) {
    DWORD owner;
    GetWindowThreadProcessId(window, &owner);
    if (findParent(owner) == atoi(words[1])) return !PostMessageA(window, WM_COMMAND, atoi(words[2]), 0);
  }
  return 1;
}
