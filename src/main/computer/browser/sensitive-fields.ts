export interface FieldNames {
  readonly type?: string;
  readonly autocomplete?: string;
  readonly name?: string;
  readonly id?: string;
  readonly label?: string;
}

/**
 * Returns what kind of field only the person may fill in, in the words that the model reads; undefined for an
 * ordinary field. Also runs in pages as text: it may use nothing from outside.
 */
export function sensitiveFieldKind(field: FieldNames): string | undefined {
  const type = field.type?.toLowerCase();
  const tokens = field.autocomplete?.toLowerCase().split(/\s+/) ?? [];
  const hasToken = (pattern: RegExp) => tokens.some((token) => pattern.test(token));
  const words = [field.name, field.id, field.label].filter(Boolean).join(" ");
  const paymentWords =
    /card[-_ ]?(?:no|num|exp)|cc[-_ ]?(?:num|no)|credit[-_ ]?card|kart[-_ ]?(?:numaras[ıi]|no)|\b(?:cvv|cvc|csc|iban)\b|(?:routing|account)[-_ ]?number|hesap[-_ ]?no/i;
  const identityWords = /\bssn\b|social[-_ ]?security|tc[-_ ]?kimlik|kimlik[-_ ]?no|passport|pasaport/i;
  const secretWords =
    /pass(?:word|wd|code)?\b|parola|[şs]ifre|\b(?:pin|otp)\b|one[-_ ]?time|2fa|mfa|(?:verification|security)[-_ ]?code|(?:do[ğg]rulama|güvenlik)[-_ ]?kodu/i;

  if (type === "password" || hasToken(/^(?:current|new)-password$/)) return "şifre alanı";
  if (hasToken(/^one-time-code$/)) return "tek kullanımlık kod alanı";
  if (hasToken(/^cc-(?:number|csc|exp|exp-month|exp-year)$/)) return "kart bilgisi alanı";
  if (paymentWords.test(words)) return "ödeme veya hesap numarası alanı";
  if (identityWords.test(words)) return "kimlik numarası alanı";
  return type !== "search" && secretWords.test(words) ? "şifre veya doğrulama kodu alanı" : undefined;
}
