import { createGrants } from '@vantora/account/gateway/grants.ts';
import { createServiceGateway } from '@vantora/account/gateway/serviceGateway.ts';
import { receiveBody } from '@vantora/system/http/receiveBody.ts';
import type { Context } from 'hono';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import type { ServerEnv } from '../server/slots.ts';

const mostSent = 64 * 2 ** 20;
const servicePath = '/gateway/zentrik';

/** The maker's services for programs that hold a grant of this app, at an address of its own server. */
export const gatewayOf = oncePerApp((host: Host) => {
  const { joints, server } = host;
  const grants = createGrants();
  const service = createServiceGateway(() => (joints.ask('account') ? payingOf(host).payer : undefined));

  async function answer({ env, req }: Context<ServerEnv>): Promise<Response> {
    const { raw } = req;
    const caller = env.asker.kind === 'outside' && env.asker.isForeign ? undefined : grants.callerOf(raw);
    if (!caller)
      return Response.json({ error: { code: 'unauthorized', message: 'This key is not known.' } }, { status: 401 });
    const body = await receiveBody(raw, mostSent);
    if ('error' in body) return Response.json({ error: { code: body.error } }, { status: body.status });
    const { pathname, search } = new URL(raw.url);
    const path = pathname.slice(servicePath.length) + search;
    return service(caller, { method: raw.method, path, headers: raw.headers, body: body.bytes, signal: raw.signal });
  }

  // The routes ask for the proof themselves.
  server.admit((request) => new URL(request.url).pathname.startsWith('/gateway/'));
  server.slot('tools', (routes) => void routes.all(`${servicePath}/*`, answer));

  return {
    grants,
    /** Without the slash at its end. */
    get address() {
      return server.baseUrl.slice(0, -1) + servicePath;
    },
  };
});
