/*
 * Turns a fixed table of releases into settings entries, each with keywords and a rendered node.
 * The table holds key fragments only, and the wording is looked up on each call.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsEntry } from "../settings-page.ts";
import styles from "./about.module.css";

/**
 * Point "0.p1" is read from `settings.about.changes.0.p1`, so a new row needs matching texts. The
 * entries keep this order.
 */
const releases = [
  { id: "0", points: ["0.p0", "0.p1", "0.p2", "0.p3"] },
  { id: "1", points: ["1.p0", "1.p1"] },
  { id: "2", points: ["2.p0", "2.p1"] },
] as const;

export const releaseNoteEntries = (): readonly SettingsEntry[] =>
  releases.map(({ id, points }) => {
    const title = translate(`settings.about.changes.${id}.title`);
    // These texts also serve as React keys, so they must differ within a release.
    const texts = points.map((point) => translate(`settings.about.changes.${point}`));
    return {
      id: `changes-${id}`,
      title,
      keywords: [translate("settings.about.changes.keywords"), ...texts].join(" "),
      isSelfTitled: true,
      node: (
        <div className={styles.release}>
          <h4>
            {title}
            <span> · {translate(`settings.about.changes.${id}.date`)}</span>
          </h4>
          <ul>
            {texts.map((text) => (
              <li key={text}>{text}</li>
            ))}
          </ul>
        </div>
      ),
    };
  });
