namespace Tavrino
{
    using System.Collections.Generic;
    using System.Linq;
    using System.Windows.Automation;
    using Role = AccessibleRole;

    enum AccessibleRole
    {
        Alert = 2, Calendar = 5, CheckBox = 7, CheckMenuItem = 8, ColumnHeader = 10, ComboBox = 11, Dialog = 16,
        Frame = 23, Icon = 26, Image = 27, Label = 29, List = 31, ListItem = 32, Menu = 33, MenuBar = 34,
        MenuItem = 35, PageTab = 37, PageTabList = 38, PasswordText = 40, PopupMenu = 41, ProgressBar = 42, PushButton = 43,
        RadioButton = 44, RadioMenuItem = 45, RowHeader = 47, ScrollBar = 48, ScrollPane = 49, Separator = 50, Slider = 51,
        SpinButton = 52, StatusBar = 54, Table = 55, TableCell = 56, TableColumnHeader = 57, TableRowHeader = 58,
        Terminal = 60, Text = 61, ToggleButton = 62, ToolBar = 63, ToolTip = 64, Tree = 65, TreeTable = 66, Window = 69,
        Entry = 79, DocumentFrame = 82, Heading = 83, Link = 88, TableRow = 90, TreeItem = 91, DocumentSpreadsheet = 92,
        DocumentText = 94, DocumentWeb = 95, ListBox = 98, LevelBar = 103, Static = 116, MenuButton = 129, Switch = 130,
    }

    static class Roles
    {
        public static readonly Role[] Pressed = { Role.PushButton, Role.MenuButton, Role.MenuItem, Role.Link };
        public static readonly Role[] Toggled = { Role.ToggleButton, Role.CheckBox, Role.Switch, Role.CheckMenuItem, Role.RadioMenuItem };
        public static readonly Role[] Selected = { Role.PageTab, Role.RadioButton, Role.ListItem, Role.TreeItem, Role.TableCell, Role.TableRow };
        public static readonly Role[] WithText = { Role.Text, Role.Entry, Role.PasswordText, Role.SpinButton, Role.Terminal };
        public static readonly Role[] WithRange = { Role.Slider, Role.SpinButton, Role.ProgressBar, Role.LevelBar };
        public static readonly Role[] InMenus = { Role.Menu, Role.MenuItem, Role.CheckMenuItem, Role.RadioMenuItem };

        static readonly Dictionary<Role, ControlType> ControlTypes = new Dictionary<string, Role[]>
        {
            { "Button", new[] { Role.PushButton, Role.ToggleButton, Role.MenuButton } },
            { "Calendar", new[] { Role.Calendar } },
            { "CheckBox", new[] { Role.CheckBox, Role.Switch } },
            { "ComboBox", new[] { Role.ComboBox } },
            { "DataItem", new[] { Role.TableCell, Role.TableRow } },
            { "Document", new[] { Role.DocumentFrame, Role.DocumentSpreadsheet, Role.DocumentText, Role.DocumentWeb, Role.Terminal } },
            { "Edit", new[] { Role.Text, Role.Entry, Role.PasswordText } },
            { "HeaderItem", new[] { Role.ColumnHeader, Role.RowHeader, Role.TableColumnHeader, Role.TableRowHeader } },
            { "Hyperlink", new[] { Role.Link } },
            { "Image", new[] { Role.Icon, Role.Image } },
            { "List", new[] { Role.List, Role.ListBox } },
            { "ListItem", new[] { Role.ListItem } },
            { "Menu", new[] { Role.PopupMenu } },
            { "MenuBar", new[] { Role.MenuBar } },
            { "MenuItem", InMenus },
            { "ProgressBar", new[] { Role.ProgressBar, Role.LevelBar } },
            { "RadioButton", new[] { Role.RadioButton } },
            { "ScrollBar", new[] { Role.ScrollBar } },
            { "Separator", new[] { Role.Separator } },
            { "Slider", new[] { Role.Slider } },
            { "Spinner", new[] { Role.SpinButton } },
            { "StatusBar", new[] { Role.StatusBar } },
            { "Tab", new[] { Role.PageTabList } },
            { "TabItem", new[] { Role.PageTab } },
            { "Table", new[] { Role.Table } },
            { "Text", new[] { Role.Label, Role.Static, Role.Heading } },
            { "ToolBar", new[] { Role.ToolBar } },
            { "ToolTip", new[] { Role.ToolTip } },
            { "Tree", new[] { Role.Tree, Role.TreeTable } },
            { "TreeItem", new[] { Role.TreeItem } },
            { "Window", new[] { Role.Frame, Role.Dialog, Role.Alert } },
        }.SelectMany(row => row.Value.Select(role => new { role, type = ControlType.Named(row.Key) }))
            .ToDictionary(pair => pair.role, pair => pair.type);

        public static ControlType ControlTypeOf(Role role)
        {
            return ControlTypes.ContainsKey(role) ? ControlTypes[role] : ControlType.Named("Pane");
        }
    }
}
