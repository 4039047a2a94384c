/*
 * Sets, types and selects text and presses keys in another application's window. Setting and
 * selecting go through the element's accessibility patterns where these serve, and otherwise
 * through keyboard input. Keys go to whatever has the focus, so each keyboard path first activates
 * the window and, where an element is given, focuses it.
 */
namespace Tavrino
{
    using System;
    using System.Windows.Automation;
    using System.Windows.Automation.Text;

    /// <summary>What a person does with the keyboard.</summary>
    static class TextMethods
    {
        public static object SetValue(Parameters request)
        {
            IntPtr window = Methods.WindowOf(request);
            string value = request.RequiredText("value");
            AutomationElement element = Registry.ElementOf(request, window);
            // False covers an element without the value pattern, a read-only one, and one that
            // reads back a different value; all of these go on to the keyboard path.
            if (Elements.Attempt(() => TrySetValue(element, value))) return Methods.Done(request, window, "accessibility");
            Foreground.Activate(window);
            Focus(element);
            // Selects the old text, so that the typed text replaces it instead of being added to
            // it.
            Keyboard.PressKey("ctrl+a");
            // Typing nothing would leave the old text, selected.
            if (value == "") Keyboard.PressKey("delete");
            return Methods.Done(request, window, Keyboard.TypeText(value));
        }

        /// <param name="enter">Types or pastes the text, and returns which way it went.</param>
        public static object Enter(Parameters request, Func<string, string> enter)
        {
            IntPtr window = Methods.WindowOf(request);
            string text = request.RequiredText("text");
            Foreground.Activate(window);
            // Without an element, the text goes wherever the focus already is in the window.
            if (request.Has("element")) Focus(Registry.ElementOf(request, window));
            return Methods.Done(request, window, enter(text));
        }

        public static object SelectText(Parameters request)
        {
            IntPtr window = Methods.WindowOf(request);
            AutomationElement element = Registry.ElementOf(request, window);
            string text = request.Text("text") ?? "";
            var pattern = Elements.Pattern<TextPattern>(element, TextPattern.Pattern);
            if (pattern != null)
            {
                // The two flags mean forwards and case-sensitive: the first exact match is
                // selected, and null comes back when there is none.
                TextPatternRange range = text == "" ? pattern.DocumentRange : pattern.DocumentRange.FindText(text, false, false);
                if (range == null) throw new RpcError("\"" + ElementFacts.Clip(text, 40) + "\" is not in the element's text");
                range.Select();
                return Methods.Ok();
            }
            // Ctrl+A can only select everything, so a request for part of the text is refused
            // before the window is activated.
            if (text != "") throw new RpcError("the element does not allow selecting part of its text");
            Foreground.Activate(window);
            element.SetFocus();
            Keyboard.PressKey("ctrl+a");
            return Methods.Ok();
        }

        public static object PressKey(Parameters request)
        {
            string chord = request.RequiredText("key");
            IntPtr window = Methods.WindowOf(request);
            Foreground.Activate(window);
            Keyboard.PressKey(chord);
            return Methods.Done(request, window, null);
        }

        static bool TrySetValue(AutomationElement element, string value)
        {
            var pattern = Elements.Pattern<ValuePattern>(element, ValuePattern.Pattern);
            if (pattern == null || Equals(Elements.Read(element, ValuePattern.IsReadOnlyProperty), true)) return false;
            pattern.SetValue(value);
            // A control may accept a value and then alter it. If "1.50" reads back as "1.5", this
            // returns false and the caller types the text.
            return Equals(Elements.Read(element, ValuePattern.ValueProperty), value);
        }

        static void Focus(AutomationElement element)
        {
            bool isFocused = Elements.Attempt(() =>
            {
                element.SetFocus();
                return true;
            });
            // An element that doesn't take the focus gets it by a left click instead.
            if (!isFocused) Mouse.Click(ClickPoint.Of(element), "left", 1);
            RequestLoop.Wait(60);
        }
    }
}
