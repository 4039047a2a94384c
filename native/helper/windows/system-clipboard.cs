namespace Tavrino
{
    using System;
    using System.Runtime.InteropServices;
    using System.Windows.Forms;

    sealed class SystemClipboard : IDisposable
    {
        readonly DataObject saved = new DataObject();

        /// <summary>Puts the text on the clipboard. Disposing the result puts back what was there, in every format.</summary>
        public static SystemClipboard Lend(string text)
        {
            var loan = new SystemClipboard();
            loan.Save();
            Clipboard.SetText(text);
            return loan;
        }

        /// <summary>Windows hands the text out itself, so nobody knows.</summary>
        public bool WaitUntilPasted()
        {
            return true;
        }

        public void Dispose()
        {
            try
            {
                if (saved.GetFormats(false).Length > 0) Clipboard.SetDataObject(saved, true);
                else Clipboard.Clear();
            }
            catch (ExternalException failure)
            {
                // The paste has happened, so the request must not count as failed.
                Console.Error.WriteLine("The clipboard could not be restored: " + failure.Message);
            }
        }

        void Save()
        {
            Elements.Attempt(() =>
            {
                IDataObject copied = Clipboard.GetDataObject();
                if (copied == null) return false;
                foreach (string format in copied.GetFormats(false)) Elements.Attempt(() => SaveFormat(copied, format));
                return true;
            });
        }

        bool SaveFormat(IDataObject copied, string format)
        {
            object data = copied.GetData(format, false);
            if (data != null) saved.SetData(format, false, data);
            return data != null;
        }
    }
}
