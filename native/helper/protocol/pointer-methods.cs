namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Windows;
    using System.Windows.Automation;

    /// <summary>What a person does with the mouse. UI Automation comes first: it works on a window in the background.</summary>
    static class PointerMethods
    {
        static readonly string[] Directions = { "up", "down", "left", "right" };

        static readonly Dictionary<string, Func<AutomationElement, bool>> Actions =
            new Dictionary<string, Func<AutomationElement, bool>>
            {
                { "press", Elements.TryInvokeGuarded },
                { "invoke", Elements.TryInvokeGuarded },
                { "toggle", Elements.TryToggle },
                { "expand", Elements.TryExpand },
                { "collapse", Elements.TryCollapse },
                { "select", Elements.TrySelect },
                { "scrolltovisible", Elements.TryScrollIntoView },
                { "scrollintoview", Elements.TryScrollIntoView },
                { "close", Elements.TryClose },
            };

        public static object Click(Parameters request)
        {
            IntPtr window = Methods.WindowOf(request);
            string button = request.Text("button") ?? "left";
            int count = request.Whole("count", 1, 1, 3);
            if (request.Has("element"))
            {
                AutomationElement element = Registry.ElementOf(request, window);
                if (button == "left" && count == 1 && TryPress(element)) return Methods.Done(request, window, "accessibility");
                Foreground.Activate(window);
                Mouse.Click(ClickPoint.Of(element), button, count);
            }
            else
            {
                double? x = request.Number("x"), y = request.Number("y");
                if (x == null || y == null) throw new RpcError("give an element number or x and y");
                Foreground.Activate(window);
                Mouse.Click(Coordinates.ScreenPoint(window, x.Value, y.Value), button, count);
            }
            return Methods.Done(request, window, "pointer");
        }

        public static object Scroll(Parameters request)
        {
            IntPtr window = Methods.WindowOf(request);
            string direction = (request.Text("direction") ?? "down").ToLowerInvariant();
            if (Array.IndexOf(Directions, direction) < 0) throw new RpcError("direction must be up, down, left or right");
            int amount = request.Whole("amount", 5, 1, 50);
            AutomationElement element = request.Has("element") ? Registry.ElementOf(request, window) : null;
            Point point = element != null ? new Point() : PointOrCenter(request, window);
            if (Elements.Attempt(() => TryScroll(element ?? ElementAt(window, point), direction, amount)))
            {
                return Methods.Done(request, window, "accessibility");
            }
            Foreground.Activate(window);
            Mouse.Wheel(element != null ? ClickPoint.Of(element) : point, direction, amount);
            return Methods.Done(request, window, "pointer");
        }

        public static object Drag(Parameters request)
        {
            IntPtr window = Methods.WindowOf(request);
            double? fromX = request.Number("from_x"), fromY = request.Number("from_y");
            double? toX = request.Number("to_x"), toY = request.Number("to_y");
            if (fromX == null || fromY == null || toX == null || toY == null)
            {
                throw new RpcError("drag needs from_x, from_y, to_x, to_y");
            }
            Foreground.Activate(window);
            Point from = Coordinates.ScreenPoint(window, fromX.Value, fromY.Value);
            Mouse.Drag(from, Coordinates.ScreenPoint(window, toX.Value, toY.Value));
            return Methods.Done(request, window, null);
        }

        public static object PerformAction(Parameters request)
        {
            IntPtr window = Methods.WindowOf(request);
            string given = request.Text("action") ?? "";
            string action = given.Trim().ToLowerInvariant();
            AutomationElement element = Registry.ElementOf(request, window);
            if (action == "showmenu")
            {
                Foreground.Activate(window);
                Mouse.Click(ClickPoint.Of(element), "right", 1);
            }
            else if (!Actions.ContainsKey(action) || !Actions[action](element))
            {
                throw new RpcError(given + " is not available for that element; use an action listed for it "
                    + "(Press, Toggle, Expand, Collapse, Select, ShowMenu)");
            }
            return Methods.Done(request, window, null);
        }

        static bool TryPress(AutomationElement element)
        {
            return Elements.TryInvokeGuarded(element)
                || (Elements.Is(element, ControlType.TabItem) && Elements.TrySelect(element))
                || Elements.TryToggle(element);
        }

        static Point PointOrCenter(Parameters request, IntPtr window)
        {
            double? x = request.Number("x"), y = request.Number("y");
            if (x != null && y != null) return Coordinates.ScreenPoint(window, x.Value, y.Value);
            return Coordinates.Center(Coordinates.WindowBox(window));
        }

        /// <summary>Returns null where another window covers the point: that one must not be scrolled.</summary>
        static AutomationElement ElementAt(IntPtr window, Point point)
        {
            return AppWindows.At(point) == window ? AutomationElement.FromPoint(point) : null;
        }

        static bool TryScroll(AutomationElement element, string direction, int amount)
        {
            bool isVertical = direction == "up" || direction == "down";
            AutomationProperty canScroll =
                isVertical ? ScrollPattern.VerticallyScrollableProperty : ScrollPattern.HorizontallyScrollableProperty;
            bool isForward = direction == "down" || direction == "right";
            ScrollAmount step = isForward ? ScrollAmount.SmallIncrement : ScrollAmount.SmallDecrement;
            for (int level = 0; element != null && level < 30; level++)
            {
                var scroll = Elements.Pattern<ScrollPattern>(element, ScrollPattern.Pattern);
                if (scroll != null && Equals(Elements.Read(element, canScroll), true))
                {
                    for (int left = Math.Max(1, (int)Math.Round(amount / 2.0)); left > 0; left--)
                    {
                        scroll.Scroll(isVertical ? ScrollAmount.NoAmount : step, isVertical ? step : ScrollAmount.NoAmount);
                    }
                    return true;
                }
                element = TreeWalker.ControlViewWalker.GetParent(element);
            }
            return false;
        }
    }
}
