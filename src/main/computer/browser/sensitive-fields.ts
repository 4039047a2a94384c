export interface FieldNames {
  readonly type?: string;
  readonly role?: string;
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
  // Component libraries write "new-password" on their select lists, only to keep the browser from filling them in.
  const newPassword = field.role === "combobox" ? /^current-password$/ : /^(?:current|new)-password$/;
  // "T.C. KİMLİK NO", "tcKimlikNo" and "tc_kimlik_no" all become "… kimlik no".
  const words = [field.name, field.id, field.label]
    .filter(Boolean)
    .join(" ")
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .replace(/ı/g, "i")
    .replace(/([a-z])([A-Z])/g, "$1 $2")
    .toLowerCase()
    .replace(/[^a-z\d]+/g, " ");
  // Without a blank the words before it may be anything, as in "debitcardnumber".
  const paymentWords =
    /(?:\b(?:card|kart) |card|kart)(?:no|num\w*|exp(?:ir\w*|date|month|year)?)\b|\bcc ?(?:no|num\w*)\b|credit ?card|\b(?:cvv|cvc|csc|iban)\b|(?:routing|account) ?number|hesap ?(?:no|numara\w*)\b/;
  const identityWords =
    /\bssn\b|social ?security|\bt ?c ?kimlik|kimlik ?(?:no|numara\w*)\b|passport|pasaport/;
  const secretWords =
    /\bpass\b|pass(?:word|wd|code)\b|parola|sifre|\b(?:pin|otp)\b|\bone ?time|2fa|\bmfa\b|(?:verification|security) ?code|(?:dogrulama|guvenlik) ?kodu/;

  if (type === "password" || hasToken(newPassword)) return "şifre alanı";
  if (hasToken(/^one-time-code$/)) return "tek kullanımlık kod alanı";
  if (hasToken(/^cc-(?:number|csc|exp|exp-month|exp-year)$/)) return "kart bilgisi alanı";
  if (paymentWords.test(words)) return "ödeme veya hesap numarası alanı";
  if (identityWords.test(words)) return "kimlik numarası alanı";
  return type !== "search" && secretWords.test(words) ? "şifre veya doğrulama kodu alanı" : undefined;
}
