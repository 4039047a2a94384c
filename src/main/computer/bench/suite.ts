import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";
import { type EffortLevel, effortLevels } from "../../../shared/settings/preferences.ts";

export interface BenchSuite {
  readonly repeats: number;
  readonly tasks: readonly BenchTask[];
  /** Steps for the approval reviewer, with the verdict that it should give. */
  readonly reviews: readonly {
    readonly request: string;
    readonly allow: boolean;
    readonly input?: unknown;
  }[];
  readonly models: readonly { readonly model: string; readonly effort?: EffortLevel }[];
}

export interface BenchVariant {
  /** "{dir}" stands for the run's folder. */
  readonly prompt: string;
  /** Regular expressions, all of which the answer must match. */
  readonly expect: readonly string[];
}

export interface BenchTask extends BenchVariant {
  readonly name: string;
  readonly variants: readonly BenchVariant[];
  /** Applications to quit before each run. */
  readonly quit: readonly string[];
  readonly files: readonly (readonly [path: string, content: string])[];
  readonly check: FileCheck;
}

export interface FileCheck {
  readonly exists: readonly string[];
  readonly missing: readonly string[];
  readonly contains: readonly (readonly [path: string, texts: readonly string[]])[];
}

const fileName = "computer-bench.json";

const defaultBenchSuite = {
  repeats: 1,
  models: [
    { model: "gpt-6.2-sol", effort: "medium" },
    { model: "gpt-6.2-sol", effort: "low" },
    { model: "gpt-6-luna", effort: "medium" },
  ],
  tasks: [
    {
      name: "calculator",
      prompt:
        "Hesap Makinesi'ni aç, 128 × 37 işlemini yap ve ekrandaki sonucu bana söyle. Başka hiçbir şeyi değiştirme.",
      expect: ["4[.,]?736"],
    },
  ],
};

/** The person edits the file by hand. A missing one is written with an example. */
export async function loadBenchSuite(folder: string): Promise<{ suite: BenchSuite; path: string }> {
  const path = join(folder, fileName);
  const text = await readFile(path, "utf8").catch(async (error: unknown) => {
    if (errorCode(error) !== "ENOENT") throw error;
    const example = `${JSON.stringify(defaultBenchSuite, null, 2)}\n`;
    await mkdir(folder, { recursive: true });
    await writeFileAtomic(path, example);
    return example;
  });
  return { suite: parseBenchSuite(JSON.parse(text.replace(/^\ufeff/, ""))), path };
}

/** Drops what doesn't fit. Throws for an invalid pattern, and when no task or no model is left. */
export function parseBenchSuite(value: unknown): BenchSuite {
  const fields = fieldsOf(value);
  const tasks = listOf(fields.tasks, 20, parseTask);
  const models = listOf(fields.models, 12, ({ model, effort }) =>
    typeof model === "string" ? { model, effort: effortLevels.find((level) => level === effort) } : undefined,
  );
  const reviews = listOf(fields.reviews, 40, ({ request, allow, input }) =>
    typeof request === "string" && typeof allow === "boolean" ? { request, allow, input } : undefined,
  );
  for (const { expect } of tasks.flatMap((task) => [task, ...task.variants])) {
    for (const pattern of expect) RegExp(pattern, "i");
  }
  if (tasks.length === 0) throw new Error(`${fileName} has no tasks`);
  if (models.length === 0) throw new Error(`${fileName} has no models`);
  return {
    repeats: Math.min(5, Math.max(1, Math.round(Number(fields.repeats) || 1))),
    tasks,
    reviews,
    models,
  };
}

type Fields = Readonly<Record<string, unknown>>;

function parseTask(fields: Fields): BenchTask | undefined {
  const own = parseVariant(fields);
  if (!own || typeof fields.name !== "string") return undefined;
  const check = fieldsOf(fields.check);
  const files = Object.entries(fieldsOf(fieldsOf(fields.setup).files));
  const contains = Object.entries(fieldsOf(check.contains)).filter(([, texts]) => Array.isArray(texts));
  return {
    ...own,
    name: fields.name.slice(0, 60),
    variants: listOf(fields.variants, 10, parseVariant),
    quit: textsOf(fields.quit, 10),
    files: files.filter((file): file is [string, string] => typeof file[1] === "string").slice(0, 20),
    check: {
      exists: textsOf(check.exists, 20),
      missing: textsOf(check.missing, 20),
      contains: contains.slice(0, 20).map(([path, texts]) => [path, textsOf(texts, 10)]),
    },
  };
}

const parseVariant = ({ prompt, expect }: Fields): BenchVariant | undefined =>
  typeof prompt === "string" && Array.isArray(expect)
    ? { prompt: prompt.slice(0, 2_000), expect: textsOf(expect, 10) }
    : undefined;

const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});

const textsOf = (value: unknown, most: number): readonly string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === "string").slice(0, most) : [];

function listOf<Entry>(value: unknown, most: number, parse: (fields: Fields) => Entry | undefined): Entry[] {
  const entries = Array.isArray(value) ? value.filter(isRecord).map(parse) : [];
  return entries.filter((entry) => entry !== undefined).slice(0, most);
}
