import { type BridgeFunction, createOrvane, type Orvane, type PageTransport } from "./orvane.ts";

// This script runs in every page before the page's own. The shell gives it the transport, the main
// process the list of functions.
declare const transport: PageTransport;
declare const bridgeFunctions: readonly BridgeFunction[];

declare global {
  interface Window {
    readonly orvane: Orvane;
  }
}

Object.defineProperty(window, "orvane", {
  value: createOrvane(transport, bridgeFunctions),
  enumerable: true,
  writable: false,
  configurable: false,
});
