namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Linq;
    using System.Threading;
    using System.Windows.Automation;

    /// <summary>Walks a window's menu bar by titles, wherever the application draws its menus.</summary>
    static class Menus
    {
        /// <summary>Returns the items of the last title's level. Its item is null for an empty path.</summary>
        public static List<AutomationElement> Walk(IntPtr window, int pid, List<string> path, out AutomationElement last)
        {
            AutomationElement bar = MenuBar(window);
            if (bar == null)
            {
                throw new RpcError(
                    "the window has no menu bar; use the window's buttons, its \"…\" or settings menu, or keyboard shortcuts");
            }
            Foreground.Activate(window);
            List<AutomationElement> items = ItemsUnder(bar);
            last = null;
            bool isOpen = false;
            try
            {
                foreach (string title in path)
                {
                    if (last != null)
                    {
                        items = Open(pid, last);
                        isOpen = true;
                    }
                    last = Find(items, title);
                }
            }
            catch (RpcError)
            {
                // Left open, it would take the next request's clicks and keys.
                if (isOpen) Close(path.Count);
                throw;
            }
            return items;
        }

        /// <summary>Opens an item and returns the items of its menu, if any appear.</summary>
        public static List<AutomationElement> Open(int pid, AutomationElement item)
        {
            if (!Elements.TryExpand(item))
            {
                // Invoking a command would run it, where the caller only meant to list or pass it.
                if (!IsInMenuBar(item)) return new List<AutomationElement>();
                if (!Elements.TryInvoke(item)) Mouse.Click(ClickPoint.Of(item), "left", 1);
            }
            for (int attempt = 0; attempt < 15; attempt++)
            {
                List<AutomationElement> items = ItemsUnder(item);
                if (items.Count == 0) items = ItemsUnder(FloatingMenu(pid));
                if (items.Count == 0) Elements.Attempt(() => (items = ItemsUnder(MenuInWindowOf(item))).Count > 0);
                if (items.Count > 0) return items;
                RequestLoop.Wait(80);
            }
            return new List<AutomationElement>();
        }

        public static void Close(int depth)
        {
            for (int i = 0; i <= depth; i++)
            {
                Keyboard.Tap(Keyboard.Escape);
                Thread.Sleep(40);
            }
        }

        static AutomationElement MenuBar(IntPtr window)
        {
            var isSystemMenu = new PropertyCondition(AutomationElement.AutomationIdProperty, "SystemMenuBar");
            var condition = new AndCondition(OfType(ControlType.MenuBar), new NotCondition(isSystemMenu));
            return AutomationElement.FromHandle(window).FindFirst(TreeScope.Descendants, condition);
        }

        static bool IsInMenuBar(AutomationElement item)
        {
            AutomationElement owner = Ancestors(item).FirstOrDefault(element =>
                Elements.Is(element, ControlType.MenuBar) || Elements.Is(element, ControlType.Menu)
                || Elements.Is(element, ControlType.MenuItem));
            return owner != null && Elements.Is(owner, ControlType.MenuBar);
        }

        static AutomationElement Find(List<AutomationElement> items, string title)
        {
            List<string> names = items.ConvertAll(Elements.Name);
            string wanted = NormTitle(title);
            int index = names.FindIndex(name => NormTitle(name) == wanted);
            if (index < 0) index = names.FindIndex(name => NormTitle(name).StartsWith(wanted, StringComparison.Ordinal));
            if (index >= 0) return items[index];
            throw new RpcError(
                "no menu item \"" + title + "\"; items here: " + string.Join(", ", names.Where(name => name != "")));
        }

        /// <summary>In Turkish, "I" and "ı", and "İ" and "i" are pairs.</summary>
        static string NormTitle(string title)
        {
            return title.Replace("&", "").Replace("…", "...").Trim().Replace('İ', 'I').ToLowerInvariant().Replace('ı', 'i');
        }

        static List<AutomationElement> ItemsUnder(AutomationElement element)
        {
            if (element == null) return new List<AutomationElement>();
            Condition isItem = OfType(ControlType.MenuItem);
            List<AutomationElement> items = FindAll(element, TreeScope.Children, isItem);
            if (items.Count > 0) return items;
            return FindAll(element, TreeScope.Children, Condition.TrueCondition)
                .SelectMany(child => FindAll(child, TreeScope.Children, isItem))
                .ToList();
        }

        static AutomationElement FloatingMenu(int pid)
        {
            List<AutomationElement> menus = FindAll(AutomationElement.RootElement, TreeScope.Children, OfType(ControlType.Menu));
            return menus.LastOrDefault(menu => PidOf(menu) == pid)
                ?? menus.LastOrDefault(menu => !TavrinoHelper.OwnPids.Contains(PidOf(menu)));
        }

        static AutomationElement MenuInWindowOf(AutomationElement item)
        {
            AutomationElement window = Ancestors(item).FirstOrDefault(element => Elements.Is(element, ControlType.Window));
            return window == null ? null : FindAll(window, TreeScope.Descendants, OfType(ControlType.Menu)).LastOrDefault();
        }

        static IEnumerable<AutomationElement> Ancestors(AutomationElement element)
        {
            while ((element = TreeWalker.ControlViewWalker.GetParent(element)) != null) yield return element;
        }

        static int PidOf(AutomationElement element)
        {
            return Elements.Read(element, AutomationElement.ProcessIdProperty) as int? ?? 0;
        }

        static Condition OfType(ControlType type)
        {
            return new PropertyCondition(AutomationElement.ControlTypeProperty, type);
        }

        static List<AutomationElement> FindAll(AutomationElement element, TreeScope scope, Condition condition)
        {
            return element.FindAll(scope, condition).Cast<AutomationElement>().ToList();
        }
    }
}
