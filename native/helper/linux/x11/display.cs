namespace Tavrino
{
    using System;
    using System.Collections.Concurrent;
    using System.Runtime.InteropServices;
    using System.Text;

    /// <summary>The value of a window property, laid out as Xlib has it: a 32-bit item takes a whole pointer.</summary>
    sealed class WindowProperty
    {
        public IntPtr Type;
        public int Format;
        public byte[] Bytes;

        public int ItemSize
        {
            get { return Format == 32 ? IntPtr.Size : Format / 8; }
        }

        public long[] ToNumbers()
        {
            var numbers = new long[Format == 32 ? Bytes.Length / ItemSize : 0];
            for (int i = 0; i < numbers.Length; i++) numbers[i] = BitConverter.ToUInt32(Bytes, i * ItemSize);
            return numbers;
        }
    }

    /// <summary>A connection to the X server.</summary>
    sealed class Display
    {
        /// <summary>Windows close at any time, and Xlib's own handler would end the process. The calls report failure.</summary>
        static readonly Xlib.ErrorHandler IgnoreError = (display, error) => 0;
        static readonly ConcurrentDictionary<string, IntPtr> Atoms = new ConcurrentDictionary<string, IntPtr>();
        public static readonly Display Main;

        public readonly IntPtr Handle, Root;

        static Display()
        {
            Xlib.XInitThreads();
            Xlib.XSetErrorHandler(IgnoreError);
            Main = new Display();
        }

        public Display()
        {
            Handle = Xlib.XOpenDisplay(null);
            if (Handle == IntPtr.Zero) throw new InvalidOperationException("The X11 display can't be opened.");
            Root = Xlib.XDefaultRootWindow(Handle);
        }

        public System.Drawing.Rectangle Screen
        {
            get { return BoxOf(Root); }
        }

        public static IntPtr Atom(string name)
        {
            return Atoms.GetOrAdd(name, key => Xlib.XInternAtom(Main.Handle, key, false));
        }

        /// <summary>Returns null when the window lacks the property, or has gone.</summary>
        public WindowProperty Read(IntPtr window, string name)
        {
            var property = new WindowProperty();
            IntPtr count, left, data;
            int status = Xlib.XGetWindowProperty(Handle, window, Atom(name), IntPtr.Zero, new IntPtr(int.MaxValue / 4), false,
                IntPtr.Zero, out property.Type, out property.Format, out count, out left, out data);
            if (status != 0 || property.Type == IntPtr.Zero) return null;
            property.Bytes = new byte[count.ToInt32() * property.ItemSize];
            Marshal.Copy(data, property.Bytes, 0, property.Bytes.Length);
            Xlib.XFree(data);
            return property;
        }

        public long[] ReadNumbers(IntPtr window, string name)
        {
            WindowProperty property = Read(window, name);
            return property == null ? new long[0] : property.ToNumbers();
        }

        public string ReadText(IntPtr window, string name)
        {
            WindowProperty property = Read(window, name);
            return property == null ? "" : Encoding.UTF8.GetString(property.Bytes);
        }

        /// <summary>On screen, without the window manager's frame; empty for a window that has gone.</summary>
        public System.Drawing.Rectangle BoxOf(IntPtr window)
        {
            IntPtr other;
            int x, y, width, height, border, depth;
            bool exists = Xlib.XGetGeometry(Handle, window, out other, out x, out y, out width, out height, out border, out depth)
                && Xlib.XTranslateCoordinates(Handle, window, Root, 0, 0, out x, out y, out other);
            return exists ? new System.Drawing.Rectangle(x, y, width, height) : System.Drawing.Rectangle.Empty;
        }

        public void Sync()
        {
            Xlib.XSync(Handle, false);
        }
    }
}
