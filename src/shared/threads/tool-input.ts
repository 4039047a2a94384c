/**
 * What the input of a tool call names. The permission decision judges exactly what these functions
 * find, so the tools must read and fetch exactly that too.
 */
import { isRecord } from "../is-record.ts";

/** The paths that a reading tool reads, as the input spells them; undefined when the input can't be understood. */
export function pathsToRead(input: unknown): readonly string[] | undefined {
  const paths = pathsBelow(input, 0);
  return paths?.length ? paths : undefined;
}

function pathsBelow(input: unknown, depth: number): readonly string[] | undefined {
  if (depth > 4) return undefined;
  if (typeof input === "string") return [input];
  let values: readonly unknown[];
  if (Array.isArray(input)) values = input;
  else {
    if (!isRecord(input)) return undefined;
    const { path, file_path, files, file_paths, paths, file } = input;
    values = [path, file_path, files, file_paths, paths, file].filter((value) => value !== undefined);
    if (values.length === 0) return undefined;
  }
  const found = values.map((value) => pathsBelow(value, depth + 1));
  return found.includes(undefined) ? undefined : found.flatMap((paths) => paths ?? []);
}

/** The addresses that a fetching tool asks for; undefined when the input can't be understood. */
export function addressesToFetch(input: unknown): readonly string[] | undefined {
  let requests: unknown = input;
  if (isRecord(input)) requests = Array.isArray(input.requests) ? input.requests : [input];
  if (!Array.isArray(requests)) return undefined;
  const addresses = requests.map((request) => (isRecord(request) ? request.url : request));
  return addresses.length > 0 && addresses.every((address) => typeof address === "string")
    ? addresses
    : undefined;
}

/** A search's input in the form in which models are told to write it. Some write one query, or "pattern". */
export function withQueries(input: unknown): Readonly<Record<string, unknown>> {
  const fields = isRecord(input) ? input : {};
  const { query, pattern, queries = query ?? pattern } = fields;
  return { ...fields, queries: typeof queries === "string" ? [queries] : queries };
}
