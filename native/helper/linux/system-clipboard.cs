namespace Tavrino
{
    using System;
    using System.Text;

    /// <summary>
    /// In X11 whoever puts something on the clipboard takes it along at its end. So the application does that for this
    /// process, which may be killed, and keeps what the person had copied.
    /// </summary>
    sealed class SystemClipboard : IDisposable
    {
        bool? isPasted;

        /// <summary>Puts the text on the clipboard. Disposing the result puts back what was there, in every format.</summary>
        public static SystemClipboard Lend(string text)
        {
            string question = "{\"lend\":\"" + Convert.ToBase64String(Encoding.UTF8.GetBytes(text)) + "\"}";
            if (RequestLoop.Ask(question) != "true") throw new RpcError("the clipboard can't be used now");
            return new SystemClipboard();
        }

        /// <summary>A busy program asks for the text late, and would get what the person had copied.</summary>
        public bool WaitUntilPasted()
        {
            if (isPasted == null) isPasted = RequestLoop.Ask("{\"lend\":null}") == "true";
            return isPasted.Value;
        }

        public void Dispose()
        {
            WaitUntilPasted();
        }
    }
}
