/*
 * Draws the account button with its menu and the question before signing out. Settings, account
 * and connection state come from the workbench store, and `describeAccount` turns them into the
 * texts of the button and the menu header. The menu's position and the time of its last closing
 * are local, while the sign-out question lives in the store. Confirming that question signs out
 * and then passes the returned settings to the startup code, which changes the connection.
 */
import { useRef, useState } from "react";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { type ContextMenuItem, ContextMenuPopup } from "../../base/controls/context-menu.tsx";
import {
  GaugeIcon,
  GearIcon,
  KeyboardIcon,
  ShieldIcon,
  SparkIcon,
  WalletIcon,
} from "../../base/controls/icons.tsx";
import { Dot } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { isConnected } from "../workbench/derived.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./account-menu.module.css";
import { type AccountDescription, describeAccount } from "./describe-account.ts";

/** A press on the button has just closed the menu from outside, and must not open it again. */
const reopenMs = 250;
/**
 * Distance in pixels between the top of the button and the menu above it.
 */
const menuGap = 8;

/** At the foot of the sidebar: who is signed in, and everything about that. */
export function AccountMenu() {
  const { t, dir } = useLocale();
  const settings = useWorkbenchState((state) => state.settings);
  const account = useWorkbenchState((state) => state.account);
  const connected = useWorkbenchState(isConnected);
  const button = useRef<HTMLButtonElement>(null);
  // Minus infinity lets the first press through, as the time since then is larger than any limit.
  const closedAt = useRef(Number.NEGATIVE_INFINITY);
  // Doubles as the open flag: undefined means that the menu is closed.
  const [place, setPlace] = useState<{ readonly x: number; readonly y: number }>();
  const [isSigningOut, setIsSigningOut] = useSignOutQuestion();
  const items = useAccountItems(() => setIsSigningOut(true));
  // Has to stay below the hooks, which React needs in the same order on every render.
  if (!settings) return null;

  const about = describeAccount(settings, account);
  // A missing connection goes before everything else, then comes the plan. The email is used only
  // if it differs from the name on the first line; otherwise the host takes its place, so that the
  // same text does not appear twice.
  const secondLine = () => {
    if (!connected) return t("wb.sidebar.noConnection");
    if (about.plan) return about.plan;
    return about.email && about.email !== about.name ? about.email : about.host;
  };

  const toggle = () => {
    const rect = button.current?.getBoundingClientRect();
    // If the menu closed at 1000 ms, a click at 1080 ms is 80 ms later and leaves it closed, while
    // one at 1400 ms opens it.
    if (rect && performance.now() - closedAt.current > reopenMs) {
      // The anchor is the button's left edge, or its right edge in a right-to-left language, and
      // must match `align` on the popup.
      setPlace({ x: dir === "ltr" ? rect.left : rect.right, y: rect.top - menuGap });
    }
  };
  const close = () => {
    closedAt.current = performance.now();
    setPlace(undefined);
  };

  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.account}
        aria-haspopup="menu"
        aria-expanded={place !== undefined}
        aria-label={t("wb.account.menuAria", { account: `${about.name} ${secondLine()}`.trim() })}
        onClick={toggle}
      >
        <span className={styles.avatar} data-initial={about.initial} />
        <span className={styles.texts}>
          <strong>{about.name}</strong> <span>{secondLine()}</span>
        </span>
        <Dot
          state={connected ? "on" : "off"}
          label={t(connected ? "wb.sidebar.connectedToGateway" : "wb.sidebar.noConnection")}
        />
      </button>
      {place && (
        <ContextMenuPopup
          {...place}
          align={dir === "ltr" ? "left" : "right"}
          anchor="above"
          label={t("wb.account.menuLabel")}
          header={<MenuHeader {...about} />}
          items={items}
          onClose={close}
        />
      )}
      {isSigningOut && (
        <SignOutQuestion account={about.email ?? about.host} onClose={() => setIsSigningOut(false)} />
      )}
    </>
  );
}

/**
 * Prefers the email to the name, unlike the button. An empty plan falls back to the host just as a
 * missing one does.
 */
function MenuHeader({ initial, email, name, plan, host }: AccountDescription) {
  return (
    <span className={styles.header}>
      <span className={styles.largeAvatar}>{initial}</span>
      <span className={styles.texts}>
        <strong>{email ?? name}</strong>
        <span>{plan || host}</span>
      </span>
    </span>
  );
}

