namespace System.Windows.Automation
{
    public abstract class BasePattern
    {
        internal Provider Provider;
    }

    public sealed class InvokePattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern(
            AutomationElement.IsInvokePatternAvailableProperty, element => new InvokePattern { Provider = element });

        public void Invoke() { Provider.Invoke(); }
    }

    public sealed class TogglePattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern(
            AutomationElement.IsTogglePatternAvailableProperty, element => new TogglePattern { Provider = element });
        public static readonly AutomationProperty ToggleStateProperty = new AutomationProperty();

        public void Toggle() { Provider.Toggle(); }
    }

    public sealed class ExpandCollapsePattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern(
            AutomationElement.IsExpandCollapsePatternAvailableProperty, element => new ExpandCollapsePattern { Provider = element });
        public static readonly AutomationProperty ExpandCollapseStateProperty = new AutomationProperty();

        public void Expand() { Provider.SetExpanded(true); }
        public void Collapse() { Provider.SetExpanded(false); }
    }

    public sealed class SelectionItemPattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern(
            AutomationElement.IsSelectionItemPatternAvailableProperty, element => new SelectionItemPattern { Provider = element });
        public static readonly AutomationProperty IsSelectedProperty = new AutomationProperty();

        public void Select() { Provider.Select(); }
    }

    public sealed class ValuePattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern(
            AutomationElement.IsValuePatternAvailableProperty, element => new ValuePattern { Provider = element });
        public static readonly AutomationProperty ValueProperty = new AutomationProperty();
        public static readonly AutomationProperty IsReadOnlyProperty = new AutomationProperty();

        public void SetValue(string value) { Provider.SetValue(value); }
    }

    public sealed class ScrollItemPattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern(
            AutomationElement.IsScrollItemPatternAvailableProperty, element => new ScrollItemPattern { Provider = element });

        public void ScrollIntoView() { Provider.ScrollIntoView(); }
    }

    public sealed class WindowPattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern(
            AutomationElement.IsWindowPatternAvailableProperty, element => new WindowPattern { Provider = element });

        public void Close() { Provider.Close(); }
    }

    public sealed class ScrollPattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern(
            AutomationElement.IsScrollPatternAvailableProperty, element => new ScrollPattern { Provider = element });
        public static readonly AutomationProperty HorizontallyScrollableProperty = new AutomationProperty();
        public static readonly AutomationProperty VerticallyScrollableProperty = new AutomationProperty();

        public void Scroll(ScrollAmount horizontal, ScrollAmount vertical)
        {
            if (horizontal != ScrollAmount.NoAmount) Provider.Scroll(false, (int)horizontal);
            if (vertical != ScrollAmount.NoAmount) Provider.Scroll(true, (int)vertical);
        }
    }

    public sealed class TextPattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern(
            AutomationElement.IsTextPatternAvailableProperty, element => new TextPattern { Provider = element });

        public Text.TextPatternRange DocumentRange
        {
            get { return new Text.TextPatternRange(Provider, 0, Provider.ReadText()); }
        }
    }

    public static class RangeValuePattern
    {
        public static readonly AutomationProperty ValueProperty = new AutomationProperty();
    }
}

namespace System.Windows.Automation.Text
{
    public sealed class TextPatternRange
    {
        readonly Provider provider;
        readonly int start;
        readonly string text;

        internal TextPatternRange(Provider provider, int start, string text)
        {
            this.provider = provider;
            this.start = start;
            this.text = text;
        }

        public TextPatternRange FindText(string wanted, bool backward, bool ignoreCase)
        {
            StringComparison comparison = ignoreCase ? StringComparison.OrdinalIgnoreCase : StringComparison.Ordinal;
            int index = backward ? text.LastIndexOf(wanted, comparison) : text.IndexOf(wanted, comparison);
            return index < 0 ? null : new TextPatternRange(provider, start + index, wanted);
        }

        public void Select()
        {
            provider.SelectText(start, start + text.Length);
        }
    }
}
