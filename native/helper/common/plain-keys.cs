namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Text;
    using System.Threading;

    /// <summary>
    /// Types with keys that need no modifier. The system's own character-to-key lookup is of no use for this: on
    /// the Turkish Q layout it returns AltGr+I for "i", which has a key of its own.
    /// </summary>
    static class PlainKeys
    {
        const int CapsLock = 0x14;
        const uint KeepKeyboardState = 4;
        static readonly Dictionary<IntPtr, Dictionary<char, ushort>> ByLayout =
            new Dictionary<IntPtr, Dictionary<char, ushort>>();

        /// <summary>Types nothing and returns false unless every character has a plain key.</summary>
        public static bool TryType(string text, Action<ushort> tap)
        {
            // With Caps Lock on, the same keys would give other characters.
            if ((Win32.GetKeyState(CapsLock) & 1) != 0) return false;
            uint pid;
            uint thread = Win32.GetWindowThreadProcessId(Win32.GetForegroundWindow(), out pid);
            Dictionary<char, ushort> keys = KeysOf(Win32.GetKeyboardLayout(thread));
            text = text.Replace("\r", "");
            foreach (char character in text)
            {
                if (!keys.ContainsKey(character)) return false;
            }
            foreach (char character in text)
            {
                tap(keys[character]);
                Thread.Sleep(3);
            }
            return true;
        }

        static Dictionary<char, ushort> KeysOf(IntPtr layout)
        {
            if (ByLayout.ContainsKey(layout)) return ByLayout[layout];
            var keys = new Dictionary<char, ushort> { { '\n', 0x0D }, { '\t', 0x09 } };
            for (ushort code = 0x20; code <= 0xFE; code++)
            {
                // What the numeric keypad types depends on Num Lock.
                if (code >= 0x60 && code <= 0x6F) continue;
                var text = new StringBuilder(8);
                uint scan = Win32.MapVirtualKeyEx(code, 0, layout);
                int length = Win32.ToUnicodeEx(code, scan, new byte[256], text, 8, KeepKeyboardState, layout);
                if (length == 1 && text.Length > 0 && !keys.ContainsKey(text[0])) keys[text[0]] = code;
            }
            return ByLayout[layout] = keys;
        }
    }
}
