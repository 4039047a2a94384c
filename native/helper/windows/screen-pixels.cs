/*
 * Copies a rectangle of the screen into a new bitmap, which the caller must dispose; width and
 * height must be above zero.
 */
namespace Tavrino
{
    using System.Drawing;
    using System.Drawing.Imaging;

    static class ScreenPixels
    {
        public static Bitmap Copy(Rectangle area)
        {
            var bitmap = new Bitmap(area.Width, area.Height, PixelFormat.Format32bppRgb);
            using (Graphics graphics = Graphics.FromImage(bitmap)) graphics.CopyFromScreen(area.Location, Point.Empty, area.Size);
            return bitmap;
        }
    }
}
