/** The theme's font list for code. Editor and terminal measure characters on a canvas, which knows no `var()`. */
export const codeFontFamily = (): string =>
  getComputedStyle(document.documentElement).getPropertyValue("--code-font");
