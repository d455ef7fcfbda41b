import { z } from 'zod';

interface ModelCallShape {
  mostBytes: number;
  models: readonly string[];
  mostTokens: number;
  /** The parts of the one message that is asked, in their order. */
  parts: readonly ('image' | 'text')[];
}

const part = {
  text: z.strictObject({ type: z.literal('text'), text: z.string() }),
  image: z.strictObject({
    type: z.literal('image'),
    source: z.strictObject({ type: z.literal('base64'), media_type: z.string(), data: z.string() }),
  }),
};
const outputConfig = z.strictObject({
  format: z.strictObject({ type: z.literal('json_schema'), schema: z.record(z.string(), z.unknown()) }),
});
const known = new Set(['model', 'max_tokens', 'messages', 'output_config']);

/** Why a question to a model is not the one that a route is open for: through it nobody runs an agent at the person's cost. */
export function checkModelCall(
  { models, mostBytes, mostTokens, parts }: ModelCallShape,
  body: Uint8Array,
): 'body_cap' | 'keys' | 'model' | 'max_tokens' | 'shape' | undefined {
  if (body.length > mostBytes) return 'body_cap';
  const { success, data } = z.record(z.string(), z.unknown()).safeParse(parse(body));
  if (!success) return 'shape';
  const { max_tokens: tokens, messages, model, output_config: output } = data;
  if (Object.keys(data).some((name) => !known.has(name))) return 'keys';
  if (!models.includes(model as string)) return 'model';
  if (!Number.isInteger(tokens) || (tokens as number) < 1 || (tokens as number) > mostTokens) return 'max_tokens';
  const asked = z.strictObject({
    role: z.literal('user'),
    content: z
      .array(z.unknown())
      .length(parts.length)
      .refine((content) => parts.every((kind, at) => part[kind].safeParse(content[at]).success)),
  });
  const isAsked = outputConfig.optional().safeParse(output).success && z.tuple([asked]).safeParse(messages).success;
  return isAsked ? undefined : 'shape';
}

function parse(body: Uint8Array): unknown {
  try {
    return JSON.parse(Buffer.from(body).toString());
  } catch {
    return undefined;
  }
}
