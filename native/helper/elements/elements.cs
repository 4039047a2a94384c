namespace Tavrino
{
    using System;
    using System.Runtime.ExceptionServices;
    using System.Threading;
    using System.Windows.Automation;

    /// <summary>Reads and operates live elements. Each "Try" returns false when the element lacks the pattern.</summary>
    static class Elements
    {
        const int InvokeGuardMs = 3000;

        /// <summary>Returns null for a property that the element does not support.</summary>
        public static object Read(AutomationElement element, AutomationProperty property)
        {
            object value = element.GetCurrentPropertyValue(property, true);
            return value == AutomationElement.NotSupported ? null : value;
        }

        /// <summary>Returns null for a property that is not supported or could not be fetched.</summary>
        public static object ReadCached(AutomationElement element, AutomationProperty property)
        {
            try
            {
                object value = element.GetCachedPropertyValue(property, true);
                return value == AutomationElement.NotSupported ? null : value;
            }
            catch (InvalidOperationException)
            {
                return null;
            }
        }

        public static string Name(AutomationElement element)
        {
            return Read(element, AutomationElement.NameProperty) as string ?? "";
        }

        public static bool Is(AutomationElement element, ControlType type)
        {
            return Equals(Read(element, AutomationElement.ControlTypeProperty), type);
        }

        public static bool IsAlive(AutomationElement element)
        {
            return Attempt(() => Read(element, AutomationElement.ProcessIdProperty) != null);
        }

        /// <summary>For a way that has a fallback. Applications fail these calls with errors of any type.</summary>
        public static bool Attempt(Func<bool> way)
        {
            try
            {
                return way();
            }
            catch (Exception)
            {
                RequestLoop.ThrowIfCancelled();
                return false;
            }
        }

        public static T Pattern<T>(AutomationElement element, AutomationPattern pattern) where T : class
        {
            object found;
            return element.TryGetCurrentPattern(pattern, out found) ? (T)found : null;
        }

        public static bool TryInvoke(AutomationElement element)
        {
            return Try<InvokePattern>(element, InvokePattern.Pattern, pattern => pattern.Invoke());
        }

        /// <summary>Invoking a button that opens a modal dialog may not return before the dialog is closed.</summary>
        public static bool TryInvokeGuarded(AutomationElement element)
        {
            return Try<InvokePattern>(element, InvokePattern.Pattern, pattern => RunGuarded(pattern.Invoke));
        }

        public static bool TryToggle(AutomationElement element)
        {
            return Try<TogglePattern>(element, TogglePattern.Pattern, pattern => pattern.Toggle());
        }

        public static bool TryExpand(AutomationElement element)
        {
            return Try<ExpandCollapsePattern>(element, ExpandCollapsePattern.Pattern, pattern => pattern.Expand());
        }

        public static bool TryCollapse(AutomationElement element)
        {
            return Try<ExpandCollapsePattern>(element, ExpandCollapsePattern.Pattern, pattern => pattern.Collapse());
        }

        public static bool TrySelect(AutomationElement element)
        {
            return Try<SelectionItemPattern>(element, SelectionItemPattern.Pattern, pattern => pattern.Select());
        }

        public static bool TryScrollIntoView(AutomationElement element)
        {
            return Try<ScrollItemPattern>(element, ScrollItemPattern.Pattern, pattern => pattern.ScrollIntoView());
        }

        public static bool TryClose(AutomationElement element)
        {
            return Try<WindowPattern>(element, WindowPattern.Pattern, pattern => pattern.Close());
        }

        static bool Try<T>(AutomationElement element, AutomationPattern pattern, Action<T> act) where T : class
        {
            T found = Pattern<T>(element, pattern);
            if (found == null) return false;
            RequestLoop.ThrowIfCancelled();
            act(found);
            return true;
        }

        static void RunGuarded(Action act)
        {
            ExceptionDispatchInfo failure = null;
            var thread = new Thread(() =>
            {
                try
                {
                    act();
                }
                catch (Exception caught)
                {
                    failure = ExceptionDispatchInfo.Capture(caught);
                }
            });
            thread.IsBackground = true;
            thread.Start();
            if (thread.Join(InvokeGuardMs) && failure != null) failure.Throw();
        }
    }
}
