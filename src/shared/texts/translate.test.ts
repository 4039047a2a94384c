import { expect, test } from "vitest";
import { translate } from "./translate.ts";

test("keys and arguments are checked when the code is compiled", () => {
  // @ts-expect-error: there is no such text.
  expect(translate("core.nowhere")).toBe("core.nowhere");
  // @ts-expect-error: the argument is missing.
  translate("core.allowances.countMillion");
  // @ts-expect-error: the argument has another name.
  translate("core.allowances.countMillion", { count: 5 });
  expect(translate("core.allowances.countMillion", { value: 5 })).toBe("5M");
  const unit: "unitRequests" | "usageRequests" = "unitRequests";
  // @ts-expect-error: the other text of the family takes more.
  translate(`core.allowances.${unit as "unitRequests" | "usageRequests"}`, { count: 5 });
});
