// https://gnome.pages.gitlab.gnome.org/at-spi2-core/devel-docs/xml-interfaces.html
namespace Tavrino
{
    using System;
    using System.Collections.Concurrent;
    using System.Collections.Generic;
    using System.Linq;
    using System.Text.RegularExpressions;
    using System.Windows;
    using System.Windows.Automation;

    /// <summary>A program on the accessibility bus.</summary>
    sealed class AccessibleApp
    {
        const string RootPath = "/org/a11y/atspi/accessible/root";
        static readonly ConcurrentDictionary<string, AccessibleApp> ByName = new ConcurrentDictionary<string, AccessibleApp>();
        static BusConnection bus;

        public readonly string BusName;
        readonly Lazy<int> pid;
        readonly Lazy<string> toolkit;
        BusConnection connection;

        AccessibleApp(string busName)
        {
            BusName = busName;
            pid = new Lazy<int>(ReadPid);
            toolkit = new Lazy<string>(() => Root.Property("Application", "ToolkitName") as string ?? "");
        }

        public Accessible Root
        {
            get { return new Accessible(this, RootPath); }
        }

        public bool IsChromium { get { return toolkit.Value == "Chromium"; } }
        public bool IsGtk3 { get { return toolkit.Value == "gtk"; } }
        public bool IsQt { get { return toolkit.Value == "Qt"; } }
        public bool IsGtk4 { get { return toolkit.Value == "GTK"; } }

        /// <summary>Chromium and Qt programs offer a tree only when this was switched on before their start.</summary>
        public static void Connect()
        {
            BusConnection session = BusConnection.OpenSession();
            var yes = new BusConnection.Variant { Value = true };
            session.Call("org.a11y.Bus", "/org/a11y/bus", "org.freedesktop.DBus.Properties.Set", "org.a11y.Status", "IsEnabled", yes);
            bus = BusConnection.Open((string)session.Call("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus.GetAddress")[0], true);
        }

        public static AccessibleApp Named(string busName)
        {
            return ByName.GetOrAdd(busName, name => new AccessibleApp(name));
        }

        /// <summary>Asks only the bus, so that a program which hangs delays nobody else.</summary>
        public static IEnumerable<AccessibleApp> OfProcess(int pid)
        {
            object apps = bus.Call("org.a11y.atspi.Registry", RootPath, "org.a11y.atspi.Accessible.GetChildren")[0];
            return ((List<object>)apps).Select(app => Named((string)((List<object>)app)[0])).Where(app => app.pid.Value == pid);
        }

        /// <summary>Returns null when the object lacks the member or refuses the call.</summary>
        public List<object> Call(string path, string member, params object[] arguments)
        {
            try
            {
                return (connection ?? (connection = OpenConnection())).Call(BusName, path, member, arguments);
            }
            catch (BusException failure)
            {
                bool isGone = failure.Kind == "UnknownObject" || failure.Kind == "ServiceUnknown";
                if (isGone || (connection != null && !connection.IsOpen)) throw new ElementNotAvailableException();
                if (failure.Kind == "NoReply") throw new TimeoutException("the app does not answer");
                return null;
            }
        }

        /// <summary>A direct connection halves the time of each call.</summary>
        BusConnection OpenConnection()
        {
            try
            {
                var address = (string)bus.Call(BusName, RootPath, "org.a11y.atspi.Application.GetApplicationBusAddress")[0];
                return address == "" ? bus : BusConnection.Open(address, false);
            }
            catch (BusException failure)
            {
                if (failure.Kind == "NoReply") throw;
                return bus;
            }
        }

        int ReadPid()
        {
            try
            {
                const string daemon = "org.freedesktop.DBus";
                return (int)bus.Call(daemon, "/org/freedesktop/DBus", daemon + ".GetConnectionUnixProcessID", BusName)[0];
            }
            catch (BusException)
            {
                // It has left the bus.
                return -1;
            }
        }
    }

    enum AccessibleState
    {
        Active = 1, Checked = 4, Defunct = 6, Editable = 7, Expandable = 9, Expanded = 10, Focused = 12, Pressed = 20,
        Selectable = 22, Selected = 23, Sensitive = 24, Showing = 25, Vertical = 29, Visible = 30, ManagesDescendants = 31, Indeterminate = 32,
    }

    /// <summary>One AT-SPI object. It asks each question once; `Refreshed` forgets the answers.</summary>
    sealed class Accessible
    {
        const string Prefix = "org.a11y.atspi.";
        const uint ScreenCoordinates = 0, WindowCoordinates = 1;
        /// <summary>A spreadsheet reports millions of children.</summary>
        const int MaxManagedChildren = 1000;

        public readonly AccessibleApp App;
        public readonly string Path;
        readonly Dictionary<string, object> answers = new Dictionary<string, object>();

        public Accessible(AccessibleApp app, string path)
        {
            App = app;
            Path = path;
        }

        public Accessible Refreshed()
        {
            return new Accessible(App, Path);
        }

