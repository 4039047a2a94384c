/** The product's own mark, in a square of 24 units: one line with round ends. */
export const brandMark = { path: "M5 4c-2.5 5 1 8 7 8s9.5-3 7-8M12 12v8", strokeWidth: 2.8 };
