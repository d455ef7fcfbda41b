import { learnFrom } from '@vantora/core/words/script/planCuts.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { PlannedCut } from '@vantora/studio-contracts/words/script.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import type { Film } from '../../studio/film.ts';
import { cutLabel, useTabEdits } from '../../studio/words/tabEdits.ts';
import { trailOf, type TabTrail } from './tabTrail.ts';

/** So much of the film is in sight, and can be played, before the next cut. */
const LEAD: Seconds = 1;

interface StepParts {
  film: Pick<Film, 'path' | 'player' | 'edits'>;
  /** The cuts that are offered by the rules of this moment. */
  plan: () => readonly PlannedCut[];
  /** After each decision: an agent may expect others now. */
  decided: () => void;
}

/** What Tab, Esc and Shift+Tab do. Writes follow one another in the order of the presses. */
export function createTabSteps({ film: { path, player, edits }, plan, decided }: StepParts) {
  const trail = trailOf(path);
  const notices = noticeChannel('tabs');
  let press = Math.max(0, ...trail.getState().decisions.map((one) => one.press));
  let last: Promise<unknown> = Promise.resolve();
  let failed: TabTrail['decisions'][number] | undefined;
  const inTurn = (work: () => Promise<void>) => (last = last.then(work, work));

  return {
    accept() {
      const [cut, next] = useTabEdits.getState().queue;
      if (!cut) return;
      const own = (press += 1);
      trail.setState(({ writing }) => ({ writing: [...writing, cut.id] }));
      if (next) player.seek(Math.max(0, next.start - (cut.end - cut.start) - LEAD));
      void inTurn(async () => {
        const label = cut.pause === undefined ? `Cut “${cutLabel(cut)}”` : 'Shortened a pause';
        const written = await edits.words.cutAll([cut.stretch], label);
        trail.setState(({ decisions, writing }) => ({
          ...(written.length > 0 && { decisions: [...decisions, { kind: 'cut', cut, press: own }] }),
          writing: writing.filter((id) => id !== cut.id),
        }));
        decided();
      });
    },

    keep() {
      const [cut] = useTabEdits.getState().queue;
      if (!cut) return;
      const own = (press += 1);
      const { rules: before } = trail.getState();
      const { rules, told } = learnFrom(before, cut);
      trail.setState(({ decisions }) => ({
        decisions: [...decisions, { kind: 'kept', cut, press: own, before }],
        rules,
      }));
      const [next] = plan();
      if (next) player.seek(next.start);
      notices.showNotice(told, 'info', {
        label: 'Undo rule',
        run() {
          forget(own);
          notices.dismissNotice(told);
        },
      });
      decided();
    },

    /** Takes the last decision back that was made before this press. */
    back() {
      const until = press;
      void inTurn(async () => {
        const decision = trail.getState().decisions.findLast((one) => one.press <= until);
        if (!decision) return;
        if (decision.kind === 'kept') return forget(decision.press);
        const { status } = await edits.words.restore(decision.cut.stretch);
        // What could not be put back can be tried once more; an undo may have done it already.
        if (status === 'saved' || decision === failed) forget(decision.press);
        else failed = decision;
        if (status === 'saved') player.seek(decision.cut.start);
      });
    },
  };

  function forget(own: number): void {
    trail.setState(({ decisions, rules }) => {
      const gone = decisions.find((one) => one.press === own);
      return {
        decisions: decisions.filter((one) => one !== gone),
        rules: gone?.kind === 'kept' ? gone.before : rules,
      };
    });
  }
}
