/*
 * Builds icon components from vector shapes, so that an icon takes its size and colour from where
 * it is used. `icon` wraps shapes in a common `svg` element and returns a component, `line` is its
 * short form for a single path, and `filled` makes a shape solid. Outlines that several icons
 * share are constants. All of this runs once, when the module loads, so an icon reuses the same
 * shape elements at each rendering.
 */
import type { ReactNode, SVGProps } from "react";

/*
 * One set of line icons for the whole interface: a 24-unit grid, strokes of 1.8 units in the colour
 * of the text around them. The control that holds an icon carries the label.
 */

export interface IconProps extends SVGProps<SVGSVGElement> {
  /**
   * Both width and height, in pixels.
   */
  readonly size?: number;
}

export type Icon = (props: IconProps) => ReactNode;

/**
 * Meant for the module level. Called during rendering, it would return a new component type each
 * time, and React would mount the icon anew.
 */
function icon(shapes: ReactNode): Icon {
  // `rest` is spread last, so a caller can override each attribute above it. Strokes scale with
  // the icon: at the default size of 16, a stroke of 1.8 units is 1.8 * 16 / 24 = 1.2 pixels wide.
  return ({ size = 16, ...rest }) => (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.8}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      {...rest}
    >
      {shapes}
    </svg>
  );
}

/**
 * One path can still hold separate strokes, since each "M" in its data lifts the pen and starts
 * elsewhere.
 */
const line = (d: string) => icon(<path d={d} />);
/**
 * Set on a shape itself, this wins over the fill and stroke inherited from the `svg`. Leaving out
 * the stroke also keeps the shape at its exact size, as a stroke would add 0.9 units on each side.
 */
const filled = { fill: "currentColor", stroke: "none" } as const;

/**
 * The closed sheet, then the fold of its corner. `FileIcon` and `PdfIcon` both draw it, so a
 * change alters both.
 */
const page = "M14 3H7a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V8zM14 3v5h5";
/**
 * Shared by three icons. Two of them draw a mark in the middle, which therefore has to stay empty.
 */
const shield = "M12 3l7.5 2.8v5.4c0 4.6-3 8-7.5 9.8-4.5-1.8-7.5-5.2-7.5-9.8V5.8z";
/**
 * Shared by `PinIcon` and `UnpinIcon`, which keeps the pin in place when one replaces the other.
 */
const pin = "M9 3.5h6l-.8 6 3.3 3.3v1.7h-11v-1.7L9.8 9.5zM12 14.5V21";

export const PlusIcon = line("M12 5v14M5 12h14");
export const FolderIcon = line(
  "M3.5 7a2 2 0 0 1 2-2h3.7a2 2 0 0 1 1.5.7L12 7.2h6.5a2 2 0 0 1 2 2V17a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2z",
);
export const ChatIcon = line("M12 4a8 8 0 1 1-3.7 15.1L4 20l1.1-3.9A8 8 0 0 1 12 4z");
export const GearIcon = icon(
  <>
    <circle cx="12" cy="12" r="2.8" />
    <path d="M10 5.6L10.4 3.2L13.6 3.2L14 5.6L15.1 6.1L17.1 4.7L19.3 6.9L17.9 8.9L18.4 10L20.8 10.4L20.8 13.6L18.4 14L17.9 15.1L19.3 17.1L17.1 19.3L15.1 17.9L14 18.4L13.6 20.8L10.4 20.8L10 18.4L8.9 17.9L6.9 19.3L4.7 17.1L6.1 15.1L5.6 14L3.2 13.6L3.2 10.4L5.6 10L6.1 8.9L4.7 6.9L6.9 4.7L8.9 6.1z" />
  </>,
);
export const ArrowUpIcon = line("M12 19V5M6 11l6-6 6 6");
export const WaveformIcon = line("M4 10v4M8 7v10M12 4v16M16 8v8M20 10.5v3");
/**
 * The corner radius of 3 is half the width of 6, which rounds both ends into half circles.
 */
