import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import { useState } from 'react';
import { callKind, callSubject, type Call } from '../model/callWords.ts';
import { tookWords } from '../model/durationWords.ts';
import type { FeedItem } from '../model/runFeed.ts';
import { useChatPlace } from '../reply/ReplyContext.ts';
import { RunClock } from './RunClock.tsx';

type Step = Extract<FeedItem, { kind: 'step' }>;

/** One step on the thread. Several calls in one, and what a command printed when it failed, open below it. */
export function FeedStep({ step: { calls, startedAt, state, took, words } }: { step: Step }) {
  const [open, setOpen] = useState(false);
  const opens =
    calls.length > 1 ||
    calls.some(({ output }) => output) ||
    calls[0]!.kind === 'command' ||
    callKind(calls[0]!) === 'look';
  const time = took === undefined ? <RunClock since={startedAt} /> : tookWords(took);
  return (
    <>
      <RunStep state={state} time={time}>
        {opens ? (
          <button
            type="button"
            aria-expanded={open}
            title={words}
            onClick={() => setOpen(!open)}
            className="group flex max-w-full items-center gap-1 text-left hover:text-ink"
          >
            <span className="truncate">{words}</span>
            <Icon
              name={open ? 'chevronDown' : 'chevronRight'}
              size={12}
              className={`flex-none text-ink-3 ${open ? '' : 'opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100'}`}
            />
          </button>
        ) : (
          <span title={words}>{words}</span>
        )}
      </RunStep>
      {open && (
        <li className="pb-1.5">
          <ul className="flex flex-col gap-0.5 rounded-control bg-sunk px-2.5 py-1.5 text-micro text-ink-2 select-text">
            {calls.map((call) => (
              <CallRow key={call.id} call={call} />
            ))}
          </ul>
        </li>
      )}
    </>
  );
}

function CallRow({ call }: { call: Call }) {
  const { fileAddress } = useChatPlace();
  const picture = callKind(call) === 'look' && call.kind === 'step' && call.file && fileAddress(call.file);
  const text = call.kind === 'command' ? `$ ${call.command}` : callSubject(call);
  return (
    <li>
      <span title={text} className={`block truncate ${call.kind === 'command' ? 'font-mono' : ''}`}>
        {text}
      </span>
      {picture && <img alt="" loading="lazy" src={picture} className="my-1 max-h-24 rounded-clip" />}
      {call.output && (
        <pre className="max-h-32 overflow-auto py-1 font-mono whitespace-pre-wrap text-failed">{call.output}</pre>
      )}
    </li>
  );
}
