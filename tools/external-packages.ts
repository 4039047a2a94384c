/** These packages stay in node_modules, most because they are native. Everything else is bundled. */
export const externalPackages = [
  "@lydell/node-pty",
  `@fugood/node-whisper-${process.platform}-${process.arch}`,
  "koffi",
  "sharp",
  // It loads its parts on demand. A bundle would load all of them at every start, four times as much.
  "x11",
];