        public string Name
        {
            get
            {
                string name = (Property("Accessible", "Name") as string ?? "").Trim();
                return App.IsGtk4 ? NameInGtk4(name) : name;
            }
        }

        public AccessibleRole Role
        {
            get { return (AccessibleRole)(Ask("Accessible.GetRole") as int? ?? 0); }
        }

        /// <summary>False for a menu or dialog that has just been closed.</summary>
        public bool IsThere
        {
            get
            {
                try
                {
                    // Fails for an object that has gone.
                    Is(AccessibleState.Showing);
                    return true;
                }
                catch (ElementNotAvailableException)
                {
                    return false;
                }
            }
        }

        /// <summary>GTK 4.8 reports only its windows as showing.</summary>
        public bool IsShowing
        {
            get
            {
                if (Is(AccessibleState.Showing) || !App.IsGtk4) return Is(AccessibleState.Showing);
                return Is(AccessibleState.Visible) && Extents.Width > 0 && Extents.Height > 0;
            }
        }

        /// <summary>In the toolkit's own units, and in GTK 4 from the window's corner. Empty for what is not on screen.</summary>
        public Rect Extents
        {
            get
            {
                var sides = Ask("Component.GetExtents", CoordinateType) as List<object>;
                if (sides == null || (int)sides[0] == int.MinValue || (int)sides[2] < 0 || (int)sides[3] < 0) return Rect.Empty;
                return new Rect((int)sides[0], (int)sides[1], (int)sides[2], (int)sides[3]);
            }
        }

        public Accessible Parent
        {
            get { return FromReference(Property("Accessible", "Parent")); }
        }

        /// <summary>In the units of `Extents`. Some toolkits return the innermost object at once, others a child.</summary>
        public Accessible At(Point point)
        {
            Accessible found = FromReference(Do("Component.GetAccessibleAtPoint", (int)point.X, (int)point.Y, CoordinateType));
            return found == null || found.Path == Path ? null : found;
        }

        uint CoordinateType
        {
            get { return App.IsGtk4 ? WindowCoordinates : ScreenCoordinates; }
        }

        public bool Is(AccessibleState state)
        {
            var words = Ask("Accessible.GetState") as List<object>;
            if (words == null || HasBit(words, AccessibleState.Defunct)) throw new ElementNotAvailableException();
            return HasBit(words, state);
        }

        public bool Offers(string type)
        {
            return (Ask("Accessible.GetInterfaces") as List<object> ?? new List<object>()).Contains(Prefix + type);
        }

        public List<Accessible> ShowingChildren()
        {
            return Children().Where(ShowsNow).ToList();
        }

        public IEnumerable<Accessible> Children()
        {
            IEnumerable<object> references = Is(AccessibleState.ManagesDescendants)
                ? Enumerable.Range(0, Math.Min(Property("Accessible", "ChildCount") as int? ?? 0, MaxManagedChildren))
                    .Select(index => Do("Accessible.GetChildAtIndex", index))
                : Ask("Accessible.GetChildren") as List<object> ?? new List<object>();
            return references.Select(FromReference).Where(child => child != null);
        }

        public object Property(string type, string name)
        {
            return Remember(type + ":" + name, () => App.Call(Path, "org.freedesktop.DBus.Properties.Get", Prefix + type, name));
        }

        public void SetProperty(string type, string name, object value)
        {
            App.Call(Path, "org.freedesktop.DBus.Properties.Set", Prefix + type, name, new BusConnection.Variant { Value = value });
        }

        public object Ask(string member, params object[] arguments)
        {
            return Remember(member + string.Concat(arguments), () => App.Call(Path, Prefix + member, arguments));
        }

        public object Do(string member, params object[] arguments)
        {
            return First(App.Call(Path, Prefix + member, arguments));
        }

        /// <summary>Returns null for the reference that stands for no object.</summary>
        public static Accessible FromReference(object reference)
        {
            var pair = reference as List<object>;
            if (pair == null || (string)pair[0] == "" || (string)pair[1] == "/org/a11y/atspi/null") return null;
            return new Accessible(AccessibleApp.Named((string)pair[0]), (string)pair[1]);
        }

        object Remember(string question, Func<List<object>> ask)
        {
            if (!answers.ContainsKey(question)) answers[question] = First(ask());
            return answers[question];
        }

        static object First(List<object> reply)
        {
            return reply == null ? null : reply.FirstOrDefault();
        }

        static bool HasBit(List<object> words, AccessibleState state)
        {
            return (int)state / 32 < words.Count && ((int)words[(int)state / 32] >> (int)state % 32 & 1) != 0;
        }

        /// <summary>GTK 4.8 uses the class where there is no name, and reads out the label of a button twice.</summary>
        static string NameInGtk4(string name)
        {
            return Regex.IsMatch(name, "^(Gtk|Adw)[A-Z][A-Za-z]+$") ? "" : Regex.Replace(name, @"^(.+) \1$", "$1");
        }

        static bool ShowsNow(Accessible child)
        {
            try
            {
                return child.IsShowing;
            }
            catch (ElementNotAvailableException)
            {
                return false;
            }
        }
    }
}
