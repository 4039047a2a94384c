namespace Tavrino
{
    using System.IO;

    static class Program
    {
        /// <param name="arguments">The temporary folder that the host compiled this program into.</param>
        static void Main(string[] arguments)
        {
            Directory.Delete(arguments[0], true);
            Providers.Start();
            TavrinoHelper.Serve();
        }
    }
}
