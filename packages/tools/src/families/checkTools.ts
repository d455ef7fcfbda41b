/*
 * Runs the linter over the project, passes its result through the turn's checks for the job, and
 * answers with the findings as text. It holds no state of its own; what is remembered between
 * calls lies with `checks`.
 */
import type { LintResult } from '@vantora/core/lint/finding.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { reportText } from '../check/findingText.ts';
import { type ToolFamily, tool } from '../tool.ts';
import type { TurnChecks } from '../check/turnChecks.ts';

interface CheckParts {
  lint: (project: Folder, signal: AbortSignal) => Promise<LintResult>;
  checks: Pick<TurnChecks, 'mark'>;
}

/** What is broken in the film, with its remedy. */
export function buildCheckTools({ lint, checks }: CheckParts): ToolFamily {
  return {
    tools: [
      tool({
        name: 'preview.check',
        teaches:
          'Find what is broken before the person does: clips that overlap on a track, tweens on elements that do not exist, missing files, anything that would look different in the exported film. Each finding names its line and its remedy, and whether it is new in your turn. Call it after your last edit and mend every new error; older ones are not yours unless you were asked. It reads the code only: how the film looks, preview.frame tells.',
        input: { warnings: z.boolean().default(true).describe('Also what is no error') },
        async use({ warnings }, { job, project, signal }) {
          // `mark` gets a shallow copy, so fields it sets do not land on the linter's own object.
          // `warnings` reaches only the text, so `mark` sees the full result even when warnings
          // are left out of the answer.
          return reportText(await checks.mark(job, { ...(await lint(project, signal)) }), { warnings });
        },
      }),
    ],
  };
}
