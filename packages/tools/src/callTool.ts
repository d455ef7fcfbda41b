import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { z } from 'zod';
import type { Tool, ToolAnswer, ToolCall, ToolPart } from './tool.ts';

/** Stands around every use of a tool. */
export type AroundTool = (used: Tool, call: ToolCall, use: () => Promise<ToolPart[]>) => Promise<ToolPart[]>;

/** The call never reached its tool. */
export class InputProblem extends Refusal {}

/** Whatever goes wrong is an answer, in words that the agent can act on. */
export async function callTool(
  tool: Tool,
  input: unknown,
  call: ToolCall,
  around?: AroundTool,
): Promise<CallToolResult> {
  const use = async () => {
    const read = tool.input.safeParse(input ?? {});
    if (!read.success) throw new InputProblem(inputProblem(read.error));
    return partsOf(await tool.use(read.data as never, call));
  };
  try {
    return { content: await (around ? around(tool, call, use) : use()) };
  } catch (failure) {
    return errorResult(failure);
  }
}

/** Each fault with the input that it is about; a wrong name first, since it explains the missing one. */
function inputProblem({ issues }: z.ZodError): string {
  const told = issues
    .toSorted((a, b) => Number(b.code === 'unrecognized_keys') - Number(a.code === 'unrecognized_keys'))
    .map(({ message, path }) => (path.length ? `${path.map(String).join('.')}: ${message}` : message))
    .join('. ');
  return `Invalid arguments: ${told}`;
}

function partsOf(answer: ToolAnswer): ToolPart[] {
  if (typeof answer === 'object' && 'parts' in answer) return answer.parts;
  return [{ type: 'text', text: typeof answer === 'string' ? answer : JSON.stringify(answer) }];
}

/** Words that were not written for an agent may hold addresses with their keys. */
function errorResult(failure: unknown): CallToolResult {
  const said = failure instanceof Error ? failure.message : String(failure);
  const plain = said.split('\n')[0]!.replaceAll(/\b\w+:\/\/\S+/g, '…');
  const text = failure instanceof Refusal ? said : `The app could not do this: ${plain}`;
  return { content: [{ type: 'text', text }], isError: true };
}
