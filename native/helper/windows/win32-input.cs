/*
 * Declares the user32 functions for sending input, finding the foreground window and its thread,
 * and translating key codes under a given keyboard layout.
 */
namespace Tavrino
{
    using System;
    using System.Runtime.InteropServices;
    using System.Text;

    /// <summary>The functions that both helpers use.</summary>
    static partial class Win32
    {
        /// <summary>
        /// Returns how many events were inserted, which can be fewer than were passed. The size is
        /// that of one INPUT in bytes.
        /// </summary>
        [DllImport("user32.dll", SetLastError = true)]
        public static extern uint SendInput(uint count, INPUT[] inputs, int size);

        /// <summary>
        /// Negative while the key is down; the lowest bit tells whether a toggle key is on.
        /// </summary>
        [DllImport("user32.dll")]
        public static extern short GetKeyState(int code);

        [DllImport("user32.dll")]
        public static extern IntPtr GetForegroundWindow();

        [DllImport("user32.dll")]
        public static extern uint GetWindowThreadProcessId(IntPtr window, out uint pid);

        [DllImport("user32.dll")]
        public static extern IntPtr GetKeyboardLayout(uint thread);

        [DllImport("user32.dll", CharSet = CharSet.Unicode)]
        public static extern uint MapVirtualKeyEx(uint code, uint mapType, IntPtr layout);

        /// <summary>
        /// Negative for a dead key, zero when the key gives no character.
        /// </summary>
        [DllImport("user32.dll", CharSet = CharSet.Unicode)]
        public static extern int ToUnicodeEx(
            uint code, uint scan, byte[] keyState, StringBuilder text, int capacity, uint flags, IntPtr layout);
    }
}
