/*
 * Shows a short hint about the shell with a link that unfolds more detail in the same paragraph;
 * the open state is local, so it starts folded on each mount.
 */
import { useState } from "react";
import { Button } from "../../base/controls/button.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { FinePrint } from "../lists/list-page.tsx";

export function ShellHint() {
  const { t } = useLocale();
  const [isExpanded, setIsExpanded] = useState(false);
  return (
    <FinePrint>
      {t("settings.terminal.shellHint.common")}{" "}
      <Button look="link" aria-expanded={isExpanded} onClick={() => setIsExpanded(!isExpanded)}>
        {t(`settings.terminal.shellHint.${isExpanded ? "hide" : "more"}`)}
      </Button>
      {isExpanded && ` ${t("settings.terminal.shellHint.detail")}`}
    </FinePrint>
  );
}
