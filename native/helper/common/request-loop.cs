namespace Tavrino
{
    using System;
    using System.Collections.Concurrent;
    using System.IO;
    using System.Text;
    using System.Text.RegularExpressions;
    using System.Threading;

    /// <summary>
    /// Serves one request line at a time on the standard streams. Input is read on a second thread, so that a
    /// line {"cancel":7} reaches request 7 while it is running or still waiting for its turn.
    /// </summary>
    static class RequestLoop
    {
        static readonly Regex CancelLine = new Regex("^\\{\"cancel\":(\\d+)\\}$");
        static readonly Regex AnswerLine = new Regex("^\\{\"answer\":(.*)\\}$");
        static readonly BlockingCollection<string> Answers = new BlockingCollection<string>();
        static readonly ConcurrentDictionary<string, bool> Cancelled = new ConcurrentDictionary<string, bool>();
        static volatile string currentId = "";
        static StreamWriter output;

        /// <summary>Returns when the input has ended. A handler that returns null sends no reply.</summary>
        public static void Run(Func<string, string> handle)
        {
            var lines = new BlockingCollection<string>();
            new Thread(() => ReadInto(lines)) { IsBackground = true }.Start();
            output = new StreamWriter(Console.OpenStandardOutput(), new UTF8Encoding(false)) { AutoFlush = true };
            output.WriteLine("{\"ready\":true}");
            foreach (string line in lines.GetConsumingEnumerable())
            {
                string reply = handle(line);
                if (reply != null) output.WriteLine(reply);
            }
        }

        /// <summary>Has the application do something in the middle of a request. Returns its answer, as JSON.</summary>
        public static string Ask(string question)
        {
            output.WriteLine(question);
            return Answers.Take();
        }

        public static void Begin(object id)
        {
            currentId = Convert.ToString(id);
            ThrowIfCancelled();
        }

        public static void ThrowIfCancelled()
        {
            if (Cancelled.ContainsKey(currentId)) throw new OperationCanceledException("the request was cancelled");
        }

        public static void Wait(int milliseconds)
        {
            for (int left = milliseconds; left > 0; left -= 50)
            {
                Thread.Sleep(Math.Min(left, 50));
                ThrowIfCancelled();
            }
        }

        static void ReadInto(BlockingCollection<string> lines)
        {
            for (string line; (line = Console.In.ReadLine()) != null;)
            {
                Match cancel = CancelLine.Match(line), answer = AnswerLine.Match(line);
                if (cancel.Success) Cancelled[cancel.Groups[1].Value] = true;
                else if (answer.Success) Answers.Add(answer.Groups[1].Value);
                else lines.Add(line);
            }
            lines.CompleteAdding();
            Answers.CompleteAdding();
        }
    }
}
