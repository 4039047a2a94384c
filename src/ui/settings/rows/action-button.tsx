import { useLayoutEffect, useRef, useState } from "react";
import { errorMessage } from "../../../shared/errors.ts";
import { Button, type ButtonProps } from "../../base/controls/button.tsx";
import { useSettings } from "../settings-context.ts";

export interface ActionButtonProps extends Omit<ButtonProps, "onClick" | "ref"> {
  action(): Promise<unknown>;
}

/** A small button that is disabled and shows a spinner while its action runs. A rejection becomes a toast. */
export function ActionButton({ action, disabled, isBusy, ...rest }: ActionButtonProps) {
  const { toast } = useSettings();
  const button = useRef<HTMLButtonElement>(null);
  const wasPressed = useRef(false);
  const [isRunning, setIsRunning] = useState(false);

  // Disabling a button drops its focus, and with it a keyboard user's place.
  useLayoutEffect(() => {
    if (isRunning || !wasPressed.current) return;
    wasPressed.current = false;
    if (document.activeElement === document.body) button.current?.focus();
  }, [isRunning]);

  const run = async () => {
    wasPressed.current = true;
    setIsRunning(true);
    try {
      await action();
    } catch (error) {
      toast("error", errorMessage(error));
    } finally {
      setIsRunning(false);
    }
  };

  return (
    <Button
      isSmall
      {...rest}
      ref={button}
      isBusy={isRunning || Boolean(isBusy)}
      disabled={isRunning || disabled}
      onClick={run}
    />
  );
}
