/** Letters compare without their accents, and the Turkish dotted and dotless i as one. */
export const foldSearchText = (text: string): string =>
  text
    .toLocaleLowerCase("tr")
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .replaceAll("ı", "i");
