import type { Period } from "../hand-overs.ts";
import { sensitiveFieldKind } from "../sensitive-fields.ts";
import { createPageHelpers, type PageHelpers } from "./page-helpers.ts";
import { pageTables } from "./page-tables.ts";

/** A function that runs in a page's isolated world, where the page can't replace what it calls. */
export type PageScript<Input, Result> = (page: PageHelpers, input: Input) => Result;

/** Values enter a script only as JSON. */
export function writeScript<Input>(
  script: PageScript<Input, unknown>,
  input: Input,
  handOvers: readonly Period[],
): string {
  const helpers = `(${createPageHelpers})(${JSON.stringify(pageTables)}, ${sensitiveFieldKind}, ${JSON.stringify(handOvers)})`;
  // Some compilers wrap functions into a call of their helper "__name", which pages don't have.
  return `{ const __name = (value) => value; (${script})(${helpers}, ${JSON.stringify(input)}); }`;
}
