namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Linq;
    using System.Windows.Automation;

    static class MenuMethods
    {
        /// <summary>Windows names an accelerator's keys in its own language.</summary>
        static readonly Dictionary<string, string> KeyNames = new Dictionary<string, string>
        {
            { "kontrol", "ctrl" }, { "strg", "ctrl" }, { "control", "ctrl" }, { "ctrl.", "ctrl" },
            { "üstkarakter", "shift" }, { "umschalt", "shift" }, { "maj", "shift" }, { "mayús", "shift" },
            { "ekkarakter", "alt" },
            { "windows", "win" },
        };

        public static object ListItems(Parameters request)
        {
            IntPtr window = Methods.WindowOf(request);
            int pid = AppWindows.AppPid(window);
            List<string> path = request.Texts("path");
            AutomationElement last;
            List<AutomationElement> items = Menus.Walk(window, pid, path, out last);
            if (last != null) items = Menus.Open(pid, last);
            List<Record> listed = items.Where(item => Elements.Name(item) != "").Select(Describe).ToList();
            if (last != null) Menus.Close(path.Count);
            return listed;
        }

        public static object Choose(Parameters request)
        {
            IntPtr window = Methods.WindowOf(request);
            List<string> path = request.Texts("path");
            if (path.Count == 0) throw new RpcError("give the menu path, e.g. [\"File\", \"Save\"]");
            AutomationElement item;
            Menus.Walk(window, AppWindows.AppPid(window), path, out item);
            if (!IsEnabled(item))
            {
                Menus.Close(path.Count);
                throw new RpcError("menu item \"" + string.Join(" › ", path) + "\" is disabled right now");
            }
            try
            {
                if (!Elements.TryInvoke(item) && !Elements.TryToggle(item) && !Elements.TryExpand(item))
                {
                    Mouse.Click(ClickPoint.Of(item), "left", 1);
                }
            }
            catch (RpcError)
            {
                if (path.Count > 1) Menus.Close(path.Count);
                throw;
            }
            return Methods.Done(request, window, null);
        }

        static bool IsEnabled(AutomationElement item)
        {
            return !Equals(Elements.Read(item, AutomationElement.IsEnabledProperty), false);
        }

        static Record Describe(AutomationElement item)
        {
            var described = new Record
            {
                { "title", Elements.Name(item) },
                { "enabled", IsEnabled(item) },
                { "submenu", Equals(Elements.Read(item, AutomationElement.IsExpandCollapsePatternAvailableProperty), true) },
            };
            var accelerator = Elements.Read(item, AutomationElement.AcceleratorKeyProperty) as string;
            if (!string.IsNullOrEmpty(accelerator)) described["shortcut"] = Shortcut(accelerator);
            if (Equals(Elements.Read(item, TogglePattern.ToggleStateProperty), ToggleState.On)) described["checked"] = true;
            return described;
        }

        static string Shortcut(string accelerator)
        {
            string[] keys = accelerator.ToLowerInvariant().Replace(" ", "").Split('+');
            return string.Join("+", keys.Select(key => KeyNames.ContainsKey(key) ? KeyNames[key] : key));
        }
    }
}
