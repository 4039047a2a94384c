import { keyCaps, keyCombinations } from "../../../shared/settings/key-caps.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { useLocale } from "../state/locale.tsx";
import styles from "./key-combo.module.css";
import { KeyCap } from "./marks.tsx";

const platform = detectPlatform();

/**
 * Keys that are pressed together, such as "Ctrl+K"; renders nothing for an empty text. A sequence is
 * separated by " – ".
 */
export function KeyCombo({ combination }: { readonly combination: string }) {
  if (!combination) return null;
  return (
    <span className={styles.combo}>
      {keyCombinations(combination).map((keys, index) => (
        <span key={keys} className={styles.combo}>
          {index > 0 && <span aria-hidden="true">–</span>}
          <Keys combination={keys} />
        </span>
      ))}
    </span>
  );
}

/** Read aloud as one picture, with names in place of symbols. */
function Keys({ combination }: { readonly combination: string }) {
  const { t } = useLocale();
  const caps = keyCaps(combination, platform);
  const names = caps.map(({ text, modifier }) => (modifier ? t(`wb.keys.${modifier}`) : text));
  return (
    <span role="img" aria-label={names.join(" ")} className={styles.combo}>
      {caps.map(({ text, modifier }) => (
        <KeyCap key={text} isModifier={modifier !== undefined} isHidden>
          {text}
        </KeyCap>
      ))}
    </span>
  );
}
