/*
 * Sends a model call straight to Anthropic or OpenAI, with a key that it reads from the
 * environment. The form of the call and the model's name pick the provider together, and the
 * provider names the variable of its key. Where either is missing it returns a plain object with
 * `status`, `type` and `message` at once, which the caller must tell from a pending answer before
 * it awaits.
 */
import { request } from '@vantora/system/http/request.ts';
import type { GatewayRequest } from '../gatewayRequest.ts';
import type { ModelApi, ModelCall } from './modelApis.ts';

/** For those who work on the app's own agent: its calls go to the makers of the models, with keys of their own. */
export const directVariable = 'VNA_DESKTOP_QUOR_DIRECT';

const providers = [
  {
    ...{ api: 'messages', models: /^claude-/, url: 'https://api.anthropic.com/v1/messages' },
    variable: 'ANTHROPIC_API_KEY',
    proof: (key: string) => ({ 'x-api-key': key, 'anthropic-version': '2023-06-01' }),
  },
  {
    ...{ api: 'responses', models: /^(?:gpt|o\d)/, url: 'https://api.openai.com/v1/responses' },
    variable: 'OPENAI_API_KEY',
    proof: (key: string) => ({ authorization: `Bearer ${key}` }),
  },
];

export function sendDirectly(
  api: ModelApi,
  { model }: ModelCall,
  { body, signal }: GatewayRequest,
  { env, suffix, timeoutMs }: { env: NodeJS.ProcessEnv; suffix: string; timeoutMs: number },
): ReturnType<typeof request> | { status: number; type: string; message: string } {
  // Both have to fit: a `gpt` model asked in the `messages` form finds nothing, nor does a call
  // without a model, which is looked up as "undefined".
  const provider = providers.find((one) => one.api === api.name && one.models.test(String(model)));
  if (!provider) {
    const message = `${directVariable} sends ${String(model)} nowhere: it has no provider of its own. Run without it to send it to Zentrik.`;
    return { status: 400, type: 'invalid_request_error', message };
  }
  // A key of nothing but spaces counts as missing.
  const key = env[provider.variable]?.trim();
  if (!key) {
    const message = `${directVariable} needs ${provider.variable} in the app's environment.`;
    return { status: 401, type: 'authentication_error', message };
  }
  const headers = { 'content-type': 'application/json', ...provider.proof(key) };
  return request(provider.url + suffix, {
    ...{ method: 'POST', body, headers, signal, timeoutMs },
    ...{ patient: true, redirect: 'error' as const },
  });
}
