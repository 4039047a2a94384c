// This folder offers as much of Windows UI Automation as the helper uses, under the same names.
namespace System.Windows.Automation
{
    public sealed class AutomationProperty { }

    public sealed class AutomationPattern
    {
        internal readonly AutomationProperty IsAvailable;
        internal readonly Func<Provider, object> Create;

        internal AutomationPattern(AutomationProperty isAvailable, Func<Provider, object> create)
        {
            IsAvailable = isAvailable;
            Create = create;
        }
    }

    public sealed class ControlType
    {
        static readonly Collections.Concurrent.ConcurrentDictionary<string, ControlType> ByName =
            new Collections.Concurrent.ConcurrentDictionary<string, ControlType>();

        public static readonly ControlType Menu = Named("Menu"), MenuBar = Named("MenuBar"), MenuItem = Named("MenuItem");
        public static readonly ControlType TabItem = Named("TabItem"), Window = Named("Window");

        public string ProgrammaticName { get; private set; }

        internal static ControlType Named(string name)
        {
            return ByName.GetOrAdd(name, key => new ControlType { ProgrammaticName = "ControlType." + key });
        }
    }

    public enum TreeScope { Children, Descendants, Subtree }

    public enum AutomationElementMode { None, Full }

    public enum ToggleState { Off, On, Indeterminate }

    public enum ExpandCollapseState { Collapsed, Expanded }

    public enum ScrollAmount { SmallDecrement = -1, NoAmount = 0, SmallIncrement = 1 }

    public sealed class ElementNotAvailableException : SystemException { }
}
