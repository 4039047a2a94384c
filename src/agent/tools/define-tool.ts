import { z } from "zod";
import { isRecord } from "../../shared/is-record.ts";
import type { ToolName } from "../../shared/threads/tool-names.ts";
import type { AgentTool, ToolContext, ToolOutput } from "../tool.ts";

interface ToolDefinition<Input extends z.ZodObject> {
  /** A name that no family lists would run unasked in most modes. */
  readonly name: ToolName;
  readonly description: string;
  readonly input: Input;
  readonly executionMode?: "parallel";
  /** Converts alternative spellings that models use into the form of `input`. */
  readonly normalize?: (input: unknown) => Readonly<Record<string, unknown>>;
  execute(input: z.infer<Input>, context: ToolContext): Promise<ToolOutput>;
}

/** One schema both describes the input to the model and validates its calls. */
export function defineTool<Input extends z.ZodObject>(definition: ToolDefinition<Input>): AgentTool {
  const { name, description, input: schema, executionMode, normalize, execute } = definition;
  const { $schema, ...inputSchema } = z.toJSONSchema(schema, {
    io: "input",
    override: ({ jsonSchema }) => {
      // Every integer has this limit, so stating it only wastes tokens.
      if (jsonSchema.maximum === Number.MAX_SAFE_INTEGER) delete jsonSchema.maximum;
    },
  });
  return {
    name,
    description,
    inputSchema,
    ...(executionMode && { executionMode }),
    async execute(input, context) {
      const given = normalize ? normalize(input) : isRecord(input) ? input : {};
      // Some models write null for what they leave out.
      const present = Object.entries(given).filter(([, value]) => value !== null && value !== undefined);
      const checked = schema.safeParse(Object.fromEntries(present));
      if (!checked.success) throw new Error(`Wrong input.\n${z.prettifyError(checked.error)}`);
      return execute(checked.data, context);
    },
  };
}
