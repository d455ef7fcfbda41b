/*
 * Leads the person through the questions of a waiting agent and sends all answers in one call. The
 * progress lives in a store outside the card, by question id, while sending and failure belong to
 * the mounted card. A pick or typed text goes through keep into that store; go then either moves
 * to the next item or, on the last, collects the answers and sends them. The progress is dropped
 * only when the agent has taken the answer, so a refused one can be sent again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import type { Answers, QuestionItem } from '@vantora/studio-contracts/questions/question.ts';
import { useState } from 'react';
import { create } from 'zustand';
import { failureSentence } from '../../frame/reports.ts';
import { QuestionBody } from './QuestionBody.tsx';

interface QuestionCardProps {
  jobId: string;
  question: { id: string; items: QuestionItem[] };
}

interface Progress {
  /**
   * Index into items, from 0; the count on the card shows it plus 1.
   */
  place: number;
  picked: Answers;
  typed: Record<string, string>;
}

/**
 * One shared object, so that the selector returns the same reference for a question not yet begun.
 * A new object at each call would look like a change of the store.
 */
const begun: Progress = { place: 0, picked: {}, typed: {} };

/**
 * What was answered of a question so far, by its id: a card that scrolls away, or a look into another film, loses
 * nothing. In memory alone, since an answer may be a secret.
 */
const useProgress = create<Record<string, Progress>>(() => ({}));

/** The agent waits for the person: one question after the other, sent together. */
export function QuestionCard({ jobId, question: { id, items } }: QuestionCardProps) {
  const { picked, place, typed } = useProgress((all) => all[id] ?? begun);
  // Merges into what the store holds now, not into what this render saw. The merge is shallow: a
  // change to picked or typed must bring the whole record.
  const keep = (change: Partial<Progress>) =>
    useProgress.setState((all) => ({ [id]: { ...(all[id] ?? begun), ...change } }));
  const [sending, setSending] = useState(false);
  const [failure, setFailure] = useState('');
  const item = items[place];
  if (!item) return null;
  const isLast = place === items.length - 1;

  async function send(answers: Answers) {
    setSending(true);
    setFailure('');
    try {
      const isTaken = await desktop.agent.answer(jobId, id, answers);
      // The true replaces the state as a whole; a merge would leave the removed id in place.
      if (isTaken) useProgress.setState(({ [id]: _taken, ...others }) => others, true);
      else setFailure('The agent no longer waits for this answer.');
    } catch (refusal) {
      setFailure(failureSentence(refusal));
    } finally {
      setSending(false);
    }
  }

  // Picks come first, then the trimmed own words: ["Red"] and " blue " give ["Red", "blue"]. An
  // item without an answer still gets its entry, an empty list.
  const answersOf = (picks: Answers, own: Record<string, string>) =>
    Object.fromEntries(
      items.map((one) => [one.id, [...(picks[one.id] ?? []), own[one.id]?.trim() ?? ''].filter(Boolean)]),
    );

  // The caller can hand over fresh values, because picked and typed still hold those of the last
  // render right after keep.
  function go(picks = picked, own = typed) {
    if (isLast) void send(answersOf(picks, own));
    else keep({ place: place + 1 });
  }

  function choose(label: string) {
    const { id: key, multiple } = item!;
    const before = picked[key] ?? [];
    // With "A" chosen, a press on "B" gives ["A", "B"] if multiple, else ["B"]; a second press on
    // "A" takes it out.
    const chosen = before.includes(label)
      ? before.filter((one) => one !== label)
      : [...(multiple ? before : []), label];
    const picks = { ...picked, [key]: chosen };
    // A single choice has one answer, so a pick clears the words typed for it.
    const own = multiple ? typed : { ...typed, [key]: '' };
    keep({ picked: picks, typed: own });
    const isSettled = !multiple && chosen.length > 0;
    // A single choice moves on by itself, and a lone question is sent at once. On the last of
    // several it waits for "Send answer", which leaves time to go back.
    if (isSettled && (!isLast || items.length === 1)) go(picks, own);
  }

  function type(text: string) {
    // Real words replace the pick of a single choice; blanks alone leave it standing.
    const isOnly = !item!.multiple && text.trim();
    keep({
      typed: { ...typed, [item!.id]: text },
      ...(isOnly && { picked: { ...picked, [item!.id]: [] } }),
    });
  }

  const canGo = answersOf(picked, typed)[item.id]!.length > 0;
  return (
    <section aria-label="Question" data-question={id} className="flex flex-col gap-2 rounded-panel bg-hover p-3">
      <div className="flex items-start gap-2">
        <span aria-hidden className="mt-[7px] size-[7px] flex-none rotate-45 rounded-[1.5px] bg-waiting" />
        <p className="min-w-0 flex-1 font-strong break-words select-text">{item.question}</p>
        {items.length > 1 && (
          <Count>
            {place + 1} of {items.length}
          </Count>
        )}
      </div>
      {item.details && (
        <ul className="list-disc pl-5 text-tool text-ink-2">
          {item.details.map((detail) => (
            <li key={detail}>{detail}</li>
          ))}
        </ul>
      )}
      <QuestionBody
        key={item.id}
        item={item}
        chosen={picked[item.id] ?? []}
        words={typed[item.id] ?? ''}
        disabled={sending}
        onPick={choose}
        onType={type}
        onEnter={() => canGo && go()}
      />
      {failure && (
        <p role="alert" className="text-tool text-failed">
          {failure}
        </p>
      )}
      {(items.length > 1 || item.multiple || canGo || item.options.length === 0) && (
        <div className="flex justify-end gap-1.5">
          {place > 0 && (
            <Button size="tool" disabled={sending} onClick={() => keep({ place: place - 1 })}>
              Back
            </Button>
          )}
          <Button kind="solid" size="tool" busy={sending} disabled={!canGo} onClick={() => go()}>
            {isLast ? 'Send answer' : 'Next'}
          </Button>
        </div>
      )}
    </section>
  );
}
