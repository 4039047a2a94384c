/*
 * Shows the signed-in person's initial, name and a second line, with a button to the account's web
 * page. What can be shown is worked out from the settings by `describePerson`.
 */
import { describePerson } from "../../base/format/describe-person.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useEdits } from "../settings-context.ts";
import { WebButton } from "../web-button.tsx";
import styles from "./account.module.css";

/** Who is signed in. */
export function AccountCard() {
  const { t } = useLocale();
  const settings = useEdits((state) => state.settings);
  const { name, email, host, initial } = describePerson(settings);
  // An email equal to the name gives way to the host. If the host equals the name too, the markup
  // below leaves the second line out.
  const secondLine = email && email !== name ? email : host;
  return (
    <div className={styles.person}>
      <span aria-hidden="true" className={styles.avatar}>
        {initial}
      </span>
      <div className={styles.names}>
        <strong>{name}</strong>
        {secondLine !== name && <span>{secondLine}</span>}
      </div>
      <WebButton path="/dashboard/settings">{t("wb.account.manage")}</WebButton>
    </div>
  );
}
