/** How a program speaks with its model: Anthropic Messages, OpenAI Responses or chat completions. */
export type Wire = 'messages' | 'responses' | 'chat';

type Content = string | Piece[];

interface Piece {
  type?: string;
  name?: string;
  text?: string;
  content?: Content;
  output?: Content;
}

interface Item extends Piece {
  role?: string;
}

interface Tool {
  type?: string;
  name?: string;
  function?: { name: string };
  tools?: Tool[];
}

export interface Body {
  model?: string;
  stream?: boolean;
  messages?: Item[];
  input?: string | Item[];
  tools?: Tool[];
  stop_sequences?: string[];
}

/** What a scene needs to know, the same out of each protocol. */
export interface ModelRequest {
  wire: Wire;
  /** What the person has said last, without what programs and the app put around it. */
  words: string;
  /** All that the program has sent with them, and before. */
  before: string;
  /** How many calls have been answered since, but for those that only looked for a tool. */
  step: number;
  hasSearched: boolean;
  lastResult: string;
  folder: string;
  tools: string[];
  /** Tools that take free text in place of JSON. */
  custom: string[];
  /** The namespaces of tools that stand in one. */
  spaces: Record<string, string | undefined>;
}

/** Claude Code names most tools only, and lets the model look for those that it wants to use. */
export const searchTool = 'ToolSearch';

const around = ['system-reminder', 'environment_context', 'user_instructions', 'app_context', 'app_rules'].join('|');
const wrapped = new RegExp(
  String.raw`<(${around})>[\s\S]*?</\1>|<<<BEGIN_\w+_CONTEXT>>>[\s\S]*?<<<END_\w+_CONTEXT>>>`,
  'g',
);

function flat(content: Content | undefined): string {
  if (typeof content === 'string') return content;
  return (content ?? []).map((piece) => piece.text ?? flat(piece.content ?? piece.output)).join('\n');
}

/** OpenClaw puts what a tool server answers into a record, and that into a warning. */
function answerOf(result: string): string {
  const [, record] = /<<<EXTERNAL_UNTRUSTED_CONTENT[^>]*>>>[^]*?\n---\n([^]*)\n<<<END_EXTERNAL/.exec(result) ?? [];
  return record ? flat((JSON.parse(record) as { result: Piece }).result.content) : result;
}

const wordsOf = (item?: Item) => flat(item?.content).replaceAll('\\"', '"').replace(wrapped, '').trim();
const nameOf = (tool: Tool) => tool.name ?? tool.function?.name ?? tool.type ?? '';

function isResult({ content, role, type = '' }: Item): boolean {
  return (
    role === 'tool' ||
    type.endsWith('_output') ||
    (Array.isArray(content) && content.some((piece) => piece.type === 'tool_result'))
  );
}

export function understand(wire: Wire, body: Body): ModelRequest {
  const input = typeof body.input === 'string' ? [{ role: 'user', content: body.input }] : body.input;
  const items: Item[] = body.messages ?? input ?? [];
  const asked = items.findLastIndex((item) => item.role === 'user' && !isResult(item) && wordsOf(item) !== '');
  const results = items.slice(asked + 1).filter(isResult);
  const last = results.at(-1);
  const searches = items
    .slice(asked + 1)
    .flatMap(({ content }) => (Array.isArray(content) ? content : []))
    .filter(({ name }) => name === searchTool);
  const tools = body.tools ?? [];
  const words = wordsOf(items[asked]);
  const spaces = tools.filter(({ type }) => type === 'namespace');
  return {
    wire,
    words,
    before: items
      .map(({ content }) => flat(content))
      .join('\n')
      .replaceAll(words, ''),
    step: results.length - searches.length,
    hasSearched: searches.length > 0,
    lastResult: answerOf(flat(last?.output ?? last?.content)),
    folder: /(?:working directory:?|<cwd>)\s*(\/.+?)(?:<|\\n|")/i.exec(JSON.stringify(body))?.[1] ?? '.',
    tools: tools.flatMap((tool) => (tool.type === 'namespace' ? (tool.tools ?? []) : [tool]).map(nameOf)),
    custom: tools.filter(({ type }) => type === 'custom').map(nameOf),
    spaces: Object.fromEntries(
      spaces.flatMap((space) => (space.tools ?? []).map((tool) => [nameOf(tool), space.name] as const)),
    ),
  };
}
