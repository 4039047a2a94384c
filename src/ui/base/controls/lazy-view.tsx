import { type ComponentType, type ReactNode, useEffect, useState } from "react";

/**
 * A component whose code is loaded when it is first rendered. Unlike `lazy`, it appears as soon as it has
 * arrived: React holds suspended content back for 300 ms.
 */
export function lazyView<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  placeholder: ReactNode = null,
): ComponentType<Props> {
  let Loaded: ComponentType<Props> | undefined;
  // biome-ignore lint/correctness/noComponentHookFactories: called once, at module level
  return function LazyView(props) {
    const [View, setView] = useState(() => Loaded);
    useEffect(() => {
      if (View) return;
      load().then(
        (component) => {
          Loaded = component;
          setView(() => component);
        },
        // Thrown while rendering, so that the nearest error boundary shows it.
        (error: unknown) =>
          setView(() => {
            throw error;
          }),
      );
    }, [View]);
    return View ? <View {...props} /> : placeholder;
  };
}
