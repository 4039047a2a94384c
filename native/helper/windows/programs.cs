/*
 * Looks up the names of running processes, lists the applications in the shell's apps folder, and
 * opens programs by name. A path from the list is what starting an installed application expects;
 * both kinds of opening end in the same shell call.
 */
namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.ComponentModel;
    using System.Diagnostics;

    /// <summary>Running processes, the shell's apps folder, and opening by name.</summary>
    static class Programs
    {
        const string AppsFolder = "shell:AppsFolder";

        /// <summary>Returns null when the process can't be opened.</summary>
        public static ProcessNames ReadNames(int pid)
        {
            // Declared outside the try block so that the catch block can return what was read
            // before the failure.
            ProcessNames names = null;
            try
            {
                using (Process process = Process.GetProcessById(pid))
                {
                    // Must be assigned before the main module is read, which may throw: the caller
                    // then still gets the name, without a description. If the process has already
                    // ended, nothing is assigned and the result is null.
                    names = new ProcessNames { Name = process.ProcessName };
                    names.Description = process.MainModule.FileVersionInfo.FileDescription;
                    return names;
                }
            }
            catch (SystemException)
            {
                // The modules of an administrator's process can't be read; its name can.
                return names;
            }
        }

        public static List<InstalledApp> ListInstalled()
        {
            var apps = new List<InstalledApp>();
            bool isRead = Elements.Attempt(() =>
            {
                dynamic shell = Activator.CreateInstance(Type.GetTypeFromProgID("Shell.Application"));
                foreach (dynamic item in shell.NameSpace(AppsFolder).Items())
                {
                    apps.Add(new InstalledApp { Name = (string)item.Name, Path = (string)item.Path });
                }
                return true;
            });
            // A listing that fails halfway is dropped whole, not returned in part.
            return isRead ? apps : new List<InstalledApp>();
        }

        public static void StartInstalled(string path)
        {
            // The quotes keep a path with spaces together as one argument.
            ShellOpen("explorer.exe", "\"" + AppsFolder + "\\" + path + "\"");
        }

        /// <summary>Opens a program on the search path, a file, or a registered application.</summary>
        public static bool TryShellOpen(string name)
        {
            try
            {
                // A name that the shell can't open raises Win32Exception and gives false; other
                // exceptions reach the caller.
                ShellOpen(name, "");
                return true;
            }
            catch (Win32Exception)
            {
                return false;
            }
        }

        static void ShellOpen(string name, string arguments)
        {
            Process process = Process.Start(new ProcessStartInfo(name, arguments) { UseShellExecute = true });
            // Null when the shell started no new process, for example when a running one took over
            // the file. Disposing releases the handle and leaves the program running.
            if (process != null) process.Dispose();
        }
    }
}
