/*
 * Brings a running app forward by name, or starts one and waits for its window. Launch searches
 * the running apps first, then the Start menu list, and last hands the name to the shell. After a
 * start, WaitForNewWindow looks for a window that was not among those noted beforehand. If none
 * appears, Launch still returns a Record, for an app with a similar name or for one without
 * windows.
 */
namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Linq;

    sealed class ProcessNames
    {
        public string Name, Description;
    }

    /// <summary>An app that the Start menu lists. One app may be listed under several names.</summary>
    sealed class InstalledApp
    {
        public string Name, Path;
    }

    /// <summary>Brings up a running app, or starts one by the name that a person would use.</summary>
    static class Launcher
    {
        /// <summary>
        /// The listing runs once, at the first search in StartMenuApp; bringing a running app
        /// forward does without it.
        /// </summary>
        static readonly Lazy<List<InstalledApp>> Installed = new Lazy<List<InstalledApp>>(Programs.ListInstalled);

        public static Record Launch(string name)
        {
            name = name.Trim();
            if (name == "") throw new RpcError("missing 'app'");
            // This must be noted before the start, or the new window would count as known.
            var known = new HashSet<IntPtr>(AppWindows.TopWindows());
            int frontPid = AppWindows.FrontPid();
            // The last comparison lets a path match: C:\Tools\Editor.exe finds a running app with
            // the Id editor.
            AppInfo running = AppWindows.Apps().Find(app =>
                Same(app.Id, name) || Same(app.Name, name) || Same(app.Id, ProgramName(name)));
            if (running != null)
            {
                Foreground.Activate(running.Windows[0]);
                return AppWindows.Summary(running, running.Pid);
            }

            string path = StartMenuApp(name);
            // The last point at which a cancel prevents the start.
            RequestLoop.ThrowIfCancelled();
            if (path != null) Programs.StartInstalled(path);
            else if (!Programs.TryShellOpen(name)) throw new RpcError("no app named '" + name + "' was found");

            AppInfo started = WaitForNewWindow(known);
            if (started != null) return AppWindows.Summary(started, started.Pid);
            // The start may have led to a window that was already open. Failing that, the entry
            // has no windows and Pid 0, and -1 keeps it from being reported as active.
            AppInfo similar = AppWindows.Apps().Find(app => Contains(app.Name, name) || Contains(app.Id, name));
            var unseen = new AppInfo { Name = name, Id = name.ToLowerInvariant(), Windows = new List<IntPtr>() };
            return similar != null ? AppWindows.Summary(similar, frontPid) : AppWindows.Summary(unseen, -1);
        }

        static AppInfo WaitForNewWindow(HashSet<IntPtr> known)
        {
            // The checks add up to about nine seconds, and each wait ends early with an exception
            // on a cancel.
            for (int check = 0; check < 60; check++)
            {
                RequestLoop.Wait(150);
                IntPtr window = AppWindows.TopWindows().Find(candidate =>
                    !known.Contains(candidate) && !TavrinoHelper.OwnPids.Contains(AppWindows.AppPid(candidate)));
                if (window == IntPtr.Zero) continue;
                // A first window may be gone again shortly after; the search then goes on.
                RequestLoop.Wait(300);
                AppInfo started = AppWindows.Apps().Find(app => app.Windows.Contains(window));
                if (started != null) return started;
            }
            return null;
        }

        static string StartMenuApp(string name)
        {
            InstalledApp exact = Installed.Value.Find(app => Same(app.Name, name));
            if (exact != null) return exact.Path;
            // A beginning of a name is enough if it leads to a single path. Two entries with the
            // same path count as one; two different paths give null.
            List<string> paths = Installed.Value
                .Where(app => app.Name.StartsWith(name, StringComparison.OrdinalIgnoreCase))
                .Select(app => app.Path)
                .Distinct()
                .ToList();
            return paths.Count == 1 ? paths[0] : null;
        }

        /// <summary>Without folder and extension. The framework's own function throws on signs such as "|".</summary>
        static string ProgramName(string name)
        {
            string file = name.Split('/', '\\').Last();
            // A dot in first place starts no extension: editor.exe gives editor, while .config
            // stays whole.
            return file.LastIndexOf('.') > 0 ? file.Substring(0, file.LastIndexOf('.')) : file;
        }

        static bool Same(string a, string b)
        {
            return string.Equals(a, b, StringComparison.OrdinalIgnoreCase);
        }

        static bool Contains(string text, string part)
        {
            // An empty part would be found in any text, which is why Launch refuses an empty name.
            return text.IndexOf(part, StringComparison.OrdinalIgnoreCase) >= 0;
        }
    }
}
