namespace Tavrino
{
    using System;
    using System.Collections.Generic;
    using System.Runtime.InteropServices;

    sealed class BusException : Exception
    {
        /// <summary>The last part of the error's name, such as "UnknownObject".</summary>
        public readonly string Kind;

        public BusException(string name, string message) : base(message)
        {
            Kind = name.Substring(name.LastIndexOf('.') + 1);
        }
    }

    /// <summary>Blocking D-Bus method calls through libdbus. Arrays and structures arrive as lists.</summary>
    sealed class BusConnection
    {
        const string Library = "libdbus-1.so.3";
        const int TimeoutMs = 5000, SessionBus = 0;

        readonly IntPtr connection;

        BusConnection(IntPtr connection, ref Error error)
        {
            ThrowIfSet(ref error);
            this.connection = connection;
            dbus_connection_set_exit_on_disconnect(connection, false);
        }

        public static BusConnection OpenSession()
        {
            var error = new Error();
            return new BusConnection(dbus_bus_get_private(SessionBus, ref error), ref error);
        }

        /// <param name="isBus">False for a direct connection to one application.</param>
        public static BusConnection Open(string address, bool isBus)
        {
            var error = new Error();
            IntPtr connection = dbus_connection_open_private(address, ref error);
            if (connection != IntPtr.Zero && isBus) dbus_bus_register(connection, ref error);
            return new BusConnection(connection, ref error);
        }

        /// <param name="member">The interface and the method, joined by a dot.</param>
        public List<object> Call(string destination, string path, string member, params object[] arguments)
        {
            int dot = member.LastIndexOf('.');
            IntPtr message = dbus_message_new_method_call(destination, path, member.Substring(0, dot), member.Substring(dot + 1));
            IntPtr reply = IntPtr.Zero;
            var cursor = new Cursor();
            try
            {
                dbus_message_iter_init_append(message, ref cursor);
                foreach (object argument in arguments) Append(ref cursor, argument);
                var error = new Error();
                lock (this)
                {
                    reply = dbus_connection_send_with_reply_and_block(connection, message, TimeoutMs, ref error);
                    // Nobody listens for signals or late replies, so they would pile up.
                    for (IntPtr other; (other = dbus_connection_pop_message(connection)) != IntPtr.Zero;) dbus_message_unref(other);
                }
                ThrowIfSet(ref error);
                return dbus_message_iter_init(reply, ref cursor) ? ReadAll(ref cursor) : new List<object>();
            }
            finally
            {
                dbus_message_unref(message);
                if (reply != IntPtr.Zero) dbus_message_unref(reply);
            }
        }

        public bool IsOpen
        {
            get { return dbus_connection_get_is_connected(connection); }
        }

        static void Append(ref Cursor cursor, object argument)
        {
            var variant = argument as Variant;
            if (variant != null)
            {
                var inner = new Cursor();
                dbus_message_iter_open_container(ref cursor, 'v', TypeOf(variant.Value).ToString(), ref inner);
                Append(ref inner, variant.Value);
                dbus_message_iter_close_container(ref cursor, ref inner);
                return;
            }
            char type = TypeOf(argument);
            // libdbus ends the process on a text that is not well-formed, and the encoder repairs lone surrogates.
            byte[] text = type == 's' ? System.Text.Encoding.UTF8.GetBytes(argument + "\0") : new byte[0];
            GCHandle pinned = GCHandle.Alloc(text, GCHandleType.Pinned);
            long value = type == 's' ? pinned.AddrOfPinnedObject().ToInt64()
                : type == 'd' ? BitConverter.DoubleToInt64Bits((double)argument)
                : Convert.ToInt64(argument);
            dbus_message_iter_append_basic(ref cursor, type, ref value);
            pinned.Free();
        }

        static char TypeOf(object value)
        {
            return value is string ? 's' : value is int ? 'i' : value is uint ? 'u' : value is bool ? 'b' : 'd';
        }

        static List<object> ReadAll(ref Cursor cursor)
        {
            var values = new List<object>();
            for (int type; (type = dbus_message_iter_get_arg_type(ref cursor)) != 0; dbus_message_iter_next(ref cursor))
            {
                values.Add(Read(ref cursor, (char)type));
            }
            return values;
        }

        static object Read(ref Cursor cursor, char type)
        {
            if ("arev".IndexOf(type) >= 0)
            {
                var inner = new Cursor();
                dbus_message_iter_recurse(ref cursor, ref inner);
                List<object> members = ReadAll(ref inner);
                return type == 'v' ? members[0] : members;
            }
            long value = 0;
            dbus_message_iter_get_basic(ref cursor, ref value);
            if ("sog".IndexOf(type) >= 0) return Marshal.PtrToStringAnsi(new IntPtr(value));
            if (type == 'd') return BitConverter.Int64BitsToDouble(value);
            if (type == 'b') return value != 0;
            return unchecked((int)value);
        }

        static void ThrowIfSet(ref Error error)
        {
            if (error.Name == IntPtr.Zero) return;
            var failure = new BusException(Marshal.PtrToStringAnsi(error.Name), Marshal.PtrToStringAnsi(error.Message));
            dbus_error_free(ref error);
            throw failure;
        }

        public sealed class Variant
        {
            public object Value;
        }

        [StructLayout(LayoutKind.Sequential, Size = 64)]
        struct Error
        {
            public IntPtr Name, Message;
        }

        [StructLayout(LayoutKind.Sequential, Size = 128)]
        struct Cursor
        {
            IntPtr opaque;
        }

        [DllImport(Library)] static extern IntPtr dbus_bus_get_private(int type, ref Error error);
        [DllImport(Library)] static extern bool dbus_bus_register(IntPtr connection, ref Error error);
        [DllImport(Library)] static extern IntPtr dbus_connection_open_private(string address, ref Error error);
        [DllImport(Library)] static extern bool dbus_connection_get_is_connected(IntPtr connection);
        [DllImport(Library)] static extern void dbus_connection_set_exit_on_disconnect(IntPtr connection, bool exits);
        [DllImport(Library)] static extern IntPtr dbus_connection_pop_message(IntPtr connection);
        [DllImport(Library)] static extern IntPtr dbus_connection_send_with_reply_and_block(
            IntPtr connection, IntPtr message, int timeoutMs, ref Error error);
        [DllImport(Library)] static extern void dbus_error_free(ref Error error);
        [DllImport(Library)] static extern IntPtr dbus_message_new_method_call(string destination, string path, string type, string method);
        [DllImport(Library)] static extern void dbus_message_unref(IntPtr message);
        [DllImport(Library)] static extern bool dbus_message_iter_init(IntPtr message, ref Cursor cursor);
        [DllImport(Library)] static extern void dbus_message_iter_init_append(IntPtr message, ref Cursor cursor);
        [DllImport(Library)] static extern bool dbus_message_iter_append_basic(ref Cursor cursor, int type, ref long value);
        [DllImport(Library)] static extern bool dbus_message_iter_open_container(ref Cursor cursor, int type, string signature, ref Cursor inner);
        [DllImport(Library)] static extern bool dbus_message_iter_close_container(ref Cursor cursor, ref Cursor inner);
        [DllImport(Library)] static extern int dbus_message_iter_get_arg_type(ref Cursor cursor);
        [DllImport(Library)] static extern void dbus_message_iter_get_basic(ref Cursor cursor, ref long value);
        [DllImport(Library)] static extern void dbus_message_iter_recurse(ref Cursor cursor, ref Cursor inner);
        [DllImport(Library)] static extern bool dbus_message_iter_next(ref Cursor cursor);
    }
}
