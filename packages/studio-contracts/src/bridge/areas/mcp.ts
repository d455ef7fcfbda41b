import { call } from '../entry.ts';

export const mcpBridge = {
  'mcp:connect': call<(host: string) => unknown>({ tab: true }),
  'mcp:copyLine': call<(host: string) => boolean>(),
  'mcp:status': call<
    () => {
      url: string;
      tokenMasked: unknown;
      toolCount: unknown;
      lastUsedAt: unknown;
      seen: unknown;
      app: unknown;
      states: unknown;
      files: unknown;
    }
  >({ tab: true }),
};
