/*
 * Builds native input records, sends them one at a time with SendInput and remembers what is still
 * held down. Key and Mouse send an event and then have Track add or remove its matching release,
 * so the list changes only after Windows took the event. ReleaseAll sends the releases that are
 * left, for a request that stopped in the middle of a chord or drag. The structs go to Windows as
 * laid out here, so their field order and types must stay.
 */
namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Runtime.InteropServices;

    [StructLayout(LayoutKind.Sequential)]
    public struct MOUSEINPUT
    {
        public int dx, dy;
        public uint mouseData, dwFlags, time;
        public IntPtr dwExtraInfo;
    }

    [StructLayout(LayoutKind.Sequential)]
    public struct KEYBDINPUT
    {
        public ushort wVk, wScan;
        public uint dwFlags, time;
        public IntPtr dwExtraInfo;
    }

    /// <summary>
    /// Both fields share the same memory, so only the one that INPUT.type stands for may be filled.
    /// </summary>
    [StructLayout(LayoutKind.Explicit)]
    public struct INPUTUNION
    {
        [FieldOffset(0)] public MOUSEINPUT mi;
        [FieldOffset(0)] public KEYBDINPUT ki;
    }

    [StructLayout(LayoutKind.Sequential)]
    public struct INPUT
    {
        public uint type;
        public INPUTUNION u;
    }

    /// <summary>Each button's "up" flag is twice its "down" flag.</summary>
    static class MouseFlags
    {
        public const uint Move = 0x1, LeftDown = 0x2, RightDown = 0x8, MiddleDown = 0x20;
        public const uint Wheel = 0x800, HorizontalWheel = 0x1000, Absolute = 0x8000;
    }

    /// <summary>Sends single input events, and remembers which keys and buttons they hold down.</summary>
    sealed class InputEvents
    {
        public const uint MouseType = 0, KeyboardType = 1, ExtendedKey = 1, KeyUp = 2;

        readonly Func<int, Exception> refusal;
        readonly List<INPUT> releases = new List<INPUT>();

        /// <param name="refusal">Makes the failure for an event that was refused with this error number.</param>
        public InputEvents(Func<int, Exception> refusal)
        {
            this.refusal = refusal;
        }

        public void Key(ushort code, bool up, bool extended)
        {
            uint flags = extended ? ExtendedKey : 0;
            INPUT release = KeyEvent(code, flags | KeyUp);
            // A release goes out even after a cancel; otherwise the key would stay down.
            if (!up) RequestLoop.ThrowIfCancelled();
            Send(up ? release : KeyEvent(code, flags));
            Track(release, !up);
        }

        public void Mouse(int x, int y, uint flags, int data)
        {
            // This stops a button release too; the button then stays listed until ReleaseAll.
            RequestLoop.ThrowIfCancelled();
            Send(MouseEvent(x, y, flags, data));
            foreach (uint down in new[] { MouseFlags.LeftDown, MouseFlags.RightDown, MouseFlags.MiddleDown })
            {
                // The mask down * 3 covers a button's down and up flags: 0x2 * 3 is 0x6 for the
                // left one. Moves and wheel turns match no mask and leave the list alone.
                if ((flags & down * 3) != 0) Track(MouseEvent(0, 0, down * 2, 0), (flags & down * 2) == 0);
            }
        }

        /// <summary>For the end of a request. One refused release does not keep the others from being sent.</summary>
        public void ReleaseAll()
        {
            lock (releases)
            {
                // Newest first, so that a key comes up before the modifiers pressed ahead of it.
                for (int i = releases.Count - 1; i >= 0; i--) TrySend(releases[i]);
                releases.Clear();
            }
        }

        void Track(INPUT release, bool isHeld)
        {
            lock (releases)
            {
                // Compared by value, so press and release must build the same record, flags
                // included. Removing first keeps a repeated press to one entry.
                releases.Remove(release);
                if (isHeld) releases.Add(release);
            }
        }

        void Send(INPUT input)
        {
            if (!TrySend(input)) throw refusal(Marshal.GetLastWin32Error());
        }

        static bool TrySend(INPUT input)
        {
            return Win32.SendInput(1, new[] { input }, Marshal.SizeOf(typeof(INPUT))) != 0;
        }

        static INPUT KeyEvent(ushort code, uint flags)
        {
            var input = new INPUT { type = KeyboardType };
            input.u.ki = new KEYBDINPUT { wVk = code, dwFlags = flags };
            return input;
        }

        static INPUT MouseEvent(int x, int y, uint flags, int data)
        {
            var input = new INPUT { type = MouseType };
            // A negative wheel step keeps its bits: -120 becomes 0xFFFFFF88.
            input.u.mi = new MOUSEINPUT { dx = x, dy = y, dwFlags = flags, mouseData = unchecked((uint)data) };
            return input;
        }
    }
}
