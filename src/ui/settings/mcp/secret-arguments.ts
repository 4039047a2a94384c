/**
 * Finds command arguments that look like secrets, judging by the flag's name or by the shape of
 * the value.
 */
const flag = /^--?(?<name>[a-z0-9-]+)(?<value>=.+)?$/i;
const secretName = /token|secret|password|passwd|auth|bearer|credential|(?:api|access)-?key/i;
const providerKey = /^(?:sk|pk|rk|xai|pplx)-[\w-]{16,}$/;
const knownToken = /^(?:gh[pousr]_|github_pat_|glpat-|xox[abprs]-|AKIA|ASIA|AIza)[\w-]{12,}/;

/** The indexes of the arguments that look like a secret, which would be stored as plain text. */
export function secretLikeArgIndexes(args: readonly string[]): readonly number[] {
  const indexes = args.flatMap((arg, index) => {
    const { name = "", value } = flag.exec(arg)?.groups ?? {};
    if (!secretName.test(name)) return looksLikeSecret(valuePart(arg)) ? [index] : [];
    if (value) return [index];
    // A following flag isn't a value: "--api-key", "--verbose" marks nothing, and neither does a
    // flag at the end.
    return args[index + 1]?.startsWith("-") === false ? [index + 1] : [];
  });
  // In "--secret" plus a random text, both rules report index 1.
  return [...new Set(indexes)];
}

/**
 * Paths stay whole, since "=" may be part of them.
 */
const valuePart = (arg: string): string => (arg.startsWith("/") ? arg : arg.slice(arg.indexOf("=") + 1));

function looksLikeSecret(value: string): boolean {
  const isRandom =
    value.length >= 32 &&
    /^[\w+/-]+={0,2}$/.test(value) &&
    [/[A-Z]/, /[a-z]/, /\d/].every((kind) => kind.test(value));
  return isRandom || providerKey.test(value) || knownToken.test(value);
}
