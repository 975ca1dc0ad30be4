using System;
using System.Diagnostics;
using System.IO;
using System.Runtime.InteropServices;

/// <summary>Program with which users start the launcher on Windows. Starting node.exe directly would open a console window.</summary>
static class WindowsStarter
{
    [DllImport("user32.dll", CharSet = CharSet.Unicode)]
    static extern int MessageBox(IntPtr owner, string text, string title, uint kind);

    [DllImport("user32.dll")]
    static extern bool AllowSetForegroundWindow(int process);

    static void Main()
    {
        string folder = AppDomain.CurrentDomain.BaseDirectory;
        string script = Path.Combine(folder, "dist", "main", "start.mjs");
        string runtime = Path.Combine(folder, "node.exe");
        // If the user starts this program from within the archive, Windows extracts only this one file.
        if (!File.Exists(runtime) || !File.Exists(script))
        {
            MessageBox(IntPtr.Zero, "Please unpack the whole archive first, then start the launcher from its new folder.", "Ostrel Launcher", 0x30);
            return;
        }
        ProcessStartInfo start = new ProcessStartInfo(runtime, "\"" + script + "\"" + GetArguments());
        start.UseShellExecute = false;
        start.CreateNoWindow = true;
        // The launcher needs this path to create shortcuts and links that start it in the same way.
        start.EnvironmentVariables["TARQ_STARTER"] = typeof(WindowsStarter).Assembly.Location;
        // Windows lets only the program that the user has just started bring a window to the front. This one passes that on (-1: to every
        // process), as the window may belong to a launcher that is already running.
        AllowSetForegroundWindow(-1);
        Process.Start(start);
    }

    /// <summary>Returns the arguments exactly as they were written, so that they need not be quoted again.</summary>
    static string GetArguments()
    {
        string line = Environment.CommandLine;
        int end = line.StartsWith("\"") ? line.IndexOf('"', 1) + 1 : line.IndexOf(' ');
        return end > 0 ? line.Substring(end) : "";
    }
}
