import { isRecord } from "../../../shared/is-record.ts";
import type { ApprovalRequest } from "../../../shared/threads/approvals.ts";
import { toolInputText } from "../../conversation/tools/tool-input.ts";

const selfExplanatoryFields = ["command", "path", "file_path", "paths", "url"];

/** What is to be approved. A lone path or address stands for itself; of any other input nothing is left out. */
export function approvalDetail({ input, toolName }: Pick<ApprovalRequest, "input" | "toolName">): string {
  const [field, ...others] = isRecord(input) ? Object.entries(input) : [];
  if (isRecord(input) && !field) return "";
  const values =
    field && others.length === 0 && selfExplanatoryFields.includes(field[0]) ? [field[1]].flat() : [];
  const isPlain = values.length > 0 && values.every((value) => typeof value === "string");
  return isPlain ? values.join(", ") : toolInputText(input, toolName);
}
