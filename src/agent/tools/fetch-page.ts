/**
 * Fetches one address and gives its content as text, with HTML turned into text by a converter.
 * `fetchPage` follows redirects itself within one host and passes the final response to
 * `readResponse`, which checks the type, reads at most `maxBytes`, decodes and converts. Failures
 * on the way end in the one catch block, which words them for the reader.
 */
const maxBytes = 5 * 1024 * 1024;
const maxRedirects = 5;
const timeoutMs = 30_000;

/** Returns the content at a web address as text, or throws the reason why it can't. */
export async function fetchPage(address: string, signal: AbortSignal): Promise<string> {
  if (!URL.canParse(address)) throw new Error("This is not a full address.");
  let url = new URL(address);
  if (!/^https?:$/.test(url.protocol)) throw new Error("Only http and https addresses can be fetched.");
  // One limit spans all redirects and the reading of the body, not each request anew.
  const limit = AbortSignal.any([signal, AbortSignal.timeout(timeoutMs)]);
  try {
    // Counts from 0 through 5, so up to six requests are made for five redirects.
    for (let redirects = 0; redirects <= maxRedirects; redirects++) {
      const response = await fetch(url, { redirect: "manual", signal: limit, headers });
      const location = response.headers.get("location");
      // A 3xx status without a location, such as 304, leads nowhere and is treated as the final
      // answer.
      if (response.status < 300 || response.status > 399 || !location) {
        // Without `await`, a failure while the body is read would bypass the catch block below.
        return await readResponse(response, url.href);
      }
      await response.body?.cancel();
      const next = new URL(location, url);
      // The agent has not been given permission for the other host.
      if (next.host !== url.host) return `This address leads to ${next.href}, which was not fetched.`;
      url = next;
    }
    throw new Error("The address leads from one redirect to the next.");
  } catch (error) {
    // The caller's stop must be checked first, since it aborts `limit` too and would otherwise be
    // reported as a timeout.
    signal.throwIfAborted();
    if (limit.aborted) throw new Error(`There was no complete answer within ${timeoutMs / 1_000} seconds.`);
    // `fetch` hides the network error, such as ECONNREFUSED, in `cause`; errors thrown above have
    // none and keep their message.
    const { message, cause } = error as Error & { cause?: NodeJS.ErrnoException };
    throw new Error(cause ? `The address could not be reached (${cause.code ?? cause.message}).` : message);
  }
}

const headers = {
  accept: "text/markdown, text/html;q=0.9, application/json;q=0.8, text/*;q=0.7, */*;q=0.1",
  "user-agent": "Mozilla/5.0 (compatible; Tavrino)",
};

async function readResponse(response: Response, address: string): Promise<string> {
  const type = response.headers.get("content-type") ?? "";
  const isText = /^$|^text\/|[/+](?:json|xml|yaml|x-yaml|javascript|x-javascript|x-sh|toml)\b/i.test(type);
  // An error status passes even with a binary type, so that the status is reported rather than the
  // type.
  if (response.ok && !isText) {
    await response.body?.cancel();
    throw new Error(`There is no text at this address but ${type}.`);
  }
  const { bytes, isCut } = await readBytes(response);
  const source = decode(bytes, type);
  const isPage = /html/i.test(type) || (!type && /^\s*</.test(source));
  const text = isText ? (isPage ? await pageToText(source, address) : source.trim()) : "";
  if (!response.ok) {
    throw new Error(
      `The server answered ${response.status} ${response.statusText}.\n${text.slice(0, 2_000)}`.trim(),
    );
  }
  return isCut ? `${text}\n\n[Only the first 5 MB were read.]` : text;
}

async function readBytes(response: Response): Promise<{ bytes: Buffer; isCut: boolean }> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  // A body of exactly `maxBytes` is complete; only a byte more marks it as cut.
  for await (const chunk of response.body ?? []) {
    chunks.push(chunk);
    size += chunk.length;
    // Leaving the loop ends the connection.
    if (size > maxBytes) return { bytes: Buffer.concat(chunks).subarray(0, maxBytes), isCut: true };
  }
  return { bytes: Buffer.concat(chunks), isCut: false };
}

function decode(bytes: Buffer, type: string): string {
  // Latin-1 maps every byte to a character, so the ASCII name of a charset can be found before the
  // encoding is known.
  const start = bytes.toString("latin1", 0, 2_000);
  const named = /charset=["']?([\w-]+)/i.exec(type) ?? /<meta[^>]{0,200}charset=["']?([\w-]+)/i.exec(start);
  try {
    // An unknown charset name makes the constructor throw, and UTF-8 is used instead.
    return new TextDecoder(named?.[1] ?? "utf-8").decode(bytes);
  } catch {
    return bytes.toString("utf8");
  }
}

/** The parser and its table of entities are loaded at the first page. */
async function pageToText(source: string, address: string): Promise<string> {
  const { htmlToText } = await import("./html-to-text.ts");
  return htmlToText(source, address);
}
