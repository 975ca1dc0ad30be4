import { chmod, writeFile } from 'node:fs/promises'
import { basename } from 'node:path'
import type { ShortcutOptions } from '../DesktopHost.ts'
import { formatCommand, formatDesktopEntry } from './desktopEntry.ts'
import { getProgramCommand } from './programCommand.ts'
import { runPowerShell } from './runProgram.ts'

/** Writes shortcuts with Unicode names. Windows' scripting object `WScript.Shell` supports only the system's code page. */
const SHORTCUT_CLASS = `
Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;
using System.Runtime.InteropServices.ComTypes;
using System.Text;

public static class Shortcut {
  // Only the order of the methods counts, not what those take that nobody calls.
  [ComImport, Guid("000214f9-0000-0000-c000-000000000046"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
  interface IShellLinkW {
    void GetPath();
    void GetIDList();
    void SetIDList();
    void GetDescription();
    void SetDescription();
    void GetWorkingDirectory();
    void SetWorkingDirectory([MarshalAs(UnmanagedType.LPWStr)] string folder);
    void GetArguments();
    void SetArguments([MarshalAs(UnmanagedType.LPWStr)] string words);
    void GetHotkey();
    void SetHotkey();
    void GetShowCmd();
    void SetShowCmd();
    void GetIconLocation([Out, MarshalAs(UnmanagedType.LPWStr)] StringBuilder file, int size, out int index);
    void SetIconLocation([MarshalAs(UnmanagedType.LPWStr)] string file, int index);
    void SetRelativePath();
    void Resolve();
    void SetPath([MarshalAs(UnmanagedType.LPWStr)] string program);
  }

  [ComImport, Guid("00021401-0000-0000-c000-000000000046"), ClassInterface(ClassInterfaceType.None)]
  class ShellLink {}

  public static void Write(string path, string program, string words, string folder, string icon) {
    var link = (IShellLinkW)new ShellLink();
    link.SetPath(program);
    link.SetArguments(words);
    link.SetWorkingDirectory(folder);
    if (!string.IsNullOrEmpty(icon)) link.SetIconLocation(icon, 0);
    ((IPersistFile)link).Save(path, true);
  }

  public static void RepointIcon(string path, string before, string now) {
    var link = (IShellLinkW)new ShellLink();
    var file = (IPersistFile)link;
    file.Load(path, 0);
    var icon = new StringBuilder(32768);
    int index;
    link.GetIconLocation(icon, icon.Capacity, out index);
    var old = Environment.ExpandEnvironmentVariables(icon.ToString());
    var start = before.TrimEnd('\\\\') + '\\\\';
    if (!old.StartsWith(start, StringComparison.OrdinalIgnoreCase)) return;
    link.SetIconLocation(now.TrimEnd('\\\\') + '\\\\' + old.Substring(start.Length), index);
    file.Save(path, true);
  }
}
'@`

/** Writes a shortcut to the launcher. Resolves with false on macOS, which has no such files. */
export async function writeShortcut(path: string, { args = [], icon = '' }: ShortcutOptions): Promise<boolean> {
  const command = [...getProgramCommand(), ...args]
  if (process.platform === 'win32') {
    const [target, ...words] = command
    const values = { TARQ_PATH: path, TARQ_TARGET: target, TARQ_ARGS: words.map(quoteForWindows).join(' '), TARQ_FOLDER: process.cwd(), TARQ_ICON: icon }
    const write = '[Shortcut]::Write($env:TARQ_PATH, $env:TARQ_TARGET, $env:TARQ_ARGS, $env:TARQ_FOLDER, $env:TARQ_ICON)'
    return (await runPowerShell(`${SHORTCUT_CLASS}\n${write}`, values)).code === 0
  }
  if (process.platform !== 'linux') return false
  await writeFile(path, formatDesktopEntry({ Name: basename(path, '.desktop'), Exec: formatCommand(command), ...(icon && { Icon: icon }) }))
  // Desktops only start an entry that is executable.
  await chmod(path, 0o755)
  return true
}

/** Corrects the icons of the shortcuts in the folder `desktop`, after the folder with the icon files has been moved. */
export async function repointWindowsIcons(desktop: string, before: string, now: string): Promise<void> {
  // A shortcut that cannot be read or changed must not stop the others.
  const script = `${SHORTCUT_CLASS}
foreach ($file in [IO.Directory]::GetFiles($env:TARQ_DESKTOP, '*.lnk')) {
  try { [Shortcut]::RepointIcon($file, $env:TARQ_BEFORE, $env:TARQ_NOW) } catch {}
}`
  await runPowerShell(script, { TARQ_DESKTOP: desktop, TARQ_BEFORE: before, TARQ_NOW: now })
}

/** Quotes an argument the way Windows programs parse their command line: backslashes only count before a quote. */
export function quoteForWindows(word: string): string {
  return `"${word.replace(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, '$&$&')}"`
}
