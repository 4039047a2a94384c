namespace Tavrino
{
    using System;
    using System.Text;

    /// <summary>The Win32 functions that both helpers use, answered from X11.</summary>
    static partial class Win32
    {
        const int CapsLock = 0x14;
        static KeyboardLayout lastLayout;

        public static uint SendInput(uint count, INPUT[] inputs, int size)
        {
            uint sent = 0;
            while (sent < count && (inputs[sent].type == InputEvents.MouseType ? Send(inputs[sent].u.mi) : Send(inputs[sent].u.ki))) sent++;
            Display.Main.Sync();
            return sent;
        }

        public static short GetKeyState(int code)
        {
            return (short)(code == CapsLock && KeyboardLayout.IsCapsLockOn ? 1 : 0);
        }

        public static IntPtr GetForegroundWindow()
        {
            return ManagedWindows.Active();
        }

        /// <summary>Returns 0: in X11 a window belongs to no thread.</summary>
        public static uint GetWindowThreadProcessId(IntPtr window, out uint pid)
        {
            pid = (uint)ManagedWindows.Pid(window);
            return 0;
        }

        /// <summary>The two functions below answer for the layout that this one has seen last.</summary>
        public static IntPtr GetKeyboardLayout(uint thread)
        {
            return (lastLayout = new KeyboardLayout()).Id;
        }

        public static uint MapVirtualKeyEx(uint code, uint mapType, IntPtr layout)
        {
            return (uint)lastLayout.KeyOf((int)code);
        }

        public static int ToUnicodeEx(uint code, uint scan, byte[] keyState, StringBuilder text, int capacity, uint flags, IntPtr layout)
        {
            return text.Append(lastLayout.CharacterOf((int)scan)).Length;
        }

        public static bool SetCursorPos(int x, int y)
        {
            bool isSent = Xlib.XTestFakeMotionEvent(Display.Main.Handle, -1, x, y, IntPtr.Zero);
            Display.Main.Sync();
            return isSent;
        }

        static bool Send(KEYBDINPUT input)
        {
            int key = new KeyboardLayout().KeyOf(input.wVk);
            return key != 0 && Xlib.XTestFakeKeyEvent(Display.Main.Handle, key, (input.dwFlags & InputEvents.KeyUp) == 0, IntPtr.Zero);
        }

        static bool Send(MOUSEINPUT input)
        {
            Func<uint, bool> has = flags => (input.dwFlags & flags) == flags;
            if (has(MouseFlags.Move | MouseFlags.Absolute))
            {
                System.Drawing.Rectangle screen = Display.Main.Screen;
                SetCursorPos(ToPixel(input.dx, screen.Width), ToPixel(input.dy, screen.Height));
            }
            uint[] downFlags = { MouseFlags.LeftDown, MouseFlags.MiddleDown, MouseFlags.RightDown };
            for (int i = 0; i < downFlags.Length; i++)
            {
                if (has(downFlags[i]) && !Button(i + 1, true)) return false;
                if (has(downFlags[i] * 2) && !Button(i + 1, false)) return false;
            }
            // The wheel is four more buttons: up, down, left and right.
            bool isPositive = unchecked((int)input.mouseData) > 0;
            int wheel = has(MouseFlags.Wheel) ? (isPositive ? 4 : 5) : has(MouseFlags.HorizontalWheel) ? (isPositive ? 7 : 6) : 0;
            return wheel == 0 || (Button(wheel, true) && Button(wheel, false));
        }

        static bool Button(int number, bool isDown)
        {
            return Xlib.XTestFakeButtonEvent(Display.Main.Handle, number, isDown, IntPtr.Zero);
        }

        static int ToPixel(int absolute, int length)
        {
            return (int)Math.Round(absolute * (length - 1) / 65535.0);
        }
    }
}
