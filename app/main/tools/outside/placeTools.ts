/*
 * Builds three tools: one shows a moment of a film, one lists the film's changes, and one takes a
 * change back. Both history tools open the project's history, await a checkpoint and then read the
 * list, so the ids from the listing are those that the undo accepts. Showing is left to the `show`
 * function that the caller passes in.
 */
import { standingOf } from '@vantora/studio-server/history/steps.ts';
import { type ToolFamily, tool } from '@vantora/agent-runtime/tools/tool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { historyRows } from '@vantora/studio-server/history/historyRows.ts';
import type { StudioService } from '../../studio/studioService.ts';

/** Places in the film and in its past. */
export function buildPlaceTools(
  { histories }: Pick<StudioService, 'histories'>,
  show: (project: Folder, at: Seconds) => Promise<{ browserUrl: string }>,
): ToolFamily {
  return {
    tools: [
      tool({
        name: 'ui.navigate',
        teaches:
          'Show the person a film in the Vantora window, at a second of it: take it when you speak of a moment. browserUrl opens the film in any browser, once, within two minutes.',
        input: { t: z.number().min(0).optional().describe('Second of the film') },
        use: ({ t = 0 }, { project }) => show(project, t),
      }),
      tool({
        name: 'history.list',
        teaches: 'What was changed in a film, by whom and when, the newest first. `out` steps are taken back.',
        input: { limit: z.int().min(1).max(200).default(20) },
        async use({ limit }, { project }) {
          const history = await histories.historyFor(project);
          // Awaited before the list is read, so that whatever it records is already part of the
          // answer.
          await history.checkpoint();
          // Reversing comes before cutting, as the history runs from old to new: with 50 rows and
          // a limit of 20, rows 50 down to 31 are returned.
          const rows = historyRows(history.list()).toReversed().slice(0, limit);
          return rows.map(({ id, who, label, endedAt, out, files }) => ({
            ...{ id, who, label, endedAt, out },
            files: files.map(({ path }) => path),
          }));
        },
      }),
      tool({
        name: 'history.undo',
        teaches:
          'Take back a change that you made yourself, the last one unless you name another. Changes of the person and of others are theirs to take back.',
        looksOnly: false,
        input: { id: z.string().optional().describe('From history.list') },
        async use({ id }, { project, caller }) {
          const history = await histories.historyFor(project);
          await history.checkpoint();
          const steps = history.list();
          const { stands } = standingOf(steps);
          // A step counts as the caller's own if an outside program of the same name made it, it
          // still stands, and it is not itself an undo. Without the last condition, a second call
          // could take back the undo and bring the change back.
          const own = steps.filter(
            ({ id: step, who, undoes }) =>
              who.kind === 'outside' && who.name === caller && stands.has(step) && undoes === undefined,
          );
          // The search stays within `own`, so the id of a step by the person finds nothing, even
          // though `history.list` shows it. With own steps a and b and no id, b is chosen.
          const step = id === undefined ? own.at(-1) : own.find((one) => one.id === id);
          if (!step) throw new Refusal(`${caller ?? 'This app'} has no entry still in effect.`);
          const done = await history.undo([step.id], step.who);
          // A conflict is told with its file names, so the program can look at them before it
          // tries again.
          if (!done.ok)
            throw new Refusal(`${done.conflict.files.join(', ')} changed since, so nothing was taken back.`);
          return { ok: true, undone: step.label };
        },
      }),
    ],
  };
}
