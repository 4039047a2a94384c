import { isUtf8 } from "node:buffer";

export const maxLogoBytes = 256 * 1024;

class ThemeFieldError extends Error {
  readonly field: string;
  readonly code: "logo_type" | "logo_too_large" | "logo_unsafe";

  constructor(field: string, code: ThemeFieldError["code"]) {
    super(`${field}: ${code}`);
    this.field = field;
    this.code = code;
  }
}

/** Tells a logo's type from its bytes. Throws for other types, and for an SVG with anything active in it. */
export function sniffLogoType(bytes: Buffer): "image/png" | "image/webp" | "image/svg+xml" {
  if (bytes.length > maxLogoBytes) throw new ThemeFieldError("logo", "logo_too_large");
  const head = bytes.toString("latin1", 0, 12);
  if (head.startsWith("\x89PNG\r\n\x1a\n")) return "image/png";
  if (head.startsWith("RIFF") && head.slice(8) === "WEBP") return "image/webp";
  const text = isUtf8(bytes) ? bytes.toString().toLowerCase() : "";
  if (!isSvg(text)) throw new ThemeFieldError("logo", "logo_type");
  const plain = decodeCharacters(text);
  if (activeContent.some((pattern) => pattern.test(plain))) throw new ThemeFieldError("logo", "logo_unsafe");
  return "image/svg+xml";
}

function isSvg(text: string): boolean {
  // Trimming also drops a byte-order mark.
  let rest = text.trim();
  const skipPast = (end: string) => {
    const index = rest.indexOf(end);
    rest = index < 0 ? "" : rest.slice(index + end.length).trimStart();
  };
  if (rest.startsWith("<?xml")) skipPast("?>");
  while (rest.startsWith("<!--")) skipPast("-->");
  return /^<svg[\s>]/.test(rest) && rest.endsWith("</svg>");
}

/** Reads "&#117;rl" and, as style sheets have it, "\75rl" as "url". */
const decodeCharacters = (text: string): string =>
  text
    .replace(/&#(\d+);/g, characterOf(10))
    .replace(/&#x([\da-f]+);/g, characterOf(16))
    .replace(/\\([\da-f]{1,6})\s?/g, characterOf(16));

const characterOf = (radix: number) => (written: string, digits: string) => {
  const code = Number.parseInt(digits, radix);
  return code <= 0x10ffff ? String.fromCodePoint(code).toLowerCase() : written;
};

/** Nor may it refer to its own parts: those that use each other many times over would block the window. */
const activeContent = [
  /<!doctype|<!entity/,
  /<\s*(?:[\w.-]+:)?(?:script|foreignobject|iframe|embed|object|audio|video|animate|set|handler|listener)\b/,
  /\son[\w-]*\s*=/,
  /javascript\s*:/,
  /href\s*=(?![\s"']*data:image\/(?:png|webp|jpeg|gif);)/,
  /url\(/,
  /@import/,
  // A few hundred groups inside each other, each with a blur, block the window as well.
  /(?:blur|drop-shadow)\(/,
];
