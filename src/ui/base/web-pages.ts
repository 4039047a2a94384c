import { currentLocale } from "../../shared/texts/translate.ts";

const dashboardPaths = {
  balance: "/dashboard/balance",
  "api-keys": "/dashboard/api-keys",
  plans: "/dashboard/plans",
  usage: "/dashboard/usage",
  docs: "/docs",
} as const;

/** Opens a page of the gateway in the person's browser. */
export function openGatewayPage(gatewayUrl: string, path: string): void {
  // The window itself opens no further windows: it hands web addresses to the browser.
  window.open(gatewayUrl.replace(/\/+$/, "") + path, "_blank", "noreferrer");
}

/** The same for the pages that exist in every language. */
export async function openDashboardPage(page: keyof typeof dashboardPaths): Promise<void> {
  const { gatewayUrl } = await window.orvane.getSettings();
  const locale = currentLocale();
  openGatewayPage(gatewayUrl, `${locale === "en" ? "" : `/${locale}`}${dashboardPaths[page]}`);
}
