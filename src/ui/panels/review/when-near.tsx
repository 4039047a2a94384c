import { type ReactNode, useEffect, useRef, useState } from "react";

interface WhenNearProps {
  /** In page pixels. It keeps the place until the content is drawn. */
  readonly estimatedHeight: number;
  readonly isEager: boolean;
  readonly className?: string | undefined;
  readonly children: ReactNode;
}

/** Renders its children once scrolling brings them near. Far from the view they are not laid out or painted. */
export function WhenNear({ estimatedHeight, isEager, className, children }: WhenNearProps) {
  const element = useRef<HTMLDivElement>(null);
  const [isDrawn, setIsDrawn] = useState(isEager);
  useEffect(() => {
    if (isDrawn || !element.current) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setIsDrawn(true),
      { scrollMargin: "800px" },
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [isDrawn]);
  if (!isDrawn) return <div ref={element} style={{ height: estimatedHeight }} />;
  return (
    <div
      className={className}
      style={{ contentVisibility: "auto", containIntrinsicHeight: `auto ${estimatedHeight}px` }}
    >
      {children}
    </div>
  );
}
