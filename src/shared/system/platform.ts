/**
 * The operating system as it names itself. Rules that differ by system take it as an argument, so
 * that each of them can be tried on any machine.
 */
export type Platform = NodeJS.Platform;
