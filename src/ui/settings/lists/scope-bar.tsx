/*
 * Lets a page show either the global items or those of one project. The hook holds the chosen path
 * and the bar draws the dropdown that changes it; the hook's pair of path and setter has the types
 * of the bar's `projectPath` and `onChange`. Both read the `projects` setting, so the choices and
 * the validity of the chosen path follow the same list.
 */
import { type ReactNode, useState } from "react";
import type { DropdownOption } from "../../base/controls/dropdown.tsx";
import { FolderIcon, GlobeIcon } from "../../base/controls/icons.tsx";
import { useSetting } from "../settings-context.ts";
import { Choice } from "./choice-field.tsx";
import { ButtonRow } from "./list-page.tsx";
import styles from "./scope-bar.module.css";

/** The project whose items a page lists; undefined stands for the global ones. */
export function useProjectScope(start: "global" | "first-project") {
  const projects = useSetting("projects");
  // `start` counts only in the first render. With "first-project" and no projects the path is
  // undefined, so the page starts with the global items.
  const [chosen, setChosen] = useState(start === "global" ? undefined : projects[0]?.path);
  // The path is looked up again in every render: once its project has left the setting, the result
  // is undefined and the page falls back to the global items.
  return [projects.find(({ path }) => path === chosen)?.path, setChosen] as const;
}

export interface ScopeBarProps {
  readonly label: string;
  readonly projectPath: string | undefined;
  onChange(projectPath: string | undefined): void;
  /**
   * The bar supplies this option's `value` itself.
   */
  readonly globalOption: Omit<DropdownOption, "value">;
  projectLabel(name: string): string;
  /** The page's buttons. */
  readonly children: ReactNode;
}

/** The line above a list of global and project items: whose items are shown, and the buttons. */
export function ScopeBar({
  label,
  projectPath,
  onChange,
  globalOption,
  projectLabel,
  children,
}: ScopeBarProps) {
  const projects = useSetting("projects");
  return (
    <div className={styles.bar}>
      <div className={styles.scope}>
        <Choice
          label={label}
          icon={projectPath ? <FolderIcon size={14} /> : <GlobeIcon size={14} />}
          value={projectPath ?? ""}
          options={[
            { value: "", ...globalOption },
            ...projects.map(({ path, name }) => ({ value: path, label: projectLabel(name), hint: path })),
          ]}
          onChange={(value) => onChange(value || undefined)}
        />
      </div>
      <ButtonRow>{children}</ButtonRow>
    </div>
  );
}
