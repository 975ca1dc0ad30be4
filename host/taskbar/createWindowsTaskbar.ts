/*
 * Passes progress and attention requests to a PowerShell helper as lines of text on its input. The
 * script compiles a small class around the native calls, then handles line after line until its
 * input ends. It looks up the main window of the given process anew for each command, so a window
 * that opens later is found too.
 */
import type { ChildProcess } from 'node:child_process'
import { startPowerShell } from '../system/runProgram.ts'
import type { Taskbar } from './Taskbar.ts'

/** Reads one command per line: "progress" with a percentage, negative to remove the bar, or "flash" with 1 or 0. */
const SCRIPT = `
Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;

public static class Taskbar {
  [ComImport, Guid("ea1afb91-9e28-4b86-90e9-9e9f8a5eefaf"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
  interface ITaskbarList3 {
    void HrInit();
    void AddTab(IntPtr window);
    void DeleteTab(IntPtr window);
    void ActivateTab(IntPtr window);
    void SetActiveAlt(IntPtr window);
    void MarkFullscreenWindow(IntPtr window, bool isFullscreen);
    void SetProgressValue(IntPtr window, ulong completed, ulong total);
    void SetProgressState(IntPtr window, int state);
  }

  [ComImport, Guid("56fdf344-fd6d-11d0-958a-006097c9a090"), ClassInterface(ClassInterfaceType.None)]
  class TaskbarList {}

  [StructLayout(LayoutKind.Sequential)]
  struct FlashInfo { public uint Size; public IntPtr Window; public uint Flags; public uint Count; public uint Timeout; }

  [DllImport("user32.dll")]
  static extern bool FlashWindowEx(ref FlashInfo info);

  static readonly ITaskbarList3 List = (ITaskbarList3)new TaskbarList();

  static Taskbar() { List.HrInit(); }

  public static void SetProgress(IntPtr window, int percents) {
    if (percents < 0) List.SetProgressState(window, 0);
    else List.SetProgressValue(window, (ulong)percents, 100);
  }

  public static void Flash(IntPtr window, bool on) {
    // Frame and taskbar entry, until the window comes forward.
    var info = new FlashInfo { Window = window, Flags = on ? 15u : 0u, Count = uint.MaxValue };
    info.Size = (uint)Marshal.SizeOf(info);
    FlashWindowEx(ref info);
  }
}
'@
while ($line = [Console]::In.ReadLine()) {
  $command, $value = $line -split ' '
  $window = (Get-Process -Id $env:TARQ_PID).MainWindowHandle
  if ($command -eq 'progress') { [Taskbar]::SetProgress($window, [int]$value) } else { [Taskbar]::Flash($window, $value -eq '1') }
}`

/** The taskbar can only be changed through native Windows functions. A PowerShell process, started at the first use, calls them. */
export function createWindowsTaskbar(pid: number): Taskbar {
  // Shared by both methods, so that the class is compiled once and commands are handled in the
  // order of the calls.
  let helper: ChildProcess | undefined
  const send = (command: string, value: number) => {
    if (!helper) {
      helper = startPowerShell(SCRIPT, { TARQ_PID: `${pid}` })
      // Without a listener, Node throws an `error` event as an exception. A PowerShell that cannot
      // start, or has ended before a write, must not take the launcher with it.
      helper.on('error', () => {})
      helper.stdin!.on('error', () => {})
    }
    // The line break completes the command for `ReadLine`. Lines written while the script is still
    // compiling wait in the pipe.
    helper.stdin!.write(`${command} ${value}\n`)
  }
  return {
    // 0.426 is sent as 43. Negative numbers become -1 before any rounding, as -0.001 would
    // otherwise round to zero and show an empty bar instead of removing it.
    setProgress: (progress) => send('progress', progress < 0 ? -1 : Math.round(progress * 100)),
    flash: (on) => send('flash', on ? 1 : 0),
  }
}
