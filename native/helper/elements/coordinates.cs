namespace Tavrino
{
    using System;
    using System.Windows;
    using System.Windows.Automation;

    /// <summary>Everything is in physical screen pixels; requests count from the corner of the window box.</summary>
    static class Coordinates
    {
        /// <summary>The visible window, without the transparent margin that its Win32 rectangle may include.</summary>
        public static Rect WindowBox(IntPtr window)
        {
            Rect box = Rect.Empty;
            Elements.Attempt(() => !(box = FrameOf(AutomationElement.FromHandle(window))).IsEmpty);
            return box.IsEmpty ? AppWindows.Rectangle(window) : box;
        }

        public static Point ScreenPoint(IntPtr window, double x, double y)
        {
            Rect box = WindowBox(window);
            if (x < 0 || y < 0 || x > box.Width || y > box.Height)
            {
                throw new RpcError("point (" + (long)x + ", " + (long)y + ") is outside the window ("
                    + (long)box.Width + "×" + (long)box.Height + ")");
            }
            return new Point(box.X + x, box.Y + y);
        }

        public static Point Center(Rect frame)
        {
            return new Point(frame.X + frame.Width / 2, frame.Y + frame.Height / 2);
        }

        public static Rect FrameOf(AutomationElement element)
        {
            return Elements.Read(element, AutomationElement.BoundingRectangleProperty) as Rect? ?? Rect.Empty;
        }
    }
}
