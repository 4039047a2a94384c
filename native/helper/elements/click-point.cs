namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Linq;
    using System.Windows;
    using System.Windows.Automation;

    /// <summary>Where a click reaches an element. Its centre may be scrolled away, or lie below something else.</summary>
    static class ClickPoint
    {
        const int ScrollLimitMs = 1500, ScrollPollMs = 60, SecondLookMs = 40, BorderWidth = 2;

        /// <summary>Down and across the element's frame, as parts of its size.</summary>
        static readonly double[][] Places =
        {
            new[] { 0.5, 0.5 }, new[] { 0.05, 0.5 }, new[] { 0.95, 0.5 }, new[] { 0.25, 0.5 }, new[] { 0.75, 0.5 },
            new[] { 0.5, 0.05 }, new[] { 0.5, 0.95 }, new[] { 0.25, 0.25 }, new[] { 0.75, 0.75 },
        };

        /// <summary>Scrolls only what can't be reached. Its window must be in front.</summary>
        public static Point Of(AutomationElement element)
        {
            AutomationElement cover;
            Point? point = Find(element, out cover);
            if (point == null && Elements.Attempt(() => Elements.TryScrollIntoView(element)))
            {
                // Applications scroll a moment later, and often smoothly.
                Rect last = Rect.Empty;
                for (int waited = 0; waited < ScrollLimitMs; waited += ScrollPollMs)
                {
                    RequestLoop.Wait(ScrollPollMs);
                    Rect frame = Coordinates.FrameOf(element);
                    point = frame == last ? Find(element, out cover) : null;
                    if (point != null) break;
                    last = frame;
                }
            }
            if (point != null) return point.Value;
            if (cover == null) throw new RpcError("the element has no position on screen");
            Input.RefuseOwnProcess(Elements.Read(cover, AutomationElement.ProcessIdProperty) as int? ?? 0);
            string there = new ElementFacts(property => Elements.Read(cover, property)).RoleAndLabel;
            throw new RpcError("nothing was clicked: " + there + " is at the element's place; "
                + "close or move it, or scroll the element into view, then read the window again");
        }

        static Point? Find(AutomationElement element, out AutomationElement cover)
        {
            cover = null;
            Rect frame = Coordinates.FrameOf(element);
            if (frame.IsEmpty || frame.Width <= 0) return null;
            AutomationElement parent = TreeWalker.ControlViewWalker.GetParent(element);
            Rect container = parent == null ? Rect.Empty : Coordinates.FrameOf(parent);
            foreach (double[] place in Places)
            {
                var point = new Point(Math.Floor(frame.X + frame.Width * place[1]), Math.Floor(frame.Y + frame.Height * place[0]));
                if (!container.Contains(frame) && IsOnBorder(container, point)) continue;
                AutomationElement hit = ElementAt(point);
                if (hit == null) return point;
                if (Belongs(hit, element, point))
                {
                    // Chromium first guesses, and asks its page only then.
                    RequestLoop.Wait(SecondLookMs);
                    hit = ElementAt(point);
                    if (hit == null || Belongs(hit, element, point)) return point;
                }
                cover = cover ?? hit;
            }
            return null;
        }

        /// <summary>For Qt 5.15 a list's border belongs to the row that it cuts off, but a click there does nothing.</summary>
        static bool IsOnBorder(Rect container, Point point)
        {
            return container.Contains(point) && !Rect.Inflate(container, -BorderWidth, -BorderWidth).Contains(point);
        }

        /// <summary>Returns null where nobody can tell, as in the menus of some systems.</summary>
        static AutomationElement ElementAt(Point point)
        {
            try
            {
                return AutomationElement.FromPoint(point);
            }
            catch (ElementNotAvailableException)
            {
                return null;
            }
        }

        /// <summary>
        /// Some applications name only a container of the element. That counts where nothing between the two, such as
        /// a list that is scrolled, cuts the point off.
        /// </summary>
        static bool Belongs(AutomationElement hit, AutomationElement element, Point point)
        {
            if (WithAncestors(hit).Any(each => Automation.Compare(each, element))) return true;
            List<AutomationElement> inside = WithAncestors(element).TakeWhile(each => !Automation.Compare(each, hit)).ToList();
            bool isContainer = TreeWalker.ControlViewWalker.GetParent(inside.Last()) != null;
            return isContainer && inside.TrueForAll(each =>
            {
                Rect frame = Coordinates.FrameOf(each);
                return frame.IsEmpty || frame.Contains(point);
            });
        }

        static IEnumerable<AutomationElement> WithAncestors(AutomationElement element)
        {
            for (; element != null; element = TreeWalker.ControlViewWalker.GetParent(element)) yield return element;
        }
    }
}
