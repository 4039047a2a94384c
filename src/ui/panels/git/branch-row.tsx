/*
 * Shows the current branch with a dropdown to switch it, and a button that opens a form for naming
 * a new one. Whether the form is open and what has been typed both live in the repository's store,
 * not in the components, so they outlast an unmount. The form writes each keystroke to that store
 * and checks the name on every render; submitting it calls the repository.
 */
import { useId } from "react";
import { isValidBranchName } from "../../../shared/projects/branch-name.ts";
import { IconButton } from "../../base/controls/button.tsx";
import { Dropdown } from "../../base/controls/dropdown.tsx";
import { BranchIcon, PlusIcon } from "../../base/controls/icons.tsx";
import { useReturnFocus } from "../../base/controls/return-focus.ts";
import { TextField } from "../../base/controls/text-field.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import details from "../details/details.module.css";
import { ActionButton, RefreshFolderButton } from "../details/folder-tab.tsx";
import styles from "./git.module.css";
import type { RepositoryProps } from "./repository.ts";

/**
 * With 6 names the dropdown is a plain list; from 7 on it can be searched.
 */
const mostBranchesWithoutSearch = 6;

export function BranchRow({ repository, status }: RepositoryProps) {
  const { t } = useLocale();
  const isNaming = useStore(repository.store, (state) => state.isNamingBranch);
  // With branch "main" and an empty list, names becomes ["main"], so the dropdown can still show
  // its value. Only with no current branch and no others does the text without a dropdown appear.
  const { branch, branches } = status;
  // Before its first commit the current branch is not in git's list.
  const names = branch && !branches.includes(branch) ? [branch, ...branches] : branches;
  return (
    <>
      <div className={joinClasses(details.row, styles.choiceRow)}>
        <div className={styles.choice}>
          {names.length > 0 ? (
            <Dropdown
              look="field"
              direction="down"
              label={t("panel.git.branchLabel")}
              placeholder={t("panel.git.selectBranch")}
              icon={<BranchIcon size={14} />}
              value={branch ?? ""}
              options={names.map((name) => ({ value: name, label: name }))}
              searchable={names.length > mostBranchesWithoutSearch}
              onChange={(name) => name !== branch && repository.switchBranch(name)}
            />
          ) : (
            <span className={details.row}>
              <BranchIcon size={14} />
              {t("panel.git.noBranch")}
            </span>
          )}
        </div>
        <IconButton
          label={t("panel.git.newBranch")}
          aria-expanded={isNaming}
          onClick={() => repository.store.set({ isNamingBranch: !isNaming })}
        >
          <PlusIcon size={15} />
        </IconButton>
        <RefreshFolderButton activity={repository.activity} />
      </div>
      {isNaming && <NewBranchForm repository={repository} />}
    </>
  );
}

/** The form comes back after a change of task too: then the focus stays where the person has put it. */
const focusWhenOpened = (field: HTMLInputElement | null) => {
  // React passes null when the field goes away, hence the optional chain. A click on the plus
  // button leaves the focus inside the same tab panel, so the field takes it; if the focus is
  // elsewhere, nothing moves. The function stands outside the component to keep its identity: a
  // new one on each render would be called again after every keystroke.
  if (field?.closest('[role="tabpanel"]')?.contains(document.activeElement)) field.focus();
};

function NewBranchForm({ repository }: Pick<RepositoryProps, "repository">) {
  const { t } = useLocale();
  const errorId = useId();
  const name = useStore(repository.store, (state) => state.branchName);
  const isValid = isValidBranchName(name);
  // An empty or blank name is invalid too and disables the button, but shows no error, as nothing
  // has been typed wrongly yet.
  const showsError = !isValid && name.trim() !== "";
  useReturnFocus();
  return (
    <>
      <form
        className={details.row}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page in place of the
          // app.
          event.preventDefault();
          void repository.createBranch();
        }}
      >
        <TextField
          ref={focusWhenOpened}
          isCode
          spellCheck={false}
          aria-label={t("panel.git.newBranchNameAria")}
          aria-invalid={showsError}
          aria-describedby={showsError ? errorId : undefined}
          placeholder={t("panel.git.newBranchPlaceholder")}
          value={name}
          onChange={({ target }) => repository.store.set({ branchName: target.value })}
          onKeyDown={({ key }) => key === "Escape" && repository.store.set({ isNamingBranch: false })}
        />
        <ActionButton
          activity={repository.activity}
          action="branch"
          type="submit"
          isSmall={false}
          disabled={!isValid}
        >
          {t("panel.git.create")}
        </ActionButton>
      </form>
      {showsError && (
        <p id={errorId} className={details.error}>
          {t("panel.git.invalidBranchName")}
        </p>
      )}
    </>
  );
}
