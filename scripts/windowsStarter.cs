using System;
using System.Diagnostics;
using System.IO;
using System.Runtime.InteropServices;

/// <summary>What players click on Windows. The runtime is a program of the console, and by itself would open one.</summary>
static class WindowsStarter
{
    [DllImport("user32.dll", CharSet = CharSet.Unicode)]
    static extern int MessageBox(IntPtr owner, string text, string title, uint kind);

    static void Main()
    {
        string folder = AppDomain.CurrentDomain.BaseDirectory;
        string script = Path.Combine(folder, "dist", "main", "start.mjs");
        string runtime = Path.Combine(folder, "node.exe");
        // Of an archive that is only opened, Windows unpacks nothing but the program that is clicked.
        if (!File.Exists(runtime) || !File.Exists(script))
        {
            MessageBox(IntPtr.Zero, "Please unpack the whole archive first, then start the launcher from its new folder.", "Ostrel Launcher", 0x30);
            return;
        }
        ProcessStartInfo start = new ProcessStartInfo(runtime, "\"" + script + "\"" + GetArguments());
        start.UseShellExecute = false;
        start.CreateNoWindow = true;
        // Shortcuts and links are to start the launcher in this way, too.
        start.EnvironmentVariables["TARQ_STARTER"] = typeof(WindowsStarter).Assembly.Location;
        Process.Start(start);
    }

    /// <summary>All that follows the program's own name, just as it was written: so nothing needs to be quoted anew.</summary>
    static string GetArguments()
    {
        string line = Environment.CommandLine;
        int end = line.StartsWith("\"") ? line.IndexOf('"', 1) + 1 : line.IndexOf(' ');
        return end > 0 ? line.Substring(end) : "";
    }
}
