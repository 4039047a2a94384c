namespace Tavrino
{
    using System;
    using System.Diagnostics;
    using System.Text;
    using System.Windows.Automation;

    /// <summary>Waits after an action until the window's content stays the same.</summary>
    static class Settling
    {
        const int MaxElements = 800, MaxDepth = 20;
        static readonly CacheRequest Request = TreeReader.SubtreeRequest(
            AutomationElementMode.None, AutomationElement.NameProperty, ValuePattern.ValueProperty);

        /// <summary>Returns the milliseconds that it waited.</summary>
        public static long Settle(IntPtr window)
        {
            Stopwatch clock = Stopwatch.StartNew();
            RequestLoop.Wait(100);
            string last = Signature(window);
            for (int sameInARow = 0; sameInARow < 2 && clock.ElapsedMilliseconds < 5000;)
            {
                RequestLoop.Wait(120);
                long started = clock.ElapsedMilliseconds;
                string next = Signature(window);
                sameInARow = next == last ? sameInARow + 1 : 0;
                last = next;
                bool isSlow = clock.ElapsedMilliseconds - started > 400 || clock.ElapsedMilliseconds > 1500;
                if (sameInARow == 1 && isSlow) break;
            }
            return clock.ElapsedMilliseconds;
        }

        static string Signature(IntPtr window)
        {
            var text = new StringBuilder(AppWindows.Title(window));
            int count = 0;
            // The action may have closed the window: the signature then ends early.
            Elements.Attempt(() =>
            {
                Append(AutomationElement.FromHandle(window).GetUpdatedCache(Request), 0, text, ref count);
                text.Append("#" + count);
                return true;
            });
            return text.ToString();
        }

        static void Append(AutomationElement element, int depth, StringBuilder text, ref int count)
        {
            if (count >= MaxElements) return;
            count++;
            text.Append('|').Append(Elements.ReadCached(element, AutomationElement.NameProperty));
            text.Append('=').Append(Elements.ReadCached(element, ValuePattern.ValueProperty));
            if (depth == MaxDepth || element.CachedChildren == null) return;
            foreach (AutomationElement child in element.CachedChildren) Append(child, depth + 1, text, ref count);
        }
    }
}
