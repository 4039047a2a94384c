/*
 * Declares the Windows functions for finding, inspecting, activating and capturing windows, and
 * for the cursor and DPI awareness. Most report failure through their return value instead of an
 * exception, so callers have to check it.
 */
namespace Tavrino
{
    using System;
    using System.Runtime.InteropServices;
    using System.Text;

    static partial class Win32
    {
        /// <summary>
        /// Goes through the top-level windows until the callback returns false.
        /// </summary>
        [DllImport("user32.dll")]
        public static extern bool EnumWindows(EnumWindowsProc visit, IntPtr data);

        /// <summary>
        /// Also true for a window that is entirely covered by others.
        /// </summary>
        [DllImport("user32.dll")]
        public static extern bool IsWindowVisible(IntPtr window);

        [DllImport("user32.dll")]
        public static extern bool IsIconic(IntPtr window);

        [DllImport("user32.dll", CharSet = CharSet.Unicode)]
        public static extern int GetWindowText(IntPtr window, StringBuilder text, int capacity);

        [DllImport("user32.dll", CharSet = CharSet.Unicode)]
        public static extern int GetClassName(IntPtr window, StringBuilder name, int capacity);

        [DllImport("user32.dll", CharSet = CharSet.Unicode)]
        public static extern int GetWindowLong(IntPtr window, int index);

        /// <summary>
        /// The search starts behind the child given as "after", so passing the previous result
        /// walks through all matches. A null class name or title matches any.
        /// </summary>
        [DllImport("user32.dll", CharSet = CharSet.Unicode)]
        public static extern IntPtr FindWindowEx(IntPtr parent, IntPtr after, string className, string title);

        [DllImport("user32.dll")]
        public static extern bool GetWindowRect(IntPtr window, out RECT sides);

        /// <summary>
        /// May return a child window; GetAncestor leads from there to the top-level one.
        /// </summary>
        [DllImport("user32.dll")]
        public static extern IntPtr WindowFromPoint(POINT point);

        [DllImport("user32.dll")]
        public static extern IntPtr GetAncestor(IntPtr window, uint which);

        /// <summary>
        /// Windows may refuse this to a process that isn't in the foreground.
        /// </summary>
        [DllImport("user32.dll")]
        public static extern bool SetForegroundWindow(IntPtr window);

        [DllImport("user32.dll")]
        public static extern bool BringWindowToTop(IntPtr window);

        [DllImport("user32.dll")]
        public static extern bool ShowWindow(IntPtr window, int command);

        /// <summary>
        /// Attached threads share their input state, including the focus, until a second call with
        /// false separates them.
        /// </summary>
        [DllImport("user32.dll")]
        public static extern bool AttachThreadInput(uint thread, uint other, bool attach);

        [DllImport("kernel32.dll")]
        public static extern uint GetCurrentThreadId();

        [DllImport("user32.dll")]
        public static extern bool SetCursorPos(int x, int y);

        [DllImport("user32.dll")]
        public static extern bool GetCursorPos(out POINT point);

        [DllImport("user32.dll")]
        public static extern bool PrintWindow(IntPtr window, IntPtr context, uint flags);

        /// <summary>
        /// Affects the calling thread only, and returns its previous context.
        /// </summary>
        [DllImport("user32.dll")]
        public static extern IntPtr SetThreadDpiAwarenessContext(IntPtr context);

        /// <summary>
        /// Returns an HRESULT, so zero means success. The size is that of the value in bytes.
        /// </summary>
        [DllImport("dwmapi.dll")]
        public static extern int DwmGetWindowAttribute(IntPtr window, int attribute, out int value, int size);
    }
}
