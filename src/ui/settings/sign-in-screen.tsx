/*
 * Draws the screen for signing in through the browser, with an API key, or by switching to a saved
 * connection. Its parts share the store of one connection form: they select from its state and
 * call its methods, and hardly keep any state themselves. While a browser sign-in is pending, the
 * waiting view replaces the sign-in buttons and the saved connections are hidden. Once saving
 * reaches "saved", only the heading and the success message remain.
 */
import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import type { PublicProfile } from "../../shared/settings/public-settings.ts";
import { BrandMark } from "../base/controls/brand-mark.tsx";
import { Button } from "../base/controls/button.tsx";
import { Notice } from "../base/controls/notice.tsx";
import { OneLine } from "../base/controls/one-line.tsx";
import { Spinner } from "../base/controls/spinner.tsx";
import { TextField } from "../base/controls/text-field.tsx";
import { hostOf } from "../base/format/host-of.ts";
import { useLocale } from "../base/state/locale.tsx";
import { useStore } from "../base/state/store.ts";
import type { ConnectionForm } from "./connection-form.ts";
import styles from "./sign-in-screen.module.css";

export interface SignInScreenProps {
  readonly titleId: string;
  readonly form: ConnectionForm;
  readonly profiles: readonly PublicProfile[];
}

/** Greets a person who is not connected, and lets them sign in. */
export function SignInScreen({ titleId, form, profiles }: SignInScreenProps) {
  const { t } = useLocale();
  const { saving, message, waitingFor } = useStore(form.store, (state) => state);
  // A profile without a key could not connect, so it is not offered; with none left the whole list
  // is omitted.
  const usable = profiles.filter(({ hasKey }) => hasKey);
  return (
    <form
      className={styles.screen}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void form.verifyAndSave();
      }}
    >
      <div className={styles.head}>
        <BrandMark size={34} />
        <h2 id={titleId}>{t("settings.signIn.title")}</h2>
        {saving !== "saved" && <p>{t("settings.signIn.subtitle")}</p>}
      </div>
      {saving === "saved" ? (
        <Notice tone="ok">{message}</Notice>
      ) : (
        <>
          {waitingFor ? <Waiting form={form} isSignUp={waitingFor === "signup"} /> : <Ways form={form} />}
          {saving === "error" && <Notice tone="error">{message}</Notice>}
          {!waitingFor && usable.length > 0 && <SavedConnections form={form} profiles={usable} />}
          <MoreOptions form={form} />
        </>
      )}
    </form>
  );
}

function Ways({ form }: Pick<SignInScreenProps, "form">) {
  const { t } = useLocale();
  // The selector returns a boolean, so typing a key does not render these buttons again.
  const isSaving = useStore(form.store, ({ saving }) => saving === "saving");
  const gatewayUrl = useStore(form.store, (state) => state.gatewayUrl);
  const isSignUpOffered = useSignUpOffer(gatewayUrl);
  return (
    <div ref={takeLostFocus} className={styles.ways}>
      <Button look="primary" data-autofocus="" disabled={isSaving} onClick={() => void form.signIn(false)}>
        {t("settings.signIn.signIn")}
      </Button>
      {isSignUpOffered && (
        <Button disabled={isSaving} onClick={() => void form.signIn(true)}>
          {t("settings.signIn.signUp")}
        </Button>
      )}
      <p className={styles.hint}>{t("settings.signIn.privacy")}</p>
    </div>
  );
}

/** The way back for a person who switched to a connection without a key. */
function SavedConnections({ form, profiles }: Omit<SignInScreenProps, "titleId">) {
  const { t } = useLocale();
  const isSaving = useStore(form.store, ({ saving }) => saving === "saving");
  const headingId = useId();
  return (
    <section aria-labelledby={headingId} className={styles.saved}>
      <h3 id={headingId}>{t("settings.connection.profiles.title")}</h3>
      {profiles.map(({ id, name, gatewayUrl }) => (
        <Button key={id} disabled={isSaving} onClick={() => void form.switchTo(id)}>
          <OneLine kind="name">{name}</OneLine> <small>{hostOf(gatewayUrl)}</small>
        </Button>
      ))}
    </section>
  );
}

/**
 * Opening the browser again repeats signIn with the same flag, so a person who was signing up is
 * not sent to the sign-in instead.
 */
function Waiting({ form, isSignUp }: Pick<SignInScreenProps, "form"> & { readonly isSignUp: boolean }) {
  const { t } = useLocale();
  return (
    <div ref={takeLostFocus} className={styles.ways}>
      <div role="status" className={styles.waiting}>
        <Spinner size={16} />
        <span>{t(isSignUp ? "settings.signIn.waitingSignUp" : "settings.signIn.waiting")}</span>
      </div>
      <p className={styles.hint}>{t("settings.connection.browser.waitingHint")}</p>
      <div className={styles.pair}>
        <Button onClick={() => void form.signIn(isSignUp)}>{t("settings.signIn.reopen")}</Button>
        <Button onClick={form.cancelSignIn}>{t("settings.connection.browser.cancel")}</Button>
      </div>
    </div>
  );
}

