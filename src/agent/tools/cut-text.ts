// Never splits a surrogate pair: gateways reject a request that holds a lone surrogate.

export const firstPart = (text: string, length: number) =>
  text.length > length ? text.slice(0, length).replace(/[\ud800-\udbff]$/, "") : text;

export const lastPart = (text: string, length: number) =>
  text.length > length ? text.slice(-length).replace(/^[\udc00-\udfff]/, "") : text;

export const shorten = (text: string, length: number) =>
  text.length > length ? `${firstPart(text, length)}…` : text;
