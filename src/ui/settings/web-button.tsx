import { Button, type ButtonProps } from "../base/controls/button.tsx";
import { openGatewayPage } from "../base/web-pages.ts";
import { useSetting } from "./settings-context.ts";

/** Opens a page of the gateway in the person's browser. */
export function WebButton({ path, children, ...rest }: ButtonProps & { readonly path: string }) {
  const gatewayUrl = useSetting("gatewayUrl");
  return (
    <Button {...rest} onClick={() => openGatewayPage(gatewayUrl, path)}>
      {children} ↗
    </Button>
  );
}
