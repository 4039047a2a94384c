import { isRecord } from "../../shared/is-record.ts";

/**
 * The schema of a tool's input in the form that models' providers take. They refuse a whole request for one that has
 * no `properties`, or alternatives at its top; servers may have both. The server still checks the input itself.
 */
export function providerSchema(inputSchema: Readonly<Record<string, unknown>>): Record<string, unknown> {
  const { oneOf, anyOf, allOf, not, enum: _, properties, ...schema } = inputSchema;
  const alternatives = [oneOf, anyOf, allOf].flat().filter(isRecord);
  const all = [...alternatives.map((each) => each.properties), properties].filter(isRecord);
  return { ...schema, properties: Object.assign({}, ...all) };
}
