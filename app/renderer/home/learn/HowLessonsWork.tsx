/*
 * Explains in three numbered steps how a lesson goes, with a small typing demo under the second.
 * The steps are fixed text, and `AskDemo` draws whatever `useTypingDemo` says of the beat and the
 * number of letters typed.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useTypingDemo } from './useTypingDemo.ts';

const ask = 'Let the music make room while she speaks';

/**
 * The order counts: the numbers come from the place in this list, and the demo hangs on place 1,
 * the second step. Titles serve as keys and must differ.
 */
const steps = [
  { title: 'Watch and compare', line: 'Two short clips, and one thing that makes the difference.' },
  { title: 'Ask for it', line: 'You learn the words for it, and an agent does it in a film of your own.' },
  { title: 'See that it holds', line: 'Each lesson looks at your film and says what is still missing.' },
];

export function HowLessonsWork() {
  return (
    <div className="@container">
      <h3 className="mb-2 text-read text-ink-2">How a lesson works</h3>
      <ol aria-label="How a lesson works" className="grid grid-cols-3 gap-x-5 gap-y-4 @max-[520px]:grid-cols-1">
        {steps.map(({ line, title }, place) => (
          <li key={title} className="text-read text-ink-2">
            <p className="flex gap-2 text-body font-strong text-ink">
              <span className="figures text-ink-3">{place + 1}</span> {title}
            </p>
            <p className="mt-0.5">{line}</p>
            {place === 1 && <AskDemo />}
          </li>
        ))}
      </ol>
    </div>
  );
}

function AskDemo() {
  // `typed` cuts the sentence: at 3 the field shows "Let". On the beat `sent` the field is empty,
  // and on `pressed` the button dims. `ref` goes on the box for the hook to use.
  const { beat, ref, typed } = useTypingDemo<HTMLDivElement>(ask);
  // Hidden from screen readers, which would otherwise meet half-typed words.
  return (
    <div
      ref={ref}
      aria-hidden
      className="mt-2.5 flex min-h-14 items-end gap-2 rounded-panel bg-field p-2 pl-3 text-tool text-ink"
    >
      <span className="min-w-0 grow self-start">{beat === 'sent' ? '' : ask.slice(0, typed)}</span>
      <span
        data-beat={beat}
        className="grid size-6 flex-none place-items-center rounded-full bg-solid text-on-solid transition-opacity data-[beat=pressed]:opacity-60"
      >
        <Icon name="arrowUp" size={14} />
      </span>
    </div>
  );
}
