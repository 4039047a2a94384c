/*
 * Turns the English texts into the source of a TypeScript module that lists the arguments and
 * their types by key. `argumentTypes` only builds the string, so a test can compare it with the
 * file; the file is written when the module is started as a script.
 */
import { readFile, writeFile } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import { baseKeyOf, englishCatalogue } from "../../src/shared/texts/catalogue.ts";
import { messageArguments } from "./message-arguments.ts";

const target = fileURLToPath(new URL("../../src/locales/en/arguments.ts", import.meta.url));
const maxLineLength = 110;

/** The types of the arguments that the English texts take, as the source text of a module. */
export function argumentTypes(): string {
  // Variants for one system get no row, since `englishFaults` requires them to take the arguments
  // of the general text.
  const rows = [...englishCatalogue()]
    .filter(([key]) => key === baseKeyOf(key))
    .map(([key, text]) => [key, [...messageArguments(text)]] as const)
    .filter(([, found]) => found.length > 0)
    .map(([key, found]) =>
      typeRow(
        key,
        found.map(([name, kind]) => `${name}: ${kind === "count" ? "number" : "Text"}`),
      ),
    );
  return `// Written by \`npm run texts\` from the English texts. Change those instead.

type Text = string | number;

export interface MessageArguments {
${rows.join("\n")}
}
`;
}

function typeRow(key: string, fields: readonly string[]): string {
  // A row of exactly 110 characters stays on one line; a longer one puts each field on its own.
  const row = `  "${key}": { ${fields.join("; ")} };`;
  return row.length <= maxLineLength
    ? row
    : `  "${key}": {\n${fields.map((field) => `    ${field};\n`).join("")}  };`;
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const types = argumentTypes();
  // A file that can't be read counts as empty and is written; one that is up to date isn't
  // touched.
  if (types !== (await readFile(target, "utf8").catch(() => ""))) await writeFile(target, types);
}
