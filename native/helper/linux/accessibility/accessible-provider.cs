namespace Tavrino
{
    using System;
    using System.Collections.Concurrent;
    using System.Collections.Generic;
    using System.Linq;
    using System.Text.RegularExpressions;
    using System.Windows;
    using System.Windows.Automation;
    using State = AccessibleState;

    /// <summary>Answers UI Automation's properties from an AT-SPI object. What is not showing has no element.</summary>
    sealed partial class AccessibleProvider : Provider
    {
        const int LabelledBy = 2;
        static readonly ConcurrentDictionary<string, int> RuntimeIds = new ConcurrentDictionary<string, int>();

        static readonly Dictionary<AutomationProperty, Func<AccessibleProvider, object>> Readers =
            new Dictionary<AutomationProperty, Func<AccessibleProvider, object>>
            {
                { AutomationElement.RuntimeIdProperty, it => it.RuntimeId() },
                { AutomationElement.ProcessIdProperty, it => ManagedWindows.Pid(it.window.Handle) },
                { AutomationElement.NameProperty, it => it.Name() },
                { AutomationElement.HelpTextProperty, it => it.node.Property("Accessible", "Description") },
                { AutomationElement.ControlTypeProperty, it => it.Type() },
                { AutomationElement.BoundingRectangleProperty, it => it.Frame() },
                { AutomationElement.IsOffscreenProperty, it => !it.node.IsShowing },
                { AutomationElement.IsEnabledProperty, it => it.IsEnabled() },
                { AutomationElement.HasKeyboardFocusProperty, it => it.node.Is(State.Focused) },
                { AutomationElement.IsPasswordProperty, it => it.Has(AccessibleRole.PasswordText) },
                { AutomationElement.AcceleratorKeyProperty, it => it.Accelerator() },
                { AutomationElement.IsInvokePatternAvailableProperty, it => it.Has(Roles.Pressed) && !it.OpensMenuInQt() },
                { AutomationElement.IsTogglePatternAvailableProperty, it => it.Has(Roles.Toggled) },
                { AutomationElement.IsExpandCollapsePatternAvailableProperty, it => it.CanExpand() },
                { AutomationElement.IsSelectionItemPatternAvailableProperty, it => it.Has(Roles.Selected) && it.CanSelect() },
                { AutomationElement.IsValuePatternAvailableProperty, it => it.Has(Roles.WithText) },
                { AutomationElement.IsRangeValuePatternAvailableProperty, it => it.Has(Roles.WithRange) },
                { AutomationElement.IsScrollPatternAvailableProperty, it => it.Has(AccessibleRole.ScrollPane) },
                { AutomationElement.IsScrollItemPatternAvailableProperty, it => !it.node.App.IsGtk3 && it.node.Offers("Component") },
                { AutomationElement.IsTextPatternAvailableProperty, it => it.HasReadableText() },
                { ValuePattern.ValueProperty, it => it.HasReadableText() ? it.ReadText() : null },
                { ValuePattern.IsReadOnlyProperty, it => !it.node.Is(State.Editable) || !it.node.Offers("EditableText") },
                { RangeValuePattern.ValueProperty, it => it.Has(Roles.WithRange) ? it.node.Property("Value", "CurrentValue") : null },
                { TogglePattern.ToggleStateProperty, it => it.Has(Roles.Toggled) || it.IsCheckedInQt() ? (object)it.ToggleValue() : null },
                {
                    ExpandCollapsePattern.ExpandCollapseStateProperty,
                    it => it.IsExpanded() ? ExpandCollapseState.Expanded : ExpandCollapseState.Collapsed
                },
                {
                    SelectionItemPattern.IsSelectedProperty,
                    it => it.Has(Roles.Selected) && it.node.Is(it.Has(AccessibleRole.RadioButton) ? State.Checked : State.Selected)
                },
                { ScrollPattern.VerticallyScrollableProperty, it => it.ScrollBar(true) != null },
                { ScrollPattern.HorizontallyScrollableProperty, it => it.ScrollBar(false) != null },
            };

        readonly Accessible node;
        Provider parent;
        readonly WindowProvider window;

        /// <param name="parent">Null when it was found at a point; it is then looked up when needed.</param>
        public AccessibleProvider(Accessible node, Provider parent, WindowProvider window)
        {
            this.node = node;
            this.parent = parent;
            this.window = window;
        }

        public override Provider Parent
        {
            get { return parent ?? (parent = window.ParentOf(node)); }
        }

        public override Provider Refreshed()
        {
            return new AccessibleProvider(node.Refreshed(), parent, window);
        }

        public override object Read(AutomationProperty property)
        {
            // Reading the state fails for an object that has gone.
            node.Is(State.Showing);
            return Readers.ContainsKey(property) ? Readers[property](this) : null;
        }

        public override List<Provider> ReadChildren()
        {
            return node.ShowingChildren().ConvertAll(child => (Provider)new AccessibleProvider(child, this, window));
        }

        public override Provider ChildAt(Point point)
        {
            return window.At(node, point);
        }

        public override string ReadText()
        {
            return node.Ask("Text.GetText", 0, -1) as string ?? "";
        }

        bool Has(params AccessibleRole[] roles)
        {
            return Array.IndexOf(roles, node.Role) >= 0;
        }

        bool IsInside(params AccessibleRole[] roles)
        {
            var owner = Parent as AccessibleProvider;
            return owner != null && owner.Has(roles);
        }

        /// <summary>GTK reports the icon and the text of a cell as further cells.</summary>
        bool IsPartOfCell()
        {
            return Has(AccessibleRole.TableCell) && IsInside(AccessibleRole.TableCell);
        }

        /// <summary>GTK 3.24 calls no tab sensitive.</summary>
        bool IsEnabled()
        {
            return node.Is(State.Sensitive) || (node.App.IsGtk3 && Has(AccessibleRole.PageTab));
        }

        int[] RuntimeId()
        {
            return new[] { 0, RuntimeIds.GetOrAdd(node.App.BusName + node.Path, key => RuntimeIds.Count) };
        }

        /// <summary>On Windows a field bears the name of its label.</summary>
        string Name()
        {
            if (node.Name != "" || !(Has(Roles.WithText) || Has(Roles.WithRange))) return node.Name;
            var relations = (node.Ask("Accessible.GetRelationSet") as List<object> ?? new List<object>()).Cast<List<object>>();
            Accessible label = relations
                .Where(relation => (int)relation[0] == LabelledBy)
                .SelectMany(relation => (List<object>)relation[1])
                .Select(Accessible.FromReference)
                .FirstOrDefault();
            return label == null ? "" : label.Name;
        }

        /// <summary>GTK has one role for a pop-up menu and for an item that opens one.</summary>
        ControlType Type()
        {
            if (Has(AccessibleRole.Menu) && !IsInside(AccessibleRole.MenuBar, AccessibleRole.Menu)) return ControlType.Menu;
            if (IsPartOfCell() || (Has(AccessibleRole.Text) && !node.Is(State.Editable))) return ControlType.Named("Text");
            return Roles.ControlTypeOf(node.Role);
        }

        Rect Frame()
        {
            return window.OnScreen(node, window.Scale);
        }

        /// <summary>
        /// GTK has it in the third field of a binding such as "s;&lt;Alt&gt;f:s;&lt;Primary&gt;s", for "Ctrl+s". In Qt the
        /// binding of an item without one is its underlined letter, such as "Alt+F".
        /// </summary>
        string Accelerator()
        {
            if (!Has(Roles.InMenus)) return null;
            string binding = node.Ask("Action.GetKeyBinding", 0) as string ?? "";
            if (node.App.IsQt) return Regex.IsMatch(binding, "^(Alt\\+.)?$") ? null : binding;
            string[] fields = binding.Split(';');
            if (fields.Length < 3) return null;
            return Regex.Replace(fields[2], "<(\\w+)>", "$1+").Replace("Primary+", "Ctrl+").Replace("Control+", "Ctrl+");
        }

        bool HasReadableText()
        {
            return Has(Roles.WithText) && !Has(AccessibleRole.PasswordText);
        }

        bool CanSelect()
        {
            return Has(AccessibleRole.RadioButton) || (node.Is(State.Selectable) && !IsPartOfCell());
        }

        /// <summary>Qt has one role for all items of menus, and tells only by the action which opens a menu.</summary>
        bool OpensMenuInQt()
        {
            return node.App.IsQt && Has(AccessibleRole.MenuItem) && Equals(node.Ask("Action.GetName", 0), "ShowMenu");
        }

        bool IsCheckedInQt()
        {
            return node.App.IsQt && Has(AccessibleRole.MenuItem) && node.Is(State.Checked);
        }

        bool CanExpand()
        {
            if (OpensMenuInQt()) return true;
            if (Has(AccessibleRole.Menu)) return Type() == ControlType.MenuItem;
            return Has(AccessibleRole.ComboBox) || node.Is(State.Expandable);
        }

        bool IsExpanded()
        {
            if (node.Is(State.Expanded)) return true;
            if (Has(AccessibleRole.Menu) || OpensMenuInQt()) return node.ShowingChildren().Count > 0;
            return Has(AccessibleRole.ComboBox) && node.ShowingChildren().Exists(child => child.Role == AccessibleRole.Menu);
        }

        ToggleState ToggleValue()
        {
            if (node.Is(State.Indeterminate)) return ToggleState.Indeterminate;
            return node.Is(State.Checked) || node.Is(State.Pressed) ? ToggleState.On : ToggleState.Off;
        }

        /// <summary>Returns null unless there is something to scroll along this axis.</summary>
        Accessible ScrollBar(bool isVertical)
        {
            return node.Children().FirstOrDefault(child =>
                child.Role == AccessibleRole.ScrollBar && child.Is(State.Vertical) == isVertical
                && Number(child, "MaximumValue") > Number(child, "MinimumValue") && Number(child, "MinimumIncrement") > 0);
        }

        static double Number(Accessible range, string name)
        {
            return range.Property("Value", name) as double? ?? 0;
        }
    }
}
