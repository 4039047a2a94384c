const usualSizes = [8, 16, 32, 64, 128, 200, 256, 400, 512];

/** "128K" for 131,072 tokens: models are known by round numbers. */
export function formatContextSize(tokens: number | null | undefined): string {
  if (!tokens) return "";
  if (tokens >= 1_000_000) {
    const millions = tokens / 1_000_000;
    const whole = Math.round(millions);
    // 1,048,576 is about 5% from 1 and becomes "1M"; 1,500,000 is 25% from 2 and becomes "1.5M".
    const isNearWhole = Math.abs(millions - whole) / whole < 0.08;
    return `${isNearWhole ? whole : Math.round(millions * 10) / 10}M`;
  }
  const thousands = tokens / 1000;
  // 131.072 is 2.4% from 128, within the 4% allowed.
  const usual = usualSizes.find((size) => Math.abs(size - thousands) / size < 0.04);
  return `${usual ?? Math.round(thousands)}K`;
}
