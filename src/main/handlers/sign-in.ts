import type { Handlers } from "../../bridge/operations.ts";
import { currentLocale, translate } from "../../shared/texts/translate.ts";
import { networkOptions } from "../core/gateway/ask-gateway.ts";
import { fetchModels } from "../core/gateway/fetch-models.ts";
import type { GatewayModels } from "../core/gateway/gateway-models.ts";
import type { BrowserSignIn } from "../core/sign-in/browser-sign-in.ts";
import { isSignUpOpen } from "../core/sign-in/is-sign-up-open.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import { readGatewayUrl } from "./support/gateway-address.ts";

export interface SignInServices {
  readonly settings: SettingsStore;
  readonly models: GatewayModels;
  readonly signIn: BrowserSignIn;
}

export const signInHandlers = ({ settings, models, signIn }: SignInServices): Handlers<"signIn"> => ({
  async browserSignIn({ gatewayUrl: given, signup }) {
    const gatewayUrl = readGatewayUrl(given);
    return signIn.run(
      { gatewayUrl, locale: currentLocale(), isSignUp: signup === true },
      ({ apiKey }) => fetchModels({ gatewayUrl, apiKey }, networkOptions(settings.prefs())),
      async ({ apiKey, account }, listed) => {
        models.replace(listed);
        const isStored = await settings.setConnection(gatewayUrl, apiKey, account);
        return {
          settings: await settings.publicSettings(),
          account,
          ...(!isStored && { warning: translate("core.main.warnings.keyMemoryOnly") }),
        };
      },
    );
  },

  cancelBrowserSignIn: () => signIn.cancel(),
  signUpAvailable: isSignUpOpen,
});
