import type { Operation } from "./operation.ts";
import type { GroupName, OperationGroups } from "./operations.ts";
import type { UpdateMessage } from "./updates.ts";

/** The object through which a page reaches the main process. */
export type Orvane = PageFunctions & {
  /** The path of a dropped or picked file; empty for data that is not on disk. */
  pathForFile(file: File): Promise<string>;
  /** Returns a function that ends this subscription. */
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
 * What the main process tells a page of a row in the table. The table itself stays there: with its
 * checks it would make the script that every page waits for a hundred times longer.
 */
export interface BridgeFunction {
  readonly name: string;
  readonly channel: string;
  readonly isOneWay: boolean;
}

export function createOrvane(transport: PageTransport, functions: readonly BridgeFunction[]): Orvane {
  const calls = functions.map(({ name, channel, isOneWay }) => [
    name,
    isOneWay
      ? (...args: unknown[]) => transport.send(channel, args)
      : (...args: unknown[]) => transport.request(channel, args),
  ]);
  return Object.freeze({
    ...Object.fromEntries(calls),
    pathForFile: (file: File) => transport.pathForFile(file),
    onUpdate: (callback: (message: UpdateMessage) => void) =>
      transport.subscribe((message) => callback(message as UpdateMessage)),
  });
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
