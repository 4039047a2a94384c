namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Globalization;
    using System.Text;
    using System.Windows;
    using System.Windows.Automation;

    /// <summary>What the model is told about one element, as a line of the tree or as a structured item.</summary>
    sealed class ElementFacts
    {
        public const int LineTextLimit = 90;

        /// <summary>Everything that this class and the tree reader ask for.</summary>
        public static readonly AutomationProperty[] Properties =
        {
            AutomationElement.RuntimeIdProperty,
            AutomationElement.NameProperty,
            AutomationElement.ControlTypeProperty,
            AutomationElement.BoundingRectangleProperty,
            AutomationElement.IsOffscreenProperty,
            AutomationElement.IsEnabledProperty,
            AutomationElement.HasKeyboardFocusProperty,
            AutomationElement.IsPasswordProperty,
            AutomationElement.HelpTextProperty,
            AutomationElement.AcceleratorKeyProperty,
            AutomationElement.IsInvokePatternAvailableProperty,
            AutomationElement.IsTogglePatternAvailableProperty,
            AutomationElement.IsExpandCollapsePatternAvailableProperty,
            AutomationElement.IsSelectionItemPatternAvailableProperty,
            AutomationElement.IsValuePatternAvailableProperty,
            AutomationElement.IsRangeValuePatternAvailableProperty,
            ValuePattern.ValueProperty,
            TogglePattern.ToggleStateProperty,
            ExpandCollapsePattern.ExpandCollapseStateProperty,
            SelectionItemPattern.IsSelectedProperty,
            RangeValuePattern.ValueProperty,
        };

        static readonly Dictionary<string, string> RoleNames = new Dictionary<string, string>
        {
            { "Edit", "TextField" }, { "Text", "StaticText" }, { "Hyperlink", "Link" }, { "Pane", "Group" },
            { "Custom", "Group" }, { "Tab", "TabGroup" }, { "TabItem", "Tab" }, { "DataItem", "Row" },
        };

        public readonly string Role;
        /// <summary>Null when there is none, like the value.</summary>
        public readonly string Label;
        public readonly string Value;
        public readonly bool IsSecure;
        public readonly List<string> Actions = new List<string>();
        readonly Func<AutomationProperty, object> read;

        public ElementFacts(Func<AutomationProperty, object> read)
        {
            this.read = read;
            var type = read(AutomationElement.ControlTypeProperty) as ControlType;
            string name = type == null ? "Unknown" : type.ProgrammaticName.Replace("ControlType.", "");
            Role = RoleNames.ContainsKey(name) ? RoleNames[name] : name;
            Label = Text(AutomationElement.NameProperty) ?? Text(AutomationElement.HelpTextProperty);
            IsSecure = Is(AutomationElement.IsPasswordProperty);
            Value = IsSecure ? null : ReadValue();
            if (Value == Label) Value = null;
            if (Is(AutomationElement.IsInvokePatternAvailableProperty)) Actions.Add("Press");
            if (Is(AutomationElement.IsTogglePatternAvailableProperty)) Actions.Add("Toggle");
            if (Is(AutomationElement.IsExpandCollapsePatternAvailableProperty))
            {
                object state = read(ExpandCollapsePattern.ExpandCollapseStateProperty);
                Actions.Add(Equals(state, ExpandCollapseState.Expanded) ? "Collapse" : "Expand");
            }
            if (Is(AutomationElement.IsSelectionItemPatternAvailableProperty)) Actions.Add("Select");
        }

        /// <summary>On screen; empty when unknown.</summary>
        public Rect Frame
        {
            get { return read(AutomationElement.BoundingRectangleProperty) as Rect? ?? Rect.Empty; }
        }

        public string RoleAndLabel
        {
            get { return Label == null ? Role : Role + " \"" + Clip(Label, LineTextLimit) + "\""; }
        }

        public bool IsBare
        {
            get { return Label == null && Value == null && Actions.Count == 0; }
        }

        bool IsEnabled
        {
            get { return !Equals(read(AutomationElement.IsEnabledProperty), false); }
        }

        public string ToLine(int number)
        {
            var line = new StringBuilder("[" + number + "] " + RoleAndLabel);
            if (Value != null) line.Append(" = \"" + Clip(Value, LineTextLimit) + "\"");
            if (IsSecure) line.Append(" = (hidden)");
            if (Is(AutomationElement.HasKeyboardFocusProperty)) line.Append(" focused");
            if (!IsEnabled) line.Append(" disabled");
            if (Is(SelectionItemPattern.IsSelectedProperty)) line.Append(" selected");
            string accelerator = Text(AutomationElement.AcceleratorKeyProperty);
            if (accelerator != null) line.Append(" [" + accelerator + "]");
            if (Actions.Count > 0) line.Append(" (" + string.Join(", ", Actions) + ")");
            return line.ToString();
        }

        public Record ToItem(int number, int depth, Rect origin)
        {
            var item = new Record
            {
                { "id", number }, { "role", Role }, { "depth", depth }, { "actions", Actions },
                { "enabled", IsEnabled }, { "focused", Is(AutomationElement.HasKeyboardFocusProperty) },
            };
            if (Label != null) item["label"] = Cut(Label, 300);
            if (Value != null) item["value"] = Cut(Value, 2000);
            if (IsSecure) item["secure"] = true;
            Rect frame = Frame;
            if (frame.IsEmpty || origin.IsEmpty) return item;
            double[] sides = { frame.X - origin.X, frame.Y - origin.Y, frame.Width, frame.Height };
            item["frame"] = Array.ConvertAll(sides, side => (int)Math.Round(side));
            return item;
        }

        public static string Clip(string text, int limit)
        {
            string line = text.Replace('\r', ' ').Replace('\n', ' ').Trim();
            return line.Length > limit ? Cut(line, limit) + "…" : line;
        }

        static string Cut(string text, int limit)
        {
            if (text.Length <= limit) return text;
            bool isInsideSign = char.IsHighSurrogate(text[limit - 1]);
            return text.Substring(0, isInsideSign ? limit - 1 : limit);
        }

        string ReadValue()
        {
            string text = Is(AutomationElement.IsValuePatternAvailableProperty) ? read(ValuePattern.ValueProperty) as string : null;
            // An empty field without a label would otherwise not be listed, and could not be typed into.
            if (!string.IsNullOrEmpty(text) || (text != null && Role == "TextField")) return text;
            if (Is(AutomationElement.IsTogglePatternAvailableProperty))
            {
                object state = read(TogglePattern.ToggleStateProperty);
                if (state != null) return state.Equals(ToggleState.On) ? "on" : state.Equals(ToggleState.Off) ? "off" : "mixed";
            }
            if (!Is(AutomationElement.IsRangeValuePatternAvailableProperty)) return null;
            var number = read(RangeValuePattern.ValueProperty) as double?;
            return number == null ? null : number.Value.ToString(CultureInfo.InvariantCulture);
        }

        bool Is(AutomationProperty property)
        {
            return Equals(read(property), true);
        }

        string Text(AutomationProperty property)
        {
            var text = read(property) as string;
            return text == "" ? null : text;
        }
    }
}
