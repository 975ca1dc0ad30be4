using System;
using System.Diagnostics;
using System.IO;

/// <summary>What players click on Windows. The runtime is a program of the console, and by itself would open one.</summary>
static class WindowsStarter
{
    static void Main()
    {
        string folder = AppDomain.CurrentDomain.BaseDirectory;
        string script = Path.Combine(folder, "dist", "main", "start.mjs");
        ProcessStartInfo start = new ProcessStartInfo(Path.Combine(folder, "node.exe"), "\"" + script + "\"" + GetArguments());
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
