import type { FlagName } from '@vantora/studio-contracts/flags/flags.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { strictInput } from './strictInput.ts';

/** On whose behalf a tool is used, and the only project that it reaches. */
export interface ToolCall {
  project: Folder;
  /** The request that the agent works on; none for an outside program. */
  job?: string;
  /** The same by a name that it keeps after a break: what it orders twice is one order. */
  order?: string;
  /** The outside program's name. */
  caller?: string;
  signal: AbortSignal;
}

export type ToolPart = { type: 'text'; text: string } | { type: 'image'; data: string; mimeType: string };

/** Words, facts, or `parts` with pictures among them. What is thrown reaches the agent as a sentence. */
export type ToolAnswer = string | object | { parts: ToolPart[] };

export interface Tool {
  /** Words with dots between them, as in "preview.frame". */
  name: string;
  /** What a colleague with experience would say about it: when to take it, and what its answer is good for. */
  teaches: string;
  /** In its place for other programs, where they get another answer. */
  teachesOutside?: string;
  /** It leaves everything as it is. */
  looksOnly: boolean;
  /** The person pays for what it makes. */
  costs?: true;
  /** For agents that read up on a tool only when they think of it: this one is part of every request, or while a flag is on. */
  isAlwaysNeeded?: true | FlagName;
  input: z.ZodObject;
  use: (input: never, call: ToolCall) => Promise<ToolAnswer>;
}

interface ToolText<Shape extends z.core.$ZodLooseShape> extends Pick<
  Tool,
  'name' | 'teaches' | 'teachesOutside' | 'costs' | 'isAlwaysNeeded'
> {
  looksOnly?: boolean;
  input: Shape;
  use: (input: z.output<z.ZodObject<Shape>>, call: ToolCall) => Promise<ToolAnswer>;
}

export function tool<Shape extends z.core.$ZodLooseShape>({
  name,
  looksOnly = true,
  input: shape,
  ...rest
}: ToolText<Shape>): Tool {
  return { ...rest, name, looksOnly, input: strictInput(shape, name) } as Tool;
}

const schemas = new WeakMap<z.ZodObject, Record<string, unknown>>();

/** What agents are told of a tool's input; made when it is first listed, since every request lists them anew. */
export function inputSchemaOf({ input }: Tool): Record<string, unknown> {
  const { $schema: _, ...schema } = schemas.get(input) ?? z.toJSONSchema(input, { io: 'input' });
  schemas.set(input, schema);
  return schema;
}

/** Tools that belong together: offered together, and explained in one paragraph. */
export interface ToolFamily {
  /** For the agent's standing instructions; may name tools. */
  about?: string;
  /** Asked with every request: tools come and go while an agent works. Always offered without it. */
  isOffered?: (call: Pick<ToolCall, 'project' | 'job'>) => Promise<boolean>;
  tools: Tool[];
}

/** The same tool for programs that name a project with each call. `find` refuses what is none of the person's. */
export function forAnyProject(known: Tool, find: (projectId: string) => Promise<Folder>): Tool {
  return tool({
    ...known,
    input: { projectId: z.string().min(1).describe('From projects.list'), ...known.input.shape },
    use: async ({ projectId, ...input }, call) =>
      known.use(input as never, { ...call, project: await find(projectId) }),
  });
}
