/*
 * Asks the gateway for its theme record, has it validated, and then embeds the logos it names.
 * Failures become null rather than errors: without a valid record there is no theme, but without a
 * logo the theme still goes on.
 */
import { isRecord } from "../../../shared/is-record.ts";
import type { SeasonalTheme } from "../../../shared/system/seasonal-theme.ts";
import { downloadBytes } from "../download-file.ts";
import { parseSeasonalTheme } from "./parse-theme.ts";
import { maxLogoBytes, sniffLogoType } from "./sniff-logo.ts";

const timeoutMs = 10_000;

/**
 * A date without a time means midnight UTC, and at that very moment the theme is over.
 */
export const hasEnded = ({ endsAt }: SeasonalTheme): boolean => Date.parse(endsAt) <= Date.now();

/** The gateway's current theme with its logos as data URLs, so that no window loads anything itself. */
export async function fetchSeasonalTheme(gatewayUrl: string): Promise<SeasonalTheme | null> {
  // Paths are appended with their own leading slash, so the address must not end in one.
  const baseUrl = gatewayUrl.replace(/\/+$/, "");
  const theme = await fetchRecord(baseUrl);
  if (!theme || hasEnded(theme)) return null;
  const paths = theme.logo;
  const light = await fetchLogo(baseUrl, paths.light);
  const dark = paths.dark === paths.light ? light : await fetchLogo(baseUrl, paths.dark);
  // If one logo is missing or refused, the other serves both appearances. Both are null only if
  // neither could be used.
  return { ...theme, logo: { light: light ?? dark, dark: dark ?? light } };
}

async function fetchRecord(baseUrl: string): Promise<SeasonalTheme | null> {
  try {
    const response = await fetch(`${baseUrl}/api/v1/public/theme`, {
      signal: AbortSignal.timeout(timeoutMs),
    });
    const body: unknown = await response.json();
    return response.ok && isRecord(body) ? parseSeasonalTheme(body.theme) : null;
  } catch {
    // Decoration is not worth a message.
    return null;
  }
}

async function fetchLogo(baseUrl: string, path: string | null): Promise<string | null> {
  if (!path) return null;
  try {
    const bytes = await downloadBytes(baseUrl + path, maxLogoBytes, AbortSignal.timeout(timeoutMs));
    return `data:${sniffLogoType(bytes)};base64,${bytes.toString("base64")}`;
  } catch {
    // The theme is shown with the built-in mark.
    return null;
  }
}
