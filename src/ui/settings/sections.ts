/*
 * Maps the settings sections to their icons and derives both the id type and the ordered id list
 * from that one object, so a new key there extends all three.
 */
import {
  ArchiveIcon,
  BellIcon,
  ChecklistIcon,
  ClockIcon,
  CodeIcon,
  DollarIcon,
  FilesIcon,
  FolderIcon,
  GaugeIcon,
  ImageIcon,
  InfoIcon,
  KeyboardIcon,
  KeyIcon,
  LayersIcon,
  PlugIcon,
  ShieldIcon,
  SparkIcon,
  TerminalIcon,
  UserIcon,
} from "../base/controls/icons.tsx";

/** In display order. A section appears as soon as a page has rows for it. */
export const sectionIcons = {
  account: UserIcon,
  usage: GaugeIcon,
  spending: DollarIcon,
  connection: KeyIcon,
  agent: SparkIcon,
  localAgents: TerminalIcon,
  mcp: PlugIcon,
  skills: LayersIcon,
  rules: ChecklistIcon,
  hooks: TerminalIcon,
  schedules: ClockIcon,
  security: ShieldIcon,
  appearance: ImageIcon,
  editor: CodeIcon,
  terminal: TerminalIcon,
  files: FilesIcon,
  system: BellIcon,
  projects: FolderIcon,
  ssh: TerminalIcon,
  data: ArchiveIcon,
  shortcuts: KeyboardIcon,
  about: InfoIcon,
} as const;

export type SectionId = keyof typeof sectionIcons;

/**
 * `Object.keys` returns names like these in the order they are written, which keeps the display
 * order. The cast is needed because its result is typed as plain strings.
 */
export const sectionIds = Object.keys(sectionIcons) as readonly SectionId[];
