namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Globalization;
    using System.Linq;

    /// <summary>The members of a request. A value of the wrong kind counts as absent.</summary>
    sealed class Parameters
    {
        readonly IDictionary<string, object> members;

        public Parameters(object json)
        {
            members = json as IDictionary<string, object> ?? new Record();
        }

        public bool Has(string name)
        {
            return members.ContainsKey(name);
        }

        public object Value(string name)
        {
            return Has(name) ? members[name] : null;
        }

        public double? Number(string name)
        {
            double number;
            bool isNumber = double.TryParse(Text(name), NumberStyles.Float, CultureInfo.InvariantCulture, out number);
            return isNumber && !double.IsNaN(number) ? number : (double?)null;
        }

        public int Whole(string name, int fallback, int least = int.MinValue, int most = int.MaxValue)
        {
            return (int)Math.Max(least, Math.Min(most, Math.Round(Number(name) ?? fallback)));
        }

        public int RequiredWhole(string name)
        {
            if (Number(name) == null) throw new RpcError("missing number '" + name + "'");
            return Whole(name, 0);
        }

        public string Text(string name)
        {
            return Value(name) == null ? null : ToText(Value(name));
        }

        public string RequiredText(string name)
        {
            if (Text(name) == null) throw new RpcError("missing string '" + name + "'");
            return Text(name);
        }

        public bool Flag(string name, bool fallback)
        {
            return Value(name) as bool? ?? fallback;
        }

        public List<string> Texts(string name)
        {
            return (Value(name) as object[] ?? new object[0]).Select(ToText).ToList();
        }

        static string ToText(object value)
        {
            return Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
        }
    }
}
