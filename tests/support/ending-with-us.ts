/** The same command, for `spawn`; but the system ends it as soon as this process is gone, even when that was killed. */
export const endingWithUs = (program: string, args: readonly string[]): [program: string, args: string[]] => [
  "setpriv",
  ["--pdeathsig", "TERM", "--", program, ...args],
];
