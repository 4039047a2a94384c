namespace Tavrino
{
    using System;
    using System.Web.Script.Serialization;
    using Record = System.Collections.Generic.Dictionary<string, object>;

    /// <summary>The input helper: runs the mouse, key, type and wait steps of each request in order.</summary>
    public static class TavrinoInput
    {
        static readonly JavaScriptSerializer Json = new JavaScriptSerializer();
        static readonly InputEvents Events = new InputEvents(code => new InvalidOperationException(
            "SendInput failed (" + code + "). The target window may be running as administrator."));

        public static void Serve()
        {
            RequestLoop.Run(Handle);
        }

        static string Handle(string line)
        {
            object id = 0;
            try
            {
                var request = (Record)Json.DeserializeObject(line);
                RequestLoop.Begin(id = request["id"]);
                bool typed = true;
                foreach (Record step in (object[])request["steps"]) typed &= Run(step);
                return Json.Serialize(new { id, ok = true, typed });
            }
            catch (Exception failure)
            {
                Events.ReleaseAll();
                return Json.Serialize(new { id, ok = false, error = failure.Message });
            }
        }

        /// <summary>Returns false for a text that can't be typed with plain keys.</summary>
        static bool Run(Record step)
        {
            Func<string, int> number = name => Convert.ToInt32(step[name]);
            switch ((string)step["op"])
            {
                case "mouse":
                    Events.Mouse(number("x"), number("y"), (uint)number("flags"), number("data"));
                    break;
                case "key":
                    Events.Key((ushort)number("vk"), (bool)step["up"], (bool)step["ext"]);
                    break;
                case "wait":
                    RequestLoop.Wait(number("ms"));
                    break;
                case "type":
                    return PlainKeys.TryType((string)step["text"], Tap);
            }
            return true;
        }

        static void Tap(ushort code)
        {
            Events.Key(code, false, false);
            Events.Key(code, true, false);
        }
    }
}
