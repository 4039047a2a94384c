import type { IpcFailure } from "../../bridge/ipc-result.ts";
import type { Orvane } from "../../bridge/orvane.ts";
import type { ConnectionTest } from "../../shared/account/connection.ts";
import { errorMessage } from "../../shared/errors.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { translate } from "../../shared/texts/translate.ts";
import { createStore, type Store } from "../base/state/store.ts";

export interface ConnectionState {
  /** As typed. */
  readonly gatewayUrl: string;
  readonly apiKey: string;
  readonly saving: "idle" | "saving" | "saved" | "error";
  /** The outcome of the last attempt to connect, success or failure. */
  readonly message: string;
  /** The step that is pending in the browser. */
  readonly waitingFor: "signin" | "signup" | null;
  readonly test: TestState;
  /** An administrator has unfolded the rows about the server. */
  readonly isAdvancedOpen: boolean;
}

type TestState =
  | { readonly kind: "idle" }
  | { readonly kind: "testing" }
  | { readonly kind: "ok"; readonly report: ConnectionTest }
  | { readonly kind: "error"; readonly error: string };

export type ConnectionForm = ReturnType<typeof createConnectionForm>;

type Bridge = Pick<
  Orvane,
  "saveConnection" | "switchProfile" | "browserSignIn" | "cancelBrowserSignIn" | "testConnection"
>;

/**
 * The state and actions for connecting to a gateway: in the browser, or with an address and a key.
 * `onConnected` is called for each new connection, even after the dialog has closed, with a warning when the
 * key is held in memory only.
 */
export function createConnectionForm(
  initial: PublicSettings,
  orvane: Bridge,
  onConnected: (settings: PublicSettings, warning: string | undefined) => void,
) {
  const fresh = (gatewayUrl: string): ConnectionState => ({
    gatewayUrl,
    apiKey: "",
    saving: "idle",
    message: "",
    waitingFor: null,
    test: { kind: "idle" },
    isAdvancedOpen: false,
  });
  const store: Store<ConnectionState> = createStore(fresh(initial.gatewayUrl));
  /** Only the latest attempt in the browser is waited for. */
  let attempt = 0;

  const typed = () => {
    const { gatewayUrl, apiKey } = store.get();
    return { gatewayUrl, ...(apiKey !== "" && { apiKey }) };
  };
  const succeed = (settings: PublicSettings, message: string, warning: string | undefined) => {
    store.set({ apiKey: "", saving: "saved", message: warning ?? message, test: { kind: "idle" } });
    onConnected(settings, warning);
  };
  const fail = (message: string) => store.set({ saving: "error", message });

  return {
    store,

    edit(fields: Partial<Pick<ConnectionState, "gatewayUrl" | "apiKey">>) {
      store.set({ ...fields, test: { kind: "idle" } });
    },

    toggleAdvanced: () => store.set(({ isAdvancedOpen }) => ({ isAdvancedOpen: !isAdvancedOpen })),

    /** Forgets what was typed. */
    reset({ gatewayUrl }: PublicSettings) {
      store.set(({ waitingFor, isAdvancedOpen }) => ({ ...fresh(gatewayUrl), waitingFor, isAdvancedOpen }));
    },

    async verifyAndSave() {
      if (store.get().saving === "saving") return;
      store.set({ saving: "saving", message: "" });
      const answer = await orvane.saveConnection(typed()).catch(() => undefined);
      if (!answer?.ok) return fail(answer?.error || translate("settings.connection.verifyFailed"));
      succeed(answer.settings, translate("settings.connection.verifiedAndSaved"), answer.error);
    },

    /** Connects with a saved address and key. */
    async switchTo(profileId: string) {
      store.set({ saving: "saving", message: "" });
      const answer = await orvane.switchProfile(profileId).catch(toFailure);
      if (!answer.ok) return fail(answer.error);
      succeed(answer.settings, translate("settings.connection.profiles.switchedToast"), answer.warning);
    },

    async signIn(isSignUp: boolean) {
      const own = ++attempt;
      store.set({ waitingFor: isSignUp ? "signup" : "signin", saving: "idle", message: "" });
      const { gatewayUrl } = store.get();
      const answer = await orvane.browserSignIn({ gatewayUrl, signup: isSignUp }).catch(toFailure);
      if (own === attempt) store.set({ waitingFor: null });
      if (answer.ok) {
        // The connection was stored before any cancellation arrived, so it has to be shown.
        const { email } = answer.account;
        const account = email ? ` — ${email}` : "";
        const message = translate("settings.connection.browser.success", { account });
        succeed(answer.settings, message, answer.warning);
      } else if (own === attempt) {
        fail(answer.error);
      }
    },

    cancelSignIn() {
      attempt++;
      store.set({ waitingFor: null });
      void orvane.cancelBrowserSignIn();
    },

    async test() {
      const testing: TestState = { kind: "testing" };
      store.set({ test: testing });
      const answer = await orvane.testConnection(typed()).catch(toFailure);
      // What was typed meanwhile has not been tested.
      if (store.get().test !== testing) return;
      store.set({
        test: answer.ok ? { kind: "ok", report: answer } : { kind: "error", error: answer.error },
      });
    },
  };
}

/** Whether something was typed that is not saved. */
export const hasConnectionChanges = (
  { gatewayUrl, apiKey }: Pick<ConnectionState, "gatewayUrl" | "apiKey">,
  settings: Pick<PublicSettings, "gatewayUrl">,
): boolean => apiKey !== "" || withoutSlashes(gatewayUrl) !== withoutSlashes(settings.gatewayUrl);

const toFailure = (error: unknown): IpcFailure => ({
  ok: false,
  error: errorMessage(error),
});

const withoutSlashes = (address: string): string => address.trim().replace(/\/+$/, "");
