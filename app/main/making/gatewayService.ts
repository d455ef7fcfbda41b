/*
 * Opens two routes on the app's own server, one to the maker's services and one to the models, for
 * programs that hold a token. A request is matched to its grant, its body is read up to a limit,
 * and the gateway behind the route answers it. The two kinds of grant are kept in separate stores,
 * so a token for one route does not open the other. Payment goes through the paying service in
 * both cases.
 */
import { type Caller, createGrants } from '@vantora/account/gateway/grants.ts';
import { directVariable } from '@vantora/account/gateway/models/directModels.ts';
import { createModelGateway, mostModelBytes } from '@vantora/account/gateway/models/modelGateway.ts';
import { createServiceGateway } from '@vantora/account/gateway/serviceGateway.ts';
import { receiveBody } from '@vantora/system/http/receiveBody.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Hono } from 'hono';
import { join } from 'node:path';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import type { ServerEnv } from '../server/slots.ts';

/**
 * 64 times 1,048,576, which is 67,108,864 bytes.
 */
const mostSent = 64 * 2 ** 20;

/** The maker's services for programs that hold a grant of this app, at addresses of its own server. */
export const gatewayOf = oncePerApp((host: Pick<Host, 'emit' | 'joints' | 'paths' | 'server'>) => {
  const { joints, paths, server } = host;
  /** Scripts of agents do not reach a model, and agents pay for nothing else by that way. */
  const [grants, modelGrants] = [createGrants(), createGrants()];
  const payer = () => (joints.ask('account') ? payingOf(host).payer : undefined);
  // Asked with the project of an upload; the guard is loaded at the first such question.
  const service = createServiceGateway(payer, async (project, asked) => {
    const { uploadRefusal } = await import('@vantora/making/references/referenceGuard.ts');
    return uploadRefusal(project, asked);
  });
  const models = createModelGateway({
    payer,
    refusedFile: join(paths.data, 'refused-pictures.json'),
    // A paid call makes the known state of the plan outdated, so it is forgotten.
    onPaid: () => payingOf(host).plans.forget(),
    blocked: (api) => track('desktop_model_pictures_blocked', { api }),
    direct: !paths.packaged && process.env[directVariable] ? process.env : undefined,
  });
  payingOf(host).onPayerChanged(models.payerChanged);

  const serve = (
    routes: Hono<ServerEnv>,
    root: string,
    { callerOf }: typeof grants,
    { answer, mostBytes }: { answer: typeof service; mostBytes: number },
  ) =>
    routes.all(`${root}/*`, async ({ env, req: { raw } }) => {
      // A foreign asker from outside gets no caller even with a valid token, and so the same 401
      // as an unknown key.
      const isForeign = env.asker.kind === 'outside' && env.asker.isForeign;
      const caller = isForeign ? undefined : callerOf(raw);
      if (!caller)
        return Response.json({ error: { code: 'unauthorized', message: 'Nobody has this key.' } }, { status: 401 });
      // Read only after the caller is known, so a request without a grant costs no memory for its
      // body.
      const body = await receiveBody(raw, mostBytes);
      if ('error' in body) return Response.json({ error: { code: body.error } }, { status: body.status });
      const { pathname, search } = new URL(raw.url);
      // The root is cut off and the query kept: "/gateway/model/v1/x?a=1" becomes "/v1/x?a=1".
      const path = pathname.slice(root.length) + search;
      return answer(caller, { method: raw.method, path, headers: raw.headers, body: body.bytes, signal: raw.signal });
    });

  // The routes ask for the proof themselves.
  server.admit((request) => new URL(request.url).pathname.startsWith('/gateway/'));
  server.slot('tools', (routes) => {
    serve(routes, '/gateway/zentrik', grants, { answer: service, mostBytes: mostSent });
    serve(routes, '/gateway/model', modelGrants, { answer: models.serve, mostBytes: mostModelBytes });
  });

  // Relies on a base address that ends with a slash, as none is added here.
  const addressOf = (name: string) => `${server.baseUrl}gateway/${name}`;
  return {
    address: () => addressOf('zentrik'),
    issue: grants.issue,
    /** For the app's own agent. The person has agreed to pay for it by sending their request. */
    issueModel(caller: Omit<Caller, 'allowed'>) {
      // Consent is answered with yes at once and never counts as received before, so the agent's
      // calls raise no question.
      const wish = { project: caller.project, isReceived: async () => false, ask: async () => true };
      const { release, token } = modelGrants.issue({
        ...caller,
        // Each allowed piece of work runs inside the consent, under the wish of this caller's
        // project.
        allowed: (_action, work) => payingOf(host).consent.with(wish, work),
      });
      // The agent is told the same limit that the route enforces, so both must change together.
      const most = { maxBodyBytes: mostModelBytes, responsesMaxBodyBytes: mostModelBytes };
      return { release, model: { url: addressOf('model'), token, ...most } };
    },
  };
});
