namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Linq;

    static class TreeChanges
    {
        /// <summary>Returns null when the whole tree serves the reader better.</summary>
        public static string Describe(TreeResult last, TreeResult tree)
        {
            if (last == null || tree.Truncated) return null;
            var added = tree.Order.Where(number => !last.Lines.ContainsKey(number));
            var changed = tree.Order.Where(number => last.Lines.ContainsKey(number) && last.Lines[number] != tree.Lines[number]);
            var removed = last.Order.Where(number => !tree.Lines.ContainsKey(number));
            List<string> changes = added.Select(number => "+ " + tree.Lines[number])
                .Concat(changed.Select(number => "~ " + tree.Lines[number]))
                .Concat(removed.Select(number => "- " + last.Lines[number]))
                .ToList();
            if (changes.Count == 0) return "No changes since the last read (" + tree.Order.Count + " elements, same numbers).";
            if (changes.Count > Math.Max(40, tree.Order.Count / 2)) return null;
            return "Changes since the last read (other elements and their numbers are unchanged):\n" + string.Join("\n", changes);
        }
    }
}
