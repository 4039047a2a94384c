namespace System.Windows.Automation
{
    using System.Collections.Generic;
    using System.Linq;

    /// <summary>
    /// AT-SPI has no call for a whole subtree, so "cached" values are fetched when they are first asked for. The
    /// element limit of a read thereby bounds its cost.
    /// </summary>
    public sealed class AutomationElement
    {
        public static readonly object NotSupported = new object();

        public static readonly AutomationProperty
            RuntimeIdProperty = new AutomationProperty(),
            ProcessIdProperty = new AutomationProperty(),
            AutomationIdProperty = new AutomationProperty(),
            NameProperty = new AutomationProperty(),
            ControlTypeProperty = new AutomationProperty(),
            BoundingRectangleProperty = new AutomationProperty(),
            IsOffscreenProperty = new AutomationProperty(),
            IsEnabledProperty = new AutomationProperty(),
            HasKeyboardFocusProperty = new AutomationProperty(),
            IsPasswordProperty = new AutomationProperty(),
            HelpTextProperty = new AutomationProperty(),
            AcceleratorKeyProperty = new AutomationProperty(),
            IsInvokePatternAvailableProperty = new AutomationProperty(),
            IsTogglePatternAvailableProperty = new AutomationProperty(),
            IsExpandCollapsePatternAvailableProperty = new AutomationProperty(),
            IsSelectionItemPatternAvailableProperty = new AutomationProperty(),
            IsValuePatternAvailableProperty = new AutomationProperty(),
            IsRangeValuePatternAvailableProperty = new AutomationProperty(),
            IsScrollPatternAvailableProperty = new AutomationProperty(),
            IsScrollItemPatternAvailableProperty = new AutomationProperty(),
            IsTextPatternAvailableProperty = new AutomationProperty(),
            IsWindowPatternAvailableProperty = new AutomationProperty();

        internal readonly Provider Provider;
        readonly CacheRequest cache;
        List<AutomationElement> cachedChildren;

        internal AutomationElement(Provider provider, CacheRequest cache = null)
        {
            Provider = provider;
            this.cache = cache;
        }

        public static AutomationElement RootElement
        {
            get { return new AutomationElement(Tavrino.Providers.Root()); }
        }

        public static AutomationElement FromHandle(IntPtr window)
        {
            return new AutomationElement(Tavrino.Providers.ForWindow(window));
        }

        public static AutomationElement FromPoint(Point point)
        {
            Provider found = Tavrino.Providers.ForWindow(Tavrino.AppWindows.At(point));
            for (Provider child; (child = found.ChildAt(point)) != null;) found = child;
            return new AutomationElement(found);
        }

        public IReadOnlyList<AutomationElement> CachedChildren
        {
            get { return cachedChildren ?? (cachedChildren = ChildrenOf(Provider).ConvertAll(child => new AutomationElement(child, cache))); }
        }

        public AutomationElement GetUpdatedCache(CacheRequest request)
        {
            return new AutomationElement(Provider.Refreshed(), request);
        }

        /// <summary>As on Windows, only what the cache request names can be read.</summary>
        public object GetCachedPropertyValue(AutomationProperty property, bool ignoreDefaultValue)
        {
            if (cache == null || !cache.Properties.Contains(property)) throw new InvalidOperationException("Not cached.");
            try
            {
                return Provider.Read(property) ?? NotSupported;
            }
            catch (ElementNotAvailableException)
            {
                // It has gone in the middle of the read.
                return property == IsOffscreenProperty ? true : NotSupported;
            }
        }

        public object GetCurrentPropertyValue(AutomationProperty property, bool ignoreDefaultValue)
        {
            return Provider.Refreshed().Read(property) ?? NotSupported;
        }

        public bool TryGetCurrentPattern(AutomationPattern pattern, out object found)
        {
            Provider current = Provider.Refreshed();
            found = Equals(current.Read(pattern.IsAvailable), true) ? pattern.Create(current) : null;
            return found != null;
        }

        public void SetFocus()
        {
            Provider.Refreshed().Focus();
        }

        public AutomationElement FindFirst(TreeScope scope, Condition condition)
        {
            return Find(Provider.Refreshed(), scope, condition).FirstOrDefault();
        }

        public Collections.ICollection FindAll(TreeScope scope, Condition condition)
        {
            return Find(Provider.Refreshed(), scope, condition).ToList();
        }

        static IEnumerable<AutomationElement> Find(Provider parent, TreeScope scope, Condition condition)
        {
            foreach (Provider child in ChildrenOf(parent))
            {
                if (condition.Matches(child)) yield return new AutomationElement(child);
                if (scope == TreeScope.Children) continue;
                foreach (AutomationElement found in Find(child, scope, condition)) yield return found;
            }
        }

        static List<Provider> ChildrenOf(Provider parent)
        {
            try
            {
                return parent.ReadChildren();
            }
            catch (ElementNotAvailableException)
            {
                return new List<Provider>();
            }
        }
    }

    public sealed class CacheRequest
    {
        internal readonly HashSet<AutomationProperty> Properties = new HashSet<AutomationProperty>();

        public TreeScope TreeScope { get; set; }
        public Condition TreeFilter { get; set; }
        public AutomationElementMode AutomationElementMode { get; set; }

        public void Add(AutomationProperty property)
        {
            Properties.Add(property);
        }
    }

    public sealed class TreeWalker
    {
        public static readonly TreeWalker ControlViewWalker = new TreeWalker();

        public AutomationElement GetParent(AutomationElement element)
        {
            return element.Provider.Parent == null ? null : new AutomationElement(element.Provider.Parent);
        }
    }
}
