/*
 * Asks a running Claude Code process, over lines of JSON, which models it offers and turns each
 * into an entry of the app's list. Requests go out one at a time through `ask`; the `line`
 * callback gives each response to the promise that waits under its request id. When the process
 * ends, by itself or at the time limit, open and later requests settle with undefined, so the loop
 * still finishes and returns what it has gathered.
 */
import type { EngineModel } from '@vantora/studio-contracts/agents/engineList.ts';
import { homedir } from 'node:os';

import { shortTaskArgs } from '../commandLines/claude.ts';
import { type Fields, fieldsOf, listOf, parseObject, textOf } from '../parsers/parser.ts';
import { startAgent, writeLine } from '../processes/agentTurn.ts';
import { offeredDefault, textsOf } from './modelFacts.ts';

const probeLimitMs = 10_000;

/** Claude Code tells a client which models the account has, and for each how hard it thinks when nobody says. */
export async function claudeModels(program: string, env: NodeJS.ProcessEnv): Promise<EngineModel[]> {
  const waiting = new Map<unknown, (answer: Fields | undefined) => void>();
  const child = startAgent(
    { program, args: shortTaskArgs({}), cwd: homedir(), env, release: async () => {} },
    {
      stderr: () => {},
      line(line) {
        const answer = line.includes('control_response') ? fieldsOf(parseObject(line)?.response) : undefined;
        waiting.get(answer?.request_id)?.(fieldsOf(answer?.response));
      },
    },
  );
  const limit = setTimeout(() => void child.end(0), probeLimitMs);
  const gone = child.ended.then(() => undefined);
  function ask(request: object) {
    // Entries stay in `waiting`, so its size gives every request a new id: probe-1, probe-2 and so
    // on.
    const id = `probe-${waiting.size + 1}`;
    writeLine(child, { type: 'control_request', request_id: id, request });
    return Promise.race([gone, new Promise<Fields | undefined>((settle) => waiting.set(id, settle))]);
  }

  const models: EngineModel[] = [];
  for (const model of listOf((await ask({ subtype: 'initialize' }))?.models).filter(({ value }) => textOf(value))) {
    const [id, effortOptions] = [textOf(model.value), textsOf(model.supportedEffortLevels)];
    // The settings tell the effort of the model that is set, so this has to be answered before
    // they are asked for.
    if (effortOptions.length) await ask({ subtype: 'set_model', model: id });
    const usual = effortOptions.length
      ? fieldsOf((await ask({ subtype: 'get_settings' }))?.applied)?.effort
      : undefined;
    models.push({
      ...{ id, name: textOf(model.displayName) || id, effortOptions, ...offeredDefault(effortOptions, usual) },
      ...(id === 'default' && { isDefault: true }),
      ...(model.supportsFastMode === true && { fast: true }),
    });
  }
  clearTimeout(limit);
  await child.end(0);
  return models;
}
