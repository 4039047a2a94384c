/*
 * Shows one skill as a card with its state, origin, problems and a switch. Whether it is on comes
 * from the skill itself together with the list of disabled keys, which the switch changes.
 */
import type { SkillInfo } from "../../../shared/settings/skills.ts";
import { Dot, Pill, Tag } from "../../base/controls/marks.tsx";
import { Switch } from "../../base/controls/switch.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Card, CardCode, CardDetail } from "../lists/card-list.tsx";
import { CardProblem } from "../lists/card-parts.tsx";
import { useDisabledKeys } from "../lists/use-disabled-keys.ts";

/**
 * Ends of text keys, not display text: "global" leads to settings.skills.scopeGlobal, or to
 * overriddenByGlobal for the skill that wins.
 */
const scopeNames = { project: "Project", global: "Global", claude: "Claude" } as const;

export function SkillCard({ skill }: { readonly skill: SkillInfo }) {
  const { t } = useLocale();
  const { isDisabled, setEnabled } = useDisabledKeys("disabledSkills");
  const { key, name, description, compatible, incompatibleReason, disabledInFile, overriddenBy } = skill;
  // Each of these three narrows the one before. A compatible skill that is not disabled but is
  // overridden by "project" is switchable and enabled, so its switch is on, yet it is not in use:
  // the dot is off and the card dimmed. An incompatible skill shows a switch that is off and
  // locked, whatever the list says.
  const isSwitchable = compatible && !disabledInFile;
  const isEnabled = isSwitchable && !isDisabled(key);
  const isInUse = isEnabled && !overriddenBy;
  const usableDot = isInUse ? "on" : "off";

  return (
    <Card
      icon={<Dot state={compatible ? usableDot : "error"} />}
      title={name}
      isDimmed={!isInUse}
      badges={
        <>
          <Tag>{t(`settings.skills.scope${scopeNames[skill.scope]}`)}</Tag>
          {!compatible && <Pill tone="danger">{t("settings.skills.incompatible")}</Pill>}
          {overriddenBy && (
            <Pill tone="warning">{t(`settings.skills.overriddenBy${scopeNames[overriddenBy]}`)}</Pill>
          )}
          {disabledInFile && <Tag>{t("settings.skills.disabledInFile")}</Tag>}
        </>
      }
      details={
        <>
          {incompatibleReason && <CardProblem tone="danger">{incompatibleReason}</CardProblem>}
          {description && <CardDetail>{description}</CardDetail>}
          <CardCode>{skill.filePath}</CardCode>
        </>
      }
      actions={
        <Switch
          label={t("settings.skills.enableSkillAria", { name })}
          checked={isEnabled}
          disabled={!isSwitchable}
          onChange={(isOn) => setEnabled(key, isOn)}
        />
      }
    />
  );
}
