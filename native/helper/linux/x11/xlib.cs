namespace Tavrino
{
    using System;
    using System.Runtime.InteropServices;

    /// <summary>Xlib's union of events. The events in use here all continue with pointer-sized fields.</summary>
    [StructLayout(LayoutKind.Sequential)]
    public struct XEvent
    {
        public const int ClientMessage = 33;

        public int Type;
        public IntPtr Serial;
        public int IsSent;
        public IntPtr Display;
        [MarshalAs(UnmanagedType.ByValArray, SizeConst = 20)] public long[] Fields;

        public static XEvent Of(int type, params long[] fields)
        {
            Array.Resize(ref fields, 20);
            return new XEvent { Type = type, Fields = fields };
        }
    }

    [StructLayout(LayoutKind.Sequential)]
    public struct XImage
    {
        public int Width, Height, Offset, Format;
        public IntPtr Data;
        public int ByteOrder, BitmapUnit, BitmapBitOrder, BitmapPad, Depth, BytesPerLine, BitsPerPixel;
    }

    static class Xlib
    {
        const string Library = "libX11.so.6", TestLibrary = "libXtst.so.6";

        public delegate int ErrorHandler(IntPtr display, IntPtr error);

        [DllImport(Library)] public static extern int XInitThreads();
        [DllImport(Library)] public static extern IntPtr XSetErrorHandler(ErrorHandler handler);
        [DllImport(Library)] public static extern IntPtr XOpenDisplay(string name);
        [DllImport(Library)] public static extern IntPtr XDefaultRootWindow(IntPtr display);
        [DllImport(Library)] public static extern int XSync(IntPtr display, bool discards);
        [DllImport(Library)] public static extern int XFree(IntPtr data);
        [DllImport(Library)] public static extern IntPtr XInternAtom(IntPtr display, string name, bool onlyIfExists);
        [DllImport(Library)] public static extern int XGetWindowProperty(
            IntPtr display, IntPtr window, IntPtr property, IntPtr offset, IntPtr length, bool deletes, IntPtr wantedType,
            out IntPtr type, out int format, out IntPtr count, out IntPtr left, out IntPtr data);
        [DllImport(Library)] public static extern bool XGetGeometry(
            IntPtr display, IntPtr window, out IntPtr root, out int x, out int y, out int width, out int height, out int border, out int depth);
        [DllImport(Library)] public static extern bool XTranslateCoordinates(
            IntPtr display, IntPtr from, IntPtr to, int x, int y, out int toX, out int toY, out IntPtr child);
        [DllImport(Library)] public static extern bool XQueryTree(
            IntPtr display, IntPtr window, out IntPtr root, out IntPtr parent, out IntPtr children, out int count);
        [DllImport(Library)] public static extern bool XQueryPointer(
            IntPtr display, IntPtr window, out IntPtr root, out IntPtr child, out int x, out int y, out int innerX, out int innerY, out int mask);
        [DllImport(Library)] public static extern int XSendEvent(IntPtr display, IntPtr window, bool propagates, IntPtr mask, ref XEvent sent);
        [DllImport(Library)] public static extern IntPtr XGetImage(
            IntPtr display, IntPtr window, int x, int y, int width, int height, IntPtr planes, int format);
        [DllImport(Library)] public static extern int XDestroyImage(IntPtr image);
        [DllImport(Library)] public static extern int XDisplayKeycodes(IntPtr display, out int first, out int last);
        [DllImport(Library)] public static extern IntPtr XGetKeyboardMapping(IntPtr display, byte first, int count, out int columns);

        [DllImport(TestLibrary)] public static extern bool XTestFakeKeyEvent(IntPtr display, int key, bool isDown, IntPtr delay);
        [DllImport(TestLibrary)] public static extern bool XTestFakeButtonEvent(IntPtr display, int button, bool isDown, IntPtr delay);
        [DllImport(TestLibrary)] public static extern bool XTestFakeMotionEvent(IntPtr display, int screen, int x, int y, IntPtr delay);
    }
}
