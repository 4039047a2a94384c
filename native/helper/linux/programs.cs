namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.IO;
    using System.Linq;
    using System.Runtime.InteropServices;

    /// <summary>
    /// Running processes, and the desktop entries in place of the apps folder. A name is never looked up on the
    /// search path, where "reboot" and "sh" would pass for apps.
    /// </summary>
    static class Programs
    {
        const string Gio = "libgio-2.0.so.0", Glib = "libglib-2.0.so.0";
        const int LongestKernelName = 15;
        /// <summary>A started program must not inherit the streams that carry our protocol.</summary>
        const int SearchPathWithoutOutput = 1 << 2 | 1 << 3 | 1 << 4;

        /// <summary>By id, such as "org.xfce.mousepad.desktop".</summary>
        static readonly Lazy<Dictionary<string, IntPtr>> Entries = new Lazy<Dictionary<string, IntPtr>>(ReadEntries);

        /// <summary>Returns null when the process can't be opened.</summary>
        public static ProcessNames ReadNames(int pid)
        {
            string name;
            try
            {
                name = File.ReadAllText("/proc/" + pid + "/comm").Trim();
                string program = File.ReadAllText("/proc/" + pid + "/cmdline").Split('\0', ' ')[0].Split('/').Last();
                if (name.Length == LongestKernelName && program.StartsWith(name, StringComparison.Ordinal)) name = program;
            }
            catch (IOException)
            {
                return null;
            }
            string windowClass = ManagedWindows.ClassName(ManagedWindows.FrontToBack().Find(window => ManagedWindows.Pid(window) == pid));
            Func<string, bool> isClass = text => string.Equals(text, windowClass, StringComparison.OrdinalIgnoreCase);
            IntPtr entry = Entries.Value
                .Where(pair => isClass(Path.GetFileNameWithoutExtension(pair.Key)) || isClass(Field(pair.Value, "StartupWMClass")))
                .Select(pair => pair.Value)
                .Concat(Entries.Value.Values.Where(candidate => isClass(BareProgram(candidate))))
                .FirstOrDefault();
            return new ProcessNames { Name = name, Description = entry == IntPtr.Zero ? windowClass : ShownName(entry) };
        }

        public static List<InstalledApp> ListInstalled()
        {
            return Entries.Value
                .SelectMany(pair => new[] { ShownName(pair.Value), Field(pair.Value, "Name"), Path.GetFileNameWithoutExtension(pair.Key) }
                    .Where(name => name != null)
                    .Select(name => new InstalledApp { Name = name, Path = pair.Key }))
                .ToList();
        }

        public static void StartInstalled(string id)
        {
            IntPtr none = IntPtr.Zero;
            bool isStarted = g_desktop_app_info_launch_uris_as_manager(
                Entries.Value[id], none, none, SearchPathWithoutOutput, none, none, none, none, none);
            if (!isStarted) throw new InvalidOperationException(ShownName(Entries.Value[id]) + " could not be started.");
        }

        /// <summary>Opens a file or folder with the program that handles it.</summary>
        public static bool TryShellOpen(string path)
        {
            if (!path.StartsWith("/", StringComparison.Ordinal) || !(File.Exists(path) || Directory.Exists(path))) return false;
            IntPtr none = IntPtr.Zero;
            return g_spawn_async(null, new[] { "xdg-open", path, null }, none, SearchPathWithoutOutput, none, none, none, none);
        }

        /// <summary>Those that the launcher shows, and that have a window of their own.</summary>
        static Dictionary<string, IntPtr> ReadEntries()
        {
            var entries = new Dictionary<string, IntPtr>();
            for (IntPtr link = g_app_info_get_all(); link != IntPtr.Zero; link = Marshal.ReadIntPtr(link, IntPtr.Size))
            {
                IntPtr entry = Marshal.ReadIntPtr(link);
                if (!g_app_info_should_show(entry) || Field(entry, "Terminal") == "true") continue;
                entries[Marshal.PtrToStringAnsi(g_app_info_get_id(entry))] = entry;
            }
            return entries;
        }

        /// <summary>Returns null when the entry starts its program with options, as one for its preferences does.</summary>
        static string BareProgram(IntPtr entry)
        {
            string[] words = (Field(entry, "Exec") ?? "").Split(' ').Where(word => !word.StartsWith("%", StringComparison.Ordinal)).ToArray();
            return words.Length == 1 ? words[0].Split('/').Last() : null;
        }

        static string ShownName(IntPtr entry)
        {
            return Marshal.PtrToStringAnsi(g_app_info_get_name(entry));
        }

        [DllImport(Gio, EntryPoint = "g_desktop_app_info_get_string")] static extern string Field(IntPtr entry, string key);
        [DllImport(Gio)] static extern IntPtr g_app_info_get_all();
        [DllImport(Gio)] static extern IntPtr g_app_info_get_id(IntPtr entry);
        [DllImport(Gio)] static extern IntPtr g_app_info_get_name(IntPtr entry);
        [DllImport(Gio)] static extern bool g_app_info_should_show(IntPtr entry);
        [DllImport(Gio)] static extern bool g_desktop_app_info_launch_uris_as_manager(
            IntPtr entry, IntPtr uris, IntPtr context, int flags, IntPtr setUp, IntPtr setUpData, IntPtr onPid, IntPtr onPidData, IntPtr error);
        [DllImport(Glib)] static extern bool g_spawn_async(
            string folder, string[] arguments, IntPtr environment, int flags, IntPtr setUp, IntPtr setUpData, IntPtr pid, IntPtr error);
    }
}
