namespace Tavrino
{
    using System;
    using System.Collections.Concurrent;
    using System.Collections.Generic;
    using System.Linq;
    using System.Windows;
    using System.Windows.Automation;

    static class Providers
    {
        public static void Start()
        {
            AccessibleApp.Connect();
        }

        public static Provider Root()
        {
            return new DesktopProvider();
        }

        public static Provider ForWindow(IntPtr window)
        {
            return new WindowProvider(window);
        }
    }

    sealed class DesktopProvider : Provider
    {
        public override Provider Parent { get { return null; } }
        public override Provider Refreshed() { return this; }
        public override object Read(AutomationProperty property) { return null; }

        public override List<Provider> ReadChildren()
        {
            return ManagedWindows.FrontToBack().ConvertAll(Providers.ForWindow);
        }
    }

    /// <summary>An X11 window. Its content is that of its AT-SPI frame; without one it has no children.</summary>
    sealed class WindowProvider : Provider
    {
        /// <summary>A frame with another title counts only when it lies about where the window does.</summary>
        const int SamePlaceTolerance = 120;
        static readonly ConcurrentDictionary<AccessibleApp, bool> AskedForPages = new ConcurrentDictionary<AccessibleApp, bool>();

        public readonly IntPtr Handle;
        /// <summary>Screen pixels for each of the toolkit's units. Known once the children have been read.</summary>
        public double Scale = 1;
        Accessible frame;

        public WindowProvider(IntPtr handle)
        {
            Handle = handle;
        }

        public override Provider Parent { get { return null; } }

        public override Provider Refreshed()
        {
            return new WindowProvider(Handle);
        }

        public override object Read(AutomationProperty property)
        {
            if (property == AutomationElement.ControlTypeProperty) return ControlType.Window;
            if (!ManagedWindows.IsManaged(Handle)) throw new ElementNotAvailableException();
            if (property == AutomationElement.RuntimeIdProperty) return new[] { (int)Handle.ToInt64() };
            if (property == AutomationElement.ProcessIdProperty) return ManagedWindows.Pid(Handle);
            if (property == AutomationElement.NameProperty) return ManagedWindows.Title(Handle);
            if (property == AutomationElement.BoundingRectangleProperty) return ToRect(ManagedWindows.VisibleBox(Handle));
            return property == AutomationElement.IsWindowPatternAvailableProperty ? (object)true : null;
        }

        public override List<Provider> ReadChildren()
        {
            List<Accessible> popups = ReadFrame();
            if (frame == null) return new List<Provider>();
            IEnumerable<Accessible> content = frame.Is(AccessibleState.Showing) ? frame.ShowingChildren() : frame.Children();
            if (Win32.GetForegroundWindow() == Handle) content = content.Concat(popups.SelectMany(popup => popup.ShowingChildren()));
            return content.Select(child => (Provider)new AccessibleProvider(child, this, this)).ToList();
        }

        /// <summary>Finds the frame, and returns the program's pop-ups.</summary>
        List<Accessible> ReadFrame()
        {
            List<Accessible> topLevel = AccessibleApp.OfProcess(ManagedWindows.Pid(Handle))
                .SelectMany(app => app.Root.Children())
                .Where(candidate => candidate.IsThere)
                .ToList();
            // Context menus are windows of their own, which no window manager lists.
            List<Accessible> popups = topLevel.FindAll(candidate => candidate.Role == AccessibleRole.Window);
            frame = FindFrame(topLevel.Except(popups).ToList());
            if (frame == null) return popups;
            if (frame.App.IsChromium && AskedForPages.TryAdd(frame.App, true))
            {
                // It builds the trees of its pages only a moment after it has first been asked this.
                frame.Ask("Accessible.GetAttributes");
                RequestLoop.Wait(1000);
            }
            Scale = ScaleOf(frame);
            return popups;
        }

        /// <summary>GTK 4 counts from the window's corner, the others from the screen's.</summary>
        public Rect OnScreen(Accessible node, double scale)
        {
            Rect extents = node.Extents;
            if (extents.IsEmpty) return extents;
            Point corner = CornerFor(node);
            return new Rect(corner.X + extents.X * scale, corner.Y + extents.Y * scale, extents.Width * scale, extents.Height * scale);
        }

        /// <summary>Fails for a pop-up, which no object on the accessibility bus stands for.</summary>
        public override Provider ChildAt(Point point)
        {
            if (!ManagedWindows.IsManaged(Handle)) throw new ElementNotAvailableException();
            ReadFrame();
            return frame == null ? null : At(frame, point);
        }

        public Provider At(Accessible node, Point point)
        {
            Point corner = CornerFor(node);
            Accessible found = node.At(new Point((point.X - corner.X) / Scale, (point.Y - corner.Y) / Scale));
            return found == null ? null : new AccessibleProvider(found, null, this);
        }

        public Provider ParentOf(Accessible node)
        {
            Accessible owner = node.Parent;
            return owner == null || frame == null || owner.Path == frame.Path ? (Provider)this : new AccessibleProvider(owner, null, this);
        }

        public override void Close()
        {
            ManagedWindows.Close(Handle);
        }

        Point CornerFor(Accessible node)
        {
            return node.App.IsGtk4 ? ManagedWindows.ContentCorner(Handle) : new Point();
        }

        Accessible FindFrame(List<Accessible> frames)
        {
            string title = ManagedWindows.Title(Handle).Trim();
            // A message box has the title of the window that it belongs to, so the place decides before the title.
            return frames
                .Select(frame => new { frame, distance = DistanceTo(frame), hasTitle = frame.Name == title })
                .Where(pair => pair.hasTitle || pair.distance < SamePlaceTolerance)
                .OrderByDescending(pair => pair.distance < SamePlaceTolerance)
                .ThenByDescending(pair => pair.hasTitle)
                .ThenBy(pair => pair.distance)
                .ThenByDescending(pair => pair.frame.Is(AccessibleState.Active) == (Win32.GetForegroundWindow() == Handle))
                .Select(pair => pair.frame)
                .FirstOrDefault();
        }

        double DistanceTo(Accessible frame)
        {
            double scale = ScaleOf(frame);
            Rect place = OnScreen(frame, scale), box = ToRect(BoxOf(frame));
            if (place.IsEmpty) return double.MaxValue;
            return (Math.Abs(place.X - box.X) + Math.Abs(place.Y - box.Y)
                + Math.Abs(place.Width - box.Width) + Math.Abs(place.Height - box.Height)) / scale;
        }

        double ScaleOf(Accessible frame)
        {
            double width = frame.Extents.Width;
            return width > 0 ? Math.Max(1, Math.Round(BoxOf(frame).Width / width)) : 1;
        }

        /// <summary>GTK 4.8 leaves out the window's own shadow.</summary>
        System.Drawing.Rectangle BoxOf(Accessible frame)
        {
            return frame.App.IsGtk4 ? ManagedWindows.VisibleBox(Handle) : ManagedWindows.OuterBox(Handle);
        }

        static Rect ToRect(System.Drawing.Rectangle box)
        {
            return new Rect(box.X, box.Y, Math.Max(0, box.Width), Math.Max(0, box.Height));
        }
    }
}