export const MicIcon = icon(
  <>
    <rect x="9" y="3" width="6" height="11" rx="3" />
    <path d="M5.5 11.5a6.5 6.5 0 0 0 13 0M12 18v3" />
  </>,
);
/**
 * Solid, so its size is exactly the 12 by 12 units given here, centred in the grid.
 */
export const StopIcon = icon(<rect x="6" y="6" width="12" height="12" rx="2.5" {...filled} />);
export const ChevronDownIcon = line("M6 9l6 6 6-6");
export const CheckIcon = line("M5 12.5l4.5 4.5L19 7.5");
export const CloseIcon = line("M6 6l12 12M18 6L6 18");
/**
 * Same frame as `PanelIcon`. The dividers, at 9.5 and 14.5, each lie 6 units from their side, so
 * the two icons mirror each other.
 */
export const SidebarIcon = icon(
  <>
    <rect x="3.5" y="4.5" width="17" height="15" rx="2.5" />
    <path d="M9.5 4.5v15" />
  </>,
);
export const PanelIcon = icon(
  <>
    <rect x="3.5" y="4.5" width="17" height="15" rx="2.5" />
    <path d="M14.5 4.5v15" />
  </>,
);
export const FileIcon = line(page);
export const TerminalIcon = line("M5 7l5 5-5 5M12.5 17.5H19");
export const SearchIcon = icon(
  <>
    <circle cx="11" cy="11" r="6.5" />
    <path d="M16 16l4.5 4.5" />
  </>,
);
export const PencilIcon = line("M4.5 15.5L15 5a2.1 2.1 0 0 1 3 3L7.5 18.5 4 19.3zM13 20h7");
export const BranchIcon = icon(
  <>
    <circle cx="6.5" cy="5.5" r="2.3" />
    <circle cx="6.5" cy="18.5" r="2.3" />
    <circle cx="17.5" cy="7.5" r="2.3" />
    <path d="M6.5 7.8v8.4M17.5 9.8c0 4-5 3.7-9.5 5.4" />
  </>,
);
/**
 * Eight rays around an empty middle. The straight ones stop 4.5 units from the centre; the slanted
 * ones stop 3.2 units away in both directions, which is about as far.
 */
export const SparkIcon = line(
  "M12 3.5v4M12 16.5v4M3.5 12h4M16.5 12h4M6 6l2.8 2.8M15.2 15.2L18 18M18 6l-2.8 2.8M8.8 15.2L6 18",
);
export const ShieldIcon = line(shield);
export const RefreshIcon = line("M19.5 12a7.5 7.5 0 1 1-2.2-5.3L19.5 9M19.5 4.5V9H15");
export const ImageIcon = icon(
  <>
    <rect x="3.5" y="4.5" width="17" height="15" rx="2.5" />
    <circle cx="8.7" cy="9.5" r="1.6" />
    <path d="M4 17.5l4.7-4.2 3.3 3 4-4.3 4.5 4.5" />
  </>,
);
export const AtIcon = icon(
  <>
    <circle cx="12" cy="12" r="3.8" />
    <path d="M15.8 8.2v5a2.4 2.4 0 0 0 4.7 0V12a8.5 8.5 0 1 0-3.4 6.8" />
  </>,
);
export const UndoIcon = line("M8.5 5L4 9.5 8.5 14M4 9.5h10a5.5 5.5 0 0 1 0 11h-3.5");
/**
 * Mixes both styles: the wallet is an outline and only the clasp is solid.
 */
