// Plays "powershell.exe", or macOS's "open" and the helper application. Both lead to the real helper under Mono.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { appendFileSync, readFileSync, statSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";

/**
 * The folder holds the setup and the log. The role picks what to play, and the rest is what the
 * caller passed on its command line.
 */
const [folder = "", role = "", ...args] = process.argv.slice(2);
/** @type {import("./stand-in-hosts.ts").HostSetup} */
const setup = JSON.parse(readFileSync(join(folder, "setup.json"), "utf8"));
const note = (/** @type {string} */ line) => appendFileSync(join(folder, "log"), `${line}\n`);
const after = (/** @type {string} */ option) => args[args.indexOf(option) + 1] ?? "";

/**
 * The host reads the source as one line of base64, and later lines on the same input are requests.
 * When it closes, this process ends too.
 */
function runUnderMono(/** @type {string} */ source) {
  const child = spawn("/bin/sh", ["-c", setup.host], { stdio: ["pipe", "pipe", "inherit"] });
  child.stdin.write(`${Buffer.from(source).toString("base64")}\n`);
  child.on("close", () => process.exit());
  return child;
}

async function powerShell() {
  // The last argument is left out of the log, as it is the long encoded script.
  note(args.slice(0, -1).join(" "));
  const script = Buffer.from(after("-EncodedCommand"), "base64").toString("utf16le");
  const lines = createInterface({ input: process.stdin })[Symbol.asyncIterator]();
  // The source is either inside the script, between @' and '@, or comes as the first input line in
  // base64. Which of the two it is also decides the set of replacements.
  const inline = /@'\n(.*)\n'@/s.exec(script)?.[1];
  const given = inline ?? Buffer.from((await lines.next()).value, "base64").toString();
  const { windowsParts, layer } = inline ? setup.inputHelper : setup.helper;
  // The Windows parts are cut out and the Linux layer is added at the end, while the rest of the
  // received source runs as it came.
  const child = runUnderMono(windowsParts.reduce((rest, part) => rest.replace(part, ""), given) + layer);
  // A byte order mark goes ahead of the output, so the reader has to cope with one.
  process.stdout.write("\ufeff");
  child.stdout.pipe(process.stdout);
  for await (const line of lines) {
    note(line);
    child.stdin.write(`${line}\n`);
  }
  child.stdin.end();
}

function open() {
  // The random part of the paths is removed, so "ch-1a2b3c4d.sock" is logged as "ch.sock" and a
  // test can compare whole lines.
  note(args.join(" ").replaceAll(/\S*ch-[\da-f]{8}\./g, "ch."));
  const self = [import.meta.filename, folder, "application", ...args];
  // Detached and let go, so this process returns at once, as "open" does, while the application
  // lives on.
  spawn(process.execPath, self, { detached: true, stdio: "ignore" }).unref();
}

async function application() {
  const tokenFile = after("--token-file");
  // Read before listening starts, because the caller deletes the file once the socket exists.
  const token = readFileSync(tokenFile, "utf8");
  note(`token of ${token.length} digits, mode ${(statSync(tokenFile).mode & 0o777).toString(8)}`);
  const [socket] = await once(createServer().listen(after("--socket")), "connection");
  const child = runUnderMono(setup.linuxSource);
  child.stdin.write("\n");
  child.stdout.pipe(socket);
  let isTrusted = false;
  for await (const line of createInterface({ input: socket })) {
    const { id, token: given } = JSON.parse(line);
    if (isTrusted) child.stdin.write(`${line}\n`);
    else {
      // Until a line brings the right token, nothing reaches the helper. The accepted line is
      // answered here and not passed on.
      isTrusted = given === token && !setup.refusesToken;
      socket.write(`${JSON.stringify({ id, ...(!isTrusted && { error: { message: "wrong token" } }) })}\n`);
    }
  }
  child.stdin.end();
}

if (role === "open") open();
else await (role === "application" ? application() : powerShell());
