/*
 * Wraps a row so that resting the pointer on it, or reaching it by keyboard, opens a popover with
 * the skill's text and files. Opening and closing share one timer, so the latest wish wins. The
 * skill is asked for when the popover first opens, and the answer stays in state while the wrapper
 * is mounted, so later openings show it at once. `CardBody` draws whichever of the three states is
 * reached: still reading, failed or read.
 */
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { SkillRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { ForeignTextContext } from '../../composer/prompt/ReplyContext.ts';
import { ReplyText } from '../reply/ReplyText.tsx';

/**
 * `more`: there are further files beyond those in `files`. It puts a plus behind the count and a
 * last line under the list.
 */
type Card = { text: string; files: string[]; more: boolean };

/** Name and description for the agent; the list has shown both. */
const frontMatter = /^---\r?\n[\s\S]*?\r?\n---\r?\n/;
/**
 * Milliseconds. Closing waits too, so that the pointer can cross the gap of 14 pixels to the
 * popover: entering it within 180 cancels the close.
 */
const [openMs, closeMs] = [450, 180];

/** Long documents are found through by their headings; of two columns the first names what the second explains. */
const documentLook =
  "[&_[data-reply-heading='1']]:text-title [&_[data-reply-heading]:not([data-reply-heading='1'],:first-child)]:mt-2 [&_[data-reply-heading='2']:not(:first-child)]:mt-4 [&_th:first-child:nth-last-child(2)]:w-[38%]";

/** Shows what a skill says while the pointer rests on it. */
export function SkillCard({ children, engine, row }: { children: ReactNode; engine: string; row: SkillRow }) {
  const [open, setOpen] = useState(false);
  const [card, setCard] = useState<Card | 'failed'>();
  const place = useRef<HTMLDivElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const turn = (next: boolean) => {
    // Drops whatever was due: a pointer that leaves after 300 ms never sees the card that was to
    // open at 450.
    clearTimeout(timer.current);
    timer.current = setTimeout(
      () => {
        setOpen(next);
        // 'failed' counts as a card here, so a skill that could not be read is not asked for again
        // until the wrapper mounts anew.
        if (next && !card) {
          void desktop.agent.skill(row.id, engine).then(
            (read) => setCard(read ?? 'failed'),
            () => setCard('failed'),
          );
        }
      },
      next ? openMs : closeMs,
    );
  };
  const hover = { onPointerEnter: () => turn(true), onPointerLeave: () => turn(false) };

  return (
    <div
      ref={place}
      {...hover}
      onFocus={({ target }) => target.matches(':focus-visible') && turn(true)}
      onBlur={() => turn(false)}
    >
      {children}
      {open && (
        <Popover
          open
          onOpenChange={setOpen}
          anchor={place}
          side="right"
          align="start"
          sideOffset={14}
          initialFocus={false}
          aria-label={row.name}
          className="max-h-[min(480px,70vh)] w-[360px] overflow-y-auto"
        >
          <div {...hover}>
            <CardBody card={card} name={row.name} />
          </div>
        </Popover>
      )}
    </div>
  );
}

function CardBody({ card, name }: { card: Card | 'failed' | undefined; name: string }) {
  if (!card) {
    // The widths of the bars are their keys as well, so no two may be equal.
    return (
      <div className="flex flex-col gap-2">
        <h3 className="pb-5 font-strong wrap-anywhere">{name}</h3>
        {[40, 70, 55, 85, 62, 90, 48, 76].map((width) => (
          <i key={width} className="h-2.5 animate-late rounded-clip bg-hover" style={{ width: `${width}%` }} />
        ))}
      </div>
    );
  }
  if (card === 'failed') {
    return (
      <>
        <h3 className="pb-2 font-strong wrap-anywhere">{name}</h3>
        <p className="text-ink-2">This skill could not be read.</p>
      </>
    );
  }
  const { files, more, text } = card;
  // One line break at the end adds no line: "a\nb\n" gives 2. The front matter is counted,
  // although it is cut from the text shown below.
  const lines = text.replace(/\r?\n$/, '').split('\n').length;
  // First folders only, each once: `a/b/c.md` and `a/d.md` both stand under `a`, as `b/c.md` and
  // `d.md`.
  const folders = new Set(files.filter((file) => file.includes('/')).map((file) => file.split('/')[0]!));
  // The slash keeps `doc` from taking in the files of `docs`.
  const within = (folder: string) => files.filter((file) => file.startsWith(`${folder}/`));
  return (
    <div className="flex flex-col gap-2.5">
      <div>
        <h3 className="font-strong wrap-anywhere">{name}</h3>
        <p data-skill-card-meta className="figures text-ink-3">
          {lines} lines · {files.length}
          {more && '+'} files
        </p>
      </div>
      {files.length > 0 && (
        <div data-skill-card-files className="font-mono text-micro text-ink-2">
          {files
            .filter((file) => !file.includes('/'))
            .map((file) => (
              <p key={file}>{file}</p>
            ))}
          {[...folders].map((folder) => (
            <details key={folder}>
              <summary>
                {folder}/ <span className="text-ink-3">{within(folder).length} files</span>
              </summary>
              {within(folder).map((file) => (
                <p key={file} className="pl-4">
                  {file.slice(folder.length + 1)}
                </p>
              ))}
            </details>
          ))}
          {more && <p>and more</p>}
        </div>
      )}
      <div className={documentLook}>
        <ForeignTextContext value={true}>
          <ReplyText text={text.replace(frontMatter, '')} />
        </ForeignTextContext>
      </div>
    </div>
  );
}
