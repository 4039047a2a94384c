namespace Tavrino
{
    using System.Windows;

    /// <summary>Input goes to whichever window is in front or under the pointer. That must never be one of ours.</summary>
    static class Input
    {
        public static readonly InputEvents Events = new InputEvents(code =>
            new RpcError("Windows refused the input (" + code + "); the window may be running as administrator"));

        public static void RefuseOwnProcess(int pid)
        {
            if (!TavrinoHelper.OwnPids.Contains(pid)) return;
            throw new RpcError("that is Tavrino itself; the agent does not act on Tavrino's own window");
        }

        public static void RefuseOwnForeground()
        {
            RefuseOwnProcess(AppWindows.FrontPid());
        }

        public static void RefuseOwnWindowAt(Point point)
        {
            RefuseOwnProcess(AppWindows.AppPid(AppWindows.At(point)));
        }
    }
}
