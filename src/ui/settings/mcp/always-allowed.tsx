/*
 * Lists the permanent grants for MCP tools as cards, each with a button that revokes it. The
 * grants are plain strings in the "mcpAlwaysAllow" setting, and each is parsed just for display.
 */
import { parseAlwaysAllowEntry } from "../../../shared/settings/mcp-names.ts";
import { Button } from "../../base/controls/button.tsx";
import { ShieldCheckIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { keepFocusNearby } from "../keep-focus-nearby.ts";
import { Card, CardList } from "../lists/card-list.tsx";
import { useSetting, useSettings } from "../settings-context.ts";

/** What the person has allowed permanently on approval cards. */
export function AlwaysAllowed() {
  const { t } = useLocale();
  const { save } = useSettings();
  const entries = useSetting("mcpAlwaysAllow");
  // Compares whole strings, so revoking removes every copy of a repeated entry. The list below
  // drops repeats too, because the entry serves as the React key.
  const revoke = (entry: string) =>
    void save("mcpAlwaysAllow", ({ mcpAlwaysAllow }) => ({
      mcpAlwaysAllow: mcpAlwaysAllow.filter((other) => other !== entry),
    }));

  return (
    <CardList label={t("settings.mcp.alwaysAllow.title")}>
      {[...new Set(entries)].map((entry) => {
        // An entry without a tool part, such as "fs", parses to the tool "*" and is shown as
        // covering all tools.
        const { projectPath, server, tool } = parseAlwaysAllowEntry(entry);
        return (
          <Card
            key={entry}
            icon={<ShieldCheckIcon size={15} />}
            title={server}
            badges={
              <span>
                {projectPath && `(${projectPath}) `}·{" "}
                {tool === "*" ? t("settings.mcp.alwaysAllow.allTools") : tool}
              </span>
            }
            actions={
              <Button isSmall onClick={() => keepFocusNearby(() => revoke(entry))}>
                {t("settings.mcp.alwaysAllow.revoke")}
              </Button>
            }
          />
        );
      })}
    </CardList>
  );
}
