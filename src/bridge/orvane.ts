import type { Operation, OperationRow } from "./operation.ts";
import { type GroupName, type OperationGroups, operationGroups } from "./operations.ts";
import type { UpdateMessage } from "./updates.ts";

/** The object through which a page reaches the main process. */
export type Orvane = PageFunctions & {
  /** Where a dropped or picked file lies; empty for data without a place on the disk. */
  pathForFile(file: File): Promise<string>;
  /** Answers a function that ends exactly this subscription. */
  onUpdate(callback: (message: UpdateMessage) => void): () => void;
};

/** What the desktop shell gives a page: answers and pushes arrive in the order in which they were sent. */
export interface PageTransport {
  request(channel: string, args: readonly unknown[]): Promise<unknown>;
  send(channel: string, args: readonly unknown[]): void;
  subscribe(listener: (message: unknown) => void): () => void;
  pathForFile(file: unknown): Promise<string>;
}

/**
 * Functions whose group nobody answers yet are left out, so that a page can't take an invented answer
 * for a true one.
 */
export function createOrvane(transport: PageTransport, groups: readonly GroupName[]): Orvane {
  const functions: Record<string, unknown> = {
    pathForFile: (file: File) => transport.pathForFile(file),
    onUpdate: (callback: (message: UpdateMessage) => void) =>
      transport.subscribe((message) => callback(message as UpdateMessage)),
  };
  for (const group of groups) {
    const rows: Readonly<Record<string, OperationRow>> = operationGroups[group];
    for (const [name, { channel, answers }] of Object.entries(rows)) {
      functions[name] =
        answers.form === "none"
          ? (...args: unknown[]) => transport.send(channel, args)
          : (...args: unknown[]) => transport.request(channel, args);
    }
  }
  return Object.freeze(functions) as Orvane;
}

type PageFunctions = UnionToIntersection<
  { [Group in GroupName]: FunctionsOf<OperationGroups[Group]> }[GroupName]
>;

type FunctionsOf<Rows> = { readonly [Name in keyof Rows]: PageFunction<Rows[Name]> };

type PageFunction<Row> =
  Row extends Operation<infer Sent, infer _Received, infer _Handled, infer Answered>
    ? (...args: Sent) => [Answered] extends [never] ? void : Promise<Answered>
    : never;

type UnionToIntersection<Union> = (Union extends unknown ? (member: Union) => void : never) extends (
  all: infer All,
) => void
  ? All
  : never;
