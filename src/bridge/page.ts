import type { GroupName } from "./operations.ts";
import { createOrvane, type Orvane, type PageTransport } from "./orvane.ts";

// This script runs in every page before the page's own. The shell gives it the transport, the main
// process the groups that it answers.
declare const transport: PageTransport;
declare const answeredGroups: readonly GroupName[];

declare global {
  interface Window {
    readonly orvane: Orvane;
  }
}

Object.defineProperty(window, "orvane", {
  value: createOrvane(transport, answeredGroups),
  enumerable: true,
  writable: false,
  configurable: false,
});
