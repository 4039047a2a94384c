namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Diagnostics;
    using System.Linq;
    using System.Windows;

    /// <summary>The table of methods, what they have in common, and those that only read.</summary>
    static class Methods
    {
        static readonly Dictionary<string, Func<Parameters, object>> ByName =
            new Dictionary<string, Func<Parameters, object>>
            {
                { "status", Status },
                { "request_permissions", request => Permissions() },
                { "list_apps", ListApps },
                { "launch_app", request => Launcher.Launch(request.Text("app") ?? "") },
                { "get_window_state", GetWindowState },
                { "activate", Activate },
                { "restore_front", request => new Record { { "restored", Foreground.Restore() } } },
                { "menu_items", MenuMethods.ListItems },
                { "menu", MenuMethods.Choose },
                { "click", PointerMethods.Click },
                { "scroll", PointerMethods.Scroll },
                { "drag", PointerMethods.Drag },
                { "perform_action", PointerMethods.PerformAction },
                { "set_value", TextMethods.SetValue },
                { "type_text", request => TextMethods.Enter(request, Keyboard.TypeText) },
                { "paste", request => TextMethods.Enter(request, Keyboard.PasteText) },
                { "select_text", TextMethods.SelectText },
                { "press_key", TextMethods.PressKey },
            };

        public static object Dispatch(string method, Parameters request)
        {
            if (!ByName.ContainsKey(method)) throw new RpcError("unknown method '" + method + "'");
            return ByName[method](request);
        }

        /// <summary>"window" is a place in the front-to-back order; "window_id" names one window for good.</summary>
        public static IntPtr WindowOf(Parameters request)
        {
            int pid = request.RequiredWhole("pid");
            Input.RefuseOwnProcess(pid);
            List<IntPtr> windows = AppWindows.Of(pid);
            string id = request.Text("window_id");
            if (id != null)
            {
                IntPtr named = windows.Find(window => AppWindows.Id(window) == id);
                if (named == IntPtr.Zero) throw new RpcError("that window is gone; list the windows again (computer_apps)");
                return named;
            }
            if (windows.Count == 0) throw new RpcError("the app has no open windows");
            int index = request.Whole("window", 0);
            if (index < 0 || index >= windows.Count)
            {
                throw new RpcError("the app has no window " + index + "; list the windows again (computer_apps)");
            }
            return windows[index];
        }

        public static Record Ok()
        {
            return new Record { { "ok", true } };
        }

        public static Record Done(Parameters request, IntPtr window, string via)
        {
            Record done = Ok();
            if (via != null) done["via"] = via;
            done["settled_ms"] = request.Flag("settle", true) ? Settling.Settle(window) : 0;
            return done;
        }

        /// <summary>These systems ask for no permission.</summary>
        static Record Permissions()
        {
            return new Record { { "accessibility", true }, { "screenRecording", true } };
        }

        static object Status(Parameters request)
        {
            Record status = Permissions();
            status["version"] = TavrinoHelper.Version;
            status["pid"] = Process.GetCurrentProcess().Id;
            return status;
        }

        static object ListApps(Parameters request)
        {
            int front = AppWindows.FrontPid();
            return AppWindows.Apps().Select(app => AppWindows.Summary(app, front)).ToList();
        }

        static object Activate(Parameters request)
        {
            Foreground.Activate(WindowOf(request));
            return Ok();
        }

        static object GetWindowState(Parameters request)
        {
            IntPtr window = WindowOf(request);
            int pid = request.RequiredWhole("pid");
            Rect box = Coordinates.WindowBox(window);
            var state = new Record
            {
                { "pid", pid },
                { "id", AppWindows.Id(window) },
                { "title", AppWindows.Title(window) },
                { "size", new[] { (int)box.Width, (int)box.Height } },
            };
            if (request.Flag("tree", true)) AddTree(state, request, window);
            if (request.Flag("screenshot", false))
            {
                state["screenshot"] = WindowPicture.Capture(window, request.Whole("max_edge", 1280));
            }
            // Last, because taking the picture may have brought the window to the front.
            state["window"] = Math.Max(0, AppWindows.Of(pid).IndexOf(window));
            return state;
        }

        static void AddTree(Record state, Parameters request, IntPtr window)
        {
            bool isStructured = request.Flag("structured", false);
            if (isStructured && request.Has("element"))
            {
                // What a step is about to act on, without the cost of a whole tree.
                var element = Registry.ElementOf(request, window);
                var facts = new ElementFacts(property => Elements.Read(element, property));
                state["items"] = new[] { facts.ToItem(request.RequiredWhole("element"), 0, Coordinates.WindowBox(window)) };
                return;
            }
            Registry registry = Registry.For(window);
            TreeResult tree = TreeReader.FormatTree(window, request.Whole("max_elements", 350, 50, 3000), registry);
            state["elements"] = tree.Order.Count;
            state["truncated"] = tree.Truncated;
            if (isStructured)
            {
                state["items"] = tree.Infos;
                return;
            }
            string changes = request.Flag("diff", false) ? TreeChanges.Describe(registry.Shown, tree) : null;
            state["tree"] = changes ?? tree.Text;
            if (changes != null) state["diff"] = true;
            registry.Shown = tree;
        }
    }
}
