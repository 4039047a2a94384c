namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Linq;
    using System.Runtime.InteropServices;

    /// <summary>The X11 keyboard as it is at one moment, addressed by Windows' virtual-key codes.</summary>
    sealed class KeyboardLayout
    {
        const int LockMask = 2, GroupShift = 13;

        static readonly Dictionary<int, int> KeysymByCode = new Dictionary<int, int>
        {
            { 0x08, 0xFF08 }, { 0x09, 0xFF09 }, { 0x0D, 0xFF0D }, { 0x10, 0xFFE1 }, { 0x11, 0xFFE3 }, { 0x12, 0xFFE9 },
            { 0x14, 0xFFE5 }, { 0x1B, 0xFF1B }, { 0x20, ' ' }, { 0x21, 0xFF55 }, { 0x22, 0xFF56 }, { 0x23, 0xFF57 },
            { 0x24, 0xFF50 }, { 0x25, 0xFF51 }, { 0x26, 0xFF52 }, { 0x27, 0xFF53 }, { 0x28, 0xFF54 }, { 0x2C, 0xFF61 },
            { 0x2D, 0xFF63 }, { 0x2E, 0xFFFF }, { 0x5B, 0xFFEB }, { 0x5D, 0xFF67 },
            { 0xBA, ';' }, { 0xBB, '=' }, { 0xBC, ',' }, { 0xBD, '-' }, { 0xBE, '.' }, { 0xBF, '/' }, { 0xC0, '`' },
            { 0xDB, '[' }, { 0xDC, '\\' }, { 0xDD, ']' }, { 0xDE, '\'' },
        };

        /// <summary>The US layout from key code 10 on, for a character that has no key of its own in this one.</summary>
        const string UsPositions = "1234567890-=\0\0qwertyuiop[]\0\0asdfghjkl;'`\0\\zxcvbnm,./";

        /// <summary>By key code, without any modifier: in the layout in use, and in the first one.</summary>
        readonly long[] current = new long[256], first = new long[256];

        public KeyboardLayout()
        {
            IntPtr display = Display.Main.Handle;
            int lowest, highest, columns, group = ReadModifiers() >> GroupShift & 3;
            Xlib.XDisplayKeycodes(display, out lowest, out highest);
            IntPtr table = Xlib.XGetKeyboardMapping(display, (byte)lowest, highest - lowest + 1, out columns);
            for (int key = lowest; key <= highest; key++)
            {
                Func<int, long> column = index => Marshal.ReadIntPtr(table, ((key - lowest) * columns + index) * IntPtr.Size).ToInt64();
                first[key] = column(0);
                // The table has fixed columns only for two layouts. Under a further one, text is pasted.
                current[key] = group < 2 ? column(group * 2) : 0;
            }
            Xlib.XFree(table);
        }

        public static bool IsCapsLockOn
        {
            get { return (ReadModifiers() & LockMask) != 0; }
        }

        /// <summary>The same for two layouts that type the same.</summary>
        public IntPtr Id
        {
            get { return new IntPtr(current.Aggregate(17, (hash, keysym) => unchecked(hash * 31 + (int)keysym))); }
        }

        /// <summary>Returns 0 when there is no such key.</summary>
        public int KeyOf(int code)
        {
            int keysym = KeysymOf(code);
            if (keysym == 0) return 0;
            int key = Array.IndexOf(current, (long)keysym);
            if (key < 0) key = Array.IndexOf(first, (long)keysym);
            if (key < 0 && keysym < 0x80) key = UsPositions.IndexOf((char)keysym) + 10;
            return Math.Max(0, key);
        }

        /// <summary>Returns null for a key that types no character, or one outside Latin-1 and the Unicode keysyms.</summary>
        public char? CharacterOf(int key)
        {
            long keysym = current[key];
            bool isCharacter = (keysym >= 0x20 && keysym <= 0xFF) || (keysym >= 0x1000100 && keysym <= 0x100FFFF);
            return isCharacter ? (char)(keysym & 0xFFFF) : (char?)null;
        }

        static int KeysymOf(int code)
        {
            if ((code >= '0' && code <= '9') || (code >= 'A' && code <= 'Z')) return char.ToLowerInvariant((char)code);
            if (code >= 0x70 && code <= 0x7B) return 0xFFBE + code - 0x70;
            return KeysymByCode.ContainsKey(code) ? KeysymByCode[code] : 0;
        }

        static int ReadModifiers()
        {
            IntPtr window;
            int position, mask;
            Display x = Display.Main;
            Xlib.XQueryPointer(x.Handle, x.Root, out window, out window, out position, out position, out position, out position, out mask);
            return mask;
        }
    }
}
