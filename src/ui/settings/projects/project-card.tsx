/*
 * Shows one project as a card: a head with its name and location, then its instructions,
 * environment and lint loop. The three blocks receive the whole project and do their own editing.
 */
import type { ProjectEntry } from "../../../shared/projects/project.ts";
import { FolderIcon, ServerIcon } from "../../base/controls/icons.tsx";
import { CardCode } from "../lists/card-list.tsx";
import { useSetting } from "../settings-context.ts";
import { ProjectEnvironment } from "./project-environment.tsx";
import { ProjectInstructions } from "./project-instructions.tsx";
import { ProjectLintLoop } from "./project-lint-loop.tsx";
import styles from "./projects.module.css";

export function ProjectCard({ project }: { readonly project: ProjectEntry }) {
  const { name, path, remote } = project;
  // A local project has no connection id to match. If a remote project's connection is no longer
  // in the list, the card falls back to the plain path; otherwise host "build" and remote path
  // "/srv/app" give "build:/srv/app".
  const server = useSetting("sshConnections").find(({ id }) => id === remote?.connectionId);
  return (
    <section aria-label={name} className={styles.card}>
      <div className={styles.head}>
        {remote ? <ServerIcon size={16} /> : <FolderIcon size={16} />}
        <div>
          <h4>{name}</h4>
          <CardCode>{remote && server ? `${server.host}:${remote.path}` : path}</CardCode>
        </div>
      </div>
      <ProjectInstructions project={project} />
      <ProjectEnvironment project={project} />
      <ProjectLintLoop project={project} />
    </section>
  );
}
