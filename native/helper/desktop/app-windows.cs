/*
 * Finds the top-level windows that a person would see as app windows and groups them into apps.
 * All lists windows front to back, TopWindows filters them with IsAppWindow, and Apps groups the
 * rest by the text that KeyOf makes from the names of the process, so that several processes of
 * one program form one entry. The front-to-back order is kept throughout: the first window of an
 * app is its front-most one and decides the app's Pid. NamesOf keeps the names it has read in
 * NamesByPid, which the other methods use through it.
 */
namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Linq;
    using System.Runtime.InteropServices;
    using System.Text;
    using System.Windows;

    [StructLayout(LayoutKind.Sequential)]
    public struct RECT
    {
        public int Left, Top, Right, Bottom;
    }

    [StructLayout(LayoutKind.Sequential)]
    public struct POINT
    {
        public int X, Y;
    }

    /// <summary>
    /// Returning true goes on to the next window, false ends the enumeration.
    /// </summary>
    public delegate bool EnumWindowsProc(IntPtr window, IntPtr data);

    sealed class AppInfo
    {
        /// <summary>The process of the front window. An app that was started twice may have several.</summary>
        public int Pid;
        /// <summary>
        /// Describe takes Name from the process description, or from the process name if that is
        /// blank, and Id from the process name in lower case.
        /// </summary>
        public string Name, Id;
        /// <summary>Front to back.</summary>
        public List<IntPtr> Windows;
    }

    /// <summary>Which top-level windows count as an app's, and how they group into apps.</summary>
    static class AppWindows
    {
        public const int ToolWindowStyle = 0x80;
        const int ExtendedStyle = -20, CloakedAttribute = 14;
        const uint RootAncestor = 2;
        static readonly string[] ShellClasses = { "Progman", "WorkerW", "Shell_TrayWnd", "Shell_SecondaryTrayWnd" };
        static readonly Dictionary<int, ProcessNames> NamesByPid = new Dictionary<int, ProcessNames>();

        /// <summary>In the order of their front-most windows, without the application itself.</summary>
        public static List<AppInfo> Apps()
        {
            // GroupBy keeps groups in the order of their first window, and windows in the order
            // they came. Windows A1, B1, A2 thus give app A with A1 and A2, then app B.
            return TopWindows()
                .Where(window => !TavrinoHelper.OwnPids.Contains(AppPid(window)))
                .GroupBy(window => KeyOf(AppPid(window)))
                .Select(app => Describe(AppPid(app.First()), app.ToList()))
                .ToList();
        }

        /// <summary>Those of all processes that are the same app as this one, front to back.</summary>
        public static List<IntPtr> Of(int pid)
        {
            string key = KeyOf(pid);
            return TopWindows().FindAll(window =>
            {
                int other = AppPid(window);
                // The process asked for matches by its number, even if it is one of OwnPids; other
                // processes need the same key and must not be own ones.
                return other == pid || (!TavrinoHelper.OwnPids.Contains(other) && KeyOf(other) == key);
            });
        }

        public static List<IntPtr> TopWindows()
        {
            return All().FindAll(IsAppWindow);
        }

        /// <summary>Every top-level window, front to back.</summary>
        public static List<IntPtr> All()
        {
            var windows = new List<IntPtr>();
            Win32.EnumWindows((window, data) =>
            {
                windows.Add(window);
                return true;
            }, IntPtr.Zero);
            return windows;
        }

        /// <summary>The top-level window that a click at this point would reach.</summary>
        public static IntPtr At(Point point)
        {
            // WindowFromPoint may give a child control, so GetAncestor climbs to its top-level
            // window. The casts cut off fractions: 10.9 becomes 10.
            return Win32.GetAncestor(Win32.WindowFromPoint(new POINT { X = (int)point.X, Y = (int)point.Y }), RootAncestor);
        }

        /// <summary>A Store app lives in a child of a frame window that belongs to another process.</summary>
        public static int AppPid(IntPtr window)
        {
            int owner = OwnerPid(window);
            if (ClassName(window) != "ApplicationFrameWindow") return owner;
            // FindWindowEx starts at the first child when given zero and otherwise goes on after
            // the child given. The first child of another process is the app; a frame without one
            // counts as its owner's.
            for (IntPtr child = IntPtr.Zero; (child = Win32.FindWindowEx(window, child, null, null)) != IntPtr.Zero;)
            {
                if (OwnerPid(child) != owner) return OwnerPid(child);
            }
            return owner;
        }

        /// <summary>Returns -1 when no window is in front.</summary>
        public static int FrontPid()
        {
            IntPtr front = Win32.GetForegroundWindow();
            // No process has the number -1, so it matches neither OwnPids nor an app's Pid.
            return front == IntPtr.Zero ? -1 : AppPid(front);
        }

        /// <summary>
        /// An app is active only if the process of its front-most window is frontPid. A caller that
        /// has just brought the app forward can pass the app's own Pid.
        /// </summary>
        public static Record Summary(AppInfo app, int frontPid)
        {
            return new Record
            {
                { "name", app.Name }, { "bundleId", app.Id }, { "pid", app.Pid }, { "active", app.Pid == frontPid },
                { "windows", app.Windows.Select(WindowSummary).ToList() },
            };
        }

        public static string Id(IntPtr window)
        {
            return window.ToInt64().ToString();
        }

        public static string Title(IntPtr window)
        {
            // The 512 includes the closing null, so a longer title is cut to 511 characters.
            var title = new StringBuilder(512);
            Win32.GetWindowText(window, title, 512);
            return title.ToString();
        }

        public static Rect Rectangle(IntPtr window)
        {
            RECT sides;
            Win32.GetWindowRect(window, out sides);
            // Rect throws on a negative size, hence the lower limit of 0.
            return new Rect(sides.Left, sides.Top, Math.Max(0, sides.Right - sides.Left), Math.Max(0, sides.Bottom - sides.Top));
        }

        static bool IsAppWindow(IntPtr window)
        {
            if (!Win32.IsWindowVisible(window) || (Win32.GetWindowLong(window, ExtendedStyle) & ToolWindowStyle) != 0) return false;
            int cloaked;
            // A cloaked window counts as visible to IsWindowVisible but is not shown, for example
            // one on another virtual desktop. If the query fails, the window is kept.
            if (Win32.DwmGetWindowAttribute(window, CloakedAttribute, out cloaked, sizeof(int)) == 0 && cloaked != 0) return false;
            if (ShellClasses.Contains(ClassName(window)) || Title(window) == "") return false;
            Rect rectangle = Rectangle(window);
            return rectangle.Width >= 2 && rectangle.Height >= 2;
        }

        static ProcessNames NamesOf(int pid)
        {
            if (!NamesByPid.ContainsKey(pid))
            {
                // With no names to read, the number makes a name of its own, such as pid1234, so
                // that unrelated processes do not fall into one group.
                NamesByPid[pid] = Programs.ReadNames(pid) ?? new ProcessNames { Name = "pid" + pid };
            }
            return NamesByPid[pid];
        }

        static string KeyOf(int pid)
        {
            ProcessNames names = NamesOf(pid);
            // Programs that share a name but differ in description stay separate apps. The line
            // break keeps the two parts from running into each other.
            return names.Name.ToLowerInvariant() + "\n" + names.Description;
        }

        static AppInfo Describe(int pid, List<IntPtr> windows)
        {
            ProcessNames names = NamesOf(pid);
            string shown = string.IsNullOrWhiteSpace(names.Description) ? names.Name : names.Description;
            return new AppInfo { Pid = pid, Name = shown.Trim(), Id = names.Name.ToLowerInvariant(), Windows = windows };
        }

        /// <summary>
        /// Select supplies the index, so 0 is the app's front-most window.
        /// </summary>
        static Record WindowSummary(IntPtr window, int index)
        {
            Rect rectangle = Rectangle(window);
            var summary = new Record
            {
                { "window", index }, { "id", Id(window) }, { "title", Title(window) },
                { "size", new[] { (int)rectangle.Width, (int)rectangle.Height } },
            };
            if (Win32.IsIconic(window)) summary["minimized"] = true;
            return summary;
        }

        static int OwnerPid(IntPtr window)
        {
            uint pid;
            Win32.GetWindowThreadProcessId(window, out pid);
            return (int)pid;
        }

        static string ClassName(IntPtr window)
        {
            var name = new StringBuilder(256);
            Win32.GetClassName(window, name, 256);
            return name.ToString();
        }
    }
}
