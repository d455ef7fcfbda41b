/*
 * Offers the agent a tool that lints the project's code and answers in plain text. It fetches the
 * lint result and the turn's baseline side by side, lets markTurn tell new findings from older
 * ones, then filters, sorts and shortens the list. The first line of the answer sums up the turn,
 * and the findings follow.
 */
import { type Finding, markTurn, turnLine, type TurnMark } from '@vantora/agent-runtime/tools/check/markTurn.ts';
import { type ToolFamily, tool } from '@vantora/agent-runtime/tools/tool.ts';
import type { LintFinding, LintResult } from '@vantora/core/lint/finding.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import type { TurnChecks } from '../check/turnChecks.ts';

const most = 30;

interface CheckParts {
  lint: (project: Folder, signal: AbortSignal) => Promise<LintResult>;
  baselineOf: TurnChecks['baselineOf'];
}

/** What is broken in the film, with its remedy. */
export function buildCheckTools({ lint, baselineOf }: CheckParts): ToolFamily {
  return {
    tools: [
      tool({
        name: 'preview.check',
        teaches:
          'Find what is broken before the person does: clips that overlap on a track, tweens on elements that do not exist, missing files, anything that would look different in the exported film. Each finding names its line and its remedy, and whether it is new in your turn. Call it after your last edit and mend every new error; older ones are not yours unless you were asked. It reads the code only: how the film looks, preview.frame tells.',
        input: { warnings: z.boolean().default(true).describe('Also what is no error') },
        async use({ warnings }, { job, project, signal }) {
          const [result, baseline] = await Promise.all([lint(project, signal), baselineOf(job)]);
          // Without a job there is no turn to compare with, so the fetched baseline is set aside
          // for an unknown one.
          const marked = markTurn(job ? baseline : { unknown: 'no turn of an agent' }, { ...result }, [project]);
          const findings = (marked.findings as (LintFinding & Finding)[])
            .filter(({ severity }) => severity === 'error' || warnings)
            .toSorted((a, b) => rank(a) - rank(b));
          if (!findings.length) return 'No mistakes found. Look at the moments that you changed, too.';
          // Counted after filtering and sorting: of 34 findings the first 30 are shown, then "…
          // and 4 more.", so what is cut off is the least pressing.
          const more = findings.length > most ? [`… and ${findings.length - most} more.`] : [];
          return [turnLine(marked.turn as TurnMark), ...findings.slice(0, most).map(findingText), ...more].join('\n');
        },
      }),
    ],
  };
}

/**
 * Half a step puts older findings behind the others of their severity but ahead of the next one:
 * new error 0, old error 0.5, new warning 1, old warning 1.5. A missing severity ranks as an
 * error.
 */
const rank = ({ severity, turn }: Finding) =>
  ['error', 'warning', 'info'].indexOf(severity ?? 'error') + Number(turn === 'before') / 2;

function findingText({ severity, turn, file, line, message, fixHint }: LintFinding & Finding): string {
  // Leaves out what is undefined, so a finding without a line shows just its file, with no stray
  // colon.
  const place = [file, line].filter((part) => part !== undefined).join(':');
  const when = turn === 'new' ? ', new' : turn === 'before' ? ', there before' : '';
  return `${severity}${when} ${place}\n  ${message}\n  ${fixHint}`;
}
