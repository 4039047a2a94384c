/*
 * Stacks up to three banners that depend on the organisation's policy: a block, an update, and an
 * announcement from the administrator. The block and the announcement come from the shared policy
 * state, and the setup page's address is derived once here for the block and update banners. Only
 * the announcement keeps a dismissal here, in stored text.
 */
import { useState } from "react";
import type { PolicyBlock } from "../../../shared/settings/policy.ts";
import { ShieldIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { usePolicy } from "../../base/state/policy.ts";
import { readStored, writeStored } from "../../base/state/stored-text.ts";
import { Banner } from "./banner.tsx";
import { UpdateBanner } from "./update-banner.tsx";

const dismissedKey = "orvane.policy.dismissedAnnouncement";
/** What the main process says of a policy file that nobody can read. */
const unreadableFile = "device-policy-unreadable";

/** What the person's organisation has stopped, and what its administrator wants to tell. */
export function PolicyBanners({ gatewayUrl }: { readonly gatewayUrl: string }) {
  const { t } = useLocale();
  const { block, announcement } = usePolicy();
  // One id is kept, that of the last dismissed announcement, so an announcement with a different
  // id shows again.
  const [dismissed, setDismissed] = useState(() => readStored(dismissedKey));
  // Slashes at the end are cut first, so a gateway address ending in "//" still gets a single
  // slash before "setup".
  const setupUrl = `${gatewayUrl.replace(/\/+$/, "")}/setup`;
  return (
    <>
      {block && <BlockBanner block={block} setupUrl={setupUrl} />}
      <UpdateBanner setupUrl={setupUrl} />
      {announcement && announcement.id !== dismissed && (
        <Banner
          tone={announcement.level === "warning" ? "warning" : "neutral"}
          actions={
            announcement.url ? [{ label: t("wb.policy.learnMore"), address: announcement.url }] : undefined
          }
          dismiss={{
            label: t("wb.policy.dismiss"),
            // The stored id counts for the next start, the state hides the banner now.
            run() {
              writeStored(dismissedKey, announcement.id);
              setDismissed(announcement.id);
            },
          }}
        >
          <strong>{t("wb.policy.fromAdmin")}</strong> {announcement.text}
        </Banner>
      )}
    </>
  );
}

/**
 * Gets no dismiss button, so it stays for as long as the policy has a block.
 */
function BlockBanner({ block, setupUrl }: { readonly block: PolicyBlock; readonly setupUrl: string }) {
  const { t } = useLocale();
  const isUpdate = block.kind === "update";
  // The message can be a code instead of text for people, so that is checked first. An empty
  // message falls back to the general text for the kind of block.
  const explain = () => {
    if (block.message === unreadableFile) return t("wb.policy.deviceUnreadable");
    return block.message || t(isUpdate ? "wb.policy.updateBody" : "wb.policy.stoppedBody");
  };
  return (
    <Banner
      tone="danger"
      role="alert"
      icon={<ShieldIcon size={14} />}
      actions={isUpdate ? [{ label: t("wb.policy.download"), address: setupUrl }] : undefined}
    >
      <strong>
        {isUpdate ? t("wb.policy.updateTitle", { version: block.version }) : t("wb.policy.stoppedTitle")}
      </strong>{" "}
      {explain()}
    </Banner>
  );
}