/** The pressed button was unmounted with the previous content, so the focus is lost. */
function takeLostFocus(element: HTMLElement | null): void {
  // Used as a ref, this runs when the container is mounted, and with null when it goes. Being one
  // function outside the components, it is not called again on each render. It acts only when the
  // body has the focus, so it takes none away from a field in use.
  if (document.activeElement === document.body) element?.querySelector("button")?.focus();
}

function MoreOptions({ form }: Pick<SignInScreenProps, "form">) {
  const { t } = useLocale();
  // Closing the options unmounts the key fields. The address and the key survive in the form's
  // store, but the choice to show the key does not, so it is hidden again on reopening.
  const [isOpen, setIsOpen] = useState(false);
  const gatewayUrl = useStore(form.store, (state) => state.gatewayUrl);
  return (
    <div className={styles.more}>
      <Button look="link" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        {t(isOpen ? "settings.signIn.lessOptions" : "settings.signIn.moreOptions")}
      </Button>
      {isOpen ? (
        <KeyFields form={form} />
      ) : (
        <p className={styles.hint}>{t("settings.signIn.serverLine", { host: hostOf(gatewayUrl) })}</p>
      )}
    </div>
  );
}

function KeyFields({ form }: Pick<SignInScreenProps, "form">) {
  const { t } = useLocale();
  const { gatewayUrl, apiKey, saving, waitingFor } = useStore(form.store, (state) => state);
  const [isKeyShown, setIsKeyShown] = useState(false);
  const isSaving = saving === "saving";
  // A pending browser sign-in locks the fields too, so the address and key cannot be edited under
  // it.
  const isBusy = isSaving || waitingFor !== null;
  const keyField = useRef<HTMLInputElement>(null);
  // The fields are disabled while a key is tested, which drops the focus to the body.
  useEffect(() => {
    // The focus goes to the key only if it was really lost; a person who has moved on to another
    // control stays there.
    if (saving === "error" && document.activeElement === document.body) keyField.current?.focus();
  }, [saving]);
  return (
    <div className={styles.fields}>
      <Field label={t("settings.signIn.server")}>
        {(id) => (
          <TextField
            id={id}
            value={gatewayUrl}
            dir="ltr"
            placeholder={t("settings.connection.gateway.placeholder")}
            spellCheck={false}
            disabled={isBusy}
            onChange={(event) => form.edit({ gatewayUrl: event.currentTarget.value })}
          />
        )}
      </Field>
      <Field label={t("settings.signIn.apiKeyLabel")} hint={t("settings.signIn.apiKeyHint")}>
        {(id) => (
          <div className={styles.key}>
            <TextField
              ref={keyField}
              id={id}
              type={isKeyShown ? "text" : "password"}
              value={apiKey}
              dir="ltr"
              placeholder={t("settings.connection.apiKey.placeholderEmpty")}
              spellCheck={false}
              autoComplete="off"
              disabled={isBusy}
              onChange={(event) => form.edit({ apiKey: event.currentTarget.value })}
            />
            <Button aria-pressed={isKeyShown} onClick={() => setIsKeyShown(!isKeyShown)}>
              {t(isKeyShown ? "settings.connection.apiKey.hide" : "settings.connection.apiKey.show")}
            </Button>
          </div>
        )}
      </Field>
      <Button type="submit" isBusy={isSaving} disabled={isBusy || apiKey.trim() === ""}>
        {t(isSaving ? "settings.connection.actions.verifying" : "settings.signIn.connectWithKey")}
      </Button>
    </div>
  );
}

interface FieldProps {
  readonly label: string;
  readonly hint?: string;
  /**
   * A function, so that the caller can put the generated id on its own input and the label points
   * to it, even when that input sits inside other elements.
   */
  readonly children: (id: string) => ReactNode;
}

function Field({ label, hint, children }: FieldProps) {
  const id = useId();
  return (
    <div className={styles.field}>
      <label htmlFor={id}>{label}</label>
      {children(id)}
      {hint && <p className={styles.hint}>{hint}</p>}
    </div>
  );
}

/**
 * Each change of the address restarts this wait, so three letters typed 100 ms apart lead to one
 * question, 400 ms after the last.
 */
const typingPauseMs = 400;

/** Whether this gateway allows sign-up. It is offered until the gateway says otherwise. */
function useSignUpOffer(gatewayUrl: string): boolean {
  // Null means not answered yet. A new address does not reset it, so the previous answer holds
  // until the next arrives.
  const [isOpen, setIsOpen] = useState<boolean | null>(null);
  useEffect(() => {
    let isCurrent = true;
    const timer = setTimeout(async () => {
      // A failed request becomes undefined, which leaves the last answer as it was.
      const answer = await window.orvane.signUpAvailable(gatewayUrl).catch(() => undefined);
      if (isCurrent && answer !== undefined) setIsOpen(answer);
    }, typingPauseMs);
    return () => {
      // Clearing the timer cannot stop a request already sent. The flag makes a late answer for
      // the old address be ignored, so it cannot overwrite the one for the new address.
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [gatewayUrl]);
  // Both null and true count as offered.
  return isOpen !== false;
}
