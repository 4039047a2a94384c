namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Web.Script.Serialization;
    using System.Windows.Automation;

    /// <summary>A failure whose text is written for the model.</summary>
    public sealed class RpcError : Exception
    {
        public RpcError(string message) : base(message) { }
    }

    /// <summary>A JSON object in a reply.</summary>
    sealed class Record : Dictionary<string, object> { }

    /// <summary>The computer helper: reads and operates other applications' windows, over JSON-RPC 2.0.</summary>
    public static class TavrinoHelper
    {
        public const string Version = "1.0-windows";
        static readonly IntPtr PerMonitorDpiAwareV2 = new IntPtr(-4);

        /// <summary>The application's own processes. Their windows are neither listed, shown nor sent input.</summary>
        public static readonly HashSet<int> OwnPids = new HashSet<int>();

        static readonly JavaScriptSerializer Json =
            new JavaScriptSerializer { MaxJsonLength = int.MaxValue, RecursionLimit = 200 };

        /// <summary>Reads the line with the own process ids, then serves requests until the input ends.</summary>
        public static void Serve()
        {
            foreach (string pid in (Console.In.ReadLine() ?? "").Split(','))
            {
                if (pid.Trim() != "") OwnPids.Add(int.Parse(pid));
            }
            RequestLoop.Run(Handle);
        }

        /// <summary>Returns null when the line is not a JSON object.</summary>
        public static string Handle(string line)
        {
            Parameters request = Parse(line);
            if (request == null) return null;
            var reply = new Record { { "jsonrpc", "2.0" }, { "id", request.Value("id") } };
            try
            {
                RequestLoop.Begin(reply["id"]);
                Win32.SetThreadDpiAwarenessContext(PerMonitorDpiAwareV2);
                reply["result"] = Methods.Dispatch(request.Text("method") ?? "", new Parameters(request.Value("params")));
            }
            catch (Exception failure)
            {
                Input.Events.ReleaseAll();
                reply["error"] = new Record { { "message", Describe(failure) } };
            }
            return Json.Serialize(reply);
        }

        static Parameters Parse(string line)
        {
            try
            {
                object value = Json.DeserializeObject(line);
                return value is IDictionary<string, object> ? new Parameters(value) : null;
            }
            catch (ArgumentException)
            {
                return null;
            }
            catch (InvalidOperationException)
            {
                return null;
            }
        }

        static string Describe(Exception failure)
        {
            if (failure is RpcError) return failure.Message;
            if (failure is ElementNotAvailableException) return "the element is gone; read the window again";
            return failure.GetType().Name + ": " + failure.Message;
        }
    }
}