export const WalletIcon = icon(
  <>
    <path d="M18 8V6a1.5 1.5 0 0 0-1.5-1.5h-11A2 2 0 0 0 3.5 6.5v11a2 2 0 0 0 2 2h13a2 2 0 0 0 2-2V10a2 2 0 0 0-2-2h-13A2 2 0 0 1 3.5 6.5" />
    <circle cx="16.5" cy="13.8" r="1.4" {...filled} />
  </>,
);
export const FlagIcon = line("M5.5 21V4M5.5 4.8c4-2 7 2 12.5 0v9.4c-5.5 2-8.5-2-12.5 0");
export const LayersIcon = line("M12 4l8.5 4.5L12 13 3.5 8.5zM3.5 13.5L12 18l8.5-4.5");
export const TrashIcon = line(
  "M4.5 6.5h15M9 6.5V4.5h6v2M6.5 6.5l.8 12a2 2 0 0 0 2 1.9h5.4a2 2 0 0 0 2-1.9l.8-12M10 10.5v6M14 10.5v6",
);
/**
 * The rear sheet is an open line that starts and ends at the edge of the front one. Nothing is
 * filled, so a complete outline would show through.
 */
export const FilesIcon = line(
  "M15 3.5H10a2 2 0 0 0-2 2V15a2 2 0 0 0 2 2h7.5a2 2 0 0 0 2-2V8zM15 3.5V8h4.5M8 7H6.5a2 2 0 0 0-2 2v9.5a2 2 0 0 0 2 2H14a2 2 0 0 0 2-2V17",
);
/**
 * The lines end at 8.5 and 15.5, the edges of a circle of radius 3.5 around 12. Longer ones would
 * be visible inside the unfilled circle.
 */
export const CommitIcon = icon(
  <>
    <circle cx="12" cy="12" r="3.5" />
    <path d="M3 12h5.5M15.5 12H21" />
  </>,
);
export const ChecklistIcon = line(
  "M3.5 6l1.4 1.4L7.5 4.8M3.5 12.2l1.4 1.4 2.6-2.6M3.5 18.4l1.4 1.4 2.6-2.6M11 6.5h9.5M11 12.5h9.5M11 18.5h9.5",
);
export const DollarIcon = icon(
  <>
    <circle cx="12" cy="12" r="8.5" />
    <path d="M14.8 9.3c-.5-1-1.5-1.4-2.8-1.4-1.6 0-2.7.8-2.7 2 0 2.9 5.6 1.3 5.6 4.2 0 1.2-1.2 2-2.9 2-1.4 0-2.5-.5-3-1.5M12 6.3v1.6M12 16.1v1.6" />
  </>,
);
export const ExternalLinkIcon = line(
  "M13.5 4.5h6v6M19.5 4.5L11 13M17.5 13.5v4a2 2 0 0 1-2 2h-9a2 2 0 0 1-2-2v-9a2 2 0 0 1 2-2h4",
);
/**
 * The rear sheet is left open where the front one lies over it, for the same reason as in
 * `FilesIcon`.
 */
export const CopyIcon = icon(
  <>
    <rect x="8.5" y="8.5" width="12" height="12" rx="2.5" />
    <path d="M15.5 5.5v0a2 2 0 0 0-2-2h-8a2 2 0 0 0-2 2v8a2 2 0 0 0 2 2" />
  </>,
);
/**
 * The dot is a line only 0.1 units long, which the round line caps turn into a dot as wide as the
 * stroke. Without round caps it would almost vanish.
 */
export const AlertIcon = icon(
  <>
    <circle cx="12" cy="12" r="8.5" />
    <path d="M12 7.8v4.7M12 16v.1" />
  </>,
);
export const InfoIcon = icon(
  <>
    <circle cx="12" cy="12" r="8.5" />
    <path d="M12 11.5v4.7M12 8v.1" />
  </>,
);
export const PlayIcon = line("M8 5.3v13.4L18.8 12z");
export const PaperclipIcon = line(
  "M19.5 11.5l-7.8 7.7a4.8 4.8 0 0 1-6.8-6.8l8-7.9a3.2 3.2 0 0 1 4.5 4.5l-7.9 7.9a1.6 1.6 0 0 1-2.3-2.3l7.2-7.1",
);
export const HandIcon = line(
  "M7.5 13V6.7a1.5 1.5 0 0 1 3 0V11M10.5 11V4.9a1.5 1.5 0 0 1 3 0V11M13.5 11V6.2a1.5 1.5 0 0 1 3 0v6.3M16.5 10.2a1.5 1.5 0 0 1 3 0v4.3a6.5 6.5 0 0 1-6.5 6.5c-2.6 0-4.1-1-5.5-3l-3.2-4.9a1.5 1.5 0 0 1 2.5-1.7l1.7 2",
);
export const ShieldCheckIcon = icon(
  <>
    <path d={shield} />
    <path d="M8.7 11.8l2.3 2.3 4.3-4.4" />
  </>,
);
export const ShieldAlertIcon = icon(
  <>
    <path d={shield} />
    <path d="M12 8.2v4.3M12 15.7v.1" />
  </>,
);
/**
 * The letters have a thinner stroke of their own, 1.2 instead of the inherited 1.8, as they would
 * otherwise run together at this size.
 */
