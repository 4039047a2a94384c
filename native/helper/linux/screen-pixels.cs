namespace Tavrino
{
    using System;
    using System.Drawing;
    using System.Drawing.Imaging;
    using System.Runtime.InteropServices;

    static class ScreenPixels
    {
        const int ZPixmap = 2;

        /// <summary>What lies beyond the screen's edge is black.</summary>
        public static Bitmap Copy(Rectangle area)
        {
            Display x = Display.Main;
            var bitmap = new Bitmap(area.Width, area.Height, PixelFormat.Format32bppRgb);
            Rectangle part = Rectangle.Intersect(area, x.Screen);
            if (part.Width <= 0 || part.Height <= 0) return bitmap;
            IntPtr handle = Xlib.XGetImage(x.Handle, x.Root, part.X, part.Y, part.Width, part.Height, new IntPtr(-1), ZPixmap);
            if (handle == IntPtr.Zero) throw new InvalidOperationException("The screen can't be read.");
            try
            {
                var image = (XImage)Marshal.PtrToStructure(handle, typeof(XImage));
                if (image.BitsPerPixel != 32) throw new NotSupportedException("The screen has too few colours.");
                BitmapData target = bitmap.LockBits(new Rectangle(Point.Empty, area.Size), ImageLockMode.ReadWrite, bitmap.PixelFormat);
                var row = new int[part.Width];
                for (int y = 0; y < part.Height; y++)
                {
                    Marshal.Copy(image.Data + y * image.BytesPerLine, row, 0, row.Length);
                    // libgdiplus reads the unused byte as opacity.
                    for (int i = 0; i < row.Length; i++) row[i] |= 0xFF << 24;
                    Marshal.Copy(row, 0, target.Scan0 + (part.Y - area.Y + y) * target.Stride + (part.X - area.X) * 4, row.Length);
                }
                bitmap.UnlockBits(target);
                return bitmap;
            }
            finally
            {
                Xlib.XDestroyImage(handle);
            }
        }
    }
}
