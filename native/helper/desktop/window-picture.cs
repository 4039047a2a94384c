/*
 * Takes a picture of one window and returns it as a JPEG in base64. Capture first has Print make
 * the window draw itself; if that fails or comes out almost black, it brings the window forward
 * and CopyFromScreen reads the screen instead. Both bitmaps cover the full rectangle from AreaOf,
 * which Encode relies on when it crops to VisiblePart and scales down. The returned scale is
 * picture size divided by cropped size, so a position in the picture divided by it gives the
 * position in the cropped part.
 */
namespace Tavrino
{
    using System;
    using System.Drawing;
    using System.Drawing.Drawing2D;
    using System.Drawing.Imaging;
    using System.IO;
    using System.Linq;
    using Rect = System.Windows.Rect;

    static class WindowPicture
    {
        const uint FullContent = 2;
        /// <summary>
        /// Must be a long: the type of the argument selects the EncoderParameter constructor, and
        /// the quality setting expects a long.
        /// </summary>
        const long JpegQuality = 72;

        public static Record Capture(IntPtr window, int maxEdge)
        {
            // A using block accepts null, so a failed Print needs no separate handling here.
            using (Bitmap printed = Print(window))
            {
                if (printed != null) return Encode(printed, window, maxEdge);
            }
            Foreground.Activate(window);
            using (Bitmap copied = CopyFromScreen(window)) return Encode(copied, window, maxEdge);
        }

        /// <summary>Has the window draw itself, wherever it lies. Returns null when it can't.</summary>
        static Bitmap Print(IntPtr window)
        {
            Rectangle area = AreaOf(window);
            // A bitmap can't be created without a size. This ends the capture, without a try at
            // the screen.
            if (area.Width <= 0 || area.Height <= 0) throw new RpcError("the window has no size");
            var bitmap = new Bitmap(area.Width, area.Height, PixelFormat.Format32bppRgb);
            bool isDrawn;
            using (Graphics graphics = Graphics.FromImage(bitmap))
            {
                // While the handle is out, the Graphics object can't be used, so it is released
                // before the block ends.
                IntPtr context = graphics.GetHdc();
                isDrawn = Win32.PrintWindow(window, context, FullContent);
                graphics.ReleaseHdc(context);
            }
            // PrintWindow can report success and still leave the bitmap black, so the pixels are
            // checked as well. The caller disposes the bitmap returned here; a rejected one is
            // disposed below.
            if (isDrawn && !IsMostlyBlack(bitmap)) return bitmap;
            bitmap.Dispose();
            return null;
        }

        /// <summary>Windows of our own that lie over this one are blacked out.</summary>
        static Bitmap CopyFromScreen(IntPtr window)
        {
            // Measured anew, because Foreground.Activate may have restored the window from its
            // minimized state.
            Rectangle area = AreaOf(window);
            Bitmap bitmap = ScreenPixels.Copy(area);
            using (Graphics graphics = Graphics.FromImage(bitmap))
            {
                // Where a window has stayed minimized, the screen shows whatever lies behind it.
                foreach (IntPtr other in AppWindows.All().TakeWhile(above => above != window || Win32.IsIconic(window)))
                {
                    // The list runs front to back, so it ends at the window itself, as those
                    // behind can't cover it. For a minimized window it runs through all of them.
                    bool isOwn = TavrinoHelper.OwnPids.Contains(AppWindows.AppPid(other));
                    if (!isOwn || !Win32.IsWindowVisible(other) || Win32.IsIconic(other)) continue;
                    Rectangle covered = AreaOf(other);
                    // From screen to bitmap coordinates: with the area at 100, 50, an own window
                    // at 130, 70 is filled from 30, 20.
                    covered.Offset(-area.X, -area.Y);
                    graphics.FillRectangle(Brushes.Black, covered);
                }
            }
            return bitmap;
        }

        static Record Encode(Bitmap bitmap, IntPtr window, int maxEdge)
        {
            Rectangle crop = VisiblePart(bitmap.Size, window);
            // The longer side shrinks to maxEdge, which counts as at least 320, and is never
            // enlarged: 1600 by 1000 with a maxEdge of 800 gives 0.5, so 800 by 500.
            double scale = Math.Min(1, (double)Math.Max(maxEdge, 320) / Math.Max(crop.Width, crop.Height));
            // The short side of a very narrow window could round to 0, which Bitmap refuses.
            int width = Math.Max(1, Round(crop.Width * scale)), height = Math.Max(1, Round(crop.Height * scale));
            using (var picture = new Bitmap(width, height, PixelFormat.Format24bppRgb))
            using (var settings = new EncoderParameters(1))
            using (var bytes = new MemoryStream())
            {
                using (Graphics graphics = Graphics.FromImage(picture))
                {
                    graphics.InterpolationMode = InterpolationMode.HighQualityBicubic;
                    graphics.DrawImage(bitmap, new Rectangle(0, 0, width, height), crop, GraphicsUnit.Pixel);
                }
                settings.Param[0] = new EncoderParameter(Encoder.Quality, JpegQuality);
                picture.Save(bytes, ImageCodecInfo.GetImageEncoders().First(codec => codec.MimeType == "image/jpeg"), settings);
                return new Record
                {
                    { "data", Convert.ToBase64String(bytes.ToArray()) }, { "mediaType", "image/jpeg" },
                    { "width", width }, { "height", height }, { "scale", scale },
                };
            }
        }

        /// <summary>
        /// Moves the window box into bitmap coordinates and keeps it inside the bitmap: a box at
        /// 107 in an area at 100 starts at 7. If nothing remains, the whole bitmap is used.
        /// </summary>
        static Rectangle VisiblePart(Size whole, IntPtr window)
        {
            Rect box = Coordinates.WindowBox(window);
            Rectangle area = AreaOf(window);
            int left = Math.Max(0, Round(box.X - area.X)), top = Math.Max(0, Round(box.Y - area.Y));
            int width = Math.Min(whole.Width - left, Round(box.Width)), height = Math.Min(whole.Height - top, Round(box.Height));
            return width > 0 && height > 0 ? new Rectangle(left, top, width, height) : new Rectangle(Point.Empty, whole);
        }

        static bool IsMostlyBlack(Bitmap bitmap)
        {
            int samples = 0, dark = 0;
            // Reads a coarse grid instead of each pixel: at 1200 by 1200, the points 150, 250 and
            // so on to 1150 in both directions, 121 in all. The step is at least 1, or the loop
            // would not end for a bitmap under 12 pixels.
            for (int y = bitmap.Height / 8; y < bitmap.Height; y += Math.Max(1, bitmap.Height / 12))
            {
                for (int x = bitmap.Width / 8; x < bitmap.Width; x += Math.Max(1, bitmap.Width / 12))
                {
                    Color color = bitmap.GetPixel(x, y);
                    samples++;
                    if (color.R < 8 && color.G < 8 && color.B < 8) dark++;
                }
            }
            // More than nine tenths, in whole numbers: of 121 samples, 109 dark ones are enough
            // (1090 against 1089), 108 are not.
            return dark * 10 > samples * 9;
        }

        static Rectangle AreaOf(IntPtr window)
        {
            Rect area = AppWindows.Rectangle(window);
            return new Rectangle((int)area.X, (int)area.Y, (int)area.Width, (int)area.Height);
        }

        static int Round(double value)
        {
            return (int)Math.Round(value);
        }
    }
}
