/*
 * Serves a tree of accessibility elements from a JSON file, so that the helper can be tested
 * without real applications. Each element wraps one JSON object and creates its children when
 * asked. The file is the shared state: it is parsed anew for each window request and searched
 * again on each refresh, so a test can make an element disappear by rewriting it. Presses are
 * recorded in a second file beside it.
 */
namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.IO;
    using System.Linq;
    using System.Threading;
    using System.Web.Script.Serialization;
    using System.Windows;
    using System.Windows.Automation;

    /// <summary>Takes the place of AT-SPI: every window shows the tree in the file that TREE_FILE names.</summary>
    static class Providers
    {
        public static readonly string TreeFile = Environment.GetEnvironmentVariable("TREE_FILE");

        public static void Start() { }

        public static Provider Root()
        {
            // The root wraps no JSON object and isn't connected to the window trees, whose top
            // elements have no parent either.
            return new MadeUpElement(new Parameters(null), null);
        }

        public static Provider ForWindow(IntPtr window)
        {
            var json = new JavaScriptSerializer { MaxJsonLength = int.MaxValue, RecursionLimit = 200 };
            return new MadeUpElement(new Parameters(json.DeserializeObject(File.ReadAllText(TreeFile))), null);
        }
    }

    sealed class MadeUpElement : Provider
    {
        readonly Parameters fields;
        readonly Provider parent;

        public MadeUpElement(Parameters fields, Provider parent)
        {
            this.fields = fields;
            this.parent = parent;
        }

        public override Provider Parent { get { return parent; } }

        public override Provider Refreshed()
        {
            // A plain text search: id 7 is looked up as "id":7, with the comma, so that 71 doesn't
            // match. The file must therefore have no space after the colon and another field after
            // the id. Elements without an id count as present.
            bool isThere = !fields.Has("id") || File.ReadAllText(Providers.TreeFile).Contains("\"id\":" + fields.Text("id") + ",");
            if (!isThere) throw new ElementNotAvailableException();
            return this;
        }

        public override List<Provider> ReadChildren()
        {
            var children = fields.Value("children") as object[] ?? new object[0];
            // Every call creates new objects, so the same element can't be recognised by
            // reference, only by its runtime id.
            return children.Select(child => (Provider)new MadeUpElement(new Parameters(child), this)).ToList();
        }

        public override Provider ChildAt(Point point)
        {
            // Where siblings overlap, the last one wins, as if drawn on top. Only direct children
            // are searched. A child without a frame gets the empty rectangle, which contains no
            // point.
            return ReadChildren().LastOrDefault(child =>
                (child.Read(AutomationElement.BoundingRectangleProperty) as Rect? ?? Rect.Empty).Contains(point));
        }

        public override object Read(AutomationProperty property)
        {
            if (property == AutomationElement.ProcessIdProperty) return 1;
            if (property == AutomationElement.RuntimeIdProperty) return fields.Has("id") ? new[] { fields.Whole("id", 0) } : null;
            if (property == AutomationElement.ControlTypeProperty) return fields.Has("type") ? ControlType.Named(fields.Text("type")) : null;
            if (property == AutomationElement.NameProperty) return fields.Value("name");
            if (property == AutomationElement.HelpTextProperty) return fields.Value("help");
            if (property == AutomationElement.IsOffscreenProperty) return fields.Value("isOffscreen");
            if (property == AutomationElement.IsPasswordProperty) return fields.Value("isPassword");
            if (property == AutomationElement.AcceleratorKeyProperty) return fields.Value("accelerator");
            if (property == AutomationElement.IsInvokePatternAvailableProperty) return fields.Text("type") == "Button";
            if (property == AutomationElement.IsValuePatternAvailableProperty) return fields.Has("value");
            if (property == ValuePattern.ValueProperty) return fields.Value("value");
            if (property == AutomationElement.IsRangeValuePatternAvailableProperty) return fields.Has("range");
            if (property == RangeValuePattern.ValueProperty) return fields.Number("range");
            // Any property not handled above reads as null, as does the rectangle of an element
            // without a frame.
            if (property != AutomationElement.BoundingRectangleProperty || !fields.Has("frame")) return null;
            List<double> sides = fields.Texts("frame").ConvertAll(double.Parse);
            // The order is left, top, width, height: 10, 20, 30, 40 reaches from 10 to 40 across
            // and from 20 to 60 down.
            return new Rect(sides[0], sides[1], sides[2], sides[3]);
        }

        public override void Invoke()
        {
            // Written before the endless sleep below, so a test can see the press even though the
            // call doesn't return. Each press overwrites the last.
            File.WriteAllText(Providers.TreeFile + ".pressed", fields.Text("id"));
            // Imitates a button whose press blocks for as long as its modal dialog is open.
            if (fields.Has("opensModalDialog")) Thread.Sleep(Timeout.Infinite);
        }
    }
}
