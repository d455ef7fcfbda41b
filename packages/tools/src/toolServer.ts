import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js';
import {
  CallToolRequestSchema,
  ErrorCode,
  ListResourcesRequestSchema,
  ListResourceTemplatesRequestSchema,
  ListToolsRequestSchema,
  McpError,
  ReadResourceRequestSchema,
} from '@modelcontextprotocol/sdk/types.js';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { type AroundTool, callTool } from './callTool.ts';
import { inputSchemaOf, type Tool, type ToolCall } from './tool.ts';

/** Facts that a program may read without a tool. */
interface Resource {
  name: string;
  /** An address. Where it holds "{id}", there is one of it for each project. */
  uri: string;
  description: string;
  read: (id: string) => Promise<unknown>;
}

export interface ToolServerParts {
  /** What the client shows as the server's name. */
  name: string;
  instructions: string;
  tools: readonly Tool[];
  /** For agents that take no dots in names: "preview_frame". */
  underscores?: boolean;
  /** The answer comes as a stream of events, else as one JSON text. */
  streams?: boolean;
  call: Pick<ToolCall, 'project' | 'job' | 'caller'>;
  resources?: readonly Resource[];
  around?: AroundTool;
  /** The program at the other end, as it calls itself. */
  onClient?: (name: string) => void;
}

/**
 * Answers one request. Nothing outlives it, so what is offered may be another with the next one, and a program that was
 * started before the app can go on.
 */
export async function answerToolRequest(request: Request, parts: ToolServerParts): Promise<Response> {
  const { call, instructions, name, tools, underscores = false, onClient } = parts;
  const named = (text: string) => (underscores ? withUnderscores(text, tools) : text);
  const server = new Server(
    { name, version: '1' },
    {
      instructions: named(instructions),
      capabilities: { tools: {}, ...(parts.resources && { resources: {} }) },
      jsonSchemaValidator,
    },
  );
  if (parts.resources) serveResources(server, parts.resources);
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: tools.map((tool) => ({
      name: named(tool.name),
      description: named(tool.teaches),
      inputSchema: inputSchemaOf(tool) as { type: 'object' },
      annotations: { readOnlyHint: tool.looksOnly, openWorldHint: false },
      ...(isAlwaysNeeded(tool) && { _meta: { 'anthropic/alwaysLoad': true } }),
    })),
  }));
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal }) => {
    const tool = tools.find((known) => known.name === params.name || named(known.name) === params.name);
    if (!tool) throw new McpError(ErrorCode.InvalidParams, `There is no tool ${params.name}.`);
    return callTool(
      tool,
      params.arguments,
      { ...call, signal: AbortSignal.any([signal, request.signal]) },
      parts.around,
    );
  });

  const transport = new WebStandardStreamableHTTPServerTransport({ enableJsonResponse: !parts.streams });
  await server.connect(transport);
  try {
    const response = await transport.handleRequest(request);
    const close = async () => {
      // Known only to the server that has answered the client's first words.
      const client = server.getClientVersion()?.name;
      if (client) onClient?.(client);
      await server.close();
    };
    return closingAfter(response, close);
  } catch (failure) {
    await server.close();
    throw failure;
  }
}

const isAlwaysNeeded = ({ isAlwaysNeeded: when }: Tool) =>
  when === true || (when !== undefined && flagNow(when) === true);

/** For answers to questions of the server, which asks none; its own would be made anew with each request. */
const jsonSchemaValidator = {
  getValidator() {
    throw new Error('Nothing is asked of clients.');
  },
};

const mimeType = 'application/json';

function serveResources(server: Server, resources: readonly Resource[]) {
  const isTemplate = ({ uri }: Resource) => uri.includes('{id}');
  const told = ({ name, description }: Resource) => ({ name, description, mimeType });
  server.setRequestHandler(ListResourcesRequestSchema, () => ({
    resources: resources.filter((one) => !isTemplate(one)).map((one) => ({ ...told(one), uri: one.uri })),
  }));
  server.setRequestHandler(ListResourceTemplatesRequestSchema, () => ({
    resourceTemplates: resources.filter(isTemplate).map((one) => ({ ...told(one), uriTemplate: one.uri })),
  }));
  server.setRequestHandler(ReadResourceRequestSchema, async ({ params: { uri } }) => {
    for (const resource of resources) {
      const [before, after] = resource.uri.split('{id}') as [string, string?];
      const isMeant = after === undefined ? uri === before : uri.startsWith(before) && uri.endsWith(after);
      if (!isMeant) continue;
      const id = decodeURIComponent(uri.slice(before.length, uri.length - (after?.length ?? 0)));
      return { contents: [{ uri, mimeType, text: JSON.stringify(await resource.read(id)) }] };
    }
    throw new McpError(ErrorCode.InvalidParams, `There is no resource ${uri}.`);
  });
}

function withUnderscores(text: string, tools: readonly Tool[]): string {
  return tools.reduce((words, { name }) => words.replaceAll(name, name.replaceAll('.', '_')), text);
}

/** A streamed answer needs its server until the last event. */
function closingAfter(response: Response, close: () => Promise<void>): Response {
  if (!response.body || !response.headers.get('content-type')?.includes('text/event-stream')) {
    void close();
    return response;
  }
  const reader = response.body.getReader();
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      try {
        const { done, value } = await reader.read();
        if (!done) return controller.enqueue(value);
        await close();
        controller.close();
      } catch (failure) {
        await close();
        controller.error(failure);
      }
    },
    async cancel(reason) {
      await reader.cancel(reason);
      await close();
    },
  });
  return new Response(body, { status: response.status, headers: response.headers });
}
