namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Windows;
    using System.Windows.Automation;

    sealed class TreeResult
    {
        public string Text;
        public bool Truncated;
        /// <summary>By element number, without indentation.</summary>
        public readonly Dictionary<int, string> Lines = new Dictionary<int, string>();
        public readonly List<int> Order = new List<int>();
        public readonly List<Record> Infos = new List<Record>();
    }

    /// <summary>Turns a window into numbered lines, leaving out what is invisible, repeated or only layout.</summary>
    sealed class TreeReader
    {
        const int MaxDepth = 40;
        static readonly CacheRequest Request = SubtreeRequest(AutomationElementMode.Full, ElementFacts.Properties);

        readonly TreeResult result = new TreeResult();
        readonly List<string> indentedLines = new List<string>();
        readonly AutomationElement root;
        readonly Rect origin;
        readonly int limit;
        readonly Registry registry;

        TreeReader(AutomationElement root, int limit, Registry registry)
        {
            this.root = root;
            this.limit = limit;
            this.registry = registry;
            origin = FrameOf(root);
        }

        public static TreeResult FormatTree(IntPtr window, int limit, Registry registry)
        {
            var reader = new TreeReader(AutomationElement.FromHandle(window).GetUpdatedCache(Request), limit, registry);
            reader.Walk(reader.root, 0, null);
            if (reader.result.Truncated)
            {
                reader.indentedLines.Add(
                    "… more elements not shown (limit " + limit + "); scroll or read a smaller part of the window");
            }
            reader.result.Text = string.Join("\n", reader.indentedLines);
            return reader.result;
        }

        public static CacheRequest SubtreeRequest(AutomationElementMode mode, params AutomationProperty[] properties)
        {
            var request = new CacheRequest
            {
                TreeScope = TreeScope.Subtree,
                TreeFilter = Automation.ControlViewCondition,
                AutomationElementMode = mode,
            };
            foreach (AutomationProperty property in properties) request.Add(property);
            return request;
        }

        void Walk(AutomationElement element, int depth, string parentText)
        {
            RequestLoop.ThrowIfCancelled();
            result.Truncated = result.Order.Count >= limit;
            bool isRoot = ReferenceEquals(element, root);
            if (result.Truncated || depth > MaxDepth || (!isRoot && IsOutOfSight(element))) return;
            var facts = new ElementFacts(property => Elements.ReadCached(element, property));
            if (RepeatsParent(facts, parentText)) return;
            if (!isRoot && facts.IsBare)
            {
                if (facts.Role == "Group" || facts.Role == "Unknown")
                {
                    WalkChildren(element, depth, parentText);
                    return;
                }
                if (!facts.IsSecure && (element.CachedChildren == null || element.CachedChildren.Count == 0)) return;
            }
            int number = registry.Remember(element, facts);
            string line = facts.ToLine(number);
            indentedLines.Add(new string(' ', depth) + line);
            result.Lines[number] = line;
            result.Order.Add(number);
            result.Infos.Add(facts.ToItem(number, depth, origin));
            WalkChildren(element, depth + 1, facts.Label ?? facts.Value);
        }

        void WalkChildren(AutomationElement element, int depth, string parentText)
        {
            if (element.CachedChildren == null) return;
            foreach (AutomationElement child in element.CachedChildren)
            {
                if (!result.Truncated) Walk(child, depth, parentText);
            }
        }

        bool IsOutOfSight(AutomationElement element)
        {
            if (Equals(Elements.ReadCached(element, AutomationElement.IsOffscreenProperty), true)) return true;
            Rect frame = FrameOf(element);
            if (origin.IsEmpty || frame.Width <= 0 || frame.Height <= 0) return false;
            const int margin = 2;
            return frame.Right < origin.Left - margin || frame.Left > origin.Right + margin
                || frame.Bottom < origin.Top - margin || frame.Top > origin.Bottom + margin;
        }

        static bool RepeatsParent(ElementFacts facts, string parentText)
        {
            if (facts.Role != "StaticText" || facts.Label == null || parentText == null) return false;
            return parentText.Contains(ElementFacts.Clip(facts.Label, ElementFacts.LineTextLimit));
        }

        static Rect FrameOf(AutomationElement element)
        {
            return Elements.ReadCached(element, AutomationElement.BoundingRectangleProperty) as Rect? ?? Rect.Empty;
        }
    }
}
