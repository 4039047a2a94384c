/** The product's own mark, in a square of 24 units: one line with round ends. */
export const brandMark = { path: "M5 4c-2.5 5 1 8 7 8s9.5-3 7-8M12 12v8", strokeWidth: 2.8 };

/** The mark in white on its green, as an SVG of its own. */
export const brandIcon = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><rect width="24" height="24" rx="6" fill="#0b7f58"/><path transform="translate(3 3) scale(.75)" d="${brandMark.path}" fill="none" stroke="#fff" stroke-width="${brandMark.strokeWidth}" stroke-linecap="round" stroke-linejoin="round"/></svg>`;
