/*
 * Builds the whole answer for the browser as one string, with its styles inline because the
 * callback server's content policy allows no other source.
 */
import { textDirection } from "../../../shared/texts/locales.ts";
import { currentLocale, translate } from "../../../shared/texts/translate.ts";

/** What the browser shows once it has come back from the gateway. */
export function callbackPage(isDone: boolean): string {
  // Picks the pair of texts: `true` leads to `core.signIn.page.doneTitle` and `doneBody`, `false`
  // to the `denied` ones.
  const outcome = isDone ? "done" : "denied";
  const title = escapeHtml(translate(`core.signIn.page.${outcome}Title`));
  const body = escapeHtml(translate(`core.signIn.page.${outcome}Body`));
  const locale = currentLocale();
  return `<!doctype html>
<html lang="${locale}" dir="${textDirection(locale)}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>
body { display: grid; place-content: center; min-height: 100vh; margin: 0; padding: 24px; box-sizing: border-box; background: #1b1b1a; color: #ecebe6; font: 16px/1.5 system-ui, sans-serif; text-align: center }
h1 { margin: 0 0 8px; font-size: 22px; font-weight: 600 }
p { margin: 0; color: #a5a299 }
</style>
</head>
<body>
<h1>${title}</h1>
<p>${body}</p>
</body>
</html>`;
}

/**
 * The ampersand has to go first: replaced last, it would turn the `&lt;` made from `<` into
 * `&amp;lt;`.
 */
const escapeHtml = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;").replaceAll('"', "&quot;");
