import { callAsText, expression } from "../../../../shared/call-as-text.ts";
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
  const helpers = callAsText(createPageHelpers, pageTables, sensitiveFieldKind, handOvers);
  return callAsText(script, expression(helpers), input);
}
