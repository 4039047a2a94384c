/** The end of what a program wrote about its failure, as one line for the person. */
export const lastLines = (output: string): string =>
  output
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean)
    .slice(-3)
    .join(" ");

/** Addresses can hold a name and a password. */
export const maskCredentials = (text: string): string => text.replace(/(https?:\/\/)[^/\s]*@/gi, "$1***@");
