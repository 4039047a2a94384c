import { brandMark } from "../../../shared/brand-mark.ts";

/** The product's own mark in the accent colour. The name stands beside it. */
export function BrandMark({ size = 22 }: { readonly size?: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 24 24" fill="none" aria-hidden="true">
      <path
        d={brandMark.path}
        stroke="var(--accent)"
        strokeWidth={brandMark.strokeWidth}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
