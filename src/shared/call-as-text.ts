/** Source text that stands for a value, such as the name of a global of the page. */
class Expression {
  readonly text: string;

  constructor(text: string) {
    this.text = text;
  }
}

/** An argument for `callAsText` that exists only where the text runs. */
export const expression = <Value>(text: string): Value => new Expression(text) as Value;

/**
 * The source of an expression that calls `run` in a page, a worker or another program. Only the function's own
 * text gets there, so it may use nothing from outside itself but its arguments. Functions among these go as text
 * too, directly or in a record; everything else goes as JSON. `tools/lint/call-as-text.test.ts` checks them all.
 */
export function callAsText<Args extends readonly unknown[]>(
  run: (...args: Args) => unknown,
  ...args: Args
): string {
  // Some compilers wrap functions into a call of their helper "__name", which is missing there.
  return `((__name) => (${run})(${args.map(argumentText).join(", ")}))((value) => value)`;
}

function argumentText(value: unknown): string {
  if (value instanceof Expression) return value.text;
  if (typeof value === "function") return `(${value})`;
  if (typeof value === "object" && value !== null) {
    const fields = Object.entries(value);
    if (fields.some(([, field]) => typeof field === "function")) {
      return `{ ${fields.map(([name, field]) => `${JSON.stringify(name)}: ${argumentText(field)}`).join(", ")} }`;
    }
  }
  return JSON.stringify(value) ?? "undefined";
}
