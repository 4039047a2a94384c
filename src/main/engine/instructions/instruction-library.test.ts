/*
 * Tests the listing, reading and editing of skills and rules against real files. Each test fills a
 * home folder and, where needed, a project, opens a library on both, and then changes files, links
 * or preferences between calls to see what the next call returns. The library and the test share
 * one settings store, so a changed preference counts at the next listing. Two tests move the clock
 * forward, because a file that changed just now is not yet reused from memory.
 */
import { mkdir, readFile, realpath, rm, stat, symlink, utimes, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { folderWith } from "../../../agent/testing/test-folder.ts";
import { openTestStore } from "../../core/store/testing/open-test-store.ts";
import { InstructionLibrary } from "./instruction-library.ts";
import { enabledSkills, readSkill } from "./list-skills.ts";
import { createExampleSkill, createRuleFile } from "./write-instructions.ts";

type Files = Parameters<typeof folderWith>[0];

/**
 * The keys of both arguments are paths relative to their folder, and the values are the contents.
 * The project is added to the settings before the library is created on them.
 */
async function openLibrary(homeFiles: Files, projectFiles: Files = {}) {
  const settings = await openTestStore();
  const [home, project] = await Promise.all([folderWith(homeFiles), folderWith(projectFiles)]);
  await settings.addProject(project);
  return { settings, home, project, library: new InstructionLibrary(settings, home) };
}

// The skill in `good` has a byte order mark, Windows line ends, both kinds of quotes and a colon
// inside a value, and must still be read. `huge.md` is one byte over the limit, and the last byte
// of `latin.md` is not valid UTF-8.
test("a skill that can't be used is listed with its reason and costs no other", async () => {
  const { library, home } = await openLibrary({
    ".tavrino/skills/.hidden/SKILL.md": "x",
    ".tavrino/skills/bare/notes.md": "x",
    ".tavrino/skills/empty.md": " ",
    ".tavrino/skills/good/SKILL.md":
      "\ufeff---\r\nname: 'Review'\r\ndescription: \"Looks at: changes\"\r\n---\r\nNew\r\n",
    ".tavrino/skills/head.md": "---\nname: head\n---\n",
    ".tavrino/skills/huge.md": "x".repeat(1_000_001),
    ".tavrino/skills/latin.md": Buffer.from("café", "latin1"),
    ".tavrino/skills/notes.txt": "x",
    ".tavrino/skills/open.md": "---\nname: other",
  });
  const skills = await library.skills();
  // Nine entries give eight lines, because `.hidden` is skipped without a reason. The order is
  // that of the file names: "Review" stands between `empty` and `head` since its folder is `good`.
  // The name in `open.md` does not count, as its frontmatter never ends.
  expect(skills.map(({ info }) => `${info.name}: ${info.incompatibleReason ?? info.description}`)).toEqual([
    "bare: SKILL.md file was not found inside the folder.",
    "empty: Skill file is empty.",
    "Review: Looks at: changes",
    "head: Skill instructions body is empty.",
    "huge: This file is larger than 1000 kB, so it is not used.",
    "latin: This file is not UTF-8 text, so it is not used.",
    "notes.txt: Unsupported file format (.txt); expected SKILL.md or .md.",
    "open: YAML frontmatter is not closed (missing '---').",
  ]);
  expect(enabledSkills(skills)).toMatchObject([{ folder: join(home, ".tavrino/skills/good") }]);
});

test("links are followed in the home folder, where installers make them, but not in a project", async () => {
  const { library, settings, home, project } = await openLibrary(
    {
      ".agents/skills/pdf/SKILL.md": "---\ndescription: Forms\n---\nRead",
      ".agents/style.md": "Be brief.",
      ".claude/skills/notes": "",
      ".tavrino/rules/other.md": "",
    },
    { ".tavrino/skills/linked/other": "", ".tavrino/rules/other.md": "" },
  );
  // Without this preference the skills in `.claude` would not be listed at all.
  await settings.setPreferences({ readClaudeSkills: true });
  const skill = join(home, ".agents/skills/pdf");
  const rule = join(home, ".agents/style.md");
  // A relative target is resolved from the folder that holds the link, here `.claude/skills`, so
  // two steps up lead to the home folder.
  await symlink("../../.agents/skills/pdf", join(home, ".claude/skills/pdf"));
  await symlink(rule, join(home, ".tavrino/rules/style.md"));
  // The project gets a linked skill folder, and below it a real folder with a linked SKILL.md.
  // Both must be refused.
  await symlink(skill, join(project, ".tavrino/skills/pdf"));
  await symlink(join(skill, "SKILL.md"), join(project, ".tavrino/skills/linked/SKILL.md"));
  await symlink(rule, join(project, ".tavrino/rules/style.md"));

  const refused = "This is a link that leads out of its folder, so it is not used.";
  const skills = await library.skills(project);
  expect(skills.map(({ info }) => [info.scope, info.name, info.incompatibleReason])).toEqual([
    ["project", "linked", refused],
    ["project", "pdf", refused],
    ["claude", "notes", expect.stringContaining("Unsupported")],
    ["claude", "pdf", undefined],
  ]);
  // Both folders also have an `other.md`, which is filtered out here. Each call lists the rules
  // anew.
  const rules = async () => (await library.rules(project)).filter(({ name }) => name === "style");
  expect(await rules()).toMatchObject([{ warning: refused }, { scope: "global", body: "Be brief." }]);

  // The window tells by this path that the file belongs to the project.
  await symlink(project, `${project}-link`);
  expect(await library.rules(`${project}-link`)).toContainEqual(
    expect.objectContaining({ filePath: join(`${project}-link`, ".tavrino/rules/other.md") }),
  );

  // The edit reaches the file behind the link, and its real path is returned. `realpath` is needed
  // on the expected side too, since the temporary folder may itself lie behind a link.
  expect(await library.updateRule({ key: "global:style.md", mode: "manual" })).toBe(await realpath(rule));
  expect(await rules()).toMatchObject([{ warning: refused }, { mode: "manual" }]);
});

test("a project brings no file along that lies outside of it, not even later", async () => {
  const { library, home, project } = await openLibrary(
    { "notes/diary.md": "private", "notes/trip/SKILL.md": "private" },
    { ".tavrino/skills/deploy/SKILL.md": "Tag first.", ".tavrino/skills/check.md": "Run it." },
  );
  // This list is made once, while the files are regular. The later reads use the same objects, so
  // the check has to happen at reading and not only at listing.
  const skills = enabledSkills(await library.skills(project));
  const read = () => Promise.all(skills.map(readSkill));
  expect(await read()).toEqual(["Run it.", "Tag first."]);
  // Another branch may have links in their place.
  const folder = join(project, ".tavrino/skills");
  await rm(folder, { recursive: true });
  expect(await read()).toEqual([undefined, undefined]);
  await mkdir(folder);
  // The links take the names of the listed skills, one as a file and one as a folder, so that
  // their old paths exist again but lead to the home folder.
  await symlink(join(home, "notes/diary.md"), join(folder, "check.md"));
  await symlink(join(home, "notes/trip"), join(folder, "deploy"));
  expect(await read()).toEqual([undefined, undefined]);

  await rm(folder, { recursive: true });
  // Now the folders themselves are the links, while the files in them are regular.
  for (const kind of ["skills", "rules"]) {
    await symlink(join(home, "notes"), join(project, ".tavrino", kind));
  }
  expect(await read()).toEqual([undefined, undefined]);
  expect(enabledSkills(await library.skills(project))).toEqual([]);
  // The diary is listed by its name only, with no text from it.
  expect(await library.rules(project)).toMatchObject([{ name: "diary", enabled: false, body: "" }]);
});

test("a project's skill wins over a global one and that over Claude Code's, even when switched off", async () => {
  const { library, settings, project } = await openLibrary(
    {
      ".tavrino/skills/a.md": "global",
      ".tavrino/skills/b.md": "global",
      ".orvaneai/skills/B.md": "older",
      ".orvaneai/skills/c.md": "---\ndisabled: true\n---\nolder",
      ".claude/skills/b.md": "claude",
      ".claude/skills/d.md": "claude",
    },
    { ".tavrino/skills/A.md": "project" },
  );
  const offered = async () => enabledSkills(await library.skills(project)).map(({ info }) => info.key);
  // Keys are in lower case, so `A.md` hides the global `a.md`, and `b.md` hides the older `B.md`.
  // `c` is switched off by its own frontmatter.
  expect(await offered()).toEqual([`project:${project}:a`, "global:b"]);
  await settings.setPreferences({ readClaudeSkills: true, disabledSkills: [`project:${project}:a`] });
  // Switching off the project's `a` does not bring the global one back: it stays overridden.
  expect(await offered()).toEqual(["global:b", "claude:d"]);
  // The first entry, the project's own `a`, is cut off. The older `B.md` is missing from the list
  // altogether, whereas overridden skills stay in it and name the scope that wins.
  expect((await library.skills(project)).map(({ info }) => [info.key, info.overriddenBy]).slice(1)).toEqual([
    ["global:a", "project"],
    ["global:b", undefined],
    ["global:c", undefined],
    ["claude:b", "global"],
    ["claude:d", undefined],
  ]);
});

// `huge.md` is one byte over the limit. `wide.md` would pass as UTF-8, since ASCII text in UTF-16
// is only mixed with zero bytes, and it is those that rule it out.
test("rules are listed in order, and one that can't be used has its warning", async () => {
  const { library, settings, project, home } = await openLibrary(
    { ".tavrino/rules/style.md": "global", ".orvaneai/rules/STYLE.md": "older", "secret.md": "private" },
    {
      ".tavrino/rules/huge.md": "x".repeat(256_001),
      ".tavrino/rules/notes.txt": "x",
      ".tavrino/rules/style.md": "project",
      ".tavrino/rules/wide.md": Buffer.from("text", "utf16le"),
      ".cursor/rules/My Rule.MDC": "cursor",
    },
  );
  await symlink(join(home, "secret.md"), join(project, ".tavrino/rules/link.md"));
  await settings.setProjectInstructions(project, "typed");
  await settings.setPreferences({ readCursorRules: true });
  const rules = await library.rules(project);
  // The typed instructions come first, then the project's rules by name, the global ones and
  // Cursor's. `notes.txt` is left out without a warning, unlike an unsupported file among skills.
  // The project's path differs at each run, so it is replaced by `P`.
  expect(
    rules.map(({ key, enabled, body, warning }) => [key.replace(project, "P"), enabled, body, warning]),
  ).toEqual([
    ["legacy_project:P:project-instructions", true, "typed", undefined],
    ["project:P:huge.md", false, "", "This file is larger than 256 kB, so it is not used."],
    ["project:P:link.md", false, "", expect.stringContaining("leads out of its folder")],
    ["project:P:style.md", true, "project", undefined],
    ["project:P:wide.md", false, "", expect.stringContaining("not UTF-8")],
    ["global:style.md", true, "global", expect.stringContaining("project rule takes precedence")],
    ["cursor:P:my rule.mdc", true, "cursor", undefined],
  ]);
  // Neither typed instructions, nor unusable files, nor Cursor's rules can be edited. The two
  // `style` rules are left out because they can.
  for (const { key } of rules.filter(({ name }) => name !== "style")) {
    await expect(library.updateRule({ key, projectPath: project, mode: "glob" })).rejects.toThrow(
      "cannot be edited",
    );
  }
});

test("a new file is noticed, and so is a change that keeps size and modification time", async () => {
  const { library, home } = await openLibrary({
    ".tavrino/rules/a.md": "one",
    ".tavrino/skills/late/notes": "",
  });
  const path = join(home, ".tavrino/rules/a.md");
  await utimes(path, 1, 1);
  // Sixty seconds exceed the two during which a fresh file is not reused, so the first listing may
  // be kept and the edit has to be noticed. Only `Date` is moved; the file system keeps its real
  // time.
  vi.setSystemTime(Date.now() + 60_000);
  onTestFinished(() => void vi.useRealTimers());
  const { ctimeMs } = await stat(path);
  expect(await library.rules()).toMatchObject([{ body: "one" }]);
  // "one" and "two" have the same size, and `utimes` restores the modification time, so only the
  // change time tells them apart. The loop writes again until the file system's clock has moved
  // on.
  do {
    await writeFile(path, "two");
    await utimes(path, 1, 1);
  } while ((await stat(path)).ctimeMs === ctimeMs);
  expect(await library.rules()).toMatchObject([{ body: "two" }]);
  await writeFile(join(home, ".tavrino/rules/b.md"), "new");
  expect(await library.rules()).toMatchObject([{ body: "two" }, { body: "new" }]);

  expect(enabledSkills(await library.skills())).toEqual([]);
  // This changes the entries of `late` but not those of the skills folder above it, so watching
  // the upper folder alone would miss the file.
  await writeFile(join(home, ".tavrino/skills/late/SKILL.md"), "new");
  expect(enabledSkills(await library.skills())).toHaveLength(1);
});

test("among many rules, unchanged ones are not read again and an edit counts at once", async () => {
  // Fifty files are more than the 32 that `StampChecker` compares without its worker. Numbers from
  // 10 to 59 have two digits each, so `59.md` is the last by name.
  const names = Array.from({ length: 50 }, (_, index) => `.tavrino/rules/${10 + index}.md`);
  const { library, home } = await openLibrary(Object.fromEntries(names.map((name) => [name, "old"])));
  vi.setSystemTime(Date.now() + 60_000);
  onTestFinished(() => void vi.useRealTimers());
  const [first] = await library.rules();
  // `toBe` asks for the same object, which a second parsing of the same text would not give.
  expect((await library.rules())[0]).toBe(first);
  await writeFile(join(home, ".tavrino/rules/59.md"), "edited");
  expect((await library.rules()).at(-1)?.body).toBe("edited");
});

test("new files replace none, and two updates at once both count", async () => {
  const { library, home } = await openLibrary({ ".tavrino/skills/code-review-checklist/SKILL.md": "mine" });
  expect(await readFile(await createExampleSkill(join(home, ".tavrino/skills")), "utf8")).toBe("mine");

  const rule = { name: "UI Standards.md", description: "", mode: "always", globs: [], body: "" } as const;
  const paths = await Promise.all(
    [rule, rule].map((each) => createRuleFile(join(home, ".tavrino/rules"), each)),
  );
  // Either call may take the plain name first, so the names are sorted before they are compared.
  expect(paths.map((path) => basename(path)).sort()).toEqual(["ui-standards-2.md", "ui-standards.md"]);
  const key = "global:ui-standards.md";
  // Each update sets a different field. If both read the file before either wrote it, the later
  // write would undo the other one.
  const [path] = await Promise.all([
    library.updateRule({ key, mode: "glob" }),
    library.updateRule({ key, globs: ["a", "b"] }),
  ]);
  // Both changes are there. The globs are joined into one string, the empty description is left
  // out, and the empty body was filled with a heading and a placeholder.
  expect(await readFile(path, "utf8")).toBe(
    '---\nname: ui-standards\nmode: glob\nglobs: "a, b"\n---\n\n# ui-standards\n\nWrite the instructions for this rule here.\n',
  );
});
