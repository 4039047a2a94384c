/*
 * Runs the web fetching tool against a real HTTP server on this computer, so that redirects,
 * encodings, limits and stops pass through the actual `fetch`. `pages` maps each path to a
 * handler, and `read` turns paths into requests and executes the tool. The port is known only once
 * `beforeAll` has run, so addresses are put together inside the tests.
 */
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { toolContext } from "../testing/test-folder.ts";
import { fetchWebContentTool } from "./fetch-web-content.ts";

/**
 * Each oddity has its counterpart in `markdown`: navigation, footer, script, hidden text and the
 * empty list item vanish, the double space in the title shrinks, and the list starting at 3 keeps
 * its number.
 */
const page = `<!doctype html><html><head><title>The  guide</title><style>p {}</style></head><body>
<nav><a href="/">Home</a></nav><p>Around it</p>
<main><h1>Using <em>it</em></h1>
<p>Read the <a href="../api#x">whole <b>reference</b></a>, or call <code>run()</code>.<br>Then &amp; there.</p>
<ul><li><p>one</p></li><li>two<ol start="3"><li>inner</li></ol></li><li></li></ul>
<pre><code>
if (a &lt; b) {
  run();
}
</code></pre>
<table><tr><th>Name</th><th>Age</th></tr><tr><td>Ada</td><td>36</td></tr></table>
<script>document.write("not run")</script><p hidden>secret</p><a href="#top"></a>
<p>${"The end is near. ".repeat(12)}</p></main><footer>Imprint</footer></body></html>`;

/**
 * HOST is replaced in the test. The link "../api#x" resolves against /docs/guide to /api#x.
 */
const markdown = `Title: The guide

# Using it

Read the [whole reference](http://HOST/api#x), or call \`run()\`.
Then & there.

- one
- two
  3. inner

\`\`\`
if (a < b) {
  run();
}
\`\`\`

Name | Age
Ada | 36

${"The end is near. ".repeat(12).trim()}`;

const pages: Readonly<Record<string, RequestListener>> = {
  "/docs/guide": (_, answer) => answer.setHeader("content-type", "text/html").end(page),
  "/latin": (_, answer) =>
    answer.setHeader("content-type", "text/plain; charset=iso-8859-9").end(Buffer.from([0xf0, 0x65])),
  "/data": (_, answer) => answer.setHeader("content-type", "application/json").end('{"a": 1}\n'),
  "/picture": (_, answer) => answer.setHeader("content-type", "image/png").end("x"),
  "/moved": (_, answer) => answer.writeHead(301, { location: "/data" }).end(),
  "/away": (_, answer) => answer.writeHead(302, { location: "http://elsewhere.example/data" }).end(),
  "/round": (_, answer) => answer.writeHead(302, { location: "/round" }).end(),
  "/long": (_, answer) => answer.setHeader("content-type", "text/plain").end("x".repeat(50_000)),
  "/endless": (_, answer) => {
    answer.setHeader("content-type", "text/plain");
    // Writes until the buffer is full, and "drain" resumes it. Once the client hangs up,
    // `destroyed` ends the loop; without that check the handler could go on writing for nobody.
    const write = () => {
      while (!answer.destroyed && answer.write("y".repeat(100_000)));
    };
    answer.on("drain", write);
    write();
  },
  "/silent": () => {},
};

const server = createServer((request, answer) => {
  const respond = pages[request.url ?? ""];
  if (respond) respond(request, answer);
  else answer.writeHead(404, { "content-type": "text/html" }).end("<p>No such page</p>");
});
let host = "";
beforeAll(async () => {
  // Port 0 lets the system choose a free one.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  // The request to /silent is never answered, so an open connection could keep `close` from
  // finishing.
  server.closeAllConnections();
  server.close();
});

/**
 * Anything that does not start with "/" goes to the tool unchanged, which lets tests pass
 * malformed or foreign addresses.
 */
const read = async (paths: readonly string[], signal?: AbortSignal) => {
  const requests = paths.map((path) => ({ url: path.startsWith("/") ? `http://${host}${path}` : path }));
  return fetchWebContentTool().execute({ requests }, toolContext(signal));
};

test("a page comes as its main part, in Markdown", async () => {
  expect(await read(["/docs/guide"])).toBe(markdown.replace("HOST", host));
});

// A single address yields its bare text without a heading. /latin sends the bytes F0 65, where F0
// is "ğ" in ISO-8859-9 but no complete character in UTF-8. /long has 50,000 characters, of which
// 48,000 remain.
test.each([
  ["/latin", "ğe"],
  ["/data", '{"a": 1}'],
  ["/moved", '{"a": 1}'],
  ["/away", "This address leads to http://elsewhere.example/data, which was not fetched."],
  ["/long", `${"x".repeat(48_000)}\n\n[The first part of 50000 characters.]`],
])("%s is read as text", async (path, expected) => {
  expect(await read([path])).toBe(expected);
});

// With one request, its failure means that all failed, so the tool throws. The reasons need only
// occur within the message.
test.each([
  ["/missing", "The server answered 404 Not Found.\nNo such page"],
  ["/picture", "no text at this address but image/png"],
  ["/round", "one redirect to the next"],
  ["file:///etc/passwd", "Only http and https"],
  ["http://127.0.0.1:1/", "could not be reached"],
  ["example", "not a full address"],
])("%s is refused with the reason", async (path, reason) => {
  await expect(read([path])).rejects.toThrow(reason);
});

// /data comes last so that the pattern can check its whole text up to the end of the answer.
test("an endless answer is cut off, and one page that fails leaves the others", async () => {
  const answer = String(await read(["/endless", "/missing", "/data"]));
  expect(answer).toContain(`=== http://${host}/endless ===\nyyy`);
  expect(answer).toContain("404 Not Found");
  expect(answer).toMatch(/\/data ===\n\{"a": 1\}$/);
});

test("a stopped run does not wait for an answer", async () => {
  const stop = new AbortController();
  const reading = read(["/silent"], stop.signal);
  // The given reason must come out unchanged, not as a timeout or a network error.
  stop.abort(new Error("stopped"));
  await expect(reading).rejects.toThrow("stopped");
});
