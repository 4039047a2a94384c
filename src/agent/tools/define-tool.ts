import { z } from "zod";
import { isRecord } from "../../shared/is-record.ts";
import type { ToolName } from "../../shared/threads/tool-names.ts";
import type { AgentTool, ToolContext, ToolOutput } from "../tool.ts";

/** Each task has tools of its own. A schema that is declared once for all of them is also described once. */
const descriptions = new WeakMap<z.ZodObject, AgentTool["inputSchema"]>();

function describe(schema: z.ZodObject): AgentTool["inputSchema"] {
  const known = descriptions.get(schema);
  if (known) return known;
  const { $schema, ...described } = z.toJSONSchema(schema, {
    io: "input",
    override: ({ jsonSchema }) => {
      // Every integer has this limit, so stating it only wastes tokens.
      if (jsonSchema.maximum === Number.MAX_SAFE_INTEGER) delete jsonSchema.maximum;
    },
  });
  descriptions.set(schema, described);
  return described;
}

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
  return {
    name,
    description,
    inputSchema: describe(schema),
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
