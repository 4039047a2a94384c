namespace Tavrino
{
    using System;
    using System.IO;
    using System.Text;

    static class Program
    {
        /// <param name="arguments">The temporary folder that the host compiled this program into.</param>
        static void Main(string[] arguments)
        {
            Directory.Delete(arguments[0], true);
            Console.InputEncoding = Encoding.UTF8;
            Providers.Start();
            TavrinoHelper.Serve();
        }
    }
}
