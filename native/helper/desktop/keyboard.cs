/*
 * Turns chords such as ctrl+shift+t into key events, and enters text key by key or through the
 * clipboard. PressKey has ReadChord split a chord into modifiers and one key, and sends them with
 * the private Key method. TypeText tries PlainKeys for short text and otherwise calls PasteText,
 * which lends the text to the clipboard and presses ctrl+v. Presses made here are refused while
 * one of the application's own windows is in front; Input.Events sends the events and tracks what
 * is held.
 */
namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Linq;
    using System.Threading;

    static class Keyboard
    {
        public const ushort Alt = 0x12, Escape = 0x1B;
        const int LongestTypedText = 200;

        static readonly Dictionary<string, ushort> Modifiers = new Dictionary<string, ushort>
        {
            { "ctrl", 0x11 }, { "control", 0x11 }, { "cmd", 0x11 }, { "command", 0x11 },
            { "shift", 0x10 },
            { "alt", Alt }, { "option", Alt }, { "opt", Alt },
            { "win", 0x5B }, { "windows", 0x5B }, { "super", 0x5B }, { "meta", 0x5B },
        };

        /// <summary>
        /// Names are in lower case because ReadChord lowers the chord before it looks them up. The
        /// codes for signs such as ; follow the US layout; on another layout the same key may give
        /// another character.
        /// </summary>
        static readonly Dictionary<string, ushort> Keys = WithSeries(new Dictionary<string, ushort>
        {
            { "return", 0x0D }, { "enter", 0x0D }, { "kp_enter", 0x0D }, { "tab", 0x09 }, { "space", 0x20 },
            { "backspace", 0x08 }, { "delete", 0x2E }, { "forwarddelete", 0x2E }, { "escape", Escape }, { "esc", Escape },
            { "home", 0x24 }, { "end", 0x23 }, { "pageup", 0x21 }, { "page_up", 0x21 }, { "pagedown", 0x22 }, { "page_down", 0x22 },
            { "left", 0x25 }, { "arrowleft", 0x25 }, { "up", 0x26 }, { "arrowup", 0x26 },
            { "right", 0x27 }, { "arrowright", 0x27 }, { "down", 0x28 }, { "arrowdown", 0x28 },
            { "insert", 0x2D }, { "printscreen", 0x2C }, { "capslock", 0x14 }, { "menu", 0x5D }, { "apps", 0x5D },
            { ";", 0xBA }, { "=", 0xBB }, { ",", 0xBC }, { "-", 0xBD }, { ".", 0xBE }, { "/", 0xBF }, { "`", 0xC0 },
            { "[", 0xDB }, { "\\", 0xDC }, { "]", 0xDD }, { "'", 0xDE },
        });

        public static void PressKey(string chord)
        {
            var held = new List<ushort>();
            ushort key = ReadChord(chord, held);
            // If a later press throws, the releases below are skipped, and the modifiers already
            // down stay in the list of Input.Events until ReleaseAll.
            foreach (ushort modifier in held) Key(modifier, false);
            if (held.Count > 0) Thread.Sleep(30);
            Key(key, false);
            Thread.Sleep(20);
            Key(key, true);
            if (held.Count > 0) Thread.Sleep(30);
            foreach (ushort modifier in Enumerable.Reverse(held)) Key(modifier, true);
        }

        public static void Tap(ushort code)
        {
            Key(code, false);
            Key(code, true);
        }

        /// <summary>Returns "keyboard" or "clipboard".</summary>
        public static string TypeText(string text)
        {
            // A text of 200 characters may be typed, one of 201 is pasted. TryType returns false
            // before its first tap, so a paste never follows half-typed text.
            bool isTyped = text == "" || (text.Length <= LongestTypedText && PlainKeys.TryType(text, Tap));
            return isTyped ? "keyboard" : PasteText(text);
        }

        /// <summary>Returns "clipboard". What the person had copied is back afterwards, also after a failure.</summary>
        public static string PasteText(string text)
        {
            if (text == "") throw new RpcError("there is no text to paste");
            Input.RefuseOwnForeground();
            using (SystemClipboard clipboard = SystemClipboard.Lend(text))
            {
                PressKey("ctrl+v");
                // Not cut short by a cancel: the application would then paste what the person had copied.
                Thread.Sleep(300);
                if (!clipboard.WaitUntilPasted())
                    throw new RpcError("the app did not take the text: no text field has the focus, or the app hangs");
            }
            return "clipboard";
        }

        static void Key(ushort code, bool up)
        {
            // A release is not checked: if an own window has come to the front meanwhile, the key
            // must still come up.
            if (!up) Input.RefuseOwnForeground();
            // The navigation keys share their codes with the numeric keypad; the extended flag
            // marks them as the separate keys.
            bool isExtended = (code >= 0x21 && code <= 0x28) || code == 0x2D || code == 0x2E || (code >= 0x5B && code <= 0x5D);
            Input.Events.Key(code, up, isExtended);
        }

        /// <summary>Returns the key, and adds the modifiers to the list.</summary>
        static ushort ReadChord(string chord, List<ushort> held)
        {
            // The side of a modifier is dropped, so control_l reads as control. A space separates
            // like a plus sign.
            string[] parts = chord.ToLowerInvariant().Replace("_l", "").Replace("_r", "")
                .Split(new[] { '+', ' ' }, StringSplitOptions.RemoveEmptyEntries);
            ushort key = 0;
            foreach (string part in parts)
            {
                // A modifier in last place is the key itself: ctrl+shift holds control and presses
                // shift. Of several ordinary keys the last one counts, and ctrl+cmd+v holds
                // control once, as both names have the same code.
                if (Keys.ContainsKey(part)) key = Keys[part];
                else if (!Modifiers.ContainsKey(part)) throw new RpcError("unknown key '" + part + "' in '" + chord + "'");
                else if (part == parts.Last()) key = Modifiers[part];
                else if (!held.Contains(Modifiers[part])) held.Add(Modifiers[part]);
            }
            // Only a chord without parts gets here, such as a lone plus sign, since the last part
            // either sets the key or throws.
            if (key == 0) throw new RpcError("no key in '" + chord + "'");
            return key;
        }

        static Dictionary<string, ushort> WithSeries(Dictionary<string, ushort> keys)
        {
            // Letters and digits have their upper-case ASCII value as key code: a gives 0x41.
            foreach (char sign in "abcdefghijklmnopqrstuvwxyz0123456789") keys[sign.ToString()] = char.ToUpperInvariant(sign);
            // The series runs from f1 at 0x70 to f12 at 0x7B.
            for (int number = 1; number <= 12; number++) keys["f" + number] = (ushort)(0x6F + number);
            return keys;
        }
    }
}
