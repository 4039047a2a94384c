/*
 * Moves the pointer and sends clicks, drags and wheel turns at screen points. MoveTo places the
 * pointer, and SendAt sends an event there once the window under the pointer has proved not to be
 * the application's own. Button releases go straight to Input.Events, so that this check cannot
 * hold them back.
 */
namespace Tavrino
{
    using System;
    using System.Threading;
    using System.Windows;

    static class Mouse
    {
        const int DragMoves = 12, WheelNotch = 120;

        public static void Click(Point point, string button, int count)
        {
            // MoveTo cuts off fractions, so without rounding 10.6 would land on 10.
            point = new Point(Math.Round(point.X), Math.Round(point.Y));
            uint down = button == "right" ? MouseFlags.RightDown : button == "middle" ? MouseFlags.MiddleDown : MouseFlags.LeftDown;
            MoveTo(point, 30);
            for (int i = 0; i < count; i++)
            {
                SendAt(point, down, 0);
                Thread.Sleep(30);
                Input.Events.Mouse(0, 0, down * 2, 0);
                Thread.Sleep(50);
            }
        }

        public static void Drag(Point from, Point to)
        {
            // SendAt checks only the start of the drag, so the end is checked here, before the
            // button goes down.
            Input.RefuseOwnWindowAt(to);
            MoveTo(from, 40);
            SendAt(from, MouseFlags.LeftDown, 0);
            // The way is covered in equal steps, 10 pixels each for a distance of 120. A cancel in
            // between throws with the button down, which leaves its release to ReleaseAll.
            for (int move = 1; move <= DragMoves; move++)
            {
                MoveTo(new Point(from.X + (to.X - from.X) * move / DragMoves, from.Y + (to.Y - from.Y) * move / DragMoves), 16);
            }
            Input.Events.Mouse(0, 0, MouseFlags.LeftDown * 2, 0);
        }

        public static void Wheel(Point point, string direction, int lines)
        {
            uint wheel = direction == "up" || direction == "down" ? MouseFlags.Wheel : MouseFlags.HorizontalWheel;
            MoveTo(point, 30);
            // Three lines make a notch, and at least one is sent: 7 lines give 2 notches, 0 lines
            // give 1.
            for (int notches = Math.Max(1, (int)Math.Round(lines / 3.0)); notches > 0; notches--)
            {
                SendAt(point, wheel, direction == "up" || direction == "right" ? WheelNotch : -WheelNotch);
                Thread.Sleep(20);
            }
        }

        static void MoveTo(Point point, int pauseMs)
        {
            RequestLoop.ThrowIfCancelled();
            Win32.SetCursorPos((int)point.X, (int)point.Y);
            Thread.Sleep(pauseMs);
        }

        /// <summary>The event lands where the pointer really is, which for a point beyond the screen is its edge.</summary>
        static void SendAt(Point point, uint flags, int data)
        {
            POINT pointer;
            Input.RefuseOwnWindowAt(Win32.GetCursorPos(out pointer) ? new Point(pointer.X, pointer.Y) : point);
            Input.Events.Mouse(0, 0, flags, data);
        }
    }
}
