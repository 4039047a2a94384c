import { type RefObject, useLayoutEffect, useState } from "react";

/** Whether an element of one line is too narrow for its text. */
export function useIsCut(line: RefObject<HTMLElement | null>): boolean {
  const [isCut, setIsCut] = useState(false);
  useLayoutEffect(() => {
    const element = line.current;
    if (!element) return undefined;
    const measure = () => {
      // While it is hidden it says nothing.
      if (element.clientWidth > 0) setIsCut(element.scrollWidth > element.clientWidth);
    };
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [line]);
  return isCut;
}
