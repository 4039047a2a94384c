namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Linq;
    using System.Windows;
    using System.Windows.Automation;

    /// <summary>The element numbers of one window. An element keeps its number from one read to the next.</summary>
    sealed class Registry
    {
        const int MaxNumbers = 20000;
        static readonly Dictionary<IntPtr, Registry> ByWindow = new Dictionary<IntPtr, Registry>();

        /// <summary>The last tree that was sent as text; null before the first.</summary>
        public TreeResult Shown;
        readonly Dictionary<string, int> byKey = new Dictionary<string, int>();
        readonly List<Entry> byId = new List<Entry>();

        sealed class Entry
        {
            public AutomationElement Element;
            public string Role, Label;
            public Rect Frame = Rect.Empty;
        }

        public static Registry For(IntPtr window)
        {
            if (!ByWindow.ContainsKey(window) || ByWindow[window].byId.Count >= MaxNumbers) ByWindow[window] = new Registry();
            return ByWindow[window];
        }

        /// <summary>When the application has rebuilt the element, its number passes to the nearest one like it.</summary>
        public static AutomationElement ElementOf(Parameters request, IntPtr window)
        {
            int number = request.RequiredWhole("element");
            Registry registry = For(window);
            if (number < 0 || number >= registry.byId.Count)
            {
                throw new RpcError(
                    "element " + number + " is not known; read the window (computer_state), then use its element numbers");
            }
            Entry wanted = registry.byId[number];
            if (Elements.IsAlive(wanted.Element)) return wanted.Element;
            TreeReader.FormatTree(window, 3000, registry);
            Entry twin = registry.byId
                .Where(entry => entry != wanted && entry.Role == wanted.Role && entry.Label == wanted.Label)
                .OrderBy(entry => Distance(entry.Frame, wanted.Frame))
                .FirstOrDefault(entry => Elements.IsAlive(entry.Element));
            if (twin == null)
            {
                throw new RpcError(
                    "element " + number + " (" + wanted.Role + " \"" + wanted.Label + "\") is gone; read the window again");
            }
            return wanted.Element = twin.Element;
        }

        /// <summary>Returns the element's number.</summary>
        public int Remember(AutomationElement element, ElementFacts facts)
        {
            var runtimeId = Elements.ReadCached(element, AutomationElement.RuntimeIdProperty) as int[];
            string key = runtimeId == null || runtimeId.Length == 0 ? "x" + byId.Count : string.Join(".", runtimeId);
            if (!byKey.ContainsKey(key))
            {
                byKey[key] = byId.Count;
                byId.Add(new Entry());
            }
            Entry entry = byId[byKey[key]];
            entry.Element = element;
            entry.Role = facts.Role;
            entry.Label = facts.Label ?? "";
            if (!facts.Frame.IsEmpty) entry.Frame = facts.Frame;
            return byKey[key];
        }

        static double Distance(Rect a, Rect b)
        {
            return a.IsEmpty || b.IsEmpty ? 10000 : Math.Abs(a.X - b.X) + Math.Abs(a.Y - b.Y);
        }
    }
}
