import type { ReactNode } from "react";

export interface LinkProps {
  readonly title?: string;
  readonly className?: string | undefined;
  onOpen(): void;
  readonly children: ReactNode;
}

/** A link in running text. It has no address of its own: the browser would show that in a bubble over our window. */
export function Link({ onOpen, ...rest }: LinkProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: see above
    <span
      {...rest}
      role="link"
      tabIndex={0}
      onClick={onOpen}
      onKeyDown={(event) => event.key === "Enter" && !event.ctrlKey && !event.metaKey && onOpen()}
    />
  );
}
