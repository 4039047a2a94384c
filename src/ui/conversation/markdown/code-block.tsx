/*
 * Shows a block of code under a head with its language and a copy button, which copies the text
 * exactly as given. The memo skips rendering while text and language stay the same.
 */
import { memo } from "react";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./code-block.module.css";
import { CodeText } from "./code-text.tsx";
import { CopyButton } from "./copy-button.tsx";
import { LongCode } from "./long-code.tsx";

export interface CodeBlockProps {
  readonly text: string;
  /** Empty when the block names none. */
  readonly language: string;
}

export const CodeBlock = memo(function CodeBlock({ text, language }: CodeBlockProps) {
  const { t } = useLocale();
  // Only a block without a language goes through CodeText, which turns it into a link if it holds
  // nothing but a path or an address.
  return (
    <div className={styles.block}>
      <div className={styles.head}>
        <span>{language || t("panel.thread.codeFallback")}</span>
        <CopyButton getText={() => text} />
      </div>
      <pre className={styles.code} dir="ltr">
        {language === "" ? <CodeText text={text} /> : <LongCode text={text} />}
      </pre>
    </div>
  );
});
