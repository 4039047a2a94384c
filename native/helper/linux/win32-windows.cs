namespace Tavrino
{
    using System;
    using System.Drawing;
    using System.Text;

    /// <summary>The Win32 window functions that the helper uses, answered from X11.</summary>
    static partial class Win32
    {
        public static bool EnumWindows(EnumWindowsProc visit, IntPtr data)
        {
            return ManagedWindows.FrontToBack().TrueForAll(window => visit(window, data));
        }

        public static bool IsWindowVisible(IntPtr window)
        {
            return ManagedWindows.IsManaged(window);
        }

        public static bool IsIconic(IntPtr window)
        {
            return ManagedWindows.IsMinimized(window);
        }

        public static int GetWindowText(IntPtr window, StringBuilder text, int capacity)
        {
            return Fill(text, ManagedWindows.Title(window), capacity);
        }

        public static int GetClassName(IntPtr window, StringBuilder name, int capacity)
        {
            return Fill(name, ManagedWindows.ClassName(window), capacity);
        }

        public static int GetWindowLong(IntPtr window, int extendedStyle)
        {
            return ManagedWindows.IsOrdinary(window) ? 0 : AppWindows.ToolWindowStyle;
        }

        /// <summary>Windows cloaks the windows of its other desktops too.</summary>
        public static int DwmGetWindowAttribute(IntPtr window, int cloakedAttribute, out int value, int size)
        {
            value = ManagedWindows.IsOnOtherDesktop(window) ? 1 : 0;
            return 0;
        }

        public static bool GetWindowRect(IntPtr window, out RECT sides)
        {
            Rectangle box = ManagedWindows.OuterBox(window);
            sides = new RECT { Left = box.Left, Top = box.Top, Right = box.Right, Bottom = box.Bottom };
            return !box.IsEmpty;
        }

        /// <summary>Returns a top-level window, so `GetAncestor` has nothing left to do.</summary>
        public static IntPtr WindowFromPoint(POINT point)
        {
            return ManagedWindows.At(point.X, point.Y);
        }

        public static IntPtr GetAncestor(IntPtr window, uint rootAncestor)
        {
            return window;
        }

        public static bool GetCursorPos(out POINT point)
        {
            IntPtr window;
            int other;
            Display x = Display.Main;
            return Xlib.XQueryPointer(x.Handle, x.Root, out window, out window, out point.X, out point.Y, out other, out other, out other);
        }

        public static bool SetForegroundWindow(IntPtr window)
        {
            ManagedWindows.Activate(window);
            return true;
        }

        public static bool ShowWindow(IntPtr window, int restoreCommand)
        {
            return SetForegroundWindow(window);
        }

        /// <summary>Activating a window has raised it already.</summary>
        public static bool BringWindowToTop(IntPtr window) { return true; }

        /// <summary>Without a compositor, X11 keeps no pixels of a covered window.</summary>
        public static bool PrintWindow(IntPtr window, IntPtr context, uint flags) { return false; }

        // X11 has no Store frames, no input queues to attach, and no scaled coordinates.
        public static IntPtr FindWindowEx(IntPtr parent, IntPtr after, string className, string title) { return IntPtr.Zero; }
        public static uint GetCurrentThreadId() { return 0; }
        public static bool AttachThreadInput(uint thread, uint other, bool attach) { return false; }
        public static IntPtr SetThreadDpiAwarenessContext(IntPtr context) { return context; }

        static int Fill(StringBuilder buffer, string text, int capacity)
        {
            return buffer.Append(text, 0, Math.Min(text.Length, capacity - 1)).Length;
        }
    }
}
