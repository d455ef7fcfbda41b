/*
 * Rewrites a script through a model so that it suits a delivery, and lets the page stop that work.
 * A call checks the project, trims the text, settles on an engine and hands a matching ask
 * function to fitScript. Its abort controller stands in a shared map under the caller's id, where
 * the stop handler finds it. Refusals during the fitting come back as values, while other failures
 * are thrown.
 */
import { factsOf } from '@vantora/agents/engines.ts';
import { askEngineOnce } from '@vantora/runs/appWork.ts';
import { askClaude, type AskForScript, fitScript } from '@vantora/runs/requests/fitScript.ts';
import type { avatarsBridge } from '@vantora/studio-contracts/bridge/areas/avatars.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import type { AgentService } from '../agents/agentService.ts';
import type { RunService } from './runService.ts';

/**
 * Longer text is cut to this length after trimming, not refused.
 */
const longestScript = 5000;
const askMs = 60_000;
const fitting = {
  title: 'Fit the delivery with Zentrik?',
  action: 'fit the delivery to each line with the Vantora agent’s model',
};

/** Scripts in words that are easier to say, by the project's agent. */
export function buildFitHandlers(agents: AgentService, { table }: Pick<RunService, 'table'>) {
  const running = new Map<string, AbortController>();
  return {
    async 'avatars:fitDelivery'(event, { id, projectPath: project, script, strength }) {
      await agents.checkProject(project);
      const given = String(script).trim().slice(0, longestScript);
      if (!given) return { refused: 'Write what is to be said first.' };
      const stop = new AbortController();
      running.set(id, stop);
      try {
        // The project's own pick wins, then the general setting, then 'claude' when neither names
        // an engine.
        const engine = (await agents.choice.pickIn(project)) ?? (await agents.choice.read()).engine ?? 'claude';
        const isOwn = factsOf(engine)?.bundled ?? false;
        if (engine !== 'claude' && !isOwn)
          return {
            refused: 'Only Claude and the Vantora agent can rewrite a script here. Choose one of them in the chat.',
          };
        // The question comes before the script goes out. An engine that is not bundled skips it.
        if (isOwn) await agents.confirmPaidSend(event, project, engine, fitting);
        const askOwn: AskForScript = async ({ question, signal, system }) =>
          askEngineOnce(table, question, {
            ...{ engine, project, signal, system },
            effort: 'medium',
            timeoutMs: askMs,
          });
        const ask = isOwn ? askOwn : askClaude(agents.fast.start);
        // A strength that is no number turns into NaN and then 0. Either signal, the call's own or
        // that of the stop handler, ends the work.
        return await fitScript(
          { script: given, strength: Number(strength) || 0 },
          ask,
          AbortSignal.any([event.signal, stop.signal]),
        );
      } catch (failure) {
        if (isRefusal(failure)) return { refused: failure.message };
        throw failure;
      } finally {
        // A later call may have put its own controller under the same id. Comparing them keeps the
        // end of the earlier call from removing it.
        if (running.get(id) === stop) running.delete(id);
      }
    },
    'avatars:stopFit'(_event, { id }) {
      const stop = running.get(id);
      stop?.abort();
      return { stopped: stop !== undefined };
    },
  } satisfies Partial<Handlers<typeof avatarsBridge>>;
}
