/*
 * Shows the person a moment of a film, lists the film's history, and lets an outside program take
 * back or restore its own changes. Listing and undoing both make a checkpoint before they read the
 * steps, and both describe a step through the same summary. Undoing picks a step by the caller's
 * name, which has to be the name under which its changes were recorded.
 */
import { standingOf } from '@vantora/studio-server/history/steps.ts';
import { type ToolFamily, tool } from '../tool.ts';
import { admitWhile } from '@vantora/projects/projectHolds.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { historyRows } from '@vantora/studio-server/history/historyRows.ts';
import { takeBackStep } from '@vantora/studio-server/history/takeBack.ts';
import { withSettledHistory } from '@vantora/studio-server/history/withSettledHistory.ts';
import type { FilmAccess } from '../filmAccess.ts';

/**
 * Keeps only the paths of the changed files, so that the rest of each file entry stays out of the
 * answer.
 */
const summaryOf = ({ id, who, label, endedAt, files }: HistoryStep) => ({
  id,
  who,
  label,
  endedAt,
  files: files.map(({ path }) => path),
});

/** Places in the film and in its past. */
export function buildPlaceTools(
  { histories }: Pick<FilmAccess, 'histories'>,
  show: (project: Folder, at: Seconds) => Promise<{ browserUrl: string }>,
): ToolFamily {
  return {
    tools: [
      tool({
        name: 'ui.navigate',
        teaches:
          'Show the person a film in the Vantora window, at a second of it: take it when you speak of a moment. browserUrl opens the project view (the video with playback, timeline, comments, Export) in any browser, once, within two minutes: call again for a fresh one.',
        input: { t: z.number().min(0).optional().describe('Second of the film') },
        // Without `t` the film is shown from its beginning, at second 0.
        use: ({ t = 0 }, { project }) => show(project, t),
      }),
      tool({
        name: 'history.list',
        teaches: 'What was changed in a film, by whom and when, the newest first. `out` steps are taken back.',
        input: { limit: z.int().min(1).max(200).default(20) },
        // The rows are reversed before they are cut, so the limit keeps the newest: of 30 rows and
        // a limit of 20, rows 30 down to 11 remain.
        async use({ limit }, { project }) {
          const history = await histories.historyFor(project);
          await history.checkpoint();
          const rows = historyRows(history.list()).toReversed().slice(0, limit);
          return rows.map((row) => ({ ...summaryOf(row), out: row.out }));
        },
      }),
      tool({
        name: 'history.undo',
        teaches:
          'Take back a change that you made yourself, the last one unless you name another; one that is taken back already comes back. Changes of the person and of others are theirs. Where its files have changed since, `mode` decides.',
        looksOnly: false,
        input: {
          entryId: z.string().optional().describe('From history.list'),
          mode: z
            .enum(['just-this', 'back-to-before'])
            .optional()
            .describe('Keep the later changes, or lose them with it'),
        },
        // Choosing the step and taking it back happen inside one admitted call on the history, so
        // the choice rests on the same `history` that is then changed. A refusal thrown in there
        // ends the tool; a declined or conflicting undo comes back as an answer with `ok: false`.
        async use({ entryId, mode }, { project, caller = 'another app' }) {
          const { skipped, ...done } = await admitWhile(project, () =>
            withSettledHistory(histories, project, async (history) => {
              await history.checkpoint();
              const steps = history.list();
              const { stands } = standingOf(steps);
              // Steps that are themselves undos are left out, so a program cannot pick its own
              // undo as the change to take back. file.write records the same kind and caller name;
              // programs that give no name all count as "another app".
              const own = steps.filter(
                ({ who, undoes }) => who.kind === 'outside' && who.name === caller && undoes === undefined,
              );
              // With own steps A, B and C, of which C is taken back, a call without an id finds B,
              // the last that still stands. Naming C finds C although it is out, and the verb
              // below becomes "redo".
              const step = own.findLast(({ id }) => (entryId === undefined ? stands.has(id) : id === entryId));
              if (!step) throw new Refusal(`${caller} has no entry still in effect.`);
              const verb = stands.has(step.id) ? 'undo' : 'redo';
              return takeBackStep(history, step, verb, { who: step.who, mode, ownUndosOnly: true });
            }),
          );
          // An empty list gives false, which spreads to nothing, so `stillUndone` appears only
          // when it has something to name.
          const stillUndone = skipped.length > 0 && { stillUndone: skipped };
          if ('declined' in done) return { ok: false, reason: done.declined, ...stillUndone };
          if (!done.ok) return { ok: false, conflict: done.conflict, ...stillUndone };
          return { ok: true, entry: done.step && summaryOf(done.step), ...stillUndone };
        },
      }),
    ],
  };
}
