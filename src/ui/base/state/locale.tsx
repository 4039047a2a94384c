import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useSyncExternalStore,
} from "react";
import { type LocaleCode, systemLocaleChoice, textDirection } from "../../../shared/texts/locales.ts";
import {
  applyLocaleChoice,
  bcp47Tag,
  currentLocale,
  onLocaleChange,
  translate,
} from "../../../shared/texts/translate.ts";

export interface LocaleValue {
  readonly locale: LocaleCode;
  /** What the person chose: a language, or "system". */
  readonly choice: string;
  readonly dir: "ltr" | "rtl";
  readonly bcp47: string;
  /** A new function for each language, so that memoized texts that depend on it are made again. */
  readonly t: typeof translate;
}

const LocaleContext = createContext<LocaleValue | undefined>(undefined);

/** Wraps the root of a window. Everything below it renders anew when the language changes. */
export function LocaleProvider({
  localeChoice = systemLocaleChoice,
  children,
}: {
  readonly localeChoice?: string;
  readonly children: ReactNode;
}) {
  useEffect(() => {
    const apply = () => void applyLocaleChoice(localeChoice);
    apply();
    window.addEventListener("languagechange", apply);
    return () => window.removeEventListener("languagechange", apply);
  }, [localeChoice]);
  return <LocaleContext value={useLocaleValue(localeChoice)}>{children}</LocaleContext>;
}

/** The language that texts are shown in, and the function that finds them. */
export function useLocale(): LocaleValue {
  const alone = useLocaleValue(systemLocaleChoice);
  return useContext(LocaleContext) ?? alone;
}

function useLocaleValue(choice: string): LocaleValue {
  const locale = useSyncExternalStore(onLocaleChange, currentLocale);
  useLayoutEffect(() => applyDocumentLocale(locale), [locale]);
  return useMemo(
    () => ({
      locale,
      choice,
      dir: textDirection(locale),
      bcp47: bcp47Tag(locale),
      t: translate.bind(undefined),
    }),
    [locale, choice],
  );
}

function applyDocumentLocale(locale: LocaleCode): void {
  const root = document.documentElement;
  if (root.lang !== locale) root.lang = locale;
  if (root.dir !== textDirection(locale)) root.dir = textDirection(locale);
}
