namespace Tavrino
{
    using System;
    using System.Linq;
    using System.Windows.Automation;

    /// <summary>Carries out UI Automation's patterns on an AT-SPI object.</summary>
    sealed partial class AccessibleProvider
    {
        const uint ScrollAnywhere = 6;

        public override void Focus()
        {
            // GTK selects all of a field's text whenever it is given the focus.
            if (!node.Is(AccessibleState.Focused)) Require(node.Do("Component.GrabFocus"));
        }

        /// <summary>
        /// In GTK 3.24 and Qt 5.15 an action that opens a modal dialog is answered only when the dialog is closed, and
        /// one in a menu leaves the menu open. A real click does neither.
        /// </summary>
        public override void Invoke()
        {
            RequireEnabled();
            if (node.App.IsGtk3 || node.App.IsQt || !TryAction(0)) ClickForReal();
        }

        public override void Toggle()
        {
            RequireEnabled();
            if (Has(Roles.InMenus) || !TryAction(0)) Invoke();
        }

        public override void Select()
        {
            Invoke();
        }

        public override void SetExpanded(bool isExpanded)
        {
            if (IsExpanded() == isExpanded) return;
            // A click on a row of a tree would only select it.
            int action = Enumerable.Range(0, node.Property("Action", "NActions") as int? ?? 0).ToList()
                .FindIndex(index => (node.Ask("Action.GetName", index) as string ?? "").Contains("expand"));
            if (action < 0 || !TryAction(action)) Invoke();
        }

        public override void SetValue(string value)
        {
            Require(node.Do("EditableText.SetTextContents", value));
        }

        public override void SelectText(int start, int end)
        {
            string text = ReadText();
            Func<int, int> inCodePoints = offset => offset - text.Take(offset).Count(char.IsLowSurrogate);
            int from = inCodePoints(start), to = inCodePoints(end);
            if (from == to) return;
            // GTK 4.8 only clears the selection when it is told to change it.
            if (HasSelection() && node.App.IsGtk4) node.Do("Text.RemoveSelection", 0);
            Require(HasSelection() ? node.Do("Text.SetSelection", 0, from, to) : AddSelection(from, to));
        }

        bool HasSelection()
        {
            return (node.Do("Text.GetNSelections") as int? ?? 0) > 0;
        }

        object AddSelection(int from, int to)
        {
            try
            {
                return node.Do("Text.AddSelection", from, to);
            }
            catch (TimeoutException)
            {
                // GTK 4.8 selects the text, but never replies.
                if (!node.App.IsGtk4) throw;
                return HasSelection();
            }
        }

        public override void Scroll(bool isVertical, int steps)
        {
            Accessible bar = ScrollBar(isVertical);
            if (bar == null) throw Unsupported();
            bar.SetProperty("Value", "CurrentValue", Number(bar, "CurrentValue") + steps * Number(bar, "MinimumIncrement"));
        }

        public override void ScrollIntoView()
        {
            Require(node.Do("Component.ScrollTo", ScrollAnywhere));
        }

        bool TryAction(int index)
        {
            return Equals(node.Do("Action.DoAction", index), true);
        }

        /// <summary>Goes through the helper's own input, which keeps clear of our windows and obeys a cancel.</summary>
        void ClickForReal()
        {
            Foreground.Activate(window.Handle);
            var element = new AutomationElement(this);
            // The place of something that is scrolled away or hidden now belongs to something else.
            if (!node.Refreshed().IsShowing) throw new RpcError("the element has no position on screen");
            Mouse.Click(ClickPoint.Of(element), "left", 1);
        }

        void RequireEnabled()
        {
            if (!IsEnabled()) throw new InvalidOperationException("The element is disabled.");
        }

        static void Require(object outcome)
        {
            if (!Equals(outcome, true)) throw Unsupported();
        }
    }
}
