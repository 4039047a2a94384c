/** A text, or the items of a list. */
type FieldValue = string | readonly string[];

export interface FrontMatter {
  readonly fields: ReadonlyMap<string, FieldValue>;
  /** Lines that belong to no field. */
  readonly strayLines: readonly string[];
}

/**
 * Reads the header of a skill or a rule: texts and lists in all the forms that YAML has for them. The `yaml`
 * package would refuse what people write, such as "globs: *.ts" and "description: Use when: …". It would also
 * make each start slower, and a downloaded repository could keep it busy for minutes with "? ? ?…".
 */
export function parseFrontMatter(header: string): FrontMatter {
  const lines = header.split(/\r?\n/);
  const indent = /^\s*/.exec(lines.find((line) => line.trim() !== "") ?? "")?.[0] ?? "";
  const found = new Map<string, string[]>();
  const strayLines: string[] = [];
  let open: string[] | undefined;
  for (const given of lines) {
    const line = given.startsWith(indent) ? given.slice(indent.length) : given;
    const [, key, value = ""] = /^(?!- )([^\s:#][^:]*):(.*)$/.exec(line) ?? [];
    if (key) {
      open = [value.trim()];
      found.set(key.trim(), open);
    } else if (open && /^(?:[\s\]]|- |$)/.test(line)) {
      open.push(line.trim());
    } else if (line.trim() !== "" && !line.startsWith("#")) {
      open = undefined;
      strayLines.push(line.trim());
    }
  }
  return { fields: new Map([...found].map(([key, value]) => [key, readValue(value)])), strayLines };
}

function readValue([first = "", ...more]: readonly string[]): FieldValue {
  if (/^[>|][-+\d]*$/.test(first)) return oneLine(more.join(" "));
  const lines = [first, ...more].filter((line) => !line.startsWith("#"));
  const items = lines.filter((line) => line !== "");
  if (first === "" && items[0]?.startsWith("- "))
    return items.map((item) => unquote(item.replace(/^- /, "")));
  return unquote(lines.join("\n"));
}

/** A model or a person reads the text as one line. */
const oneLine = (text: string): string => text.replace(/\s+/g, " ").trim();

/** Takes away one pair of quotes around the whole text, and what it escapes. */
export function unquote(given: string): string {
  const text = given.trim();
  const [, double, single] =
    /^(?:"((?:[^"\\]|\\[\s\S])*)"|'((?:[^']|'')*)')(?:\s+#.*)?(?=\n|$)/.exec(text) ?? [];
  if (double !== undefined) return oneLine(resolveEscapes(double));
  if (single !== undefined) return oneLine(single.replaceAll("''", "'"));
  // "#12" is part of a text.
  return oneLine(text.replace(/\s#\s.*/g, ""));
}

/** An escape that is unknown stays as it is: people write "C:\dir". */
const resolveEscapes = (text: string): string =>
  text.replace(
    /\\(?:\n\s*|([nrt"\\/ ])|[xuU]((?<=x)[\da-fA-F]{2}|(?<=u)[\da-fA-F]{4}|(?<=U)00(?:0[\da-fA-F]|10)[\da-fA-F]{4}))/g,
    (_all, character = "", digits?: string) => {
      if (digits) return String.fromCodePoint(Number.parseInt(digits, 16));
      return /[nrt]/.test(character) ? " " : character;
    },
  );
