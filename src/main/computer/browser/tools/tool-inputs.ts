/*
 * Turns unknown model input into typed values. The wrong type becomes undefined, which lets
 * callers choose a default; a malformed ref throws a text instead.
 */
import { firstPart } from "../../../../agent/tools/cut-text.ts";

export const tabIdParam = {
  tab_id: { type: "string", description: "Sekme kimliği (browser_tabs). Boşsa etkin sekme." },
} as const;

export const clipText = (value: unknown, max = 4_000): string | undefined =>
  typeof value === "string" ? firstPart(value, max) : undefined;

export const finiteNumber = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isFinite(value) ? value : undefined;

export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value));

export function parseSnapshotRef(value: unknown): string | undefined {
  const ref = clipText(value, 12)?.trim();
  // A blank or non-string ref gives undefined, "e12" passes, and "e12345" throws because four
  // digits are the limit.
  if (!ref || /^e\d{1,4}$/.test(ref)) return ref || undefined;
  throw new Error(`Geçersiz ref "${ref}". browser_snapshot çıktısındaki e12 gibi değerleri kullanın.`);
}

export function requireRef(value: unknown): string {
  const ref = parseSnapshotRef(value);
  if (ref === undefined) throw new Error("ref gerekli.");
  return ref;
}
