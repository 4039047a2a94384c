/** Native packages stay in node_modules; everything else is bundled. */
export const nativePackages = [
  "@lydell/node-pty",
  `@fugood/node-whisper-${process.platform}-${process.arch}`,
  "koffi",
  "sharp",
];
