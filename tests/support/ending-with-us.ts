/**
 * Wraps a command for `spawn` so that the system ends it when this process dies, even by SIGKILL. Ctrl+C in the
 * terminal reaches this process alone, which can then end the others in their order.
 */
export const endingWithUs = (program: string, args: readonly string[]): [program: string, args: string[]] => [
  "setsid",
  ["setpriv", "--pdeathsig", "TERM", "--", program, ...args],
];
