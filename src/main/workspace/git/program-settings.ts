/** One setting of git's configuration, its key written as `git config --list` writes it. */
export interface GitSetting {
  readonly key: string;
  readonly value: string;
}

export interface ListedSetting extends GitSetting {
  /** "local" and "worktree" come from the repository, and so are untrusted. */
  readonly scope: string;
}

export const isFromRepository = ({ scope }: ListedSetting): boolean =>
  scope === "local" || scope === "worktree";

/**
 * Every setting that makes git run a program, with the value that overrides the repository's. "*" stands for
 * a subsection; a name without a dot for all keys of a section.
 */
const harmlessValues: ReadonlyMap<string, string> = new Map([
  ["alias", ""],
  ["core.alternaterefscommand", "true"],
  ["core.askpass", ""],
  ["core.editor", "true"],
  ["core.fsmonitor", "false"],
  ["core.gitproxy", ""],
  ["core.hookspath", "/dev/null"],
  ["core.pager", "cat"],
  ["core.sshcommand", "ssh"],
  ["diff.external", ""],
  ["diff.*.command", ""],
  ["diff.*.textconv", "cat"],
  ["difftool.*.cmd", "true"],
  ["difftool.*.path", "true"],
  ["filter.*.clean", ""],
  ["filter.*.process", ""],
  ["filter.*.smudge", ""],
  ["gpg.program", "gpg"],
  ["gpg.*.program", "gpg"],
  ["gpg.ssh.defaultkeycommand", ""],
  ["gpg.ssh.program", "ssh-keygen"],
  ["gpg.x509.program", "gpgsm"],
  ["hook.*.command", "true"],
  // A server's cookies could be written over any file, such as the start-up file of a shell.
  ["http.savecookies", "false"],
  ["http.*.savecookies", "false"],
  ["interactive.difffilter", "cat"],
  // Git LFS is started by the person's own configuration, and starts these itself.
  ["lfs.*.clean", "cat"],
  ["lfs.*.path", "true"],
  ["lfs.*.smudge", "cat"],
  ["log.showsignature", "false"],
  ["merge.*.driver", "git merge-file --marker-size=%L %A %O %B"],
  ["mergetool.*.cmd", "true"],
  ["mergetool.*.path", "true"],
  ["pager", "cat"],
  ["protocol.allow", "user"],
  ["protocol.*.allow", "user"],
  ["sequence.editor", "true"],
  ["submodule.*.update", "checkout"],
  ["tar.*.command", "cat"],
  ["trailer.*.cmd", "true"],
  ["trailer.*.command", "true"],
  ["uploadpack.packobjectshook", ""],
]);

/** Git uses the first value of these keys, or all values, so another setting has to disable them. */
const stoppedBy: ReadonlyMap<string, GitSetting> = new Map([
  ["remote.*.uploadpack", { key: "protocol.ssh.allow", value: "never" }],
  ["remote.*.receivepack", { key: "protocol.ssh.allow", value: "never" }],
  ["gc.recentobjectshook", { key: "maintenance.auto", value: "false" }],
  // An empty helper resets the list of helpers.
  ["credential.helper", { key: "credential.helper", value: "" }],
  ["credential.*.helper", { key: "credential.helper", value: "" }],
]);

/** Returns the overrides that keep the repository's own settings from making git run a program. */
export function harmlessSettings(listed: readonly ListedSetting[]): readonly GitSetting[] {
  const trusted = listed.filter(({ scope }) => scope === "system" || scope === "global");
  const trustedValues = new Map(trusted.map(({ key, value }) => [key, value]));
  const replaced = new Map<string, string>();
  const stopping = new Set<GitSetting>();
  for (const setting of listed.filter(isFromRepository)) {
    const { key } = setting;
    const shape = shapeOf(key);
    const stop = stoppedBy.get(shape);
    const harmless =
      harmlessValues.get(key) ?? harmlessValues.get(shape) ?? harmlessValues.get(key.replace(/\..*/s, ""));
    if (stop) stopping.add(stop);
    else if (harmless !== undefined && !namesNoProgram(setting, harmless)) {
      replaced.set(key, trustedValues.get(key) ?? harmless);
    }
  }
  const dropsHelpers = [...stopping].some(isCredentialHelper);
  return [
    ...[...replaced].map(([key, value]) => ({ key, value })),
    ...stopping,
    ...(dropsHelpers ? trusted.filter(isCredentialHelper) : []),
  ];
}

function namesNoProgram({ key, value }: GitSetting, harmless: string): boolean {
  if (value === harmless || (harmless === "false" && /^(?:no|off|0)$/i.test(value))) return true;
  if (key === "core.pager") return value === "";
  // These can also just be switched on or off.
  if (key === "core.fsmonitor" || key.startsWith("pager."))
    return /^(?:true|false|yes|no|on|off|[01])?$/i.test(value);
  const shape = shapeOf(key);
  if (shape === "submodule.*.update") return !value.startsWith("!");
  // The usual way to keep one's own version of a file.
  if (shape === "merge.*.driver") return value === "true";
  // `git lfs install --local` writes these.
  return /^filter\./.test(shape) && /^git-lfs (clean|smudge|filter-process)( --skip)?( -- %f)?$/.test(value);
}

const isCredentialHelper = ({ key }: GitSetting) => /^credential\.(.*\.)?helper$/s.test(key);

/** "filter.Any.name.clean" is a "filter.*.clean": only the subsection may hold points. */
const shapeOf = (key: string) => key.replace(/^([^.]*)\..*(\.[^.]*)$/s, "$1.*$2");
