/** Wraps a command for `spawn` so that the system ends it when this process dies, even by SIGKILL. */
export const endingWithUs = (program: string, args: readonly string[]): [program: string, args: string[]] => [
  "setpriv",
  ["--pdeathsig", "TERM", "--", program, ...args],
];
