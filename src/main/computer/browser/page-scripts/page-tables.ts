const interactiveRoles =
  "button link checkbox radio tab menuitem option switch combobox textbox searchbox slider treeitem".split(
    " ",
  );

const editable = '[contenteditable=""], [contenteditable="true"]';

const controlSelector = [
  'a[href], button, input:not([type="hidden"]), textarea, select, summary',
  editable,
  ...interactiveRoles.map((role) => `[role="${role}"]`),
].join(", ");

/** What the page scripts recognise. */
export const pageTables = {
  refAttribute: "data-orvane-ref",
  controlSelector,
  interactiveSelector: `${controlSelector}, [onclick], [tabindex]:not([tabindex="-1"])`,
  fieldSelector: `input, textarea, select, ${editable}`,
  /** Parts of a frame's address. */
  captchaFrameMarkers: [
    "recaptcha",
    "hcaptcha",
    "challenges.cloudflare.com",
    "turnstile",
    "arkoselabs",
    "funcaptcha",
    "geetest",
    "captcha-delivery",
    "datadome",
    "perimeterx",
    "px-captcha",
    "friendlycaptcha",
    "mtcaptcha",
  ],
  /** The last two also cover "g-recaptcha", "h-captcha", "frc-captcha" and "px-captcha". */
  captchaSelector:
    '.cf-turnstile, #cf-challenge-running, #challenge-form, #challenge-stage, [data-sitekey], [id*="captcha" i], [class*="captcha" i]',
  /** How the titles of bot checks begin. */
  botCheckTitles: [
    "just a moment",
    "bir dakika",
    "attention required",
    "robot musunuz",
    "are you a robot",
    "verify you are human",
    "security check",
  ],
} as const;
