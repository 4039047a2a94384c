// https://www.x.org/releases/current/doc/xorg-docs/icccm/icccm.html#Peer_to_Peer_Communication_by_Means_of_Selections
namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Diagnostics;
    using System.IO;
    using System.Linq;
    using System.Text;
    using System.Threading;
    using Contents = System.Collections.Generic.Dictionary<System.IntPtr, WindowProperty>;

    sealed class SystemClipboard : IDisposable
    {
        const int PasteTimeoutMs = 2000;
        static readonly Lazy<SelectionOwner> Owner = new Lazy<SelectionOwner>();

        readonly Contents saved = SelectionReader.ReadAll();

        /// <summary>Puts the text on the clipboard. Disposing the result puts back what was there, in every format.</summary>
        public static SystemClipboard Lend(string text)
        {
            var loan = new SystemClipboard();
            byte[] bytes = Encoding.UTF8.GetBytes(text);
            Owner.Value.Offer(new[] { "UTF8_STRING", "text/plain;charset=utf-8" }.Select(Display.Atom)
                .ToDictionary(type => type, type => new WindowProperty { Type = type, Format = 8, Bytes = bytes }));
            return loan;
        }

        /// <summary>A busy program asks for the text late, and would get what the person had copied.</summary>
        public bool WaitUntilPasted()
        {
            return Owner.Value.WasFetched.Wait(PasteTimeoutMs);
        }

        public void Dispose()
        {
            // Unless the person has copied something newer meanwhile.
            if (Owner.Value.IsCurrent) Owner.Value.Offer(saved);
        }
    }

    /// <summary>In X11 the clipboard's owner answers every paste itself, so this one has a thread of its own.</summary>
    sealed class SelectionOwner
    {
        const int ChunkBytes = 1 << 17, Replace = 0, Append = 2;

        public readonly ManualResetEventSlim WasFetched = new ManualResetEventSlim();
        readonly Display x = new Display();
        readonly IntPtr window;
        volatile Contents contents = new Contents();

        public SelectionOwner()
        {
            window = Xlib.XCreateSimpleWindow(x.Handle, x.Root, 0, 0, 1, 1, 0, IntPtr.Zero, IntPtr.Zero);
            x.Sync();
            new Thread(Serve) { IsBackground = true }.Start();
        }

        public bool IsCurrent
        {
            get { return Xlib.XGetSelectionOwner(Display.Main.Handle, Display.Atom("CLIPBOARD")) == window; }
        }

        /// <summary>No contents empty the clipboard.</summary>
        public void Offer(Contents offered)
        {
            contents = offered;
            WasFetched.Reset();
            Xlib.XSetSelectionOwner(x.Handle, Display.Atom("CLIPBOARD"), offered.Count > 0 ? window : IntPtr.Zero, IntPtr.Zero);
            x.Sync();
        }

        void Serve()
        {
            while (true)
            {
                XEvent request;
                Xlib.XNextEvent(x.Handle, out request);
                if (request.Type != XEvent.SelectionRequest) continue;
                long requestor = request.Fields[1], selection = request.Fields[2], target = request.Fields[3];
                long property = request.Fields[4] == 0 ? target : request.Fields[4], time = request.Fields[5];
                WindowProperty value = ValueFor(new IntPtr(target));
                if (value != null) Write(new IntPtr(requestor), new IntPtr(property), value);
                XEvent answer = XEvent.Of(XEvent.SelectionNotify, requestor, selection, target, value == null ? 0 : property, time);
                Xlib.XSendEvent(x.Handle, new IntPtr(requestor), false, IntPtr.Zero, ref answer);
                x.Sync();
            }
        }

        WindowProperty ValueFor(IntPtr target)
        {
            Contents offered = contents;
            if (target == Display.Atom("TARGETS"))
            {
                byte[] atoms = offered.Keys.Concat(new[] { target }).SelectMany(atom => BitConverter.GetBytes(atom.ToInt64())).ToArray();
                return new WindowProperty { Type = Display.Atom("ATOM"), Format = 32, Bytes = atoms };
            }
            if (!offered.ContainsKey(target)) return null;
            WasFetched.Set();
            return offered[target];
        }

        /// <summary>In pieces, because the size of one request is limited.</summary>
        void Write(IntPtr requestor, IntPtr property, WindowProperty value)
        {
            for (int start = 0; start == 0 || start < value.Bytes.Length; start += ChunkBytes)
            {
                var chunk = new byte[Math.Min(ChunkBytes, value.Bytes.Length - start)];
                Array.Copy(value.Bytes, start, chunk, 0, chunk.Length);
                int mode = start == 0 ? Replace : Append;
                Xlib.XChangeProperty(x.Handle, requestor, property, value.Type, value.Format, mode, chunk, chunk.Length / value.ItemSize);
            }
        }
    }

    static class SelectionReader
    {
        const string Inbox = "TAVRINO_CLIPBOARD";
        const int AnswerTimeoutMs = 2000;
        /// <summary>Listed among the formats, but they are requests to the owner.</summary>
        static readonly string[] Requests =
            { "TARGETS", "MULTIPLE", "TIMESTAMP", "SAVE_TARGETS", "DELETE", "INSERT_SELECTION", "INSERT_PROPERTY" };
        static readonly Display X = Display.Main;

        /// <summary>Formats that the owner refuses are left out, and so is the rest once it stops answering.</summary>
        public static Contents ReadAll()
        {
            var contents = new Contents();
            IntPtr window = Xlib.XCreateSimpleWindow(X.Handle, X.Root, 0, 0, 1, 1, 0, IntPtr.Zero, IntPtr.Zero);
            try
            {
                WindowProperty targets = Read(window, Display.Atom("TARGETS"));
                IEnumerable<IntPtr> formats = (targets == null ? new long[0] : targets.ToNumbers()).Select(atom => new IntPtr(atom));
                foreach (IntPtr format in formats.Except(Requests.Select(Display.Atom)))
                {
                    WindowProperty value = Read(window, format);
                    if (value != null) contents[format] = value;
                }
            }
            catch (TimeoutException)
            {
                Console.Error.WriteLine("The clipboard's owner does not answer.");
            }
            Xlib.XDestroyWindow(X.Handle, window);
            return contents;
        }

        static WindowProperty Read(IntPtr window, IntPtr target)
        {
            Xlib.XConvertSelection(X.Handle, Display.Atom("CLIPBOARD"), target, Display.Atom(Inbox), window, IntPtr.Zero);
            XEvent answer;
            WaitUntil(() => Xlib.XCheckTypedWindowEvent(X.Handle, window, XEvent.SelectionNotify, out answer));
            WindowProperty value = X.Read(window, Inbox, true);
            if (value == null || value.Type != Display.Atom("INCR")) return value;
            // A large value comes in pieces. Deleting one asks for the next, and an empty one is the last.
            var whole = new MemoryStream();
            do
            {
                WaitUntil(() => (value = X.Read(window, Inbox, true)) != null);
                whole.Write(value.Bytes, 0, value.Bytes.Length);
            }
            while (value.Bytes.Length > 0);
            value.Bytes = whole.ToArray();
            return value;
        }

        static void WaitUntil(Func<bool> hasCome)
        {
            for (Stopwatch clock = Stopwatch.StartNew(); !hasCome(); Thread.Sleep(1))
            {
                if (clock.ElapsedMilliseconds > AnswerTimeoutMs) throw new TimeoutException();
            }
        }
    }
}