export const PdfIcon = icon(
  <>
    <path d={page} />
    <path
      d="M7.6 17.2v-4.7h1.1a1.3 1.3 0 0 1 0 2.7H7.6M11.2 12.5v4.7h.7c1.1 0 1.7-.9 1.7-2.35s-.6-2.35-1.7-2.35zM15 17.2v-4.7h2M15 14.9h1.6"
      strokeWidth={1.2}
    />
  </>,
);
export const AudioIcon = icon(
  <>
    <circle cx="6.8" cy="17.5" r="2.5" />
    <circle cx="16.8" cy="15.5" r="2.5" />
    <path d="M9.3 17.5V6.5l10-2v11" />
  </>,
);
export const VideoIcon = icon(
  <>
    <rect x="3" y="6.5" width="12.5" height="11" rx="2.5" />
    <path d="M15.5 11l5.5-3.5v9L15.5 13" />
  </>,
);
export const ArchiveIcon = icon(
  <>
    <rect x="3.5" y="4.5" width="17" height="4.5" rx="1.3" />
    <path d="M5 9v8.5a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V9M10 13h4" />
  </>,
);
/**
 * `UndoIcon` mirrored at the middle of the grid: each x becomes 24 - x, such as 8.5 to 15.5, and
 * the arc turns the other way. A change to one needs the same in the other.
 */
export const RedoIcon = line("M15.5 5L20 9.5 15.5 14M20 9.5H10a5.5 5.5 0 0 0 0 11h3.5");
export const UploadIcon = line(
  "M12 15.5V4M7.5 8.5L12 4l4.5 4.5M4.5 14.5v3a2 2 0 0 0 2 2h11a2 2 0 0 0 2-2v-3",
);
export const PinIcon = line(pin);
/**
 * The stroke across the pin runs from corner to corner of the area between 4.5 and 19.5.
 */
export const UnpinIcon = icon(
  <>
    <path d={pin} />
    <path d="M4.5 4.5l15 15" />
  </>,
);
/**
 * Solid circles 6.5 units apart, with the middle one at the centre of the grid.
 */
export const MoreIcon = icon(
  <>
    <circle cx="5.5" cy="12" r="1.5" {...filled} />
    <circle cx="12" cy="12" r="1.5" {...filled} />
    <circle cx="18.5" cy="12" r="1.5" {...filled} />
  </>,
);
/**
 * Centred on 12, 12, so turning it about its middle does not shift it. A quarter turn clockwise
 * gives exactly the shape of `ChevronDownIcon`.
 */
export const ChevronRightIcon = line("M9 6l6 6-6 6");
export const ClockIcon = icon(
  <>
    <circle cx="12" cy="12" r="8.5" />
    <path d="M12 7.2V12l3.2 2" />
  </>,
);
/**
 * The needle starts inside the solid hub, which hides its end.
 */
export const GaugeIcon = icon(
  <>
    <path d="M4.8 18a8.8 8.8 0 1 1 14.4 0M12 13.5l3.8-4.6" />
    <circle cx="12" cy="14" r="1.6" {...filled} />
  </>,
);
export const ChartIcon = line("M4 20h16M7 16.5v-5M12 16.5V5M17 16.5V9");
/**
 * The keys are dots made of very short lines, as in `AlertIcon`; the long line below them is the
 * space bar.
 */
