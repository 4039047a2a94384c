/** The gateway can't charge this account for images, and says so in one of two ways. */
export const isImageRefusal = (text: string): boolean =>
  /no verified wallet price:[^.]*\bimage/i.test(text) ||
  (/unpriced_content_type/i.test(text) && /\bimage(_url)?\b/i.test(text));
