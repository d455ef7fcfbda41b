/*
 * Sends suggested cuts to the pages and waits for one of them to say that it shows them. Each call
 * of suggest leaves a callback in a shared map under a fresh id, and the handler finds it by the
 * id in the answer. Silence and a refusal by the page both end as a Refusal for the agent.
 */
import type { scriptBridge, SuggestedCut } from '@vantora/studio-contracts/bridge/areas/script.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { isPersonsPage } from '../server/isPersonsPage.ts';
import type { Emit } from '../host.ts';

const shown = z.object({ id: z.string(), ok: z.boolean(), reason: z.string().optional() });

/** An agent's suggestions for the words of a film go to the page that has it open, where the person decides. */
export function createScriptSuggestions(emit: Emit, waitMs = 3000) {
  const waiting = new Map<string, (answer: z.infer<typeof shown>) => void>();

  const handlers: Handlers<typeof scriptBridge> = {
    'script:suggested'(event, given) {
      // Malformed answers, unknown ids and senders that are not the person's page are dropped
      // without a word, so the wait goes on.
      const answer = shown.safeParse(given).data;
      if (answer && isPersonsPage(event)) waiting.get(answer.id)?.(answer);
    },
  };

  async function suggest(project: Folder, suggestions: SuggestedCut[]): Promise<void> {
    const id = randomUUID();
    // Registered before emit, since an answer may come while emit is still running.
    const answered = new Promise<z.infer<typeof shown>>((settle) => waiting.set(id, settle));
    emit('script:suggest', { id, project, suggestions });
    const answer = await answerWithin(answered, waitMs);
    waiting.delete(id);
    if (!answer)
      throw new Refusal('No window has this project open, so nothing was suggested. Ask the person to open it.');
    if (!answer.ok) throw new Refusal(answer.reason || 'The Script could not show these suggestions.');
  }

  return { handlers, suggest };
}
