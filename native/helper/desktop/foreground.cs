namespace Tavrino
{
    using System;

    /// <summary>Brings windows forward, and in the end gives the foreground back to the window that had it.</summary>
    static class Foreground
    {
        const int ShowRestored = 9;
        static IntPtr before, broughtForward;

        /// <summary>A window that does not come forward is no failure: input is checked when it is sent.</summary>
        public static void Activate(IntPtr window)
        {
            if (Win32.IsIconic(window))
            {
                Win32.ShowWindow(window, ShowRestored);
                RequestLoop.Wait(150);
            }
            IntPtr front = Win32.GetForegroundWindow();
            if (front == window) return;
            if (before == IntPtr.Zero) before = front;
            broughtForward = window;

            // Windows grants the foreground only to the sender of the last input, or to a thread that shares its queue.
            Input.Events.Key(Keyboard.Alt, false, false);
            Input.Events.Key(Keyboard.Alt, true, false);
            uint pid, own = Win32.GetCurrentThreadId(), other = Win32.GetWindowThreadProcessId(front, out pid);
            bool isAttached = other != 0 && other != own && Win32.AttachThreadInput(own, other, true);
            Win32.SetForegroundWindow(window);
            Win32.BringWindowToTop(window);
            if (isAttached) Win32.AttachThreadInput(own, other, false);

            for (int check = 0; check < 20 && Win32.GetForegroundWindow() != window; check++) RequestLoop.Wait(25);
            RequestLoop.Wait(80);
        }

        /// <summary>Changes nothing and returns false when the person has moved on to another window.</summary>
        public static bool Restore()
        {
            IntPtr first = before, last = broughtForward;
            before = broughtForward = IntPtr.Zero;
            if (first == IntPtr.Zero || Win32.GetForegroundWindow() != last || !Win32.IsWindowVisible(first)) return false;
            Activate(first);
            before = broughtForward = IntPtr.Zero;
            return true;
        }
    }
}
