/*
 * Drives the running application with scripted model replies and real desktop programs. The
 * replies queued with gateway.answer call computer tools, the application carries them out, and
 * the results travel back in the next request, where toolResults reads them. Replies must be
 * queued before the task starts, because the model's first request takes the first of them. One
 * test follows a calculation from the calculator to a saved file, the other checks refusals,
 * denied steps and stopping.
 */
import { readFile, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect } from "vitest";
import type { Gateway } from "../tools/gateway/gateway.ts";
import type { Reply } from "../tools/gateway/reply.ts";
import { startAccessibility } from "./support/accessible-desktop.ts";
import type { Application } from "./support/application.ts";
import { test as connectedTest, startTask } from "./support/connected-test.ts";

/**
 * Automatic and scoped to the file, so accessibility is started once and both tests share it.
 */
const test = connectedTest.extend("desktop", { scope: "file", auto: true }, ({ application }) =>
  startAccessibility(application.bus, application.displayName),
);

const call = (name: string, input: object = {}): Reply => ({ toolCalls: [{ name, input }] });
const script = (code: string) => call("computer_script", { title: "Steps", code });
/**
 * Must outlast the scripts, in which a single search may already wait for 30 seconds.
 */
const patiently = { timeout: 90_000 };

/** What the tools have told the model in the latest task. */
const toolResults = ({ chats }: Gateway) =>
  (chats.at(-1)?.messages ?? [])
    .filter(({ role }) => role === "tool")
    .map(({ content }) => (typeof content === "string" ? content : JSON.stringify(content)));

async function startInAutoMode({ page }: Application, message: string): Promise<void> {
  await page.evaluate(() => window.orvane.setPreferences({ mode: "auto", approvalReviewer: false }));
  await page.reload();
  await startTask(page, message);
}

test("an agent computes in a calculator, and writes and saves the result in an editor", async ({
  application,
  gateway,
  desktop,
  folder,
}) => {
  const file = join(folder, "result.txt");
  // Planted to be compared at the end: typing text with a character such as × must leave the
  // clipboard as it was.
  await desktop.copy("what the person copied");
  // The result is found by its four digits: 128 × 37 = 4736 matches, while the operands 128 and 37
  // are too short. The backslash is doubled because the script itself stands in a template string.
  gateway.answer(
    call("computer_apps", { open: "Galculator" }),
    script(`
      const find = (window, query) => window.waitFor(query, { timeout: 30000 });
      const calculator = await app("galculator");
      await calculator.type("128");
      for (const label of [/^[*]$/, /^3$/, /^7$/, /^=$/]) await calculator.click(await find(calculator, { role: "Button", label }));
      const { value } = await find(calculator, { role: "StaticText", value: /^\\d{4}$/ });
      await open("Mousepad");
      const editor = await app("mousepad");
      await editor.type("128 × 37 = " + value, await find(editor, { role: "TextField" }));
      await editor.menu("File", "Save As");
      await editor.setValue(await find(editor, { role: "TextField", label: "Name" }), ${JSON.stringify(file)});
      await editor.click(await find(editor, { role: "Button", label: /^Save$/, enabled: true }));
      return value;`),
    call("computer_state", { app: "galc", screenshot: true }),
    { text: "It is saved." },
  );
  await startInAutoMode(application, "Multiply 128 by 37 and save the result");
  await application.page.getByText("It is saved.").waitFor(patiently);

  const offered = gateway.chats[0]?.tools?.map((tool) => tool.function.name);
  expect(offered).toContain("computer_act");
  expect(offered).not.toContain("computer_action");
  // One entry for each of the three tool calls, in the order of the replies; the closing text adds
  // none.
  const [apps, returned, state] = toolResults(gateway);
  // Our own window is on the screen too.
  expect(apps).toMatch(/^Galculator \(front\) \[galculator\]\n {4}window 0: "galculator" \d+×\d+$/);
  expect(returned).toBe('Returned: "4736"');
  expect(state).toMatch(/StaticText = \W+4736/);
  expect(JSON.stringify(gateway.chats.at(-1))).toContain("data:image/jpeg");
  await expect.poll(() => readFile(file, "utf8")).toBe("128 × 37 = 4736");
  expect(String(await desktop.paste())).toBe("what the person copied");
});

test("a half-spelled name gets past no check, and Stop ends a script that is typing", async ({
  application,
  gateway,
  desktop,
  folder,
}) => {
  const { page } = application;
  // Links run ordinary programs under other names: the calculator appears as a password manager,
  // and the editor under a name of its own.
  const [vault, editor, file] = [join(folder, "keepassxc"), join(folder, "editor"), join(folder, "note.txt")];
  await Promise.all([
    symlink("/usr/bin/galculator", vault),
    symlink("/usr/bin/mousepad", editor),
    writeFile(file, "keep"),
  ]);
  await Promise.all([desktop.open(vault), desktop.open(editor, ["--disable-server", file])]);
  // The first script joins the forbidden name only when it runs, so its text never contains it
  // whole. The second reply shortens Delete to Del, yet the request must show the full item. The
  // last script types and saves without end, until it is stopped.
  gateway.answer(
    script(`return (await app("keepass" + "xc")).tree();`),
    call("computer_act", { app: "editor", steps: [{ action: "menu", path: ["Edit", "Del"] }] }),
    script(`await (await app("editor")).key("cmd+q")`),
    script(`
      const editor = await app("editor");
      for (;;) { await editor.type("x"); await editor.key("cmd+s"); }`),
  );
  await startInAutoMode(application, "Tidy up my note");
  await page.getByText("A menu item that can delete, send or close something").waitFor(patiently);
  await page.getByText("Delete Selection").waitFor();
  await page.getByRole("button", { name: "Deny" }).first().click();
  await page.getByText("Pressing keys in editor", { exact: true }).waitFor(patiently);
  await page.getByRole("button", { name: "Deny" }).first().click();

  // The old word is still there, so neither the denied deletion nor the denied quitting took
  // effect, and at least one x has been saved in front of it.
  await expect.poll(() => readFile(file, "utf8"), patiently).toMatch(/^x+keep$/);
  const [refused, declined] = toolResults(gateway);
  expect(refused).toContain("Password managers are never controlled");
  expect(declined).toContain("1. menu failed: the person did not allow this step (menu)");

  await page.getByRole("button", { name: /^Stop/ }).first().click();
  await page.getByText("Tavrino is using your computer").waitFor({ state: "hidden" });
  // The first pause lets keys already on their way arrive. Text that is equal two seconds apart
  // shows that the endless script no longer types.
  gateway.answer(
    script(`
      const editor = await app("editor");
      const text = async () => (await editor.findOne({ role: "TextField" })).value;
      await sleep(500);
      const before = await text();
      await sleep(2000);
      return before === (await text());`),
    { text: "Quiet." },
  );
  await startTask(page, "Look again");
  await page.getByText("Quiet.").waitFor(patiently);
  expect(toolResults(gateway)).toEqual(["Returned: true"]);
});
