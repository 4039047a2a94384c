namespace System.Windows.Automation
{
    using System.Collections.Generic;

    /// <summary>
    /// What stands behind an element. A provider may remember what it has read; `Refreshed` returns one for the
    /// same element that remembers nothing. An operation is called only where its pattern is available.
    /// </summary>
    abstract class Provider
    {
        public abstract Provider Parent { get; }
        public abstract Provider Refreshed();
        /// <summary>Returns null for a property that the element lacks.</summary>
        public abstract object Read(AutomationProperty property);
        public abstract List<Provider> ReadChildren();
        /// <summary>Returns what lies at a point of the screen in front of this element's own content, if anything.</summary>
        public virtual Provider ChildAt(Point point) { throw Unsupported(); }

        public virtual void Focus() { throw Unsupported(); }
        public virtual void Invoke() { throw Unsupported(); }
        public virtual void Toggle() { throw Unsupported(); }
        public virtual void SetExpanded(bool isExpanded) { throw Unsupported(); }
        public virtual void Select() { throw Unsupported(); }
        public virtual void SetValue(string value) { throw Unsupported(); }
        public virtual void Scroll(bool isVertical, int steps) { throw Unsupported(); }
        public virtual void ScrollIntoView() { throw Unsupported(); }
        public virtual void Close() { throw Unsupported(); }
        public virtual string ReadText() { throw Unsupported(); }
        /// <summary>The offsets count UTF-16 units of `ReadText`.</summary>
        public virtual void SelectText(int start, int end) { throw Unsupported(); }

        protected static Exception Unsupported()
        {
            return new InvalidOperationException("The element does not support this operation.");
        }
    }
}
