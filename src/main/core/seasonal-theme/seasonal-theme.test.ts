/*
 * Checks the way of a theme from the gateway's record to the cached result. The tables call the
 * parser and the logo check directly, with one deviation per row from something valid. The last
 * two tests go through the cache to a local gateway, whose count of requests shows what was
 * fetched and what was shared.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { Gateway } from "../../../../tools/gateway/gateway.ts";
import { parseSeasonalTheme } from "./parse-theme.ts";
import { maxLogoBytes, sniffLogoType } from "./sniff-logo.ts";
import { createThemeCache } from "./theme-cache.ts";

const theme = {
  id: "new-year",
  preset: "newYear",
  effect: "snow",
  startsAt: "2098-12-31",
  endsAt: "2099-01-02",
};
const logoPath = "/api/v1/public/theme/logo?";
/**
 * Only the signature is real, and zeros fill the rest. Latin-1 writes each character as one byte,
 * so `size` is the length in bytes.
 */
const png = (size: number) => Buffer.from("\x89PNG\r\n\x1a\n".padEnd(size, "\0"), "latin1");
const svg = (content: string) => Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`);

async function openGateway(served: object): Promise<Gateway> {
  const gateway = await Gateway.open();
  onTestFinished(() => gateway.close());
  gateway.service.theme = served;
  return gateway;
}

test.each([{ id: "x".repeat(65) }, { preset: "easter" }, { effect: undefined }, { endsAt: "soon" }])(
  "a record with %j is no theme",
  (change) => expect(parseSeasonalTheme({ ...theme, ...change })).toBeNull(),
);

// Comparing with the parsed original also shows that a wrong optional field leaves the others as
// they were.
test.each([
  [{ accent: "red;x" }, { accent: null }],
  [{ bannerUrl: "http://example.com" }, { bannerUrl: null }],
  [{ bannerUrl: "https://ada@example.com" }, { bannerUrl: null }],
  [{ bannerUrl: " https://EXAMPLE.com" }, { bannerUrl: "https://example.com/" }],
  [{ banner: { en: " a\u202e\n b ", xx: "c", de: "d".repeat(321) } }, { banner: { en: "a b" } }],
  [
    { logo: { light: "@example.com/", dark: `${logoPath}v=1` } },
    { logo: { light: null, dark: `${logoPath}v=1` } },
  ],
])("%j is read as %j", (given, expected) => {
  expect(parseSeasonalTheme({ ...theme, ...given })).toEqual({ ...parseSeasonalTheme(theme), ...expected });
});

// A logo of exactly the maximum size is still accepted; the next table has one byte more.
test.each([
  ["image/png", png(maxLogoBytes)],
  ["image/webp", Buffer.from("RIFF1234WEBP")],
  [
    "image/svg+xml",
    Buffer.from(
      `\ufeff<?xml version="1.0"?> <!-- a --> ${svg('<image href = "data:image/png;base64,AA"/>')}\n`,
    ),
  ],
])("a logo is recognised as %s", (type, bytes) => expect(sniffLogoType(bytes)).toBe(type));

// The last two rows spell "url" with a character reference and a style sheet escape. Decimal 117
// and hexadecimal 75 are both "u", so they are found only after decoding.
test.each<readonly [string, Buffer]>([
  ["logo_type", Buffer.from("GIF89a")],
  ["logo_type", Buffer.alloc(0)],
  ["logo_too_large", png(maxLogoBytes + 1)],
  ...[
    '<g onLoad="a()"/>',
    "< script/>",
    '<use xlink:href="//example.com"/>',
    '<g fill="url(a.svg)"/>',
    "<style>@import 'a'</style>",
    '<use href="#a"/>',
    "<style>g { filter: blur(90px) }</style>",
    '<g mask="&#117;rl(#a)"/>',
    "<style>g { mask: \\75 rl(#a) }</style>",
  ].map((content) => ["logo_unsafe", svg(content)] as const),
])("logo %# is refused with %s", (code, bytes) => expect(() => sniffLogoType(bytes)).toThrow(code));

test("a theme arrives with its one safe logo for both appearances, is cached, and ends on time", async () => {
  // Only the date is faked, since the requests need real timers. The clock starts one second
  // before the end.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse(theme.endsAt) - 1000 });
  onTestFinished(() => void vi.useRealTimers());
  const gateway = await openGateway({ ...theme, logo: { light: `${logoPath}v=1`, dark: `${logoPath}v=2` } });
  // The second logo contains a script and is refused, so the first one serves both appearances.
  gateway.service.logos = { "v=1": png(12), "v=2": svg("<script/>") };
  const currentTheme = createThemeCache(() => gateway.url);
  const logo = `data:image/png;base64,${png(12).toString("base64")}`;
  expect(await currentTheme()).toMatchObject({ id: "new-year", logo: { light: logo, dark: logo } });
  vi.setSystemTime(Date.parse(theme.endsAt));
  expect(await currentTheme()).toBeNull();
  // One request for the record and one for each logo. The call after the end added none.
  expect(gateway.requests).toHaveLength(3);
});

test("a fetch in flight is shared for the same gateway only", async () => {
  const [first, second] = await Promise.all([openGateway(theme), openGateway({ ...theme, id: "other" })]);
  let { url } = first;
  const currentTheme = createThemeCache(() => url);
  // Both calls start before the address changes, so they share one fetch; the third has to ask the
  // other gateway. These themes have no logos, which leaves the record as the only request.
  const asked = [currentTheme(), currentTheme()];
  url = second.url;
  const themes = await Promise.all([...asked, currentTheme()]);
  expect(themes.map((found) => found?.id)).toEqual(["new-year", "new-year", "other"]);
  expect(first.requests).toHaveLength(1);
});
