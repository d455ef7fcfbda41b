/*
 * Predicts the person's next cuts by handing predictTabEdits what it needs: the recorded words,
 * the texts of the film's page and a way to ask a small model. The three modules are imported when
 * a prediction is first asked for. Each question starts an agent of its own and closes it
 * afterwards.
 */
import { CLAUDE_PLAN_MODEL } from '@vantora/agents/models.data.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { tabEditsBridge } from '@vantora/studio-contracts/bridge/areas/tabEdits.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../host.ts';

const longestMs = 30_000;

/** The next cuts that the person is likely to make, asked of the small model of an agent that is there. */
export const buildTabEditHandlers = (host: Host): Handlers<typeof tabEditsBridge> => ({
  async 'tabEdits:predict'({ signal }, project, request) {
    const [{ predictTabEdits }, { filmTexts }, { wordEditsOf }] = await Promise.all([
      import('@vantora/words/edits/tabEdits.ts'),
      import('@vantora/words/edits/wordEdits.ts'),
      import('../words/wordEditService.ts'),
    ]);
    return predictTabEdits(request, {
      work: wordEditsOf(host).ask,
      wordsOf: (recording) => wordEditsOf(host).wordsOf(project, recording),
      film: async () => filmTexts(project, (await readInside(project, FILM_PAGE)).toString('utf8'), {}),
      async ask(system, prompt) {
        const agent = agentsOf(host).fast.start({ model: CLAUDE_PLAN_MODEL, effort: 'low', system });
        try {
          // Ends when the person's request is withdrawn or after 30 seconds. The await keeps the
          // agent open until the turn is over; a bare return would close it at once.
          return await agent.turn(prompt, AbortSignal.any([signal, timeLimit(longestMs)]));
        } finally {
          await agent.close();
        }
      },
    });
  },
});
