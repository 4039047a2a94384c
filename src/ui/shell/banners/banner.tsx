import { Fragment, type ReactNode } from "react";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { CloseIcon } from "../../base/controls/icons.tsx";
import { Link } from "../../base/controls/link.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import styles from "./banner.module.css";

/** Something to do at once, or a page that opens in the person's browser. */
export type BannerAction = { readonly label: string } & ({ run(): unknown } | { readonly address: string });

export interface BannerProps {
  readonly tone?: "neutral" | "warning" | "danger";
  /** An alert is read aloud at once, a status when nothing else is; a region can be found by its label. */
  readonly role?: "alert" | "status" | "region";
  readonly label?: string;
  readonly icon?: ReactNode;
  readonly actions?: readonly BannerAction[];
  /** In place of links, for what has weight or takes time. */
  readonly buttons?: ReactNode;
  /** A colour for a stronger lower edge. */
  readonly accent?: string | null;
  readonly dismiss?: { readonly label: string; run(): void };
  readonly children: ReactNode;
}

/** A strip above the workspace, for as long as something needs the person. */
export function Banner({
  tone = "neutral",
  role = "status",
  label,
  icon,
  actions = [],
  buttons,
  accent,
  dismiss,
  children,
}: BannerProps) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: each of these roles can have a name
    <div
      role={role}
      aria-label={label}
      className={joinClasses(styles.banner, styles[tone])}
      style={accent ? { borderBottom: `2px solid ${accent}` } : undefined}
    >
      {icon}
      <div className={styles.text}>{children}</div>
      {actions.length > 0 && (
        <div className={styles.actions}>
          {actions.map((action, index) => (
            <Fragment key={action.label}>
              {index > 0 && (
                <span className={styles.separator} aria-hidden="true">
                  ·
                </span>
              )}
              <ActionLink {...action} />
            </Fragment>
          ))}
        </div>
      )}
      {buttons}
      {dismiss && (
        <IconButton isSmall label={dismiss.label} onClick={dismiss.run}>
          <CloseIcon size={12} />
        </IconButton>
      )}
    </div>
  );
}

function ActionLink(action: BannerAction) {
  if ("address" in action) {
    return (
      <Link
        title={action.address}
        className={styles.link}
        onOpen={() => void window.orvane.openTarget(action.address)}
      >
        {action.label}
      </Link>
    );
  }
  return (
    <Button look="link" onClick={action.run}>
      {action.label}
    </Button>
  );
}
