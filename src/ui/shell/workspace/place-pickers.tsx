/*
 * Shows two pickers side by side, one for the environment a task runs in and one for its project
 * folder. They pass nothing to one another: both read the environment from the workbench state,
 * and a new value there changes the project options, the icon, the placeholder and what the footer
 * does. Choices of environment and project go through the choice object, whereas the worktree
 * switch and the dialogs are written straight to the store.
 */
import { useMemo } from "react";
import { type SshConnection, sshAddress } from "../../../shared/projects/ssh.ts";
import { Dropdown } from "../../base/controls/dropdown.tsx";
import { FolderIcon, PlusIcon, ServerIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { EnvironmentPicker } from "../../conversation/composer/environment-picker.tsx";
import { findProject } from "../workbench/derived.ts";
import { noFolderValue, projectOptions } from "../workbench/project-choice.ts";
import type { WorkbenchState } from "../workbench/state.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";

/** Where a new task runs, and in which folder. */
export function PlacePickers() {
  return (
    <>
      <TaskEnvironment />
      <ProjectPicker />
    </>
  );
}

const describeServer = (connection: SshConnection) => ({
  id: connection.id,
  name: connection.name,
  address: sshAddress(connection),
});

/**
 * Has three answers. Null means that nothing can be said, because there is no git information or
 * the selected project is marked missing; false covers a plain folder as well as a repository
 * without commits; true needs both a repository and a commit.
 */
function isGitReady(state: WorkbenchState): boolean | null {
  const { gitInfo, selectedProject } = state;
  if (!gitInfo || findProject(state, selectedProject)?.missing) return null;
  return gitInfo.isGitRepo && gitInfo.hasCommits;
}

function TaskEnvironment() {
  const { store, choice, openSettings } = useWorkbench();
  const environment = useWorkbenchState((state) => state.environment);
  const connections = useWorkbenchState((state) => state.settings?.sshConnections);
  const noFolder = useWorkbenchState((state) => state.noFolder);
  const worktree = useWorkbenchState((state) => state.worktree);
  const gitInfo = useWorkbenchState((state) => state.gitInfo);
  const path = useWorkbenchState((state) => state.selectedProject);
  const gitReady = useWorkbenchState(isGitReady);
  // The dialog is told whether a repository exists, since a repository without commits also counts
  // as not ready. The condition is repeated inside because TypeScript does not carry the check
  // made at onInitGit into this function.
  const askForGit = () => {
    if (path && gitInfo) store.set({ dialog: { kind: "git-init", path, isGitRepo: gitInfo.isGitRepo } });
  };
  return (
    <EnvironmentPicker
      environment={environment}
      servers={connections?.map(describeServer) ?? []}
      onEnvironment={choice.chooseEnvironment}
      onManageServers={() => openSettings("ssh")}
      canWorktree={!noFolder}
      worktree={worktree}
      onWorktree={(value) => store.set({ worktree: value })}
      gitReady={gitReady}
      onInitGit={path && gitInfo ? askForGit : undefined}
    />
  );
}

/** More projects than this are searched rather than read. */
const shortList = 5;

function ProjectPicker() {
  const { t } = useLocale();
  const { store, choice, projects } = useWorkbench();
  const settings = useWorkbenchState((state) => state.settings);
  const summaries = useWorkbenchState((state) => state.summaries);
  const environment = useWorkbenchState((state) => state.environment);
  // Takes precedence over selectedProject when the dropdown's value is worked out.
  const noFolder = useWorkbenchState((state) => state.noFolder);
  const selectedProject = useWorkbenchState((state) => state.selectedProject);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the options' labels follow the language
  const options = useMemo(
    () => projectOptions({ settings, summaries, environment }),
    [settings, summaries, environment, t],
  );
  const isLocal = environment === "local";
  // One entry of the local list is not counted as a project. Six local options are therefore five
  // projects and get no search, while six options on a server are six projects and do.
  const projectCount = options.length - (isLocal ? 1 : 0);
  const Icon = isLocal ? FolderIcon : ServerIcon;
  return (
    <Dropdown
      label={t("wb.common.project")}
      icon={<Icon size={14} />}
      direction="down"
      options={options}
      value={noFolder ? noFolderValue : (selectedProject ?? "")}
      searchable={projectCount > shortList}
      placeholder={isLocal ? undefined : t("wb.app.remoteFolderPlaceholder")}
      onChange={choice.choose}
      footer={{
        icon: <PlusIcon size={14} />,
        label: t(isLocal ? "wb.app.addFolderEllipsis" : "wb.app.addRemoteFolderEllipsis"),
        // Any environment other than "local" is itself the id of a connection, so it can be passed
        // on as connectionId.
        onSelect: () =>
          isLocal
            ? void projects.add()
            : store.set({ dialog: { kind: "remote-folder", connectionId: environment } }),
      }}
    />
  );
}
