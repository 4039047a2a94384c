// https://specifications.freedesktop.org/wm-spec/latest/
namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Drawing;
    using System.Linq;

    /// <summary>Top-level windows, as the window manager describes them.</summary>
    static class ManagedWindows
    {
        /// <summary>A request from a pager counts as the person's own, so it is not refused as focus stealing.</summary>
        const long FromPager = 2, AllDesktops = 0xFFFFFFFF;
        static readonly IntPtr ToWindowManager = new IntPtr(1 << 19 | 1 << 20);
        static readonly Display X = Display.Main;

        public static List<IntPtr> FrontToBack()
        {
            return X.ReadNumbers(X.Root, "_NET_CLIENT_LIST_STACKING").Reverse().Select(id => new IntPtr(id)).ToList();
        }

        public static IntPtr Active()
        {
            return new IntPtr(Number(X.Root, "_NET_ACTIVE_WINDOW"));
        }

        /// <summary>A window with its frame, or else a pop-up that no window manager knows.</summary>
        public static IntPtr At(int x, int y)
        {
            IntPtr top;
            Xlib.XTranslateCoordinates(X.Handle, X.Root, X.Root, x, y, out x, out y, out top);
            return FrontToBack().Where(window => FrameOf(window) == top).DefaultIfEmpty(top).First();
        }

        public static bool IsManaged(IntPtr window)
        {
            return Number(window, "WM_STATE") != 0;
        }

        public static bool IsMinimized(IntPtr window)
        {
            return Lists(window, "_NET_WM_STATE", "_NET_WM_STATE_HIDDEN");
        }

        public static bool IsOnOtherDesktop(IntPtr window)
        {
            long[] desktop = X.ReadNumbers(window, "_NET_WM_DESKTOP");
            return desktop.Length > 0 && desktop[0] != AllDesktops && desktop[0] != Number(X.Root, "_NET_CURRENT_DESKTOP");
        }

        /// <summary>False for panels, the desktop, notifications and the like.</summary>
        public static bool IsOrdinary(IntPtr window)
        {
            const string type = "_NET_WM_WINDOW_TYPE";
            return Number(window, type) == 0 || Lists(window, type, type + "_NORMAL") || Lists(window, type, type + "_DIALOG");
        }

        public static int Pid(IntPtr window)
        {
            return (int)Number(window, "_NET_WM_PID");
        }

        /// <summary>Message boxes often have none. They get that of their owner, as they would on Windows.</summary>
        public static string Title(IntPtr window)
        {
            string title = OwnTitle(window);
            return title.Trim() != "" ? title : OwnTitle(new IntPtr(Number(window, "WM_TRANSIENT_FOR")));
        }

        public static string ClassName(IntPtr window)
        {
            return X.ReadText(window, "WM_CLASS").TrimEnd('\0').Split('\0').Last();
        }

        public static Rectangle OuterBox(IntPtr window)
        {
            return Grow(X.BoxOf(window), X.ReadNumbers(window, "_NET_FRAME_EXTENTS"), 1);
        }

        /// <summary>Without the shadow that a window with decorations of its own draws around itself.</summary>
        public static Rectangle VisibleBox(IntPtr window)
        {
            return Grow(OuterBox(window), X.ReadNumbers(window, "_GTK_FRAME_EXTENTS"), -1);
        }

        /// <summary>Where the toolkit begins to draw: inside the window manager's frame and the window's own shadow.</summary>
        public static System.Windows.Point ContentCorner(IntPtr window)
        {
            Rectangle content = Grow(X.BoxOf(window), X.ReadNumbers(window, "_GTK_FRAME_EXTENTS"), -1);
            return new System.Windows.Point(content.X, content.Y);
        }

        /// <summary>Restores, raises and focuses.</summary>
        public static void Activate(IntPtr window)
        {
            Request(window, "_NET_ACTIVE_WINDOW", FromPager, 0);
        }

        public static void Close(IntPtr window)
        {
            Request(window, "_NET_CLOSE_WINDOW", 0, FromPager);
        }

        static void Request(IntPtr window, string name, long first, long second)
        {
            XEvent message = XEvent.Of(XEvent.ClientMessage, window.ToInt64(), Display.Atom(name).ToInt64(), 32, first, second);
            Xlib.XSendEvent(X.Handle, X.Root, false, ToWindowManager, ref message);
            X.Sync();
        }

        static IntPtr FrameOf(IntPtr window)
        {
            IntPtr root, parent, children;
            int count;
            if (!Xlib.XQueryTree(X.Handle, window, out root, out parent, out children, out count)) return window;
            if (children != IntPtr.Zero) Xlib.XFree(children);
            return parent == root ? window : FrameOf(parent);
        }

        static string OwnTitle(IntPtr window)
        {
            string title = X.ReadText(window, "_NET_WM_NAME");
            return title != "" ? title : X.ReadText(window, "WM_NAME");
        }

        /// <param name="margins">Left, right, top and bottom.</param>
        static Rectangle Grow(Rectangle box, long[] margins, int sign)
        {
            if (margins.Length < 4) return box;
            int[] by = Array.ConvertAll(margins, margin => (int)margin * sign);
            return Rectangle.FromLTRB(box.Left - by[0], box.Top - by[2], box.Right + by[1], box.Bottom + by[3]);
        }

        static long Number(IntPtr window, string property)
        {
            return X.ReadNumbers(window, property).FirstOrDefault();
        }

        static bool Lists(IntPtr window, string property, string atom)
        {
            return X.ReadNumbers(window, property).Contains(Display.Atom(atom).ToInt64());
        }
    }
}
