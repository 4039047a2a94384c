/** The end of a failed program's output, as one line for the person. */
export const lastLines = (output: string): string =>
  output
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean)
    .slice(-3)
    .join(" ");

/** URLs can contain a user name and a password. */
export const maskCredentials = (text: string): string => text.replace(/(https?:\/\/)[^/\s]*@/gi, "$1***@");
