namespace System.Windows.Automation
{
    public class Condition
    {
        public static readonly Condition TrueCondition = new Condition(element => true);

        internal readonly Predicate<Provider> Matches;

        internal Condition(Predicate<Provider> matches)
        {
            Matches = matches;
        }
    }

    public sealed class PropertyCondition : Condition
    {
        public PropertyCondition(AutomationProperty property, object value) : base(element => Equals(element.Read(property), value)) { }
    }

    public sealed class AndCondition : Condition
    {
        public AndCondition(params Condition[] all) : base(element => Array.TrueForAll(all, one => one.Matches(element))) { }
    }

    public sealed class NotCondition : Condition
    {
        public NotCondition(Condition condition) : base(element => !condition.Matches(element)) { }
    }

    public static class Automation
    {
        /// <summary>AT-SPI has only one view of a tree.</summary>
        public static readonly Condition ControlViewCondition = Condition.TrueCondition;

        public static bool Compare(AutomationElement one, AutomationElement other)
        {
            Func<AutomationElement, string> idOf = element =>
                string.Join(".", element.Provider.Read(AutomationElement.RuntimeIdProperty) as int[] ?? new int[0]);
            return idOf(one) != "" && idOf(one) == idOf(other);
        }
    }
}