/**
 * Builds the entries from the settings and the account. Usage needs a key and a loaded account
 * that is not an administrator's; the plan entry is left out for administrators only, so it also
 * shows while the account is not loaded. What `signOut` does is up to the caller, which opens the
 * question first.
 */
function useAccountItems(signOut: () => void): readonly ContextMenuItem[] {
  const { t } = useLocale();
  const { openSettings, shortcutLabel } = useWorkbench();
  const settings = useWorkbenchState((state) => state.settings);
  const account = useWorkbenchState((state) => state.account);
  if (!settings) return [];
  const { left } = describeAccount(settings, account);
  const isAdmin = account?.isAdmin === true;
  const shortcut = shortcutLabel("open-settings");
  /** In the person's browser. */
  const page = (path: string) => ({
    hint: "↗",
    // Trailing slashes are cut because each path starts with one: an address ending in "//" and
    // "/support" join with a single slash.
    onSelect: () => window.open(`${settings.gatewayUrl.replace(/\/+$/, "")}${path}`, "_blank", "noreferrer"),
  });
  return [
    {
      label: t("wb.account.settings"),
      icon: <GearIcon size={14} />,
      ...(shortcut && { hint: shortcut }),
      // Wrapped in a function so that no argument of `onSelect` is taken for a settings section.
      onSelect: () => openSettings(),
    },
    ...(settings.hasKey && account && !isAdmin
      ? [
          {
            label: t("wb.account.usage"),
            icon: <GaugeIcon size={14} />,
            ...(left && { hint: t("wb.account.usageLeft", { percent: left }) }),
            onSelect: () => openSettings("usage"),
          },
        ]
      : []),

    {
      label: t("wb.account.shortcuts"),
      icon: <KeyboardIcon size={14} />,
      onSelect: () => openSettings("shortcuts"),
    },
    { kind: "separator" },
    { label: t("wb.account.manage"), icon: <ShieldIcon size={14} />, ...page("/dashboard/settings") },
    ...(isAdmin
      ? []
      : [
          {
            label: t(left ? "settings.account.plan.manage" : "wb.account.upgrade"),
            icon: <SparkIcon size={14} />,
            ...page("/dashboard/plans"),
          },
        ]),
    { label: t("wb.account.billing"), icon: <WalletIcon size={14} />, ...page("/dashboard/balance") },
    { label: t("wb.account.help"), ...page("/support") },
    { kind: "separator" },
    { label: t("wb.account.signOut"), danger: true, onSelect: signOut },
  ];
}

/** Also opens when the application's menu asks for it. */
function useSignOutQuestion() {
  // Returns the same pair as `useState`, but backed by the shared store, which lets code outside
  // this component open the question.
  const { store } = useWorkbench();
  const isOpen = useWorkbenchState((state) => state.signOutQuestion);
  return [isOpen, (signOutQuestion: boolean) => store.set({ signOutQuestion })] as const;
}

/**
 * Looked up by the `revoke` value in the answer to a sign-out, so there must be an entry for each
 * value it can have. All of them belong to a sign-out that was answered; a rejected call ends in
 * the `catch` instead.
 */
const outcomes = {
  revoked: { tone: "ok", text: "wb.account.signedOut" },
  kept: { tone: "warn", text: "wb.account.keyKept" },
  failed: { tone: "warn", text: "wb.account.revokeFailed" },
} as const;

function SignOutQuestion({ account, onClose }: { readonly account: string; onClose(): void }) {
  const { t } = useLocale();
  const { orvane, startup, toast } = useWorkbench();
  const signOut = async () => {
    try {
      const { settings, revoke } = await orvane.signOut();
      // The dialog closes and the outcome is announced before the connection changes, so neither
      // has to wait for that.
      onClose();
      toast(outcomes[revoke].tone, t(outcomes[revoke].text));
      await startup.changeConnection(settings);
    } catch {
      // When `signOut` itself rejects, `onClose` has not run, so the question is still open in the
      // store.
      toast("error", t("wb.account.signOutFailed"));
    }
  };
  return (
    <ConfirmDialog
      danger
      title={t("wb.account.signOutTitle")}
      body={<p>{t("wb.account.signOutBody", { account })}</p>}
      confirmLabel={t("wb.account.signOut")}
      onConfirm={signOut}
      onCancel={onClose}
    />
  );
}
