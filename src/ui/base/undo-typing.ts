/**
 * At each key, React 19 also writes a text area's text into `defaultValue` if it differs. For Chromium 150 that ends
 * an undo step, and undo would take back one letter at a time.
 */
export function undoTypingTogether(): void {
  Object.defineProperty(HTMLTextAreaElement.prototype, "defaultValue", {
    ...Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, "defaultValue"),
    get(this: HTMLTextAreaElement) {
      return this.value;
    },
  });
}