export const KeyboardIcon = icon(
  <>
    <rect x="2.8" y="6" width="18.4" height="12" rx="2.5" />
    <path d="M6.5 10h.1M9.5 10h.1M12.5 10h.1M15.5 10h.1M17.8 10h.1M8 14.2h8" />
  </>,
);
export const BellIcon = line(
  "M6.5 10a5.5 5.5 0 0 1 11 0c0 5 2 6 2 7h-15c0-1 2-2 2-7zM10.2 20a2 2 0 0 0 3.6 0",
);
export const CodeIcon = line("M7.5 7.5L3 12l4.5 4.5M16.5 7.5L21 12l-4.5 4.5M13.5 5l-3 14");
export const DownloadIcon = line("M12 4v11M7.5 10.5L12 15l4.5-4.5M5 19.5h14");
export const GlobeIcon = icon(
  <>
    <circle cx="12" cy="12" r="8.5" />
    <path d="M3.5 12h17M12 3.5c5 5 5 12 0 17-5-5-5-12 0-17z" />
  </>,
);
export const ArrowLeftIcon = line("M19 12H5M11 6l-6 6 6 6");
export const ArrowRightIcon = line("M5 12h14M13 6l6 6-6 6");
export const MouseIcon = icon(
  <>
    <rect x="6.5" y="3.5" width="11" height="17" rx="5.5" />
    <path d="M12 7.5v3" />
  </>,
);
export const ColumnsIcon = icon(
  <>
    <rect x="4" y="4.5" width="6.5" height="15" rx="2" />
    <rect x="13.5" y="4.5" width="6.5" height="15" rx="2" />
  </>,
);
export const PlugIcon = line("M9 3.5V8M15 3.5V8M6.5 8h11v3a5.5 5.5 0 0 1-11 0zM12 16.5V21");
/**
 * Two equal angles, each the other with x and y exchanged, so they overlap symmetrically about the
 * diagonal.
 */
export const CropIcon = line("M7 3v12a2 2 0 0 0 2 2h12M3 7h12a2 2 0 0 1 2 2v12");
export const EyeIcon = icon(
  <>
    <path d="M2.8 12C5 8 8.2 6 12 6s7 2 9.2 6c-2.2 4-5.4 6-9.2 6s-7-2-9.2-6z" />
    <circle cx="12" cy="12" r="2.8" />
  </>,
);
export const MonitorIcon = icon(
  <>
    <rect x="3" y="4.5" width="18" height="12" rx="2.5" />
    <path d="M12 16.5V20M8.5 20h7" />
  </>,
);
export const SpeakerIcon = line(
  "M4 9.5v5h3.5L12 18.5v-13L7.5 9.5zM15.5 9a4.2 4.2 0 0 1 0 6M18 6.5a7.8 7.8 0 0 1 0 11",
);
export const ArrowDownIcon = line("M12 5v14M6 13l6 6 6-6");
/**
 * Each dot lies at half the height of its box: 4.5 + 6.5 / 2 = 7.75 and 13 + 6.5 / 2 = 16.25.
 * Moving a box means moving its dot too.
 */
export const ServerIcon = icon(
  <>
    <rect x="3.5" y="4.5" width="17" height="6.5" rx="2" />
    <rect x="3.5" y="13" width="17" height="6.5" rx="2" />
    <path d="M7.3 7.75h.1M7.3 16.25h.1" />
  </>,
);
export const UserIcon = icon(
  <>
    <circle cx="12" cy="8" r="4" />
    <path d="M4.5 20c.8-4 3.8-6 7.5-6s6.7 2 7.5 6" />
  </>,
);
export const KeyIcon = icon(
  <>
    <circle cx="8" cy="15.5" r="4.5" />
    <path d="M11.2 12.3L20 3.5M16 7.5l3 3M13.5 10l2 2" />
  </>,
);
