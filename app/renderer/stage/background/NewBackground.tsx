/*
 * Asks in a popover for a description and a kind of background, shows the price, and starts the
 * making. A shared store holds the id of the clip being asked about, and the popover is open while
 * that id matches the selection. For each kind a plan is fetched, which brings the price and tells
 * whether something is still needed. Submitting runs through sign-in, then a fresh look at the
 * plan if needed, then the key question, and closes the popover before the work begins.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { costWords } from '@vantora/studio-contracts/account/credits.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useRef, useState } from 'react';
import { isAskedFirst, signInFor, useSignInAsk } from '../../account/signInFor.ts';
import { openKeyAsk, useKeyFor } from '../../frame/keyAsk.ts';
import { failureSentence } from '../../frame/reports.ts';
import { KindMenu } from '../../making/AskMenus.tsx';
import { makeNewBackground, useBackgroundAsk } from '../../pictures/background/newBackground.ts';
import { fileOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useShownFile } from '../useShownFile.ts';

interface NewBackgroundProps {
  selection: DomEditSelection;
  side: 'top' | 'bottom';
}

/** Asks what shall be behind the chosen clip. It opens beside the clip's tools. */
export function NewBackground({ selection, side }: NewBackgroundProps) {
  // The null check matters: a selection without an id would otherwise match the empty store and
  // open the popover.
  const isOpen = useBackgroundAsk(({ vnaId }) => vnaId !== null && vnaId === selection.vnaId);
  const isSignInAsked = useSignInAsk((ask) => ask.isOpen);
  // While a key or sign-in question is up, the popover turns invisible but stays open, so the
  // typed words are kept for afterwards.
  const isAsked = useKeyFor() !== null || isSignInAsked;
  const close = () => useBackgroundAsk.setState({ vnaId: null });
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => !open && !isAskedFirst() && close()}
      anchor={() => document.querySelector('[data-stage-tools]')}
      side={side}
      align="start"
      sideOffset={8}
      aria-label="New background"
      className={`w-[480px] max-w-[calc(100vw-20px)] p-0! ${isAsked ? 'invisible' : ''}`}
    >
      <Ask selection={selection} onClose={close} />
    </Popover>
  );
}

type Kind = 'video' | 'image';
type Plan = Awaited<ReturnType<typeof desktop.media.replaceBackgroundPlan>>;

function Ask({ onClose, selection }: { selection: DomEditSelection; onClose: () => void }) {
  const { path: project } = useFilm();
  const file = useShownFile(selection)?.path;
  const [words, setWords] = useState('');
  const [kind, setKind] = useState<Kind>('video');
  // Kept per kind, so switching back to a kind shows its known price at once while the plan is
  // read again.
  const [plans, setPlans] = useState<Partial<Record<Kind, Plan>>>({});
  const plan = plans[kind];
  const [why, setWhy] = useState<string>();
  const field = useRef<HTMLTextAreaElement>(null);
  const { selector, vnaId } = selection;
  const page = fileOf(selection);
  useEffect(() => {
    // A plan needs both the shown file and the clip's id; without them no price is fetched and
    // Make stays disabled.
    if (!file || !vnaId) return;
    // Set on cleanup, so a reply for an earlier clip or kind changes neither the price nor the
    // message.
    let late = false;
    desktop.media.replaceBackgroundPlan(project, file, { vnaId, file: page }, kind).then(
      (read) => late || setPlans((known) => ({ ...known, [kind]: read })),
      (failure: unknown) => late || setWhy(failureSentence(failure, 'This clip cannot get a new background.')),
    );
    return () => {
      late = true;
    };
  }, [project, file, vnaId, page, kind]);
  // Whoever chooses another clip, or leaves the film, has left the question.
  useEffect(() => () => useBackgroundAsk.setState((ask) => (ask.vnaId === vnaId ? { vnaId: null } : ask)), [vnaId]);
  const prompt = words.trim();
  const isReady = prompt !== '' && plan !== undefined;

  async function make() {
    // Checked again here because the Enter key calls this directly and passes by the disabled
    // button.
    if (!isReady || !file || !vnaId) return;
    if (!(await signInFor('make a new background'))) return;
    // Signing in may have met the need that the first plan reported, so that plan is read anew.
    // One without a need is used as it is.
    const now = plan.need
      ? await desktop.media.replaceBackgroundPlan(project, file, { vnaId, file: page }, kind)
      : plan;
    // Still in need: the key question opens and the popover is not closed, so the words remain and
    // the focus can return to the field.
    if (now.need) return openKeyAsk({ from: 'making', focus: () => field.current });
    onClose();
    const { height, width } = selection.boundingBox;
    const target = { vnaId, file: page, ...(selector && { selector }) };
    // The limit comes from the plan on display, not from the fresh one, so it is the amount the
    // person saw.
    await makeNewBackground({ project, file, target, width, height }, { prompt, kind, most: plan.most });
  }
  return (
    <form
      data-new-background
      onSubmit={(event) => {
        event.preventDefault();
        void make();
      }}
    >
      <textarea
        ref={field}
        rows={1}
        maxLength={1000}
        aria-label="What shall be behind them"
        placeholder="Say what shall be behind them"
        value={words}
        onChange={({ currentTarget }) => setWords(currentTarget.value)}
        onKeyDown={(event) => {
          // Shift with Enter makes a new line, and an Enter that confirms input method text must
          // not submit.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          void make();
        }}
        className="field-sizing-content block max-h-36 min-h-[42px] w-full resize-none bg-transparent px-3.5 pt-[11px] pb-1.5 text-body outline-none placeholder:text-ink-3"
      />
      {why && (
        <p role="alert" className="px-3.5 pb-2 text-read text-failed">
          {why}
        </p>
      )}
      <div className="flex items-center gap-0.5 pr-2 pb-2 pl-1.5">
        <KindMenu kind={kind} kinds={['video', 'image']} onPick={(picked) => setKind(picked as Kind)} />
        <span className="flex-1" />
        <span
          data-make-price
          aria-live="polite"
          title={plan && plan.most > plan.credits ? 'What is no good is made once more.' : undefined}
          className="figures px-2 text-tool whitespace-nowrap text-ink-2"
        >
          {plan ? priceWords(plan) : !why && 'Checking the price…'}
        </span>
        <Button type="submit" kind="go" size="tool" disabled={!isReady}>
          Make
        </Button>
      </div>
    </form>
  );
}

/**
 * With credits 10 and most 20 both amounts are given, joined by "at most"; with 10 and 10 just
 * one. A plan that leaves out `onPlan` is worded as on the plan.
 */
function priceWords({ credits, most, onPlan = true }: Plan): string {
  const words = (amount: number) => costWords(amount, onPlan ? 'plan' : 'key');
  return most > credits ? `${words(credits)}, at most ${words(most)}` : words(credits);
}
